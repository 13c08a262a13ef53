// What a slip of the finger or a flipped bit makes of a job: one of its numbers is far too large or too small, as 50000
// for 50.000. Whatever the engine makes of it, it stops within a second of Escape and takes less than 2 GB.
//
// The jobs are those of cases/*.txt and values.txt. QX_TRIALS multiplies them, and QX_PATIENCE has the seconds before
// the user gives up.
#include <filesystem>

#include "cfiles/strategies/job/MillJob.h"
#include "cfiles/strategies/job/Watch.h"
#include "cfiles/strategies/job/Words.h"
#include "cfiles/strategies/job/paragraphs.h"
#include "ppg/posting.h"
#include "support/Watchdog.h"
#include "support/check.h"
#include "support/files.h"
#include "support/heap.h"
#include "support/random.h"

namespace {

constexpr double kSecondsToStop = 20;  // one on a quiet machine, but many on a loaded one under the sanitizers
constexpr std::int64_t kBytesAllowed = std::int64_t(2) << 30;

double Setting(const char *name, double usual) {
  const char *value = std::getenv(name);
  return text_ParseDouble(value ? value : "").value_or(usual);
}

std::string Folder() { return SourcePath("tests/cfiles/strategies/cases"); }

std::vector<std::string> AllParagraphs() {
  std::vector<std::string> all = JobParagraphs(SourcePath("tests/cfiles/strategies/values.txt"));
  for (const auto &file : std::filesystem::directory_iterator(Folder())) {
    if (file.path().extension() == ".txt") std::ranges::copy(JobParagraphs(file.path()), std::back_inserter(all));
  }
  std::ranges::sort(all);
  return all;
}

// What the user types, or what comes from a file. The other solids are made by the tests, in steps of their own.
bool CanSlip(const std::string &line) {
  Words words(line);
  if (line.empty() || line.starts_with('#') || words.Take("operation")) return false;
  return !words.Take("solid") || words.Take("box") || words.Take("wedge");
}

std::vector<std::string> LinesOf(const std::string &paragraph, Random &random) {
  std::vector<std::string> jobs, lines;
  ExpandBraces(paragraph, &random, jobs);
  for (const std::string &line : Split(jobs[0], "\n")) {
    const bool isForTheTests =
        line.starts_with("trials") || line.starts_with("cancels") || line.starts_with("unplaced");
    if (!isForTheTests && line.find(" :") == line.npos) lines.push_back(line);
  }
  return lines;
}

// False when the line has no number.
bool Slip(std::string &line, Random &random) {
  std::vector<std::string> words = Split(line, " ");
  std::vector<std::string *> numbers;
  for (std::string &word : words) {
    if (text_ParseDouble(word)) numbers.push_back(&word);
  }
  if (numbers.empty() || !CanSlip(line)) return false;
  std::string &number = *numbers[random.Int(0, std::ssize(numbers) - 1)];
  const double factor =
      random.Chance(0.7) ? random.Magnitude(1e3, random.Chance() ? 1e6 : 1e20) : random.Magnitude(1e-9, 1e-2);
  number = text_Format("%.9g", *text_ParseDouble(number) * factor);
  line.clear();
  for (const std::string &word : words) line += word + " ";
  return true;
}

// Every second time the stock's: its maps and the ways down into it grow with it.
std::string &AnyLine(std::vector<std::string> &lines, Random &random) {
  const auto stock = std::ranges::find_if(lines, [](const std::string &line) { return line.starts_with("stock"); });
  return stock != lines.end() && random.Chance() ? *stock : lines[random.Int(0, std::ssize(lines) - 1)];
}

std::string SlippedJob(const std::vector<std::string> &paragraphs, Random &random) {
  std::vector<std::string> lines;
  do {
    lines = LinesOf(paragraphs[random.Int(0, std::ssize(paragraphs) - 1)], random);
  } while (!Slip(AnyLine(lines, random), random));
  std::string text;
  for (const std::string &line : lines) text += line + "\n";
  return text;
}

void ExpectStops(const std::string &text, MillJob &job) {
  const Watchdog watchdog(60, text);
  const HeapWatch heap(kBytesAllowed);
  const Watch watch = Watch::WithPatience(Setting("QX_PATIENCE", 0.2));
  ComputeJob(job);
  EXPECT_LT(watch.LongestSilence(), kSecondsToStop);
  EXPECT_LT(watch.SecondsSinceCancel(), kSecondsToStop);
  EXPECT_FALSE(heap.HitLimit());
}

TEST(Slips, AreStoppedByEscapeAndLeaveMemory) {
  const std::vector<std::string> paragraphs = AllParagraphs();
  Random random;
  for (int trial = Trials(100 * Setting("QX_TRIALS", 1)); trial > 0; --trial) {
    const std::string text = SlippedJob(paragraphs, random);
    SCOPED_TRACE("\n" + text);
    MillJob job;
    try {
      job = ReadJob(text, Folder());
    } catch (const std::runtime_error &) {
      continue;  // it can't be entered
    }
    ExpectStops(text, job);
  }
}

}  // namespace
