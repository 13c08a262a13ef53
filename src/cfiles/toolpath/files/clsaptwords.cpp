/*
 * Builds the pieces from which lines of APT CL text are put together: points, frames, angles and
 * the long CYCLE statement. Numbers become text through text_Fixed, and no function keeps state,
 * so they can be called in any order. For a cycle, a helper picks the words that name its variant,
 * and cls_AptCycleText adds feed, clearance, dwell and the like behind them.
 */
#include "cfiles/toolpath/files/clsaptwords.h"

#include <algorithm>

#include "cfiles/base/text/text.h"

namespace {

// ",WORD,1.000000"
std::string Named(std::string_view word, double value) { return "," + std::string(word) + "," + text_Fixed(value); }

// The depth is put in here and not by the caller, because a countersink's tip angle has to stand
// before it: 90 and 5 give CSINK,90.000000,5.000000.
std::string DrillWords(const ClsCycle &cycle, double tipAngle) {
  const std::string depth = text_Fixed(cycle.depth);
  switch (cycle.subType) {
    case ClsCycleSubType::Drill: return depth;
    case ClsCycleSubType::Deep: return "DEEP," + depth;
    case ClsCycleSubType::Countersink: return "CSINK," + text_Fixed(tipAngle) + "," + depth;
    case ClsCycleSubType::BreakChip: return "BRKCHP," + depth;
    case ClsCycleSubType::DrillUser1: return "UD1," + depth;
    case ClsCycleSubType::DrillUser2: return "UD2," + depth;
    default: return "";
  }
}

// The user variant stands before the hand, and the closing comma waits for the depth: User2 with
// LeftHand gives "UD2,LEFT,". A sub type other than LeftHand counts as right.
std::string TapWords(const ClsCycle &cycle) {
  const std::string hand = cycle.subType == ClsCycleSubType::LeftHand ? "LEFT," : "RIGHT,";
  if (cycle.tapVariant == ClsTapVariant::User1) return "UD1," + hand;
  return cycle.tapVariant == ClsTapVariant::User2 ? "UD2," + hand : hand;
}

std::string BoreWords(ClsCycleSubType subType) {
  switch (subType) {
    case ClsCycleSubType::NoDrag: return "NODRAG,";
    case ClsCycleSubType::Manual: return "MANUAL,";
    case ClsCycleSubType::Back: return "BACK,";
    case ClsCycleSubType::BoreUser1: return "UD1,";
    case ClsCycleSubType::BoreUser2: return "UD2,";
    default: return "DRAG,";
  }
}

std::string BackBoreWords(ClsCycleSubType subType) {
  if (subType == ClsCycleSubType::BackUser1) return "BACK,UD1,";
  return subType == ClsCycleSubType::BackUser2 ? "BACK,UD2," : "BACK,";
}

}  // namespace

std::string cls_AptPoints(std::string_view word, std::initializer_list<Vec3> points) {
  std::string line(word);
  char separator = '/';
  for (const Vec3 &point : points) {
    // std::exchange hands out the slash once and a comma from then on. An empty list leaves the
    // bare word.
    for (const double value : {point.x, point.y, point.z}) line += std::exchange(separator, ',') + text_Fixed(value);
  }
  return line;
}

std::string cls_AptFrame(const CoordFrame &msys) {
  return cls_AptPoints("MSYS", {msys.origin, msys.axes.x, msys.axes.y, msys.axes.z});
}

std::string cls_AptAngle(const ClsRotaryAngle &angle) {
  return text_Fixed(angle.degrees) + (angle.clockwise ? ",CLW" : ",CCLW");
}

std::string_view cls_AptAxisWord(ClsTableAxis axis) {
  switch (axis) {
    case ClsTableAxis::A: return "AAXIS,";
    case ClsTableAxis::B: return "BAXIS,";
    case ClsTableAxis::C: return "CAXIS,";
    default: return "";
  }
}

std::string_view cls_FeedUnitWord(bool metric) { return metric ? "MMPM" : "IPM"; }

// Posts expect the word IPM here in both unit systems.
std::string cls_AptCycleText(const ClsCycle &cycle, double feed, double tipAngle) {
  using enum ClsCycleSubType;
  const std::string depth = text_Fixed(cycle.depth), clearance = Named("CLEAR", cycle.clearance);
  const std::string dwell = Named("DWELL", cycle.dwell), orient = Named("ORIENT", cycle.orient);
  const std::string bore = depth + Named("IPM", feed) + clearance + dwell;
  // An empty string drops out of the sum, so only these two sub types tell an increment. Deep with
  // depth 10, feed 200, clearance 3, increment 2 and dwell 0 gives
  // DRILL,DEEP,10.000000,IPM,200.000000,CLEAR,3.000000,INCR,2.000000,DWELL,0.000000.
  const std::string peck = cycle.subType == Deep || cycle.subType == BreakChip ? Named("INCR", cycle.increment) : "";
  switch (cycle.type) {
    case ClsCycleType::Drill:
      return "DRILL," + DrillWords(cycle, tipAngle) + Named("IPM", feed) + clearance + peck + dwell;
    // A tap tells its threads per inch in place of the feed, which goes unused here.
    case ClsCycleType::Tap:
      return "TAP," + TapWords(cycle) + depth + Named("TPI", cycle.threadsPerInch) + clearance + dwell;
    case ClsCycleType::Bore: return "BORE," + BoreWords(cycle.subType) + bore + (cycle.subType == NoDrag ? orient : "");
    case ClsCycleType::BackBore: return "BORE," + BackBoreWords(cycle.subType) + bore + orient;
    default: return "";
  }
}

// Characters are replaced one for one, so a CR LF pair becomes two spaces.
std::string cls_AptOneLine(std::string_view text) {
  std::string line(text);
  std::ranges::replace_if(
      line, [](char character) { return character == '\r' || character == '\n'; }, ' ');
  return line;
}
