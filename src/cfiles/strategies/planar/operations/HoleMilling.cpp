// Hole pocketing and thread milling: passes about the axis of each curve.
#include <numeric>
#include <ranges>

#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/host/appsup.h"
#include "cfiles/base/host/remarks.h"
#include "cfiles/base/text/text.h"
#include "cfiles/contact/stock/StandingStock.h"
#include "cfiles/machining/HoleCurves.h"
#include "cfiles/passes/holes/TAHHolePocket.h"
#include "cfiles/passes/holes/ThreadLeads.h"
#include "cfiles/passes/links/PassWriter.h"
#include "cfiles/strategies/planar/part/PartApart.h"
#include "cfiles/strategies/planar/part/PartInTheWay.h"
#include "cfiles/toolpath/clsbuild.h"
#include "cfiles/toolpath/tools/MTOOLShape.h"
#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceMake.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/near/pointhash.h"

namespace {

Status TakeCentres(const HoleCut &cut, PlanarRun &run, std::vector<Vec3> &centres) {
  centres = holecurves_Find(trace_TracesOf(run.job.regions), HoleTool::Mill, cut, run.job.part);
  holeends_PutUpperFirst(run.radius, centres);
  if (run.job.findStanding) QX_TRY(run.job.findStanding(run.standing));
  return path25_SetCurves(trace_CopyTraceList(run.job.regions), run);
}

// Has the depths of the holes judged, and remarks on those that became narrower or less deep than typed. `whole` are
// all others.
void TellOfDepths(const HoleCut &cut, std::size_t holes, const std::vector<Vec3> &whole, const PlanarRun &run) {
  if (run.job.judgeDepths) run.job.judgeDepths(cut, whole);
  if (whole.size() == holes) return;
  remarks_Add({0,
               "Holes that are left narrower or less deep, because the tool would touch the part beside them: %1.",
               {std::to_string(holes - whole.size())}});
}

// Writing.

// Writes a pass between records that describe it as a helix or a spiral. A post may take these records in place of the
// points, so they tell the pass as it is.
void WriteAsBlock(const Vec3 &centre, const TraceListNode &pass, ClsToolpath &toolpath) {
  const Vec3 &start = trace_FirstPosition(*pass.trace), &end = trace_LastPosition(*pass.trace);
  const int turns = TAHHolePocket_CountTurns(centre, *pass.trace);
  const Vec3 middle{centre.x, centre.y, start.z}, axis{0, 0, turns > 0 ? 1.0 : -1.0};
  const double radius = DistanceXY(centre, end), height = std::abs(end.z - start.z), width = DistanceXY(start, end);
  const char *word = pass.motionCode == kPassHelix ? "HELIX" : "SPIRAL";
  cls_AddGoto(start, toolpath);
  cls_AddKeyword(word, "START", toolpath);
  if (pass.motionCode == kPassHelix) {
    cls_AddHelix(height / std::abs(turns), height, toolpath);
    cls_AddHparms(middle, axis, radius, toolpath);
  } else {
    cls_AddSpiral(width / std::abs(turns), width, toolpath);
    cls_AddSparms(middle, axis, radius, toolpath);
  }
  passlink_WriteTraceMotion(*pass.trace, toolpath);
  cls_AddKeyword(word, "END", toolpath);
  cls_AddGoto(end, toolpath);
}

// Whether records can describe a pass: a helix or a spiral that begins beside the axis. No record can say at which
// angle a spiral leaves the axis.
bool HasRecords(const Vec3 &centre, const TraceListNode &pass) {
  const bool offAxis = DistanceXY(centre, trace_FirstPosition(*pass.trace)) > bs_GetTolerance(Tolerance::General);
  return offAxis && (pass.motionCode == kPassHelix || pass.motionCode == kPassSpiral);
}

// Writes the passes of a level, which must follow one another without a gap.
void WriteLevel(const Vec3 &centre, const TraceList &passes, PlanarRun &run) {
  if (passes.empty()) return;
  const bool asBlocks = !run.cut.cornerRounding;  // that switch has no other use here
  cls_AddMotionType(MotionCode::ZLevel, run.toolpath);
  passlink_AppendTrace(run.transferHeight, *trace_MakePointNode(trace_FirstPosition(*passes.head->trace))->trace,
                       run.toolpath);
  for (const TraceListNode &pass : passes) {
    cls_AddMotionType(cls_MotionCodeFromPassCode(static_cast<std::int32_t>(pass.motionCode)), run.toolpath);
    if (asBlocks && HasRecords(centre, pass)) {
      WriteAsBlock(centre, pass, run.toolpath);
    } else {
      passlink_WriteTraceMotion(*pass.trace, run.toolpath);
    }
  }
}

// Holes.

struct HolePlan {
  std::vector<double> depths;  // below the curve
  double stepdown = 0;         // as it was typed: the levels may lie closer
  double helixRadius = 0, pitch = 0, stepover = 0;
};

// How far the tool may go from the axis. A taper or a wide shank needs most at the top of the hole.
double RoomInHole(double depth, const PlanarRun &run) {
  const MillToolRecord &tool = run.job.tool;
  const bool widens = tool.taperAngle > 0 || MTOOL_IsShankWidest(tool, depth);
  double radius = tool.radius;
  if (widens && MTOOL_CutRadiusAtHeight(tool, depth, radius) != Status::Ok) radius = run.radius;
  return run.cut.holeDiameter / 2 - std::max(radius, tool.radius);
}

// A helix of a given angle falls in turns of a few microns where it has next to no radius.
bool HasRoomForHelix(double room, const PlanarRun &run) {
  constexpr double kLeastShare = 0.03;  // by which the hole is wider than its mill
  if (!(room > kPointTolerance / 2)) return false;
  return run.entryExit.helixByHeight() || room >= kLeastShare * run.job.tool.radius - kPointTolerance;
}

Status CountLevels(const PlanarRun &run, double &step, int &count) {
  const MopCutParams &cut = run.cut;
  MopCutParams share{.stepoverMode = StepoverMode::Percent, .stepoverPercent = cut.stepdownPercent()};
  step = cut.roughStepdown;
  if (cut.stepdownMode == StepdownMode::Count) step = cut.stepdownCount > 0 ? cut.holeDepth / cut.stepdownCount : 0;
  if (cut.stepdownMode == StepdownMode::Percent) {
    const Status status = path_ComputeStepover(share, run.job.tool, nullptr, ScallopShape::Sphere, step);
    if (status != Status::Ok) return Status::BadArgument;
  }
  if (!(step >= kZeroTolerance)) return Status::BadArgument;
  QX_TRY(tah_CountSteps(cut.holeDepth, step, count));
  count = std::max(count, 1);
  return Status::Ok;
}

ToolPlace PlaceAt(const Vec3 &centre, double depth) {
  return {.levelZ = centre.z - depth, .partFrom = centre.z, .inHole = true};
}

// How far the tool may go from the axis at a depth. Where the part stands higher beside the hole, it may leave less
// room than the hole.
double RoomAt(const Vec3 &centre, double depth, PlanarRun &run) {
  const double wanted = RoomInHole(std::max(depth, 0.0), run);
  return run.inTheWay->RoomAround(centre, run.cut.holeDiameter / 2, PlaceAt(centre, depth), wanted, run.heldOffByShank);
}

void PlanHelix(double room, const MopEntryExitParams &ramp, HolePlan &plan) {
  plan.helixRadius = std::clamp(ramp.helixDiameter / 2, 0.0, room);
  plan.pitch =
      ramp.helixByHeight() ? ramp.helixHeight() : TAHHolePocket_PitchAtAngle(plan.helixRadius, ramp.helixAngle());
}

Status PlanHoles(const PlanarRun &run, HolePlan &plan) {
  const MopCutParams &cut = run.cut;
  const MopEntryExitParams &ramp = run.entryExit;
  const double room = RoomInHole(cut.holeDepth, run);
  if (!HasRoomForHelix(room, run)) return Status::BadHoleDiameter;
  QX_TRY(path_ComputeStepover(cut, run.job.tool, nullptr, ScallopShape::Sphere, plan.stepover));
  if (!(cut.holeDepth > 0)) return Status::BadDrillDepth;
  const bool falls =
      ramp.helixByHeight() ? ramp.helixHeight() > kPointTolerance : ramp.helixAngle() > 0 && ramp.helixAngle() <= 90;
  if (!falls) return Status::BadHelixPitch;
  PlanHelix(room, ramp, plan);
  int count = 0;
  QX_TRY(CountLevels(run, plan.stepdown, count));
  for (int level = 1; level <= count; ++level) plan.depths.push_back(cut.holeDepth * level / count);
  return Status::Ok;
}

// The top of all that stands within a radius of the axis.
double TopOver(const Vec3 &centre, double radius, const PlanarRun &run) {
  if (!run.standing || !run.standing->IsKnown()) return centre.z;
  const StandingTool disc{.flutes = TPOS_Disc(radius)};
  return std::max(centre.z, standing_LowestTip(*run.standing, disc, centre, centre));
}

// The top of what is left within the hole's width. The rim is left out, for an earlier hole of the same width is
// blurred there.
double TopWithin(const Vec3 &centre, const PlanarRun &run) {
  constexpr double kBlurredCells = 3;
  const double blurred = run.standing ? kBlurredCells * run.standing->map.cellSize : 0;
  return TopOver(centre, std::max(run.cut.holeDiameter / 2 - blurred, 0.0), run);
}

// Adds levels for what stands above the hole, so that none takes more than one and a half steps.
Status AddLevelsAbove(double height, HolePlan &plan) {
  const double withFirst = plan.stepdown / 2 + bs_GetTolerance(Tolerance::General);
  int count = 0;
  QX_TRY(tah_CountSteps(std::max(height - withFirst, 0.0), plan.stepdown, count));
  std::vector<double> depths;
  for (int level = count - 1; level >= 0; --level) depths.push_back(-level * plan.stepdown);
  plan.depths.insert(plan.depths.begin(), depths.begin(), depths.end());
  return Status::Ok;
}

// The floors of the holes that have got their full width: down to there the next hole on the same axis finds air.
class HoleFloors {
 public:
  double Lower(const Vec3 &centre, double top) const {
    const int above = floors.Find(centre);
    return above == PointHash::kNone ? top : std::max(centre.z, std::min(top, floors[above].z));
  }
  void Add(const Vec3 &floor) {
    const int above = floors.Find(floor);
    if (above == PointHash::kNone) {
      floors.Add(floor);
    } else {
      floors.Move(above, floor);
    }
  }

