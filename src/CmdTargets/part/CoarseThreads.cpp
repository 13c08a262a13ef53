/*
 * Finds the pitch of a tap from its diameter or from its name. The diameter is looked up in two
 * tables of coarse threads, where the part's own system goes first. A name is first judged metric
 * or not, which selects the pattern that searches it for a pitch; if no number in it fits the
 * diameter, it is tried as a pipe thread. Tables and pipe sizes are in millimetres, so diameters
 * are scaled on the way in and pitches scaled back on the way out.
 */
#include "CmdTargets/part/CoarseThreads.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <regex>
#include <span>

#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/text/text.h"
#include "cfiles/base/util.h"

namespace {

struct ThreadSize {
  double diameter, pitch;  // in millimetres
};

// InInches(0.25, 20) gives a diameter of 6.35 and a pitch of 25.4 / 20 = 1.27.
constexpr ThreadSize InInches(double diameter, double threadsPerInch) {
  return {diameter * kMillimetresPerInch, kMillimetresPerInch / threadsPerInch};
}

constexpr ThreadSize kMetricThreads[] = {
    {1, 0.25},   {1.1, 0.25}, {1.2, 0.25}, {1.4, 0.3}, {1.6, 0.35}, {1.8, 0.35}, {2, 0.4}, {2.2, 0.45},
    {2.5, 0.45}, {3, 0.5},    {3.5, 0.6},  {4, 0.7},   {4.5, 0.75}, {5, 0.8},    {6, 1},   {7, 1},
    {8, 1.25},   {9, 1.25},   {10, 1.5},   {11, 1.5},  {12, 1.75},  {14, 2},     {16, 2},  {18, 2.5},
    {20, 2.5},   {22, 2.5},   {24, 3},     {27, 3},    {30, 3.5},   {33, 3.5},   {36, 4},  {39, 4},
    {42, 4.5},   {45, 4.5},   {48, 5},     {52, 5},    {56, 5.5},   {60, 5.5},   {64, 6},  {68, 6}};

constexpr ThreadSize kInchThreads[] = {
    InInches(0.06, 80),   InInches(0.073, 64),  InInches(0.086, 56), InInches(0.099, 48),  InInches(0.112, 40),
    InInches(0.125, 40),  InInches(0.138, 32),  InInches(0.164, 32), InInches(0.19, 24),   InInches(0.216, 24),
    InInches(0.25, 20),   InInches(0.3125, 18), InInches(0.375, 16), InInches(0.4375, 14), InInches(0.5, 13),
    InInches(0.5625, 12), InInches(0.625, 11),  InInches(0.75, 10),  InInches(0.875, 9),   InInches(1, 8),
    InInches(1.125, 7),   InInches(1.25, 7),    InInches(1.375, 6),  InInches(1.5, 6),     InInches(1.75, 5),
    InInches(2, 4.5),     InInches(2.25, 4.5),  InInches(2.5, 4)};

double DistanceTo(const ThreadSize &size, double diameter) { return std::abs(size.diameter - diameter); }

// Of two sizes equally near the first in the table wins, which is the smaller: 13 mm lies between
// M12 and M14 and gets M12.
const ThreadSize &Nearest(std::span<const ThreadSize> sizes, double diameter) {
  return *std::ranges::min_element(sizes, {}, [&](const ThreadSize &size) { return DistanceTo(size, diameter); });
}

// Digits that cannot be read count as 0, which the callers' comparisons with the diameter then
// turn down.
double NumberIn(const std::ssub_match &digits) { return text_ParseDouble(digits.str()).value_or(0); }

constexpr auto kAnyCase = std::regex::ECMAScript | std::regex::icase;

// Whether the name of a tap names a metric thread. The diameter is in millimetres. An M with another number, and
// without a pitch, is the steel of which the tap is made, as M2 and M42.
bool NamesMetricThread(const std::string &name, double diameter) {
  constexpr double kRounding = 0.05;  // of the diameter, as 0.06 inch for M1.6
  // The second group is the sign of a pitch or length behind the number, as the "x" in "M10x1" or
  // the "-2" in "M6-20". It settles the matter without a look at the diameter.
  static const std::regex size(R"((?:m|\bm )(\d*\.?\d+)( ?x|-\d)?)", kAnyCase);
  return std::any_of(std::sregex_iterator(name.begin(), name.end(), size), {}, [&](const std::smatch &found) {
    return found[2].matched || std::abs(NumberIn(found[1]) - diameter) <= kRounding * diameter;
  });
}

struct PipeSize {
  double widest;             // in millimetres
  double american, british;  // threads an inch
};

// Must stay in ascending order for the binary search. The infinite last size makes sure that it
// finds a row.
constexpr PipeSize kPipeSizes[] = {
    {11.5, 27, 28}, {19, 18, 19}, {32, 14, 14}, {std::numeric_limits<double>::infinity(), 11.5, 11}};

// The diameter is in millimetres. In "HSS-G 1/4" G tells how the tap was made, and in "G1 Tap 6" where it lies.
std::optional<double> PipeThreadsPerInch(const std::string &name, double diameter) {
  constexpr double kOneInchPipe = 32;
  // A G counts only at the start or after a space, and with a fraction, as in "G1/4" or "G 1 1/4".
  // Whole inches, as "G1", count for large diameters alone.
  static const std::regex american("NP[TS]", kAnyCase), british(R"(BSP|(?:^|\s)G ?(?:[12][ -])?\d+/\d)", kAnyCase),
      wholeInches(R"((?:^|\s)G[12](?!\d))", kAnyCase);
  // The first size that is at least as wide as the diameter: 13.7 mm falls under 19 and has 18
  // threads for NPT or 19 for BSP.
  const PipeSize &size = *std::ranges::lower_bound(kPipeSizes, diameter, {}, &PipeSize::widest);
  if (std::regex_search(name, american)) return size.american;
  const bool isBritish =
      std::regex_search(name, british) || (diameter > kOneInchPipe && std::regex_search(name, wholeInches));
  return isBritish ? std::optional(size.british) : std::nullopt;
}

}  // namespace

