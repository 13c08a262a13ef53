// The stretches of a stored operation that are the same in several versions. Only for the readers of MopArchive.h.
#pragma once

#include "cfiles/base/files/archive.h"
#include "cfiles/machining/MopArchive.h"

// Room that was left behind a block for later fields.
constexpr int mop_SpareBytes(int doubles, int integers) {
  return doubles * static_cast<int>(sizeof(double)) + integers * static_cast<int>(sizeof(std::int32_t));
}
inline constexpr int kMopSpareBytes = mop_SpareBytes(25, 25);

// Id, name and type.
Status mop_ReadIdentity(InputFile &file, MopRecord &op);
Status mop_ReadRotation(InputFile &file, MopRecord &op);
// From version 4 on: the rotation or the frame, and the spare bytes.
Status mop_ReadSetup(InputFile &file, MopRecord &op);
// The references, and the id of the region list.
Status mop_ReadRegions(InputFile &file, std::vector<std::int32_t> &references, MopRecord &op);
Status mop_ReadToolpathTail(InputFile &file, Toolpaths toolpaths, MopRecord &op);
