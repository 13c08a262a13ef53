/*
 * Generates triangle shapes and carries them on to meshes, geometries or STL bytes. Most surfaces
 * are functions of a column and a row: LatticeSoup asks for the points and joins neighbours, and
 * AddQuad drops triangles that collapse. Closed shapes rely on this, because seams and poles must
 * repeat points exactly. MeshOf and FinishedMeshOf take different ways to a mesh, and both throw
 * through Require if a step fails.
 */
#include "cfiles/mesh/shapes.h"

#include <stdexcept>

#include "cfiles/base/text/text.h"
#include "cfiles/mesh/MESHFaceSet.h"

namespace {

// Of a quadrilateral with a collapsed side one triangle is left.
void AddQuad(const Vec3 &a, const Vec3 &b, const Vec3 &c, const Vec3 &d, Soup &soup) {
  // Points are compared exactly, so a side counts as collapsed only if its ends are equal to the
  // last bit.
  if (a != b && b != c) soup.push_back({a, b, c});
  if (c != d && d != a) soup.push_back({a, c, d});
}

// Joins the points of a lattice; `at(column, row)` is asked once for each.
Soup LatticeSoup(int columns, int rows, const std::function<Vec3(int column, int row)> &at) {
  Soup soup;
  soup.reserve(std::size_t{2} * columns * rows);
  std::vector<Vec3> previous, current;
  for (int column = 0; column <= columns; ++column) {
    // Only two columns are kept. Asking once for each point lets random surfaces share vertices
    // between neighbouring quads.
    previous = std::exchange(current, {});
    for (int row = 0; row <= rows; ++row) current.push_back(at(column, row));
    for (int row = 0; column > 0 && row < rows; ++row) {
      // With columns along x and rows along y this order is counter-clockwise from above, so the
      // surface faces up.
      AddQuad(previous[row], current[row], current[row + 1], previous[row + 1], soup);
    }
  }
  return soup;
}

std::vector<Vec3> Skyline(Random &random, double length, int pieces) {
  // The heights are drawn in advance because a lattice uses the same top in more than one place.
  std::vector<Vec3> tops;
  for (int i = 0; i <= pieces; ++i) tops.push_back({length * i / pieces, 0, random.Real(0.1, 0.6) * length});
  return tops;
}

void Require(Status status) {
  if (status != Status::Ok) throw std::runtime_error("these triangles make no mesh");
}

template <class Number>
void Append(Number number, std::string &bytes) {
  // The argument's type decides how many bytes are written, so callers cast to the width they
  // need.
  bytes.append(reinterpret_cast<const char *>(&number), sizeof number);
}

}  // namespace

Soup SphereSoup(double radius, int triangleCount) {
  // With r rings and 2r sectors there are 4r(r - 1) triangles, since the rows at the poles give
  // one per sector. For 5000 the formula gives 35.86, so 36 rings and 5040 triangles.
  const int rings = std::max(2, static_cast<int>(std::round(0.5 + std::sqrt(triangleCount) / 2))), sectors = 2 * rings;
  return LatticeSoup(sectors, rings, [&](int sector, int ring) {
    // The remainder makes the last column equal to the first, which closes the seam without a
    // rounding gap.
    const double around = kTwoPi * (sector % sectors) / sectors, up = kPi * ring / rings;
    // The sine of pi is not exactly zero in floating point; a forced zero makes all points of a
    // pole coincide.
    const double width = ring % rings == 0 ? 0 : std::sin(up);
    return Vec3{width * std::cos(around), width * std::sin(around), -std::cos(up)} * radius;
  });
}

Soup BoxSoup(const BoundingBox &box) {
  const auto at = [&](int bits) {
    // Bits 1, 2 and 4 choose the maximum in x, y and z: 5 is the corner at max x, min y, max z.
    return Vec3{(bits & 1 ? box.max : box.min).x, (bits & 2 ? box.max : box.min).y, (bits & 4 ? box.max : box.min).z};
  };
  constexpr int kFaces[6][4] = {{4, 5, 7, 6}, {0, 2, 3, 1}, {0, 1, 5, 4}, {2, 6, 7, 3}, {0, 4, 6, 2}, {1, 3, 7, 5}};
  Soup soup;
  for (const auto &[a, b, c, d] : kFaces) AddQuad(at(a), at(b), at(c), at(d), soup);
  return soup;
}

Soup HeightFieldSoup(double size, int cells, const std::function<double(double x, double y)> &height) {
  return LatticeSoup(cells, cells, [&](int column, int row) {
    const double x = size * column / cells, y = size * row / cells;
    return Vec3{x, y, height(x, y)};
  });
}

Soup TerrainSoup(Random &random, double size, int cells, double relief) {
  constexpr double kShift = 0.2;  // of a cell: no triangle turns over
  return LatticeSoup(cells, cells, [&](int column, int row) {
    // One draw serves the whole vertex: x and y shift it sideways, z sets its height. Rim vertices
    // move too.
    const Vec3 shift = random.Point(1);
    return Vec3{(column + kShift * shift.x) * size / cells, (row + kShift * shift.y) * size / cells, relief * shift.z};
  });
}