double threads_CoarsePitch(double diameter, UnitMode units) {
  constexpr double kRounding = 0.03;  // as 0.313 for 5/16 inch
  const bool metric = units == UnitMode::Millimetre;
  const double scale = metric ? 1 : kMillimetresPerInch, size = diameter * scale;
  const ThreadSize &ofMetric = Nearest(kMetricThreads, size), &ofInch = Nearest(kInchThreads, size);
  const ThreadSize &own = metric ? ofMetric : ofInch, &other = metric ? ofInch : ofMetric;
  const bool isOther = DistanceTo(own, size) > kRounding && DistanceTo(other, size) <= kRounding;
  return (isOther ? other : own).pitch / scale;
}

// Goes through the matches from left to right and returns the first that is a believable pitch for
// the diameter. A name that tells none falls through to the pipe threads.
std::optional<double> threads_NamedPitch(std::string name, double diameter, UnitMode units) {
  constexpr double kFinest = 0.03, kCoarsest = 0.3;  // of the diameter
  static const std::regex pitch(R"((\d) ?x ?(\d*\.?\d+))", kAnyCase),
      perInch(R"((?:^|\D)(0*\d{1,2}|\d*\.\d+)-(?=(\d*\.?\d+)))"),  // more digits are a part number
      andHalf("-(4|11)[ -]1/2");                                   // as pipe threads from 1 inch on
  const bool metric = units == UnitMode::Millimetre;
  const double scale = metric ? 1 : kMillimetresPerInch;
  // The patterns know only the decimal point, so "M8x1,25" would otherwise be read as a pitch of
  // 1.
  std::ranges::replace(name, ',', '.');
  // Turns "-11-1/2" or "-11 1/2" into "-11.5"; without it the pitch would come from 11 threads.
  name = std::regex_replace(name, andHalf, "-$1.5");
  const bool isMetricThread = NamesMetricThread(name, diameter * scale);
  for (std::sregex_iterator found(name.begin(), name.end(), isMetricThread ? pitch : perInch), end; found != end;
       ++found) {
    const double before = NumberIn((*found)[1]), number = NumberIn((*found)[2]);
    const auto isDiameter = [&](double value) { return bs_IsEqualTol(value, diameter, kPointTolerance); };
    // 6-20 is 20 long, and T8-12 the twelfth of a tray.
    if (!isMetricThread && metric && (isDiameter(before) || isDiameter(number))) continue;
    // A number of 0 threads becomes an infinite pitch, which the range below refuses.
    const double named = (isMetricThread ? number : kMillimetresPerInch / number) / scale;
    // The range tells pitches from lengths. For 6 mm it runs from 0.18 to 1.8, so "M6x20" names no
    // pitch and "M6x1x20" names 1.
    if (named >= kFinest * diameter && named <= kCoarsest * diameter) return named;
  }
  // "1/4 NPT" at 13.7 mm has 18 threads an inch, a pitch of 1.411 mm.
  const std::optional<double> perInchOfPipe = PipeThreadsPerInch(name, diameter * scale);
  return perInchOfPipe ? std::optional(kMillimetresPerInch / *perInchOfPipe / scale) : std::nullopt;
}
