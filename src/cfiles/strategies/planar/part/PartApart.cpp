#include "cfiles/strategies/planar/part/PartApart.h"

#include <map>
#include <queue>

#include "cfiles/base/geometry/bs.h"
#include "cfiles/contact/stock/GBUFFSCAN.h"
#include "cfiles/passes/leads/CurveIndex.h"
#include "cfiles/passes/levels/LevelCurves.h"
#include "cfiles/strategies/planar/part/PartWithinReach.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/TraceStroke.h"

namespace {

constexpr double kCellsInRadius = 24, kNearInRadii = 0.25, kUsualNodes = 250'000, kMostNodes = 4'000'000;
constexpr float kAll = FLT_MAX;

// The part from above. What lies below the map's lowest height counts as nothing, but the part may go on there.
struct PartMap {
  HeightMap map;
  std::vector<bool> isPart;
};

// What a closed curve holds, asked for places side by side: most are nearer to the last that was looked up than that is
// to the curve.
class Enclosed {
 public:
  Enclosed(const Trace &curve, double borderWidth)
      : classifier(curve, borderWidth), index({&curve}), border(borderWidth) {}

  bool Holds(const Vec3 &place) {
    const Vec3 way = place - lookedUp;
    if (DotXY(way, way) >= Square(sameWithin)) {
      lookedUp = place;
      sameWithin = std::max(index.NearestTo(place).distance - border - kPointTolerance, 0.0);
      isInside = classifier.Classify(place) == Containment::Inside;
    }
    return isInside;
  }

 private:
  const TraceClassifier classifier;
  const CurveIndex index;
  const double border;
  Vec3 lookedUp;
  double sameWithin = 0;
  bool isInside = false;
};

// The part from above, and up to which height each place hangs together with a curve: one gets there from the curve
// without going lower.
class Land {
 public:
  Land(const PartMap &partMap, double heightTolerance)
      : map(partMap.map), isPart(partMap.isPart), tolerance(heightTolerance), joined(map.heights.size(), -kAll) {}

  struct Side {
    double drawnAt, lowestLevel;  // of the curve
    CutBeside cut;
    double near;   // the ground there is that beside the curve
    double far;    // the same where that is still on a slope
    double reach;  // of the operation
  };

  struct Found {
    double ground;      // the height of most of it, on the side that is cut
    bool sparesLowTop;  // CurveFacts
  };

  // Join the curves round a pocket before the pocket, and open curves last.
  Found Join(const Trace &curve, const Side &side) {
    const Owned<Trace> chords = trace_StrokeArcs(tolerance, curve);
    highestCurve = std::max(highestCurve, side.drawnAt);
    BoundingBox box = trace_GetTightBox(curve);
    bbox_ExpandBy(box, side.reach);
    Enclosed area(curve, 2 * tolerance);  // a round wall may have chords
    const bool cutsInside = (trace_GetOrientation(curve) == Orientation::CounterClockwise) == side.cut.onLeft;
    const bool isClosed = trace_IsClosedXY(curve), isPocket = isClosed && cutsInside && !side.cut.goesOver;
    if (isPocket) ForgetInside(box, area);
    if (!side.cut.goesOver) {
      for (const TraceElement &element : trace_Elements(*chords)) JoinOwnWall(element.Start(), element.End(), side);
    }
    const auto [ground, isOnPart] = GroundBeside(*chords, side);
    // Down to the ground, what stands on that isn't meant either.
    const bool endsOnGround = std::abs(ground - side.lowestLevel) <= 2 * tolerance;
    const bool isMeant = !isOnPart && !endsOnGround;
    // What is lower, or beyond the wall of its pocket, is for other curves to tell.
    const double lowest = side.lowestLevel - 2 * tolerance;
    std::optional<Enclosed> around;
    if (side.cut.pocket) around.emplace(*side.cut.pocket, 2 * tolerance);
    std::vector<bool> standing;
    if (isMeant && isClosed) standing = StandingOnGround(FindCutArea(box, cutsInside, area), side.lowestLevel);
    bool sparesLowTop = false;
    ForEachNodeIn(box, [&](MapNode node) {
      const std::size_t index = map.IndexOf(node);
      if (map.heights[index] < lowest || joined[index] >= map.heights[index]) return;
      const bool isInside = isClosed && area.Holds(map.Point(node));
      if (isPocket ? !isInside : around && !around->Holds(map.Point(node))) return;
      const bool isCut = !isClosed || isInside == cutsInside, isBossItself = isInside && !cutsInside;
      const bool isSpared = isMeant && isClosed && standing[index];
      sparesLowTop = sparesLowTop || (isSpared && map.heights[index] <= side.drawnAt + tolerance && IsTop(index));
      JoinUpTo(isSpared ? side.lowestLevel : (isCut && isMeant) || isBossItself ? kAll : ground, index);
    });
    return {ground, sparesLowTop};
  }

