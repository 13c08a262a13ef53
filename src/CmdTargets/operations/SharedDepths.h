// Operations that go equally deep along the same curves, as a pocket and what finishes its walls. When one of them gets
// another depth, the others would leave a step there, or a groove round the floor.
#pragma once

#include "CmdTargets/part/PartModel.h"

// How deep a 2.5-axis operation goes below its curves, or below "Top (T)".
double depths_Of(const MopBlocks &op);

// Finds the operations along the same curves that went exactly as deep as `edited` did with its old blocks, `before`,
// and no longer do. None if the depth of `edited` has stayed or comes from the part. None either if one of them is a
// copy of `edited`: nobody knows yet what the copy is for.
std::vector<MopRecord *> depths_FindLeftBehind(const MopBlocks &before, const MopRecord &edited, const PartModel &part);

// Gives the operation another depth, and puts its toolpath out of date. The finishing depth stays, the roughing depth
// changes.
void depths_Change(double depth, MopRecord &op, PartModel &part);
