// The sections of a DXF file. Any may be missing, and a block may be named before it is defined.
#include <algorithm>
#include <map>

#include "cfiles/base/text/MStr.h"
#include "cfiles/base/text/text.h"
#include "kits/drawing/Placement.h"
#include "kits/drawing/dxf/shapes.h"

namespace {

constexpr std::string_view kFirstWithUtf8 = "AC1021";

std::string KeyOf(std::string_view name) {
  std::string key(MStr_Trimmed(name));
  MStr_ToUpper(key);
  return key;
}

// The record's own colour, or else the one with the index `otherwise`. A layer that is off has a negative index.
RgbColor ColorOf(const DxfRecord &record, int otherwise) {
  return record.Has(420) ? TrueColor(record.Int(420)) : ColorOfIndex(std::abs(record.Int(62, otherwise)));
}

class DxfReader {
 public:
  explicit DxfReader(InputFile &file) : records(file) {
    context.blockNamed = [this](std::string_view name) { return BlockNamed(name); };
    context.styleNamed = [this](std::string_view name) { return styles[KeyOf(name.empty() ? "Standard" : name)]; };
  }

  OdDbDatabase Read() {
    bool anySection = false, hasEntities = false;
    while (records.Next(record)) {
      if (record.type != "SECTION") continue;
      const std::string name = KeyOf(record.Text(2));
      if (hasEntities && (name == "OBJECTS" || name == "THUMBNAILIMAGE" || name == "ACDSDATA")) break;
      ReadSection(name);
      anySection = true;
      hasEntities |= name == "ENTITIES";
    }
    if (!anySection) throw OdError("This file is not a DXF or DWG drawing.");
    RequireSound(hasEntities || record.type == "EOF");
    return std::move(drawing);
  }

 private:
  void ReadSection(const std::string &name) {
    if (name == "HEADER") ReadHeader();
    block = name == "ENTITIES" ? &drawing.modelSpace : nullptr;
    isLayout = false;
    owner = nullptr;
    for (RequireSound(records.Next(record)); record.type != "ENDSEC"; RequireSound(records.Next(record))) {
      PollForCancel();
      RequireSound(record.type != "SECTION" && record.type != "EOF");
      if (name == "TABLES") TakeTableEntry();
      if (name == "BLOCKS") TakeBlockEntry();
      if (name == "ENTITIES") TakeEntity();
    }
  }

  // Reads the header's variables. They are groups of the section's own record: a name, then the value.
  void ReadHeader() {
    std::string_view release;
    std::optional<bool> measurement;
    int insertionUnits = 0;
    for (std::size_t i = 0; i + 1 < record.groups.size(); ++i) {
      const std::string_view name = record.groups[i].code == 9 ? MStr_Trimmed(record.TextOf(record.groups[i])) : "";
      const DxfRecord::Group &value = record.groups[i + 1];
      if (name == "$ACADVER") release = record.TextOf(value);
      if (name == "$DWGCODEPAGE") context.codePage = CodePageNamed(record.TextOf(value));
      if (name == "$MEASUREMENT") measurement = record.NumberOf(value) == 1;
      if (name == "$INSUNITS") insertionUnits = record.NumberOf(value);
    }
    TakeUnits(measurement, insertionUnits, drawing);
    if (release >= kFirstWithUtf8) context.codePage = kUtf8;
  }

  // "ANSI_1252", "DOS850"
  static int CodePageNamed(std::string_view name) {
    const std::size_t digits = std::min(name.find_first_of("0123456789"), name.size());
    return text_ParseInt(name.substr(digits)).value_or(kUsualCodePage);
  }

  std::string NameOf(std::string_view bytes) const {
    return text_Utf8ToCp1252(DecodeText(MStr_Trimmed(bytes), context.codePage));
  }

  void TakeTableEntry() {
    constexpr int kWhite = 7, kBackwards = 2;
    const std::string_view name = record.Text(2);
    if (record.type == "STYLE") styles[KeyOf(name)] = {std::string(record.Text(3)), (record.Int(71) & kBackwards) != 0};
    if (record.type == "LAYER" && layerNames.emplace(KeyOf(name), NameOf(name)).second) {
      drawing.layers.push_back({NameOf(name), ColorOf(record, kWhite)});
    }
  }

