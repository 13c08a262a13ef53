// What of the part is in the tool's way in a 2.5-axis operation: passes, leads, carved lines and links all ask here.
//
// The distance that a tool keeps from a curve clears the wall below the curve. Where the part goes on above the curve,
// a ball, a taper or a wide shank may need more, unless its flank just fits a chamfer or a drafted wall. What stands
// apart (PartApart.h) is in the way of every tool, even where it is lower than the curves.
//
//   QX_TRY(run.inTheWay->KeepOff({.levelZ = -5, .partFrom = -2, .allowance = 0.1}, region, run.heldOffByShank));
#pragma once

#include "cfiles/strategies/planar/part/ClosedGround.h"
#include "cfiles/strategies/planar/part/ToolOnPart.h"

enum class WayThrough { Air, Part, Block };

class PartInTheWay {
 public:
  // Beside the curves only what the part has above `height` is in the way, but what stands apart is in the way at any
  // height. The run must know its curves already, and outlive this. Nothing is made before the first question.
  PartInTheWay(const PlanarRun &planarRun, double height, std::vector<Triangle> apart = {})
      : run(planarRun), countsFrom(height), partApart(std::move(apart)) {}

  double CountsFrom() const { return countsFrom; }

  // Passes at one level.

  // The widest radius of the tool, shank included.
  double WidestRadius() const { return std::max(run.radius, MTOOL_ShankRadius(run.job.tool)); }
  // How far the part may reach out of a wall below its curve, as below a chamfer. 0 unless the part tells the depth.
  double Overhang() const { return run.cut.useModelDepth() ? run.radius : 0; }
  // The box of all that may be in the way.
  BoundingBox Box();
  // Whether more may be in the tool's way on a lower level.
  bool MayGrow(const ToolPlace &place);
  // Whether the part is in the tool's way on the traces. Closed traces count as a region.
  bool IsInTheWay(const ToolPlace &place, const TraceList &traces);
  bool IsInTheWay(const ToolPlace &place, const Trace &trace);
  bool IsApartOnWay(const ToolPlace &place, const TraceList &passes);

  // Takes the places at which the tool would enter the part out of a region for the tool's axis. The edges of these
  // places become walls. A region without such places stays as it is, point by point. `byShank` is set, here and below,
  // if the flutes alone would get farther.
  Status KeepOff(const ToolPlace &place, TraceList &region, bool &byShank);
  // Takes the same places out of passes.
  Status KeepPassesOff(const ToolPlace &place, TraceList &passes, bool &byShank);
  // How far the tool's axis may go from the axis of a hole: as far as `wanted` or less, and below 0 if it may not stand
  // there at all. The part within `cleared` of the hole's axis is cut away, however high it is.
  double RoomAround(const Vec3 &axis, double cleared, const ToolPlace &place, double wanted, bool &byShank);

  // Leads, carved lines and links.

  // Whether the tool runs into the part on a level lead that leaves its pass at the point `onPass`. If the pass is
  // meant to go into the part, the lead may go in as deep.
  bool IsEnteredBy(const Trace &lead, const Vec3 &onPass, const ToolPlace &place);
  // Takes out of lines what would touch the part above `partFrom`, or what stands apart. Elsewhere they may go into the
  // part below `partFrom`, as carved lines do below the height at which they were drawn. On a lower level more may be
  // in their way.
  Status KeepLinesOff(double partFrom, TraceList &lines, HeldOff &heldOff);
  // Finds what the wide head of a lollipop, dovetail or T-slot mill goes through on its way down or up: air, the part,
  // or what still stands of the block. If there is a part, only the block beside it counts. Call this last: it may
  // overwrite the offsets in the part's meshes, and with them every projection on the part.
  Status FindWayThrough(const ClsToolpath &toolpath, WayThrough &through) const;
  // What links must clear: the part above all curves, and what stands apart. Null if there is neither.
  Owned<Geom> UnderLinks() const;

 private:
  struct Grounds {
    ClosedGround all, apart;  // of what is within reach; apart only from the curves
  };

  // The grounds for a place. Each of several profiled curves has its own: each has other levels, and mostly nothing is
  // in its way.
  Grounds &GroundsFor(const ToolPlace &place);
  std::vector<Triangle> ApartOrAbove(double height) const;
  void AppendApart(ToolPlace place, std::vector<GroundBorder> &borders);
  // Finds the borders for a place only once, for leads ask for the same place again and again.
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
