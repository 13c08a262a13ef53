/*
 * Draws triangles into a picture in software. Both ShadedPicture functions measure their input
 * along the axes of IsoAxes, build a Camera that fits this box into the picture, and hand it one
 * triangle after the other. The camera keeps the height of the nearest surface for each pixel, so
 * triangles that hide one another may come in either order.
 */
#include "lab/shade.h"

#include <algorithm>

#include "cfiles/mesh/meshdisplay.h"

namespace {

constexpr int kWidth = 1000, kHeight = 800;
constexpr double kFilledShare = 0.92;
constexpr double kAmbient = 0.25;
constexpr RgbColor kBackground{255, 255, 255};
constexpr Vec3 kFrontColour{150, 190, 240}, kBackColour{240, 130, 110};

// x to the right, y up, z towards the eye.
Matrix3 IsoAxes() {
  // These two are at right angles, so their cross product has unit length as it is.
  const Vec3 right = UnitOrZero({1, 1, 0}), toEye = UnitOrZero({1, -1, 1});
  return {right, Cross(toEye, right), toEye};
}

// The pixels whose middles lie between two places.
std::pair<int, int> PixelsBetween(double low, double high, int count) {
  // The second number is exclusive: 2.3 to 5.7 gives 2 and 6, thus the pixels 2 to 5 with their
  // middles at 2.5 to 5.5. Clamping before the cast keeps the value in the range of int.
  return {int(std::clamp(std::ceil(low - 0.5), 0.0, 1.0 * count)), int(std::clamp(high + 0.5, 0.0, 1.0 * count))};
}

class Camera {
 public:
  // The box is in the IsoAxes.
  explicit Camera(const BoundingBox &box) {
    centre = bbox_Centre(box);
    // The tighter direction decides the scale. DBL_MIN avoids a division by zero for a box without
    // width and height.
    scale = kFilledShare / std::max({bbox_Size(box).x / kWidth, bbox_Size(box).y / kHeight, DBL_MIN});
  }

  void Draw(const Triangle &corners, const Matrix3 &normals, const Vec3 &frontColour, bool showsBack) {
    const Triangle c{Project(corners[0]), Project(corners[1]), Project(corners[2])};
    const double area = CrossXY(c[1] - c[0], c[2] - c[0]);
    // A triangle seen edge-on would divide by zero below. A positive area is a back, since y is
    // flipped in Project.
    if (area == 0 || (area > 0 && !showsBack) || !std::isfinite(area)) return;
    const BoundingBox box = tri_Box(c);
    const auto [left, right] = PixelsBetween(box.min.x, box.max.x, kWidth);
    const auto [top, bottom] = PixelsBetween(box.min.y, box.max.y, kHeight);
    for (int y = top; y < bottom; ++y) {
      for (int x = left; x < right; ++x) {
        const Vec3 pixel{x + 0.5, y + 0.5, 0}, a = c[0] - pixel, b = c[1] - pixel, d = c[2] - pixel;
        // The weights of the corners at this pixel. Dividing by the signed area makes them
        // positive inside for fronts and backs alike, and their sum 1.
        const Vec3 share = Vec3{CrossXY(b, d), CrossXY(d, a), CrossXY(a, b)} / area;
        const double height = Dot(share, {a.z, b.z, d.z});
        // A greater height is nearer to the eye; on a tie the triangle drawn first stays.
        if (std::min({share.x, share.y, share.z}) < 0 || height <= nearest[y * kWidth + x]) continue;
        nearest[y * kWidth + x] = height;
        // Rows count downwards, which turns the front of a triangle clockwise.
        const Vec3 normal = ToWorld(normals, share);
        image.At(x, y) = area < 0 ? Shade(normal, frontColour) : Shade(-normal, kBackColour);
      }
    }
  }

  Image image{kWidth, kHeight, kBackground};

 private:
  Vec3 Project(const Vec3 &corner) const {
    const Vec3 seen = (axes * corner - centre) * scale;
    return {kWidth / 2.0 + seen.x, kHeight / 2.0 - seen.y, seen.z};
  }

  RgbColor Shade(const Vec3 &normal, const Vec3 &paint) const {
    const double lit = std::max(Dot(UnitOrZero(normal), toLight), 0.0);
    // The factor runs from 0.25 to 1, so a paint of up to 255 still fits a byte.
    const Vec3 colour = paint * (kAmbient + (1 - kAmbient) * lit);
    return {std::uint8_t(colour.x), std::uint8_t(colour.y), std::uint8_t(colour.z)};
  }

  const Matrix3 axes = IsoAxes();
  const Vec3 toLight = UnitOrZero({0.3, -0.55, 0.8});
  Vec3 centre;
  double scale = 1;
  std::vector<double> nearest = std::vector<double>(kWidth * kHeight, -DBL_MAX);
};

}  // namespace

Image ShadedPicture(const Geom &geom) {
  Camera camera(geom_BBoxInFrame({{}, IsoAxes()}, geom));
  for (const Owned<Mesh> &mesh : geom.meshes) {
    meshdisplay_ForEachShadedTriangle(*mesh, [&](const auto &corners) {
      const auto &[a, b, c] = corners;
      camera.Draw({a.vertex->position, b.vertex->position, c.vertex->position}, {a.normal, b.normal, c.normal},
                  kFrontColour, true);
    });
  }
  // Returning a member would copy it without the move.
  return std::move(camera.image);
}

Image ShadedPicture(std::span<const StockFacet> facets) {
  const Matrix3 axes = IsoAxes();
  BoundingBox box;
  for (const StockFacet &facet : facets) {
    for (const FloatVec3 &corner : facet.corners) bbox_AddPoint(box, axes * Widened(corner));
  }
  Camera camera(box);
  for (const auto &[corners, normal, color] : facets) {
    camera.Draw({Widened(corners[0]), Widened(corners[1]), Widened(corners[2])},
                {Widened(normal), Widened(normal), Widened(normal)},
                {1.0 * color.red, 1.0 * color.green, 1.0 * color.blue}, false);
  }
  return std::move(camera.image);
}
