/*
 * Converts lengths by one table of factors to and from centimetres, and asks for or removes files
 * on disk. Every conversion goes through SizeOf, so a new unit needs only its line there and its
 * name in the enum.
 */
#include "cfiles/base/util.h"

#include <cstdio>

#include "cfiles/base/files/InputFile.h"
#include "cfiles/base/files/diskname.h"

namespace {

// The two factors are reciprocals and must be changed together, or a length would not survive the
// way there and back.
struct UnitSize {
  double toCm, fromCm;
  bool metric;
};

UnitSize SizeOf(LengthUnit unit) {
  using enum LengthUnit;
  switch (unit) {
    case Foot: return {30.48, 0.032808398950131226, false};
    case Mile: return {160934.4, 6.213711922373339e-6, false};
    case Kilometre: return {100000, 0.00001, true};
    case Micron: return {0.0001, 10000, true};
    case MicroInch: return {2.54e-6, 393700.7874015748, false};
    case Mil: return {0.00254, 393.70078740157476, false};
    case Inch: return {2.54, 0.39370078740157477, false};
    case Millimetre: return {0.1, 10, true};
    case Centimetre: return {1, 1, true};
    case Metre: return {100, 0.01, true};
    case None: break;
  }
  // None and unknown numbers end here; as they don't count as metric, their base unit is Inch.
  return {1, 1, false};
}

}  // namespace

double util_LengthToCm(LengthUnit unit, double value) { return value * SizeOf(unit).toCm; }
double util_LengthFromCm(LengthUnit unit, double value) { return value * SizeOf(unit).fromCm; }

double util_ConvertLength(LengthUnit from, double value, LengthUnit to) {
  if (from == LengthUnit::None || to == LengthUnit::None) return value;
  // 2 feet in millimetres: 2 * 30.48 = 60.96 cm, times 10 is 609.6.
  return util_LengthFromCm(to, util_LengthToCm(from, value));
}

LengthUnit util_BaseLengthUnit(LengthUnit unit) {
  return SizeOf(unit).metric ? LengthUnit::Millimetre : LengthUnit::Inch;
}

bool util_FileExists(const std::string &path) { return InputFile().Open(path) == Status::Ok; }

// A scanner or indexer may hold a new file for a moment, hence the second try.
void util_RemoveFile(const std::string &path) {
  // An empty name means there is nothing to remove.
  const std::string name = diskname_Find(path);
  if (!name.empty() && std::remove(name.c_str()) != 0) std::remove(name.c_str());
}
