/*
 * Turns a script into numbered steps. For each line the comment goes first, then variables are
 * filled in and empty results are skipped, while the count runs on so that complaints give the
 * line of the file.
 */
#include "drive/Script.h"

#include <QFile>
#include <QRegularExpression>

#include "drive/drive.h"

namespace {

// "[#3]" and "G65 #1" are none.
QString WithoutComment(QString line) {
  // "click 5 # why" becomes "click 5". After a space, a "#" with a digit behind it stays.
  static const QRegularExpression comment("^\\s*#.*|\\s#(\\s.*|[A-Za-z].*)?$");
  return line.remove(comment).trimmed();
}

void PutInVariables(const Script &script, ScriptLine &line) {
  static const QRegularExpression variable("\\$\\{(\\w+)\\}");
  // The search runs over a copy, because the loop changes the line's text.
  for (const QRegularExpressionMatch &match : variable.globalMatch(QString(line.text))) {
    const QByteArray name = match.captured(1).toUtf8();
    Require(qEnvironmentVariableIsSet(name), script.Complaint(line, name + " is not set"));
    line.text.replace(match.captured(), qEnvironmentVariable(name));
  }
}

}  // namespace

QString Script::Complaint(const ScriptLine &line, const QString &why) const {
  return name + ':' + QString::number(line.number) + ": " + line.text + ": " + why;
}

Script ReadScript(const QString &path) {
  QFile file(path);
  Require(path == "-" ? file.open(stdin, QFile::ReadOnly) : file.open(QFile::ReadOnly), "cannot read " + path);
  Script script{path};
  int number = 0;
  for (const QString &text : QString(file.readAll()).split('\n')) {
    // Comments go before variables are filled in, so a variable named in a comment needn't be set.
    ScriptLine line{++number, WithoutComment(text)};
    PutInVariables(script, line);
    if (!line.text.isEmpty()) script.lines.push_back(line);
  }
  return script;
}
