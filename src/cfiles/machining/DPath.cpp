#include "cfiles/machining/DPath.h"

#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/host/appsup.h"
#include "cfiles/base/host/remarks.h"
#include "cfiles/base/text/text.h"
#include "cfiles/machining/HoleCurves.h"
#include "cfiles/machining/RapidBend.h"
#include "cfiles/toolpath/clsbuild.h"
#include "cfiles/toolpath/tools/DTool.h"

namespace {

constexpr double kSecondsPerMinute = 60;

ClsCycleSubType SubTypeOf(const MopHoleParams &hole) {
  if (hole.cycleType == MopType::Drilling) return hole.drillCycle;
  return hole.cycleType == MopType::Tapping ? hole.tapCycle : hole.boreCycle;
}

// The depth that the tip of the tool reaches.
double DepthOf(const MopHoleParams &hole, const DrillToolRecord &tool) {
  if (hole.cycleType != MopType::Drilling) return hole.drillDepth;
  if (SubTypeOf(hole) == ClsCycleSubType::Countersink) return DTool_PointLength(tool, hole.countersinkDiameter / 2);
  return hole.drillDepth + (hole.addToolTip ? DTool_PointLength(tool, DTool_PointRadius(tool)) : 0);
}

// How far above its tip the tool has its full width: above the point, or the pilot and its chamfer.
double WideFrom(const DrillToolRecord &tool) {
  const double point = DTool_PointRadius(tool), chamfer = std::min(tool.taperAngle, 90.0) * kRadiansPerDegree;
  return point < tool.radius ? tool.tipLength + (tool.radius - point) / std::tan(chamfer)
                             : DTool_PointLength(tool, point);
}

bool HasPilot(const DrillToolRecord &tool) { return DTool_PointRadius(tool) < tool.radius; }

HoleCut CutOf(const MopHoleParams &hole, const DrillToolRecord &tool, double depth) {
  // A reverse bore goes down beside the middle, through a hole that is narrower than its cut.
  const bool staysBelow = hole.cycleType == MopType::ReverseBoring, taps = hole.cycleType == MopType::Tapping;
  const bool drills = hole.cycleType == MopType::Drilling;
  return {.width = 2 * tool.radius,
          .depth = depth,
          .skipsDoubles = hole.skipDuplicateHoles != 0,
          .wideDepth = staysBelow ? -DBL_MAX : depth - WideFrom(tool),
          .onlyMarks = HasPilot(tool) && tool.taperAngle < 90,  // with a flat shoulder it makes counterbores
          .thread = taps ? std::optional(HoleThread{tool.threadPitch}) : std::nullopt,
          .needsHole = taps || hole.cycleType == MopType::Boring || tool.kind == DrillToolKind::Reamer,
          .addsToolTip = drills && hole.addToolTip != 0 && !HasPilot(tool)};
}

// The angle at which the spindle is to stop; 0 if that doesn't matter, so an angle of 0 is given as 360.
double OrientationOf(const MopHoleParams &hole) {
  if (!hole.toolOrientation()) return 0;
  const double angle = hole.orientationAngle();
  return angle > 0 ? angle : std::fmod(angle, 360) + 360;
}

// Whether a countersink is wider than the cone of its tool.
bool IsWiderThanTool(const MopHoleParams &hole, const DrillToolRecord &tool) {
  return hole.cycleType == MopType::Drilling && SubTypeOf(hole) == ClsCycleSubType::Countersink &&
         hole.countersinkDiameter > 2 * tool.radius + kPointTolerance;
}

double DwellSeconds(const MopHoleParams &hole, double spindleSpeed) {
  if (hole.dwellMode == DwellMode::Time) return hole.dwellTime;
  if (hole.dwellMode != DwellMode::Revolutions || spindleSpeed == 0) return 0;
  return hole.dwellRevolutions * kSecondsPerMinute / std::abs(spindleSpeed);
}

// The cycle of all holes, but for its clearance, which each hole sets.
ClsCycle CycleOf(const DrillToolRecord &tool, const MopFeedsSpeeds &feeds, const MopHoleParams &hole) {
  const bool taps = hole.cycleType == MopType::Tapping;
  const bool mayShift = hole.cycleType == MopType::ReverseBoring || SubTypeOf(hole) == ClsCycleSubType::NoDrag;
  return {.type = static_cast<ClsCycleType>(hole.cycleType),
          .subType = SubTypeOf(hole),
          .tapVariant = taps ? hole.tapOption : ClsTapVariant::None,
          .depth = DepthOf(hole, tool),
          .threadsPerInch = taps ? tool.threadPitch : 0,
          .feed = feeds.cutFeed,
          .increment = hole.stepIncrement,
          .dwell = DwellSeconds(hole, feeds.spindleSpeed),
          .orient = mayShift ? OrientationOf(hole) : 0};
}

// The height at a distance above `top`, or above what stands over it. What is thin compared with the distance doesn't
// count: it may be an error, and would give equal holes different heights.
double HeightAbove(double top, double standing, double distance) {
  constexpr double kThinShare = 0.25;
  return (standing - top > kThinShare * distance ? standing : top) + distance;
}

class HoleWriter {
 public:
  HoleWriter(const ClsCycle &holeCycle, const MopHoleAuxParams &auxParams, const StandingOnWay &standingOnWay,
             double clearance, ClsToolpath &target)
      : cycle(holeCycle), aux(auxParams), standing(standingOnWay), clearanceZ(clearance), toolpath(target) {}

