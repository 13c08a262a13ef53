/*
 * Cuts a text or binary DXF file into records, always reading one group ahead. The group 0 that
 * ends one record is the beginning of the next, and waits in `code` and `text` between two calls
 * of Next; the constructor runs forward to the first one. ReadGroup hides which kind of file it
 * is. Values of a binary file arrive as numbers, those of a text file stay text until NumberOf
 * parses them.
 */
#include "kits/drawing/dxf/DxfRecord.h"

#include <algorithm>
#include <cmath>

#include "cfiles/base/text/MStr.h"
#include "cfiles/base/text/text.h"

namespace {

// The length is given because the signature ends in a zero byte, which belongs to it.
constexpr std::string_view kBinarySignature{"AutoCAD Binary DXF\r\n\x1A", 22};
constexpr int kEmbeddedObject = 101, kApplicationBrace = 102;

// Both ends of a range belong to it.
bool Within(int code, std::initializer_list<std::pair<int, int>> ranges) {
  return std::ranges::any_of(ranges, [&](const auto &range) { return code >= range.first && code <= range.second; });
}

}  // namespace

const DxfRecord::Group *DxfRecord::Find(int code) const {
  const auto found = std::ranges::find(groups, code, &Group::code);
  return found == groups.end() ? nullptr : &*found;
}

double DxfRecord::NumberOf(const Group &group) const {
  const std::optional<double> value = group.number ? group.number : text_ParseDouble(TextOf(group));
  RequireSound(value && std::isfinite(*value));
  return *value;
}

double DxfRecord::Real(int code, double otherwise) const {
  const Group *group = Find(code);
  return group ? NumberOf(*group) : otherwise;
}

int DxfRecord::Int(int code, int otherwise) const {
  // Converting a double outside the range of int would be undefined, so 3e9 becomes 2147483647.
  // The lower limit is one above the smallest int, so that callers may take std::abs of the
  // result.
  return std::clamp<double>(Real(code, otherwise), INT32_MIN + 1, INT32_MAX);
}

std::string_view DxfRecord::Text(int code) const {
  const Group *group = Find(code);
  return group ? TextOf(*group) : "";
}

// Each coordinate falls back by itself: for code 10 a record with only 10 and 20 keeps the z of
// `otherwise`.
Vec3 DxfRecord::Point(int code, const Vec3 &otherwise) const {
  return {Real(code, otherwise.x), Real(code + 10, otherwise.y), Real(code + 20, otherwise.z)};
}

std::vector<double> DxfRecord::Reals(int code) const {
  std::vector<double> reals;
  for (const Group &group : groups) {
    if (group.code == code) reals.push_back(NumberOf(group));
  }
  return reals;
}

std::vector<Vec3> DxfRecord::Points(int code) const {
  std::vector<Vec3> points;
  for (const Group &group : groups) {
    // An x opens a new point, and the y and z after it fill that one. Those before the first x are
    // dropped.
    if (group.code == code) points.push_back({NumberOf(group)});
    if (group.code == code + 10 && !points.empty()) points.back().y = NumberOf(group);
    if (group.code == code + 20 && !points.empty()) points.back().z = NumberOf(group);
  }
  return points;
}

DxfRecords::DxfRecords(InputFile &input) : file(input) {
  std::string head(kBinarySignature.size() + 2, '\0');
  binary = file.Read(head.data(), head.size()) == Status::Ok && head.starts_with(kBinarySignature);
  // The first group has code 0, and this is the second byte behind the signature. It is zero when
  // codes take two bytes, and otherwise the first letter of the value.
  shortCodes = head.back() != 0;
  RequireSound(file.Seek(binary ? kBinarySignature.size() : 0) == Status::Ok);
  do {
    more = ReadGroup();
  } while (more && code != 0);
}

bool DxfRecords::Next(DxfRecord &record) {
  if (!more) return false;
  record.type = MStr_Trimmed(text);
  record.groups.clear();
  record.texts.clear();
  bool inBraces = false, embedded = false;
  // The EOF record is still handed out, without groups; the call after it returns false.
  more = record.type != "EOF";
  while (more && (more = ReadGroup()) && code != 0) {
    // Holds to the end of the record, whereas braces end with the next group 102 that does not
    // open one.
    embedded |= code == kEmbeddedObject;
    if (code == kApplicationBrace) inBraces = text.starts_with('{');
    if (inBraces || embedded) continue;
    // Places are kept as offsets, because `texts` may move as it grows.
    record.groups.push_back({code, record.texts.size(), text.size(), number});
    record.texts += text;
  }
  return true;
}

bool DxfRecords::ReadGroup() { return !file.AtEnd() && (binary ? ReadBinaryGroup() : ReadTextGroup()); }

bool DxfRecords::ReadTextGroup() {
  RequireSound(file.ReadLine(text) == Status::Ok);
  // Parsed at once, as `text` is needed again for the value. A last line without a value after it,
  // such as a blank one, ends the file and need not be a number.
  const std::optional<int> parsed = text_ParseInt(text);
  if (file.AtEnd()) return false;
  RequireSound(parsed && file.ReadLine(text) == Status::Ok);
  code = *parsed;
  return true;
}

template <class Number>
Number DxfRecords::ReadRaw() {
  Number value{};
  RequireSound(file.Read(&value, sizeof value) == Status::Ok);
  return value;
}

bool DxfRecords::ReadBinaryGroup() {
  constexpr int kLongCodeFollows = 255;
  code = shortCodes ? ReadRaw<std::uint8_t>() : kLongCodeFollows;
  // A short code of 255 announces a long one: 1071 is stored as FF 2F 04.
  if (code == kLongCodeFollows) code = ReadRaw<std::uint16_t>();
  number.reset();
  binaryText.clear();
  ReadBinaryValue();
  // Set only now, since `binaryText` may move while it is filled. For a number it is empty.
  text = binaryText;
  return true;
}

// The code alone tells how many bytes the value takes, so a range with the wrong type would put
// all later groups out of step. Other codes hold text up to a zero byte.
void DxfRecords::ReadBinaryValue() {
  if (Within(code, {{10, 59}, {110, 149}, {210, 239}, {460, 469}, {1010, 1059}})) {
    number = ReadRaw<double>();
  } else if (Within(code, {{60, 79}, {170, 179}, {270, 289}, {370, 389}, {400, 409}, {1060, 1070}})) {
    number = ReadRaw<std::int16_t>();
  } else if (Within(code, {{90, 99}, {420, 429}, {440, 459}, {1071, 1071}})) {
    number = ReadRaw<std::int32_t>();
  } else if (Within(code, {{160, 169}})) {
    number = ReadRaw<std::int64_t>();
  } else if (Within(code, {{290, 299}})) {
    number = ReadRaw<std::uint8_t>();
  } else if (Within(code, {{310, 319}, {1004, 1004}})) {
    // Raw bytes are passed over, and the group stays with neither text nor number.
    for (int left = ReadRaw<std::uint8_t>(); left > 0; --left) ReadRaw<char>();
  } else {
    while (const char byte = ReadRaw<char>()) binaryText += byte;
  }
}
