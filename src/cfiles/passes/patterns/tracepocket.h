// The offset pattern of a pocket: passes that follow the walls, one step-over apart, until it is empty.
//
//   QX_TRY(tahcutpat_PocketPattern(values, tree));  // tracepocket_MakeOffsetPocketPasses for every region
//   tracepocket_AlignPassStartsInTree(values, tree);
//   if (values.cleanup) QX_TRY(TraceUncut_CleanPocketRest(values, reach, tree));
//   tracepocket_LinkPassesInTree(values.stepover, tree);
//
// Until they are linked the passes hang in trees, on the region's `subTree`. Each wall is a root, of level 0; the
// children of a pass are those of the next level beside it.
#pragma once

#include <span>

#include "cfiles/passes/patterns/PatternValues.h"

using PassTreeNode = TraceTreeNode;
using PassTree = List<PassTreeNode>;

// Replaces the region's `subTree`; the boundary's tree is the first. Without `cleanup`, cores and necks that the passes
// would leave get their spurs here. BadStepover for one that makes too many passes; Aborted.
Status tracepocket_MakeOffsetPocketPasses(const PatternValues &values, NestNode &region);
// Fixes the order of the passes and where each starts. From the Outside too, islands are reached from cleared ground.
void tracepocket_AlignPassStartsInTree(const PatternValues &values, NestTree &tree);
// Replaces the pass lists, and uses up the passes.
void tracepocket_LinkPassesInTree(double stepover, NestTree &tree);

// The steps for one region, which facing shares.

// Hangs each trace below the nearest pass of `front`, the level before, and makes them the new front. Without one they
// become roots.
void tracepocket_AddLevel(int level, TraceList traces, std::vector<PassTreeNode *> &front, PassTree &tree);
// Adds a level for each step-over that fits into `reach`, until passesAt(distance, traces) gives none.
Status tracepocket_AddLevels(double stepover, double reach, const std::function<Status(double, TraceList &)> &passesAt,
                             PassTree &tree);
// The same with the insets of a region, all from one diagram.
Status tracepocket_AddInsets(const PatternValues &values, const NestNode &region, PassTree &tree);

// In the order of machining, once that is fixed.
std::vector<PassTreeNode *> tracepocket_PassesInOrder(PassTree &tree);

// Which trees are cut from their root on, away from the wall; the others are cut towards it.
enum class RootFirst { None, FirstTree, All };

// Rounds all but the walls, and turns each pass the way of the cut direction. They come with the wall on their right.
void tracepocket_ShapePasses(const PatternValues &values, RootFirst rootFirst, PassTree &tree);
void tracepocket_AlignPassStarts(RootFirst rootFirst, double stepover, PassTree &tree);

// A pass that is close beside the one before it goes on with its list. Takes the traces out of the tree. With `fromAir`
// each list starts with a connection from the pass outside its first, or from the region's border.
List<TraceListHolder> tracepocket_LinkTree(double stepover, bool fromAir, const NestNode &region, PassTree &tree);
