// The pictures of the lines and arcs at the two ends of a pass.
#pragma once

#include "cfiles/machining/MopCodes.h"
#include "dialogs/pictures/Family.h"

extern const Singles kLeadPictures;
// Both ends of a level pass round a wall.
extern const Family<LeadKind> kWallLeadPictures;
