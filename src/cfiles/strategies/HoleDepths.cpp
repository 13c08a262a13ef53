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
#include "cfiles/toolpath/tools/MTOOLShape.h"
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

// Whether the operation makes holes, or works in holes that are there.
bool WorksInHoles(const MopRecord &op) {
  return MakesHoles(op) || op.type == MopType::Tapping || op.type == MopType::ThreadMilling;
}

double WidthOf(const MopRecord &op) {
  return op.type == MopType::HolePocketing ? op.strategy->cut.holeDiameter : 2 * Tool_Record(*op.tool).radius;
}

// Calls visit(end) for the end of each drilled hole, without the tool's point, in the frame. For a mill it gets all
// positions: the last one in a hole is on the axis.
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

// A distance above this is no allowance, but a mistake.
double FarOff() { return bs_IsMetric() ? 5 : 0.2; }

// Beside the block.

void DoubtHolesBesideBlock(const Workpiece &workpiece, const HoleCut &cut, std::span<const Vec3> holes) {
  if (workpiece.stock->kind == StockKind::PartOffset) return;  // its box isn't turned into the frame
  BoundingBox reach = job_BoxesOf(workpiece).stock;
  bbox_ExpandBy(reach, cut.width / 2);
  remarks_AddDoubt("Holes beside the stock: %1.  Select only the holes of the part.",
                   std::ranges::count_if(holes, [&](const Vec3 &hole) { return !bbox_ContainsPoint2D(hole, reach); }));
}

// Below the top of the metal.

// Whether much material stands above the top of the whole drawing at a hole. The hole's own height doesn't matter: in
// the floor of a pocket it may well be drilled before the pocket is milled.
bool BeginsTooLow(const Workpiece &workpiece, const HoleCut &cut, const Vec3 &hole) {
  const double drawn = workpiece.curves.max.z,
               above = standing_CoreTop(workpiece.standing, cut.width / 2, hole) - drawn;
  const double below = std::max(drawn - workpiece.stock->box.min.z, holeends_WorthAQuestion());
  return above > std::min(below, FarOff());
}

// Asks about the holes that begin too low. True if there are any.
bool DoubtBeginnings(const Workpiece &workpiece, const HoleCut &cut, std::span<const Vec3> holes) {
  const bool isReverse = cut.wideDepth == -DBL_MAX;  // it cuts upwards, and ends at its curve
  if (workpiece.part || isReverse) return false;
  const auto count = std::ranges::count_if(holes, [&](const Vec3 &hole) { return BeginsTooLow(workpiece, cut, hole); });
  remarks_AddDoubt(
      "Holes whose curves are far below the top of the material: %1.  Their depth is measured from the curves.  Check "
      "the stock, or put copies of the curves where the holes begin, and select the copies.",
      count);
  return count > 0;
}

// Below the block.

// The lowest height of the stock and the part.
double Underside(const Workpiece &workpiece) {
  const JobBoxes boxes = job_BoxesOf(workpiece);
  return workpiece.part ? std::min(boxes.stock.min.z, boxes.part.min.z) : boxes.stock.min.z;
}

// Whether the operation carves letters with the point of its tool, which must not come out of the plate. A mill without
// a point cuts stencils, whatever is ticked.
bool CarvesLetters(const MopRecord &op) {
  if (op.type != MopType::Engraving || !op.tool) return false;
  if (op.tool->mill && MTOOL_EndHeight(*op.tool->mill) <= 0) return false;
  const MopCutParams &cut = op.strategy->cut;
  return cut.engraveControl() != EngraveControl::OnCurves && cut.vCutting();
}

// The height of a mill's round or pointed end, which comes out of a plate when the mill goes through. 0 in holes and
// letters, where the end counts as a part of the depth.
double NarrowEnd(const MopRecord &op) {
  return op.tool->mill && !WorksInHoles(op) && !CarvesLetters(op) ? MTOOL_EndHeight(*op.tool->mill) : 0;
}

bool GoesAsLow(const MopRecord &op, const CoordFrame &frame, double height) {
  if (!op.toolpath || !op.tool || SideOf(op, frame) != Side::This) return false;
  const double most = height - NarrowEnd(op) + bs_GetTolerance(Tolerance::General);
  bool isLow = false;
  ForEachEnd(op, frame, [&](const Vec3 &end) { isLow |= end.z <= most; });
  return isLow;
}

// Where a tool ends, and how far it may go below an underside.
struct Reach {
  double lowest, under, most;
};

