/*
 * Writes the machine record to a part file, reads it back from two layouts, and works out the
 * rotary angles for a tilted operation. Both readers fill a local record and hand it over once
 * every step has succeeded, so a failed read leaves the caller's machine as it was. For the
 * angles, machine_SolveRotaryAngles gives two candidates, machine_PickRotarySolution chooses
 * between them by the travel from the current angles, and machine_RotaryDirections tells which way
 * each axis then turns. The solver and these two leave `current` alone, so the caller has to keep
 * it up to date.
 */
#include "cfiles/machining/Machine.h"

#include "cfiles/base/files/archive.h"
#include "cfiles/base/geometry/bs.h"

namespace {

constexpr int kSpareAfterSwitches = 32, kSpareAtEnd = 72, kOldSpare = 120;  // bytes

// The test needs the kinds to be numbered without gaps from ThreeAxis to Other. A kind added
// behind Other would be read as ThreeAxis until the upper bound is moved.
MachineKind KnownKind(MachineKind kind) {
  return kind >= MachineKind::ThreeAxis && kind <= MachineKind::Other ? kind : MachineKind::ThreeAxis;
}

bool IsNear(double a, double b) { return bs_IsEqualTol(a, b, kPointTolerance); }

RotaryLetter LetterOf(const Vec3 &axis, RotaryLetter otherwise) {
  if (IsNear(axis.x, 1)) return RotaryLetter::A;
  if (IsNear(axis.y, 1)) return RotaryLetter::B;
  return IsNear(axis.z, 1) ? RotaryLetter::C : otherwise;
}

// `down` points from the spindle to the tip of the tool.
RotaryAngles AnglesFor(const Vec3 &down, const MachineRecord &machine) {
  // The tilt is 0 for a tool that points straight down, a right angle for a level one and half a
  // turn for one that points up.
  const double tilt = machine_NormalizeAngle(AngleRange::PositiveOnly, std::atan2(LengthXY(down), -down.z));
  const bool aboutY = IsNear(machine.secondaryAxis.y, 1);
  const double heading = aboutY ? std::atan2(down.y, down.x) : std::atan2(down.x, -down.y);
  return {machine_NormalizeAngle(AngleRange::PositiveOnly, heading), -tilt};
}

// Half a turn of the primary axis with the opposite tilt gives the same tool direction: {0.5,
// -0.3} becomes about {3.64, 0.3}.
RotaryAngles FromOtherSide(const RotaryAngles &angles) {
  return {machine_NormalizeAngle(AngleRange::PositiveOnly, angles.primary + kPi),
          machine_NormalizeAngle(AngleRange::Signed, -angles.secondary)};
}

// Takes plain differences, with no short cut through zero, as DirectionOf does: from 0.1 to 6.2 is
// 6.1.
double Travel(const RotaryAngles &from, const RotaryAngles &to) {
  return std::abs(from.primary - to.primary) + std::abs(from.secondary - to.secondary);
}

RotaryDirection DirectionOf(double from, double to) {
  return from > to ? RotaryDirection::Clockwise : RotaryDirection::CounterClockwise;
}

}  // namespace

void machine_Scale(double factor, MachineRecord &machine) {
  // The axes stay as they are, since they are directions of length 1, and so do the angles in
  // `current`.
  for (Vec3 *place : {&machine.toolChangePoint, &machine.primaryCentre, &machine.secondaryCentre}) *place *= factor;
  machine.gageLength *= factor;
}

Status Machine_WriteChunk(OutputFile &file, const MachineRecord &machine) {
  archive_WriteAll(file, machine.kind, machine.toolChangePoint, machine.primaryCentre, machine.primaryAxis,
                   machine.secondaryCentre, machine.secondaryAxis);
  archive_WriteFlag(machine.noRotarySolution, file);
  archive_WriteFlag(machine.keepRotatedCoordinates, file);
  archive_WriteZeros(kSpareAfterSwitches, file);
  archive_Write(machine.gageLength, file);
  archive_WriteZeros(kSpareAtEnd, file);
  return file.status();
}

