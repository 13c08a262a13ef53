#include "cfiles/passes/levels/Ground.h"

#include <numbers>
#include <ranges>

#include "cfiles/base/geometry/bs.h"
#include "cfiles/contact/stock/GBUFF.h"
#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceMeasure.h"

namespace {

constexpr int kVotes = 32, kNearerLooks = 4;
constexpr int kFewestAtEdge = 2;        // one place may err
constexpr double kNarrowest = 1.0 / 8;  // half width of an area that has an inside, in radii of the probe

// Divides the curve into `count` stretches of equal length and takes one place on each. `shareOf` tells how far along
// its stretch a place lies.
template <class ShareOf>
std::vector<CurvePoint> PlacesInStretches(const Trace &curve, int count, ShareOf &&shareOf) {
  std::vector<CurvePoint> places;
  const double stretch = trace_GetLength(curve) / count;
  double ahead = stretch * shareOf(0);
  for (const TraceElement &element : trace_Elements(curve)) {
    const FittedCurve fitted = trace_FitElement(element);
    const double length = fitted.Length();
    while (ahead < length) {
      places.push_back(fitted.Evaluate(ahead / length));
      const int next = static_cast<int>(places.size());
      ahead += stretch * (1 + shareOf(next) - shareOf(next - 1));
    }
    ahead -= length;
  }
  return places;
}

// Steps.

// The share of its stretch at which a place lies. Teeth, too, lie at equal distances along a curve, and places that
// keep step with them all see the same corner. Places that move on by a fixed share do so with some other number of
// teeth; with squares none does.
double UnevenShare(int place) { return std::fmod(0.5 + place * place * std::numbers::phi, 1); }

// The distances from a curve at which the probe looks at the ground, from far to near. Even the nearest is clear of
// what stands on the curve itself.
std::vector<double> LookingDistances(double halfWidth, double probeRadius) {
  std::vector<double> distances{2 * halfWidth};
  for (int i = 0; i < kNearerLooks; ++i) distances.push_back((distances.back() + probeRadius) / 2);
  return distances;
}

// The tips on the two sides of a curve; -DBL_MAX where the probe touches nothing.
struct Tips {
  double left, right;

