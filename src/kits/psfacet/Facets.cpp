/*
 * Meshes a whole body into one set of triangles whose faces meet at shared edge points, or refuses
 * it. Each try starts afresh with its own mesher: the loops of a face become chains of points,
 * which are laid into the plane of a FaceMap, cut and refined there, and the triangles come back
 * wound to face outwards. A solid must then also be closed and have a positive volume. Tangled
 * faces lead to another try with finer chords and turned planes, while the other failures caught
 * for a face refuse the body at once.
 */
#include "kits/psfacet/Facets.h"

#include <Geom_Plane.hxx>
#include <Standard_ErrorHandler.hxx>
#include <algorithm>
#include <cmath>

#include "kits/psfacet/BodyEdges.h"
#include "kits/psfacet/FaceTriangles.h"

namespace {

constexpr double kSolidKind = 1;
constexpr double kLeastGap = 0.05;  // that is let pass between a face and its edges
constexpr int kMostTries = 4;
// With a tolerance of 0.1 the second try takes 0.025 for all faces. After that only the hard ones
// get finer, 0.00625 and then 0.0015625, while the rest stay at 0.025.
constexpr double kFiner = 0.25;  // the tolerance of each try than that of the last
constexpr double kTurn = 0.7;    // radians by which planes are turned in themselves from try to try

using Faces = std::vector<const TransmitNode *>;

// One try to mesh a body.
class BodyMesher {
 public:
  // The edges hold references to this object's own geometry and points, so a copied or moved
  // mesher would go on working with those of the old one.
  BodyMesher(double turnOfPlanes, bool isLast)
      : turn(turnOfPlanes), isLastTry(isLast), edges(geometry, facets.points) {}

  // An edge gets its chords with the first of its faces.
  void Add(const TransmitNode &face, double within) {
    tolerance = within;
    edges.SetTolerance(within);
    const std::size_t before = facets.triangles.size();
    std::string problem = "it has no area";
    bool isMendable = false;
    try {
      // Lets signals raised inside Open CASCADE arrive as a Standard_Failure, where its signal
      // handling is set up.
      OCC_CATCH_SIGNALS
      if (IsChord(face)) return facets.narrow.push_back(face.Index());
      AddTriangles(face);
    } catch (const Tangled &failure) {
      problem = failure.what();
      // In the last try a tangle is final too and throws below, so `tangled` stays empty there.
      isMendable = !isLastTry;
    } catch (const Unbuildable &failure) {
      problem = failure.what();
    } catch (const Standard_Failure &failure) {
      problem = failure.GetMessageString();
    }
    // Triangles are stored only once the whole face is cut and refined, so a face that failed has
    // none here. Points it added before failing do stay, but a try with such a face is never
    // returned.
    if (facets.triangles.size() > before) return;
    std::fprintf(stderr, "face %d: %s\n", face.Index(), problem.c_str());  // for developers
    if (!isMendable) throw BodyRefused(1, "A face could not be built.");
    tangled.push_back(&face);
  }

  Facets facets;
  Faces tangled;

 private:
  bool IsChord(const TransmitNode &face) {
    const TransmitNode *loop = face.Link(XField::FirstLoop);
    return loop && !loop->Link(XField::Next) && edges.IsChord(*loop);
  }

  void AddTriangles(const TransmitNode &face) {
    const TransmitNode &surface = LinkOf(face, XField::Surface);
    std::vector<std::vector<int>> lines = LinesOf(face);
    std::vector<gp_Pnt> rim;
    for (const std::vector<int> &line : lines) {
      for (const int point : line) rim.push_back(facets.points[point]);
    }
    const Carrier carrier = SurfaceUpTo(rim, geometry.SurfaceOf(surface))->Under(rim);
    // Whether the normal of the carrier points out of the body. Equal senses say yes, and a turned
    // carrier reverses the answer.
    const bool isOutward = (surface.Flag(XField::Sense) == face.Flag(XField::Sense)) != carrier.isTurned;
    // The lines have the face to their left as seen from outside, but the plane needs it to the
    // left as seen against the surface's normal. Only copies are reversed here, and Add swaps two
    // corners to undo it.
    if (!isOutward) std::ranges::for_each(lines, [](std::vector<int> &line) { std::ranges::reverse(line); });
    for (const FaceTriangle &triangle : TrianglesOf(FaceMap(Turned(carrier.shape)), lines)) {
      Add(triangle, isOutward, face.Index());
    }
  }

