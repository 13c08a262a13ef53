// Which window a step goes to.
#include <QDialog>
#include <QDockWidget>
#include <QFileDialog>
#include <QFileSystemModel>

#include "classlib/Application.h"
#include "drive/targets.h"

namespace {

// Entries turn null when their dialog is deleted, and FrontmostWindow clears those out before it
// looks at the last one.
QList<QPointer<QWidget>> dialogs;  // the newest last
// The window a script asked for. It is forgotten as soon as any dialog opens or closes, so a
// choice never outlasts the situation it was made in.
QPointer<QWidget> chosen;
QStringList readFolders;  // to the end, by the newest file dialog

// Starts the list afresh, so folders read for an earlier dialog do not count for this one. The
// connection ends with the dialog.
void WatchFolders(const QFileDialog &dialog) {
  readFolders.clear();
  QObject::connect(dialog.findChild<QFileSystemModel *>(), &QFileSystemModel::directoryLoaded, &dialog,
                   [](const QString &folder) { readFolders << folder; });
}

class Watcher : public QObject {
 public:
  using QObject::QObject;

 private:
  // Only looks on: it returns false throughout, so the events reach their dialogs.
  bool eventFilter(QObject *watched, QEvent *event) override {
    auto *dialog = qobject_cast<QDialog *>(watched);
    if (!dialog || !dialog->isWindow() || (event->type() != QEvent::Show && event->type() != QEvent::Hide))
      return false;
    chosen = nullptr;
    // Taken out first in either case. A dialog that is shown again moves to the end instead of
    // being listed twice.
    dialogs.removeAll(dialog);
    if (event->type() == QEvent::Hide) return false;
    dialogs << dialog;
    if (const auto *files = qobject_cast<QFileDialog *>(dialog)) WatchFolders(*files);
    return false;
  }
};

QWidget *VisibleMainWindow() {
  QWidget *main = Application::Get().MainWindow();
  return main && main->isVisible() ? main : nullptr;
}

// The word main stands for the main window whatever its title. Other titles are looked up among
// visible windows and dock widgets, docked ones included.
void ChooseWindow(StepWords &words) {
  const QString title = words.TakeRest();
  QList<QWidget *> found = QApplication::allWidgets();
  found.removeIf([&](QWidget *widget) {
    if (title == "main") return widget != VisibleMainWindow();
    const bool titled = widget->isWindow() || qobject_cast<QDockWidget *>(widget);
    return !titled || !widget->isVisible() || !Reads(widget->windowTitle(), title);
  });
  chosen = Only(found, "window");
}

const Step kWindow{"window", ChooseWindow};

}  // namespace

// The owner deletes the watcher, and Qt then drops the filter. The application object must exist
// by now.
void WatchWindows(QObject &owner) { qApp->installEventFilter(new Watcher(&owner)); }

// A popup goes before a modal window, that before the newest dialog, and the main window comes
// last.
QWidget *FrontmostWindow() {
  if (QWidget *popup = QApplication::activePopupWidget()) return popup;
  if (QWidget *modal = QApplication::activeModalWidget()) return modal;
  dialogs.removeAll(nullptr);
  return dialogs.isEmpty() ? VisibleMainWindow() : dialogs.back().data();
}

// The list of the computer's drives is there at once, and has no path.
bool IsReadingFolder() {
  const auto *dialog = qobject_cast<QFileDialog *>(FrontmostWindow());
  // Without a file dialog in front the folder is empty, which counts as not reading.
  const QString folder = dialog ? dialog->findChild<QFileSystemModel *>()->rootPath() : QString();
  return !folder.isEmpty() && !readFolders.contains(folder);
}

QWidget &FrontWindow() {
  // The script's choice holds only while that window is visible and no popup is open, since a
  // popup takes the input.
  QWidget *front =
      chosen && chosen->isVisible() && !QApplication::activePopupWidget() ? chosen.data() : FrontmostWindow();
  Require(front, "no window is open");
  return *front;
}

// For steps that need the main window itself: a modal window other than the main one blocks it.
QWidget &FreeMainWindow() {
  QWidget *main = VisibleMainWindow(), *modal = QApplication::activeModalWidget();
  Require(main, "there is no main window");
  Require(main->isEnabled() && (!modal || modal == main), "the main window is blocked");
  return *main;
}

bool BelongsTo(const QWidget &widget, const QWidget &window) {
  const QWidget *around = &widget;
  // The climb ends at the wanted window or at the first dialog. A button in a dialog whose parent
  // is the main window therefore belongs to the dialog, while one in a floating dock, a window but
  // no dialog, still belongs to the main window.
  while (around && around != &window && !(around->isWindow() && qobject_cast<const QDialog *>(around))) {
    around = around->parentWidget();
  }
  return around == &window;
}
