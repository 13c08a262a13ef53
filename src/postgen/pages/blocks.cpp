/*
 * Puts together block formats from bracketed placeholders, using the axis order, arc format and
 * modal setting of a definition, and joins alternative codes for samples. The arc and helix
 * defaults both end their motion words through ArcWords. Nothing here changes the definition.
 */
#include "postgen/pages/blocks.h"

#include <algorithm>
#include <vector>

#include "ppg/ppgfile.h"

namespace {

std::string ArcWords(int format, PostPlane plane) {
  // Indexed by the plane's numeric value, so the entries must keep the order of PostPlane.
  constexpr const char *kCentres[kPlaneCount] = {"[NEXT_I][NEXT_J]", "[NEXT_K][NEXT_I]", "[NEXT_J][NEXT_K]"};
  std::string words;
  // The centre comes before the radius: kCenterAndRadius with the second plane gives
  // "[NEXT_K][NEXT_I][NEXT_R]". A format that matches none of the three gives no words.
  if (format == kCenterAndRadius || format == kCenterOnly) words += kCentres[static_cast<int>(plane)];
  if (format == kCenterAndRadius || format == kRadiusOnly) words += "[NEXT_R]";
  return words;
}

}  // namespace

std::string DefaultLinearBlock(const PostDefinition &definition) {
  return definition.MOTION_BlockPrefix + "[G_CODE]" + ppg_AxisWords(definition.MOTION_Order) +
         definition.MOTION_BlockPostfix;
}

std::string DefaultRapidBlock(const PostDefinition &definition) {
  // Z moves on a line of its own before X and Y. With modal G codes the second line leaves the
  // code out, as the first still applies: "[G_CODE][NEXT_Z]", then "[NEXT_X][NEXT_Y]".
  return std::string("[G_CODE][NEXT_Z]\r\n") + (definition.GENERAL_ModalGCode ? "" : "[G_CODE]") + "[NEXT_X][NEXT_Y]";
}

std::string DefaultArcBlock(const PostDefinition &definition, PostPlane plane) {
  return "[CIR_PLANE]\r\n[G_CODE]" + ppg_AxisWords(definition.MOTION_Order) + ArcWords(definition.CIRCLE_Format, plane);
}

std::string DefaultHelixBlock(const PostDefinition &definition, PostPlane plane, std::string_view lead) {
  // The axes are fixed as X, Y, Z here, whereas the arc block follows MOTION_Order.
  return "[CIR_PLANE]\r\n[G_CODE][NEXT_X][NEXT_Y][NEXT_Z]" + ArcWords(definition.CIRCLE_Format, plane).append(lead);
}

std::string DefaultRotaryBlock(std::string_view code) {
  return std::string(code) +
         "[NEXT_X][NEXT_Y][NEXT_Z][ROTATION_AXIS][ROTATION_DIR][ANGLE][FEEDRATE_CODE][ROTATION_FEEDVALUE]";
}

std::string ArcCodeChoices(const std::string &clockwise, const std::string &counterClockwise) {
  if (clockwise.empty() || clockwise == counterClockwise) return counterClockwise;
  return '{' + clockwise + '/' + counterClockwise + '}';
}

std::string PlaneCodeChoices(const PostDefinition &definition) {
  std::vector<std::string> codes;
  std::string joined;
  for (const std::string &code :
       {definition.CIRCLE_XYPlaneCode, definition.CIRCLE_ZXPlaneCode, definition.CIRCLE_YZPlaneCode}) {
    // Empty and repeated codes are skipped: G17, G18, G17 give "{G17/G18}".
    if (code.empty() || std::ranges::count(codes, code) > 0) continue;
    // The slash depends on `codes` still being without this code, so the push must come after.
    joined += (codes.empty() ? "" : "/") + code;
    codes.push_back(code);
  }
  return codes.size() > 1 ? '{' + joined + '}' : joined;
}
