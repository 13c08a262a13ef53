/*
 * Reads hole cycles out of CL text and works out the points that the tool visits at a hole. A
 * CYCLE record already holds its cycle, so only the keyword form is parsed, by helpers that each
 * cut fields off the front of one shared string view. They must therefore run in the order of the
 * text: type, variants, depth, then pairs of word and number.
 */
#include "cfiles/toolpath/clscycle.h"

#include <algorithm>

#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/text/MStr.h"
#include "cfiles/base/text/text.h"
#include "cfiles/base/util.h"

namespace {

// What may stand between the type and the depth.
constexpr std::string_view kVariants[] = {"DEEP",  "BRKCHP", "CSINK",  "UD1",    "UD2", "LEFT",
                                          "RIGHT", "DRAG",   "NODRAG", "MANUAL", "BACK"};

std::string_view TakeField(std::string_view &text) { return MStr_TakeField(',', text); }

std::optional<ClsCycleType> TypeOf(std::string_view word) {
  if (word == "DRILL") return ClsCycleType::Drill;
  if (word == "TAP") return ClsCycleType::Tap;
  return word == "BORE" ? std::optional(ClsCycleType::Bore) : std::nullopt;
}

// Passes over the variants, so "CSINK,82,14" drops the word and its angle and gives 14.
std::optional<double> TakeDepth(std::string_view &text) {
  std::string_view field = TakeField(text);
  for (; std::ranges::count(kVariants, field) > 0; field = TakeField(text)) {
    if (field == "CSINK") TakeField(text);  // the tool's angle
  }
  return text_ParseDouble(field);
}

// DRILL,DEEP,14,IPM,400,CLEAR,2,INCR,4
std::optional<ClsCycle> ParseCycle(std::string_view text) {
  const std::optional<ClsCycleType> type = TypeOf(TakeField(text));
  const std::optional<double> depth = TakeDepth(text);
  // An empty optional compares less than any number, so this form turns away a missing depth as
  // well as a negative one.
  if (!type || !(depth >= 0)) return std::nullopt;
  ClsCycle cycle{.type = *type, .depth = *depth};
  while (!text.empty()) {
    const std::string_view word = TakeField(text);
    const std::optional<double> value = text_ParseDouble(TakeField(text));
    // Words that aren't known, such as INCR, are ignored, but a number must still follow them or
    // the whole cycle is refused.
    if (!value) return std::nullopt;
    if (word == "IPM") cycle.feed = *value;  // ours say so in both unit systems
    if (word == "MMPM") cycle.feed = bs_IsMetric() ? *value : *value / kMillimetresPerInch;
    if (word == "CLEAR") cycle.clearance = *value;
  }
  return cycle;
}

}  // namespace

std::optional<ClsCycle> cls_CycleOpenedBy(const ClsRecord &record) {
  if (record.kind == ClsKind::Cycle) return record.cycle();
  return record.IsKeyword("CYCLE") ? ParseCycle(record.keyword().text) : std::nullopt;
}

// With the top at z 10, a clearance of 2 and a depth of 14, `above` is at 12 and `bottom` at -4.
ClsHoleMoves cls_HoleMoves(const ClsCycle &cycle, const Vec3 &top, std::optional<double> height) {
  const double above = top.z + cycle.clearance;
  return {{top.x, top.y, height.value_or(above)}, {top.x, top.y, above}, {top.x, top.y, top.z - cycle.depth}};
}
