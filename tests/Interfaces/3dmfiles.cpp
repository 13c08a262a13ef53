/*
 * Builds 3DM files in memory as strings of bytes. The small helpers give numbers, texts and ids;
 * Chunk puts a code, a length and, where the code asks for it, a checksum around them, and Classed
 * adds the class id of an object. The Add routines append finished records to the tables, and File
 * joins the tables in order. WithMendedSums works on a file that was changed afterwards and renews
 * the checksums of its data chunks.
 */
#include "Interfaces/3dmfiles.h"

#include <zlib.h>

#include <cstring>
#include <numbers>

#include "cfiles/base/text/text.h"

namespace {

using Bytes = std::string;

constexpr std::uint32_t kWrapper = 0x40008000, kDataChunk = 0x0002FFFC;

// Copies the numbers as they lie in memory, one after another. The type of an argument sets its
// width: an int takes 4 bytes, a double 8. Hence 3 and 3.0 are not the same here, and a bool has
// to be made an int where 4 bytes are due.
template <class... Number>
Bytes Raw(Number... numbers) {
  return (Bytes(reinterpret_cast<const char *>(&numbers), sizeof numbers) + ...);
}
Bytes Octet(int value) { return Bytes(1, static_cast<char>(value)); }
Bytes Zeros(int count) { return Bytes(count, '\0'); }
Bytes Color(RgbColor color) { return Raw(color.red, color.green, color.blue) + Zeros(1); }
// A 4-byte number and 12 zeros fill the 16 bytes of an id.
Bytes Id(int number) { return Raw(number) + Zeros(12); }
Bytes Frame(const Vec3 &origin) { return Raw(origin, kAxisX, kAxisY, kAxisZ) + Zeros(32); }
int Count(const auto &list) { return std::ssize(list); }
std::uint32_t SumOf(std::string_view bytes) {
  return crc32_z(0, reinterpret_cast<const Bytef *>(bytes.data()), bytes.size());
}

// The count takes in the closing zero, and a character has 2 bytes: "ab" gives the count 3 and
// then 6 bytes.
Bytes Text(const std::u16string &text) {
  return Raw(Count(text) + 1) + Bytes(reinterpret_cast<const char *>(text.c_str()), 2 * text.size() + 2);
}

// The count and then 0, 1, 2 ... as doubles; Steps(3) ends with 2.
Bytes Steps(int count) {
  Bytes list = Raw(count);
  for (double step = 0; step < count; ++step) list += Raw(step);
  return list;
}

// The first three groups are written as numbers, lowest byte first on a little-endian machine, so
// 95809813 becomes 13 98 80 95. The last eight bytes keep the order in which they are spelled. The
// offsets step over the hyphens.
Bytes ClassId(const std::string &spelled) {
  const auto number = [&](int at, int digits) { return std::stoul(spelled.substr(at, digits), nullptr, 16); };
  Bytes id = Raw(std::uint32_t(number(0, 8)), std::uint16_t(number(9, 4)), std::uint16_t(number(14, 4)));
  for (const int at : {19, 21, 24, 26, 28, 30, 32, 34}) id += Octet(number(at, 2));
  return id;
}

Bytes Deflated(const Bytes &bytes) {
  // Holds the room at first and, after compress, the length really used, to which the result is
  // cut.
  uLongf size = compressBound(bytes.size());
  Bytes packed(size, '\0');
  compress(reinterpret_cast<Bytef *>(packed.data()), &size, reinterpret_cast<const Bytef *>(bytes.data()),
           bytes.size());
  return packed.substr(0, size);
}

}  // namespace

// The second number is a length or, in a chunk without a body, the value itself. It has 4 bytes
// below version 50 and 8 from there on.
Bytes Writer3dm::Head(std::uint32_t code, std::int64_t value) const {
  return version < 50 ? Raw(code, static_cast<std::int32_t>(value)) : Raw(code, value);
}

// Bit 0x8000 of the code asks for a checksum behind the body. The length counts its 4 bytes too,
// so a body of 10 bytes gets the length 14.
Bytes Writer3dm::Chunk(std::uint32_t code, const Bytes &body) const {
  return code & 0x8000 ? Head(code, body.size() + 4) + body + Raw(SumOf(body)) : Head(code, body.size()) + body;
}

Bytes Writer3dm::Classed(const char *id, const Bytes &data) const {
  return Chunk(0x00027FFA, Chunk(0x0002FFFB, ClassId(id)) + Chunk(kDataChunk, data));
}

// An end mark without a body closes the records, also in an empty table.
Bytes Writer3dm::Table(std::uint32_t code, const Bytes &records) const {
  return Chunk(code, records + Head(0xFFFFFFFF, 0));
}

Bytes Writer3dm::File() const {
  const Bytes units = Chunk(0x20008031, Raw(102, unitSystem, 0.001) + Zeros(24) + Raw(metresPerUnit));
  // The text has 24 characters and the version is padded to 8, which makes a head of 32 bytes.
  // WithMendedSums relies on that.
  return text_Format("3D Geometry File Format %8d", version) + Chunk(1, "a test") +
         Table(0x10000014, Head(0xA0000026, 201001010)) + Table(0x10000015, units) + Table(0x10000016, otherTable) +
         Table(0x10000010, materials) + Table(0x10000011, layers) + Table(0x10000021, blocks) +
         Table(0x10000013, objects) + Chunk(0x00007FFF, Zeros(4));
}

