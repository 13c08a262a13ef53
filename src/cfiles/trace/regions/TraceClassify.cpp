/*
 * Whether a point is inside is found by counting what a level ray towards +x crosses: an odd
 * number means inside, and touching the trace overrules the count. Elements are first cut into
 * pieces that are monotone in x and y, so each is crossed at most once. A single query walks the
 * pieces directly, while the classifier keeps them with an index of their boxes for repeated
 * queries. The search for an interior point shoots rays from the trace itself and puts the middles
 * between crossings to that classifier.
 */
#include "cfiles/trace/regions/TraceClassify.h"

#include "cfiles/curves/BoxIndex.h"
#include "cfiles/curves/cvX.h"
#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/TraceTransform.h"
#include "cfiles/trace/regions/TraceEnclosure.h"

namespace {

constexpr double kLeastDoubleArea = 1e-12;

// A part of an element along which x and y each only rise or only fall. Neighbours share their ends exactly, so a
// level ray through such an end crosses one of them, or both or neither where the trace only touches it.
struct Piece {
  enum class Shape { Line, LeftArc, RightArc };  // the side of its circle

  Vec3 from, to;
  Shape shape = Shape::Line;
  Vec3 centre;
  double radius = 0;

  BoundingBox Box(double margin) const {
    BoundingBox box = cv_BoxOfTwoPoints(from, to);
    bbox_ExpandBy(box, margin);
    return box;
  }

  bool Touches(const Vec3 &point, double margin) const {
    if (!bbox_ContainsPoint2D(point, Box(margin))) return false;
    if (shape == Shape::Line) return cv_ClosestPointOnSegment2D(point, from, to).distance <= margin;
    // This compares with the whole circle. The box test above is what limits it to the quarter
    // that the piece covers.
    return bs_IsEqualTol(DistanceXY(point, centre), radius, margin);
  }

  bool PassesRightOf(const Vec3 &point) const {
    // An end level with the point counts as below it. For pieces from y 0 to 1 and 1 to 2 and a
    // ray at 1, only the second is crossed. At a peak neither is, at a valley both are, and a
    // level piece does not count.
    if ((from.y <= point.y) == (to.y <= point.y)) return false;
    if (point.x < std::min(from.x, to.x)) return true;
    if (point.x > std::max(from.x, to.x)) return false;
    // The point is left of an upward line, or right of a downward one, when the cross product is
    // positive; only in the first case does the line lie to the right of the point.
    if (shape == Shape::Line) return (CrossXY(to - from, point - from) > 0) == (to.y > from.y);
    // Within the box of a quarter on the right side, a point inside the circle has the arc to its
    // right. For a quarter on the left side it is the point outside the circle that does.
    return (DistanceXY(point, centre) < radius) == (shape == Shape::RightArc);
  }
};

// Cuts at every quarter turn, going counter-clockwise whichever way the arc runs.
template <class Visit>
void ForEachArcPiece(const FittedCurveXY &curve, Visit &visit) {
  constexpr Vec3 kQuarterEnds[] = {kAxisY, -kAxisX, -kAxisY, kAxisX};
  const Arc &arc = curve.arc;
  // Angles are counted in quarter turns. An arc from 45 degrees with a sweep of 180 runs from 0.5
  // to 2.5 and gives three pieces: 45 to 90, 90 to 180 and 180 to 225.
  const double firstQuarter = arc.startAngle / (kPi / 2), lastQuarter = firstQuarter + curve.Sweep() / (kPi / 2);
  // With a sweep that is not a number, the test for the last quarter would stay false and the loop
  // would not end.
  if (!std::isfinite(lastQuarter)) return;
  Vec3 from = arc.clockwise ? curve.end : curve.start;
  const Vec3 end = arc.clockwise ? curve.start : curve.end;
  for (int quarter = static_cast<int>(firstQuarter);; ++quarter) {
    const bool isLast = quarter + 1 >= lastQuarter, isLeft = quarter % 4 == 1 || quarter % 4 == 2;
    // The last piece takes the given end rather than a computed one, so it shares that point
    // exactly with the next element.
    const Vec3 to = isLast ? end : arc.centre + arc.radius * kQuarterEnds[quarter % 4];
    visit(Piece{from, to, isLeft ? Piece::Shape::LeftArc : Piece::Shape::RightArc, arc.centre, arc.radius});
    if (isLast) return;
    from = to;
  }
}

template <class Visit>
void ForEachPiece(const Trace &trace, Visit &&visit) {
  for (const TraceElement &element : trace_Elements(trace)) {
    const FittedCurveXY curve = element.IsCurved() ? trace_FitElementXY(element) : FittedCurveXY();
    if (curve.straight) {
      visit(Piece{element.Start(), element.End()});
      continue;
    }
    ForEachArcPiece(curve, visit);
    if (curve.end != element.End()) visit(Piece{curve.end, element.End()});  // a circle that misses its end point
  }
  // A trace counts as closed before its ends are the very same, and a ray would slip through between them.
  if (trace.empty()) return;
  const Piece gap{trace_LastPosition(trace), trace_FirstPosition(trace)};
  // A level gap is left out because no level ray can cross it. A gap wider than the tolerance
  // stays open.
  if (gap.from.y != gap.to.y && trace_GetGapXY(trace) <= kTouchTolerance) visit(gap);
}

// An index of narrowed boxes groups them by height, so that all which a level ray meets are found in one place.
BoundingBox Narrowed(BoundingBox box) {
  // A power of two changes only the exponent, so short of underflow the order of the x values is
  // kept and boxes can still be compared with a window narrowed in the same way.
  constexpr double kNarrowing = 0x1p-40;
  box.min.x *= kNarrowing;
  box.max.x *= kNarrowing;
  return box;
}

// What a ray from a point towards +x meets.
struct Ray {
  Vec3 origin;
  double margin;
  bool touched = false, odd = false;

