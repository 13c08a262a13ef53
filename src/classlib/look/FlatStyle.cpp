/*
 * Paints widgets flat, with colours from Look.h and sizes counted in lines of text. Qt calls the
 * FlatStyle overrides; they pick out the elements they handle, pass them to the free Draw
 * functions, and leave the rest to Fusion through QProxyStyle. Fusion's own drawing calls back
 * into the overrides for the smaller pieces, so a button it lays out still gets its panel from
 * here. ScrollTrack serves both the painting and the hit areas of scroll bars. The one state is
 * altHeld: an event filter on the application sets it, and styleHint reads it to underline
 * mnemonics.
 */
#include "classlib/look/FlatStyle.h"

#include <QApplication>
#include <QKeyEvent>
#include <QMainWindow>
#include <QMenu>
#include <QPainter>
#include <QPainterPath>
#include <QStyleOption>

#include "classlib/look/Look.h"

namespace {

// Sizes in heights of a line.
constexpr double kButtonHeight = 1.7, kButtonWidth = 5.2, kTabHeight = 2, kMarkSize = 0.86;

bool Has(const QStyleOption &option, QStyle::StateFlag flag) { return option.state.testFlag(flag); }
bool IsEnabled(const QStyleOption &option) { return Has(option, QStyle::State_Enabled); }

QColor OutlineOf(const QStyleOption &option) {
  if (!IsEnabled(option)) return kHairlineColor;
  return Has(option, QStyle::State_MouseOver) ? kAccentColor : kOutlineColor;
}

// Both the panel and the label of a button ask this, so white text and accent fill go together. A
// disabled button is never accented and falls back to the plain colours.
bool IsAccented(const QStyleOption &option, const QWidget *widget) {
  const auto *button = qstyleoption_cast<const QStyleOptionButton *>(&option);
  if (!button || !IsEnabled(option)) return false;
  return button->features.testFlag(QStyleOptionButton::DefaultButton) ||
         (widget && widget->property(kAccentProperty).toBool());
}

void DrawButton(const QStyleOption &option, QPainter &painter, bool accented) {
  // A toggled button looks pressed for as long as it is on, and pressed wins over hovered.
  const bool pressed = Has(option, QStyle::State_Sunken) || Has(option, QStyle::State_On);
  const bool hovered = Has(option, QStyle::State_MouseOver);
  if (accented) {
    const QColor fill = pressed ? kAccentColor.darker(125) : hovered ? kAccentColor.lighter(112) : kAccentColor;
    return DrawPanel(painter, option.rect, fill, fill);
  }
  const QColor fill = !IsEnabled(option) ? kPaperColor : pressed ? kPressedColor : hovered ? kHoverColor : Qt::white;
  DrawPanel(painter, option.rect, fill, OutlineOf(option));
}

// Flat until the mouse is over it, or it is chosen.
void DrawToolButton(const QStyleOption &option, QPainter &painter) {
  const bool chosen = Has(option, QStyle::State_On);
  // Hovering is not tested here: Qt asks for this panel only when an auto-raise button is hovered,
  // pressed or on.
  if (!chosen && !IsEnabled(option)) return;
  const QColor fill = Has(option, QStyle::State_Sunken) ? kPressedColor.darker(108) : kPressedColor;
  DrawPanel(painter, option.rect, fill, chosen && IsEnabled(option) ? kAccentColor.lighter(160) : fill);
}

// A hairline through the middle of the box, less a margin at its ends.
void DrawDivider(QPainter &painter, const QRect &box, bool upright) {
  // With lines of 20 pixels the margin is 5, so a box 24 high gets a line of 14.
  const int margin = Em(0.25);
  const QRect line = upright ? QRect(box.center().x(), box.top() + margin, 1, box.height() - 2 * margin)
                             : QRect(box.left() + margin, box.center().y(), box.width() - 2 * margin, 1);
  painter.fillRect(line, kHairlineColor.darker(106));
}

void DrawField(const QStyleOption &option, QPainter &painter) {
  const bool writable = IsEnabled(option) && !Has(option, QStyle::State_ReadOnly);
  // Focus decides the outline before anything else, so a read-only field still shows that it has
  // the focus.
  const QColor outline = Has(option, QStyle::State_HasFocus) ? kAccentColor : OutlineOf(option);
  DrawPanel(painter, option.rect, writable ? option.palette.base().color() : kPaperColor, outline);
}

// A check box or a radio button, drawn in a square of side 1.
void DrawMark(const QStyleOption &option, QPainter &painter, bool round) {
  // A half-checked box has State_NoChange, not State_Off, so it counts as on and is filled.
  const bool on = !Has(option, QStyle::State_Off);
  const QColor ink = IsEnabled(option) ? kAccentColor : kOutlineColor;
  // One pixel less than the box leaves room for the outline, half of which lies outside the
  // square. After scaling, a pen of 1 / side is one pixel wide again.
  const double side = std::min(option.rect.width(), option.rect.height()) - 1;
  painter.save();
  painter.setRenderHint(QPainter::Antialiasing);
  painter.translate(QRectF(option.rect).center() - QPointF(side, side) / 2);
  painter.scale(side, side);
  painter.setPen(QPen(on ? ink : OutlineOf(option), 1 / side));
  painter.setBrush(on ? ink : IsEnabled(option) ? Qt::white : kPaperColor);
  painter.drawRoundedRect(QRectF(0, 0, 1, 1), round ? 0.5 : 0.2, round ? 0.5 : 0.2);
  painter.setPen(QPen(Qt::white, round ? 0.44 : 0.13, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
  // A point drawn with a round pen is a dot as wide as the pen: 0.44 of the side, or 7 pixels of
  // 16.
  if (on && round) {
    painter.drawPoint(QPointF(0.5, 0.5));
  } else if (Has(option, QStyle::State_NoChange)) {
    painter.drawLine(QLineF(0.27, 0.5, 0.73, 0.5));
  } else if (on) {
    painter.drawPolyline(QPolygonF{{0.24, 0.52}, {0.43, 0.71}, {0.77, 0.31}});
  }
  painter.restore();
}

void DrawTab(const QStyleOption &option, QPainter &painter) {
  const bool selected = Has(option, QStyle::State_Selected);
  if (!selected && !Has(option, QStyle::State_MouseOver)) return;
  const int thickness = Em(0.15);
  const auto *tab = qstyleoption_cast<const QStyleOptionTab *>(&option);
  QRect line = option.rect;
  // Tabs to the right of their page carry the line on the left edge, next to the page.
  if (tab && tab->shape == QTabBar::RoundedEast) {
    line.setWidth(thickness);
  } else {
    // QRect::bottom() is the last row inside, hence the + 1: a tab over rows 0 to 39 with a
    // thickness of 3 gets rows 37 to 39.
    line.setTop(line.bottom() + 1 - thickness);
  }
  painter.fillRect(line, selected ? kAccentColor : kOutlineColor);
}

// A thin track across the middle of the box, filled from the left.
void DrawTrack(QPainter &painter, const QRectF &box, double filledShare, bool enabled) {
  const double thickness = Em(0.25), y = box.center().y();
  const QPointF from(box.left() + thickness / 2, y), to(box.right() - thickness / 2, y);
  painter.save();
  painter.setRenderHint(QPainter::Antialiasing);
  painter.setPen(QPen(kHairlineColor, thickness, Qt::SolidLine, Qt::RoundCap));
  painter.drawLine(from, to);
  painter.setPen(QPen(enabled ? kAccentColor : kOutlineColor, thickness, Qt::SolidLine, Qt::RoundCap));
  // At 0 the round cap alone would still leave a dot.
  if (filledShare > 0) painter.drawLine(from, from + (to - from) * filledShare);
  painter.restore();
}

// The position of a value in its range, from 0 to 1: 50 in 0 to 200 gives 0.25. Going to double
// first avoids integer overflow, an empty range gives 0, and the clamp catches a progress bar that
// was reset to below its minimum.
template <class Option>
double ShareOf(const Option &range, int value) {
  const double span = static_cast<double>(range.maximum) - range.minimum;
  return span > 0 ? std::clamp((static_cast<double>(value) - range.minimum) / span, 0.0, 1.0) : 0;
}

// With a tick for every position, where there are few.
void DrawSlider(const QStyleOptionSlider &slider, QPainter &painter, const QRectF &handle) {
  constexpr int kMostTicks = 20;
  const QRectF travel = QRectF(slider.rect).adjusted(handle.width() / 2, 0, -handle.width() / 2, 0);
  const int steps = slider.maximum - slider.minimum;
  // Twenty steps give 21 ticks, and steps > 0 guards the division.
  for (int tick = 0; steps > 0 && steps <= kMostTicks && tick <= steps; ++tick) {
    const int x = qRound(travel.left() + travel.width() * tick / steps - 0.5);
    painter.fillRect(x, qRound(travel.center().y()) + Em(0.3), 1, Em(0.18), kOutlineColor);
  }
  DrawTrack(painter, travel.adjusted(-2, 0, 2, 0), ShareOf(slider, slider.sliderPosition), IsEnabled(slider));
  // The outline is 2 pixels wide and reaches 1 beyond the radius, so a handle 20 wide gets 8.5 and
  // stays within its box.
  const double radius = handle.width() / 2 - 1.5;
  painter.save();
  painter.setRenderHint(QPainter::Antialiasing);
  painter.setPen(QPen(IsEnabled(slider) ? kAccentColor : kOutlineColor, 2));
  painter.setBrush(Has(slider, QStyle::State_HasFocus) ? kAccentColor : QColor(Qt::white));
  painter.drawEllipse(QPointF(handle.center().x(), travel.center().y()), radius, radius);
  painter.restore();
}

// A scroll bar has no arrows: its track is all page, but for the thumb.
struct ScrollTrack {
  explicit ScrollTrack(const QStyleOptionSlider &bar) : upright(bar.orientation == Qt::Vertical), box(bar.rect) {
    // For a range of 0 to 300, a page of 100 and 400 pixels of room, the share is 100 / 400 and
    // the thumb 100 long. Position 150 then puts its start at 150 of the 300 pixels left.
    const int room = upright ? box.height() : box.width(), steps = bar.maximum - bar.minimum;
    const double share = steps > 0 ? 1.0 * bar.pageStep / (1.0 * steps + bar.pageStep) : 1;
    // The thumb stays large enough to grab. On a very short bar the lower bound shrinks to the
    // room, since std::clamp needs its bounds in order.
    length = std::clamp(qRound(share * room), std::min(Em(1.5), room), room);
    start =
        QStyle::sliderPositionFromValue(bar.minimum, bar.maximum, bar.sliderPosition, room - length, bar.upsideDown);
  }

  QRect Between(int from, int to) const {
    return upright ? QRect(box.left(), box.top() + from, box.width(), to - from)
                   : QRect(box.left() + from, box.top(), to - from, box.height());
  }

  // The two pages and the thumb share the bar without gap or overlap. The arrow buttons get an
  // empty rectangle, so they take no room.
  QRect Part(QStyle::SubControl part) const {
    switch (part) {
      case QStyle::SC_ScrollBarGroove: return box;
      case QStyle::SC_ScrollBarSubPage: return Between(0, start);
      case QStyle::SC_ScrollBarSlider: return Between(start, start + length);
      case QStyle::SC_ScrollBarAddPage: return Between(start + length, upright ? box.height() : box.width());
      default: return {};
    }
  }

  bool upright;
  QRect box;
  int start, length;
};

void DrawScrollBar(const QStyleOptionSlider &bar, QPainter &painter) {
  painter.fillRect(bar.rect, kPaperColor);
  if (!IsEnabled(bar) || bar.maximum <= bar.minimum) return;
  // activeSubControls tells the thumb from the track, so hovering over the track alone does not
  // darken the thumb.
  const bool held = bar.activeSubControls.testFlag(QStyle::SC_ScrollBarSlider) &&
                    (Has(bar, QStyle::State_MouseOver) || Has(bar, QStyle::State_Sunken));
  const QColor ink = held ? kQuietTextColor : kOutlineColor;
  DrawPanel(painter, ScrollTrack(bar).Part(QStyle::SC_ScrollBarSlider).adjusted(2, 2, -2, -2), ink, ink);
}

QIcon MessageSign(const QColor &color, const QString &character) {
  constexpr int kPixels = 192;  // enough for every scale
  QPixmap sign(kPixels, kPixels);
  sign.fill(Qt::transparent);
  QFont font = QApplication::font();
  font.setPixelSize(kPixels * 2 / 3);
  font.setBold(true);
  QPainterPath glyph, disc;
  glyph.addText({}, font, character);
  disc.addEllipse(sign.rect().adjusted(4, 4, -4, -4));
  QPainter painter(&sign);
  painter.setRenderHint(QPainter::Antialiasing);
  painter.fillPath(disc, color);
  // Centred by its outline, not by font metrics, so that an "i" and an "×" both sit in the middle
  // of the disc.
  painter.fillPath(glyph.translated(disc.boundingRect().center() - glyph.boundingRect().center()), Qt::white);
  painter.end();
  return sign;
}

// The same option with its text in another colour.
template <class Option>
Option Inked(const QStyleOption &option, const QColor &color) {
  // The cast is unchecked: the caller names the type that goes with the element. A copy is needed
  // because the option is const.
  Option inked = static_cast<const Option &>(option);
  inked.palette.setColor(QPalette::WindowText, color);
  inked.palette.setColor(QPalette::ButtonText, color);
  return inked;
}

}  // namespace

void FlatStyle::polish(QApplication *application) {
  QProxyStyle::polish(application);
  // On the application, the filter sees the key events of every window.
  application->installEventFilter(this);
}

void FlatStyle::drawPrimitive(PrimitiveElement element, const QStyleOption *option, QPainter *painter,
                              const QWidget *widget) const {
  const auto *frame = qstyleoption_cast<const QStyleOptionFrame *>(option);
  // A line edit without a frame reports a line width of 0 and is left to Fusion.
  if (element == PE_PanelLineEdit && frame && frame->lineWidth > 0) return DrawField(*option, *painter);
  switch (element) {
    case PE_PanelButtonCommand: return DrawButton(*option, *painter, IsAccented(*option, widget));
    case PE_PanelButtonTool:
    case PE_IndicatorButtonDropDown:
      if (Has(*option, State_AutoRaise)) return DrawToolButton(*option, *painter);
      return QProxyStyle::drawPrimitive(element, option, painter, widget);
    case PE_IndicatorToolBarHandle:
      return DrawGrip(*painter, option->rect, Has(*option, State_Horizontal) ? Qt::Vertical : Qt::Horizontal);
    case PE_IndicatorToolBarSeparator: return DrawDivider(*painter, option->rect, Has(*option, State_Horizontal));
    case PE_IndicatorDockWidgetResizeHandle: return;
    case PE_FrameStatusBarItem:
      return DrawDivider(*painter, {option->rect.topRight(), option->rect.bottomRight()}, true);
    case PE_PanelStatusBar: return painter->fillRect(option->rect.x(), 0, option->rect.width(), 1, kHairlineColor);
    case PE_IndicatorArrowDown: return DrawChevron(*painter, option->rect, Qt::DownArrow, IsEnabled(*option));
    case PE_IndicatorCheckBox: return DrawMark(*option, *painter, false);
    case PE_IndicatorRadioButton: return DrawMark(*option, *painter, true);
    case PE_FrameTabBarBase:
      return painter->fillRect(option->rect.x(), option->rect.bottom(), option->rect.width(), 1, kHairlineColor);
    default: QProxyStyle::drawPrimitive(element, option, painter, widget);
  }
}

void FlatStyle::drawControl(ControlElement element, const QStyleOption *option, QPainter *painter,
                            const QWidget *widget) const {
  const auto *bar = qstyleoption_cast<const QStyleOptionProgressBar *>(option);
  if (element == CE_TabBarTabShape) {
    DrawTab(*option, *painter);
  } else if (element == CE_ToolBar) {
    // Only a bar that is a direct child of a main window gets the line; the others get nothing.
    const bool docked = widget && qobject_cast<const QMainWindow *>(widget->parentWidget());
    if (docked) painter->fillRect(0, option->rect.bottom(), option->rect.width(), 1, kHairlineColor);
  } else if (element == CE_ProgressBar && bar && !bar->textVisible && bar->maximum > bar->minimum) {
    // A bar with text, or a busy one whose minimum equals its maximum, doesn't come here and is
    // drawn by Fusion.
    DrawTrack(*painter, bar->rect, ShareOf(*bar, bar->progress), IsEnabled(*bar));
  } else if (element == CE_TabBarTabLabel && IsEnabled(*option)) {
    const auto tab = Inked<QStyleOptionTab>(*option, Has(*option, State_Selected) ? kAccentColor : kQuietTextColor);
    QProxyStyle::drawControl(element, &tab, painter, widget);
  } else if (element == CE_PushButtonLabel && IsAccented(*option, widget)) {
    const auto button = Inked<QStyleOptionButton>(*option, Qt::white);
    QProxyStyle::drawControl(element, &button, painter, widget);
  } else {
    QProxyStyle::drawControl(element, option, painter, widget);
  }
}

void FlatStyle::drawComplexControl(ComplexControl control, const QStyleOptionComplex *option, QPainter *painter,
                                   const QWidget *widget) const {
  const auto *slider = qstyleoption_cast<const QStyleOptionSlider *>(option);
  if (control == CC_Slider && slider && slider->orientation == Qt::Horizontal) {
    // Asks through subControlRect, so the handle is painted where Qt lets the mouse take it.
    return DrawSlider(*slider, *painter, subControlRect(control, option, SC_SliderHandle, widget));
  }
  if (control == CC_ScrollBar && slider) return DrawScrollBar(*slider, *painter);
  if (control != CC_ComboBox) return QProxyStyle::drawComplexControl(control, option, painter, widget);
  // Only the field and its arrow: Qt draws the current text separately, as CE_ComboBoxLabel.
  DrawField(*option, *painter);
  DrawChevron(*painter, subControlRect(control, option, SC_ComboBoxArrow, widget), Qt::DownArrow, IsEnabled(*option));
}

QRect FlatStyle::subControlRect(ComplexControl control, const QStyleOptionComplex *option, SubControl part,
                                const QWidget *widget) const {
  const auto *bar = control == CC_ScrollBar ? qstyleoption_cast<const QStyleOptionSlider *>(option) : nullptr;
  if (!bar) return QProxyStyle::subControlRect(control, option, part, widget);
  // Qt finds the part under the mouse through these rectangles too. visualRect mirrors them for
  // right-to-left layouts.
  return visualRect(bar->direction, bar->rect, ScrollTrack(*bar).Part(part));
}

QSize FlatStyle::sizeFromContents(ContentsType type, const QStyleOption *option, const QSize &contents,
                                  const QWidget *widget) const {
  const QSize size = QProxyStyle::sizeFromContents(type, option, contents, widget);
  switch (type) {
    case CT_LineEdit:
    // Replaces Fusion's height instead of only raising it: 28 pixels with lines of 20, unless the
    // contents need more.
    case CT_ComboBox: return {size.width(), std::max(Em(kFieldHeight), contents.height())};
    case CT_PushButton:
      // With lines of 20 pixels, a text 60 wide gets the least width of 104, and one 100 wide gets
      // 100 + 30 = 130.
      return size.expandedTo({std::max(Em(kButtonWidth), contents.width() + Em(1.5)), Em(kButtonHeight)});
    case CT_Slider: return size.expandedTo({0, Em(kFieldHeight)});
    case CT_TabBarTab: return size.expandedTo({0, Em(kTabHeight)});
    default: return size;
  }
}

int FlatStyle::pixelMetric(PixelMetric metric, const QStyleOption *option, const QWidget *widget) const {
  switch (metric) {
    case PM_IndicatorWidth:
    case PM_IndicatorHeight:
    case PM_ExclusiveIndicatorWidth:
    case PM_ExclusiveIndicatorHeight: return Em(kMarkSize);
    case PM_CheckBoxLabelSpacing:
    case PM_RadioButtonLabelSpacing: return Em(0.4);
    case PM_ScrollBarExtent: return Em(0.7);
    case PM_MessageBoxIconSize: return Em(2.2);
    case PM_MenuButtonIndicator: return Em(1.1);
    case PM_TabBarTabHSpace: return Em(1.5);
    case PM_DockWidgetSeparatorExtent: return Em(0.25);
    case PM_ToolBarItemMargin:
    case PM_ToolBarFrameWidth:
    case PM_ToolBarItemSpacing: return 1;
    case PM_TabBarTabShiftVertical: return 0;
    default: return QProxyStyle::pixelMetric(metric, option, widget);
  }
}

int FlatStyle::styleHint(StyleHint hint, const QStyleOption *option, const QWidget *widget,
                         QStyleHintReturn *result) const {
  switch (hint) {
    case SH_UnderlineShortcut: return altHeld || qobject_cast<const QMenu *>(widget);
    // A click on the groove takes the handle there instead of moving it by a page.
    case SH_Slider_AbsoluteSetButtons: return Qt::LeftButton;
    case SH_EtchDisabledText:
    case SH_DialogButtonBox_ButtonsHaveIcons: return false;
    default: return QProxyStyle::styleHint(hint, option, widget, result);
  }
}

QIcon FlatStyle::standardIcon(StandardPixmap icon, const QStyleOption *option, const QWidget *widget) const {
  switch (icon) {
    case SP_MessageBoxInformation: return MessageSign(kAccentColor, "i");
    case SP_MessageBoxQuestion: return MessageSign(kAccentColor, "?");
    case SP_MessageBoxWarning: return MessageSign(kWarningColor, "!");
    case SP_MessageBoxCritical: return MessageSign(kErrorColor, "×");
    default: return QProxyStyle::standardIcon(icon, option, widget);
  }
}

bool FlatStyle::eventFilter(QObject *, QEvent *event) {
  const QEvent::Type type = event->type();
  // After Alt+Tab another window gets the release of Alt, and without this the underlines would
  // stay.
  if (type == QEvent::WindowDeactivate) SetAltHeld(false);
  if ((type == QEvent::KeyPress || type == QEvent::KeyRelease) &&
      static_cast<QKeyEvent *>(event)->key() == Qt::Key_Alt) {
    SetAltHeld(type == QEvent::KeyPress);
  }
  // The filter only watches; true would keep the event from its receiver.
  return false;
}

void FlatStyle::SetAltHeld(bool held) {
  // One key event can pass the filter several times on its way up through the parents, and a held
  // key repeats; only a real change repaints.
  if (held == altHeld) return;
  altHeld = held;
  for (QWidget *widget : QApplication::allWidgets()) {
    if (widget->inherits("QAbstractButton") || widget->inherits("QLabel") || widget->inherits("QMenuBar"))
      widget->update();
  }
}
