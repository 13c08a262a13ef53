/*
 * Finds out what kind of object comes next and hands over the chunk with its data. ReadObject
 * opens the object's chunk, ReadClass takes the identifier from the first chunk inside and looks
 * up its spelling in kClasses, and the data are in the chunk after that. The three must be read in
 * this order, as each read moves on.
 */
#include "kits/opennurbs/classes.h"

#include <algorithm>
#include <map>

namespace {

using enum ON_Class;

constexpr std::uint32_t kObjectChunk = 0x00027FFA, kClassChunk = 0x0002FFFB, kDataChunk = 0x0002FFFC;

// Most classes have had more than one id.
const std::map<std::string, ON_Class> kClasses{
    {"00000000-0000-0000-0000-000000000000", None},         {"C3101A1D-F157-11D3-BFE7-0010830122F0", Point},
    {"4ED7D4DB-E947-11D3-BFE5-0010830122F0", Line},         {"CF33BE2A-09B4-11D4-BFFB-0010830122F0", Arc},
    {"4ED7D4E6-E947-11D3-BFE5-0010830122F0", Polyline},     {"4ED7D4E0-E947-11D3-BFE5-0010830122F0", PolyCurve},
    {"EF638317-154B-11D4-8000-0010830122F0", PolyCurve},    {"4ED7D4DD-E947-11D3-BFE5-0010830122F0", NurbsCurve},
    {"5EAF1119-0B51-11D4-BFFE-0010830122F0", NurbsCurve},   {"76A709D5-1550-11D4-8000-0010830122F0", NurbsCurve},
    {"4ED7D4DE-E947-11D3-BFE5-0010830122F0", NurbsSurface}, {"4760C817-0BE3-11D4-BFFE-0010830122F0", NurbsSurface},
    {"FA4FD4B5-1613-11D4-8000-0010830122F0", NurbsSurface}, {"4ED7D4DF-E947-11D3-BFE5-0010830122F0", PlaneSurface},
    {"A16220D3-163B-11D4-8000-0010830122F0", Revolution},   {"0A8401B6-4D34-4B99-8615-1B4E723DC4E5", Revolution},
    {"C4CD5359-446D-4690-9FF5-29059732472B", SumSurface},   {"665F6331-2A66-4CCE-81D0-B5EEBD9B5417", SumSurface},
    {"36F53175-72B8-4D47-BF1F-B4E6FC24F4B9", Extrusion},    {"60B5DBC5-E660-11D3-BFE4-0010830122F0", Brep},
    {"0705FDEF-3E2A-11D4-800E-0010830122F0", Brep},         {"2D4CFEDB-3E2A-11D4-800E-0010830122F0", Brep},
    {"F06FC243-A32A-4608-9DD8-A7D2C4CE2A36", Brep},         {"4ED7D4E4-E947-11D3-BFE5-0010830122F0", Mesh},
    {"95809813-E985-11D3-BFE5-0010830122F0", Layer},        {"60B5DBBC-E660-11D3-BFE4-0010830122F0", Material},
    {"26F8BFF6-2618-417F-A158-153D64A94989", Block},        {"F9CFB638-B9D4-4340-87E3-C56E7865D96A", Instance},
};

// The kinds whose sum ReadObject checks. PolyCurve and Brep aren't among them, as their data hold
// further objects or wrappers.
constexpr ON_Class kWithoutChunksInside[] = {Point,      Line,         Arc,          Polyline,
                                             NurbsCurve, NurbsSurface, PlaneSurface, Instance};

// Spells the identifier out. Its first three groups are little-endian numbers.
std::string Spelled(ON_Uuid id) {
  // The places of the bytes in the order they are spelled: a first group stored as 01 02 03 04
  // becomes 04030201.
  constexpr int kDash = -1,
                kOrder[] = {3, 2, 1, 0, kDash, 5, 4, kDash, 7, 6, kDash, 8, 9, kDash, 10, 11, 12, 13, 14, 15};
  constexpr char kDigits[] = "0123456789ABCDEF";
  std::string text;
  for (const int place : kOrder) {
    if (place == kDash) {
      text += '-';
    } else {
      // A char may be negative, but the mask after the shift leaves the right digit: C3 is -61,
      // shifted it is -4, and -4 & 15 is 12, a C.
      text += {kDigits[id[place] >> 4 & 15], kDigits[id[place] & 15]};
    }
  }
  return text;
}

ON_Class ReadClass(Chunk &object) {
  Chunk chunk = object.Next();
  const ON_Uuid id = chunk.Id();
  // Must come before Spelled, which reads 16 bytes: Id gives none when it fails, and Require is
  // then false too.
  if (!object.archive.Require(chunk.code == kClassChunk)) return None;
  const auto found = kClasses.find(Spelled(id));
  return found == kClasses.end() ? Unknown : found->second;
}

}  // namespace

StoredObject ReadObject(Chunk &around) {
  // This moves `around` past the whole object, so the caller can go on with the next even if the
  // class is unknown.
  Chunk object = around.Next();
  around.archive.Require(object.code == kObjectChunk);
  const ON_Class kind = ReadClass(object);
  if (kind == None || kind == Unknown) return {kind, object};
  Chunk data = object.Next();
  around.archive.Require(data.code == kDataChunk);
  if (std::ranges::count(kWithoutChunksInside, kind) > 0) data.CheckSum();
  return {kind, data};
}
