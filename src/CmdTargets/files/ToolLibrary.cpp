#include "CmdTargets/files/ToolLibrary.h"

#include <climits>

#include "CmdTargets/files/PartFile.h"
#include "CmdTargets/part/ToolTypes.h"
#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/host/remarks.h"
#include "cfiles/base/text/MStr.h"
#include "cfiles/base/text/anytext.h"
#include "cfiles/base/text/text.h"

namespace {

constexpr std::size_t kLongestLine = 64 * 1024;
constexpr std::string_view kVersionWord = "Version:", kMillWord = "MILL", kDrillWord = "DRILL";
constexpr std::string_view kColumnNames =
    "ToolType,Name,Type,Holder Diameter,Holder Length,Shank Diameter,Diameter,Corner Radius,Thread Pitch,Taper Angle,"
    "Tip Angle,Tip Length,Tip Diameter,Flute Length,Total Length,Tool #,Adjust Reg,CutCom Reg,Z Offset,Direction,"
    "# of Flutes,Material,Inserts,Insert Width,Coolant,Comments";

// Words.

template <class Code>
struct Word {
  Code code;
  std::string_view word;
};

using Shape = MillToolShape;
constexpr Word<Shape> kShapes[] = {{Shape::Flat, "FLAT"},
                                   {Shape::Ball, "BALL"},
                                   {Shape::CornerRadius, "CRAD"},
                                   {Shape::TaperFlat, "TAPER FLAT"},
                                   {Shape::TaperBall, "TAPER BALL"},
                                   {Shape::TaperCornerRadius, "TAPER CRAD"},
                                   {Shape::Thread, "THREAD"},
                                   {Shape::Face, "FACE"},
                                   {Shape::Dovetail, "DOVETAIL"},
                                   {Shape::Lollipop, "LOLLIPOP"},
                                   {Shape::UserDefined, "USER DEFINED"}};
constexpr Word<DrillToolKind> kDrillKinds[] = {{DrillToolKind::Drill, "DRILL"},
                                               {DrillToolKind::Tap, "TAP"},
                                               {DrillToolKind::Bore, "BORE"},
                                               {DrillToolKind::ReverseBore, "RBORE"},
                                               {DrillToolKind::CenterDrill, "CENTER DRILL"},
                                               {DrillToolKind::Reamer, "REAMER"}};
constexpr Word<Coolant> kCoolants[] = {
    {Coolant::None, "NONE"}, {Coolant::Flood, "FLOOD"}, {Coolant::Mist, "MIST"}, {Coolant::Through, "THRU"}};

// The word for a code; empty if the table lacks the code.
template <class Code, std::size_t kCount>
std::string_view WordOf(Code code, const Word<Code> (&words)[kCount]) {
  const auto found = std::ranges::find(words, code, &Word<Code>::code);
  return found == std::end(words) ? "" : found->word;
}

// Whether the capitals of a word must be right. People who type a table write "Ball" and "flood".
enum class Capitals { Matter, Ignored };

bool SaysWord(std::string_view text, std::string_view word, Capitals capitals) {
  return capitals == Capitals::Matter ? text == word : MStr_EqualNoCase(MStr_Trimmed(text), word);
}

// The code for a word; 0 if the table lacks the word.
template <class Code, std::size_t kCount>
Code CodeOf(std::string_view text, const Word<Code> (&words)[kCount], Capitals capitals) {
  const auto found = std::ranges::find_if(words, [&](const auto &w) { return SaysWord(text, w.word, capitals); });
  return found == std::end(words) ? Code{} : found->code;
}

// Writing.

std::string Without(std::string_view characters, std::string text) {
  std::ranges::replace_if(
      text, [&](char c) { return characters.find(c) != characters.npos; }, ' ');
  return text;
}

std::string Quoted(std::string_view text) {
  std::string quoted = "\"";
  for (const char c : text) quoted.append(c == '"' ? 2 : 1, c);
  return quoted + "\"";
}

// The text as a cell. It gets quotes only if it begins with a quotation mark, and so would be read as a text in quotes.
std::string TextCell(std::string_view text) {
  const std::string cell = Without(",\r\n", std::string(text));
  return cell.starts_with('"') ? Quoted(cell) : cell;
}

std::string Cell(std::string_view text) { return TextCell(text) + ","; }
std::string Cell(double number) { return text_Fixed(number) + ","; }
std::string Cell(std::int32_t number) { return std::to_string(number) + ","; }

template <class... Values>
std::string Cells(const Values &...values) {
  return (... + Cell(values));
}

std::string LineOf(const ToolEntry &entry) {
  const CuttingTool &tool = Tool_Record(entry);
  const MillToolRecord *mill = entry.mill.get();
  std::string line = mill ? Cells(kMillWord, tool.name, WordOf(mill->shape, kShapes))
                          : Cells(kDrillWord, tool.name, WordOf(entry.drill->kind, kDrillKinds));
  line += Cells(entry.holder.diameter, entry.holder.length, tool.shankDiameter, 2 * tool.radius, tool.cornerRadius,
                tool.threadPitch, tool.taperAngle, tool.tipAngle);
  line += mill ? "0.0,0.0," : Cells(entry.drill->tipLength, entry.drill->tipDiameter);
  line +=
      Cells(tool.fluteLength, tool.totalLength, tool.toolNumber, tool.adjustRegister, tool.cutcomRegister, tool.zOffset,
            tool.direction == SpindleDirection::CounterClockwise ? "CCW" : "CW", tool.flutes, tool.material);
  line += mill && mill->inserts ? "YES,  " + Cell(mill->insertWidth) : "NO,  0.0,";
  line += Cell(WordOf(tool.coolant, kCoolants));
  if (!mill || mill->shape != Shape::UserDefined) return line + TextCell(tool.comment);
  return line + Cell(tool.comment + " ") + Without("\r\n", mill->profileFile);
}

// Reading.

// Whether more of a number stands behind what was read of it, as in "1/2", "1 1/2" and "1.234,5"; not in "6 mm" or
// "6 H7".
bool GoesOn(std::string_view rest) {
  const std::size_t digit = rest.find_first_of("0123456789");
  const std::string_view between = rest.substr(0, digit), sign = MStr_Trimmed(between);
  const bool joins =
      sign.empty() || sign == "/" || between == "." || between == "," || between == "'" || between == "-";
  return digit != rest.npos && joins;
}

// Whether a cell says that the tool has no such measure, which then counts as 0.
bool SaysNone(std::string_view text) {
  constexpr std::string_view kWords[] = {"", "-", "n/a", "none"};
  return std::ranges::any_of(kWords, [&](std::string_view word) { return MStr_EqualNoCase(text, word); });
}

// Removes what many write in front of a number: "R2", "D8.5", "M8", which is in millimetres, or the sign of a diameter,
// in code page 1252 or in UTF-8.
std::string_view WithoutSign(std::string_view column, std::string_view text) {
  constexpr std::string_view kRadius[] = {"R"};
  constexpr std::string_view kDiameter[] = {"M",    "Dia.",     "Dia",      "D",           "\xD8",
                                            "\xF8", "\xC3\x98", "\xC3\xB8", "\xE2\x8C\x80"};
  std::span<const std::string_view> signs;
  if (column == "Corner Radius") signs = kRadius;
  if (column.ends_with("Diameter")) signs = std::span(kDiameter).subspan(bs_IsMetric() ? 0 : 1);
  const auto isInFront = [&](std::string_view sign) { return MStr_EqualNoCase(text.substr(0, sign.size()), sign); };
  const auto sign = std::ranges::find_if(signs, isInFront);
  return sign == signs.end() ? text : text.substr(sign->size());
}

// Reads a number as people and spreadsheets write it: one comma is the point, and a unit may follow. None if no number
// stands there, or only a part of it can be read.
std::optional<double> NumberIn(std::string_view text) {
  std::string field(text);
  if (const std::size_t comma = field.find(','); comma < field.find('.')) field[comma] = '.';
  std::string_view rest = field;
  const std::optional<double> number = text_TakeDouble(rest);
  return GoesOn(rest) ? std::nullopt : number;
}

// Converts a text from UTF-8, in which spreadsheets save. A text that isn't UTF-8, or for which the code page lacks a
// character, stays as it is.
std::string AsCp1252(const std::string &text) {
  const std::string utf8 = anytext_ToUtf8(text), bytes = text_Utf8ToCp1252(utf8);
  return text_Cp1252ToUtf8(bytes) == utf8 ? bytes : text;
}

// The fields of a line, one after the other. Beyond its end they are empty.
class Fields {
 public:
  explicit Fields(std::string_view line) : rest(line) {}

