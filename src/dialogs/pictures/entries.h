// The pictures of the ways into, between and out of the cuts.
#pragma once

#include "cfiles/machining/MopCodes.h"
#include "dialogs/pictures/Family.h"

extern const Family<MaterialEntry> kMaterialEntryPictures;
extern const Family<AirEntry> kAirEntryPictures;
extern const Family<LinkMode> kTransferPictures;
extern const Family<LeadKind> kExitPictures;
