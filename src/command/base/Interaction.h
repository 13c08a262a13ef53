// Interaction: what the user does to geometry with the mouse. It owns whatever it puts into the frame's slot, and fills
// that again when it is empty, so the view selects whenever nothing else runs.
//
//   steps/    InteractiveCommand.h, the base of all commands that ask for input; their history; cut, copy and paste
//   picking/  SelectionMan.h, selecting and its filters; the pickers of dialogs and of the toolpath editor
//
// Nothing deletes itself: what has ended goes to CMainFrame::Retire, and is freed when the event is over.
#pragma once

#include "CmdTargets/part/PartView.h"
#include "command/base/picking/SelectionMan.h"
#include "command/base/steps/CommandHistory.h"

class CMainFrame;

class Interaction : private PartView {
 public:
  Interaction(PartModel &part, CMainFrame &mainFrame);
  ~Interaction() override;
  // There must be one. The menus are made, and ask for their states, before it is.
  static bool Exists();
  static Interaction &Get();

  CSelectionMan selectionMan;
  CommandHistory history;

  // Each of these ends the command or picker that runs.
  void Start(std::unique_ptr<InteractiveCommand> command);
  void Start(std::unique_ptr<PickHandler> newPicker);
  void StartSelection(PickFigure figure = PickFigure::Point);

  // The command that runs, or null. A command still runs while a picker of its sheet has the slot.
  InteractiveCommand *GetRunningCommand() const { return history.GetRunningCommand(); }
  // The picker that was started last, or null if it no longer has the slot.
  PickHandler *GetPicker() const { return picker && picker->IsInstalled() ? picker.get() : nullptr; }

 private:
  void TakeSlot(MouseHandler &handler);
  void OnSlotEmpty();
  void ShowPrompt(PickFigure figure);
  void OnUpdate(const Update &update) override;

  CMainFrame &frame;
  std::unique_ptr<PickHandler> picker;
  bool changing = false;  // the slot is about to be taken
};

// Start<DeleteObjectsCmd>(objects);
template <class Handler, class... Arguments>
void Start(Arguments &&...arguments) {
  Interaction::Get().Start(std::make_unique<Handler>(std::forward<Arguments>(arguments)...));
}
