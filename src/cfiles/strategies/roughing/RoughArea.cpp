#include "cfiles/strategies/roughing/RoughArea.h"

#include "cfiles/base/host/appsup.h"
#include "cfiles/base/text/text.h"
#include "cfiles/contact/stock/GBUFFSCAN.h"
#include "cfiles/passes/links/LeadChecks.h"
#include "cfiles/passes/links/PassWriter.h"
#include "cfiles/passes/patterns/LineReturns.h"
#include "cfiles/strategies/laying/FillArea.h"
#include "cfiles/strategies/laying/LiftOverPart.h"
#include "cfiles/strategies/roughing/RoughEntries.h"
#include "cfiles/toolpath/clsbuild.h"
#include "cfiles/toolpath/tools/MTOOLShape.h"
#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/TraceTransform.h"

namespace {

constexpr double kLeastRoom = 0.1;   // of the tool's diameter
constexpr double kSlack = 1.0 / 80;  // of the reach

bool HasRoom(const RoughBorder &border, double radius) {
  if (!border.Region()) return false;
  const Vec3 size = bbox_Size(trace_GetTightBox(*border.Region()->boundary));
  return std::max(size.x, size.y) >= kLeastRoom * 2 * radius;
}

double TopOf(const FieldArea &area, const HeightMap &material) {
  float top = kNoTip;
  area.ForEachNode([&](MapNode node) { top = std::max(top, material.Height(node)); });
  return top;
}

// Keeps the passes off the part. An open side is no more exact than the field, so a pass may have to step aside by that
// much.
Status Guard(RoughWork &work, TraceList &passes) {
  const double reach = std::max(2 * work.run.tolerance, work.part.cellSize);
  // What a line meets, the tool meets on one of the nodes round it, too. On a dense part that is much faster to see.
  const auto isClear = [&](const Vec3 &from, const Vec3 &to) {
    const double highest = path_HighestNear(from, to, 2 * work.part.cellSize, work.part);
    return highest <= path_FreeLimit(work.run, std::min(from.z, to.z));
  };
  const Trace *before = nullptr;
  for (TraceListNode &pass : passes) {
    // The least gap would be written as a retract and a plunge.
    if (before && Distance(trace_LastPosition(*before), trace_FirstPosition(*pass.trace)) > kPointTolerance) {
      ring_Prepend(*pass.trace, before->back());
    }
    QX_TRY(path_LiftOverPart(work.run.projector, reach, isClear, *pass.trace));
    before = pass.trace.get();
  }
  return Status::Ok;
}

// Tells where clamps may stand: outside the regions, and on the finished part.
class ClampGuard {
 public:
  explicit ClampGuard(PathRun &pathRun) : run(pathRun) {
    for (const NestNode &given : run.regions) regions.emplace_back(given);
  }

  // Whether a way at the height of the cut leaves the regions or meets the part.
  bool MayMeetClamp(const Vec3 &from, const Vec3 &to) const {
    const auto holds = [&](const RegionGuard &region) { return region.HoldsLine(from, to); };
    if (!regions.empty() && std::ranges::none_of(regions, holds)) return true;
    bool meetsPart = true;  // also when that can't be told
    (void)passlink_ShapeCollides(false, std::array{from, to}, run.projector, meetsPart);
    return meetsPart;
  }

