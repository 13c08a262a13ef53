/*
 * Ties each stored key to a member of Settings through one table, RowsOf, which holds the limits,
 * the default and the conversion to and from text. Construction, reading, writing and overriding
 * all go through that table, so a new setting needs only its member and a row. The rows refer to
 * the Settings object they were made from, and must not outlive it. A text that is refused leaves
 * the member as it was; when reading, that is the default.
 */
#include "CmdTargets/part/Settings.h"

#include <algorithm>
#include <array>
#include <cfloat>
#include <charconv>
#include <cstdlib>
#include <filesystem>
#include <vector>

#include "cfiles/base/text/MStr.h"
#include "cfiles/base/text/text.h"
#include "objects/LayerMan.h"

namespace {

// A member as text.
struct Field {
  // Both functions hold a reference to the member. They act on the object the row was made from,
  // not on copies of it.
  std::function<bool(std::string_view)> set;  // false for a text that it refuses
  std::function<std::string()> get;
  SettingKind kind = SettingKind::Value;
};

struct Row {
  std::string key;
  Field field;
  // Goes through `set` like a stored text. A default outside its own limits would be refused
  // without a word, and the member would keep its initial value.
  std::string defaultText;
};

struct Limits {
  double low = 0, high = 0;
  // Both ends belong to the range. NaN fails the comparisons and is refused.
  bool Hold(double value) const { return value >= low && value <= high; }
};
// Leaves out `low` itself by starting at the next larger double: Above(1e-6) refuses 1e-6. The
// upper end keeps out infinity.
Limits Above(double low) { return {std::nextafter(low, DBL_MAX), DBL_MAX}; }

// An int, a bool or an enum.
template <class T>
Field Whole(T &member, Limits limits) {
  const auto set = [&member, limits](std::string_view text) {
    const std::optional<int> value = text_ParseInt(text);
    if (!value || !limits.Hold(*value)) return false;
    // The cast checks nothing, so for an enum the limits must span exactly its valid values.
    member = static_cast<T>(*value);
    return true;
  };
  return {set, [&member] { return std::to_string(static_cast<int>(member)); }};
}

// Takes 0 and 1 only; a 2 is refused, not read as true.
Field Switch(bool &member) { return Whole(member, {0, 1}); }

// The number with as many digits as it takes to read back exactly the same one.
std::string Exact(double value) {
  // The shortest exact form of a double has at most 24 characters, so the result fits. to_chars
  // writes no terminating zero, so the string ends at the returned pointer.
  char digits[32];
  return {digits, std::to_chars(digits, std::end(digits), value).ptr};
}

Field Real(double &member, Limits limits) {
  const auto set = [&member, limits](std::string_view text) {
    const std::optional<double> value = text_ParseDouble(text);
    if (!value || !limits.Hold(*value)) return false;
    member = *value;
    return true;
  };
  return {set, [&member] { return Exact(member); }};
}

// Three numbers between commas; all are taken or none.
template <class T>
Field Triple(T &a, T &b, T &c, Limits limits, const char *format) {
  const auto set = [&a, &b, &c, limits](std::string_view text) {
    std::array<T, 3> values{};
    for (T &value : values) {
      // The last number takes all that is left, the others end at the next comma. "255,155,0"
      // gives 255, then 155 from "155,0", then 0.
      const std::size_t end = &value == &values.back() ? text.size() : text.find(',');
      const std::optional<double> number = text_ParseDouble(text.substr(0, end));
      // A missing comma shows as npos. The limits are tested before the cast, as casting a number
      // that doesn't fit the type is undefined. Comparing the cast with the number refuses
      // fractions such as 12.5 where T is a whole type.
      if (end == text.npos || !number || !limits.Hold(*number) || static_cast<T>(*number) != *number) return false;
      value = static_cast<T>(*number);
      // After the last number, end + 1 would lie past the text, and remove_prefix must not go
      // beyond its size.
      text.remove_prefix(std::min(end + 1, text.size()));
    }
    std::tie(a, b, c) = std::tie(values[0], values[1], values[2]);
    return true;
  };
  return {set, [&a, &b, &c, format] { return text_Format(format, a, b, c); }};
}

Field Color(RgbColor &color) { return Triple(color.red, color.green, color.blue, {0, 255}, "%d,%d,%d"); }
std::string ColorText(RgbColor color) { return text_Format("%d,%d,%d", color.red, color.green, color.blue); }
// Written with one decimal, so finer shares are rounded when they are stored.
Field Shares(Lighting &light) { return Triple(light.ambient, light.diffuse, light.specular, {0, 1}, "%.1f,%.1f,%.1f"); }
// Written with three decimals: the default 0.7071 comes out as 0.707. A change too small to alter
// these digits gives the same text, and settings_Write then doesn't store it.
Field Vector(Vec3 &v) { return Triple(v.x, v.y, v.z, {-DBL_MAX, DBL_MAX}, "%.3f,%.3f,%.3f"); }

// A text. An empty one is stored as `none`.
Field Text(std::string &member, SettingKind kind = SettingKind::Value, std::string_view none = {}) {
  // `none` is only a view, so it must point to text that outlives the field, such as a literal.
  // For PostViewer, "<NONE>" clears the member, and an empty member is given back as "<NONE>".
  const auto set = [&member, none](std::string_view text) {
    member = text == none ? std::string_view() : text;
    return true;
  };
  return {set, [&member, none] { return member.empty() ? std::string(none) : member; }, kind};
}

Field Path(std::string &member) { return Text(member, SettingKind::Path); }

// A third module of other versions counts as the polygonal one.
Field Module(SimulationModule &member) {
  Field field = Whole(member, {0, 1});
  // The old function is copied into the new one before it is replaced, so its limits still hold:
  // "2" is passed on as "1", and "3" is refused.
  field.set = [set = field.set](std::string_view text) { return set(text_ParseInt(text) == 2 ? "1" : text); };
  return field;
}

// Without HOME it is the current folder, and without a Documents folder it is the home folder
// itself. The error code keeps is_directory from throwing. This runs whenever the table is built,
// not just once.
std::string DocumentsFolder() {
  const char *home = std::getenv("HOME");
  if (!home) return ".";
  const std::string documents = std::string(home) + "/Documents";
  std::error_code ignored;
  return std::filesystem::is_directory(documents, ignored) ? documents : home;
}

// Builds the whole table anew for `s`. The order must not depend on the object, because
// settings_Write pairs the rows of two objects by index. The keys are the names in the store:
// under a changed key, a value stored earlier is no longer found.
std::vector<Row> RowsOf(Settings &s) {
  return {
      {"ModelUnits", Whole(s.modelUnits, {0, 1}), "1"},
      {"PartTolEnglish", Real(s.partTol.inch, Above(1e-6)), "0.002"},
      {"PartTolMetric", Real(s.partTol.millimetre, Above(1e-6)), "0.04"},
      {"HookupTolEnglish", Real(s.hookupTol.inch, Above(1e-14)), "1e-6"},
      {"HookupTolMetric", Real(s.hookupTol.millimetre, Above(1e-14)), "1e-5"},
      {"PartSamplingFactor", Real(s.partSamplingFactor, {0.1, 1}), "1"},
      {"GridSpacingEnglish", Real(s.gridSpacing.inch, Above(1e-14)), "0.25"},
      {"GridSpacingMetric", Real(s.gridSpacing.millimetre, Above(1e-14)), "10"},
      {"GridExtentsXEnglish", Real(s.gridExtentsX.inch, Above(1e-14)), "5"},
      {"GridExtentsXMetric", Real(s.gridExtentsX.millimetre, Above(1e-14)), "100"},
      {"GridExtentsYEnglish", Real(s.gridExtentsY.inch, Above(1e-14)), "5"},
      {"GridExtentsYMetric", Real(s.gridExtentsY.millimetre, Above(1e-14)), "100"},
      {"StockTolEnglish", Whole(s.stockTol.inch, {1, 10}), "1"},
      {"StockTolMetric", Whole(s.stockTol.millimetre, {1, 10}), "1"},

      {"StockColor", Color(s.stockColor), "255,155,0"},
      {"CutStockColor", Color(s.cutStockColor), "200,200,200"},
      {"ToolColor", Color(s.toolColor), "128,128,128"},
      {"FlutesColor", Color(s.flutesColor), "255,0,0"},
      {"HolderColor", Color(s.holderColor), "0,0,255"},
      {"CutColor", Color(s.cutColor), "0,255,255"},
      {"PlungeColor", Color(s.plungeColor), "255,255,0"},
      {"ApproachColor", Color(s.approachColor), "0,255,0"},
      {"EngageColor", Color(s.engageColor), "255,0,255"},
      {"RetractColor", Color(s.retractColor), "255,255,255"},
      {"DepartColor", Color(s.departColor), "255,255,255"},
      {"RapidColor", Color(s.rapidColor), "255,0,0"},
      {"ArcColor", Color(s.arcColor), "0,0,255"},
      {"BackgroundColor", Color(s.backgroundColor), "200,200,200"},
      {"GridColor", Color(s.gridColor), "125,125,125"},
      {"GridXColor", Color(s.gridXColor), "255,0,0"},
      {"GridYColor", Color(s.gridYColor), "0,255,0"},
      {"SelectionColor", Color(s.selectionColor), "255,255,128"},
      {"RegionColor", Color(s.regionColor), "0,0,255"},
      {"LayerColor", Color(s.layerColor), ColorText(kNewLayerColor)},
      {"CSColor", Color(s.csColor), "255,255,0"},
      {"PSCOLORM2", Color(s.psColorM2), "0,0,255"},
      {"PSCOLORM1", Color(s.psColorM1), "0,255,255"},
      {"PSCOLORLMID", Color(s.psColorLMid), "0,255,0"},
      {"PSCOLORL1", Color(s.psColorL1), "255,128,0"},
      {"PSCOLORL2", Color(s.psColorL2), "255,0,0"},

      {"GradientBackground", Whole(s.gradientBackground, {0, 4}), "0"},
      {"WireframeMode", Whole(s.wireframeMode, {0, 1}), "0"},
      {"DisplayMode", Whole(s.displayMode, {32798, 32799}), "32799"},
      {"DisplayShadeWire", Switch(s.displayShadeWire), "0"},
      {"ShadingMode", Switch(s.shadingMode), "1"},
      {"DispCurveStart", Switch(s.dispCurveStart), "1"},
      {"DispCurveArrow", Switch(s.dispCurveArrow), "0"},
      {"DoStockViewChange", Switch(s.doStockViewChange), "1"},
      {"HidePart", Switch(s.hidePart), "0"},
      {"HideStock", Switch(s.hideStock), "0"},
      {"HideToolpath", Switch(s.hideToolpath), "0"},
      {"HideRegions", Switch(s.hideRegions), "0"},
      {"HideGrid", Switch(s.hideGrid), "0"},
      {"HideAxes", Switch(s.hideAxes), "0"},
      {"StockTransparency", Whole(s.stockTransparency, {0, 16}), "16"},
      {"Lighting", Shares(s.lighting), "0.3,0.5,1.0"},
      {"UseLightVector", Switch(s.useLightVector), "0"},
      {"LightingVector", Vector(s.lightingVector), "0.7071,0,0.7071"},
      {"ToolDisplayMode", Whole(s.toolDisplayMode, {0, 3}), "0"},
      {"ToolHolderDisplay", Switch(s.toolHolderDisplay), "1"},
      {"DisplayToolAtCursor", Switch(s.displayToolAtCursor), "1"},

      {"RightMouseButtonRecall", Switch(s.rightMouseButtonRecall), "1"},
      {"DialogTransformCommands", Switch(s.dialogTransformCommands), "1"},
      {"ModalCommands", Switch(s.modalCommands), "0"},
      {"FitArcsToCurves", Switch(s.fitArcsToCurves), "1"},
      {"SnapModes", Whole(s.snapModes, {0, 7}), "0"},
      {"ObjectSnaps", Whole(s.objectSnaps, {0, 63}), "1"},
      {"ProgrammedPoint", Whole(s.programmedPoint, {0, 1}), "0"},
      {"OutputLinearizedArcs", Whole(s.outputLinearizedArcs, {0, 7}), "0"},
      {"SimulationModule", Module(s.simulationModule), "0"},
      {"SimulationSpeed", Real(s.simulationSpeed, Above(1e-6)), "0.5"},
      {"SimulationSpeedMax", Whole(s.simulationSpeedMax, {1, 1e9}), "100"},
      {"ToolLibraryEnglish", Path(s.toolLibrary.inch), ""},
      {"ToolLibraryMetric", Path(s.toolLibrary.millimetre), ""},

      {"PostFolder", Path(s.postFolder), ""},
      {"PostProcessor", Text(s.postProcessor), ""},
      {"OutputFolder", Path(s.outputFolder), DocumentsFolder()},
      {"PostOutputFile", Text(s.postOutputFile), "Output"},
      {"PostNameExtension", Text(s.postNameExtension), ".nc"},
      {"ShowPostDialog", Switch(s.showPostDialog), "1"},
      {"PostInteractively", Switch(s.postInteractively), "1"},
      {"PostViewer", Text(s.postViewer, SettingKind::Value, "<NONE>"), "<NONE>"},
  };
}

// Ignores case in the key. The field refers into `settings`, which must outlive it; an unknown key
// gives none.
std::optional<Field> FieldOf(std::string_view key, Settings &settings) {
  for (Row &row : RowsOf(settings)) {
    if (MStr_EqualNoCase(row.key, key)) return std::move(row.field);
  }
  return std::nullopt;
}

Settings ReadRows(const SettingsStore &store) {
  Settings settings;
  for (const Row &row : RowsOf(settings)) {
    // The result of `set` is ignored on purpose: a missing or refused entry leaves its default,
    // and the other rows are still read.
    if (const std::optional<std::string> text = store.read(row.key)) row.field.set(*text);
  }
  return settings;
}

// The tool library of earlier versions, which kept a single one and loaded it for the unit of new parts. None once this
// version has stored its own.
std::optional<std::string> OldToolLibrary(const SettingsStore &store) {
  return store.read("ToolLibraryMetric") ? std::nullopt : store.read("ToolLibrary");
}

}  // namespace

