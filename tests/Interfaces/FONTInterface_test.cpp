/*
 * Sets short texts as outline curves and judges them by curve count, bounding box and area. Most
 * tests go through Set, and BoxOf reduces its curves to one box. The last test also changes the
 * general tolerance, which is shared state, so its measurements depend on the order of the calls.
 */
#include "Interfaces/FONTInterface.h"

#include "cfiles/base/geometry/bs.h"
#include "cfiles/trace/TraceMeasure.h"
#include "support/check.h"

namespace {

TraceList Set(const FontTextParams &params, std::u16string_view text) {
  TraceList curves;
  EXPECT_OK(FONTInterface_TextToCurves(params, text, curves));
  return curves;
}

BoundingBox BoxOf(const FontTextParams &params, std::u16string_view text) {
  return trace_GetListBoundingBox(Set(params, text));
}

TEST(Font, LettersAreClosedOutlinesOfTheHeightAskedFor) {
  const FontTextParams line{.layoutMode = TextLayout::Line, .insertionPoint = {20, 30}, .textHeight = 10};
  const TraceList curves = Set(line, u"B8 \u00F6");
  EXPECT_EQ(std::distance(curves.begin(), curves.end()), 10);
  for (const TraceListNode &node : curves) EXPECT_EQ(trace_FirstPosition(*node.trace), trace_LastPosition(*node.trace));
  const auto [low, high] = BoxOf(line, u"M");
  EXPECT_LT(Distance(low, {21, 30}), 0.5);
  EXPECT_NEAR(high.y, 40, 1e-6);
}

TEST(Font, ABoxBreaksLinesAndHangsAtItsAttachment) {
  FontTextParams box{.layoutMode = TextLayout::Box, .textHeight = 6, .boxWidth = 100, .boxHeight = 16, .wrapWidth = 0};
  EXPECT_NEAR(BoxOf(box, u"M\nM").min.y, -16, 1e-6);
  box.attachment = TextAttachment::BottomRight;
  const auto [low, high] = BoxOf(box, u"M\nMM");
  EXPECT_NEAR(low.y, 0, 1e-6);
  // Accepts -1 to 0, so the longer line may end just short of the attachment point but not pass
  // it.
  EXPECT_NEAR(high.x, -0.5, 0.5);
}

TEST(Font, TextsOfOneHeightStandOnOneLine) {
  const FontTextParams box{
      .layoutMode = TextLayout::Box, .textHeight = 6, .wrapWidth = 0, .attachment = TextAttachment::BottomLeft};
  EXPECT_NEAR(BoxOf(box, u"M").min.y, 0, 1e-6);
  EXPECT_NEAR(BoxOf(box, u"Mg,").max.y, 6, 1e-6);
  // The g below the baseline in the last line must not push the line above it upwards.
  EXPECT_NEAR(BoxOf(box, u"g\nMg").max.y - BoxOf(box, u"g\nMo").max.y, 0, 1e-6);
  EXPECT_EQ(FONTInterface_FindMissingLetters(box, WideString(u"M \uE123g\uE123")), u"\uE123");
}

TEST(Font, TallLettersAreAsRoundAsSmallOnes) {
  const auto measureLetter = [](double height) {
    const TraceList curves = Set({.layoutMode = TextLayout::Line, .textHeight = height}, u"S");
    double area = 0;
    EXPECT_OK(trace_GetArea(*curves.head->trace, area));
    return area;
  };
  for (const double height : {2.0, 10.0, 300.0}) {
    // This area is taken before the tolerance is tightened. The allowance grows with the height,
    // as an outline's length does, while area grows with its square: 0.16 at height 2, 24 at 300.
    const double area = measureLetter(height), within = 0.01 * 8 * height;
    bs_SetTolerance(Tolerance::General, 1e-5);
    EXPECT_NEAR(area, measureLetter(height), within);
    // Put back because the next height's first measurement must run at the coarser setting again.
    bs_SetTolerance(Tolerance::General, 0.01);
  }
}

}  // namespace