  // After the last hole the tool is always above everything: the next operation begins with a rapid move from there.
  void Write(std::span<const Vec3> holes) {
    for (std::size_t i = 0; i < holes.size(); ++i) {
      const Vec3 &top = holes[i];
      const bool isLast = i + 1 == holes.size();
      if (i == 0) cls_AddLinkGoto(FeedClass::Transfer, {top.x, top.y, clearanceZ}, toolpath);
      cycle.clearance = FeedFrom(top) - top.z;
      cls_AddCycle(cycle, toolpath);
      cls_AddGoto(top, toolpath);
      cls_AddKeyword("CYCLE", "OFF", toolpath);
      const std::optional<double> height = isLast ? clearanceZ : RetractHeight(top, holes[i + 1]);
      if (height) cls_AddLinkGoto(FeedClass::Transfer, {top.x, top.y, *height}, toolpath);
    }
  }

 private:
  double StandingOn(const Vec3 &from, const Vec3 &to) const { return standing ? standing(from, to) : -DBL_MAX; }

  double FeedFrom(const Vec3 &top) const { return HeightAbove(top.z, StandingOn(top, top), aux.approachDistance); }

  // The height at which the tool crosses to the next hole; none if it crosses where the cycle leaves it.
  std::optional<double> RetractHeight(const Vec3 &top, const Vec3 &next) const {
    if (aux.retractMode != HoleRetract::Skim) return clearanceZ;
    const auto standingOn = [this](const Vec3 &from, const Vec3 &to) { return StandingOn(from, to); };
    const double higher = std::max(top.z, next.z), onWay = rapid_HighestOn(top, next, standingOn);
    if (aux.skimDistance > 0) return HeightAbove(higher, onWay, aux.skimDistance);
    const double height = HeightAbove(higher, onWay, aux.approachDistance);
    return height > FeedFrom(top) ? std::optional(height) : std::nullopt;
  }

  ClsCycle cycle;
  const MopHoleAuxParams &aux;
  const StandingOnWay &standing;
  const double clearanceZ;
  ClsToolpath &toolpath;
};

// Asks about a spindle speed that breaks taps: a new part starts with the speed of a mill. Plain taps take at most half
// of `fastest`, even in the softest metal.
void DoubtTapSpeed(const DrillToolRecord &tap, double spindleSpeed) {
  const bool metric = bs_IsMetric();
  const double fastest = metric ? 30 : 100, unit = metric ? 1000 : 12;
  const double speed = 2 * kPi * tap.radius * std::abs(spindleSpeed) / unit;
  if (speed <= fastest) return;
  remarks_AddDoubt(
      {0,
       "The spindle speed is %1, so the tap cuts at %2.  That breaks most taps.  Set the speed of the tap in Load "
       "Feeds/Speeds first.",
       {text_Format("%.0f", std::abs(spindleSpeed)), text_Format(metric ? "%.0f m/min" : "%.0f ft/min", speed)}});
}

double HighestOf(std::span<const Vec3> holes) {
  double top = -DBL_MAX;
  for (const Vec3 &hole : holes) top = std::max(top, hole.z);
  return top;
}

}  // namespace

