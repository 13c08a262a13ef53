#include "cfiles/strategies/ShankInStock.h"

#include <deque>

#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/host/appsup.h"
#include "cfiles/contact/stock/GBUFFSCAN.h"
#include "cfiles/machining/CLSStepper.h"
#include "cfiles/toolpath/tools/MTOOLShape.h"

namespace {

constexpr double kCornerCosine = 0.9;
constexpr std::size_t kMostWindows = 8;
constexpr double kMostSteps = 2e5;  // along a way; only one down into a mistyped stock is longer

double FineCell() { return bs_IsMetric() ? 0.03 : 0.001; }

struct Touch {
  double depth = 0;
  Vec3 place;
};

struct Place {
  Vec3 tip;
  bool isTransfer;  // the way there
  double along;     // the toolpath
};

// A wall stands somewhere between two nodes, so the shank may go deeper into it than they show, by up to the `doubt`.
class Shank {
 public:
  Shank(const MillToolRecord &tool, const HeightMap &stock, double doubtOfMap)
      : radius(MTOOL_ShankRadius(tool) + doubtOfMap),
        flutes(MTOOL_LargestRadius(tool)),
        height(tool.fluteLength),
        step(MTOOL_ProjectionStep(tool) / 2),
        map(stock) {}

  // Calls `visit` with the toolpath in pieces, until it gives false: the places since the last piece, which lie no
  // farther apart than a step where the shank may touch any stock, and are together about as long. A piece also ends at
  // a corner, where the shank may be deeper than on both sides.
  template <class Visit>
  Status Follow(const ClsToolpath &toolpath, Visit &&visit) const {
    CLSStepper stepper = CLSStepper_Create(toolpath);
    std::vector<Place> piece;
    std::optional<Vec3> last;
    Vec3 direction;
    double along = 0, begin = 0;
    const auto endPiece = [&] {
      const bool goesOn = piece.empty() || visit(piece);
      piece.clear();
      begin = along;
      return goesOn;
    };
    for (Vec3 tip; CLSStepper_NextPoint(stepper, tip); last = tip) {
      if (appsup_CheckAbort()) return Status::Aborted;
      const double way = last ? Distance(*last, tip) : 0;
      const Vec3 ahead = last ? UnitOrZero(tip - *last) : Vec3{};
      if (Dot(std::exchange(direction, ahead), ahead) < kCornerCosine && !endPiece()) return Status::Ok;
      const int count = last && MayTouch(*last, tip) ? int(std::min(way / step, kMostSteps)) + 1 : 1;
      for (int i = 1; i <= count; ++i) {
        along += way / count;
        piece.push_back({i == count ? tip : Lerp(*last, tip, 1.0 * i / count), stepper.isTransfer, along});
        if (along - begin >= step / 2 && !endPiece()) return Status::Ok;
      }
    }
    endPiece();
    return Status::Ok;
  }

  bool MayTouch(const Vec3 &from, const Vec3 &to) const {
    const auto isBeside = [&](double a, double b, double low, double high) {
      return std::min(a, b) - radius > high || std::max(a, b) + radius < low;
    };
    return std::min(from.z, to.z) + height < map.box.zMax && !isBeside(from.x, to.x, map.box.xMin, map.box.xMax) &&
           !isBeside(from.y, to.y, map.box.yMin, map.box.yMax);
  }

  // The deepest touch of the shank when the tip is at a place. The map doesn't yet show the cuts at the places
  // `heldBack`: what stood no higher than the flutes there is gone.
  Touch DeepestAt(const Vec3 &tip, const std::deque<Place> &heldBack = {}) const {
    Touch deepest;
    if (!MayTouch(tip, tip)) return deepest;
    const auto depthBelow = [&](float top) { return top - tip.z - height; };
    const auto isCut = [&](const Vec3 &top) {
      return std::ranges::any_of(heldBack, [&](const Place &place) {
        return top.z - place.tip.z - height < FineCell() && DistanceXY(place.tip, top) < flutes;
      });
    };
    GBUFFSCAN_ForEachNodeNear(
        tip, tip, radius, map, [&](float top) { return depthBelow(top) > deepest.depth; },
        [&](std::size_t node, double distance) {
          const double depth = std::min(radius - distance, depthBelow(map.heights[node]));
          if (depth <= deepest.depth) return;
          const Vec3 top = map.Point({int(node) / map.ny, int(node) % map.ny});
          if (!isCut(top)) deepest = {depth, top};
        });
    return deepest;
  }

 private:
  double radius, flutes, height, step;
  const HeightMap &map;
};

// The deepest touches that are worth a word, no two closer together than `apart`.
class Touches {
 public:
  Touches(double leastDepth, double leastWay) : least(leastDepth), apart(leastWay) {}

