/*
 * Checks collision queries between triangle models by comparing them with slow, direct geometry. A
 * Part turns a soup into geometry, reads the soup back so that contact indices match it, and
 * builds the model. Queries return a count and leave their pairs in one shared contact list that a
 * later query replaces, so Reported copies it first. ReachesInto and SidePierces give the expected
 * answers without a tree. The last test rebuilds principal axes from matrices made of known ones.
 */
#include "boxtree/boxtree.h"

#include <set>

#include "boxtree/eigen.h"
#include "cfiles/base/host/appsup.h"
#include "cfiles/mesh/shapes.h"
#include "support/check.h"

namespace {

// Members are initialised in the order they are declared, so geom must stay before soup, which is
// read from it.
struct Part {
  explicit Part(const Soup &triangles) : geom(GeomOf(triangles)), soup(SoupOf(*geom)) {
    EXPECT_OK(boxtree_BuildGeomModel(*geom, model));
  }

  Owned<Geom> geom;
  Soup soup;  // by the index of a contact
  Owned<CollisionModel> model;
};

// A set drops repeated pairs, so comparing its size with the returned count reveals a pair that
// was reported twice.
std::set<CollisionPair> Reported() { return {boxtree_Contacts().begin(), boxtree_Contacts().end()}; }

// Cuts the triangle down to the box, face by face.
bool ReachesInto(const Triangle &triangle, const CoordFrame &frame, const Vec3 &half) {
  std::vector<Vec3> outline;
  for (const Vec3 &corner : triangle) outline.push_back(ToLocal(frame, corner));
  for (int face = 0; face < 6; ++face) {
    // Positive outside the face. Faces 0 to 2 lie on the positive sides of x, y and z, 3 to 5 on
    // the negative ones.
    const auto beyond = [&](const Vec3 &point) { return (face < 3 ? 1 : -1) * point[face % 3] - half[face % 3]; };
    std::vector<Vec3> kept;
    for (std::size_t i = 0; i < outline.size(); ++i) {
      const Vec3 &a = outline[i], &b = outline[(i + 1) % outline.size()];
      if (beyond(a) <= 0) kept.push_back(a);
      // A side that crosses the face adds the crossing point: with half 1, a at 3 and b at 0 the
      // distances are 2 and -1, so Lerp goes 2/3 of the way, to 1.
      if ((beyond(a) <= 0) != (beyond(b) <= 0)) kept.push_back(Lerp(a, b, beyond(a) / (beyond(a) - beyond(b))));
    }
    outline = kept;
  }
  return !outline.empty();
}

// A side pierces the face when its ends lie on different sides of the face's plane and its line
// passes the three edges with the same turn. Just the signs are compared, and a volume of 0 counts
// as not positive.
bool SidePierces(const Triangle &sides, const Triangle &face) {
  const auto volume = [](const Vec3 &a, const Vec3 &b, const Vec3 &c, const Vec3 &d) {
    return Dot(Cross(b - a, c - a), d - a) > 0;
  };
  const auto &[p, q, r] = face;
  for (int i = 0; i < 3; ++i) {
    const Vec3 &a = sides[i], &b = sides[(i + 1) % 3];
    const bool turn = volume(a, b, p, q);
    if (volume(p, q, r, a) != volume(p, q, r, b) && volume(a, b, q, r) == turn && volume(a, b, r, p) == turn)
      return true;
  }
  return false;
}

Soup Placed(Soup soup, const ModelPlacement &place) {
  for (Triangle &triangle : soup) {
    for (Vec3 &corner : triangle) corner = place.rotation * corner * place.scale + place.translation;
  }
  return soup;
}

// Every one twice as far out and as large as the one before, which makes the deepest tree.
Soup GrowingSoup() {
  Soup soup;
  for (double size = 1e-4; size < 1e4; size *= 2) soup.push_back({Vec3{size, 0, 0}, {size, size, 0}, {size, 0, size}});
  return soup;
}

TEST(CollisionModel, ABoxFindsEveryTriangleInItAndNoneFarAway) {
  Random random;
  const Soup level = HeightFieldSoup(20, 20, [](double, double) { return 0; });
  const Owned<CollisionModel> box = boxtree_CreateBoxModel(kAxisX, kAxisY, {}, {});
  for (const Soup &soup :
       {SphereSoup(15, 2000), ShardsSoup(random, 20, 300), level, FanSoup(20, 0, 500), GrowingSoup()}) {
    const CoordFrame whole = random.Chance() ? random.Frame(1e5) : CoordFrame{};
    const Part part(Placed(soup, whole));
    // A binary tree with one triangle in each leaf has n leaves and n - 1 inner boxes, so 3
    // triangles take 5.
    ASSERT_EQ(part.model->boxes.size(), 2 * part.soup.size() - 1);
    for (int trial = 0; trial < Trials(200); ++trial) {
      const CoordFrame frame{whole.origin + random.Point(15), random.Chance() ? random.Frame(0).axes : whole.axes};
      const Vec3 half{random.Magnitude(0.01, 20), random.Magnitude(0.01, 20), random.Magnitude(1, 50)};
      boxtree_SetBox(frame.axes.x, frame.axes.y, frame.origin, half * 2, *box);
      const int count = boxtree_CollideIdentity(*part.model, *box, CollideMode::AllContacts);
      const std::set<CollisionPair> found = Reported();
      ASSERT_EQ(count, std::ssize(found));
      for (int i = 0; i < std::ssize(part.soup); ++i) {
        const Triangle &c = part.soup[i];
        const double size = Distance(c[0], c[1]) + Distance(c[1], c[2]) + 1e-3;
        const bool reported = found.contains({i, -1});
        // The two errors are judged differently: a triangle left out must not reach into the exact
        // box, while a reported one may miss it, though not by more than a margin of about its own
        // size.
        ASSERT_EQ(ReachesInto(c, frame, reported ? half + Vec3{size, size, size} : half), reported) << i;
      }
      ASSERT_EQ(boxtree_CollideIdentity(*part.model, *box, CollideMode::FirstContact), std::min(count, 1));
      ASSERT_EQ(boxtree_CollideIdentity(*box, *part.model, CollideMode::AllContacts), count);
      for (const CollisionPair &pair : boxtree_Contacts()) ASSERT_TRUE(found.contains({pair.second, pair.first}));
    }
  }
}

TEST(CollisionModel, PlacedPartsMeetWhereASidePiercesAFace) {
  Random random;
  const Part first(SphereSoup(10, 200) + ShardsSoup(random, 10, 30)), second(TerrainSoup(random, 20, 8, 3));
  for (int trial = 0; trial < Trials(100); ++trial) {
    const ModelPlacement place1{random.Frame(0).axes, random.Point(3), random.Magnitude(0.5, 2)};
    const ModelPlacement place2{random.Frame(0).axes, random.Point(3), random.Magnitude(0.5, 2)};
    const Soup a = Placed(first.soup, place1), b = Placed(second.soup, place2);
    std::set<CollisionPair> expected;
    for (int i = 0; i < std::ssize(a); ++i) {
      for (int j = 0; j < std::ssize(b); ++j) {
        // Triangles that cross in space have a side of one going through the other, so both
        // directions are tried.
        if (SidePierces(a[i], b[j]) || SidePierces(b[j], a[i])) expected.insert({i, j});
      }
    }
    ASSERT_EQ(boxtree_Collide(place1, *first.model, place2, *second.model, CollideMode::AllContacts),
              std::ssize(expected));
    ASSERT_EQ(Reported(), expected);
  }
}

TEST(CollisionModel, TrianglesInOnePlaneMeetWhenTheyTouch) {
  const Triangle fixed{Vec3{0, 0, 0}, {4, 0, 0}, {0, 4, 0}};
  const auto meetsFrom = [&](double at) {
    // The moving corner (at, at) faces the side x + y = 4 of the fixed triangle: at 2 it lies on
    // that side and still counts, at 2.001 the sum is 4.002 and they are apart.
    return boxtree_TrianglesMeet(fixed, {Vec3{at, at, 0}, {5, 3, 0}, {3, 5, 0}});
  };
  EXPECT_TRUE(meetsFrom(1));
  EXPECT_TRUE(meetsFrom(2));
  EXPECT_FALSE(meetsFrom(2.001));
}

TEST(CollisionModel, ListsTheLiveTrianglesOfAllMeshesEvenWithoutArea) {
  const Owned<Geom> geom = GeomOf(BoxSoup({{}, {1, 1, 1}}));
  geom_AddMesh(MeshOf(SphereSoup(1, 40)), *geom);
  // Flattens the sphere onto the x axis, so its triangles stay in the mesh but lose their area.
  for (MeshVertex &vertex : geom->meshes.back()->vertices) vertex.position = kAxisX * vertex.position.x;
  geom->meshes.front()->triangles[3].flags |= MeshTriangle::kDeleted;
  Owned<CollisionModel> model;
  ASSERT_OK(boxtree_BuildGeomModel(*geom, model));
  const Owned<CollisionModel> box = boxtree_CreateBoxModel(kAxisX, kAxisY, {}, {2, 2, 2});
  PtrDArray<MeshTriangle> ofPart, ofBox;
  boxtree_CollideToLists(*model, *box, &ofPart, &ofBox);
  EXPECT_EQ(ofPart.size(), std::ssize(SoupOf(*geom)));
  EXPECT_TRUE(std::all_of(ofPart.begin(), ofPart.end(), mesh_IsLiveTriangle));
  EXPECT_TRUE(ofBox.empty());
  EXPECT_EQ(boxtree_CollideIdentity(*box, *box, CollideMode::AllContacts), 0);
  boxtree_SetBox(kAxisX, kAxisY, {0, 9, 0}, {2, 2, 2}, *box);
  // The list still holds the triangles found before, so it ends up empty only if the query clears
  // it.
  boxtree_CollideToLists(*model, *box, &ofPart, nullptr);
  EXPECT_TRUE(ofPart.empty());
}

TEST(CollisionModel, AFailedBuildLeavesNoneAndTheComputationGoingOn) {
  Part part({{Vec3{}, kAxisX, kAxisY}});
  EXPECT_TRUE(part.model->boxes.at(0).IsLeaf());
  const Abortable busy;
  EXPECT_EQ(int(boxtree_BuildGeomModel(*geom_Create(true, GeomSource::Built), part.model)), 5);
  EXPECT_FALSE(part.model);
  appsup_RequestAbort();
  // The abort stops the build, but the computation belongs to busy and must still be running
  // afterwards.
  EXPECT_EQ(boxtree_BuildGeomModel(*part.geom, part.model), Status::Aborted);
  EXPECT_TRUE(appsup_IsBusy());
}

TEST(PrincipalAxes, AreThoseThatTheMatrixWasMadeOf) {
  Random random;
  for (int trial = 0; trial < Trials(2000); ++trial) {
    const Matrix3 axes = random.Frame(0).axes;
    const double large = random.Magnitude(1e-9, 1e9), middle = large * random.Real(0, 0.9);
    // Half of the time the two smaller values are equal, which leaves their axes free to turn.
    // Hence only the first axis is compared, by a cross product that ignores its sign.
    const double small = random.Chance() ? 0 : middle;
    SymmetricMatrix matrix;
    for (int i = 0; i < 3; ++i) {
      for (int j = 0; j < 3; ++j) {
        matrix[i][j] = axes.x[i] * axes.x[j] * large + axes.y[i] * axes.y[j] * middle + axes.z[i] * axes.z[j] * small;
      }
    }
    const Matrix3 found = eigen_PrincipalAxes(matrix).value().axes;
    ASSERT_TRUE(IsNear(Cross(found.x, axes.x), {}));
    ASSERT_NEAR(std::abs(Dot(Cross(found.x, found.y), found.z)), 1, 1e-13);
  }
}

}  // namespace
