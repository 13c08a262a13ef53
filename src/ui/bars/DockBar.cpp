/*
 * Replaces the title bar of a dock widget with a grip of its own: dots down the left, dots across
 * the top with a close box, or a caption with a close box. GripWidget gives the size and paints,
 * while QDockWidget keeps the dragging and floating. The kind of grip is fixed at construction and
 * decides size, layout and painting alike.
 */
#include "ui/bars/DockBar.h"

#include <QHBoxLayout>
#include <QPainter>
#include <QToolButton>

#include "classlib/look/Look.h"
#include "classlib/look/icons.h"

namespace {

void DrawCross(QPainter &painter) {
  painter.setPen(QPen(kQuietTextColor, 2, Qt::SolidLine, Qt::RoundCap));
  painter.drawLine(6, 6, 18, 18);
  painter.drawLine(6, 18, 18, 6);
}

// It leaves the mouse to the bar, which drags and floats by it.
class GripWidget : public QWidget {
 public:
  GripWidget(QDockWidget &owner, DockBar::Grip gripKind) : bar(owner), kind(gripKind) {
    if (kind != DockBar::Grip::Left) AddCloseBox();
  }

  // Qt turns the size of a grip at the left itself.
  QSize sizeHint() const override {
    if (kind == DockBar::Grip::Left) return {Em(0.6), Em(1)};
    return {Em(2), Em(kind == DockBar::Grip::Caption ? 1.5 : 1.1)};
  }
  // QDockWidget needs a valid minimum size from its title bar, and a grip at the left has no
  // layout that would supply one.
  QSize minimumSizeHint() const override { return sizeHint(); }

 private:
  void AddCloseBox() {
    auto *box = new QToolButton;
    box->setIcon(IconOf(DrawCross));
    box->setIconSize({Em(0.7), Em(0.7)});
    box->setFixedSize(Em(1.1), Em(1.1));
    box->setAutoRaise(true);
    box->setFocusPolicy(Qt::NoFocus);
    box->setToolTip(tr("Close %1").arg(bar.windowTitle()));
    // close() hides the bar without deleting it, as Qt::WA_DeleteOnClose isn't set here, so it can
    // be shown again.
    connect(box, &QToolButton::clicked, &bar, &QWidget::close);
    auto *row = new QHBoxLayout(this);
    row->setContentsMargins(0, 0, Em(0.2), 0);
    row->addWidget(box, 0, Qt::AlignRight);
  }

  void paintEvent(QPaintEvent *) override {
    QPainter painter(this);
    if (kind == DockBar::Grip::Left) return DrawGrip(painter, rect(), Qt::Vertical);
    // The dots stop where the close box begins, which is 1.1 Em wide.
    if (kind == DockBar::Grip::Top) return DrawGrip(painter, rect().adjusted(0, 0, -Em(1.1), 0), Qt::Horizontal);
    QFont bold = font();
    bold.setWeight(QFont::DemiBold);
    painter.setFont(bold);
    painter.setPen(kQuietTextColor);
    // The 1.5 Em kept free at the right hold the close box of 1.1 Em and its margin of 0.2 Em, so
    // a long caption is cut before it reaches them.
    painter.drawText(rect().adjusted(Em(0.5), 0, -Em(1.5), 0), Qt::AlignVCenter, bar.windowTitle());
  }

  QDockWidget &bar;
  DockBar::Grip kind;
};

}  // namespace

DockBar::DockBar(BarId id, const QString &caption, Qt::DockWidgetAreas sides, Grip grip) : QDockWidget(caption) {
  setObjectName(QString::number(id));
  setAllowedAreas(sides);
  // setFeatures replaces the whole set, so the flag is added to those already on.
  if (grip == Grip::Left) setFeatures(features() | DockWidgetVerticalTitleBar);
  // The grip reads windowTitle() for its tooltip while it is built, so the caption must be set by
  // then, as the base constructor does. QDockWidget takes ownership of the grip.
  setTitleBarWidget(new GripWidget(*this, grip));
}

// A floating bar has no frame of the desktop's.
void DockBar::paintEvent(QPaintEvent *event) {
  QDockWidget::paintEvent(event);
  if (!isFloating()) return;
  QPainter painter(this);
  painter.setPen(kOutlineColor);
  // An outline drawn with a thin pen reaches one pixel beyond the rectangle's width and height, so
  // both are cut by one to keep the right and bottom edges visible.
  painter.drawRect(rect().adjusted(0, 0, -1, -1));
}
