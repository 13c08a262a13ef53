/*
 * Applies one change at a time to a fresh set of two lines and checks its box, its number of
 * traces and whether its id has changed. Asking for the box after the change shows that it does
 * not go stale.
 */
#include "cfiles/trace/cvgeom.h"

#include "cfiles/trace/figures.h"
#include "support/check.h"

namespace {

TEST(CurveSet, BoxAndIdFollowEveryChange) {
  const BoundingBox before{{1, 0, 0}, {2, 3, 0}};
  const Vec3 step{10, 0, 0};
  // A translation by 3 copies leaves the originals and adds 3 * 2 traces, so the count is 8 and
  // the box reaches x = 2 + 3 * 10 = 32. With 0 copies the originals move, giving x from 11 to 12
  // and a new id.
  const struct {
    std::function<void(CurveSet &)> change;
    BoundingBox box;
    int count;
    bool newId;
  } cases[] = {
      // clang-format off
      {[&](CurveSet &s) { EXPECT_OK(cvgeom_TranslateTraces(3, s, step, s.traces)); }, {{1, 0}, {32, 3}}, 8, false},
      {[&](CurveSet &s) { EXPECT_OK(cvgeom_TranslateTraces(0, s, step, s.traces)); }, {{11, 0}, {12, 3}}, 2, true},
      {[&](CurveSet &s) { EXPECT_EQ(cvgeom_TranslateTraces(-1, s, step, s.traces), Status::BadArgument); },
       before, 2, false},
      {[](CurveSet &s) { EXPECT_OK(cvgeom_RotateTraces(2, s, {}, kAxisZ, kPi / 2, s.traces)); },
       {{-3, -3}, {2, 3}}, 6, false},
      {[](CurveSet &s) { EXPECT_OK(cvgeom_RotateTraces(0, s, kAxisX, kAxisZ, kPi / 2, s.traces)); },
       {{-2, 0}, {1, 1}}, 2, true},
      {[](CurveSet &s) { cvgeom_Mirror(true, s, MirrorPlane::YZ, {}); }, {{-2, 0}, {2, 3}}, 4, true},
      {[](CurveSet &s) { cvgeom_Mirror(false, s, MirrorPlane::XZ, {9, 5}); }, {{1, 7}, {2, 10}}, 2, true},
      {[](CurveSet &s) { cvgeom_Scale(s, 2); }, {{2, 0}, {4, 6}}, 2, true},
      {[](CurveSet &s) { cvgeom_Scale(s, 1); }, before, 2, false},
      {[&](CurveSet &s) { cvgeom_TransformByFrame(FrameMapping::ToLocal, s, {step}); }, {{-9, 0}, {-8, 3}}, 2, true},
      {[](CurveSet &s) { cvgeom_ResolveCrossings(s); }, before, 1, false},
      {[](CurveSet &s) { cvgeom_SetTraces(s, ListOf(Rectangle({}, {5, 5}))); }, {{0, 0}, {5, 5}}, 1, false},
      {[](CurveSet &s) { cvgeom_SetTraces(s, {}); }, before, 2, false},
      {[](CurveSet &s) { EXPECT_OK(cvgeom_StrokeNurbsCurves(0.01, s)); }, before, 2, false},
      // clang-format on
  };
  for (const auto &c : cases) {
    SCOPED_TRACE(&c - cases);
    const Owned<CurveSet> set = cvgeom_Create(CurveUnits::Millimetres, CurveSource::Built);
    // Taken before the traces are added, so a row with `newId` false also requires that adding
    // them leaves the id alone.
    const ObjectId id = set->id;
    cvgeom_AddTrace(Polyline({{1, 0}, {2, 0}}), *set);
    // Ends where the first line ends, at (2, 0), which lets resolving the crossings turn the two
    // into one trace.
    cvgeom_AddTrace(Polyline({{2, 3}, {2, 0}}), *set);
    EXPECT_LT(set->traces.head->objectId, set->traces.head->next->objectId);
    c.change(*set);
    EXPECT_TRUE(IsNear(cvgeom_GetBox(*set).min, c.box.min));
    EXPECT_TRUE(IsNear(cvgeom_GetBox(*set).max, c.box.max));
    EXPECT_EQ(cvgeom_CountTraces(set.get()), c.count);
    EXPECT_EQ(set->id != id, c.newId);
  }
}

}  // namespace
