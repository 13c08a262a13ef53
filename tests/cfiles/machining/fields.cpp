/*
 * Reads and writes the parameter blocks of an operation as text, by treating each block as raw
 * bytes. mop_FieldTable says where the fields lie and what kind they are, and kBlocks finds the
 * bytes of a block by the same name; an absent block is an empty span. SetField changes one field,
 * while ChangedFields and FieldsOffUnit walk two sets of blocks side by side through OnEachField.
 * Values pass through Load and Store, which copy bytes.
 */
#include "cfiles/machining/fields.h"

#include <algorithm>
#include <cfloat>
#include <charconv>
#include <cstring>
#include <functional>
#include <span>
#include <string>
#include <utility>

#include "cfiles/base/text/MStr.h"
#include "cfiles/base/text/text.h"
#include "cfiles/base/util.h"
#include "cfiles/machining/MopFields.h"

namespace {

using Bytes = std::span<char>;

// The span points into the block itself, so writing to it changes the block, and it is good for as
// long as the block lives.
template <class Block>
Bytes BytesOf(Block &block) {
  return {reinterpret_cast<char *>(&block), sizeof block};
}

// The member is a template argument, so that each instance has the plain signature of FindBytes
// and fits into kBlocks.
template <auto member>
Bytes BytesIfThere(MopBlocks &blocks) {
  return blocks.*member ? BytesOf(*(blocks.*member)) : Bytes();
}

template <auto member>
Bytes BytesOfStrategy(MopBlocks &blocks) {
  return blocks.strategy ? BytesOf(*blocks.strategy.*member) : Bytes();
}

using FindBytes = Bytes (*)(MopBlocks &);
using BlockEntry = std::pair<std::string_view, FindBytes>;
const BlockEntry kBlocks[] = {
    {"cut", BytesOfStrategy<&MopStrategy::cut>},        {"entry", BytesOfStrategy<&MopStrategy::entryExit>},
    {"clearance", BytesIfThere<&MopBlocks::clearance>}, {"feeds", BytesIfThere<&MopBlocks::feeds>},
    {"hole", BytesIfThere<&MopBlocks::hole>},           {"holeaux", BytesIfThere<&MopBlocks::holeAux>},
    {"rotate", BytesIfThere<&MopBlocks::rotation>}};

// The name has to be in kBlocks, for the result of the search is used unchecked. Callers pass
// names from mop_FieldTable, so a block that is added there needs an entry in kBlocks too.
Bytes FindBlock(std::string_view name, MopBlocks &blocks) {
  return std::ranges::find(kBlocks, name, &BlockEntry::first)->second(blocks);
}

const MopBlockFields *FindFields(std::string_view block) {
  const std::span<const MopBlockFields> table = mop_FieldTable();
  const auto found = std::ranges::find(table, block, &MopBlockFields::block);
  return found == table.end() ? nullptr : &*found;
}

// Every four bytes that have no name are an int32.
MopField FieldAt(std::span<const MopField> fields, int at, MopType type) {
  const MopField *field = mop_FieldAt(fields, at, type);
  // The empty name of the fallback is what makes ChangedFields print the offset in its place.
  return field ? *field : MopField{.offset = at};
}

// By its name or its place.
std::optional<MopField> FindField(std::span<const MopField> fields, std::string_view word) {
  if (const MopField *field = mop_FieldNamed(fields, word)) return *field;
  const int at = text_ParseInt(word).value_or(-1);
  // The start of a field is allowed, its inside is not: with a double at 8, place 8 finds it and
  // 12 is refused, as a write there would spoil half of the number.
  const auto holds = [at](const MopField &field) { return field.offset < at && at < field.offset + field.Size(); };
  if (at < 0 || at % 4 != 0 || std::ranges::any_of(fields, holds)) return {};
  return FieldAt(fields, at, MopType::None);
}

// When there is no value, the bytes stay as they are and the result is false. The copy is as wide
// as Value, which has to match the field.
template <class Value>
bool Store(std::optional<Value> value, char &field) {
  if (value) std::memcpy(&field, &*value, sizeof(Value));
  return value.has_value();
}

template <class Value>
Value Load(const char &field) {
  Value value;
  std::memcpy(&value, &field, sizeof value);
  return value;
}

// With as many digits as it takes to tell it from every other.
template <class Value>
std::string TextOf(const char &field) {
  // The shortest text that reads back as the same double takes 24 characters at most. The locale
  // has no say in to_chars, so the point stays a point.
  char text[32];
  return {text, std::to_chars(text, std::end(text), Load<Value>(field)).ptr};
}

// Kinds other than Whole are all read as doubles. The block must not be empty.
std::string ValueText(const MopField &field, Bytes block) {
  return field.kind == MopFieldKind::Whole ? TextOf<std::int32_t>(block[field.offset])
                                           : TextOf<double>(block[field.offset]);
}

// Of the blocks that `second` has; the bytes are those of the whole blocks, and those of `first` may be missing.
void OnEachField(MopBlocks &first, MopBlocks &second, MopType type,
                 const std::function<void(std::string_view block, const MopField &, Bytes, Bytes)> &visit) {
  for (const auto &[name, fields] : mop_FieldTable()) {
    const Bytes a = FindBlock(name, first), b = FindBlock(name, second);
    // A gap between named fields is visited four bytes at a time, without a name. An absent block
    // in `second` has size 0 and is passed over.
    for (int at = 0; at < std::ssize(b);) {
      const MopField field = FieldAt(fields, at, type);
      at += field.Size();
      visit(name, field, a, b);
    }
  }
}

}  // namespace

