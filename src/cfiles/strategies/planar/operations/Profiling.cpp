#include <cstdlib>
#include <set>

#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/host/appsup.h"
#include "cfiles/base/host/remarks.h"
#include "cfiles/base/text/text.h"
#include "cfiles/mesh/geom.h"
#include "cfiles/passes/levels/LevelCurves.h"
#include "cfiles/passes/levels/LevelsFromPart.h"
#include "cfiles/passes/links/LeadChecks.h"
#include "cfiles/passes/profile/TraceProfile.h"
#include "cfiles/strategies/planar/curves/Nesting.h"
#include "cfiles/strategies/planar/levels/AreaLevels.h"
#include "cfiles/strategies/planar/levels/DepthDoubts.h"
#include "cfiles/strategies/planar/levels/LevelWriter.h"
#include "cfiles/strategies/planar/levels/LevelsAbove.h"
#include "cfiles/strategies/planar/levels/TightCurves.h"
#include "cfiles/strategies/planar/operations/OtherProfiles.h"
#include "cfiles/strategies/planar/operations/ProfileDetour.h"
#include "cfiles/strategies/planar/part/LinkFloors.h"
#include "cfiles/strategies/planar/part/PartApart.h"
#include "cfiles/strategies/planar/part/PartWithinReach.h"
#include "cfiles/toolpath/clsbuild.h"
#include "cfiles/toolpath/clsquery.h"
#include "cfiles/toolpath/tools/MTOOLShape.h"
#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceListOps.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/regions/TraceClassify.h"

namespace {

constexpr DriverLog kLog{"Profile Machine", 8, 6};

// Side passes.

// n equal steps across a width take n + 1 passes; no width takes none.
Status Divide(double width, double step, int &passes, double &equalStep) {
  int count = 0;
  if (!(width >= 0) || (width > 0 && !(step > kZeroTolerance))) return Status::BadStepover;
  if (tah_CountSteps(width, step, count) != Status::Ok) return Status::BadStepover;
  passes = count ? count + 1 : 0;
  equalStep = count ? width / count : 0;
  return Status::Ok;
}

// Where there is no finishing, roughing cuts that width too.
Status path25_ComputeProfilePassCounts(const MopCutParams &cut, bool isLastLevel, SidePasses &passes) {
  SidePasses made;
  QX_TRY(Divide(cut.roughWidth, cut.roughStep, made.roughCount, made.roughStep));
  QX_TRY(Divide(cut.finishWidth, cut.finishStep, made.finishCount, made.finishStep));
  if (cut.finishOnlyAtBottom && !isLastLevel) {
    const double step = made.roughCount ? made.roughStep : cut.roughStep > 0 ? cut.roughStep : cut.finishStep;
    made = {};
    QX_TRY(Divide(cut.roughWidth + cut.finishWidth, step, made.roughCount, made.roughStep));
  }
  passes = made;
  return Status::Ok;
}

struct ProfilePlan {
  SidePasses upper, last;      // by level
  bool finishesApart = false;  // the finishing passes have a nest of their own
  bool finishesLast = false;   // only the last level has any
};

Status PlanPlain(const MopCutParams &cut, ProfilePlan &plan) {
  const double width = path25_RunsOnCurves(cut) ? 0 : cut.totalCutWidth;
  QX_TRY(Divide(width, cut.cutStep, plan.last.roughCount, plan.last.roughStep));
  plan.upper = plan.last;
  return Status::Ok;
}

Status PlanAdvanced(const MopCutParams &cut, ProfilePlan &plan) {
  QX_TRY(path25_ComputeProfilePassCounts(cut, false, plan.upper));
  QX_TRY(path25_ComputeProfilePassCounts(cut, true, plan.last));
  plan.finishesLast = cut.finishOnlyAtBottom != 0;
  plan.finishesApart =
      cut.finishAfterRoughing && !cut.finishOnlyAtBottom && plan.last.roughCount > 0 && plan.last.finishCount > 0;
  return Status::Ok;
}

// Curves.

double TopOf(const Trace &curve) { return trace_FirstPosition(curve).z; }

void WriteCutSide(CutSide side, ClsToolpath &toolpath) {
  ClsRecord *cursor = cls_FindHeaderEnd(toolpath);
  // A toolpath without a header has no place for it.
  (void)cls_InsertKeywordAfter("CUTDIR", side == CutSide::Left ? "LEFT" : "RIGHT", toolpath, cursor);
}

class Profiler {
 public:
  Profiler(const ProfilePlan &profilePlan, PlanarRun &planarRun, LineProjector *partProbe)
      : plan(profilePlan),
        run(planarRun),
        cut(planarRun.cut),
        probe(partProbe),
        curves(trace_TracesOf(planarRun.curves)),
        others(planarRun.tolerance, curves),
        regionFirst(cut.regionFirst || curves.size() == 1),
        leadsEverywhere(!regionFirst || planarRun.entryExit.leadsOnEveryLevel) {}

