#include "cfiles/strategies/Falls.h"

#include <algorithm>

#include "cfiles/base/host/appsup.h"
#include "cfiles/base/host/remarks.h"
#include "cfiles/contact/stock/GBUFFSCAN.h"
#include "cfiles/machining/CLSStepper.h"

namespace {

bool IsFall(const Vec3 &from, const Vec3 &to) { return from.z - to.z > DistanceXY(from, to); }

// The places in the block onto which the tool falls.
std::vector<Vec3> FallsInto(const BoundingBox &block, const ClsToolpath &toolpath) {
  std::vector<Vec3> places;
  CLSStepper stepper = CLSStepper_Create(toolpath);
  while (CLSStepper_Step(stepper)) {
    const Vec3 &to = stepper.current.position;
    const bool isInBlock = to.z < block.max.z && bbox_ContainsPoint2D(to, block);
    if (isInBlock && IsFall(stepper.previous.position, to)) places.push_back(to);
  }
  return places;
}

// The stock at these places, in cells so fine that small steps show in a large stock, too. An offset of the part has no
// mesh, and is seen as a whole.
StandingWindow WindowOn(const std::vector<Vec3> &places, double radius, const StockRecord &stock) {
  constexpr double kNodes = 1e6, kLeastCell = 0.05;  // of the radius
  BoundingBox box;
  for (const Vec3 &place : places) bbox_AddPoint(box, place);
  bbox_ExpandBy(box, radius);
  return {box, stock.mesh ? std::max(GBUFF_FinestCell(kNodes, box), kLeastCell * radius) : 0};
}

// Whether so much metal stands under the middle of the tool that it falls onto that. Beside the block is none. The
// middle of a small tool may lie between the nodes of a large stock, so at least one cell is looked at.
bool IsOnMetal(double middle, const StandingStock &standing, const Vec3 &tip) {
  constexpr double kMostMetal = 0.35, kHair = 0.2;  // of the middle; of a cell
  const HeightMap &map = standing.map;
  const double reach = std::max(middle, map.cellSize), touching = tip.z + kHair * map.cellSize;
  int onMetal = 0;
  GBUFFSCAN_ForEachNodeNear(
      tip, tip, reach, map, [&](float height) { return height > map.FloorHeight() && height > touching; },
      [&](std::size_t, double) { ++onMetal; });
  return onMetal * map.dx * map.dy > kMostMetal * kPi * Square(reach);
}

// Whether the tool falls onto metal that it hasn't cut before.
bool FallsOntoMetal(double middle, const MillToolRecord &tool, const ClsToolpath &toolpath, StandingStock standing) {
  StandingCutter cutter(standing_ToolOf(tool).flutes, standing);
  CLSStepper stepper = CLSStepper_Create(toolpath);
  while (CLSStepper_Step(stepper) && !appsup_CheckAbort()) {
    const Vec3 &from = stepper.previous.position, &to = stepper.current.position;
    if (IsFall(from, to)) {
      cutter.Lift();
      if (IsOnMetal(middle, standing, to)) return true;
    }
    cutter.GoTo(from);
    cutter.GoTo(to);
  }
  return false;
}

// How wide the middle is that must not fall onto metal, as a radius; 0 where nobody need ask.
double DoubtfulMiddle(const MillToolRecord &tool, MopType type) {
  constexpr double kRounding = 0.01;  // of the radius, as of inches
  const double radius = MTOOL_LargestRadius(tool);
  if (type == MopType::Facing) return radius;
  if (!tool.inserts || type == MopType::ThreadMilling) return 0;
  const double middle = radius - tool.insertWidth;
  return middle > kRounding * radius ? middle : 0;
}

void AskAboutFall(MopType type) {
  remarks_AddDoubt(
      {0,
       type == MopType::Facing
           ? "The tool goes straight down into the stock.  It can't come in from the side, and a ramp has no room or "
             "isn't chosen.  You can choose a ramp on the page \"Entry\"."
           : "The tool goes straight down into the stock, and its inserts don't cut in its middle.  Choose a ramp if "
             "the operation has one, drill a hole there that is as wide as the middle, or use a tool that cuts at "
             "its centre."});
}

}  // namespace

Status job_DoubtFalls(const MillToolRecord &tool, Job &job) {
  Workpiece &workpiece = job.workpiece;
  const MopType type = job.operation.type;
  const double middle = DoubtfulMiddle(tool, type);
  if (middle == 0 || !workpiece.stock) return Status::Ok;
  const std::vector<Vec3> places = FallsInto(job.Boxes().stock, job.toolpath);
  if (places.empty()) return Status::Ok;

  // To follow the cuts takes long, and is needed only where metal stood before.
  const auto falls = [&](const StandingStock &standing) {
    const auto isOnMetal = [&](const Vec3 &place) { return IsOnMetal(middle, standing, place); };
    return standing.IsKnown() && std::ranges::any_of(places, isOnMetal) &&
           FallsOntoMetal(middle, tool, job.toolpath, standing);
  };
  const StandingWindow window = WindowOn(places, MTOOL_LargestRadius(tool), *workpiece.stock);
  StandingStock standing{.pointwise = true};
  QX_TRY(standing_Update({workpiece.stock, workpiece.part, workpiece.frame, {}, window}, {}, standing));
  if (falls(standing)) {
    QX_TRY(job_FindStockPoints(window, workpiece, standing));
    if (falls(standing)) {
      AskAboutFall(type);
    } else {
      workpiece.countsCuts = true;  // without them the tool would fall
    }
  }
  return appsup_CheckAbort() ? Status::Aborted : Status::Ok;
}
