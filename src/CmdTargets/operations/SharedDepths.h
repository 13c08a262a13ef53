// Operations that go equally deep along the same curves, as a pocket and what finishes its walls. When one of them gets
// another depth, the others would leave a step there, or a groove round the floor.
#pragma once

#include "CmdTargets/part/PartModel.h"

// Of the 2.5-axis operations; below a curve, or below "Top (T)".
double depths_Of(const MopBlocks &op);

// Those that went exactly as deep as `edited` did with the blocks of `before`, and no longer do. None where its depth
// stays or comes from the part, and where it has a copy, of which nobody knows the purpose yet.
std::vector<MopRecord *> depths_FindLeftBehind(const MopBlocks &before, const MopRecord &edited, const PartModel &part);

// What changes is roughed. Its toolpath is then out of date.
void depths_Change(double depth, MopRecord &op, PartModel &part);
