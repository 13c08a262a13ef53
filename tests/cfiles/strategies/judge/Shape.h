// What an operation is to leave, as the judge knows it: points that no tool may reach, and places where one could
// stand. It is said in a statement, not worked out from the operation's blocks:
//
//   shape KIND [FLOOR] [top Z] [allowance A] [tolerance T]
//
//   pocket FLOOR    upright walls round the regions and their islands, each up to its curve (or to `top`)
//   face FLOOR      the same without the outer wall; what lies outside the regions may stay or go
//   inside FLOOR    as a pocket, but only what is along the walls has to go
//   outside FLOOR   the same with the regions as the part
//   left FLOOR      the same for one side of any curves; the curves are the part
//   right FLOOR
//   part            the job's triangles
//
// The allowance is sideways on walls, and all round on triangles.
#pragma once

#include <functional>
#include <memory>

#include "cfiles/strategies/job/Words.h"
#include "cfiles/strategies/judge/moves.h"

struct PartPoint {
  Vec3 position;
  double sideways = 0, allRound = 0;  // its allowance
};

struct WantedShape {
  double floor = -HUGE_VAL;
  std::vector<PartPoint> points;
  // Tips of the tool, each as low as it can stand. They are made only when asked for.
  std::function<std::vector<Vec3>()> places;
  // Whether stock there is the operation's business.
  std::function<bool(const Vec3 &)> concerns = [](const Vec3 &) { return true; };
};

struct ShapeSpec {
  std::string kind;
  double floor = 0;
  std::optional<double> top;
  double allowance = 0, tolerance = 0;

  // Curves and moves are followed this closely.
  double Sagitta() const { return tolerance / 25; }
};

// Sampled once in each cell, and as closely along edges.
WantedShape ShapeOfRegions(const ShapeSpec &spec, const MopRegions &regions, const Cutter &cutter, const Cells &cells);
WantedShape ShapeOfPart(const ShapeSpec &spec, const Geom &part, const ToolEntry &tool, const Cells &cells);

struct Worst {
  double depth = 0;  // square to the tool's surface
  Vec3 where;

  void Take(double other, const Vec3 &at) {
    if (other > depth) *this = {other, at};
  }
};

// The point of the shape that the moves reach deepest.
Worst DeepestGouge(const WantedShape &shape, const Cutter &cutter, std::span<const Move> moves, const Cells &cells);
// The top of a needle that the tool would reach deepest from any of the shape's places.
Worst MostLeft(const WantedShape &shape, const Cutter &cutter, const Needles &stock);
