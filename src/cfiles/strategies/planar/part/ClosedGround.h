// The ground that is closed to the tool at a level, because some of the part is in its way there.
//
//   ClosedGround ground(run);
//   for (const Triangle &corners : ...) ground.Add(corners);
//   ground.AppendBorders({.levelZ = -5, .partFrom = -2, .allowance = 0.1}, borders);
//
// The ground is found in one of two ways:
// - Contours: if the tool widens upwards, one contour of its tips bounds the ground (TipContours.h).
// - Slices: what the part covers above a height, grown by the tool's radius there. They are used if one slice is
//   enough, as for an end mill; for tools with an outline of their own, which are dropped as cylinders; and in holes,
//   where what stands within the circle is cut away.
#pragma once

#include "cfiles/strategies/planar/part/CoveredArea.h"
#include "cfiles/strategies/planar/part/TipContours.h"

// A tool at one level of a region or a profile.
struct ToolPlace {
  double levelZ = 0;             // of its tip
  double partFrom = 0;           // only what the part has above that counts, or what stands apart
  double allowance = 0;          // left on it
  double hair = 0;               // by so much a wall that the tool follows may be nearer
  bool inHole = false;           // which clears its own circle
  const Trace *curve = nullptr;  // whether anything is in the way is told within reach of that

  auto operator<=>(const ToolPlace &) const = default;
};

// The tool's axis may not come nearer to the area than the distance.
struct GroundBorder {
  const CoveredArea *area = nullptr;
  double distance = 0;
  // All of the ground that is closed to the axis is this region, grown by the margin.
  const TraceList *core = nullptr;
  double margin = 0;
  bool byShank = false;  // the flutes alone would need less

  // Whether the tool comes too near to the area on its way along the traces.
  bool IsOnWay(const TraceList &traces) const;
  // The same, but closed traces count as a region: an area that lies inside them is near, too.
  bool IsNear(const TraceList &traces) const;
};

class ClosedGround {
 public:
  // Borrows the run. Seen from above, nothing outside the area counts.
  ClosedGround(const BoundingBox &lookedAt, const PlanarRun &planarRun);

  void Add(const Triangle &corners);
  bool IsEmpty() const { return triangles.empty(); }
  const BoundingBox &Box() const { return box; }

  // Whether more ground may be closed to the tool on a lower level.
  bool MayGrow(const ToolPlace &place) const;
  // Appends the borders of the ground for a tool at a place. Their areas last as long as this object. In a hole they
  // also bound what stands within its circle, though that is cut away.
  void AppendBorders(const ToolPlace &place, std::vector<GroundBorder> &borders);

 private:
  struct Contour {
    CoveredArea inner;
    TraceList closed;
    bool byShank = false, isKnown = false;
  };

  // The height from which the part over a curve counts.
  double JustAbove(double curveTop) const { return curveTop + tolerance; }
  double AllowanceAt(const ToolPlace &place) const;
  TipContours &ContoursAbove(double height);
  // Appends the contour of the tool's tips. False if it can't be found.
  bool AppendContour(const ToolPlace &place, std::vector<GroundBorder> &borders);
  std::vector<double> HeightsOfChange(double from, double to, double levelZ) const;
  const CoveredArea &AreaAbove(double height);

  const BoundingBox within;
  const PlanarRun &run;
  const double tolerance, fullHeight;  // above the tip: from there on the tool is as wide as it gets

  std::vector<Triangle> triangles, upright;  // those that have an area seen from above, and the others
  BoundingBox box;

  std::map<double, CoveredArea> areas;                // by the height above which the part covers them
  std::map<double, TipContours> tips;                 // by the height from which it counts
  std::map<std::array<double, 3>, Contour> contours;  // by that, the level, and the allowance
};
