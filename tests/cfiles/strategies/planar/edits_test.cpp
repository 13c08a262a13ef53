// Toolpaths that are edited at random, then posted, read back and cut.
#include <set>

#include "cfiles/passes/links/pathoutput.h"
#include "cfiles/strategies/judge/Cutting.h"
#include "cfiles/toolpath/clscircle.h"
#include "cfiles/toolpath/clsquery.h"
#include "cfiles/toolpath/edit/clscopies.h"
#include "cfiles/toolpath/edit/clsreverse.h"
#include "ppg/posting.h"
#include "support/check.h"

namespace {

// ExpectAsBefore tells cuts from other level feed moves by comparing with kCutFeed exactly, so it
// has to equal the cutFeed that Plate writes into the job.
constexpr double kClearance = 10, kCutFeed = 400, kHair = 0.002;

// Only cuts have a feed of their own.
MillJob Plate(const std::string &operation) {
  // The stock reaches 10 beyond the 60 by 30 area on every side and has its top at z 0, so a
  // needle out there that was never touched still ends at exactly 0, which ExpectSound relies on.
  MillJob job = ReadJob("stock box -10 -10 -20 70 40 0\n" + operation +
                        "\nfeeds plungeFeed 120\nfeeds approachFeed 120\nfeeds engageFeed 120\nfeeds cutFeed 400\n"
                        "feeds retractFeed 120\nfeeds departureFeed 120\n");
  EXPECT_FALSE(ComputeJob(job));
  return job;
}

// Picked anywhere on the moves, but for arcs.
ClsPickRing RandomPiece(Random &random, ClsToolpath &toolpath) {
  std::vector<ClsMove> moves;
  for (ClsRecord &record : toolpath.records) {
    // Records for which no target is found are left out, since the interpolation below needs both
    // ends of a move.
    if (record.IsPosition() && cls_MoveFrom(toolpath, record).to) moves.push_back(cls_MoveFrom(toolpath, record));
  }
  ClsPickRing picks;
  if (moves.empty()) return picks;
  // The whole part of a place selects the move and the fraction the spot along it. With 8 moves, a
  // start of 2.25 lies a quarter along the third move, and the second pick falls between there and
  // 8, so the picks come in the order of the toolpath.
  const double count = static_cast<double>(moves.size()), start = random.Real(0, count);
  for (const double place : {start, random.Real(start, count)}) {
    // A place equal to the count would index one past the end, so it is held to the last move.
    const ClsMove &move = moves[std::min(moves.size() - 1, static_cast<std::size_t>(place))];
    // On an arc the pick falls back to its start, because Lerp would give a point on the chord and
    // not on the arc.
    const double along = move.arc ? 0 : place - std::floor(place);
    cls_AppendPickEntry(*move.from, Lerp(move.from->position(), move.to->position(), along), picks);
  }
  return picks;
}

// Holes are removed whole. Other toolpaths first get split points at the picks, and only then are
// they relinked, so that the cut can begin and end in the middle of a move.
void CutOut(ClsPickRing &picks, MopRecord &operation) {
  if (operation.hole) return void(cls_CutHoles(picks, *operation.toolpath));
  bool changed = false;
  cls_InsertSplitPoints(picks, *operation.toolpath);
  EXPECT_OK(passlink_RelinkToolpath(operation.strategy->entryExit, kClearance, picks, *operation.toolpath, changed));
}

// Without holes, isolating is the same as cutting out with the pick ends toggled. If they can't be
// toggled, the toolpath stays as it is.
void Isolate(ClsPickRing &picks, MopRecord &operation) {
  if (operation.hole) return cls_IsolateMotions(*operation.toolpath, picks);
  if (cls_TogglePickEnds(*operation.toolpath, picks) == Status::Ok) CutOut(picks, operation);
}

// Makes one random change in place and returns its name for the trace. The name is empty if no
// move is left to pick on, as after edits that removed everything.
std::string Edit(Random &random, MopRecord &operation) {
  ClsToolpath &toolpath = *operation.toolpath;
  ClsPickRing picks = RandomPiece(random, toolpath);
  if (picks.empty()) return "";
  // The editor asks before it reverses what would go down at rapid, as these profiles and pockets would.
  switch (random.Int(operation.hole ? 0 : 1, 3)) {
    case 0: return cls_ReverseToolpath(toolpath), "reverse ";
    case 1: return CutOut(picks, operation), "cut ";
    case 2: return Isolate(picks, operation), "isolate ";
    // A lowered motion no longer lies on its former way, so ExpectAsBefore compares it only where
    // it lands on some other way of the unedited program.
    default: EXPECT_OK(cls_CopyAlongVector(0, {0, 0, -1}, toolpath)); return "lower ";
  }
}

// Takes the job through program text, G-code and the simulated control, so that the tests compare
// what a machine would do and not what the records say.
std::vector<Motion> PostedMotions(const MillJob &job) {
  const Posted posted = Post(*ShippedPost("IsoMill-mm"), ProgramText(job));
  EXPECT_EQ(posted.errors, 0);
  return RunNc(posted.nc, {});
}

bool IsLevelLine(const Motion &motion) {
  return motion.kind == Motion::Line && motion.state.feed > 0 && std::abs(motion.start.z - motion.end.z) < kHair &&
         DistanceXY(motion.start, motion.end) > 0.1;
}

bool LiesOn(const Vec3 &point, const Motion &way) { return Stretch{way.start, way.end}.DistanceTo(point) < kHair; }

// A wall is touched with compensation on, and each way keeps its feed.
void ExpectAsBefore(const std::vector<Motion> &before, const Motion &motion, bool mayLackCompensation) {
  // Collects the feeds of all former level lines that hold both ends of the motion. Where ways
  // with different feeds overlap, either feed will do, and an empty set means that there is
  // nothing to compare with.
  std::set<double> feeds;
  for (const Motion &way : before) {
    if (!IsLevelLine(way) || motion.end.z >= 0 || !LiesOn(motion.end, way)) continue;
    // Compensation is demanded by the end point alone, even if the motion comes from elsewhere,
    // but only on ways that were compensated and ran at the cutting feed.
    const bool needs = way.compensated && way.state.feed == kCutFeed && !mayLackCompensation;
    EXPECT_TRUE(motion.compensated || !needs) << motion.source;
    if (IsLevelLine(motion) && LiesOn(motion.start, way)) feeds.insert(way.state.feed);
  }
  EXPECT_TRUE(feeds.empty() || feeds.contains(motion.state.feed)) << motion.source;
}

void ExpectSound(const MillJob &job, const std::vector<Motion> &motions) {
  const std::vector<Move> moves = MovesOf(motions, kHair);
  if (moves.empty()) return;
  Needles stock(job.stock->box, 1);
  // One cutter, that of the first move, stands for all moves, as each job here has a single tool.
  // Rapids may enter the stock by no more than kHair.
  EXPECT_LE(CutAndMeasure(CutterOf(job, moves[0]), moves, kHair, stock).at("rapid").value, kHair);
  for (const Vec3 &top : stock.tops) {
    // The limits are those of the 60 by 30 area with 0.01 to spare. None of the three operations
    // has business outside it, so needles there must be uncut.
    const bool outside = top.x < -0.01 || top.x > 60.01 || top.y < -0.01 || top.y > 30.01;
    EXPECT_TRUE(top.z == 0 || !outside) << top.x << ", " << top.y;
  }
}

TEST(EditedToolpaths, StaySoundOnTheMachine) {
  const std::string operations[] = {
      "region rect 0 0 60 30\ntool flat:6\noperation Profiling\ncut cutSide 1\ncut compensation 1\ncut roughDepth 4\n"
      "cut roughStepdown 2",
      "region rect 0 0 60 30\ntool flat:6\noperation Pocketing\ncut roughDepth 4\ncut roughStepdown 4",
      "region circle 10 10 2.5\nregion circle 20 10 2.5\nregion circle 30 10 2.5\nregion circle 40 10 2.5\n"
      "tool drill:5\noperation Drilling\nhole drillDepth 4"};
  Random random;
  int bare = 0;
  for (const std::string &text : operations) {
    for (int trial = Trials(100); trial > 0 && !HasFailure(); --trial) {
      MillJob job = Plate(text);
      const std::vector<Motion> before = PostedMotions(job);
      std::string edits = text + ": ";
      // Listens only from here on, after the unedited job was computed and posted, so that just
      // the remarks made by the edits and by what follows them can excuse missing compensation.
      RemarkCollector heard;
      for (int edit = random.Int(1, 4); edit > 0; --edit) edits += Edit(random, *job.operations[0].record);
      SCOPED_TRACE(edits);
      // The edits may have removed every position, and then there is nothing to post.
      if (!cls_FirstPositionRecord(*job.operations[0].record->toolpath)) continue;
      const std::vector<Motion> after = PostedMotions(job);
      ExpectSound(job, after);
      bare += !heard.remarks.empty();
      for (const Motion &motion : after) ExpectAsBefore(before, motion, !heard.remarks.empty());
    }
  }
  EXPECT_LE(bare, 5);  // there is room for a lead nearly everywhere
}

}  // namespace
