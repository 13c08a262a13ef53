// CPPGVariablesListDlg: the modeless list of all variables with their explanations. It inserts the chosen one into the
// edit that it is bound to.
#pragma once

#include <QPointer>

#include "postgen/editor/CLayoutDialog.h"

class QTreeWidget;
struct PostVariableTable;

class CPPGVariablesListDlg : public CLayoutDialog {
 public:
  // The texts of the table are UTF-8.
  CPPGVariablesListDlg(const PostVariableTable &explanations, QWidget *sheet);

  void Bind(QWidget &edit);
  // For when the edit has been given another block: "Undo All" must not bring the old one into it.
  void Rebind();

 private:
  void Insert();
  void Undo();
  void UndoAll();

  QTreeWidget *list;
  QPointer<QWidget> targetEdit;
  QString boundText, alternateText;  // "Undo All" goes back and forth between them
};

// An empty list of the columns "Variable Name" and `secondTitle`.
QTreeWidget *MakeVariableList(const QString &secondTitle);
