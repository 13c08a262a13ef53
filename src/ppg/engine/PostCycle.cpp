#include "ppg/engine/PostCycle.h"

#include <cmath>

#include "cfiles/base/text/text.h"
#include "ppg/engine/PostAbsolute.h"
#include "ppg/engine/PostBlock.h"
#include "ppg/engine/PostFeed.h"
#include "ppg/engine/PostMotion.h"
#include "ppg/engine/PostWords.h"

namespace {

using enum PostSlot;
using Type = PostCycleType;
using D = PostDefinition;

struct CycleMembers {
  std::string D::*code;
  PostLines D::*lines;
};

// In the order of PostCycleType, from 1.
constexpr CycleMembers kMembers[] = {
    {&D::CYCLES_DrillDwell, &D::CYCLES_DrillDwellCode},
    {&D::CYCLES_DrillNoDwell, &D::CYCLES_DrillNoDwellCode},
    {&D::CYCLES_Deep, &D::CYCLES_DeepCode},
    {&D::CYCLES_BreakChip, &D::CYCLES_BreakChipCode},
    {&D::CYCLES_CounterSink, &D::CYCLES_CounterSinkCode},
    {&D::CYCLES_BoreDragDwell, &D::CYCLES_BoreDragDwellCode},
    {&D::CYCLES_BoreDragNoDwell, &D::CYCLES_BoreDragNoDwellCode},
    {&D::CYCLES_BoreNoDragDwellOrient, &D::CYCLES_BoreNoDragDOCode},
    {&D::CYCLES_BoreNoDragDwellNoOrient, &D::CYCLES_BoreNoDragDNOCode},
    {&D::CYCLES_BoreNoDragNoDwellOrient, &D::CYCLES_BoreNoDragNDOCode},
    {&D::CYCLES_BoreNoDragNoDwellNoOrient, &D::CYCLES_BoreNoDragNDNOCode},
    {&D::CYCLES_BoreManualDwell, &D::CYCLES_BoreManualDwellCode},
    {&D::CYCLES_BoreManualNoDwell, &D::CYCLES_BoreManualNoDwellCode},
    {&D::CYCLES_BoreReverseDwell, &D::CYCLES_BoreReverseDwellCode},
    {&D::CYCLES_BoreReverseNoDwell, &D::CYCLES_BoreReverseNoDwellCode},
    {&D::CYCLES_TapClockwise, &D::CYCLES_TapCWCode},
    {&D::CYCLES_TapCClockwise, &D::CYCLES_TapCCWode},
    {&D::CYCLES_UDDrill01, &D::CYCLES_UDDrill01Code},
    {&D::CYCLES_UDDrill02, &D::CYCLES_UDDrill02Code},
    {&D::CYCLES_UDTap01, &D::CYCLES_UDTap01Code},
    {&D::CYCLES_UDTap02, &D::CYCLES_UDTap02Code},
    {&D::CYCLES_UDBore01, &D::CYCLES_UDBore01Code},
    {&D::CYCLES_UDBore02, &D::CYCLES_UDBore02Code},
    {&D::CYCLES_UDRBore01, &D::CYCLES_UDRBore01Code},
    {&D::CYCLES_UDRBore02, &D::CYCLES_UDRBore02Code},
    {&D::CYCLES_CycleOff, &D::CYCLES_CycleOffCode},
    {&D::CYCLES_TurnCycleThreadAutomatic, &D::CYCLES_TurnCycleThreadAutomaticCode},
    {&D::CYCLES_TurnCycleThreadBoxCycle, &D::CYCLES_TurnCycleThreadBoxCycleCode},
    {&D::CYCLES_TurnCycleThreadSingleBlock, &D::CYCLES_TurnCycleThreadSingleBlockCode},
};

const CycleMembers &MembersOf(Type type) { return kMembers[static_cast<int>(type) - 1]; }
Type ActiveType(const PostRun &run) { return static_cast<Type>(run.Int(CyclType)); }
void SetType(PostRun &run, Type type) { run.SetInt(CyclType, static_cast<int>(type)); }

bool DefinitionHas(const PostDefinition &definition, Type type) {
  if (type == Type::None) return false;
  const auto &[code, lines] = MembersOf(type);
  return !(definition.*code).empty() && ppg_HasText(definition.*lines);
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
  if (tapsByIt && (feed != wanted || feed == 0)) run.CountError();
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
  run.Remark("The peck is 0 or less.");
  run.CountError();
}

void CheckHandOfTap(PostRun &run) {
  const PostFileState &file = run.file;
  if (file.cycle.type != PostClCycleType::Tap || !file.spindleOn || file.spindleClockwise != file.cycle.leftHand)
    return;
  run.Remark("The spindle turns against the hand of the tap.");
  run.CountError();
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

// Between two holes a cycle rises to the height at which it began and crosses straight over. Any other move may be a
// cut, or the way round a clamp.
bool CycleMakesMovesUpTo(const PostRun &run, const List<PostClRecord> &records, const PostClRecord &hole) {
  for (const PostClRecord &record : records) {
    if (&record == &hole) break;
    if (record.kind != PostClKind::Goto) continue;
    const Vec3 point = TargetOf(run, record);
    const auto isAbove = [&](const Vec3 &top) { return !run.Differ(DistanceXY(point, top), 0); };
    if (!isAbove(run.to.absolute) && !isAbove(TargetOf(run, hole))) return false;
    if (run.Differ(point.z, run.file.travelHeight.value_or(point.z))) return false;
  }
  return true;
}

}  // namespace

void post_RefuseCycle(PostRun &run) {
  run.SetText(CyclCode, "");
  run.Remark("This cycle operation is not effective.");
  run.CountError();
}

bool post_StartCycle(PostRun &run, PostCycleType type) {
  if (!DefinitionHas(run.definition, type)) {
    post_RefuseCycle(run);
    return false;
  }
  SetType(run, type);
  run.SetText(CyclCode, run.definition.*MembersOf(type).code);
  run.SetMotion(CyclCode);
  return true;
}

const PostLines &post_CycleLines(const PostRun &run) { return run.definition.*MembersOf(ActiveType(run)).lines; }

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

// Records between the CYCLE and the hole may have changed the motion, the feed and the plane.
void post_WriteCycleBlock(PostRun &run, bool repeat) {
  run.SetMotion(CyclCode);
  run.SetNumber(Feedrate, run.Real(CyclIpm), PpgTabUtil_FeedFormat(run.definition));
  run.SetText(CirPlane, run.definition.CIRCLE_XYPlaneCode);
  SetHeights(run);
  CheckHandOfTap(run);
  for (const std::string &line : post_CycleLines(run)) {
    post_WriteBlock(run, repeat ? post_KeepCyclePositionMacros(run.macros.Line(line)) : line, PostWriteMode::Plain);
  }
  if (!ppg_Mentions(post_CycleLines(run), "[CIR_PLANE]")) run.Forget(BefPmode);  // they may spell the plane out
}

bool post_OptimizeCycleRepeat(const PostRun &run, List<PostClRecord> &records) {
  PostClRecord *hole = NextEqualHole(run, records);
  if (!hole || run.Differ(TargetOf(run, *hole).z, run.to.absolute.z)) return false;
  if (!CycleMakesMovesUpTo(run, records, *hole)) return false;
  records = bslist_SplitAt(hole, records);
  return true;
}
