// The part beside a 2.5-axis operation. Curves tell where to cut, but not what else stands there: leads, links and
// carved lines that leave them are tried against the part itself.
//
// Where the cut is meant to go into the part, as an engraving or a pocket that the model lacks, only what stands higher
// than there counts.
#pragma once

#include <map>

#include "cfiles/contact/projection/projline.h"
#include "cfiles/mesh/geom.h"

struct PlanarRun;

// What the part has above a height, as far as the tool may come near it on its way round the run's curves. Null when
// that is nothing.
Owned<Geom> path25_PartAbove(double height, const PlanarRun &run);

// To a floor for links (LinkFloors.h): the part above all curves.
void path25_AddPartAbove(const PlanarRun &run, Geom &floor);

// For level leads.
class PartBeside {
 public:
  // The run must outlive it. Nothing is made before the first question.
  explicit PartBeside(const PlanarRun &planarRun) : run(planarRun) {}

  // Whether the tool runs into the part on a lead that leaves its pass at a point. Deeper than the pass itself, that
  // is.
  bool IsEnteredBy(const Trace &lead, const Vec3 &onPass);

 private:
  void Prepare();

  const PlanarRun &run;
  bool isPrepared = false;
  Owned<Geom> part;
  Owned<Projection> projection;
  Owned<LineProjector> projector;  // null when nothing is in the way
};

// For lines that are carved, whose tool widens upwards.
class PartOverLines {
 public:
  // The run, which must outlive it, gets to know why lines end early.
  explicit PartOverLines(PlanarRun &planarRun) : run(planarRun) {}

  // Takes out what would touch the part above the height at which the lines were drawn. Fails as the projector does.
  Status KeepOff(double top, TraceList &lines);

 private:
  struct Ground {
    Owned<Geom> part;
    Owned<Projection> projection;
    Owned<LineProjector> projector;  // null when nothing is in the way
  };

  Status Prepare(double top, Ground &ground) const;
  Status AppendFree(const Trace &line, LineProjector &projector, TraceList &kept);

  PlanarRun &run;
  std::map<double, Ground> grounds;  // by that height
};
