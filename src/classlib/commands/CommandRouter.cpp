/*
 * Takes a command's id from a menu, bar or key to the declaration that applies now, and runs it if
 * allowed. Actions and shortcuts hold only the id, so Find decides anew at each use, by the pane
 * that has the focus. UpdateStates brings the cached actions in line with their declarations.
 */
#include "classlib/commands/CommandRouter.h"

#include <QAction>
#include <QApplication>
#include <QMenu>
#include <QMenuBar>
#include <QShortcut>

#include "cfiles/base/host/appsup.h"
#include "classlib/forms/Form.h"

namespace {

bool MayRunNow(const CommandDeclaration &command) {
  // Busy is tested first, so enabled is not asked while a computation blocks the command.
  return (command.whileBusy || !appsup_IsBusy()) && (!command.enabled || command.enabled());
}

QString KeyText(const CommandDeclaration &command) {
  return QKeySequence(command.key).toString(QKeySequence::NativeText);
}

}  // namespace

CommandRouter::CommandRouter(QWidget &window, std::function<bool()> windowIsLocked, IconSource icons)
    : isLocked(std::move(windowIsLocked)), iconOf(std::move(icons)) {
  connect(qApp, &QApplication::focusChanged, this, [this](QWidget *, QWidget *now) { FollowFocus(now); });
  for (const CommandDeclaration *command : Command::All()) {
    if (command->key) new QShortcut(QKeySequence(command->key), &window, this, [this, id = command->id] { Route(id); });
  }
}

void CommandRouter::FollowFocus(QWidget *widget) {
  // Opening a menu moves the focus; ignoring that keeps a command chosen there aimed at the pane
  // the user came from.
  if (widget && !qobject_cast<QMenu *>(widget) && !qobject_cast<QMenuBar *>(widget)) focus = widget;
}

const CommandDeclaration *CommandRouter::Find(int id) const {
  // Walks outwards from the focus, so the innermost pane that knows the id wins; a hidden widget
  // ends the walk.
  for (const QWidget *widget = focus; widget && widget->isVisible(); widget = widget->parentWidget()) {
    const auto *pane = dynamic_cast<const CommandPane *>(widget);
    if (const CommandDeclaration *own = pane ? pane->FindCommand(id) : nullptr) return own;
  }
  return Command::Find(id);
}

bool CommandRouter::IsEnabled(int id) const {
  const CommandDeclaration *command = Find(id);
  return command && MayRunNow(*command);
}

bool CommandRouter::Route(int id) {
  const CommandDeclaration *command = Find(id);
  if (!command || !MayRunNow(*command)) return false;
  if (!command->whileBusy && isLocked()) {
    appsup_Beep();
    return false;
  }
  const Action run = command->run;  // a pane's command may end the pane
  run();
  return true;
}

QAction &CommandRouter::ActionFor(int id, const QString &text) {
  // The text is part of the key: one id under two labels gets two actions.
  QAction *&action = actions[{id, text}];
  if (action) return *action;
  const CommandDeclaration *command = Find(id);
  // The key is only displayed, after the tab. Set as the action's shortcut too, it would be
  // ambiguous with the QShortcut from the constructor.
  action = new QAction(iconOf(id), command && command->key ? text + '\t' + KeyText(*command) : text, this);
  action->setIconText(text);
  action->setToolTip(text);
  if (command) action->setStatusTip(command->Prompt());
  action->setProperty(kControlIdProperty, id);
  connect(action, &QAction::triggered, this, [this, id] { Route(id); });
  Update(id, *action);
  return *action;
}

void CommandRouter::UpdateStates() {
  for (const auto &[key, action] : actions) Update(key.first, *action);
}

void CommandRouter::Update(int id, QAction &action) const {
  const CommandDeclaration *command = Find(id);
  action.setEnabled(command && MayRunNow(*command));
  // Without a declaration the action is just disabled and keeps its text and visibility.
  if (!command) return;
  action.setVisible(!command->shown || command->shown());
  action.setCheckable(command->checked != nullptr);
  if (command->checked) action.setChecked(command->checked());
  if (command->text) action.setText(command->text());
}
