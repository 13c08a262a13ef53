#include "classlib/help.h"

#include <QCoreApplication>
#include <QDesktopServices>
#include <QFileInfo>
#include <QUrl>

#include "classlib/Language.h"

namespace {

QString TopicPath(const QString &file, const QString &topic) {
  const QFileInfo info(file);
  return info.absolutePath() + '/' + info.completeBaseName() + '/' + topic + ".html";
}

}  // namespace

QString HelpFilePath(const QString &name) {
  const QString plain = QCoreApplication::applicationDirPath() + "/Help/" + name, translated = plain + LanguageCode();
  return (QFileInfo(translated).isDir() ? translated : plain) + ".chm";
}

bool HasHelp(const QString &file, int context) { return QFileInfo(TopicPath(file, QString::number(context))).isFile(); }

void ShowHelp(const QString &file, const QString &topic) {
  const QString page = TopicPath(file, topic);
  if (QFileInfo(page).isFile()) QDesktopServices::openUrl(QUrl::fromLocalFile(page));
}

void ShowHelp(const QString &file, int context) { ShowHelp(file, QString::number(context)); }
