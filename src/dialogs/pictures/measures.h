// The pictures of tolerances, steps and levels.
#pragma once

#include "dialogs/pictures/Family.h"

extern const Singles kMeasurePictures;
extern const Family<bool> kLevelOrderPictures;  // depth first
