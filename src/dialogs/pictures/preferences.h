// The pictures of the preferences.
#pragma once

#include "dialogs/pictures/Family.h"

inline constexpr int kChordPicture = 2301, kHookupPicture = 2302;
extern const Singles kTolerancePictures;

// Each without and with what it is named after.
extern const Family<bool> kAllEdgesPictures, kSmoothShadingPictures, kToolCentrePictures;
