/*
 * Leads a command through its steps, from the first prompt to its entry in the history. Left
 * clicks and typed lines arrive at Deliver, and OnInput decides whether the step has got what it
 * asked for: if so, Advance goes to the next step needed, or calls Execute after the last; if not,
 * an error is shown and the step stays. Picking goes through a handler of its own, which fills the
 * command's list of picked objects. Points gather in one list over all steps, and pointsBefore
 * tells where those of a step begin.
 */
#include "command/base/steps/InteractiveCommand.h"

#include "cfiles/base/text/text.h"
#include "cppfiles/frame/CMainFrame.h"
#include "cppfiles/frame/handlers.h"
#include "cppfiles/view/CLumView.h"

namespace {

CCommandLineDlg &CommandLine() { return CMainFrame::Get().commandLine; }
QString TextOf(const UserText &text) { return QString::fromStdString(appsup_Text(text)); }

PickFigure FigureOf(PickMode mode) {
  if (mode == PickMode::Rectangle) return PickFigure::Rectangle;
  return mode == PickMode::Polygon ? PickFigure::Polygon : PickFigure::Point;
}

}  // namespace

// The handler is never in the frame's slot: the command hands the mouse on to it, and so still hears Escape.
class InteractiveCommand::CommandPickHandler : public ObjectPickHandler {
 public:
  CommandPickHandler(const CommandInputStep &step, ObjectList &into)
      : ObjectPickHandler(FigureOf(step.pickMode), step.typeMask), picked(into) {
    accumulates = step.pickMode == PickMode::Repeated;
    picked.clear();
  }

  bool done = false;

 private:
  void Finish(const ObjectList &objects) override {
    picked.insert(picked.end(), objects.begin(), objects.end());
    // A second click on an object deselects it, and this removes every entry of it: A, B and A
    // again leave B alone.
    std::erase_if(picked, [](const MGraphic *object) { return !object->IsSelected(); });
    done = !accumulates;
  }
  void OnAbandoned() override { done = true; }

  ObjectList &picked;
};

void TempDrawable::Draw(CLumView &view) const {
  if (!color) view.BeginFrontXor();
  display_SetColorRgb(color.value_or(RgbColor{255, 255, 255}));
  display_SetLineWidth(style);
  for (const std::vector<Vec3> &polyline : polylines) display_DrawPolyline(polyline);
  view.EndFrontXor();
}

StepValues SingleValue(const char *label, double &value, Sign sign) {
  return {[=, &value] { return label + text_Fixed(value, 6) + ']'; },
          [=, &value](std::span<const double> typed) {
            if (typed.size() != 1) return false;
            value = sign == Sign::Dropped ? std::abs(typed[0]) : typed[0];
            return true;
          }};
}

InteractiveCommand::InteractiveCommand(int id) : UndoRecord(Doc()), commandId(id) {}
InteractiveCommand::~InteractiveCommand() = default;

void InteractiveCommand::Run() {
  CommandLine().ClearInput();
  Begin();
}

// Steps.

void InteractiveCommand::SetSteps(std::vector<CommandInputStep> newSteps) {
  steps.clear();
  // This count is right for the first step only; Advance sets it anew for each later one it
  // enters.
  for (CommandInputStep &step : newSteps) steps.push_back({std::move(step), points.size()});
  current = 0;
  BeginStep();
}

void InteractiveCommand::BeginStep() {
  pick.reset();
  ShowMessage(QString::fromStdString(Step().Prompt()));
  CommandLine().SetInputMode(Step().inputMode);
  // Noted at the first step only, before the command line takes the focus, so that End can give it
  // back.
  if (!hadKeyboard) hadKeyboard = CMainFrame::Get().focusWidget();
  CMainFrame::Get().FocusCommandLine();
  CLumView::Get().RefreshFeedback();
}

void InteractiveCommand::Advance() {
  if (finished) return;
  for (int next = current + 1; next < std::ssize(steps); ++next) {
    if (!steps[next].input.isNeeded()) continue;
    current = next;
    steps[current].pointsBefore = points.size();
    return BeginStep();
  }
  // No step is left to ask. If Execute fails without ending the command, the last step stays
  // current and can be answered again.
  if (Execute()) return Finish();
  if (!finished) ShowStepError();
}

