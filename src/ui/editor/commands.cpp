// The command that opens the toolpath editor, and those of its buttons.
#include <list>

#include "cfiles/toolpath/edit/clsregion.h"
#include "command/base/picking/ToolpathPicker.h"
#include "command/base/steps/ObjectEdits.h"
#include "cppfiles/frame/CMainFrame.h"
#include "cppfiles/frame/handlers.h"
#include "ui/editor/CToolPathEditorDlg.h"
#include "ui/editor/editdialogs.h"

namespace {

// What a button needs before it is enabled. Has asks for an open pane with a toolpath in each
// case, so Selection and Backup come on top of that.
enum class Needs { Toolpath, Selection, Backup };

using EditorAction = std::function<void(ToolpathEditor &)>;

struct EditorButton {
  int id;
  const char *name;
  Needs needs;
  EditorAction run;
};

// Call only while the pane exists. The buttons' actions can rely on this, since Has tests IsOpen
// first.
CToolPathEditorDlg &Pane() { return *CToolPathEditorDlg::Get(); }
bool IsOpen() { return CToolPathEditorDlg::Get() && CMainFrame::Get().IsEditorBarVisible(); }

bool Has(Needs needs) {
  if (!IsOpen() || !Pane().editor.GetToolpath()) return false;
  if (needs == Needs::Selection) return !Pane().editor.selection.empty();
  // Only Backup gets as far as the second test.
  return needs == Needs::Toolpath || Pane().editor.HasBackup();
}

EditorAction Picking(PickFigure figure) {
  // The figure is captured by value because the action is kept in the table long after this call.
  // The toolpath is dereferenced untested, as the buttons using this need Needs::Toolpath.
  return [figure](ToolpathEditor &editor) {
    Start<ToolpathPicker>(figure, *editor.GetToolpath(), editor.selection, [](int index) { Pane().ScrollTo(index); });
  };
}

void ConvertToCurves(ToolpathEditor &editor) {
  TraceList traces;
  const Status status = cls_PickedPiecesToTraces(*editor.GetToolpath(), editor.selection, traces);
  // On a failure the error is reported and no curves are created.
  if (status != Status::Ok) return Reported(appsup_ReportError(status));
  Start<AddObjectsCmd>(Doc().database.CreateCurves(std::move(traces)));
}

// The commands and the bars' entries are both made from this table, so their ids and names agree.
// It has to stand above kButtons, whose initialisation reads it: within one source file such
// objects are initialised from top to bottom.
const std::vector<EditorButton> kButtonRows[] = {
    {{1189, "Single Select Motions", Needs::Toolpath, Picking(PickFigure::Point)},
     {1190, "Rectangle Select Motions", Needs::Toolpath, Picking(PickFigure::Rectangle)},
     {1191, "Polygon Select Motions", Needs::Toolpath, Picking(PickFigure::Polygon)},
     {1192, "Circle Select Motions", Needs::Toolpath, Picking(PickFigure::Circle)},
     {1193, "Chain Select Motions", Needs::Toolpath, Picking(PickFigure::TwoPoints)},
     {1195, "Cut Selected Motions", Needs::Selection, &ToolpathEditor::CutSelection},
     {1196, "Isolate Selected Motions", Needs::Selection, &ToolpathEditor::IsolateSelection},
     {1197, "Move Selected Motions in Z", Needs::Selection, AskMoveInZ},
     {33990, "Convert Toolpath Selection to Curve", Needs::Selection, ConvertToCurves}},
    {{1204, "Transform Toolpath", Needs::Toolpath, AskTransform},
     {1205, "Reverse Toolpath", Needs::Toolpath, &ToolpathEditor::Reverse},
     {1201, "Instance in XY", Needs::Toolpath, AskInstanceXY},
     {1203, "Instance in Z", Needs::Toolpath, AskInstanceZ},
     {1202, "Fit arcs to toolpath", Needs::Toolpath, AskArcFit},
     {33991, "Reduce Toolpath", Needs::Toolpath, AskReduction},
     {1199, "Insert Motion Command", Needs::Toolpath, [](ToolpathEditor &) { Pane().InsertStatement(); }},
     {1200, "Toolpath Edit Undo", Needs::Backup, &ToolpathEditor::Undo},
     {33233, "Save Edits", Needs::Backup, &ToolpathEditor::SaveEdits}}};

std::list<Command> DeclareButtons() {
  // A list builds each Command in place and never moves it afterwards.
  std::list<Command> commands;
  for (const std::vector<EditorButton> &row : kButtonRows) {
    for (const EditorButton &button : row) {
      commands.emplace_back(CommandDeclaration{.id = button.id,
                                               .name = button.name,
                                               .prompt = button.name,
                                               .enabled = [&button] { return Has(button.needs); },
                                               .run = [&button] { button.run(Pane().editor); }});
    }
  }
  return commands;
}

// Held for the whole run, as the commands' functions refer to the table's entries, which live
// equally long.
const std::list<Command> kButtons = DeclareButtons();

// The operation is tested before its toolpath, since there may be no current one.
bool HasCurrentToolpath() { return Doc().GetCurrentOperation() && Doc().GetCurrentOperation()->toolpath; }

// It stays enabled while the pane is open, even if the current operation has no toolpath, so that
// the pane can be closed again.
const Command kToolpathEditor{{.id = 32891,
                               .name = "Toolpath Editor",
                               .prompt = "List and edit the toolpath of the current operation",
                               .enabled = [] { return IsOpen() || HasCurrentToolpath(); },
                               .checked = IsOpen,
                               .run = [] { CMainFrame::Get().editorBar.setVisible(!IsOpen()); }}};

}  // namespace

std::vector<Menu> ToolpathEditorButtons() {
  std::vector<Menu> menus;
  for (const std::vector<EditorButton> &row : kButtonRows) {
    // One menu for each row of the table, with the entries in the table's order, which is the
    // order on the bar.
    Menu &menu = menus.emplace_back("Toolpath Editor");
    for (const EditorButton &button : row) menu.entries.emplace_back(button.id, button.name);
  }
  return menus;
}