Settings::Settings() {
  for (const Row &row : RowsOf(*this)) row.field.set(row.defaultText);
}

Settings settings_Read(const SettingsStore &store) {
  Settings settings = ReadRows(store);
  // Must follow ReadRows, since the stored ModelUnits decides which of the two libraries the old
  // one becomes.
  if (const auto library = OldToolLibrary(store)) settings.toolLibrary[settings.modelUnits] = *library;
  return settings;
}

void settings_Write(const Settings &settings, const SettingsStore &store) {
  // The loop below wouldn't do this: an empty metric library equals its default and is not
  // written. Without the key, OldToolLibrary would find the old library again at the next reading
  // and put it over the user's choice.
  if (OldToolLibrary(store)) store.write("ToolLibraryMetric", "");  // the old one has had its turn
  // A copy, as RowsOf needs an object that it may change. `known` holds what the store would give
  // now, defaults included.
  Settings now = settings, known = ReadRows(store);
  const std::vector<Row> rows = RowsOf(now), knownRows = RowsOf(known);
  for (std::size_t i = 0; i < rows.size(); ++i) {
    const std::string text = rows[i].field.get();
    // Writes only what differs from the store. A StockTolEnglish of 1 that was never stored stays
    // unstored, 3 is written, and a later return to 1 is written as well, because the store then
    // holds 3.
    if (text != knownRows[i].field.get()) store.write(rows[i].key, text);
  }
}

SettingKind settings_KindOf(std::string_view key) {
  // Serves only to build the table; the kind doesn't depend on its values.
  Settings any;
  const std::optional<Field> field = FieldOf(key, any);
  return field ? field->kind : SettingKind::Unknown;
}

// Changes only this object, not the store. False means an unknown key or a refused text, and
// `settings` is then unchanged.
bool settings_Override(std::string_view key, std::string_view text, Settings &settings) {
  const std::optional<Field> field = FieldOf(key, settings);
  return field && field->set(text);
}
