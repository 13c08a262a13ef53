/*
 * Turns a CYCLE record into the values that the post's cycle macros name, and writes those macros
 * for a hole. post_Cycle picks the type and fills in shape and feeds; post_WriteCycleBlock then
 * works out the heights from the Z of the hole and writes the lines. A cycle that is switched off
 * keeps the type Off until post_EndCycle has written the closing lines and post_LeaveCycle has
 * cleared it. CyclType in the table decides which lines post_CycleLines gives, so it must be set
 * before they are asked for.
 */
#include "ppg/engine/PostCycle.h"

#include <cmath>

#include "cfiles/base/text/text.h"
#include "ppg/MStr.h"
#include "ppg/engine/PostAbsolute.h"
#include "ppg/engine/PostBlock.h"
#include "ppg/engine/PostFeed.h"
#include "ppg/engine/PostHoleMacro.h"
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

// Dwell and orientation split some subtypes further: BoreNoDrag with dwell 0.5 and orient 0
// becomes BoreNoDragDwellNoOrient. A subtype without a case of its own is a plain drill if the
// cycle is a drill, else None, which post_StartCycle refuses.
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
  // Adds up the rounded values just set, so that the sum agrees with the two numbers that can
  // stand in the program; both must be set before.
  SetValue(run, CyclClearPlusDepth, run.Real(CyclClear) + run.Real(CyclDepth));
  SetValue(run, CyclNegClearPlusDepth, -run.Real(CyclClearPlusDepth));
  SetValue(run, CyclIncr, AlongZ(run, cycle.increment));
  // No increment means no division. The quotient isn't raised to a whole number: depth 10 and
  // increment 4 give 2.5.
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
  // 500 turns a minute at a pitch of 1.5 give 750 with both scales at 1. The speed is the one in
  // the table now, so after a change of speed post_SetCycleFeeds has to work this out again.
  const double exact = run.Real(SpindleSpd) * pitch * d.FEEDRATE_ScaleFactor;
  const double wanted = postmath_RoundToDecimals(exact, d.FEEDRATE_NumOfDecimalPlaces);
  const double feed = pitch != 0 ? post_LimitedFeed(d, wanted) : 0;
  SetFeed(run, CyclIpr, feed);
  if (feed != wanted) run.Remark(text_Format("Feed Rate %f -> %.0f", wanted, std::trunc(feed)));
  const bool tapsByIt = run.file.cycle.type == PostClCycleType::Tap && ppg_Mentions(post_CycleLines(run), "[CYCL_IPR]");
  // A feed of 0 that equals the wanted one is an error too: nothing was limited, but there is no
  // pitch or no speed to tap by.
  if (!tapsByIt || (feed == wanted && feed != 0)) return;
  run.CountError(wanted == 0 ? "A tap has no pitch or no speed."
                             : "The feed of a tap is beyond the limits of the post.");
}

void SetFeeds(PostRun &run, const PostClCycle &cycle) {
  SetValue(run, CyclTpi, AlongZ(run, cycle.pitch));
  SetValue(run, CyclInverseTpi, cycle.pitch != 0 ? AlongZ(run, 1) / cycle.pitch : 0);
  const double wanted = post_ScaledFeed(run, cycle.feed, cycle.feedUnits);
  const double feed = post_LimitedFeed(run.definition, wanted);
  if (cycle.type != PostClCycleType::Tap) post_NoteLimit(run, "feed", wanted, feed);
  SetFeed(run, CyclIpm, feed);
  SetTappingFeed(run);
}

// The heights rest on NextZ as it stands, so NextZ must be back at the hole's own value, as
// post_GoOverHole leaves it, and SetShape must have run.
void SetHeights(PostRun &run) {
  const double z = run.Real(NextZ), depth = run.Real(CyclDepth), clearance = run.Real(CyclClear);
  // The depth at which a cone of the given point angle is as wide as the diameter: 90 degrees and
  // diameter 10 give tan(45°) * 5 = 5, so from Z 0 the countersink goes to -5.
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
  // A clockwise spindle fits a right-hand tap: there `spindleClockwise` is true and `leftHand`
  // false, so the two differ. Where they are equal the hand is wrong. A spindle that is off isn't
  // judged.
  if (file.cycle.type != PostClCycleType::Tap || !file.spindleOn || file.spindleClockwise != file.cycle.leftHand)
    return;
  run.CountError("The spindle turns the wrong way for the hand of the tap.");
}

void SwitchOff(PostRun &run) {
  if (!post_IsCycleActive(run)) return run.Remark("Previous cycle code was not found");
  SetType(run, Type::Off);
}

