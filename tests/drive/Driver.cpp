/*
 * Plays a script against the running application, one small turn at a time. Each turn comes from a
 * timer: it first deals with a new message box, then begins the next step once the program has
 * been quiet, and does one of the pieces that the step has queued. Printed lines are kept until
 * the step ends, so that expectations can be held against them. A failure empties the script, and
 * an empty script makes the following turns close the windows and quit.
 */
#include "drive/Driver.h"

#include <QMessageBox>
#include <QTimer>
#include <cstdio>

#include "cfiles/base/host/appsup.h"
#include "classlib/Application.h"
#include "classlib/forms/CPropertySheet.h"
#include "dialogs/SheetFrame.h"
#include "drive/drive.h"
#include "drive/targets.h"

namespace {

// What a step has posted is delivered in the first, and what that has posted in the second.
constexpr int kQuietTurns = 2;

// The free functions below reach the driver through this, so they may be called only while one
// exists. A second driver would take the first one's place.
Driver *theDriver = nullptr;

QMessageBox *OpenMessageBox() { return qobject_cast<QMessageBox *>(QApplication::activeModalWidget()); }

// A question with Cancel offers to save; one without asks whether to go on.
void GoOnWithoutSaving(QMessageBox &box) {
  box.button(box.button(QMessageBox::Cancel) ? QMessageBox::No : QMessageBox::Yes)->click();
}

// Carries out the planning part of a step, which may queue pieces by Later. Words that the step
// didn't take are an error, so a misspelt argument can't pass unnoticed.
void Plan(StepWords words) {
  const StepFunction *step = FindStep(words.Take());
  Require(step, "there is no such step");
  (*step)(words);
  Require(words.AtEnd(), "there are words too many");
}

// Passes the rest of the line on as a step of its own: "busy command 7" plans "command 7", but
// only while a computation runs.
const Step kBusy{"busy", [](StepWords &words) {
                   Require(appsup_IsBusy(), "no computation is running");
                   Plan(StepWords(words.TakeRest()));
                 }};

const Step kSetting{"setting", [](StepWords &) { Require(false, "settings come before all other steps"); }};

}  // namespace

void Later(Action piece) {
  // New pieces go ahead of those already waiting, in the order they were asked for. With C in the
  // queue, a piece that adds A and then B leaves A, B, C.
  theDriver->pieces.insert(theDriver->pieces.begin() + theDriver->planned++, std::move(piece));
}

void Pause(int milliseconds) {
  Later([milliseconds] {
    // The clock starts when the piece is reached, not when the step is planned, so earlier pieces
    // don't use up the pause.
    theDriver->pauseMilliseconds = milliseconds;
    theDriver->pauseTime.start();
  });
}

void Print(const QString &line) {
  // A text of several lines becomes one, so that each Print is one entry for an expectation to
  // search.
  theDriver->printed << QString(line).replace('\n', "\\n").remove('\r');
  std::printf("%s\n", qUtf8Printable(theDriver->printed.back()));
  std::fflush(stdout);
}

Driver::Driver(Script driven, DriveOptions driveOptions) : script(std::move(driven)), options(driveOptions) {
  theDriver = this;
  // Only settings at the very top are taken, and they are stored before any turn, so the program
  // reads them from the start. The first word is the step's name, the second the key and the rest
  // the value.
  for (; !script.lines.empty() && script.lines.front().Is("setting"); script.lines.pop_front()) {
    StepWords words(script.lines.front().text);
    words.Take();
    const QString key = words.Take();
    Application::Get().profile().WriteString("Settings", key, words.TakeRest());
  }
  WatchWindows(*this);
  AskForTurn();
}

Driver::~Driver() { theDriver = nullptr; }

bool Driver::Finish() {
  // Each pass must shorten the script or this would not end. An expectation is popped by
  // BeginStep; for another step the lines are cleared, here or in Attempt after the failure.
  while (!script.lines.empty()) {
    Attempt([this] {
      if (script.lines.front().Is("expect")) return BeginStep();
      current = script.lines.front();
      if (options.keepGoing) script.lines.clear();
      Require(false, "the program has ended");
    });
  }
  Attempt([this] { EndStep(); });
  return !failed;
}

// A timer doesn't fire again inside its own event, so every turn has a new one.
void Driver::AskForTurn() {
  auto *timer = new QTimer(this);
  timer->setSingleShot(true);
  timer->setTimerType(Qt::PreciseTimer);
  connect(timer, &QTimer::timeout, this, [this, timer] {
    // The next turn is ordered before this one is taken. A piece may open a modal dialog with its
    // own event loop and return only when that closes, and the turns must go on inside it.
    AskForTurn();
    Attempt([this] { Turn(); });
    timer->deleteLater();
  });
  timer->start(pauseMilliseconds > 0 ? 1 : 0);
}

