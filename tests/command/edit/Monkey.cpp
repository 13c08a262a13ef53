/*
 * Plays random user input against a full frame with a document, a view and sheets. Play repeats
 * Act, which picks one action by a throw of the dice, and now and then it escapes and checks that
 * the view is back at selecting. Dialogs that block Act are answered from a timer, which goes on
 * firing in their own event loops. StartAnew records the boxes of the geometry it makes, and
 * UndoAll compares with them, so a new document must always go through StartAnew.
 */
#include "command/edit/Monkey.h"

#include <QAbstractButton>
#include <QFileDialog>

#include "CmdTargets/part/SamplePart.h"
#include "cfiles/mesh/shapes.h"
#include "cfiles/trace/figures.h"
#include "command/base/picking/DialogPickers.h"
#include "command/base/picking/ToolpathPicker.h"
#include "dialogs/CPickPropertySheet.h"
#include "support/check.h"
#include "support/files.h"

// The drawing is a small DXF with a single line from 1,1 to 4,5, there for the file dialogs to
// import.
Monkey::Monkey(std::vector<int> ofCommands)
    : PickRig({240, 180}),
      commands(std::move(ofCommands)),
      drawing(WriteTempFile("line.dxf",
                            "0\nSECTION\n2\nENTITIES\n0\nLINE\n10\n1\n20\n1\n11\n4\n21\n5\n0\nENDSEC\n0\nEOF\n")) {
  answerer.callOnTimeout([this] { AnswerDialog(); });
  // With an interval of 0 it fires whenever events are processed. Without it the first modal
  // dialog would hold Play for good.
  answerer.start(0);
  doc.settings.snapModes = 7;
  doc.settings.objectSnaps = 63;
  StartAnew();
}

void Monkey::Play(int steps) {
  for (int step = 0; step < steps; ++step) {
    Act();
    // An open menu would take the input meant for the view in the next step.
    if (QWidget *popup = QApplication::activePopupWidget()) popup->close();
    ASSERT_TRUE(frame.GetMouseHandler()) << step;
    // About one step in twenty goes on to the Escape check; the others leave commands half done
    // for the next step to disturb.
    if (!random.Chance(0.05)) continue;
    view.CancelViewCommand();
    if (frame.pickLock) Escape();  // the sheet comes back first
    Escape();
    ASSERT_TRUE(Selects() && !interaction.GetRunningCommand()) << step;
  }
  UndoAll();
}

void Monkey::StartAnew() {
  doc.New();
  for (int i = 0; i < 6; ++i) AddCurve(RandomLoop(random, 5, random.Point(6), 4));
  for (int i = 0; i < 2; ++i) AddSurface(MeshOf(Placed(BoxSoup({{}, {5, 5, 5}}), random.Frame(4))));
  SetBoxStock({{-8, -8, -8}, {8, 8, 9}}, doc);
  // Taken before anything is played, as the state that UndoAll must find again.
  first = Boxes();
  extreme = random.Chance(0.3);
  const MopRegions regions{doc.database.GetCurveAt(0)->GetTrace()};
  // Renewed with each document, since StartPicker reads the toolpath through this pointer.
  operation = &doc.AddOperation(CutThrough("Slot", AddTool("flat:2", doc), {{}, {5, 0, 0}, {5, 5, 0}}, regions));
}

// In the order of the database, where an object keeps its place.
std::vector<BoundingBox> Monkey::Boxes() const {
  std::vector<BoundingBox> boxes;
  for (const MGraphic *object : doc.database.GetObjects(kAllObjects)) boxes.push_back(object->GetBoundingBox());
  return boxes;
}

void Monkey::UndoAll() {
  Escape();
  frame.CloseAllSheets();
  while (interaction.history.CanUndo()) {
    // An undo may ask a question, and with any other answer the loop might not reach the start.
    application.answers = {Answer::Yes};
    ASSERT_TRUE(interaction.history.Undo());
  }
  // With extreme numbers the way back is too inexact to compare; it must still be possible to undo
  // everything.
  if (extreme) return;
  const std::vector<BoundingBox> last = Boxes();
  ASSERT_EQ(last.size(), first.size());
  for (std::size_t i = 0; i < last.size(); ++i) {
    ASSERT_TRUE(IsNear(last[i].min, first[i].min, 1e-3) && IsNear(last[i].max, first[i].max, 1e-3)) << i;
  }
}

