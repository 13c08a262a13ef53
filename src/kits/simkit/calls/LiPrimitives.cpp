/*
 * Makes stocks, tools and holders, and sets how they look and act. A solid becomes a stock when a
 * grid is laid out around its box and filled; a tool becomes a list of pieces, and the flat, ball
 * and rounded-corner shapes all pass through the tapered one. Calls that ask the grid for Latest
 * first make the cuts that still wait. A change of a stock's place, colours or visual tolerance
 * also empties its surface, so that the triangles are made anew when next needed.
 */
#include "kits/simkit/calls/LiRecords.h"
#include "kits/simkit/stock/GridBuilder.h"

using namespace simkit;

namespace {

constexpr int kUsualCellsAlong = 500;

// The setting is read once for each new stock, so a later change leaves existing stocks as they
// are.
NodeGrid GridAround(const BoundingBox &box) {
  return LayOutGrid(box, ControlOr(LiControl::CellsAlong, kUsualCellsAlong));
}

LiHandle MakeStock(NodeGrid grid) { return std::make_shared<LiPrimitive>(LiPrimitive{.grid = std::move(grid)}); }

// Nothing is refused here: an empty list still gives a handle, and IsTool in LiSessions.cpp turns
// it down.
LiHandle MakeTool(std::vector<ToolPiece> pieces) {
  return std::make_shared<LiPrimitive>(
      LiPrimitive{.pieces = std::make_shared<const std::vector<ToolPiece>>(std::move(pieces))});
}

}  // namespace

LiHandle LiPrimitiveCreateBoxSolid(const BoundingBox &box) {
  if (!IsSoundBox(box)) return nullptr;
  NodeGrid grid = GridAround(box);
  FillWithBox(box, grid);
  return MakeStock(std::move(grid));
}

LiHandle LiPrimitiveCreateSampledSolid(const BoundingBox &box, int columns, std::span<const float> heights) {
  const bool finite = std::ranges::all_of(heights, [](float height) { return std::isfinite(height); });
  // There must be at least two rows of two: with 3 columns, 5 heights are refused and 6 are
  // enough.
  if (!IsSoundBox(box) || columns < 2 || std::ssize(heights) < 2 * columns || !finite) return nullptr;
  NodeGrid grid = GridAround(box);
  FillBelowHeights(box, columns, heights, grid);
  return MakeStock(std::move(grid));
}

LiHandle LiPrimitiveCreateTriangleSolid() { return std::make_shared<LiPrimitive>(); }

void LiTriangleSolidAddFace(LiPrimitive &solid, const Vec3 &a, const Vec3 &b, const Vec3 &c) {
  solid.triangles.push_back({a, b, c});
}

LiResult LiTriangleSolidEnd(LiPrimitive &solid) {
  // One sum tests all nine numbers, since a NaN or an infinity in any corner makes it not finite.
  const bool finite =
      std::ranges::all_of(solid.triangles, [](const Triangle &c) { return IsFinite(c[0] + c[1] + c[2]); });
  if (!finite) solid.triangles.clear();
  return solid.triangles.empty() ? LiResult::Failed : LiResult::Ok;
}

bool LiPrimitiveGetSolidClosure(const LiPrimitive &solid) { return IsClosed(solid.triangles); }

// This only sets what LiSOSolidStore reads, so it has to come before that call.
void LiSOSolidMakeConsistent(LiPrimitive &solid) { solid.openColumns = OpenColumns::SolidBelowTop; }

LiResult LiSOSolidStore(LiPrimitive &solid) {
  BoundingBox box;
  for (const Triangle &triangle : solid.triangles) box = bbox_Union(box, tri_Box(triangle));
  if (!IsSoundBox(box)) return LiResult::Failed;
  NodeGrid grid = GridAround(box);
  // The triangles are given away here, so the solid can no longer be the part in a comparison.
  // After the failure above it still has them.
  FillWithTriangles(std::exchange(solid.triangles, {}), solid.openColumns, grid);
  solid.grid = std::move(grid);
  return LiResult::Ok;
}

