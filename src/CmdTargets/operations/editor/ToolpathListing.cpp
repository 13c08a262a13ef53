/*
 * Filters the records of a toolpath into rows and words each row when it is asked for. The
 * constructor runs every record through HasRow and keeps pointers into the toolpath, with a null
 * pointer in front standing for the part number. GetRow hands the pointed-to record to WordsOf,
 * which picks the major word and lets a small function per kind write the rest. HasRow and WordsOf
 * must agree: a kind let in by the one and unknown to the other shows as a row without words.
 */
#include "CmdTargets/operations/editor/ToolpathListing.h"

#include <array>
#include <cmath>
#include <map>

#include "cfiles/base/text/text.h"
#include "cfiles/machining/clsop.h"
#include "cfiles/toolpath/cls.h"
#include "cfiles/toolpath/files/clsapt.h"

namespace {

using Words = std::pair<std::string, std::string>;

bool IsMotionStart(const ClsRecord &record) { return record.IsKeyword("MOTION", "START"); }

// The start of motion has a row only when the operation has feeds, because WordsOf words it as the
// spindle line, which is made from them. Other keywords have one in either case.
bool HasRow(const ClsRecord &record, const MopRecord &op) {
  using enum ClsKind;
  using enum ClsCycleType;
  switch (record.kind) {
    case Keyword: return op.feeds || !IsMotionStart(record);
    // CycleText takes whatever is not a tap, drill or bore for a back bore, so other cycle types
    // have to be kept out here.
    case Cycle: return std::ranges::count(std::array{Drill, Tap, Bore, BackBore}, record.cycle().type) > 0;
    case Feedrate:
    case Goto:
    case Paint:
    case MotionType:
    case Rotabl:
    case GotoAxis: return true;
    default: return record.HasCircle();
  }
}

std::string Numbers(std::initializer_list<double> values, std::string_view between) {
  std::string text;
  for (const double value : values) {
    if (!text.empty()) text += between;
    text_AppendFixed(text, value, 4);
  }
  return text;
}

std::string CircleText(const ClsCircle &c) {
  return Numbers({c.centre.x, c.centre.y, c.centre.z, c.axis.x, c.axis.y, c.axis.z, c.radius}, ", ");
}

std::string PointText(const Vec3 &p) { return Numbers({p.x, p.y, p.z}, ","); }

// The unit comes before the value, and a feed without a unit is the bare number.
std::string FeedText(const ClsFeedrate &feed) {
  return feed.unit.empty() ? text_Fixed(feed.value) : feed.unit + ", " + text_Fixed(feed.value, 2);
}

// Reads op.feeds without a test; WordsOf calls it only after checking them.
std::string SpindleText(const MopRecord &op) {
  return cls_AptSpindleText(*op.toolpath, cls_HasLeftHandTool(op), op.feeds->spindleSpeed);
}

// An absolute clockwise turn about B gives "BAXIS,ABS,", the degrees and ",CLW". The inner
// parentheses make a std::string first, since two character pointers cannot be added.
std::string RotationText(const ClsRotabl &turn) {
  const char *axis = turn.axis == ClsTableAxis::A ? "AAXIS," : turn.axis == ClsTableAxis::B ? "BAXIS," : "CAXIS,";
  return axis + ((turn.absolute ? "ABS," : "INC,") + text_Fixed(turn.degrees)) + (turn.clockwise ? ",CLW" : ",CCLW");
}

// Words end in their own comma, so that a sub-type without a word leaves no gap. UD1 and UD2 may
// repeat, as the cycle's word in front tells them apart.
std::string SubTypeText(ClsCycleSubType subType) {
  using enum ClsCycleSubType;
  static const std::map<ClsCycleSubType, std::string> words{
      {Deep, "DEEP,"},      {Countersink, "CSINK,"}, {BreakChip, "BRKCHP,"}, {Drag, "DRAG,"},     {NoDrag, "NODRAG,"},
      {Manual, "MANUAL,"},  {Back, "BACK,"},         {RightHand, "RIGHT,"},  {LeftHand, "LEFT,"}, {DrillUser1, "UD1,"},
      {DrillUser2, "UD2,"}, {BackUser1, "UD1,"},     {BackUser2, "UD2,"},    {BoreUser1, "UD1,"}, {BoreUser2, "UD2,"}};
  return words.contains(subType) ? words.at(subType) : "";
}

std::string CycleText(const ClsCycle &c, double tipAngle) {
  using Sub = ClsCycleSubType;
  // Leaves the word out only where it is not wanted; a value of 0 is still written.
  const auto named = [](const char *word, double value, bool wanted = true) {
    return wanted ? word + text_Fixed(value) : "";
  };
  const std::string sub = SubTypeText(c.subType), clear = named(",CLEAR,", c.clearance),
                    dwell = named(",DWELL,", c.dwell);
  const std::string down = text_Fixed(c.depth) + ",IPM,CUT" + clear;
  // A tap gives its threads per inch where the others have ",IPM,CUT", and its dwell is not
  // written.
  if (c.type == ClsCycleType::Tap) {
    const char *tap = c.tapVariant == ClsTapVariant::User1   ? "TAP,UD1,"
                      : c.tapVariant == ClsTapVariant::User2 ? "TAP,UD2,"
                                                             : "TAP,";
    return tap + sub + text_Fixed(c.depth) + named(",TPI,", c.threadsPerInch) + clear;
  }
  if (c.type == ClsCycleType::Drill) {
    const std::string angle = c.subType == Sub::Countersink ? text_Fixed(tipAngle) + ',' : "";
    return "DRILL," + sub + angle + down +
           named(",INCR,", c.increment, c.subType == Sub::Deep || c.subType == Sub::BreakChip) + dwell;
  }
  if (c.type == ClsCycleType::Bore)
    return "BORE," + sub + down + dwell + named(",ORIENT,", c.orient, c.subType == Sub::NoDrag);
  // What is left is a back bore. Its sub-type Back would repeat the word, as "BORE,BACK,BACK,".
  return "BORE,BACK," + (c.subType == Sub::Back ? "" : sub) + down + dwell + named(",ORIENT,", c.orient);
}

Words WordsOf(const ClsRecord &record, const MopRecord &op) {
  // Must come before the switch, which would write the record as a plain keyword.
  if (IsMotionStart(record) && op.feeds) return {"SPINDL/", SpindleText(op)};
  switch (record.kind) {
    case ClsKind::Feedrate: return {"FEDRAT/", FeedText(record.feedrate())};
    case ClsKind::Goto: return {"GOTO/", PointText(record.position())};
    case ClsKind::GotoAxis: return {"GOTO/", PointText(record.position()) + ',' + PointText(record.gotoAxis().axis)};
    case ClsKind::Circle: return {"CIRCLE/", CircleText(record.circle())};
    case ClsKind::Hparms: return {"HPARMS/", CircleText(record.circle())};
    case ClsKind::Sparms: return {"SPARMS/", CircleText(record.circle())};
    case ClsKind::Paint: return {"FEDRAT/", record.paint().word};
    case ClsKind::Keyword: return {record.keyword().keyword + '/', record.keyword().text};
    case ClsKind::Cycle: return {"CYCLE/", CycleText(record.cycle(), op.toolpath->tipAngle)};
    case ClsKind::MotionType: return {"MARKER/", std::string(cls_MotionCodeName(record.motion()))};
    case ClsKind::Rotabl: return {"ROTABL/", RotationText(record.rotabl())};
    default: return {};
  }
}

}  // namespace

