/*
 * Reads, checks, upgrades and writes definition files. Both directions follow the key tables: a
 * line is split into section, key and value, and a visitor chosen by the kind of key stores or
 * writes the member. Macros span several lines between a Start and an End line, so Reader takes
 * them from the file itself. Checking is a trial read into a definition that is thrown away.
 * Reading appends to macros and leaves unnamed keys alone, so the state of the target beforehand
 * matters.
 */
#include "ppg/ppgfile.h"

#include <cmath>
#include <iterator>

#include "cfiles/base/ErrorHook.h"
#include "cfiles/base/text/text.h"
#include "ppg/MStr.h"
#include "ppg/PostKeys.h"

namespace {

constexpr std::string_view kHeader = "//This file is Quarrix Post-Processor Macro File";
constexpr std::string_view kGeneratorNote = "Created by Post-Processor Generator";
constexpr std::string_view kStart = "Start", kEnd = "End";
// 16 << 20 is 16,777,216 bytes, or 16 MiB.
constexpr std::int64_t kLargestFile = 16 << 20;
constexpr int kBannerWidth = 254;
constexpr double kFirstVersionWithBlocks = 1.1;

std::string FullName(const PostSection &section, std::string_view key) {
  return std::string(section.name).append("_").append(key);
}

// For text that is empty or only line ends the search gives npos, and npos + 1 wraps to 0, so the
// result is empty.
std::string_view WithoutNewline(std::string_view text) { return text.substr(0, text.find_last_not_of("\r\n") + 1); }

// Writing

struct KeyWriter {
  std::string name;
  const PostDefinition &definition;
  OutputFile &file;

  void Value(std::string_view text) const { file.WriteLine((name + " = ").append(text)); }
  void operator()(const PostIntKey &key) const { Value(std::to_string(definition.*key.member)); }
  void operator()(const PostRealKey &key) const { Value(text_Fixed(definition.*key.member, key.decimals)); }
  void operator()(const PostTextKey &key) const { Value(definition.*key.member); }

  // An editor may hand over several lines as one.
  void operator()(const PostBlockKey &key) const {
    PostLines lines;
    // The final line end is taken off first, so that splitting does not turn it into an extra
    // empty line.
    for (const std::string &entry : definition.*key.member) MStr_SplitList(WithoutNewline(entry), '\n', lines);
    file.WriteLine(std::string(name).append(kStart));
    // Splitting at '\n' leaves the '\r' of a Windows line end in place; it is removed here.
    for (const std::string &line : lines) file.WriteLine(WithoutNewline(line));
    file.WriteLine(std::string(name).append(kEnd));
  }
};

void WriteSection(const PostSection &section, const PostDefinition &definition, OutputFile &file) {
  ppg_WriteBanner(section.title, '-', file);
  for (const PostKey &key : section.keys) {
    // A key without this test is written in every case.
    if (key.isWritten && !key.isWritten(definition)) continue;
    std::visit(KeyWriter{FullName(section, key.name), definition, file}, key.kind);
  }
}

void WriteGap(OutputFile &file) {
  file.WriteLine("");
  file.WriteLine("");
}

// Zero is what a newly created definition holds, so it means that no version was set.
bool HasVersion(const PostDefinition &definition) {
  return definition.INFORMATION_Version != 0 && !std::isnan(definition.INFORMATION_Version);
}

// Reading

// With a line break at its end, as the MStr routines want it.
Status ReadLine(InputFile &file, bool stripComment, std::string &line) {
  std::string_view text;
  QX_TRY(file.ReadLine(text));
  line.assign(text).push_back('\n');
  text = line;
  if (stripComment) MStr_CutComment(text);
  // Carries the cut over from the view to the string. This relies on the comment being cut from
  // the end, with the start of the view unmoved.
  line.resize(text.size());
  return Status::Ok;
}

// Stores the text after the '=' in the member of the key. A macro takes nothing from such a line,
// since its text stands between its Start and End lines.
struct ValueReader {
  std::string_view value;
  PostDefinition &definition;

