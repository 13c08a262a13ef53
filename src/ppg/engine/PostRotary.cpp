/*
 * Works out the angles of rotary axes, writes the blocks that turn them, and remembers by axis
 * letter where each axis stands. A turn is made in steps: the letter is set first, as it is the
 * key to the standing angle, then direction and angle go into their slots, then the new angle is
 * noted and compared with the old one. Last, the lines are written without the words the turn has
 * no use for. Angles from before tool axes or a tilted frame turned an axis are kept in two maps,
 * so that it can go back later.
 */
#include "ppg/engine/PostRotary.h"

#include <algorithm>
#include <cmath>

#include "ppg/engine/PostBlock.h"
#include "ppg/engine/PostCycle.h"
#include "ppg/engine/PostFeed.h"

namespace {

using enum PostSlot;

struct AxisSlots {
  PostSlot letter, direction, angle, absoluteAngle;
};
constexpr AxisSlots kPrimary{RotationAxis, RotationDir, Angle, AbsAngle};
constexpr AxisSlots kSecondary{RotationAxisSecondary, RotationDirSecondary, AngleSecondary, AbsAngleSecondary};

double RoundAngle(const PostDefinition &d, double angle) {
  return postmath_RoundToDecimals(angle, d.GENERALMOTION_NumOfDecimalPlaces);
}

double OfDegrees(const PostDefinition &d, double degrees) {
  return degrees * kRadiansPerDegree * d.GENERALMOTION_ScaleFactor;
}

bool HasRapidLines(const PostRun &run) {
  return run.MotionIs(Rapid) && ppg_HasText(run.definition.GENERALMOTION_RapidBlock);
}

// The lines for the present motion.
const PostLines &RotaryLines(const PostRun &run) {
  return HasRapidLines(run) ? run.definition.GENERALMOTION_RapidBlock : run.definition.GENERALMOTION_LinearBlock;
}

bool LinesName(PostRun &run, PostSlot slot) { return ppg_Mentions(RotaryLines(run), run[slot].name); }

// Both sets of lines are searched, whatever the present motion, so that an angle keeps its sign
// when the motion changes between feed and rapid.
bool DirectionIsSign(PostRun &run, const AxisSlots &axis) {
  const PostDefinition &d = run.definition;
  const auto isNamedIn = [&](const PostLines &lines) { return ppg_Mentions(lines, run[axis.direction].name); };
  return d.GENERALMOTION_ClockwiseRotation == "-" &&
         (isNamedIn(d.GENERALMOTION_LinearBlock) || isNamedIn(d.GENERALMOTION_RapidBlock));
}

// The angle at which the axis stands. [ABS_ANGLE] won't do: it starts at 0 in each operation, wherever the table
// stands.
double &Standing(PostRun &run, const AxisSlots &axis) { return run.rotaryAngles[run.Text(axis.letter)]; }

// Where the axis stood before tool axes, or the tilted frame of an operation, turned it.
double TakeAngleBefore(PostRun &run, const AxisSlots &axis) {
  // Taking the angle also removes it, so a second call gives the standing angle unless the caller
  // has put the first one back.
  for (auto *angles : {&run.anglesBeforeToolAxes, &run.anglesBeforeTilt}) {
    if (const auto before = angles->extract(run.Text(axis.letter))) return before.mapped();
  }
  return Standing(run, axis);
}

void SetLetter(PostRun &run, const AxisSlots &axis, std::string_view word) {
  if (word == "AAXIS") run.SetText(axis.letter, run.definition.GENERALMOTION_Aaxis);
  if (word == "BAXIS") run.SetText(axis.letter, run.definition.GENERALMOTION_Baxis);
  if (word == "CAXIS") run.SetText(axis.letter, run.definition.GENERALMOTION_Caxis);
}

void SetDirection(PostRun &run, const AxisSlots &axis, std::string_view word) {
  if (word == "CLW") run.SetText(axis.direction, run.definition.GENERALMOTION_ClockwiseRotation);
  if (word == "CCLW") run.SetText(axis.direction, run.definition.GENERALMOTION_CClockwiseRotation);
}

PostNumberFormat AngleFormat(const PostDefinition &d, int keepZeros) {
  return PpgTabUtil_Format(d, d.GENERALMOTION_NumOfDecimalPlaces, keepZeros);
}

// `angle` is in output units.
void SetAngle(PostRun &run, const AxisSlots &axis, double angle, int keepZeros) {
  const PostNumberFormat format = AngleFormat(run.definition, keepZeros);
  const double rounded = RoundAngle(run.definition, angle);
  // An increment is the difference of two rounded angles, so rounding errors don't add up over
  // many turns. It needs the old standing angle, so this has to come before Arrive().
  Tab_FormatAngle(run[axis.angle], run.IsIncremental() ? rounded - Standing(run, axis) : rounded, format);
  Tab_FormatAngle(run[axis.absoluteAngle], angle, format);
}

void SetTurn(PostRun &run, const AxisSlots &axis, double angle, std::string_view direction) {
  SetDirection(run, axis, direction);
  SetAngle(run, axis, RoundAngle(run.definition, angle), run.definition.FEEDRATE_FeedShowTrailingZeros);
  if (!DirectionIsSign(run, axis)) return;
  // A number that prints its own sign must not get a second one: with "-" and "+" as directions,
  // -30 gets no direction and 30 gets "+". For increments the sign is that of the difference, so
  // 50 to 20 counts as -30.
  const bool hasSign = run.Real(axis.angle) < 0 || run.definition.GENERAL_OutputPlusSign;
  run.SetText(axis.direction, hasSign ? "" : run.definition.GENERALMOTION_CClockwiseRotation);
}

// These angles come with their sign; the direction only repeats it.
void SetSignedTurn(PostRun &run, const AxisSlots &axis, double degrees, std::string_view direction) {
  // The absolute value keeps a clockwise angle that is negative already from becoming positive: 30
  // and -30 both give -30.
  const bool negative = direction == "CLW" && DirectionIsSign(run, axis);
  SetTurn(run, axis, OfDegrees(run.definition, negative ? -std::abs(degrees) : degrees), direction);
}

bool HasRotaryAxis(const PostRun &run) { return ppg_HasText(run.definition.GENERALMOTION_LinearBlock); }

void RefuseTurn(PostRun &run) { run.CountError("This post has no rotary axis; IsoMillRotary-mm has one."); }

// Notes that the axis goes to the angle just set, and gives whether it has to move for that.
bool Arrive(PostRun &run, const AxisSlots &axis) {
  // The absolute angle is read from its slot, so SetAngle() has to come first. A second call for
  // the same angle finds the axis already there and gives false.
  const double angle = RoundAngle(run.definition, run.Real(axis.absoluteAngle));
  const double before = std::exchange(Standing(run, axis), angle);
  return postmath_Differ(before, angle, run.definition.GENERALMOTION_NumOfDecimalPlaces);
}

// Notes the new angle for a GOTO, and gives whether the axis has to move for it. At a hole only the cycle's macro is
// written, which then has to name the angle.
bool ArriveWithMove(PostRun &run, const AxisSlots &axis) {
  const bool turns = Arrive(run, axis);
  const auto cycleNames = [&](PostSlot slot) { return ppg_Mentions(post_CycleLines(run), run[slot].name); };
  if (turns && post_IsCycleActive(run) && !cycleNames(axis.angle) && !cycleNames(axis.absoluteAngle)) {
    HasRotaryAxis(run) ? run.CountError("A cycle of this post has no word for the rotary axis.") : RefuseTurn(run);
  }
  return turns;
}

// The table's angle for this tool axis, within one turn; negative when the table is to go there backwards.
double RestrictedAngle(double before, double upright, const Vec3 &toolAxis, const Vec3 &rotaryAxis) {
  double tilt = 0;
  if (postmath_VectorAngle(kAxisZ, toolAxis, rotaryAxis, tilt) != Status::Ok) return before;
  // The tolerance takes a value just below a whole turn as that turn, so the angle becomes 0 and
  // not nearly 360 degrees. With upright at 0 and a tilt of 90 degrees, turns is -0.25, part is
  // 0.75 and the angle 270 degrees.
  const double turns = (upright - tilt) / kTwoPi, part = turns - std::floor(turns + kZeroTolerance);
  const double angle = std::max(0.0, part * kTwoPi);
  // A table at 0 counts as standing at a full turn when the target is over 180 degrees, so it goes
  // from 0 to 270 backwards and the result is -270.
  const double last = std::abs(before) <= kZeroTolerance && angle > kPi ? kTwoPi : std::abs(before);
  if (bs_IsEqual(last, angle)) return before;
  const auto acrossZero = [](double high, double low) { return high > 1.5 * kPi && low < 0.5 * kPi; };
  // Between the last and the first quarter the way leads through 0: 350 to 10 goes forwards and
  // gives 10, while 10 to 350 gives -350. Otherwise a smaller angle means backwards: 100 to 40
  // gives -40.
  const bool backwards = last > angle ? !acrossZero(last, angle) : acrossZero(angle, last);
  return backwards ? -angle : angle;
}

// The table turns against the tool axis, the short way.
double RunningAngle(double before, const Vec3 &previous, const Vec3 &toolAxis, const Vec3 &rotaryAxis) {
  // The turn comes out between 0 and pi, and the side of the normal gives its direction. About X,
  // from Z to Y, the normal is -X, so 90 degrees are added. The sum isn't cut to one turn: 350
  // becomes 440.
  const Vec3 normal = Cross(previous, toolAxis);
  const double turn = std::atan2(Length(normal), Dot(previous, toolAxis));
  return Dot(normal, rotaryAxis) < 0 ? before + turn : before - turn;
}

// In radians.
double TableAngle(const PostRun &run, const Vec3 &toolAxis, const Vec3 &rotaryAxis) {
  const Vec3 previous{run.Real(PrevI), run.Real(PrevJ), run.Real(PrevK)};
  const double scale = run.definition.GENERALMOTION_ScaleFactor, before = run.Real(AbsAngle) / scale;
  if (Length(Cross(previous, toolAxis)) < kZeroTolerance && Dot(previous, toolAxis) >= 0) return before;
  if (run.definition.GENERALMOTION_RestrictToPositiveAngles)
    return RestrictedAngle(before, run.uprightAngle / scale, toolAxis, rotaryAxis);
  return RunningAngle(before, previous, toolAxis, rotaryAxis);
}

// The length of the tip's way over the part while the table turns. Along the move the tip's distance from the axis
// changes evenly, as the machine's coordinates and the angle do.
double TravelOverPart(const Vec3 &from, const Vec3 &to, double axisHeight, double turn) {
  const double straight = Distance(from, to);
  const auto speedAt = [&](double share) {
    return std::hypot(straight, turn * (std::lerp(from.z, to.z, share) - axisHeight));
  };
  // Simpson's rule over start, middle and end. With 3 straight, a turn of 0.4 and the tip 10 above
  // the axis throughout, each speed is hypot(3, 4) = 5, and so is the result.
  return (speedAt(0) + 4 * speedAt(0.5) + speedAt(1)) / 6;
}

// The coordinate that stays over the rotary axis.
int AcrossAxis(const Vec3 &rotaryAxis) { return bs_IsEqualTol(rotaryAxis.x, 1, kPointTolerance) ? 1 : 0; }

template <class Reduce>
void WriteLines(PostRun &run, const PostLines &lines, Reduce &&reduce) {
  if (!ppg_HasText(lines)) RefuseTurn(run);
  for (const std::string &line : lines) {
    post_WriteBlock(run, reduce(run.macros.Line(line)), PostWriteMode::Numbered);
  }
}

// Writes the lines for the present motion, as far as `reduce` keeps them. Rapid lines of their own show the highest
// feed, as those of plain moves do.
template <class Reduce>
void WriteReduced(PostRun &run, Reduce &&reduce) {
  if (!HasRapidLines(run)) return WriteLines(run, run.definition.GENERALMOTION_LinearBlock, reduce);
  // The feed is put back after the lines, so that the next feed move shows its own value.
  const double feed = run.Real(RotationFeedvalue);
  post_SetRotaryFeed(run, run.definition.FEEDRATE_HighValue);
  WriteLines(run, run.definition.GENERALMOTION_RapidBlock, reduce);
  post_SetRotaryFeed(run, feed);
}

// At this angle the tool axis Z points up.
void ReckonToolAxesFrom(PostRun &run, double angle) {
  const auto reset = [&](PostSlot slot, double value) {
    run.Text(slot);  // made now, the text goes on showing the old value
    run[slot].realValue = value;
  };
  // The angle and the previous tool axis have to change together: RunningAngle() adds the turn
  // from the previous axis to this angle, so resetting just one of them would shift the next
  // result.
  run.uprightAngle = angle;
  reset(AbsAngle, angle);
  for (int axis = 0; axis < 3; ++axis) reset(kPrevAxisSlots[axis], kAxisZ[axis]);
}

bool IsFeed(PostSlot slot) { return post_IsOneOf(slot, FeedrateCode, RotationFeedvalue, Feedrate, FeedrateBlk); }

// Turns the axis alone, at rapid. The lines for that may be those of feed moves.
void WriteRapidTurn(PostRun &run) {
  const std::string motion = run.Text(GCode);
  run.SetMotion(Rapid);
  const bool ownLines = HasRapidLines(run);
  WriteReduced(run, [&](const PostMacroLine &line) {
    return post_ReduceLine(line, [&](PostSlot slot) {
      const bool turns = post_IsOneOf(slot, GCode, Rapid, Delimiter, RotationAxis, RotationDir, Angle, AbsAngle);
      // The post's own rapid lines keep their feed words and the codes of other slots. Lines
      // borrowed from feed moves keep only the words of the turn, so no feed or coordinate goes
      // out with it.
      if (turns || (ownLines && IsFeed(slot))) return PostKeep::Both;
      return ownLines ? PostKeep::Codes : PostKeep::Nothing;
    });
  });
  run.SetText(GCode, motion);
}

// Gives whether the axis had to move.
bool TurnAtRapid(PostRun &run, const std::string &letter, double angle) {
  run.SetText(RotationAxis, letter);
  SetTurn(run, kPrimary, angle, "");
  if (!Arrive(run, kPrimary)) return false;
  WriteRapidTurn(run);
  return true;
}

}  // namespace

