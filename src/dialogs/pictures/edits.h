// The pictures of transforms and of the toolpath editor.
#pragma once

#include "dialogs/pictures/Family.h"

inline constexpr int kMovePicture = 2310, kRotatePicture = 2311, kMirrorPicture = 2312, kScalePicture = 2313,
                     kOrientPicture = 2314, kArcFitPicture = 2315, kInstanceZPicture = 2316;
extern const Singles kEditPictures;

// Each without and with what it is named after.
extern const Family<bool> kFittedGridPictures, kAbsoluteZPictures;
