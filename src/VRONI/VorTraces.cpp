#include <algorithm>

#include "VRONI/VorRuns.h"
#include "cfiles/trace/TraceMake.h"

namespace {

// Writes consecutive runs as one trace.
class RunWriter {
 public:
  RunWriter(const Vec3 &start, double height) : z(height), trace(ring_Create<TracePoint>()) { Add(start, 0); }

  // `wallAfter`: whether the run behind this one is a wall too, or there is none.
  void Write(const VorRun &run, const Vec3 &end, bool wallAfter) {
    const std::uint32_t own = run.openSide ? kPointClass2 : kPointClass1;
    if (run.openSide || !trace->back().flags) trace->back().flags = own;
    // A wall between two open sides needs a point of its own class.
    const bool between = !run.openSide && !wallAfter && trace->back().flags == kPointClass2;
    const int parts = between || IsTooLong(run, end) ? 2 : 1;
    const Vec3 start = InXY(trace_LastPosition(*trace));
    for (int i = 1; i <= parts; ++i) {
      if (IsBent(run, parts)) Add(OnArc(run, (i - 0.5) / parts), own | kPointArcInterior);
      Add(i == parts ? end : run.IsLine() ? Midpoint(start, end) : OnArc(run, 0.5), own);
    }
  }

  void WriteCircle(const VorRun &run) {
    const std::uint32_t own = run.openSide ? kPointClass2 : kPointClass1;
    trace->back().flags = own;
    for (const double t : {1.0 / 3, 2.0 / 3}) Add(OnArc(run, t), own | kPointArcInterior);
    Add(run.start, own);
  }

  Trace &Written() { return *trace; }
  Owned<Trace> Take() { return std::move(trace); }

 private:
  // Whether the parts of the run are clearly bent. Three points that are all but on a line would give anyone who fits
  // them another circle.
  static bool IsBent(const VorRun &run, int parts) {
    return run.radius * (1 - std::cos(run.sweep / parts / 2)) > kPointTolerance;
  }
  // Whether the run is too long for one arc. The nearer its ends come to each other, the more it matters when one lies
  // beside the circle.
  static bool IsTooLong(const VorRun &run, const Vec3 &end) {
    const auto isOff = [&](const Vec3 &p) {
      return std::abs(DistanceXY(p, run.centre) - run.radius) > kPointTolerance;
    };
    return std::abs(run.sweep) > (isOff(run.start) || isOff(end) ? kPi : kMaxArcSweep);
  }
  static Vec3 OnArc(const VorRun &run, double t) {
    return run.centre + bs_RotateVector(UnitOrZero(run.start - run.centre), kAxisZ, run.sweep * t) * run.radius;
  }
  void Add(const Vec3 &point, std::uint32_t flags) { trace_AppendPoint(*trace, {point.x, point.y, z}, flags); }

  double z;
  Owned<Trace> trace;
};

// Puts the runs beside a fold on the side of the runs before and behind it, if these agree.
void SettleFolds(std::vector<VorRun> &runs) {
  const std::size_t count = runs.size();
  for (std::size_t i = 0; i < count; ++i) {
    if (runs[i].besideFold) continue;
    std::size_t next = i + 1;
    while (runs[next % count].besideFold) ++next;
    if (runs[next % count].side != runs[i].side || runs[i].side == VorSide::Both) continue;
    for (std::size_t k = i + 1; k < next; ++k) runs[k % count].side = runs[i].side;
  }
}

// A run that is too short for the routines on traces gives its start to the next.
void DropShortRuns(std::vector<VorRun> &runs) {
  constexpr double kShortest = 2 * kPointTolerance;
  std::vector<VorRun> kept;
  for (std::size_t i = 0; i < runs.size(); ++i) {
    const bool round = std::abs(runs[i].sweep) > kPi && runs[i].radius > kShortest;
    if (round || DistanceXY(runs[i].start, runs[(i + 1) % runs.size()].start) > kShortest) kept.push_back(runs[i]);
  }
  runs = std::move(kept);
}

Owned<Trace> ClosedTrace(const std::vector<VorRun> &runs, double z) {
  RunWriter writer(runs[0].start, z);
  if (runs.size() == 1) {
    if (std::abs(runs[0].sweep) <= kPi) return nullptr;
    writer.WriteCircle(runs[0]);
    return writer.Take();
  }
  const bool openSeam = runs.front().openSide || runs.back().openSide;
  writer.Written().front().flags = openSeam ? kPointClass2 : kPointClass1;
  for (std::size_t i = 0; i < runs.size(); ++i) {
    const VorRun &next = runs[(i + 1) % runs.size()];
    writer.Write(runs[i], next.start, !next.openSide);
  }
  writer.Written().back().flags = writer.Written().front().flags;
  return writer.Take();
}

// Appends a trace for each stretch of runs on this side. The last run must be on another side.
void AppendOneSide(const std::vector<VorRun> &runs, VorSide side, double z, TraceList &list) {
  for (std::size_t i = 0; i < runs.size(); ++i) {
    if (runs[i].side != side) continue;
    RunWriter writer(runs[i].start, z);
    for (; runs[i].side == side; ++i) writer.Write(runs[i], runs[i + 1].start, !runs[i + 1].openSide);
    trace_AppendToList(writer.Take(), list);
  }
}

}  // namespace

void vor_LoopToTraces(const VorDiagram &diagram, const VorLoop &loop, double distance, VorSide side, double z,
                      TraceList &list) {
  std::vector<VorRun> runs = vor_ExactRuns(diagram, loop, distance);
  if (runs.empty()) runs = vor_PieceRuns(diagram, loop);
  SettleFolds(runs);
  DropShortRuns(runs);
  if (runs.empty()) return;
  const auto other = std::ranges::find_if(runs, [&](const VorRun &run) { return run.side != side; });
  if (side == VorSide::Both || other == runs.end()) {
    trace_AppendToList(ClosedTrace(runs, z), list);
    return;
  }
  std::ranges::rotate(runs, other + 1);
  AppendOneSide(runs, side, z, list);
}

bool vor_OffsetCircle(const Trace &circle, double distance, double tolerance, VorSide side, double z, TraceList &list) {
  std::vector<VorElement> elements;
  vor_AppendElements(circle, 0, false, elements);
  if (elements.size() != 1 || !elements[0].IsCircle()) return false;
  const VorRun run = vor_CircleRun(elements[0], distance, side);
  const double radius = elements[0].radius;
  const double smallest = std::min({distance, radius, std::abs(run.radius)});
  // Beyond the second bound the diagram's grid may be coarser than its chords.
  if (!(smallest > tolerance && distance + radius < 1e6 * tolerance)) return false;
  if (run.radius > 0) trace_AppendToList(ClosedTrace({run}, z), list);
  return true;
}
