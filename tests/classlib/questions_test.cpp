// Whoever is asked something by Generate looks for its first words in docs/questions.md. So every doubt has a row
// there.
#include <QDirIterator>
#include <QRegularExpression>

#include "support/check.h"
#include "support/files.h"

namespace {

// Pieces of C++. Brackets in strings don't count.
const QString kString = R"re("(?:[^"\\]|\\.)*+")re";
const QString kArguments = R"re((?<arguments>\((?:[^()"]++|)re" + kString + R"re(|(?&arguments))*+\)))re";
const QString kBody = R"re((?<body>\{(?:[^{}"]++|)re" + kString + R"re(|(?&body))*+\}))re";

QString ReadCode(const QString &path) {
  static const QRegularExpression others("(" + kString + R"re()|//[^\n]*|'(?:[^'\\]|\\.)')re");
  return QString::fromUtf8(ReadFile(path.toStdString())).replace(others, "\\1");
}

// The strings in it that are sentences.
QStringList TextsIn(const QString &code) {
  static const QRegularExpression strings(kString + "(?:\\s*" + kString + ")*"), seams(R"re((?<!\\)"\s*")re");
  static const QRegularExpression sentence("^\"(.* .*[.?!])\"$");
  QStringList texts;
  for (const QRegularExpressionMatch &match : strings.globalMatch(code)) {
    const QString text = match.captured().remove(seams).replace("\\\"", "\"").simplified();
    if (const auto found = sentence.match(text); found.hasMatch()) texts.push_back(found.captured(1));
  }
  return texts;
}

// Finds the texts of all calls of remarks_AddDoubt.
// - Where a call has a name in place of its text, all texts of that source count that aren't arguments of a function.
// - Where that name is a parameter, the calls of the function with this parameter count like those of remarks_AddDoubt.
class DoubtSearch {
 public:
  DoubtSearch() {
    QStringList sources;
    QDirIterator files(SourcePath("src").c_str(), {"*.cpp", "*.h"}, QDir::Files, QDirIterator::Subdirectories);
    while (files.hasNext()) sources.push_back(ReadCode(files.next()));
    for (qsizetype i = 0; i < functions.size(); ++i) {
      const QString function = functions[i];
      for (const QString &source : sources) {
        if (source.contains(function + '(')) AddTexts(function, WithoutHandingOn(function, source));
      }
    }
    texts.removeDuplicates();
  }

  QStringList texts, callsWithoutText;

 private:
  // Notes the functions that hand a text on to `function`, and leaves them out.
  QString WithoutHandingOn(const QString &function, QString source) {
    static const QRegularExpression definitions("(\\w+)" + kArguments + "\\s*(?:const\\s*)?" + kBody);
    for (const QRegularExpressionMatch &definition : definitions.globalMatch(source)) {
      const QString text = textParameter.match(definition.captured("arguments")).captured(1);
      const QRegularExpression handingOn("\\b" + function + "\\([^;]*\\b" + text + "\\b");
      if (text.isEmpty() || !definition.captured("body").contains(handingOn)) continue;
      functions.push_back(definition.captured(1));
      source.remove(definition.captured());
    }
    functions.removeDuplicates();
    return source;
  }

  void AddTexts(const QString &function, const QString &source) {
    static const QRegularExpression anyCall("\\w" + kArguments), strings(kString), choiceOfName("[?:] \\w");
    const QStringList named = TextsIn(QString(source).remove(anyCall));
    for (const QRegularExpressionMatch &call : QRegularExpression("\\b" + function + kArguments).globalMatch(source)) {
      const QString arguments = call.captured("arguments");
      if (arguments.contains(textParameter)) continue;  // a declaration
      const QStringList own = TextsIn(arguments);
      texts += own;
      if (own.empty() && named.empty()) callsWithoutText.push_back(call.captured());
      if (own.empty() || QString(arguments).remove(strings).contains(choiceOfName)) texts += named;
    }
  }

  const QRegularExpression textParameter{R"re((?:string_view |char \*|UserText &)(\w+))re"};
  QStringList functions{"remarks_AddDoubt"};
};

// The first cells of the table in the chapter "What Generate asks".
QStringList ReadRows() {
  static const QRegularExpression firstCells("^\\| (.+?) \\|", QRegularExpression::MultilineOption);
  const QString page = QString::fromUtf8(ReadFile(SourcePath("docs/questions.md")));
  QStringList rows;
  for (const auto &cell : firstCells.globalMatch(page.section("\n## ", 1, 1))) rows.push_back(cell.captured(1));
  rows.removeFirst();  // the head
  return rows;
}

// In a row "..." stands for anything.
bool Begins(const QString &text, const QString &row) {
  return text.contains(QRegularExpression('^' + QRegularExpression::escape(row).replace("\\.\\.\\.", ".*")));
}

TEST(Questions, HaveARowForEveryDoubt) {
  const DoubtSearch doubts;
  EXPECT_GT(doubts.texts.size(), 50);
  EXPECT_TRUE(doubts.callsWithoutText.empty()) << doubts.callsWithoutText.join('\n').toStdString();
  const QStringList rows = ReadRows();
  for (const QString &text : doubts.texts) {
    const auto isBeginning = [&](const QString &row) { return Begins(text, row); };
    EXPECT_TRUE(std::ranges::any_of(rows, isBeginning)) << "docs/questions.md lacks: " << text.toStdString();
  }
}

TEST(Questions, AreInAlphabeticalOrder) {
  const auto letters = [](const QString &row) {
    return row.toLower().remove(QRegularExpression("[^a-z0-9 ]")).simplified();
  };
  const QStringList rows = ReadRows();
  const auto misplaced = std::ranges::is_sorted_until(rows, {}, letters);
  EXPECT_TRUE(misplaced == rows.end()) << misplaced->toStdString();
}

}  // namespace
