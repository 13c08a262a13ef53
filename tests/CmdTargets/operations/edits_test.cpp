// Toolpaths that are edited at random, as a user does it, then posted, read back and cut.
#include <set>

#include "CmdTargets/operations/editor/ToolpathEditor.h"
#include "CmdTargets/part/JobAsPart.h"
#include "cfiles/base/host/remarks.h"
#include "cfiles/strategies/judge/Cutting.h"
#include "cfiles/toolpath/clscircle.h"
#include "cfiles/toolpath/clsquery.h"
#include "cfiles/toolpath/edit/clstransform.h"
#include "objects/Picking.h"
#include "objects/User.h"
#include "ppg/posting.h"
#include "support/check.h"

namespace {

// The two feeds repeat engageFeed and cutFeed of kFeeds and must change together with them. kHair
// is the tolerance for lengths and depths.
constexpr double kEngageFeed = 120, kCutFeed = 400, kHair = 0.002;
// One plunge feed above the engage feed and one below it, so that each of them is the stricter
// limit in some trials.
constexpr double kPlungeFeeds[] = {900, 50};

// Ways in and out that take each other's place when a toolpath is reversed have the same feed.
constexpr const char *kFeeds =
    "\nfeeds approachFeed 110\nfeeds engageFeed 120\nfeeds cutFeed 400\nfeeds retractFeed 120\n"
    "feeds departureFeed 110\nfeeds plungeFeed ";

// A plate with one operation, in the editor, with the tool's tip or its centre as the programmed point.
struct Bench {
  MillJob job;
  User user;
  PartModel part;
  ToolpathEditor editor{part};
  CViewport camera;

  Bench(const std::string &operation, double plungeFeed, ProgrammedPoint point)
      : job(ReadJob("stock box -10 -10 -20 70 40 0\n" + operation + kFeeds + std::to_string(plungeFeed))) {
    // ComputeJob returns something that tests as true when it fails.
    EXPECT_FALSE(ComputeJob(job));
    CopyJobIntoPart(job, part);
    part.settings.programmedPoint = point;
    MopRecord &op = *part.GetOperationRing().front();
    // The computed toolpath is that of the tip. It is shifted before the editor loads it, so that
    // the editor works on the programmed point from the start.
    ShiftPoint(false, *op.toolpath);
    editor.Load(&op);
    camera.SetStandardView(StandardView::Top, 800, 600);
    camera.Zoom(0.1);
  }

  ClsToolpath &Toolpath() { return *editor.GetToolpath(); }
  bool MakesHoles() const { return editor.GetOperation()->hole.has_value(); }

  // Does nothing if the tip is programmed or the tool has no mill data, as with a drill. With
  // toTip set it takes back the shift made by the constructor.
  void ShiftPoint(bool toTip, ClsToolpath &toolpath) const {
    const bool isCentre = part.settings.programmedPoint == ProgrammedPoint::ToolCentre;
    if (isCentre && job.tools.head->mill) cls_ShiftByCornerRadius(toTip, *job.tools.head->mill, toolpath);
  }