void Driver::Turn() {
  if (pauseMilliseconds > 0 && !pauseTime.hasExpired(pauseMilliseconds)) return;
  pauseMilliseconds = 0;
  if (MeetMessageBox()) return;
  if (pieces.empty() && MayBeginStep()) {
    if (script.lines.empty()) return ShutDown();
    BeginStep();
  }
  if (!pieces.empty()) DoPiece();
  // A computation gives few turns, and may be over by the next.
  while (current.Is("busy") && !pieces.empty() && pauseMilliseconds == 0) DoPiece();
}

void Driver::Attempt(const Action &action) try { action(); } catch (const StepFailure &failure) {
  // Only the rest of the failed step is dropped, and the script goes on.
  if (options.keepGoing) return pieces.clear();
  if (!failed) std::fprintf(stderr, "%s\n", qUtf8Printable(script.Complaint(current, failure.what())));
  failed = true;
  script.lines.clear();
  pieces.clear();
  unexpected.clear();
  appsup_RequestAbort();
}

void Driver::DoPiece() {
  // Taken out of the queue before it runs, because it may add pieces or start a nested loop whose
  // turns take the next ones.
  const Action piece = std::move(pieces.front());
  pieces.pop_front();
  planned = 0;
  quietTurns = 0;
  piece();
}

// True when the turn went to a new box.
bool Driver::MeetMessageBox() {
  QMessageBox *box = OpenMessageBox();
  // The known box is still open while the script decides on an answer, and must not be reported
  // again each turn.
  if (!box || box == knownBox) return false;
  knownBox = box;
  quietTurns = 0;
  // A choice is left to the script. A box with a single button is printed, noted as unexpected and
  // clicked away.
  if (box->buttons().size() > 1) {
    if (!closing) Print("question " + box->text());
    return true;
  }
  Print("message " + box->text());
  unexpected << printed.back();
  box->buttons().front()->click();
  return true;
}

bool Driver::MayBeginStep() {
  const bool pending = SheetFrame::Get() && SheetFrame::Get()->HasPendingRequest();
  // While the program computes or a request is pending, only a "busy" step may begin, and only
  // during a computation. An open message box lifts this, since the program then waits for its
  // answer.
  if ((appsup_IsBusy() || pending) && !OpenMessageBox()) {
    quietTurns = 0;
    return appsup_IsBusy() && !script.lines.empty() && script.lines.front().Is("busy");
  }
  if (IsReadingFolder()) quietTurns = 0;
  // With two quiet turns required, a step begins on the third in a row. Reading a folder sets the
  // count back each time.
  return ++quietTurns > kQuietTurns;
}

void Driver::BeginStep() {
  const ScriptLine next = script.lines.front();
  // An expectation belongs to the step before it, so it must not clear that step's lines. Other
  // steps end it first, while current still names the old line for a complaint.
  if (!next.Is("expect")) EndStep();
  script.lines.pop_front();
  current = next;
  if (current.Is("expect")) return Expect(current.text.section(' ', 1).trimmed());
  stepText = current.text;
  stepTime.start();
  planned = 0;
  quietTurns = 0;
  Plan(StepWords(current.text));
}

void Driver::EndStep() {
  if (options.times && stepTime.isValid()) std::printf("time %lld %s\n", stepTime.elapsed(), qUtf8Printable(stepText));
  stepTime.invalidate();
  printed.clear();
  // The lists are emptied before the checks, which may throw, so a complaint isn't repeated for
  // the next step.
  const QStringList messages = std::exchange(unexpected, {});
  Require(!options.strict || messages.isEmpty(), "nothing expects the " + messages.value(0));
  const auto *sheet = dynamic_cast<CPropertySheet *>(FrontmostWindow());
  Require(!options.strict || !sheet || !sheet->LacksHelp(), "the help has no page for this window");
}

void Driver::Expect(const QString &text) {
  const auto names = [&](const QString &line) { return line.contains(text); };
  Require(std::ranges::any_of(printed, names), "no line has this");
  // One expectation accounts for every message that contains its text.
  unexpected.removeIf(names);
}

// One window a turn, from the front.
void Driver::ShutDown() {
  EndStep();
  quietTurns = 0;
  QWidget *main = Application::Get().MainWindow(), *front = FrontmostWindow();
  // The main window is asked to close once. If it is in front again after that, or no window is
  // left, the application exits.
  if (!front || (front == main && std::exchange(mainWasAsked, true))) return QApplication::exit();
  QMessageBox *box = OpenMessageBox();
  // Once closing has begun, a box is answered here, because no step is left to do it.
  if (box && closing) return GoOnWithoutSaving(*box);
  if (front != main && qobject_cast<QDialog *>(front)) Print("open " + front->windowTitle());
  closing = !box;
  if (!front->close() && box) box->button(QMessageBox::No)->click();
}