Status Machine_ReadChunk(InputFile &file, MachineRecord &machine) {
  MachineRecord read;
  QX_TRY(archive_ReadAll(file, read.kind, read.toolChangePoint, read.primaryCentre, read.primaryAxis,
                         read.secondaryCentre, read.secondaryAxis));
  QX_TRY(archive_ReadFlag(read.noRotarySolution, file));
  QX_TRY(archive_ReadFlag(read.keepRotatedCoordinates, file));
  QX_TRY(archive_Skip(kSpareAfterSwitches, file));
  QX_TRY(archive_Read(read.gageLength, file));
  QX_TRY(archive_Skip(kSpareAtEnd, file));
  read.kind = KnownKind(read.kind);
  // Replaces the whole record, so `id` and `current`, which the file doesn't hold, go back to 0.
  machine = read;
  return Status::Ok;
}

Status Machine_Read(InputFile &file, MachineRecord &machine) {
  enum class AxisChoice : std::int32_t { X = 0, Y = 1 } axis{};
  MachineRecord read;
  QX_TRY(archive_ReadAll(file, read.kind, axis, read.primaryCentre));
  QX_TRY(archive_Skip(kOldSpare, file));
  read.kind = KnownKind(read.kind);
  // None of these axes is +Z, so machine_SolveRotaryAngles leaves the angles of a machine from
  // this form at 0.
  read.primaryAxis = axis == AxisChoice::X ? kAxisX : axis == AxisChoice::Y ? kAxisY : Vec3{};
  machine = read;
  return Status::Ok;
}

double machine_NormalizeAngle(AngleRange range, double angle) {
  if (angle > kTwoPi) angle -= kTwoPi;
  // Must come before a turn is added to negative angles: -1e-9 would otherwise end up just below a
  // full turn, and Travel would count it as one.
  if (IsNear(angle, 0) || IsNear(std::abs(angle), kTwoPi)) return 0;
  for (const double exact : {kPi, -kPi, kPi / 2, -kPi / 2}) {
    if (IsNear(angle, exact)) angle = exact;
  }
  return range == AngleRange::PositiveOnly && angle < 0 ? angle + kTwoPi : angle;
}

Status machine_SolveRotaryAngles(const Matrix3 &frame, const MachineRecord &machine, RotarySolution &solution) {
  RotarySolution found;
  if (machine.kind == MachineKind::FourAxis || machine.kind == MachineKind::FiveAxis) {
    const bool areOne = IsNear(Dot(machine.primaryAxis, machine.secondaryAxis), 1);
    if (areOne && machine.kind == MachineKind::FiveAxis) return Status::BadArgument;
    found.primaryLetter = LetterOf(machine.primaryAxis, RotaryLetter::A);
    found.secondaryLetter = LetterOf(machine.secondaryAxis, RotaryLetter::B);
    // Without a 5th axis its vector means nothing, and may well be that of a table about Y.
    if (machine.kind == MachineKind::FourAxis && found.secondaryLetter == found.primaryLetter) {
      found.secondaryLetter = found.primaryLetter == RotaryLetter::A ? RotaryLetter::B : RotaryLetter::A;
    }
    if (!areOne && !machine.noRotarySolution && IsNear(machine.primaryAxis.z, 1) &&
        LengthXY(frame.z) > kPointTolerance) {
      // With frame.z = (0.5, 0, 0.866) and a secondary axis of +Y, the candidates are about {3.14,
      // -0.52} and {0, 0.52}.
      const RotaryAngles angles = AnglesFor(-frame.z, machine);
      found.candidates = {angles, FromOtherSide(angles)};
    }
  }
  solution = found;
  return Status::Ok;
}

RotaryAngles machine_PickRotarySolution(const RotaryAngles &current, const RotarySolution &solution) {
  const auto &[first, second] = solution.candidates;
  // The tolerance keeps rounding from deciding between candidates that are equally far.
  return Travel(current, second) < Travel(current, first) - kPointTolerance ? second : first;
}

RotaryDirections machine_RotaryDirections(const RotaryAngles &current, const RotaryAngles &target) {
  return {DirectionOf(current.primary, target.primary), DirectionOf(current.secondary, target.secondary)};
}
