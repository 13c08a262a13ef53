// Cuts moves into a height map. Every node under a move is lowered to the lowest point of the tool over it, and marked;
// none is ever raised. That shows only an upright tool without undercuts: flat, ball and bull nose, straight or
// tapered, and drills, taps and boring bars.
#pragma once

#include <optional>

#include "cfiles/contact/drop/ToolFigure.h"
#include "cfiles/contact/stock/GBUFF.h"
#include "cfiles/machining/sim.h"

// None for a tool that a height map can't show.
std::optional<ToolFigure> CutEngine_FigureOf(const ToolEntry &tool);

// From tip to tip, in the world.
void CutEngine_CutSegment(const ToolFigure &tool, const Vec3 &from, const Vec3 &to, CellMark mark, HeightMap &map);

// Into the map of the stepper's model. What the shank of a mill touches is marked as by a rapid move, and only the
// flutes take anything. False, and nothing is cut, without a map or a tool that it can show, and when the frame or the
// move tilts the tool.
[[nodiscard]] bool CutEngine_CutStepperMove(const ClStepper &stepper);