  void operator()(const PostIntKey &key) const { definition.*key.member = MStr_LeadingInt(value); }
  void operator()(const PostRealKey &key) const { definition.*key.member = MStr_LeadingReal(value); }
  void operator()(const PostBlockKey &) const {}
  void operator()(const PostTextKey &key) const {
    const bool keepsBlanks = key.width == PostWidth::Format;
    // A Format text loses just the one blank that the writer puts after '=', so "  X" gives " X"
    // where other texts give "X". The test for empty keeps substr from starting past the end,
    // which would throw.
    const std::string_view text = keepsBlanks ? value.substr(!value.empty()) : MStr_SkipLeading(value, ' ');
    // The value of the width is also the greatest length in bytes; longer text is cut.
    definition.*key.member = text.substr(0, static_cast<std::size_t>(key.width));
  }
};

// The rotary macro has had three names, and any of their end lines closes it.
std::vector<std::string> EndMarkers(const PostSection &section, std::string_view block) {
  if (block == "LinearBlock" || block == "TableCode" || block == "HeadCode") {
    return {"GENERALMOTION_LinearBlockEnd", "TOOLAXIS_TableCodeEnd", "TOOLAXIS_HeadCodeEnd"};
  }
  return {FullName(section, block).append(kEnd)};
}

bool HasBlocks(const PostSection &section) {
  return std::ranges::any_of(section.keys,
                             [](const PostKey &k) { return std::holds_alternative<PostBlockKey>(k.kind); });
}

// Reads from the present position of the file, which it does not own. `met` gathers what was seen
// on the way, so that IsCutShort can judge the file afterwards.
class Reader {
 public:
  Reader(InputFile &source, bool strip, PostDefinition &target)
      : file(source), stripComments(strip), definition(target) {}

  Status ReadAll() {
    for (std::string line; !file.AtEnd();) {
      // Comments are always cut from key lines; stripComments decides only about the lines inside
      // macros.
      QX_TRY(ReadLine(file, true, line));
      std::string_view name, rest;
      MStr_SplitAt(line, '_', name, rest);
      if (const PostSection *section = ppg_FindSection(name)) QX_TRY(ReadKey(*section, rest));
    }
    return Status::Ok;
  }

  // Takes the line without its section name. For a Start line it goes on to read the file up to
  // the end of that macro.
  Status ReadKey(const PostSection &section, std::string_view rest) {
    std::string_view name, value;
    // A line without '=' can only be the Start line of a macro, so it is skipped in a section that
    // has none.
    if (MStr_SplitAt(rest, '=', name, value) < 0 && !HasBlocks(section)) return Status::Ok;
    MStr_FirstWord(name);
    met.key = true;
    // "RapidBlockStart" has 15 characters, and without the last 5 it names the key "RapidBlock". A
    // key with a plain value must not end in "Start", or it would be taken for a macro here.
    if (name.ends_with(kStart)) return ReadNamedBlock(section, name.substr(0, name.size() - kStart.size()));
    if (const PostKey *key = ppg_FindKey(section, name)) {
      std::visit(ValueReader{WithoutNewline(value), definition}, key->kind);
    }
    return Status::Ok;
  }

  struct {
    bool key = false, endCode = false, openBlock = false;
  } met;

 private:
  Status ReadNamedBlock(const PostSection &section, std::string_view name) {
    if (section.name == "CIRCLE" && name == "Block") return ReadArcBlockOfAllPlanes(section);
    const PostKey *key = ppg_FindKey(section, name);
    const PostBlockKey *block = key ? std::get_if<PostBlockKey>(&key->kind) : nullptr;
    // After an unknown macro name nothing is consumed; ReadAll goes through the lines that follow
    // as ordinary ones.
    return block ? ReadBlock(section, name, definition.*block->member) : Status::Ok;
  }

  // Only in old files.
  Status ReadArcBlockOfAllPlanes(const PostSection &section) {
    PostLines lines;
    QX_TRY(ReadBlock(section, "Block", lines));
    for (PostLines *plane : {&definition.CIRCLE_BlockXY, &definition.CIRCLE_BlockZX, &definition.CIRCLE_BlockYZ}) {
      for (const std::string &line : lines) array_Append(line, *plane);
    }
    return Status::Ok;
  }

