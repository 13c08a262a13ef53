/*
 * Turns the records of a model's tables into layers, materials, blocks and object entries by
 * stepping a Chunk through fields in their stored order. Unwanted fields must be skipped at their
 * exact size, because the next read starts where the last one stopped. An object record goes
 * through ReadEntry, which takes the type, then the object, then the attributes, and the object's
 * class picks the reader of its shape. An object that no reader here can turn into a shape counts
 * as a lost face if its type has faces.
 */
#include "kits/opennurbs/tables.h"

#include <algorithm>
#include <cmath>

#include "cfiles/base/geometry/bs.h"
#include "kits/opennurbs/shapes.h"

namespace {

constexpr std::uint32_t kTypeChunk = 0x82000071, kAttributesChunk = 0x02008072, kEndOfRecord = 0x8200007F;
enum ObjectType : std::int64_t {
  kSurface = 8,
  kBrep = 0x10,
  kMesh = 0x20,
  kInstance = 0x1000,
  kSubdivision = 0x40000,
  kExtrusion = 0x40000000
};
constexpr int kHiddenLayer = 1, kMemberMode = 3;

// Tells the wrapped form by its leading zero byte without moving on, so the caller can still read
// from the start.
bool StartsWithWrapper(const Chunk &data) { return data.Rest().starts_with('\0'); }

std::vector<std::string> ReadIds(Chunk &data) {
  std::vector<std::string> ids(data.Count(16));
  for (std::string &id : ids) id = data.Id();
  return ids;
}

void ReadNewerBlock(Chunk data, BlockTable &blocks) {
  data.Skip(8);
  Chunk identity = data.Next();
  identity.Skip(8);
  if (identity.Byte() == 1) identity.Skip(12);
  const std::string id(identity.Byte() == 1 ? identity.Id() : "");
  data.Skip(4);
  data.Next();
  for (int text = 0; text < 3; ++text) data.Text();
  data.Skip(48);
  if (data.Byte() != 0) blocks[id] = ReadIds(data);
}

// False for a key that ends the list.
bool ReadAttribute(int key, Chunk &data, Entry &entry) {
  ON_3dmObjectAttributes &attributes = entry.attributes;
  // Items carry no length of their own, so even an unwanted value must be read past in full;
  // otherwise its bytes would be taken for the next key.
  switch (key) {
    case 1: attributes.name = data.Text(); break;
    case 2: data.Text(); break;
    case 3:
    case 7:
    case 10: data.Skip(4); break;
    case 4: attributes.material = data.Int(); break;
    case 5: data.Next(); break;
    case 6: attributes.color = data.Color(); break;
    case 8: data.Skip(8); break;
    case 9:
    case 11:
    case 14:
    case 15: data.Skip(1); break;
    // Only the low four bits hold the mode: 0x13 gives 3 and marks a member, 0x30 gives 0 and does
    // not.
    case 12: entry.isMember = data.Byte() % 16 == kMemberMode; break;
    case 13: attributes.colorSource = ON_Source{data.Byte()}; break;
    case 16: attributes.materialSource = ON_Source{data.Byte()}; break;
    default: return false;
  }
  return true;
}

// The first form has the same items without their keys, in an order of its own.
void ReadAttributes(Chunk data, Entry &entry) {
  // The keys stand in the order of the stored items, so moving one shifts the reads after it; key
  // 8 three times passes over 24 bytes.
  constexpr int kFirstForm[] = {4, 6, 8, 8, 8, 12, 13, 14, 16, 1};
  const int major = data.Version().major;
  entry.id = data.Id();
  entry.attributes.layer = data.Int();
  if (major == 1) {
    for (const int key : kFirstForm) ReadAttribute(key, data, entry);
  } else {
    while (ReadAttribute(data.Byte(), data, entry)) continue;
  }
}

void ReadInstance(Chunk &data, Entry &entry) {
  data.Version();
  Instance instance{std::string(data.Id())};
  // The matrix is stored row by row while Affine holds columns, so the first four numbers become
  // the x of x, y, z and origin.
  for (double Vec3::*row : {&Vec3::x, &Vec3::y, &Vec3::z}) {
    for (Vec3 *column : {&instance.xform.x, &instance.xform.y, &instance.xform.z, &instance.xform.origin})
      column->*row = data.Real();
  }
  // The last row must be 0, 0, 0, 1. The order of the two tests matters, since Point reads the
  // first three numbers and Real the fourth.
  const bool affine = Length(data.Point()) < kZeroTolerance && std::abs(data.Real() - 1) < kPointTolerance;
  if (affine) entry.instance = instance;
  entry.lostFaces = !affine;
}

void Take(StoredBrep stored, Entry &entry) {
  entry.lostFaces = stored.lostFaces;
  if (!stored.brep.faces.empty()) entry.shapes.push_back(std::move(stored.brep));
  std::ranges::move(stored.displayMeshes, std::back_inserter(entry.shapes));
}

void ReadPoint(Chunk &data, Entry &entry) {
  data.Version();
  entry.shapes.push_back(ON_Point{data.Point()});
}

// Whether an object of this type has faces; annotations, hatches and the like have none. Ask only about an object that
// can't be read: old files give breps type 0.
bool HasFaces(std::int64_t type) {
  return std::ranges::count(std::array{kSurface, kBrep, kMesh, kInstance, kSubdivision, kExtrusion}, type) > 0;
}

// Reads an object whose class has no reader of its own.
void ReadCurveOrSurface(std::int64_t type, const StoredObject &object, Entry &entry) {
  if (const StoredCurve curve = ReadCurve(object); !curve.empty()) {
    entry.shapes.push_back(ExactForm(curve));
  } else if (std::optional<NlibSurface> surface = ReadSurface(object)) {
    entry.shapes.push_back(ON_Brep{{{std::move(*surface)}}});
  } else {
    entry.lostFaces = HasFaces(type);
  }
}

void ReadShape(std::int64_t type, StoredObject object, Entry &entry) {
  switch (object.kind) {
    case ON_Class::Point: return ReadPoint(object.data, entry);
    case ON_Class::Brep: return Take(ReadBrep(object.data), entry);
    case ON_Class::Extrusion: return Take(ReadExtrusion(object.data), entry);
    case ON_Class::Mesh: return entry.shapes.push_back(ReadMesh(object.data));
    case ON_Class::Instance: return ReadInstance(object.data, entry);
    default: return ReadCurveOrSurface(type, object, entry);
  }
}

}  // namespace

