// The pictures of slopes, corners and walls of a part.
#pragma once

#include <optional>

#include "cfiles/machining/MopCodes.h"
#include "dialogs/pictures/Family.h"

extern const Singles kSurfacePictures;
extern const Family<CutDirection> kWallDirectionPictures;
// None: the cuts are not split.
extern const Family<std::optional<PencilOutput>> kPencilPictures;
extern const Family<SteepOption> kSteepCutPictures;
