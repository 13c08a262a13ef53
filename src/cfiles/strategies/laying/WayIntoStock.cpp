#include "cfiles/strategies/laying/WayIntoStock.h"

#include "cfiles/base/host/remarks.h"
#include "cfiles/base/text/text.h"
#include "cfiles/contact/stock/GBUFFSCAN.h"
#include "cfiles/passes/links/WayDown.h"

namespace {

// Of the tool's radius.
constexpr double kMiddle = 0.4, kPiece = 0.5;

// What of the stock stands under the middle of a tool that cuts it.
class MetalUnderTool {
 public:
  MetalUnderTool(double toolRadius, StandingCutter &toolCutter, const HeightMap &stock)
      : piece(kPiece * toolRadius),
        middle(std::max(kMiddle * toolRadius, stock.cellSize)),
        cutter(toolCutter),
        map(stock) {}

  // How far a steep way down leads through it.
  double Cut(const Vec3 &from, const Vec3 &to) {
    const double air = std::clamp((from.z - LookAt(from, to).top) / (from.z - to.z), 0.0, 1.0);
    const double count = std::ceil((1 - air) * Distance(from, to) / piece);
    const auto placeAt = [&](double share) { return Lerp(from, to, std::lerp(air, 1.0, share)); };
    double fallen = 0;
    cutter.GoTo(from);
    for (int i = 0; i < count; ++i) fallen += CutPiece(placeAt(i / count), placeAt((i + 1) / count));
    cutter.GoTo(to);
    return fallen;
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

  double CutPiece(const Vec3 &from, const Vec3 &to) {
    const double before = LookAt(from, to).mean;
    cutter.GoTo(from);
    cutter.GoTo(to);
    return std::min(before - LookAt(from, to).mean, from.z - to.z);
  }

  const double piece, middle;
  StandingCutter &cutter;
  const HeightMap &map;
};

// A step of the roughing is one, but not for a mill so much smaller that it would have to fall deeper than `most`.
double UsualFall(double most, const PathRun &run) { return std::clamp(run.job.roughStep, run.radius, most); }

void RemarkFall(const FallIntoSolid &fall) {
  const auto number = [](double value) { return text_Format("%.4g", std::abs(value) < kTouchTolerance ? 0 : value); };
  remarks_Add({0,
               "The tool falls %1 deep into solid metal at X%2 Y%3 Z%4.  Rough there with a smaller tool first.  If "
               "roughing was meant to end higher, let the finishing end there, too.",
               {number(fall.depth), number(fall.bottom.x), number(fall.bottom.y), number(fall.bottom.z)}});
}

}  // namespace

// What the run has cut before is air.
Status path_SlowWayDown(PathRun &run) {
  if (!run.job.standing) return Status::Ok;
  StandingStock standing;
  QX_TRY(run.job.findStandingPoints({}, standing));
  const StandingTool tool = standing_ToolOf(*run.tool);
  StandingCutter cutter(TPOS_FigureOf(*run.tool), standing);
  MetalUnderTool metal(run.radius, cutter, standing.map);
  const StandingMaterial material{.top =
                                      [&](const Vec3 &place) {
                                        cutter.Lift();
                                        return standing_LowestTip(standing, tool, place, place);
                                      },
                                  .cut =
                                      [&](const Vec3 &from, const Vec3 &to) {
                                        cutter.GoTo(from);
                                        cutter.GoTo(to);
                                      },
                                  .cutSteep = std::bind_front(&MetalUnderTool::Cut, &metal)};
  const double width = 2 * run.radius;
  FallIntoSolid fall{UsualFall(width, run), {}};
  QX_TRY(passlink_SlowWayDown(material, std::min(run.linkClearance, run.radius / 2), run.toolpath, fall));
  if (fall.depth > UsualFall(2 * width, run)) RemarkFall(fall);
  return Status::Ok;
}
