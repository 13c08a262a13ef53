/*
 * Turns the stock into a draw pass of tiles, each a batch kept under a key. MakePass sets the
 * tiles of the previous call aside, lets the height map or else the kit feed Keep through the host
 * table's drawing functions, then drops the tiles that nobody asked for again. The pass holds bare
 * pointers into `tiles`, so it must not be used after the next MakePass.
 */
#include "CmdTargets/part/PartModel.h"
#include "MWorksInterface/KitWindow.h"
#include "Simulation/GbuffTri_Fly.h"
#include "cfiles/base/host/display.h"
#include "cppfiles/view/scene/layers.h"

namespace {

// The setting that means fully opaque; 8 gives an opacity of 0.5.
constexpr double kOpaque = 16;
constexpr RgbColor kMarkColor{255, 0, 0};

Shape ShapeOf(const StockTile &tile) {
  Shape shape{Primitive::Triangles};
  shape.vertices.reserve(3 * tile.facets.size());
  for (const StockFacet &facet : tile.facets) {
    for (const FloatVec3 &corner : facet.corners) shape.vertices.push_back({corner, facet.normal, facet.color});
  }
  return shape;
}

}  // namespace

DrawPass StockLayer::MakePass(const PartModel &part) {
  formerTiles = std::exchange(tiles, {});
  pass = {.isClosed = true, .opacity = part.settings.stockTransparency / kOpaque};
  if (part.GetStock()->SimulatedMap()) {
    TakeHeightMap(part);
  } else {
    TakeKitStock();
  }
  formerTiles.clear();
  return std::move(pass);
}

void StockLayer::Keep(std::uint64_t key, const std::function<Shape()> &make) {
  // A key that is not among the former tiles yields an empty node, and inserting that does
  // nothing; the next line then makes the batch.
  tiles.insert(formerTiles.extract(key));
  if (!tiles[key]) tiles[key] = std::make_unique<Batch>(make());
  pass.items.push_back({tiles[key].get()});
}

void StockLayer::TakeKitStock() {
  const HostDrawingGuard host;
  host->drawStock = [this](const StockScene &stock) {
    for (const StockTile &tile : stock.tiles) Keep(tile.stamp, [&] { return ShapeOf(tile); });
  };
  static_cast<void>(KitWindow_Render());  // a kit that has nothing to show leaves the pass empty
}

void StockLayer::TakeHeightMap(const PartModel &part) {
  const std::array<RgbColor, 3> colors{part.settings.stockColor, part.settings.cutStockColor, kMarkColor};
  RgbColor color = colors[0];
  Shape shape;
  const HostDrawingGuard host;
  host->setStockColorClass = [&](StockColorClass of) { color = colors.at(static_cast<int>(of)); };
  host->drawTriangleFlat = [&](const Vec3 &a, const Vec3 &b, const Vec3 &c) {
    if (shape.vertices.empty()) shape.origin = a;
    const Vec3 normal = UnitOrZero(Cross(b - a, c - b));
    for (const Vec3 &corner : {a, b, c}) shape.AddVertex(corner, color, normal);
  };
  host->drawKept = [&](int slot, std::uint64_t fingerprint, const std::function<void()> &draw) {
    // The two colours from the settings are baked into the vertices, so a change of either must
    // change the key.
    Fingerprint print;
    print.Add(slot, fingerprint, bs_RgbToColor(colors[0]), bs_RgbToColor(colors[1]));
    Keep(print.value, [&] {
      // `draw` comes back through drawTriangleFlat, which appends to this shape, so the shape must
      // start afresh for each tile.
      shape = {Primitive::Triangles};
      draw();
      return std::move(shape);
    });
  };
  const HeightMap &map = *part.GetStock()->SimulatedMap();
  GbuffTri_Draw(map, GbuffTri_WholeMap(map));
}
