#include "ppg/engine/PostWords.h"

#include <algorithm>

#include "cfiles/base/text/text.h"
#include "cfiles/base/util.h"
#include "ppg/MStr.h"
#include "ppg/engine/PostAbsolute.h"
#include "ppg/engine/PostBlock.h"
#include "ppg/engine/PostFeed.h"
#include "ppg/engine/PostRotary.h"

namespace {

using enum PostSlot;

void SetToolInt(PostRun &run, PostSlot slot, int value) {
  run.definition.TOOLCHANGE_Use2DigitFormat ? Tab_SetIntTwoDigits(run[slot], value) : run.SetInt(slot, value);
}

// Each of these gives whether it changed the variable.

bool ChangeToolInt(PostRun &run, PostSlot slot, int value) {
  if (value == run.Int(slot)) return false;
  SetToolInt(run, slot, value);
  run.MarkChanged(slot);
  return true;
}

bool ChangeToolLength(PostRun &run, double length) {
  constexpr int kDecimals = 3;
  const double rounded = postmath_RoundToDecimals(length, kDecimals);
  if (!postmath_Differ(rounded, run.Real(ToolLength), kDecimals)) return false;
  Tab_SetReal(run[ToolLength], rounded);
  return true;
}

bool ChangeSpeed(PostRun &run, PostSlot slot, double speed) {
  const PostDefinition &d = run.definition;
  const double wanted = postmath_RoundToDecimals(speed * d.SPINDLE_ScaleFactor, d.SPINDLE_NumOfDecimalPlaces);
  const double limited = postmath_Limited(wanted, d.SPINDLE_LowValue, d.SPINDLE_HighValue);
  if (limited != wanted) run.CountWarning();
  if (!postmath_Differ(limited, run.Real(slot), d.SPINDLE_NumOfDecimalPlaces)) return false;
  Tab_FormatSpindle(run[slot], limited, PpgTabUtil_SpindleFormat(d));
  return true;
}

bool ChangeText(PostRun &run, PostSlot slot, std::string_view text) {
  if (text == run.Text(slot)) return false;
  run.SetText(slot, text);
  return true;
}

// The next other tool of the program; after the last one comes the first.
int ToolAfter(const PostFileState &file, int tool) {
  const ElemArray<int> &tools = file.toolNumbers;
  if (tools.empty()) return 0;
  const int *next =
      std::find_if(tools.begin() + file.toolsLoaded, tools.end(), [&](int other) { return other != tool; });
  return next == tools.end() ? tools[0] : *next;
}

// The load on each tooth stays when the post allows no more than a lower speed.
void FollowSpeedLimit(PostRun &run, double wanted) {
  const double written = run.Real(SpindleSpd), share = written < wanted ? written / wanted : 1;
  post_NoteLimit(run, "spindle speed", wanted, written, share < 1 ? "; feeds per minute are reduced with it" : "");
  if (std::exchange(run.file.speedShare, share) == share) return;
  if (post_SetFeedsAgain(run)) post_WriteFeedrateBlock(run);
}

bool ChangeSpeeds(PostRun &run, const PostSpindleWord &spindle) {
  const PostDefinition &d = run.definition;
  const bool inRpm = spindle.mode == PostSpindleWord::Rpm;
  bool changed = ChangeSpeed(run, SpindleSpd, *spindle.speed);
  FollowSpeedLimit(run, postmath_RoundToDecimals(*spindle.speed * d.SPINDLE_ScaleFactor, d.SPINDLE_NumOfDecimalPlaces));
  changed |= ChangeSpeed(run, SpindleSpdMax, spindle.maximumSpeed);
  changed |= ChangeText(run, SpindleSpdType, inRpm ? d.SPINDLE_ConstantRotationSpeed : d.SPINDLE_ConstantSurfaceSpeed);
  return changed;
}

void CheckSpeedIsKnown(PostRun &run) {
  if (run.file.spindleClockwise) return;
  run.CountError("The spindle is switched on without a speed.");
}

void StopSpindle(PostRun &run) {
  run.file.spindleOn = false;
  run.SetText(SpindleArc, run.definition.SPINDLE_OffCode);
  post_WriteBlock(run, "[SPINDLE_ARC]", PostWriteMode::NumberedWhole);
}

const std::string &CoolantCode(const PostDefinition &d, PostCoolantWord::Kind kind) {
  switch (kind) {
    case PostCoolantWord::Mist: return d.MISCELLANEOUS_CoolantMist;
    case PostCoolantWord::Flood: return d.MISCELLANEOUS_CoolantFlood;
    case PostCoolantWord::Thru: return d.MISCELLANEOUS_CoolantThru;
    case PostCoolantWord::Tap: return d.MISCELLANEOUS_CoolantTap;
    case PostCoolantWord::On: return d.MISCELLANEOUS_CoolantOn;
    default: return d.MISCELLANEOUS_CoolantOff;
  }
}

// Has the position, the spindle and the feed written anew. Words in the macro itself count as written.
void BeforeToolChangeMacro(PostRun &run) {
  for (int axis = 0; axis < 3 && !run.IsIncremental(); ++axis) run.MarkChanged(ppg_AxisSlot(NextX, axis));
  if (run.file.spindleOn) run.MarkChanged(SpindleBlk);
  if (run.file.feed) run.MarkChanged(FeedrateBlk);
  run.Forget(BefGcode);
}

// A line of a tool change as the machine reads it, in capitals. Round brackets hold a comment there, whatever else the
// post has for it.
std::string CodesOf(const std::string &line, const PostDefinition &definition) {
  std::string codes = post_WithoutComments(line, definition);
  std::string_view comment, before, behind;
  while (MStr_SplitEnclosed(codes, '(', ')', comment, before, behind) != kNoPair)
    codes = std::string(before).append(behind);
  MStr_ToUpper(codes);
  return codes;
}

bool StartsSpindle(std::string_view codes) {
  return MStr_Holds(codes, "[SPINDLE_ARC]") || MStr_Holds(codes, "[SPINDLE_BLK]") || MStr_HasCode(codes, 'M', 3, 4) ||
         MStr_HasCode(codes, 'M', 13, 14);
}

// Whether the spindle has to stand there: someone may have a hand at the tool, or it is measured.
bool Halts(std::string_view codes) {
  return MStr_HasCode(codes, 'M', 0, 1) || MStr_HasCode(codes, 'M', 5, 5) || MStr_HasCode(codes, 'G', 31, 31) ||
         MStr_HasCode(codes, 'G', 37, 38);
}

bool ChangesTool(std::string_view codes) { return MStr_HasCode(codes, 'M', 6, 6); }

bool GoesDown(std::string_view codes) { return MStr_Holds(codes, "[NEXT_Z]") || MStr_Holds(codes, "[NEXT_NONMDL_Z]"); }

// Coolant, a lock of the spindle, or the choice of the next tool.
bool LeavesToolAlone(std::string_view codes) {
  return MStr_HasCode(codes, 'M', 7, 9) || MStr_HasCode(codes, 'M', 19, 19) || MStr_Holds(codes, "[CLNT_CODE]") ||
         MStr_Holds(codes, "T[NEXT_TOOL_NUM]");
}

bool GoesAcross(std::string_view codes) {
  return MStr_Holds(codes, "[NEXT_X]") || MStr_Holds(codes, "[NEXT_NONMDL_X]");
}

// To a macro of the control, which may do anything, or to its tool changer.
bool HandsOver(std::string_view codes) {
  return MStr_HasCode(codes, 'M', 60, 99) || MStr_HasCode(codes, 'G', 65, 67) || MStr_Holds(codes, "T[TOOL_NUM]");
}

// Whether the spindle shall stand in the cut, as for a drag knife: once the new tool is in and has come down, the macro
// ends by switching the spindle off. With anything else behind that, a hand or a probe may be at the tool. If the macro
// changes no tool, the new one counts as in when the macro goes across.
bool LeavesSpindleOff(const PostLines &macro, const PostDefinition &definition) {
  bool isIn = false, isDown = false, isOff = false;
  for (const std::string &line : macro) {
    const std::string codes = CodesOf(line, definition);
    if (MStr_IsBlank(codes) || (isOff && LeavesToolAlone(codes))) continue;
    const bool changes = ChangesTool(codes) || MStr_HasCode(codes, 'M', 0, 1);
    isDown = !changes && (isDown || (isIn && GoesDown(codes)));
    isOff = isDown && MStr_HasCode(codes, 'M', 5, 5) && !HandsOver(codes);
    isIn |= changes || GoesAcross(codes);
  }
  return isOff;
}

// The first line with which the program may start the spindle, behind all stops; null where the macro itself does so
// before the tool goes down, or leaves it off.
const std::string *FirstLineToStartWith(PostRun &run, const PostLines &macro) {
  if (LeavesSpindleOff(macro, run.definition)) return nullptr;
  const std::string *first = macro.begin();
  bool hasSpeed = false, turns = false, turnsTooLate = false;
  for (const std::string &line : macro) {
    const std::string codes = CodesOf(line, run.definition);
    const bool halts = Halts(codes), stops = halts || ChangesTool(codes);
    if (stops) first = &line + 1;
    hasSpeed |= run.macros.Line(codes).namesSpindle;
    turns = (turns && !stops) || (StartsSpindle(codes) && !halts);
    turnsTooLate = !stops && (turnsTooLate || (GoesDown(codes) && !(hasSpeed && turns)));
  }
  return hasSpeed && turns && !turnsTooLate ? nullptr : first;
}

// Starts the spindle at the end of the line or, if the line goes down but has no place for that, in a block before it.
// False if the line neither has a place nor goes down.
bool StartSpindleWith(PostRun &run, const std::string &line) {
  const PostMacroLine &parsed = run.macros.Line(line);
  const bool endsInComment = !post_WithoutComments(line + '.', run.definition).ends_with('.');
  const bool hasPlace = parsed.movesLinearAxis && !parsed.namesSpindle && !endsInComment;
  if (!hasPlace && !GoesDown(line)) return false;
  run.MarkChanged(SpindleBlk);
  if (!hasPlace) post_WriteSpindleBlock(run);
  return true;
}

int WriteToolChangeMacro(PostRun &run, const PostLines &macro) {
  const std::string *first = FirstLineToStartWith(run, macro);
  bool isDue = first && run.IsChanged(SpindleBlk);
  int written = 0;
  for (const std::string &line : macro) {
    run.MarkWritten(SpindleBlk);
    if (isDue && &line >= first) isDue = !StartSpindleWith(run, line);
    written += post_WriteBlock(run, line, PostWriteMode::Plain);
  }
  if (isDue) run.MarkChanged(SpindleBlk);
  return written;
}

// Whether the last line of the macro sets the coolant. Any later line might switch it off again.
bool EndsWithCoolant(const PostLines &macro) {
  bool ends = false;
  for (const std::string &line : macro) ends = MStr_IsBlank(line) ? ends : MStr_Holds(line, "[CLNT_CODE]");
  return ends;
}

void AfterToolChangeMacro(PostRun &run, const PostLines &macro) {
  post_StayAbsoluteAfter(run, macro);
  run.Forget(BefGcode);
  run.Forget(BefPmode);
  for (const PostSlot slot : {FeedrateBlk, RotationFeedvalue, NextI, NextJ, NextK}) run.MarkChanged(slot);
  if (EndsWithCoolant(macro)) {
    run.SetInt(CoolantMode, kCoolantWritten);
  } else if (run.Int(CoolantMode) == kCoolantWithMove) {
    run.SetInt(CoolantMode, kCoolantWritten);
    post_WriteBlock(run, "[CLNT_CODE]", PostWriteMode::NumberedWhole);
  } else if (run.file.coolantOn) {
    run.SetInt(CoolantMode, kCoolantOwnBlock);
  }
}

void SetFileName(PostRun &run, PostSlot shortName, PostSlot longName, std::string_view path) {
  run.SetText(longName, path);
  run.SetText(shortName, path.substr(bs_DirPartLength(path)));
}

void StartOperation(PostRun &run, std::string_view name) {
  post_ResetToolAxis(run);
  run.tiltIsOver = post_IsTilted(run);
  postcmd_SetOperationNameText(name, run.file.names);
  PpgTab_SetOperationName(run, run.file.names.operationName);
  PpgTab_SetComment(run, run.file.names.operationName);
}

// In a mirrored part the tool runs on the other side. A post that mirrors may have the lines exchanged by hand; then
// they are right as they stand.
bool ExchangesSides(const PostRun &run) {
  const auto isG41 = [](const std::string &line) { return MStr_HasCode(line, 'G', 41, 41); };
  return run.IsMirrored(2) && std::ranges::any_of(run.definition.TOOLCHANGE_CutComLeft, isG41);
}

}  // namespace

