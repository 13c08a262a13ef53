#include "CmdTargets/part/CoarseThreads.h"

#include "support/check.h"

namespace {

TEST(CoarseThreads, ByDiameterInEitherSystem) {
  constexpr UnitMode kInch = UnitMode::Inch, kMillimetre = UnitMode::Millimetre;
  const std::tuple<double, UnitMode, double> cases[] = {
      {6, kMillimetre, 1},      {12, kMillimetre, 1.75}, {25, kMillimetre, 3},   {6.35, kMillimetre, 1.27},
      {0.25, kInch, 1. / 20},   {0.313, kInch, 1. / 18}, {0.75, kInch, 1. / 10}, {0.19, kInch, 1. / 24},
      {0.236, kInch, 1 / 25.4}, {0, kMillimetre, 0.25},  {0.138, kInch, 1. / 32}};
  for (const auto &[diameter, units, pitch] : cases) EXPECT_NEAR(threads_CoarsePitch(diameter, units), pitch, 1e-12);
}

}  // namespace
