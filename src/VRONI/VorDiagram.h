// The parts of a Voronoi diagram, for those who walk it; vor.h makes one. Positions are the world's, with z 0, unless
// they are grid points.
#pragma once

#include <cstdint>

#include "VRONI/vor.h"
#include "cfiles/curves/BoxIndex.h"
#include "cfiles/curves/FittedCurve.h"

// A line, arc or circle of the curves.
struct VorElement {
  Vec3 start, end;
  Vec3 centre;
  double radius = 0;            // 0: a line
  double sweep = 0;             // below 0 when clockwise
  int trace = 0;                // counted through both sets
  int before = -1, after = -1;  // the neighbours in its trace; none at an open end
  bool inSecond = false;        // of which set
  bool closedTrace = false;
  bool openSide = false;  // both ends have kPointClass2

  bool IsLine() const { return radius == 0; }
  bool IsCircle() const { return std::abs(sweep) == kTwoPi; }
  // Unit, at a point of the element.
  Vec3 TangentAt(const Vec3 &point) const;
  friend bool operator==(const VorElement &, const VorElement &) = default;
};

// Within 2^29 of 0, so that products of differences are exact in 64 bits.
struct GridPoint {
  std::int32_t x = 0, y = 0;
  friend auto operator<=>(const GridPoint &, const GridPoint &) = default;
};

// Runs the way of its element.
struct VorSegment {
  GridPoint start, end;
  int element = -1;  // none: a side of the frame, the square round everything that keeps the edges finite

  bool IsFrame() const { return element < 0; }
};

struct VorVertex {
  double x = 0, y = 0;
  double distance = 0;  // to the nearest segment

  Vec3 Position() const { return {x, y, 0}; }
};

// Half-edges 2k and 2k + 1 are twins: the two directions of one edge. Each runs counter-clockwise round its site's
// cell.
struct VorHalfEdge {
  VorSite site;
  int from = -1;     // its first vertex; none at infinity. It ends at that of its twin.
  int previous = 0;  // in its cell
};
constexpr int vor_Twin(int halfEdge) { return halfEdge ^ 1; }

struct VorDiagram {
  double tolerance = 0;
  double step = 0;  // of the grid
  Vec3 origin;
  double reach = 0;  // at least what was asked for
  std::vector<VorElement> elements;
  std::vector<VorSegment> stroked;   // the elements as chords
  BoxIndex strokedBoxes;             // in grid coordinates
  std::vector<VorSegment> segments;  // the same, cut so that they meet at their ends only; then the frame
  std::vector<VorVertex> vertices;
  std::vector<VorHalfEdge> halfEdges;
  std::vector<double> lowest;  // for each edge the least distance on it; DBL_MAX for an endless one or one of the frame

  Vec3 Position(const GridPoint &point) const { return {origin.x + point.x * step, origin.y + point.y * step, 0}; }
  GridPoint OnGrid(const Vec3 &point) const;
  // The place of a site that is a point.
  GridPoint PointOf(const VorSite &site) const {
    return site.part == VorSite::Part::End ? segments[site.segment].end : segments[site.segment].start;
  }
  // The point of a site that is nearest to one of its cell.
  Vec3 FootOn(const VorSite &site, const Vec3 &point) const;
  // Whether a chord of the curves lies nearer to the point than the distance.
  bool HasCurveWithin(double distance, const Vec3 &point) const;
  // False for the edge between a segment and its own end.
  bool IsPrimary(int halfEdge) const;
};

// The steps of vor_GetDiagram.

// An element that is too short is left out, and the next one takes over its start.
void vor_AppendElements(const Trace &trace, int number, bool inSecond, std::vector<VorElement> &elements);
BoxIndex vor_IndexSegments(const std::vector<VorSegment> &segments);
// Fills `segments` from `stroked`, without the frame. AlgorithmFailed when rounding makes ever new crossings.
Status vor_NodeSegments(VorDiagram &diagram);
// Fills the vertices and half-edges from `segments`.
void vor_BuildCells(VorDiagram &diagram);
// Fills `lowest`.
void vor_MeasureEdges(VorDiagram &diagram);
