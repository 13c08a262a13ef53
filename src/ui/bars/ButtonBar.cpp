/*
 * Fills a tool bar from a menu and can refill it. Drop-downs belong to the single buttons, so they
 * must be added again after SetButtons.
 */
#include "ui/bars/ButtonBar.h"

#include <QMenu>
#include <QToolButton>

#include "classlib/forms/Form.h"
#include "classlib/look/icons.h"

ButtonBar::ButtonBar(const Menu &buttons, CommandRouter &commandRouter)
    : QToolBar(tr(buttons.text)), router(commandRouter) {
  setIconSize(kButtonIconSize);
  setContextMenuPolicy(Qt::PreventContextMenu);
  SetButtons(buttons);
}

void ButtonBar::SetButtons(const Menu &buttons) {
  clear();
  FillToolBar(buttons, router, *this);
}

void ButtonBar::AddDropDown(int id, const Menu &popup) {
  for (QAction *action : actions()) {
    if (action->property(kControlIdProperty) != id) continue;
    // The cast relies on Qt making a QToolButton for a plain action. The button owns its menu.
    auto *button = static_cast<QToolButton *>(widgetForAction(action));
    button->setMenu(new QMenu(button));
    button->setPopupMode(QToolButton::MenuButtonPopup);
    FillMenu(popup, router, *button->menu());
  }
}