  void Meet(const Piece &piece) {
    // One touch settles the result, whatever the count of crossings comes to.
    touched = touched || piece.Touches(origin, margin);
    odd ^= piece.PassesRightOf(origin);
  }

  Containment Result() const {
    return touched ? Containment::OnBoundary : odd ? Containment::Inside : Containment::Outside;
  }
};

// Interior points.

constexpr int kRayCount = 36;
// In 36 steps of 11 degrees no direction comes twice, and none is parallel to an axis, where a ray
// could run along the side of an upright rectangle.
constexpr double kRayTurn = 11 * kRadiansPerDegree;

std::optional<Vec3> FirstElementMiddle(const Trace &trace) {
  for (const TraceElement &element : trace_Elements(trace)) {
    if (element.IsCurved() || DistanceXY(element.Start(), element.End()) > kPointTolerance) {
      return InXY(trace_ElementMidpoint(element));
    }
  }
  return std::nullopt;
}

// The parameters, ascending, at which a ray that starts on the curves meets them; none when it runs along one.
std::vector<double> RayCrossings(const FittedCurveXY &ray, const std::vector<FittedCurveXY> &curves) {
  // The ray starts on a curve, so 0 is always a crossing. If the curve reports it again, the two
  // lie so close together that the caller's width test passes over them.
  std::vector<double> parameters{0};
  for (const FittedCurveXY &curve : curves) {
    if (curve.straight) {
      const SegmentCrossings found = cvX_IntersectSegments2D(ray.start, ray.end, curve.start, curve.end);
      if (found.kind == SegmentRelation::Cross) {
        parameters.push_back(found.at[0].s);
      } else if (found.count > 0 && found.kind != SegmentRelation::LinesCross) {
        // An empty list gives the caller no interval to examine, so it goes on to the next
        // direction.
        return {};
      }
    } else {
      for (const Crossing &crossing : cvX_IntersectCurves(ray, curve)) parameters.push_back(crossing.s);
    }
  }
  std::sort(parameters.begin(), parameters.end());
  return parameters;
}

}  // namespace

Orientation trace_GetOrientation(const Trace &trace) {
  double sum = 0;
  for (const TraceElement &element : trace_Elements(trace)) sum += trace_ArcShoelaceTerm(element);
  // A sum close to 0 has no orientation, as for a line traced there and back, or a figure of eight
  // whose halves cancel.
  if (sum >= kLeastDoubleArea) return Orientation::CounterClockwise;
  return sum <= -kLeastDoubleArea ? Orientation::Clockwise : Orientation::None;
}

Containment trace_ClassifyPoint(const Vec3 &point, const Trace &trace, double margin) {
  Ray ray{point, margin};
  BoundingBox box;
  ForEachPiece(trace, [&](const Piece &piece) {
    ray.Meet(piece);
    box = bbox_Union(box, piece.Box(margin));
  });
  // The box is gathered in the same walk, so it can be asked only at the end. It matters for open
  // traces: from far left, a ray may cross one an odd number of times.
  return bbox_ContainsPoint2D(point, box) ? ray.Result() : Containment::Outside;
}

