// Parts of curves, and their NURBS forms.
#include <algorithm>
#include <cmath>
#include <numbers>

#include "kits/opennurbs/curves.h"

namespace {

// At a quarter turn an exact piece has the middle weight cos 45° = 0.71; at a half turn it would
// be 0. A cubic piece of 10° is off by 0.1745^4 / 384 = 2.4e-6 of the radius.
constexpr double kExactArcStep = std::numbers::pi / 2, kCubicArcStep = std::numbers::pi / 18;
constexpr int kCubicsInSpan = 12;  // of a span that is no cubic itself
constexpr double kSameShare = 1e-9;

NlibPoint Between(const NlibPoint &a, const NlibPoint &b, double share) {
  return {Lerp(a.weighted, b.weighted, share), std::lerp(a.weight, b.weight, share)};
}

// The control point of a piece of the span that begins at knot `span`: its blossom with `count` arguments at the end of
// the piece and the others at its start.
NlibPoint PiecePoint(const NlibCurve &curve, int span, const Interval &piece, int count) {
  // De Boor's scheme with a parameter chosen for each round. In a cubic, count 0 gives the start
  // of the piece, 3 its end, and 1 takes the end once and the start twice, which is the second
  // Bézier point.
  const int degree = curve.knots.degree;
  const std::vector<double> &knots = curve.knots.values;
  std::vector<NlibPoint> points(curve.points.begin() + span - degree, curve.points.begin() + span + 1);
  for (int round = 1; round <= degree; ++round) {
    const double t = round <= count ? piece.to : piece.from;
    // Backwards, since points[i - 1] must still be that of the round before. The divisor isn't
    // zero as long as the span has length, and ForEachSpan visits no other.
    for (int i = degree; i >= round; --i) {
      const double low = knots[span - degree + i], high = knots[span + 1 + i - round];
      points[i] = Between(points[i - 1], points[i], (t - low) / (high - low));
    }
  }
  return points.back();
}

// Calls `visit` with the first knot and the parameters of each span, as far as it lies within the range.
template <class Visit>
void ForEachSpan(const NlibCurve &curve, const Interval &range, Visit &&visit) {
  const std::vector<double> &knots = curve.knots.values;
  for (int span = curve.knots.degree; span < curve.knots.PointCount(); ++span) {
    const Interval piece{std::max(knots[span], range.from), std::min(knots[span + 1], range.to)};
    if (piece.Length() > 0) visit(span, piece);
  }
}

void AppendKnots(int count, double value, NlibCurve &curve) {
  curve.knots.values.insert(curve.knots.values.end(), count, value);
}

// Empty when nothing is within the range.
NlibCurve SplinePart(const NlibCurve &curve, const Interval &range) {
  // Each span becomes a Bézier piece, with a point and `degree` knots shared at each joint. A
  // cubic part over two spans has 4 + 3 = 7 points and 4 + 3 + 3 + 1 = 11 knots.
  const int degree = curve.knots.degree;
  NlibCurve part{{degree}};
  ForEachSpan(curve, range, [&](int span, const Interval &piece) {
    if (part.empty()) AppendKnots(degree + 1, piece.from, part);
    for (int count = part.empty() ? 0 : 1; count <= degree; ++count)
      part.points.push_back(PiecePoint(curve, span, piece, count));
    AppendKnots(degree, piece.to, part);
  });
  if (!part.empty()) AppendKnots(1, part.knots.values.back(), part);
  return part;
}

// Whether a piece is so short, compared with the whole, that only rounding has made it. Such a piece is neither kept
// nor cut off.
bool IsCrumb(double length, const Interval &whole) { return length <= kSameShare * whole.Length(); }

void AppendPart(const NlibCurve &spline, const Interval &range, StoredCurve &part) {
  const Interval own{spline.knots.Low(), spline.knots.High()};
  const double length = std::min(own.to, range.to) - std::max(own.from, range.from);
  // A spline of which almost nothing would be cut goes in as it is. The length is negative when
  // the ranges don't touch; that too counts as a crumb.
  if (IsCrumb(own.Length() - length, own)) {
    part.push_back(spline);
  } else if (!IsCrumb(length, range)) {
    part.push_back(SplinePart(spline, range));
  }
}

void AppendPart(const ArcSegment &arc, const Interval &range, StoredCurve &part) {
  const Interval kept{std::max(arc.range.from, range.from), std::min(arc.range.to, range.to)};
  // Angles are cut in proportion: half a turn over 0 to 10, wanted from 5 on, leaves pi / 2 to pi
  // over 5 to 10.
  const Interval angles{arc.angles.MappedFrom(arc.range, kept.from), arc.angles.MappedFrom(arc.range, kept.to)};
  if (!IsCrumb(kept.Length(), range)) part.push_back(ArcSegment{arc.centre, arc.x, arc.y, angles, kept});
}

Vec3 Spoke(const ArcSegment &arc, double angle) { return arc.x * std::cos(angle) + arc.y * std::sin(angle); }
int StepsOf(const ArcSegment &arc, double step) {
  // The small deduction keeps rounding from adding a step: 2.0000000001 quarter turns stay 2
  // steps.
  return std::max(1.0, std::ceil(arc.angles.Length() / step - kSameShare));
}

NlibCurve ExactFormOf(const NlibCurve &spline) { return spline; }

NlibCurve ExactFormOf(const ArcSegment &arc) {
  // Each step adds the corner where its end tangents meet, and its end. A half turn gives 2 steps,
  // 5 points and the knots 0 0 0 1 1 2 2 2, which count steps and don't keep the arc's range.
  const int steps = StepsOf(arc, kExactArcStep);
  const double half = arc.angles.Length() / steps / 2, weight = std::cos(half);
  NlibCurve curve{{2, {0, 0, 0}}, {NlibPointAt(arc.centre + Spoke(arc, arc.angles.from))}};
  for (int step = 1; step <= steps; ++step) {
    const double end = arc.angles.from + 2 * half * step;
    curve.points.push_back(NlibPointAt(arc.centre + Spoke(arc, end - half) / weight, weight));
    curve.points.push_back(NlibPointAt(arc.centre + Spoke(arc, end)));
    AppendKnots(step < steps ? 2 : 3, step, curve);
  }
  return curve;
}

// A cubic spline from pieces of which the ends and the derivatives there are known.
class Cubic {
 public:
  struct End {
    Vec3 point, derivative;
  };

