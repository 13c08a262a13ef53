// Reading curves.
#include "kits/opennurbs/curves.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

// Bounds the recursion between ReadNested and ReadPolySegments, which a file could otherwise drive
// down without end.
constexpr int kDeepestNesting = 32;
// One full turn, with a little room for rounding.
constexpr double kMostSweep = 2 * std::numbers::pi * (1 + 1e-9);

StoredCurve ReadNested(StoredObject object, int depth);

// An empty curve is how the readers here report one that can't be used; the archive isn't broken
// by it.
StoredCurve Checked(NlibCurve curve) {
  return E_curdef(curve) == Status::Ok ? StoredCurve{std::move(curve)} : StoredCurve{};
}

StoredCurve PolylineOf(const std::vector<Vec3> &points, std::vector<double> parameters) {
  if (parameters.empty()) return {};
  // A spline of degree 1 needs its first and last knots twice: the parameters 0, 1, 3 of three
  // points become 0, 0, 1, 3, 3.
  parameters.insert(parameters.begin(), parameters.front());
  parameters.push_back(parameters.back());
  NlibCurve curve{{1, std::move(parameters)}};
  for (const Vec3 &point : points) curve.points.push_back(NlibPointAt(point));
  return Checked(std::move(curve));
}

std::vector<double> ReadReals(Chunk &data) {
  std::vector<double> reals(data.Count(sizeof(double)));
  for (double &real : reals) real = data.Real();
  return reals;
}

StoredCurve ReadLine(Chunk &data) {
  data.Version();
  const std::vector<Vec3> ends{data.Point(), data.Point()};
  return PolylineOf(ends, {data.Real(), data.Real()});
}

StoredCurve ReadPolyline(Chunk &data) {
  data.Version();
  std::vector<Vec3> points(data.Count(sizeof(Vec3)));
  for (Vec3 &point : points) point = data.Point();
  return PolylineOf(points, ReadReals(data));
}

StoredCurve ReadArc(Chunk &data) {
  data.Version();
  const CoordFrame plane = data.Plane();
  const double radius = data.Real();
  data.Skip(72);
  // The radius goes into the two axes, so the segment doesn't keep it apart.
  const ArcSegment arc{plane.origin, plane.axes.x * radius, plane.axes.y * radius, data.Range(), data.Range()};
  return arc.IsSound() ? StoredCurve{arc} : StoredCurve{};
}

StoredCurve ReadNurbsCurve(Chunk &data) {
  data.Version();
  const int dimension = data.Int(), rational = data.Int(), order = data.Int();
  data.Skip(4 + 56);
  NlibKnots knots = ReadKnots(data, order);
  return Checked({std::move(knots), ReadControlPoints(data, dimension, rational)});
}

Interval RangeOf(const NlibCurve &curve) { return {curve.knots.Low(), curve.knots.High()}; }
Interval RangeOf(const ArcSegment &arc) { return arc.range; }
// From the start of the first segment to the end of the last, so the curve must not be empty.
Interval RangeOf(const StoredCurve &curve) {
  const auto range = [](const auto &segment) { return RangeOf(segment); };
  return {std::visit(range, curve.front()).from, std::visit(range, curve.back()).to};
}

// False when the new range is too short to tell the knots apart.
bool SetRange(const Interval &range, StoredCurve &curve) {
  // Taken before the loop, which changes the ends it is measured from. Moving a curve from 0 to 2
  // onto 5 to 9 puts a joint at 1 on 5 + 4 * 1/2 = 7.
  const Interval old = RangeOf(curve);
  for (auto &segment : curve) {
    if (auto *arc = std::get_if<ArcSegment>(&segment)) {
      arc->range = {range.MappedFrom(old, arc->range.from), range.MappedFrom(old, arc->range.to)};
      if (!arc->IsSound()) return false;
    } else {
      NlibCurve &spline = std::get<NlibCurve>(segment);
      for (double &knot : spline.knots.values) knot = range.MappedFrom(old, knot);
      if (E_curdef(spline) != Status::Ok) return false;
    }
  }
  return true;
}