struct TraceClassifier::Pieces {
  std::vector<Piece> all;
  BoxIndex index;
  BoundingBox box;
  double margin = 0;
};

TraceClassifier::TraceClassifier(const Trace &trace, double margin) : pieces(std::make_unique<Pieces>()) {
  pieces->margin = margin;
  std::vector<BoundingBox> boxes;
  const int count = ring_Count(trace);
  boxes.reserve(count);
  pieces->all.reserve(count);
  ForEachPiece(trace, [&](const Piece &piece) {
    pieces->all.push_back(piece);
    pieces->box = bbox_Union(pieces->box, piece.Box(margin));
    // The boxes go in step with `all`, because the index reports a piece by its position.
    boxes.push_back(Narrowed(piece.Box(margin)));
  });
  pieces->index = BoxIndex(boxes);
}

// The moves and the destructor are defined here because deleting `Pieces` needs its full
// definition. A classifier that was moved from has none and must not be asked.
TraceClassifier::TraceClassifier(TraceClassifier &&) noexcept = default;
TraceClassifier &TraceClassifier::operator=(TraceClassifier &&) noexcept = default;
TraceClassifier::~TraceClassifier() = default;

Containment TraceClassifier::Classify(const Vec3 &point) const {
  if (!bbox_ContainsPoint2D(point, pieces->box)) return Containment::Outside;
  Ray ray{point, pieces->margin};
  // The window has no height, yet it finds pieces just above or below the ray, since their boxes
  // were widened by the margin. Pieces wholly to the left are left out, as they can be neither
  // crossed nor touched.
  const BoundingBox window = Narrowed({point, {DBL_MAX, point.y}});
  pieces->index.ForEachOverlap(window, [&](int i, const BoxIndex::Rect &box) {
    // Most pieces pass well to the right, and their box alone says so.
    const double clearance = std::min(point.y - box.minY, box.maxY - point.y);
    // With margin 0.01, a piece from y 0 to 1 has a box from -0.01 to 1.01. At y 0.5 the clearance
    // is 0.51, so the ray surely crosses it once. At y 0.005 it is 0.015, not above 0.02, and the
    // piece itself is examined.
    if (box.minX > window.min.x && clearance > 2 * ray.margin) {
      ray.odd = !ray.odd;
    } else {
      ray.Meet(pieces->all[i]);
    }
  });
  return ray.Result();
}

bool trace_PointOutsideBoxXY(const Vec3 &point, const BoundingBox &box, double tolerance) {
  BoundingBox widened = box;
  bbox_ExpandBy(widened, tolerance);
  return !bbox_ContainsPoint2D(point, widened);
}

std::optional<Vec3> trace_FindInteriorPoint(double tolerance, const Trace &trace) {
  const std::optional<Vec3> start = FirstElementMiddle(trace);
  if (!start || ring_Count(trace) < 3) return std::nullopt;
  std::vector<FittedCurveXY> curves;
  for (const TraceElement &element : trace_Elements(trace)) curves.push_back(trace_FitElementXY(element));
  const TraceClassifier classifier(trace);
  // Twice the diagonal of the box takes every ray from a point of the trace beyond the far side.
  const double length = 2 * LengthXY(bbox_Size(trace_GetBoundingBox(trace)));

  for (int attempt = 1; attempt <= kRayCount; ++attempt) {
    const FittedCurveXY ray(*start, *start + length * bs_RotateVector(kAxisX, kAxisZ, attempt * kRayTurn));
    const std::vector<double> parameters = RayCrossings(ray, curves);
    for (std::size_t i = 1; i < parameters.size(); ++i) {
      const Vec3 middle = ray.PointAt((parameters[i - 1] + parameters[i]) / 2);
      // Parameters are fractions of the ray. Crossings at 0 and 0.3 on a length of 20 are 6 apart,
      // so the middle is 3 from each. The classifier must still be asked, as the interval may lie
      // outside.
      const bool wide = (parameters[i] - parameters[i - 1]) * length > 2 * tolerance;
      if (wide && classifier.Classify(middle) == Containment::Inside) return middle;
    }
  }
  return std::nullopt;
}

bool trace_IsInsideInFrame(const CoordFrame &frame, const Trace &outer, const Trace &inner) {
  // Both are copied into the frame because the test works in XY. An inner trace on the boundary
  // counts as inside.
  const Owned<Trace> localOuter = trace_CopyInFrame(frame, outer), localInner = trace_CopyInFrame(frame, inner);
  return TraceEnclosure(*localOuter).Classify(*localInner) != Containment::Outside;
}
