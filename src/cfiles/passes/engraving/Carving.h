// Carving cuts a shape with a tool that widens towards its shank. Where the shape is wide the tool goes to full depth;
// where it is narrow, and in corners, it rises until its flanks touch both edges. Nothing is cut beyond the outline.
//
//   for (const TraceList &figure : TraceUncut_RelateEngraveNests(carving, std::move(curves))) {
//     QX_TRY(TraceUncut_CarveFigure(carving, figure, passes));
//   }
//
// Figures.h parts the curves into letters, CarveLevels.h makes walls and floors, CarveAxis.h the strokes and corners.
#pragma once

#include <vector>

#include "VRONI/VRONI.h"

struct MillToolRecord;

struct Carving {
  const MillToolRecord &tool;
  CurveSide side = CurveSide::Inside;
  bool alongAxis = true;  // "V-Cutting"
  double tolerance = 0;
  double top = 0;
  std::vector<double> levels;  // highest first, at least one

  double Depth() const { return top - levels.back(); }
  // The tool's radius at a height above its tip, and the greatest height, up to Depth(), at which the tool is no wider
  // than a radius.
  double RadiusAt(double height) const;
  double DepthAt(double radius) const;
};

// Appends the passes, each of which is entered from above: level by level the walls with the floor between them, then
// those along the axis. Aborted, and the failures of the diagram.
Status TraceUncut_CarveFigure(const Carving &carving, const TraceList &figure, TraceList &passes);
