#include "ppg/engine/PostCycle.h"

#include <cmath>

#include "cfiles/base/text/text.h"
#include "ppg/MStr.h"
#include "ppg/engine/PostAbsolute.h"
#include "ppg/engine/PostBlock.h"
#include "ppg/engine/PostFeed.h"
#include "ppg/engine/PostMotion.h"
#include "ppg/engine/PostWords.h"

namespace {

using enum PostSlot;
using Type = PostCycleType;

Type ActiveType(const PostRun &run) { return static_cast<Type>(run.Int(CyclType)); }
void SetType(PostRun &run, Type type) { run.SetInt(CyclType, static_cast<int>(type)); }

bool DefinitionHas(const PostDefinition &definition, Type type) {
  if (type == Type::None) return false;
  const PostCycleKind &kind = ppg_CycleKindOf(type);
  return !(definition.*kind.code).empty() && ppg_HasText(definition.*kind.macro);
}

Type TypeOf(const PostClCycle &cycle) {
  const bool dwells = cycle.dwell > 0, orients = cycle.orient > 0;
  switch (cycle.subType) {
    case PostClSubType::Deep: return Type::Deep;
    case PostClSubType::BreakChip: return Type::BreakChip;
    case PostClSubType::CounterSink: return Type::CounterSink;
    case PostClSubType::BoreDrag: return dwells ? Type::BoreDragDwell : Type::BoreDragNoDwell;
    case PostClSubType::BoreNoDrag:
      if (dwells) return orients ? Type::BoreNoDragDwellOrient : Type::BoreNoDragDwellNoOrient;
      return orients ? Type::BoreNoDragNoDwellOrient : Type::BoreNoDragNoDwellNoOrient;
    case PostClSubType::BoreManual: return dwells ? Type::BoreManualDwell : Type::BoreManualNoDwell;
    case PostClSubType::BackBore: return dwells ? Type::BoreReverseDwell : Type::BoreReverseNoDwell;
    case PostClSubType::TapRight: return Type::TapClockwise;
    case PostClSubType::TapLeft: return Type::TapCClockwise;
    case PostClSubType::UserDrill1: return Type::UDDrill01;
    case PostClSubType::UserDrill2: return Type::UDDrill02;
    case PostClSubType::UserTap1: return Type::UDTap01;
    case PostClSubType::UserTap2: return Type::UDTap02;
    case PostClSubType::UserBore1: return Type::UDBore01;
    case PostClSubType::UserBore2: return Type::UDBore02;
    case PostClSubType::UserBackBore1: return Type::UDRBore01;
    case PostClSubType::UserBackBore2: return Type::UDRBore02;
    default:
      if (cycle.type != PostClCycleType::Drill) return Type::None;
      return dwells ? Type::DrillDwell : Type::DrillNoDwell;
  }
}

PostNumberFormat CycleFormat(const PostRun &run, int decimals) {
  return PpgTabUtil_Format(run.definition, decimals, decimals);
}

void SetValue(PostRun &run, PostSlot slot, double value) {
  run.SetNumber(slot, run.Round(value), CycleFormat(run, run.definition.MOTION_NumOfDecimalPlaces));
}

// A dwell that is scaled to milliseconds is a whole number, which a point would make one of seconds.
void SetScaledDwell(PostRun &run, double seconds) {
  const double factor = run.definition.CYCLES_ScaleFactor, dwell = run.Round(factor * seconds);
  const bool whole = factor != 1 && dwell == std::round(dwell);
  run.SetNumber(CyclScaledDwell, dwell, CycleFormat(run, whole ? 0 : run.definition.MOTION_NumOfDecimalPlaces));
}

double AlongZ(const PostRun &run, double length) { return run.Scaled(length, 2); }

void SetShape(PostRun &run, const PostClCycle &cycle) {
  const PostNumberFormat format = PpgTabUtil_PointedFormat(run.definition, 1);
  run.SetNumber(CyclClear, run.Round(AlongZ(run, cycle.clearance)), format);
  run.SetNumber(CyclDepth, run.Round(AlongZ(run, cycle.depth)), format);
  run.SetNumber(CyclTlangl, cycle.countersinkAngle, format);
  run.SetNumber(CyclDia, run.Round(AlongZ(run, cycle.countersinkDiameter)), format);
  SetValue(run, CyclClearPlusDepth, run.Real(CyclClear) + run.Real(CyclDepth));
  SetValue(run, CyclNegClearPlusDepth, -run.Real(CyclClearPlusDepth));
  SetValue(run, CyclIncr, AlongZ(run, cycle.increment));
  if (cycle.increment > kZeroTolerance) SetValue(run, CyclNumSteps, cycle.depth / cycle.increment);
  SetValue(run, CyclDwell, cycle.dwell);
  SetScaledDwell(run, cycle.dwell);
  SetValue(run, CyclOrient, cycle.orient);
}

void SetFeed(PostRun &run, PostSlot slot, double feed) {
  run.SetNumber(slot, feed, CycleFormat(run, run.definition.FEEDRATE_NumOfDecimalPlaces));
}

// A tap breaks at any other feed than speed times pitch, so where its macro would write another, that is an error.
void SetTappingFeed(PostRun &run) {
  const PostDefinition &d = run.definition;
  const double pitch = run.UnitScale() * run.file.cycle.pitch;  // a feed is no length: the axes' scale is not in it
  const double exact = run.Real(SpindleSpd) * pitch * d.FEEDRATE_ScaleFactor;
  const double wanted = postmath_RoundToDecimals(exact, d.FEEDRATE_NumOfDecimalPlaces);
  const double feed = pitch != 0 ? post_LimitedFeed(d, wanted) : 0;
  SetFeed(run, CyclIpr, feed);
  if (feed != wanted) run.Remark(text_Format("Feed Rate %f -> %.0f", wanted, std::trunc(feed)));
  const bool tapsByIt = run.file.cycle.type == PostClCycleType::Tap && ppg_Mentions(post_CycleLines(run), "[CYCL_IPR]");
  if (!tapsByIt || (feed == wanted && feed != 0)) return;
  run.CountError(wanted == 0 ? "A tap has no pitch or no speed."
                             : "The feed of a tap is beyond the limits of the post.");
}

void SetFeeds(PostRun &run, const PostClCycle &cycle) {
  SetValue(run, CyclTpi, AlongZ(run, cycle.pitch));
  SetValue(run, CyclInverseTpi, cycle.pitch != 0 ? AlongZ(run, 1) / cycle.pitch : 0);
  const double wanted = post_ScaledFeed(run, cycle.feed), feed = post_LimitedFeed(run.definition, wanted);
  if (cycle.type != PostClCycleType::Tap) post_NoteLimit(run, "feed", wanted, feed);
  SetFeed(run, CyclIpm, feed);
  SetTappingFeed(run);
}

void SetHeights(PostRun &run) {
  const double z = run.Real(NextZ), depth = run.Real(CyclDepth), clearance = run.Real(CyclClear);
  const double cone = std::tan((90 - run.Real(CyclTlangl) / 2) * kRadiansPerDegree) * run.Real(CyclDia) / 2;
  SetValue(run, CyclZPlusDepth, z + depth);
  SetValue(run, CyclZPlusClear, z + clearance);
  SetValue(run, CyclZMinusDepth, z - depth);
  SetValue(run, CyclZPlusDepthPlusClear, z + depth + clearance);
  SetValue(run, CyclClearPlusIncr, run.Real(CyclIncr) + clearance);
  SetValue(run, CyclCsinkDepth, z - cone);
  SetValue(run, CyclCsinkDepthPlusClear, cone + clearance);
}

// The controller stops at a peck of nothing, or never ends it.
void CheckPeck(PostRun &run) {
  const bool pecks = ActiveType(run) == Type::Deep || ActiveType(run) == Type::BreakChip;
  if (!pecks || run.Real(CyclIncr) > 0) return;
  run.CountError("The peck is 0 or less.");
}

void CheckHandOfTap(PostRun &run) {
  const PostFileState &file = run.file;
  if (file.cycle.type != PostClCycleType::Tap || !file.spindleOn || file.spindleClockwise != file.cycle.leftHand)
    return;
  run.CountError("The spindle turns against the hand of the tap.");
}

void SwitchOff(PostRun &run) {
  if (!post_IsCycleActive(run)) return run.Remark("Previous cycle code was not found");
  SetType(run, Type::Off);
}

// The GOTO of the next hole, if only moves and an equal CYCLE record stand before it.
PostClRecord *NextEqualHole(const PostRun &run, List<PostClRecord> &records) {
  bool off = false;
  for (PostClRecord &record : records) {
    if (record.kind == PostClKind::Goto && !off) return &record;
    if (record.kind == PostClKind::Cycle) {
      off = postcl_IsCycleOff(record);
      if (!off && record.As<PostClCycle>() != run.file.cycle) return nullptr;
    } else if (record.kind != PostClKind::Goto && record.kind != PostClKind::Rapid) {
      return nullptr;
    }
  }
  return nullptr;
}

Vec3 TargetOf(const PostRun &run, const PostClRecord &move) {
  return post_MachinePoint(run, move.As<PostClGoto>(), run.options.zScale);
}

// Between two holes a cycle rises to the height at which it began, or under G99 only to its approach height, and
// crosses straight over. Any other move may be a cut, or the way round a clamp.
bool CycleMakesMovesUpTo(const PostRun &run, const List<PostClRecord> &records, const PostClRecord &hole) {
  const double approach = run.to.absolute.z + run.Real(CyclClear);
  for (const PostClRecord &record : records) {
    if (&record == &hole) break;
    if (record.kind != PostClKind::Goto) continue;
    const Vec3 point = TargetOf(run, record);
    const auto isAbove = [&](const Vec3 &top) { return !run.Differ(DistanceXY(point, top), 0); };
    if (!isAbove(run.to.absolute) && !isAbove(TargetOf(run, hole))) return false;
    if (run.Differ(point.z, run.file.travelHeight.value_or(point.z))) return false;
    if (run.holesEndAtApproach && run.Differ(point.z, approach) && point.z > approach) return false;
  }
  return true;
}

// The lines of a cycle's macro

bool Names(const PostMacroLine &line, PostSlot slot, PostSlot other) {
  return std::ranges::any_of(line.words, [&](const auto &word) { return post_IsOneOf(word.slot, slot, other); });
}

bool NamesPlace(const PostMacroLine &line) {
  return Names(line, NextX, NextNonmdlX) && Names(line, NextY, NextNonmdlY);
}

bool MacroNamesPlace(const PostRun &run) {
  constexpr std::string_view kWords[] = {"[NEXT_X]",        "[NEXT_Y]",        "[NEXT_NONMDL_X]",
                                         "[NEXT_NONMDL_Y]", "[NEXT_NONMDL_L]", "[NEXT_NONMDL_E]"};
  return std::ranges::any_of(kWords, [&](auto word) { return ppg_Mentions(post_CycleLines(run), word); });
}

bool HasOwnCode(const PostRun &run, const PostMacroLine &line) {
  return Names(line, GCode, CyclCode) || MStr_Holds(line.source, run.Text(CyclCode));
}

bool DrillsByGCode(PostRun &run) {
  const auto hasOwnCode = [&](const std::string &line) { return HasOwnCode(run, run.macros.Line(line)); };
  return MStr_HasCode(run.Text(CyclCode), 'G') && std::ranges::any_of(post_CycleLines(run), hasOwnCode);
}

// G66 makes no hole yet, nor does a cycle that is repeated 0 times.
bool OnlyPreparesHoles(const PostRun &run, const std::string &line) {
  return MStr_HasCode(line + ' ' + run.Text(CyclCode), 'G', 66, 66) || MStr_HasCode(line, 'K', 0, 0) ||
         MStr_HasCode(line, 'L', 0, 0);
}

// Whether the macro ends with a line that only goes to the place, as behind MCALL: going there makes the hole.
bool PlaceMakesHole(PostRun &run) {
  constexpr auto isForMove = [](const PostMacroWord &word) {
    return post_IsOneOf(word.slot, NextX, NextY, GCode, Rapid, Linear, Delimiter, SeqPrechar, Seqnum, Eob);
  };
  const PostLines &lines = post_CycleLines(run);
  const auto place = std::ranges::find_if(lines, [&](auto &line) { return NamesPlace(run.macros.Line(line)); });
  if (place == lines.begin() || place == lines.end() || !std::all_of(place + 1, lines.end(), MStr_IsBlank))
    return false;
  const bool isPlain = std::ranges::all_of(run.macros.Line(*place).words, isForMove);
  if (!isPlain || MStr_HasCode(*place, 'M', 98, 99)) return false;
  const auto onlyPrepares = [&](const std::string &line) { return OnlyPreparesHoles(run, line); };
  return !DrillsByGCode(run) || std::any_of(lines.begin(), place, onlyPrepares);
}

// Whether the place alone drills the next hole. A G code such as G81 does that until a motion code comes. What else
// stands behind the place is for one hole: moves, a call of the cycle (M99) or of a subprogram, the place once more.
bool DrillsAtEachPlace(PostRun &run) {
  const PostLines &lines = post_CycleLines(run);
  const std::string &code = run.Text(CyclCode);
  const auto parsed = [&](const std::string &line) -> const PostMacroLine & { return run.macros.Line(line); };
  const auto hasOwnCode = [&](const std::string &line) { return HasOwnCode(run, parsed(line)); };
  const auto place = std::ranges::find_if(lines, [&](const std::string &line) { return NamesPlace(parsed(line)); });
  if (place == lines.end() || MStr_HasCode(*place + ' ' + code, 'M', 98, 99)) return false;

  const std::string repeated = post_KeepCyclePositionMacros(parsed(*place)) + ' ' + code;
  const bool byGCode = DrillsByGCode(run);
  if (MStr_HasCode(repeated, 'G', 65, 65) || (byGCode && MStr_HasCode(repeated, 'G', 0, 3))) return false;
  return std::all_of(place + 1, lines.end(), [&](const std::string &line) {
    const bool goesThereAgain = Names(parsed(line), NextNonmdlX, NextNonmdlY);
    return MStr_IsBlank(line) || (byGCode && hasOwnCode(line) && !goesThereAgain);
  });
}

// Whether the machine still has the cycle's code when the macro begins again. M99 or CYCLE81 call it only once.
bool CodeLasts(const PostRun &run) {
  const std::string &code = run.Text(CyclCode);
  const auto endsIt = [](const std::string &line) {
    return MStr_HasCode(line, 'G', 0, 3) || MStr_HasCode(line, 'G', 80, 80);
  };
  return MStr_HasCode(code, 'G', 4) && !MStr_HasCode(code, 'G', 65, 65) &&
         std::ranges::none_of(post_CycleLines(run), endsIt);
}

std::string WhyItLacks(Type type) {
  if (type == Type::None) return "The CL text has a cycle of an unknown kind.";
  const std::string label(MStr_Trimmed(ppg_CycleKindOf(type).label));
  return "The cycle \"" + label + "\" of this post is empty; it needs a Cycle G-Code and a Cycle Code.";
}

}  // namespace