// Asks about a tool that goes too far below the underside; `text` takes the distance. If an earlier operation that
// `counts` goes as low, that was accepted.
template <class Counts>
void DoubtBelowBlock(const Workpiece &workpiece, const Reach &reach, Counts &&counts, std::string_view text) {
  const double below = reach.under - reach.lowest;
  if (below <= reach.most) return;
  const auto accepted = [&](const MopRecord *op) {
    return counts(*op) && GoesAsLow(*op, workpiece.frame, reach.lowest);
  };
  if (std::ranges::any_of(workpiece.earlier, accepted)) return;
  remarks_AddDoubt({0, text, {text_Format("%.3g", below)}});
}

void DoubtHolesBelowBlock(const Workpiece &workpiece, const HoleCut &cut, std::span<const Vec3> holes) {
  double lowest = DBL_MAX;
  for (const Vec3 &hole : holes) lowest = std::min(lowest, hole.z - cut.wideDepth);
  DoubtBelowBlock(workpiece, {lowest, Underside(workpiece), FarOff()}, WorksInHoles,
                  "The tool goes %1 below the stock, into whatever is there.  Type the depth of the holes.");
}

// Below the hole.

// What the other operations make on the axes of these holes.
class HoleAxes {
 public:
  struct Axis {
    double floor = DBL_MAX;     // made from this side
    double ceiling = -DBL_MAX;  // made from the opposite one
    bool isMade = false, isMadeLater = false;
  };

  HoleAxes(const Workpiece &workpiece, const HoleCut &holeCut, std::span<const Vec3> made)
      : frame(workpiece.frame),
        cut(holeCut),
        holes(made),
        places(holeends_AxisTolerance(), PointMatch::DistanceXY, static_cast<int>(made.size())),
        axes(made.size()) {
    places.AddAll(holes);
    for (const MopRecord *op : workpiece.earlier) AddEarlier(*op);
    for (const MopRecord *op : workpiece.later) AddLater(*op);
  }
  const Axis &operator[](std::size_t hole) const { return axes[hole]; }

 private:
  template <class Visit>
  void ForEachEndOnAxis(const MopRecord &op, Visit &&visit) {
    std::vector<int> found;
    ForEachEnd(op, frame, [&](const Vec3 &end) {
      places.FindAll(end, found);
      for (const int i : found) visit(axes[i], holes[i].z, end.z);
    });
  }

  void AddEarlier(const MopRecord &op) {
    if (!WorksInHoles(op) || !op.toolpath) return;
    const Side side = SideOf(op, frame);
    if (side == Side::This) AddFromHere(op);
    if (side == Side::Opposite) AddFromBelow(op);
  }

  // Notes what an earlier operation has made from this side. A counterbore that ends where the hole begins hasn't made
  // the hole. A drill has, even if it has only spotted it.
  void AddFromHere(const MopRecord &op) {
    const double least = op.type == MopType::Drilling ? -DBL_MAX : holeends_WorthAQuestion();
    ForEachEndOnAxis(op, [&](Axis &axis, double top, double end) {
      axis.floor = std::min(axis.floor, end);
      axis.isMade |= MakesHoles(op) && top - end > least;
    });
  }

  // The same for an operation from the opposite side. A hole from there that ends where this tool will end hasn't been
  // made, either.
  void AddFromBelow(const MopRecord &op) {
    const double least = bs_GetTolerance(Tolerance::General);
    ForEachEndOnAxis(op, [&](Axis &axis, double top, double end) {
      axis.ceiling = std::max(axis.ceiling, end);
      axis.isMade |= MakesHoles(op) && end - (top - cut.wideDepth) > least;
    });
  }

  void AddLater(const MopRecord &op) {
    const bool mayMakeIt = MakesHoles(op) && op.toolpath && op.tool && WidthOf(op) < cut.width - kPointTolerance;
    if (!mayMakeIt || SideOf(op, frame) != Side::This) return;
    ForEachEndOnAxis(op, [](Axis &axis, double, double) { axis.isMadeLater = true; });
  }

  const CoordFrame &frame;
  const HoleCut &cut;
  const std::span<const Vec3> holes;
  PointHash places;
  std::vector<Axis> axes;
};

bool HasCutsFrom(Side side, const Workpiece &workpiece) {
  return std::ranges::any_of(workpiece.earlier, [&](const MopRecord *op) {
    return op->toolpath && op->tool && SideOf(*op, workpiece.frame) == side;
  });
}

