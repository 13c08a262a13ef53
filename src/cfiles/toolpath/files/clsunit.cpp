/*
 * Converts the lengths in CL text between inches and millimetres. The records are walked in order
 * with a running scale: a MODE record that names a unit sets it for the records behind, and those
 * in front of the first one take the scale of that first one. Coordinates are scaled as records,
 * while the numbers inside a keyword's text have to be told apart by the words and places around
 * them.
 */
#include "cfiles/toolpath/files/clsunit.h"

#include <algorithm>

#include "cfiles/base/text/MStr.h"
#include "cfiles/base/text/text.h"
#include "cfiles/base/util.h"
#include "cfiles/toolpath/clsquery.h"
#include "cfiles/toolpath/edit/clstransform.h"

namespace {

const std::string kUnitWord = "UNIT,";
constexpr int kInchCode = 1, kMillimetreCode = 4;

// 0 for a record that names none.
int UnitCodeOf(const ClsRecord &record) {
  if (!record.IsKeyword("MODE")) return 0;
  std::string_view text = record.keyword().text;
  const std::size_t at = text.find(kUnitWord);
  if (at == std::string_view::npos) return 0;
  text.remove_prefix(at + kUnitWord.size());
  return text_TakeInt(text).value_or(0);
}

// UnitCodeOf serves as the test, so a code of 0 is no match and the search goes past it.
const ClsRecord *FindUnit(const ClsToolpath &text) { return cls_FindForward(text, text.records.head, UnitCodeOf); }

double ScaleFrom(int unitCode, bool metric) {
  // Inch text in a metric part takes 25.4, so a length of 2 becomes 50.8. Codes other than 1 and 4
  // give 1.
  if (metric && unitCode == kInchCode) return kMillimetresPerInch;
  return !metric && unitCode == kMillimetreCode ? 1 / kMillimetresPerInch : 1;
}

// Whether the number at this place of a statement is a length. `word` stands in front of the number.
bool IsLength(std::string_view keyword, std::string_view word, int place) {
  constexpr std::string_view kOtherCycleWords[] = {"MMPM", "DWELL", "ORIENT", "CSINK"};
  // Places count from 0, so these are the fifth and sixth fields.
  constexpr int kCutterAngles[] = {4, 5};
  if (keyword == "CYCLE") return std::ranges::count(kOtherCycleWords, word) == 0;
  if (keyword == "LOADTL") return word == "LENGTH";
  if (keyword == "CUTTER") return std::ranges::count(kCutterAngles, place) == 0;
  return keyword == "STKBOX" || keyword == "TLCHPT" || keyword == "ROTCTR";
}

void ScaleKeyword(double scale, ClsKeyword &statement) {
  bool hasLengths = false;
  std::string scaled;
  std::string_view rest = statement.text, word;
  for (int place = 0; !rest.empty(); ++place) {
    const std::string_view field = MStr_TakeField(',', rest);
    const std::optional<double> number = text_ParseDouble(field);
    const bool isLength = number && IsLength(statement.keyword, word, place);
    hasLengths = hasLengths || isLength;
    scaled.append(place > 0 ? "," : "").append(isLength ? text_Fixed(*number * scale) : field);
    // A number clears the word, so a word governs only the number right behind it: in
    // "DRILL,DWELL,2,5" of a CYCLE the 2 stays and the 5 is scaled.
    word = number ? std::string_view() : MStr_Trimmed(field);
  }
  if (hasLengths) statement.text = scaled;
}

void Scale(double scale, ClsRecord &record) {
  cls_ScaleRecord(scale, record);
  if (record.kind == ClsKind::Feedrate && record.feedrate().unit.empty()) record.feedrate().value *= scale;
  if (record.kind == ClsKind::Keyword) ScaleKeyword(scale, record.keyword());
}

}  // namespace

bool cls_NamesUnit(const ClsToolpath &text) { return FindUnit(text); }

double cls_ScaleToUnit(bool metric, const ClsToolpath &text) {
  const ClsRecord *first = FindUnit(text);
  return first ? ScaleFrom(UnitCodeOf(*first), metric) : 1;
}

void cls_ConvertToUnit(bool metric, ClsToolpath &text) {
  double scale = cls_ScaleToUnit(metric, text);
  for (ClsRecord &record : text.records) {
    const int unitCode = UnitCodeOf(record);
    if (unitCode != 0) scale = ScaleFrom(unitCode, metric);
    if (scale == 1) continue;
    // The statement has to name the new unit, or a second call would scale the same lengths again.
    if (unitCode != 0) record.keyword().text = kUnitWord + std::to_string(metric ? kMillimetreCode : kInchCode);
    if (unitCode == 0) Scale(scale, record);
  }
  cls_MarkEdited(text);
}
