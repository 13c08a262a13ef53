/*
 * Turns runs of GOTO records into CIRCLE records. One walk over the toolpath gathers a run until
 * another kind of record ends it; the run is then cut greedily, from its start, into the longest
 * stretches that pass the circle tests. Each pass ends by stroking the small circles. Fitting by
 * planes makes up to three passes over the same records, so a later plane gets only the points
 * that the earlier ones left.
 */
#include "cfiles/toolpath/edit/ClsArc.h"

#include <algorithm>
#include <span>
#include <vector>

#include "cfiles/base/geometry/bs.h"
#include "cfiles/toolpath/clsmodes.h"
#include "cfiles/toolpath/edit/clscleanup.h"

namespace {

// Three points nearly always give a circle, so the fourth is the first that can refute one.
constexpr std::size_t kFewestPoints = 4;
constexpr double kNormalTolerance = 5e-7;
// Ends this close still coincide after they are written with six decimals, or were one point all along.
constexpr double kClosedGap = kPointTolerance / 10;
// In fit tolerances.
constexpr double kSmallRadius = 5, kShortestArc = 10, kReserved = 1000, kLargestRadius = 100000;

using Points = std::span<const Vec3>;

bool IsRamp(MotionCode code) {
  using enum MotionCode;
  return code == PathRampEngage || code == LinearRampEngage || code == HelixRampEngage;
}

class Fitter {
 public:
  Fitter(const ClsArcParams &given, std::optional<Vec3> planeNormal) : params(given), normal(planeNormal) {}

  void FitRuns(ClsToolpath &toolpath) {
    ClsModes modes;
    bool spared = false;
    for (ClsRecord &record : toolpath.records) {
      modes.Note(record);
      // A ramp stays spared until the next motion marker, whatever other records come between.
      if (record.kind == ClsKind::MotionType) spared = params.sparesRamps && IsRamp(record.motion());
      if (record.kind == ClsKind::Goto && !modes.InBlock() && !spared) {
        records.push_back(&record);
        run.push_back(record.position());
      } else {
        // The run ends before the current record, so the records that are removed or inserted here
        // all lie behind the loop.
        FitRun(toolpath);
      }
    }
    FitRun(toolpath);
  }

 private:
  struct Fit {
    ClsCircle circle;
    std::size_t count;  // of points
  };

  // Neighbouring arcs share a point. With 10 points and a fit of 6 from point 0, records 1 to 4
  // go, the circle is put after record 0, and the search goes on at point 5. Without a fit it
  // moves on by one point. An arc that is too short keeps its points, and the search still goes on
  // at its end.
  void FitRun(ClsToolpath &toolpath) {
    for (std::size_t start = 0; start + kFewestPoints <= run.size();) {
      const std::optional<Fit> fit = LongestFit(Points(run).subspan(start));
      const std::size_t end = start + (fit ? fit->count - 1 : 1);
      if (fit && ArcLength(fit->circle, run[start], run[end]) >= params.minArcLength) {
        for (std::size_t i = start + 1; i < end; ++i) bslist_Remove(records[i], toolpath.records);
        bslist_InsertAfter(cls_NewRecord(ClsKind::Circle, toolpath), *records[start])->circle() = fit->circle;
      }
      start = end;
    }
    records.clear();
    run.clear();
  }

  // The number of points with which the search for an arc begins. Four points of a dense run are too close together to
  // tell a circle.
  std::size_t FirstCount(Points points) const {
    // With a tolerance of 0.01 and a shortest arc of 0.1414 the reach is 0.0707. Points 0.01 apart
    // then span 0.03 with 4 points and 0.07 with 8, so the search begins with 16, if the run has
    // that many.
    const double reach = std::max(params.fitTolerance, params.minArcLength / 2);
    std::size_t count = kFewestPoints;
    while (2 * count <= points.size() && Distance(points[0], points[count - 1]) <= reach) count *= 2;
    return count;
  }

  // The end moves on in doubling steps, and after the first miss in halving ones: n log n tests for n points.
  std::optional<Fit> LongestFit(Points points) const {
    const std::size_t first = FirstCount(points);
    std::optional<ClsCircle> circle = CircleOn(points.first(first));
    if (!circle) return std::nullopt;
    Fit best{*circle, first};
    bool missed = false;
    // Say 13 of 20 points lie on the arc and the search begins with 4. It accepts 8, misses 16,
    // accepts 12, misses 16 and 14, accepts 13, misses 14 and stops as the step becomes 0. After a
    // miss, a hit keeps the step as it is. The step is cut to the points that are left, so it is
    // also 0 when the whole run fits.
    for (std::size_t step = first; (step = std::min(step, points.size() - best.count)) > 0;) {
      circle = CircleOn(points.first(best.count + step));
      if (circle) best = {*circle, best.count + step};
      missed = missed || !circle;
      step = !missed ? 2 * step : circle ? step : step / 2;
    }
    return best;
  }

  std::optional<ClsCircle> CircleOn(Points points) const {
    const double gap = Distance(points.front(), points.back());
    const bool closed = gap <= kClosedGap;
    // A post that rounds the ends of a nearly full circle could make next to nothing of it.
    if (!closed && gap <= params.fitTolerance) return std::nullopt;
    const std::size_t last = points.size() - 1;
    // In a closed run the first and last points coincide and can't both help to define the circle,
    // so points at one and two thirds are taken. Of 13 points these are 4 and 8; an open run uses
    // 6 and 12.
    const Vec3 &through = points[last / (closed ? 3 : 2)], &end = points[closed ? 2 * last / 3 : last];
    ClsCircle circle;
    if (cls_CircleThrough3Points(points[0], through, end, circle) != Status::Ok) return std::nullopt;
    if (circle.radius > params.maxRadius || !SnapToPlane(circle.axis)) return std::nullopt;
    return StaysOn(circle, points) && GoesRoundOnce(circle, points) ? std::optional(circle) : std::nullopt;
  }