  // Turns a plane in itself, from the second try on. Holes that lie in one line but for the last bit can be hard to
  // join; in the turned plane the rounding is another.
  Handle(Geom_Surface) Turned(const Handle(Geom_Surface) & shape) const {
    // The cast gives null for anything but a plane. Turning about the plane's own axis moves no
    // point off it, only the parameters change.
    const auto plane = Handle(Geom_Plane)::DownCast(shape);
    return plane && turn != 0 ? new Geom_Plane(plane->Pln().Rotated(plane->Axis(), turn)) : shape;
  }

  std::vector<std::vector<int>> LinesOf(const TransmitNode &face) {
    std::vector<std::vector<int>> lines;
    for (const TransmitNode *loop : ChainFrom(face.Link(XField::FirstLoop), XField::Next)) {
      std::vector<int> line = edges.PointsOf(*loop);
      // Tips and poles give no points. A face may be left without lines, and Align then takes its
      // scale from the middle of the surface.
      if (!line.empty()) lines.push_back(std::move(line));
    }
    return lines;
  }

  std::vector<FaceTriangle> TrianglesOf(FaceMap map, const std::vector<std::vector<int>> &lines) {
    std::vector<FaceLoop> loops;
    for (const std::vector<int> &line : lines) loops.push_back(map.LoopOf(line, facets.points));
    for (const FaceLoop &loop : loops) CheckRim(loop);
    map.Align(loops);
    const AddPoint addPoint = [&](const gp_XYZ &place) {
      facets.points.emplace_back(place);
      return static_cast<int>(facets.points.size()) - 1;
    };
    std::vector<FaceTriangle> triangles = CutIntoTriangles(OutlineOf(std::move(loops), map, tolerance, addPoint));
    Refine(triangles, map, tolerance, addPoint);
    return triangles;
  }

  // Throws if a corner of the loop lies off the face. Wrong numbers in the data show here first.
  void CheckRim(const FaceLoop &loop) const {
    const double most = kLeastGap + 2 * edges.Gap();
    for (const Corner &corner : loop.corners) {
      const gp_XYZ gap = facets.points[corner.point].XYZ() - corner.onFace;
      // Written as a negation so that a distance that is not a number fails too. With a gap of
      // 0.01 up to 0.07 is let pass.
      if (!(gap.Modulus() <= most)) throw Unbuildable("an edge lies off its face");
    }
  }

  void Add(const FaceTriangle &triangle, bool isOutward, int face) {
    const auto &[a, b, c] = triangle.corners;
    // Leaving these out opens no slit: if a and b are one point, the other two sides run from b to
    // c and back, and cancel each other.
    if (a.point == b.point || b.point == c.point || c.point == a.point) return;  // at a pole
    facets.triangles.push_back({{a.point, isOutward ? b.point : c.point, isOutward ? c.point : b.point}, face});
  }