  void TakeBlockEntry() {
    if (record.type == "BLOCK") {
      const std::string name = KeyOf(record.Text(2));
      const bool isModel = name == "*MODEL_SPACE" || name == "$MODEL_SPACE";
      isLayout = name.starts_with("*PAPER_SPACE") || name.starts_with("$PAPER_SPACE");
      block = isModel ? &drawing.modelSpace : &drawing.blocks[BlockNamed(name)];
      if (!isModel) block->entities.clear();  // of two definitions the last counts
      block->basePoint = record.Point(10);
      owner = nullptr;
    } else if (record.type == "ENDBLK") {
      block = nullptr;
    } else if (block) {
      TakeEntity();
    }
  }

  void TakeEntity() {
    if (record.type == "VERTEX" && owner) AddVertex(record, owner->shape);
    if (record.type == "ATTRIB" && owner) TakeAttribute();
    if (record.type == "VERTEX" || record.type == "ATTRIB") return;
    owner = nullptr;
    const bool onPaper = block == &drawing.modelSpace && record.Int(67) == 1;
    drawing.showsOnLayout |= (onPaper || isLayout) && !IsInvisible() && record.type != "VIEWPORT";
    if (onPaper || IsInvisible() || record.type == "SEQEND") return;
    block->entities.push_back(EntityOfRecord());
    owner = &block->entities.back();
  }

  // A copy of a block shows its own attributes, and of the block's definitions only the constant ones.
  bool IsInvisible() const {
    constexpr int kUnseen = 1, kConstant = 2;
    if (record.Int(60) == 1) return true;
    if (record.type == "ATTRIB") return record.Int(70) & kUnseen;
    const bool isOfBlock = record.type == "ATTDEF" && block != &drawing.modelSpace;
    return isOfBlock && (record.Int(70) & (kUnseen | kConstant)) != kConstant;
  }

  OdDbEntity EntityOfRecord() {
    constexpr int kByLayer = 256;
    return {ShapeOf(record, context), ColorOf(record, kByLayer), LayerNamed(record.Text(8))};
  }

  // Puts an attribute beside the copy of the block that it belongs to. Both have the same coordinates.
  void TakeAttribute() {
    const auto *copy = std::get_if<OdDbBlockReference>(&owner->shape);
    if (!copy || IsInvisible()) return;
    OdDbEntity attribute = EntityOfRecord();
    if (copy->columns > 1 || copy->rows > 1) attribute.shape = InEachCell(attribute, *copy);
    block->entities.push_back(std::move(attribute));
  }

  // Makes the attribute a block of its own, which stands in the grid of the array.
  OdDbBlockReference InEachCell(OdDbEntity attribute, const OdDbBlockReference &array) {
    OdDbText &text = std::get<OdDbText>(attribute.shape);
    OdDbBlockReference cells = array;
    cells.block = drawing.blocks.size();
    cells.position = {};
    cells.scale = {1, 1, 1};
    cells.normal = text.normal;
    text.normal = kAxisZ;
    text.position = OdTurnedAt({}, -array.rotation)(text.position);
    text.rotation -= array.rotation;
    drawing.blocks.emplace_back().entities.push_back(std::move(attribute));
    return cells;
  }

  // The layer's name as the table spells it, or else as it was spelled first.
  const std::string &LayerNamed(std::string_view name) {
    const auto [entry, isNew] = layerNames.try_emplace(KeyOf(name.empty() ? "0" : name));
    if (isNew) entry->second = NameOf(name.empty() ? "0" : name);
    return entry->second;
  }

  // The number of the block with this name. A block that is never defined stays empty.
  int BlockNamed(std::string_view name) {
    const auto [entry, isNew] = blockNumbers.try_emplace(KeyOf(name), drawing.blocks.size());
    if (isNew) drawing.blocks.emplace_back();
    return entry->second;
  }

  DxfRecords records;
  DxfRecord record;
  DxfContext context;
  OdDbDatabase drawing;
  OdDbBlockTableRecord *block = nullptr;  // that takes the entities
  bool isLayout = false;                  // the block
  OdDbEntity *owner = nullptr;            // that takes the vertices or attributes
  std::map<std::string, std::string> layerNames;
  std::map<std::string, int> blockNumbers;
  std::map<std::string, OdTextStyle> styles;
};

}  // namespace

OdDbDatabase ReadDxf(InputFile &file) { return DxfReader(file).Read(); }