// The rows point into the operation's own records, so both the operation and its toolpath have to
// outlive the listing's use.
ToolpathListing::ToolpathListing(const MopRecord &operation) : op(&operation) {
  if (!op->partNumber.empty()) records.push_back(nullptr);
  for (ClsRecord &record : op->toolpath->records) {
    if (HasRow(record, *op)) records.push_back(&record);
  }
}

ListingRow ToolpathListing::GetRow(int row) const {
  if (row < 0 || row >= GetRowCount()) return {};
  if (!records[row]) return {0, "PARTNO ", op->partNumber};
  auto [majorWord, minorWords] = WordsOf(*records[row], *op);
  return {row + 1, std::move(majorWord), std::move(minorWords)};
}

// Counts the rows that lie before the index. With records A, B and C, of which B has no row, and
// no part number, index 1 passes A, stops at B and gives row 1, that of C.
int ToolpathListing::RowOfRecordAt(int index) const {
  if (records.empty()) return 0;
  // Skips the part number, whose null pointer would match no record and hold the count at 0.
  int row = records.front() ? 0 : 1;
  for (const ClsRecord &record : op->toolpath->records) {
    if (index-- <= 0) break;
    if (&record == GetRecord(row)) ++row;
  }
  // An index behind the last row gives the last row. It also brings 1 back to 0 when the part
  // number is the sole row.
  return std::min(row, GetRowCount() - 1);
}
