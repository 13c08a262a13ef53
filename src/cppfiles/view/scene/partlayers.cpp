/*
 * Adds the part's surfaces and curves to a frame, in colours that show against the background.
 * Surfaces have a batch for each shape stamp and mode, made on demand; FollowDatabase runs before
 * that, as it drops batches no longer needed and sets the cell size for new ones. Curves share one
 * batch of lines and one of markers, with a second pair for the selected, and Renew rebuilds a
 * pair whole when its fingerprint changes. The passes point into what the layers keep.
 */
#include "CmdTargets/part/PartModel.h"
#include "Interfaces/HWInterface.h"
#include "cppfiles/view/scene/layers.h"
#include "cppfiles/view/scene/shapes.h"

namespace {

constexpr int kManyTriangles = 100000, kCoarseCells = 200;
constexpr double kStrokePixels = 0.2;

// Edges in the colour of their faces would not show.
RgbColor Darkened(RgbColor color) { return bs_SetRgb(color.red / 4, color.green / 4, color.blue / 4); }

// The colour of a wireframe, darkened if it is so like the background's that the wireframe would not show.
RgbColor StandingOut(RgbColor color, RgbColor background) {
  const auto near = [](int own, int other) { return own > other / 2 && own < other; };
  // All three channels must be close: on a background of 200, 200, 200 a wireframe of 150, 150,
  // 150 becomes 37, 37, 37, but 150, 150, 90 stays, as 90 is not above 100.
  const bool lost =
      near(color.red, background.red) && near(color.green, background.green) && near(color.blue, background.blue);
  return lost ? Darkened(color) : color;
}

// Stands out from both ends of the gradient of the background that the program comes with.
constexpr RgbColor kDrawnColor{8, 12, 20};

bool IsDark(RgbColor color) { return color.red + color.green + color.blue < 300; }

bool IsShown(const MGraphic &object) { return !object.IsDeleted() && !object.IsHidden(); }

}  // namespace

RgbColor scene_ColorOf(const MGraphic &curve, const Settings &settings) {
  const RgbColor color = curve.GetDisplayColor();
  const bool isChosen = color != kNewLayerColor && color != kColorOfPlainEntity;
  return isChosen || IsDark(settings.backgroundColor) ? color : kDrawnColor;
}

void SurfaceLayer::FollowDatabase(const PartModel &part) {
  const MObjectList &surfaces = part.database.GetSurfaces();
  // Stores the new stamp while comparing the old one; if they agree, all batches stay.
  if (std::exchange(databaseStamp, surfaces.GetStamp()) == surfaces.GetStamp()) return;
  decltype(kept) former = std::exchange(kept, {});
  for (const MGraphic *surface : surfaces.GetVisible()) kept.insert(former.extract(surface->GetShapeStamp()));
  const Vec3 size = bbox_Size(part.database.ComputeBoundingBox(kAllSurfaces));
  // A part with too many triangles whose longest side is 500 gets cells of 2.5.
  coarseCell =
      part.database.GetTriangleCount() > kManyTriangles ? std::max({size.x, size.y, size.z}) / kCoarseCells : 0;
}

// The reference stays good while other entries are added, because neither map moves its elements;
// the passes rely on that.
const Batch &SurfaceLayer::FacesOf(const MGraphic &surface, DisplayMode mode) {
  auto &faces = kept[surface.GetShapeStamp()].faces;
  if (!faces.contains(mode)) faces.try_emplace(mode, shape_OfFaces(*surface.GetMesh(), mode), coarseCell);
  return faces.at(mode);
}

const Batch &SurfaceLayer::EdgesOf(const MGraphic &surface, WireframeMode mode) {
  auto &edges = kept[surface.GetShapeStamp()].edges;
  if (!edges.contains(mode)) edges.try_emplace(mode, shape_OfEdges(*surface.GetMesh(), mode));
  return edges.at(mode);
}

