// The curves of an imported file. A drawing brings them as loose lines and arcs, and often some of them twice.
#pragma once

#include "CmdTargets/files/PartFormats.h"
#include "CmdTargets/part/PartModel.h"

struct JoinedCurves {
  ObjectList added;
  int doublesLeftOut = 0;
};

// Joins the curves that meet end to end, and moves them into the part. A joined curve has the attributes of its first
// piece. Unless the directions in the file are to be kept, ends that nearly meet are joined, too (NearEnds.h), and the
// curves are turned as DrawnDirections.h says.
//
// Pieces that were drawn twice: an open piece whose lines and arcs all lie exactly on others of its layer is left out,
// or they would become a loop there and back. A copy on another layer stays, and is joined only with pieces of that
// layer.
JoinedCurves part_AddJoinedCurves(ImportedPart &imported, PartModel &part);

// Tells the user how many pieces were left out: as a note, since a batch would stop at a warning.
void part_TellDoublesLeftOut(int count);