using Ways = std::vector<SinkingCircle>;

// Shortens the ways to where earlier mills have come from the opposite side.
Status EndAtOppositeCuts(const Workpiece &workpiece, Ways &ways) {
  const CoordFrame &frame = workpiece.frame, turned{{}, {kAxisX, -kAxisY, -kAxisZ}};
  const CoordFrame below{frame.origin, {frame.axes.x, -frame.axes.y, -frame.axes.z}};
  Owned<StockRecord> stock;
  StandingStock standing;
  QX_TRY(job_CopyIntoFrame(*workpiece.stock, turned, stock));
  QX_TRY(standing_Update({.stock = stock.get(), .frame = below}, workpiece.earlier, standing));
  if (!standing.IsKnown()) return Status::Ok;
  for (SinkingCircle &way : ways) {
    const double cleared = -standing_CoreTop(standing, way.radius, ToLocal(turned, way.top));
    way.depth = std::clamp(way.top.z - cleared, 0.0, way.depth);
  }
  return Status::Ok;
}

std::vector<double> MetalRound(const Geom &body, double share, Ways ways) {
  for (SinkingCircle &way : ways) way.radius *= share;
  return mesh_MetalBelow(body, ways);
}

// The same ways from where their holes begin.
Ways FromAbove(const std::vector<double> &begins, Ways ways) {
  for (std::size_t i = 0; i < ways.size(); ++i) {
    ways[i].depth += begins[i] - ways[i].top.z;
    ways[i].top.z = begins[i];
  }
  return ways;
}

// Lowers `metal` where the part is hollow round a way, and closed above: the hollow has been cut from another side, or
// will be.
void LeaveOutHollows(const Workpiece &workpiece, const Ways &ways, const std::vector<double> &begins,
                     std::vector<double> &metal) {
  const Geom &part = *workpiece.part;
  const std::vector<double> near = MetalRound(part, 1.1, ways), farther = MetalRound(part, 1.5, ways);
  const std::vector<double> roundHole = MetalRound(part, 1.5, FromAbove(begins, ways));
  const bool knowsBelow = !HasCutsFrom(Side::Other, workpiece);
  for (std::size_t i = 0; i < ways.size(); ++i) {
    if (roundHole[i] < holeends_WorthAQuestion()) continue;
    const double top = ways[i].top.z, under = std::min(top, part.box.min.z);
    const double belowPart = knowsBelow ? std::max(under - (top - ways[i].depth), 0.0) : 0;
    metal[i] = std::min(metal[i], std::max(near[i], farther[i]) + belowPart);
  }
}

// How much of each way is surely solid: none where the cuts from the opposite side can't be worked out.
std::vector<double> MetalOn(Ways ways, const std::vector<double> &begins, const Workpiece &workpiece) {
  std::vector<double> metal;
  if (HasCutsFrom(Side::Opposite, workpiece) && EndAtOppositeCuts(workpiece, ways) != Status::Ok) {
    metal.resize(ways.size());
    return metal;
  }
  for (const SinkingCircle &way : ways) metal.push_back(way.depth);
  if (workpiece.stock->mesh) metal = MetalRound(*workpiece.stock->mesh, 0.5, ways);
  if (workpiece.part) LeaveOutHollows(workpiece, ways, begins, metal);
  return metal;
}

// Whether all earlier operations have been generated. One that hasn't may still make the holes, or make them deeper.
bool KnowsEarlier(const Workpiece &workpiece) {
  return std::ranges::all_of(workpiece.earlier, [](const MopRecord *op) { return op->toolpath || !op->tool; });
}

void DoubtBelowHoles(const Workpiece &workpiece, const HoleCut &cut, std::span<const Vec3> holes) {
  const HoleAxes axes(workpiece, cut, holes);
  Ways ways;  // of the tool, below what was made
  std::vector<double> begins;
  std::vector<bool> isMade;
  for (std::size_t i = 0; i < holes.size(); ++i) {
    const Vec3 &hole = holes[i];
    if (!axes[i].isMade && !axes[i].isMadeLater) continue;
    const double radius = cut.width / 2, cleared = standing_CoreTop(workpiece.standing, radius, hole);
    const double top = std::min({hole.z, axes[i].floor, cleared});
    const double bottom = std::max({hole.z - cut.wideDepth, axes[i].ceiling, workpiece.stock->box.min.z});
    if (top - bottom <= holeends_WorthAQuestion()) continue;
    ways.push_back({{hole.x, hole.y, top}, top - bottom, radius});
    begins.push_back(hole.z);
    isMade.push_back(axes[i].isMade);
  }
  if (ways.empty()) return;
  const std::vector<double> metal = MetalOn(ways, begins, workpiece);
  int shallow = 0, tooEarly = 0;
  for (std::size_t i = 0; i < ways.size(); ++i) {
    if (metal[i] > holeends_WorthAQuestion()) ++(isMade[i] ? shallow : tooEarly);
  }
  remarks_AddDoubt(
      "Holes in which the tool goes deeper than they were made: %1.  The tool meets solid metal there.  Type a smaller "
      "depth, or make the holes deeper first.",
      shallow);
  remarks_AddDoubt(
      "Holes that only a later operation makes: %1.  The tool meets solid metal there.  Put this operation after the "
      "later one.",
      tooEarly);
}