  bool Differ() const { return std::abs(left - right) > kPointTolerance; }
};

// Calls visit(place, tips) at each place along the curve; the tips lie from far to near.
template <class Visit>
Status DropAcross(const Trace &curve, double halfWidth, LineProjector &probe, Visit &&visit) {
  const std::vector<double> distances = LookingDistances(halfWidth, probe.projection->tool->radius);
  for (const CurvePoint &place : PlacesInStretches(curve, kVotes, UnevenShare)) {
    const Vec3 aside = UnitOrZero(Cross(kAxisZ, place.tangent)), reach = aside * distances.front();
    proj_SetLine(place.point + reach, place.point - reach, probe);
    QX_TRY(proj_PrepareLine(probe));
    const auto tipAt = [&](double distance) {
      const ToolPosition position = proj_PositionAt(probe, InXY(place.point + aside * distance));
      return position.valid ? position.tip.z : -DBL_MAX;
    };
    std::vector<Tips> tips;
    for (const double distance : distances) tips.push_back({tipAt(distance), tipAt(-distance)});
    visit(place.point, tips);
  }
  return Status::Ok;
}

// The tips that tell on which side of a curve the ground is higher. Best are the nearest ones at a wall that reaches
// just up to the curve, for this wall is the curve's own. Farther ones may mislead: behind a thin wall the ground may
// lie at any depth, and behind a narrow gap another part, or the next tooth, may stand as high or higher. If there is
// no such wall, the farthest step tells, if possible one up to a wall that is higher than the curve.
Tips TellingTips(std::span<const Tips> farToNear, double curveZ) {
  const double tolerance = bs_GetTolerance(Tolerance::General), wallTop = curveZ - tolerance;
  const auto endsAtCurve = [&](const Tips &tips) {
    return tips.Differ() && std::abs(std::max(tips.left, tips.right) - curveZ) <= tolerance;
  };
  const auto own = std::find_if(farToNear.rbegin(), farToNear.rend(), endsAtCurve);
  if (own != farToNear.rend()) return *own;
  const auto showsWall = [&](const Tips &tips) { return tips.Differ() && std::max(tips.left, tips.right) >= wallTop; };
  const auto wall = std::ranges::find_if(farToNear, showsWall);
  if (wall != farToNear.end()) return *wall;
  const auto step = std::ranges::find_if(farToNear, &Tips::Differ);
  return step != farToNear.end() ? *step : farToNear.front();
}

// The nearest tips that meet ground of this height on one side of the curve, and lower ground on the other. None if
// something higher stands as near, for it hides what lies behind it.
std::optional<Tips> EdgeAt(double height, std::span<const Tips> farToNear) {
  const double hair = ground_Hair();
  for (const Tips &tips : std::views::reverse(farToNear)) {
    const double top = std::max(tips.left, tips.right);
    if (top > height + hair) return {};
    if (top >= height - hair && std::abs(tips.left - tips.right) > hair) return tips;
  }
  return {};
}

// Ground.

// Limits a box to the surroundings of the part: farther away there is no ground.
void KeepNearPart(double distance, const BoundingBox &part, BoundingBox &box) {
  if (!bbox_IsValid(part)) return;
  BoundingBox near = part;
  bbox_ExpandBy(near, distance + Length(bbox_Size(part)));
  for (const int axis : {0, 1}) {
    box.min[axis] = std::clamp(box.min[axis], near.min[axis], near.max[axis] - distance);
    box.max[axis] = std::clamp(box.max[axis], box.min[axis] + distance, near.max[axis]);
  }
}

// The tips of the probe over a box and some way around it.
Status DropOver(BoundingBox box, double around, double cellSize, Projection &probe, Owned<HeightMap> &map) {
  bbox_ExpandBy(box, around);
  KeepNearPart(around + cellSize, probe.geom->box, box);
  return GBUFF_CreateForRegions(box, cellSize, probe, map);
}

template <class Counts>
double HighestThat(const HeightMap &map, Counts &&counts) {
  double highest = -DBL_MAX;
  for (int i = 0; i < map.nx; ++i) {
    for (int j = 0; j < map.ny; ++j) {
      const MapNode node{i, j};
      const bool hasGround = map.cellFlags[map.IndexOf(node)] & kCellValid;
      if (hasGround && map.Height(node) > highest && counts(node)) highest = map.Height(node);
    }
  }
  return highest;
}

template <class Counts>
int CountOf(const HeightMap &map, Counts &&counts) {
  int count = 0;
  for (int i = 0; i < map.nx; ++i) {
    for (int j = 0; j < map.ny; ++j) count += counts(MapNode{i, j});
  }
  return count;
}

Vec3 PlaceOf(const HeightMap &map, MapNode node) { return {map.X(node.i), map.Y(node.j), 0}; }

bool IsLevel(const HeightMap &map, MapNode node) { return map.normals[map.IndexOf(node)].z > 1 - kPointTolerance; }

// More a wall than a floor.
bool IsSteep(const HeightMap &map, MapNode node) {
  constexpr double kSteepestFloor = 45 * kRadiansPerDegree;
  return map.normals[map.IndexOf(node)].z < std::cos(kSteepestFloor);
}

// Whether there is level ground at the foot of a wall that stands on a curve, as in a counterbore.
bool IsLedge(const HeightMap &map, MapNode node, const Vec3 &nearestOnCurve) {
  const auto index = [&](double distance, int count) {
    return std::clamp(static_cast<int>(std::lround(distance / map.cellSize)), 0, count - 1);
  };
  const MapNode atWall{index(nearestOnCurve.x - map.X(0), map.nx), index(nearestOnCurve.y - map.Y(0), map.ny)};
  return IsLevel(map, node) && map.Height(atWall) > map.Height(node) + bs_GetTolerance(Tolerance::General);
}

// How far the places of a map lie from the curves of an area.
class Room {
 public:
  Room(const NestNode &area, const HeightMap &heightMap)
      : map(heightMap),
        index(CurvesOf(area)),
        boundary({area.boundary}),
        islands(IslandsOf(area)),
        hasIslands(!area.children.empty()),
        rooms(map.capacity, kUnknown) {
    regions.emplace_back(area);
    tracenest_ForEachNode(area.children, [&](const NestNode &node, int depth) {
      if (depth % 2 == 1) regions.emplace_back(node);
    });
  }

  // 0 outside.
  double At(MapNode node) {
    float &room = rooms[map.IndexOf(node)];
    if (room == kUnknown) {
      const Vec3 place = PlaceOf(map, node);
      const auto isInside = [&](const RegionClassifier &region) {
        return region.Classify(place) == Containment::Inside;
      };
      room = std::ranges::any_of(regions, isInside) ? float(index.NearestTo(place).distance) : 0;
    }
    return room;
  }

