/*
 * Cuts along the sides of curves, level by level, for the plain and the advanced profile
 * operation. Both entry points run the same steps and differ in the plan, which tells how many
 * passes lie side by side. The curves are prepared and oriented first, then levels are worked out
 * for all of them, filled with passes and leads, and written; linking and the remarks on depths
 * follow. The passes of one level are reused on the next where nothing has changed, so the levels
 * of a curve must be worked through in the order of their list.
 */
#include <cstdlib>
#include <map>
#include <set>

#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/host/appsup.h"
#include "cfiles/passes/levels/LevelCurves.h"
#include "cfiles/passes/levels/LevelsFromPart.h"
#include "cfiles/passes/links/LeadChecks.h"
#include "cfiles/passes/profile/TraceProfile.h"
#include "cfiles/strategies/planar/AreaLevels.h"
#include "cfiles/strategies/planar/DepthDoubts.h"
#include "cfiles/strategies/planar/LevelWriter.h"
#include "cfiles/strategies/planar/LinkFloors.h"
#include "cfiles/strategies/planar/PartApart.h"
#include "cfiles/strategies/planar/ProfileDetour.h"
#include "cfiles/toolpath/clsbuild.h"
#include "cfiles/toolpath/clsquery.h"
#include "cfiles/toolpath/tools/MTOOLShape.h"
#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceListOps.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/near/TraceCross.h"

