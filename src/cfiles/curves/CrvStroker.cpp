/*
 * Picks sampling parameters by repeated halving. CrvStroker_StrokeParams takes the first
 * parameters from InitialParams and hands each interval between neighbours to CrvStroker_Refine,
 * which splits it until CrvStroker_ChordTest passes or halving must stop. The results gather in
 * the Stroker in ascending order and reach the caller only when no evaluation has failed.
 */
#include "cfiles/curves/CrvStroker.h"

#include <algorithm>

#include "cfiles/curves/cv.h"

namespace {

// A curve with a jump never passes the chord test there.
constexpr int kMaxDepth = 40;

struct Sample {
  double t = 0;
  Vec3 point;
};

struct Stroker {
  double tolerance;
  const CurveEvaluator &evaluate;
  ElemArray<double> params;  // ascending

  Status SampleAt(double t, Sample &sample) const {
    sample.t = t;
    return evaluate(t, sample.point);
  }
};

// Drops what is not above the last parameter, so a value that the splitter gives twice appears
// once.
void CrvStroker_AddParam(double t, Stroker &stroker) {
  if (stroker.params.empty() || t > stroker.params.back()) array_Append(t, stroker.params);
}

Status CrvStroker_ChordTest(const Stroker &stroker, const Sample &from, const Sample &to, bool &passes) {
  passes = true;
  if (Distance(from.point, to.point) < stroker.tolerance) return Status::Ok;
  // The middle alone would not do: a symmetric S crosses its chord there and would pass as
  // straight.
  for (int quarter = 1; quarter <= 3 && passes; ++quarter) {
    Vec3 point;
    QX_TRY(stroker.evaluate(from.t + quarter * (to.t - from.t) / 4, point));
    if (cv_ProjectPointOnLine(point, from.point, to.point).distance > stroker.tolerance) passes = false;
  }
  return Status::Ok;
}

// Adds the parameters after `from`, up to and including `to`.
Status CrvStroker_Refine(const Sample &from, const Sample &to, int depth, Stroker &stroker) {
  const double t = (from.t + to.t) / 2;
  // The midpoint equals an end when no double lies between the two, and halving could not go on.
  bool done = depth == kMaxDepth || t == from.t || t == to.t;
  if (!done) QX_TRY(CrvStroker_ChordTest(stroker, from, to, done));
  if (done) {
    CrvStroker_AddParam(to.t, stroker);
    return Status::Ok;
  }
  Sample middle;
  QX_TRY(stroker.SampleAt(t, middle));
  // The first half must come first, because CrvStroker_AddParam ignores parameters that arrive out
  // of order.
  QX_TRY(CrvStroker_Refine(from, middle, depth + 1, stroker));
  return CrvStroker_Refine(middle, to, depth + 1, stroker);
}

// Ascending, and ending with `end`.
Status InitialParams(const Stroker &stroker, const CurveSplitter &split, const Sample &start, const Sample &end,
                     ElemArray<double> &params) {
  QX_TRY(split ? split(start.t, end.t, params) : CrvStroker_DefaultSplit(start.t, end.t, params));
  // The one chord of a closed curve would pass as too short to matter.
  const bool closed = end.t - start.t > kPointTolerance && Distance(start.point, end.point) <= stroker.tolerance;
  // A full circle from 0 to 2 pi would begin with these two ends alone, and now also gets pi.
  if (closed && params.size() == 2) array_Append((start.t + end.t) / 2, params);
  // Written as a negation so that NaN goes too, which would upset the sort. The end is put back
  // last, so the list has at least two elements.
  array_RemoveIf([&](double t) { return !(t < end.t); }, params);
  if (params.empty()) array_Append(start.t, params);
  std::ranges::sort(params);
  array_Append(end.t, params);
  return Status::Ok;
}

}  // namespace

Status CrvStroker_DefaultSplit(double t0, double t1, ElemArray<double> &params) {
  params.elements = {t0, t1};
  return Status::Ok;
}

Status CrvStroker_StrokeParams(double tolerance, double t0, double t1, ElemArray<double> &params,
                               const CurveEvaluator &evaluate, const CurveSplitter &split) {
  if (!evaluate) return Status::NullReference;
  if (!(t0 <= t1 && tolerance >= 0)) return Status::BadArgument;
  if (t0 == t1) {
    array_Clear(params);
    return Status::Ok;
  }
  Stroker stroker{tolerance == 0 ? bs_GetTolerance(Tolerance::General) : tolerance, evaluate};
  Sample from, to;
  ElemArray<double> initial;
  QX_TRY(stroker.SampleAt(t0, from));
  QX_TRY(stroker.SampleAt(t1, to));
  QX_TRY(InitialParams(stroker, split, from, to, initial));
  CrvStroker_AddParam(initial[0], stroker);
  for (int i = 1; i < initial.size(); ++i, from = to) {
    QX_TRY(stroker.SampleAt(initial[i], to));
    QX_TRY(CrvStroker_Refine(from, to, 0, stroker));
  }
  params = std::move(stroker.params);
  return Status::Ok;
}

// The angle is the ellipse's parameter, and not the direction seen from the centre: with radii 2
// and 1, pi / 4 gives (1.41, 0.71), which lies at about 27 degrees.
Status CrvStroker_EvaluateEllipse(const Ellipse &ellipse, double angle, Vec3 &point) {
  CoordFrame frame{ellipse.centre};
  QX_TRY(bs_FrameFromXZ(ellipse.majorDirection, ellipse.normal, frame.axes));
  point = ToWorld(frame, {ellipse.majorRadius * std::cos(angle), ellipse.minorRadius * std::sin(angle), 0});
  return Status::Ok;
}
