// The profile of a moulding bit, from a drawing or a region file.
#pragma once

#include "CmdTargets/part/PartModel.h"

// The file's first curve, in the part's unit. If that is a single line or arc, it is joined to what meets it. Only if
// the joined curve is no profile, the single line or arc is taken alone, as for a V-bit. Null if the file is missing or
// can't be read, or if neither of the two is a profile, which runs from a tip up.
Owned<Trace> toolprofile_Read(const std::string &path, const PartModel &part);
