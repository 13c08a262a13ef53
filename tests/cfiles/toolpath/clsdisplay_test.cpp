/*
 * Checks what is drawn for a toolpath without a real display. The fixture puts its own handlers
 * into the host's table, and they write each line to a string that the tests compare. Colour, line
 * count and end height are enough to tell which class a move was drawn as and whether a kept
 * drawing was renewed.
 */
#include "cfiles/toolpath/clsdisplay.h"

#include "cfiles/base/text/text.h"
#include "cfiles/toolpath/clsbuild.h"
#include "cfiles/toolpath/edit/clstransform.h"
#include "cfiles/toolpath/tracer.h"

namespace {

// The red of each colour is a letter.
constexpr ToolpathDisplayStyle kStyle{{'r'}, {'c'}, {'a'}, {'e'}, {'t'}, {'n'}, {'p'}, {'d'}};

// Notes each polyline as its colour, its number of lines and the height of its end: "c2:-1".
struct Display : testing::Test {
  std::string drawn;
  char color = '?';
  double width = 2;

  // The handlers in the shared table hold the address of this fixture, so they are good only while
  // its test runs.
  Display() {
    HostDisplay &display = host_Table().display;
    display.setColor = [this](RgbColor rgb) { color = static_cast<char>(rgb.red); };
    // Hands back the width before, as the caller may need it to restore the old one.
    display.setLineWidth = [this](double next) { return std::exchange(width, next); };
    display.drawPolyline = [this](std::span<const Vec3> points) {
      drawn += text_Format("%c%zu:%g%s ", color, points.size() - 1, points.back().z, width == 10 ? "!" : "");
    };
    display.drawColoredLine = [this](DisplayColor index, const Vec3 &, const Vec3 &to) {
      drawn += text_Format("#%d:%g ", static_cast<int>(index), to.z);
    };
  }

  // The draw call is the argument, so it has run by the time the text is taken. Taking it empties
  // the string for the next call.
  std::string Drawn(Status status) {
    EXPECT_OK(status);
    return std::exchange(drawn, "");
  }
};

TEST_F(Display, ColoursFollowClassesArcsAndCycles) {
  const Owned<ClsToolpath> toolpath = ToolpathOf(
      "0,0,9 0,0,8 ENGAGE 1,0,1 ZLEVEL 1,0,0 CIRCLE/0,0,0,0,0,1,1 -1,0,0 0,0,7 PAINT/COLOR,7 0,0,9 DRILL 3,0,0 "
      "CYCLE/OFF 3,0,9");
  // The first line has no class yet and keeps the colour set before. ZLEVEL neither changes the
  // colour nor splits the polyline, so ENGAGE gives one piece of two lines.
  EXPECT_EQ(Drawn(cls_DrawToolpath(kStyle, *toolpath)), "?1:8 e2:0 a100:0 e1:7 r1:9 #4:9 #4:2 #3:-5 #3:2 t1:9 ");
  color = '?';
  // Record 8 itself is still drawn, but here the line after the arc is in the cut colour.
  EXPECT_EQ(Drawn(cls_DrawToolpathUpTo(kStyle, *toolpath, bslist_GetAt(toolpath->records, 8))),
            "?1:8 e2:0 a100:0 c1:7 ");

  // With no pen position, the first line goes to height 2 instead of 9. The cursor stops on
  // CYCLE/OFF, where the caller can carry on.
  std::optional<Vec3> pen;
  const ClsRecord *cursor = bslist_GetAt(toolpath->records, 11);
  cls_DrawCycleMoves(*toolpath, pen, cursor, true);
  EXPECT_EQ(drawn, "#4:2 #4:2 #3:-5 #3:2 ");
  EXPECT_TRUE(cursor->IsKeyword("CYCLE", "OFF"));
}

TEST_F(Display, KeptLinesGoWithEveryEdit) {
  const Owned<ClsToolpath> toolpath = ToolpathOf("CUT 0,0,0 1,0,0");
  ToolpathDisplayStyle thick = kStyle;
  thick.lineWidth = 20;
  // A style width of 20 reaches the display as 10, which the "!" shows.
  EXPECT_EQ(Drawn(cls_DrawToolpath(thick, *toolpath)), "c1:0! ");
  const ClsDrawing *kept = toolpath->drawing.get();
  EXPECT_EQ(Drawn(cls_DrawToolpath(kStyle, *toolpath)), "c1:0 ");
  EXPECT_EQ(toolpath->drawing.get(), kept);
  cls_AddGoto({2, 0, 0}, *toolpath);
  EXPECT_EQ(Drawn(cls_DrawToolpath(kStyle, *toolpath)), "c2:0 ");
  cls_Translate(*toolpath, kAxisZ);
  EXPECT_EQ(Drawn(cls_DrawToolpath(kStyle, *toolpath)), "c2:1 ");
  // The origin is set directly, with no call that could drop the kept lines, yet the height must
  // follow: 1 + 4 = 5.
  toolpath->msys.origin.z = 4;
  EXPECT_EQ(Drawn(cls_DrawToolpath(kStyle, *toolpath)), "c2:5 ");
}

TEST_F(Display, LevelsAreThoseThatCut) {
  const Owned<ClsToolpath> toolpath = ToolpathOf(
      "TRANSFER ZLEVEL 0,0,9 ZLEVEL 1,0,8 1,0,7 CUT 1,0,3 2,0,2 ZLEVEL 2,0,1 2,0.3,0.4,0,0,1 RETRACT 2,0,-9");
  // The first of the three ZLEVEL markers has only a transfer behind it and gives no level. Round
  // a rotary line the value is the distance from the axis: 0.3 and 0.4 give 0.5.
  EXPECT_EQ(cls_CollectZLevelValues({}, *toolpath).elements, (std::vector<double>{2, 1}));
  EXPECT_NEAR(cls_CollectZLevelValues(ClsRotaryLine{{}, kAxisX}, *toolpath).back(), 0.5, 1e-12);

  int index = 0;
  std::optional<double> value;
  EXPECT_EQ(Drawn(cls_DrawZLevel({}, kStyle, *toolpath, index, value)), "t1:7 c2:2 ");
  EXPECT_EQ(value, 2);
  // Index 2 is past the two levels 0 and 1, so everything is drawn and the index becomes
  // kAllLevels.
  index = 2;
  EXPECT_EQ(Drawn(cls_DrawZLevel({}, kStyle, *toolpath, index, value)), "t2:7 c4:0.4 r1:-9 ");
  EXPECT_TRUE(index == kAllLevels && !value);
}

TEST_F(Display, PicksTheNearestPositionInTheWorld) {
  host_Table().display.worldToWindow = [](const Vec3 &point) { return WindowPoint{int(point.x), int(point.y)}; };
  const Owned<ClsToolpath> toolpath = ToolpathOf("RAPID 0,0,0 100,0,0");
  toolpath->msys.origin = {100, 0, 0};
  const std::optional<ClsNearestPosition> nearest = cls_PickNearestPosition(*toolpath, {103, -7});
  // The first position lies at 100,0,0 in the world, 3 and 7 pixels from the pick. The second has
  // those same numbers locally but lies at 200, so the 7 tells them apart.
  EXPECT_EQ(std::pair(nearest->position, nearest->pixels), std::pair(Vec3{100, 0, 0}, 7));
  EXPECT_FALSE(cls_PickNearestPosition(*ToolpathOf("CUT"), {}));
}

}  // namespace
