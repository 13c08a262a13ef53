#include "cfiles/strategies/planar/curves/BrokenEdges.h"

#include <functional>
#include <ranges>

#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/util.h"
#include "cfiles/curves/BoxIndex.h"
#include "cfiles/passes/levels/Ground.h"
#include "cfiles/toolpath/tools/MTOOLShape.h"
#include "cfiles/trace/TraceMeasure.h"

namespace {

constexpr int kFewestPlaces = 24;     // along a curve
constexpr int kMostPlaces = 20000;    // along all curves
constexpr int kInRow = 3;             // of them must show it, for an edge may be broken only on a short side
constexpr double kApart = 0.5;        // in radii of the cut, where that is closer
constexpr double kFarther = 1.4;      // each look than the last
constexpr double kLeastSlope = 0.03;  // else it is level

double Least() { return ground_Hair(); }

struct Surface {
  double height;
  bool isTop;  // of solid below it
};

// Looks at the part from above, on the way from a curve into the cut.
struct Look {
  Vec3 place;
  double distance;
  double floor;  // of the cut
  double top = -DBL_MAX;
  double slope = 0;                    // of the face that lies there: how much it falls on the way
  std::vector<Surface> surfaces = {};  // all that lie there, in any order
};

struct Way {
  Vec3 start;
  Look wall;  // just behind the curve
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

// The width of a curve, taken for a thin bar: its area is its length times the width, and its outline twice its length.
// DBL_MAX for an open curve.
double WidthOf(const Trace &curve) {
  double area = 0;
  const bool hasArea = trace_IsClosedXY(curve) && trace_GetArea(curve, area) == Status::Ok && area != 0;
  return hasArea ? 2 * std::abs(area) / trace_GetLengthXY(curve) : DBL_MAX;
}

// At how many places a curve is looked at. The narrow end of a bar must have a row of them, however wide the mill is.
int CountPlaces(const Trace &curve, double radius, int most) {
  const double apart = std::min(kApart * radius, WidthOf(curve) / (kInRow + 1));
  const double count = std::ceil(trace_GetLength(curve) / apart);
  return static_cast<int>(std::clamp<double>(count, kFewestPlaces, most));
}

std::vector<Way> WaysFrom(const CutWall &wall, const MillToolRecord &tool, int mostPlaces) {
  const ToolAtWall atWall(tool, wall.top - wall.floor);
  const double widest = 2 * atWall.radius;
  std::vector<double> distances{widest};
  // One of the distances lies just beyond the least that counts.
  const double nearest = 1.02 * Least() / (kFarther * kFarther);
  for (double distance = nearest; distance < widest; distance *= kFarther) distances.push_back(distance);
  std::ranges::sort(distances);

  std::vector<Way> ways;
  for (const CurvePoint &place : ground_PlacesAlong(*wall.curve, CountPlaces(*wall.curve, atWall.radius, mostPlaces))) {
    const Vec3 left = Cross(kAxisZ, UnitOrZero(InXY(place.tangent))), toCut = wall.cutsLeft ? left : -left;
    Way &way = ways.emplace_back(Way{place.point, {place.point - toCut * Least(), Least(), wall.floor}, {}});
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
  if (!top || !atCurve) return;
  look.surfaces.push_back({top->z, normal.z > 0});
  if (top->z <= look.top) return;
  look.top = top->z;
  look.slope = (atCurve->z - top->z) / look.distance;
}

void LookAtPart(const Geom &part, std::vector<WallSeen> &walls) {
  std::vector<std::pair<Way *, Look *>> looks;
  std::vector<BoundingBox> boxes;
  double lowest = DBL_MAX;
  const auto add = [&](Way &way, Look &look) {
    looks.emplace_back(&way, &look);
    boxes.push_back({look.place, look.place});
  };
  for (WallSeen &seen : walls) {
    lowest = std::min(lowest, seen.wall.floor);
    for (Way &way : seen.ways) {
      add(way, way.wall);
      for (Look &look : way.looks) add(way, look);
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

// How far the edge may lie beside its curve, where it is round and has become chords: 0.06 mm in any part.
double Beside() { return bs_IsMetric() ? 0.06 : 0.06 / kMillimetresPerInch; }

// How far the part slopes down from the curve on a way into the cut: up to a wall, the floor or the end of the tool's
// reach. 0 if it doesn't slope all the way there.
double LostOn(const CutWall &wall, const Way &way) {
  double lost = 0, last = wall.top;
  for (const Look &look : way.looks) {
    const double slope = std::abs(look.slope), tolerance = bs_GetTolerance(Tolerance::General) * (1 + slope);
    const double beside = lost > 0 ? 0 : Beside(), play = tolerance + beside * slope;
    const bool isBeforeEdge = look.distance <= beside && slope < kLeastSlope && std::abs(look.top - last) <= tolerance;
    if (isBeforeEdge) continue;
    const double before = look.top + look.slope * (look.distance - lost);  // of that face, at the last look
    if (look.top <= look.floor + tolerance || before < last - play) return lost;
    const bool beginsAtCurve = lost > 0 || before <= last + play;
    if (!beginsAtCurve || look.slope < kLeastSlope || look.top > last) return 0;
    lost = look.distance;
    last = look.top;
  }
  return lost;
}

// The lower side of the highest solid at a place. None if there is no air below the solid, as far down as was looked.
std::optional<double> Underside(const Look &look) {
  std::vector<Surface> surfaces = look.surfaces;
  // What rests on something has no air below it.
  const auto key = [](const Surface &surface) { return surface.height + (surface.isTop ? Least() : 0); };
  std::ranges::sort(surfaces, std::greater(), key);
  int solids = 0;
  const Surface *last = nullptr;
  for (const Surface &surface : surfaces) {
    // Two triangles have the same edge.
    const bool isSame = last && last->isTop == surface.isTop && last->height - surface.height <= kPointTolerance;
    last = &surface;
    if (isSame) continue;
    solids += surface.isTop ? 1 : -1;
    if (solids == 0) return surface.height;
    if (solids < 0) return {};
  }
  return {};
}

// Whether a thick lug or a bolt stands out from the wall on this way, which the cut takes off as it goes down.
bool LosesLug(const CutWall &wall, const Way &way, double thickness, double partBottom, const IsCutAt &isCutAt) {
  const double lowest = std::max(wall.floor, partBottom) + Least();
  const auto isLug = [&](const Look &look) {
    if (look.top >= wall.top - Least() || look.top <= lowest + thickness) return false;
    const std::optional<double> underside = Underside(look);
    return underside && *underside > lowest && look.top - *underside > thickness && isCutAt(look.place);
  };
  const auto isNear = [&](const Look &look) { return look.distance <= thickness; };
  return way.wall.top >= wall.top - Least() && std::ranges::all_of(way.looks | std::views::take_while(isNear), isLug);
}

// Whether `showsIt` holds for some ways in a row. The row may go on over the ends, where a closed curve begins.
template <class Shows>
bool ShowInRow(const std::vector<Way> &ways, Shows &&showsIt) {
  const std::size_t count = ways.size();
  int inRow = 0;
  for (std::size_t i = 0; count > 0 && i < count + kInRow - 1; ++i) {
    inRow = showsIt(ways[i % count]) ? inRow + 1 : 0;
    if (inRow == kInRow) return true;
  }
  return false;
}

bool IsBroken(const WallSeen &seen) {
  return ShowInRow(seen.ways, [&](const Way &way) { return LostOn(seen.wall, way) > Least(); });
}

// Whether a curve lies on a floor, at the foot of a wall. Beyond the tool's radius may be the next pocket.
bool LiesAtFoot(const WallSeen &seen, double radius) {
  const double height = seen.wall.top;
  const auto isLevel = [&](const Look &look) {
    return std::abs(look.top - height) <= Least() && std::abs(look.slope) < kLeastSlope;
  };
  // The floor may be a ledge, behind which a hole goes down.
  const auto isOnFloor = [&](const Way &way) {
    bool isSeen = false;
    for (const Look &look : way.looks) {
      if (look.distance <= Beside()) continue;
      if (look.distance > radius || (isSeen && look.top < height)) break;
      if (!isLevel(look)) return false;
      isSeen = true;
    }
    return true;
  };
  const auto goesOnBehind = [&](const Way &way) { return isOnFloor(way) && isLevel(way.wall); };
  const auto isAtWall = [&](const Way &way) {
    return isOnFloor(way) && way.wall.top >= height - Least() && !isLevel(way.wall);
  };
  return !ShowInRow(seen.ways, goesOnBehind) && ShowInRow(seen.ways, isAtWall);
}

}  // namespace

WallLoss path25_WhatWallsLose(const std::vector<CutWall> &walls, const MillToolRecord &tool, const Geom &part,
                              const IsCutAt &isCutAt) {
  std::vector<WallSeen> seen;
  const int mostPlaces = std::max(kFewestPlaces, kMostPlaces / std::max(static_cast<int>(walls.size()), 1));
  for (const CutWall &wall : walls) {
    if (wall.floor < wall.top - Least()) seen.push_back({wall, WaysFrom(wall, tool, mostPlaces)});
  }
  LookAtPart(part, seen);
  const auto radiusAt = [&](const CutWall &wall) { return ToolAtWall(tool, wall.top - wall.floor).radius; };
  const auto losesLug = [&](const WallSeen &from) {
    // A pointed mill has a radius only above its tip.
    const double thickness = std::max(radiusAt(from.wall) / 2, Least());
    return std::ranges::any_of(
        from.ways, [&](const Way &way) { return LosesLug(from.wall, way, thickness, part.box.min.z, isCutAt); });
  };
  WallLoss loss{std::ranges::any_of(seen, IsBroken), std::ranges::any_of(seen, losesLug)};
  for (const WallSeen &from : seen) {
    const double depth = from.wall.top - from.wall.floor;
    const bool isDeeper = from.wall.tellsDepth && depth > loss.belowFloor;
    if (isDeeper && LiesAtFoot(from, radiusAt(from.wall))) loss.belowFloor = depth;
  }
  return loss;
}
