// What the simulated cut does not show; the hard cases are in cases/roughing.txt.
#include "cfiles/base/text/text.h"
#include "cfiles/curves/cv.h"
#include "cfiles/strategies/judge/Verdict.h"
#include "cfiles/strategies/roughing/RoughWork.h"
#include "cfiles/toolpath/tools.h"
#include "cfiles/trace/TraceMake.h"
#include "cfiles/trace/TraceTransform.h"
#include "ppg/posting.h"
#include "support/check.h"
#include "support/files.h"
#include "support/random.h"

namespace {

HeightMap RandomField(Random &random) {
  HeightMap field;
  // Only the grid is laid out here; the heights are sized and filled below.
  EXPECT_EQ(GBUFF_Build(kMapLayoutOnly, {}, nullptr, {-3, random.Real(-2, 6), 10, random.Real(11, 16), 0, 1}, 0, 0.5,
                        0.1, field),
            Status::Ok);
  field.heights.resize(std::size_t(field.nx) * field.ny);
  for (float &height : field.heights) height = static_cast<float>(random.Real(-9, 9));
  return field;
}

// Of the nodes at whose places the condition holds.
float HighestWhere(const HeightMap &field, const std::function<bool(const Vec3 &)> &holds) {
  // This comes back unchanged when the condition holds at no node.
  float highest = kNoTip;
  for (int i = 0; i < field.nx; ++i) {
    for (int j = 0; j < field.ny; ++j) {
      if (holds(field.Point({i, j}))) highest = std::max(highest, field.Height({i, j}));
    }
  }
  return highest;
}

TEST(RoughFields, AgreeWithALookAtEveryNode) {
  Random random;
  for (int trial = 0; trial < Trials(20); ++trial) {
    const HeightMap field = RandomField(random);
    // The extra 0.3 keeps nodes off the rim, where < and <= would differ: squared distances in
    // cells are whole numbers, but 2.3 squared is 5.29.
    const double nodes = random.Int(0, 9) + 0.3, reach = nodes * field.cellSize;
    const float limit = static_cast<float>(random.Real(0, 9));
    const FieldMask high = path_MaskOf(field, [&](std::size_t node) { return field.heights[node] > limit; });
    const FieldMask spread = path_SpreadMask(high, nodes, field);
    for (int probe = 0; probe < 20; ++probe) {
      const MapNode node{random.Int(0, field.nx - 1), random.Int(0, field.ny - 1)};
      // Every fourth probe goes straight along y, and the far end may lie outside the map.
      const Vec3 from = field.Point(node), to{probe % 4 ? random.Real(-9, 9) : from.x, random.Real(5, 20), 0};
      const auto inDisc = [&](const Vec3 &p) { return DistanceXY(p, from) < reach; };
      const auto onWay = [&](const Vec3 &p) { return cv_ClosestPointOnSegment2D(p, from, to).distance <= reach; };
      EXPECT_EQ(bool(spread[field.IndexOf(node)]), HighestWhere(field, inDisc) > limit);
      // Compared exactly: the result must be the height of a node, not a value between nodes.
      EXPECT_EQ(path_HighestNear(from, to, reach, field), HighestWhere(field, onWay));
    }
  }
}

// Clamps may stand in an island of the region, and on a boss once that is finished. A machine bends its way.
TEST(HorizontalRoughing, CrossesIslandsAndFinishedBossesAtTheClearancePlane) {
  Random random;
  for (int trial = 0; trial < Trials(8); ++trial) {
    const Vec3 clamp{random.Real(30, 70), random.Real(25, 35), 0};
    const bool isBoss = random.Chance();
    const double top = isBoss ? random.Real(3, 14) : DBL_MAX;  // no level leads over an island
    const std::string place = text_Format("circle %g %g ", clamp.x, clamp.y);
    const std::string figure = isBoss ? text_Format("solid prism 0 %g ", top) + place + "7" : "region " + place + "12";
    MillJob job =
        ReadJob(text_Format("solid box 0 0 -5 100 60 0\nstock box 0 0 -5 100 60 15\nregion rect 0 0 100 60\n"
                            "%s\ntool flat:10\noperation HorizontalRoughing\n"
                            "cut pattern 0\ncut cutDirection 0\ncut cutAngle %g\nentry linkMode 0",
                            figure.c_str(), random.Real(15, 35)));
    SCOPED_TRACE(figure);
    ASSERT_EQ(ComputeJob(job), nullptr);
    const std::vector<Move> moves = MovesOf(job, 0.1);
    // The highest place where a move ends stands for the clearance plane.
    const double clearance = std::ranges::max(moves, {}, [](const Move &move) { return move.to.z; }).to.z;
    // Until the first move at feed the level counts as above a boss, so those moves are skipped;
    // with an island they are checked.
    double level = DBL_MAX;
    for (const Move &move : moves) {
      if (move.feed > 0) level = move.to.z;
      // With a boss, only moves count that follow a feed move ending at or below its top.
      if (!move.bend || level > top) continue;
      const auto reaches = [&](const Vec3 &from, const Vec3 &to) {
        // The tool's radius of 5 and the boss's of 7 make 12, so closer than 11 the tool overlaps
        // the boss by more than 1.
        return cv_ClosestPointOnSegment2D(clamp, from, to).distance < 11;
      };
      const bool crosses = reaches(move.from, *move.bend) || reaches(*move.bend, move.to);
      EXPECT_TRUE(!crosses || move.to.z > clearance - 1e-3) << move.to.z;
    }
  }
}

// A block that is cut along random lines at random heights: no layer is thicker than the step, and then all is air.
TEST(RoughSteps, LeadDownToEveryCut) {
  Random random;
  const Owned<MillToolRecord> tool = ParseTool("flat:6");
  for (int trial = 0; trial < Trials(20); ++trial) {
    const double top = random.Real(4, 20), step = random.Real(0.5, 4);
    StandingStock block{.pointwise = true};
    ASSERT_EQ(standing_Update({.block = {{0, 0, 0}, {40, 30, top}}}, {}, block), Status::Ok);
    // The steps take over the stock, so block must not be read after this.
    RoughSteps steps(std::move(block), *tool, step);
    // Each cut follows the same line in plan, so the lowest one yet is the height of the stock
    // along it.
    double lowest = top;
    for (int cut = 0; cut < 4; ++cut) {
      const double z = random.Real(0, top);
      TraceList passes;
      bslist_Append(trace_MakeLineNode({5, 15, z}, {35, 15, z}), passes);
      const TraceElement line = *trace_Elements(*passes.head->trace).begin();
      // A tenth of the step is let pass: with step 2 and stock at 10, a cut at 7.9 goes ahead,
      // while one at 7.7 needs others above it first.
      EXPECT_EQ(steps.IsTooDeep(line), lowest - z > 1.1 * step) << lowest << " to " << z << " by " << step;
      // The heights are worked out once, before the loop moves the trace they come from.
      for (const double height : steps.IsTooDeep(line) ? steps.HeightsOver(*passes.head->trace) : std::vector{z}) {
        EXPECT_LE(lowest - height, 1.1 * step + kTouchTolerance);
        trace_SetZTraceList(height, passes);
        steps.NoteCut(passes);
        lowest = std::min(lowest, height);
      }
      EXPECT_LE(lowest, z);
      // The trace now lies at the last height, where the stock has just been cut away.
      EXPECT_FALSE(steps.IsTooDeep(*trace_Elements(*passes.head->trace).begin()));
    }
  }
}

// The height of the first cut behind each marker.
std::vector<double> MarkedLevels(const std::string &statements) {
  MillJob job = ReadJob(
      "solid box 0 0 0 40 10 1\nstock box 0 0 0 40 10 10\nregion rect 0 0 8 8\nregion rect 30 0 38 8\n"
      "tool flat:6\noperation HorizontalRoughing\nlevels 4 8 6\n" +
      statements);
  EXPECT_FALSE(ComputeJob(job));
  std::vector<double> levels;
  bool marked = false, cutting = false;
  for (const ClsRecord &record : job.operations[0].record->toolpath->records) {
    // Gotos count only after a Cut marker, until another motion type is announced.
    if (record.kind == ClsKind::MotionType) cutting = record.IsMarker(MotionCode::Cut);
    marked = marked || record.IsMarker(MotionCode::ZLevel);
    // The exchange comes last in the condition, so an approach move leaves the marker waiting for
    // the first cut.
    if (record.kind == ClsKind::Goto && cutting && std::exchange(marked, false)) levels.push_back(record.position().z);
  }
  return levels;
}

TEST(Roughing, MarksEveryChangeOfLevel) {
  // The levels are typed as 4 8 6 and cut from the top down. Here the two regions share one marker
  // per level; with regionFirst each goes through the three levels on its own.
  EXPECT_EQ(MarkedLevels(""), (std::vector<double>{8, 6, 4}));
  EXPECT_EQ(MarkedLevels("cut regionFirst 1"), (std::vector<double>{8, 6, 4, 8, 6, 4}));
}

TEST(Mould, IsRoughedFinishedAndPosted) {
  MillJob job = ReadJobFile(SourcePath("examples/mould/job.txt"));
  ASSERT_FALSE(ComputeJob(job));
  // The example must keep at least three operations; these checks replace those of the third.
  job.operations[2].checks = {"cell 1", "expect ontop <= 0.2"};
  for (const Verdict &verdict : Judge(job)) EXPECT_EQ(verdict.faults, std::vector<std::string>());
  EXPECT_EQ(Post(*ShippedPost("IsoMill-mm"), ProgramText(job)).errors, 0);
}

}  // namespace