 private:
  PointHash floors{holeends_AxisTolerance(), PointMatch::DistanceXY};
};

// Whether the hole can be made as planned. If the tool would touch the part above the hole, this is false, and the plan
// becomes narrower or less deep.
bool FitBesidePart(const Vec3 &centre, PlanarRun &run, HolePlan &plan) {
  const double wanted = RoomInHole(plan.depths.back(), run);
  const std::size_t levels = plan.depths.size();
  double room = wanted;
  while (!plan.depths.empty() && !HasRoomForHelix(room = RoomAt(centre, plan.depths.back(), run), run)) {
    plan.depths.pop_back();
  }
  if (room >= wanted && plan.depths.size() == levels) return true;
  PlanHelix(std::max(room, 0.0), run.entryExit, plan);
  return false;
}

// Writes all levels of a hole. Each ends where the next helix begins, and the last one ends on the axis. The first
// helix begins above `top`.
Status WriteHole(const Vec3 &centre, double top, const HolePlan &plan, PlanarRun &run) {
  const HoleAxis axis{centre, run.cut.cutDirection != CutDirection::Climb, 0, run.tolerance};
  double above = top + std::max(run.entryExit.verticalApproachDistance, 0.0);
  for (const double depth : plan.depths) {
    if (appsup_CheckAbort()) return Status::Aborted;
    const double z = centre.z - depth, room = RoomAt(centre, depth, run);
    const double endRadius = depth == plan.depths.back() ? 0 : plan.helixRadius;
    TraceList passes;
    QX_TRY(TAHHolePocket_MakeHelixPasses(axis, {plan.helixRadius, std::exchange(above, z), z, plan.pitch}, passes));
    QX_TRY(TAHHolePocket_MakeSpiralPass(axis, {z, plan.helixRadius, room, plan.stepover}, passes));
    if (room > plan.helixRadius + kPointTolerance) TAHHolePocket_MakeCirclePass(axis, z, room, passes);
    TAHHolePocket_MakeLinePass(axis.PointAt(room, z), axis.PointAt(endRadius, z), passes);
    WriteLevel(centre, passes, run);
  }
  return Status::Ok;
}

// Threads.

double PitchOf(const MopCutParams &cut) { return cut.threadLength() / cut.leadCount; }

void DoubtPitch(const MillToolRecord &tool, const MopCutParams &cut) {
  if (path25_HasPitchOf(tool, cut)) return;
  remarks_AddDoubt({0,
                    "The thread will have a pitch of %1, its length divided by \"Number of Leads\", but the pitch of "
                    "the tool is %2.",
                    {text_Format("%.4g", PitchOf(cut)), text_Format("%.4g", tool.threadPitch)}});
}

// The pitch of the tool or that of the thread may be mistyped. The smaller one is the safer measure of how wide the
// thread's hole can be.
HoleCut ThreadCut(const MillToolRecord &tool, const MopCutParams &cut) {
  const double pitch = tool.threadPitch > 0 ? std::min(tool.threadPitch, PitchOf(cut)) : PitchOf(cut);
  const bool isExternal = cut.threadType != ThreadType::Internal;
  return {.width = cut.threadDiameter(),
          .depth = cut.threadLength(),
          .thread = HoleThread{pitch, isExternal},
          .needsHole = !isExternal};
}

Status CountThreadSteps(const MopCutParams &cut, int &count) {
  count = 1;
  if (!cut.multipleSteps()) return Status::Ok;
  if (cut.stepoverMode == StepoverMode::PassCount) count = cut.passCount;
  if (cut.stepoverMode == StepoverMode::PercentOfWidth) {
    if (!(cut.stepoverPercent > 0) || tah_CountSteps(100, cut.stepoverPercent, count) != Status::Ok) {
      return Status::BadStepover;
    }
  }
  count = std::max(count, 1);
  return count <= kMaxSteps ? Status::Ok : Status::BadStepover;
}

// The radii on which the tool's axis runs, from the shallowest cut to the full one.
Status ThreadRadii(const PlanarRun &run, std::vector<double> &radii) {
  const MopCutParams &cut = run.cut;
  const double toAir = cut.threadType == ThreadType::Internal ? -1 : 1;
  const double last = cut.threadDiameter() / 2 + toAir * run.job.tool.radius;
  const double width = cut.multipleSteps() ? cut.threadWidth : 0;
  if (!(cut.threadDiameter() > 0 && 2 * last > kPointTolerance) || cut.leadCount < 1) return Status::BadHoleDiameter;
  if (!(cut.threadLength() > 0)) return Status::BadDrillDepth;
  if (!(width >= 0) || (toAir < 0 && 2 * last < width - kPointTolerance)) return Status::BadHoleDiameter;
  int count = 0;
  QX_TRY(CountThreadSteps(cut, count));
  for (int step = count - 1; step >= 0; --step) radii.push_back(last + toAir * width * step / count);
  return radii[0] > kPointTolerance ? Status::Ok : Status::BadHoleDiameter;
}

// A right-hand thread is clockwise on the way down; climbing is counter-clockwise in a hole, clockwise round a boss.
bool RunsUp(const MopCutParams &cut) {
  const bool climbs = cut.cutDirection != CutDirection::Conventional;
  const bool clockwise = climbs == (cut.threadType != ThreadType::Internal);
  return clockwise != (cut.threadHand == ThreadHand::Right);
}

// Makes the passes of a thread, with their leads. The chords of an external thread cut into it, so the passes get only
// a part of the tolerance.
Status MakeThreadPasses(const ThreadSite &site, const HoleHelix &helix, const PlanarRun &run, TraceList &passes,
                        bool &haveLeadsRoom) {
  const MopCutParams &cut = run.cut;
  const HoleAxis axis{site.centre, cut.threadHand == ThreadHand::Right, cut.threadStartAngle * kRadiansPerDegree,
                      run.tolerance / 4};
  QX_TRY(TAHHolePocket_MakeHelixPasses(axis, helix, passes));
  if (passes.empty()) return Status::BadDrillDepth;
  if (RunsUp(cut)) ring_Reverse(*passes.head->trace);
  haveLeadsRoom = TraceProfile_MakeThreadLeads(site, run.job.entryExit, passes);
  return Status::Ok;
}

// Whether the tool touches the part only where it cuts so many turns of the thread.
bool IsFree(const ThreadSite &site, double radius, int turns, PlanarRun &run) {
  const double depth = turns * site.pitch;
  if (MTOOL_IsShankWidest(run.job.tool, depth)) {
    run.heldOffByShank = true;
    return false;
  }
  const ToolPlace place = PlaceAt(site.centre, depth);
  if (site.type == ThreadType::Internal) {
    const double cleared = run.cut.threadDiameter() / 2;
    return run.inTheWay->RoomAround(site.centre, cleared, place, radius, run.heldOffByShank) >= radius;
  }
  // The turns lie above each other, so a single steep one tells of all.
  const HoleHelix steep{radius, site.centre.z, site.centre.z - depth, depth};
  TraceList passes;
  bool haveLeadsRoom = true;
  if (MakeThreadPasses(site, steep, run, passes, haveLeadsRoom) != Status::Ok) return true;  // to fail later
  Trace &helix = *std::ranges::find(passes, kPassHelix, &TraceListNode::motionCode)->trace;
  ring_RemoveNode(helix.used.head, helix);  // open, so that the boss inside doesn't count
  return haveLeadsRoom && !run.inTheWay->IsInTheWay(place, helix);
}

// How many of the turns a step may cut, from the thread's top. Each turn only adds to what may be in its way.
int CountFreeTurns(const ThreadSite &site, double radius, int turns, PlanarRun &run) {
  const auto isFree = [&](int count) { return !appsup_CheckAbort() && IsFree(site, radius, count, run); };
  if (turns == 0 || isFree(turns)) return turns;
  int free = 0, blocked = turns;
  while (blocked - free > 1) {
    const int middle = std::midpoint(free, blocked);
    (isFree(middle) ? free : blocked) = middle;
  }
  return free;
}

// How many of the turns all steps may cut: they end together, with the step that gets least deep. In a hole that is the
// last, the widest.
int CountFreeTurns(const ThreadSite &site, const std::vector<double> &radii, PlanarRun &run) {
  int turns = run.cut.leadCount;
  for (const double radius : radii | std::views::reverse) turns = CountFreeTurns(site, radius, turns, run);
  return turns;
}

Status WriteThreadStep(const ThreadSite &site, double radius, int turns, PlanarRun &run) {
  const HoleHelix helix{radius, site.centre.z, site.centre.z - turns * site.pitch, site.pitch};
  TraceList passes;
  bool haveLeadsRoom = true;
  QX_TRY(MakeThreadPasses(site, helix, run, passes, haveLeadsRoom));
  WriteLevel(site.centre, passes, run);
  return Status::Ok;
}

Status WriteThread(const ThreadSite &site, const std::vector<double> &radii, int turns, PlanarRun &run) {
  for (const double radius : radii) {
    if (appsup_CheckAbort()) return Status::Aborted;
    if (turns > 0) QX_TRY(WriteThreadStep(site, radius, turns, run));
  }
  return Status::Ok;
}

// Finds what the part has beside the bosses, even if it is no higher than they are, as the rim of a recess round them.
Status FindPartBesideBosses(PlanarRun &run) {
  run.cutDepth = run.cut.threadLength();
  std::vector<Triangle> apart;
  const auto outside = [](const Trace &boss) {
    return CutBeside{trace_GetOrientation(boss) == Orientation::Clockwise};
  };
  QX_TRY(path25_FindPartApart(outside, run, apart));
  run.inTheWay = std::make_shared<PartInTheWay>(run, run.top, std::move(apart));
  return Status::Ok;
}

// Keeps the leads of an external thread off the part and the threads beside it.
void KeepLeadsOff(const std::vector<Vec3> &centres, const PlanarRun &run, ThreadSite &site) {
  site.neighbours = centres;
  site.isBlocked = [&](const TraceList &lead) {
    return run.inTheWay->IsInTheWay(PlaceAt(site.centre, site.centre.z - trace_GetListBoundingBox(lead).min.z), lead);
  };
}

}  // namespace

