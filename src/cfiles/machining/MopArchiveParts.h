// The stretches of a stored operation that are the same in several versions. Only for the readers of MopArchive.h.
#pragma once

#include "cfiles/base/files/archive.h"
#include "cfiles/machining/MopArchive.h"

// The size of the room that is kept behind a block for later fields.
constexpr int mop_SpareBytes(int doubles, int integers) {
  return doubles * static_cast<int>(sizeof(double)) + integers * static_cast<int>(sizeof(std::int32_t));
}
inline constexpr int kMopSpareBytes = mop_SpareBytes(25, 25);

// Reads id, name and type.
Status mop_ReadIdentity(InputFile &file, MopRecord &op);
Status mop_ReadRotation(InputFile &file, MopRecord &op);
// Reads a table rotation or a Set MCS frame as it is stored from version 4 on, and skips the spare bytes behind it.
Status mop_ReadSetup(InputFile &file, MopRecord &op);
// Reads the references to the regions, and the id of the region list.
Status mop_ReadRegions(InputFile &file, std::vector<std::int32_t> &references, MopRecord &op);
Status mop_ReadToolpathTail(InputFile &file, Toolpaths toolpaths, MopRecord &op);