void post_SetRotaryAxisName(PostRun &run, const Vec3 &axis) {
  SetLetter(run, kPrimary, axis.x == 1 ? "AAXIS" : axis.y == 1 ? "BAXIS" : axis.z == 1 ? "CAXIS" : "");
}

void post_ResetToolAxis(PostRun &run) { ReckonToolAxesFrom(run, run.uprightAngle); }

void post_ShowStandingAngles(PostRun &run) {
  const PostNumberFormat format = AngleFormat(run.definition, run.definition.GENERALMOTION_ShowTrailingZeros);
  for (const AxisSlots &axis : {kPrimary, kSecondary}) Tab_FormatAngle(run[axis.angle], Standing(run, axis), format);
}

void post_SetRotaryTable(PostRun &run, const PostClRotary &rotary) {
  SetLetter(run, kPrimary, rotary.axis);
  const bool relative = rotary.mode == "INC";
  // An absolute angle is negated only where its sign stands for the direction; elsewhere the
  // direction word tells it. An increment needs the sign in both cases, as it is added: from 30,
  // 20 clockwise leads to 10.
  const bool negated = rotary.direction == "CLW" && (relative || DirectionIsSign(run, kPrimary));
  const double angle = OfDegrees(run.definition, negated ? -rotary.angle : rotary.angle);
  // If tool axes or a tilt took the table from 10 to 50, an increment of 20 leads to 30. Taking
  // the old angle also forgets it, so post_TurnTableBack() leaves the angle set here alone.
  const double start = TakeAngleBefore(run, kPrimary);
  SetTurn(run, kPrimary, relative ? start + angle : angle, rotary.direction);
  Arrive(run, kPrimary);
  run.tiltIsOver = run.tiltIsOver && post_IsTilted(run);
  ReckonToolAxesFrom(run, run.Real(AbsAngle));
}

