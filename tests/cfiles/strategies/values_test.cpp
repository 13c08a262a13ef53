// Every value that the sheets of the operations offer changes the toolpath as its label says.
//
// A paragraph of values.txt is a job with rows below it; `{a|b}` stands for each of these in turn. A row is
//
//   LABEL : STATEMENTS FOR BOTH RUNS : STATEMENTS FOR THE SECOND : WHAT THEY DO
//
// with `;` between statements and between effects. An effect is the name of a measure (judge/Course.h, else
// judge/Verdict.h) and `up`, `down`, `by DIFFERENCE`, `= VALUE`, `<= VALUE` or `>= VALUE`;
// or `writes TEXT`, which only the second program has; or it is `nothing`.
#include "cfiles/strategies/job/Words.h"
#include "cfiles/strategies/job/paragraphs.h"
#include "cfiles/strategies/judge/Course.h"
#include "cfiles/strategies/judge/Radial.h"
#include "cfiles/strategies/judge/Verdict.h"
#include "ppg/posting.h"
#include "support/check.h"
#include "support/files.h"

namespace {

class Outcome {
 public:
  explicit Outcome(std::string text) {
    std::ranges::replace(text, ';', '\n');
    job = ReadJob(text, SourcePath("tests/cfiles/strategies/cases"));
    // By its feed a way out is told from a cut, and faster than that it never is.
    for (JobOperation &operation : job.operations) {
      if (std::optional<MopFeedsSpeeds> &feeds = operation.record->feeds) feeds->retractFeed = 0.75 * feeds->cutFeed;
    }
    if (const JobOperation *failed = ComputeJob(job)) Words::Fail(std::string(status_Message(failed->status).text));
    if (!mop_IsFourthAxis(*job.operations.back().record)) measures = MeasureCourse(job);
  }

  double operator[](const std::string &name) {
    if (!measures.contains(name)) measures.merge(Judge(job).back().measures);
    if (!measures.contains(name)) Words::Fail("nothing measures \"" + name + "\" here");
    return measures[name].value;
  }

  std::string Text() const { return ProgramText(job); }

 private:
  MillJob job;
  Measures measures;
};

bool Has(const std::string &program, const std::string &text) { return program.find(text) != std::string::npos; }

bool Holds(Words words, double before, double after) {
  const double noise = 1e-3 * std::abs(before) + 1e-4;
  if (words.Take("up")) return after > before + noise;
  if (words.Take("down")) return after < before - noise;
  if (words.Take("<=")) return after <= words.Number();
  if (words.Take(">=")) return after >= words.Number();
  if (words.Take("by")) {
    after -= before;
  } else if (!words.Take("=")) {
    Words::Fail("there is no relation \"" + words.Word() + "\"");
  }
  const double expected = words.Number();
  return std::abs(after - expected) <= 0.01 * std::abs(expected) + 1e-3;
}

void ExpectEffects(const std::string &effects, Outcome &before, Outcome &after) {
  const bool doesNothing = MStr_Trimmed(effects) == "nothing";
  EXPECT_EQ(before.Text() == after.Text(), doesNothing);
  if (doesNothing) return;
  for (const std::string &effect : Split(effects, ";")) {
    Words words(effect);
    const std::string name = words.Word();
    if (name == "writes") {
      const std::string text = words.Rest();
      EXPECT_TRUE(!Has(before.Text(), text) && Has(after.Text(), text)) << effect;
      continue;
    }
    EXPECT_TRUE(Holds(words, before[name], after[name]))
        << effect << ": from " << before[name] << " to " << after[name];
  }
}

void TryRows(const std::string &paragraph) {
  std::string job;
  std::map<std::string, Outcome> firstRuns;
  for (const std::string &line : Split(paragraph, "\n")) {
    const std::vector<std::string> row = Split(line, " :");
    if (row.size() == 1) job += line + ";";
    if (row.size() == 1) continue;
    SCOPED_TRACE(job + "\n" + line);
    ASSERT_EQ(row.size(), 4u);
    try {
      Outcome after(job + row[1] + ";" + row[2]);
      ExpectEffects(row[3], firstRuns.try_emplace(job + row[1], job + row[1]).first->second, after);
    } catch (const std::runtime_error &failure) {
      ADD_FAILURE() << failure.what();
    }
  }
}

class Values : public testing::TestWithParam<int> {
 public:
  static const std::vector<std::string> &Paragraphs() {
    static const std::vector<std::string> all = JobParagraphs(SourcePath("tests/cfiles/strategies/values.txt"));
    return all;
  }
};

TEST_P(Values, DoAsLabelled) {
  std::vector<std::string> variants;
  ExpandBraces(Paragraphs()[GetParam()], nullptr, variants);
  for (const std::string &variant : variants) TryRows(variant);
}

INSTANTIATE_TEST_SUITE_P(, Values, testing::Range(0, int(Values::Paragraphs().size())),
                         [](const auto &test) { return NameOfParagraph(Values::Paragraphs()[test.param]); });

}  // namespace