// Below the block with the point alone.

// Whether a hole ends in the block, but the point of its drill comes out below. Without a part, this is false if the
// blank stands above the hole: then the blank is thicker than the finished part, and the hole may go through the part.
bool OnlyPointComesOut(const Workpiece &workpiece, const HoleCut &cut, const Vec3 &hole) {
  const BoundingBox &block = workpiece.stock->box;
  const double tolerance = bs_GetTolerance(Tolerance::General);
  const bool isInBlank = !workpiece.part && block.max.z - hole.z > tolerance;
  const bool endsInBlock = hole.z - cut.wideDepth - block.min.z > holeends_WorthAQuestion();
  return endsInBlock && !isInBlank && hole.z - cut.depth < Underside(workpiece) - tolerance;
}

// Asks about holes from which only the point comes out: whoever drills for a hinge or a magnet forgets the point. Holes
// that are deeper than wide are more often meant to go through, and so are holes below which the part has nothing.
void DoubtPoints(const Workpiece &workpiece, const HoleCut &cut, std::span<const Vec3> holes) {
  const double least = holeends_WorthAQuestion();
  if (!cut.addsToolTip || cut.wideDepth <= least || cut.wideDepth > cut.width - kPointTolerance) return;
  Ways points;
  for (const Vec3 &hole : holes) {
    if (!OnlyPointComesOut(workpiece, cut, hole)) continue;
    points.push_back({hole - kAxisZ * cut.wideDepth, cut.depth - cut.wideDepth, cut.width / 2});
  }
  std::vector<double> metal(points.size(), DBL_MAX);
  if (workpiece.part) metal = MetalRound(*workpiece.part, 0.7, points);
  remarks_AddDoubt(
      "Holes from which only the point of the tool comes out below the stock: %1.  To stay inside the stock, use a "
      "flat tool without \"Add Tool tip to Drill Depth\".",
      std::ranges::count_if(metal, [&](double below) { return below > least; }));
}

}  // namespace

void job_DoubtHoleDepths(const Workpiece &workpiece, const HoleCut &cut, std::span<const Vec3> holes) {
  if (!workpiece.stock || holes.empty()) return;
  DoubtHolesBesideBlock(workpiece, cut, holes);
  if (DoubtBeginnings(workpiece, cut, holes)) return;
  DoubtHolesBelowBlock(workpiece, cut, holes);
  DoubtPoints(workpiece, cut, holes);
  if (cut.needsHole && KnowsEarlier(workpiece)) DoubtBelowHoles(workpiece, cut, holes);
}

void job_DoubtMillDepth(std::string_view text, const MillToolRecord &tool, const Job &job) {
  if (!job.workpiece.stock) return;
  double lowest = DBL_MAX;
  for (const ClsRecord &record : job.toolpath.records) {
    if (record.IsPosition()) lowest = std::min(lowest, record.position().z);
  }
  const bool carves = CarvesLetters(job.operation);
  const double end = carves ? 0 : MTOOL_EndHeight(tool);
  const double most = carves ? bs_GetTolerance(Tolerance::General) : FarOff();
  // An operation that is out of date may be from a thicker plate. Holes and outlines that go through a plate tell
  // nothing of letters.
  const auto isAccepted = [&](const MopRecord &op) {
    const bool isGood = op.toolpath && (mop_GetOutdatedParts(op) & ~kMopFeedsChanged) == 0;
    return isGood && op.toolpath->id <= job.workpiece.acceptedUntil && (!carves || CarvesLetters(op));
  };
  DoubtBelowBlock(job.workpiece, {lowest + end, job.Boxes().stock.min.z, most}, isAccepted, text);
}
