/*
 * Checks the two ways to find the pitch of a thread: from the diameter alone, which gives the
 * coarse pitch, and from the name of a tool, which can give a fine one. Both return the pitch as a
 * length in the units they are asked in, so threads per inch appear here as fractions. The tables
 * set similar diameters and names side by side in both systems.
 */
#include "CmdTargets/part/CoarseThreads.h"

#include "support/check.h"

namespace {

// The diameter decides which system the thread belongs to, and the units decide only how the pitch
// is expressed.
TEST(CoarseThreads, ByDiameterInEitherSystem) {
  constexpr UnitMode kInch = UnitMode::Inch, kMillimetre = UnitMode::Millimetre;
  // 6.35 mm is a quarter inch with 20 threads, and 25.4 / 20 is 1.27. The other way round, 0.236
  // inch is taken as 6 mm, whose pitch of 1 mm is 1 / 25.4 inch. A diameter of 0 still gives a
  // pitch, 0.25.
  const std::tuple<double, UnitMode, double> cases[] = {
      {6, kMillimetre, 1},      {12, kMillimetre, 1.75}, {25, kMillimetre, 3},   {6.35, kMillimetre, 1.27},
      {0.25, kInch, 1. / 20},   {0.313, kInch, 1. / 18}, {0.75, kInch, 1. / 10}, {0.19, kInch, 1. / 24},
      {0.236, kInch, 1 / 25.4}, {0, kMillimetre, 0.25},  {0.138, kInch, 1. / 32}};
  for (const auto &[diameter, units, pitch] : cases) EXPECT_NEAR(threads_CoarsePitch(diameter, units), pitch, 1e-12);
}

// A name counts only if its size agrees with the diameter, since numbers in it may also be
// lengths, steels or stock numbers.
TEST(CoarseThreads, FineOnesByTheirName) {
  constexpr UnitMode kInch = UnitMode::Inch, kMillimetre = UnitMode::Millimetre;
  // Stands for a name without a pitch, as no real pitch is 0.
  constexpr double kNone = 0;
  // The name 10-32 fits 4.83 mm, as size 10 is 0.19 inch, and gives 25.4 / 32. In M8x25 the 25 is
  // no pitch, while M8 x 1,25 has one, with a comma for the point. T8-12 gives nothing at 12 mm
  // but 12 threads at half an inch. Pipe sizes are matched by their real outer diameter, 0.405
  // inch for 1/8, and a thread count in the name outranks the usual one: 1/4-20 NPT gives 20, not
  // 18.
  const std::tuple<const char *, double, UnitMode, double> cases[] = {{"10-32", 0.19, kInch, 1. / 32},
                                                                      {"10-32 Machine", 4.83, kMillimetre, 25.4 / 32},
                                                                      {"Tap 1/4-28 UNF", 0.25, kInch, 1. / 28},
                                                                      {"1-1/4-12", 1.25, kInch, 1. / 12},
                                                                      {"0-80", 0.06, kInch, 1. / 80},
                                                                      {"000-120", 0.034, kInch, 1. / 120},
                                                                      {"2-4 1/2", 2, kInch, 1 / 4.5},
                                                                      {"1/8-27 NPT", 0.405, kInch, 1. / 27},
                                                                      {"1-11 1/2 NPT", 1.315, kInch, 1 / 11.5},
                                                                      {"1-11.5 NPT", 1.315, kInch, 1 / 11.5},
                                                                      {"M10x1", 10, kMillimetre, 1},
                                                                      {"M10x1", 0.394, kInch, 1 / 25.4},
                                                                      {"HSS M8 x 1,25", 8, kMillimetre, 1.25},
                                                                      {"m8x1x70", 8, kMillimetre, 1},
                                                                      {"10-32 HSS-M42", 0.19, kInch, 1. / 32},
                                                                      {"HSS M2 1/4-28", 6.35, kMillimetre, 25.4 / 28},
                                                                      {"Tap 4711-24", 6, kMillimetre, kNone},
                                                                      {"M6 12-20", 0.24, kInch, kNone},
                                                                      {"M8x25", 8, kMillimetre, kNone},
                                                                      {"M6-20", 6, kMillimetre, kNone},
                                                                      {"M 6-20", 0.236, kInch, kNone},
                                                                      {"Tap 6-20", 6, kMillimetre, kNone},
                                                                      {"TapTool1", 12, kMillimetre, kNone},
                                                                      {"T8-12", 12, kMillimetre, kNone},
                                                                      {"T8-12", 0.5, kInch, 1. / 12},
                                                                      {"1/8 NPT", 10.29, kMillimetre, 25.4 / 27},
                                                                      {"1/4 npt HSS M42", 0.54, kInch, 1. / 18},
                                                                      {"1 NPSM", 33.4, kMillimetre, 25.4 / 11.5},
                                                                      {"1/4-20 NPT", 13.7, kMillimetre, 25.4 / 20},
                                                                      {"BSP 3/8", 16.66, kMillimetre, 25.4 / 19},
                                                                      {"Tap G1/8", 9.73, kMillimetre, 25.4 / 28},
                                                                      {"G 3/4", 26.44, kMillimetre, 25.4 / 14},
                                                                      {"G1 1/4 HSS M42", 41.91, kMillimetre, 25.4 / 11},
                                                                      {"g2", 2.347, kInch, 1. / 11},
                                                                      {"HSS-G 1/4", 6.35, kMillimetre, kNone},
                                                                      {"M12 G10", 12, kMillimetre, kNone},
                                                                      {"G4 Tap 6", 6, kMillimetre, kNone},
                                                                      {"G1 Tap 6", 6, kMillimetre, kNone},
                                                                      {"10-32", 0, kInch, kNone}};
  for (const auto &[name, diameter, units, pitch] : cases) {
    // A missing result turns into kNone, so it passes only in the rows that expect none, and a
    // pitch found there by mistake fails.
    EXPECT_NEAR(threads_NamedPitch(name, diameter, units).value_or(kNone), pitch, 1e-12) << name;
  }
}

}  // namespace
