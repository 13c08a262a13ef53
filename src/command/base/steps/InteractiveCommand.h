// InteractiveCommand: a command that asks for points, values or objects, step by step, and then does its work.
//
//   class LineCmd : public InteractiveCommand {
//     void Begin() override { SetSteps({PointStep(kFirstPoint), PointStep(kSecondPoint)}); }
//     void DrawFeedback(Points given, TempDrawable &band) override { band.Add(given); }
//     bool Execute() override {
//       newObjects.push_back(part.database.CreateCurve(trace_MakePolyline(points)));
//       return true;
//     }
//   };
//   const Command kLine = Declare<LineCmd>({.id = 33100, .name = "Line", .prompt = "Draw a line"});
//
// Prompts, typed and clicked points, picks, errors, Escape, the right button, Undo and Recall follow from that. A
// command that needs more overrides OnInput, and moves through its steps itself. command/edit/measure.cpp has five
// short commands.
//
// A command has the frame's slot from Begin until End, also while it picks. It may be used until the event is over in
// which it has ended.
#pragma once

#include <QPointer>

#include "classlib/commands/Command.h"
#include "command/base/Interaction.h"
#include "command/base/steps/CommandInputStep.h"
#include "command/base/steps/UndoRecord.h"
#include "dialogs/CPickPropertySheet.h"

enum class CommandInput {
  Typed = 1,  // GetCommandLineInput has it; a point is also the last of `points`
  Click = 2,  // its point is the last of `points`, in a step that takes points
  EmptyLine = 10,
  Picked = 11,  // GetPickedObjects, which may be none
};

class InteractiveCommand : public MouseHandler, public UndoRecord {
 public:
  using Points = std::span<const Vec3>;

  // The id gives it its name, and starts it again for Recall; 0 for neither.
  explicit InteractiveCommand(int id = 0);
  ~InteractiveCommand() override;

  int commandId;
  ObjectId operationStamp = 0;  // of the part, when it was last done; for the history
  // Recall takes it although it changes nothing.
  virtual bool IsMeasurement() const { return false; }

  // For Interaction, once it has the slot.
  void Run();
  bool HasInput() const { return inputSeen; }
  bool IsFinished() const { return finished; }
  // The last point of this step, else the step before.
  virtual void UndoLastInput();

  // Escape, and the right button outside a pick. What was not committed is dropped.
  void Cancel() override { End(); }
  void Terminate() override { End(); }

 protected:
  // What a command provides.

  // Sets the steps; or, needing none, works and calls Finish.
  virtual void Begin() = 0;
  // This one advances when the step has its point, its objects or its values, and else shows the step's error.
  virtual void OnInput(CommandInput input);
  // After the last step: fills the lists of UndoRecord, which are then committed. False has that step asked again.
  virtual bool Execute() { return true; }
  // With the points so far and then the mouse's; before the first point only with `liveFeedback`.
  virtual void DrawFeedback(Points, TempDrawable &) {}

  // For a member of the command `Cmd`: double &radius = Remembered<CircleCmd>(2.0);
  template <class Cmd, class Value>
  static Value &Remembered(const Value &first) {
    return Interaction::Get().history.Remember<Cmd>(first);
  }

  // Steps. The prompt is shown whenever one is entered.

  void SetSteps(std::vector<CommandInputStep> newSteps);
  int GetCurrentStep() const { return current; }
  bool IsLastStep() const { return current + 1 == std::ssize(steps); }
  CommandInputStep &Step() { return steps[current].input; }
  void BeginStep();
  // Past the last step that is needed: Execute, and Finish.
  void Advance();
  void PreviousStep();

  // Commits, joins the history if it ever committed anything, and ends.
  void Finish(Relink relink = Relink::No);
  void End();

  // The command line. After an error the step starts again, without what it has taken.

  QString GetCommandName() const;
  void ShowMessage(const QString &text) const;
  void ShowError(const QString &text);
  void ShowStepError();
  // What the next error line says in place of the step's message.
  std::optional<UserText> reason;
  // Two numbers in a step that takes points have become three of the world.
  TypedValues GetCommandLineInput() const;

  // The objects of the latest pick, in the order of picking. They stay selected until the command ends.
  const ObjectList &GetPickedObjects() const { return picked; }
  void ReleasePickedObjects();
  // Lets the picks of the current step go, for when the step is asked again.
  virtual void ForgetPicks();

  // Where the mouse is now, snapped; none before it has moved.
  const std::optional<Vec3> &GetCursor() const { return cursor; }

  std::vector<Vec3> points;  // of all steps so far
  bool IsFirstPointTyped() const { return !points.empty() && firstPointTyped; }
  WindowPoint lastPixel;  // of the last click
  bool liveFeedback = false;
  QPointer<CPickPropertySheet> sheet;  // in place of steps; the two end together

  HandlerKind GetKind() const override { return HandlerKind::Command; }
  void OnLButtonDown(const ViewEvent &event) override;
  void OnMouseMove(const ViewEvent &event) override;
  void OnRButtonDown(const ViewEvent &event) override;
  void OnEnterKey() override;
  void OnCommandLine(TypedInput input) override;
  void RedrawFeedback(CLumView &view) override;
  bool ShowsSnapMarker() const override { return !steps.empty() && steps[current].input.takesPoints; }
  std::optional<Vec3> GetLastPoint() const override;

 private:
  class CommandPickHandler;
  struct StepRecord {
    CommandInputStep input;
    std::size_t pointsBefore = 0;
  };

  bool StepTakesPoints() const;
  void AddPoint(const Vec3 &point, bool typed);
  bool TakesValues(CommandInput input);
  void Deliver(CommandInput input);
  void ForwardToPick(void (MouseHandler::*call)(const ViewEvent &), const ViewEvent &event);
  void EndPick();

  std::vector<StepRecord> steps;
  int current = 0;
  bool inputSeen = false, finished = false, firstPointTyped = false;
  std::optional<Vec3> cursor;
  std::unique_ptr<CommandPickHandler> pick;  // from the first click of a pick to its end
  ObjectList picked;
  QPointer<QWidget> hadKeyboard;  // before the first step
};

// Completes the declaration of a menu command that starts one. It is checked while that runs.
CommandDeclaration DeclareInteractive(CommandDeclaration declaration,
                                      std::function<std::unique_ptr<InteractiveCommand>()> make);

template <class Cmd, class... Arguments>
Command Declare(CommandDeclaration declaration, Arguments... arguments) {
  return Command(DeclareInteractive(std::move(declaration), [=] { return std::make_unique<Cmd>(arguments...); }));
}
