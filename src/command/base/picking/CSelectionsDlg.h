// CSelectionsDlg: the list that opens at the mouse when a click has hit several objects. The view shows the object of
// the row under the mouse as selected.
#pragma once

#include <QDialog>
#include <QListWidget>

#include "objects/MDataBase.h"

class CSelectionsDlg : public QDialog {
 public:
  CSelectionsDlg(MDataBase &ofDatabase, ObjectList objects);

  // At a point of the screen. A click or Enter gives that object, the close box an empty list, Escape nothing. The
  // selection is as it was.
  std::optional<ObjectList> Choose(QPoint at);

 private:
  void MoveListTo(QPoint at);
  void Highlight(int row);
  void ShowAsSelected(const ObjectList &objects);
  void closeEvent(QCloseEvent *event) override;

  MDataBase &database;
  const ObjectList candidates, selectedBefore;
  QListWidget list;
  std::optional<ObjectList> chosen;
};