  bool IsAtCurves(MapNode node) const { return index.NearestTo(PlaceOf(map, node)).distance <= map.cellSize; }

  // Whether the ground rises from there to a curve that is no farther than `reach`, as a drafted wall or a fillet does.
  bool IsOnWall(MapNode node, double reach) {
    if (IsLevel(map, node)) return false;
    const Vec3 uphill = -UnitOrZero(InXY(map.normals[map.IndexOf(node)]));
    for (int step = 1; step * map.cellSize <= reach; ++step) {
      const MapNode next{node.i + static_cast<int>(std::lround(step * uphill.x)),
                         node.j + static_cast<int>(std::lround(step * uphill.y))};
      if (next.i < 0 || next.i >= map.nx || next.j < 0 || next.j >= map.ny) return true;
      if (map.Height(next) < map.Height(node)) return false;
      if (At(next) == 0) return true;
    }
    return false;
  }

  // Whether the place lies in a gap between the boundary and an island that is narrower than that.
  bool IsInGap(MapNode node, double width) const {
    const Vec3 place = PlaceOf(map, node);
    return hasIslands && boundary.NearestTo(place).distance + islands.NearestTo(place).distance < width;
  }

  Vec3 NearestOnCurves(MapNode node) const { return index.NearestTo(PlaceOf(map, node)).foot.point; }

  // Whether the place lies `margin` away from the curves or, where these are nearer together, in their middle: no disc
  // around it would fit in that is larger by a cell.
  bool IsFarIn(MapNode place, double margin) {
    const double room = At(place);
    if (room == 0 || room >= margin) return room > 0;
    for (MapNode at = place;;) {
      const MapNode next = RoomiestBeside(at);
      const double way = map.cellSize * std::hypot(next.i - place.i, next.j - place.j);
      if (At(next) <= At(at) || way > At(next) + map.cellSize) return true;
      if (At(next) > room + map.cellSize) return false;
      at = next;
    }
  }

 private:
  static constexpr float kUnknown = -1;

  static std::vector<const Trace *> IslandsOf(const NestNode &area) {
    std::vector<const Trace *> curves;
    tracenest_ForEachNode(area.children, [&](const NestNode &node, int) { curves.push_back(node.boundary); });
    return curves;
  }

  static std::vector<const Trace *> CurvesOf(const NestNode &area) {
    std::vector<const Trace *> curves = IslandsOf(area);
    curves.push_back(area.boundary);
    return curves;
  }

  MapNode RoomiestBeside(MapNode node) {
    MapNode best = node;
    for (int i = std::max(node.i - 1, 0); i <= std::min(node.i + 1, map.nx - 1); ++i) {
      for (int j = std::max(node.j - 1, 0); j <= std::min(node.j + 1, map.ny - 1); ++j) {
        if (At({i, j}) > At(best)) best = {i, j};
      }
    }
    return best;
  }

  const HeightMap &map;
  const CurveIndex index, boundary, islands;
  const bool hasIslands;
  std::vector<RegionClassifier> regions;
  std::vector<float> rooms;
};

// The ground of an area that has room for the probe between its curves.
class GroundInside {
 public:
  GroundInside(double farFromCurves, const HeightMap &heightMap, Room &areaRoom, LineProjector &lineProbe)
      : farIn(farFromCurves), map(heightMap), room(areaRoom), probe(lineProbe) {}

  Status FindHighest(double &height) {
    // No tool gets into such a gap, and if the boundary was drawn too large, its rim may be all that the probe finds.
    const double toolWidth = 2 * (farIn - RadiusOfProbe());
    height = HighestThat(map, [&](MapNode node) { return IsGround(node) && !room.IsInGap(node, toolWidth); });
    if (height == -DBL_MAX) height = HighestThat(map, [&](MapNode node) { return IsGround(node); });
    if (height == -DBL_MAX && IsGroove()) height = HighestThat(map, [&](MapNode node) { return IsMiddle(node); });
    return status;
  }

