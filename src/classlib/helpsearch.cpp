#include "classlib/helpsearch.h"

#include <QDir>
#include <QHash>
#include <QRegularExpression>
#include <algorithm>
#include <cmath>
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

// In small letters, with a blank at both ends.
QString PlainText(const QString &html) {
  static const QRegularExpression marks("<[^>]*>|&[a-z]+;");
  return ' ' + QString(html).replace(marks, " ").toLower() + ' ';
}

class HelpText {
 public:
  explicit HelpText(const QDir &folder) {
    for (const QString &page : folder.entryList({"*.html"})) {
      QFile file(folder.filePath(page));
      if (file.open(QIODevice::ReadOnly)) Read(page, QString::fromUtf8(file.readAll()));
    }
    for (Chapter &chapter : chapters) chapter.names += labels[chapter.place];
    std::erase_if(chapters, [](const Chapter &chapter) { return chapter.place.startsWith("index.html"); });
  }

  std::vector<Chapter> chapters;

 private:
  // What stands before the first heading only leads to other pages.
  void Read(const QString &page, const QString &html) {
    static const QRegularExpression elements("<(h\\d|p|li|tr)(?: id=\"([^\"]*)\")?>(.*)</\\1>");
    QString title;
    for (const QRegularExpressionMatch &element : elements.globalMatch(html)) {
      const QString inside = element.captured(3).replace("href=\"#", "href=\"" + page + '#');
      if (element.captured(1) == "h1") {
        title = inside;
        chapters.push_back({page, title, PlainText(inside)});
      } else if (element.hasCaptured(2)) {
        chapters.push_back({page + '#' + element.captured(2), title + ": " + inside, PlainText(inside)});
      } else if (!title.isEmpty()) {
        const bool isRow = element.captured(1) == "tr";
        chapters.back().pieces.push_back(
            {isRow ? "<table cellspacing=\"0\" cellpadding=\"5\"><tr>" + inside + "</tr></table>"
                   : "<p>" + inside + "</p>",
             PlainText(inside)});
        CollectLabels(inside);
      }
    }
  }

  void CollectLabels(const QString &html) {
    static const QRegularExpression links("<a href=\"([^\"]*)\">(.*?)</a>");
    for (const QRegularExpressionMatch &link : links.globalMatch(html)) {
      labels[link.captured(1)] += PlainText(link.captured(2));
    }
  }

  QHash<QString, QString> labels;  // of the links to each place
};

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

double Length(const Chapter &chapter) {
  double length = 0;
  for (const Piece &piece : chapter.pieces) length += piece.text.size();
  return length;
}

// Only letters, digits and hyphens make words.
QStringList WordsOf(const QString &typed) {
  static const QRegularExpression signs("[^\\p{L}\\p{N}-]+|(?<![\\p{L}\\p{N}])-+|-+(?![\\p{L}\\p{N}])");
  static const QStringList empty = QString(
                                       "a an and are at be by can cannot do does for from get have how i if in is "
                                       "it me must my need of on one or should so that the there this to want was "
                                       "what when where which who why will with you your")
                                       .split(' ');
  QStringList words = typed.toLower().split(signs, Qt::SkipEmptyParts);
  words.removeDuplicates();
  words.removeIf([&](const QString &word) { return empty.contains(word); });
  return words;
}

// Adds to the score of each chapter what the word says for it. A word that no chapter has loses its last letters, until
// one has it: this finds other forms of a word, and slips.
void Score(std::vector<Chapter> &chapters, QString &word) {
  const auto has = [&](const Chapter &chapter) { return Count(chapter, word) > 0; };
  while (word.size() > kShortestStem && std::ranges::none_of(chapters, has)) word.chop(1);
  const double rarity = std::log(std::ssize(chapters) / std::max<double>(1, std::ranges::count_if(chapters, has)));
  for (Chapter &chapter : chapters) {
    chapter.score += rarity * std::sqrt(Count(chapter, word)) / std::log(10 + Length(chapter));
  }
}

// The piece that has most of the words.
QString BestPiece(const Chapter &chapter, const QStringList &words) {
  const auto found = [&](const Piece &piece) {
    return std::ranges::count_if(words, [&](const QString &word) { return Count(piece.text, word) > 0; });
  };
  const auto best = std::ranges::max_element(chapter.pieces, {}, found);
  return best == chapter.pieces.end() ? QString() : best->html;
}

}  // namespace

QString FindInHelp(const QString &folder, const QString &typed) {
  std::vector<Chapter> chapters = HelpText(folder).chapters;
  QStringList words = WordsOf(typed);
  for (QString &word : words) Score(chapters, word);
  std::erase_if(chapters, [](const Chapter &chapter) { return chapter.score <= 0; });
  std::ranges::stable_sort(chapters, std::greater(), &Chapter::score);
  if (std::ssize(chapters) > kMostChapters) chapters.resize(kMostChapters);

  QString page = "<head><title>" + tr("Search") +
                 "</title><link rel=\"stylesheet\" type=\"text/css\" href=\"help.css\"></head><h1>" +
                 typed.toHtmlEscaped() + "</h1>";
  if (chapters.empty())
    page += "<p>" + tr("Nothing was found. Try the <a href=\"index.html#index\">index</a>.") + "</p>";
  for (const Chapter &chapter : chapters) {
    page += "<h3><a href=\"" + chapter.place + "\">" + chapter.title + "</a></h3>" + BestPiece(chapter, words);
  }
  return page;
}
