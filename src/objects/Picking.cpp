/*
 * Finds what the user points at by projecting it to the screen, with the chosen pixel as the
 * origin, and measuring there in pixels. HitTest passes over objects by their box, then goes
 * through the elements of a curve or the triangles of a mesh, and PickByRay sorts the hits.
 * PickInRegion works in the camera's frame instead and asks whether whole objects lie inside an
 * outline. The list filters each hand a condition to Those, and PickMotion goes once through the
 * records of a toolpath.
 */
#include "objects/Picking.h"

#include <algorithm>
#include <functional>
#include <map>

#include "cfiles/base/geometry/bs.h"
#include "cfiles/curves/BoxIndex.h"
#include "cfiles/curves/cvArcStroke.h"
#include "cfiles/toolpath/clsmodes.h"
#include "cfiles/trace/TraceMake.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/TraceStroke.h"
#include "cfiles/trace/TraceTransform.h"
#include "cfiles/trace/regions/TraceClassify.h"

namespace {

constexpr double kFilterTolerance = 1e-6;
// The finest tolerance for chords, as a share of an arc's radius: however close the user looks, the chords stay few.
constexpr double kFinestShare = 1e-8;
// Curves whose distances differ by less show in one place, as the edges at both ends of a wall do from above.
constexpr double kSamePixels = 0.1;

// Keeps the objects for which the condition holds, in their order. The list is taken by value, so
// the caller's own stays whole unless it is moved in.
template <class Holds>
ObjectList Those(ObjectList objects, Holds &&holds) {
  std::erase_if(objects, [&](MGraphic *object) { return !holds(*object); });
  return objects;
}

// Fewer than two points make no chord and give HUGE_VAL, which is nearer than nothing.
template <class ToWorldPoint>
double PixelsToPolyline(const PixelRuler &ruler, const ElemArray<Vec3> &points, ToWorldPoint &&toWorld) {
  double least = HUGE_VAL;
  for (int i = 1; i < points.size(); ++i) least = std::min(least, ruler.To(toWorld(points[i - 1]), toWorld(points[i])));
  return least;
}

std::optional<double> HitCurve(const PixelRuler &ruler, const Trace &trace) {
  double least = kHitPixels;
  // The least distance so far is handed on as the reach, so arcs that can't beat it are dismissed
  // without being stroked.
  for (const TraceElement &element : trace_Elements(trace)) least = std::min(least, ruler.To(element, least));
  return least < kHitPixels ? std::optional(least) : std::nullopt;
}

// On which sides of the pixel a point shows. A triangle that is all on one side is not under it.
std::uint8_t SidesOf(const ScreenPoint &p) { return (p.x < 0) | (p.x > 0) << 1 | (p.y < 0) << 2 | (p.y > 0) << 3; }

// Projects each vertex once, then looks for the triangle under the pixel that is nearest to the
// viewer. Greater depths are nearer, hence the minus sign: the result grows with the distance from
// the viewer.
std::optional<double> HitMesh(const PixelRuler &ruler, const Mesh &mesh) {
  std::vector<std::uint8_t> sides;
  sides.reserve(mesh.vertices.size());
  for (const MeshVertex &vertex : mesh.vertices) sides.push_back(SidesOf(ruler.Project(vertex.position)));
  const auto shared = [&](const MeshEdge *edge) {
    return sides[mesh_IndexOf(*edge->vertices[0], mesh)] & sides[mesh_IndexOf(*edge->vertices[1], mesh)];
  };
  std::optional<double> nearest;
  for (const MeshTriangle &triangle : mesh.triangles) {
    // Two edges of a triangle take in all three corners, so the bits left are sides on which the
    // whole triangle lies. With corners at x = 5, 8 and 12 the bit for "right of the pixel" stays,
    // and the triangle is skipped before any depth is worked out.
    if (!triangle.IsLive() || shared(triangle.edges[0]) & shared(triangle.edges[1])) continue;
    const auto [a, b, c] = mesh_GetTriangleVertices(triangle);
    const auto depth =
        DepthAtOrigin(ruler.Project(a->position), ruler.Project(b->position), ruler.Project(c->position));
    if (depth && (!nearest || -*depth < *nearest)) nearest = -*depth;
  }
  return nearest;
}

// A closed region as a camera sees it.
class SeenRegion {
 public:
  SeenRegion(const CViewport &camera, const Trace &closed)
      : frame(camera.GetFrame()), region(closed), tolerance(camera.WorldLengthOfPixels(0.2)), classifier(InFrame()) {}

