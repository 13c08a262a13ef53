/*
 * Keeps the steps and read-outs in two tables by name, and holds the text handling that both need.
 * The tables fill as Step and ReadOut objects are constructed, and a script's words are then
 * looked up in them. Texts of the program and of the script are stripped in the same way before
 * they are compared.
 */
#include "drive/drive.h"

#include <QRegularExpression>
#include <map>

namespace {

using Functions = std::map<QString, StepFunction>;

// A local static exists from its first use, so a Step at namespace scope in another source file
// can register itself whatever the order of initialisation.
Functions &Steps() {
  static Functions steps;
  return steps;
}

Functions &ReadOuts() {
  static Functions readOuts;
  return readOuts;
}

const StepFunction *Find(const Functions &functions, const QString &name) {
  const auto found = functions.find(name);
  return found == functions.end() ? nullptr : &found->second;
}

// "Save &As...\tCtrl+S" becomes "Save As". An "&" that Shown leaves over from "&&" goes too, so a
// script may write "Cut & Paste" for "Cut && Paste".
QString Bare(const QString &text) {
  static const QRegularExpression closing("[.:\\s]+$");
  return Shown(text).remove('&').remove(closing).trimmed();
}

}  // namespace

void Require(bool condition, const QString &otherwise) {
  if (!condition) throw StepFailure(otherwise.toStdString());
}

QString StepWords::Take() {
  const QString word = rest.section(' ', 0, 0);
  rest = rest.mid(word.size()).trimmed();
  return word;
}

bool StepWords::Take(const QString &word) {
  if (rest.section(' ', 0, 0) != word) return false;
  Take();
  return true;
}

int StepWords::TakeInt() {
  bool whole = false;
  const int number = Take().toInt(&whole);
  Require(whole, "a whole number is missing");
  return number;
}

QString StepWords::TakeEnclosed(QChar closing) {
  // The search begins behind the opening character, which may be the same as the closing one: of
  // "a b" in quotes, the quote at 4 counts, not the one at 0.
  const qsizetype end = rest.indexOf(closing, 1);
  Require(end > 0, QString("a closing %1 is missing").arg(closing));
  const QString inside = rest.mid(1, end - 1);
  rest = rest.mid(end + 1).trimmed();
  return inside;
}

Step::Step(const QString &name, StepFunction function) { Steps()[name] = std::move(function); }
ReadOut::ReadOut(const QString &name, StepFunction function) { ReadOuts()[name] = std::move(function); }
const StepFunction *FindStep(const QString &name) { return Find(Steps(), name); }
const StepFunction *FindReadOut(const QString &name) { return Find(ReadOuts(), name); }

QString Marks(bool chosen, bool disabled, bool hidden) {
  return QString(chosen ? " (chosen)" : "") + (disabled ? " (disabled)" : "") + (hidden ? " (hidden)" : "");
}

QString Shown(QString text) {
  static const QRegularExpression mnemonic("&(.)");
  return text.section('\t', 0, 0).replace(mnemonic, "\\1");
}

bool Reads(const QString &shown, const QString &wanted) { return Bare(shown) == Bare(wanted); }
