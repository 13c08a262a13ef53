// MotionList: the rows of a ToolpathListing. Only those in view are ever made.
#pragma once

#include <QTableView>
#include <functional>

class ToolpathListing;

class MotionList : public QTableView {
 public:
  explicit MotionList(const ToolpathListing &listing);

  // After the listing has changed. The place in the list and the selected row stay as far as they can.
  void Refill();
  // -1 in an empty list.
  int GetSelectedRow() const { return currentIndex().row(); }
  void SelectRow(int row, ScrollHint where = EnsureVisible);

  // Each is given the selected row. Refill selects without a word.
  std::function<void(int)> onSelected, onCut, onCopy, onPaste;

 private:
  class Rows;

  const std::function<void(int)> *ActionOf(const QKeyEvent &key) const;
  bool event(QEvent *event) override;
  void keyPressEvent(QKeyEvent *event) override;
  void currentChanged(const QModelIndex &current, const QModelIndex &previous) override;

  Rows *rows;
  bool filling = false;
};
