// The part beside a 2.5-axis operation. Curves tell where to cut, but not what else stands there: leads, links and
// carved lines that leave them are tried against the part itself.
//
// Where the cut is meant to go into the part, as an engraving or a pocket that the model lacks, only what stands higher
// than there counts.
#pragma once

#include <array>
#include <functional>
#include <map>

#include "cfiles/contact/projection/projline.h"
#include "cfiles/mesh/geom.h"

struct PlanarRun;

// How far from the run's curves the tool may come, and an area that holds all of that.
double path25_ReachOf(const PlanarRun &run);
BoundingBox path25_AreaInReach(const PlanarRun &run);
// No tip goes deeper; -DBL_MAX where the part tells the depth.
double path25_LowestLevel(const PlanarRun &run);

// What the part has above a height within that area.
void path25_ForEachTriangleAbove(double height, const PlanarRun &run,
                                 const std::function<void(const Triangle &)> &visit);
// Null without any.
Owned<Geom> path25_GeomOf(const std::vector<Triangle> &triangles, const PlanarRun &run);
// The same as a mesh, which takes far longer. Null when that is nothing.
Owned<Geom> path25_PartAbove(double height, const PlanarRun &run);

// To a floor for links (LinkFloors.h): the part above all curves, and what stands apart from them.
void path25_AddPartAbove(const PlanarRun &run, Geom &floor);

// For the tool to be dropped on.
struct PartGround {
  Owned<Geom> part;
  Owned<Projection> projection;
  Owned<LineProjector> projector;  // null when nothing is in the way
};

// For level leads.
class PartBeside {
 public:
  // The run must outlive it. Nothing is made before the first question.
  explicit PartBeside(const PlanarRun &planarRun) : run(planarRun) {}

  // Whether the tool runs into the part on a lead that leaves its pass at a point: deeper than the pass itself, or into
  // what stands apart.
  bool IsEnteredBy(const Trace &lead, const Vec3 &onPass);

 private:
  void Prepare();

  const PlanarRun &run;
  bool isPrepared = false;
  PartGround all, apart;
};

// For lines that are carved, whose tool widens upwards.
class PartOverLines {
 public:
  // The run, which must outlive it, gets to know why lines end early.
  explicit PartOverLines(PlanarRun &planarRun) : run(planarRun) {}

  // Takes out what would touch the part above the height at which the lines were drawn. Fails as the projector does.
  Status KeepOff(double top, TraceList &lines);

 private:
  Status Prepare(double top, PartGround &ground) const;
  Status AppendFree(const Trace &line, LineProjector &projector, TraceList &kept);
  // To the open line, if there is one.
  Status AppendPiece(const std::array<Vec3, 2> &way, LineProjector &projector, Trace *&open, TraceList &kept);

  PlanarRun &run;
  std::map<double, PartGround> grounds;  // by that height
};
