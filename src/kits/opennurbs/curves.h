// The curves of a 3DM file with the file's own parameters, in which trims and their parts are given.
//
// The rational form of an arc has other parameters than the arc. So there are two NURBS forms: one of the exact shape,
// and one for building surfaces, which keeps the parameters and is off by 2.4e-6 of an arc's radius.
#pragma once

#include <optional>

#include "kits/opennurbs/classes.h"
#include "kits/opennurbs/opennurbs.h"

struct ArcSegment {
  Vec3 centre, x, y;  // the point at an angle is centre + x cos + y sin
  Interval angles, range;

  bool IsSound() const;
};

// A curve of segments that follow each other, in space and in their ranges. It is empty when it can't be used.
using StoredCurve = std::vector<std::variant<NlibCurve, ArcSegment>>;

// Empty for what is no curve of a known class.
StoredCurve ReadCurve(StoredObject object);
// Without the chunks of an object around it.
StoredCurve ReadBarePolyCurve(Chunk &data);
// Each segment by itself; any other curve is one.
std::vector<StoredCurve> ReadSegments(StoredObject object);

// For curves and surfaces: the knots, with the two that the file leaves out, and the control points.
NlibKnots ReadKnots(Chunk &data, int order);
std::vector<NlibPoint> ReadControlPoints(Chunk &data, int dimension, bool rational);

// What lies within a range of the parameter.
StoredCurve PartOf(const StoredCurve &curve, const Interval &range);

ON_Curve ExactForm(const StoredCurve &curve);
// The curve must not be empty.
NlibCurve FormWithSameParameters(const StoredCurve &curve);

void Reverse(NlibKnots &knots);
void Reverse(ON_Curve &curve);
std::int64_t BytesOf(const ON_Curve &curve);