  void Spread() {
    std::priority_queue<std::pair<float, std::size_t>> open;
    for (std::size_t i = 0; i < joined.size(); ++i) {
      bool spreads = false;
      ForEachBeside(
          i, [&](std::size_t next) { spreads = spreads || joined[next] < std::min(joined[i], map.heights[next]); });
      if (spreads) open.emplace(joined[i], i);
    }
    while (!open.empty()) {
      const auto [height, index] = open.top();
      open.pop();
      if (height < joined[index]) continue;
      ForEachBeside(index, [&](std::size_t next) {
        const bool isBehindWall = IsOverCurves(index) && !IsOverCurves(next);
        if (!isBehindWall && JoinUpTo(height, next)) open.emplace(joined[next], next);
      });
    }
  }

  // The height above which a triangle of the part stands apart. None if all of it hangs together with a curve.
  std::optional<double> ApartFrom(const Triangle &corners) const {
    const std::size_t node = NodeOf(corners);
    if (HangsTogether(node)) return std::nullopt;
    return joined[node];
  }

 private:
  // Forgets what the curves round a pocket have said of its inside.
  void ForgetInside(const BoundingBox &box, Enclosed &area) {
    ForEachNodeIn(box, [&](MapNode node) {
      float &height = joined[map.IndexOf(node)];
      if (height > -kAll && area.Holds(map.Point(node))) height = -kAll;
    });
  }

  bool IsTop(std::size_t node) const {
    bool isTop = true;
    ForEachBeside(node, [&](std::size_t next) { isTop = isTop && map.heights[next] <= map.heights[node]; });
    return isTop;
  }

  using Nodes = std::vector<std::size_t>;

  // Takes a node, and all that hangs together with it, out of those that are left. Only nodes that belong count.
  template <class Belongs>
  Nodes TakePatch(std::size_t from, Belongs &&belongs, std::vector<bool> &left) const {
    Nodes patch;
    const auto take = [&](std::size_t node) {
      if (!left[node] || !belongs(node)) return;
      left[node] = false;
      patch.push_back(node);
    };
    take(from);
    for (std::size_t i = 0; i < patch.size(); ++i) ForEachBeside(patch[i], take);
    return patch;
  }

  // Takes the ground that one reaches from a curve, and gives the number of its nodes on the part.
  template <class IsGround>
  std::size_t TakeGround(const Nodes &atCurve, IsGround &&isGround, std::vector<bool> &left) const {
    std::size_t count = 0;
    for (const std::size_t node : atCurve) {
      const Nodes patch = TakePatch(node, isGround, left);
      count += std::ranges::count_if(patch, [&](std::size_t place) { return isPart[place]; });
    }
    return count;
  }

  // The side of a closed curve that is cut.
  struct CutArea {
    std::vector<bool> holds;
    Nodes nodes, atCurve;
  };

  CutArea FindCutArea(const BoundingBox &box, bool cutsInside, Enclosed &area) const {
    CutArea found{std::vector<bool>(map.heights.size())};
    std::vector<bool> isBehind(map.heights.size());
    ForEachNodeIn(box, [&](MapNode node) {
      const std::size_t index = map.IndexOf(node);
      const bool isCut = area.Holds(map.Point(node)) == cutsInside;
      (isCut ? found.holds : isBehind)[index] = true;
      if (isCut) found.nodes.push_back(index);
    });
    std::ranges::copy_if(found.nodes, std::back_inserter(found.atCurve), [&](std::size_t node) {
      bool isAtCurve = false;
      ForEachBeside(node, [&](std::size_t next) { isAtCurve = isAtCurve || isBehind[next]; });
      return isAtCurve;
    });
    return found;
  }