 private:
  bool IsGround(MapNode node) {
    if (!IsClear(node)) return false;
    if (room.IsFarIn(node, farIn)) {
      const bool isNearCurves = room.At(node) < farIn;
      return !(isNearCurves || IsSteep(map, node)) || !room.IsOnWall(node, isNearCurves ? 2 * farIn : DBL_MAX);
    }
    if (!IsLevel(map, node)) return false;
    const Vec3 onCurve = room.NearestOnCurves(node);
    return IsLedge(map, node, onCurve) || EndsAt(onCurve, node);
  }

  // Elsewhere the probe would touch what stands on the curves, as in the tip of a wedge.
  bool IsClear(MapNode node) { return room.At(node) > RadiusOfProbe() + kPointTolerance; }
  bool IsMiddle(MapNode node) { return IsClear(node) && room.IsFarIn(node, farIn); }

  // Where there are only walls, but over the part, and not as round a window.
  bool IsGroove() {
    const auto isOnPart = [&](MapNode node) { return map.cellFlags[map.IndexOf(node)] & kCellValid && IsMiddle(node); };
    return 2 * CountOf(map, isOnPart) > CountOf(map, [&](MapNode node) { return IsMiddle(node); });
  }

  // Whether the ground ends at the curve, as the top of a thin wall does, or that of a boss at the edge. Beyond a curve
  // that was drawn too large the ground goes on.
  bool EndsAt(const Vec3 &onCurve, MapNode node) {
    constexpr double kClearOfCurve = 1.2;  // in radii of the probe
    const Vec3 outwards = UnitOrZero(InXY(onCurve) - PlaceOf(map, node));
    const Vec3 beyond = InXY(onCurve) + outwards * (kClearOfCurve * RadiusOfProbe());
    proj_SetLine(beyond, beyond, probe);
    if (status == Status::Ok) status = proj_PrepareLine(probe);
    if (status != Status::Ok) return false;
    const ToolPosition position = proj_PositionAt(probe, beyond);
    return !position.valid || position.tip.z < map.Height(node) - bs_GetTolerance(Tolerance::General);
  }

  double RadiusOfProbe() const { return probe.projection->tool->radius; }

  const double farIn;
  const HeightMap &map;
  Room &room;
  LineProjector &probe;
  Status status = Status::Ok;
};

// Half the width of an area that is a strip; for any other shape, no more than half its width.
double HalfWidthOf(const NestNode &area) {
  double size = 0;
  if (trace_GetArea(*area.boundary, size) != Status::Ok) return 0;
  return std::abs(size) / trace_GetLength(*area.boundary);
}

// Tells the two sides of a curve apart.
class BesideCurve {
 public:
  explicit BesideCurve(const Trace &of) : curve(of) {
    if (!trace_IsClosedXY(curve)) return;
    inside.emplace(curve);
    insideIsLeft = trace_GetOrientation(curve) != Orientation::Clockwise;
  }

  bool IsLeft(const Vec3 &place) const {
    if (!inside) return trace_SideOfPoint(place, curve) > 0;
    return (inside->Classify(place) == Containment::Inside) == insideIsLeft;
  }
  bool IsEnclosed(GroundSide side) const { return inside && insideIsLeft == (side == GroundSide::Left); }

 private:
  const Trace &curve;
  std::optional<TraceClassifier> inside;
  bool insideIsLeft = true;
};

// The places of a map where a tool runs beside a curve, clear of the parts there.
class SweptPlaces {
 public:
  SweptPlaces(const Trace &curve, GroundSide onSide, const SweptGround &swept, double radius, const HeightMap &of)
      : map(of), side(onSide), clearance(radius), own(curve), index(Traces{&curve}), partIndex(swept.outside) {
    for (const Trace *part : swept.outside) parts.emplace_back(*part);
  }

  // Nearer than `from` only ledges count.
  bool Has(MapNode node, double from, double to) const {
    const Vec3 place = PlaceOf(map, node);
    const CurveIndex::Nearest nearest = index.NearestTo(place);
    if (nearest.distance < clearance || nearest.distance > to || own.IsLeft(place) != (side == GroundSide::Left))
      return false;
    if (nearest.distance < from && !IsLedge(map, node, nearest.foot.point)) return false;
    return partIndex.NearestTo(place).distance >= 2 * clearance &&
           std::ranges::all_of(parts, [&](const BesideCurve &part) { return part.IsLeft(place); });
  }

 private:
  using Traces = std::vector<const Trace *>;

  const HeightMap &map;
  const GroundSide side;
  const double clearance;  // of the probe, from walls
  const BesideCurve own;
  const CurveIndex index, partIndex;
  std::vector<BesideCurve> parts;
};

}  // namespace

