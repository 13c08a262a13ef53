// A strict ISO milling machine, and what a CL program asks of one. Neither shares any code with the post-processor.
// Both throw std::runtime_error at what they don't understand or a real machine would stop at.
#pragma once

#include <string>
#include <vector>

#include "cfiles/base/geometry/vec3.h"

struct MachineState {
  double feed = 0;     // 0 in a rapid move
  double spindle = 0;  // negative counter-clockwise, 0 at rest
  int coolant = 9;     // the M code
  int tool = 0;
};

struct Motion {
  enum Kind { Line, Curve, Hole } kind = Line;
  Vec3 start, end;
  MachineState state;
  std::string source;
  int operation = 0;  // of the CL program, from 0

  // A curve runs counter-clockwise about `axis`; radius and height change evenly.
  Vec3 centre, axis;
  double sweep = 0;
  double doubt = 1;  // how many times the rounding of its words can move it

  int cycle = 0;  // the G code
  double feedFrom = 0, bottom = 0, q = 0, dwell = 0;
  double left = 0;  // the height at which the hole leaves the tool

  double table = 0;          // degrees; for the machine
  int compensation = 0;      // 1 with the tool to the left (G41), -1 to the right (G42)
  bool inverseTime = false;  // the feed is then how often the move fits into a minute
  Vec3 toolAxis;             // for the CL program; zero when it gives none

  Vec3 PointAt(double angle) const;
};

struct MachineOptions {
  bool metric = true;
  bool absoluteCentres = false, modalCentres = false;
  bool startsAtZero = false;   // else nobody knows where it stands, and so after each tool change without G29
  bool countsMicrons = false;  // and milliseconds, and stops at a decimal point
  bool decimalComma = false;
  bool tableTurnsBack = false;  // clockwise for a positive angle
  bool callsHoles = false;      // the line of a cycle only defines it, and each line with G79 drills one
};

std::vector<Motion> RunNc(const std::string &nc, const MachineOptions &options);

// In the unit of the machine, and in the frame of the part as it lay at first.
std::vector<Motion> RunCl(const std::string &cl, bool metric);
