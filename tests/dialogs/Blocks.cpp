#include "dialogs/Blocks.h"

#include <algorithm>
#include <charconv>
#include <cstring>
#include <vector>

#include "cfiles/base/MStr.h"
#include "cfiles/base/text.h"

namespace {

// Every four bytes outside a double are an int32.
struct BlockLayout {
  std::string_view name;
  int start, size;
  std::vector<int> doubles;

  bool IsDouble(int offset) const { return std::ranges::count(doubles, offset) > 0; }
  bool IsField(int offset) const { return offset >= 0 && offset < size && offset % 4 == 0 && !IsDouble(offset - 4); }
};

const BlockLayout kLayouts[] = {
    {"cut", offsetof(Blocks, cut), sizeof(MopCutParams), {8,   16,  24,  40,  72,  80,  88,  104, 120, 128, 136,
                                                          144, 152, 160, 176, 184, 200, 208, 216, 232, 240, 256,
                                                          264, 272, 288, 304, 312, 336, 352, 384, 392, 400, 408,
                                                          424, 432, 440, 736, 744, 752, 760, 792, 800, 808}},
    {"entry", offsetof(Blocks, entry), sizeof(MopEntryExitParams), {8,   16,  24,  32,  48,  56,  64,  80,  88,  96,
                                                                    104, 120, 128, 136, 152, 160, 168, 176, 184, 200,
                                                                    208, 216, 232, 240, 248, 256, 272, 280, 288, 304,
                                                                    312, 328, 336, 344, 352, 360, 368, 384}}};

template <class Value>
bool Store(std::optional<Value> value, char *field) {
  if (value) std::memcpy(field, &*value, sizeof(Value));
  return value.has_value();
}

// With as many digits as it takes to tell it from every other.
template <class Value>
std::string TextOf(const char *field) {
  Value value;
  std::memcpy(&value, field, sizeof value);
  char text[32];
  return {text, std::to_chars(text, std::end(text), value).ptr};
}

std::string FieldText(const Blocks &blocks, const BlockLayout &layout, int offset) {
  const char *field = reinterpret_cast<const char *>(&blocks) + layout.start + offset;
  return layout.IsDouble(offset) ? TextOf<double>(field) : TextOf<std::int32_t>(field);
}

}  // namespace

bool Blocks::Set(std::string_view assignment) {
  const BlockLayout *layout = std::ranges::find(kLayouts, MStr_TakeWord(assignment), &BlockLayout::name);
  const int offset = text_ParseInt(MStr_TakeWord(assignment)).value_or(-1);
  if (layout == std::end(kLayouts) || !layout->IsField(offset)) return false;
  char *field = reinterpret_cast<char *>(this) + layout->start + offset;
  return layout->IsDouble(offset) ? Store(text_ParseDouble(assignment), field)
                                  : Store(text_ParseInt(assignment), field);
}

std::string Blocks::ChangesSince(const Blocks &before) const {
  std::string changes;
  for (const BlockLayout &layout : kLayouts) {
    for (int offset = 0; offset < layout.size; offset += layout.IsDouble(offset) ? 8 : 4) {
      const std::string now = FieldText(*this, layout, offset);
      if (now == FieldText(before, layout, offset)) continue;
      changes += (changes.empty() ? "" : "; ") + std::string(layout.name) + text_Format(" %d ", offset) + now;
    }
  }
  return changes;
}
