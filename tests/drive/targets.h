// What a step is aimed at: a window, and in it a control, a row or a point.
#pragma once

#include <QPersistentModelIndex>
#include <QPointer>
#include <QWidget>
#include <algorithm>

#include "drive/drive.h"

class QAbstractItemView;

// From now on, and while `owner` lives, it is known which dialog is the newest.
void WatchWindows(QObject &owner);
// The open popup, else the modal dialog, else the newest dialog in view, else the main window; null without any.
QWidget *FrontmostWindow();
// That one, or the one that the step `window` has chosen.
QWidget &FrontWindow();
// Fails while it is blocked.
QWidget &FreeMainWindow();
// Whether a file dialog is in front whose files are still being listed: until then its rows move.
bool IsReadingFolder();

// Whether a widget is in this window or its panes, and not in a dialog that the window owns.
bool BelongsTo(const QWidget &widget, const QWidget &window);

// Those in view in the front window.
template <class Kind>
QList<Kind *> InView() {
  const QWidget &window = FrontWindow();
  QList<Kind *> all = window.findChildren<Kind *>();
  all.removeIf([&](const Kind *widget) { return !widget->isVisible() || !BelongsTo(*widget, window); });
  return all;
}

// The one of a list; none, or more, is a failure.
template <class Thing>
Thing Only(const QList<Thing> &found, const QString &what) {
  Require(!found.isEmpty(), "no such " + what + " is in view");
  Require(found.size() == 1, "more than one " + what + " fits");
  return found.front();
}

struct Target {
  QPointer<QWidget> widget;  // of a row: the viewport
  QPoint at;
  QPersistentModelIndex cell;  // of a row
};

// What a text in quotes names.
enum class Named { Button, Field, Either };

// An id, a text in quotes or a row; it is scrolled into view. A hidden or disabled one is a failure.
Target TakeTarget(StepWords &words, Named named = Named::Button);
// An id or a text in quotes, whatever its state.
QWidget &TakeControl(StepWords &words, Named named);
Target Middle(QWidget &widget);

// The trees, lists and grids in view; or the one with this id.
QList<QAbstractItemView *> ItemViews(std::optional<int> id = {});
// The first cells of the rows from the top, with or without those that are collapsed away.
QModelIndexList RowsOf(QAbstractItemView &view, bool collapsedToo);
QStringList CellTexts(const QAbstractItemView &view, const QModelIndex &row);
// The row that stands between the brackets.
Target FindRow(const QString &text);
// The pixel of the 3D view that stands between the parentheses, and the view's picture.
Target FindPoint(const QString &text);
QImage ViewPicture();