  Status path25_WriteProfileLevels() {
    RegionLevels all;
    // Before any pass is made, for which another tool may be dropped onto the part.
    for (const Trace *curve : curves) QX_TRY(MakeLevels(*curve, all.emplace_back()));
    for (std::size_t i = 0; i < curves.size(); ++i) {
      QX_TRY(Cut(*curves[i], all[i]));
      path25_NoteLevels(TopOf(*curves[i]), all[i], run);
      path25_NoteRoom(*curves[i], all[i], run);
      run.leavesGaps = run.leavesGaps || IsTooNearToAnother(*curves[i], all[i]);
      if (!all[i].empty()) {
        path25_NoteUnderPart(*curves[i], TopOf(*curves[i]), bslist_GetLast(all[i])->height, run);
      }
      if (!path25_RunsOnCurves(cut))
        path25_NoteWall({curves[i], true, true}, run.FactsOf(*curves[i]).partFrom, all[i], run);
    }
    run.contoursWithoutLead = static_cast<int>(withoutLead.size());
    RemarkEnd();
    const LevelTurn turn = cut.cutDirection == CutDirection::Mixed ? LevelTurn::Back : LevelTurn::Round;
    const InnerFirst innerFirst(curves, regionFirst);
    const RunOrder order{regionFirst, turn, &innerFirst, plan.finishesApart};
    return path25_WriteRuns(path25_OrderLevels(order, std::move(all)), !leadsEverywhere, run);
  }

 private:
  void RemarkEnd() const {
    if (!shallowestEnd) return;
    remarks_Add({0,
                 "A profile ends %1 deep.  Below that the shank, %2 in diameter, would push the tool into solid "
                 "material.  Use a tool with longer flutes or a thinner shank.  A mill that is at least as thick as "
                 "this shank can also cut the outline to its whole depth.",
                 {text_Format("%.4g", *shallowestEnd), text_Format("%.4g", 2 * MTOOL_ShankRadius(run.job.tool))}});
  }

  // Levels.

  Status MakeLevels(const Trace &curve, ZLevels &levels) const {
    QX_TRY(MakeAllLevels(curve, levels));
    if (path25_RunsOnCurves(cut)) path25_KeepShankOut(TopOf(curve), levels, run);
    return Status::Ok;
  }

  Status MakeAllLevels(const Trace &curve, ZLevels &levels) const {
    StepDown steps;
    QX_TRY(path25_GetStepDown(run.TopOf(TopOf(curve)), cut, steps));
    if (!cut.useModelDepth()) return tah_ComputeStepDownLevels(steps, {}, levels);
    return tah_ComputeProfileStepDownLevels(steps, run.job.samplingStep, curve, SweptBeside(curve), *probe, levels);
  }

  SweptGround SweptBeside(const Trace &curve) const {
    const double centre = path25_RunsOnCurves(cut) ? 0 : run.radius;
    const double farthest = centre + run.radius + plan.last.Distances().front();
    return {centre, farthest, others.Beside(curve, farthest)};
  }

