// Parts for tests and benchmarks, as loose triangles, and the ways from there to a mesh, a geometry or a file.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "cfiles/mesh/geom.h"
#include "support/random.h"

using Soup = std::vector<Triangle>;

// Closed, with outward normals. The sphere lies about the origin, has its poles on Z and about so many triangles.
Soup SphereSoup(double radius, int triangleCount);
Soup BoxSoup(const BoundingBox &box);

// Open, facing up: 2 x cells x cells triangles over 0..size in x and y. `height` is asked once for every vertex.
Soup HeightFieldSoup(double size, int cells, const std::function<double(double x, double y)> &height);
// The same with random heights within +-relief, and the vertices shifted sideways as well.
Soup TerrainSoup(Random &random, double size, int cells, double relief);
// An upright wall along x with a random skyline, both faces and the top. With thickness 0 the faces lie back to back.
Soup WallSoup(Random &random, double length, int pieces, double thickness);
// One face of such a wall.
Soup SheetSoup(Random &random, double length, int pieces);
// Separate triangles of any slope within +-extent.
Soup ShardsSoup(Random &random, double extent, int count);
// Triangles about one hub, above a circle in the XY plane.
Soup FanSoup(double radius, double hubHeight, int count);

// Turned and moved, for example by Random::Frame.
Soup Placed(Soup soup, const CoordFrame &frame);
Soup operator+(Soup a, const Soup &b);

// As a reader builds it, through a face set; and through mesh_AddTriangle and mesh_Finish.
Owned<Mesh> MeshOf(const Soup &soup);
Owned<Mesh> FinishedMeshOf(const Soup &soup);
// Metric, with the one mesh of MeshOf.
Owned<Geom> GeomOf(const Soup &soup);
// The live triangles.
Soup SoupOf(const Mesh &mesh);
Soup SoupOf(const Geom &geom);

// The bytes of a file, made without the engine's writers. The text keeps every digit.
std::string BinaryStlOf(const Soup &soup);
std::string AsciiStlOf(const Soup &soup);
