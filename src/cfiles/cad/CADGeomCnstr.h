// CADGeomCnstr: the circles that touch points, lines and circles.
//
// An entity is a FittedCurve: a line counts as endless, an arc as its whole circle, a line without length as a point.
//
//   const FittedCurve entities[] = {CADGeomCnstr_NearestElement(curve, picked), other, {mouse, mouse}};
//   QX_TRY(CADGeomCnstr_CircleTangent(entities, plane, circles));
#pragma once

#include <optional>
#include <span>
#include <vector>

#include "cfiles/curves/FittedCurve.h"
#include "cfiles/trace/trace.h"

struct TangentCircle {
  Vec3 centre;  // in the working plane's coordinates
  double radius = 0;
};

// The curve must not be empty.
FittedCurve CADGeomCnstr_NearestElement(const Trace &curve, const Vec3 &point);

// All circles that touch three entities, up to eight; or, for one entity and a point, the smallest. None is no failure.
// The plane becomes that of the entities, unless they lie on one line. NotPlanar when they share none; Collinear for
// three points on a line; AlgorithmFailed when a plane that stays does not hold them.
Status CADGeomCnstr_CircleTangent(std::span<const FittedCurve> entities, CoordFrame &plane,
                                  std::vector<TangentCircle> &circles);

// The one whose rim is nearest to the point; none when that lies outside them all.
std::optional<int> CADGeomCnstr_ChooseCandidate(std::span<const TangentCircle> circles, const Vec3 &point);
