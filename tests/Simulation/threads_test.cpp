/*
 * Cuts the same random jobs with one, two and eight threads and demands that the stock's state,
 * the clashes and the exported triangles agree byte for byte. The jobs of a trial are drawn before
 * any cutting, so each run gets identical input. CutWith builds a rig of its own per run and
 * returns what is left as strings; the single-threaded run is the standard for the others.
 */
#include "MWorksInterface/KitConfig.h"
#include "Simulation/Rig.h"
#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/text/text.h"
#include "cfiles/toolpath/tools.h"
#include "support/check.h"
#include "support/files.h"
#include "support/random.h"

namespace {

constexpr BoundingBox kBlock{{0, 0, 0}, {40, 60, 50}};

// First once through the block, at rapid, then about, with a fixed axis or one that turns.
std::string Wander(int moves, bool turning, Random &random) {
  std::string text = "RAPID\n" + Gotos({{-20, 30, 30}, {60, 30, 30}}) + "FEDRAT/100\n";
  Vec3 at = kBlock.max, axis = kAxisZ;
  for (int k = 0; k < moves; ++k) {
    if (random.Chance(0.05)) text += random.Chance(0.3) ? "RAPID\n" : "FEDRAT/100\n";
    if (random.Chance(0.02)) at = {random.Real(0, 40), random.Real(0, 60), random.Real(10, 50)};
    // The steps add up to a walk that can leave the block; the occasional jump above puts it back
    // inside.
    at += random.Point(2);
    if (turning) axis = UnitOrZero(axis + random.Point(0.03));
    text += turning ? GotoWithAxis(at, axis) : Gotos({at});
  }
  return text;
}

struct Left {
  std::string state, clashes, stl;

  friend bool operator==(const Left &, const Left &) = default;
};

struct Job {
  std::string tool, text;
  CoordFrame frame;
  bool held;
};

Left CutWith(int threads, ModelChoice choice, const std::vector<Job> &jobs) {
  Rig rig(kBlock, choice);
  LiControlSet(LiControl::Threads, threads);
  Left left;
  for (const auto &[toolText, text, frame, held] : jobs) {
    Owned<ToolEntry> tool = ParseToolEntry(toolText, 8);
    // The holder has to be mounted while the tool is still owned here, as Cut takes it over.
    if (held) {
      EXPECT_OK(MountInHolder({12, 10}, 10, *tool));
    }
    rig.Cut(std::move(tool), text, frame);
    for (const auto &[ofHolder, at] : ClashesOf(*rig.ring.back()))
      left.clashes += text_Format("%d %g %g %g;", ofHolder, at.x, at.y, at.z);
  }
  left.state = rig.Content();
  EXPECT_OK(CutSim_ExportStockStl(0.1, *rig.stock, TempPath("left.stl")));
  left.stl = ReadFile(TempPath("left.stl"));
  return left;
}

TEST(Threads, LeaveTheSameHoweverManyCut) {
  constexpr const char *kTools[] = {"flat:10",      "ball:6",         "bull:8:1", "taper:3:10",
                                    "lollipop:8:3", "dovetail:10:30", "drill:6"};
  Random random;
  std::size_t clashes = 0;
  for (int trial = 0; trial < Trials(3); ++trial) {
    // Trial 0 turns the axis on a polygonal model, trial 1 keeps it fixed in a random frame, trial
    // 2 uses voxels.
    const bool turning = trial % 3 == 0;
    std::vector<Job> jobs;
    for (const bool held : {false, true}) {
      const CoordFrame frame = trial % 3 == 1 ? random.Frame(5) : CoordFrame{};
      jobs.push_back({kTools[random.Int(0, 6)], Wander(turning ? 60 : 200, turning, random), frame, held});
    }
    const ModelChoice choice = trial % 3 == 2 ? ModelChoice::Voxel : ModelChoice::Polygonal;
    const Left one = CutWith(1, choice, jobs);
    for (const int threads : {2, 8}) EXPECT_TRUE(CutWith(threads, choice, jobs) == one) << trial << " " << threads;
    clashes += one.clashes.size();
  }
  // Counts characters of text, not clashes; with none at all, comparing clashes would prove
  // nothing.
  EXPECT_GT(clashes, 0u);
}

}  // namespace