std::vector<CurvePoint> ground_PlacesAlong(const Trace &curve, int count) {
  return PlacesInStretches(curve, count, [](int) { return 0.5; });
}

double ground_Hair() { return bs_IsMetric() ? 0.1 : 0.004; }

Status ground_LookAcross(const Trace &curve, double halfWidth, LineProjector &probe, GroundAcross &across) {
  GroundAcross found;
  int votes = 0;
  QX_TRY(DropAcross(curve, halfWidth, probe, [&](const Vec3 &place, std::span<const Tips> farToNear) {
    for (const Tips &tips : farToNear) {
      for (const double tip : {tips.left, tips.right}) {
        if (tip > -DBL_MAX) found.lowest = std::min(found.lowest, tip);
      }
    }
    const Tips telling = TellingTips(farToNear, place.z);
    if (!telling.Differ()) return;
    found.isEven = false;
    votes += telling.left > telling.right ? 1 : -1;
  }));
  if (votes != 0) found.step = votes > 0 ? GroundStep::UpToTheLeft : GroundStep::UpToTheRight;
  found.isClear = 2 * std::abs(votes) > kVotes;
  across = found;
  return Status::Ok;
}

Status ground_FindEdge(const Trace &curve, double height, double halfWidth, LineProjector &probe, GroundStep &edge) {
  int onTheLeft = 0, onTheRight = 0;
  QX_TRY(DropAcross(curve, halfWidth, probe, [&](const Vec3 &, std::span<const Tips> farToNear) {
    const std::optional<Tips> ends = EdgeAt(height, farToNear);
    if (ends) ++(ends->left > ends->right ? onTheLeft : onTheRight);
  }));
  edge = GroundStep::None;
  if (std::max(onTheLeft, onTheRight) < kFewestAtEdge || onTheLeft == onTheRight) return Status::Ok;
  edge = onTheLeft > onTheRight ? GroundStep::UpToTheLeft : GroundStep::UpToTheRight;
  return Status::Ok;
}

Status ground_HighestInside(const NestNode &area, double margin, Projection &probe, double &height) {
  const double radius = probe.tool->radius, halfWidth = HalfWidthOf(area), narrowest = radius * kNarrowest;
  Owned<HeightMap> map;
  QX_TRY(DropOver(trace_GetTightBox(*area.boundary), 0, std::clamp(halfWidth, narrowest, radius), probe, map));
  Room room(area, *map);
  if (halfWidth < narrowest) {
    height = HighestThat(*map, [&](MapNode node) { return room.IsAtCurves(node); });
    return Status::Ok;
  }
  if (CountOf(*map, [&](MapNode node) { return room.At(node) > radius; }) == 0) {
    height = HighestThat(*map, [&](MapNode node) { return room.IsFarIn(node, margin + radius); });
    return Status::Ok;
  }
  ElemArray<ToolPosition> positions;
  Owned<LineProjector> projector;
  QX_TRY(proj_CreateLineProjector(probe, positions, projector));
  return GroundInside(margin + radius, *map, room, *projector).FindHighest(height);
}

Status ground_HighestBeside(const Trace &curve, GroundSide side, const SweptGround &swept, Projection &probe,
                            double &height) {
  constexpr double kCellShare = 0.9;  // of the probe's radius, so that a slot as wide as the tool has places in it
  const double radius = probe.tool->radius, cellSize = kCellShare * radius;
  const double from = std::max(swept.from, radius) + radius, to = std::max(swept.to - 2 * radius, from + cellSize);
  Owned<HeightMap> map;
  QX_TRY(DropOver(trace_GetTightBox(curve), to, cellSize, probe, map));
  const SweptPlaces places(curve, side, swept, radius, *map);
  height = HighestThat(*map, [&](MapNode node) { return places.Has(node, from, to); });
  if (height > -DBL_MAX) return Status::Ok;
  height = HighestThat(*map, [&](MapNode node) { return IsLevel(*map, node) && places.Has(node, 2 * radius, to); });
  if (height > -DBL_MAX || !BesideCurve(curve).IsEnclosed(side)) return Status::Ok;
  const Owned<Trace> outline = trace_Copy(curve);
  NestNode area;
  area.boundary = outline.get();
  return ground_HighestInside(area, swept.from, probe, height);
}
