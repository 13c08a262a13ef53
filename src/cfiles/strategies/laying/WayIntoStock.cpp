#include "cfiles/strategies/laying/WayIntoStock.h"

#include "cfiles/base/host/appsup.h"
#include "cfiles/base/host/remarks.h"
#include "cfiles/base/text/text.h"
#include "cfiles/contact/stock/GBUFFSCAN.h"
#include "cfiles/passes/links/WayDown.h"

namespace {

// In tool radii.
constexpr double kMiddle = 0.4, kPiece = 0.5, kOwnPlace = 1.5;
constexpr double kLongestCut = 1e5;  // only a mistyped lead is longer
constexpr double kMostPieces = kLongestCut / kPiece;
constexpr int kPiecesPerPoll = 1000;

constexpr std::size_t kPlacesInWidth = 5;  // a piece apart, over the width of the tool
constexpr double kStraightOn = 0.5;        // the cosine of how far a way may turn

// Down a slope a cut takes less of a skin than this share of its fall, and than this many times its way across.
constexpr double kSolidShare = 0.5, kSkinOnWay = 2;

// What of the stock stands under the middle of a tool that cuts it.
class MetalUnderTool {
 public:
  MetalUnderTool(double toolRadius, StandingCutter &toolCutter, const HeightMap &stock)
      : piece(kPiece * toolRadius),
        middle(std::max(kMiddle * toolRadius, stock.cellSize)),
        cutter(toolCutter),
        map(stock) {}

  SteepCut Cut(const Vec3 &from, const Vec3 &to) {
    const double air = std::clamp((from.z - LookAt(from, to).top) / (from.z - to.z), 0.0, 1.0);
    const double count = std::min(std::ceil((1 - air) * Distance(from, to) / piece), kMostPieces);
    const auto placeAt = [&](double share) { return Lerp(from, to, std::lerp(air, 1.0, share)); };
    SteepCut cut;
    cutter.GoTo(from);
    for (int i = 0; i < count; ++i) {
      if (i % kPiecesPerPoll == kPiecesPerPoll - 1 && appsup_CheckAbort()) return {};  // who follows the moves asks too
      CutPiece(placeAt(i / count), placeAt((i + 1) / count), cut);
    }
    cutter.GoTo(to);
    return cut;
  }

 private:
  struct Look {
    double top = -DBL_MAX, mean = 0;
  };

  Look LookAt(const Vec3 &from, const Vec3 &to) {
    cutter.Lift();
    Look look;
    int nodes = 0;
    GBUFFSCAN_ForEachNodeNear(from, to, middle, map, [&](std::size_t node, double) {
      look.top = std::max<double>(look.top, map.heights[node]);
      look.mean += (map.heights[node] - look.mean) / ++nodes;
    });
    return look;
  }

  void CutPiece(const Vec3 &from, const Vec3 &to, SteepCut &cut) {
    const double before = LookAt(from, to).mean, fall = from.z - to.z;
    cutter.GoTo(from);
    cutter.GoTo(to);
    const double taken = std::min(before - LookAt(from, to).mean, fall);
    const bool isSkin = taken < kSolidShare * fall && taken < kSkinOnWay * DistanceXY(from, to);
    cut.taken += taken;
    if (!isSkin) cut.solid += taken;
  }

  const double piece, middle;
  StandingCutter &cutter;
  const HeightMap &map;
};

// Looks where the tool goes on through metal that stands high above its tip, as in a slot for which roughing had no
// room. Moves that lead straight on count as one way: over a curved floor each is shorter than the tool is wide.
class WayThroughMetal {
 public:
  // Finds only ways that are deeper than `least`.
  WayThroughMetal(double least, double toolRadius, StandingCutter &toolCutter, const StandingStock &stock)
      : radius(toolRadius), cutter(toolCutter), standing(stock), deepest{least, {}} {}

  void GoOn(const Vec3 &from, const Vec3 &to) {
    const Vec3 move{to.x - from.x, to.y - from.y, 0};
    if (way.empty() || Dot(move, direction) < kStraightOn * Length(move)) {
      Cut();
      way.assign(1, from);
      direction = UnitOrZero(move);
    }
    way.push_back(to);
  }

  // Looks at the way so far, and then cuts it as a whole. Call this before you ask for the stock.
  void Cut() {
    depths.fill(0);
    ahead = kOwnPlace * radius;
    for (std::size_t i = 1; i < way.size(); ++i) LookAlong(way[i - 1], way[i]);
    for (const Vec3 &tip : way) cutter.GoTo(tip);
    way.clear();
  }