Soup WallSoup(Random &random, double length, int pieces, double thickness) {
  const std::vector<Vec3> tops = Skyline(random, length, pieces);
  return LatticeSoup(pieces, 3, [&](int piece, int side) {
    // Sides 0 to 3 go up the front, over the top and down the back. With thickness 0 sides 1 and 2
    // coincide, and AddQuad drops the top strip.
    return (side % 3 == 0 ? InXY(tops[piece]) : tops[piece]) + kAxisY * (side < 2 ? 0 : thickness);
  });
}

Soup SheetSoup(Random &random, double length, int pieces) {
  const std::vector<Vec3> tops = Skyline(random, length, pieces);
  return LatticeSoup(pieces, 1, [&](int piece, int top) { return top ? tops[piece] : InXY(tops[piece]); });
}

Soup ShardsSoup(Random &random, double extent, int count) {
  Soup soup(count);
  for (Triangle &shard : soup) {
    // A centre within half the extent and corners at most another half away keep the shard within
    // the extent.
    const Vec3 centre = random.Point(extent / 2);
    const double size = random.Magnitude(extent / 1000, extent / 2);
    for (Vec3 &corner : shard) corner = centre + random.Point(size);
  }
  return soup;
}

Soup FanSoup(double radius, double hubHeight, int count) {
  return LatticeSoup(count, 1, [&](int spoke, int atHub) {
    const double angle = kTwoPi * (spoke % count) / count;
    // The hub is the same point for each spoke, so each quad collapses to one triangle.
    return atHub ? kAxisZ * hubHeight : Vec3{std::cos(angle), std::sin(angle), 0} * radius;
  });
}

Soup Placed(Soup soup, const CoordFrame &frame) {
  for (Triangle &triangle : soup) {
    for (Vec3 &corner : triangle) corner = ToWorld(frame, corner);
  }
  return soup;
}

Soup operator+(Soup a, const Soup &b) {
  a.insert(a.end(), b.begin(), b.end());
  return a;
}

Owned<Mesh> MeshOf(const Soup &soup) {
  FaceSet faces(std::ssize(soup));
  for (const Triangle &triangle : soup) MESHFaceSet_AddCorners(triangle, faces);
  Owned<Mesh> mesh;
  Require(MESHFaceSet_CreateMesh("Test", std::move(faces), mesh));
  return mesh;
}

Owned<Mesh> FinishedMeshOf(const Soup &soup) {
  Owned<Mesh> mesh = mesh_Create("Test", std::ssize(soup));
  for (const Triangle &triangle : soup) Require(mesh_AddTriangle(triangle, {}, *mesh));
  // Comes after the last triangle, as the mesh is finished as a whole.
  mesh_Finish(*mesh);
  return mesh;
}

Owned<Geom> GeomOf(const Soup &soup) {
  Owned<Geom> geom = geom_Create(true, GeomSource::Built);
  geom_AddMesh(MeshOf(soup), *geom);
  return geom;
}

Soup SoupOf(const Mesh &mesh) {
  Soup soup;
  for (const MeshTriangle &triangle : mesh.triangles) {
    if (triangle.IsLive()) soup.push_back(mesh_GetTriangleCorners(triangle));
  }
  return soup;
}

Soup SoupOf(const Geom &geom) {
  Soup soup;
  for (const Owned<Mesh> &mesh : geom.meshes) soup = std::move(soup) + SoupOf(*mesh);
  return soup;
}

std::string BinaryStlOf(const Soup &soup) {
  std::string bytes(80, ' ');
  // 80 bytes of header and 4 of count, then 50 for each triangle: 12 floats of 4 bytes and a
  // 2-byte attribute.
  bytes.reserve(84 + 50 * soup.size());
  Append(static_cast<std::uint32_t>(soup.size()), bytes);
  for (const auto &[a, b, c] : soup) {
    // The leading zero vector stands in the place of the normal.
    for (const Vec3 &v : {Vec3{}, a, b, c}) {
      for (const double coordinate : {v.x, v.y, v.z}) Append(static_cast<float>(coordinate), bytes);
    }
    Append(std::uint16_t{0}, bytes);
  }
  return bytes;
}

std::string AsciiStlOf(const Soup &soup) {
  std::string text = "solid test\n";
  for (const Triangle &triangle : soup) {
    text += "facet normal 0 0 0\n outer loop\n";
    // Seventeen significant digits are enough to read back the same double.
    for (const Vec3 &v : triangle) text += text_Format("  vertex %.17g %.17g %.17g\n", v.x, v.y, v.z);
    text += " endloop\nendfacet\n";
  }
  return text + "endsolid test\n";
}