void post_RefuseCycle(PostRun &run, const std::string &reason) {
  run.SetText(CyclCode, "");
  run.Remark("This cycle operation is not effective.");
  run.CountError(reason);
}

bool post_StartCycle(PostRun &run, PostCycleType type) {
  if (!DefinitionHas(run.definition, type)) {
    post_RefuseCycle(run, WhyItLacks(type));
    return false;
  }
  SetType(run, type);
  run.SetText(CyclCode, run.definition.*ppg_CycleKindOf(type).code);
  run.SetMotion(CyclCode);
  return true;
}

const PostLines &post_CycleLines(const PostRun &run) { return run.definition.*ppg_CycleKindOf(ActiveType(run)).macro; }

void post_Cycle(PostRun &run, const PostClCycle &cycle) {
  run.file.cycle = cycle;
  run.file.cycleRepeat = false;
  run.file.holeDue = cycle.active && post_StartCycle(run, TypeOf(cycle));
  if (run.file.holeDue) {
    SetShape(run, cycle);
    SetFeeds(run, cycle);
    CheckPeck(run);
  } else if (!cycle.active || post_IsCycleActive(run)) {
    SwitchOff(run);
  }
}

void post_EndCycle(PostRun &run) {
  if (ActiveType(run) != Type::Off) return;
  run.SetText(GCode, run.definition.CYCLES_CycleOff);
  post_WriteLines(run, post_CycleLines(run), PostWriteMode::Plain);
  post_StayAbsoluteAfter(run, post_CycleLines(run));
  const double feedBefore = run.file.feed.value_or(run.definition.FEEDRATE_LowValue);
  run.SetNumber(Feedrate, feedBefore, PpgTabUtil_FeedFormat(run.definition));
  post_LeaveCycle(run);
}

