// The stock of a part that turns about the rotary axis, as needles that stand on that axis: one for each station along
// it and each angle. It follows the machine: the tool stays upright, and the table turns the part below it.
#pragma once

#include "cfiles/strategies/judge/Cutter.h"
#include "cfiles/strategies/judge/Relief.h"

// As the machine stands: a tip, and the angle of the table.
struct TablePose {
  Vec3 tip;
  double degrees = 0;
};

class Bar {
 public:
  // Along X through the centre.
  Bar(const Soup &stock, const Vec3 &centre, double cell);

  // Gives the deepest that the way from one pose to the next cuts into a needle.
  double Cut(const Cutter &cutter, const TablePose &from, const TablePose &to);

  // The radii of what is left, and of another solid.
  const Relief &Left() const { return radii; }
  Relief ReliefOf(const Soup &solid) const;

 private:
  double CutAt(const Cutter &cutter, const TablePose &pose);
  double AngleOf(int row) const { return row * kTwoPi / rows; }

  Vec3 centre;
  double cell, first = 0, greatest = 0;
  int rows = 0;
  Relief radii;
};
