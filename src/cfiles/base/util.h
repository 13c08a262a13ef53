// The units of length that imported files declare, and conversion between them, by way of centimetres; and the
// question whether a file is there.
#pragma once

#include <cstdint>
#include <string>

inline constexpr double kMillimetresPerInch = 25.4;

// A number without a name here counts as centimetres.
enum class LengthUnit : std::int32_t {
  None = 0,
  Foot = 1,
  Mile = 2,
  Kilometre = 3,
  Micron = 4,
  MicroInch = 5,
  Mil = 6,
  Inch = 7,
  Millimetre = 8,
  Centimetre = 9,
  Metre = 10,
};

double util_LengthToCm(LengthUnit unit, double value);
double util_LengthFromCm(LengthUnit unit, double value);

// The value stays as it is when either unit is None.
double util_ConvertLength(LengthUnit from, double value, LengthUnit to);

// The unit of a part that suits a file in `unit`: Millimetre for the metric ones, else Inch.
LengthUnit util_BaseLengthUnit(LengthUnit unit);

// Whether the path names a plain file that can be read.
bool util_FileExists(const std::string &path);
inline bool util_CanOpen(const std::string &path) { return util_FileExists(path); }
// Where it can; a file that stays is only litter.
void util_RemoveFile(const std::string &path);
