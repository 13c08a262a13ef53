// Floors: flat stand-ins for the part, made from an operation's curves, where the material is that the tool must not
// cross. The linker drops the tool onto one to learn whether it may stay down between two passes (PlanarRun.h).
//
// Curves may touch and overlap. A floor is null when its curves give no area.
#pragma once

#include <optional>

#include "cfiles/mesh/geom.h"
#include "cfiles/trace/trace.h"

// `tolerance` is the operation's and `radius` the tool's largest.

// A floor around the pockets and on their islands, at the top of the curves.
Owned<Geom> path25_MakePocketLinkFloor(double tolerance, double radius, const TraceList &curves);
// A rim around each face and its extension, and the islands. Without an extension, the face itself is floor, too.
Owned<Geom> path25_MakeFacingLinkFloor(double tolerance, double radius, double extension, const TraceList &curves);
// A band on the right of each curve, at its top. Along an open curve it is as wide as the radius. Along a closed curve
// a hair is enough, for no link can get to the other side without crossing it.
Owned<Geom> path25_MakeProfileLinkFloor(double tolerance, double radius, const TraceList &curves);

// A floor for carving, at the top: the insides of the curves or, with a frame, what lies around them, up to that
// distance from their box.
Owned<Geom> path25_MakeCarvingLinkFloor(double tolerance, std::optional<double> frame, double top,
                                        const TraceList &curves);

// Moves the meshes of a part into the floor. A part that is null adds nothing.
void path25_AddToFloor(Owned<Geom> part, Geom &floor);
