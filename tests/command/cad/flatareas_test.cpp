// Whether the outlines of a part's level faces run so that the part lies to their left, seen from outside.
#include "cfiles/mesh/shapes.h"
#include "cfiles/trace/figures.h"
#include "command/base/PickRig.h"
#include "support/check.h"

namespace {

constexpr int kSingleFlatAreaRegion = 33144, kAllFlatAreaRegions = 33145;
constexpr double kHeight = 5;

struct Boxes : PickRig {
  // Each side is a surface of its own, as in a STEP file.
  Boxes() {
    const Soup box = BoxSoup({{}, {20, 10, kHeight}});
    for (std::size_t i = 0; i < box.size(); i += 2) AddSurface(MeshOf({box[i], box[i + 1]}));
  }

  // Of the new curves; of the upper face first.
  std::vector<double> AreasBy(int command) {
    frame.RouteCommand(command);
    std::vector<double> areas;
    const ObjectList curves = doc.database.GetObjects(kAllCurves);
    for (const bool isTop : {true, false}) {
      for (const MGraphic *curve : curves) {
        if ((curve->GetBoundingBox().min.z > kHeight / 2) == isTop) areas.push_back(SignedArea(*curve->GetTrace()));
      }
    }
    doc.database.DeleteObjects(curves, Force::Yes);
    return areas;
  }
};

TEST(FlatAreas, OutlinesRunRoundThePartAlsoWhenItIsMirrored) {
  Boxes rig;
  EXPECT_EQ(rig.AreasBy(kAllFlatAreaRegions), (std::vector<double>{200, -200}));
  rig.doc.database.TransformObjects(kAllObjects, MirrorAt{MirrorPlane::YZ, {}});
  EXPECT_EQ(rig.AreasBy(kAllFlatAreaRegions), (std::vector<double>{200, -200}));

  // One face alone doesn't tell that it is inside out.
  for (MGraphic *surface : rig.doc.database.GetObjects(kAllSurfaces)) {
    if (surface->GetBoundingBox().min.z == kHeight) rig.doc.database.SelectSurfaces({surface});
  }
  EXPECT_EQ(rig.AreasBy(kSingleFlatAreaRegion), (std::vector<double>{200}));

  // Together with a copy that touches it the part encloses nothing.
  MDataBase &database = rig.doc.database;
  database.AddObjects(objects_CopyTransformed(database.GetObjects(kAllSurfaces), MirrorAt{MirrorPlane::YZ, {}}));
  EXPECT_EQ(rig.AreasBy(kAllFlatAreaRegions), (std::vector<double>{200, 200, -200, -200}));
}

}  // namespace