  // The axis becomes the exact normal or its opposite, whichever is nearer, because its sense
  // gives the direction of travel. The result tells whether the old axis was close enough.
  bool SnapToPlane(Vec3 &axis) const {
    if (!normal) return true;
    const Vec3 exact = Dot(axis, *normal) > 0 ? *normal : Vec3{} - *normal;
    return bs_PointsEqualTol(std::exchange(axis, exact), exact, kNormalTolerance);
  }

  bool StaysOn(const ClsCircle &circle, Points points) const {
    const double tolerance = params.fitTolerance, radius = circle.radius;
    // The lower bound keeps a radius below the tolerance from giving a negative number, whose
    // square would count as a real inner radius.
    const double inner = Square(std::max(radius - tolerance, kZeroTolerance)), outer = Square(radius + tolerance);
    // This is a squared length: that of the chord whose middle lies one tolerance inside the
    // circle. Radius 10 and tolerance 0.01 give 0.7996, a chord of about 0.894.
    const double longestChord = 4 * (Square(radius) - Square(radius - tolerance));
    const auto inBand = [&](const Vec3 &v) { return Dot(v, v) >= inner && Dot(v, v) <= outer; };
    for (std::size_t i = 1; i < points.size(); ++i) {
      const Vec3 radial = points[i] - circle.centre, chord = points[i] - points[i - 1];
      // The second vector leads to the chord's middle, which can leave the band although both ends
      // are in it.
      if (!inBand(radial) || !inBand(radial - chord * 0.5) || Dot(chord, chord) > longestChord) return false;
      if (std::abs(Dot(radial, circle.axis)) > tolerance) return false;
    }
    return true;
  }

  // Always forwards, and never past the start.
  static bool GoesRoundOnce(const ClsCircle &circle, Points points) {
    // The direction of travel at the start. Points more than half a turn on lie behind it, so a
    // point in front again after one behind has passed the start, unless it closes the circle.
    // Angles of 0, 90, 200, 300 and 360 degrees pass; with 370 as the last they fail.
    const Vec3 ahead = Cross(circle.axis, points[0] - circle.centre);
    bool secondHalf = false;
    for (std::size_t i = 1; i < points.size(); ++i) {
      if (Dot(Cross(circle.axis, points[i - 1] - circle.centre), points[i] - points[i - 1]) < 0) return false;
      const bool behindStart = Dot(points[i] - points[0], ahead) < 0;
      if (secondHalf && !behindStart && Distance(points[i], points[0]) > kClosedGap) return false;
      secondHalf = secondHalf || behindStart;
    }
    return true;
  }

  // An arc without a valid path counts as length 0, so any positive minimum rejects it.
  static double ArcLength(const ClsCircle &circle, const Vec3 &start, const Vec3 &end) {
    ClsArcPath path;
    return cls_ArcPath(circle, start, end, path) == Status::Ok ? path.sweep * circle.radius : 0;
  }

  // Held by reference, so the parameters must outlive the fitter.
  const ClsArcParams &params;
  std::optional<Vec3> normal;
  std::vector<ClsRecord *> records;  // of the run
  // Runs parallel to `records`: the same index means the same point.
  std::vector<Vec3> run;
};

Status FitPass(const ClsArcParams &params, std::optional<Vec3> normal, ClsToolpath &toolpath) {
  Fitter(params, normal).FitRuns(toolpath);
  return cls_StrokeSmallCircles(params.fitTolerance, kSmallRadius * params.fitTolerance, toolpath);
}

}  // namespace

ClsArcParams ClsArc_DefaultParams(bool metric) {
  const double tolerance = metric ? 0.01 : 0.001;
  return {.tolerance = tolerance,
          .fitTolerance = tolerance,
          .minArcLength = std::sqrt(2 * tolerance),
          .reserved = metric ? 500.0 : 50.0,
          .maxRadius = metric ? 1000.0 : 100.0,
          .fitXY = true,
          .fitXZ = true,
          .fitYZ = true};
}

// A tolerance of 0.01 gives arcs from 0.1 long and radii up to 1000. Ramps are not spared.
ClsArcParams ClsArc_ParamsFor(double tolerance) {
  return {.tolerance = tolerance,
          .fitTolerance = tolerance,
          .minArcLength = kShortestArc * tolerance,
          .reserved = kReserved * tolerance,
          .maxRadius = kLargestRadius * tolerance,
          .fitXY = true,
          .fitXZ = true,
          .fitYZ = true};
}

// If a pass fails, the arcs of the passes before it stay in the toolpath.
Status ClsArc_FitByPlanes(const ClsArcParams &params, ClsToolpath &toolpath) {
  if (params.fitXY) QX_TRY(FitPass(params, kAxisZ, toolpath));
  if (params.fitXZ) QX_TRY(FitPass(params, kAxisY, toolpath));
  if (params.fitYZ) QX_TRY(FitPass(params, kAxisX, toolpath));
  return Status::Ok;
}

Status ClsArc_FitAnyPlane(const ClsArcParams &params, ClsToolpath &toolpath) {
  return FitPass(params, std::nullopt, toolpath);
}
