/*
 * Checks the measuring commands by the text they leave in the input line. Points come as typed
 * lines or as clicks, and an arc may also be selected beforehand. The expected figures follow from
 * the two curves of the fixture or from the points typed, and lines that a command refuses are
 * mixed in to show that it goes on asking.
 */
#include "cfiles/trace/TraceMake.h"
#include "cfiles/trace/figures.h"
#include "command/base/steps/InteractiveCommand.h"
#include "command/edit/Monkey.h"
#include "support/check.h"

namespace {

constexpr int kVertex = 32907, kDistance = 32908, kRadius = 32910, kArcRadius = 33244, kAngle = 33261;
constexpr int kBox = 32911, kCenter = 32912, kUndo = 33163;

class Measuring : public testing::Test, protected PickRig {
 protected:
  // The line is 13 long, as 9 + 16 + 144 = 169. The arc has its centre at -15,0,0 and a radius of
  // 5.
  Measuring() {
    AddCurve(Polyline({{0, 0, 0}, {3, 4, 12}}));
    AddCurve(trace_MakeArc3Points({-10, 0, 0}, {-15, 5, 0}, {-20, 0, 0}));
  }
};

TEST_F(Measuring, TypedPointsGiveTheirLines) {
  const struct {
    int command;
    QStringList lines;
    QString result;
  } kCases[] = {
      {kDistance,
       {"0,0,0", "3,4,12"},
       "D: 13.000000 mm, Dz: 12.000000 mm; {0.000000,0.000000,0.000000} - {3.000000,4.000000,12.000000} "},
      {kVertex, {"3,4"}, "Vertex: {3.000000,0.000000,11.000000}"},
      {kRadius, {"1,0,0", "0,0,1", "-1,0,0"}, "Arc Diameter: 2.000000 mm, Center: {0.000000,0.000000,0.000000}"},
      {kRadius, {"0,0,0", "1,0,0", "2,0,0"}, "Collinear points found"},
      {kAngle, {"0,0,0", "0,1,0", "5", "0,2,0", "1,-1,0"}, "Angle: 135.000000 deg"},
      {kBox,
       {},
       "Box: {-20.000000,0.000000,0.000000}, {3.000000,5.000000,12.000000}; Lengths: {23.000000,5.000000,12.000000}"},
      {kCenter, {}, "Center: {-8.500000,2.500000,6.000000}"}};
  // The plane stands upright, which tells the two kinds of input apart. "3,4" lies on the plane
  // and becomes 3,0,11, 4 above the origin's height of 7, while three figures are taken as world
  // coordinates.
  doc.GetConstructionGrid().frame = {{0, 0, 7}, {kAxisX, kAxisZ, -kAxisY}};
  for (const auto &[command, lines, result] : kCases) {
    frame.RouteCommand(command);
    for (const QString &line : lines) Enter(line);
    EXPECT_EQ(InputText(), result);
  }
}

TEST_F(Measuring, ClicksSnapAPointCanBeTakenBackAndTheRightButtonMeasuresAgain) {
  frame.RouteCommand(kDistance);
  ClickAt({9, 9, 0});
  frame.RouteCommand(kUndo);
  // Near the ends of the line, this click and the last one snap to 0,0,0 and 3,4,12, heights
  // included. The lone "1" between them is refused and the command still waits for its second
  // point.
  ClickAt({0.3, -0.2, 0});
  Enter("1");
  ClickAt({3.4, 4.3, 0});
  EXPECT_TRUE(InputText().startsWith("D: 13.000000 mm"));
  EXPECT_TRUE(History().endsWith(
      "2 Vertex Distance :: ERROR :Invalid point : Pick second point or enter coordinates x, y and z\n"
      "2 Vertex Distance :: Command terminated\nSelect geometry"));
  RightClickAt({9, 9, 0});
  EXPECT_EQ(interaction.GetRunningCommand()->commandId, kDistance);
}

TEST_F(Measuring, AnArcIsMeasuredClickedOrSelected) {
  const QString result = "Arc Diameter: 10.000000 mm, Center: {-15.000000,0.000000,0.000000}";
  frame.RouteCommand(kArcRadius);
  // This hits the middle of the straight line, which has no radius; the command reports it and
  // waits for another pick.
  ClickAt({1.5, 2, 0});
  EXPECT_TRUE(History().endsWith("ERROR :Invalid curve : Pick Arc/Closed Curve to measure"));
  ClickAt({-12, 4, 0});
  EXPECT_EQ(InputText(), result);
  // With no command running the same click selects the arc, and the command then measures it at
  // once.
  ClickAt({-12, 4, 0});
  frame.RouteCommand(kArcRadius);
  EXPECT_EQ(InputText(), result);
  EXPECT_TRUE(Selects());
}

TEST(Monkey, AfterEscapeTheViewAlwaysSelects) {
  Monkey({kVertex, kDistance, kRadius, kArcRadius, kAngle, kBox,  33022, 107,   33023, 33029, 33030, 33031,
          33032,   33033,     33032,   32790,      32786,  33081, 33078, 33260, 33079, 33080, 33259, 33040,
          33041,   32854,     33168,   33169,      33170,  33171, 33172, 33173, 33174, 33187})
      .Play(3000);
}

}  // namespace
