/*
 * Looks up translations in one hash that Read fills from key=value lines. Numbers are looked up as
 * decimal text, so numbered texts, English wordings and pictures share the same kind of key.
 * NumberedText asks the application's language first and falls back to the English through tr.
 */
#include "classlib/Language.h"

#include <QLocale>
#include <string>

#include "classlib/Application.h"
#include "classlib/keyvalue.h"

QString tr(const char *english) { return QObject::tr(english); }

QString NumberedText(int id, std::string_view english) {
  const QString text = Application::Get().language().Text(id);
  return text.isEmpty() ? tr(std::string(english).c_str()) : text;
}

QString LanguageCode() {
  const QLocale::Language language = QLocale(QLocale::system().uiLanguages().value(0)).language();
  const QString code = QLocale::languageToCode(language, QLocale::ISO639Part2T).toUpper();
  // A code that is not three letters long also gives ENU.
  return language == QLocale::English || code.size() != 3 ? "ENU" : code;
}

Status Language::Read(InputFile &file) {
  while (!file.AtEnd()) {
    std::string_view line;
    QX_TRY(file.ReadLine(line));
    // An empty value is dropped; a repeated key replaces the earlier one.
    const std::optional<KeyValue> entry = ParseKeyValue(line);
    if (entry && !entry->value.isEmpty()) entries.insert(entry->key, entry->value);
  }
  return Status::Ok;
}

QByteArray Language::PictureFile(int number) const {
  return QByteArray::fromBase64(entries.value("picture " + QString::number(number)).toLatin1());
}

QString Language::translate(const char *, const char *english, const char *, int) const {
  return entries.value(QString::fromUtf8(english));
}