namespace {

constexpr DriverLog kLog{"Profile Machine", 8, 6};

// In place of beside them.
bool RunsOnCurves(const MopCutParams &cut) { return bs_IsEqual(cut.totalCutWidth, -1); }

// Side passes.

// n equal steps across a width take n + 1 passes; no width takes none.
Status Divide(double width, double step, int &passes, double &equalStep) {
  int count = 0;
  // Written as negations, so that a width or step that is not a number is refused too. A width of
  // 0 needs no step, so a step of 0 is accepted with it.
  if (!(width >= 0) || (width > 0 && !(step > kZeroTolerance))) return Status::BadStepover;
  if (tah_CountSteps(width, step, count) != Status::Ok) return Status::BadStepover;
  // With a width of 10 and a count of 4 there are 5 passes, 2.5 apart. The step never has to be
  // the typed one.
  passes = count ? count + 1 : 0;
  equalStep = count ? width / count : 0;
  return Status::Ok;
}

// Where there is no finishing, roughing cuts that width too.
Status path25_ComputeProfilePassCounts(const MopCutParams &cut, bool isLastLevel, SidePasses &passes) {
  // Filled apart from `passes`, which keeps its old value when a division fails.
  SidePasses made;
  QX_TRY(Divide(cut.roughWidth, cut.roughStep, made.roughCount, made.roughStep));
  QX_TRY(Divide(cut.finishWidth, cut.finishStep, made.finishCount, made.finishStep));
  if (cut.finishOnlyAtBottom && !isLastLevel) {
    // The upper levels clear both widths with roughing passes alone. The step is the one that
    // roughing really takes, else the typed one, else that of finishing, so that a block without a
    // roughing width can still be divided. Widths of 6 and 1 with a roughing step of 2 make a
    // width of 7; if that counts as 4 steps, there are 5 passes, 1.75 apart.
    const double step = made.roughCount ? made.roughStep : cut.roughStep > 0 ? cut.roughStep : cut.finishStep;
    made = {};
    QX_TRY(Divide(cut.roughWidth + cut.finishWidth, step, made.roughCount, made.roughStep));
  }
  passes = made;
  return Status::Ok;
}

// A curve with a single level takes `last`, since its first level is its last too.
struct ProfilePlan {
  SidePasses upper, last;      // by level
  bool finishesApart = false;  // the finishing passes have a nest of their own
};

Status PlanPlain(const MopCutParams &cut, ProfilePlan &plan) {
  // The -1 that stands for running on the curves is no width, and Divide would refuse it.
  const double width = RunsOnCurves(cut) ? 0 : cut.totalCutWidth;
  QX_TRY(Divide(width, cut.cutStep, plan.last.roughCount, plan.last.roughStep));
  plan.upper = plan.last;
  return Status::Ok;
}

Status PlanAdvanced(const MopCutParams &cut, ProfilePlan &plan) {
  QX_TRY(path25_ComputeProfilePassCounts(cut, false, plan.upper));
  QX_TRY(path25_ComputeProfilePassCounts(cut, true, plan.last));
  // Two nests make sense just where both kinds of passes exist. With finishing only at the bottom
  // the upper levels have no finishing passes, so that case stays in one nest.
  plan.finishesApart =
      cut.finishAfterRoughing && !cut.finishOnlyAtBottom && plan.last.roughCount > 0 && plan.last.finishCount > 0;
  return Status::Ok;
}

// Curves.

double TopOf(const Trace &curve) { return trace_FirstPosition(curve).z; }

// What the part has above that stands in the way, however high "Top (T)" is.
double PartFrom(const Trace &curve, const PlanarRun &run) {
  // With the depth from the model one height holds for all curves. Otherwise a raised curve counts
  // from where it was drawn, so that the part between there and its new top still stands in the
  // way.
  if (run.cut.useModelDepth()) return run.partFrom;
  const auto raised = run.raisedToTop.find(&curve);
  return raised == run.raisedToTop.end() ? TopOf(curve) : raised->second;
}

// Whether `other` is a part of its own that stands beside the curve, and is not drawn through it or round it.
bool IsNeighbour(const Trace &other, const Trace &curve) {
  // Relies on the orientation that Profile has given the curves: a clockwise `other` counts if the
  // curve lies outside it, a counterclockwise one if the curve lies inside. One point of the curve
  // is enough to tell, because the two don't cross.
  if (&other == &curve || !trace_IsClosedXY(other) || trace_Intersects(other, curve)) return false;
  const bool inside = trace_ClassifyPoint(trace_FirstPosition(curve), other) == Containment::Inside;
  return inside != (trace_GetOrientation(other) == Orientation::Clockwise);
}

void WriteCutSide(CutSide side, ClsToolpath &toolpath) {
  ClsRecord *cursor = cls_FindHeaderEnd(toolpath);
  // A toolpath without a header has no place for it.
  (void)cls_InsertKeywordAfter("CUTDIR", side == CutSide::Left ? "LEFT" : "RIGHT", toolpath, cursor);
}

// Those that stand above a height.
struct TallerCurves {
  std::vector<const Trace *> curves;
  // Must stay below `curves`, from which it is made; initialising with a list of curves alone
  // therefore fills both.
  CurveIndex index{curves};
};

// Keeps references to the plan and the run, and pointers to the traces in `run.curves`. That list
// must be prepared, sorted and oriented before, and must not change while this object lives.
class Profiler {
 public:
  // The probe may be null unless the depth comes from the model, the one case in which it is used
  // here.
  Profiler(const ProfilePlan &profilePlan, PlanarRun &planarRun, LineProjector *partProbe)
      : plan(profilePlan),
        run(planarRun),
        cut(planarRun.cut),
        probe(partProbe),
        curves(trace_TracesOf(planarRun.curves)),
        index(curves),
        higher(planarRun),
        regionFirst(cut.regionFirst || curves.size() == 1),
        leadsEverywhere(!regionFirst || planarRun.entryExit.leadsOnEveryLevel) {}

  Status path25_WriteProfileLevels() {
    RegionLevels all;
    // Before any pass is made, for which another tool may be dropped onto the part.
    for (const Trace *curve : curves) QX_TRY(MakeLevels(*curve, all.emplace_back()));
    for (std::size_t i = 0; i < curves.size(); ++i) {
      QX_TRY(Cut(*curves[i], all[i]));
      path25_NoteLevels(TopOf(*curves[i]), all[i], run);
    }
    // A set of curves, so one that lacks room for its lead on several levels counts once.
    run.contoursWithoutLead = static_cast<int>(withoutLead.size());
    const LevelTurn turn = cut.cutDirection == CutDirection::Mixed ? LevelTurn::Back : LevelTurn::Round;
    return path25_WriteRuns(path25_OrderLevels(regionFirst, turn, std::move(all)), !leadsEverywhere, run);
  }

 private:
  Status MakeLevels(const Trace &curve, ZLevels &levels) const {
    QX_TRY(MakeAllLevels(curve, levels));
    // Beside the curves the levels stay as they are, and Cut just notes that the shank holds the
    // tool off.
    if (RunsOnCurves(cut)) path25_KeepShankOut(TopOf(curve), levels, run);
    return Status::Ok;
  }