// A file dialog gets the curves of another drawing.
void Monkey::AnswerDialog() {
  QWidget *dialog = QApplication::activeModalWidget();
  if (!dialog) return;
  if (auto *files = qobject_cast<QFileDialog *>(dialog); files && random.Chance()) {
    files->selectFile(QString::fromStdString(drawing));
    // Called through QDialog because QFileDialog makes its own accept protected.
    return static_cast<QDialog *>(files)->accept();
  }
  QKeyEvent key(QEvent::KeyPress, OneOf<Qt::Key>({Qt::Key_Down, Qt::Key_Return, Qt::Key_Escape}), {});
  if (random.Chance(0.2)) return static_cast<void>(dialog->close());
  QApplication::sendEvent(dialog->focusWidget() ? dialog->focusWidget() : dialog, &key);
}

// Of a command that asks by one.
bool Monkey::UseSheet() {
  for (QWidget *window : QApplication::topLevelWidgets()) {
    auto *sheet = dynamic_cast<CPickPropertySheet *>(window);
    // An open sheet is passed over one time in five, so that other actions also happen while it is
    // up.
    if (!sheet || !sheet->isVisible() || random.Chance(0.2)) continue;
    const QList<QAbstractButton *> buttons = sheet->findChildren<QAbstractButton *>();
    // A click may close the sheet, so its visibility is tested before each one.
    for (int i = random.Int(1, 8); i > 0 && sheet->isVisible(); --i) {
      buttons[random.Int(0, buttons.size() - 1)]->click();
    }
    if (sheet->isVisible() && random.Chance()) static_cast<QDialog *>(sheet)->accept();
    return true;
  }
  return false;
}

void Monkey::StartPicker() {
  using enum PickFigure;
  if (random.Chance()) return Start<RegionListPicker>(OneOf<PickFigure>({Point, Rectangle, Polygon}));
  Start<ToolpathPicker>(OneOf<PickFigure>({Point, TwoPoints, Rectangle, Circle, Polygon}), *operation->toolpath,
                        motions, [](int) {});
}

void Monkey::Act() {
  constexpr int kUndo = 33163, kRedo = 33183, kRecall = 33258, kUndoInput = 33137;
  application.answers = {random.Chance() ? Answer::Yes : Answer::No};
  if (UseSheet()) return;
  // Of 100 throws 35 click, 8 right-click, 10 hover, 5 type, 5 press a key, 4 start a picker, 1
  // starts anew, 4 repaint, 10 go through the history and 18 run a command under test.
  const int dice = random.Int(0, 99);
  if (dice < 35) return ClickAt(random.Point(7), random.Chance(0.3) ? Qt::ControlModifier : Qt::NoModifier);
  if (dice < 43) return RightClickAt(random.Point(7));
  if (dice < 53) return Hover({random.Int(0, 239), random.Int(0, 179)});
  if (dice < 58 && extreme && random.Chance()) return Enter(OneOf<QString>({"50000", "-3e8", "1e-9", "1e300"}));
  if (dice < 58) return Enter(OneOf<QString>({"", "1,2", "1,2,3", "0,0,0", "7", "0.5", "x", "yz"}));
  if (dice < 63) return Press(OneOf<Qt::Key>({Qt::Key_Delete, Qt::Key_Return}));
  if (dice < 67) return StartPicker();
  // The limit keeps copying commands from making the document ever larger and slower.
  if (dice < 68 || doc.GetObjectCount() > 40) {
    UndoAll();
    return StartAnew();
  }
  if (dice < 72) return view.repaint();
  // Undo is listed twice, so it comes twice as often as each of the others.
  if (dice < 82) return static_cast<void>(frame.RouteCommand(OneOf<int>({kUndo, kUndo, kRedo, kRecall, kUndoInput})));
  doc.settings.dialogTransformCommands = random.Chance();
  frame.RouteCommand(OneOf(commands));
}
