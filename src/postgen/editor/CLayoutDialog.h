// A dialog that the user can resize: rows of controls that keep their height, and one that takes the room that is left.
#pragma once

#include <QDialog>

#include "classlib/controls/Control.h"

class QBoxLayout;
class QPushButton;

class CLayoutEngine {
 public:
  explicit CLayoutEngine(QWidget &window);

  // From the top. A null in a row is a gap that grows.
  void AddRow(std::initializer_list<QWidget *> widgets);
  void AddFillingRow(std::initializer_list<QWidget *> widgets);

 private:
  QBoxLayout *down;
};

class CLayoutDialog : public QDialog, protected CLayoutEngine {
 protected:
  CLayoutDialog(const QString &caption, QWidget *parent);

  template <class Widget>
  static Widget *WithId(int id, Widget *widget) {
    SetId(id, *widget);
    return widget;
  }
  QPushButton *MakeButton(int id, const QString &text, const Action &action);
  // F1 does the same. The button is there when the help has this topic.
  QPushButton *MakeHelpButton(int context);

 private:
  static void SetId(int id, QWidget &widget);
};