  Status MakeAllLevels(const Trace &curve, ZLevels &levels) const {
    StepDown steps;
    QX_TRY(path25_GetStepDown(run.TopOf(TopOf(curve)), cut, steps));
    if (!cut.useModelDepth()) return tah_ComputeStepDownLevels(steps, {}, levels);
    return tah_ComputeProfileStepDownLevels(steps, run.job.samplingStep, curve, SweptBeside(curve), *probe, levels);
  }

  // The strip beside the curve whose ground tells the depth. With a radius of 5 and a first side
  // distance of 6 it reaches from 5 to 16. Neighbours within reach are handed over as ground to
  // leave out.
  SweptGround SweptBeside(const Trace &curve) const {
    const double centre = RunsOnCurves(cut) ? 0 : run.radius;
    SweptGround swept{centre, centre + run.radius + plan.last.Distances().front()};
    for (const int i : index.CurvesNearer(curve, swept.to)) {
      if (IsNeighbour(*curves[i], curve)) swept.outside.push_back(curves[i]);
    }
    return swept;
  }

  // A ball of radius 5 that is 1 deep touches the wall 3 from its axis; with a stock of 0.5 the
  // distance is 3.5. A level may lie above the curve when the top is typed, hence the depth of at
  // least 0.
  Status DistanceAt(double depth, double &distance) const {
    double radius = 0;
    if (!RunsOnCurves(cut)) QX_TRY(MTOOL_CutRadiusAtHeight(run.job.tool, std::max(depth, 0.0), radius));
    distance = radius + cut.stock;
    return Status::Ok;
  }

  // A level takes the passes of the one above unless the tool has grown wider, a neighbour comes into the way, or it is
  // the last and has passes of its own.
  Status Cut(const Trace &curve, ZLevels &levels) {
    ZLevel pattern;
    std::optional<std::pair<double, double>> madeFor;
    for (ZLevel &level : levels) {
      const bool isLast = &level == bslist_GetLast(levels);
      const double depth = TopOf(curve) - level.height;
      std::pair<double, double> distances;
      QX_TRY(DistanceAt(depth, distances.first));
      // Measured from the highest curve of all. For a ball of radius 10 without stock, a curve at
      // 4, a top of 10 and a level at 0, the distances are 8 and 10. A cylindrical mill has the
      // same pair on each level, so its passes can be reused.
      QX_TRY(DistanceAt(run.top - level.height, distances.second));
      if (!RunsOnCurves(cut) && MTOOL_IsShankWidest(run.job.tool, depth)) run.heldOffByShank = true;
      // `mayGrow` and `nextNeighbourTop` still describe the passes made last. If those were made
      // at 5 and went over a neighbour 3 high, a level at 2 needs new ones.
      if (madeFor != distances || mayGrow || level.height < nextNeighbourTop || (isLast && cut.finishOnlyAtBottom)) {
        pattern = {.height = level.height};
        // Set before MakePattern, whose checks against taller curves read it.
        widest = distances.second;
        mayGrow = !RunsOnCurves(cut) && higher.MayGrow({level.height, PartFrom(curve, run)});
        QX_TRY(MakePattern(curve, distances.first, isLast ? plan.last : plan.upper, pattern));
        madeFor = distances;
      }
      // The leads go onto the copy, so the pattern stays free of them for the next level.
      tah_CopyLevel(pattern, level);
      QX_TRY(AddLeads({curve, distances.first, level.height}, &level == levels.head, isLast, level));
    }
    return Status::Ok;
  }

  Status MakePattern(const Trace &curve, double distance, const SidePasses &passes, ZLevel &level) {
    // The passes made below note their own neighbours; an old height would force needless new
    // patterns.
    nextNeighbourTop = -DBL_MAX;
    trace_AppendToList(trace_Copy(curve), level.regions);
    tahnest_MakeLevelNestNodes(level);
    const Wall wall{curve, distance, level.height};
    if (!plan.finishesApart) return path25_MakeProfileLevelPasses(wall, 0, passes, *level.nest.head);
    // Copied while the nodes have no passes yet. Roughing then stays off by the finishing width:
    // with a distance of 5 and a finishing width of 1 it begins at 6, and finishing at 5.
    tahnest_CopyLevelNestNodes(level);
    QX_TRY(path25_MakeProfileLevelPasses(wall, passes.FinishWidth(), {passes.roughCount, passes.roughStep},
                                         *level.nest.head));
    return path25_MakeProfileLevelPasses(wall, 0, {passes.finishCount, passes.finishStep}, *level.finishNest.head);
  }

