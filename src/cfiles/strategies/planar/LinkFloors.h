// Floors: flat stand-ins for the part, made from an operation's curves, where the material is that the tool must not
// cross. The linker drops the tool onto one to learn whether it may stay down between two passes (PlanarRun.h).
//
// Curves may touch and overlap. A floor is null when its curves give no area.
#pragma once

#include <functional>

#include "cfiles/contact/projection/proj.h"
#include "cfiles/mesh/geom.h"

// `tolerance` is the operation's and `radius` the tool's largest.

// Around the pockets and on their islands, at the top of the curves.
Owned<Geom> path25_MakePocketLinkFloor(double tolerance, double radius, const TraceList &curves);
// A rim around each face and its extension (all of it, without one), and the islands.
Owned<Geom> path25_MakeFacingLinkFloor(double tolerance, double radius, double extension, const TraceList &curves);
// A band on the right of each curve, at its top: as wide as the radius behind an open one, a hair inside a closed one,
// which no link can enter without crossing it.
Owned<Geom> path25_MakeProfileLinkFloor(double tolerance, double radius, const TraceList &curves);

struct CarvedHeights {
  double top = 0, lowestTip = 0;
};

// For carving, at the top: the insides of the curves or, `framed`, what lies around them up to the tool's diameter
// from their box. `addHigher` may put more onto the floor, which must outlive the projection. NoToolpath when there is
// none; else fails as proj_CreateOrUpdate does.
Status path25_MakeFloorProjection(bool framed, const MachiningTolerances &tolerances, const CarvedHeights &heights,
                                  const MillToolRecord &tool, const TraceList &curves,
                                  const std::function<void(Geom &)> &addHigher, Owned<Geom> &floor,
                                  Owned<Projection> &projection);