  // Pieces must come in order, each starting where the last one ended in space and parameter,
  // since only the first start point is stored.
  void Add(const Interval &piece, const End &start, const End &end) {
    if (curve.empty()) {
      AppendKnots(4, piece.from, curve);
      curve.points.push_back(NlibPointAt(start.point));
    } else if (Distance(start.derivative, last.derivative) <= kSameShare * Length(last.derivative)) {
      // Two of the three knots stay. The dropped point lies between its neighbours in the ratio of
      // the piece lengths, so the spline still passes through it.
      curve.knots.values.pop_back();  // a smooth joint needs no point of its own
      curve.points.pop_back();
    }
    const double third = piece.Length() / 3;
    for (const Vec3 &point : {start.point + start.derivative * third, end.point - end.derivative * third, end.point}) {
      curve.points.push_back(NlibPointAt(point));
    }
    AppendKnots(3, piece.to, curve);
    last = end;
  }

  void Add(const ArcSegment &arc) {
    const auto at = [&](double t) {
      const double angle = arc.angles.MappedFrom(arc.range, t);
      // The spoke a quarter turn ahead is the derivative by the angle; the factor, angle per
      // parameter, makes it one by the parameter.
      return End{arc.centre + Spoke(arc, angle),
                 Spoke(arc, angle + kExactArcStep) * (arc.angles.Length() / arc.range.Length())};
    };
    InSteps(arc.range, StepsOf(arc, kCubicArcStep),
            [&](const Interval &piece) { Add(piece, at(piece.from), at(piece.to)); });
  }

