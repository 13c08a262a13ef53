// Every paragraph of cases/*.txt is a test: a `#` heading, a job (job/MillJob.h) and what must hold of it
// (judge/Verdict.h). Each is also cancelled at a poll, or with `cancels N` at so many all along, and generated again.
//
// `{a|b|c}` stands for each of these in turn, in all combinations. After `trials N` there are N runs, with choices at
// random and `{seed}` a new number for each run; QX_TRIALS multiplies them. Every second run is `placed`, unless the
// case says `unplaced`. A failure prints the job as it was run: `lab mill` takes that as it is.
#include <filesystem>
#include <set>

#include "cfiles/base/host/appsup.h"
#include "cfiles/strategies/job/Watch.h"
#include "cfiles/strategies/job/Words.h"
#include "cfiles/strategies/job/paragraphs.h"
#include "cfiles/strategies/judge/Verdict.h"
#include "ppg/posting.h"
#include "support/check.h"
#include "support/files.h"
#include "support/random.h"

namespace {

std::string Folder() { return SourcePath("tests/cfiles/strategies/cases"); }

struct Case {
  std::string name, text;
  int trials = 0, cancels = 1;
  bool placeable = true;
};

void PrintTo(const Case &example, std::ostream *out) { *out << example.name; }

Case CaseOf(const std::string &file, const std::string &paragraph) {
  Case example{file + NameOfParagraph(paragraph)};
  for (const std::string &line : Split(paragraph, "\n")) {
    Words words(line);
    if (words.Take("trials")) {
      example.trials = static_cast<int>(words.Number());
    } else if (words.Take("cancels")) {
      example.cancels = static_cast<int>(words.Number());
    } else if (words.Take("unplaced")) {
      example.placeable = false;
    } else {
      example.text += line + "\n";
    }
  }
  return example;
}

std::vector<Case> AllCases() {
  std::vector<Case> cases;
  for (const std::filesystem::path &path :
       std::set<std::filesystem::path>(std::filesystem::directory_iterator(Folder()), {})) {
    if (path.extension() != ".txt") continue;
    for (const std::string &paragraph : JobParagraphs(path)) {
      cases.push_back(CaseOf(path.stem(), paragraph));
      const auto sameName = [&](const Case &other) { return other.name == cases.back().name; };
      if (std::ranges::count_if(cases, sameName) > 1) cases.back().name += std::to_string(cases.size());
    }
  }
  return cases;
}

std::vector<std::string> JobsOf(const Case &example, Random &random) {
  const char *factor = std::getenv("QX_TRIALS");
  const int trials = Trials(example.trials * text_ParseInt(factor ? factor : "").value_or(1));
  std::vector<std::string> jobs;
  if (example.trials == 0) ExpandBraces(example.text, nullptr, jobs);
  while (example.trials > 0 && std::ssize(jobs) < std::max(trials, 1)) ExpandBraces(example.text, &random, jobs);
  if (!example.placeable) return jobs;
  if (jobs.size() == 1) jobs.push_back(jobs[0]);
  for (std::size_t i = 1; i < jobs.size(); i += 2) jobs[i] += "placed\n";
  return jobs;
}

void ExpectNoFaults(const MillJob &job) {
  const std::vector<Verdict> verdicts = Judge(job);
  for (std::size_t i = 0; i < verdicts.size(); ++i) {
    for (const std::string &fault : verdicts[i].faults) {
      ADD_FAILURE() << job.operations[i].kind->key << ": " << fault << "\n" << TextOf(verdicts[i].measures);
    }
  }
}

// Gives how often it polled.
long ComputeWatched(MillJob &job, Workpiece &workpiece) {
  const Watch watch;
  ComputeJob(job, workpiece);
  EXPECT_EQ(watch.Faults(), std::vector<std::string>{});
  if (workpiece.partProjection) {
    EXPECT_GT(watch.bars, 0);
  }
  return watch.polls;
}

void ExpectCancelLeavesNothing(long poll, const MillJob &job, Workpiece &workpiece) {
  SCOPED_TRACE("cancelled at poll " + std::to_string(poll));
  const Watch watch(poll);
  for (const JobOperation &operation : job.operations) {
    if (operation.isGiven || watch.polls >= poll) continue;
    Owned<ClsToolpath> toolpath;
    const Status status = operations_Compute(workpiece, *operation.record, toolpath);
    if (watch.polls < poll) continue;
    EXPECT_EQ(status, Status::Aborted);
    EXPECT_FALSE(toolpath);
  }
  EXPECT_EQ(watch.Faults(), std::vector<std::string>{});
  EXPECT_FALSE(appsup_IsBusy());
}

void ExpectRepeatable(int cancels, long polls, MillJob &job, Random &random) {
  const std::string first = ProgramText(job);
  Workpiece workpiece = WorkpieceOf(job);
  for (int i = 0; i < cancels && polls > 0; ++i) {
    ExpectCancelLeavesNothing(1 + long((i + random.Real(0, 1)) * polls / cancels), job, workpiece);
  }
  ComputeJob(job, workpiece);
  EXPECT_TRUE(ProgramText(job) == first) << "the second toolpath is another";
}

class Mill : public testing::TestWithParam<Case> {};

TEST_P(Mill, Case) {
  Random random;
  const std::vector<std::string> jobs = JobsOf(GetParam(), random);
  for (const std::string &text : jobs) {
    SCOPED_TRACE("\n" + text);
    MillJob job = ReadJob(text, Folder());
    Workpiece workpiece = WorkpieceOf(job);
    const long polls = ComputeWatched(job, workpiece);
    ExpectNoFaults(job);
    if (&text == &jobs.back()) ExpectRepeatable(GetParam().cancels, polls, job, random);
  }
}

INSTANTIATE_TEST_SUITE_P(, Mill, testing::ValuesIn(AllCases()), [](const auto &test) { return test.param.name; });

}  // namespace