void post_PostWord(PostRun &run, const PostClKeyword &word) {
  const auto &[keyword, text] = word;
  if (keyword == "TLDATA") post_ResetToolAxis(run);
  if (keyword == "LOADTL") PpgTab_SetToolChange(run, postcmd_ParseToolLoad(text));
  if (keyword == "TLDATA") PpgTab_SetToolData(run, postcmd_ParseToolData(text));
  if (keyword == "SPINDL") PpgTab_SetSpindle(run, postcmd_ParseSpindle(text));
  if (keyword == "COOLNT") PpgTab_SetCoolant(run, postcmd_ParseCoolant(text));
  if (keyword == "CUTTER") PpgTab_SetCutter(run, postcmd_ParseCutter(text));
  if (keyword == "MODE") PpgTab_SetUnitScale(run, postcmd_ParseMode(text));
  if (keyword == "MOPNM") StartOperation(run, text);
  if (keyword == "PPRINT") PpgTab_SetComment(run, text);
  if (keyword == "DWELL") run.CountWarning();  // a definition has no words for it
}

void post_WriteCutcom(PostRun &run, std::string_view side) {
  const PostDefinition &d = run.definition;
  const bool switchesOn = side == "LEFT" || side == "RIGHT";
  run.file.cutcomDue.reset();
  if (switchesOn && post_IsToolChangeDue(run) && ppg_HasText(post_ToolChangeMacro(run))) {
    run.file.cutcomDue = side;  // the macro, which comes with the next move, would switch it off again
    return;
  }
  run.SetText(CirPlane, d.CIRCLE_XYPlaneCode);
  const bool left = (side == "LEFT") != ExchangesSides(run);
  const PostLines &on = left ? d.TOOLCHANGE_CutComLeft : d.TOOLCHANGE_CutComRight;
  post_WriteLines(run, switchesOn ? on : d.TOOLCHANGE_CutComOff, PostWriteMode::Whole);
}

