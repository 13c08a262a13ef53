#include "classlib/Profile.h"

#include <QDir>
#include <QFileInfo>
#include <QLocale>
#include <QStandardPaths>

#include "cfiles/base/files/InputFile.h"
#include "cfiles/base/files/OutputFile.h"
#include "cfiles/base/text/text.h"

namespace {

template <class Records, class Name>
auto Find(Records &records, Name name, const QString &wanted) -> decltype(records.data()) {
  for (auto &record : records) {
    if (wanted.compare(record.*name, Qt::CaseInsensitive) == 0) return &record;
  }
  return nullptr;
}

template <class Record>
Record &FindOrAdd(std::vector<Record> &records, QString Record::*name, const QString &wanted) {
  Record *found = Find(records, name, wanted);
  return found ? *found : records.emplace_back(Record{wanted});
}

}  // namespace

Profile::Profile(const QString &file) : path(file) {
  InputFile input;
  if (input.Open(path.toStdString()) != Status::Ok) return;
  QString section;
  for (std::string_view line; input.ReadLine(line) == Status::Ok;) {
    const QString text = QString::fromUtf8(line.data(), std::ssize(line)).trimmed();
    if (text.startsWith('[') && text.endsWith(']')) {
      section = text.sliced(1, text.size() - 2).trimmed();
    } else if (const std::optional<KeyValue> entry = ParseKeyValue(line)) {
      WriteString(section, entry->key, entry->value);
    }
  }
  changed = false;
}

QString Profile::PathOf(const QString &program) {
  return QStandardPaths::writableLocation(QStandardPaths::GenericConfigLocation) + "/quarrix/" + program + ".ini";
}

QString Profile::GetString(const QString &section, const QString &key, const QString &otherwise) const {
  const Section *found = Find(sections, &Section::name, section);
  const KeyValue *entry = found ? Find(found->entries, &KeyValue::key, key) : nullptr;
  return entry ? entry->value : otherwise;
}

int Profile::GetInt(const QString &section, const QString &key, int otherwise) const {
  return text_ParseInt(GetString(section, key).toStdString()).value_or(otherwise);
}

double Profile::GetDouble(const QString &section, const QString &key, double otherwise) const {
  return text_ParseDouble(GetString(section, key).toStdString()).value_or(otherwise);
}

void Profile::WriteString(const QString &section, const QString &key, const QString &value) {
  FindOrAdd(FindOrAdd(sections, &Section::name, section).entries, &KeyValue::key, key).value = value;
  changed = true;
}

void Profile::WriteInt(const QString &section, const QString &key, int value) {
  WriteString(section, key, QString::number(value));
}

void Profile::WriteDouble(const QString &section, const QString &key, double value) {
  WriteString(section, key, QString::number(value, 'g', QLocale::FloatingPointShortest));
}

Status Profile::Save() {
  if (!QFileInfo(path).dir().mkpath(".")) return Status::CannotOpenFile;
  OutputFile file;
  QX_TRY(file.Open(path.toStdString()));
  for (const Section &section : sections) {
    file.WriteLine('[' + section.name.toStdString() + ']');
    for (const KeyValue &entry : section.entries) file.WriteLine(FormatKeyValue(entry));
    file.WriteLine("");
  }
  QX_TRY(file.Commit());
  changed = false;
  return Status::Ok;
}
