// Cuts moves into a height map. Every node under a move is lowered to the lowest point of the tool over it, and marked;
// no node is ever raised. So a height map can only show the cuts of an upright tool without undercuts: flat, ball and
// bull nose, straight or tapered, and drills, taps and boring bars.
#pragma once

#include <optional>

#include "cfiles/contact/drop/ToolFigure.h"
#include "cfiles/contact/stock/GBUFF.h"
#include "cfiles/machining/sim.h"

// The figure with which a tool cuts; none for a tool that a height map can't show.
std::optional<ToolFigure> CutEngine_FigureOf(const ToolEntry &tool);

// Cuts a straight move of the tip, given in the coordinates of the map.
void CutEngine_CutSegment(const ToolFigure &tool, const Vec3 &from, const Vec3 &to, CellMark mark, HeightMap &map);

// Cuts the stepper's current move into the height map of its model. Only the flutes of a mill take anything away; what
// its shank touches is marked as by a rapid move. False, and nothing is cut, without a map or a tool that it can show,
// and when the frame or the move tilts the tool.
[[nodiscard]] bool CutEngine_CutStepperMove(const ClStepper &stepper);
