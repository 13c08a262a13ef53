/*
 * Turns a mesh into triangles with shading normals or into lines, and a box into its outline. For
 * faces, FaceShaper lists the live triangles, sorts their corners by mesh vertex and then shades
 * vertex by vertex. The corner's number ties these steps together: corner / 3 is its face, and
 * shape.indices[corner] names a mesh vertex until Shade replaces it with a vertex of the shape.
 */
#include <numeric>

#include "cfiles/mesh/meshdisplay.h"
#include "cppfiles/view/scene/shapes.h"

namespace {

constexpr double kSmoothAngle = 30 * kRadiansPerDegree, kFlatAngle = 0.2 * kRadiansPerDegree;
constexpr std::uint32_t kNone = -1;

// Gives the corners of a mesh their normals, vertex by vertex; those that get the same share one vertex of the shape.
class FaceShaper {
 public:
  FaceShaper(const Mesh &shaped, double creaseAngle)
      : mesh(shaped), crease(std::cos(creaseAngle)), halfCrease(std::cos(creaseAngle / 2)) {}

  Shape Make() {
    ListFaces();
    const std::vector<std::uint32_t> corners = SortCornersByVertex();
    for (int vertex = 0; vertex < mesh.vertices.size(); ++vertex) {
      Shade(mesh.vertices[vertex].position,
            std::span(corners).subspan(first[vertex], first[vertex + 1] - first[vertex]));
    }
    return std::move(shape);
  }

 private:
  struct Face {
    FloatVec3 normal;
    float area = 0;
  };
  using Corners = std::span<const std::uint32_t>;

  // The shape's indices name the mesh's vertices at first.
  void ListFaces() {
    // Areas relative to the square of the box's diagonal stay within a float's range for very
    // small and very large parts. Only their ratios count, so they need not be halved.
    const double unit = Square(Length(bbox_Size(mesh.box)));
    for (const MeshTriangle &triangle : mesh.triangles) {
      if (!triangle.IsLive()) continue;
      const auto [p, q, r] = mesh_GetTriangleVertices(triangle);
      const double area = Length(Cross(q->position - p->position, r->position - p->position)) / unit;
      faces.push_back({Narrowed(triangle.normal), static_cast<float>(area)});
      for (const MeshVertex *vertex : {p, q, r}) shape.indices.push_back(mesh_IndexOf(*vertex, mesh));
    }
  }

  // A counting sort. Indices 0 1 2 0 2 3 give the running ends 2 3 5 6; filling backwards lowers
  // these to the starts 0 2 3 5 and yields the corners 0 3 1 2 4 5. The extra last entry stays at
  // the total, so that the last vertex has an end too.
  std::vector<std::uint32_t> SortCornersByVertex() {
    first.assign(mesh.vertices.size() + 1, 0);
    for (const std::uint32_t vertex : shape.indices) ++first[vertex];
    std::partial_sum(first.begin(), first.end(), first.begin());
    std::vector<std::uint32_t> corners(shape.indices.size());
    for (std::size_t corner = corners.size(); corner-- > 0;) corners[--first[shape.indices[corner]]] = corner;
    return corners;
  }

  Vec3 NormalOf(std::uint32_t corner) const { return Widened(faces[corner / 3].normal); }

  Vec3 MeanNear(const Vec3 &normal, double cosine, Corners corners) const {
    Vec3 sum;
    for (const std::uint32_t corner : corners) {
      if (Dot(NormalOf(corner), normal) >= cosine) sum += NormalOf(corner) * faces[corner / 3].area;
    }
    return sum == Vec3{} ? normal : UnitOrZero(sum);
  }

  void Shade(const Vec3 &position, Corners corners) {
    if (corners.empty()) return;
    // No cosine is below -2, so all corners count.
    const Vec3 mean = MeanNear(NormalOf(corners.front()), -2, corners);
    // Normals within half the crease angle of the mean are within the whole angle of one another,
    // so each corner would get this mean anyway, at the cost of a pass for each.
    const bool allAlike =
        std::ranges::all_of(corners, [&](auto corner) { return Dot(NormalOf(corner), mean) >= halfCrease; });
    const std::size_t start = shape.vertices.size();
    for (const std::uint32_t corner : corners) {
      shape.indices[corner] =
          VertexWith(position, allAlike ? mean : MeanNear(NormalOf(corner), crease, corners), start);
    }
  }

  // Searches only from `start`, among the vertices made for this position, and compares as floats
  // because the shape stores floats.
  std::uint32_t VertexWith(const Vec3 &position, const Vec3 &normal, std::size_t start) {
    for (std::size_t i = start; i < shape.vertices.size(); ++i) {
      if (shape.vertices[i].normal == Narrowed(normal)) return i;
    }
    return shape.AddVertex(position, {}, normal);
  }

  const Mesh &mesh;
  const double crease, halfCrease;  // cosines
  // Its initialiser reads `mesh`, which must stay declared before it.
  Shape shape{Primitive::Triangles, bbox_Centre(mesh.box)};
  std::vector<Face> faces;
  std::vector<std::uint32_t> first;  // of each vertex, among the sorted corners
};

}  // namespace

Shape shape_OfFaces(const Mesh &mesh, DisplayMode mode) {
  return FaceShaper(mesh, mode == DisplayMode::Smooth ? kSmoothAngle : kFlatAngle).Make();
}

Shape shape_OfEdges(const Mesh &mesh, WireframeMode mode) {
  Shape shape{Primitive::Lines, bbox_Centre(mesh.box)};
  // The shape's vertex for each mesh vertex, so that edges that meet share one.
  std::vector<std::uint32_t> indexOf(mesh.vertices.size(), kNone);
  const auto forEach = mode == WireframeMode::AllEdges ? meshdisplay_ForEachEdge : meshdisplay_ForEachFeatureEdge;
  forEach(mesh, [&](const MeshVertex &start, const MeshVertex &end) {
    for (const MeshVertex *vertex : {&start, &end}) {
      std::uint32_t &index = indexOf[mesh_IndexOf(*vertex, mesh)];
      if (index == kNone) index = shape.AddVertex(vertex->position);
      shape.indices.push_back(index);
    }
  });
  return shape;
}

Shape shape_OfBoxOutline(const BoundingBox &box) {
  Shape shape{Primitive::Lines, bbox_Centre(box)};
  const auto corner = [&](int bits) {
    return Vec3{(bits & 1 ? box.max : box.min).x, (bits & 2 ? box.max : box.min).y, (bits & 4 ? box.max : box.min).z};
  };
  // Bits 1, 2 and 4 choose the maximum in x, y and z. Going only from a clear bit to a set one
  // gives each of the 12 edges once; corner 5, for example, leads only to corner 7.
  for (int bits = 0; bits < 8; ++bits) {
    for (const int axis : {1, 2, 4}) {
      if (!(bits & axis)) shape.AddLine(corner(bits), corner(bits | axis));
    }
  }
  return shape;
}
