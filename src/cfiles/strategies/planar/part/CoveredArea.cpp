/*
 * Projects triangles onto the plane and joins what they cover above a height into one region. Each
 * clipped triangle leaves its signed sides in a shared list, and sides that cancel are dropped
 * before Boost.Polygon joins the rest. The loops that come out are simplified, turned the right
 * way and fitted with arcs, then indexed.
 */
#include "cfiles/strategies/planar/part/CoveredArea.h"

#include <boost/polygon/polygon.hpp>

#include "cfiles/base/geometry/PolygonGrid.h"
#include "cfiles/base/geometry/bs.h"
#include "cfiles/trace/TRACEArcFit.h"
#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceMake.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/TraceSimplify.h"
#include "cfiles/trace/regions/TraceClassify.h"

namespace {

// The union of convex figures. Of the sides between them, which cancel each other, it never gets to know.
class Cover {
 public:
  explicit Cover(const BoundingBox &box) : grid(box) {}

  void Add(const std::vector<Vec3> &corners) {
    std::vector<Point> points;
    // Rounding to the grid gives a corner that neighbours share the same whole numbers, so that
    // their common side compares as equal later.
    for (const Vec3 &corner : corners) points.push_back(grid.PointAt<Point>(corner));
    if (points.size() < 3) return;
    const Polygon figure(points.begin(), points.end());
    // With this sign a figure adds to the area whichever way round it runs. Without it, a triangle
    // that runs clockwise would cancel one that runs counterclockwise.
    const int sense = boost::polygon::winding(figure) == boost::polygon::COUNTERCLOCKWISE ? 1 : -1;
    for (std::size_t i = 0; i < points.size(); ++i) {
      const Point &from = points[i], &to = points[(i + 1) % points.size()];
      // Sides are kept from the lesser point to the greater. If two counterclockwise triangles
      // share the side from (0, 0) to (10, 0), one adds 1 and the other -1, which leaves 0. A side
      // whose ends round to one point is left out.
      if (from < to) sides.emplace_back(Side(from, to), sense);
      if (to < from) sides.emplace_back(Side(to, from), -sense);
    }
  }

  CoveredArea Area(double tolerance) {
    std::vector<boost::polygon::polygon_with_holes_data<int>> parts;
    Union().get(parts);
    CoveredArea covered;
    for (const auto &part : parts) {
      // This is summed before small loops are dropped, so the size may count specks that have no
      // outline.
      covered.size += grid.AreaOf(boost::polygon::area(part));
      Append(part.begin(), part.end(), Orientation::CounterClockwise, tolerance, covered.outlines);
      for (auto hole = part.begin_holes(); hole != part.end_holes(); ++hole) {
        Append(hole->begin(), hole->end(), Orientation::Clockwise, tolerance, covered.outlines);
      }
    }
    covered.index = CurveIndex(covered.outlines);
    return covered;
  }

 private:
  using Point = boost::polygon::point_data<int>;
  using Polygon = boost::polygon::polygon_data<int>;
  using Side = std::pair<Point, Point>;

  boost::polygon::polygon_set_data<int> Union() {
    boost::polygon::polygon_set_data<int> area;
    std::ranges::sort(sides);
    for (auto first = sides.begin(); first != sides.end();) {
      const Side side = first->first;
      int count = 0;
      for (; first != sides.end() && first->first == side; ++first) count += first->second;
      const bool isUpright = side.first.x() == side.second.x();  // which the library counts the other way
      if (count != 0) area.insert({side, isUpright ? -count : count});
    }
    return area;
  }

  template <class Iterator>
  void Append(Iterator first, Iterator last, Orientation wanted, double tolerance, TraceList &outlines) const {
    std::vector<Vec3> points;
    for (; first != last; ++first) points.push_back(grid.PlaceOf(*first));
    if (points.size() < 3) return;
    if (points.front() != points.back()) points.push_back(points.front());
    Owned<Trace> outline = trace_MakePolyline(points);
    double size = 0;
    trace_Simplify(tolerance / 8, *outline);
    // With a tolerance of 0.01, a loop of less than 0.0001 is dropped, such as a crack 0.001 wide
    // and 0.05 long.
    if (trace_GetArea(*outline, size) != Status::Ok || std::abs(size) < Square(tolerance)) return;
    if (trace_GetOrientation(*outline) != wanted) ring_Reverse(*outline);
    TRACEArcFit_FitTrace({std::max(tolerance / 8, bs_GetTolerance(Tolerance::General) / 2)}, *outline);
    trace_AppendToList(std::move(outline), outlines);
  }

  const PolygonGrid grid;
  std::vector<std::pair<Side, int>> sides;  // with how often the area lies on their left, less on their right
};

}  // namespace

CoveredArea path25_AreaAbove(double height, const std::vector<Triangle> &triangles, double tolerance) {
  BoundingBox box;
  for (const Triangle &corners : triangles) box = bbox_Union(box, tri_Box(corners));
  Cover cover(box);
  for (const Triangle &corners : triangles) cover.Add(tri_Above(height, corners));
  return cover.Area(tolerance);
}

bool path25_IsInRegion(const Vec3 &point, const TraceList &region) {
  const auto isAround = [&](const TraceListNode &border) {
    return trace_ClassifyPoint(point, *border.trace) == Containment::Inside;
  };
  // A point in a hole is inside two outlines, so it is out; on an island in that hole it is inside
  // three, so it is in.
  return std::ranges::count_if(region, isAround) % 2 == 1;
}
