/*
 * Holds the choices for written text and hands them over as one struct from ReadSettings. The
 * widgets themselves are the state, except for the height, where lastHeight keeps the last usable
 * number. FollowUnits should run before the first reading, since until then lastHeight is 0 and
 * the list of heights is empty.
 */
#include "ui/bars/CTextBar.h"

#include <QFontDatabase>

#include "classlib/controls/numbertext.h"
#include "classlib/forms/Form.h"
#include "classlib/look/Look.h"
#include "classlib/look/icons.h"
#include "ui/bars/DockBar.h"

CTextBar::CTextBar() : QToolBar(tr("Text Bar")) {
  setObjectName(QString::number(kTextBarId));
  setAllowedAreas(kWideToolBarAreas);
  faces.addItem("Arial");
  faces.setFixedWidth(Em(12));
  AddList(faces, 33219, tr("Font"));
  heights.setEditable(true);
  // ReadSettings adds a new height itself once it has proved to be a number, so Qt must not insert
  // whatever is entered.
  heights.setInsertPolicy(QComboBox::NoInsert);
  // Qt's own completer would fill in a listed height while the user types: a 1 would become 10.0.
  heights.setCompleter(nullptr);
  heights.setFixedWidth(Em(4.5));
  AddList(heights, 33220, tr("Text Height"));
  bold = AddStyle(33221, "B", tr("Bold"), &QFont::setBold);
  italic = AddStyle(33222, "I", tr("Italic"), &QFont::setItalic);
  underline = AddStyle(33223, "U", tr("Underline"), &QFont::setUnderline);
  // The order must be that of TextAlignment, because ReadSettings casts the index to it.
  alignments.addItems({tr("Bottom Left"), tr("Top Left"), tr("Top Right"), tr("Bottom Right")});
  AddList(alignments, 33225, tr("Text Alignment"));
  swatch.setMargin(Em(0.3));
  swatch.setToolTip(tr("Text Color"));
  addWidget(&swatch);
  SetSwatch(Qt::black);
}

void CTextBar::AddList(QComboBox &list, int id, const QString &name) {
  list.setProperty(kControlIdProperty, id);
  list.setToolTip(name);
  // A list must be made editable before it comes here, or it loses the keyboard focus that typing
  // needs.
  if (!list.isEditable()) list.setFocusPolicy(Qt::NoFocus);
  addWidget(&list);
}

// The setter, such as QFont::setBold, is applied to a copy of the bar's font, so that the letter
// on the button shows its own style.
QAction *CTextBar::AddStyle(int id, const QString &letter, const QString &name, void (QFont::*set)(bool)) {
  QFont sample = font();
  (sample.*set)(true);
  QAction *action = addAction(letter);
  action->setCheckable(true);
  action->setToolTip(name);
  action->setFont(sample);
  widgetForAction(action)->setProperty(kControlIdProperty, id);
  widgetForAction(action)->setMinimumWidth(Em(1.5));
  return action;
}

// Listing the fonts takes long, and most runs never need them.
void CTextBar::showEvent(QShowEvent *event) {
  QToolBar::showEvent(event);
  // The constructor adds one face alone, so more than one means that the fonts are already listed.
  if (faces.count() > 1) return;
  for (const QString &family : QFontDatabase::families()) {
    const QString name = family.section(" [", 0, 0);  // Qt adds the foundry where a system has the font from several
    // Families that differ only in the foundry give the same name once it is cut off, and are
    // listed once.
    if (faces.findText(name) < 0 && QFontDatabase::isSmoothlyScalable(family)) faces.addItem(name);
  }
}

TextBarSettings CTextBar::ReadSettings() {
  const QString text = heights.currentText();
  // A negative height is passed over like an unreadable one: after 5, typing -2 gives 5 again.
  // Zero is accepted.
  if (const std::optional<double> height = ReadNumberText(text.toStdString()); height && *height >= 0) {
    lastHeight = *height;
    if (heights.findText(text) < 0) heights.addItem(text);
  }
  return {.faceName = faces.currentText(),
          .bold = bold->isChecked(),
          .italic = italic->isChecked(),
          .underline = underline->isChecked(),
          .alignment = static_cast<TextAlignment>(alignments.currentIndex()),
          .height = lastHeight};
}

void CTextBar::FollowUnits(bool isMetric) {
  // metric is empty at first, so the first call goes on whatever the units are. Later calls with
  // the same units stop here and keep the heights the user has added.
  if (std::exchange(metric, isMetric) == isMetric) return;
  lastHeight = isMetric ? 10 : 0.5;
  heights.clear();
  // The first item added to an empty list becomes current, so "10.0" or "0.5" shows at once.
  heights.addItem(QString::number(lastHeight, 'f', 1));
}

void CTextBar::SetSwatch(const QColor &color) {
  swatch.setPixmap(SwatchIcon(color).pixmap(kRowIconSize, devicePixelRatio()));
}