  // Appends to what the list holds, so a macro that occurs twice in a file adds up.
  Status ReadBlock(const PostSection &section, std::string_view name, PostLines &lines) {
    const std::vector<std::string> markers = EndMarkers(section, name);
    // The end code is recognised by the address of the list being filled, not by name.
    met.endCode |= &lines == &definition.END_ProgramCode;
    std::string line;
    const auto closes = [&](const std::string &marker) {
      // Some sections need the whole line to equal the marker; in the others more text may follow
      // it.
      return section.blockEnd == PostBlockEnd::IsMarker ? line == marker : line.starts_with(marker);
    };
    while (!file.AtEnd()) {
      QX_TRY(ReadLine(file, stripComments, line));
      MStr_TrimNewline(line);
      if (std::ranges::any_of(markers, closes)) return Status::Ok;
      array_Append(line, lines);
    }
    // The file ended before the marker. The lines read so far are kept and the status stays Ok;
    // only this flag tells.
    met.openBlock = true;
    return Status::Ok;
  }

  InputFile &file;
  bool stripComments;
  PostDefinition &definition;
};

// Reads the two lines after the header: a rule and the title of a banner.
bool IsFromGenerator(InputFile &file) {
  std::string_view line;
  return file.ReadLine(line) == Status::Ok && file.ReadLine(line) == Status::Ok && MStr_Holds(line, kGeneratorNote);
}

bool IsCutShort(InputFile &file) {
  // Must run first, while the file still stands just behind the header that ppg_CheckFile read.
  // The trial read below then starts again from the top.
  const bool needsEndCode = IsFromGenerator(file);
  PostDefinition unused;
  Reader reader(file, true, unused);
  if (file.Seek(0) != Status::Ok || reader.ReadAll() != Status::Ok) return true;
  // The end code is demanded only of files with the generator's banner; others may do without it.
  return reader.met.openBlock || !reader.met.key || (needsEndCode && !reader.met.endCode);
}

// An upgrade leaves the version numbers alone, so an upgraded definition is still reported as old.
PostReadResult TestVersions(const PostDefinition &definition) {
  const bool oldMacros = definition.INFORMATION_MacroVersion < kPostMacroVersion;
  if (definition.INFORMATION_Version < kPostFileVersion) {
    return oldMacros ? PostReadResult::OldFileAndMacros : PostReadResult::OldFile;
  }
  return oldMacros ? PostReadResult::OldMacros : PostReadResult::Current;
}

// Upgrading

std::string ArcWords(int format) {
  const std::string centre = "[NEXT_I][NEXT_J][NEXT_K]", radius = "[NEXT_R]";
  // Any format other than the first two gives the radius alone.
  return format == kCenterAndRadius ? centre + radius : format == kCenterOnly ? centre : radius;
}

}  // namespace

bool ppg_CanOpenFile(const std::string &path) { return InputFile().Open(path) == Status::Ok; }

PostFileCheck ppg_CheckFile(const std::string &path) {
  InputFile file;
  if (file.Open(path) != Status::Ok) return {};
  std::string_view first;
  // The size is tested before the first line is read, and the trial read follows only if the
  // header is right.
  const bool good = file.Size() <= kLargestFile && file.ReadLine(first) == Status::Ok && first.starts_with(kHeader);
  return {.notFound = false, .notReadable = false, .badHeader = !good, .cutShort = good && IsCutShort(file)};
}

PostReadResult ppg_ReadDefinition(const std::string &path, bool stripComments, PostDefinition &definition) {
  InputFile file;
  if (ErrorHook(file.Open(path)) != Status::Ok) return PostReadResult::CannotRead;
  return ppg_ReadDefinition(file, stripComments, definition);
}

PostReadResult ppg_ReadDefinition(InputFile &file, bool stripComments, PostDefinition &definition) {
  // Needed because macros are appended to; without it a second read would double them. Other
  // values stay, so the caller sets defaults beforehand.
  ppg_ClearBlocks(definition);
  if (ErrorHook(Reader(file, stripComments, definition).ReadAll()) != Status::Ok) return PostReadResult::CannotRead;
  // A new definition has version 0, so a file that names no version is upgraded as well.
  if (definition.INFORMATION_Version < kFirstVersionWithBlocks) ppg_UpgradeOldDefinition(definition);
  return TestVersions(definition);
}

