// Valley lines: the places at which the projection's tool touches two faces at once.
#pragma once

#include <vector>

#include "cfiles/strategies/PathRun.h"

struct ValleyPoint {
  Vec3 tip;
  Vec3 left, right;  // the normals of the contacts, looking along the line
  // Both contacts are on sharp edges that meet, as above the upright corner of a pocket: no face is touched here.
  bool onRims = false;

  Vec3 Direction() const { return UnitOrZero(Cross(right, left)); }
  ValleyPoint Reversed() const { return {tip, right, left, onRims}; }
};

// A closed one repeats its first point. Where it turns a corner, the tip comes twice: with the normals of either leg.
using ValleyLine = std::vector<ValleyPoint>;

// Corners that are opened wider than the angle, in degrees, or than 162, are left out. The lines keep within the run's
// tolerance of the valley, and have the steeper face on their right, which is a climb cut. It fills the phase of the
// progress bar. Fails as the projector does; Aborted.
Status path_FindValleys(PathRun &run, double step, double widestAngle, std::vector<ValleyLine> &lines);

// The step at which the valleys are searched.
double valley_Step(const PathRun &run);

double valley_Length(const ValleyLine &line);
void valley_Reverse(ValleyLine &line);

// The parts of a line, by whether something holds for each of its steps. A closed line is not cut at its start.
struct ValleyStretch {
  bool holds = false;
  ValleyLine line;
};
using ValleyTest = std::function<bool(const ValleyPoint &from, const ValleyPoint &to)>;
std::vector<ValleyStretch> valley_Stretches(const ValleyLine &line, const ValleyTest &test);
// Only those for which it holds, and that are longer than `minLength`.
void valley_KeepWhere(const ValleyTest &test, double minLength, std::vector<ValleyLine> &lines);

// Writes a pass along each line, within the regions, always going on with the nearest. It fills the phase of the
// progress bar.
Status valley_Cut(PathRun &run, std::span<const ValleyLine> lines);