  // One curve on one level. `distance` is that of the tool's axis in the end, without what
  // roughing leaves, so the checks against walls use the final distance for roughing too.
  struct Wall {
    const Trace &curve;
    double distance, levelZ;
  };

  // Begins with the profile nearest the wall, leads it round higher parts and makes room for its
  // leads, and only then adds the passes across the width. These are checked again, because each
  // of them may meet something that the first did not.
  Status path25_MakeProfileLevelPasses(const Wall &wall, double left, const SidePasses &passes, NestNode &node) {
    const PatternValues values = ValuesFor(std::max(passes.roughStep, passes.finishStep));
    QX_TRY(TraceProfile_MakeLevelProfiles(values, wall.distance + left, wall.levelZ, node));
    if (!RunsOnCurves(cut)) {
      const ProfileWall beside{wall.curve, wall.levelZ, PartFrom(wall.curve, run), wall.distance + left,
                               cut.stock + left};
      for (const TraceListHolder &list : node.passLists) {
        // Asked before the passes step aside, while they still follow the curve. Once true it
        // stays so for the run.
        run.leavesGaps = run.leavesGaps || higher.IsApartOnWay(PlaceOf(wall), list.traces);
      }
      QX_TRY(path25_StepAside(beside, values, higher, node.passLists));
    }
    pathentryexit_MakeRoom(LeadRulesFor(wall), node);
    for (TraceListHolder &list : node.passLists) {
      QX_TRY(TraceProfile_MakeMultiplePasses(values, passes, list.traces));
      if (!RunsOnCurves(cut)) QX_TRY(higher.CutOut(PlaceOf(wall), list.traces));
      QX_TRY(TraceUncut_CheckProfileRest(values, list.traces));
      if (ComesBack(wall, list.traces)) {
        QX_TRY(
            TraceProfile_KeepClearOf({&wall.curve}, wall.distance - values.tolerance, values.tolerance, list.traces));
      }
      const std::vector<const Trace *> parts = NeighboursInTheWay(wall, list.traces);
      if (!parts.empty()) QX_TRY(TraceProfile_KeepClearOf(parts, wall.distance, values.tolerance, list.traces));
      const std::vector<const Trace *> taller = TallerInTheWay(wall, list.traces);
      if (!taller.empty()) QX_TRY(TraceProfile_KeepClearOf(taller, widest, values.tolerance, list.traces));
    }
    TraceProfile_SetPassDirection(values, index, node);
    if (cut.smoothConnections()) TraceProfile_SmoothConnections(wall.distance - values.tolerance, index, node);
    // Comes after smoothing, which may change the connections that are tested here.
    RemoveBlockedConnections(wall, node);
    return Status::Ok;
  }

  PatternValues ValuesFor(double step) const {
    return {.direction = cut.cutDirection,
            .cleanup = cut.cleanup() != 0,
            .stepover = step,
            .tolerance = run.tolerance / 2,
            .radius = path25_PatternRadius(step, run),
            .cornerRadius = cut.cornerRounding ? std::optional(cut.roundingRadius()) : std::nullopt};
  }

  // Beside a pass that goes round something else, those of the width may lead into the curve's own wall.
  bool ComesBack(const Wall &wall, const TraceList &passes) const {
    // The margin keeps a pass at its nominal distance from counting. With a distance of 5 and a
    // tolerance of 0.01, a pass must come nearer than 4.98.
    const auto isIn = [&](const TraceListNode &pass) {
      const std::vector<int> nearer = index.CurvesNearer(*pass.trace, wall.distance - 2 * run.tolerance);
      return std::ranges::any_of(nearer, [&](int i) { return curves[i] == &wall.curve; });
    };
    return trace_IsClosedXY(wall.curve) && std::ranges::any_of(passes, isIn);
  }

