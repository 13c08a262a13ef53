/*
 * Checks which drawn curves count towards the box of a part that has no surfaces. Figures are
 * added to a plate as named traces, and GetPartBox is compared either with a box made up from the
 * figures that should count or with the box of the whole geometry. Grooves, slots and notes that
 * overhang the plate must not widen it, while lugs, ears and further panels must. Random order,
 * units and frames make sure that the answer does not hang on how the part was drawn.
 */
#include "CmdTargets/part/PartModel.h"
#include "cfiles/trace/TraceTransform.h"
#include "cfiles/trace/figures.h"
#include "support/check.h"
#include "support/random.h"

namespace {

void Add(Owned<Trace> curve, const char *name, PartModel &part) {
  part.database.AddTraces(ListOf(std::move(curve)), {{.name = name}});
}

std::vector<Vec3> Around(const Vec3 &low, const Vec3 &high) { return Positions(*Rectangle(low, high)); }

// On a plate from 0,0 to 200,100, in millimetres.
TEST(PartOutline, CountsWhatMakesThePartAndNotWhatIsDrawnAcrossItsEdge) {
  struct Drawn {
    const char *what;
    // Whether the figure belongs in the expected box, whatever else is drawn with it.
    bool counts;
    std::vector<Vec3> points;
  };
  const Drawn all[] = {
      {"groove", false, Around({-10, 40, 0}, {210, 46, 0})},
      {"open-ended slot", false, Around({150, 10, 0}, {205, 20, 0})},
      {"groove up to the edge", true, Around({0, 60, 0}, {200, 66, 0})},
      {"short open slot", false, Around({160, 88, 0}, {180, 112, 0})},
      {"rebate", false, Around({-12, -12, 0}, {212, 10, 0})},
      {"shoulder of a tenon", false, Around({-10, -8, 0}, {15, 108, 0})},
      {"stem of a T", true, Around({80, -60, 0}, {120, 10, 0})},
      {"lug", true, Around({190, 75, 0}, {227, 95, 0})},
      {"next panel", true, Around({20, 99.9, 0}, {150, 120, 0})},
      {"ear", true, {{190, 50, 0}, {202, 50, 0}, {212, 60, 0}, {202, 70, 0}, {190, 70, 0}, {190, 50, 0}}},
      {"second plate", true, Around({-5, 30, 0}, {195, 140, 0})},
      {"middle line", false, {{-15, 50, 0}, {215, 50, 0}}},
      {"line that ends on the plate", true, {{50, 50, 0}, {50, 130, 0}}},
      {"bent line", true, {{-20, 50, 0}, {100, 55, 0}, {220, 50, 0}}},
      {"line beside it", true, {{-20, 150, 0}, {220, 150, 0}}}};
  Random random;
  for (int trial = Trials(300); trial > 0; --trial) {
    PartModel part;
    part.SetUnitMode(kUnitModes[random.Int(0, 1)]);
    // The table is in millimetres, so an inch part gets its figures scaled by 1 / 25.4.
    const double size = 1 / kMillimetresPer[part.GetUnitMode()];
    BoundingBox expected;
    // Half of the trials ask for the box in a frame turned within the XY plane, where the edges of
    // the plate no longer run along the axes.
    const CoordFrame frame = random.Chance() ? CoordFrame{} : random.FrameXY(300);
    const auto add = [&](Owned<Trace> curve, bool counts) {
      trace_Scale(*curve, size);
      // Taken from the scaled curve and in the same frame, before the part takes the curve over.
      // Transforming a finished box instead would give one that is too large in a turned frame.
      if (counts) expected = bbox_Union(expected, trace_GetBoundingBoxInFrame(&frame, *curve));
      Add(std::move(curve), "", part);
    };
    // The plate comes before or after the rest, as the result may not depend on the order of
    // drawing.
    const bool plateFirst = random.Chance();
    if (plateFirst) add(Rectangle({}, {200, 100, 0}), true);
    std::string drawn;
    for (const auto &[what, counts, points] : all) {
      // About four or five of the fifteen figures are drawn in a trial, so they are judged next to
      // changing neighbours.
      if (!random.Chance(0.3)) continue;
      drawn += std::string(what) + ", ";
      add(Polyline(points), counts);
    }
    if (!plateFirst) add(Rectangle({}, {200, 100, 0}), true);
    const BoundingBox box = part.GetPartBox(&frame);
    EXPECT_TRUE(IsNear(box.min, expected.min, 1e-6) && IsNear(box.max, expected.max, 1e-6)) << drawn;
  }
}

// By the widths of usual mills the step round a small plate is drawn larger than that. The hole of an ear shows that it
// is no rebate.
TEST(PartOutline, KeepsASmallPlateInItsStepAndAnEarWithAHole) {
  Random random;
  for (int trial = Trials(100); trial > 0; --trial) {
    const Vec3 size = {random.Real(40, 120), random.Real(40, 120)};
    const double mill = random.Real(6, 49), step = random.Real(3, 8);
    PartModel part;
    Add(Rectangle({}, size), "", part);
    if (random.Chance()) {
      // Starts inside the plate by the step and runs past its far corner by the width of the mill.
      // It has to count, unlike the rebate on the large plate.
      Add(Rectangle({step, step}, size + Vec3{mill, mill}), "", part);
    } else {
      // The ear reaches 12 beyond the right edge, from y = 5 to 25.
      Add(Rectangle({size.x - 15, 5}, {size.x + 12, 25}), "", part);
      // The hole stays inside the ear: its right side is at most 7 + 3 = 10 beyond the edge, and
      // its height runs at most from 7 to 23.
      const Vec3 hole = {size.x + random.Real(1, 7), 15}, half = {2, random.Real(2, 8)};
      Add(random.Chance() ? Circle(hole, 3) : Rectangle(hole - half, hole + half), "", part);
    }
    EXPECT_EQ(part.GetPartBox(), part.GetGeometryBoundingBox());
  }
}

// The sides of this outline don't meet, and a notch is drawn across each.
TEST(PartOutline, CountsTheSidesOfAnOutlineWithNotches) {
  PartModel part;
  const Vec3 corners[] = {{50, 0, 0}, {100, 50, 0}, {50, 100, 0}, {0, 50, 0}};
  for (int i = 0; i < 4; ++i) {
    const Vec3 &from = corners[i], &to = corners[(i + 1) % 4], middle = Midpoint(from, to);
    // The side starts one hundredth of the way along, which leaves a gap of about 0.7 at the
    // corner. The end of the side before still touches that corner, so the full box is 100 x 100.
    Add(Polyline({Lerp(from, to, 0.01), to}), "", part);
    Add(Rectangle(middle - Vec3(6, 6, 0), middle + Vec3(6, 6, 0)), "", part);
  }
  EXPECT_EQ(part.GetPartBox(), part.GetGeometryBoundingBox());
}

TEST(PartOutline, LeavesOutNotesBesideIt) {
  const BoundingBox plate{{}, {200, 100, 0}};
  struct Note {
    const char *name;
    std::vector<Vec3> places;
    double height;
    bool counts;
  };
  const Note notes[] = {{"Text1", {{10, -30, 0}, {20, -30, 0}}, 8, false},
                        {"MText12", {{210, 10, 0}, {210, 130, 0}}, 8, false},
                        {"Text1", {{10, -60, 0}}, 26, true},               // to be engraved
                        {"Text1", {{10, -30, 0}, {10, 120, 0}}, 8, true},  // round the plate
                        {"Text1", {{10, -30, 0}, {20, -4, 0}}, 8, true},   // across its edge
                        {"Polyline1", {{10, -30, 0}}, 8, true},            // drawn here
                        {"Texture", {{10, -30, 0}}, 8, true}};
  for (const auto &[name, places, height, counts] : notes) {
    PartModel part;
    for (const Vec3 &place : places) Add(Rectangle(place, place + Vec3(5, height, 0)), name, part);
    // Without a plate there is nothing for the letters to be notes to, so they are the part.
    EXPECT_EQ(part.GetPartBox(), part.GetGeometryBoundingBox());  // letters alone
    Add(Rectangle(plate.min, plate.max), "", part);
    // This groove overhangs the plate at both ends and is left out in every row. The box therefore
    // equals the plate exactly when the letters are left out too.
    Add(Rectangle({-10, 40, 0}, {210, 46, 0}), "", part);
    const BoundingBox all = part.GetPartBox();
    EXPECT_EQ(all == plate, !counts) << name << places.size();
    Add(Rectangle({300, 0, 0}, {400, 90, 0}), "", part);  // a second plate
    // Beside two plates the letters count again, so the lower edge is that of the whole geometry.
    // The groove still does not, or the box would begin at x = -10.
    EXPECT_EQ(part.GetPartBox().min.y, part.GetGeometryBoundingBox().min.y);
    EXPECT_EQ(part.GetPartBox().min.x, 0);
  }
}

}  // namespace
