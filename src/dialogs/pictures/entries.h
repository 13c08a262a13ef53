// The pictures of the ways into material, and from one cut to the next.
#pragma once

#include "cfiles/machining/MopCodes.h"
#include "dialogs/pictures/Family.h"

extern const Family<MaterialEntry> kMaterialEntryPictures;
extern const Family<AirEntry> kAirEntryPictures;
extern const Family<LinkMode> kTransferPictures;
