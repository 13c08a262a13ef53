// What of the part is in the tool's way in a 2.5-axis operation: passes, leads, carved lines and links all ask here.
//
// The distance that a tool keeps from a curve clears the wall below it. Where the part goes on above that, a ball, a
// taper or a wide shank may need more, and what stands apart (PartApart.h) is in the way of every tool, also where it
// is lower than the curves. Where a flank just fits a chamfer or a drafted wall, nothing changes.
//
//   QX_TRY(run.inTheWay->KeepOff({.levelZ = -5, .partFrom = -2, .allowance = 0.1}, region, run.heldOffByShank));
#pragma once

#include "cfiles/strategies/planar/part/ClosedGround.h"
#include "cfiles/strategies/planar/part/ToolOnPart.h"

enum class WayThrough { Air, Part, Block };

class PartInTheWay {
 public:
  // Beside the curves only what the part has above a height is in the way; what stands apart is, however low. The run
  // knows its curves, and must outlive this. Nothing is made before the first question.
  PartInTheWay(const PlanarRun &planarRun, double height, std::vector<Triangle> apart = {})
      : run(planarRun), countsFrom(height), partApart(std::move(apart)) {}

  double CountsFrom() const { return countsFrom; }

  // Passes at one level.

  // Of the tool, shank included.
  double WidestRadius() const { return std::max(run.radius, MTOOL_ShankRadius(run.job.tool)); }
  // How far the part may reach out of a wall below its curve, as below a chamfer. It counts where the part tells the
  // depth.
  double Overhang() const { return run.cut.useModelDepth() ? run.radius : 0; }
  // Of all that may be in the way.
  BoundingBox Box();
  // Whether the tool may be in the way of more on a lower level.
  bool MayGrow(const ToolPlace &place);
  // Closed traces are a region here.
  bool IsInTheWay(const ToolPlace &place, const TraceList &traces);
  bool IsInTheWay(const ToolPlace &place, const Trace &trace);
  bool IsApartOnWay(const ToolPlace &place, const TraceList &passes);

  // Takes out of a region for the tool's axis the places at which the tool would enter the part; their edges become
  // walls. A region that it leaves alone stays as it is, point by point. `byShank` is set where the flutes alone would
  // get farther; so it is below.
  Status KeepOff(const ToolPlace &place, TraceList &region, bool &byShank);
  // Takes the same places out of passes.
  Status KeepPassesOff(const ToolPlace &place, TraceList &passes, bool &byShank);
  // How far the tool's axis may go from that of a hole: as far as is wanted or less, and below 0 where it may not stand
  // there at all. The part within `cleared` of it is cut away, however high it is.
  double RoomAround(const Vec3 &axis, double cleared, const ToolPlace &place, double wanted, bool &byShank);

  // Ways beside them.

  // Whether the tool runs into the part on a level lead that leaves its pass at a point. The pass may be meant to go
  // into the part, and then so may the lead, as deep.
  bool IsEnteredBy(const Trace &lead, const Vec3 &onPass, const ToolPlace &place);
  // Takes out of lines what would touch the part above a height: of carved ones, that at which they were drawn. On a
  // lower level more may be in their way.
  Status KeepLinesOff(double partFrom, TraceList &lines, HeldOff &heldOff);
  // Through what the wide head of a lollipop, dovetail or T-slot mill comes down, or goes up: the part, or what still
  // stands of the block beyond it; without a part all of that counts. Nothing may be projected afterwards.
  Status FindWayThrough(const ClsToolpath &toolpath, WayThrough &through) const;
  // What links must clear: the part above all curves, and what stands apart. Null without any.
  Owned<Geom> UnderLinks() const;

 private:
  struct Grounds {
    ClosedGround all, apart;  // of what is within reach; apart only from the curves
  };

  // One of several profiled curves has its own: each has other levels, and mostly nothing is in its way.
  Grounds &GroundsFor(const ToolPlace &place);
  void AppendApart(ToolPlace place, std::vector<GroundBorder> &borders);
  // Leads ask for the same place again and again.
  const std::vector<GroundBorder> &BordersAt(const ToolPlace &place);
  Status Grow(const GroundBorder &border, const TraceList *&ground);

  const PlanarRun &run;
  const double countsFrom;
  const std::vector<Triangle> partApart;
  std::optional<std::vector<Triangle>> higher;  // of the part, than the curves
  std::map<const Trace *, Grounds> grounds;
  std::map<ToolPlace, std::vector<GroundBorder>> bordersByPlace;
  std::map<std::pair<const TraceList *, double>, TraceList> grown;  // by the margin
  std::optional<ToolOnPart> underLeads;
  std::map<double, ToolOnPart> underLines;  // by where they were drawn
};
