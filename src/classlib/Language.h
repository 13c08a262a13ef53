// Every text that a user reads is written in English where it is used, and goes through one of two functions:
//
//   tr("Cut Levels")                               a label
//   NumberedText(105, "Driver was not found!")     a text that has a number
//
// A language file replaces them, and pictures too. It is data, in the lines of keyvalue.h:
//
//   105=Treiber nicht gefunden!
//   Cut Levels=Schnittebenen
//   picture 218=iVBORw0KGgo...                     a PNG file in base 64
#pragma once

#include <QByteArray>
#include <QHash>
#include <QString>
#include <QTranslator>
#include <string_view>

#include "cfiles/base/files/InputFile.h"

// The same as QObject::tr, for classes that are no QObject.
QString tr(const char *english);
QString NumberedText(int id, std::string_view english);

// The user's language: ENU for English, else its ISO 639-2/T code in capitals.
QString LanguageCode();

class Language : public QTranslator {
 public:
  // Adds what the file holds; lines that mean nothing are passed over.
  Status Read(InputFile &file);

  // Null or empty where the language has none.
  QString Text(int id) const { return entries.value(QString::number(id)); }
  QByteArray PictureFile(int number) const;

  QString translate(const char *context, const char *english, const char *disambiguation, int count) const override;
  bool isEmpty() const override { return entries.isEmpty(); }

 private:
  QHash<QString, QString> entries;
};
