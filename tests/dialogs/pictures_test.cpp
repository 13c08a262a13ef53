/*
 * Checks the dialogs' cutting pictures, as rendered images and as the point lists of their passes.
 * The image test wants each picture distinct and unclipped, and a table ties combinations of
 * pattern settings to picture numbers. The direction tests share HasMaterialOnItsRight, which
 * takes a pass and the one after it and tells on which side the uncut stock lies. Stock to the
 * right of the travel stands for climb cutting, stock to the left for conventional.
 */
#include <QBitmap>
#include <QSet>

#include "classlib/TestApplication.h"
#include "dialogs/pictures/catalog.h"
#include "dialogs/pictures/patterns.h"
#include "dialogs/pictures/rounds.h"
#include "dialogs/pictures/walls.h"
#include "support/check.h"

namespace {

using enum CutDirection;

TEST(Pictures, EachIsItsOwnAndStaysOnItsCanvas) {
  const TestApplication application;
  QSet<QByteArray> seen;
  for (const int number : MachiningPictureNumbers()) {
    const QImage image = RenderDrawing(MachiningPicture(number), (2 * kPictureCanvas).toSize()).toImage();
    const QRect inked = QRegion(QBitmap::fromImage(image.createAlphaMask())).boundingRect();
    // The strict form of contains wants a free pixel on every side, so a drawing that is cut off
    // at the canvas edge fails.
    EXPECT_TRUE(image.rect().contains(inked, true)) << number;
    EXPECT_GT(inked.width(), image.width() / 2) << number;
    seen.insert(QByteArray(reinterpret_cast<const char *>(image.constBits()), image.sizeInBytes()));
  }
  EXPECT_EQ(seen.size(), MachiningPictureNumbers().size());
}

TEST(Pictures, PatternsHaveTheirNumbers) {
  const std::map<CutDirection, std::vector<int>> expected{{Climb, {444, 445, 357, 354, 277, 276, 346}},
                                                          {Conventional, {446, 447, 358, 359, 278, 279, 345}},
                                                          {Mixed, {442, 443, 360, 361, 320, 319, 347}}};
  for (const auto &[direction, numbers] : expected) {
    std::vector<int> found;
    // Bit 1 sets the third member and bit 0 the fourth, so for Climb, bits 2 is true, false and
    // must give 357.
    for (const int bits : {0, 1, 2, 3})
      found.push_back(PatternPicture({CutPattern::Linear, direction, bits > 1, bits % 2 == 1}));
    for (const bool outside : {false, true})
      found.push_back(PatternPicture({CutPattern::Offset, direction, outside, true}));
    found.push_back(PatternPicture({CutPattern::PartOffset, direction, true, true}));
    EXPECT_EQ(found, numbers);
  }
}

// The next pass lies where material still stands. With y down, a positive cross product is to the right.
bool HasMaterialOnItsRight(const QPolygonF &pass, const QPolygonF &next) {
  // A pass from (0, 0) to (10, 0) with the next one starting at (0, 5) gives 10 * 5 - 0 * 0 = 50,
  // so the stock is on the right.
  const QPointF ahead = pass[1] - pass[0], aside = next[0] - pass[0];
  return ahead.x() * aside.y() - ahead.y() * aside.x() > 0;
}

TEST(Pictures, ArrowsTellClimbFromConventional) {
  for (const CutPattern pattern : {CutPattern::Linear, CutPattern::Offset, CutPattern::PartOffset}) {
    for (const bool farSide : {false, true}) {
      const std::size_t first = pattern == CutPattern::Offset && farSide;  // that pass goes by the wall
      for (const CutDirection direction : {Climb, Conventional, Mixed}) {
        const std::vector<QPolygonF> passes = PatternPasses({pattern, direction, farSide});
        std::size_t climbing = 0, count = 0;
        for (std::size_t i = first; i + 1 < passes.size(); ++i, ++count)
          climbing += HasMaterialOnItsRight(passes[i], passes[i + 1]);
        // Mixed must fail both equalities, so it needs at least one pair of each kind. With no
        // pairs at all both would hold, and no direction could pass.
        EXPECT_EQ(climbing == count, direction == Climb) << static_cast<int>(pattern) << farSide;
        EXPECT_EQ(climbing == 0, direction == Conventional) << static_cast<int>(pattern) << farSide;
      }
    }
  }
}

TEST(Pictures, RaysSpiralsAndProfilesClimbAsTheySay) {
  for (const CutDirection direction : {Climb, Conventional}) {
    for (const bool other : {false, true}) {
      const std::vector<QPolygonF> rays = RayPasses({.direction = direction, .fromOutside = other, .oneWay = true});
      EXPECT_EQ(HasMaterialOnItsRight(rays[0], rays[1]), direction == Climb) << other;

      const QPolygonF spiral = SpiralPass({direction, other});
      // Two sevenths of the points count as one turn: of 70 points, the heading at point 20 is
      // compared with point 40, on the neighbouring coil.
      const qsizetype turn = spiral.size() * 2 / 7;
      EXPECT_EQ(HasMaterialOnItsRight(spiral.sliced(turn), spiral.sliced(2 * turn)), direction == Climb) << other;
      // A spiral that starts outside has its first point farther from the centre (120, 60) than
      // its last.
      EXPECT_EQ(QLineF(spiral.first(), {120, 60}).length() > QLineF(spiral.last(), {120, 60}).length(), other);

      const std::vector<QPolygonF> profile = ProfilePasses({direction, other ? CutSide::Left : CutSide::Right});
      EXPECT_EQ(HasMaterialOnItsRight(profile[0], profile[1]), direction == Climb) << other;
      EXPECT_EQ(profile[0][0].y() < profile[2][0].y(), other) << "left of a curve that runs to the right is above";
    }
  }
}

}  // namespace