  std::vector<const Trace *> NeighboursInTheWay(const Wall &wall, const TraceList &passes) {
    std::vector<const Trace *> parts;
    for (const TraceListNode &pass : passes) {
      for (const int i : index.CurvesNearer(*pass.trace, wall.distance - run.tolerance / 2)) {
        const Trace &other = *curves[i];
        if (std::ranges::count(parts, &other) || !IsNeighbour(other, wall.curve)) continue;
        // A neighbour no higher than the level is passed over. The highest such top is kept, so
        // that Cut makes new passes once a level goes below it.
        if (TopOf(other) > wall.levelZ) {
          parts.push_back(&other);
        } else {
          nextNeighbourTop = std::max(nextNeighbourTop, TopOf(other));
        }
      }
    }
    return parts;
  }

  // A ball or a taper is wider where it passes a taller part.

  const TallerCurves &TallerThan(const Trace &curve) {
    // Curves of equal height share an entry. References to it stay valid when others are added, as
    // a map doesn't move its elements.
    const auto [found, isNew] = tallerThan.try_emplace(TopOf(curve));
    if (isNew) {
      const auto isTaller = [&](const Trace *other) { return TopOf(*other) > TopOf(curve) + kPointTolerance; };
      std::vector<const Trace *> taller;
      std::ranges::copy_if(curves, std::back_inserter(taller), isTaller);
      found->second = {taller};
    }
    return found->second;
  }

  std::vector<const Trace *> TallerInTheWay(const Wall &wall, const TraceList &passes) {
    std::vector<const Trace *> parts;
    // So it is with a cylindrical mill, and beside the highest curve: nothing taller needs more
    // distance than the wall itself.
    if (widest <= wall.distance + run.tolerance / 2) return parts;
    const TallerCurves &taller = TallerThan(wall.curve);
    for (const TraceListNode &pass : passes) {
      for (const int i : taller.index.CurvesNearer(*pass.trace, widest - run.tolerance / 2)) {
        const Trace &other = *taller.curves[i];
        if (!std::ranges::count(parts, &other) && IsNeighbour(other, wall.curve)) parts.push_back(&other);
      }
    }
    return parts;
  }

  bool PassesTaller(const Wall &wall, const Trace &way) {
    // Allows a whole tolerance, where TallerInTheWay allows half, so that a way along passes that
    // were just kept clear isn't taken for blocked.
    return widest > wall.distance + run.tolerance / 2 &&
           TallerThan(wall.curve).index.IsNearer(way, widest - run.tolerance);
  }

  HigherPart::Place PlaceOf(const Wall &wall) const {
    return {wall.levelZ, PartFrom(wall.curve, run), cut.stock, run.tolerance / 2};
  }

  bool IsBlocked(const Wall &wall, const TraceListNode &connection) {
    if (PassesTaller(wall, *connection.trace)) return true;
    TraceList way;
    trace_AppendToList(trace_Copy(*connection.trace), way);
    return !RunsOnCurves(cut) && higher.IsInTheWay(PlaceOf(wall), way);
  }

  // Splits the lists where a connection is blocked and drops that connection. Passes A, B and C,
  // of which the connection from B to C is blocked, become one list with A and B and another with
  // C. The order stays, and AddLeads sees the new gap as one more list.
  void RemoveBlockedConnections(const Wall &wall, NestNode &node) {
    List<TraceListHolder> lists;
    for (TraceListHolder &list : node.passLists) {
      TraceList *open = nullptr;
      while (Owned<TraceListNode> pass = bslist_PopHead(list.traces)) {
        if (pass->motionCode == kPassConnection && IsBlocked(wall, *pass)) {
          open = nullptr;
        } else if (open) {
          bslist_Append(std::move(pass), *open);
        } else {
          open = &pattern_OpenList(std::move(pass), lists);
        }
      }
    }
    node.passLists = std::move(lists);
  }

  LeadRules LeadRulesFor(const Wall &wall) {
    LeadRules rules = path25_LeadRules(MopType::Profiling, index, wall.distance, run);
    // Holds `wall` by reference, so the rules must not outlive it.
    rules.isBlocked = [&](const Trace &lead) { return PassesTaller(wall, lead); };
    if (!RunsOnCurves(cut)) path25_KeepLeadsOff(higher, PlaceOf(wall), rules);
    return rules;
  }

