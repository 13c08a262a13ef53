// The example job of ./run, from the curves to the machine.
#include "cfiles/machining/clsop.h"
#include "cfiles/strategies/judge/Verdict.h"
#include "ppg/posting.h"
#include "support/check.h"
#include "support/files.h"

namespace {

MillJob Nameplate() {
  MillJob job = ReadJobFile(SourcePath("examples/nameplate/job.txt"));
  EXPECT_FALSE(ComputeJob(job));
  return job;
}

// Each call starts from a fresh block with needles 0.5 apart, so two results for the same job can
// be compared index by index.
std::vector<Vec3> TopsAfter(const MillJob &job, const std::vector<Move> &moves) {
  Needles stock(job.stock->box, 0.5);
  CutAll(job, moves, stock);
  return stock.tops;
}

TEST(Nameplate, IsCutAsItWasDrawn) {
  const std::map<std::string_view, std::vector<std::string>> kChecks{
      {"Facing", {"shape face 0", "expect left <= tolerance", "cell 0.4"}},
      {"Pocketing", {"shape pocket -4", "expect left <= tolerance"}},
      {"HolePocketing", {"shape pocket -8.5", "expect left <= tolerance"}},
      {"Engraving", {"shape pocket -1", "expect left <= 0.05"}},
      {"Profiling", {"shape outside -8", "expect left <= tolerance"}}};
  MillJob job = Nameplate();
  for (JobOperation &operation : job.operations) {
    // Replaces the checks that came with the job file. Operations of a kind that is not listed
    // keep theirs.
    if (kChecks.contains(operation.kind->key)) operation.checks = kChecks.at(operation.kind->key);
  }
  // Comparing with an empty list, instead of asking whether it is empty, prints the faults on
  // failure.
  for (const Verdict &verdict : Judge(job)) EXPECT_EQ(verdict.faults, std::vector<std::string>());
}

TEST(Nameplate, ItsGCodeCutsTheSameShape) {
  constexpr double kSagitta = 0.002;
  MillJob job = Nameplate();
  const std::vector<Vec3> wanted = TopsAfter(job, MovesOf(job, kSagitta));
  for (const unsigned options : {0u, kAptHelixRecords | kAptSpiralRecords}) {
    // The options must be set before ProgramText writes the program. The first round uses none,
    // the second has helices and spirals as records of their own, and both must give the shape cut
    // directly from the toolpath.
    job.aptOptions = options;
    const Posted posted = Post(*ShippedPost("IsoMill-mm"), ProgramText(job));
    EXPECT_EQ(posted.errors, 0);
    const std::vector<Vec3> made = TopsAfter(job, MovesOf(RunNc(posted.nc, {}), kSagitta));
    // Rounding decides about a needle that stands on a wall.
    std::size_t others = 0;
    for (std::size_t i = 0; i < made.size(); ++i) others += std::abs(made[i].z - wanted[i].z) > 0.01;
    // One needle in 2000 may differ, so 20 of 40,000.
    EXPECT_LE(others, made.size() / 2000) << "options " << options;
  }
}

}  // namespace