void post_LeaveCycle(PostRun &run) {
  SetType(run, Type::None);
  run.SetMotion(Linear);
  run.SetText(BefUrmode, run.Text(GCode));
  run.Forget(BefGcode);
  run.allAxesDue = !run.IsIncremental();
  PpgTabUtil_PrepareValues(run.definition, PostPhase::AfterCycle, run.table);
}

void post_SetCycleFeeds(PostRun &run) { SetFeeds(run, run.file.cycle); }

int post_WriteToolChangeAboveHole(PostRun &run) {
  if (!post_IsToolChangeDue(run) || run.IsIncremental()) return post_WriteToolChange(run);
  const double top = run.to.absolute.z;
  run.file.travelHeight = std::max(top + run.Real(CyclClear), run.file.travelHeight.value_or(top));
  run.SetMotion(Rapid);
  post_SetAxisWords(run, 2, *run.file.travelHeight);
  const int written = post_WriteToolChange(run);
  post_SetAxisWords(run, 2, top);
  run.MarkChanged(NextZ);
  return written;
}

std::string post_KeepCyclePositionMacros(const PostMacroLine &line) {
  return post_ReduceLine(line, [](PostSlot slot) {
    if (post_IsOneOf(slot, NextX, NextY, NextNonmdlX, NextNonmdlY)) return PostKeep::Both;
    return post_IsOneOf(slot, SeqPrechar, Seqnum) ? PostKeep::Name : PostKeep::Nothing;
  });
}