  // The greatest depth at which the tool goes on through solid metal for at least its own width, and the tip there.
  const FallIntoSolid &Deepest() const { return deepest; }

 private:
  void LookAlong(const Vec3 &from, const Vec3 &to) {
    const double length = DistanceXY(from, to);
    if (length >= kLongestCut * radius) return;
    for (; ahead <= length; ahead += kPiece * radius) LookAt(Lerp(from, to, ahead / length));
    ahead -= length;
  }

  void LookAt(const Vec3 &tip) {
    depths[looks++ % kPlacesInWidth] = DepthAt(tip);
    const double depth = std::ranges::min(depths);
    if (depth > deepest.depth) deepest = {depth, tip};
  }

  // How deep the tip is in solid metal. 0 if the nearest node alone shows that it isn't deeper than the deepest way so
  // far.
  double DepthAt(const Vec3 &tip) {
    if (NearestTop(tip) - tip.z <= deepest.depth) return 0;
    cutter.Lift();
    return standing_CoreTop(standing, radius, tip) - tip.z;
  }

  double NearestTop(const Vec3 &place) const {
    const HeightMap &map = standing.map;
    const auto nearest = [](double node, int count) { return int(std::clamp(std::round(node), 0.0, count - 1.0)); };
    return map.Height({nearest((place.x - map.box.xMin) / map.dx, map.nx),  //
                       nearest((place.y - map.box.yMin) / map.dy, map.ny)});
  }

  const double radius;
  StandingCutter &cutter;
  const StandingStock &standing;
  FallIntoSolid deepest;
  std::vector<Vec3> way;
  Vec3 direction;    // in which it began
  double ahead = 0;  // from the start of a move to the next place to look at
  std::array<double, kPlacesInWidth> depths{};
  std::size_t looks = 0;
};

// The depth of a usual fall into solid metal: a step of the roughing, but at least the tool's radius, and no more than
// `most`, for the mill may be much smaller than the one that roughed.
double UsualFall(double most, const PathRun &run) { return std::clamp(run.job.roughStep, run.radius, most); }

void RemarkSolid(const char *verb, const FallIntoSolid &fall) {
  const auto number = [](double value) { return text_Format("%.4g", std::abs(value) < kTouchTolerance ? 0 : value); };
  remarks_Add({0,
               "The tool %5 %1 deep into solid metal at X%2 Y%3 Z%4.  Rough there with a smaller tool first.  If "
               "roughing was meant to end higher, let the finishing end at the same height.",
               {number(fall.depth), number(fall.bottom.x), number(fall.bottom.y), number(fall.bottom.z), verb}});
}

}  // namespace

// What the run has cut before is air.
Status path_SlowWayDown(PathRun &run) {
  if (!run.job.standing) return Status::Ok;
  StandingStock standing;
  QX_TRY(run.job.findStandingPoints({}, standing));
  if (!standing.IsKnown()) return Status::Ok;
  const double width = 2 * run.radius;
  const StandingTool tool = standing_ToolOf(*run.tool);
  StandingCutter cutter(TPOS_FigureOf(*run.tool), standing);
  MetalUnderTool metal(run.radius, cutter, standing.map);
  WayThroughMetal way(2 * width, run.radius, cutter, standing);
  const StandingMaterial material{.top =
                                      [&](const Vec3 &place) {
                                        way.Cut();
                                        cutter.Lift();
                                        return standing_LowestTip(standing, tool, place, place);
                                      },
                                  .cut = std::bind_front(&WayThroughMetal::GoOn, &way),
                                  .cutSteep =
                                      [&](const Vec3 &from, const Vec3 &to) {
                                        way.Cut();
                                        return metal.Cut(from, to);
                                      }};
  FallIntoSolid fall{UsualFall(width, run), {}};
  QX_TRY(passlink_SlowWayDown(material, std::min(run.linkClearance, run.radius / 2), run.toolpath, fall));
  way.Cut();
  if (way.Deepest().depth > std::max(fall.depth, 2 * width)) {
    RemarkSolid("cuts", way.Deepest());
  } else if (fall.depth > UsualFall(2 * width, run)) {
    RemarkSolid("falls", fall);
  }
  return Status::Ok;
}
