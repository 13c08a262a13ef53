#include <QListWidget>

#include "CmdTargets/part/SamplePart.h"
#include "cfiles/mesh/shapes.h"
#include "cfiles/trace/TraceMake.h"
#include "cfiles/trace/figures.h"
#include "command/base/PickRig.h"
#include "command/base/picking/DialogPickers.h"
#include "command/base/picking/ToolpathPicker.h"
#include "command/base/steps/InteractiveCommand.h"
#include "dialogs/CPickPropertySheet.h"
#include "support/check.h"

namespace {

constexpr int kVertex = 32907, kDistance = 32908, kRadius = 32910, kArcRadius = 33244, kAngle = 33261;
constexpr int kBox = 32911, kCenter = 32912, kUndo = 33163;

class Measuring : public testing::Test, protected PickRig {
 protected:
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
  ClickAt({1.5, 2, 0});
  EXPECT_TRUE(History().endsWith("ERROR :Invalid curve : Pick Arc/Closed Curve to measure"));
  ClickAt({-12, 4, 0});
  EXPECT_EQ(InputText(), result);
  ClickAt({-12, 4, 0});
  frame.RouteCommand(kArcRadius);
  EXPECT_EQ(InputText(), result);
  EXPECT_TRUE(Selects());
}

// Does anything, at any time.
class Monkey : public testing::Test, protected PickRig {
 protected:
  Monkey() : PickRig({240, 180}) {
    listAnswerer.callOnTimeout([this] { AnswerList(); });
    listAnswerer.start(0);
    doc.settings.snapModes = 7;
    doc.settings.objectSnaps = 63;
  }

  template <class T>
  T OneOf(std::initializer_list<T> items) {
    return items.begin()[random.Int(0, items.size() - 1)];
  }

  void AnswerList() {
    QWidget *dialog = QApplication::activeModalWidget();
    if (!dialog) return;
    QKeyEvent key(QEvent::KeyPress, OneOf({Qt::Key_Down, Qt::Key_Return, Qt::Key_Escape}), {});
    if (random.Chance(0.2)) return static_cast<void>(dialog->close());
    QApplication::sendEvent(dialog->focusWidget() ? dialog->focusWidget() : dialog, &key);
  }

  void StartAnew() {
    doc.New();
    for (int i = 0; i < 6; ++i) AddCurve(RandomLoop(random, 5, random.Point(6), 4));
    for (int i = 0; i < 2; ++i) AddSurface(MeshOf(Placed(BoxSoup({{}, {5, 5, 5}}), random.Frame(4))));
    const MopRegions regions{doc.database.GetCurveAt(0)->GetTrace()};
    op = &doc.AddOperation(CutThrough("Slot", AddTool("flat:2", doc), {{}, {5, 0, 0}, {5, 5, 0}}, regions));
  }

  // Of a command that asks by one.
  bool UseSheet() {
    for (QWidget *window : QApplication::topLevelWidgets()) {
      auto *sheet = dynamic_cast<CPickPropertySheet *>(window);
      if (!sheet || !sheet->isVisible() || random.Chance(0.2)) continue;
      const QList<QAbstractButton *> buttons = sheet->findChildren<QAbstractButton *>();
      buttons[random.Int(0, buttons.size() - 1)]->click();
      return true;
    }
    return false;
  }

  void StartPicker() {
    using enum PickFigure;
    if (random.Chance()) return Start<RegionListPicker>(OneOf({Point, Rectangle, Polygon}));
    Start<ToolpathPicker>(OneOf({Point, TwoPoints, Rectangle, Circle, Polygon}), *op->toolpath, motions, [](int) {});
  }

  void Act() {
    application.answers = {random.Chance() ? Answer::Yes : Answer::No};
    if (UseSheet()) return;
    const int dice = random.Int(0, 99);
    if (dice < 35) return ClickAt(random.Point(7), random.Chance(0.3) ? Qt::ControlModifier : Qt::NoModifier);
    if (dice < 43) return RightClickAt(random.Point(7));
    if (dice < 53) return Hover({random.Int(0, 239), random.Int(0, 179)});
    if (dice < 58) return Enter(OneOf({"", "1,2", "1,2,3", "0,0,0", "7", "0.5", "x", "yz"}));
    if (dice < 63) return Press(OneOf({Qt::Key_Delete, Qt::Key_Return}));
    if (dice < 67) return StartPicker();
    if (dice < 68 || doc.GetObjectCount() > 40) return StartAnew();
    if (dice < 72) return view.repaint();
    if (dice < 80) return static_cast<void>(frame.RouteCommand(OneOf({kUndo, 33183})));
    doc.settings.dialogTransformCommands = random.Chance();
    frame.RouteCommand(
        OneOf({kVertex, kDistance, kRadius, kArcRadius, kAngle, kBox,  33258, 33137, 33022, 107,   33023,
               33029,   33030,     33031,   33032,      33033,  32790, 32786, 33081, 33078, 33260, 33079,
               33080,   33259,     33040,   33168,      33169,  33170, 33171, 33172, 33173, 33174, 33187}));
  }

  Random random;
  QTimer listAnswerer;
  MopRecord *op = nullptr;
  ClsPickRing motions;
};

TEST_F(Monkey, AfterEscapeTheViewAlwaysSelects) {
  StartAnew();
  for (int step = 0; step < 3000; ++step) {
    Act();
    if (QWidget *popup = QApplication::activePopupWidget()) popup->close();
    ASSERT_TRUE(frame.GetMouseHandler()) << step;
    if (!random.Chance(0.05)) continue;
    view.CancelViewCommand();
    if (frame.pickLock) Escape();  // the sheet comes back first
    Escape();
    ASSERT_TRUE(Selects() && !interaction.GetRunningCommand()) << step;
  }
}

}  // namespace