void SurfaceLayer::AddTo(FramePlan &plan, const PartModel &part) {
  FollowDatabase(part);
  const Settings &settings = part.settings;
  DrawPass faces, edges;
  for (const Owned<MGraphic> &surface : part.database.GetSurfaces().GetAll()) {
    if (!IsShown(*surface)) continue;
    // The colour goes with the item and not into the batch, so selecting a surface needs no new
    // batch.
    const RgbColor color = surface->IsSelected() ? settings.selectionColor : surface->GetDisplayColor();
    if (!settings.shadingMode) {
      edges.items.push_back({&EdgesOf(*surface, settings.wireframeMode), StandingOut(color, settings.backgroundColor)});
      continue;
    }
    faces.items.push_back({&FacesOf(*surface, settings.displayMode), color});
    if (settings.displayShadeWire)
      edges.items.push_back({&EdgesOf(*surface, WireframeMode::SharpEdges), Darkened(color)});
  }
  plan.passes.push_back(std::move(faces));
  plan.passes.push_back(std::move(edges));
}

void CurveLayer::Renew(Kept &batches, const std::vector<const MGraphic *> &curves, const PartModel &part) const {
  const Vec3 origin = bbox_Centre(part.GetGeometryBoundingBox());
  Fingerprint print;
  // What the strokes and their colours depend on must go in here, or an outdated batch would stay
  // in use.
  print.Add(std::bit_cast<std::uint64_t>(tolerance), part.database.GetChangeStamp(), part.settings.dispCurveStart);
  for (const MGraphic *curve : curves)
    print.Add(curve->GetShapeStamp(), bs_RgbToColor(scene_ColorOf(*curve, part.settings)));
  if (std::exchange(batches.fingerprint, print.value) == print.value) return;
  // However close the user looks, the strokes of very many curves stay bounded.
  const double finestShare = std::min(1e-7 * part.GetCurveCount(), 1e-2);
  Shape lines{Primitive::Lines, origin}, markers{Primitive::Points, origin};
  for (const MGraphic *curve : curves) {
    const RgbColor color = scene_ColorOf(*curve, part.settings);
    const double finest = finestShare * Length(bbox_Size(curve->GetBoundingBox()));
    for (const StrokedPiece &piece : curve->StrokePieces(std::max(tolerance, finest))) {
      lines.AddPolyline(piece, color);
      // A piece of one point has no line to show, so it gets a marker whatever the setting.
      const bool marked = !piece.empty() && (part.settings.dispCurveStart || piece.size() == 1);
      if (marked) markers.AddVertex(piece.front(), color);
    }
  }
  // Made even when there are no curves, because AddTo dereferences both.
  batches.lines.emplace(lines);
  batches.markers.emplace(markers);
}

void CurveLayer::AddTo(FramePlan &plan, const PartModel &part, const CViewport &camera, FrameQuality quality) {
  if (part.settings.hideRegions) return;
  // Rounded down to a power of two, so that a small zoom seldom strokes the curves anew: at 0.1
  // units a pixel, 0.02 becomes 1/64.
  const double wanted = std::exp2(std::floor(std::log2(camera.WorldLengthOfPixels(kStrokePixels))));
  // A quick frame keeps the old tolerance, so that zooming alone doesn't change the fingerprint; 0
  // means that none has been set yet.
  if (quality == FrameQuality::Fine || tolerance == 0) tolerance = wanted;
  std::vector<const MGraphic *> shown, chosen;
  for (const Owned<MGraphic> &curve : part.database.GetCurves().GetAll()) {
    if (IsShown(*curve)) shown.push_back(curve.get());
    // A selected curve is in both lists and is drawn a second time in the highlight colour.
    if (IsShown(*curve) && curve->IsSelected()) chosen.push_back(curve.get());
  }
  Renew(all, shown, part);
  Renew(selected, chosen, part);
  const RgbColor highlight = part.settings.selectionColor;
  plan.passes.push_back(
      {.width = kCurveWidth, .hasDepth = false, .items = {{&*all.lines}, {&*selected.lines, highlight}}});
  plan.passes.push_back(
      {.width = kMarkerSize, .hasDepth = false, .items = {{&*all.markers}, {&*selected.markers, highlight}}});
}
