/*
 * Turns the text behind a post word into a small struct of values. Where words in the text give
 * the numbers their meaning, the text is split by Items and walked once, each item being looked up
 * in tables. Where the position gives the meaning, as in TLDATA and CUTTER, PostFields takes the
 * fields in turn and a missing one discards the whole result. Nothing is remembered from one call
 * to the next.
 */
#include "ppg/cl/PostCommand.h"

#include <utility>

#include "ppg/cl/PostFields.h"

namespace {

// Items are trimmed because Lookup compares whole strings: " CLW" would not match CLW.
ElemArray<std::string> Items(std::string_view text) {
  ElemArray<std::string> items;
  MStr_SplitList(text, ',', items);
  for (std::string &item : items) item = std::string(MStr_Trimmed(item));
  return items;
}

// Compares exactly, case included. An unknown word gives nullopt, so that callers can keep the
// value they had with value_or.
template <class Meaning, std::size_t kCount>
std::optional<Meaning> Lookup(const std::pair<std::string_view, Meaning> (&words)[kCount], std::string_view item) {
  for (const auto &[word, meaning] : words) {
    if (word == item) return meaning;
  }
  return std::nullopt;
}

bool IsTiming(std::string_view item) { return item == "NOW" || item == "NEXT"; }

// In both grammars a word says where the numbers after it go.

enum class ToolValue { Number, Length, Adjust, Unused };
// Numbers after RADIUS are read past: Store has no branch for Unused.
constexpr std::pair<std::string_view, ToolValue> kToolValues[] = {
    {"LENGTH", ToolValue::Length}, {"ADJUST", ToolValue::Adjust}, {"RADIUS", ToolValue::Unused}};

// Speed is for a number before any word and keeps its fraction; WholeSpeed, after RPM and the
// like, keeps only the integer that the number begins with.
enum class SpindleValue { Speed, WholeSpeed, Maximum, Unused };
// A word that takes no number of interest maps to Unused, so a number behind it can't overwrite
// the speed: 1200,RANGE,2 leaves the speed at 1200.
constexpr std::pair<std::string_view, SpindleValue> kSpindleValues[] = {
    {"RPM", SpindleValue::WholeSpeed}, {"CSS", SpindleValue::WholeSpeed}, {"SFM", SpindleValue::WholeSpeed},
    {"SMM", SpindleValue::WholeSpeed}, {"MAXRPM", SpindleValue::Maximum}, {"OFF", SpindleValue::Unused},
    {"LOCK", SpindleValue::Unused},    {"CLW", SpindleValue::Unused},     {"CCLW", SpindleValue::Unused},
    {"RANGE", SpindleValue::Unused}};

using Spindle = PostSpindleWord;
constexpr std::pair<std::string_view, Spindle::Mode> kSpindleModes[] = {{"RPM", Spindle::Rpm},
                                                                        {"CSS", Spindle::SurfaceFeet},
                                                                        {"SFM", Spindle::SurfaceFeet},
                                                                        {"SMM", Spindle::SurfaceMetres}};
constexpr std::pair<std::string_view, Spindle::State> kSpindleStates[] = {
    {"ON", Spindle::On}, {"OFF", Spindle::Off}, {"LOCK", Spindle::Lock}};
constexpr std::pair<std::string_view, bool> kClockwise[] = {{"CLW", true}, {"CCLW", false}};

using Coolant = PostCoolantWord;
constexpr std::pair<std::string_view, Coolant::Kind> kCoolants[] = {
    {"MIST", Coolant::Mist}, {"FLOOD", Coolant::Flood}, {"THRU", Coolant::Thru}, {"THROUGH", Coolant::Thru},
    {"TAP", Coolant::Tap},   {"ON", Coolant::On},       {"OFF", Coolant::Off},   {"NONE", Coolant::Off}};

void Store(ToolValue target, std::string_view number, PostToolLoad &load) {
  if (target == ToolValue::Number) load.toolNumber = MStr_LeadingInt(number);
  if (target == ToolValue::Length) load.length = MStr_LeadingReal(number);
  if (target == ToolValue::Adjust) load.adjustRegister = MStr_LeadingInt(number);
}

void Store(SpindleValue target, std::string_view number, PostSpindleWord &spindle) {
  if (target == SpindleValue::Speed) spindle.speed = MStr_LeadingReal(number);
  if (target == SpindleValue::WholeSpeed) spindle.speed = MStr_LeadingInt(number);
  if (target == SpindleValue::Maximum) spindle.maximumSpeed = MStr_LeadingInt(number);
}

}  // namespace

