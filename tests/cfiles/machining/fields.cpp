#include "cfiles/machining/fields.h"

#include <algorithm>
#include <cfloat>
#include <charconv>
#include <cstring>
#include <span>
#include <vector>

#include "cfiles/base/text/MStr.h"
#include "cfiles/base/text/text.h"

namespace {

using Bytes = std::span<char>;

template <class Block>
Bytes BytesOf(Block &block) {
  return {reinterpret_cast<char *>(&block), sizeof block};
}

template <auto member>
Bytes BytesIfThere(MopBlocks &blocks) {
  return blocks.*member ? BytesOf(*(blocks.*member)) : Bytes();
}

template <auto member>
Bytes BytesOfStrategy(MopBlocks &blocks) {
  return blocks.strategy ? BytesOf(*blocks.strategy.*member) : Bytes();
}

// Every four bytes outside a double are an int32.
struct Layout {
  std::string_view name;
  Bytes (*find)(MopBlocks &);
  std::vector<int> lengths, otherDoubles;

  bool IsDouble(int at) const { return std::ranges::count(lengths, at) + std::ranges::count(otherDoubles, at) > 0; }
  bool IsField(int at, Bytes block) const {
    return at >= 0 && at < std::ssize(block) && at % 4 == 0 && !IsDouble(at - 4);
  }
};

const Layout kLayouts[] = {{"cut",
                            BytesOfStrategy<&MopStrategy::cut>,
                            {8,   16,  24,  72,  88,  120, 128, 136, 144, 152, 160, 200, 216, 240, 256, 264,
                             272, 288, 304, 336, 352, 384, 392, 424, 432, 440, 736, 744, 792, 800, 808},
                            {40, 80, 104, 176, 184, 208, 232, 312, 400, 408, 752, 760}},
                           {"entry",
                            BytesOfStrategy<&MopStrategy::entryExit>,
                            {8,   16,  32,  48,  64,  80,  88,  104, 120, 136, 152, 160, 168, 184, 208,
                             216, 232, 240, 256, 272, 288, 304, 312, 328, 336, 344, 352, 360, 368, 384},
                            {24, 56, 96, 128, 176, 200, 248, 280}},
                           {"clearance", BytesIfThere<&MopBlocks::clearance>, {16, 24, 32, 40, 48}, {8}},
                           {"feeds",
                            BytesIfThere<&MopBlocks::feeds>,
                            {96, 104, 112, 120, 128, 136, 144},
                            {8, 48, 88, 160, 168, 176, 184, 224, 232, 240, 248}},
                           {"hole", BytesIfThere<&MopBlocks::hole>, {8, 40, 48}, {24, 72, 88}},
                           {"holeaux", BytesIfThere<&MopBlocks::holeAux>, {8, 16}, {}},
                           {"rotate", BytesIfThere<&MopBlocks::rotation>, {}, {8, 16}}};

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
  char text[32];
  return {text, std::to_chars(text, std::end(text), Load<Value>(field)).ptr};
}

std::string FieldText(const Layout &layout, Bytes block, int at) {
  return layout.IsDouble(at) ? TextOf<double>(block[at]) : TextOf<std::int32_t>(block[at]);
}

// The others keep a percentage there.
bool FinishStepdownIsLength(MopType type) {
  using enum MopType;
  constexpr MopType kTypes[] = {Facing,      Pocketing, AdvancedPocketing,  Profiling, AdvancedProfiling,
                                ReMachining, Engraving, FourthAxisEngraving};
  return std::ranges::count(kTypes, type) > 0;
}

}  // namespace

bool IsBlockName(std::string_view word) { return std::ranges::count(kLayouts, word, &Layout::name) > 0; }

bool SetField(std::string_view assignment, MopBlocks &blocks) {
  const Layout *layout = std::ranges::find(kLayouts, MStr_TakeWord(assignment), &Layout::name);
  const int at = text_ParseInt(MStr_TakeWord(assignment)).value_or(-1);
  if (layout == std::end(kLayouts) || !layout->IsField(at, layout->find(blocks))) return false;
  char &field = layout->find(blocks)[at];
  return layout->IsDouble(at) ? Store(text_ParseDouble(assignment), field) : Store(text_ParseInt(assignment), field);
}

std::string ChangedFields(const MopBlocks &before, const MopBlocks &after) {
  MopBlocks older = before, newer = after;
  std::string changes;
  for (const Layout &layout : kLayouts) {
    const Bytes old = layout.find(older), now = layout.find(newer);
    for (int at = 0; at < std::ssize(now); at += layout.IsDouble(at) ? 8 : 4) {
      const std::string value = FieldText(layout, now, at);
      if (!old.empty() && value == FieldText(layout, old, at)) continue;
      changes += (changes.empty() ? "" : "; ") + std::string(layout.name) + text_Format(" %d ", at) + value;
    }
  }
  return changes;
}

void ScaleLengths(double factor, MopType type, MopBlocks &blocks) {
  for (const Layout &layout : kLayouts) {
    const Bytes block = layout.find(blocks);
    if (block.empty()) continue;
    for (const int at : layout.lengths) {
      const double length = Load<double>(block[at]);
      if (std::abs(length) != DBL_MAX) Store(std::optional(length * factor), block[at]);
    }
  }
  if (FinishStepdownIsLength(type)) blocks.strategy->cut.finishStepdown *= factor;
  if (type == MopType::PencilTracing) blocks.strategy->cut.finishStepoverPercent *= factor;
}