void post_GoOverHole(PostRun &run, bool toolChanged) {
  const auto isDue = [&](int axis) {
    const bool moves = toolChanged || run.Differ(run.from.absolute[axis], run.to.absolute[axis]);
    return moves && run.IsChanged(ppg_AxisSlot(NextX, axis));
  };
  if ((!isDue(0) && !isDue(1)) || MacroNamesPlace(run)) return;
  const double z = run.Real(NextZ), top = run.to.absolute.z;
  run.SetMotion(Rapid);
  post_SetAxisWords(run, 2, run.IsIncremental() ? 0 : run.file.travelHeight.value_or(top + run.Real(CyclClear)));
  run.MarkWritten(NextZ);
  post_WriteMotion(run);
  post_SetAxisWords(run, 2, z);
  run.MarkChanged(NextZ);
}

// Records between the CYCLE and the hole may have changed the motion, the feed and the plane.
void post_WriteCycleBlock(PostRun &run, bool repeat) {
  run.SetMotion(CyclCode);
  run.SetNumber(Feedrate, run.Real(CyclIpm), PpgTabUtil_FeedFormat(run.definition));
  run.SetText(CirPlane, run.definition.CIRCLE_XYPlaneCode);
  SetHeights(run);
  CheckHandOfTap(run);
  if (!repeat && !CodeLasts(run)) run.Forget(BefGcode);
  if (!repeat && !run.IsChanged(NextX) && !run.IsChanged(NextY) && PlaceMakesHole(run)) {
    for (const PostSlot axis : {NextX, NextY}) run.MarkChanged(axis);
  }
  for (const std::string &line : post_CycleLines(run)) {
    post_WriteBlock(run, repeat ? post_KeepCyclePositionMacros(run.macros.Line(line)) : line, PostWriteMode::Plain);
  }
  if (!ppg_Mentions(post_CycleLines(run), "[CIR_PLANE]")) run.Forget(BefPmode);  // they may spell the plane out
}

bool post_OptimizeCycleRepeat(PostRun &run, List<PostClRecord> &records) {
  PostClRecord *hole = NextEqualHole(run, records);
  if (!hole || run.Differ(TargetOf(run, *hole).z, run.to.absolute.z)) return false;
  if (!CycleMakesMovesUpTo(run, records, *hole) || !DrillsAtEachPlace(run)) return false;
  records = bslist_SplitAt(hole, records);
  return true;
}
