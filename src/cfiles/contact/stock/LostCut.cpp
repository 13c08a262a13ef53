#include "cfiles/contact/stock/LostCut.h"

#include "cfiles/base/geometry/bs.h"
#include "cfiles/contact/stock/StandingStock.h"
#include "cfiles/machining/CLSStepper.h"
#include "cfiles/toolpath/tools/Tool.h"

namespace {

// The box in which the tool moves on its toolpath. In height it holds only the tip.
BoundingBox SweptBox(const MopRecord &op, const CoordFrame &frame) {
  BoundingBox box;
  CLSStepper stepper = CLSStepper_Create(*op.toolpath);
  for (Vec3 tip; CLSStepper_NextPoint(stepper, tip);) {
    bbox_AddPoint(box, ToLocal(frame, ToWorld(op.toolpath->msys, tip)));
  }
  const double radius = Tool_Record(*op.tool).radius;
  bbox_Expand(box, {radius, radius, 0});
  return box;
}

// The block in which the first operation may have cut something on the way of the second, up to the top of the stock.
// Empty if there is none.
BoundingBox CommonBlock(const MopRecord &before, const MopRecord &later) {
  const CoordFrame &frame = later.toolpath->msys;
  const BoundingBox cut = SweptBox(before, frame), way = SweptBox(later, frame);
  if (!bbox_Overlaps2D(cut, way)) return {};
  return {{std::max(cut.min.x, way.min.x), std::max(cut.min.y, way.min.y), cut.min.z},
          {std::min(cut.max.x, way.max.x), std::min(cut.max.y, way.max.y), later.clearance->stockTop}};
}

bool LeavesMore(const StandingStock &was, const StandingStock &is) {
  const HeightMap &map = was.map;
  const double hair = std::max(map.cellSize, is.map.cellSize) / 4;
  for (int i = 0; i < map.nx; ++i) {
    for (int j = 0; j < map.ny; ++j) {
      const Vec3 top = map.Point({i, j});
      if (standing_CoreTop(is, 0, top) > top.z + hair) return true;
    }
  }
  return false;
}

}  // namespace

bool stock_LosesCut(const MopRecord &before, const MopRecord *after, const MopRecord &later) {
  if (!before.toolpath || !before.tool || !later.toolpath || !later.tool || !later.clearance) return false;
  const StandingSource source{.frame = later.toolpath->msys, .block = CommonBlock(before, later)};
  const Vec3 size = bbox_Size(source.block);
  if (!bbox_IsValid(source.block) || std::min({size.x, size.y, size.z}) <= kPointTolerance) return false;
  StandingStock was{.pointwise = true}, is{.pointwise = true};
  const MopRecord *const earlier[] = {&before, after};
  const std::span all(earlier);
  if (standing_Update(source, all.first(1), was) != Status::Ok) return true;
  if (standing_Update(source, all.subspan(1, after ? 1 : 0), is) != Status::Ok) return true;
  return LeavesMore(was, is);
}