void post_SetRotaryHead(PostRun &run, const PostClRotary &rotary) {
  const PostDefinition &d = run.definition;
  post_SetRotaryTable(run, rotary);
  post_SetRotaryFeed(
      run, postmath_RoundToDecimals(rotary.feed * d.FEEDRATE_FeedScaleFactor, d.FEEDRATE_FeedNumOfDecimalPlaces));
}

std::string post_KeepRotaryMacros(const PostMacroLine &line) {
  return post_ReduceLine(line, [](PostSlot slot) {
    const bool rotary = post_IsOneOf(slot, RotationAxis, Delimiter, RotationDir, Angle) || IsFeed(slot);
    return rotary ? PostKeep::Both : PostKeep::Codes;
  });
}

void post_WriteRotaryBlock(PostRun &run) {
  // The code of a RAPID that no move has followed yet is still to be written.
  const bool isCodeDue = run.MotionIs(Rapid) && run.Text(BefGcode) != run.Text(Rapid) && LinesName(run, GCode);
  if (isCodeDue) return WriteRapidTurn(run);
  // Before the program has given any feed, the tool is not in the part.
  const bool cuts = run.file.feed && !run.MotionIs(Rapid);
  // A turn at feed stays on the linear lines, which also serve a post without rapid lines. The
  // call below is left with turns that have rapid lines to use.
  if (cuts || !ppg_HasText(run.definition.GENERALMOTION_RapidBlock)) return WriteReduced(run, post_KeepRotaryMacros);
  WriteRapidTurn(run);
}

