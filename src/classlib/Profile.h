// Profile: the settings of one program, by section and key.
//
//   Profile &profile = Application::Get().profile();
//   const QString printer = profile.GetString("printer", "name");
//   profile.WriteString("printer", "name", printer);
//
// The file has [section] lines and the lines of keyvalue.h. It is read once. Save, which the application calls at its
// end, writes only what has changed here since then: all else may be newer in the file, from another window of the
// program, or unknown to it. Names are compared without case.
#pragma once

#include <QString>
#include <vector>

#include "cfiles/base/status.h"
#include "classlib/keyvalue.h"

class Profile {
 public:
  // A missing or unreadable file gives no values.
  explicit Profile(const QString &file);
  // PROGRAM.ini in the folder "quarrix" of the user's configuration folder.
  static QString PathOf(const QString &program);

  // A value that is missing, or is no number of that type, gives `otherwise`.
  QString GetString(const QString &section, const QString &key, const QString &otherwise = {}) const;
  int GetInt(const QString &section, const QString &key, int otherwise = 0) const;
  double GetDouble(const QString &section, const QString &key, double otherwise = 0) const;

  void WriteString(const QString &section, const QString &key, const QString &value);
  void WriteInt(const QString &section, const QString &key, int value);
  // Comes back bit for bit.
  void WriteDouble(const QString &section, const QString &key, double value);

  // Whether a value was changed since the file was read or saved.
  bool IsChanged() const { return !changes.empty(); }
  Status Save();
  // Reads a section again, with what other windows have saved meanwhile.
  void Refresh(const QString &section);

 private:
  struct Section {
    QString name;
    std::vector<KeyValue> entries;
  };

  const KeyValue *FindEntry(const QString &section, const QString &key) const;
  // What the file has now, and the changes.
  Profile WithFile() const;
  Status WriteFile() const;

  QString path;
  std::vector<Section> sections, changes;
};