Status DPath_Drilling(const JobBoxes &boxes, const DrillToolRecord &tool, const MopFeedsSpeeds &feeds,
                      const MopRegions &curves, const MopHoleParams &hole, const MopHoleAuxParams &aux,
                      const MopClearanceParams &clearance, ClsToolpath &toolpath, const StandingOnWay &standing,
                      const Geom *part, const HoleDepthJudge &judgeDepths) {
  appsup_LogWrite("Starting Drilling ***********************************");
  const Abortable busy;
  const Status status = status_Guard([&] {
    if (!bbox_IsValid(boxes.part) && !bbox_IsValid(boxes.curves)) return Status::BadArgument;
    if (mop_GetCategory(hole.cycleType) != MopCategory::HoleMaking) return Status::BadArgument;
    if (IsWiderThanTool(hole, tool)) return Status::BadHoleDiameter;
    const ClsCycle cycle = CycleOf(tool, feeds, hole);
    if (!(cycle.depth > kZeroTolerance)) return Status::BadDrillDepth;
    if (hole.cycleType == MopType::Tapping) DoubtTapSpeed(tool, feeds.spindleSpeed);
    const HoleCut cut = CutOf(hole, tool, cycle.depth);
    std::vector<Vec3> holes = holecurves_Find({curves.begin(), curves.end()}, HoleTool::Drill, cut, part);
    if (judgeDepths) judgeDepths(cut, holes);
    double clearanceZ = 0;
    QX_TRY(path_ComputeSafeClearance(boxes, tool.radius, clearance, HighestOf(holes), clearanceZ));
    if (hole.sortHoles) DPath_SortHoles(hole, holes);
    holeends_PutUpperFirst(tool.radius, holes);
    HoleWriter(cycle, aux, standing, clearanceZ, toolpath).Write(holes);
    return Status::Ok;
  });
  if (status != Status::Ok) cls_ClearRecords(toolpath);
  return status;
}

std::optional<double> DPath_WideDepth(const DrillToolRecord &tool, const ClsCycle &cycle) {
  const bool makesHole = cycle.type != ClsCycleType::BackBore && cycle.subType != ClsCycleSubType::Countersink;
  return makesHole ? std::optional(cycle.depth - WideFrom(tool)) : std::nullopt;
}

void DPath_SortHoles(const MopHoleParams &params, std::span<Vec3> holes) {
  const double angle = params.sortAngle * kRadiansPerDegree, tolerance = bs_GetTolerance(Tolerance::General);
  const Vec3 along{std::cos(angle), std::sin(angle), 0};
  const Vec3 across = Cross(kAxisZ, along) * (params.highToLow() ? -1 : 1);
  const auto inDirection = [](const Vec3 &direction) {
    return [direction](const Vec3 &a, const Vec3 &b) { return DotXY(a, direction) < DotXY(b, direction); };
  };
  const auto inTwoRows = [&](const Vec3 &a, const Vec3 &b) { return DotXY(b - a, across) > tolerance; };

  std::stable_sort(holes.begin(), holes.end(), inDirection(across));
  bool backwards = false;
  for (auto row = holes.begin(); row != holes.end(); backwards = !backwards && !params.sortOneWay) {
    auto end = std::adjacent_find(row, holes.end(), inTwoRows);
    if (end != holes.end()) ++end;
    std::stable_sort(row, end, inDirection(backwards ? -along : along));
    row = end;
  }
}
