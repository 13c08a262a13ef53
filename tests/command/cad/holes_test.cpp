// Whether "All Flat Area Regions" and "Select Holes" find the round rims of real parts: those of other people that may
// lie beside the checkout, and are looked through here edge by edge.
#include <filesystem>
#include <map>

#include "command/base/PickRig.h"
#include "objects/Picking.h"
#include "support/check.h"
#include "support/files.h"

namespace {

constexpr int kAllFlatAreaRegions = 33145;
constexpr double kDiameterTolerance = 0.01;

std::vector<std::string> SampleParts() {
  std::vector<std::string> paths;
  for (const char *folder : {"../shared/samples/step", "../shared/samples/parts"}) {
    // With an error code a folder that isn't there gives an empty range instead of an exception.
    std::error_code missing;
    for (const auto &entry : std::filesystem::directory_iterator(SourcePath(folder), missing)) {
      const std::string type = QString::fromStdString(entry.path().extension().string()).toLower().toStdString();
      if (type == ".stp" || type == ".step" || type == ".stl") paths.push_back(entry.path().string());
    }
  }
  return paths;
}

// Where a level face ends at an upright wall.
bool IsRimEdge(const MeshEdge &edge) {
  // The normals of both triangles are read next, so an edge with one triangle or more than two is
  // left out.
  if (!edge.IsLive() || mesh_CountLiveTriangles(edge) != 2) return false;
  const double a = std::abs(edge.triangles[0]->normal.z), b = std::abs(edge.triangles[1]->normal.z);
  // One normal is vertical, up or down, and the other within about 0.6 degrees of horizontal. An
  // edge inside a level face fails the second condition, as both its values are near 1.
  return std::max(a, b) > 1 - 1e-6 && std::min(a, b) < 0.01;
}

// Loops of such edges, as their corners.
std::vector<std::vector<Vec3>> RimLoops(const Mesh &mesh) {
  // Each rim edge is entered from both ends, so a corner on a plain loop has exactly two
  // neighbours.
  std::map<const MeshVertex *, std::vector<const MeshVertex *>> neighbours;
  for (const MeshEdge &edge : mesh.edges) {
    if (!IsRimEdge(edge)) continue;
    for (const int end : {0, 1}) neighbours[edge.vertices[end]].push_back(edge.vertices[1 - end]);
  }
  std::vector<std::vector<Vec3>> loops;
  while (!neighbours.empty()) {
    std::vector<Vec3> loop;
    const MeshVertex *const first = neighbours.begin()->first, *next = first;
    bool isSimple = true, isClosed = false;
    while (next) {
      // Taking the corner out of the map marks it as visited, which is what ends the walk and the
      // loop around it.
      const auto around = neighbours.extract(next).mapped();
      isSimple = isSimple && around.size() == 2;
      // Overwritten at each corner, so in the end it tells whether the last one is joined to the
      // first.
      isClosed = std::ranges::count(around, first) > 0;
      loop.push_back(next->position);
      const auto found = std::ranges::find_if(around, [&](const MeshVertex *v) { return neighbours.contains(v); });
      next = found == around.end() ? nullptr : *found;
    }
    // RoundOf wants more than 6 corners anyway.
    if (isSimple && isClosed && loop.size() > 6) loops.push_back(loop);
  }
  return loops;
}

struct Round {
  Vec3 centre;
  double radius = 0;
};

// None unless the corners at which the loop turns lie on one circle, in steps of less than a sixth.
std::optional<Round> RoundOf(const std::vector<Vec3> &loop) {
  std::vector<Vec3> corners;
  for (std::size_t i = 0; i < loop.size(); ++i) {
    const Vec3 &before = loop[(i + loop.size() - 1) % loop.size()], &after = loop[(i + 1) % loop.size()];
    const Vec3 in = UnitOrZero(loop[i] - before), out = UnitOrZero(after - loop[i]);
    // Leaves out points along a straight side: they lie inside the circle, not on it, and would
    // fail the distance check below.
    if (std::abs(CrossXY(in, out)) > 1e-3) corners.push_back(loop[i]);
  }
  if (corners.size() <= 6) return std::nullopt;
  // Three corners about a third of the loop apart, for a well-defined circle: 0, 4 and 8 of 12.
  // The last two are taken relative to the first.
  const Vec3 &a = corners[0], b = corners[corners.size() / 3] - a, c = corners[2 * corners.size() / 3] - a;
  const double twice = 2 * CrossXY(b, c);
  if (std::abs(twice) < 1e-9) return std::nullopt;
  // The point equally far from all three. With a at the origin, b = (2, 0) and c = (0, 2), twice
  // is 8 and the centre (1, 1). Corners in line make twice 0, hence the return above.
  const Vec3 centre =
      a + Vec3{(c.y * DotXY(b, b) - b.y * DotXY(c, c)) / twice, (b.x * DotXY(c, c) - c.x * DotXY(b, b)) / twice, 0};
  const double radius = DistanceXY(centre, a);
  for (std::size_t i = 0; i < corners.size(); ++i) {
    const Vec3 &next = corners[(i + 1) % corners.size()];
    if (std::abs(DistanceXY(corners[i], centre) - radius) > 1e-3) return std::nullopt;
    // A chord as long as the radius spans 60 degrees, so this rejects circles with a wide piece
    // cut off straight.
    if (DistanceXY(corners[i], next) > radius) return std::nullopt;
  }
  return Round{centre, radius};
}

TEST(RealParts, EveryRoundRimIsSelectedAsAHole) {
  const std::vector<std::string> paths = SampleParts();
  if (paths.empty()) GTEST_SKIP() << "no sample parts";
  int rims = 0;
  for (const std::string &path : paths) {
    PickRig rig;
    Completeness completeness{};
    if (rig.doc.fileMan.OpenPart(path, {}, completeness) != Status::Ok) continue;  // there are files without a solid
    rig.frame.RouteCommand(kAllFlatAreaRegions);
    // From 0 to infinity, so that no hole is left out for its size.
    const ObjectList holes = FilterHoles(0, HUGE_VAL, rig.doc.database.GetObjects(kAllCurves));
    for (const MGraphic *surface : rig.doc.database.GetObjects(kAllSurfaces)) {
      for (const std::vector<Vec3> &loop : RimLoops(*surface->GetMesh())) {
        const std::optional<Round> rim = RoundOf(loop);
        if (!rim) continue;
        ++rims;
        const bool isFound = std::ranges::any_of(holes, [&](MGraphic *hole) {
          const auto found = hole->AsCurve()->GetRadiusOrCentreDistance();
          // Half the tolerance for the radius, as it is meant for the diameter.
          return found && Distance(found->centre, rim->centre) <= kDiameterTolerance &&
                 std::abs(found->radius - rim->radius) <= kDiameterTolerance / 2;
        });
        EXPECT_TRUE(isFound) << path << ": radius " << rim->radius << " at " << rim->centre.x << ' ' << rim->centre.y
                             << ' ' << rim->centre.z;
      }
    }
  }
  // Guards against passing because hardly any rims were recognised and compared.
  EXPECT_GT(rims, 100);
}

}  // namespace
