#include "cfiles/strategies/laying/WayIntoStock.h"

#include "cfiles/base/host/remarks.h"
#include "cfiles/base/text/text.h"
#include "cfiles/contact/stock/GBUFFSCAN.h"
#include "cfiles/passes/links/WayDown.h"

namespace {

constexpr double kMiddle = 0.4;      // of the tool's radius
constexpr double kSolidShare = 0.4;  // of what lies under it

// The height up to which so much stands under the middle of the tool that it must drill there.
double SolidTop(const StandingStock &standing, double toolRadius, const Vec3 &place, std::vector<float> &heights) {
  const double middle = std::max(kMiddle * toolRadius, standing.map.cellSize);
  const std::size_t needed = static_cast<std::size_t>(kSolidShare * kPi * Square(middle / standing.map.cellSize));
  heights.clear();
  GBUFFSCAN_ForEachNodeNear(place, place, middle, standing.map,
                            [&](std::size_t node, double) { heights.push_back(standing.map.heights[node]); });
  if (heights.size() <= needed) return -DBL_MAX;
  std::ranges::nth_element(heights, heights.begin() + needed, std::greater{});
  return heights[needed];
}

void RemarkFall(const FallIntoSolid &fall) {
  const auto number = [](double value) { return text_Format("%.4g", std::abs(value) < kTouchTolerance ? 0 : value); };
  remarks_Add({0,
               "The tool falls %1 deep into solid metal at X%2 Y%3 Z%4.  Rough there with a smaller tool first.",
               {number(fall.depth), number(fall.bottom.x), number(fall.bottom.y), number(fall.bottom.z)}});
}

}  // namespace

// What the run has cut before is air.
Status path_SlowWayDown(PathRun &run) {
  if (!run.job.standing) return Status::Ok;
  StandingStock standing = *run.job.standing;
  const StandingTool tool = standing_ToolOf(*run.tool);
  StandingCutter cutter(TPOS_FigureOf(*run.tool), standing);
  std::vector<float> heights;
  const auto solidTop = [&](const Vec3 &place) { return SolidTop(standing, run.radius, place, heights); };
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
                                  .solid =
                                      [&](const Vec3 &place) {
                                        if (solidTop(place) <= place.z) return -DBL_MAX;
                                        cutter.Lift();
                                        return solidTop(place);
                                      }};
  const RoughLayer &layer = run.job.roughLayer;
  const double usual = std::max(run.radius, layer.step);
  FallIntoSolid fall{usual, {}};
  QX_TRY(passlink_SlowWayDown(material, std::min(run.linkClearance, run.radius / 2), run.toolpath, fall));
  if (fall.depth > std::max(usual, layer.step + layer.stock)) RemarkFall(fall);
  return Status::Ok;
}
