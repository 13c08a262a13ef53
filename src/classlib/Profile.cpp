/*
 * Holds a program's settings in memory and merges them with the file when saving. Each changed
 * value goes into two lists: sections, which answers the getters, and changes, which holds only
 * what was written since the last load or save. WithFile reads the file afresh and lays changes
 * over it; Save writes that result and Refresh copies one section of it back.
 */
#include "classlib/Profile.h"

#include <QDir>
#include <QFileInfo>
#include <QLocale>
#include <QLockFile>
#include <QStandardPaths>

#include "cfiles/base/files/InputFile.h"
#include "cfiles/base/files/OutputFile.h"
#include "cfiles/base/text/text.h"

namespace {

// Returns a pointer into the vector, null if nothing matches; adding a record may make it dangle.
// The return type follows the constness of records.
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
  // The name must be the first field of Record, since the braces fill that one.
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
      // A key that appears twice keeps its last value.
      WriteString(section, entry->key, entry->value);
    }
  }
  // WriteString also noted each loaded value as a change; without this, Save would write the whole
  // old state over newer values in the file.
  changes.clear();
}

QString Profile::PathOf(const QString &program) {
  return QStandardPaths::writableLocation(QStandardPaths::GenericConfigLocation) + "/quarrix/" + program + ".ini";
}

const KeyValue *Profile::FindEntry(const QString &section, const QString &key) const {
  const Section *found = Find(sections, &Section::name, section);
  return found ? Find(found->entries, &KeyValue::key, key) : nullptr;
}

QString Profile::GetString(const QString &section, const QString &key, const QString &otherwise) const {
  const KeyValue *entry = FindEntry(section, key);
  return entry ? entry->value : otherwise;
}

int Profile::GetInt(const QString &section, const QString &key, int otherwise) const {
  return text_ParseInt(GetString(section, key).toStdString()).value_or(otherwise);
}

double Profile::GetDouble(const QString &section, const QString &key, double otherwise) const {
  return text_ParseDouble(GetString(section, key).toStdString()).value_or(otherwise);
}

void Profile::WriteString(const QString &section, const QString &key, const QString &value) {
  const KeyValue *known = FindEntry(section, key);
  // Writing the value already known here leaves changes alone, so it can't overwrite a newer one
  // from another window.
  if (known && known->value == value) return;
  for (std::vector<Section> *all : {&sections, &changes})
    FindOrAdd(FindOrAdd(*all, &Section::name, section).entries, &KeyValue::key, key).value = value;
}

void Profile::WriteInt(const QString &section, const QString &key, int value) {
  WriteString(section, key, QString::number(value));
}

void Profile::WriteDouble(const QString &section, const QString &key, double value) {
  // The shortest text that reads back as the same double: 0.1 is stored as 0.1, not with 17
  // digits.
  WriteString(section, key, QString::number(value, 'g', QLocale::FloatingPointShortest));
}

// A file that is gone or can't be read comes back as it was known here.
Profile Profile::WithFile() const {
  Profile merged(path);
  if (merged.sections.empty()) merged.sections = sections;
  for (const Section &section : changes) {
    for (const KeyValue &entry : section.entries) merged.WriteString(section.name, entry.key, entry.value);
  }
  return merged;
}

Status Profile::Save() {
  constexpr int kPatience = 1000;  // milliseconds
  if (!QFileInfo(path).dir().mkpath(".")) return Status::CannotOpenFile;
  // Taken before WithFile reads the file and held until the return, since two windows that read
  // the same state and then wrote would lose one's changes.
  QLockFile lock(path + ".lock");  // at the end of a session all windows close at once
  static_cast<void>(lock.tryLock(kPatience));
  QX_TRY(WithFile().WriteFile());
  // Reached only after a successful write, so changes that could not be saved stay for the next
  // Save.
  changes.clear();
  return Status::Ok;
}

Status Profile::WriteFile() const {
  OutputFile file;
  QX_TRY(file.Open(path.toStdString()));
  for (const Section &section : sections) {
    file.WriteLine('[' + section.name.toStdString() + ']');
    for (const KeyValue &entry : section.entries) file.WriteLine(FormatKeyValue(entry));
    file.WriteLine("");
  }
  return file.Commit();
}

void Profile::Refresh(const QString &section) {
  const Profile merged = WithFile();
  // The section is replaced whole: if this window changed name and another saved size, both are
  // there afterwards. The changes stay pending for Save.
  if (const Section *found = Find(merged.sections, &Section::name, section))
    FindOrAdd(sections, &Section::name, section).entries = found->entries;
}