  // Without leads everywhere, just the first level gets an entry and the last an exit, unless the
  // tool has to lift within a level.
  Status AddLeads(const Wall &wall, bool isFirst, bool isLast, ZLevel &level) {
    LeadRules rules = LeadRulesFor(wall);
    // On the curves there never is.
    if (wall.distance > rules.tolerance) rules.hasNoRoom = [&](const NestNode &) { withoutLead.insert(&wall.curve); };
    for (NestNode *node : {level.nest.head, level.finishNest.head}) {
      if (!node) continue;
      // The tool lifts between several passes, and not with its compensation on.
      const bool lifts = cut.compensation() && bslist_Count(node->passLists) > 1;
      if (isLast || leadsEverywhere || lifts) QX_TRY(pathentryexit_AddExitsToNode(rules, *node));
      if (isFirst || leadsEverywhere || lifts) QX_TRY(pathentryexit_AddEntriesToNode(rules, *node));
    }
    return appsup_CheckAbort() ? Status::Aborted : Status::Ok;
  }

  const ProfilePlan &plan;
  PlanarRun &run;
  const MopCutParams &cut;
  LineProjector *const probe;
  const std::vector<const Trace *> curves;
  const CurveIndex index;
  HigherPart higher;
  double widest = 0;                          // at the level, the distance from the highest curve of all
  std::map<double, TallerCurves> tallerThan;  // by height
  // In this order, since the second is worked out from the first. A single curve counts as region
  // first, so its levels get leads of their own only if the block asks for them.
  const bool regionFirst, leadsEverywhere;
  bool mayGrow = false;
  double nextNeighbourTop = -DBL_MAX;  // of those that the passes last made go over
  std::set<const Trace *> withoutLead;
};

Status Profile(Status (*makePlan)(const MopCutParams &, ProfilePlan &), PlanarRun &run) {
  const MopCutParams &cut = run.cut;
  ProfilePlan plan;
  QX_TRY(makePlan(cut, plan));
  QX_TRY(path25_PrepareProfiles({.keepOpen = true}, run));
  // Has to come before Profiler, which takes its order of curves from this list.
  if (std::getenv("QRX_SORT_PROFILES")) trace_ChainByNearestStart(false, run.curves);

  // Owned here, because Profiler keeps a bare pointer to it.
  Owned<LineProjector> probe;
  if (cut.sideFromModel || cut.useModelDepth()) {
    QX_TRY(path25_MakePartProbe(run));
    QX_TRY(passlink_CreateProjector(*run.partProbe, probe));
  }
  if (cut.sideFromModel) {
    QX_TRY(tahzlevel_OrientRegions(false, run.job.samplingStep, *probe, run.curves));
  } else {
    TraceProfile_OrientBySide(cut.cutSide, run.curves);
  }

  // The lowest height at which a raised curve was drawn. With the depth from the model the part's
  // bottom replaces it; the part exists then, or making the probe would have failed.
  for (const auto &[curve, drawn] : run.raisedToTop) run.partFrom = std::min(run.partFrom, drawn);
  if (cut.useModelDepth()) run.partFrom = run.job.part->box.min.z;
  if (!RunsOnCurves(cut)) QX_TRY(path25_FindPartApart([](const Trace &) { return true; }, run));
  WriteCutSide(cut.cutSide, run.toolpath);
  QX_TRY(Profiler(plan, run, probe.get()).path25_WriteProfileLevels());
  // Set before linking, which reads it.
  run.stepsDown = true;
  const auto makeFloor = [&] { return path25_MakeProfileLinkFloor(run.tolerance, run.radius, run.curves); };
  QX_TRY(path25_LinkOverFloor(makeFloor, run));
  return path25_DoubtDepths(false, run);
}

}  // namespace

Status path25_Profiling(const PlanarJob &job, ClsToolpath &toolpath) {
  return path25_Run(kLog, ToleranceRule::Inside, job, toolpath, [](PlanarRun &run) { return Profile(PlanPlain, run); });
}

Status path25_AdvancedProfiling(const PlanarJob &job, ClsToolpath &toolpath) {
  return path25_Run(kLog, ToleranceRule::Inside, job, toolpath,
                    [](PlanarRun &run) { return Profile(PlanAdvanced, run); });
}