void InteractiveCommand::PreviousStep() {
  do {
    // Goes back at least once and past steps not needed: from step 3, with step 2 not needed, to
    // step 1. At step 0 it stays and asks again.
    current = std::max(current - 1, 0);
    ForgetPicks();
  } while (current > 0 && !Step().isNeeded());
  BeginStep();
}

void InteractiveCommand::ForgetPicks() {
  if (Step().pickMode != PickMode::None) ReleasePickedObjects();
}

void InteractiveCommand::UndoLastInput() {
  if (steps.empty()) return;
  // Looks at the current step at each call, so the second call below sees the step gone back to.
  // With one point and pointsBefore 1 at step 1, it returns to step 0, where pointsBefore is 0,
  // and takes that point away.
  const auto hasPoint = [this] { return points.size() > steps[current].pointsBefore; };
  if (!hasPoint()) PreviousStep();
  if (hasPoint()) points.pop_back();
  inputSeen = current > 0 || !points.empty();
  CLumView::Get().RefreshFeedback();
}

void InteractiveCommand::Finish(Relink relink) {
  if (finished) return;
  CommitChanges(relink);
  // Listed before End marks it as finished, since the history retires finished commands that
  // aren't listed.
  if (HasChanges()) Interaction::Get().history.AddCommand(*this);
  End();
}

void InteractiveCommand::End() {
  // Set before the rest, so that a call from within what follows returns at once.
  if (std::exchange(finished, true)) return;
  if (sheet) sheet->CloseSheet();
  ReleasePickedObjects();
  ShowMessage(NumberedText(62405, "Command terminated"));
  CommandLine().SetInputMode(InputMode::None);
  MouseHandler::Cancel();
  // After Select > All the view leaves the keyboard to the operations.
  if (hadKeyboard && CLumView::Get().focusPolicy() == Qt::NoFocus) hadKeyboard->setFocus();
}

// The list is already empty when the selection changes.
void InteractiveCommand::ReleasePickedObjects() { Interaction::Get().selectionMan.Deselect(std::exchange(picked, {})); }

// The command line.

QString InteractiveCommand::GetCommandName() const {
  const CommandDeclaration *declaration = Command::Find(commandId);
  return declaration ? declaration->Name() : QString();
}

void InteractiveCommand::ShowMessage(const QString &text) const {
  const QString name = GetCommandName();
  CommandLine().AddHistoryLine(name.isEmpty() ? text : name + " :: " + text);
}

void InteractiveCommand::ShowError(const QString &text) {
  ShowMessage(NumberedText(62359, "ERROR :") + TextOf(std::exchange(reason, {}).value_or(Step().message)) + " : " +
              text);
  // Drops what this step added and keeps earlier points: with pointsBefore 2, three points become
  // two. The minimum keeps resize from adding points.
  points.resize(std::min(points.size(), steps[current].pointsBefore));
  ForgetPicks();
}

void InteractiveCommand::ShowStepError() { ShowError(QString::fromStdString(Step().Prompt())); }

TypedValues InteractiveCommand::GetCommandLineInput() const {
  TypedValues typed = CommandLine().GetTypedValues();
  // Two numbers at a point step lie on the construction plane: 5 and 3 become the world position
  // of (5, 3, 0) there. Other counts pass unchanged.
  if (!StepTakesPoints() || typed.lastMode == InputMode::MoreNumbers || typed.values.size() != 2) return typed;
  const Vec3 point = ToWorld(part.GetConstructionPlane(), {typed.values[0], typed.values[1], 0});
  typed.values = {point.x, point.y, point.z};
  return typed;
}

// Input.

bool InteractiveCommand::StepTakesPoints() const { return !steps.empty() && steps[current].input.takesPoints; }

void InteractiveCommand::AddPoint(const Vec3 &point, bool typed) {
  if (points.empty()) firstPointTyped = typed;
  points.push_back(point);
}

void InteractiveCommand::Deliver(CommandInput input) {
  inputSeen = true;
  OnInput(input);
  CLumView::Get().RefreshFeedback();
}