  // A point on the outline itself counts as inside.
  bool Holds(const Vec3 &point) const { return classifier.Classify(ToLocal(frame, point)) != Containment::Outside; }

  bool Holds(const Mesh &mesh) const {
    // Vertices that no triangle uses may lie anywhere, as they don't show.
    return std::ranges::all_of(
        mesh.vertices, [&](const MeshVertex &vertex) { return Holds(vertex.position) || !mesh_IsVertexUsed(vertex); });
  }

  // Seen at a slant an arc is none, hence the strokes.
  bool Holds(const Trace &curve) const {
    // The points are tested first because that is cheap; only a curve with all of them inside is
    // stroked and compared with the outline between its points.
    return std::ranges::all_of(curve, [&](const TracePoint &point) { return Holds(point.position); }) &&
           trace_IsInsideInFrame(frame, region, *trace_StrokeArcs(tolerance, curve));
  }

 private:
  TraceClassifier InFrame() const {
    // The arcs are stroked before the trace is turned into the frame, so only straight pieces get
    // mapped.
    const Owned<Trace> local = trace_StrokeArcs(tolerance, region);
    trace_TransformByFrame(FrameMapping::ToLocal, frame, *local);
    return TraceClassifier(*local);
  }

  // The order of these members matters: InFrame reads the frame, the region and the tolerance
  // while the classifier is being initialised. The region is only referred to and must outlive
  // this object.
  const CoordFrame frame;
  const Trace &region;
  const double tolerance;
  const TraceClassifier classifier;
};

bool IsAmong(const std::bitset<PickFilter::kColors> &colors, RgbColor color) {
  for (int i = 0; i < PickFilter::kColors; ++i) {
    // Colours are compared by their RGB values, so an object needn't have got its colour from the
    // palette to match.
    if (colors[i] && bs_ColorToRgb(bs_PaletteColor(i)) == color) return true;
  }
  return false;
}

}  // namespace

// Shifting the projection puts the pixel at the origin: from pixel (300, 200), a point shown at
// (303, 204) projects to (3, 4) and is 5 pixels away. The larger of the two scales is kept so that
// MayReach doesn't make a sphere too small.
PixelRuler::PixelRuler(const CViewport &camera, WindowPoint from)
    : project(camera.GetProjection()), pixelsPerUnit(std::max(Length(project.perX), Length(project.perY))) {
  project.eyeX -= from.x;
  project.eyeY -= from.y;
}

double PixelRuler::To(const Vec3 &point) const {
  const ScreenPoint at = project(point);
  return std::sqrt(at.x * at.x + at.y * at.y);
}

double PixelRuler::To(const Vec3 &start, const Vec3 &end) const {
  const ScreenPoint a = project(start), b = project(end);
  const Vec3 from{a.x, a.y, 0}, along{b.x - a.x, b.y - a.y, 0};
  const double squared = Dot(along, along);
  // The foot of the perpendicular is clamped to the segment. From (-3, 4) to (5, 4) the share is
  // 24 / 64 = 0.375, which leads to (0, 4), 4 pixels away. A segment seen end-on has no length,
  // and its start is used instead of dividing by 0.
  return Length(from + along * (squared > 0 ? std::clamp(-Dot(from, along) / squared, 0.0, 1.0) : 0));
}

double PixelRuler::To(const TraceElement &element, double reach) const {
  return element.IsCurved() ? To(trace_FitElement(element), reach) : To(element.Start(), element.End());
}

double PixelRuler::To(const FittedCurve &curve, double reach) const {
  if (curve.straight) return To(curve.start, curve.end);
  // No point of an arc is further from its middle than half the arc's length, so this sphere holds
  // all of it. Beyond the reach, the reach itself is a good enough answer.
  if (!MayReach({curve.PointAt(0.5), curve.Length() / 2}, reach)) return reach;
  ElemArray<Vec3> points;
  // At 10 pixels per unit, 0.05 pixels are 0.005 units. For a radius of 1,000,000 the share of the
  // radius gives 0.01, which is larger and wins.
  const double tolerance = std::max(kArcPixels / pixelsPerUnit, kFinestShare * curve.arc.radius);
  cvArc_StrokeArcToWorld(tolerance, curve.arc, curve.frame, points);
  return PixelsToPolyline(*this, points, std::identity());
}

