// Which side of a loose face is out. IGES doesn't say it: of one solid some faces look outwards, and others inwards.
#pragma once

#include "kits/hwtranslate/Source.h"

// Turns over what looks into its solid. An open surface keeps its sides, and so does all when it takes too long.
void FaceOutwards(std::vector<Item> &items);