Status path25_HolePocketing(const PlanarJob &job, ClsToolpath &toolpath) {
  return path25_Run({"Hole Pocketing", 8, 5}, ToleranceRule::Mean, job, toolpath, [](PlanarRun &run) {
    HolePlan plan;
    std::vector<Vec3> centres, whole;
    QX_TRY(PlanHoles(run, plan));
    const HoleCut cut{run.cut.holeDiameter, run.cut.holeDepth};
    QX_TRY(TakeCentres(cut, run, centres));
    run.heldOffByShank = MTOOL_IsShankWidest(run.job.tool, run.cut.holeDepth);
    HoleFloors floors;
    for (const Vec3 &centre : centres) {
      HolePlan own = plan;
      const bool fits = FitBesidePart(centre, run, own);
      if (fits) whole.push_back(centre);
      const double within = floors.Lower(centre, TopWithin(centre, run));
      const double underHelix = floors.Lower(centre, TopOver(centre, own.helixRadius + run.radius, run));
      if (!own.depths.empty()) QX_TRY(AddLevelsAbove(within - centre.z, own));
      QX_TRY(WriteHole(centre, std::max(within, underHelix), own, run));
      if (fits) floors.Add(centre - kAxisZ * run.cut.holeDepth);
    }
    TellOfDepths(cut, centres.size(), whole, run);
    return path25_LinkRun(nullptr, run);
  });
}

