// What the simulated cut does not show; the hard cases are in cases/roughing.txt.
#include "cfiles/curves/cv.h"
#include "cfiles/strategies/judge/Verdict.h"
#include "cfiles/strategies/roughing/RoughWork.h"
#include "ppg/posting.h"
#include "support/check.h"
#include "support/files.h"
#include "support/random.h"

namespace {

HeightMap RandomField(Random &random) {
  HeightMap field;
  EXPECT_EQ(GBUFF_Build(kMapLayoutOnly, {}, nullptr, {-3, random.Real(-2, 6), 10, random.Real(11, 16), 0, 1}, 0, 0.5,
                        0.1, field),
            Status::Ok);
  field.heights.resize(std::size_t(field.nx) * field.ny);
  for (float &height : field.heights) height = static_cast<float>(random.Real(-9, 9));
  return field;
}

// Of the nodes at whose places the condition holds.
std::ranges::minmax_result<float> RangeWhere(const HeightMap &field, const std::function<bool(const Vec3 &)> &holds) {
  std::ranges::minmax_result<float> range{-kNoTip, kNoTip};
  for (int i = 0; i < field.nx; ++i) {
    for (int j = 0; j < field.ny; ++j) {
      const float height = field.Height({i, j});
      if (holds(field.Point({i, j}))) range = {std::min(range.min, height), std::max(range.max, height)};
    }
  }
  return range;
}

TEST(RoughFields, AgreeWithALookAtEveryNode) {
  Random random;
  for (int trial = 0; trial < Trials(20); ++trial) {
    const HeightMap field = RandomField(random);
    const double nodes = random.Int(0, 9) + 0.3, reach = nodes * field.cellSize;
    std::vector<float> lowered, spread;
    ASSERT_EQ(path_LowerField(field, static_cast<int>(nodes), lowered), Status::Ok);
    ASSERT_EQ(path_SpreadField(field, nodes, spread), Status::Ok);
    for (int probe = 0; probe < 20; ++probe) {
      const MapNode node{random.Int(0, field.nx - 1), random.Int(0, field.ny - 1)};
      const Vec3 from = field.Point(node), to{probe % 4 ? random.Real(-9, 9) : from.x, random.Real(5, 20), 0};
      const auto inSquare = [&](const Vec3 &p) {
        return std::max(std::abs(p.x - from.x), std::abs(p.y - from.y)) < reach;
      };
      const auto inDisc = [&](const Vec3 &p) { return DistanceXY(p, from) < reach; };
      const auto onWay = [&](const Vec3 &p) { return cv_ClosestPointOnSegment2D(p, from, to).distance <= reach; };
      EXPECT_EQ(lowered[field.IndexOf(node)], RangeWhere(field, inSquare).min);
      EXPECT_EQ(spread[field.IndexOf(node)], RangeWhere(field, inDisc).max);
      EXPECT_EQ(path_HighestNear(from, to, reach, field), RangeWhere(field, onWay).max);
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
    if (record.kind == ClsKind::MotionType) cutting = record.IsMarker(MotionCode::Cut);
    marked = marked || record.IsMarker(MotionCode::ZLevel);
    if (record.kind == ClsKind::Goto && cutting && std::exchange(marked, false)) levels.push_back(record.position().z);
  }
  return levels;
}

TEST(Roughing, MarksEveryChangeOfLevel) {
  EXPECT_EQ(MarkedLevels(""), (std::vector<double>{8, 6, 4}));
  EXPECT_EQ(MarkedLevels("cut regionFirst 1"), (std::vector<double>{8, 6, 4, 8, 6, 4}));
}

TEST(Mould, IsRoughedFinishedAndPosted) {
  MillJob job = ReadJobFile(SourcePath("examples/mould/job.txt"));
  ASSERT_FALSE(ComputeJob(job));
  job.operations[2].checks = {"cell 1", "expect ontop <= 0.2"};
  for (const Verdict &verdict : Judge(job)) EXPECT_EQ(verdict.faults, std::vector<std::string>());
  EXPECT_EQ(Post(*ShippedPost("IsoMill-mm"), ProgramText(job)).errors, 0);
}

}  // namespace
