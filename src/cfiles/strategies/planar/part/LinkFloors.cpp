/*
 * Builds flat meshes at the top of the curves, or at a given height, in one of two ways. Areas are
 * put together in a Face, where loops add or take away, and are then cut into trapezoids and
 * triangles; profiles get a strip of triangles along each element instead. In both cases arcs are
 * first stroked into chords, the triangles are turned to face up and gathered in a face set, and
 * FloorOf makes that into a geometry.
 */
#include "cfiles/strategies/planar/part/LinkFloors.h"

#include <boost/polygon/polygon.hpp>

#include "cfiles/base/geometry/PolygonGrid.h"
#include "cfiles/base/geometry/bs.h"
#include "cfiles/mesh/MESHFaceSet.h"
#include "cfiles/passes/levels/LevelCurves.h"
#include "cfiles/trace/TraceMake.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/TraceStroke.h"

namespace {

constexpr double kChordShare = 1.0 / 16;  // of the tolerance

// A level area within a box, made of loops that add to it or take from it.
class Face {
 public:
  Face(const BoundingBox &box, double z) : grid(box, z) {}

  void Add(const Trace &polyline, bool isHole) {
    std::vector<Point> points;
    // Only the points are read, so an arc would shrink to its chord here; curves have to be
    // stroked before they are added.
    for (const TracePoint &point : polyline) points.push_back(grid.PointAt<Point>(point.position));
    area.insert(Polygon(points.begin(), points.end()), isHole);
  }

  void Add(const BoundingBox &box, bool isHole) { Add(*trace_MakeBoxRectangleNode(box)->trace, isHole); }

  // Adds the boundaries of a tree. The outer ones are holes if `areHoles`, their islands are the opposite, and so on.
  void Add(const NestTree &tree, bool areHoles) {
    // If areHoles is true, depth 0 is taken away, depth 1 added, and depth 2 taken away again. If
    // it is false, each of these is the other way round.
    tracenest_ForEachNode(tree,
                          [&](const NestNode &node, int depth) { Add(*node.boundary, areHoles == (depth % 2 == 0)); });
  }

  void AppendTriangles(FaceSet &faces) const {
    std::vector<Polygon> trapezoids;
    area.get_trapezoids(trapezoids);
    for (const Polygon &trapezoid : trapezoids) {
      std::vector<Vec3> corners;
      for (const Point &point : trapezoid) corners.push_back(grid.PlaceOf(point));
      // A trapezoid is convex, so a fan from its first corner fills it: four corners give the
      // triangles 0, 1, 2 and 0, 2, 3.
      for (std::size_t i = 2; i < corners.size(); ++i) AppendFacingUp({corners[0], corners[i - 1], corners[i]}, faces);
    }
  }

  static void AppendFacingUp(Triangle corners, FaceSet &faces) {
    // This is twice the signed area seen from above. If it is negative, swapping two corners turns
    // the triangle up; if it is zero, there is nothing to add.
    const double turn = CrossXY(corners[1] - corners[0], corners[2] - corners[0]);
    if (turn < 0) std::swap(corners[1], corners[2]);
    if (turn != 0) MESHFaceSet_AddCorners(corners, faces);
  }

 private:
  using Point = boost::polygon::point_data<int>;
  using Polygon = boost::polygon::polygon_data<int>;

