// The curves of an imported file. A drawing brings them as loose lines and arcs, and often some of them twice.
#pragma once

#include "CmdTargets/files/PartFormats.h"
#include "CmdTargets/part/PartModel.h"

struct JoinedCurves {
  ObjectList added;
  int doublesLeftOut = 0;
};

// Joins the curves that meet end to end and moves them into the part. Unless the file's directions are meant, near ends
// meet too (NearEnds.h), and the curves run as DrawnDirections.h says. A joined one has the attributes of its first
// piece. An open piece whose lines and arcs all lie exactly on others of its layer is left out, or they would become a
// loop there and back. One on another layer stays, and is joined only with pieces of that layer.
JoinedCurves part_AddJoinedCurves(ImportedPart &imported, PartModel &part);

// No warning, at which a batch would stop.
void part_TellDoublesLeftOut(int count);
