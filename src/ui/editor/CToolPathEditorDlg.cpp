/*
 * Joins the toolpath editor, its list of motions and the program's view updates in one docked
 * pane. Buttons, list keys and double clicks ask the editor for an edit; its onListed callback
 * then refills the list and the information below it. Updates from the part mostly end in Follow,
 * which decides whether to load the current operation, and Load hands it to the editor. The editor
 * is the list's data source, so it has to be built before the list and destroyed after it.
 */
#include "ui/editor/CToolPathEditorDlg.h"

#include <QBoxLayout>
#include <QEvent>
#include <QTreeWidget>

#include "CmdTargets/operations/MachiningTime.h"
#include "cfiles/base/host/appsup.h"
#include "classlib/forms/Form.h"
#include "classlib/look/Look.h"
#include "classlib/recordtext.h"
#include "command/base/picking/ToolpathPicker.h"
#include "cppfiles/frame/CMainFrame.h"
#include "ui/bars/ButtonBar.h"
#include "ui/editor/CCmdInsertSheet.h"
#include "ui/editor/MotionList.h"

namespace {

CToolPathEditorDlg *thePane = nullptr;

QTreeWidget *MakeInformationList() {
  auto *list = new QTreeWidget;
  list->setProperty(kControlIdProperty, 1147);
  list->setHeaderLabel(NumberedText(62164, "Toolpath Information"));
  list->setRootIsDecorated(false);
  list->setSelectionMode(QAbstractItemView::NoSelection);
  list->setFocusPolicy(Qt::NoFocus);
  list->setFixedHeight(Em(6.2));
  return list;
}

}  // namespace

// The editor is declared ahead of the list in the class, so its listing exists when the list takes
// a reference to it.
CToolPathEditorDlg::CToolPathEditorDlg(PartModel &model, CMainFrame &mainFrame)
    : PartView(model),
      editor(model),
      part(model),
      frame(mainFrame),
      motions(new MotionList(editor.GetListing())),
      information(MakeInformationList()) {
  thePane = this;
  auto *down = new QVBoxLayout(this);
  down->setContentsMargins(Em(0.25), 0, Em(0.25), Em(0.25));
  down->setSpacing(Em(0.2));
  for (const Menu &buttons : ToolpathEditorButtons()) down->addWidget(new ButtonBar(buttons, frame.commands));
  down->addWidget(motions, 1);
  down->addWidget(information);
  setMinimumWidth(Em(21));

  // MotionList calls its callbacks without testing them, so they are set here before anything is
  // loaded or selected.
  editor.onListed = [this] {
    motions->Refill();
    ShowInformation();
  };
  motions->onSelected = [this](int row) { ShowMarker(row); };
  motions->onCut = [this](int row) { AfterRowEdit(editor.Cut(row), row); };
  motions->onCopy = [this](int row) { AfterRowEdit(editor.Copy(row), row); };
  motions->onPaste = [this](int row) { AfterRowEdit(editor.PasteAfter(row), row); };
  connect(motions, &MotionList::doubleClicked, [this](const QModelIndex &index) { EditStatement(index.row()); });
  frame.editorBar.setWidget(this);
  frame.editorBar.installEventFilter(this);
}

// The list goes before the listing that it shows.
CToolPathEditorDlg::~CToolPathEditorDlg() {
  // The picker was started with the editor's toolpath and selection and calls back through Get(),
  // so it ends while these still exist.
  EndToolpathPick();
  // Left to Qt, a child widget dies in the base destructor, after the editor member has gone.
  delete motions;
  thePane = nullptr;
}

CToolPathEditorDlg *CToolPathEditorDlg::Get() { return thePane; }

void CToolPathEditorDlg::ScrollTo(int index) {
  motions->SelectRow(editor.GetListing().RowOfRecordAt(index), MotionList::PositionAtTop);
}

void CToolPathEditorDlg::InsertStatement() {
  // This is -1 in an empty list, so the new statement is then selected as row 0.
  const int row = motions->GetSelectedRow();
  if (const std::optional<ClsKeyword> statement = AskStatement())
    AfterRowEdit(editor.InsertAfter(row, *statement), row + 1);
}