// The bytes are made at once, with the version of this moment. So version has to be set before
// anything is added.
void Writer3dm::AddLayer(const std::u16string &name, RgbColor color, bool visible, int material) {
  const Bytes data =
      Octet(0x11) + Zeros(12) + Raw(material, 0) + Color(color) + Zeros(20) + Text(name) + Octet(visible);
  layers += Chunk(0x20008050, Classed("95809813-E985-11D3-BFE5-0010830122F0", data));
}

void Writer3dm::AddMaterial(RgbColor diffuse) {
  const Bytes old = Octet(0x10) + Zeros(4) + Color(diffuse);
  const Bytes newer = Chunk(kWrapper, Zeros(8) + Chunk(kWrapper, "") + Zeros(20) + Color(diffuse));
  materials += Chunk(0x20008040, Classed("60B5DBBC-E660-11D3-BFE4-0010830122F0", version < 50 ? old : newer));
}

// The members are the numbers that their objects got as memberId, since Add writes that as the
// object's id.
void Writer3dm::AddBlock(int id, const std::vector<int> &members) {
  Bytes data = Octet(0x10) + Id(id) + Raw(Count(members));
  for (const int member : members) data += Id(member);
  blocks += Chunk(0x20008076, Classed("26F8BFF6-2618-417F-A158-153D64A94989", data));
}

void Writer3dm::Add(const Object &object, const Attributes &a) {
  // The material source follows from the material: any number from 0 up sets it, and -1 leaves it
  // at 0.
  const Bytes mode = Octet(a.memberId ? 3 : 0), source = Octet(a.colorSource), materialSource = Octet(a.material >= 0);
  const Bytes old =
      Raw(a.material) + Color(a.color) + Zeros(24) + mode + source + Zeros(1) + materialSource + Text(a.name);
  // From version 50 on, an item stands behind a number that tells which it is, and 0 ends the
  // list. The old form has fixed places instead.
  const Bytes keyed = Octet(1) + Text(a.name) + Octet(4) + Raw(a.material) + Octet(6) + Color(a.color) + Octet(12) +
                      mode + Octet(13) + source + Octet(16) + materialSource + Octet(0);
  const Bytes attributes =
      Octet(version < 50 ? 0x10 : 0x20) + Id(a.memberId) + Raw(a.layer) + (version < 50 ? old : keyed);
  objects += Chunk(0x20008070,
                   Head(0x82000071, object.type) + object.bytes + Chunk(0x02008072, attributes) + Head(0x8200007F, 0));
}

Writer3dm::Object Writer3dm::Point(const Vec3 &point) const {
  return {1, Classed("C3101A1D-F157-11D3-BFE7-0010830122F0", Octet(0x10) + Raw(point))};
}

Writer3dm::Object Writer3dm::Polyline(const Points &points) const {
  Bytes data = Octet(0x10) + Raw(Count(points));
  for (const Vec3 &point : points) data += Raw(point);
  return {4, Classed("4ED7D4E6-E947-11D3-BFE5-0010830122F0", data + Steps(Count(points)) + Raw(3))};
}

Writer3dm::Object Writer3dm::Arc(const Vec3 &centre, double radius, double fromAngle, double toAngle) const {
  // The parameter runs from 3 to 7 whatever the angles are, so the two can't be mistaken for each
  // other.
  const Bytes data = Octet(0x10) + Frame(centre) + Raw(radius) + Zeros(72) + Raw(fromAngle, toAngle, 3.0, 7.0, 3);
  return {4, Classed("CF33BE2A-09B4-11D4-BFFB-0010830122F0", data)};
}

Writer3dm::Object Writer3dm::PolyCurve(const std::vector<Object> &segments) const {
  // Segments need one bound more than there are segments: two lie between 0, 1 and 2.
  Bytes data = Octet(0x10) + Raw(Count(segments)) + Zeros(56) + Steps(Count(segments) + 1);
  for (const Object &segment : segments) data += segment.bytes;
  return {4, Classed("4ED7D4E0-E947-11D3-BFE5-0010830122F0", data)};
}

Writer3dm::Object Writer3dm::Plane(const Vec3 &low, const Vec3 &high) const {
  // The height is that of low; high.z plays no part.
  const Bytes data = Octet(0x10) + Frame({0, 0, low.z}) + Raw(low.x, high.x, low.y, high.y);
  return {8, Classed("4ED7D4DF-E947-11D3-BFE5-0010830122F0", data)};
}

Writer3dm::Object Writer3dm::Revolution(const Object &profile, bool transposed) const {
  const Bytes data = Octet(0x20) + Raw(Vec3{}, kAxisZ, 0.0, 2 * std::numbers::pi, 0.0, 360.0) + Zeros(48) +
                     Raw(int{transposed}) + Octet(1) + profile.bytes;
  return {8, Classed("A16220D3-163B-11D4-8000-0010830122F0", data)};
}

