/*
 * Reads and writes lines of the form key=value, where either side can be quoted. The parsing
 * helpers take text off the front of a view into the trimmed line. FormatKeyValue quotes what
 * ParseKeyValue would read back differently, so a change to one side needs a look at the other.
 */
#include "classlib/keyvalue.h"

namespace {

// The two run in parallel: index 2 is the line feed in one and the "n" that stands for it in the
// other.
constexpr QStringView kEscaped = u"\"\\\n\r\t", kEscapeLetters = u"\"\\nrt";

// Takes a quoted text off the front; none, and `text` stays, when no complete one stands there.
std::optional<QString> TakeQuoted(QStringView &text) {
  if (!text.startsWith('"')) return std::nullopt;
  QString plain;
  for (qsizetype i = 1; i < text.size(); ++i) {
    if (text[i] == '"') {
      text = text.sliced(i + 1).trimmed();
      return plain;
    }
    // An unknown escape keeps its backslash: "\d" stays two characters.
    const qsizetype escape = text[i] == '\\' && i + 1 < text.size() ? kEscapeLetters.indexOf(text[i + 1]) : -1;
    plain += escape < 0 ? text[i] : kEscaped[escape];
    if (escape >= 0) ++i;
  }
  return std::nullopt;
}

QString TakeKey(QStringView &text) {
  if (const std::optional<QString> quoted = TakeQuoted(text)) return *quoted;
  // Without a "=" the key is empty, and ParseKeyValue refuses the line.
  const QStringView key = text.first(std::max<qsizetype>(text.indexOf('='), 0));
  text = text.sliced(key.size());
  return key.trimmed().toString();
}

QString ValueOf(QStringView text) {
  QStringView rest = text;
  const std::optional<QString> quoted = TakeQuoted(rest);
  // Quotes count only around the whole value: "a" b stays as it is, quotes included.
  return quoted && rest.isEmpty() ? *quoted : text.toString();
}

QString Quoted(const QString &plain) {
  QString text = "\"";
  for (const QChar character : plain) {
    const qsizetype escape = kEscaped.indexOf(character);
    text += escape < 0 ? QString(character) : QString('\\') + kEscapeLetters[escape];
  }
  return text + '"';
}

// Blanks at the ends would be trimmed, a leading quote could open a quoted text, and a line break
// would split the entry.
bool SurvivesBare(const QString &text) {
  return text == text.trimmed() && !text.startsWith('"') && !text.contains('\n') && !text.contains('\r');
}

bool IsComment(QStringView text) { return text.startsWith(';') || text.startsWith('#'); }

}  // namespace

std::optional<KeyValue> ParseKeyValue(std::string_view line) {
  const QString whole = QString::fromUtf8(line.data(), std::ssize(line)).trimmed();
  QStringView text = whole;
  if (IsComment(text)) return std::nullopt;
  const QString key = TakeKey(text);
  if (key.isEmpty() || !text.startsWith('=')) return std::nullopt;
  // Only the first "=" after the key splits: a=b=c gives "a" and "b=c".
  return KeyValue{key, ValueOf(text.sliced(1).trimmed())};
}

std::string FormatKeyValue(const KeyValue &entry) {
  const auto &[key, value] = entry;
  const bool bareKey = SurvivesBare(key) && !key.contains('=') && !IsComment(key) && !key.startsWith('[');
  return ((bareKey ? key : Quoted(key)) + '=' + (SurvivesBare(value) ? value : Quoted(value))).toStdString();
}