bool path25_HasPitchOf(const MillToolRecord &tool, const MopCutParams &cut) {
  constexpr double kShare = 0.01;
  if (!(tool.threadPitch > 0)) return true;
  return cut.leadCount > 0 && std::abs(PitchOf(cut) - tool.threadPitch) <= kShare * tool.threadPitch;
}

void path25_FitThread(const MillToolRecord &tool, MopCutParams &cut) {
  constexpr int kTurns = 4;
  cut.leadCount = kTurns;
  cut.threadLength() = kTurns * tool.threadPitch;
}

Status path25_ThreadMilling(const PlanarJob &job, ClsToolpath &toolpath) {
  return path25_Run({"Thread Milling", 8, 5}, ToleranceRule::Mean, job, toolpath, [](PlanarRun &run) {
    std::vector<double> radii;
    std::vector<Vec3> centres, whole;
    QX_TRY(ThreadRadii(run, radii));
    const HoleCut cut = ThreadCut(run.job.tool, run.cut);
    QX_TRY(TakeCentres(cut, run, centres));
    DoubtPitch(run.job.tool, run.cut);
    ThreadSite site{.type = run.cut.threadType, .pitch = PitchOf(run.cut), .neighbourDistance = radii.back()};
    if (site.type != ThreadType::Internal) {
      QX_TRY(FindPartBesideBosses(run));
      KeepLeadsOff(centres, run, site);
    }
    for (const Vec3 &centre : centres) {
      site.centre = centre;
      const int turns = CountFreeTurns(site, radii, run);
      if (turns == run.cut.leadCount) whole.push_back(centre);
      QX_TRY(WriteThread(site, radii, turns, run));
    }
    TellOfDepths(cut, centres.size(), whole, run);
    return path25_LinkRun(nullptr, run);
  });
}
