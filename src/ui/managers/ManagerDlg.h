// ManagerDlg: a small window with a row of buttons above a grid. layers.cpp, systems.cpp and CSelectedRegionsDlg.h are
// built on it. Every change goes to the document at once, and the grid is then filled from there again.
#pragma once

#include <QDialog>
#include <QTableWidget>
#include <QToolBar>

#include "cfiles/base/color.h"
#include "classlib/controls/Control.h"

class ManagerDlg : public QDialog {
 protected:
  // The first column has the names, and takes the room that is left. F1 opens the help's topic.
  ManagerDlg(const QString &caption, int topic, int gridId, const QStringList &columns, const QString &closeText);

  void AddButton(int id, const QString &name, const Action &run);
  // The current cell stays.
  void Refill();

  virtual int GetCount() const = 0;
  // With the cells below.
  virtual std::vector<QTableWidgetItem *> GetRow(int entry) const = 0;
  // A click, or the space bar.
  virtual void OnCell(int /*entry*/, int /*column*/) {}
  // In code page 1252.
  virtual void OnRenamed(int /*entry*/, const std::string & /*name*/) {}

  static QTableWidgetItem *TextCell(const QString &text);
  static QTableWidgetItem *NameCell(const std::string &name);
  static QTableWidgetItem *CheckCell(bool checked);
  static QTableWidgetItem *ColorCell(RgbColor color);

  // False, and it stays, when the user cancels.
  bool ChooseColor(RgbColor &color, const QString &caption);

  QToolBar buttons;
  QTableWidget grid;

 private:
  friend void RunManager(ManagerDlg &&dialog);
  bool eventFilter(QObject *watched, QEvent *event) override;
};

// Modally. Meanwhile all has the user's own visibility, also on the Stock tab.
void RunManager(ManagerDlg &&dialog);