  bool IsDeeper(const Touch &touch) const {
    const auto isKnown = [&](const Touch &known) { return IsNear(known, touch) && known.depth >= touch.depth; };
    return touch.depth >= least && std::ranges::none_of(found, isKnown);
  }
  void Add(const Touch &touch) {
    if (!IsDeeper(touch)) return;
    std::erase_if(found, [&](const Touch &known) { return IsNear(known, touch); });
    found.push_back(touch);
  }
  std::vector<Touch> DeepestFirst() const {
    std::vector<Touch> sorted = found;
    std::ranges::sort(sorted, std::greater(), &Touch::depth);
    return sorted;
  }

 private:
  bool IsNear(const Touch &a, const Touch &b) const { return DistanceXY(a.place, b.place) < apart; }

  const double least, apart;
  std::vector<Touch> found;
};

Status MayTouch(const ShankQuestion &question, bool &touches) {
  const StandingStock *standing = question.standing;
  touches = !standing && MTOOL_IsShankWidest(question.tool, DBL_MAX);
  if (!standing) return Status::Ok;
  const Shank shank(question.tool, standing->map, standing->map.cellSize / 2);
  return shank.Follow(question.toolpath, [&](const std::vector<Place> &piece) {
    touches = shank.DeepestAt(piece.back().tip).depth >= question.least;
    return !touches;
  });
}

// Finds where the shank runs into the stock. What the toolpath itself has cut before is air. But with each cut the map
// also loses the metal above the flutes, and just that is what the shank runs into. So where any stock is high enough
// for the shank, the cuts on the last piece of the way, as long as the tool's radius, are held back.
Status Measure(const ShankQuestion &question, const Shank &shank, StandingStock &standing, Touches &touches) {
  const double flutes = MTOOL_LargestRadius(question.tool);
  StandingCutter cutter(TPOS_FigureOf(question.tool), standing);
  std::deque<Place> heldBack;
  std::optional<Vec3> last;
  return shank.Follow(question.toolpath, [&](const std::vector<Place> &piece) {
    const Place &end = piece.back();
    const double cutUpTo = end.along - (shank.MayTouch(end.tip, end.tip) ? flutes : 0);
    heldBack.insert(heldBack.end(), piece.begin(), piece.end());
    for (; !heldBack.empty() && heldBack.front().along <= cutUpTo; heldBack.pop_front()) {
      if (heldBack.front().isTransfer) cutter.Lift();
      cutter.GoTo(heldBack.front().tip);
      last = heldBack.front().tip;
    }
    if (last && touches.IsDeeper(shank.DeepestAt(end.tip, heldBack))) {
      cutter.Lift();
      cutter.GoTo(*last);
      touches.Add(shank.DeepestAt(end.tip, heldBack));
    }
    return true;
  });
}

// The depth within a few cells round a touch, on nodes that are close enough to tell.
Status LookClosely(const ShankQuestion &question, const Touch &touch, double cell, double &depth) {
  BoundingBox window{touch.place, touch.place};
  bbox_ExpandBy(window, 2 * cell);
  StandingStock standing;
  QX_TRY(question.findPoints({window, FineCell()}, standing));
  depth = touch.depth - cell;
  if (!standing.IsKnown()) return Status::Ok;
  Touches touches(0, DBL_MAX);
  QX_TRY(Measure(question, {question.tool, standing.map, 0}, standing, touches));
  const std::vector<Touch> found = touches.DeepestFirst();
  depth = found.empty() ? 0 : found[0].depth;
  return Status::Ok;
}

}  // namespace

Status path_FindShankInStock(const ShankQuestion &question, double &deepest) {
  bool mayTouch = false;
  QX_TRY(MayTouch(question, mayTouch));
  deepest = 0;
  if (!mayTouch) return Status::Ok;
  StandingStock standing;
  QX_TRY(question.findPoints({}, standing));
  const double cell = standing.map.cellSize;
  Touches touches(question.least, 2 * MTOOL_ProjectionStep(question.tool));
  QX_TRY(Measure(question, {question.tool, standing.map, cell}, standing, touches));
  double found = 0;
  std::vector<Touch> looked = touches.DeepestFirst();
  looked.resize(std::min(looked.size(), kMostWindows));
  for (const Touch &touch : looked) {
    double depth = 0;
    if (touch.depth > found) QX_TRY(LookClosely(question, touch, cell, depth));
    found = std::max(found, depth);
  }
  if (found >= question.least) deepest = found;
  return Status::Ok;
}
