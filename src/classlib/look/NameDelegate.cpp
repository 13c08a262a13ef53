/*
 * Adapts Qt's standard item delegate for rows of names, and softens the selection colours of a
 * view.
 */
#include "classlib/look/NameDelegate.h"

#include <QAbstractItemView>
#include <QLineEdit>

#include "classlib/look/Look.h"

QWidget *NameDelegate::createEditor(QWidget *parent, const QStyleOptionViewItem &option,
                                    const QModelIndex &index) const {
  QWidget *editor = QStyledItemDelegate::createEditor(parent, option, index);
  // Qt's editor depends on the type of the value; only a line edit takes the limit.
  if (auto *field = qobject_cast<QLineEdit *>(editor)) field->setMaxLength(kLongestName);
  return editor;
}

QSize NameDelegate::sizeHint(const QStyleOptionViewItem &option, const QModelIndex &index) const {
  // A width of 0 leaves the width as it is.
  return QStyledItemDelegate::sizeHint(option, index).expandedTo({0, Em(1.3)});
}

void UseQuietSelection(QAbstractItemView &view) {
  QPalette palette = view.palette();
  palette.setColor(QPalette::Highlight, kPressedColor);
  palette.setColor(QPalette::HighlightedText, kTextColor);
  view.setPalette(palette);
}