Writer3dm::Object Writer3dm::Extrusion(const std::vector<Object> &profiles, double height) const {
  // Several profiles go in as one polycurve, and their count follows further on.
  const Bytes profile = profiles.size() == 1 ? profiles.front().bytes : PolyCurve(profiles).bytes;
  const Bytes data = Raw(1, 2) + profile + Raw(Vec3{}, kAxisZ * height, 0.0, 1.0, kAxisY) + Zeros(2 + 48 + 16 + 1) +
                     Raw(Count(profiles)) + Octet(1) + Octet(1);
  return {0x40000000, Classed("36F53175-72B8-4D47-BF1F-B4E6FC24F4B9", Chunk(kWrapper, data))};
}

Bytes Writer3dm::BrepTable(const std::vector<Bytes> &entries) const {
  Bytes table = Octet(0x10) + Raw(Count(entries));
  for (const Bytes &entry : entries) table += entry;
  return Chunk(kWrapper, table);
}

Writer3dm::Object Writer3dm::Brep(const Object &surface, const std::vector<Trim> &loop, bool reversed) const {
  std::vector<Bytes> curves, trims;
  Bytes order = Raw(0, Count(loop));
  for (const Trim &trim : loop) {
    // Both counts are taken before the lists grow, so they are the numbers of this trim and of its
    // curve. The second trim gets 1 for both.
    order += Raw(Count(trims));
    trims.push_back(Raw(0, Count(curves), trim.from, trim.to) + Zeros(28 + 32) + Octet(trim.backwards) + Zeros(47));
    curves.push_back(Raw(1) + trim.curve.bytes);
  }
  const Bytes data = Octet(0x30) + BrepTable(curves) + BrepTable({}) + BrepTable({Raw(1) + surface.bytes}) +
                     BrepTable({}) + BrepTable({}) + BrepTable(trims) + BrepTable({order + Raw(1, 0)}) +
                     BrepTable({Raw(0, 1, 0, 0, int{reversed}, 0)}) + Zeros(48);
  return {0x10, Classed("60B5DBC5-E660-11D3-BFE4-0010830122F0", data)};
}

Writer3dm::Object Writer3dm::Mesh(const Points &vertices, const std::vector<std::array<int, 4>> &faces,
                                  bool packed) const {
  Bytes data = Octet(0x30) + Raw(Count(vertices), Count(faces)) + Zeros(148 + 5) + Raw(4), floats;
  for (const std::array<int, 4> &face : faces) data += Raw(face);
  for (const Vec3 &vertex : vertices) floats += Raw(float(vertex.x), float(vertex.y), float(vertex.z));
  // Length and checksum are those of the plain floats, also where these are packed. A reader can
  // check them only after unpacking.
  data += Raw(Count(floats), SumOf(floats)) + Octet(packed) + (packed ? Chunk(kWrapper, Deflated(floats)) : floats);
  return {0x20, Classed("4ED7D4E4-E947-11D3-BFE5-0010830122F0", data)};
}

Writer3dm::Object Writer3dm::Instance(int block, const std::array<Vec3, 4> &columns) const {
  Bytes data = Octet(0x10) + Id(block);
  // The columns are written row by row: the x of all four, then y, then z. The row 0, 0, 0, 1
  // comes last.
  for (double Vec3::*row : {&Vec3::x, &Vec3::y, &Vec3::z}) {
    for (const Vec3 &column : columns) data += Raw(column.*row);
  }
  return {0x1000, Classed("F9CFB638-B9D4-4340-87E3-C56E7865D96A", data + Raw(Vec3{}, 1.0) + Zeros(48))};
}

Writer3dm::Object Writer3dm::OfUnknownClass(std::int64_t type) const {
  return {type, Classed("12345678-0000-0000-0000-000000000000", "?")};
}

// From the back, so that an inner chunk is mended before the one around it.
std::string WithMendedSums(std::string file) {
  // Byte 30 is the tens digit of the version. It is a space in version 4, whose lengths have 4
  // bytes, and a 5 in version 50, where they have 8.
  const std::size_t lengthBytes = file.size() > 31 && file[30] == ' ' ? 4 : 8;
  for (std::size_t at = file.rfind(Raw(kDataChunk)); at != Bytes::npos && at > 0;
       at = file.rfind(Raw(kDataChunk), at - 1)) {
    const std::size_t body = at + 4 + lengthBytes;
    std::uint32_t length = 0;
    // Takes the low 4 bytes of the length in either width. Past the end of the file the length
    // stays 0, and the next test then fails before its subtraction could wrap.
    if (body <= file.size()) std::memcpy(&length, &file[at + 4], 4);
    // The last 4 bytes of the length are the checksum of those before: with 14, the sum of 10
    // bytes goes to body + 10. A length that runs past the file is left alone.
    if (length >= 4 && length <= file.size() - body)
      file.replace(body + length - 4, 4, Raw(SumOf({&file[body], length - 4})));
  }
  return file;
}