bool IsBlockName(std::string_view word) { return FindFields(word) != nullptr; }

bool SetField(std::string_view assignment, MopBlocks &blocks) {
  // Each MStr_TakeWord takes a word off the front: "cut cutAngle 45" gives the block, then the
  // field, and leaves "45" as the value.
  const MopBlockFields *table = FindFields(MStr_TakeWord(assignment));
  if (!table) return false;
  const std::optional<MopField> field = FindField(table->fields, MStr_TakeWord(assignment));
  const Bytes block = FindBlock(table->block, blocks);
  // An absent block has size 0, so the comparison of the offset refuses it as well.
  if (!field || field->offset >= std::ssize(block)) return false;
  char &place = block[field->offset];
  return field->kind == MopFieldKind::Whole ? Store(text_ParseInt(assignment), place)
                                            : Store(text_ParseDouble(assignment), place);
}

std::string ChangedFields(const MopBlocks &before, const MopBlocks &after, MopType type) {
  // Copies, because the blocks are found through references that allow writing.
  MopBlocks older = before, newer = after;
  std::string changes;
  OnEachField(older, newer, type, [&](std::string_view block, const MopField &field, Bytes old, Bytes now) {
    const std::string value = ValueText(field, now);
    // If `before` lacks the block, each field of it counts as changed, even one that is 0.
    if (!old.empty() && value == ValueText(field, old)) return;
    const std::string place = field.name.empty() ? std::to_string(field.offset) : std::string(field.name);
    changes += (changes.empty() ? "" : "; ") + std::string(block) + ' ' + place + ' ' + value;
  });
  return changes;
}

// `inches` comes by value since it is scaled in place. It must have each block that `millimetres`
// has, for its bytes are read without a check.
std::string FieldsOffUnit(MopBlocks inches, MopBlocks millimetres, MopType type) {
  constexpr double kFactor = 3;
  ScaleLengths(kMillimetresPerInch, type, inches);
  std::string names;
  OnEachField(inches, millimetres, type, [&](std::string_view, const MopField &field, Bytes scaled, Bytes metric) {
    bool same = ValueText(field, scaled) == ValueText(field, metric);
    if (field.kind == MopFieldKind::Length && !same) {
      const double ratio = Load<double>(scaled[field.offset]) / Load<double>(metric[field.offset]);
      // 0.125 inch becomes 3.175: against 3 the ratio is 1.06 and passes, against 1 it is 3.175
      // and fails. A zero on one side alone or opposite signs fail too; two zeros were equal
      // already.
      same = ratio > 1 / kFactor && ratio < kFactor;
    }
    if (!same) names += (names.empty() ? "" : " ") + std::string(field.name);
  });
  return names;
}

void ScaleLengths(double factor, MopType type, MopBlocks &blocks) {
  for (const auto &[name, fields] : mop_FieldTable()) {
    const Bytes block = FindBlock(name, blocks);
    for (int at = 0; at < std::ssize(block);) {
      const MopField field = FieldAt(fields, at, type);
      at += field.Size();
      if (field.kind != MopFieldKind::Length) continue;
      const double length = Load<double>(block[field.offset]);
      // DBL_MAX of either sign means "not set". Multiplied by 25.4 it would become infinite and no
      // longer be known as such.
      if (std::abs(length) != DBL_MAX) Store(std::optional(length * factor), block[field.offset]);
    }
  }
}