void CToolPathEditorDlg::EditStatement(int row) {
  // A double click does not pass the enabled test of a command, so the state of the program is
  // tested here.
  if (appsup_IsBusy() || frame.pickLock) return;
  const ClsRecord *record = editor.GetListing().GetRecord(row);
  if (!record || record->kind != ClsKind::Keyword) return appsup_Beep();
  if (const std::optional<ClsKeyword> statement = AskStatement(record->keyword()))
    AfterRowEdit(editor.Replace(row, *statement), row);
}

void CToolPathEditorDlg::AfterRowEdit(bool done, int row) {
  if (!done) return appsup_Beep();
  motions->SelectRow(row);
  // Selecting the same row number again raises no onSelected, though a cut has put another record
  // there. The row is read back because SelectRow limits it: after cutting row 9 of rows 0 to 9,
  // it is 8.
  ShowMarker(motions->GetSelectedRow());
}

// At a record that is no motion the marker stays where it was.
void CToolPathEditorDlg::ShowMarker(int row) {
  const std::optional<ToolMarkerPose> pose = editor.GetToolPose(row);
  // A row without a record sends an empty pose.
  if (pose || !editor.GetListing().GetRecord(row)) part.UpdateAllViews(HintToolMarker, pose);
}

void CToolPathEditorDlg::ShowInformation() {
  information->clear();
  const MopRecord *op = editor.GetOperation();
  if (!op) return;
  const auto add = [this](const QString &name, const QString &value) {
    new QTreeWidgetItem(information, QStringList(name + ' ' + value));
  };
  add(NumberedText(62137, "Operation:"), FromRecordText(op->name));
  add(NumberedText(62138, "# of GOTOs:"), QString::number(op->toolpath ? cls_CountMoves(*op->toolpath) : 0));
  // The time is left out without a toolpath or feeds; the count above then still appears, as 0
  // without a toolpath.
  if (!op->toolpath || !op->feeds) return;
  add(NumberedText(62139, "Estimated Machining Time:"),
      QString::number(MachiningMinutes(*op, part.IsMetric()), 'f', 2) + " min");
}

void CToolPathEditorDlg::Load(MopRecord *operation) {
  if (!editor.HasLoaded(operation)) EndToolpathPick();
  // Compared before loading, which changes the editor's operation. Reloading the same one keeps
  // the place in the list; another starts at the top.
  const bool another = operation != editor.GetOperation();
  editor.Load(operation);
  if (another) motions->SelectRow(0, MotionList::PositionAtTop);
}

void CToolPathEditorDlg::Follow() {
  MopRecord *current = part.GetCurrentOperation();
  if (frame.IsEditorBarVisible()) return Load(current);
  // A hidden pane only lets go of what no longer matches; the next showing loads afresh.
  if (editor.GetOperation() && !editor.HasLoaded(current)) Load(nullptr);
}

void CToolPathEditorDlg::OnUpdate(const Update &update) {
  // A reload in the middle of the editor's own edit would replace what it is working on.
  if (editor.IsEditing()) return;
  switch (update.hint) {
    case HintOperationClosing:
      if (update.Object(HintOperationClosing) != editor.GetOperation()) return;
      [[fallthrough]];
    case HintPartClosing: return Load(nullptr);
    case HintOperationSelection:
      if (editor.HasLoaded(part.GetCurrentOperation())) return;
      [[fallthrough]];
    case HintToolpathEditor:
    case HintNewPart:
    case HintOperationChanged:
    case HintOperationMoved:
    case HintOperationsRemoved:
    case HintRegionsChanged:
    case HintFeedsChanged:
    case HintToolsEdited:
    case HintToolListChanged: return Follow();
    default: return;
  }
}

// These two come when the bar itself is shown or hidden, not when it floats or the window is minimised.
bool CToolPathEditorDlg::eventFilter(QObject *, QEvent *event) {
  if (event->type() == QEvent::ShowToParent) Follow();
  if (event->type() == QEvent::HideToParent && !editor.IsEditing()) {
    EndToolpathPick();
    ring_Clear(editor.selection);
    part.UpdateAllViews(HintErasePreview);
  }
  // False lets the bar handle the event as well.
  return false;
}