  // Those of the tip.
  std::vector<Motion> PostedMotions() {
    // The job's own record serves as the place to post from. The edited toolpath is copied there
    // and shifted to the tip, so the one in the editor stays as it is.
    Owned<ClsToolpath> &posted = job.operations[0].record->toolpath;
    cls_CopyToolpath(Toolpath(), posted);
    ShiftPoint(true, *posted);
    const Posted program = Post(*ShippedPost("IsoMill-mm"), ProgramText(job));
    EXPECT_EQ(program.errors, 0);
    return RunNc(program.nc, {});
  }
};

Vec3 PointOn(const ClsMove &move, double share) {
  ClsArcPath path;
  // On a straight move the share is one of the distance between its ends; on an arc it is taken
  // along the arc.
  if (!move.arc) return Lerp(move.from->position(), move.to->position(), share);
  EXPECT_OK(cls_ArcPath(move.arc->circle(), move.from->position(), move.to->position(), path));
  return path.PointAt(share);
}

// From anywhere to anywhere, or, as by clicks, from one end of a move to that of another.
void PickPiece(Random &random, Bench &bench) {
  std::vector<ClsMove> moves;
  for (ClsRecord &record : bench.Toolpath().records) {
    // The last position has no move after it and is left out.
    if (record.IsPosition() && cls_MoveFrom(bench.Toolpath(), record).to) {
      moves.push_back(cls_MoveFrom(bench.Toolpath(), record));
    }
  }
  if (moves.empty()) return;
  // A place counts moves: 2.25 is a quarter of the way along the third one.
  const double count = static_cast<double>(moves.size()), start = random.Real(0, count);
  const bool wholeMoves = random.Chance();
  // The second place is not before the first, so picks come in machining order. Whole moves end at
  // most three further on, which keeps these pieces short.
  for (const double place : {start, random.Real(start, wholeMoves ? std::min(start + 3, count) : count)}) {
    // Guards against a place equal to count, which would index past the end.
    const ClsMove &move = moves[std::min(moves.size() - 1, static_cast<std::size_t>(place))];
    const double share = place - std::floor(place);
    cls_AppendPickEntry(*move.from, wholeMoves ? move.from->position() : PointOn(move, share), bench.editor.selection);
  }
}

// Gives the holes in the order of drilling and without their depth, so two programs compare by
// place and sequence alone.
std::vector<Vec3> HolesIn(const std::vector<Motion> &motions) {
  std::vector<Vec3> holes;
  for (const Motion &motion : motions) {
    if (motion.kind == Motion::Hole) holes.push_back(InXY(motion.end));
  }
  return holes;
}

// By a click, which hardly ever hits the very middle. Where one hole is all that is left, nothing is there to click on.
std::string CutOrIsolateHole(Random &random, Bench &bench) {
  std::vector<Vec3> holes = HolesIn(bench.PostedMotions());
  if (holes.empty()) return "";
  const Vec3 clicked = holes[random.Int(0, std::ssize(holes) - 1)];
  // Up to two pixels off in either direction, so the picking has to find the motion near the
  // click.
  WindowPoint pixel = bench.camera.PixelOf(clicked);
  pixel.x += random.Int(-2, 2);
  pixel.y += random.Int(-2, 2);
  const std::optional<PickedMotion> motion = PickMotion(bench.camera, pixel, bench.Toolpath());
  EXPECT_TRUE(motion || holes.size() == 1);
  if (!motion) return "";
  for (ClsRecord *record : {motion->move.from, motion->move.to}) {
    cls_AppendPickEntry(*record, record->position(), bench.editor.selection);
  }
  const bool isolates = random.Chance();
  isolates ? bench.editor.IsolateSelection() : bench.editor.CutSelection();
  // Isolating keeps only the clicked hole and cutting drops only that one. What remains is the
  // list expected from the edited program, in the same order.
  std::erase_if(holes, [&](const Vec3 &hole) { return (hole == clicked) != isolates; });
  EXPECT_EQ(HolesIn(bench.PostedMotions()), holes);
  return isolates ? "isolate hole " : "cut hole ";
}

std::string CutOrIsolatePiece(Random &random, Bench &bench) {
  // Picks nothing if no move is left, and the editor is then called with an empty selection.
  PickPiece(random, bench);
  const bool isolates = random.Chance();
  isolates ? bench.editor.IsolateSelection() : bench.editor.CutSelection();
  return isolates ? "isolate " : "cut ";
}

std::string Edit(Random &random, Bench &bench) {
  // Two of the four draws lead to the default, so half of the edits cut or isolate. The returned
  // words build the trace shown when a check fails.
  switch (random.Int(0, 3)) {
    case 0: return bench.editor.Reverse(), "reverse ";
    case 1: return bench.editor.Transform(MoveBy{{0, 0, -1}}, 0), "lower ";
    default: return bench.MakesHoles() ? CutOrIsolateHole(random, bench) : CutOrIsolatePiece(random, bench);
  }
}

bool IsLevelLine(const Motion &motion) {
  // Leaves out lines without a feed and very short ones, whose course says little.
  return motion.kind == Motion::Line && motion.state.feed > 0 && std::abs(motion.start.z - motion.end.z) < kHair &&
         DistanceXY(motion.start, motion.end) > 0.1;
}

bool LiesOn(const Vec3 &point, const Motion &way) { return Stretch{way.start, way.end}.DistanceTo(point) < kHair; }

// A wall is touched with compensation on, and each way keeps its feed.
void ExpectAsBefore(const std::vector<Motion> &before, const Motion &motion, bool mayLackCompensation) {
  std::set<double> feeds;
  for (const Motion &way : before) {
    // Only ways below the top of the stock at z 0 count, and only those on which the motion ends.
    if (!IsLevelLine(way) || motion.end.z >= 0 || !LiesOn(motion.end, way)) continue;
    // Compensation is owed only where the earlier way cut with it, not on leads, which run at
    // another feed. The editor's own warning lifts the demand.
    const bool needs = way.compensation && way.state.feed == kCutFeed && !mayLackCompensation;
    EXPECT_TRUE(motion.compensation || !needs) << motion.source;
    // The feed is compared only if both ends lie on the same earlier way.
    if (IsLevelLine(motion) && LiesOn(motion.start, way)) feeds.insert(way.state.feed);
  }
  // Ways may overlap, such as a lead on a cut, so one matching feed is enough. A motion lowered
  // between two old levels lies on no way and has nothing to match.
  EXPECT_TRUE(feeds.empty() || feeds.contains(motion.state.feed)) << motion.source;
}

// Of the moves on which the compensation goes on or off. Controllers want them straight and level. What an edit leaves
// of a move may be too short to tell.
std::set<double> SwitchFeeds(const std::vector<Motion> &motions) {
  std::set<double> feeds;
  for (std::size_t i = 1; i < motions.size(); ++i) {
    if (motions[i].compensation == motions[i - 1].compensation) continue;
    const Vec3 way = motions[i].end - motions[i].start;
    // Skips tiny remains of a move, but not a purely vertical one, which fails the check below.
    if (LengthXY(way) > 0 && Length(way) <= kHair) continue;
    EXPECT_TRUE(motions[i].kind == Motion::Line && std::abs(way.z) < kHair && LengthXY(way) > kHair)
        << motions[i].source;
    feeds.insert(motions[i].state.feed);
  }
  return feeds;
}

void ExpectSound(const MillJob &job, const std::vector<Motion> &motions) {
  const std::vector<Move> moves = MovesOf(motions, kHair);
  if (moves.empty()) return;
  Needles stock(job.stock->box, 1);
  const Measures measures = CutAndMeasure(CutterOf(job, moves[0]), moves, kHair, stock);
  EXPECT_LE(measures.at("rapid").value, kHair) << *measures.at("rapid").where;
  const Measure &plunge = measures.at("plunge");
  const MopRecord &operation = *job.operations[0].record;
  // Drilling goes down at the cutting feed. Otherwise the slower of the two feeds is the limit:
  // 120 with a plunge feed of 900, and 50 with one of 50.
  EXPECT_LE(plunge.value, operation.hole ? kCutFeed : std::min(kEngageFeed, operation.feeds->plungeFeed))
      << *plunge.where;
  for (const Vec3 &top : stock.tops) {
    // The regions lie within 60 x 30, so the stock around them must still stand at its full height
    // of 0.
    const bool outside = top.x < -0.01 || top.x > 60.01 || top.y < -0.01 || top.y > 30.01;
    EXPECT_TRUE(top.z == 0 || !outside) << top.x << ", " << top.y;
  }
}

TEST(EditedToolpaths, StaySoundOnTheMachine) {
  const std::string operations[] = {
      "region rect 0 0 60 30\ntool flat:6\noperation Profiling\ncut cutSide 1\ncut compensation 1\ncut roughDepth 4\n"
      "cut roughStepdown 2",
      "region rect 0 0 60 30\ntool flat:6\noperation AdvancedProfiling\ncut cutSide 1\ncut compensation 1\n"
      "cut roughDepth 2\ncut roughWidth 4\ncut roughStep 2\ncut finishWidth 1\ncut finishStep 0.5",
      "region rect 0 0 60 30\ntool flat:6\noperation Pocketing\ncut roughDepth 4\ncut roughStepdown 2",
      "region rect 0 0 60 30\ntool ball:6\noperation Pocketing\ncut pattern 0\ncut roughDepth 4\ncut roughStepdown 2",
      "region circle 30 15 12\ntool flat:6\noperation Profiling\ncut cutSide 1\ncut compensation 1\ncut roughDepth 4\n"
      "cut roughStepdown 2",
      "region circle 10 10 2.5\nregion circle 20 10 2.5\nregion circle 30 10 2.5\nregion circle 40 10 2.5\n"
      "tool drill:5\noperation Drilling\nhole drillDepth 4"};
  Random random;
  int bare = 0;
  for (const std::string &text : operations) {
    // Stops at the first failure, so the trace names just the edits that led to it.
    for (int trial = Trials(60); trial > 0 && !HasFailure(); --trial) {
      Bench bench(text, kPlungeFeeds[trial % 2],
                  random.Chance() ? ProgrammedPoint::ToolTip : ProgrammedPoint::ToolCentre);
      const std::vector<Motion> before = bench.PostedMotions();
      std::string edits = text + ": ";
      // Ends early once an edit has removed the last position.
      for (int edit = random.Int(1, 4); edit > 0 && cls_FirstPositionRecord(bench.Toolpath()); --edit) {
        edits += Edit(random, bench);
      }
      SCOPED_TRACE(edits);
      if (!cls_FirstPositionRecord(bench.Toolpath())) continue;
      const std::vector<Motion> after = bench.PostedMotions();
      ExpectSound(bench.job, after);
      const bool toldBare = bench.user.TakeMessages().find("without cutter compensation") != std::string::npos;
      bare += toldBare;
      for (const Motion &motion : after) ExpectAsBefore(before, motion, toldBare);
      // The edited program may switch compensation only at feeds at which the original did, such
      // as those of its leads. The sets are sorted, as includes requires.
      EXPECT_TRUE(std::ranges::includes(SwitchFeeds(before), SwitchFeeds(after)));
    }
  }
  // Counted over all operations and trials, so that the warning cannot become a way round the
  // check for compensation.
  EXPECT_LE(bare, 5);  // there is room for a lead nearly everywhere
}

}  // namespace