// `rest` is the line behind "CYCLES_"; the remaining lines of a macro come from `file`.
Status ppg_ReadCycles(std::string_view rest, bool stripComments, PostDefinition &definition, InputFile &file) {
  return ErrorHook(Reader(file, stripComments, definition).ReadKey(*ppg_FindSection("CYCLES"), rest));
}

// Order 2 is "YXZ" and gives "[NEXT_Y][NEXT_X][NEXT_Z]"; an order outside 0 to 5 gives no words.
std::string ppg_AxisWords(int order) {
  constexpr std::string_view kOrders[] = {"XYZ", "XZY", "YXZ", "YZX", "ZXY", "ZYX"};
  std::string words;
  if (order < 0 || order >= std::ssize(kOrders)) return words;
  for (const char axis : kOrders[order]) words += text_Format("[NEXT_%c]", axis);
  return words;
}

// Builds the macros from the separate settings of old files. The linear block is replaced, but arc
// and rapid lines are appended, so a second call would add them again.
void ppg_UpgradeOldDefinition(PostDefinition &definition) {
  const std::string move = "[G_CODE]" + ppg_AxisWords(definition.MOTION_Order);
  definition.MOTION_LinearBlock = definition.MOTION_BlockPrefix + move + definition.MOTION_BlockPostfix;
  for (PostLines *plane : {&definition.CIRCLE_BlockXY, &definition.CIRCLE_BlockZX, &definition.CIRCLE_BlockYZ}) {
    array_Append("[CIR_PLANE]", *plane);
    array_Append(move + ArcWords(definition.CIRCLE_Format), *plane);
  }
  // The rapid move is two lines, first Z, then X and Y. A modal G-code carries over to the second
  // line; otherwise it has to be repeated there.
  const std::string codeAgain = definition.GENERAL_ModalGCode ? "" : "[G_CODE]";
  array_Append("[G_CODE][NEXT_Z]", definition.MOTION_RapidBlock);
  array_Append(codeAgain + "[NEXT_X][NEXT_Y]", definition.MOTION_RapidBlock);
}

// Gives a new definition the version without which ppg_WriteDefinition refuses it.
void ppg_SetCurrentVersions(PostDefinition &definition) {
  definition.INFORMATION_Version = kPostFileVersion;
  definition.INFORMATION_MacroVersion = kPostMacroVersion;
}

Status ppg_WriteDefinition(const std::string &path, const PostDefinition &definition) {
  OutputFile text;
  // The whole text is made in memory first, so an error here leaves the file at `path` untouched.
  QX_TRY(ppg_WriteDefinition(text, definition));
  return ErrorHook(file_Write(path, text.Bytes()));
}

Status ppg_WriteDefinition(OutputFile &file, const PostDefinition &definition) {
  if (!HasVersion(definition)) return ErrorHook(Status::BadArgument);
  file.WriteLine(kHeader);
  // Has to follow the header directly, since IsFromGenerator expects the title in the third line
  // of the file.
  ppg_WriteBanner(kGeneratorNote, '*', file);
  WriteGap(file);
  for (const PostSection &section : ppg_Sections()) {
    WriteSection(section, definition, file);
    WriteGap(file);
  }
  // The results of the single writes are not looked at; the status of the file is asked once at
  // the end.
  return ErrorHook(file.status());
}

void ppg_WriteBanner(std::string_view title, char fill, OutputFile &file) {
  const std::string rule = "//" + std::string(kBannerWidth, fill);
  file.WriteLine(rule);
  file.WriteLine(std::string("// ").append(title));
  file.WriteLine(rule);
}

// Writes the section with its banner but without the file header, so the result alone would not
// pass ppg_CheckFile.
void ppg_WriteCycles(OutputFile &file, const PostDefinition &definition) {
  WriteSection(*ppg_FindSection("CYCLES"), definition, file);
}
