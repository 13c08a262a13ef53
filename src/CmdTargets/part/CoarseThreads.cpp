#include "CmdTargets/part/CoarseThreads.h"

#include <algorithm>
#include <cmath>
#include <span>

#include "cfiles/base/util.h"

namespace {

struct ThreadSize {
  double diameter, pitch;  // in millimetres
};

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

const ThreadSize &Nearest(std::span<const ThreadSize> sizes, double diameter) {
  return *std::ranges::min_element(sizes, {}, [&](const ThreadSize &size) { return DistanceTo(size, diameter); });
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