const PostLines &post_ToolChangeMacro(const PostRun &run) {
  return run.Int(FlgTlchangetimes) == 1 ? run.definition.TOOLCHANGE_FirstMacro : run.definition.TOOLCHANGE_Macro;
}

int post_WriteToolChange(PostRun &run) {
  if (!post_IsToolChangeDue(run)) return 0;
  run.MarkWritten(ToolNum);
  const PostLines &macro = post_ToolChangeMacro(run);
  if (!ppg_HasText(macro)) return 0;
  BeforeToolChangeMacro(run);
  const int written = WriteToolChangeMacro(run, macro);
  AfterToolChangeMacro(run, macro);
  return written;
}

void post_WritePendingBlocks(PostRun &run) {
  post_WriteSpindleBlock(run);
  post_WriteCoolantBlock(run);
}

void PpgTab_SetToolChange(PostRun &run, const PostToolLoad &load) {
  const int tool = load.toolNumber.value_or(run.Int(ToolNum));
  SetToolInt(run, PrevToolNum, run.Int(ToolNum));
  run.file.toolsLoaded += load.toolNumber.has_value();
  SetToolInt(run, NextToolNum, ToolAfter(run.file, tool));
  bool changed = ChangeToolInt(run, ToolNum, tool);
  changed |= ChangeToolInt(run, ToolAdjstReg, load.adjustRegister);
  changed |= ChangeToolLength(run, load.length * run.UnitScale());
  if (changed) run.SetInt(FlgTlchangetimes, run.Int(FlgTlchangetimes) + 1);
}

