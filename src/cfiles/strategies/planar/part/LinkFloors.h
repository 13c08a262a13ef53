// Floors: flat stand-ins for the part, made from an operation's curves, where the material is that the tool must not
// cross. The linker drops the tool onto one to learn whether it may stay down between two passes (PlanarRun.h).
//
// Curves may touch and overlap. A floor is null when its curves give no area.
#pragma once

#include <optional>

#include "cfiles/mesh/geom.h"
#include "cfiles/trace/trace.h"

// `tolerance` is the operation's and `radius` the tool's largest.

// Around the pockets and on their islands, at the top of the curves.
Owned<Geom> path25_MakePocketLinkFloor(double tolerance, double radius, const TraceList &curves);
// A rim around each face and its extension (all of it, without one), and the islands.
Owned<Geom> path25_MakeFacingLinkFloor(double tolerance, double radius, double extension, const TraceList &curves);
// A band on the right of each curve, at its top: as wide as the radius behind an open one, a hair inside a closed one,
// which no link can enter without crossing it.
Owned<Geom> path25_MakeProfileLinkFloor(double tolerance, double radius, const TraceList &curves);

// For carving, at the top: the insides of the curves or, with a frame, what lies around them up to so far from their
// box.
Owned<Geom> path25_MakeCarvingLinkFloor(double tolerance, std::optional<double> frame, double top,
                                        const TraceList &curves);

// Null adds nothing.
void path25_AddToFloor(Owned<Geom> part, Geom &floor);