  // Cuts all levels of a curve. Below the flutes the shank may push the tool off the ground that was cut above. There
  // the profile ends, and is made again, for a last level has passes and leads of its own.
  Status Cut(const Trace &curve, ZLevels &levels) {
    const bool wasHeldOff = run.heldOffByShank, leftGaps = run.leavesGaps;
    std::optional<double> leaving;
    QX_TRY(CutLevels(curve, levels, leaving));
    if (!leaving) return Status::Ok;
    while (leaving) {
      EndAbove(*leaving, TopOf(curve) - run.job.tool.fluteLength, levels);
      run.heldOffByShank = wasHeldOff;
      run.leavesGaps = leftGaps;
      withoutLead.erase(&curve);
      QX_TRY(CutLevels(curve, levels, leaving));
    }
    const double depth = run.TopOf(TopOf(curve)) - bslist_GetLast(levels)->height;
    shallowestEnd = std::min(shallowestEnd.value_or(depth), depth);
    return Status::Ok;
  }

  // Whether the tool doesn't fit between the curve that was cut last and another part. Only the last level tells: there
  // the tool is widest, and most stands beside it. The stock that is left doesn't count, for a later pass takes it.
  bool IsTooNearToAnother(const Trace &curve, const ZLevels &levels) const {
    const auto isCut = [](const ZLevel &level) { return path25_HasPasses(level.nest); };
    if (!trace_IsClosedXY(curve) || std::ranges::none_of(levels, isCut)) return false;
    const double width = 2 * (lastDistance - std::max(cut.stock, 0.0)) - run.tolerance / 2;
    const auto stands = [&](const Trace *part) { return TopOf(*part) > bslist_GetLast(levels)->height; };
    return std::ranges::any_of(others.Facing(curve, width), stands);
  }

  // Removes the levels from `leaving` down. The new last level is where the flutes end, if that lies between `leaving`
  // and the level above.
  static void EndAbove(double leaving, double fluteEnd, ZLevels &levels) {
    double last = DBL_MAX;
    const auto isRemoved = [&](ZLevel &level) {
      if (level.height <= leaving) level.height = fluteEnd;
      const bool stays = level.height > leaving + kPointTolerance && level.height < last - kPointTolerance;
      if (stays) last = level.height;
      return !stays;
    };
    bslist_RemoveIf(isRemoved, levels);
  }

  // Makes the passes of each level. A level takes the passes of the one above unless the tool has grown wider, more
  // comes into its way, or it is the last and has passes of its own. Stops at the first level on which the shank pushes
  // the tool off the ground, and sets `leaving` to its height.
  Status CutLevels(const Trace &curve, ZLevels &levels, std::optional<double> &leaving) {
    std::shared_ptr<ZLevel> pattern;
    std::optional<ProfileWall> madeFor;
    leaving.reset();
    levelsAbove.reset();
    if (!levels.empty() && !path25_RunsOnCurves(cut)) levelsAbove.emplace(bslist_GetLast(levels)->height, run);
    for (ZLevel &level : levels) {
      const bool isLast = &level == bslist_GetLast(levels);
      wider = isLast ? std::max(plan.last.Distances().front() - plan.upper.Distances().front(), 0.0) : 0;
      ProfileWall wall{.curve = curve,
                       .near = curves.size() > 1 ? &curve : nullptr,
                       .levelZ = level.height,
                       .partFrom = run.FactsOf(curve).partFrom,
                       .allowance = cut.stock,
                       .compensated = cut.compensation() != 0};
      QX_TRY(Measure(bslist_GetLast(levels)->height, wall));
      if (!madeFor || !TakesSamePasses(*madeFor, wall) || (isLast && plan.finishesLast)) {
        pattern = std::make_shared<ZLevel>();
        pattern->height = level.height;
        QX_TRY(MakePattern(wall, isLast ? plan.last : plan.upper, *pattern));
        if (IsPushedOffGround(*pattern)) {
          leaving = level.height;
          return Status::Ok;
        }
        madeFor.emplace(wall);
      }
      tah_CopyLevel(*pattern, level);
      QX_TRY(AddLeads(wall, &level == levels.head, isLast, level));
      if (levelsAbove) levelsAbove->Cut(pattern, level, wall.highestDistance - cut.stock);
      lastDistance = wall.distance;
    }
    levelsAbove.reset();
    return Status::Ok;
  }

