// ButtonBar: a row or column of the buttons of commands. They show only their icons, and never take the keyboard.
#pragma once

#include <QToolBar>

#include "classlib/commands/menus.h"

class ButtonBar : public QToolBar {
 public:
  // The menu's text is the caption, and those of its entries are the tool tips.
  ButtonBar(const Menu &buttons, CommandRouter &commandRouter);

  // In place of all that it has.
  void SetButtons(const Menu &buttons);
  // Gives a command's button an arrow beside it, which opens the popup.
  void AddDropDown(int id, const Menu &popup);

 private:
  CommandRouter &router;
};