  // Finds what stands on lower ground of the part. The ground is what one reaches from the curve without getting above
  // the last level. What hardly rises above that, or is much larger than the ground, doesn't stand there: it is a face
  // that is to be cut, and the ground its chamfer, flange or feet.
  std::vector<bool> StandingOnGround(const CutArea &cut, double lastLevel) const {
    const double leastRise = bs_IsMetric() ? 0.5 : 0.02;
    std::vector<bool> standing(map.heights.size());
    // The cut may also end a little below the ground.
    for (const double above : {2 * tolerance, leastRise}) {
      MarkStanding(cut, lastLevel + above, lastLevel + leastRise, standing);
    }
    return standing;
  }

  void MarkStanding(const CutArea &cut, double highestGround, double leastTop, std::vector<bool> &standing) const {
    constexpr double kLeastGround = 0.25;  // of what stands on it
    const auto isGround = [&](std::size_t node) { return map.heights[node] <= highestGround; };
    const auto isTop = [&](std::size_t node) { return map.heights[node] > leastTop; };
    std::vector<bool> left = cut.holds;
    const std::size_t ground = TakeGround(cut.atCurve, isGround, left);
    for (const std::size_t node : cut.nodes) {
      const Nodes patch = TakePatch(node, std::not_fn(isGround), left);
      if (ground <= kLeastGround * patch.size() || std::ranges::none_of(patch, isTop)) continue;
      for (const std::size_t place : patch) standing[place] = true;
    }
  }

  // Joins what stands on a curve to the curve, and what stands near it on the side that is not cut, where its wall may
  // slope.
  void JoinOwnWall(const Vec3 &from, const Vec3 &to, const Side &side) {
    const Vec3 along = UnitOrZero(InXY(to - from)), toCut = Cross(kAxisZ, along) * (side.cut.onLeft ? 1 : -1);
    const double length = LengthXY(to - from), slack = map.cellSize;
    GBUFFSCAN_ForEachNodeNear(from, to, side.near, map, [&](std::size_t node, double distance) {
      const Vec3 place = InXY(map.Point(NodeAt(node)) - from);
      const double way = Dot(place, along);
      const bool isBehind = Dot(place, toCut) <= 0 && way >= -slack && way <= length + slack;
      if (isBehind || distance <= map.cellSize) JoinUpTo(kAll, node);
    });
  }

  // With a curve.
  bool HangsTogether(std::size_t node) const { return map.heights[node] - joined[node] <= 2 * tolerance; }

  // No tool cuts such a wall, so nothing hangs together over it.
  bool IsOverCurves(std::size_t node) const { return map.heights[node] > highestCurve + tolerance; }

  MapNode NodeAt(std::size_t index) const {
    return {static_cast<int>(index / map.ny), static_cast<int>(index % map.ny)};
  }

  bool JoinUpTo(float height, std::size_t node) {
    const float most = std::min(height, map.heights[node]);
    if (most <= joined[node]) return false;
    joined[node] = most;
    return true;
  }

  template <class Visit>
  void ForEachBeside(std::size_t node, Visit &&visit) const {
    const auto [i, j] = NodeAt(node);
    for (const MapNode next : {MapNode{i - 1, j}, {i + 1, j}, {i, j - 1}, {i, j + 1}}) {
      if (next.i >= 0 && next.j >= 0 && next.i < map.nx && next.j < map.ny) visit(map.IndexOf(next));
    }
  }

  template <class Visit>
  void ForEachNodeIn(const BoundingBox &box, Visit &&visit) const {
    const NodeSpan columns = GBUFFSCAN_NodeSpan(0, map, box.min, box.max);
    const NodeSpan rows = GBUFFSCAN_NodeSpan(1, map, box.min, box.max);
    for (int i = columns.first; i <= columns.last; ++i) {
      for (int j = rows.first; j <= rows.last; ++j) visit(MapNode{i, j});
    }
  }

  MapNode NearestTo(const Vec3 &place) const {
    const auto index = [&](double distance, int count) {
      return static_cast<int>(std::clamp(std::round(distance / map.cellSize), 0.0, count - 1.0));
    };
    return {index(place.x - map.X(0), map.nx), index(place.y - map.Y(0), map.ny)};
  }

  struct Ground {
    float height;
    bool isOnPart;  // or the curve is drawn off that
  };

