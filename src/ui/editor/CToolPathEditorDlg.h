// CToolPathEditorDlg: the pane that lists the current operation's toolpath and edits it. The work is ToolpathEditor's.
//
// Beside it: MotionList.h; commands.cpp, which has its buttons; and their dialogs, editdialogs.h and CCmdInsertSheet.h.
// While the pane is hidden it loads nothing, and keeps what it has for as long as that stays the same.
#pragma once

#include <QWidget>

#include "CmdTargets/operations/editor/ToolpathEditor.h"
#include "classlib/commands/menus.h"

class CMainFrame;
class MotionList;
class QTreeWidget;

// The two rows of buttons.
std::vector<Menu> ToolpathEditorButtons();

class CToolPathEditorDlg : public QWidget, private PartView {
 public:
  // Becomes the widget of the frame's editor bar. It ends before the frame does.
  CToolPathEditorDlg(PartModel &model, CMainFrame &mainFrame);
  ~CToolPathEditorDlg() override;
  // Null without one.
  static CToolPathEditorDlg *Get();

  ToolpathEditor editor;

  // Brings the record at this place of the toolpath to the top of the list.
  void ScrollTo(int index);
  // Asks for a statement, and puts it behind the selected row.
  void InsertStatement();

  QSize sizeHint() const override { return minimumSize(); }

 private:
  void EditStatement(int row);
  void AfterRowEdit(bool done, int row);
  void ShowMarker(int row);
  void ShowInformation();
  void Follow();
  void Load(MopRecord *operation);

  void OnUpdate(const Update &update) override;
  bool eventFilter(QObject *bar, QEvent *event) override;

  PartModel &part;
  CMainFrame &frame;
  MotionList *motions;
  QTreeWidget *information;
};
