// The curves of a level: which boundaries of a region stand at its height, and the nodes that carry its passes.
#pragma once

#include "cfiles/passes/levels/tah.h"

// The tops of all islands of the region, highest first, each height once.
ElemArray<double> tah_CollectLevelHeights(const NestNode &region);

// Appends copies: of the node's own boundary, and of all below it that reach up to the height. -DBL_MAX takes all.
void tah_CollectNestTraces(double height, const NestNode &node, TraceList &list);
void tah_CollectListTraces(double height, const NestTree &nodes, TraceList &list);

// The traces alone, in new nodes.
TraceList tah_CopyTraces(const TraceList &traces);

// Appends the stretches of a border that are walls (kPointClass1), and tells whether that is the whole of it. A border
// without classes is all wall.
bool tah_SplitTraceAtFlaggedPoints(const Trace &trace, TraceList &pieces);
// The stretches of a border that aren't walls. A border without classes has none.
TraceList tah_OpenSidesOf(const Trace &trace);

// The tree of the curves, which it borrows.
NestTree tah_NestOf(TraceList &curves);

// Gives a level the nests and pass lists of another, all flat at its own height.
void tah_CopyLevel(const ZLevel &source, ZLevel &level);

// Replaces the level's nest by a flat list, a node for each of its regions.
void tahnest_MakeLevelNestNodes(ZLevel &level);
// Adds a copy of each of the level's regions for the finishing passes, with a node of its own.
void tahnest_CopyLevelNestNodes(ZLevel &level);

// Moves the curves of all levels, from the highest down, to `curves`, and appends a node for each.
void tahzlevel_LevelsToNestList(ZLevels &levels, NestTree &nests, TraceList &curves);
