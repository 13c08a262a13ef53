// The walk through a DWG file: its layers, model space, and the blocks and styles that are reached from there.
#include <algorithm>
#include <set>

#include "cfiles/base/text/MStr.h"
#include "cfiles/base/text/text.h"
#include "kits/drawing/dwg/shapes.h"

namespace {

using enum Release;

// Either the list or the chain is filled, and Visit walks whichever it is. Without children both
// stay empty.
struct Children {
  std::vector<Handle> listed;
  Handle first = 0, last = 0;  // of a chain, before release 2004
};

Children ReadChildren(DwgObject &owner) {
  if (!owner.Since(R2004)) return {{}, owner.Reference(), owner.Reference()};
  Children children;
  for (int left = owner.Count(); left > 0; --left) children.listed.push_back(owner.Reference());
  return children;
}

// Reads what every entry begins with, and gives its name.
std::string ReadEntryHead(DwgObject &entry) {
  // Callers that drop the name still need this call, as it moves the entry on to its own fields.
  // The two bits around the number are separate only before release 2007.
  const std::string name = entry.T();
  if (!entry.Since(R2007)) entry.B();
  entry.BS();
  if (!entry.Since(R2007)) entry.B();
  entry.Reference();
  return text_Utf8ToCp1252(name);
}

RgbColor ReadLayerColor(DwgObject &layer) {
  constexpr std::uint32_t kTrueColor = 0xC2, kIndexed = 0xC3;
  if (layer.Since(R2000)) {
    layer.BS();
  } else {
    layer.Skip(4);
  }
  // The index may be stored negative: 0xFFF9 is -7 and gives colour 7.
  const int index = std::abs(static_cast<std::int16_t>(layer.BS()));
  const std::uint32_t code = layer.Since(R2004) ? layer.BL() : 0;
  // The top byte tells what the code holds: 0xC2 a true colour, 0xC3 an index, so 0xC3000005 is
  // colour 5. Anything else, such as the 0 used before release 2004, falls back to the index
  // above.
  return code >> 24 == kTrueColor ? TrueColor(code) : ColorOfIndex(code >> 24 == kIndexed ? code & 0xFF : index);
}

bool ShowsAnything(const OdDbBlockTableRecord &block) {
  return std::ranges::any_of(block.entities, [](const OdDbEntity &entity) { return entity.shape.index() != 0; });
}

// Serves for one call of Read, which moves the drawing out. The functions in the context hold
// `this`, so a reader must not be copied or moved. Layers are read first, because entities look up
// their names by handle.
class DwgReader {
 public:
  explicit DwgReader(const DwgSections &sections) : objects(sections) {
    const std::string &last = sections.templates;
    // The last two bytes of the section hold the measurement, and 1 means metric. A section under
    // 4 bytes counts as not metric.
    const bool isMetric = last.size() >= 4 && NumberAt<std::uint16_t>(last, last.size() - 2) == 1;
    TakeUnits(isMetric, ReadInsertionUnits(sections), drawing);
    context.blockAt = [this](Handle handle) { return BlockAt(handle); };
    context.styleAt = [this](Handle handle) { return StyleAt(handle); };
    context.forChildren = [this](DwgObject &owner, const auto &visit) { Visit(ReadChildren(owner), visit); };
  }

  OdDbDatabase Read() {
    DwgObject layers = Table(DwgType::LayerTable), blocks = Table(DwgType::BlockTable);
    for (int left = layers.Count(); left > 0; --left) ReadLayer(layers.Reference());
    std::vector<Handle> layouts;
    for (int left = blocks.Count(); left > 0; --left) layouts.push_back(blocks.Reference());
    // Behind the listed blocks stand two more handles, first model space and then, taken below, a
    // layout. Their order in the table fixes the order of these reads.
    ReadBlock(blocks.Reference(), drawing.modelSpace);
    // The list grows while it is walked, as a block may refer to blocks not met before. So the
    // size is asked again each turn, and an index is used instead of an iterator.
    for (std::size_t i = 0; i < blockHandles.size(); ++i) ReadBlock(blockHandles[i], drawing.blocks[i]);
    layouts.push_back(blocks.Reference());
    // Layouts are opened only when model space shows nothing. Blocks first met there are numbered
    // but not read, since the loop above is over; only the yes or no is kept.
    drawing.showsOnLayout = !ShowsAnything(drawing.modelSpace) &&
                            std::ranges::any_of(layouts, [&](Handle each) { return IsLayoutInUse(each); });
    return std::move(drawing);
  }

 private:
  DwgObject Table(DwgType type) const { return objects.Record(objects.Find(type), type); }