  double tolerance = 0, turn;
  bool isLastTry;
  Geometry geometry;
  BodyEdges edges;
};

Faces FacesOf(const TransmitNode &body) {
  Faces faces;
  for (const TransmitNode *region : ChainFrom(body.Link(XField::FirstRegion), XField::Next)) {
    for (const TransmitNode *shell : ChainFrom(region->Link(XField::FirstShell), XField::Next)) {
      std::ranges::copy(ChainFrom(shell->Link(XField::FirstFace), XField::Next), std::back_inserter(faces));
    }
  }
  return faces;
}

// Faces with a side that no other triangle runs along in the opposite direction.
int CountOpenFaces(const Facets &facets) {
  struct Side {
    int low, high, direction, face;
    auto operator<=>(const Side &) const = default;
  };
  // A side from 3 to 7 is stored as (3, 7, 1) and one from 7 to 3 as (3, 7, -1), so sorting brings
  // both together and their directions add up to 0.
  std::vector<Side> sides;
  for (const Triangle &triangle : facets.triangles) {
    for (int i = 0; i < 3; ++i) {
      const int from = triangle.points[i], to = triangle.points[(i + 1) % 3];
      sides.push_back({std::min(from, to), std::max(from, to), from < to ? 1 : -1, triangle.face});
    }
  }
  std::ranges::sort(sides);
  std::vector<int> open;
  for (auto side = sides.begin(); side != sides.end();) {
    int balance = 0;
    const auto first = side;
    for (; side != sides.end() && side->low == first->low && side->high == first->high; ++side) {
      balance += side->direction;
    }
    // Only the first face of the group is noted, even if several meet at this side.
    if (balance != 0) open.push_back(first->face);
  }
  std::ranges::sort(open);
  return static_cast<int>(std::ranges::unique(open).begin() - open.begin());
}

double VolumeOf(const Facets &facets) {
  double sixfold = 0;
  for (const Triangle &triangle : facets.triangles) {
    const auto &[a, b, c] = triangle.points;
    // Adds six times the signed volume of the tetrahedron from the origin to the triangle. The sum
    // is independent of the origin only for a closed mesh, so open sides must be ruled out first.
    sixfold += facets.points[a].XYZ().DotCross(facets.points[b].XYZ(), facets.points[c].XYZ());
  }
  return sixfold / 6;
}

// The number of faces that are missing or wrong.
int CountLostFaces(const TransmitNode &body, const BodyMesher &mesher) {
  if (!mesher.tangled.empty()) return static_cast<int>(mesher.tangled.size());
  if (mesher.facets.triangles.empty()) return static_cast<int>(FacesOf(body).size());
  if (body.Number(XField::Kind) != kSolidKind) return 0;
  const int open = CountOpenFaces(mesher.facets);
  // A closed solid whose volume is zero or negative, as when it is inside out, counts as one lost
  // face.
  return open > 0 ? open : VolumeOf(mesher.facets) <= 0;
}

}  // namespace

Facets FacetBody(const TransmitNode &body, double tolerance) {
  const Faces faces = FacesOf(body);
  Faces hard;  // those that were tangled even at the second try
  int lost = 0;
  for (int attempt = 0; attempt < kMostTries; ++attempt) {
    BodyMesher mesher(attempt * kTurn, attempt + 1 == kMostTries);
    // The hard faces go first because the first face of an edge settles its chords, which the
    // neighbours then have to share.
    for (const TransmitNode *face : hard) mesher.Add(*face, tolerance * std::pow(kFiner, attempt));
    for (const TransmitNode *face : faces) {
      if (!std::ranges::count(hard, face)) mesher.Add(*face, attempt > 0 ? tolerance * kFiner : tolerance);
    }
    lost = CountLostFaces(body, mesher);
    if (lost == 0) return std::move(mesher.facets);
    // The first try marks no face as hard, since the second is finer for all of them anyway.
    if (attempt == 0) continue;
    // Without a tangle the loss is open sides, a wrong volume or no triangles at all, and there is
    // no face to treat as hard.
    if (mesher.tangled.empty()) break;
    for (const TransmitNode *face : mesher.tangled) {
      if (!std::ranges::count(hard, face)) hard.push_back(face);
    }
  }
  throw BodyRefused(lost, std::to_string(lost) + (lost == 1 ? " face" : " faces") + " could not be built.");
}