  // The ground beside a curve, on the side that is cut, as it is along most of the curve.
  Ground GroundBeside(const Trace &chords, const Side &side) const {
    std::vector<float> grounds;
    std::size_t onPart = 0;
    for (const TraceElement &element : trace_Elements(chords)) {
      const Vec3 way = InXY(element.End() - element.Start());
      const Vec3 aside = UnitOrZero(Cross(kAxisZ, way)) * (side.cut.onLeft ? side.near : -side.near);
      const double steps = std::ceil(Length(way) / map.cellSize);
      for (int i = 0; i < steps; ++i) {
        const Vec3 place = Lerp(element.Start(), element.End(), (i + 0.5) / steps);
        const auto heightAt = [&](double distance) { return map.Height(NearestTo(place + aside * distance)); };
        const auto lowestFrom = [&](double first) {
          return std::min({heightAt(first), heightAt(2 * first), heightAt(4 * first)});
        };
        grounds.push_back(lowestFrom(1));
        const bool isOnSlope = !side.cut.goesOver && heightAt(4) < heightAt(2) - tolerance;
        if (isOnSlope) grounds.back() = std::min(grounds.back(), lowestFrom(side.far / side.near));
        const bool isAtWall = heightAt(-1) > grounds.back() + tolerance;
        onPart += isAtWall || heightAt(1) >= side.drawnAt - tolerance;
      }
    }
    if (grounds.empty()) return {kAll, false};
    // Where a taller wall stands, nothing is cut, and what the tool may cut elsewhere is no higher for it.
    const auto isWall = [&](float ground) { return ground > side.drawnAt + tolerance; };
    const std::size_t places = grounds.size();
    if (!std::ranges::all_of(grounds, isWall)) std::erase_if(grounds, isWall);
    const auto middle = grounds.begin() + std::ssize(grounds) / 2;
    std::ranges::nth_element(grounds, middle);
    return {*middle, 2 * onPart > places};
  }

  // The node that shows whether a triangle hangs together with a curve: on level ground a node on the triangle, else
  // the highest node at the triangle's top.
  std::size_t NodeOf(const Triangle &corners) const {
    const BoundingBox box = tri_Box(corners);
    const auto heightOf = [&](MapNode node) { return map.Height(node); };
    if (box.max.z - box.min.z > tolerance) {
      return BestNear(*std::ranges::max_element(corners, {}, &Vec3::z), heightOf);
    }
    if (const std::optional<std::size_t> found = NodeOn(corners, box)) return *found;
    return BestNear(bbox_Centre(box), [&](MapNode node) { return -std::abs(map.Height(node) - box.max.z); });
  }

  // A node on a level triangle; none if it lies between the nodes. Best is one that hangs together with a curve: under
  // a wall that is a body of its own the triangle may go on to other ground. Goes line by line, for the box round a
  // long triangle may have millions of nodes.
  std::optional<std::size_t> NodeOn(const Triangle &level, const BoundingBox &box) const {
    std::optional<std::size_t> apart;
    const NodeSpan columns = GBUFFSCAN_NodeSpan(0, map, box.min, box.max);
    for (int i = columns.first; i <= columns.last; ++i) {
      const auto line = GBUFFSCAN_CrossTriangle(level, {map.X(i), map.Y(0)}, {map.X(i), map.Y(map.ny - 1)});
      const NodeSpan rows = line ? GBUFFSCAN_NodeSpan(1, map, line->lowestPoint, line->highestPoint) : NodeSpan{};
      for (int j = rows.first; j <= rows.last; ++j) {
        const bool isOnIt = std::abs(map.Height({i, j}) - box.max.z) <= tolerance;
        if (!isOnIt || !tri_ContainsPointXY(map.Point({i, j}), level)) continue;
        const std::size_t node = map.IndexOf({i, j});
        if (HangsTogether(node)) return node;
        if (!apart) apart = node;
      }
    }
    return apart;
  }

  template <class Rate>
  std::size_t BestNear(const Vec3 &place, Rate &&rate) const {
    MapNode best = NearestTo(place);
    BoundingBox box{map.Point(best), map.Point(best)};
    bbox_ExpandBy(box, map.cellSize);
    ForEachNodeIn(box, [&](MapNode node) {
      if (rate(node) > rate(best)) best = node;
    });
    return map.IndexOf(best);
  }