  void ReadLayer(Handle handle) {
    if (!objects.Has(handle) || layerNames.contains(handle)) return;
    DwgObject layer = objects.Record(handle, DwgType::Layer);
    // The braces keep the order: the head must be read before the colour.
    drawing.layers.push_back({ReadEntryHead(layer), ReadLayerColor(layer)});
    layerNames[handle] = drawing.layers.back().name;
  }

  void ReadBlock(Handle handle, OdDbBlockTableRecord &filled) {
    DwgObject block = objects.Record(handle, DwgType::Block);
    ReadEntryHead(block);
    block.Skip(2);
    const bool inAnotherFile = block.BB() != 0;
    // Skips 1 from release 2000 on, and 0 before.
    block.Skip(block.Since(R2000));
    block.Reference();
    // A block from another file gets no entities; its list of children is not read.
    const Children children = inAnotherFile ? Children{} : ReadChildren(block);
    filled.basePoint = block.P();
    Visit(children, [&](DwgObject &entity) {
      // The test is made here and not in the walk, so that an invisible entity still leads on to
      // the next of its chain.
      if (entity.isInvisible) return;
      const auto layer = layerNames.find(entity.layer);
      filled.entities.push_back(
          {ShapeOf(entity, context), entity.color, layer == layerNames.end() ? "0" : layer->second});
    });
  }

  bool IsLayoutInUse(Handle handle) {
    if (!objects.Has(handle) || visited.contains(handle)) return false;
    DwgObject block = objects.Record(handle, DwgType::Block);
    std::string name = ReadEntryHead(block);
    // Names differ in case between files. "*Paper_Space0" passes, as only the beginning is
    // compared.
    MStr_ToUpper(name);
    if (!name.starts_with("*PAPER_SPACE")) return false;
    OdDbBlockTableRecord layout;
    ReadBlock(handle, layout);
    return ShowsAnything(layout);
  }

  void Visit(const Children &children, const std::function<void(DwgObject &)> &visit) {
    for (const Handle handle : children.listed) VisitOne(handle, visit);
    for (Handle handle = children.first; handle != 0;) {
      const Handle next = VisitOne(handle, visit);
      // The chain must reach `last`: an entity before it without a successor is damage. With first
      // 5 and last 7 the walk goes 5, 6, 7 and ignores where 7 leads.
      RequireSound(handle == children.last || next != 0);
      handle = handle == children.last ? 0 : next;
    }
  }

  // Visits an entity, and gives the next one of its chain. An entity has one owner, so to meet it again means a ring.
  Handle VisitOne(Handle handle, const std::function<void(DwgObject &)> &visit) {
    PollForCancel();
    // The handle is noted before the visit, since the visit may itself walk children, as polylines
    // do, and these share the same set.
    RequireSound(visited.insert(handle).second);
    DwgObject entity = objects.Entity(handle);
    visit(entity);
    return entity.next;
  }

  // The number of a block, or -1 without a handle. The block itself is read later, so that blocks may nest however
  // deep.
  int BlockAt(Handle handle) {
    if (handle == 0) return -1;
    // The handles and the drawing's blocks grow together, so a number is the position in both. The
    // third new handle gets 2.
    const auto [entry, isNew] = blockNumbers.try_emplace(handle, blockHandles.size());
    if (isNew) blockHandles.push_back(handle);
    if (isNew) drawing.blocks.emplace_back();
    return entry->second;
  }

  OdTextStyle StyleAt(Handle handle) const {
    constexpr int kBackwards = 2;
    // A missing style is no damage, and gives the default one.
    if (!objects.Has(handle)) return {};
    DwgObject style = objects.Record(handle, DwgType::Style);
    ReadEntryHead(style);
    style.Skip(2);
    style.P();
    const bool backwards = style.RC() & kBackwards;
    style.BD();
    return {style.T(), backwards};
  }

  const DwgObjects objects;
  DwgContext context;
  OdDbDatabase drawing;
  std::map<Handle, std::string> layerNames;
  std::map<Handle, int> blockNumbers;
  // By block number. It is also the queue of blocks that Read works through.
  std::vector<Handle> blockHandles;
  // Handles of entities from all walks, nested ones included.
  std::set<Handle> visited;
};

}  // namespace

// A file that cannot be read in full is refused before its sections are looked for.
OdDbDatabase ReadDwg(InputFile &file) {
  std::string bytes(file.Size(), '\0');
  RequireSound(file.Read(bytes.data(), bytes.size()) == Status::Ok);
  const DwgSections sections = ReadSections(std::move(bytes));
  return DwgReader(sections).Read();
}
