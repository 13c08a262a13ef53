#include "kits/simkit/surface/Comparison.h"

#include "kits/simkit/stock/MeshScan.h"

namespace simkit {
namespace {

double Gap(double value, double low, double high) { return std::max({low - value, value - high, 0.0}); }

}  // namespace

Comparison::Comparison(std::span<const Triangle> part, std::span<const double> bandLimits,
                       std::span<const RgbColor> bandColours)
    : colours(bandColours.begin(), bandColours.end()), limits(bandLimits.begin(), bandLimits.end()) {
  for (const double limit : limits) {
    innerLimit = std::min(innerLimit, std::abs(limit));
    outerLimit = std::max(outerLimit, std::abs(limit));
  }
  std::vector<BoundingBox> boxes;
  boxes.reserve(part.size());
  faces.reserve(part.size());
  for (const Triangle &c : part) {
    boxes.push_back(tri_Box(c));
    faces.push_back({c, UnitOrZero(Cross(c[1] - c[0], c[2] - c[0])), boxes.back()});
  }
  index = BoxIndex(boxes);
}

// Exact only between the inner and the outer limit.
double Comparison::DistanceTo(const Vec3 &point) const {
  double least = outerLimit * (1 + FLT_EPSILON);
  const auto tryFace = [&](const Face &face) {
    if (Gap(point.z, face.box.min.z, face.box.max.z) >= least) return true;
    if (std::abs(Dot(face.normal, point - face.corners[0])) >= least) return true;
    const double distance = tri_ClosestPointTo(face.corners, face.normal, point).distance;
    if (distance < least) lastNearest = &face;
    least = std::min(least, distance);
    return least >= innerLimit;
  };
  const auto isNear = [&](const BoxIndex::Rect &rect) {
    return Square(Gap(point.x, rect.minX, rect.maxX)) + Square(Gap(point.y, rect.minY, rect.maxY)) < Square(least);
  };
  if (!lastNearest || tryFace(*lastNearest)) index.Search(isNear, [&](int face) { return tryFace(faces[face]); });
  return least;
}

Comparison::Column Comparison::ColumnAt(const Vec3 &point) const {
  Column column;
  index.ForEachOverlap({point, point}, [&](int face) {
    const std::optional<RowSpan> row = CutRow(faces[face].corners, point.y);
    if (!row || !row->Covers(point.x)) return;
    column.windingOfAll += row->winding;
    if (row->HeightAt(point.x) <= point.z) return;
    column.windingAbove += row->winding;
    column.covered = true;
  });
  return column;
}

// Whether the point is inside the part, judged by the faces that an upright line through it meets. If these don't
// close, the line may only have met a crack between two of them. The point is at least the inner limit from the part,
// so a line as close as that serves as well.
bool Comparison::IsInside(const Vec3 &point, bool isRawSide) const {
  Column column;
  for (const Vec3 &aside : {Vec3{0.9, 0.3, 0}, Vec3{-0.3, 0.9, 0}, Vec3{}}) {
    column = ColumnAt(point + aside * innerLimit);
    if (column.windingOfAll == 0) return column.windingAbove != 0;
  }
  return column.covered && !isRawSide;
}

int Comparison::BandAt(double distance) const {
  return int(std::ranges::upper_bound(limits, distance) - limits.begin());
}

int Comparison::BandOf(const Vec3 &point, bool isRawSide) const {
  const double distance = DistanceTo(point);
  return BandAt(distance >= innerLimit && IsInside(point, isRawSide) ? -distance : distance);
}

}  // namespace simkit