BoundingBox LiPrimitiveGetSolidBounds(LiPrimitive &solid) { return solid.grid.Latest().Bounds(); }

LiHandle LiPrimitiveSolidExtract(LiPrimitive &solid) {
  // The grid is copied with its cuts made; comparison, visibility and translucency start afresh.
  LiHandle copy = MakeStock(solid.grid.Latest());
  LiViSolidSetVisualTolerance(*copy, ControlOr(LiControl::ExtractTolerance, DBL_MAX));
  return copy;
}

void LiViSolidTranslate(LiPrimitive &solid, const Vec3 &vector) {
  solid.grid.Latest().origin += vector;
  solid.surface = {};
}

LiHandle LiPrimitiveCreateFlatEndTool(double length, double radius) {
  return LiPrimitiveCreateBullNodeTool(length, radius, 0);
}

LiHandle LiPrimitiveCreateBallEndTool(double length, double radius) {
  return LiPrimitiveCreateBullNodeTool(length, radius, radius);
}

LiHandle LiPrimitiveCreateBullNodeTool(double length, double radius, double cornerRadius) {
  // The corner can't exceed the radius: radius 3 with corner 5 becomes corner 3 and flat 0, a
  // ball. Radius 5 with corner 1 leaves a flat of 4.
  const double corner = std::min(cornerRadius, radius);
  return LiPrimitiveCreateTaperedTool(length, radius, {radius - corner, corner, 0});
}

LiHandle LiPrimitiveCreateTaperedTool(double length, double topRadius, const LiTaper &taper) {
  return MakeTool(RoundedCylinder(
      length, topRadius, {taper.flatRadius, taper.cornerRadius, std::sin(taper.angle), std::cos(taper.angle)}));
}

LiHandle LiPrimitiveCreateTool(std::span<const LiProfilePoint> profile) {
  std::vector<SectionPoint> outline;
  // The side of the axis doesn't matter: a radius of -3 counts as 3.
  for (const LiProfilePoint point : profile) outline.push_back({std::abs(point.radius), point.height});
  return MakeTool(PiecesOfOutline(outline));
}

LiHandle LiPrimitiveCreateToolHolder(std::span<const LiProfilePoint> profile) {
  LiHandle holder = LiPrimitiveCreateTool(profile);
  holder->interaction = LiInteraction::Clashes;
  return holder;
}

void LiPrimitiveSetInteractType(LiPrimitive &tool, LiInteraction interaction) { tool.interaction = interaction; }

LiInteraction LiPrimitiveGetInteractType(const LiPrimitive &tool) { return tool.interaction; }

void LiViSolidSetFacetTolerance(LiPrimitive &tool, double tolerance) { tool.facetTolerance = tolerance; }

void LiPrimitiveSetMaterial(LiPrimitive &primitive, RgbColor colour) {
  // The same colour again keeps the surface, which saves making the triangles anew.
  if (std::exchange(primitive.grid.Latest().palette[kUncutColour], colour) != colour) primitive.surface = {};
}

void LiPrimitiveClearCutMaterials(LiPrimitive &stock) {
  std::vector<RgbColor> &palette = stock.grid.Latest().palette;
  // The nodes stay untouched; every palette entry just gets the uncut colour.
  std::ranges::fill(palette, palette[kUncutColour]);
  stock.surface = {};
}

void LiPrimitiveSetCutMaterial(LiPrimitive &tool, RgbColor colour) { tool.cutColour = colour; }

void LiPrimitiveSetClashMaterial(LiPrimitive &tool, RgbColor colour) { tool.clashColour = colour; }

void LiPrimitiveSetVisualProperty(LiPrimitive &primitive, LiVisualProperty property, int value) {
  // The clamp keeps the opacity that LiExecute derives between 0 and 1.
  if (property == LiVisualProperty::Translucency) primitive.translucency = std::clamp(value, 0, 100);
}

void LiViSolidSetVisibility(LiPrimitive &primitive, bool visible) { primitive.visible = visible; }

void LiViSolidSetVisualTolerance(LiPrimitive &primitive, double tolerance) {
  primitive.visualTolerance = tolerance;
  primitive.surface = {};
}
