// A DXF file, text or binary, as a row of records: a group 0 and the groups up to the next one. All throws OdError.
#pragma once

#include <optional>

#include "kits/drawing/reading.h"

class DxfRecord {
 public:
  struct Group {
    int code = 0;
    std::size_t start = 0, size = 0;  // of its text
    std::optional<double> number;     // in a binary file
  };

  std::string type;
  std::vector<Group> groups;  // without those of applications and of embedded objects

  // A value that is no finite number is damage, but only when it is asked for.
  double NumberOf(const Group &group) const;
  std::string_view TextOf(const Group &group) const { return std::string_view(texts).substr(group.start, group.size); }

  // These read the first group with the code.
  bool Has(int code) const { return Find(code); }
  double Real(int code, double otherwise = 0) const;
  int Int(int code, int otherwise = 0) const;
  std::string_view Text(int code) const;
  // From the code of its x.
  Vec3 Point(int code, const Vec3 &otherwise = {}) const;

  // These read all groups with the code.
  std::vector<double> Reals(int code) const;
  std::vector<Vec3> Points(int code) const;

 private:
  friend class DxfRecords;
  const Group *Find(int code) const;

  std::string texts;
};

class DxfRecords {
 public:
  explicit DxfRecords(InputFile &input);

  // False at the end of the file. The last record may lack groups.
  bool Next(DxfRecord &record);

 private:
  // Reads a group into `code`, and `text` or `number`.
  bool ReadGroup();
  bool ReadTextGroup();
  bool ReadBinaryGroup();
  void ReadBinaryValue();
  template <class Number>
  Number ReadRaw();

  InputFile &file;
  bool binary = false, shortCodes = false, more = false;
  int code = 0;
  std::string_view text;
  std::string binaryText;
  std::optional<double> number;
};
