#include "cfiles/machining/HoleEnds.h"

#include <algorithm>

#include "cfiles/base/geometry/bs.h"
#include "cfiles/curves/BoxIndex.h"
#include "cfiles/curves/cvX.h"
#include "cfiles/trace/near/pointhash.h"

namespace {

constexpr int kDirections = 16;
// A wall that runs round a hole within so many of its radii is that of a groove in it.
constexpr double kGrooveReach = 1.5;

double HeightTolerance() { return bs_GetTolerance(Tolerance::General); }
// As far behind a wall, or above a floor, neither chords nor fitted circles reach, also where they are off the axis.
double Margin() { return 3 * HeightTolerance() + holeends_AxisTolerance(); }

struct Face {
  Triangle corners;
  Vec3 normal;
};

struct Axis {
  std::vector<int> ends;  // from the top
  BoundingBox reach;
  std::vector<Face> faces;  // of the part, within reach
};

struct Overhead {
  bool isInside = false;  // the part
  bool isRoofed = false;  // by something below the given top
};

// The turns of the faces overhead tell inside from outside also where bodies overlap, or all faces are the wrong way
// round.
Overhead LookUp(const std::vector<Face> &faces, const Vec3 &place, double top) {
  int turns = 0;
  bool isRoofed = false;
  for (const auto &[corners, normal] : faces) {
    if (!tri_ContainsPointXY(place, corners)) continue;
    const std::optional<Vec3> over = tri_PlaneHeightAt(place, corners[0], normal);
    if (!over || over->z <= place.z) continue;
    turns += normal.z > 0 ? 1 : -1;
    isRoofed |= over->z < top;
  }
  return {turns != 0, isRoofed};
}

// Whether a level way leads through the face.
bool IsOnWay(const Face &face, const Vec3 &from, const Vec3 &to) {
  std::vector<Vec3> cut;  // by the level
  for (int i = 0; i < 3; ++i) {
    const Vec3 &a = face.corners[i], &b = face.corners[(i + 1) % 3];
    if ((a.z > from.z) != (b.z > from.z)) cut.push_back(Lerp(a, b, (from.z - a.z) / (b.z - a.z)));
  }
  return !cut.empty() && cvgeom_IntersectSegments2D(from, to, cut[0], cut[1]).kind == SegmentRelation::Cross;
}

// A hole on its way down, as wide as its ends so far.
struct Descent {
  double top, narrowest, widest;

  explicit Descent(const HoleEnd &end) : top(end.centre.z), narrowest(end.radius), widest(end.radius) {}
  void Pass(const HoleEnd &end) {
    narrowest = std::min(narrowest, end.radius);
    widest = std::max(widest, end.radius);
  }

  // Whether just above an end the part hangs over the hole's sides, but leaves them open.
  bool IsOutAbove(const HoleEnd &end, const std::vector<Face> &faces) const {
    int open = 0;
    for (int i = 0; i < kDirections; ++i) {
      const double angle = kTwoPi * (i + 0.3) / kDirections;  // off the directions in which meshes have their edges
      const auto placeAt = [&](double radius) {
        return end.centre + Vec3{radius * std::cos(angle), radius * std::sin(angle), 0} + kAxisZ * Margin();
      };
      const Vec3 side = placeAt(narrowest + Margin()), far = placeAt(kGrooveReach * widest + Margin());
      const Overhead above = LookUp(faces, side, top);
      if (above.isInside) continue;
      const bool isRoofed = above.isRoofed || LookUp(faces, placeAt(widest + Margin()), top).isRoofed;
      const auto isWall = [&](const Face &face) { return IsOnWay(face, side, far); };
      open += isRoofed && std::ranges::none_of(faces, isWall);
    }
    return open >= kDirections / 4;
  }
};

std::vector<Axis> FindAxes(const std::vector<HoleEnd> &ends) {
  std::vector<Axis> axes;
  PointHash places(holeends_AxisTolerance(), PointMatch::DistanceXY);
  for (int i = 0; i < std::ssize(ends); ++i) {
    const std::size_t place = places.FindOrAdd(ends[i].centre);
    if (place == axes.size()) axes.emplace_back();
    axes[place].ends.push_back(i);
  }
  for (Axis &axis : axes) {
    std::ranges::stable_sort(axis.ends, std::greater(), [&](int i) { return ends[i].centre.z; });
    if (axis.ends.size() < 2) continue;
    for (const int i : axis.ends) {
      BoundingBox around{ends[i].centre, ends[i].centre};
      bbox_ExpandBy(around, kGrooveReach * ends[i].radius + 2 * Margin());
      axis.reach = bbox_Union(axis.reach, around);
    }
  }
  return axes;
}

void GatherFaces(const Geom &part, std::vector<Axis> &axes) {
  std::vector<BoundingBox> boxes;
  for (const Axis &axis : axes) boxes.push_back(axis.reach);
  const BoxIndex index(boxes);
  for (const Owned<Mesh> &mesh : part.meshes) {
    for (const MeshTriangle &triangle : mesh->triangles) {
      if (!triangle.IsLive()) continue;
      const Triangle corners = mesh_GetTriangleCorners(triangle);
      index.ForEachOverlap(tri_Box(corners), [&](int i) { axes[i].faces.push_back({corners, triangle.normal}); });
    }
  }
}

}  // namespace

double holeends_AxisTolerance() { return 2 * bs_GetTolerance(Tolerance::General); }

void holeends_KeepUpper(const Geom *part, double depth, std::vector<HoleEnd> &ends) {
  std::vector<Axis> axes = FindAxes(ends);
  if (axes.size() == ends.size()) return;
  if (part) GatherFaces(*part, axes);
  std::vector<bool> isLower(ends.size());
  for (const Axis &axis : axes) {
    Descent hole(ends[axis.ends[0]]);
    for (const int i : axis.ends) {
      const HoleEnd &end = ends[i];
      hole.Pass(end);
      if (end.centre.z > hole.top - HeightTolerance()) continue;
      isLower[i] = end.centre.z > hole.top - depth + HeightTolerance() || !hole.IsOutAbove(end, axis.faces);
      if (!isLower[i]) hole = Descent(end);
    }
  }
  std::size_t i = 0;
  std::erase_if(ends, [&](const HoleEnd &) { return isLower[i++]; });
}

void holeends_PutUpperFirst(double reach, std::span<Vec3> holes) {
  PointHash places(reach, PointMatch::DistanceXY);
  std::vector<int> earlier;
  for (Vec3 &hole : holes) {
    places.FindAll(hole, earlier);
    for (const int index : earlier) {
      if (holes[index].z >= hole.z) continue;
      std::swap(holes[index], hole);
      places.Move(index, holes[index]);
    }
    places.Add(hole);
  }
}
