/*
 * Checks how geometry is written to archives and read back, byte by byte and in round trips.
 * Helpers spell out one triangle in each of two layouts, the full structure for the versions
 * around 2.5 and a plain face set for 3 to 5. The tests compare these bytes with the writer's
 * output, or change single numbers in them before reading. Others send written archives through
 * GeomArchive_Read, whole or damaged.
 */
#include "cfiles/mesh/GeomArchive.h"

#include "cfiles/mesh/facts.h"
#include "cfiles/mesh/shapes.h"
#include "support/check.h"
#include "support/damage.h"

namespace {

const Triangle kTriangle{{{0, 0, 0}, {1, 0, 0}, {1, 2, 0}}};
const Triangle kCollapsed{{{0, 0, 0}, {0, 0, 0}, {0, 2, 0}}};

template <class... Numbers>
std::string Bytes(Numbers... numbers) {
  // The type of an argument decides its bytes: `1` and `1.f` differ in pattern, and `1.0` takes 8
  // bytes instead of 4.
  return (std::string(reinterpret_cast<const char *>(&numbers), sizeof numbers) + ...);
}

// Fills up to 129 bytes, 128 characters and a closing zero; a name longer than that would make the
// unsigned count wrap round.
std::string Name(std::string name) { return name.append(129 - name.size(), '\0'); }

// One loose triangle, with `Real` coordinates.
template <class Real>
std::string StructureBytes() {
  const Real o = 0, x = 1, y = 2;
  // A corner is its coordinates, its number of edges and a flag word. Behind the corners stand the
  // total length 6 of their edge lists and the lists {0, 2}, {0, 1} and {1, 2}. An edge has two
  // corners, a triangle count, two triangles with -1 for none, and a flag word. The triangle's
  // normal is in doubles for either `Real`.
  return Name("m") + Bytes(0, 3, 3, 1) + Bytes(o, o, o, 2, 0, x, o, o, 2, 0, x, y, o, 2, 0) +
         Bytes(6, 0, 2, 0, 1, 1, 2) + Bytes(0, 1, 1, 0, -1, 0, 1, 2, 1, 0, -1, 0, 0, 2, 1, 0, -1, 0) +
         Bytes(0, 1, 2, 0.0, 0.0, 1.0, 0);
}

std::string FaceSetBytes() { return Name("m") + Bytes(0, 3, 1, 0.f, 0.f, 0.f, 1.f, 0.f, 0.f, 1.f, 2.f, 0.f, 0, 1, 2); }

std::string ArchiveOf(double version, const Geom *geom) {
  OutputFile file;
  EXPECT_OK(GeomArchive_Write(version, file, geom));
  return file.Bytes();
}

Status Read(double version, const std::string &bytes, Owned<Geom> &geom) {
  InputFile file(bytes);
  return GeomArchive_Read(version, file, geom);
}

TEST(GeomArchive, WritesTheLayoutOfEachVersion) {
  const Owned<Geom> geom = geom_Create(true, GeomSource::SolidKernel);
  geom->name = "g";
  geom_AddMesh(FinishedMeshOf({kTriangle}), *geom);
  geom->meshes.front()->name = "m";
  const std::string head = Bytes(1) + Name("g") + Bytes(1, 3);
  EXPECT_EQ(ArchiveOf(2.5, geom.get()), head + StructureBytes<double>());
  EXPECT_EQ(ArchiveOf(2.54, geom.get()), head + StructureBytes<float>());
  for (const double version : {3, 4, 5}) EXPECT_EQ(ArchiveOf(version, geom.get()), head + FaceSetBytes());
  EXPECT_EQ(ArchiveOf(5, nullptr), Bytes(0));

  // The whole version 5 archive takes 141 bytes of head and 189 of mesh, 330 in all, so a file
  // that holds 300 must fail partway.
  OutputFile untouched, full(300);
  EXPECT_EQ(GeomArchive_Write(2, untouched, geom.get()), Status::UnknownArchiveVersion);
  EXPECT_EQ(untouched.Bytes(), "");
  EXPECT_EQ(GeomArchive_Write(5, full, geom.get()), Status::WriteFailed);
}

TEST(GeomArchive, GivesBackWhatWasWritten) {
  Random random;
  const Soup terrain = TerrainSoup(random, 50, 6, 5);
  const Owned<Geom> geom = GeomOf(Placed(SphereSoup(9, 200), random.Frame(50)));
  geom->name = std::string(200, 'n');
  geom_AddMesh(FinishedMeshOf(Soup{kCollapsed, terrain[3]} + terrain), *geom);
  geom_AddMesh(mesh_Create("empty", 1), *geom);
  geom->meshes.front()->metric = true;
  const Soup written = SoupOf(*geom);
  for (const double version : {2.5, 2.54, 5.0}) {
    Owned<Geom> read;
    ASSERT_OK(Read(version, ArchiveOf(version, geom.get()), read));
    EXPECT_EQ(read->name, std::string(128, 'n'));
    EXPECT_TRUE(read->metric && read->meshes.front()->metric && !read->meshes.back()->metric);
    ASSERT_EQ(geom_CountMeshes(*read), 2);
    const Soup soup = SoupOf(*read);
    ASSERT_EQ(soup.size(), written.size());
    for (std::size_t i = 0; i < 3 * soup.size(); ++i) {
      EXPECT_TRUE(IsNear(soup[i / 3][i % 3], written[i / 3][i % 3], version == 2.5 ? 0 : 1e-5));
    }
    EXPECT_EQ(FactsOf(*read).edges, FactsOf(*geom).edges);
    EXPECT_EQ(FactsOf(*read).vertices, FactsOf(*geom).vertices);
    if (version == 2.54) continue;  // its normals are those of the corners before rounding
    for (const Owned<Mesh> &mesh : read->meshes) EXPECT_EQ(FaultOf(*mesh), "");
    // Version 5 returns just the 7 by 7 points of the terrain. 2.5 keeps three corners for each
    // triangle handed in, the collapsed and the doubled one included.
    EXPECT_EQ(read->meshes.back()->vertices.size(), version == 5 ? 7 * 7 : 3 * (std::ssize(terrain) + 2));
  }
}

TEST(GeomArchive, MarksLeftByASearchDoNotComeBack) {
  Owned<Geom> geom = GeomOf({kTriangle});
  Mesh &marked = *geom->meshes.front();
  marked.vertices[0].flags = MeshVertex::kVisited | MeshVertex::kOffsetSearched | MeshVertex::kHasOffset;
  marked.edges[0].flags = MeshEdge::kVisited | MeshEdge::kOffsetSearched | MeshEdge::kHasOffset;
  marked.triangles[0].flags = MeshTriangle::kVisited | MeshTriangle::kOffsetSearched;
  // The archive is complete before the read fills the same `geom`, so source and target can be
  // one. `marked` may refer to a mesh that is gone afterwards, so the result is fetched anew.
  ASSERT_OK(Read(2.5, ArchiveOf(2.5, geom.get()), geom));
  const Mesh &read = *geom->meshes.front();
  EXPECT_EQ(std::tuple(read.vertices[0].flags, read.edges[0].flags, read.triangles[0].flags),
            std::tuple(MeshVertex::kHasOffset, MeshEdge::kHasOffset, 0u));
}

TEST(GeomArchive, TellsEmptyFromBroken) {
  const std::string head = Name("g") + Bytes(0, 0), one = Bytes(1) + head;
  const auto with = [](std::string bytes, std::size_t offsetBehindName, int number) {
    return bytes.replace(129 + offsetBehindName, 4, Bytes(number));
  };
  const std::string v1 = StructureBytes<double>(), v3 = FaceSetBytes();
  // Offsets into the layout with doubles: 4 leading words, 3 corners of 32 bytes, 7 words of lists
  // and 3 edges of 24 bytes, which gives 112, 140 and 212.
  constexpr int kNoGeom = -1, kLists = 16 + 3 * 32, kEdges = kLists + 7 * 4, kTriangles = kEdges + 3 * 24;
  // A leading 0 means no geometry and ends the read before the version matters, while -1 means one
  // without meshes. Among the broken cases, a face index 3 exceeds the last corner 2, 0x7fc00000
  // read as a float is a NaN, and an edge claims 2 triangles but names only one. The entry -7 in a
  // corner's edge list is accepted.
  const struct {
    double version;
    std::string bytes;
    Status status;
    int meshes = kNoGeom;
  } cases[] = {
      {6, Bytes(0), Status::Ok},
      {6, one + v3, Status::UnknownArchiveVersion},
      {5, Bytes(-1) + head, Status::Ok, 0},
      {5, Bytes(2) + head + with(v3, 8, 0).substr(0, v3.size() - 12) + v3, Status::Ok, 1},
      {5, one + with(v3, 4, 0), Status::BadArgument},
      {5, one + with(v3, 48, 3), Status::ReadFailed},
      {5, one + with(v3, 12, 0x7fc00000), Status::ReadFailed},
      {1, one + v1, Status::Ok, 1},
      {1, one + with(v1, 8, 0), Status::BadArgument},
      {1, one + with(v1, kLists, 5), Status::ReadFailed},
      {1, one + with(v1, kLists + 4, -7), Status::Ok, 1},
      {1, one + with(v1, kEdges, 3), Status::ReadFailed},
      {1, one + with(v1, kEdges + 8, 2), Status::ReadFailed},
      {1, one + with(v1, kTriangles, -1), Status::ReadFailed},
  };
  for (const auto &c : cases) {
    SCOPED_TRACE(&c - cases);
    Owned<Geom> geom;
    EXPECT_EQ(Read(c.version, c.bytes, geom), c.status);
    EXPECT_EQ(geom ? geom_CountMeshes(*geom) : kNoGeom, c.meshes);
  }
  // To this reader 0 is just the number of meshes: the name and the two words still follow it and
  // must be read to the end.
  InputFile oldest(Bytes(0) + head);
  Owned<Geom> geom;
  ASSERT_OK(GeomArchive_ReadV1(oldest, geom));
  EXPECT_TRUE(geom->name == "g" && oldest.AtEnd());
}

TEST(GeomArchive, SurvivesDamage) {
  const Owned<Geom> good = GeomOf(BoxSoup({{0, 0, 0}, {1, 2, 3}}));
  geom_AddMesh(FinishedMeshOf({kTriangle, kCollapsed}), *good);
  for (const double version : {2.5, 2.54, 5.0}) {
    ExpectSurvivesDamage(ArchiveOf(version, good.get()), [&](InputFile &file) {
      Owned<Geom> geom;
      // Damaged input may be refused here; only what was accepted is written again.
      QX_TRY(GeomArchive_Read(version, file, geom));
      OutputFile again;  // follows every pointer
      EXPECT_OK(GeomArchive_Write(2.5, again, geom.get()));
      EXPECT_OK(GeomArchive_Write(5, again, geom.get()));
      return Status::Ok;
    });
  }
}

}  // namespace