// A segment that can't be read or fitted to its range stays in the list as an empty one, so that
// positions still match the joints. Joined then gives up the whole curve, while ReadSegments
// passes the gaps on to its caller.
std::vector<StoredCurve> ReadPolySegments(Chunk &data, int depth) {
  data.Version();
  std::vector<StoredCurve> segments(data.Count(2 * sizeof(double)));
  data.Skip(56);
  const std::vector<double> joints = ReadReals(data);
  // The joints include both ends, so three segments have four. If this fails, the archive is
  // broken and the loop below doesn't run.
  data.archive.Require(depth < kDeepestNesting && (segments.empty() || joints.size() == segments.size() + 1));
  for (std::size_t i = 0; i < segments.size() && !data.archive.broken; ++i) {
    segments[i] = ReadNested(ReadObject(data), depth + 1);
    if (!segments[i].empty() && !SetRange({joints[i], joints[i + 1]}, segments[i])) segments[i].clear();
  }
  return segments;
}

// The segments as one curve. Empty when a segment is missing, for without it the curve would have another shape.
StoredCurve Joined(std::vector<StoredCurve> segments) {
  StoredCurve curve;
  for (StoredCurve &segment : segments) {
    if (segment.empty()) return {};
    // The parts of a nested polycurve join the same flat list.
    std::ranges::move(segment, std::back_inserter(curve));
  }
  return curve;
}

StoredCurve ReadNested(StoredObject object, int depth) {
  switch (object.kind) {
    case ON_Class::Line: return ReadLine(object.data);
    case ON_Class::Polyline: return ReadPolyline(object.data);
    case ON_Class::Arc: return ReadArc(object.data);
    case ON_Class::NurbsCurve: return ReadNurbsCurve(object.data);
    case ON_Class::PolyCurve: return Joined(ReadPolySegments(object.data, depth));
    default: return {};
  }
}

}  // namespace

bool ArcSegment::IsSound() const {
  // The comparisons also refuse NaN. The length of a range can overflow to infinity even if both
  // its ends are finite, hence the last test.
  return angles.Length() > 0 && angles.Length() <= kMostSweep && range.Length() > 0 && std::isfinite(range.Length());
}

StoredCurve ReadCurve(StoredObject object) { return ReadNested(object, 0); }
StoredCurve ReadBarePolyCurve(Chunk &data) { return Joined(ReadPolySegments(data, 0)); }

std::vector<StoredCurve> ReadSegments(StoredObject object) {
  return object.kind == ON_Class::PolyCurve ? ReadPolySegments(object.data, 0)
                                            : std::vector<StoredCurve>{ReadCurve(object)};
}

NlibKnots ReadKnots(Chunk &data, int order) {
  // The clamp keeps the subtraction from overflowing, yet leaves a bad order recognisable: the
  // degree becomes -1 or one more than the highest allowed.
  NlibKnots knots{std::clamp(order, 0, kMaxNurbsDegree + 2) - 1, ReadReals(data)};
  if (knots.values.empty()) return knots;
  // The file leaves out the outermost knot at each end. A cubic with four points has six there, 0
  // 0 0 1 1 1, and needs eight.
  knots.values.insert(knots.values.begin(), knots.values.front());
  knots.values.push_back(knots.values.back());
  return knots;
}

std::vector<NlibPoint> ReadControlPoints(Chunk &data, int dimension, bool rational) {
  // Must come first: a dimension of 0 without weights would make Count divide by zero.
  if (!data.archive.Require(dimension == 2 || dimension == 3)) return {};
  std::vector<NlibPoint> points(data.Count((dimension + rational) * sizeof(double)));
  for (NlibPoint &point : points) {
    // The missing z of a flat curve is 0, and the weight of a point without one is 1.
    point = {{data.Real(), data.Real(), dimension == 3 ? data.Real() : 0}, rational ? data.Real() : 1};
  }
  return points;
}
