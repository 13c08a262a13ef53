/*
 * Checks that faces which share a circle, but are stroked from different starting angles, let no
 * ray of a height map through between them.
 */
#include "cfiles/contact/stock/GBUFF.h"
#include "cfiles/nurbs/NlibFacet.h"
#include "cfiles/nurbs/faces.h"
#include "kits/nlib/construct.h"
#include "kits/nlib/splines.h"
#include "support/check.h"

namespace {

NlibSurface Square20At(double z) {
  NlibSurface plane;
  EXPECT_OK(N_cmsbil({0, 0, z}, {20, 0, z}, {0, 20, z}, {20, 20, z}, plane));
  return plane;
}

TEST(Cracks, BetweenFacesLeaveNoPinholeInAHeightMap) {
  const Owned<Geom> part = geom_Create(true, GeomSource::Built);
  const NlibCurve outline = PolygonCurve({{0, 0}, {1, 0}, {1, 1}, {0, 1}});
  // On the square of 20 the large hole has radius 6 about (10, 10), and the next face fills it.
  // The small one, of radius 1 about (2, 2), stays open down to the floor at 0.
  geom_AddFace(FaceOf(Square20At(5), {outline, ArcCurve({0.5, 0.5}, 0.3), ArcCurve({0.1, 0.1}, 0.05)}), *part);
  geom_AddFace(FaceOf(Square20At(5), {ArcCurve({0.5, 0.5}, 0.3, 11, 371)}), *part);  // stroked at other points
  geom_AddFace(FaceOf(Square20At(0), {}), *part);
  ASSERT_OK(geom_FacetSurfaces(0.01, *part));
  Owned<HeightMap> map;
  ASSERT_OK(GBUFF_CreateFromGeom(kMapHeights, *part, 0.047, map));
  for (int i = 3; map->X(i) < 20; ++i) {
    for (int j = 3; map->Y(j) < 20; ++j) {
      const Vec3 top = map->Point({i, j});
      const double besideHole = DistanceXY(top, {2, 2}) - 1;
      ASSERT_TRUE(std::abs(besideHole) < 0.01 || top.z == (besideHole < 0 ? 0 : 5)) << top;
    }
  }
}

}  // namespace
