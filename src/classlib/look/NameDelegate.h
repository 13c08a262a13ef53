// NameDelegate: the rows of a tree or grid whose texts are names of records: roomy, and edited in a field that takes no
// more than such a name holds.
#pragma once

#include <QStyledItemDelegate>

class QAbstractItemView;

class NameDelegate : public QStyledItemDelegate {
 public:
  static constexpr int kLongestName = 128;
  using QStyledItemDelegate::QStyledItemDelegate;

  QWidget *createEditor(QWidget *parent, const QStyleOptionViewItem &option, const QModelIndex &index) const override;
  QSize sizeHint(const QStyleOptionViewItem &option, const QModelIndex &index) const override;
};

// Selected rows are pale, so that icons and colours in them stay readable.
void UseQuietSelection(QAbstractItemView &view);
