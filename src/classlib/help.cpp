#include "classlib/help.h"

#include <QCoreApplication>
#include <QDesktopServices>
#include <QFileInfo>
#include <QUrl>

#include "classlib/Language.h"

namespace {

QString TopicPath(const QString &file, int context) {
  const QFileInfo info(file);
  return info.absolutePath() + '/' + info.completeBaseName() + '/' + QString::number(context) + ".html";
}

}  // namespace

QString HelpFilePath(const QString &name) {
  const QString plain = QCoreApplication::applicationDirPath() + "/Help/" + name, translated = plain + LanguageCode();
  return (QFileInfo(translated).isDir() ? translated : plain) + ".chm";
}

bool HasHelp(const QString &file, int context) { return QFileInfo(TopicPath(file, context)).isFile(); }

void ShowHelp(const QString &file, int context) {
  if (HasHelp(file, context)) QDesktopServices::openUrl(QUrl::fromLocalFile(TopicPath(file, context)));
}
