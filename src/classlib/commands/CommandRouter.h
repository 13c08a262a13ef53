// CommandRouter: the way from a window's menus, bars and keys to the commands (Command.h).
//
// An id goes to the pane with the focus if that takes it, else to its declaration. During a computation a command
// without `whileBusy` is grey and refused; while the window is locked it looks as ever, and beeps.
#pragma once

#include <QIcon>
#include <QObject>
#include <QPointer>
#include <map>

#include "classlib/commands/Command.h"

class QAction;

class CommandRouter : public QObject {
 public:
  using IconSource = std::function<QIcon(int id)>;

  // Gives the window the keys of all declared commands.
  CommandRouter(
      QWidget &window, std::function<bool()> windowIsLocked, IconSource icons = [](int) { return QIcon(); });

  // Null for an id that nobody handles now.
  const CommandDeclaration *Find(int id) const;
  bool IsEnabled(int id) const;
  // Runs the command; false when it is refused, disabled or unknown.
  bool Route(int id);

  // What stands for the command under this text in menus and bars; the router owns it.
  QAction &ActionFor(int id, const QString &text);
  // Asks every command how its actions should look now.
  void UpdateStates();

 private:
  void FollowFocus(QWidget *widget);
  void Update(int id, QAction &action) const;

  std::function<bool()> isLocked;
  IconSource iconOf;
  QPointer<QWidget> focus;  // where it was last, menus aside
  std::map<std::pair<int, QString>, QAction *> actions;
};