  std::string Text() {
    column = MStr_TakeField(',', columns);
    ranOut = atEnd;
    std::string text;
    const std::size_t quotedBytes = TakeQuoted(text);
    atEnd = rest.find(',', quotedBytes) == rest.npos;
    if (quotedBytes == 0) return std::string(MStr_TakeField(',', rest));
    rest.remove_prefix(std::min(quotedBytes + 1, rest.size()));
    return text;
  }
  std::string Text(int bytesWithZero) { return AsCp1252(Text()).substr(0, bytesWithZero - 1); }
  double Real() {
    const std::string field = Text();
    return Checked(field, NumberIn(WithoutSign(column, MStr_Trimmed(field))));
  }
  // For a number that this tool doesn't have; anything may stand there.
  double Unused() {
    Text();
    return 0;
  }
  // Some write T12 or #12.
  int Whole() {
    const std::string field = Text();
    const auto isSign = [](char c) { return c == '#' || (MStr_Upper(c) >= 'A' && MStr_Upper(c) <= 'Z'); };
    std::optional<double> number = NumberIn({std::ranges::find_if_not(field, isSign), field.end()});
    if (number && std::abs(*number) > INT_MAX) number.reset();
    return static_cast<int>(Checked(field, number));
  }
  // Passes over columns that the file lacks: its lines have no fields for them.
  void SkipColumns(int count) {
    while (count-- > 0) MStr_TakeField(',', columns);
  }
  // A path may have commas, but those at its end only fill up the line.
  std::string Rest() {
    std::string text;
    if (TakeQuoted(text) == 0) text = rest.substr(0, rest.find_last_not_of(',') + 1);
    return text;
  }
  bool HasRunOut() const { return ranOut; }
  // The first column whose number could not be read, with what stands there.
  const std::optional<std::pair<std::string, std::string>> &BadNumber() const { return badNumber; }

