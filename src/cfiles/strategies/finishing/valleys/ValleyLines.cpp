/*
 * Measures, turns and splits valley lines, and writes them as passes. To split a line, a test
 * judges its steps, and runs of equal verdict become stretches, of which the wanted ones are kept.
 * Cutting uses this to end the lines at the part's bottom; it then simplifies, clips and orders
 * them, and lifts each pass over the part before they are written.
 */
#include "cfiles/strategies/finishing/valleys/ValleyLines.h"

#include "cfiles/base/geometry/bs.h"
#include "cfiles/mesh/geom.h"
#include "cfiles/strategies/field/Field.h"
#include "cfiles/strategies/laying/LiftOverPart.h"
#include "cfiles/strategies/laying/PassLayer.h"
#include "cfiles/strategies/laying/Pieces.h"
#include "cfiles/trace/TraceListOps.h"
#include "cfiles/trace/TraceMake.h"
#include "cfiles/trace/TraceSimplify.h"

namespace {

Owned<Trace> TipsOf(const ValleyLine &line) {
  Owned<Trace> tips = ring_Create<TracePoint>();
  for (const ValleyPoint &point : line) {
    // This also makes one point of a corner's doubled tip.
    if (tips->empty() || Distance(trace_LastPosition(*tips), point.tip) > kPointTolerance)
      trace_AppendPoint(*tips, point.tip);
  }
  return tips;
}

// The lines without what lies below the part's bottom. Where a corner runs out over the part's lower edge, its line
// ends at the bottom, as all passes do.
std::vector<ValleyLine> EndedAtBottom(const PathRun &run, std::span<const ValleyLine> lines) {
  const double lowest = path_LowestTip(run);
  std::vector<ValleyLine> ended;
  for (const ValleyLine &line : lines) {
    ValleyLine &points = ended.emplace_back();
    for (const ValleyPoint &point : line) {
      const Vec3 before = points.empty() ? point.tip : points.back().tip, &tip = point.tip;
      // A step across the bottom gets a point on it: from z = 3 to -1 with the bottom at 0, the
      // factor is -3 / -4 = 0.75. The heights differ here, so the divisor isn't zero.
      if ((before.z < lowest) != (tip.z < lowest)) {
        points.push_back(point);
        points.back().tip = Lerp(before, tip, (lowest - before.z) / (tip.z - before.z));
      }
      points.push_back(point);
    }
  }
  const auto isAbove = [&](const ValleyPoint &from, const ValleyPoint &to) {
    // The tolerance keeps the step that ends on the added point, whose height may be rounded to
    // just below the bottom.
    return std::min(from.tip.z, to.tip.z) >= lowest - kPointTolerance;
  };
  valley_KeepWhere(isAbove, 2 * run.tolerance, ended);
  return ended;
}

}  // namespace

double valley_Step(const PathRun &run) {
  return path_ChooseFieldStep(run, run.job.samplingStep, run.projection().geom->box);
}

double valley_Length(const ValleyLine &line) {
  double length = 0;
  for (std::size_t i = 1; i < line.size(); ++i) length += Distance(line[i - 1].tip, line[i].tip);
  return length;
}

void valley_Reverse(ValleyLine &line) {
  std::ranges::reverse(line);
  // The sides swap along with the order, so that Direction() still points along the line.
  for (ValleyPoint &point : line) point = point.Reversed();
}

std::vector<ValleyStretch> valley_Stretches(const ValleyLine &line, const ValleyTest &test) {
  std::vector<ValleyStretch> stretches;
  for (std::size_t i = 1; i < line.size(); ++i) {
    // At a doubled corner the step has no length to judge, so it takes the verdict of the step
    // before. The first step is tested in any case, as there is no stretch yet.
    const bool staysPut = i > 1 && line[i - 1].tip == line[i].tip;
    const bool holds = staysPut ? stretches.back().holds : test(line[i - 1], line[i]);
    if (stretches.empty() || stretches.back().holds != holds) stretches.push_back({holds, {line[i - 1]}});
    stretches.back().line.push_back(line[i]);
  }
  // Where the end stretches of a closed line agree, the first is appended to the last, without the
  // point that they share. A single stretch must not be joined to itself.
  if (stretches.size() > 1 && line.front().tip == line.back().tip && stretches[0].holds == stretches.back().holds) {
    ValleyLine &last = stretches.back().line;
    last.insert(last.end(), stretches[0].line.begin() + 1, stretches[0].line.end());
    stretches.erase(stretches.begin());
  }
  return stretches;
}

void valley_KeepWhere(const ValleyTest &test, double minLength, std::vector<ValleyLine> &lines) {
  // The old lines are moved out first, since the results go into the same vector.
  for (const ValleyLine &line : std::exchange(lines, {})) {
    for (ValleyStretch &stretch : valley_Stretches(line, test)) {
      if (stretch.holds && valley_Length(stretch.line) > minLength) lines.push_back(std::move(stretch.line));
    }
  }
}

// The lines keep their own heights: laid onto the part, they would jump up every curved wall.
Status valley_Cut(PathRun &run, std::span<const ValleyLine> lines) {
  TraceList passes;
  for (const ValleyLine &line : EndedAtBottom(run, lines)) trace_AppendToList(TipsOf(line), passes);
  trace_SimplifyTraceList(run.tolerance / 4, passes);
  path_ClipToRegions(run, passes);
  trace_ChainByNearestStart(false, passes);
  // Counted after clipping, so that progress is measured on the passes to be lifted; a double, so
  // that the division below keeps its fraction.
  const double count = bslist_Count(passes), reach = std::max(2 * run.tolerance, valley_Step(run) / 4);
  int done = 0;
  for (TraceListNode &pass : passes) {
    QX_TRY(path_LiftOverPart(run.projector, reach, *pass.trace));
    QX_TRY(path_Poll(++done / count, run));
  }
  return path_WritePieces(run, std::move(passes));
}