  // Measures how far the tool's axis keeps from the wall. A moulding bit reaches over the curve into the part. It gets
  // wider upwards, so on the upper levels it must stand as far off as on the last, or it would cut what the last
  // leaves. A smaller allowance below 0 is for a fit.
  Status Measure(double lastZ, ProfileWall &wall) const {
    const bool isMoulding =
        cut.stock < (bs_IsMetric() ? -0.5 : -0.02) && run.job.tool.shape == MillToolShape::UserDefined;
    const double depth = TopOf(wall.curve) - (isMoulding ? lastZ : wall.levelZ);
    double radius = 0, highestRadius = 0;
    if (!path25_RunsOnCurves(cut)) {
      QX_TRY(MTOOL_CutRadiusAtHeight(run.job.tool, std::max(depth, 0.0), radius));
      QX_TRY(MTOOL_CutRadiusAtHeight(run.job.tool, std::max(run.top - wall.levelZ, 0.0), highestRadius));
      run.heldOffByShank = run.heldOffByShank || MTOOL_IsShankWidest(run.job.tool, depth);
    }
    wall.distance = radius + cut.stock;
    wall.highestDistance = highestRadius + cut.stock;
    return Status::Ok;
  }

  bool TakesSamePasses(const ProfileWall &above, const ProfileWall &wall) const {
    return wall.distance == above.distance && wall.highestDistance == above.highestDistance && wall.levelZ >= nextTop &&
           !run.inTheWay->MayGrow(PlaceOf(above));
  }

  // Whether the shank may be what keeps the tool off its wall or one that stands higher.
  bool ShankMayKeepOff(double levelZ) const {
    const double wallTop = run.job.part ? std::max(run.top, run.job.part->box.max.z) : run.top;
    return path25_ShankNeedsRoom(run.job.tool, wallTop - levelZ);
  }

  bool IsPushedOffGround(const ZLevel &passes) {
    if (!KeepsToGroundAbove() || !ShankMayKeepOff(passes.height)) return false;
    return !levelsAbove->Holds(passes, path25_Sliver(run.job.tool) + run.tolerance + wider);
  }

  // Passes.

  Status MakePattern(const ProfileWall &wall, const SidePasses &passes, ZLevel &level) {
    nextTop = -DBL_MAX;
    trace_AppendToList(trace_Copy(wall.curve), level.regions);
    tahnest_MakeLevelNestNodes(level);
    if (!plan.finishesApart) return path25_MakeProfileLevelPasses(wall, 0, passes, *level.nest.head);
    tahnest_CopyLevelNestNodes(level);
    QX_TRY(path25_MakeProfileLevelPasses(wall, passes.FinishWidth(), {passes.roughCount, passes.roughStep},
                                         *level.nest.head));
    return path25_MakeProfileLevelPasses(wall, 0, {passes.finishCount, passes.finishStep}, *level.finishNest.head);
  }

