/*
 * Builds trimmed faces and judges a mesh by comparing it with the face itself. ExactFace cuts the
 * loops into short segments, held in step in the parameter plane and in space. FaultOfFacets asks
 * first whether the mesh is sound in itself, then samples the face against the mesh and the mesh
 * against the face, and last looks for open edges away from the border. The first fault ends the
 * search.
 */
#include "cfiles/nurbs/faces.h"

#include "cfiles/base/text/text.h"
#include "cfiles/curves/cv.h"
#include "cfiles/mesh/facts.h"
#include "cfiles/mesh/shapes.h"
#include "cfiles/nurbs/NlibProject.h"
#include "kits/nlib/splines.h"

namespace {

constexpr int kSampleCount = 300;
constexpr double kAllowedTolerances = 1.5;

using Segment = std::pair<Vec3, Vec3>;

// The face as many short segments of its loops.
class ExactFace {
 public:
  // Takes one edge per loop, as FaceOf makes them, and keeps a reference to the surface, so the
  // face must outlive it. The border is sorted out after the last AddLoop, since IsOnSeam asks
  // Contains, which needs the segments of all loops.
  ExactFace(const NurbsFace &face, double tolerance) : surface(face.surface.surface), fine(tolerance / 50) {
    const auto [low, high] = U_surpar(surface);
    if (face.untrimmed) AddLoop(PolygonCurve({low, {high.x, low.y}, high, {low.x, high.y}}));
    for (const TrimLoop &loop : face.loops) AddLoop(loop.edges.front().curve.curve);
    for (std::size_t i = 0; i < sides.size(); ++i) {
      const bool isPole = Distance(sides[i].first, sides[i].second) < kTouchTolerance;
      if (!isPole && !IsOnSeam(Midpoint(places[i].first, places[i].second))) border.push_back(sides[i]);
    }
  }

  // Counts the segments that a ray towards greater x crosses; an odd number means inside.
  // Comparing both ends with > counts a corner once where the loop passes through the ray, and
  // skips level segments, which would divide by zero.
  bool Contains(const Vec3 &place) const {
    bool inside = false;
    for (const auto &[a, b] : places) {
      if ((a.y > place.y) != (b.y > place.y) && Lerp(a, b, (place.y - a.y) / (b.y - a.y)).x > place.x) inside = !inside;
    }
    return inside;
  }

  const NlibSurface &surface;
  std::vector<Segment> places, sides, border;  // in the parameter plane; in space; the same without seams

 private:
  void AddLoop(const NlibCurve &loop) {
    constexpr int kSteps = 8;
    const std::vector<double> &knots = loop.knots.values;
    // Knots from index degree to PointCount bound the curve's range, and repeated knots give no
    // span. A span is cut into 8 steps, which AddSpan halves at least 3 times: 64 segments or
    // more.
    for (int i = loop.knots.degree; i < loop.knots.PointCount(); ++i) {
      const auto at = [&](double step) { return std::lerp(knots[i], knots[i + 1], step / kSteps); };
      for (int step = 0; step < kSteps && knots[i] < knots[i + 1]; ++step) AddSpan(loop, at(step), at(step + 1), 3);
    }
  }

  // Halves until the middle on the surface lies within fine of the chord's middle. The forced
  // halvings guard against a curve that happens to meet its chord there, as an S does.
  void AddSpan(const NlibCurve &loop, double t0, double t1, int leastHalvings) {
    const Vec3 a = nlib_PointAt(loop, t0), b = nlib_PointAt(loop, t1), middle = nlib_PointAt(loop, (t0 + t1) / 2);
    const Segment side{nlib_PointAt(surface, a), nlib_PointAt(surface, b)};
    if (leastHalvings > 0 || Distance(nlib_PointAt(surface, middle), Midpoint(side.first, side.second)) > fine) {
      AddSpan(loop, t0, (t0 + t1) / 2, leastHalvings - 1);
      return AddSpan(loop, (t0 + t1) / 2, t1, leastHalvings - 1);
    }
    places.emplace_back(a, b);
    sides.push_back(side);
  }

  // With the face on both sides.
  bool IsOnSeam(const Vec3 &place) const {
    const auto [low, high] = U_surpar(surface);
    // The seam is no border where the face goes on at both ends of the range, which is tried a
    // millionth of the range inside. Where the face lies on one side alone, the edge is real.
    const Vec3 first = Lerp(low, high, 1e-6), last = Lerp(high, low, 1e-6);
    if (closedInU && (place.x == low.x || place.x == high.x))
      return Contains({first.x, place.y}) && Contains({last.x, place.y});
    return closedInV && (place.y == low.y || place.y == high.y) && Contains({place.x, first.y}) &&
           Contains({place.x, last.y});
  }

