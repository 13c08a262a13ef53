/*
 * Builds boxes with chosen triangle directions, has the inside-out triangles marked, and counts
 * the marks. Most soups are tried both as one mesh and as a mesh for each side, since whether
 * something is enclosed must be judged over the whole part.
 */
#include "cfiles/mesh/insideout.h"

#include "cfiles/mesh/shapes.h"
#include "support/check.h"

namespace {

Soup TurnedOver(Soup soup) {
  // Exchanging two corners reverses the direction round the triangle and so its normal.
  for (Triangle &triangle : soup) std::swap(triangle[0], triangle[1]);
  return soup;
}

// The sides of a box come in pairs of triangles: the lid, the floor, and the walls.
enum class Sides { OneMesh, MeshEach };

// Triangles.
std::ptrdiff_t CountInsideOut(const Soup &soup, Sides sides) {
  const Owned<Geom> part = geom_Create(true, GeomSource::Built);
  // Two triangles make a side, so MeshEach needs a soup of even length in which pairs stay
  // together.
  const std::size_t step = sides == Sides::OneMesh ? soup.size() : 2;
  for (std::size_t i = 0; i < soup.size(); i += step) {
    geom_AddMesh(MeshOf({soup.begin() + i, soup.begin() + i + step}), *part);
  }
  const MeshMark mark = geom_MarkInsideOut(*part);
  std::ptrdiff_t count = 0;
  for (const Owned<Mesh> &mesh : part->meshes) count += std::ranges::count(mesh->triangles, mark, &MeshTriangle::mark);
  return count;
}

TEST(InsideOut, OnlyWhatEnclosesSomethingCanBe) {
  Random random;
  for (int trial = 0; trial < Trials(300); ++trial) {
    const Vec3 size{random.Magnitude(0.05, 500), random.Magnitude(0.05, 500), random.Magnitude(0.05, 500)};
    const CoordFrame frame = random.Frame(1000);
    const Soup box = Placed(BoxSoup({{}, size}), frame), inwards = TurnedOver(box);
    // Without the lid, or without lid and floor, nothing is enclosed, so inward normals are no
    // fault there.
    const Soup tray(inwards.begin() + 2, inwards.end()), tube(inwards.begin() + 4, inwards.end());
    const Soup beside = Placed(BoxSoup({size * 5, size * 6}), frame);
    // The walls of a cavity rightly face into it, so the hollow body has no faults. Turned over as
    // a whole, both shells are wrong: 12 + 12 = 24.
    const Soup hollow = box + TurnedOver(Placed(BoxSoup({size * 0.1, size * 0.9}), frame));
    for (const Sides sides : {Sides::OneMesh, Sides::MeshEach}) {
      ASSERT_EQ(CountInsideOut(box, sides), 0) << trial;
      ASSERT_EQ(CountInsideOut(inwards, sides), 12) << trial;
      ASSERT_EQ(CountInsideOut(tray, sides), 0) << trial;
      ASSERT_EQ(CountInsideOut(tube, sides), 0) << trial;
      ASSERT_EQ(CountInsideOut(inwards + beside, sides), 12) << trial;
      ASSERT_EQ(CountInsideOut(hollow, sides), 0) << trial;
      ASSERT_EQ(CountInsideOut(TurnedOver(hollow), sides), 24) << trial;
    }
    // Two shells in the same place, of which only the inward one may be marked.
    ASSERT_EQ(CountInsideOut(box + inwards, Sides::MeshEach), 12) << trial;

    // Planes in the box, which hide that it encloses something.
    const Soup smaller = Placed(BoxSoup({{}, size * 0.7}), frame);
    Soup planes;
    for (int i = random.Int(1, 30); i > 0; --i) planes = planes + Soup{smaller[0], smaller[1]};
    ASSERT_EQ(CountInsideOut(box + planes, Sides::MeshEach), 0) << trial;
    // Only a lower bound, as triangles of the planes may be marked along with the 12 of the box.
    ASSERT_GE(CountInsideOut(inwards + planes, Sides::MeshEach), 12) << trial;
    ASSERT_GE(CountInsideOut(box + inwards + planes, Sides::MeshEach), 12) << trial;
  }
}

}  // namespace