 private:
  // Only the diameter may not be missing.
  double Checked(const std::string &field, std::optional<double> number) {
    const bool mayLack = column != "Diameter" && SaysNone(MStr_Trimmed(field));
    if (!number && !mayLack && !badNumber) badNumber = {std::string(column), field};
    return number.value_or(0);
  }

  // The bytes of a field in quotes, up to its comma. None where a text only begins with a mark.
  std::size_t TakeQuoted(std::string &text) const {
    if (!rest.starts_with('"')) return 0;
    for (std::size_t i = 1; i < rest.size(); ++i) {
      if (rest[i] != '"') {
        text += rest[i];
      } else if (i + 1 < rest.size() && rest[i + 1] == '"') {
        text += rest[i++];
      } else {
        return i + 1 == rest.size() || rest[i + 1] == ',' ? i + 1 : 0;
      }
    }
    return 0;
  }

  std::string_view rest, columns = kColumnNames, column;
  bool atEnd = false, ranOut = false;
  std::optional<std::pair<std::string, std::string>> badNumber;
};

struct ToolLine : DrillToolValues {
  Shape shape{};
  HolderSize holder{1.5, 1};
  bool inserts = false;
  double insertWidth = 0;
  std::string profileFile;
};

// Takes the type of a tool that is named as on the buttons of Create/Select Tool, such as "Dovetail Mill". Some people
// write this instead of the words of the library.
void TakeTypeOfButton(std::string_view text, ToolLine &tool) {
  for (const ToolType &type : ToolTypes()) {
    if (!SaysWord(text, type.label, Capitals::Ignored)) continue;
    if (type.IsMill()) {
      tool.shape = Shape{type.kind};
    } else {
      tool.kind = DrillToolKind{type.kind};
    }
  }
}

// False when a column is missing that every line must have.
bool ReadColumns(bool isMill, bool allColumns, Capitals capitals, Fields &fields, ToolLine &tool) {
  tool.name = fields.Text(kToolNameBytes);
  const std::string type = fields.Text();
  tool.shape = CodeOf(type, kShapes, capitals);
  tool.kind = CodeOf(type, kDrillKinds, capitals);
  if (capitals == Capitals::Ignored) TakeTypeOfButton(type, tool);
  if (allColumns) {
    for (double *size : {&tool.holder.diameter, &tool.holder.length, &tool.shankDiameter}) *size = fields.Real();
  } else {
    fields.SkipColumns(3);
  }
  tool.radius = fields.Real() / 2;
  for (double *size : {&tool.cornerRadius, &tool.threadPitch, &tool.taperAngle, &tool.tipAngle}) *size = fields.Real();
  if (allColumns) {
    for (double *size : {&tool.tipLength, &tool.tipDiameter}) *size = isMill ? fields.Unused() : fields.Real();
  } else {
    fields.SkipColumns(2);
  }
  for (double *size : {&tool.fluteLength, &tool.totalLength}) *size = fields.Real();
  for (std::int32_t *number : {&tool.toolNumber, &tool.adjustRegister, &tool.cutcomRegister}) *number = fields.Whole();
  tool.zOffset = fields.Real();
  const bool turnsLeft = SaysWord(fields.Text(), "CCW", capitals);
  tool.direction = turnsLeft ? SpindleDirection::CounterClockwise : SpindleDirection::Clockwise;
  tool.flutes = fields.Whole();
  tool.material = fields.Text(kToolMaterialBytes);
  tool.inserts = SaysWord(fields.Text(), "YES", capitals);
  tool.insertWidth = isMill && tool.inserts ? fields.Real() : fields.Unused();
  if (fields.HasRunOut()) return false;
  tool.coolant = CodeOf(fields.Text(), kCoolants, capitals);
  tool.comment = fields.Text(kToolCommentBytes);
  if (tool.shape == Shape::Ball && tool.cornerRadius == 0) tool.cornerRadius = tool.radius;
  if (tool.shape != Shape::UserDefined) return true;
  if (tool.comment.ends_with(' ')) tool.comment.pop_back();
  tool.profileFile = fields.Rest();
  return true;
}

// Copies the values that the builders of tools don't take.
void CopyOtherValues(const CuttingTool &from, CuttingTool &to) {
  to.flutes = from.flutes;
  to.material = from.material;
  to.toolNumber = from.toolNumber;
  to.adjustRegister = from.adjustRegister;
  to.cutcomRegister = from.cutcomRegister;
  to.zOffset = from.zOffset;
  to.coolant = from.coolant;
  to.comment = from.comment;
}

Owned<ToolEntry> MakeMill(const ToolLine &line, const ProfileReader &readProfile) {
  const Owned<Trace> profile = line.profileFile.empty() ? nullptr : readProfile(line.profileFile);
  MillToolSpec spec{.name = line.name,
                    .clockwise = line.direction == SpindleDirection::Clockwise,
                    .diameter = 2 * line.radius,
                    .cornerRadius = line.cornerRadius,
                    .fluteLength = line.fluteLength,
                    .totalLength = line.totalLength,
                    .taperAngle = line.taperAngle,
                    .inserts = line.inserts,
                    .insertWidth = line.inserts ? line.insertWidth : 0,
                    .shankDiameter = line.shankDiameter,
                    .threadPitch = line.threadPitch,
                    .profile = profile.get()};
  Owned<MillToolRecord> tool;
  const auto make = [&](Shape shape) {
    spec.shape = shape;
    return MTOOL_Create(spec, tool) == Status::Ok;
  };
  const bool isNamed = line.shape != Shape{};
  if ((isNamed || !make(Shape::Derive)) && !make(line.shape)) return nullptr;
  CopyOtherValues(line, *tool);
  tool->tipAngle = line.tipAngle;
  tool->profileFile = line.profileFile;
  return Tool_Create(std::move(tool), line.holder);
}

// The values from which the drill of a line is built. A special pitch makes it a reamer or a reverse boring tool. Our
// own lines have this pitch, but typed ones don't, so they get it here.
DrillToolSpec DrillSpecOf(const ToolLine &line) {
  DrillToolSpec spec = DTool_SpecOf({line});
  const bool isReverseBore = line.kind == DrillToolKind::ReverseBore;
  if (line.threadPitch != 0 || (!isReverseBore && line.kind != DrillToolKind::Reamer)) return spec;
  spec.threadPitch = isReverseBore ? kReverseBorePitch : kReamerPitch;
  spec.tipAngle = 0;
  return spec;
}

Owned<ToolEntry> MakeDrill(const ToolLine &line) {
  Owned<DrillToolRecord> tool;
  if (DTool_Create(DrillSpecOf(line), tool) != Status::Ok) return nullptr;
  CopyOtherValues(line, *tool);
  return Tool_Create(std::move(tool), line.holder);
}

Owned<ToolEntry> ReadTool(bool allColumns, Capitals capitals, std::string_view text, const ProfileReader &readProfile) {
  constexpr double kOldMillShank = 0.5;
  Fields fields(text);
  const bool isMill = fields.Text() == kMillWord;
  ToolLine line;
  if (isMill) line.shankDiameter = kOldMillShank;
  if (text.size() > kLongestLine || !ReadColumns(isMill, allColumns, capitals, fields, line)) return nullptr;
  if (fields.BadNumber()) {
    const auto &[column, number] = *fields.BadNumber();
    const std::vector facts{text_Cp1252ToUtf8(line.name), column, text_Cp1252ToUtf8(number)};
    if (capitals == Capitals::Matter) remarks_Add({0, "%1: the %2 \"%3\" is not a number.", facts});
    return nullptr;
  }
  // Nobody has typed that one, so it must not keep the tool off a wall.
  if (isMill && !allColumns) line.shankDiameter = std::min(line.shankDiameter, 2 * line.radius);
  return isMill ? MakeMill(line, readProfile) : MakeDrill(line);
}

// Reads the tool of a line with words in any capitals or, if that fails, only with exact words: a word in other
// capitals must not refuse a tool that is good without it, as "Yes" before "n/a" mm of insert.
Owned<ToolEntry> ReadTool(bool allColumns, std::string_view text, const ProfileReader &readProfile) {
  Owned<ToolEntry> tool = ReadTool(allColumns, Capitals::Ignored, text, readProfile);
  return tool ? std::move(tool) : ReadTool(allColumns, Capitals::Matter, text, readProfile);
}

bool IsToolLine(std::string_view line) {
  const std::string first = Fields(line).Text();
  return line.find(',') != line.npos && (first == kMillWord || first == kDrillWord);
}

// Some spreadsheets write semicolons or tabs in place of the commas.
bool IsToolLineWithoutCommas(std::string_view line) {
  std::string_view first = line.substr(0, line.find_first_of(";\t"));
  if (first.size() == line.size()) return false;
  if (first.starts_with('"') && first.ends_with('"')) first = first.substr(1, first.size() - 2);
  return first == kMillWord || first == kDrillWord;
}

}  // namespace

