// The machine that a part is cut on: its kind, where it changes tools, and its rotary axes, with the angles to which
// they turn for a tilted operation. The document owns one. Angles are in radians.
#pragma once

#include <array>
#include <cstdint>

#include "cfiles/base/geometry/vec3.h"
#include "cfiles/base/objectid.h"
#include "cfiles/base/status.h"

class InputFile;
class OutputFile;

// The numbers are stored in part files and printed in CL programs.
enum class MachineKind : std::int32_t { ThreeAxis = 0, FourAxis = 1, FiveAxis = 2, Other = 3 };

struct RotaryAngles {
  double primary = 0, secondary = 0;
};

struct MachineRecord {
  ObjectId id = 0;  // not stored
  MachineKind kind = MachineKind::ThreeAxis;
  Vec3 toolChangePoint;
  Vec3 primaryCentre, primaryAxis;      // the 4th axis; its direction is a unit vector
  Vec3 secondaryCentre, secondaryAxis;  // the 5th
  bool noRotarySolution = false;        // never turn for a tilted operation
  bool keepRotatedCoordinates = false;  // positions stay in the operation's frame: no correction for the pivot
  double gageLength = 0;                // from the pivot to where the tool starts
  RotaryAngles current;                 // where the axes stand while a program is written; not stored
};

// Converts the machine's lengths to another unit.
void machine_Scale(double factor, MachineRecord &machine);

// The machine in a part file. A kind that is unknown reads as ThreeAxis.
Status Machine_WriteChunk(OutputFile &file, const MachineRecord &machine);
Status Machine_ReadChunk(InputFile &file, MachineRecord &machine);
// The shorter form of versions 2.5 to 4, which knows only the kind and the primary axis.
Status Machine_Read(InputFile &file, MachineRecord &machine);

enum class AngleRange { Signed, PositiveOnly };

// Takes one turn off an angle above a turn, and snaps one that is within 1e-6 of a right, straight or full angle.
[[nodiscard]] double machine_NormalizeAngle(AngleRange range, double angle);

enum class RotaryLetter { A, B, C };

// The two ways in which the axes can bring the tool along a direction.
struct RotarySolution {
  RotaryLetter primaryLetter = RotaryLetter::A;
  RotaryLetter secondaryLetter = RotaryLetter::A;
  std::array<RotaryAngles, 2> candidates;
};

// Finds the angles that bring the tool along the Z axis of `frame`. They are 0 for an upright tool, and for a machine
// that can't tilt it: only a machine whose primary axis is +Z can. A tilt about +Y is counted by the right-hand rule, a
// tilt about +X against it. BadArgument when both axes of a 5-axis machine point the same way.
Status machine_SolveRotaryAngles(const Matrix3 &frame, const MachineRecord &machine, RotarySolution &solution);

// The candidate that is the shorter way from `current`; the first when they are as good as equal.
RotaryAngles machine_PickRotarySolution(const RotaryAngles &current, const RotarySolution &solution);

enum class RotaryDirection { Clockwise = -1, CounterClockwise = 1 };

struct RotaryDirections {
  RotaryDirection primary, secondary;
};

RotaryDirections machine_RotaryDirections(const RotaryAngles &current, const RotaryAngles &target);
