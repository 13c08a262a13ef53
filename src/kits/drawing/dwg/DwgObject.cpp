/*
 * Turns handles into objects whose common fields are already read. The constructor fills the map
 * from handles to offsets and the class numbers that stand for known types; Open then finds an
 * object, checks it and reads its type. ReadCommon and, for entities, ReadEntityFields go on from
 * there, so the caller starts at the first field of the type itself. Data, handles and texts may
 * be separate streams, and a field that is skipped in one must be skipped in the other as well.
 * The sections are held by reference and must outlive the DwgObjects.
 */
#include "kits/drawing/dwg/DwgObject.h"

#include "cfiles/base/text/WideString.h"

namespace {

using enum Release;

// Takes a number that is cut into groups of bits, the lowest first. Each group stands in a unit whose top bit says that
// another unit follows. With a sign, the next bit of the last unit is the sign.
template <class Unit>
std::uint64_t TakeVarying(std::string_view &bytes, bool withSign = false) {
  constexpr int kBits = 8 * sizeof(Unit) - 1;
  std::uint64_t number = 0;
  for (int shift = 0; shift < 64; shift += kBits) {
    const std::uint64_t unit = Take<Unit>(bytes), signBit = withSign ? 1 << (kBits - 1) : 0;
    // With bytes, 0x85 0x02 gives 5 + (2 << 7) = 261, and with a sign 0x45 gives -5. The negative
    // result is an unsigned number that wraps, so adding it to an offset subtracts.
    if (!(unit >> kBits)) return unit & signBit ? -(number | (unit ^ signBit) << shift) : number | unit << shift;
    number |= unit % (1 << kBits) << shift;
  }
  ThrowDamaged();
}

int HighestFirst(std::string_view bytes, std::size_t at) {
  return NumberAt<std::uint8_t>(bytes, at) << 8 | NumberAt<std::uint8_t>(bytes, at + 1);
}

void SkipReferences(int count, DwgObject &object) {
  while (count-- > 0) object.Reference();
}

// Must come before the first Reference() or T() that uses these streams. The object's own position
// stays where it is.
void SplitAt(std::uint64_t dataEnd, DwgObject &object) {
  object.handles = object.Between(dataEnd, object.Position() + object.Left());
  if (object.Since(R2007)) object.strings = object.StringsBefore(dataEnd);
}

void SkipExtendedData(DwgObject &object) {
  // A size of zero ends the groups. The handle in front of a group is not part of its size.
  while (const int size = object.BS()) {
    object.H();
    object.Skip(8 * size);
  }
}

void SkipPicture(DwgObject &entity) {
  if (entity.B()) entity.Skip(8 * (entity.Since(R2010) ? entity.Raw(entity.Few(3)) : entity.RL()));
}

void ReadColor(DwgObject &entity) {
  constexpr int kIndex = 0x1FF, kTransparency = 0x2000, kOfBook = 0x4000, kTrueColor = 0x8000;
  const int code = entity.BS();
  entity.color = ColorOfIndex(code & kIndex);
  if (!entity.Since(R2004)) return;
  // A colour from a book takes a handle out of the stream, so it must be read before the layer and
  // the other references that follow. Its index colour is kept.
  if (code & kOfBook) {
    entity.Reference();
  } else if (code & kTrueColor) {
    entity.color = TrueColor(entity.BL());
  }
  if (code & kTransparency) entity.BL();
}

// Line type, plot style, material and visual styles, and whether it is seen at all. Gives the number of their handles.
int ReadLooks(DwgObject &entity) {
  int handles = 0;
  entity.BD();
  // Only the value 3 means that a handle follows. The release is tested first, so older files lose
  // no bits here.
  for (const Release since : {R2000, R2000, R2007}) handles += entity.Since(since) && entity.BB() == 3;
  if (entity.Since(R2007)) entity.RC();
  for (int style = 0; style < 3; ++style) handles += entity.Since(R2010) && entity.B();
  entity.isInvisible = entity.BS() & 1;
  if (entity.Since(R2000)) entity.RC();
  return handles;
}

void ReadEntityFields(DwgObject &entity) {
  const bool ownLineType = !entity.Since(R2000) && !entity.B();
  // Since 2004 there is no such bit, and the next entity has the next handle.
  const bool followsInOrder = entity.Since(R2004) || entity.B();
  ReadColor(entity);
  const int looks = ReadLooks(entity);
  // Before 2000 the layer stands first in the handles; since then it comes after the neighbours in
  // the chain. The one skipped below is the previous entity.
  if (!entity.Since(R2000)) entity.layer = entity.Reference();
  SkipReferences(ownLineType + !followsInOrder, entity);
  entity.next = followsInOrder ? entity.handle + 1 : entity.Reference();
  if (entity.Since(R2000)) entity.layer = entity.Reference();
  SkipReferences(looks, entity);
}

}  // namespace

std::string DwgObject::T() {
  if (!Since(R2007)) {
    std::string text;
    for (int left = BS(); left > 0; --left) text += static_cast<char>(RC());
    return DecodeText(text.c_str(), codePage);
  }
  std::u16string units;
  // An object without texts has an empty stream, which gives an empty text instead of an error.
  for (int left = strings.Left() > 0 ? strings.BS() : 0; left > 0; --left) units += static_cast<char16_t>(strings.RS());
  return DecodeText(WideString(units.c_str()).GetUtf8(), kUtf8);
}

