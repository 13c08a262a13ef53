/*
 * Runs sessions: it moves tools through stocks, compares, draws and saves the result. LiSolidsAdd
 * gives a tool its stock, selecting it makes it the session's tool, and each move goes through
 * MoveTool and CutWith, which note a cut in the stock's CutGrid. The LiRv calls find the tool or
 * stock in the session and pass on to the LiVi ones. Drawing and STL output both get their
 * triangles from TilesOf, which brings grid and surface up to date first.
 */
#include "cfiles/base/files/archive.h"
#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/host/display.h"
#include "cfiles/base/text/text.h"
#include "kits/simkit/calls/LiRecords.h"
#include "kits/simkit/stock/GridFile.h"

using namespace simkit;

namespace {

constexpr double kSparedCells = 0.1, kSparedTolerances = 2;  // arcs are followed no better than that
constexpr int kStlTitleBytes = 80;

// The oldest first. Never freed, since a session may outlive every static object.
std::vector<const LiSession *> &Sessions() {
  static auto &sessions = *new std::vector<const LiSession *>;
  return sessions;
}

bool IsTool(const LiPrimitive &primitive) { return primitive.pieces && !primitive.pieces->empty(); }

// Moves the cutter, which is the tool or its holder, through the tool's stock. A holder only touches.
void CutWith(const LiPrimitive &cutter, const LiPrimitive &tool, const ToolPlace &to, ClsRecord *record) {
  CutGrid &grid = tool.stock->grid;
  const bool clashes = cutter.interaction == LiInteraction::Clashes;
  // With cells of 0.5 and a general tolerance of 0.01, this is the larger of 0.05 and 0.02, so
  // 0.05. A tool that cuts spares nothing.
  const double spared =
      std::max(kSparedCells * grid.CellSize(), kSparedTolerances * bs_GetTolerance(Tolerance::General));
  // The last field is true just for a holder, which is a cutter other than the tool. A holder
  // selected as a tool itself therefore does take material.
  const CutStyle style{clashes ? cutter.clashColour : cutter.cutColour, clashes ? spared : 0, tool.facetTolerance,
                       &cutter != &tool};
  grid.Note(cutter.pieces, tool.place, to, style, clashes ? LiEvent{&cutter, tool.stock.get(), record} : LiEvent{});
}

// The holder goes the same way as the tool and uses the tool's stock, so it needs no LiSolidsAdd
// of its own. The place changes last because both cuts start from the old one. Without a stock the
// tool just moves.
void MoveTool(LiPrimitive &tool, const ToolPlace &to, ClsRecord *record) {
  if (tool.stock) CutWith(tool, tool, to, record);
  if (tool.stock && tool.holder) CutWith(*tool.holder, tool, to, record);
  tool.place = to;
}

// Gives a unit vector: (0, 0, 2) becomes (0, 0, 1), while a zero vector yields the other axis.
Vec3 AxisOr(const Vec3 &wanted, const Vec3 &otherwise) {
  const Vec3 axis = UnitOrZero(wanted, kZeroTolerance);
  return axis == Vec3{} ? otherwise : axis;
}

std::span<const StockTile> TilesOf(LiPrimitive &stock, bool inBands) {
  inBands = inBands && stock.comparison;
  // Triangles made with bands can't serve without them, nor the other way round, so a switch
  // empties the surface.
  if (std::exchange(stock.showsComparison, inBands) != inBands) stock.surface = {};
  return stock.surface.Update(stock.grid.Latest(), stock.visualTolerance, inBands ? stock.comparison.get() : nullptr,
                              Threads());
}

// The origins are left out on purpose, since a stock that has been moved still counts as the same.
bool HaveSameLayout(const NodeGrid &a, const NodeGrid &b) { return a.cell == b.cell && a.Tiles() == b.Tiles(); }

void WriteStlFacet(const StockFacet &facet, OutputFile &file) {
  const auto [a, b, c] = facet.corners;
  // A facet without area gets a zero normal. With the normal, three corners and the closing 16-bit
  // zero, a facet takes 12 * 4 + 2 = 50 bytes.
  const FloatVec3 normal = Narrowed(UnitOrZero(Cross(Widened(b) - Widened(a), Widened(c) - Widened(a))));
  for (const FloatVec3 &v : {normal, a, b, c}) archive_WriteAll(file, v.x, v.y, v.z);
  archive_Write(std::uint16_t(0), file);
}

LiResult ResultOf(Status status) { return status == Status::Ok ? LiResult::Ok : LiResult::Failed; }

}  // namespace

Owned<LiSession> LiMachiningSessionCreate(LiSessionType type, LiHandle stock) {
  // The stock must not be null. Its cell size is read before the handle is moved into the session.
  Journal(text_Format("session of type %d with cells of ", int(type)) + text_Fixed(stock->grid.CellSize()));
  Owned<LiSession> session = MakeOwned<LiSession>(LiSession{type, std::move(stock)});
  Sessions().push_back(session.get());
  return session;
}

void LiMachiningSessionDestroy(LiSession *&session) {
  // The session leaves the list before it is freed, so LiExecute can't reach it and turns to the
  // next newest. Waiting cuts are not made here; call LiMachiningSessionFinishCuts first if their
  // events matter.
  std::erase(Sessions(), session);
  delete std::exchange(session, nullptr);
}

void LiMachiningSessionFinishCuts(const LiSession &session) { session.stock->grid.Latest(); }

LiSessionType LiMachiningSessionGetType(const LiSession &session) { return session.type; }