void post_SetRot5Axis(PostRun &run, const PostClRot5Axis &turns) {
  for (const auto &[axis, turn] : {std::pair{kPrimary, turns.primary}, std::pair{kSecondary, turns.secondary}}) {
    SetLetter(run, axis, turn.axis);
    SetTurn(run, axis, Standing(run, axis), turn.direction);
  }
  post_ResetToolAxis(run);
}

int post_SetRotaryTarget(PostRun &run, const PostClGoto5Ax &move, PostAxes axes) {
  const int linear = post_SetLinearTarget(run, move.point, 1, axes);
  SetSignedTurn(run, kPrimary, move.primary.angle, move.primary.clockwise ? "CLW" : "CCLW");
  SetSignedTurn(run, kSecondary, move.secondary.angle, move.secondary.clockwise ? "CLW" : "CCLW");
  for (const AxisSlots &axis : {kPrimary, kSecondary}) {
    // This has to come before the new angles are noted. An angle kept from an earlier move is
    // taken out and put back, so moves from 0 to 30 and on to 45 still remember 0.
    const double before = TakeAngleBefore(run, axis);
    run.anglesBeforeTilt.emplace(run.Text(axis.letter), before);
  }
  const bool primary = ArriveWithMove(run, kPrimary);
  // Slots with the same letter stand for one axis, and a second call would overwrite the angle
  // just noted with the secondary one.
  const bool secondary = run.Text(kSecondary.letter) != run.Text(kPrimary.letter) && ArriveWithMove(run, kSecondary);
  if (secondary && !LinesName(run, AngleSecondary) && !LinesName(run, AbsAngleSecondary)) run.CountError();
  return linear + primary + secondary;
}

