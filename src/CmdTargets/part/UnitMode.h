// The unit of a part's numbers. Changing it converts nothing.
#pragma once

#include <cstdint>

#include "cfiles/base/util.h"

// The numbers are stored in part files and settings.
enum class UnitMode : std::int32_t { Inch = 0, Millimetre = 1 };

constexpr UnitMode UnitModeOf(bool metric) { return metric ? UnitMode::Millimetre : UnitMode::Inch; }
inline constexpr UnitMode kUnitModes[] = {UnitMode::Inch, UnitMode::Millimetre};

// A value that is kept once for each unit.
template <class T>
struct PerUnit {
  T inch{}, millimetre{};

  constexpr T &operator[](UnitMode mode) { return mode == UnitMode::Inch ? inch : millimetre; }
  constexpr const T &operator[](UnitMode mode) const { return mode == UnitMode::Inch ? inch : millimetre; }
  friend bool operator==(const PerUnit &, const PerUnit &) = default;
};

inline constexpr PerUnit<double> kMillimetresPer{kMillimetresPerInch, 1};

// The radius of the tool that defaults are made for.
inline constexpr PerUnit<double> kBaseLength{0.25, 6};
// Half the thickness of the stock around a flat part.
inline constexpr PerUnit<double> kDefaultStockThickness{0.25, 6};