  // `left` is what they leave for other passes.
  Status path25_MakeProfileLevelPasses(const ProfileWall &wall, double left, const SidePasses &passes, NestNode &node) {
    const PatternValues values = ValuesFor(std::max(passes.roughStep, passes.finishStep));
    QX_TRY(MakeNearestPass(wall, left, values, node));
    for (TraceListHolder &list : node.passLists) {
      QX_TRY(TraceProfile_MakeMultiplePasses(values, passes, list.traces));
      QX_TRY(TraceUncut_CheckProfileRest(values, list.traces));
      QX_TRY(run.inTheWay->KeepPassesOff(PlaceOf(wall), list.traces, run.heldOffByShank));
      QX_TRY(others.KeepOff(wall, nextTop, list.traces));
      if (passes.Distances().front() > 0) others.AppendTakenBehindLines(wall, list.traces, run.takenBehindLines);
      if (KeepsToGroundAbove()) {
        // What breaks the passes round a closed curve is no end of that.
        const double leeway = LeewayOf(wall) + (trace_IsClosedXY(wall.curve) ? 0 : wider);
        for (TraceListNode &pass : list.traces) levelsAbove->CutBack(leeway, pass.trace);
      }
    }
    const CurveIndex &index = others.AllCurves();
    TraceProfile_SetPassDirection(values, index, node);
    if (cut.smoothConnections()) TraceProfile_SmoothConnections(wall.distance - values.tolerance, index, node);
    const auto isBlocked = [&](const Trace &way) {
      return others.Block(wall, way) || run.inTheWay->IsInTheWay(PlaceOf(wall), way);
    };
    TraceProfile_RemoveConnections(isBlocked, node);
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

  // The others follow it, also in where they start.
  Status MakeNearestPass(const ProfileWall &wall, double left, const PatternValues &values, NestNode &node) {
    ProfileWall roomy = wall;
    roomy.distance += left;
    roomy.allowance += left;
    QX_TRY(TraceProfile_MakeLevelProfiles(values, roomy.distance, wall.levelZ, node));
    for (const TraceListHolder &list : node.passLists) {
      run.leavesGaps = run.leavesGaps || run.inTheWay->IsApartOnWay(PlaceOf(wall), list.traces);
    }
    const auto isCutAbove = [&](const Trace &pass) {
      return !KeepsToGroundAbove() || levelsAbove->IsOnGround(pass, LeewayOf(wall));
    };
    QX_TRY(path25_StepAside(roomy, values, isCutAbove, run, node.passLists));
    LeadRules rules = LeadRulesFor(wall);
    if (plan.finishesLast) rules.cutsTooDeep = nullptr;  // so all levels start at one place
    pathentryexit_MakeRoom(rules, node);
    return Status::Ok;
  }

  ToolPlace PlaceOf(const ProfileWall &wall) const {
    return {.levelZ = wall.levelZ,
            .partFrom = wall.partFrom,
            .allowance = wall.allowance,
            .hair = run.tolerance / 2,
            .curve = wall.near};
  }

  // Leads.

  LeadRules LeadRulesFor(const ProfileWall &wall) {
    LeadRules rules = path25_LeadRules(MopType::Profiling, others.AllCurves(), wall.distance, PlaceOf(wall), run);
    rules.isBlocked = [&](const Trace &lead) { return others.Block(wall, lead); };
    if (leadsEverywhere) KeepToGroundAbove(wall, rules);
    return rules;
  }

  bool KeepsToGroundAbove() const { return levelsAbove && !levelsAbove->IsEmpty(); }

  // The passes of a tool that grows wider move away from the wall, and their leads with them.
  double LeewayOf(const ProfileWall &wall) const { return run.tolerance + std::abs(wall.distance - lastDistance); }
  // A shank moves the passes farther than a lead may leave the ground.
  double LeadLeewayOf(const ProfileWall &wall) const {
    const double sliver = path25_Sliver(run.job.tool), leeway = LeewayOf(wall) + std::min(wider, sliver);
    return ShankMayKeepOff(wall.levelZ) ? std::min(leeway, sliver) : leeway;
  }

  void KeepToGroundAbove(const ProfileWall &wall, LeadRules &rules) {
    if (!KeepsToGroundAbove()) return;
    rules.cutsTooDeep = [this, leeway = LeadLeewayOf(wall)](const Trace &lead) {
      return !levelsAbove->Holds(lead, leeway);
    };
  }

  Status AddLeads(const ProfileWall &wall, bool isFirst, bool isLast, ZLevel &level) {
    LeadRules rules = LeadRulesFor(wall);
    // On the curves there never is.
    if (wall.distance > rules.tolerance) rules.hasNoRoom = [&](const NestNode &) { withoutLead.insert(&wall.curve); };
    for (NestNode *node : {level.nest.head, level.finishNest.head}) {
      if (!node) continue;
      // The tool lifts between several passes, and not with its compensation on.
      const bool lifts = cut.compensation() && bslist_Count(node->passLists) > 1;
      if (lifts) KeepToGroundAbove(wall, rules);
      if (isLast || leadsEverywhere || lifts) QX_TRY(pathentryexit_AddExitsToNode(rules, *node));
      if (isFirst || leadsEverywhere || lifts) QX_TRY(pathentryexit_AddEntriesToNode(rules, *node));
    }
    return appsup_CheckAbort() ? Status::Aborted : Status::Ok;
  }

  const ProfilePlan &plan;
  PlanarRun &run;
  const MopCutParams &cut;
  LineProjector *const probe;
  const Traces curves;
  OtherProfiles others;
  const bool regionFirst, leadsEverywhere;
  double nextTop = -DBL_MAX;               // of the parts below the passes made last
  std::optional<LevelsAbove> levelsAbove;  // of the curve in work; none for one that the tool runs on
  double lastDistance = 0;                 // of the wall, on the level that was cut last
  double wider = 0;                        // than the levels above the one in work is, by a step of finishing
  std::set<const Trace *> withoutLead;
  std::optional<double> shallowestEnd;  // the least depth of the profiles that end above their last level
};

// The height at which a curve was drawn. None if the part tells the depth, or if the cut ends no more than a hair below
// that height, as along the walls of a floor.
std::optional<double> DrawnAboveCut(const Trace &curve, const PlanarRun &run) {
  const MopCutParams &cut = run.cut;
  const double drawn = run.DrawnAt(curve);
  const double floor = run.TopOf(TopOf(curve)) - cut.roughDepth - cut.finishDepth;
  return !cut.useModelDepth() && floor < drawn - ground_Hair() - kPointTolerance ? std::optional(drawn) : std::nullopt;
}

// Looks closer than the probe that tells sides and depths, for only a narrow groove may be free beside a face. What of
// the part is lower than all faces is left out.
class EdgeProbe {
 public:
  Status Prepare(const PlanarRun &run) {
    constexpr double kShare = 1.0 / 8;
    double lowest = DBL_MAX;
    for (const Trace *curve : trace_TracesOf(run.curves)) {
      lowest = std::min(lowest, DrawnAboveCut(*curve, run).value_or(DBL_MAX));
    }
    part = path25_GeomOf(path25_TrianglesAbove(lowest - 2 * ground_Hair(), run), run);
    if (!part) return Status::Ok;
    QX_TRY(path25_MakeThinProbe(run.partProbe->tool->radius * kShare, run, *part, projection));
    return passlink_CreateProjector(*projection, projector);
  }

