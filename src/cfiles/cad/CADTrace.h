// CADTrace: extending, trimming, filleting, chamfering and exploding curves, in planes of any slope.
//
// No routine changes the curves that it is given. A pick is the point of the curve under the click. A curve that is not
// planar gives NotPlanar.
#pragma once

#include <optional>

#include "cfiles/passes/offsets/traceoffset.h"

struct PickedCurve {
  const Trace &curve;
  Vec3 pick;
};

// Only boundaries in planes parallel to the curve's plane count; the curve itself may be among them. A straight curve
// lies in many planes. The one that counts is square to `up`, the construction plane's normal, if the curve lies in
// such a plane, and else level.

// Lengthens the end that is nearer to the pick, or without one both, to the next boundary; an end that meets none
// stays. BadArgument for a closed curve.
Status CADTrace_Extend(const Traces &boundaries, const Vec3 &up, const Trace &curve, std::optional<Vec3> pick,
                       Owned<Trace> &extended);
// What remains without the picked piece between two crossings. AlgorithmFailed when no boundary crosses.
Status CADTrace_Trim(const Traces &boundaries, const Vec3 &up, const PickedCurve &picked, TraceList &pieces);

// Corners between the picked pieces, where the curves cross next to the picks; of curves that don't reach each other,
// on the side of each on which the other was picked. Degenerate for parallel lines, AlgorithmFailed for curves that
// share no plane, BadArgument when there is no such corner or no room in it.

Status CADTrace_Fillet(const PickedCurve &a, const PickedCurve &b, double radius, Owned<Trace> &arc);
// Rounds the corner of a single curve that was picked on both sides of it. The result is the whole curve, running as it
// did, with the arc in it.
Status CADTrace_FilletCorner(const PickedCurve &picked, const Vec3 &secondPick, double radius, Owned<Trace> &rounded);
// Makes the chamfer between two straight curves; the length is the chamfer's own.
Status CADTrace_Chamfer(const PickedCurve &a, const PickedCurve &b, double length, Owned<Trace> &line);
// The piece of one curve that leads to the start of such a joint, and that of the other that leads on from its end.
// Null where the joint has used the curve up.
Status CADTrace_TrimToJoin(const Trace &a, const Trace &b, const Trace &joint, Owned<Trace> &before,
                           Owned<Trace> &after);

// A curve for each line, arc and circle; a copy of a curve that has none.
TraceList CADTrace_Explode(const Trace &curve);