// The GOTO of the next hole, if only moves and an equal CYCLE record stand before it.
PostClRecord *NextEqualHole(const PostRun &run, List<PostClRecord> &records) {
  bool off = false;
  for (PostClRecord &record : records) {
    // After a CYCLE/OFF, moves are passed over until an equal CYCLE switches it on again: of OFF,
    // GOTO a, equal CYCLE, GOTO b it gives b.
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

// Whether the cycle itself makes all moves up to the hole. Between two holes a cycle rises to the height at which it
// began, or under G99 only to its approach height, and crosses straight over. Any other move may be a cut, or the way
// round a clamp.
bool CycleMakesMovesUpTo(const PostRun &run, const List<PostClRecord> &records, const PostClRecord &hole) {
  const double approach = run.to.absolute.z + run.Real(CyclClear);
  for (const PostClRecord &record : records) {
    if (&record == &hole) break;
    if (record.kind != PostClKind::Goto) continue;
    const Vec3 point = TargetOf(run, record);
    const auto isAbove = [&](const Vec3 &top) { return !run.Differ(DistanceXY(point, top), 0); };
    // Straight up from this hole or straight down to the next is what the cycle does by itself; a
    // move at another X and Y isn't.
    if (!isAbove(run.to.absolute) && !isAbove(TargetOf(run, hole))) return false;
    if (run.Differ(point.z, run.file.travelHeight.value_or(point.z))) return false;
    // Under G99 the cycle stays at the approach height: with that at 2, a move at 10 would be lost
    // and the tool would cross 8 lower.
    if (run.holesEndAtApproach && run.Differ(point.z, approach) && point.z > approach) return false;
  }
  return true;
}

bool MacroNamesPlace(const PostRun &run) {
  constexpr std::string_view kWords[] = {"[NEXT_X]",        "[NEXT_Y]",        "[NEXT_NONMDL_X]",
                                         "[NEXT_NONMDL_Y]", "[NEXT_NONMDL_L]", "[NEXT_NONMDL_E]"};
  return std::ranges::any_of(kWords, [&](auto word) { return ppg_Mentions(post_CycleLines(run), word); });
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

// Goes by the type now in the table: it gives the closing lines while the type is Off, and has to
// be asked before post_LeaveCycle sets None.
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
  // post_WriteCycleBlock has put the cycle's feed in Feedrate; the feed that was set before is put
  // back for the moves that follow.
  const double feedBefore = run.file.feed.value_or(run.definition.FEEDRATE_LowValue);
  run.SetNumber(Feedrate, feedBefore, PpgTabUtil_FeedFormat(run.definition));
  post_LeaveCycle(run);
}

void post_LeaveCycle(PostRun &run) {
  SetType(run, Type::None);
  run.SetMotion(Linear);
  run.SetText(BefUrmode, run.Text(GCode));
  // The next motion code is written even if it reads the same as the last one, because MotionCode
  // no longer finds it in BefGcode. In absolute mode the axes are due again as well.
  run.Forget(BefGcode);
  run.allAxesDue = !run.IsIncremental();
  PpgTabUtil_PrepareValues(run.definition, PostPhase::AfterCycle, run.table);
}

void post_SetCycleFeeds(PostRun &run) { SetFeeds(run, run.file.cycle); }

int post_WriteToolChangeAboveHole(PostRun &run) {
  if (!post_IsToolChangeDue(run) || run.IsIncremental()) return post_WriteToolChange(run);
  const double top = run.to.absolute.z;
  // Top 0 and clearance 2 give a height of 2, unless a travel height of 50 is known, which then
  // stays. The result is kept for post_GoOverHole.
  run.file.travelHeight = std::max(top + run.Real(CyclClear), run.file.travelHeight.value_or(top));
  run.SetMotion(Rapid);
  post_SetAxisWords(run, 2, *run.file.travelHeight);
  const int written = post_WriteToolChange(run);
  // NextZ was lent to the tool change for its height. The hole's top goes back and is due again,
  // as the cycle block still has to name it.
  post_SetAxisWords(run, 2, top);
  run.MarkChanged(NextZ);
  return written;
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
  // Keeps Z out of the modal words of this rapid. Its value is still set above, since NextNonmdlZ
  // is written whatever the mark says.
  run.MarkWritten(NextZ);
  post_WriteMotion(run);
  post_SetAxisWords(run, 2, z);
  run.MarkChanged(NextZ);
}

void post_WriteCycleBlock(PostRun &run, bool repeat) {
  // Records between the CYCLE and the hole may have changed the motion, the feed and the plane.
  run.SetMotion(CyclCode);
  run.SetNumber(Feedrate, run.Real(CyclIpm), PpgTabUtil_FeedFormat(run.definition));
  run.SetText(CirPlane, run.definition.CIRCLE_XYPlaneCode);
  SetHeights(run);
  CheckHandOfTap(run);
  if (!repeat && !post_CodeLasts(run)) run.Forget(BefGcode);
  // A first hole right below the tool has no changed X or Y, and Coordinate would leave both out.
  // Where the place is what makes the hole, they are marked so that the block can name it.
  if (!repeat && !run.IsChanged(NextX) && !run.IsChanged(NextY) && post_PlaceMakesHole(run)) {
    for (const PostSlot axis : {NextX, NextY}) run.MarkChanged(axis);
  }
  for (const std::string &line : post_CycleLines(run)) {
    post_WriteBlock(run, repeat ? post_KeepCyclePositionMacros(run.macros.Line(line)) : line, PostWriteMode::Plain);
  }
  if (!ppg_Mentions(post_CycleLines(run), "[CIR_PLANE]")) run.Forget(BefPmode);  // they may spell the plane out
}

bool post_OptimizeCycleRepeat(PostRun &run, List<PostClRecord> &records) {
  PostClRecord *hole = NextEqualHole(run, records);
  // At another top the heights of the cycle would differ too, so such a hole can't be a mere
  // repeat of the place.
  if (!hole || run.Differ(TargetOf(run, *hole).z, run.to.absolute.z)) return false;
  if (!CycleMakesMovesUpTo(run, records, *hole) || !post_DrillsAtEachPlace(run)) return false;
  records = bslist_SplitAt(hole, records);
  return true;
}
