// What the part has above the curves of an operation, and what stands apart from them. The distance that a tool keeps
// from a curve clears the wall below it. Where the part goes on above that, a ball, a taper or a wide shank may need
// more, and what stands apart is in the way of every tool, also where it is lower than the curves.
//
//   HigherPart higher(run);
//   QX_TRY(higher.KeepOff({.levelZ = -5, .curveTop = -2, .allowance = 0.1}, region));
//
// Where a flank just fits a chamfer or a drafted wall, nothing changes.
//
// A few slices through the part tell where a prismatic one is in the way, and one contour a level for slopes.
#pragma once

#include <map>

#include "cfiles/mesh/TRI.h"
#include "cfiles/passes/leads/CurveIndex.h"
#include "cfiles/strategies/planar/ClosedGround.h"
#include "cfiles/strategies/planar/PlanarRun.h"

class HigherPart {
 public:
  // A tool at one level of a region or a profile.
  struct Place {
    double levelZ = 0;     // of its tip
    double curveTop = 0;   // only what the part has above that counts, or what stands apart
    double allowance = 0;  // left on it
    double hair = 0;       // by so much a wall that the tool follows may be nearer
    bool inHole = false;   // which clears its own circle

    auto operator<=>(const Place &) const = default;
  };

  // Borrows the run, whose curves must be there. Without a part, or when that doesn't count, nothing is in the way.
  explicit HigherPart(PlanarRun &planarRun, bool counts = true);

  // Of the tool, shank included.
  double WidestRadius() const { return std::max(run.radius, MTOOL_ShankRadius(run.job.tool)); }
  // How far the part may reach out of a wall below its curve, as below a chamfer. It counts where the part tells the
  // depth.
  double Overhang() const { return run.cut.useModelDepth() ? run.radius : 0; }
  // Of all that may be in the way.
  BoundingBox Box() const;
  // Whether the tool may be in the way of more on a lower level.
  bool MayGrow(const Place &place) const;
  // Closed traces are a region here.
  bool IsInTheWay(const Place &place, const TraceList &traces);
  bool IsInTheWay(const Place &place, const Trace &trace);
  bool IsApartOnWay(const Place &place, const TraceList &passes);
  // How far the tool's axis may go from that of a hole: as far as is wanted or less, and below 0 where it may not stand
  // there at all. The part within `cleared` of it is cut away, however high it is.
  double RoomAround(const Vec3 &axis, double cleared, const Place &place, double wanted);

  // Takes out of a region for the tool's axis the places at which the tool would enter the part; their edges become
  // walls. A region that it leaves alone stays as it is, point by point.
  Status KeepOff(const Place &place, TraceList &region);
  // Takes the same places out of passes.
  Status CutOut(const Place &place, TraceList &passes);

 private:
  // What lies above a height, seen from above.
  struct Shadow {
    TraceList outlines;  // a region
    CurveIndex index{outlines};
    double area = 0;
  };
  // What a level closes to the tool.
  struct Contour {
    Shadow closed;
    bool byShank = false, isKnown = false;
  };
  struct Pile {
    bool StandsAbove(double height) const { return height < top; }

    std::vector<Triangle> triangles, upright;  // those that have an area seen from above, and the others
    double top = -DBL_MAX, bottom = DBL_MAX;
    std::map<double, Shadow> shadows;
    std::map<double, ClosedGround> grounds;             // by the height from which the part counts
    std::map<std::array<double, 3>, Contour> contours;  // by that, the level, and how far they are drawn in
  };
  // No axis may come nearer to that than the distance.
  struct Slice {
    const Shadow *shadow;
    double distance;
    bool byShank;  // whether the flutes alone would need less
  };

  // Of the part over a curve.
  double JustAbove(double curveTop) const { return curveTop + tolerance; }
  std::vector<double> HeightsOfChange(double from, double to, double levelZ, const Pile &pile) const;
  const Shadow &ShadowAbove(double height, Pile &pile) const;
  ClosedGround &GroundAbove(double height, Pile &pile) const;
  // False where that can't be told.
  bool AppendContour(const Place &place, Pile &pile, std::vector<Slice> &slices) const;
  void AppendSlices(double from, const Place &place, Pile &pile, std::vector<Slice> &slices) const;
  // Leads ask for the same place again and again.
  const std::vector<Slice> &SlicesFor(const Place &place);
  bool IsOnWay(const Slice &slice, const TraceList &traces) const;
  bool IsNear(const Slice &slice, const TraceList &traces) const;
  Status Grow(const Slice &slice, const TraceList *&ground);

  PlanarRun &run;
  const double tolerance;
  double fullHeight = 0;  // above the tip: from there on the tool is as wide as it gets
  Pile all, apart;        // of what is within reach; apart only from the curves
  std::map<Place, std::vector<Slice>> slicesByPlace;
  std::map<std::pair<const Shadow *, double>, TraceList> grown;  // by the distance
};