  const HeightMap &map;
  const std::vector<bool> &isPart;
  const double tolerance;
  double highestCurve = -DBL_MAX;
  std::vector<float> joined;
};

double UsualCell(const PlanarRun &run) {
  return std::max(run.radius / kCellsInRadius, GBUFF_FinestCell(kUsualNodes, path25_AreaInReach(run)));
}

// The cell of the map. Unless the map would get too large, it is small enough for thin ribs and pins: these stand
// beside a wide mill and on a large plate, too.
double CellFor(const PlanarRun &run) {
  const double widest = bs_IsMetric() ? 1 : 0.04;
  return std::min(UsualCell(run), std::max(widest, GBUFF_FinestCell(kMostNodes, path25_AreaInReach(run))));
}

std::vector<const Trace *> FromLargest(const TraceList &curves) {
  std::vector<const Trace *> sorted = trace_TracesOf(curves);
  const auto areaOf = [](const Trace *curve) {
    double area = 0;
    (void)trace_GetArea(*curve, area);  // open curves have none
    return area;
  };
  std::ranges::stable_sort(sorted, std::greater(), areaOf);
  return sorted;
}

double NearFor(double cell, const PlanarRun &run) { return std::max(run.radius * kNearInRadii, 1.5 * cell); }

// Maps the part's upper side down to a height.
Status MapAbove(double lowest, const PlanarRun &run, PartMap &partMap) {
  const Geom &part = *run.job.part;
  BoundingBox box = path25_AreaInReach(run);
  const double cell = CellFor(run);
  std::tie(box.min.z, box.max.z) = std::pair(std::max(lowest, part.box.min.z), part.box.max.z);
  const double nothing = box.min.z - cell, belowPart = part.box.min.z - cell;
  HeightMap &map = partMap.map;
  QX_TRY(GBUFF_Build(kMapHeights, &part, nullptr, GBUFF_BoxFromBounds(box), belowPart, cell, run.tolerance, map));
  for (float &height : map.heights) {
    partMap.isPart.push_back(height > static_cast<float>(belowPart));
    if (!partMap.isPart.back() || height < lowest) height = static_cast<float>(nothing);
  }
  map.baseZ = nothing;
  return Status::Ok;
}

}  // namespace

Status path25_FindPartApart(const std::function<CutBeside(const Trace &)> &cutBeside, PlanarRun &run,
                            std::vector<Triangle> &apart) {
  const double lowest = path25_LowestLevel(run) - 2 * run.tolerance;  // with the floor there
  if (!run.job.part || !(run.job.part->box.max.z > lowest)) return Status::Ok;
  PartMap partMap;
  QX_TRY(MapAbove(lowest, run, partMap));
  const HeightMap &map = partMap.map;
  if (std::ranges::max(map.heights) <= static_cast<float>(map.baseZ)) return Status::Ok;
  const double near = NearFor(map.cellSize, run), far = NearFor(UsualCell(run), run), reach = path25_ReachOf(run);
  Land land(partMap, run.tolerance);
  for (const Trace *curve : FromLargest(run.curves)) {
    const double drawnAt = run.DrawnAt(*curve), lowestLevel = path25_LowestLevelBelow(drawnAt, run);
    const Land::Found found = land.Join(*curve, {drawnAt, lowestLevel, cutBeside(*curve), near, far, reach});
    CurveFacts &facts = run.facts[curve];
    facts.groundBeside = found.ground;
    facts.sparesLowTop = found.sparesLowTop;
  }
  land.Spread();
  path25_ForEachTriangleAbove(lowest, run, [&](const Triangle &corners) {
    if (!(tri_TwiceAreaXY(corners[0], corners[1], corners[2]) > 0)) return;
    const std::optional<double> from = land.ApartFrom(corners);
    if (from) path25_ForEachPieceAbove(*from, corners, [&](const Triangle &piece) { apart.push_back(piece); });
  });
  return Status::Ok;
}

Status path25_FindPartApartInAreas(AreaCut cut, PlanarRun &run, std::vector<Triangle> &apart) {
  std::map<const Trace *, CutBeside> besides;
  tracenest_ForEachNode(tah_NestOf(run.curves), [&](const NestNode &node, int depth) {
    const bool cutsInside = (depth % 2 == 0) == (cut != AreaCut::Outside);
    const bool isLeftInside = trace_GetOrientation(*node.boundary) == Orientation::CounterClockwise;
    CutBeside &beside = besides[node.boundary];
    beside.onLeft = isLeftInside == cutsInside;
    beside.goesOver = cutsInside && cut == AreaCut::OverEdges;
    if (!cutsInside || beside.goesOver) return;
    for (const NestNode &island : node.children) besides[island.boundary].pocket = node.boundary;
  });
  return path25_FindPartApart([&](const Trace &curve) { return besides[&curve]; }, run, apart);
}