  void Add(const NlibCurve &spline) {
    const int degree = spline.knots.degree;
    const bool rational = std::ranges::any_of(spline.points, [](const NlibPoint &point) { return point.weight != 1; });
    ForEachSpan(spline, {spline.knots.Low(), spline.knots.High()}, [&](int span, const Interval &whole) {
      // One cubic matches a polynomial span up to degree 3 exactly; others are only approached.
      InSteps(whole, rational || degree > 3 ? kCubicsInSpan : 1, [&](const Interval &piece) {
        const auto point = [&](int count) { return PiecePoint(spline, span, piece, count); };
        const double pace = degree / piece.Length();
        Add(piece, EndAt(point(0), point(1), pace), EndAt(point(degree), point(degree - 1), -pace));
      });
    });
  }

  NlibCurve Finish() {
    // The curve is moved out, so this is called once, after at least one Add.
    AppendKnots(1, curve.knots.values.back(), curve);
    return std::move(curve);
  }

 private:
  static End EndAt(const NlibPoint &end, const NlibPoint &neighbour, double pace) {
    // The end derivative of a rational Bézier piece. At its far end the negative pace turns the
    // way back into one forwards.
    return {A_extpoc(end), (A_extpoc(neighbour) - A_extpoc(end)) * (pace * neighbour.weight / end.weight)};
  }

  template <class Visit>
  static void InSteps(const Interval &range, int steps, Visit &&visit) {
    const Interval all{0, 1.0 * steps};
    for (int step = 0; step < steps; ++step)
      visit(Interval{range.MappedFrom(all, step), range.MappedFrom(all, step + 1)});
  }

  NlibCurve curve{{3}};
  End last;
};

}  // namespace

StoredCurve PartOf(const StoredCurve &curve, const Interval &range) {
  StoredCurve part;
  if (!(range.Length() > 0)) return part;
  for (const auto &segment : curve) std::visit([&](const auto &each) { AppendPart(each, range, part); }, segment);
  return part;
}

ON_Curve ExactForm(const StoredCurve &curve) {
  ON_Curve exact;
  for (const auto &segment : curve)
    exact.segments.push_back(std::visit([](const auto &each) { return ExactFormOf(each); }, segment));
  return exact;
}

NlibCurve FormWithSameParameters(const StoredCurve &curve) {
  if (const auto *spline = std::get_if<NlibCurve>(&curve.front()); spline && curve.size() == 1) return *spline;
  Cubic cubic;
  for (const auto &segment : curve) std::visit([&](const auto &each) { cubic.Add(each); }, segment);
  return cubic.Finish();
}

// Reverses the direction of the knots, which keep their range.
void Reverse(NlibKnots &knots) {
  const double sum = knots.Low() + knots.High();
  std::ranges::reverse(knots.values);
  // Mirrored within the range, the reversed knots rise again: 0 0 1 3 3 becomes 0 0 2 3 3.
  for (double &knot : knots.values) knot = sum - knot;
}

void Reverse(ON_Curve &curve) {
  // Order and segments must both turn for the ends to meet. Each segment keeps its range, so the
  // ranges of several no longer follow each other.
  std::ranges::reverse(curve.segments);
  for (NlibCurve &segment : curve.segments) {
    Reverse(segment.knots);
    std::ranges::reverse(segment.points);
  }
}

std::int64_t BytesOf(const ON_Curve &curve) {
  std::int64_t bytes = sizeof curve;
  for (const NlibCurve &segment : curve.segments)
    bytes += sizeof segment + segment.knots.values.size() * (sizeof(NlibPoint) + sizeof(double));
  return bytes;
}
