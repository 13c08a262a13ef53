/*
 * Starts the simulation kit for the tests, runs operations and measures the stock that is left.
 * StartModel has to come first, since it fills the host table and creates the model. DrawnFacets
 * puts collecting callbacks into the host's display table and has the model drawn, as a height map
 * or through the kit; volumes of kit models and band areas are worked out from those facets, while
 * a height map's volume is summed node by node.
 */
#include "Simulation/simulating.h"

#include "MWorksInterface/KitWindow.h"
#include "Simulation/GbuffTri_Fly.h"
#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/host/display.h"
#include "cfiles/base/text/text.h"
#include "support/files.h"

namespace {

// From red for the deepest gouge to blue for most material left.
constexpr RgbColor kBandColours[kComparisonBands] = {
    {255, 0, 0}, {255, 128, 0}, {0, 255, 0}, {0, 255, 255}, {0, 0, 255}};

std::string FreshStatePath() { return TempPath(text_Format("QX%d.qxs", NextObjectId())); }

void CollectKitFacets(Facets &facets) {
  host_Table().display.drawStock = [&](const StockScene &scene) {
    for (const StockTile &tile : scene.tiles) facets.insert(facets.end(), tile.facets.begin(), tile.facets.end());
  };
  LiControlSet(LiControl::DrawingState, int(KitDrawingState::Application));
  if (KitWindow_Render() != LiResult::Ok) throw std::runtime_error("the kit has nothing to draw");
}

void CollectMapFacets(const HeightMap &map, Facets &facets) {
  const OperationColours colours;
  RgbColor colour;
  host_Table().display.setStockColorClass = [&](StockColorClass wanted) {
    // The class is used as an index, so the array must keep the order of StockColorClass.
    colour = std::array{colours.stock, colours.cut, colours.clash}[int(wanted)];
  };
  host_Table().display.drawTriangleFlat = [&](const Vec3 &a, const Vec3 &b, const Vec3 &c) {
    facets.push_back({{Narrowed(a), Narrowed(b), Narrowed(c)}, Narrowed(bs_TriangleNormal(a, b, c)), colour});
  };
  GbuffTri_Draw(map, GbuffTri_WholeMap(map));
}

// How much of the stock's width a node stands for: the outermost ones reach to its faces.
double ShareOfNode(double at, double spacing, double low, double high) {
  const double slack = kPointTolerance * spacing;
  // For a width of 10 and a spacing of 3 the nodes are at 0, 3, 6 and 9. Their shares are 1.5, 3,
  // 3 and 2.5, the last reaching from 7.5 to the face, and add up to 10. The slack keeps rounding
  // from making an inner node an outermost one.
  const double from = at - spacing < low - slack ? low : at - spacing / 2;
  const double to = at + spacing > high + slack ? high : at + spacing / 2;
  return at < low - slack || at > high + slack ? spacing : to - from;
}

double VolumeOfMap(const HeightMap &map, const BoundingBox &box) {
  double volume = 0;
  for (int i = 0; i < map.nx; ++i) {
    for (int j = 0; j < map.ny; ++j) {
      volume += std::max<double>(map.Height({i, j}) - map.FloorHeight(), 0) *
                ShareOfNode(map.X(i), map.dx, box.min.x, box.max.x) *
                ShareOfNode(map.Y(j), map.dy, box.min.y, box.max.y);
    }
  }
  return volume;
}

}  // namespace

Status StartModel(ModelChoice choice, int quality, Geom *part, StockRecord &stock) {
  QX_TRY(MWInterface_StartKit());
  CutSim_FillHostTable();
  // Each call gives a new path, so the stock's file and the model's initial state never share one.
  stock_SetFile(stock, FreshStatePath());
  return CutSim_CreateModel(choice == ModelChoice::Map ? CutSimKind::HeightMap : CutSimKind::Kit,
                            choice == ModelChoice::Polygonal, quality, FreshStatePath(), part, stock);
}

Status SimulateAndSave(const SimJob &job, MopRecord &op, SimOutcome &outcome) {
  QX_TRY(simrun_Operation(job, op, outcome));
  // A run that did not finish still returns Ok and leaves no saved state; the caller has to look
  // at the outcome.
  return outcome == SimOutcome::Finished ? CutSim_SaveState(job.stock, FreshStatePath(), *op.stockState) : Status::Ok;
}

std::vector<Clash> ClashesOf(const MopRecord &op) {
  std::vector<Clash> clashes;
  for (const ClsRecord &record : op.toolpath->records) {
    for (const std::uint16_t mark : {kClsClash20, kClsClash40}) {
      if (record.flags & mark) clashes.push_back({mark == kClsClash40, ToWorld(op.toolpath->msys, record.position())});
    }
  }
  return clashes;
}

Facets DrawnFacets(const StockRecord &stock) {
  // The host's own callbacks are set aside while the facets are collected, so nothing reaches
  // them, and are put back afterwards.
  const HostDisplay before = std::exchange(host_Table().display, {});
  Facets facets;
  if (stock.SimulatedMap()) {
    CollectMapFacets(*stock.SimulatedMap(), facets);
  } else {
    CollectKitFacets(facets);
  }
  host_Table().display = before;
  return facets;
}

double VolumeOf(std::span<const StockFacet> facets) {
  double sixfold = 0;
  for (const StockFacet &facet : facets) {
    // Each facet spans a tetrahedron with one fixed point, and the signed volumes add up to the
    // solid's if the surface is closed and its corners run one way round. Taking that point from
    // the surface keeps the numbers small for a stock far from the origin. Without facets the loop
    // never runs and the volume is 0.
    const auto corner = [&](int k) { return Widened(facet.corners[k]) - Widened(facets[0].corners[0]); };
    sixfold += Dot(corner(0), Cross(corner(1), corner(2)));
  }
  return sixfold / 6;
}

double VolumeLeft(const StockRecord &stock) {
  const HeightMap *map = stock.SimulatedMap();
  return map ? VolumeOfMap(*map, stock.mesh ? stock.mesh->box : stock.box) : VolumeOf(DrawnFacets(stock));
}

Status MeasureBands(double tolerance, const Geom &part, StockRecord &stock, BandAreas &areas) {
  for (int band = 0; band < kComparisonBands; ++band)
    QX_TRY(MWInterface_SetColour(band, kBandColours[band], *stock.simulationModel));
  QX_TRY(MWInterface_Compare(tolerance, part, stock));
  areas = {};
  for (const StockFacet &facet : DrawnFacets(stock)) {
    const auto &[a, b, c] = facet.corners;
    // The colours set above lead back to the band. A colour that is none of them gives an index
    // past the end, and at() throws.
    areas.at(std::ranges::find(kBandColours, facet.color) - kBandColours) +=
        tri_Area({Widened(a), Widened(b), Widened(c)});
  }
  return Status::Ok;
}
