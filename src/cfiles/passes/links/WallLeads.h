// Ways onto and off a wall that is cut with the machine's own cutter compensation (CUTCOM), for edits that have taken
// the pass its own. The machine takes up its offset on a straight level move, which must therefore lie clear of the
// wall. So it must of all others, also of those that an earlier edit has taken out of the toolpath: the curves of the
// operation still tell where they are, unless the toolpath was moved away from them.
#pragma once

#include <optional>
#include <unordered_map>
#include <vector>

#include "cfiles/passes/leads/CurveIndex.h"
#include "cfiles/toolpath/clscircle.h"

inline bool cls_IsCompensated(const ClsRecord *cutcom) { return cutcom && cutcom->keyword().text != "OFF"; }

class WallLeads {
 public:
  // The curves are in the toolpath's frame, and must outlive this.
  WallLeads(const TraceList &curves, const ClsToolpath &toolpath);

  // From where the tool may come to this position of a compensated pass, or where it may leave to; at the height of the
  // pass. None when every lead would meet a wall.
  std::optional<Vec3> Before(const ClsRecord &position, const ClsRecord &cutcom) const;
  std::optional<Vec3> After(const ClsRecord &position, const ClsRecord &cutcom) const;

 private:
  struct Stretch {
    Vec3 from, to;
    double clearSide;  // as seen along it
  };

  // How the tool travels at a position, seen from above.
  struct Way {
    Vec3 travel;
    std::optional<Vec3> clear;  // on a lead: the way to its end off the wall
  };

  using Ways = std::unordered_map<const ClsRecord *, Way>;

  void NoteWall(const ClsMove &move, const ClsRecord &cutcom);
  // The outer end of a lead to or from this position, where the `kept` way begins or ends. If the other way, which is
  // cut away, was a lead, it still tells where it is clear.
  std::optional<Vec3> Lead(const ClsRecord &position, const Ways &kept, const Ways &cut, double along,
                           const ClsRecord &cutcom) const;
  bool MeetsWall(const Vec3 &point, const Vec3 &outside) const;
  bool MeetsCurve(const Vec3 &point, const Vec3 &outside) const;

  const double toolRadius;
  const CurveIndex curves;
  Ways ahead, behind;  // how the tool goes on, and how it came
  std::vector<Stretch> walls;
};
