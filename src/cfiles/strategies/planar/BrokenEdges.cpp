#include "cfiles/strategies/planar/BrokenEdges.h"

#include "cfiles/base/geometry/bs.h"
#include "cfiles/curves/BoxIndex.h"
#include "cfiles/passes/levels/Ground.h"
#include "cfiles/toolpath/tools/MTOOLShape.h"
#include "cfiles/trace/TraceMeasure.h"

namespace {

constexpr int kFewestPlaces = 24, kMostPlaces = 10000;  // along a curve
constexpr int kInRow = 3;             // of them must show it, for an edge may be broken only on a short side
constexpr double kApart = 0.5;        // in radii of the cut, where that is closer
constexpr double kFarther = 1.4;      // each look than the last
constexpr double kLeastSlope = 0.03;  // else it is level

double Least() { return 10 * bs_GetTolerance(Tolerance::General); }

// Looks at the part from above, on the way from a curve into the cut.
struct Look {
  Vec3 place;
  double distance;
  double floor;  // of the cut
  double top = -DBL_MAX;
  double slope = 0;  // of the face that lies there: how much it falls on the way
};

struct Way {
  Vec3 start;
  std::vector<Look> looks;
};

struct WallSeen {
  const CutWall &wall;
  std::vector<Way> ways;  // in the order of the curve
};

// How far the tool is from its middle where it touches the curve, and how high it is above its tip at a distance from
// that. Beside a taper the part may go on.
struct ToolAtWall {
  const MillToolRecord &tool;
  double radius = 0;

  ToolAtWall(const MillToolRecord &mill, double depth) : tool(mill) {
    if (MTOOL_CutRadiusAtHeight(tool, depth, radius) != Status::Ok) radius = tool.radius;
  }
  double HeightAt(double distance) const {
    double height = 0;
    return MTOOL_HeightAtRadius(tool, std::abs(radius - distance), height) == Status::Ok ? std::max(height, 0.0) : 0;
  }
};

int CountPlaces(const Trace &curve, double radius) {
  const double count = std::ceil(trace_GetLength(curve) / (kApart * radius));
  return static_cast<int>(std::clamp<double>(count, kFewestPlaces, kMostPlaces));
}

std::vector<Way> WaysFrom(const CutWall &wall, const MillToolRecord &tool) {
  const ToolAtWall atWall(tool, wall.top - wall.floor);
  const double widest = 2 * atWall.radius;
  std::vector<double> distances{widest};
  for (double distance = Least() / 2; distance < widest; distance *= kFarther) distances.push_back(distance);
  std::ranges::sort(distances);

  std::vector<Way> ways;
  for (const CurvePoint &place : ground_PlacesAlong(*wall.curve, CountPlaces(*wall.curve, atWall.radius))) {
    const Vec3 left = Cross(kAxisZ, UnitOrZero(InXY(place.tangent))), toCut = wall.cutsLeft ? left : -left;
    Way &way = ways.emplace_back(Way{place.point, {}});
    for (const double distance : distances) {
      way.looks.push_back({place.point + toCut * distance, distance, wall.floor + atWall.HeightAt(distance)});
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

void LookAtPart(const Geom &part, std::vector<WallSeen> &walls) {
  std::vector<std::pair<Way *, Look *>> looks;
  std::vector<BoundingBox> boxes;
  double lowest = DBL_MAX;
  for (WallSeen &seen : walls) {
    lowest = std::min(lowest, seen.wall.floor);
    for (Way &way : seen.ways) {
      for (Look &look : way.looks) {
        looks.emplace_back(&way, &look);
        boxes.push_back({look.place, look.place});
      }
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

// How far it slopes down from the curve, until that ends at a wall, on the floor or beyond the tool.
double LostOn(const CutWall &wall, const Way &way) {
  double lost = 0, last = wall.top;
  for (const Look &look : way.looks) {
    const double tolerance = bs_GetTolerance(Tolerance::General) * (1 + std::abs(look.slope));
    const double before = look.top + look.slope * (look.distance - lost);  // of that face, at the last look
    if (look.top <= look.floor + tolerance || before < last - tolerance) return lost;
    const bool beginsAtCurve = lost > 0 || before <= last + tolerance;
    if (!beginsAtCurve || look.slope < kLeastSlope || look.top > last) return 0;
    lost = look.distance;
    last = look.top;
  }
  return lost;
}

// A row may go on over the ends, where a closed curve begins.
bool IsBroken(const WallSeen &seen) {
  const std::size_t count = seen.ways.size();
  int inRow = 0;
  for (std::size_t i = 0; count > 0 && i < count + kInRow - 1; ++i) {
    const bool showsIt = LostOn(seen.wall, seen.ways[i % count]) > Least();
    inRow = showsIt ? inRow + 1 : 0;
    if (inRow == kInRow) return true;
  }
  return false;
}

}  // namespace

bool path25_CutsWallBelowEdge(const std::vector<CutWall> &walls, const MillToolRecord &tool, const Geom &part) {
  std::vector<WallSeen> seen;
  for (const CutWall &wall : walls) {
    if (wall.floor < wall.top - Least()) seen.push_back({wall, WaysFrom(wall, tool)});
  }
  LookAtPart(part, seen);
  return std::ranges::any_of(seen, IsBroken);
}
