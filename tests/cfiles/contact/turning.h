// For tests and benchmarks of the tool on a part that turns: such parts, passes about them, and a short way to lay one.
#pragma once

#include <vector>

#include "cfiles/contact/rotary/projrotarypass.h"
#include "cfiles/mesh/shapes.h"

// About the X axis from 0 to `length`, open at both ends. `radius` is asked once for every vertex.
Soup TubeSoup(double length, int rings, int sides, const std::function<double(double x, double angle)> &radius);
// Thin pins that stand out from the X axis, between 0 and `length`, up to a radius within the given ones.
Soup PinsSoup(Random &random, double length, double leastRadius, double greatestRadius, int count);

// About the X axis; the angle 0 is up.
Vec3 AboutX(double x, double angle, double radius);

using Points = std::vector<Vec3>;
RotarySource SourceOf(Points points);

// A part with a projection and a pass projector on it. It throws what fails.
struct TurningRig {
  TurningRig(const Soup &part, const MillToolRecord &tool, const RotaryAxis &axis = {},
             const MachiningTolerances &tolerances = {0.01, 0.01});

  ToolPosition Drop(const Vec3 &query);
  const ElemArray<ToolPosition> &Pass(Points points);
  const ElemArray<ToolPosition> &Segment(const Vec3 &from, const Vec3 &to);

  Owned<Geom> geom;
  Owned<Projection> projection;
  ElemArray<ToolPosition> positions;
  Owned<RotaryPassProjector> projector;
};