// Each of u, v and w is twice the signed area opposite one corner, and serves as that corner's
// weight. Corners (-1, -1), (3, -1) and (-1, 3) give 8, 4 and 4; with depths 1, 5 and 9 the result
// is 64 / 16 = 4. Either winding is accepted, and an origin on an edge is inside. A triangle seen
// edge-on has a sum of 0 and gives none.
std::optional<double> DepthAtOrigin(const ScreenPoint &a, const ScreenPoint &b, const ScreenPoint &c) {
  const auto side = [](const ScreenPoint &p, const ScreenPoint &q) { return p.x * q.y - p.y * q.x; };
  const double u = side(b, c), v = side(c, a), w = side(a, b);
  const bool inside = (u >= 0 && v >= 0 && w >= 0) || (u <= 0 && v <= 0 && w <= 0);
  if (!inside || u + v + w == 0) return std::nullopt;
  return (u * a.depth + v * b.depth + w * c.depth) / (u + v + w);
}

std::optional<double> HitTest(const PixelRuler &ruler, const MGraphic &object) {
  if (!object.IsPickable() || !ruler.MayReach(SphereAround(object.GetBoundingBox()), kHitPixels)) return std::nullopt;
  return object.GetTrace() ? HitCurve(ruler, *object.GetTrace()) : HitMesh(ruler, *object.GetMesh());
}

ObjectList PickByRay(const CViewport &camera, WindowPoint pixel, const ObjectList &objects) {
  const PixelRuler ruler(camera, pixel);
  std::multimap<std::pair<double, double>, MGraphic *> byDistance;
  for (MGraphic *object : objects) {
    const std::optional<double> distance = HitTest(ruler, *object);
    if (!distance) continue;
    // Rounding makes curves at 1.18 and 1.23 pixels both rank 12, so that the depth of their box
    // centres decides between them. Surfaces rank by depth in model units, which is why the two
    // kinds can't be sorted together.
    const double rank = object->GetTrace() ? std::round(*distance / kSamePixels) : *distance;
    const double behind = -ruler.Project(bbox_Centre(object->GetBoundingBox())).depth;
    // A multimap keeps objects with equal keys, in the order in which they came.
    byDistance.emplace(std::pair(rank, behind), object);
  }
  ObjectList hit;
  for (const auto &[place, object] : byDistance) hit.push_back(object);
  return hit;
}

ObjectList PickInRegion(const CViewport &camera, const Trace &region, const ObjectList &objects) {
  const SeenRegion seen(camera, region);
  return Those(objects, [&](const MGraphic &object) {
    return object.IsPickable() && (object.GetTrace() ? seen.Holds(*object.GetTrace()) : seen.Holds(*object.GetMesh()));
  });
}

bool MatchesFilter(const PickFilter &filter, const MGraphic &object) {
  return object.IsPickable() && object.GetKindFlags() & filter.typeMask &&
         (!filter.colors || IsAmong(*filter.colors, object.GetDisplayColor()));
}

ObjectList QueryByFilter(const PickFilter &filter, ObjectList objects) {
  return Those(std::move(objects), [&](const MGraphic &object) { return MatchesFilter(filter, object); });
}

namespace {

struct Rim : TraceCircle {
  // Whether the curve lies within it, on its level and beside its middle.
  bool HoldsAsideOfCentre(const Trace &curve) const {
    const double tolerance = bs_GetTolerance(Tolerance::General);
    const auto isWithin = [&](const Vec3 &point) {
      const Vec3 spoke = point - centre;
      // The curve has to stay clear of the rim by the tolerance, so a circle isn't held by itself
      // or by a copy of itself, though it may well be among the curves tested.
      return std::abs(Dot(spoke, normal)) <= tolerance && Length(spoke) <= radius - tolerance;
    };
    // The curve is closed, so the starts of its elements take in the ends as well.
    for (const TraceElement &element : trace_Elements(curve)) {
      if (!isWithin(element.Start()) || !isWithin(trace_ElementMidpoint(element))) return false;
    }
    return Distance(bbox_Centre(trace_GetTightBox(curve)), centre) > tolerance;
  }

  // Whether an upright wall can lead from one to the other.
  bool IsOtherEndOf(const Rim &other) const {
    const double tolerance = bs_GetTolerance(Tolerance::General);
    const Vec3 way = other.centre - centre;
    // What is left of the way without its part along the normal is the sideways offset. Centres
    // (0, 0, 0) and (0, 0, 20) with an upright normal leave 0. A rim passes for itself too, which
    // is how FilterOutPlates drops the plate along with its other end.
    return std::abs(other.radius - radius) <= tolerance && Length(way - normal * Dot(way, normal)) <= tolerance;
  }
};

std::optional<Rim> RimOf(const MGraphic &object) {
  const auto circle = object.GetTrace() ? trace_FindCircle(*object.GetTrace()) : std::nullopt;
  return circle ? std::optional(Rim{*circle}) : std::nullopt;
}

}  // namespace

