/*
 * Checks the box index against a plain loop over random boxes, then counts how much of a large
 * index a search looks at and whether it stops once the callback returns false.
 */
#include "cfiles/curves/BoxIndex.h"

#include "cfiles/curves/cv.h"
#include "support/check.h"
#include "support/random.h"

namespace {

// With whole coordinates, so that many boxes touch or are the same.
BoundingBox RandomBox(Random &random) {
  if (random.Chance(0.02)) return {};
  const Vec3 low{double(random.Int(-30, 30)), double(random.Int(-30, 30)), random.Real(-99, 99)};
  BoundingBox box = cv_BoxOfTwoPoints(low, low + Vec3{double(random.Int(0, 6)), double(random.Int(0, 6))});
  if (random.Chance(0.02)) box.max.x = DBL_MAX;
  return box;
}

std::vector<BoundingBox> RowOfBoxes(int count) {
  std::vector<BoundingBox> boxes;
  // 7919 shares no factor with 10000, so that count gets each y from 0 to 9999 once, in scattered
  // order.
  for (int i = 0; i < count; ++i) boxes.push_back({{0, i * 7919 % count + 0.0}, {1, i * 7919 % count + 0.5}});
  return boxes;
}

}  // namespace

TEST(BoxIndex, FindsWhatAPlainLoopFinds) {
  Random random;
  std::vector<int> found;
  for (int count = 0; count < 600; count += 1 + count / 8) {
    std::vector<BoundingBox> boxes(count);
    for (BoundingBox &box : boxes) box = RandomBox(random);
    const BoxIndex index(boxes);
    for (int trial = 0; trial < Trials(200); ++trial) {
      const BoundingBox window = RandomBox(random);
      std::vector<int> expected;
      for (int i = 0; i < count; ++i) {
        if (bbox_Overlaps2D(boxes[i], window)) expected.push_back(i);
      }
      // Nothing clears found between trials, so the index must replace its contents, and in
      // ascending order, as the loop above lists them.
      index.FindOverlaps(window, found);
      ASSERT_EQ(found, expected);
    }
  }
}

TEST(BoxIndex, LooksAtFewBoxesAndStopsWhenTold) {
  const BoxIndex index(RowOfBoxes(10000));
  int looks = 0, visits = 0;
  index.Search([&](const BoxIndex::Rect &r) { return ++looks, r.minY <= 4321.2 && r.maxY >= 4321.2; },
               [&](int) { ++visits; });
  EXPECT_EQ(visits, 1);
  EXPECT_LT(looks, 50);
  // visits is still 1 from the search, so the callback returns false at its third call, when
  // visits reaches 4.
  index.ForEachOverlap({{0, 0}, {1, 9999}}, [&](int) { return ++visits < 4; });
  EXPECT_EQ(visits, 4);
}