void post_WriteGeneralMotionBlock(PostRun &run) {
  WriteReduced(run, [](const PostMacroLine &line) { return line.source; });
}

Vec3 post_ProjectToRotaryAxis(const Vec3 &point, const Vec3 &centre, const Vec3 &axis) {
  // The point goes straight above the axis at its own distance from it: about X through the
  // origin, (5, 3, 4) becomes (5, 0, 5).
  Vec3 top{point.x, point.y, centre.z + postmath_ProjectPointOnLine(point, centre, centre + axis).distance};
  top[AcrossAxis(axis)] = centre[AcrossAxis(axis)];
  return top;
}

PostToolAxisMove post_SetToolAxisTarget(PostRun &run, const PostClGotoAxis &move, const PostClProgram &program,
                                        PostAxes axes) {
  const PostDefinition &d = run.definition;
  const Vec3 point = post_ProjectToRotaryAxis(move.point, program.rotaryCentre, program.rotaryAxis);
  const int linear = post_SetLinearTarget(run, point, 1, axes), across = AcrossAxis(program.rotaryAxis);
  // This is read before the slots take the new tool axis; TableAngle() needs the old values too.
  const Vec3 previous{run.Real(PrevI), run.Real(PrevJ), run.Real(PrevK)};
  const double turn = std::atan2(Length(Cross(previous, move.axis)), Dot(previous, move.axis));
  const double angle = TableAngle(run, move.axis, program.rotaryAxis) * d.GENERALMOTION_ScaleFactor;
  // Only the angle before the first tool axis is kept, for the way back. A table about Z gets no
  // entry here, so post_TurnTableBack() has nothing to undo for it.
  if (program.rotaryAxis != kAxisZ && !run.anglesBeforeToolAxes.contains(run.Text(RotationAxis))) {
    const double before = TakeAngleBefore(run, kPrimary);
    run.anglesBeforeToolAxes.emplace(run.Text(RotationAxis), before);
  }
  SetAngle(run, kPrimary, angle, d.GENERALMOTION_ShowTrailingZeros);
  for (int i = 0; i < 3; ++i) Tab_FormatAngle(run[kPrevAxisSlots[i]], move.axis[i], PpgTabUtil_MotionFormat(d));
  const bool turns = ArriveWithMove(run, kPrimary);
  // The target lies over the axis in each of these moves, so the coordinate across it is needed
  // only when the tool comes from elsewhere or has just been changed.
  const bool wasElsewhere = run.Differ(run.from.absolute[across], run.to.absolute[across]);
  return {linear + turns, !turns, wasElsewhere || run.IsChanged(ToolNum),
          TravelOverPart(run.from.cl, run.to.cl, program.rotaryCentre.z, turn)};
}