void DwgObject::SkipThickness() {
  // Since 2000 a set bit stands for the usual thickness, and no number follows.
  if (!Since(R2000) || !B()) BD();
}

DwgObjects::DwgObjects(const DwgSections &fileSections) : sections(fileSections) {
  ReadMap();
  if (!sections.classes.empty()) ReadClasses();
}

void DwgObjects::ReadMap() {
  std::string_view rest = sections.map;
  // A block's size counts its own two bytes but not the CRC behind it, so a size of 2 is the empty
  // block that ends the map.
  for (int size = HighestFirst(rest, 0); size != 2; size = HighestFirst(rest, 0)) {
    RequireSound(size > 2 && DwgCrc(Piece(rest, 0, size)) == HighestFirst(rest, size));
    // Both are sums of differences and start from zero in each block. Offsets may go back, handles
    // only forward.
    std::uint64_t handle = 0, offset = 0;
    for (std::string_view pairs = rest.substr(2, size - 2); !pairs.empty();) {
      handle += TakeVarying<std::uint8_t>(pairs);
      offsets[handle] = offset += TakeVarying<std::uint8_t>(pairs, true);
    }
    rest.remove_prefix(size + 2);
  }
}

void DwgObjects::ReadClasses() {
  const std::string_view bytes = sections.classes;
  const std::uint64_t end = 8 * (sections.release >= R2004 ? bytes.size() : 20 + NumberAt<std::uint32_t>(bytes, 16));
  DwgObject list{{bytes, 8 * 20, end}, sections.release, sections.codePage};
  // The look ahead is made on a copy, so the four bytes are passed only when they are zero.
  if (list.Since(R2010) && Bits(list).RL() == 0) list.RL();
  if (const std::uint64_t start = list.Position(); list.Since(R2007))
    list.strings = list.StringsBefore(start + list.RL());
  const int highest = list.Since(R2004) ? list.BS() : INT32_MAX;
  if (list.Since(R2004)) list.Skip(17);
  // Starting at 499 lets a highest number of 499 mean no classes. Before 2004 no highest number is
  // read, and the list ends when less than a byte is left.
  for (int number = 499; number < highest && list.Left() >= 8;) {
    number = list.BS();
    list.BS();
    const std::string names[] = {list.T(), list.T(), list.T()};
    list.B();
    list.BS();
    for (int field = 0; field < 5 && list.Since(R2004); ++field) list.BL();
    if (names[2] == "LWPOLYLINE") classes[number] = DwgType::LightPolyline;
    if (names[2] == "HELIX") classes[number] = DwgType::Spline;
  }
}

DwgObject DwgObjects::Open(Handle handle, bool checked) const {
  RequireSound(Has(handle) && offsets.at(handle) < sections.objects.size());
  const std::string_view all = std::string_view(sections.objects).substr(offsets.at(handle));
  std::string_view rest = all;
  const std::uint64_t size = TakeVarying<std::uint16_t>(rest);
  const std::uint64_t handleBits = sections.release >= R2010 ? TakeVarying<std::uint8_t>(rest) : 0;
  DwgObject object{{Piece(rest, 0, size), 0, 8 * size}, sections.release, sections.codePage};
  if (checked)
    RequireSound(DwgCrc(all.substr(0, all.size() - rest.size() + size)) == NumberAt<std::uint16_t>(rest, size));
  const int form = object.Since(R2010) ? object.BB() : -1;
  // Form 1 with the byte 4 gives 496 + 4 = 500. A number that is no known class is kept as it is,
  // even if DwgType has no name for it.
  const int type = form < 0 ? object.BS() : form < 2 ? object.RC() + 496 * form : object.RS();
  object.type = classes.contains(type) ? classes.at(type) : DwgType{type};
  // Since 2010 the handles are measured back from the end; before, a number behind the type tells
  // where they begin.
  if (checked && object.Since(R2000)) SplitAt(object.Since(R2010) ? 8 * size - handleBits : object.RL(), object);
  return object;
}

void DwgObjects::ReadCommon(bool isEntity, DwgObject &object) const {
  object.handle = object.H();
  SkipExtendedData(object);
  if (isEntity) SkipPicture(object);
  // Before 2000 this size stands only here, behind the extended data and the picture, so Open
  // cannot split the object.
  if (!object.Since(R2000)) SplitAt(object.RL(), object);
  const bool hasOwner = !isEntity || object.BB() == 0;
  const int reactors = object.Count();
  const bool hasDictionary = !object.Since(R2004) || !object.B();
  if (object.Since(R2013)) object.B();
  SkipReferences(reactors, object);
  SkipReferences(hasOwner + hasDictionary, object);
}

DwgObject DwgObjects::Entity(Handle handle) const {
  DwgObject entity = Open(handle, true);
  ReadCommon(true, entity);
  // Makes sure that the map led to the object that was asked for.
  RequireSound(entity.handle == handle);
  ReadEntityFields(entity);
  return entity;
}

DwgObject DwgObjects::Record(Handle handle, DwgType type) const {
  DwgObject record = Open(handle, true);
  RequireSound(record.type == type);
  ReadCommon(false, record);
  return record;
}

Handle DwgObjects::Find(DwgType type) const {
  // Goes by rising handles and opens objects without checking their CRC, as only the type is
  // needed; Record checks the one that is chosen.
  for (const auto &[handle, offset] : offsets) {
    if (Open(handle, false).type == type) return handle;
  }
  ThrowDamaged();
}