ON_Layer ReadLayer(StoredObject object) {
  ON_Layer layer;
  if (object.kind != ON_Class::Layer) return layer;
  Chunk &data = object.data;
  const int minor = data.Version().minor, mode = data.Int();
  data.Skip(8);
  layer.material = data.Int();
  data.Skip(4);
  layer.color = data.Color();
  data.Skip(20);
  layer.name = data.Text();
  // With minor version 0 no byte for visibility is read, and the layer shows unless its mode hides
  // it.
  layer.visible = (minor < 1 || data.Byte() != 0) && mode != kHiddenLayer;
  return layer;
}

ON_Material ReadMaterial(StoredObject object) {
  if (object.kind != ON_Class::Material) return {};
  // There are three forms: a leading zero byte counts as major 0 and is left for Wrapper to read,
  // major 1 has its fields unwrapped, and the others have the wrapper after the version.
  const int major = StartsWithWrapper(object.data) ? 0 : object.data.Version().major;
  Chunk data = major == 1 ? object.data : object.data.Wrapper();
  if (major == 0) {
    data.Skip(8);
    data.Next();
  } else if (major != 1) {
    data.Skip(28);
    data.Text();
  }
  data.Skip(major == 1 ? 4 : 16 + 4);
  return {data.Color()};
}

void ReadBlock(StoredObject object, BlockTable &blocks) {
  if (object.kind != ON_Class::Block) return;
  if (StartsWithWrapper(object.data)) return ReadNewerBlock(object.data.Wrapper(), blocks);
  object.data.Version();
  const std::string id(object.data.Id());
  blocks[id] = ReadIds(object.data);
}

Entry ReadEntry(Chunk record) {
  Entry entry;
  const Chunk type = record.Next();
  record.archive.Require(type.code == kTypeChunk);
  const StoredObject object = ReadObject(record);
  ReadShape(type.value, object, entry);
  // Chunks with other codes are passed over; without attributes the entry keeps an empty id and
  // the default attributes.
  while (!record.AtEnd()) {
    const Chunk chunk = record.Next();
    if (chunk.code == kEndOfRecord) break;
    if (chunk.code == kAttributesChunk) ReadAttributes(chunk, entry);
  }
  return entry;
}