Status toollibrary_Write(OutputFile &file, const ToolList &tools) {
  file.WriteLine(std::string(kVersionWord) + " " + text_Fixed(version_GetCurrent()));
  file.WriteLine(kColumnNames);
  for (const ToolEntry &entry : tools) file.WriteLine(LineOf(entry));
  return file.status();
}

Status toollibrary_Read(InputFile &file, const ProfileReader &readProfile, ToolList &tools, int &faultyLines) {
  bool allColumns = false, lacksCommas = false;
  ToolList read;
  int faulty = 0;
  for (std::string_view line; !file.AtEnd();) {
    QX_TRY(file.ReadLine(line));
    if (IsToolLine(line)) {
      if (!bslist_Append(ReadTool(allColumns, line, readProfile), read)) ++faulty;
    } else if (const std::size_t place = line.find(kVersionWord); place != line.npos && !line.starts_with('#')) {
      line.remove_prefix(place + kVersionWord.size());
      allColumns = text_TakeDouble(line) == version_GetCurrent();
    } else {
      lacksCommas |= IsToolLineWithoutCommas(line);
    }
  }
  if (lacksCommas && read.empty()) remarks_Add({0, "The columns of a tool library must be separated by commas."});
  tools = std::move(read);
  faultyLines = faulty;
  return Status::Ok;
}