PostToolLoad postcmd_ParseToolLoad(std::string_view text) {
  PostToolLoad load = postcmd_InitToolLoad();
  ToolValue target = ToolValue::Number;
  // In 3,LENGTH,5.5,ADJUST,13 the 3 becomes the tool number, LENGTH sends 5.5 to the length and
  // ADJUST sends 13 to the register. A target holds until another word replaces it.
  for (const std::string &item : Items(text)) {
    const std::optional<ToolValue> named = Lookup(kToolValues, item);
    target = named.value_or(target);
    // These words are neither targets nor numbers. Stored, MANUAL alone would set a tool number
    // where there should be none.
    if (!named && !IsTiming(item) && item != "OFF" && item != "MANUAL") Store(target, item, load);
  }
  return load;
}

PostToolData postcmd_ParseToolData(std::string_view text) {
  PostFields fields(text);
  // The tool number is passed over, yet it must be there for the result to count.
  fields.Word();
  // A braced list is evaluated from left to right, so the order here is that of the fields:
  // 3,4,13,23,0.5 gives 4 flutes, registers 13 and 23 and offset 0.5. Parentheses would not
  // promise that order.
  const PostToolData data{fields.Int(), fields.Int(), fields.Int(), fields.Real()};
  return fields.Complete() ? data : postcmd_InitToolData();
}

PostSpindleWord postcmd_ParseSpindle(std::string_view text) {
  PostSpindleWord spindle = postcmd_InitSpindle();
  SpindleValue target = SpindleValue::Speed;
  for (const std::string &item : Items(text)) {
    const std::optional<SpindleValue> named = Lookup(kSpindleValues, item);
    target = named.value_or(target);
    // One item may match in several tables: RPM sets both target and mode, OFF both target and
    // state.
    spindle.mode = Lookup(kSpindleModes, item).value_or(spindle.mode);
    spindle.state = Lookup(kSpindleStates, item).value_or(spindle.state);
    if (const auto clockwise = Lookup(kClockwise, item)) spindle.clockwise = clockwise;
    // ON is in the state table only and must be kept from Store. With it, or with an empty item,
    // the speed has to stay unset, since that means turning as before.
    if (!named && !item.empty() && item != "ON") Store(target, item, spindle);
  }
  // Zero means that no MAXRPM was given: RPM,1200 alone yields a maximum of 1200, and without any
  // speed it stays 0.
  if (spindle.maximumSpeed == 0) spindle.maximumSpeed = spindle.speed.value_or(0);
  return spindle;
}

PostCoolantWord postcmd_ParseCoolant(std::string_view text) {
  PostCoolantWord coolant = postcmd_InitCoolant();
  for (const std::string &item : Items(text)) {
    // The last known kind wins. NEXT and NOW are not in the table and so leave it alone.
    coolant.kind = Lookup(kCoolants, item).value_or(coolant.kind);
    if (IsTiming(item)) coolant.withNextMove = item == "NEXT";
  }
  return coolant;
}

PostCutterWord postcmd_ParseCutter(std::string_view text) {
  constexpr int kShapeValues = 5;
  PostFields fields(text);
  const double diameter = fields.Real();
  // The five values are not kept, but taking them brings the length to the front and lets Complete
  // notice when one is missing.
  for (int i = 0; i < kShapeValues; ++i) fields.Word();
  // The text gives a diameter: 10,0,0,0,0,0,75 becomes radius 5 and length 75.
  const PostCutterWord cutter{diameter / 2, fields.Real()};
  return fields.Complete() ? cutter : postcmd_InitCutter();
}

PostModeWord postcmd_ParseMode(std::string_view text) {
  PostModeWord mode = postcmd_InitMode();
  bool afterUnit = false;
  for (const std::string &item : Items(text)) {
    // Numbers before UNIT are ignored. Timing words are skipped, as NOW behind the code would
    // otherwise replace it.
    if (afterUnit && item != "UNIT" && !IsTiming(item)) mode.unitCode = MStr_LeadingInt(item);
    afterUnit = afterUnit || item == "UNIT";
  }
  return mode;
}

void postcmd_ClearNames(PostNames &names) {
  for (std::string *text : {&names.partNumber, &names.partName, &names.operationName}) postcmd_ClearText(*text);
}