 private:
  PathRun &run;
  std::vector<RegionGuard> regions;
};

Status JoinOneWayLines(const RoughWork &work, NestNode &region) {
  PathRun &run = work.run;
  const auto findObstacle = [&](const Trace &way, bool &isBlocked) {
    return passlink_TraceCollides(way, run.projector, isBlocked);
  };
  std::optional<ClampGuard> clamps;  // made for the first way that may bend: most lines have none
  const auto standingTop = [&](const Vec3 &from, const Vec3 &to) {
    if (run.entryExit.linkMode != LinkMode::ClearancePlane) return path_StandingTop(work, from, to);
    if (!clamps) clamps.emplace(run);
    return clamps->MayMeetClamp(from, to) ? DBL_MAX : path_StandingTop(work, from, to);
  };
  return returns_JoinLines({run.entryExit.linkClearance, 2 * run.radius, run.transferHeight, findObstacle, standingTop},
                           region);
}

// How much wider the ridges between the passes may be in places. What lies beyond the tool would stand at full height.
double SlackOf(const PathRun &run) {
  const double reach = path_EffectiveRadius(run);
  return std::min(kSlack * reach, run.tool->radius - reach);
}

Status MakePasses(RoughWork &work, RoughBorder &border, int &leftOut) {
  PathRun &run = work.run;
  QX_TRY(path_FillArea(run.cut.pattern, path_EffectiveRadius(run), run, border.tree, SlackOf(run)));
  path_CutOpenStretches(work, border);
  path_TakeDeepPasses(work, border);
  for (TraceListHolder &list : border.Region()->passLists) QX_TRY(Guard(work, list.traces));
  if (path_TakeRisesOut(work, border)) ++leftOut;
  const bool isOneWay = run.cut.pattern == CutPattern::Linear && run.cut.cutDirection != CutDirection::Mixed;
  return isOneWay && !run.entryExit.ownStarts ? JoinOneWayLines(work, *border.Region()) : Status::Ok;
}

Status WriteList(const TraceList &entry, const TraceList &passes, double level, RoughWork &work) {
  PathRun &run = work.run;
  if (std::exchange(work.lastHeight, level) != level) cls_AddMotionType(MotionCode::ZLevel, run.toolpath);
  QX_TRY(path_LinkRough(work, trace_FirstPosition(*(entry.empty() ? passes : entry).head->trace)));
  for (const TraceList *written : {&entry, &passes}) {
    passlink_WriteTracesWithLinks(run.transferHeight, *written, run.toolpath);
    if (work.steps) work.steps->NoteCut(*written);
  }
  return Status::Ok;
}

// Lines that LineReturns.h has joined: the first of them, and after it the way to the next.
TraceList TakeFirstLine(TraceList &passes, TraceList &wayOn) {
  TraceList line;
  while (!passes.empty() && passes.head->motionCode != kPassReturn) bslist_Append(bslist_PopHead(passes), line);
  for (int i = 0; i < 2 && !passes.empty(); ++i) bslist_Append(bslist_PopHead(passes), wayOn);
  return line;
}

// Writes a pass at several heights, from the top down. Where one height has no room to enter, the lower ones have none
// either.
Status WriteDeepPass(RoughWork &work, const TraceListNode &pass, const RoughEntries &entries, int &leftOut) {
  for (const double height : work.steps->HeightsOver(*pass.trace)) {
    TraceList passes;
    bslist_Append(pass_Make(pass.motionCode, trace_Copy(*pass.trace)), passes);
    trace_SetZTraceList(height, passes);
    QX_TRY(Guard(work, passes));
    std::optional<TraceList> entry;
    QX_TRY(entries.path_AddRoughEntry(passes, entry));
    if (!entry) {
      ++leftOut;
      return Status::Ok;
    }
    QX_TRY(WriteList(*entry, passes, height, work));
  }
  return Status::Ok;
}

// Writes the passes of an area. What has no room to enter is left out, up to the next line.
Status WritePasses(RoughWork &work, const FieldArea &area, const RoughBorder &border, int &leftOut) {
  RoughEntries entries(work, border, TopOf(area, work.material));
  TraceList done;              // kept, for the entries look at all passes
  bool isBesideUncut = false;  // so the return over the next line, which keeps to that side, is not free
  for (TraceListHolder &list : border.Region()->passLists) {
    while (!list.traces.empty()) {
      if (appsup_CheckAbort()) return Status::Aborted;
      std::optional<TraceList> entry;
      QX_TRY(entries.path_AddRoughEntry(list.traces, entry));
      TraceList passes = !entry || isBesideUncut ? TakeFirstLine(list.traces, done) : std::exchange(list.traces, {});
      isBesideUncut = !entry;
      if (entry) {
        QX_TRY(WriteList(*entry, passes, area.height, work));
        entries.NoteCut(passes);
      } else {
        ++leftOut;
      }
      bslist_AppendList(std::move(passes), done);
    }
  }
  for (const TraceListNode &pass : border.deepPasses) QX_TRY(WriteDeepPass(work, pass, entries, leftOut));
  return Status::Ok;
}

// The height of the cusps between the passes; none when whole ridges stay there.
std::optional<double> CuspHeight(const PathRun &run) {
  double height = 0;
  if (run.stepover / 2 > run.radius || MTOOL_HeightAtRadius(*run.tool, run.stepover / 2, height) != Status::Ok)
    return {};
  return std::max(height, 0.0);
}

// Lines without a pass along the walls leave stock between their ends.
FieldMask NodesLeftAtWalls(const RoughWork &work, const RoughBorder &border) {
  const PathRun &run = work.run;
  if (run.cut.pattern != CutPattern::Linear || run.cut.cleanup()) return {};
  FieldMask left(work.material.heights.size());
  for (const TraceListNode &wall : border.walls) {
    for (const TraceElement &line : trace_Elements(*wall.trace)) {
      GBUFFSCAN_ForEachNodeNear(line.Start(), line.End(), run.stepover, work.material,
                                [&](std::size_t node, double) { left[node] = true; });
    }
  }
  return left;
}

void LowerMaterial(const FieldArea &area, const RoughBorder &border, RoughWork &work) {
  const std::optional<double> cusp = CuspHeight(work.run);
  if (!cusp) return;
  const FieldMask left = NodesLeftAtWalls(work, border);
  area.ForEachNode([&](MapNode node) {
    float &tip = work.material.Height(node);
    if (left.empty() || !left[work.material.IndexOf(node)])
      tip = std::min(tip, static_cast<float>(area.height + *cusp));
  });
}

}  // namespace

Status path_RoughArea(RoughWork &work, const FieldArea &area) {
  RoughBorder border;
  QX_TRY(path_TraceRoughBorder(work, area, border));
  if (!HasRoom(border, work.run.radius)) return Status::Ok;
  int leftOut = 0;
  QX_TRY(MakePasses(work, border, leftOut));
  if (border.Region()->passLists.empty() && border.deepPasses.empty()) return Status::Ok;
  QX_TRY(WritePasses(work, area, border, leftOut));
  if (leftOut > 0) {
    appsup_LogWrite(text_Format("Passes without room to enter: %d", leftOut));
  } else {
    LowerMaterial(area, border, work);
  }
  return Status::Ok;
}
