// drawmarks FOLDER: draws the marks of the programs as icons for the desktop.
#include <QDir>

#include "classlib/Application.h"
#include "classlib/look/icons.h"
#include "postgen/emblem.h"
#include "ui/icons/emblem.h"

namespace {

// The folder is made first, since saving a pixmap doesn't create it. Side 48 and name "quarrix"
// give hicolor/48x48/apps/quarrix.png; the first step that fails makes the result false.
bool Draw(const QString &folder, int side, const QString &name, const Drawing &mark) {
  const QDir place(folder + QString("/hicolor/%1x%1/apps").arg(side));
  return place.mkpath(".") && IconOf(mark).pixmap(side).save(place.filePath(name + ".png"));
}

}  // namespace

int main(int argc, char **argv) {
  // Must precede the Application, because Qt picks its platform when that is constructed;
  // offscreen needs no display.
  qputenv("QT_QPA_PLATFORM", "offscreen");
  const Application application(argc, argv, "drawmarks");
  const QString folder = application.arguments().value(1);
  for (const int side : {48, 256}) {
    if (!Draw(folder, side, "quarrix", DrawProgramMark) || !Draw(folder, side, "QXPostGen", DrawGeneratorMark))
      return 1;
  }
  return 0;
}