  const double fine;
  const bool closedInU = U_issurc(surface, kAlongU), closedInV = U_issurc(surface, kAlongV);
};

bool IsNear(const Vec3 &point, const std::vector<Segment> &segments, double reach) {
  return std::ranges::any_of(segments, [&](const Segment &segment) {
    return cv_ClosestPointOnSegment(point, segment.first, segment.second).distance <= reach;
  });
}

template <class T>
const T &AnyOf(Random &random, const std::vector<T> &all) {
  return all[random.Int(0, int(all.size()) - 1)];
}

std::string Fault(const char *what, const Vec3 &point) {
  return text_Format("%s at %g %g %g", what, point.x, point.y, point.z);
}

std::string FaceAwayFromMesh(Random &random, const ExactFace &face, const Soup &soup, double reach) {
  std::vector<BoundingBox> boxes;
  for (const Triangle &triangle : soup) boxes.push_back(tri_Box(triangle));
  const BoxIndex index(boxes);
  const auto [low, high] = U_surpar(face.surface);
  for (int i = 0; i < 3 * kSampleCount; ++i) {
    const bool onLoop = i < kSampleCount;
    const Vec3 place =
        onLoop ? AnyOf(random, face.places).first : Vec3{random.Real(low.x, high.x), random.Real(low.y, high.y)};
    if (!onLoop && !face.Contains(place)) continue;
    const Vec3 point = nlib_PointAt(face.surface, place);
    BoundingBox around{point, point};
    bbox_ExpandBy(around, reach);
    bool near = false;
    index.ForEachOverlap(around, [&](int found) {
      const Triangle &c = soup[found];
      // near is overwritten for each triangle found, so the search has to stop at the first hit;
      // otherwise a later triangle could undo it.
      near = tri_ClosestPointTo(c, UnitOrZero(Cross(c[1] - c[0], c[2] - c[0])), point).distance <= reach;
      return !near;
    });
    if (!near) return Fault("the mesh is far from the face", point);
  }
  return "";
}

// The projection only proposes a point of the face; the distance to it is measured here.
std::string MeshAwayFromFace(Random &random, const ExactFace &face, const Soup &soup, double reach) {
  FaceFacets facets;
  if (NlibInterface_BuildFaceFacets(reach, face.surface, facets) != Status::Ok) return "the surface has no facets";
  for (int i = 0; i < kSampleCount; ++i) {
    const Triangle &one = AnyOf(random, soup), &other = AnyOf(random, soup);
    const Triangle &c = tri_Area(one) > tri_Area(other) ? one : other;
    const Vec3 point = Lerp(Lerp(c[0], c[1], random.Real(0, 1)), c[2], random.Real(0, 0.7));
    const Vec3 place = NlibInterface_ProjectPointToFace(point, facets);
    const bool overFace = face.Contains(place) && Distance(nlib_PointAt(face.surface, place), point) <= reach;
    // A triangle may overhang a curved border a little, so points near the loops pass as well.
    if (!overFace && !IsNear(point, face.sides, reach)) return Fault("a triangle is far from the face", point);
  }
  return "";
}

std::string Crack(const ExactFace &face, const Mesh &mesh, double reach) {
  for (const MeshEdge &edge : mesh.edges) {
    const Vec3 middle = Midpoint(edge.Start(), edge.End());
    if (!edge.triangles[1] && !IsNear(middle, face.border, reach)) return Fault("a crack", middle);
  }
  return "";
}

}  // namespace

Owned<NurbsFace> FaceOf(NlibSurface surface, std::vector<NlibCurve> loops) {
  Owned<NurbsFace> face = NlibInterface_CreateFace();
  const BoundingBox range = U_surpar(surface);
  face->untrimmed = loops.empty();
  face->surface.surface = std::move(surface);
  for (NlibCurve &loop : loops) {
    N_cursca(loop, bbox_Size(range));
    // Points are stored multiplied by their weight, so the shift must be too: with weight 0.5 and
    // a minimum of 10, a stored 1 (at 2) becomes 6 (at 12).
    for (NlibPoint &point : loop.points) point.weighted += range.min * point.weight;
    face->loops.emplace_back().edges.push_back({{std::move(loop)}});
  }
  return face;
}

Owned<NurbsFace> PlateWithHoles(Random &random, int holeCount) {
  // For 100 holes the plate is 100 wide and share is 0.02, which is an area of 100 per hole,
  // whatever the count. Centres keep 2 radii from the edge and 2.1 from each other, so the holes
  // touch neither.
  constexpr double kRadius = 2, kPitch = 10;
  const double size = kPitch * std::sqrt(holeCount), share = kRadius / size;
  std::vector<NlibCurve> loops{PolygonCurve({{0, 0}, {1, 0}, {1, 1}, {0, 1}})};
  std::vector<Vec3> centres;
  while (std::ssize(centres) < holeCount) {
    const Vec3 centre{random.Real(2 * share, 1 - 2 * share), random.Real(2 * share, 1 - 2 * share)};
    if (std::ranges::any_of(centres, [&](const Vec3 &other) { return Distance(centre, other) < 2.1 * share; }))
      continue;
    centres.push_back(centre);
    loops.push_back(ArcCurve(centre, share));
  }
  const NlibKnots knots{1, {0, 0, 1, 1}};
  return FaceOf({knots, knots, {{{0, 0}}, {{0, size}}, {{size, 0}}, {{size, size}}}}, std::move(loops));
}

std::string FaultOfFacets(Random &random, const NurbsFace &face, const Mesh &mesh, double tolerance) {
  const ExactFace exact(face, tolerance);
  const Soup soup = SoupOf(mesh);
  const double reach = kAllowedTolerances * tolerance;
  std::string fault = FaultOf(mesh);
  if (fault.empty() && FactsOf(mesh).flippedEdges > 0) fault = "neighbours face different ways";
  // With no triangles the first sample already fails here, before MeshAwayFromFace would draw from
  // an empty list.
  if (fault.empty()) fault = FaceAwayFromMesh(random, exact, soup, reach);
  if (fault.empty()) fault = MeshAwayFromFace(random, exact, soup, reach);
  return fault.empty() ? Crack(exact, mesh, reach) : fault;
}