LiResult LiSolidsAdd(LiSession &session, const LiHandle &tool) {
  if (!tool || !IsTool(*tool)) return LiResult::Failed;
  // This doesn't select the tool. Adding it to another session later replaces its stock.
  tool->stock = session.stock;
  return LiResult::Ok;
}

void LiRvToolSelect(LiSession &session, LiHandle tool) {
  // An axis left over from other cuts is set upright again. The tool must not be null here, while
  // LiViToolSelect takes null and later LiRv moves then do nothing.
  tool->place.axis = kAxisZ;
  LiViToolSelect(session, std::move(tool));
}

LiResult LiRvToolAttachHolder(LiPrimitive &tool, LiHandle holder) {
  return LiViToolAttachHolder(tool, std::move(holder));
}

void LiRvToolSetPosition(LiSession &session, const Vec3 &tip) {
  if (session.tool) LiViToolSetPosition(*session.tool, tip);
}

void LiRvDoLinearCut(LiSession &session, const Vec3 &tip, ClsRecord *record) {
  if (session.tool) LiViToolDoLinearCut(*session.tool, tip, record);
}

void LiViToolSelect(LiSession &session, LiHandle tool) { session.tool = std::move(tool); }

LiResult LiViToolAttachHolder(LiPrimitive &tool, LiHandle holder) {
  // A tool as its own holder would keep itself alive for ever, and CutWith could not tell the two
  // apart.
  if (!holder || !IsTool(*holder) || holder.get() == &tool) return LiResult::Failed;
  tool.holder = std::move(holder);
  return LiResult::Ok;
}

void LiViToolSetPosition(LiPrimitive &tool, const Vec3 &tip) { tool.place.tip = tip; }

void LiViToolSetAxis(LiPrimitive &tool, const Vec3 &axis) { tool.place.axis = AxisOr(axis, tool.place.axis); }

void LiViToolDoLinearCut(LiPrimitive &tool, const Vec3 &tip, ClsRecord *record) {
  MoveTool(tool, {tip, tool.place.axis}, record);
}

void LiViToolDo5AxisLinearCut(LiPrimitive &tool, const Vec3 &tip, const Vec3 &axis, ClsRecord *record) {
  MoveTool(tool, {tip, AxisOr(axis, tool.place.axis)}, record);
}

LiResult LiViDefineComparison(LiPrimitive &stock, const LiPrimitive &part, std::span<const double> limits,
                              std::span<const RgbColor> colours) {
  // Written as a negation so that equal neighbours and a NaN beside another limit are out of order
  // too. Limits -0.1 and 0.1 need three colours.
  const auto outOfOrder = [](double first, double second) { return !(first < second); };
  const bool rising = std::ranges::adjacent_find(limits, outOfOrder) == limits.end();
  if (part.triangles.empty() || limits.empty() || !rising || colours.size() != limits.size() + 1)
    return LiResult::Failed;
  stock.comparison = std::make_unique<Comparison>(part.triangles, limits, colours);
  // Needed when one comparison replaces another, as TilesOf only notices a switch between bands
  // and none.
  stock.surface = {};
  return LiResult::Ok;
}

LiResult LiRvDefineComparison(LiSession &session, const LiPrimitive &part, std::span<const double> limits,
                              std::span<const RgbColor> colours) {
  return LiViDefineComparison(*session.stock, part, limits, colours);
}

// The surface can stay: TilesOf finds the comparison gone and empties it.
void LiViEndComparison(LiPrimitive &stock) { stock.comparison.reset(); }

void LiExecute(LiViewCode code) {
  const bool known = code == LiViewCode::Polygonal || code == LiViewCode::Comparison || code == LiViewCode::Voxel;
  if (!known || Sessions().empty()) return;
  LiPrimitive &stock = *Sessions().back()->stock;
  if (!stock.visible) return;
  // Bands depend on the control, not on the view code. Translucency 30 gives opacity 0.7.
  display_DrawStock({TilesOf(stock, ControlOr(LiControl::ShowComparison, false)), 1 - stock.translucency / 100.0});
}

LiResult LiMWEnvironmentSaveToFile(const LiSession &session, OutputFile &file) {
  return ResultOf(WriteGrid(session.stock->grid.Latest(), file));
}

LiResult LiMWEnvironmentRestoreFromFile(LiSession &session, InputFile &file) {
  LiPrimitive &stock = *session.stock;
  NodeGrid read;
  if (ReadGrid(file, read) != Status::Ok) return LiResult::Failed;
  // Latest makes the waiting cuts in the old grid; otherwise they would later go into the restored
  // one.
  NodeGrid &grid = stock.grid.Latest();
  if (HaveSameLayout(read, grid)) {
    read.origin = grid.origin;
    read.palette[kUncutColour] = grid.palette[kUncutColour];
  }
  grid = std::move(read);
  stock.surface = {};
  return LiResult::Ok;
}

LiResult LiMWUSolidSaveToSTLFile(LiPrimitive &solid, std::string_view title, OutputFile &file) {
  // Saved without bands, so a stock shown in bands has its surface made anew at the next drawing.
  const std::span<const StockTile> tiles = TilesOf(solid, false);
  std::int64_t count = 0;
  // The count stands before the facets in the file, hence two passes.
  for (const StockTile &tile : tiles) count += std::ssize(tile.facets);
  archive_WriteText(title, kStlTitleBytes, file);
  archive_WriteCount(count, file);
  for (const StockTile &tile : tiles) {
    for (const StockFacet &facet : tile.facets) WriteStlFacet(facet, file);
  }
  return ResultOf(file.status());
}
