// Every tests/drive/*/*.txt is a test, run in an empty folder. These comments in it count; paths may begin with
// ${ROOT}:
//
//   # drive: OPTIONS SCRIPT ARGUMENTS   the command line, where it is more than the script
//   # before: PROGRAM ARGUMENTS         one of ours that prepares the folder, as `lab mill JOB part.qxp` does
//   # needs: PATH                       the script is skipped where that file is absent
//   # judge: NAME POST OPTIONS          the script has left a part NAME.qxp, its program NAME.nc and the simulated
//   stock
//                                       NAME.stl: `lab nc` with these options must find them good and alike. Opened,
//                                       generated and saved again, the part must go on to post the same bytes
//   # program: NAME OPTIONS             only that `lab nc` finds the program NAME.nc of the part NAME.qxp good; any
//                                       number of lines
//   # reuse: BASE PART POST OPTIONS     the knowledge base BASE.qkb of the script then makes a program for another
//                                       PART, without a display
//
// The scripts in help/ do what the pages of the help say, and take their pictures. QX_SHOTS=$PWD/docs keeps these
// there.
#include <filesystem>
#include <span>
#include <sstream>

#include "support/check.h"
#include "support/files.h"

namespace {

std::vector<std::string> Scripts() {
  std::vector<std::string> names;
  const std::filesystem::path root = SourcePath("tests/drive");
  for (const auto &entry : std::filesystem::recursive_directory_iterator(root)) {
    if (entry.path().extension() == ".txt") names.push_back(entry.path().lexically_relative(root).replace_extension());
  }
  std::ranges::sort(names);
  return names;
}

using Words = std::vector<std::string>;

// Of each line that begins with the key.
std::vector<Words> AllWordsAfter(const std::string &key, const std::string &script) {
  std::vector<Words> found;
  std::istringstream lines(script);
  for (std::string text; std::getline(lines, text);) {
    if (!text.starts_with(key)) continue;
    std::istringstream line(text.substr(key.size()));
    Words &words = found.emplace_back();
    for (std::string word; line >> word;)
      words.push_back(word.starts_with("${ROOT}/") ? SourcePath(word.substr(8)) : word);
  }
  return found;
}

Words WordsAfter(const std::string &key, const std::string &script) {
  const std::vector<Words> found = AllWordsAfter(key, script);
  return found.empty() ? Words() : found.front();
}

// A whole job takes minutes there, and once is enough.
#ifdef __SANITIZE_ADDRESS__
constexpr bool kOnceOnly = true;
#else
constexpr bool kOnceOnly = false;
#endif

using Options = std::span<const std::string>;

// Opens a part without a display, with the operations of a knowledge base unless that is empty, generates, posts and
// saves it under the name, and gives the program.
std::string RunBatch(const std::string &part, const std::string &base, const std::string &name,
                     const std::string &post) {
  std::string job = "[Job]\nPartFileName := " + part +
                    "\nGenerateAll := YES\nPostAll := YES\nPostProcessor := " + post +
                    "\nOutputFolder := .\nPostOutputFile := " + name + "\nSaveFileName := " + name + ".qxp\n";
  if (!base.empty()) job += "KnowledgeBaseName := " + base + "\n";
  const Outcome outcome = RunProgram({ProgramPath("quarrix"), "-i", WriteTempFile("work/job.txt", job)},
                                     {"QT_QPA_PLATFORM=offscreen", "XDG_CONFIG_HOME=" + TempPath("config")});
  EXPECT_EQ(outcome.exitCode, 0) << outcome.out << outcome.err;
  return ReadFile(TempPath("work/" + name + ".nc"));
}

void JudgeProgram(const std::string &name, Options options) {
  std::vector<std::string> command{"env", "-C",         TempPath("work"), ProgramPath("lab"),
                                   "nc",  name + ".nc", name + ".qxp"};
  command.insert(command.end(), options.begin(), options.end());
  const Outcome outcome = RunProgram(command);
  EXPECT_EQ(outcome.exitCode, 0) << outcome.out << outcome.err;
}

void JudgeJob(const std::string &name, const std::string &post, Options options) {
  std::vector<std::string> all{"simulated", name + ".stl"};
  all.insert(all.end(), options.begin(), options.end());
  JudgeProgram(name, all);
  if (kOnceOnly) return;
  RunBatch(name + ".qxp", "", "again", post);  // the first save rounds some values
  const std::string second = RunBatch("again.qxp", "", "again", post);
  EXPECT_TRUE(second == RunBatch("again.qxp", "", "again", post)) << "it posts other bytes every time";
}

void KeepPictures(const std::string &folder) {
  const char *kept = std::getenv("QX_SHOTS");
  if (!kept) return;
  for (const auto &entry : std::filesystem::directory_iterator(folder)) {
    if (entry.path().extension() != ".png") continue;
    std::filesystem::copy(entry.path(), kept, std::filesystem::copy_options::overwrite_existing);
  }
}

using Script = testing::TestWithParam<std::string>;

TEST_P(Script, Runs) {
  const std::string path = SourcePath("tests/drive/" + GetParam() + ".txt"), script = ReadFile(path);
  for (const std::string &needed : WordsAfter("# needs:", script)) {
    if (!std::filesystem::exists(needed)) GTEST_SKIP() << needed << " is absent";
  }
  const std::string folder = TempPath("work");
  std::filesystem::create_directory(folder);
  if (std::vector<std::string> before = WordsAfter("# before:", script); !before.empty()) {
    before.front() = ProgramPath(before.front());
    before.insert(before.begin(), {"env", "-C", folder});
    ASSERT_EQ(RunProgram(before).exitCode, 0);
  }
  std::vector<std::string> command{"env", "-C", folder, ProgramPath("drive"), "--strict"};
  std::ranges::copy(WordsAfter("# drive:", script), std::back_inserter(command));
  if (std::ranges::count(command, "SCRIPT") == 0) command.push_back("SCRIPT");
  std::ranges::replace(command, "SCRIPT", path);
  // Nothing is to come out of a real printer.
  const Outcome outcome =
      RunProgram(command, {"ROOT=" + SourcePath("."), "TMPDIR=" + TempPath(""), "CUPS_SERVER=" + TempPath("none")});
  EXPECT_EQ(outcome.exitCode, 0) << outcome.out << outcome.err;
  EXPECT_TRUE(outcome.out.ends_with("exit 0\n")) << outcome.out;
  if (HasFailure()) return;
  if (GetParam().starts_with("help/")) KeepPictures(folder);
  if (const auto words = WordsAfter("# judge:", script); !words.empty())
    JudgeJob(words.at(0), words.at(1), Options(words).subspan(2));
  for (const Words &words : AllWordsAfter("# program:", script)) JudgeProgram(words.at(0), Options(words).subspan(1));
  if (const auto words = WordsAfter("# reuse:", script); !words.empty() && !kOnceOnly) {
    RunBatch(words.at(1), words.at(0) + ".qkb", "other", words.at(2));
    JudgeProgram("other", Options(words).subspan(3));
  }
}

std::string NameOf(const testing::TestParamInfo<std::string> &info) {
  std::string name = info.param;
  std::ranges::replace_if(
      name, [](char character) { return !std::isalnum(character); }, '_');
  return name;
}

INSTANTIATE_TEST_SUITE_P(Drive, Script, testing::ValuesIn(Scripts()), NameOf);

}  // namespace
