/*
 * Finds the model point for a pixel by letting candidates compete in screen distance. SnapPoint
 * starts from the pixel's point on the construction plane and returns it if no snap applies. A
 * handler that takes heights is first offered edge ends and faces. Otherwise one primary snap
 * (ortho, grid or origin) is set against the best object snap, and the nearer wins. Snapper holds
 * references to the arguments of one such query and must not outlive it.
 */
#include "cppfiles/view/input/snapping.h"

#include "CmdTargets/part/PartModel.h"
#include "cfiles/toolpath/clsdisplay.h"
#include "objects/SeenFaces.h"

namespace {

constexpr double kOriginPixels = 5, kObjectPixels = 15;
// Nearer than this a point of the part or drawing comes before a mill's toolpath, which runs beside it. A drill goes to
// the middles of holes, whose edges may be that near.
constexpr double kBesideToolpath = kObjectPixels / 2;

struct Snapper {
  PartModel &part;
  SnapFinder &finder;
  const CViewport &camera;
  const MouseHandler &handler;
  const WindowPoint pixel;

  Vec3 PixelsTo(const Vec3 &point) const {
    const WindowPoint shown = camera.PixelOf(point);
    return {std::abs(double(shown.x) - pixel.x), std::abs(double(shown.y) - pixel.y)};
  }
  // The larger of the two distances, so that the reach around an origin is a square; rival snaps
  // are compared by Direct, in a straight line.
  double AlongAxes(const Vec3 &point) const { return std::max(PixelsTo(point).x, PixelsTo(point).y); }
  double Direct(const SnappedPoint &snap) const { return Length(PixelsTo(snap.point)); }

  std::optional<Vec3> FindNearestCsysOrigin(double within) const {
    std::optional<Vec3> nearest;
    for (const Owned<Csys> &csys : part.csysMan.GetList()) {
      // Strictly nearer, so at equal distance the earlier one stays, and an origin exactly at the
      // limit is not taken.
      if (AlongAxes(csys->frame.origin) < (nearest ? AlongAxes(*nearest) : within)) nearest = csys->frame.origin;
    }
    return nearest;
  }

  std::optional<SnappedPoint> FindPrimarySnap(const Vec3 &onPlane) const {
    const int modes = part.settings.snapModes;
    // A copy, so that snapping can be switched on here without changing the part's own grid.
    ConstructionGrid grid = part.planeMan.grid;
    grid.snap = true;
    // Ortho needs a last point to start from and then shuts out grid and origins; without one they
    // have their turn.
    if (const std::optional<Vec3> last = modes & kSnapOrtho ? handler.GetLastPoint() : std::nullopt) {
      const Vec3 from = grid.ProjectAlongDirection(*last, Along(grid.frame.axes.z));
      // The larger part of the way is kept: (5, 2) in the plane's axes becomes 5 along x. At a tie
      // y is taken.
      const Vec3 way = ToLocal(grid.frame.axes, onPlane - from);
      const bool alongX = std::abs(way.x) > std::abs(way.y);
      return SnappedPoint{from + (alongX ? grid.frame.axes.x * way.x : grid.frame.axes.y * way.y), kSnapOrtho};
    }
    std::optional<SnappedPoint> snap;
    if (modes & kSnapToGrid) snap = {grid.Snap(onPlane, Along(camera.GetNormal())), kSnapToGrid};
    // An origin must be nearer than the grid point and within 5 pixels. With the grid point 3
    // pixels away an origin at 4 loses; with it 8 away the limit is 5.
    const double within = snap ? std::min(kOriginPixels, AlongAxes(snap->point)) : kOriginPixels;
    if (const auto origin = modes & kSnapToOrigins ? FindNearestCsysOrigin(within) : std::nullopt)
      snap = {*origin, kSnapToOrigins};
    return snap;
  }

  std::vector<SnappedPoint> FindObjectSnaps() const {
    std::vector<SnappedPoint> found;
    const int flags = part.settings.objectSnaps;
    // Offered whatever object snaps are on.
    if (const std::optional<Vec3> own = handler.GetReferencePoint()) found.push_back({*own, 0, kSnapEnd});
    const auto hit = finder.FindSnapPoint(part.database, camera, pixel, flags, kObjectPixels);
    if (hit) found.push_back({hit->point, 0, hit->kind});
    const MopRecord *op = part.GetCurrentOperation();
    const bool drills = op && op->hole;
    // A hit 6 pixels away is within 7.5 and keeps the toolpath out, unless the current operation
    // has a hole.
    if (hit && hit->distance <= kBesideToolpath && !drills) return found;
    if (flags & kSnapEnd && op && op->toolpath && !part.settings.hideToolpath && !handler.TakesHeights()) {
      if (const auto nearest = cls_PickNearestPosition(*op->toolpath, pixel))
        found.push_back({nearest->position, 0, kSnapEnd});
    }
    return found;
  }

  std::optional<SnappedPoint> FindSeenHeight() const {
    const SeenFaces faces(camera, pixel, part.database.GetSurfaces().GetVisible());
    // Ends behind a face are passed over just in shading mode; otherwise they count as seen.
    const auto isCovered = [&](const Vec3 &point) { return part.settings.shadingMode && faces.Cover(point); };
    const auto end = finder.FindSnapPoint(part.database, camera, pixel, kSnapEnd, kHitPixels, isCovered);
    if (end) return SnappedPoint{end->point, 0, end->kind};
    const std::optional<Vec3> onFace = faces.FindPoint();
    return onFace ? std::optional(SnappedPoint{*onFace}) : std::nullopt;
  }

  std::optional<SnappedPoint> FindObjectSnap() const {
    std::optional<SnappedPoint> best;
    for (const SnappedPoint &snap : FindObjectSnaps()) {
      // Must be under 15 pixels. At equal distance the first found stays, so the handler's
      // reference point comes before the others.
      if (Direct(snap) < (best ? Direct(*best) : kObjectPixels)) best = snap;
    }
    return best;
  }
};

}  // namespace

SnappedPoint SnapPoint(PartModel &part, SnapFinder &finder, const CViewport &camera, const MouseHandler *handler,
                       WindowPoint pixel) {
  const SnappedPoint plain{part.planeMan.grid.ProjectAlongDirection(camera.PointAt(pixel), Along(camera.GetNormal()))};
  if (!handler || !handler->TakesPoints()) return plain;
  const Snapper snapper{part, finder, camera, *handler, pixel};
  if (const auto seen = handler->TakesHeights() ? snapper.FindSeenHeight() : std::nullopt) return *seen;
  const std::optional<SnappedPoint> primary = snapper.FindPrimarySnap(plain.point), object = snapper.FindObjectSnap();
  // At equal distance the object snap wins over grid, ortho and origin.
  if (object && (!primary || snapper.Direct(*object) <= snapper.Direct(*primary))) return *object;
  return primary.value_or(plain);
}
