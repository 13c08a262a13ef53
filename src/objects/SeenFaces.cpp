/*
 * Collects the projected triangles around one pixel once, so that many questions about depth can
 * be answered quickly afterwards. The constructor picks the surfaces near the pixel, Add gathers
 * their faces with a flat box for each, and the index is built last over all the boxes. FindPoint
 * and Cover both go through DepthAt, which takes the foremost face at a spot.
 */
#include "objects/SeenFaces.h"

#include <algorithm>

namespace {

// Points are looked at this far to each side, for a face ends at its own corners.
constexpr double kBeside = 0.001;
// What lies less than this behind a face is on it; in pixels.
constexpr double kOnFace = 0.05;

}  // namespace

SeenFaces::SeenFaces(const CViewport &camera, WindowPoint pixel, const ObjectList &surfaces)
    : ruler(camera, pixel),
      onViewPlane(camera.PointAt(pixel)),
      towardsViewer(camera.GetNormal()),
      pixelLength(camera.WorldLengthOfPixels(1)) {
  std::vector<BoundingBox> boxes;
  for (const MGraphic *surface : surfaces) {
    const bool isNear = ruler.MayReach(SphereAround(surface->GetBoundingBox()), 2 * kHitPixels);
    if (isNear && !surface->IsHidden()) Add(*surface->GetMesh(), boxes);
  }
  index = BoxIndex(boxes);
}

void SeenFaces::Add(const Mesh &mesh, std::vector<BoundingBox> &boxes) {
  // Cover probes slightly beside points up to kHitPixels away, so faces are kept a pixel further
  // out than that.
  constexpr double kReach = kHitPixels + 1;
  std::vector<ScreenPoint> shown;
  shown.reserve(mesh.vertices.size());
  for (const MeshVertex &vertex : mesh.vertices) shown.push_back(ruler.Project(vertex.position));
  for (const MeshTriangle &triangle : mesh.triangles) {
    if (!triangle.IsLive()) continue;
    const auto [a, b, c] = mesh_GetTriangleVertices(triangle);
    const Corners face{shown[mesh_IndexOf(*a, mesh)], shown[mesh_IndexOf(*b, mesh)], shown[mesh_IndexOf(*c, mesh)]};
    const auto [left, right] = std::ranges::minmax({face[0].x, face[1].x, face[2].x});
    const auto [top, bottom] = std::ranges::minmax({face[0].y, face[1].y, face[2].y});
    if (left > kReach || right < -kReach || top > kReach || bottom < -kReach) continue;
    boxes.push_back({{left, top, 0}, {right, bottom, 0}});
    // Boxes and faces grow together, as the index returns the position of a box and DepthAt uses
    // it for the face.
    faces.push_back(face);
  }
}

std::optional<double> SeenFaces::DepthAt(double x, double y) const {
  std::optional<double> foremost;
  const auto fromHere = [&](const ScreenPoint &corner) {
    return ScreenPoint{corner.x - x, corner.y - y, corner.depth};
  };
  index.ForEachOverlap({{x, y, 0}, {x, y, 0}}, [&](int i) {
    const auto &[a, b, c] = faces[i];
    const std::optional<double> depth = DepthAtOrigin(fromHere(a), fromHere(b), fromHere(c));
    // Greater depths are nearer to the viewer.
    if (depth && (!foremost || *depth > *foremost)) foremost = depth;
  });
  return foremost;
}

std::optional<Vec3> SeenFaces::FindPoint() const {
  const std::optional<double> depth = DepthAt(0, 0);
  return depth ? std::optional(onViewPlane + towardsViewer * *depth) : std::nullopt;
}

bool SeenFaces::Cover(const Vec3 &point) const {
  const ScreenPoint at = ruler.Project(point);
  // With pixels 0.2 units long, a face must lie more than 0.01 in front of the point to cover it,
  // so the point's own face doesn't.
  const double covering = at.depth + kOnFace * pixelLength;
  for (const double x : {at.x - kBeside, at.x + kBeside}) {
    for (const double y : {at.y - kBeside, at.y + kBeside}) {
      const std::optional<double> face = DepthAt(x, y);
      // All four probes must be covered. At a corner or border of a face at least one usually
      // falls beside it, and the point stays in sight.
      if (!face || *face <= covering) return false;
    }
  }
  return true;
}
