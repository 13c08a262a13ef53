/*
 * Checks the moves that carry a tool from the end of one operation to the start of the next. Each
 * toolpath has its own random frame, so the places are chosen in world coordinates, written in
 * local ones and compared in world ones again.
 */
#include "cfiles/machining/Crossing.h"

#include "cfiles/base/geometry/bs.h"
#include "cfiles/toolpath/clsbuild.h"
#include "cfiles/toolpath/tools.h"
#include "cfiles/toolpath/tracer.h"

namespace {

struct TwoCuts {
  Owned<ToolEntry> tool = ParseToolEntry("flat:8"), other = ParseToolEntry("flat:8");
  MopRecord first, zero, second;
  Vec3 end, start;

  explicit TwoCuts(Random &random) : end(random.Point(60)), start(random.Point(60)) {
    first.tool = second.tool = tool.get();
    // This operation has a frame but no toolpath, and the way must lead past it to the next one.
    zero.mcsFrame.emplace();
    for (const auto &[op, place] : {std::pair(&first, &end), {&second, &start}}) {
      op->toolpath = ToolpathOf("MOTION/START");
      op->toolpath->msys = random.FrameXY(40);
    }
    cls_AddGoto(random.Point(60), *first.toolpath);
    cls_AddGoto(ToLocal(first.toolpath->msys, end), *first.toolpath);
    cls_AddGoto(ToLocal(second.toolpath->msys, start), *second.toolpath);
    cls_AddGoto(random.Point(60), *second.toolpath);
  }

  std::vector<Vec3> Moves(std::vector<MopRecord *> next) const {
    std::vector<Vec3> places;
    for (const ClsRecord &move : crossing_MovesAfter(first, next, {{}, {9, 9, 9}}, {}))
      places.push_back(ToWorld(first.toolpath->msys, move.position()));
    return places;
  }
};

TEST(Crossing, BetweenTwoOperationsTheToolCrossesLevelAtTheHigherOfBothHeights) {
  Random random;
  for (int trial = 0; trial < Trials(200); ++trial) {
    TwoCuts cuts(random);
    std::vector<Vec3> way = cuts.Moves({&cuts.zero, &cuts.second});
    // With both ends added, the steps up to the crossing height and down from it are checked too.
    way.insert(way.begin(), cuts.end);
    way.push_back(cuts.start);
    for (std::size_t i = 1; i < way.size(); ++i) {
      // Each step is either upright or level, and a level one must run at the higher of the two
      // heights.
      const bool isUpright = DistanceXY(way[i - 1], way[i]) < 1e-9, isLevel = std::abs(way[i - 1].z - way[i].z) < 1e-9;
      EXPECT_TRUE(isUpright || isLevel);
      EXPECT_TRUE(isUpright || std::abs(way[i].z - std::max(cuts.end.z, cuts.start.z)) < 1e-9);
    }
  }
}

TEST(Crossing, AnotherToolComesFromItsOwnPlace) {
  Random random;
  TwoCuts cuts(random);
  cuts.second.tool = cuts.other.get();
  EXPECT_TRUE(cuts.Moves({&cuts.second}).empty());
  EXPECT_TRUE(cuts.Moves({}).empty());
}

}  // namespace
