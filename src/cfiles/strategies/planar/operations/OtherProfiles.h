// Parts that are profiled close together. A pass that keeps off its own curve may still cut into the next part, and a
// ball or a taper is wider where it passes a taller part.
//
//   OtherProfiles others(run.tolerance, curves);
//   QX_TRY(others.KeepOff(wall, nextTop, passes));
//
// A closed curve bounds another part only if the wall's own curve lies wholly on the side of it that is cut.
#pragma once

#include <map>

#include "cfiles/passes/leads/CurveIndex.h"
#include "cfiles/passes/offsets/traceoffset.h"
#include "cfiles/strategies/planar/PlanarRun.h"
#include "cfiles/strategies/planar/operations/ProfileWall.h"

class OtherProfiles {
 public:
  // All curves have the side that is cut on their left. They must outlive this and stay as they are.
  OtherProfiles(double tolerance, const Traces &curves);

  const CurveIndex &AllCurves() const { return all.index; }
  // The parts that are nearer to a curve than the distance.
  Traces Beside(const Trace &curve, double distance) const;
  // Only the parts across the cut of the curve: neither the outline round a window nor the rim of a counterbore round
  // its hole.
  Traces Facing(const Trace &curve, double distance) const;

  // Takes out of the passes along a wall what would cut into another part, or into the wall itself where the passes
  // come back to it. `nextTop` rises to the top of the highest part below the passes: that may be in the way of a lower
  // level.
  Status KeepOff(const ProfileWall &wall, double &nextTop, TraceList &passes);
  // Appends places behind other, open curves where the passes take what the profile of such a curve leaves: KeepOff
  // doesn't end passes at open curves.
  void AppendTakenBehindLines(const ProfileWall &wall, const TraceList &passes, std::vector<Vec3> &taken) const;
  // Whether a taller part is in the way of a lead or a connection.
  bool Block(const ProfileWall &wall, const Trace &way);

 private:
  struct Group {
    void AppendNear(const Trace &trace, double distance, const Trace &own, Traces &parts) const;
    Traces PartsNear(const TraceList &passes, double distance, const Trace &own) const;

    Traces curves;
    CurveIndex index{curves};
  };

  bool ComeBack(const ProfileWall &wall, const TraceList &passes) const;
  bool IsWiderAbove(const ProfileWall &wall) const { return wall.highestDistance > wall.distance + tolerance / 2; }
  const Group &TallerThan(const Trace &curve);

  const double tolerance;
  const Group all;
  std::map<double, Group> taller;  // by the height above which they stand
};