void PpgTab_SetToolData(PostRun &run, const PostToolData &data) {
  Tab_CopyValue(run[PrevToolNumFlutes], run[ToolNumFlutes]);
  SetToolInt(run, PrevToolAdjstReg, run.Int(ToolAdjstReg));
  SetToolInt(run, PrevToolCutcomReg, run.Int(ToolCutcomReg));
  Tab_CopyValue(run[PrevToolZoffset], run[ToolZoffset]);
  run.SetInt(ToolNumFlutes, data.flutes);
  SetToolInt(run, ToolAdjstReg, data.adjustRegister);
  SetToolInt(run, ToolCutcomReg, data.compensationRegister);
  Tab_SetReal(run[ToolZoffset], run.Scaled(data.zOffset, 2));
}

void PpgTab_SetFirstTool(PostRun &run, const PostToolLoad &load) {
  run.SetInt(FirstToolNum, load.toolNumber.value_or(0));
}

void PpgTab_SetCutter(PostRun &run, const PostCutterWord &cutter) {
  Tab_SetReal(run[ToolRad], cutter.radius * run.UnitScale());
  Tab_SetReal(run[ToolDia], 2 * cutter.radius * run.UnitScale());
  Tab_SetReal(run[ToolLength], cutter.length * run.UnitScale());
}

