#include "cfiles/machining/MopDefaults.h"

#include "cfiles/machining/fields.h"
#include "support/check.h"

namespace {

MopBlocks BlocksOf(MopType type, bool metric) {
  return {.strategy = MopStrategy{mop_EntryExitDefaults(type, metric), mop_CutDefaults(type, metric)},
          .hole = mop_HoleDefaults(type, metric)};
}

// By their places in the part file, against a related operation.
TEST(MopDefaults, DifferBetweenOperationsAsTheSheetsShow) {
  using enum MopType;
  const struct {
    MopType from, to;
    const char *changes;
  } kCases[] = {
      {HorizontalRoughing, Facing, "cut 56 2; cut 232 25; cut 240 0.125; cut 280 2; cut 364 0"},
      {Pocketing, AdvancedPocketing,
       "entry 4 5; entry 32 0.25; entry 40 3; entry 64 0.25; entry 72 5; entry 88 0.25; entry 104 0.25; entry 112 3; "
       "entry 136 0.25"},
      {HorizontalFinishing, Profiling, "cut 32 0; cut 96 1; cut 304 0.25; cut 312 50"},
      {HorizontalFinishing, HorizontalHillMachining, "cut 176 1; cut 184 45; cut 336 0; cut 352 0"},
      {ParallelFinishing, ValleyReMachining, "cut 264 0.125; cut 272 0.01"},
      {SpiralMachining, Between2Curves, "cut 32 2; cut 288 0.25; cut 296 1"},
      {Profiling, AdvancedProfiling, ""},
      {None, HolePocketing,
       "cut 8 0.001; cut 16 0.001; cut 64 2; cut 72 0.125; cut 80 25; cut 88 0.01; cut 96 100; cut 300 2; "
       "cut 304 0.25; cut 312 50; cut 320 5; cut 800 1; cut 808 0.5; entry 4 1; entry 72 1; entry 152 0.025; "
       "entry 192 1; entry 200 20; entry 208 0.5; entry 216 0.25; entry 384 0.0625"},
      {Drilling, Tapping, "hole 4 110; hole 36 0; hole 40 0; hole 48 0; hole 60 13; hole 64 9"},
      {Boring, ReverseBoring, "hole 4 130; hole 68 8"}};
  for (const auto &[from, to, changes] : kCases) {
    EXPECT_EQ(ChangedFields(BlocksOf(from, false), BlocksOf(to, false)), changes);
  }
}

}  // namespace