  // Null where no curve has a face.
  LineProjector *Get() const { return projector.get(); }

 private:
  Owned<Geom> part;
  Owned<Projection> projection;
  Owned<LineProjector> projector;
};

bool HoldsSomeOfPart(const Trace &curve, const PlanarRun &run) {
  const TraceClassifier classifier(curve);
  bool holds = false;
  path25_ForEachTriangleAbove(-DBL_MAX, run, [&](const Triangle &corners) {
    holds = holds || classifier.Classify(corners[0]) == Containment::Inside;
  });
  return holds;
}

// Where the part is equally high on both sides, a closed curve is cut on its inside, but one that lies clear round a
// part on its outside.
Status TurnToUsualSides(LineProjector &probe, PlanarRun &run) {
  for (TraceListNode &node : run.curves) {
    Trace &curve = *node.trace;
    if (!trace_IsClosedXY(curve)) continue;
    GroundAcross across;
    QX_TRY(ground_LookAcross(curve, run.job.samplingStep, probe, across));
    if (!across.isEven) continue;
    const bool isRound = across.lowest == DBL_MAX && HoldsSomeOfPart(curve, run);
    const Orientation wanted = isRound ? Orientation::Clockwise : Orientation::CounterClockwise;
    if (trace_GetOrientation(curve) != wanted) ring_Reverse(curve);
  }
  return Status::Ok;
}

// Turns the curves so that the side to cut is on their left.
Status TurnCurves(LineProjector *probe, PlanarRun &run) {
  if (!run.cut.sideFromModel) {
    TraceProfile_OrientBySide(run.cut.cutSide, run.curves);
    return Status::Ok;
  }
  QX_TRY(TurnToUsualSides(*probe, run));
  EdgeProbe edges;
  QX_TRY(edges.Prepare(run));
  const auto findEdge = [&](const Trace &curve, GroundStep &up) {
    const std::optional<double> height = DrawnAboveCut(curve, run);
    if (!height || !edges.Get()) return Status::Ok;
    return ground_FindEdge(curve, *height, run.job.samplingStep, *edges.Get(), up);
  };
  return tahzlevel_OrientRegions(false, run.job.samplingStep, findEdge, *probe, run.curves);
}

Status FindPartInTheWay(PlanarRun &run) {
  double lowest = run.top;
  for (const Trace *curve : trace_TracesOf(run.curves)) {
    CurveFacts &facts = run.facts[curve];
    facts.partFrom = run.cut.useModelDepth() ? run.job.part->box.min.z : run.DrawnAt(*curve);
    if (facts.drawnAt || run.cut.useModelDepth()) lowest = std::min(lowest, facts.partFrom);
    if (path25_RunsOnCurves(run.cut)) facts.partFrom = DBL_MAX;  // its groove goes into all that
  }
  std::vector<Triangle> apart;
  if (!path25_RunsOnCurves(run.cut))
    QX_TRY(path25_FindPartApart([](const Trace &) { return CutBeside{}; }, run, apart));
  run.inTheWay = std::make_shared<PartInTheWay>(run, lowest, std::move(apart));
  return Status::Ok;
}

// Asks about material that wide passes take behind a selected line. Beside the block there is none.
Status DoubtWhatIsTakenBehindLines(PlanarRun &run) {
  const BoundingBox &block = run.job.boxes.stock;
  const auto isBesideBlock = [&](const Vec3 &place) {
    return bbox_IsValid(block) && !bbox_ContainsPoint2D(place, block);
  };
  std::erase_if(run.takenBehindLines, isBesideBlock);
  bool mayStand = false;
  QX_TRY(path25_MayStandAbove(run.takenBehindLines, run, mayStand));
  if (mayStand) {
    remarks_AddDoubt({0,
                      "With this \"Total Cut Width\" the tool goes through a selected line, and cuts on the other side "
                      "of it.  Type a smaller width."});
  }
  return Status::Ok;
}

Status Profile(Status (*makePlan)(const MopCutParams &, ProfilePlan &), PlanarRun &run) {
  const MopCutParams &cut = run.cut;
  ProfilePlan plan;
  QX_TRY(makePlan(cut, plan));
  run.runsOnCurves = path25_RunsOnCurves(cut);
  QX_TRY(path25_PrepareProfiles({.keepOpen = true}, run));
  if (std::getenv("QRX_SORT_PROFILES")) trace_ChainByNearestStart(false, run.curves);

  Owned<LineProjector> probe;
  if (cut.sideFromModel || cut.useModelDepth()) {
    QX_TRY(path25_MakePartProbe(run));
    QX_TRY(passlink_CreateProjector(*run.partProbe, probe));
  }
  QX_TRY(TurnCurves(probe.get(), run));
  QX_TRY(FindPartInTheWay(run));
  WriteCutSide(cut.cutSide, run.toolpath);
  QX_TRY(Profiler(plan, run, probe.get()).path25_WriteProfileLevels());
  run.stepsDown = true;
  const auto makeFloor = [&] { return path25_MakeProfileLinkFloor(run.tolerance, run.radius, run.curves); };
  QX_TRY(path25_LinkOverFloor(makeFloor, run));
  if (!path25_RunsOnCurves(cut)) path25_DoubtCrossings(run);
  path25_RemarkTightCurves(run);
  QX_TRY(DoubtWhatIsTakenBehindLines(run));
  return path25_DoubtDepths(false, run);
}

}  // namespace

bool path25_RunsOnCurves(const MopCutParams &cut) { return bs_IsEqual(cut.totalCutWidth, kOnCurves); }

Status path25_Profiling(const PlanarJob &job, ClsToolpath &toolpath) {
  return path25_Run(kLog, ToleranceRule::Inside, job, toolpath, [](PlanarRun &run) { return Profile(PlanPlain, run); });
}

Status path25_AdvancedProfiling(const PlanarJob &job, ClsToolpath &toolpath) {
  return path25_Run(kLog, ToleranceRule::Inside, job, toolpath,
                    [](PlanarRun &run) { return Profile(PlanAdvanced, run); });
}
