#include "cfiles/strategies/ShankInStock.h"

#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/host/appsup.h"
#include "cfiles/contact/stock/GBUFFSCAN.h"
#include "cfiles/machining/CLSStepper.h"
#include "cfiles/toolpath/tools/MTOOLShape.h"

namespace {

double WorthAWord() { return bs_IsMetric() ? 0.3 : 0.012; }

struct Place {
  Vec3 tip;
  bool isTransfer;  // the way there
};

class Shank {
 public:
  Shank(const MillToolRecord &tool, const HeightMap &stock)
      : radius(MTOOL_ShankRadius(tool)), height(tool.fluteLength), step(tool.radius / 2), map(stock) {}

  // Calls `visit` with the toolpath in pieces, until it gives false: the places since the last piece, which lie no
  // farther apart than a step where the shank is low enough to touch any stock, and are together about as long.
  template <class Visit>
  Status Follow(const ClsToolpath &toolpath, Visit &&visit) const {
    CLSStepper stepper = CLSStepper_Create(toolpath);
    std::vector<Place> piece;
    std::optional<Vec3> last;
    double length = 0;
    for (Vec3 tip; CLSStepper_NextPoint(stepper, tip); last = tip) {
      if (appsup_CheckAbort()) return Status::Aborted;
      const double way = last ? Distance(*last, tip) : 0;
      const bool isLow = last && IsLow(std::min(last->z, tip.z));
      const int count = isLow ? int(way / step) + 1 : 1;
      for (int i = 1; i <= count; ++i) {
        piece.push_back({i == count ? tip : Lerp(*last, tip, 1.0 * i / count), stepper.isTransfer});
        length += way / count;
        if (length < step / 2) continue;
        if (!visit(piece)) return Status::Ok;
        piece.clear();
        length = 0;
      }
    }
    return Status::Ok;
  }

  double DepthAt(const Vec3 &tip) const {
    double deepest = 0;
    if (!IsLow(tip.z)) return deepest;
    GBUFFSCAN_ForEachNodeNear(tip, tip, radius, map, [&](std::size_t node, double distance) {
      deepest = std::max(deepest, std::min(radius - distance, map.heights[node] - tip.z - height));
    });
    return deepest;
  }

 private:
  bool IsLow(double tipZ) const { return tipZ + height + WorthAWord() <= map.box.zMax; }

  double radius, height, step;
  const HeightMap &map;
};

Status MayTouch(const ClsToolpath &toolpath, const MillToolRecord &tool, const StandingStock *standing, bool &touches) {
  touches = !standing && MTOOL_IsShankWidest(tool, DBL_MAX);
  if (!standing) return Status::Ok;
  const Shank shank(tool, standing->map);
  return shank.Follow(toolpath, [&](const std::vector<Place> &piece) {
    touches = shank.DepthAt(piece.back().tip) >= WorthAWord();
    return !touches;
  });
}

// What the toolpath itself has cut before is air; what a piece of it cuts stands in the way of the shank above that.
Status Measure(const ClsToolpath &toolpath, const MillToolRecord &tool, StandingStock standing, double &deepest) {
  const Shank shank(tool, standing.map);
  StandingCutter cutter(TPOS_FigureOf(tool), standing);
  deepest = 0;
  std::optional<Vec3> last;
  return shank.Follow(toolpath, [&](const std::vector<Place> &piece) {
    const Vec3 &end = piece.back().tip;
    if (last && shank.DepthAt(end) > deepest) {
      cutter.Lift();
      cutter.GoTo(*last);
      deepest = std::max(deepest, shank.DepthAt(end));
    }
    for (const Place &place : piece) {
      if (place.isTransfer) cutter.Lift();
      cutter.GoTo(place.tip);
    }
    last = end;
    return true;
  });
}

}  // namespace

Status path_FindShankInStock(const ClsToolpath &toolpath, const MillToolRecord &tool, const StandingStock *standing,
                             const std::function<Status(const StandingStock *&points)> &findPoints, double &deepest) {
  bool mayTouch = false;
  QX_TRY(MayTouch(toolpath, tool, standing, mayTouch));
  deepest = 0;
  if (!mayTouch) return Status::Ok;
  const StandingStock *points = nullptr;
  QX_TRY(findPoints(points));
  double found = 0;
  QX_TRY(Measure(toolpath, tool, *points, found));
  if (found >= WorthAWord()) deepest = found;
  return Status::Ok;
}
