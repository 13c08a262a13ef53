#include "cfiles/base/geometry/bs.h"
#include "cfiles/strategies/finishing/valleys/ValleyLines.h"
#include "cfiles/strategies/finishing/valleys/Valleys.h"

namespace {

double SlopeOf(const ValleyPoint &a, const ValleyPoint &b) {
  return std::atan2(std::abs(b.tip.z - a.tip.z), DistanceXY(a.tip, b.tip)) * kDegreesPerRadian;
}

// Cuts off the ends of a line where the tool touches only edges of the part. In between, a line may cross a ridge
// beside a wall, and isn't broken there.
void TrimToFaces(ValleyLine &line) {
  const auto isOnFace = [](const ValleyPoint &point) { return !point.onRims; };
  if (line.front().tip == line.back().tip && std::ranges::any_of(line, isOnFace)) return;
  line.erase(line.begin(), std::ranges::find_if(line, isOnFace));
  while (!line.empty() && line.back().onRims) line.pop_back();
}

// A stretch of one kind that lies between two others, and is shorter than the limit, joins them.
void Absorb(bool steep, double limit, std::vector<ValleyStretch> &stretches) {
  std::vector<ValleyStretch> merged;
  for (std::size_t i = 0; i < stretches.size(); ++i) {
    ValleyStretch &stretch = stretches[i];
    const bool isInner = i > 0 && i + 1 < stretches.size();
    if (isInner && stretch.holds == steep && valley_Length(stretch.line) < limit) stretch.holds = !steep;
    if (merged.empty() || merged.back().holds != stretch.holds) {
      merged.push_back(std::move(stretch));
    } else {
      merged.back().line.insert(merged.back().line.end(), stretch.line.begin() + 1, stretch.line.end());
    }
  }
  stretches = std::move(merged);
}

// Splits a line into steep stretches, of which `holds` is true, and flat ones. Leaves out those that the block doesn't
// want.
std::vector<ValleyStretch> SplitBySlope(const ValleyLine &line, const MopCutParams &cut) {
  if (!cut.splitCuts) return {{false, line}};
  std::vector<ValleyStretch> stretches = valley_Stretches(
      line, [&](const ValleyPoint &a, const ValleyPoint &b) { return SlopeOf(a, b) >= cut.steepAngle; });
  Absorb(false, cut.flatLimitLength(), stretches);
  Absorb(true, cut.steepLimitLength(), stretches);
  if (cut.cutOutput == PencilOutput::Flat) std::erase_if(stretches, [](const auto &stretch) { return stretch.holds; });
  if (cut.cutOutput == PencilOutput::Steep)
    std::erase_if(stretches, [](const auto &stretch) { return !stretch.holds; });
  return stretches;
}

bool RunsWrongWay(const ValleyStretch &stretch, const MopCutParams &cut) {
  if (!stretch.holds) return cut.cutDirection == CutDirection::Conventional;
  const bool rises = stretch.line.back().tip.z > stretch.line.front().tip.z;
  return rises != (cut.steepOption == SteepOption::Ascending);
}

Status TraceCorners(PathRun &run) {
  const MopCutParams &cut = run.cut;
  if (!(run.tool->cornerRadius > kPointTolerance)) return Status::FlatTool;
  const double step = valley_Step(run), steepest = cut.steepLimitAngle() > 0 ? cut.steepLimitAngle() : 90;
  std::vector<ValleyLine> lines;
  path_BeginPhase(0.9, run);
  QX_TRY(path_FindValleys(run, step, cut.maxIncludedAngle > 0 ? cut.maxIncludedAngle : 180, lines));
  std::ranges::for_each(lines, TrimToFaces);
  valley_KeepWhere([&](const ValleyPoint &a, const ValleyPoint &b) { return SlopeOf(a, b) <= steepest; }, 2 * step,
                   lines);
  std::vector<ValleyLine> passes;
  for (const ValleyLine &line : lines) {
    for (ValleyStretch &stretch : SplitBySlope(line, cut)) {
      if (RunsWrongWay(stretch, cut)) valley_Reverse(stretch.line);
      if (valley_Length(stretch.line) > 2 * run.tolerance) passes.push_back(std::move(stretch.line));
    }
  }
  path_BeginPhase(1, run);
  QX_TRY(valley_Cut(run, passes));
  return path_LinkRun(true, run);
}

}  // namespace

Status path_PencilTracing(const PathJob &job, ClsToolpath &toolpath) {
  return path_Run("Pencil Tracing", job, RegionNeed::Optional, toolpath, TraceCorners);
}
