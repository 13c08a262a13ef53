// The walk along a line: drops at a steady step, more where the tip's path bends or the tool leaves the part, and a
// pair of positions close on either side of each sharp change of contact. It does not know how a drop is made, so it
// serves drops along Z (projline.h) and radial ones alike.
#pragma once

#include <functional>
#include <optional>

#include "cfiles/base/containers/stack.h"
#include "cfiles/contact/drop/TPOS.h"

// Takes positions in their order. A failure ends what was going on and is handed up.
using PositionSink = std::function<Status(const ToolPosition &position)>;

// What becomes of the middle between two positions.
enum class Refinement {
  Discard,
  Retain,  // it is handed on
  Refine,  // it is, and both halves are looked at in their turn
};

struct WalkRules {
  using Position = const ToolPosition &;

  double tolerance = 0;
  double step = 0;
  // Is given a new position that has only its query point.
  std::function<Status(ToolPosition &position)> drop;
  std::function<Refinement(Position before, Position middle, Position after, double tolerance)> refinement;
  // Is asked only about valid positions.
  std::function<bool(Position earlier, Position later)> isChange;
  // May be empty. The last word on two neighbours: a position well between them that the path must not miss.
  std::function<std::optional<ToolPosition>(Position before, Position after)> findMissed;
};

// Hands on positions from `start` to `end`, both included, the invalid ones too. `work` is scratch space.
// BadArgument unless tolerance and step are above 0 and the line is finite.
Status proj_DropAlongLine(const Vec3 &start, const Vec3 &end, const WalkRules &rules, Stack<ToolPosition> &work,
                          const PositionSink &append);

// The rules for drops along Z.

Refinement proj_LineRefineTest(const ToolPosition &before, const ToolPosition &middle, const ToolPosition &after,
                               double tolerance);
// Whether the contact steps from one level face to another, or proj_IsConcaveChange.
bool proj_IsContactChange(const ToolPosition &earlier, const ToolPosition &later);

// Their parts, for other rules.

// Whether the normals differ clearly, other than by the tool rolling over a ridge.
bool proj_IsConcaveChange(const ToolPosition &earlier, const ToolPosition &later);
// Whether the middle's contact lies off the line between the others, or its normal differs clearly from theirs.
bool proj_ContactStrays(const ToolPosition &before, const ToolPosition &middle, const ToolPosition &after,
                        double tolerance);
// The verdict where it does not depend on the shape of the path: for halves that are too short to matter,
// and for positions that touch nothing.
std::optional<Refinement> proj_RefinementByValidity(const ToolPosition &before, const ToolPosition &middle,
                                                    const ToolPosition &after, double tolerance);
// Whether the two are the bracket about a change.
bool proj_IsKindPairClose(const ToolPosition &a, const ToolPosition &b, double tolerance);
