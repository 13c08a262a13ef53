// Where parts that are profiled stand close together, what keeps off one curve may still cut into the next part. A ball
// or a taper is also wider where it passes a taller one.
//
//   OtherProfiles others(run);
//   QX_TRY(others.KeepOff(wall, nextTop, passes));
//
// A curve that is drawn through the wall's own, or round it, bounds no part of its own.
#pragma once

#include <map>

#include "cfiles/passes/leads/CurveIndex.h"
#include "cfiles/passes/offsets/traceoffset.h"
#include "cfiles/strategies/planar/PlanarRun.h"
#include "cfiles/strategies/planar/operations/ProfileWall.h"

class OtherProfiles {
 public:
  // All have the side that is cut on their left. They must outlive it and stay as they are.
  OtherProfiles(double tolerance, const Traces &curves);

  const CurveIndex &AllCurves() const { return all.index; }
  // The parts that are nearer to a curve than the distance.
  Traces Beside(const Trace &curve, double distance) const;
  // Those across its cut: neither the outline round a window nor the rim of a counterbore round the hole.
  Traces Facing(const Trace &curve, double distance) const;

  // Takes out of the passes along a wall what would cut into a part, or into that wall where they come back to it.
  // `nextTop` rises to the top of the highest part below them: a lower level may have that in its way.
  Status KeepOff(const ProfileWall &wall, double &nextTop, TraceList &passes);
  // Places behind open curves, which end no passes, where these take what the curve's own profile leaves.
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
