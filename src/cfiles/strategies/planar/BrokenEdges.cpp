#include "cfiles/strategies/planar/BrokenEdges.h"

#include <map>

#include "cfiles/base/geometry/bs.h"
#include "cfiles/curves/BoxIndex.h"
#include "cfiles/passes/levels/Ground.h"

namespace {

constexpr int kPlaces = 24;           // along a curve
constexpr double kShare = 0.25;       // of them that must show it
constexpr double kFarther = 1.4;      // each look than the last
constexpr double kLeastSlope = 0.03;  // else it is level

double Least() { return 10 * bs_GetTolerance(Tolerance::General); }

// Looks at the part from above, on the way from a curve into the cut.
struct Look {
  Vec3 place;
  double distance;
  double top = -DBL_MAX;
  double slope = 0;  // of the face that lies there: how much it falls on the way
};

struct Way {
  const CutWall *wall;
  Vec3 start;
  std::vector<Look> looks;
};

std::vector<Way> WaysFrom(const CutWall &wall, double widest) {
  std::vector<Way> ways;
  for (const CurvePoint &place : ground_PlacesAlong(*wall.curve, kPlaces)) {
    const Vec3 left = Cross(kAxisZ, UnitOrZero(InXY(place.tangent))), toCut = wall.cutsLeft ? left : -left;
    Way &way = ways.emplace_back(Way{&wall, place.point, {}});
    for (double distance = Least() / 2; distance <= widest; distance *= kFarther) {
      way.looks.push_back({place.point + toCut * distance, distance});
    }
  }
  return ways;
}

void LookAt(const Triangle &corners, const Vec3 &curve, Look &look) {
  Vec3 normal;
  if (!tri_ContainsPointXY(look.place, corners) || !tri_Normal(corners[0], corners[1], corners[2], normal)) return;
  const std::optional<Vec3> top = tri_PlaneHeightAt(look.place, corners[0], normal);
  const std::optional<Vec3> atCurve = tri_PlaneHeightAt(curve, corners[0], normal);
  if (!top || !atCurve || top->z <= look.top) return;
  look.top = top->z;
  look.slope = (atCurve->z - top->z) / look.distance;
}

void LookAtPart(const Geom &part, std::vector<Way> &ways) {
  std::vector<std::pair<Way *, Look *>> looks;
  std::vector<BoundingBox> boxes;
  double lowest = DBL_MAX;
  for (Way &way : ways) {
    lowest = std::min(lowest, way.wall->floor);
    for (Look &look : way.looks) {
      looks.emplace_back(&way, &look);
      boxes.push_back({look.place, look.place});
    }
  }
  const BoxIndex index(boxes);
  for (const Owned<Mesh> &mesh : part.meshes) {
    for (const MeshTriangle &triangle : mesh->triangles) {
      if (!triangle.IsLive()) continue;
      const Triangle corners = mesh_GetTriangleCorners(triangle);
      const BoundingBox box = tri_Box(corners);
      if (box.max.z <= lowest) continue;
      index.ForEachOverlap(box, [&](int i) { LookAt(corners, looks[i].first->start, *looks[i].second); });
    }
  }
}

// How far it slopes down from the curve, until that ends at a wall or on the floor.
double LostOn(const Way &way) {
  double lost = 0, last = way.wall->top;
  for (const Look &look : way.looks) {
    const double tolerance = bs_GetTolerance(Tolerance::General) * (1 + std::abs(look.slope));
    const double before = look.top + look.slope * (look.distance - lost);  // of that face, at the last look
    if (look.top <= way.wall->floor + tolerance || before < last - tolerance) return lost;
    const bool beginsAtCurve = lost > 0 || before <= last + tolerance;
    if (!beginsAtCurve || look.slope < kLeastSlope || look.top > last) return 0;
    lost = look.distance;
    last = look.top;
  }
  return 0;
}

}  // namespace

bool path25_CutsWallBelowEdge(const std::vector<CutWall> &walls, double widest, const Geom &part) {
  std::vector<Way> ways;
  for (const CutWall &wall : walls) {
    if (wall.floor < wall.top - Least()) std::ranges::move(WaysFrom(wall, widest), std::back_inserter(ways));
  }
  LookAtPart(part, ways);
  std::map<const CutWall *, int> showing;
  for (const Way &way : ways) {
    if (LostOn(way) > Least() && ++showing[way.wall] >= kShare * kPlaces) return true;
  }
  return false;
}