void InteractiveCommand::OnInput(CommandInput input) {
  const bool hasObjects = input == CommandInput::Picked && !picked.empty();
  // The values are tried last, so a point given in this step isn't offered to them. At a step that
  // takes either, a single typed 5 adds no point and goes to the values.
  if (hasObjects || points.size() > steps[current].pointsBefore || TakesValues(input)) return Advance();
  ShowStepError();
}

bool InteractiveCommand::TakesValues(CommandInput input) {
  const StepValues &values = Step().values;
  if (!values.take || input == CommandInput::Picked) return false;
  // A click or an empty line accepts the values as they stand; only typed input can be refused.
  return input != CommandInput::Typed || values.take(GetCommandLineInput().values);
}

void InteractiveCommand::ForwardToPick(void (MouseHandler::*call)(const ViewEvent &), const ViewEvent &event) {
  inputSeen = true;
  ((*pick).*call)(event);
  // The handler merely sets its flag, and is destroyed here, after its own call has returned.
  if (pick->done) EndPick();
}

void InteractiveCommand::EndPick() {
  pick.reset();
  std::erase_if(picked, [](const MGraphic *object) { return !object->IsSelected(); });
  Deliver(CommandInput::Picked);
}

void InteractiveCommand::OnLButtonDown(const ViewEvent &event) {
  if (steps.empty()) return;
  lastPixel = event.pixel;
  cursor = event.point;
  if (Step().pickMode != PickMode::None) {
    // Made at the step's first click, which also empties the list of picked objects.
    if (!pick) pick = std::make_unique<CommandPickHandler>(Step(), picked);
    return ForwardToPick(&MouseHandler::OnLButtonDown, event);
  }
  if (StepTakesPoints()) AddPoint(event.point, false);
  Deliver(CommandInput::Click);
}

void InteractiveCommand::OnMouseMove(const ViewEvent &event) {
  cursor = event.point;
  if (pick) pick->OnMouseMove(event);
}

void InteractiveCommand::OnRButtonDown(const ViewEvent &event) {
  if (pick) return ForwardToPick(&MouseHandler::OnRButtonDown, event);
  Cancel();
}

void InteractiveCommand::OnEnterKey() { CommandLine().OnEnter(); }

void InteractiveCommand::OnCommandLine(TypedInput input) {
  if (steps.empty()) return;
  if (input == TypedInput::EmptyLine) {
    // Ends a pick that has begun. Before the first click there is no handler, and the empty line
    // counts as ordinary input, which a step without values answers with its error.
    if (pick && Step().pickMode == PickMode::Repeated) return EndPick();
    return Deliver(CommandInput::EmptyLine);
  }
  const std::vector<double> values = GetCommandLineInput().values;
  if (StepTakesPoints() && values.size() == 3) AddPoint({values[0], values[1], values[2]}, true);
  Deliver(CommandInput::Typed);
}

std::optional<Vec3> InteractiveCommand::GetLastPoint() const {
  return points.empty() ? std::nullopt : std::optional(points.back());
}

void InteractiveCommand::RedrawFeedback(CLumView &view) {
  if (pick) pick->RedrawFeedback(view);
  if (!cursor || (points.empty() && !liveFeedback)) return;
  // A copy, so that the cursor never becomes one of the command's points.
  std::vector<Vec3> withCursor = points;
  withCursor.push_back(*cursor);
  TempDrawable band;
  DrawFeedback(withCursor, band);
  band.Draw(view);
}

CommandDeclaration DeclareInteractive(CommandDeclaration declaration,
                                      std::function<std::unique_ptr<InteractiveCommand>()> make) {
  declaration.checked = [id = declaration.id] {
    const InteractiveCommand *running = Interaction::Exists() ? Interaction::Get().GetRunningCommand() : nullptr;
    return running && running->commandId == id;
  };
  declaration.run = [id = declaration.id, make = std::move(make)] {
    std::unique_ptr<InteractiveCommand> command = make();
    // Has to be set before the history adopts the command, as Adopt notes the id of a measurement
    // for Recall.
    command->commandId = id;
    Interaction::Get().Start(std::move(command));
  };
  return declaration;
}
