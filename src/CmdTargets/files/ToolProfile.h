// The profile of a moulding bit, from a drawing or a region file.
#pragma once

#include "CmdTargets/part/PartModel.h"

// The file's first curve, in the part's unit. If that is a single line or arc, it is joined to what meets it, unless it
// is the whole profile, as of a V-bit. Null if the file is missing or can't be read, or if neither the joined curve nor
// the single one is a profile, which runs from a tip up.
Owned<Trace> toolprofile_Read(const std::string &path, const PartModel &part);
