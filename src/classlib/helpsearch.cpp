#include "classlib/helpsearch.h"

#include <QDir>
#include <QHash>
#include <QRegularExpression>
#include <algorithm>
#include <cmath>
#include <ranges>
#include <vector>

#include "classlib/Language.h"

namespace {

constexpr qsizetype kMostChapters = 12;
// What a chapter is called, by its heading and by links to it, says more than its text.
constexpr int kWeightOfNames = 4;
// A longer word that is nowhere loses its ending.
constexpr qsizetype kShortestStem = 4;

// A paragraph, list item or table row.
struct Piece {
  QString html, text;
};

// A heading with what follows it, up to the next one.
struct Chapter {
  QString place, title, names;
  std::vector<Piece> pieces = {};
  double score = 0;
};
using Chapters = std::vector<Chapter>;

struct Word {
  QString text;
  double weight;  // more for one that few chapters have
};
using Words = std::vector<Word>;

// In small letters, with a blank at both ends.
QString PlainText(const QString &html) {
  static const QRegularExpression marks("<[^>]*>|&[a-z]+;");
  return ' ' + QString(html).replace(marks, " ").toLower() + ' ';
}

// The labels of links, by where they lead.
using Labels = QHash<QString, QString>;

void AddLabels(const QString &html, Labels &labels) {
  static const QRegularExpression links("<a href=\"([^\"]*)\">(.*?)</a>");
  for (const QRegularExpressionMatch &link : links.globalMatch(html)) {
    labels[link.captured(1)] += PlainText(link.captured(2));
  }
}

// A row is shown below the head of its table: numbers alone could be misread.
QString Shown(const QString &element, const QString &inside, const QString &head) {
  if (element != "tr") return "<p>" + inside + "</p>";
  const QString above = inside == head ? QString() : "<tr>" + head + "</tr>";
  return "<table cellspacing=\"0\" cellpadding=\"5\">" + above + "<tr>" + inside + "</tr></table>";
}

// What stands before the first heading only leads to other pages.
void ReadPage(const QString &page, const QString &html, Chapters &chapters, Labels &labels) {
  static const QRegularExpression elements("<(h\\d|p|li|tr)(?: id=\"([^\"]*)\")?>(.*)</\\1>");
  QString title, head;
  for (const QRegularExpressionMatch &match : elements.globalMatch(html)) {
    const QString element = match.captured(1), inside = match.captured(3).replace("href=\"#", "href=\"" + page + '#');
    if (element == "h1") {
      title = inside;
      chapters.push_back({page, title, PlainText(inside)});
    } else if (element.startsWith('h')) {
      chapters.push_back({page + '#' + match.captured(2), title + ": " + inside, PlainText(inside)});
    } else if (!title.isEmpty()) {
      if (inside.startsWith("<th>")) head = inside;
      chapters.back().pieces.push_back({Shown(element, inside, head), PlainText(inside)});
      AddLabels(inside, labels);
    }
  }
}

// All but those of the index, which only leads to others.
Chapters ReadChapters(const QDir &folder) {
  Chapters chapters;
  Labels labels;
  for (const QString &page : folder.entryList({"*.html"})) {
    QFile file(folder.filePath(page));
    if (file.open(QIODevice::ReadOnly)) ReadPage(page, QString::fromUtf8(file.readAll()), chapters, labels);
  }
  std::erase_if(chapters, [](const Chapter &chapter) { return chapter.place.startsWith("index.html"); });
  for (Chapter &chapter : chapters) chapter.names += labels[chapter.place];
  return chapters;
}

// How many words of the text begin with this one. No digit may follow: M8 isn't M80.
int Count(const QString &text, const QString &word) {
  int count = 0;
  for (qsizetype at = text.indexOf(word); at >= 0; at = text.indexOf(word, at + 1)) {
    count += !text[at - 1].isLetterOrNumber() && !text[at + word.size()].isDigit();
  }
  return count;
}

int Count(const Chapter &chapter, const QString &word) {
  int count = kWeightOfNames * Count(chapter.names, word);
  for (const Piece &piece : chapter.pieces) count += Count(piece.text, word);
  return count;
}

// Only letters, digits and hyphens make words.
QStringList SplitWords(const QString &typed) {
  static const QRegularExpression signs("[^\\p{L}\\p{N}-][^\\p{L}\\p{N}]*");
  static const QString idle =
      " a an and are at be by can cannot do does for from get have how i if in is it me must my need of on one or "
      "should so that the there this to want was what when where which who why will with you your ";
  QStringList words = (' ' + typed.toLower()).split(signs, Qt::SkipEmptyParts);
  words.removeDuplicates();
  words.removeIf([](const QString &word) { return idle.contains(' ' + word + ' '); });
  return words;
}

// A word that no chapter has loses its last letters until one has it: this finds other forms, and slips.
Word Weigh(QString word, const Chapters &chapters) {
  const auto has = [&](const Chapter &chapter) { return Count(chapter, word) > 0; };
  while (word.size() > kShortestStem && std::ranges::none_of(chapters, has)) word.chop(1);
  const double found = std::ranges::count_if(chapters, has);
  return {word, found > 0 ? std::log(std::ssize(chapters) / found) : 0};
}

double Score(const Chapter &chapter, const Words &words) {
  double score = 0, length = 10;  // more than 1 also without a text
  for (const Piece &piece : chapter.pieces) length += piece.text.size();
  for (const Word &word : words) score += word.weight * std::sqrt(Count(chapter, word.text));
  return score / std::log(length);
}

// The piece that has most of the words.
QString BestPiece(const Chapter &chapter, const Words &words) {
  const auto weight = [&](const Piece &piece) {
    double sum = 0;
    for (const Word &word : words) sum += Count(piece.text, word.text) > 0 ? word.weight : 0;
    return sum;
  };
  const auto best = std::ranges::max_element(chapter.pieces, {}, weight);
  return best == chapter.pieces.end() ? QString() : best->html;
}

}  // namespace

QString FindInHelp(const QString &folder, const QString &typed) {
  Chapters chapters = ReadChapters(folder);
  Words words;
  for (const QString &word : SplitWords(typed)) words.push_back(Weigh(word, chapters));
  for (Chapter &chapter : chapters) chapter.score = Score(chapter, words);
  std::erase_if(chapters, [](const Chapter &chapter) { return chapter.score <= 0; });
  std::ranges::stable_sort(chapters, std::greater(), &Chapter::score);

  QString page = "<head><title>" + tr("Search") +
                 "</title><link rel=\"stylesheet\" type=\"text/css\" href=\"help.css\"></head><h1>" +
                 typed.toHtmlEscaped() + "</h1>";
  if (chapters.empty()) {
    page += "<p>" + tr("Nothing was found. Try the <a href=\"index.html#index\">index</a>.") + "</p>";
  }
  for (const Chapter &chapter : chapters | std::views::take(kMostChapters)) {
    page += "<h3><a href=\"" + chapter.place + "\">" + chapter.title + "</a></h3>\n" + BestPiece(chapter, words) + '\n';
  }
  return page;
}
