// What the levels of a region or a profile have cut where the next one comes.
//
//   LevelsAbove above(lowestLevel, run);
//   above.Cut(passes, level, radius);       // from the highest down
//   if (above.TipAt(place) > z) ...         // coming straight down there, the tool meets material before it is at z
//   if (!above.Holds(lead, tolerance)) ...  // on that lead it meets stock that no level has taken off
//
// A ramp begins where the tip stops: there the tool's foot tells the slivers that passes have missed. A lead may leave
// the ground by a hair, which distances from all that the tool went along tell better. Either looks only at what was
// cut round a place.
#pragma once

#include <array>
#include <memory>

#include "cfiles/contact/stock/CutGround.h"
#include "cfiles/curves/BoxIndex.h"
#include "cfiles/passes/leads/CurveIndex.h"
#include "cfiles/strategies/planar/PlanarRun.h"

// So much more may a mill cut at the whole depth.
inline double path25_Sliver(const MillToolRecord &tool) { return 0.2 * 2 * tool.topRadius; }
// Whether the shank takes more room than that, where the tool is so deep.
bool path25_ShankNeedsRoom(const MillToolRecord &tool, double depth);

class LevelsAbove {
 public:
  // The run knows its curves by then, and outlives it.
  LevelsAbove(double lowestLevel, const PlanarRun &planarRun);

  // The passes, without leads, may be those of several levels. The level itself has its leads; it must outlive this and
  // stay as it is. `radius` is the tool's at the height of the highest curve.
  void Cut(const std::shared_ptr<const ZLevel> &passes, const ZLevel &level, double radius);
  bool IsEmpty() const { return layers.empty(); }

  // Where the tip stops when the tool comes straight down.
  double TipAt(const Vec3 &place);

  // Whether the tool stays on the ground of the last level all along a way. It may leave that by the tolerance. A lead
  // that goes farther meets stock that no level has taken off, and cuts all of it at once. Deeper than the flutes, the
  // shank needs room there, too.
  bool Holds(const Trace &way, double tolerance);
  // The same for all passes of a level; false when the user cancels.
  bool Holds(const ZLevel &passes, double tolerance);
  // Whether the mill is on that ground anywhere on a pass.
  bool IsOnGround(const Trace &pass, double tolerance);
  // Takes off an open pass what leads away from there at its ends, as round something that breaks it. One that lies
  // elsewhere all along stays.
  void CutBack(double tolerance, Owned<Trace> &pass);

 private:
  using Move = std::array<Vec3, 2>;
  struct Moves {
    std::vector<Move> all;  // flat
    BoxIndex index;
  };
  // Levels with the same passes.
  struct Layer {
    std::shared_ptr<const ZLevel> passes;
    const ZLevel *last;
    std::optional<Moves> moves;      // once they are asked for
    std::optional<CurveIndex> ways;  // likewise: all that the tool went along on the last, leads too
  };

  Moves MovesOn(const ZLevel &passes) const;
  // Those that may have cut there, without what lies farther away.
  std::vector<Move> MovesNear(const Vec3 &place, Layer &layer) const;
  static const CurveIndex &WaysOn(Layer &layer);
  std::vector<Vec3> PlacesOn(const Trace &way) const;
  bool Holds(const Vec3 &place, double tolerance);
  bool HoldsMill(const Vec3 &place, double tolerance);  // without its shank
  bool HasRoomForShank(const Vec3 &place);
  // What earlier operations have left; null where that is unknown.
  const StandingStock *Standing();
  // By those, down to a height.
  bool WasClearedBefore(const Vec3 &place, double height);

  const PlanarRun &run;
  const double stockTop;
  const ToolFoot foot;
  std::vector<Layer> layers;
  double lastRadius = 0;
  const StandingStock *standing = nullptr;
  bool hasAsked = false;
};
