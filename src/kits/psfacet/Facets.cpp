#include "kits/psfacet/Facets.h"

#include <Standard_ErrorHandler.hxx>
#include <algorithm>

#include "kits/psfacet/BodyEdges.h"
#include "kits/psfacet/FaceTriangles.h"

namespace {

constexpr double kSolidKind = 1;
constexpr double kFiner = 0.25;  // the tolerance of the second try

class BodyMesher {
 public:
  explicit BodyMesher(double within) : tolerance(within), edges(geometry, within, facets.points) {}

  void Add(const TransmitNode &face) {
    const TransmitNode &surface = LinkOf(face, XField::Surface);
    std::vector<std::vector<int>> lines = LinesOf(face);
    std::vector<gp_Pnt> rim;
    for (const std::vector<int> &line : lines) {
      for (const int point : line) rim.push_back(facets.points[point]);
    }
    const Carrier carrier = geometry.SurfaceOf(surface).Under(rim);
    const bool isOutward = (surface.Flag(XField::Sense) == face.Flag(XField::Sense)) != carrier.isTurned;
    if (!isOutward) std::ranges::for_each(lines, [](std::vector<int> &line) { std::ranges::reverse(line); });
    for (const FaceTriangle &triangle : TrianglesOf(FaceMap(carrier.shape), lines)) {
      Add(triangle, isOutward, face.Index());
    }
  }

  Facets facets;

 private:
  std::vector<std::vector<int>> LinesOf(const TransmitNode &face) {
    std::vector<std::vector<int>> lines;
    for (const TransmitNode *loop : ChainFrom(face.Link(XField::FirstLoop), XField::Next)) {
      std::vector<int> line = edges.PointsOf(*loop);
      if (!line.empty()) lines.push_back(std::move(line));
    }
    return lines;
  }

  std::vector<FaceTriangle> TrianglesOf(FaceMap map, const std::vector<std::vector<int>> &lines) {
    std::vector<FaceLoop> loops;
    for (const std::vector<int> &line : lines) loops.push_back(map.LoopOf(line, facets.points));
    map.Align(loops);
    const AddPoint addPoint = [&](const gp_XYZ &place) {
      facets.points.emplace_back(place);
      return static_cast<int>(facets.points.size()) - 1;
    };
    std::vector<FaceTriangle> triangles = CutIntoTriangles(OutlineOf(std::move(loops), map, addPoint));
    Refine(triangles, map, tolerance, addPoint);
    return triangles;
  }

  void Add(const FaceTriangle &triangle, bool isOutward, int face) {
    const auto &[a, b, c] = triangle.corners;
    if (a.point == b.point || b.point == c.point || c.point == a.point) return;  // at a pole
    facets.triangles.push_back({{a.point, isOutward ? b.point : c.point, isOutward ? c.point : b.point}, face});
  }

  double tolerance;
  Geometry geometry;
  BodyEdges edges;
};

std::vector<const TransmitNode *> FacesOf(const TransmitNode &body) {
  std::vector<const TransmitNode *> faces;
  for (const TransmitNode *region : ChainFrom(body.Link(XField::FirstRegion), XField::Next)) {
    for (const TransmitNode *shell : ChainFrom(region->Link(XField::FirstShell), XField::Next)) {
      std::ranges::copy(ChainFrom(shell->Link(XField::FirstFace), XField::Next), std::back_inserter(faces));
    }
  }
  return faces;
}

bool TryToAdd(const TransmitNode &face, BodyMesher &mesher) {
  const std::size_t before = mesher.facets.triangles.size();
  std::string problem = "it has no area";
  try {
    OCC_CATCH_SIGNALS
    mesher.Add(face);
  } catch (const Unbuildable &failure) {
    problem = failure.what();
  } catch (const Standard_Failure &failure) {
    problem = failure.GetMessageString();
  }
  if (mesher.facets.triangles.size() > before) return true;
  std::fprintf(stderr, "face %d: %s\n", face.Index(), problem.c_str());  // for developers
  return false;
}

// Faces with a side that no other triangle runs along in the opposite direction.
int CountOpenFaces(const Facets &facets) {
  struct Side {
    int low, high, direction, face;
    auto operator<=>(const Side &) const = default;
  };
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
    if (balance != 0) open.push_back(first->face);
  }
  std::ranges::sort(open);
  return static_cast<int>(std::ranges::unique(open).begin() - open.begin());
}

double VolumeOf(const Facets &facets) {
  double sixfold = 0;
  for (const Triangle &triangle : facets.triangles) {
    const auto &[a, b, c] = triangle.points;
    sixfold += facets.points[a].XYZ().DotCross(facets.points[b].XYZ(), facets.points[c].XYZ());
  }
  return sixfold / 6;
}

// Gives the number of faces that are missing or wrong.
int TryToMesh(const TransmitNode &body, double tolerance, Facets &facets) {
  const std::vector<const TransmitNode *> faces = FacesOf(body);
  BodyMesher mesher(tolerance);
  int lost = 0;
  for (const TransmitNode *face : faces) lost += !TryToAdd(*face, mesher);
  facets = std::move(mesher.facets);
  if (lost > 0 || faces.empty() || body.Number(XField::Kind) != kSolidKind) return lost;
  const int open = CountOpenFaces(facets);
  return open > 0 ? open : VolumeOf(facets) <= 0;
}

}  // namespace

Facets FacetBody(const TransmitNode &body, double tolerance) {
  Facets facets;
  int lost = TryToMesh(body, tolerance, facets);
  // Shorter chords can part edges that cross each other otherwise.
  if (lost > 0) lost = TryToMesh(body, tolerance * kFiner, facets);
  if (lost == 0) return facets;
  throw BodyRefused(lost, std::to_string(lost) + (lost == 1 ? " face" : " faces") + " could not be built.");
}