void PpgTab_SetSpindle(PostRun &run, const PostSpindleWord &spindle) {
  if (spindle.state != PostSpindleWord::On) return StopSpindle(run);
  const PostDefinition &d = run.definition;
  if (!spindle.speed) CheckSpeedIsKnown(run);
  const bool clockwise = spindle.clockwise.value_or(spindle.speed || run.file.spindleClockwise.value_or(true));
  run.file.spindleClockwise = clockwise;
  bool changed = !std::exchange(run.file.spindleOn, true);
  if (spindle.speed) changed |= ChangeSpeeds(run, spindle);
  changed |=
      ChangeText(run, SpindleArc, clockwise ? d.SPINDLE_ClockwiseRotationCode : d.SPINDLE_CClockwiseRotationCode);
  if (changed || !d.GENERAL_ModalSpindle) run.MarkChanged(SpindleBlk);
}

void PpgTab_SetCoolant(PostRun &run, const PostCoolantWord &coolant) {
  if (coolant.kind == PostCoolantWord::Unknown) return;
  run.file.coolantOn = coolant.kind != PostCoolantWord::Off;
  if (!ChangeText(run, ClntCode, CoolantCode(run.definition, coolant.kind))) return;
  run.SetInt(CoolantMode, coolant.withNextMove && run.file.coolantOn ? kCoolantWithMove : kCoolantOwnBlock);
}

void PpgTab_SetUnitScale(PostRun &run, const PostModeWord &mode) {
  if (mode.unitCode == 0) return;  // a MODE of another kind
  run.file.unitCode = mode.unitCode;
  const bool metricOutput = run.definition.GENERAL_Units != 0;
  double scale = 1;
  if (metricOutput && mode.unitCode == kPostInchUnit) scale = kMillimetresPerInch;
  if (!metricOutput && mode.unitCode == kPostMillimetreUnit) scale = 1 / kMillimetresPerInch;
  Tab_SetReal(run[ScaleForUnits], scale);
}

void PpgTab_SetComment(PostRun &run, std::string_view text) {
  const PostDefinition &d = run.definition;
  const std::string_view start = MStr_SkipLeading(text, ' ');
  run.commentIsMacro = start.starts_with('$');
  if (start.empty()) return run.SetText(Comment, "");
  if (run.commentIsMacro) return run.SetText(Comment, MStr_SkipLeading(start.substr(1), ' '));
  run.SetText(Comment, d.GENERAL_CommentStartChar + post_Confined(std::string(text), d) + d.GENERAL_CommentEndChar);
}

void PpgTab_SetPostName(PostRun &run, std::string_view path) {
  SetFileName(run, PostName, PostNameLong, text_Utf8ToCp1252(path));
}

void PpgTab_SetInputFileName(PostRun &run, std::string_view path) {
  SetFileName(run, InputfileName, InputfileNameLong, text_Utf8ToCp1252(path));
}

void PpgTab_SetPartNumber(PostRun &run, std::string_view text) { run.SetText(Partnum, text); }
void PpgTab_SetPartName(PostRun &run, std::string_view text) { run.SetText(Partname, text); }
void PpgTab_SetPartFileName(PostRun &run, std::string_view text) {
  SetFileName(run, QxpfileName, QxpfileNameLong, text);
}
void PpgTab_SetOperationName(PostRun &run, std::string_view text) { run.SetText(MopName, text); }
