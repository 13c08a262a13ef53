#include "cfiles/strategies/HoleDepths.h"

#include <algorithm>

#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/host/remarks.h"
#include "cfiles/base/text/text.h"
#include "cfiles/machining/DPath.h"
#include "cfiles/mesh/MetalBelow.h"
#include "cfiles/strategies/InFrame.h"
#include "cfiles/toolpath/cls.h"
#include "cfiles/toolpath/clscycle.h"
#include "cfiles/trace/near/pointhash.h"

namespace {

// The other operations.

enum class Side { This, Opposite, Other };

Side SideOf(const MopRecord &op, const CoordFrame &frame) {
  const Vec3 &up = op.toolpath->msys.axes.z;
  if (bs_PointsEqualTol(up, frame.axes.z, kPointTolerance)) return Side::This;
  return bs_PointsEqualTol(up, -frame.axes.z, kPointTolerance) ? Side::Opposite : Side::Other;
}

bool MakesHoles(const MopRecord &op) {
  using enum MopType;
  return op.type == Drilling || op.type == Boring || op.type == HolePocketing;
}

// With those that need one.
bool WorksInHoles(const MopRecord &op) {
  return MakesHoles(op) || op.type == MopType::Tapping || op.type == MopType::ThreadMilling;
}

double WidthOf(const MopRecord &op) {
  return op.type == MopType::HolePocketing ? op.strategy->cut.holeDiameter : 2 * Tool_Record(*op.tool).radius;
}

// Calls visit(end) for the end of each hole, without the tool's point, in the frame. Of a mill it gets all places: the
// last one in a hole is on the axis.
template <class Visit>
void ForEachEnd(const MopRecord &op, const CoordFrame &frame, Visit &&visit) {
  if (!op.toolpath || !op.tool) return;
  const DrillToolRecord *drill = op.tool->drill.get();
  std::optional<double> depth;
  if (!drill) depth = 0;
  for (const ClsRecord &record : op.toolpath->records) {
    if (drill && cls_ClosesCycle(record)) depth.reset();
    if (drill && cls_OpensCycle(record)) {
      const std::optional<ClsCycle> cycle = cls_CycleOpenedBy(record);
      depth = cycle ? DPath_WideDepth(*drill, *cycle) : std::nullopt;
    }
    if (!depth || !record.IsPosition()) continue;
    visit(ToLocal(frame, ToWorld(op.toolpath->msys, record.position() - kAxisZ * *depth)));
  }
}

// Below the block.

bool GoesAsLow(const MopRecord &op, const CoordFrame &frame, double height) {
  if (!WorksInHoles(op) || !op.toolpath || SideOf(op, frame) != Side::This) return false;
  bool isLow = false;
  ForEachEnd(op, frame, [&](const Vec3 &end) { isLow |= end.z <= height + bs_GetTolerance(Tolerance::General); });
  return isLow;
}

void DoubtBelowBlock(const Workpiece &workpiece, const HoleCut &cut, std::span<const Vec3> holes) {
  const bool metric = bs_IsMetric();
  double under = workpiece.stock->box.min.z;
  if (workpiece.part) under = std::min(under, workpiece.part->box.min.z);
  double lowest = DBL_MAX;
  for (const Vec3 &hole : holes) lowest = std::min(lowest, hole.z - cut.wideDepth);
  if (under - lowest <= (metric ? 5 : 0.2)) return;
  const auto accepted = [&](const MopRecord *op) { return GoesAsLow(*op, workpiece.frame, lowest); };
  if (std::ranges::any_of(workpiece.earlier, accepted)) return;
  remarks_AddDoubt({0,
                    "The tool goes %1 below the stock, into what lies there.  Type the depth of the holes.",
                    {text_Format("%.3g", under - lowest)}});
}

// Below the hole.

// What the other operations make on the axis of a hole.
struct SameAxis {
  double floor = DBL_MAX;     // made from this side
  double ceiling = -DBL_MAX;  // made from the opposite one
  bool isMade = false, isMadeLater = false;
};

std::vector<SameAxis> LookAlongAxes(const Workpiece &workpiece, const HoleCut &cut, std::span<const Vec3> holes) {
  std::vector<SameAxis> axes(holes.size());
  PointHash places(holeends_AxisTolerance(), PointMatch::DistanceXY, static_cast<int>(holes.size()));
  places.AddAll(holes);
  std::vector<int> found;
  const auto forEachOnAxis = [&](const MopRecord &op, auto &&visit) {
    ForEachEnd(op, workpiece.frame, [&](const Vec3 &end) {
      places.FindAll(end, found);
      for (const int i : found) visit(axes[i], holes[i].z, end.z);
    });
  };
  for (const MopRecord *op : workpiece.earlier) {
    if (!WorksInHoles(*op) || !op->toolpath) continue;
    const Side side = SideOf(*op, workpiece.frame);
    if (side == Side::Other) continue;
    const bool drills = op->type == MopType::Drilling, makes = MakesHoles(*op);
    forEachOnAxis(*op, [&](SameAxis &axis, double top, double end) {
      if (side == Side::Opposite) {
        axis.ceiling = std::max(axis.ceiling, end);
        axis.isMade |= makes && end > top - cut.wideDepth;
      } else {
        axis.floor = std::min(axis.floor, end);
        // A counterbore that ends where the hole begins is none, but a hole may have been spotted only.
        axis.isMade |= drills || (makes && end < top - holeends_WorthAQuestion());
      }
    });
  }
  for (const MopRecord *op : workpiece.later) {
    const bool mayMakeIt = MakesHoles(*op) && op->toolpath && op->tool && WidthOf(*op) < cut.width - kPointTolerance;
    if (!mayMakeIt || SideOf(*op, workpiece.frame) != Side::This) continue;
    forEachOnAxis(*op, [](SameAxis &axis, double, double) { axis.isMadeLater = true; });
  }
  return axes;
}

bool HasCutsFrom(Side side, const Workpiece &workpiece) {
  return std::ranges::any_of(workpiece.earlier, [&](const MopRecord *op) {
    return op->toolpath && op->tool && SideOf(*op, workpiece.frame) == side;
  });
}

// The ways end where earlier mills have come from the opposite side.
void EndAtOppositeCuts(const Workpiece &workpiece, std::vector<SinkingCircle> &ways) {
  const CoordFrame &frame = workpiece.frame, turned{{}, {kAxisX, -kAxisY, -kAxisZ}};
  const CoordFrame below{frame.origin, {frame.axes.x, -frame.axes.y, -frame.axes.z}};
  Owned<StockRecord> stock;
  StandingStock standing;
  if (job_CopyIntoFrame(*workpiece.stock, turned, stock) != Status::Ok) return;
  if (standing_Follow({.stock = stock.get(), .frame = below}, workpiece.earlier, standing) != Status::Ok) return;
  if (!standing.IsKnown()) return;
  for (SinkingCircle &way : ways) {
    const double cleared = -standing_CoreTop(standing, way.radius, ToLocal(turned, way.top));
    way.depth = std::clamp(way.top.z - cleared, 0.0, way.depth);
  }
}

std::vector<double> MetalRound(const Geom &body, double share, std::vector<SinkingCircle> ways) {
  for (SinkingCircle &way : ways) way.radius *= share;
  return mesh_MetalBelow(body, ways);
}

// What of the ways down is solid. Where the part is hollow round them, and closed above, it has been cut from another
// side, or will be. `begins` are the heights of the holes.
std::vector<double> MetalOn(std::vector<SinkingCircle> ways, const std::vector<double> &begins,
                            const Workpiece &workpiece) {
  if (HasCutsFrom(Side::Opposite, workpiece)) EndAtOppositeCuts(workpiece, ways);
  std::vector<double> metal;
  for (const SinkingCircle &way : ways) metal.push_back(way.depth);
  if (workpiece.stock->mesh) metal = MetalRound(*workpiece.stock->mesh, 0.5, ways);
  if (!workpiece.part) return metal;
  std::vector<SinkingCircle> whole = ways;
  for (std::size_t i = 0; i < ways.size(); ++i) {
    whole[i].top.z = begins[i];
    whole[i].depth += begins[i] - ways[i].top.z;
  }
  const std::vector<double> near = MetalRound(*workpiece.part, 1.1, ways);
  const std::vector<double> farther = MetalRound(*workpiece.part, 1.5, ways);
  const std::vector<double> sinceBegin = MetalRound(*workpiece.part, 1.5, whole);
  const bool knowsBelow = !HasCutsFrom(Side::Other, workpiece);
  for (std::size_t i = 0; i < ways.size(); ++i) {
    if (sinceBegin[i] < holeends_WorthAQuestion()) continue;
    const double top = ways[i].top.z, under = std::min(top, workpiece.part->box.min.z);
    const double belowPart = knowsBelow ? std::max(under - (top - ways[i].depth), 0.0) : 0;
    metal[i] = std::min(metal[i], std::max(near[i], farther[i]) + belowPart);
  }
  return metal;
}

// An operation that is still to be generated may make or deepen them.
bool KnowsEarlier(const Workpiece &workpiece) {
  return std::ranges::all_of(workpiece.earlier, [](const MopRecord *op) { return op->toolpath || !op->tool; });
}

void DoubtBelowHoles(const Workpiece &workpiece, const HoleCut &cut, std::span<const Vec3> holes) {
  if (!KnowsEarlier(workpiece)) return;
  const std::vector<SameAxis> axes = LookAlongAxes(workpiece, cut, holes);
  std::vector<SinkingCircle> ways;
  std::vector<double> begins;
  std::vector<bool> isTooEarly;
  for (std::size_t i = 0; i < holes.size(); ++i) {
    const SameAxis &axis = axes[i];
    const Vec3 &hole = holes[i];
    const double end = hole.z - cut.wideDepth;
    if (!axis.isMade && !axis.isMadeLater) continue;
    const double top = std::min({hole.z, axis.floor, standing_CoreTop(workpiece.standing, cut.width / 2, hole)});
    const double bottom = std::max({end, axis.ceiling, workpiece.stock->box.min.z});
    if (top - bottom <= holeends_WorthAQuestion()) continue;
    ways.push_back({{hole.x, hole.y, top}, top - bottom, cut.width / 2});
    begins.push_back(hole.z);
    isTooEarly.push_back(!axis.isMade);
  }
  if (ways.empty()) return;
  const std::vector<double> metal = MetalOn(ways, begins, workpiece);
  int shallow = 0, tooEarly = 0;
  for (std::size_t i = 0; i < ways.size(); ++i) {
    if (metal[i] > holeends_WorthAQuestion()) ++(isTooEarly[i] ? tooEarly : shallow);
  }
  if (shallow > 0) {
    remarks_AddDoubt({0,
                      "Holes in which the tool goes deeper than they were made: %1.  It meets solid metal there.  Type "
                      "less, or make them deeper first.",
                      {std::to_string(shallow)}});
  }
  if (tooEarly > 0) {
    remarks_AddDoubt({0,
                      "Holes that only a later operation makes: %1.  The tool meets solid metal there.  Put this "
                      "operation behind that one.",
                      {std::to_string(tooEarly)}});
  }
}

}  // namespace

void job_DoubtHoleDepths(const Workpiece &workpiece, const HoleCut &cut, std::span<const Vec3> holes) {
  if (!workpiece.stock || holes.empty()) return;
  DoubtBelowBlock(workpiece, cut, holes);
  if (cut.needsHole) DoubtBelowHoles(workpiece, cut, holes);
}
