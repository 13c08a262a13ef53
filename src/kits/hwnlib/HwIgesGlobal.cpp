#include "cfiles/base/files/InputFile.h"
#include "cfiles/base/text/MStr.h"
#include "cfiles/base/text/text.h"
#include "kits/hwnlib/HwNlib.h"

namespace {

// A line has 72 columns of data, then the letter of its section and its number.
constexpr std::size_t kDataColumns = 72, kLineColumns = 80;
constexpr std::size_t kLastField = 23;

char SectionOf(std::string_view line) { return line.size() > kDataColumns ? line[kDataColumns] : ' '; }

// Takes a line off `rest`, which is filled from the file when it runs out. Lines go by their length, since some files
// have no line ends.
Status TakeLine(InputFile &file, std::string_view &rest, std::string_view &line) {
  if (rest.size() <= kDataColumns) QX_TRY(file.ReadLine(rest));
  line = rest.substr(0, kLineColumns);
  rest.remove_prefix(line.size());
  return Status::Ok;
}

Status ReadGlobalText(InputFile &file, std::string &text) {
  std::string_view rest, line;
  if (TakeLine(file, rest, line) != Status::Ok) return Status::LoadFailed;
  if (SectionOf(line) != 'S') return Status::BadFileFormat;
  while (SectionOf(line) != 'T') {
    if (TakeLine(file, rest, line) != Status::Ok) return Status::LoadFailed;
    if (SectionOf(line) == 'G') text += line.substr(0, kDataColumns);
  }
  return Status::Ok;
}

// A text stands as its length, an H and its characters, which may be delimiters.
std::optional<std::string_view> TakeText(std::string_view &rest) {
  std::string_view after = rest;
  const std::optional<int> length = text_TakeInt(after);
  if (!length || *length < 0 || !after.starts_with('H')) return std::nullopt;
  const std::string_view text = after.substr(1, *length);
  rest = after.substr(1 + text.size());
  return text;
}

// Numbered from 1, as the standard does. The first two name the delimiters.
std::vector<std::string> FieldsOf(std::string_view rest) {
  std::string delimiters = ",;";
  std::vector<std::string> fields(1);
  while (fields.size() <= kLastField && !rest.empty()) {
    const std::optional<std::string_view> text = TakeText(rest);
    if (text && text->size() == 1 && fields.size() <= delimiters.size()) delimiters[fields.size() - 1] = text->front();
    const std::size_t end = rest.find_first_of(delimiters);
    fields.emplace_back(text.value_or(MStr_Trimmed(rest.substr(0, end))));
    rest = end == rest.npos || rest[end] != delimiters[0] ? "" : rest.substr(end + 1);
  }
  fields.resize(kLastField + 1);
  return fields;
}

void TakeNumber(std::string field, double &number) {
  std::ranges::replace(field, 'D', 'E');
  number = text_ParseDouble(field).value_or(number);
}

void TakeNumber(std::string_view field, std::int32_t &number) { number = text_TakeInt(field).value_or(number); }

}  // namespace

Status HwIgesReadGlobal(const std::string &path, HwIgesGlobalSection &section) {
  if (path.empty()) return kHwBadPath;
  InputFile file;
  std::string text;
  QX_TRY(file.Open(path));
  QX_TRY(ReadGlobalText(file, text));
  const std::vector<std::string> field = FieldsOf(text);
  section = {.product = field[3],
             .fileName = field[4],
             .system = field[5],
             .preprocessor = field[6],
             .date = field[18],
             .author = field[21],
             .organization = field[22],
             .unitName = field[15]};
  TakeNumber(field[13], section.modelScale);
  TakeNumber(field[14], section.unitFlag);
  TakeNumber(field[19], section.resolution);
  TakeNumber(field[20], section.largestCoordinate);
  TakeNumber(field[23], section.versionFlag);
  return Status::Ok;
}