ObjectList FilterHoles(double minimum, double maximum, ObjectList objects) {
  return Those(std::move(objects), [&](const MGraphic &object) {
    const auto rim = RimOf(object);
    // The limits are widened a little so that a radius equal to either of them passes despite
    // rounding.
    return rim && rim->radius > minimum - kFilterTolerance && rim->radius < maximum + kFilterTolerance;
  });
}

// First finds the circles among the objects that hold a closed curve, then drops these and their
// other ends. The held curves come from the first list, so a curve counts even if it isn't among
// the objects.
ObjectList FilterOutPlates(const ObjectList &curves, ObjectList objects) {
  const ObjectList closed = Those(curves, [](const MGraphic &curve) {
    const Trace *trace = curve.GetTrace();
    return trace && !curve.IsHidden() && ring_Count(*trace) > 1 && trace_IsClosed(*trace);
  });
  std::vector<BoundingBox> boxes;
  // The boxes stand in the same order as the closed curves, since the index hands back positions
  // that are used for both.
  for (const MGraphic *curve : closed) boxes.push_back(curve->GetBoundingBox());
  const BoxIndex index(boxes);
  std::vector<Rim> plates;
  for (const MGraphic *object : objects) {
    const auto rim = RimOf(*object);
    bool holdsOne = false;
    // Returns false at the first curve that is held, to end the search there. If it went on, a
    // later curve could set holdsOne back to false.
    const auto isOutside = [&](int i) { return !(holdsOne = rim->HoldsAsideOfCentre(*closed[i]->GetTrace())); };
    if (rim) index.ForEachOverlap(object->GetBoundingBox(), isOutside);
    if (holdsOne) plates.push_back(*rim);
  }
  return Those(std::move(objects), [&](const MGraphic &object) {
    const auto rim = plates.empty() ? std::nullopt : RimOf(object);
    return !rim || std::ranges::none_of(plates, [&](const Rim &plate) { return rim->IsOtherEndOf(plate); });
  });
}

ObjectList FilterCurvesByPlane(const CoordFrame &frame, ObjectList objects) {
  return Those(std::move(objects), [&](const MGraphic &object) {
    bool planar = false;
    Vec3 normal;
    return object.GetTrace() && trace_IsPlanar(kFilterTolerance, *object.GetTrace(), planar, normal) == Status::Ok &&
           planar && std::abs(std::abs(Dot(normal, frame.axes.z)) - 1) <= kFilterTolerance;
  });
}

std::optional<PickedMotion> PickMotion(const CViewport &camera, WindowPoint pixel, const ClsToolpath &toolpath) {
  constexpr double kReachOfHole = 6;  // in pixels: it is a point among lines that end there
  const PixelRuler ruler(camera, pixel);
  const auto inWorld = [&](const Vec3 &point) { return ToWorld(toolpath.msys, point); };
  ElemArray<Vec3> arc;
  const auto pixelsTo = [&](const ClsMove &move) {
    // The strokes are in the toolpath's own system and are mapped to the world as they are
    // measured. If stroking fails, the straight line between the ends stands in for the arc.
    if (move.arc && cls_StrokeMoveFixed(move, arc) == Status::Ok) return PixelsToPolyline(ruler, arc, inWorld);
    return ruler.To(inWorld(move.from->position()), inWorld(move.to->position()));
  };
  std::optional<PickedMotion> nearest;
  double least = HUGE_VAL;
  ClsModes modes;
  ClsMoveFinder finder;
  int index = -1, lastPosition = 0;
  for (const ClsRecord &record : toolpath.records) {
    ++index;
    modes.Note(record);
    const std::optional<ClsMove> move = finder.Take(record);
    if (!move) continue;
    // The motion starts at the record where the previous one ended. This is updated before any
    // distance is looked at, so that it also moves on past motions that aren't picked.
    const int start = std::exchange(lastPosition, index);
    const Vec3 end = inWorld(record.position());
    // A move without a start gets HUGE_VAL and can't be picked. A hole gets 6 pixels in advance:
    // at 4 pixels it counts as -2 and beats a line that runs right through the pixel.
    const double pixels = !move->from       ? HUGE_VAL
                          : modes.InCycle() ? ruler.To(end, end) - kReachOfHole
                                            : pixelsTo(*move);
    // Only a smaller distance replaces the choice, so the first of equals stays.
    if (pixels < least) nearest = {*move, start};
    least = std::min(least, pixels);
  }
  return nearest;
}