  PolygonGrid grid;
  boost::polygon::polygon_set_data<int> area;
};

BoundingBox Grown(BoundingBox box, double margin) {
  bbox_Expand(box, {margin, margin, 0});
  return box;
}

Owned<Geom> FloorOf(FaceSet faces) {
  Owned<Mesh> mesh;
  // A face set that gives no mesh ends here as a null floor, which path25_AddToFloor accepts as a
  // part.
  if (MESHFaceSet_CreateMesh("Floor", std::move(faces), mesh) != Status::Ok) return nullptr;
  Owned<Geom> floor = geom_Create(bs_IsMetric(), GeomSource::Built);
  geom_AddMesh(std::move(mesh), *floor);
  return floor;
}

// A level floor. With a frame, it lies around the curves, and reaches that far beyond their box; else it lies inside
// them.
Owned<Geom> FloorAt(double z, std::optional<double> frame, double chordTolerance, const TraceList &curves) {
  TraceList outlines = trace_StrokeArcsCopyList(chordTolerance, curves);
  const BoundingBox box = Grown(trace_GetListBoundingBox(outlines), frame.value_or(0));
  Face face(box, z);
  if (frame) face.Add(box, false);
  face.Add(tah_NestOf(outlines), frame.has_value());
  FaceSet faces;
  face.AppendTriangles(faces);
  return FloorOf(std::move(faces));
}

void AppendBand(const Trace &polyline, double width, FaceSet &faces) {
  const Vec3 up = kAxisZ * trace_GetBoundingBox(polyline).max.z;
  for (const TraceElement &element : trace_Elements(polyline)) {
    const Vec3 from = InXY(element.Start()) + up, to = InXY(element.End()) + up;
    // For an element that runs along +X this points to -Y. With a width of 2, the element from (0,
    // 0) to (10, 0) gets the rectangle down to y = -2, as two triangles.
    const Vec3 right = Cross(UnitOrZero(to - from), kAxisZ) * width;
    Face::AppendFacingUp({from, to + right, to}, faces);
    Face::AppendFacingUp({from, from + right, to + right}, faces);
  }
}

}  // namespace

Owned<Geom> path25_MakePocketLinkFloor(double tolerance, double radius, const TraceList &curves) {
  return FloorAt(trace_GetListBoundingBox(curves).max.z, radius + tolerance, kChordShare * tolerance, curves);
}

Owned<Geom> path25_MakeFacingLinkFloor(double tolerance, double radius, double extension, const TraceList &curves) {
  TraceList outlines = trace_StrokeArcsCopyList(kChordShare * tolerance, curves);
  FaceSet faces;
  // Each region has a face of its own, since its floor lies at its own top and its rim follows its
  // own box.
  for (const NestNode &region : tah_NestOf(outlines)) {
    const BoundingBox box = tracenest_GetNodeBoundingBox(region), rim = Grown(box, radius + std::max(extension, 0.0));
    Face face(rim, box.max.z);
    face.Add(rim, false);
    // With a radius of 5 and an extension of 2, the rim reaches 7 beyond the box and the opening
    // 2, which leaves a frame 5 wide. With a tolerance of 0.01, an extension of 0.02 or less makes
    // no opening.
    if (extension > 2 * tolerance) face.Add(Grown(box, extension), true);
    face.Add(region.children, false);
    face.AppendTriangles(faces);
  }
  return FloorOf(std::move(faces));
}

Owned<Geom> path25_MakeProfileLinkFloor(double tolerance, double radius, const TraceList &curves) {
  FaceSet faces;
  // The lower limit keeps the band from vanishing when the tolerance is very small; a tolerance of
  // 0.016 asks for 0.001.
  const double hair = std::max(kChordShare * tolerance, 10 * kPointTolerance);
  for (const TraceListNode &curve : trace_StrokeArcsCopyList(kChordShare * tolerance, curves)) {
    AppendBand(*curve.trace, trace_IsClosedXY(*curve.trace) ? hair : radius, faces);
  }
  return FloorOf(std::move(faces));
}

Owned<Geom> path25_MakeCarvingLinkFloor(double tolerance, std::optional<double> frame, double top,
                                        const TraceList &curves) {
  return FloorAt(top, frame, kChordShare * tolerance, curves);
}

void path25_AddToFloor(Owned<Geom> part, Geom &floor) {
  if (!part) return;
  for (Owned<Mesh> &mesh : part->meshes) geom_AddMesh(std::move(mesh), floor);
  // The loop has moved the meshes out, so the ring holds only emptied owners by now.
  ring_Clear(part->meshes);
}
