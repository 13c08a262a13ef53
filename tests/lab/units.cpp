/*
 * Converts a length between two units, given by name or code, and prints it with up to 15
 * significant digits.
 */
#include <cstdio>
#include <iterator>

#include "cfiles/base/util.h"
#include "lab/lab.h"

namespace {

// In the order of their codes.
constexpr const char *kUnitNames[] = {"none", "ft", "mi", "km", "um", "uin", "mil", "in", "mm", "cm", "m"};

LengthUnit TakeUnit(LabArguments &arguments, const std::string &meaning) {
  const std::string word = arguments.Word(meaning);
  // The place in the table is the code, so "mm" and "8" mean the same unit. A code must be written
  // plainly: "08" is refused.
  for (int code = 0; code < std::ssize(kUnitNames); ++code) {
    if (word == kUnitNames[code] || word == std::to_string(code)) return static_cast<LengthUnit>(code);
  }
  lab_Fail("there is no unit \"" + word + "\"");
}

void Units(LabArguments &arguments) {
  const double value = arguments.Number("VALUE");
  // Declarations in one line are initialised from left to right, so FROM is taken before TO.
  const LengthUnit from = TakeUnit(arguments, "FROM"), to = TakeUnit(arguments, "TO");
  arguments.End();
  std::printf("%.15g\n", util_ConvertLength(from, value, to));
}

const LabVerb kVerb{"units", "VALUE FROM TO",
                    "converts a length; units by code 0..10 or name: none ft mi km um uin mil in mm cm m", Units};

}  // namespace