bool post_IsTilted(const PostRun &run) {
  // An entry alone is not enough: an axis that has come back to its old angle no longer counts.
  return std::ranges::any_of(run.anglesBeforeTilt,
                             [&](const auto &before) { return before.second != run.rotaryAngles.at(before.first); });
}

PostClGoto5Ax post_MoveOutOfTilt(PostRun &run, const Vec3 &point) {
  const PostDefinition &d = run.definition;
  const auto turnBack = [&](const AxisSlots &axis) -> PostClGoto5Ax::Turn {
    const double degree = OfDegrees(d, 1), angle = TakeAngleBefore(run, axis) / degree;
    // Where the sign is the direction, clockwise means a negative angle. Elsewhere it means going
    // down from the standing angle: 30 back to 0 is clockwise.
    const bool clockwise = angle < (DirectionIsSign(run, axis) ? 0 : Standing(run, axis) / degree);
    return {angle, clockwise};
  };
  return {point, turnBack(kPrimary), turnBack(kSecondary)};
}

bool post_TurnTableBack(PostRun &run) {
  if (run.anglesBeforeToolAxes.empty()) return false;
  bool turned = false;
  // The map is emptied before the turns, so a second call finds nothing to do.
  for (const auto &[letter, angle] : std::exchange(run.anglesBeforeToolAxes, {}))
    turned |= TurnAtRapid(run, letter, angle);
  // The turns have changed [ABS_ANGLE], so it goes back to the upright angle, with Z as the
  // previous tool axis.
  ReckonToolAxesFrom(run, run.uprightAngle);
  return turned;
}

std::string post_FilterAxisMacros(const PostMacroLine &line, const PostToolAxisMove &move, const Vec3 &rotaryAxis,
                                  bool angleModal) {
  return post_ReduceLine(line, [&](PostSlot slot) {
    const bool across = (rotaryAxis == kAxisX && slot == NextY) || (rotaryAxis == kAxisY && slot == NextX);
    const bool angle = post_IsOneOf(slot, RotationAxis, Angle),
               feed = post_IsOneOf(slot, RotationFeedvalue, FeedrateCode);
    // About Z neither the angle nor the feed of a turn is written. About the other axes, a modal
    // angle is left out while it stays the same.
    const bool noAngle = rotaryAxis == kAxisZ || (angleModal && move.angleUnchanged);
    if (slot == RotationDir) return noAngle ? PostKeep::Nothing : PostKeep::Text;  // the angle has the sign
    const bool dropped = (across && !move.besideAxis) || (rotaryAxis == kAxisZ && feed) || (angle && noAngle);
    return dropped ? PostKeep::Nothing : PostKeep::Both;
  });
}

void post_WriteToolAxisBlock(PostRun &run, const PostToolAxisMove &move, const Vec3 &rotaryAxis) {
  WriteReduced(run, [&](const PostMacroLine &line) {
    return post_FilterAxisMacros(line, move, rotaryAxis, run.options.angleModal);
  });
}
