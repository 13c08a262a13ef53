/*
 * Runs lab verbs end to end and compares what they write with what the posting code makes of the
 * same input. Post definitions must survive a rewrite, and CL text from the drill, mill and cl
 * verbs is posted to NC. The last test posts random CL programs and reads the NC back with the
 * G-code reader; MotionsOf turns that toolpath into the Motion type that RunNc yields, so that
 * Follows can walk both lists side by side. The helpers that run a verb write to a fixed temporary
 * name, which the next call overwrites.
 */
#include <sstream>

#include "cfiles/machining/GCode.h"
#include "cfiles/toolpath/clscircle.h"
#include "lab/RunLab.h"
#include "ppg/Follower.h"
#include "ppg/MStr.h"
#include "ppg/NcMachine.h"
#include "ppg/posting.h"
#include "ppg/randomcl.h"
#include "support/check.h"
#include "support/files.h"

namespace {

// Leaves out.spm behind, which UpgradesOnce feeds back in as its next input.
std::string Rewritten(const std::string &path) {
  EXPECT_EQ(RunLab("spm", {path, TempPath("out.spm")}).exitCode, 0);
  return ReadFile(TempPath("out.spm"));
}

TEST(LabSpm, TheShippedPostsComeBackByteForByte) {
  for (const char *post : kShippedPosts) EXPECT_EQ(Rewritten(ShippedPostPath(post)), ReadFile(ShippedPostPath(post)));
}

TEST(LabSpm, UpgradesOnce) {
  const std::string old = "//This file is Quarrix Post-Processor Macro File\nINFORMATION_Version = 1.000\n";
  const std::string once = Rewritten(WriteTempFile("old.spm", old));
  // The old text has bare line feeds, so the carriage return shows that the line was written anew.
  EXPECT_NE(once.find("INFORMATION_Version = 3.000\r\n"), once.npos);
  EXPECT_EQ(Rewritten(TempPath("out.spm")), once);
  EXPECT_EQ(RunLab("spm", {WriteTempFile("no.spm", "text"), TempPath("out.spm")}).exitCode, 1);
}

TEST(LabDrill, ItsClTextPostsToTheSameHoles) {
  ASSERT_EQ(RunLab("drill", {SourcePath("examples/holes.mrg"), "7", TempPath("a.cls")}).exitCode, 0);
  const std::string cl = ReadFile(TempPath("a.cls"));
  std::vector<Motion> made = RunNc(Post(*ShippedPost("IsoMill-mm"), cl).nc, {}), wanted = RunCl(cl, true);
  // With everything but the holes dropped, the index i below pairs the same hole in both lists.
  for (auto *motions : {&made, &wanted})
    std::erase_if(*motions, [](const Motion &m) { return m.kind != Motion::Hole; });
  // Without this, two empty lists would pass.
  ASSERT_GT(made.size(), 1u);
  ASSERT_EQ(made.size(), wanted.size());
  for (std::size_t i = 0; i < made.size(); ++i) {
    EXPECT_EQ(made[i].cycle, wanted[i].cycle);
    EXPECT_TRUE(IsNear({made[i].end.x, made[i].end.y, made[i].bottom},
                       {wanted[i].end.x, wanted[i].end.y, wanted[i].bottom}, 0.001));
  }
}

// The example comes first, then the verb's own words, then the output, in the order the verbs take
// them. The text is returned and not the path, because the next call overwrites a.cls.
std::string ClOf(const std::string &verb, const std::string &example, const std::vector<std::string> &more = {}) {
  std::vector<std::string> words{SourcePath("examples/" + example)};
  words.insert(words.end(), more.begin(), more.end());
  words.push_back(TempPath("a.cls"));
  const Outcome outcome = RunLab(verb, words);
  EXPECT_EQ(outcome.exitCode, 0) << outcome.err;
  return ReadFile(TempPath("a.cls"));
}

TEST(OwnPosts, WriteEveryExample) {
  const std::string programs[] = {ClOf("mill", "mould/job.txt"), ClOf("mill", "nameplate/job.txt"),
                                  ClOf("drill", "holes.mrg", {"7"}), "LOADTL/1\n" + ClOf("cl", "bracket.nc")};
  for (const char *post : kOwnPosts) {
    const OwnPost setup(post);
    for (const std::string &cl : programs) EXPECT_TRUE(CutsAsAsked(setup, cl)) << post;
  }
  EXPECT_TRUE(TurnsAsAsked(OwnPost("a-axis"), ClOf("mill", "shaft.txt"), {}));
}

// The cuts of a toolpath; a rapid one has the feed 0. Of an arc `centre` is the point half-way along it.
std::vector<Motion> MotionsOf(const ClsToolpath &toolpath) {
  std::vector<Motion> motions;
  ClsMoveFinder finder;
  double feed = 0;
  for (const ClsRecord &record : toolpath.records) {
    // The feed is modal: a feed of 300, a move, a rapid and another move give motions with the
    // feeds 300 and 0. It stays 0 until the next feed record.
    if (record.kind == ClsKind::Rapid) feed = 0;
    if (record.kind == ClsKind::Feedrate) feed = record.feedrate().value;
    const std::optional<ClsMove> move = finder.Take(record);
    if (!move) continue;
    Motion &motion = motions.emplace_back(Motion{.end = record.position(), .state = {.feed = feed}});
    if (!move->arc) continue;
    motion.kind = Motion::Curve;
    EXPECT_OK(cls_ArcMidPoint(toolpath, *move->arc, motion.centre));
  }
  return motions;
}

// Feeds must match exactly, places within a tolerance. For an arc the points half-way along are
// compared, which also tells it from the arc that completes the circle between the same ends, as
// that one's middle lies across the circle.
bool IsSame(const Motion &read, const Motion &made) {
  if (read.kind != made.kind || read.state.feed != made.state.feed || !IsNear(read.end, made.end)) return false;
  return made.kind == Motion::Line || IsNear(read.centre, made.PointAt(made.sweep / 2), 0.002);
}

// The reader may only add moves that stand still, and rapids at the greatest height, for the way to a tool change.
testing::AssertionResult Follows(const std::vector<Motion> &read, const std::vector<Motion> &made) {
  // The first of the made motions that has not been found yet; they must turn up in their order.
  auto next = made.begin();
  double highest = -INFINITY;
  for (auto motion = read.begin(); motion != read.end(); ++motion) {
    // Counts the current move too, so a rapid that climbs to a new height passes. After heights of
    // 5 and 20, an unmatched rapid at 12 is a stray.
    highest = std::max(highest, motion->end.z);
    const bool stands = motion != read.begin() && motion->kind == Motion::Line && motion[-1].end == motion->end;
    // The match is tried first, so that a standing move which the machine made as well uses up its
    // entry.
    if (next != made.end() && IsSame(*motion, *next)) {
      ++next;
    } else if (!stands && (motion->state.feed > 0 || motion->end.z < highest)) {
      return testing::AssertionFailure() << "a stray move before " << (next == made.end() ? "the end" : next->source);
    }
  }
  return next == made.end() ? testing::AssertionSuccess() : testing::AssertionFailure() << "lost: " << next->source;
}

// The reader refuses programs that cut with several.
std::string WithOneTool(const std::string &cl) {
  std::istringstream lines(cl);
  std::string kept = "LOADTL/1\n";
  for (std::string line; std::getline(lines, line);) {
    // getline drops the line feed, so it is put back here.
    if (!line.starts_with("LOADTL")) kept += line + "\n";
  }
  return kept;
}

// That the test machine follows the CL program is the post's own test.
TEST(ShippedPosts, TheirLinesAndArcsReadBackAsTheMachineRunsThem) {
  Random random;
  for (const char *post : kShippedPosts) {
    const Owned<PostDefinition> definition = ShippedPost(post);
    // The reader and the test machine get the same unit, or their lengths would differ by a
    // factor.
    const bool metric = definition->GENERAL_Units != 0;
    for (int trial = 0; trial < Trials(60);) {
      const std::string cl = WithOneTool(RandomClProgram(random));
      if (MStr_Holds(cl, "CYCLE")) continue;
      // Stands after the check for cycles, so that a program thrown away is not counted as a
      // trial.
      ++trial;
      const std::string nc = Post(*definition, cl).nc;
      Owned<ClsToolpath> read;
      ASSERT_OK(GCode_ReadForeignFile(WriteTempFile("a.nc", nc), {.metric = metric}, read)) << nc;
      ASSERT_TRUE(Follows(MotionsOf(*read), RunNc(nc, {.metric = metric}))) << nc;
    }
  }
}

}  // namespace
