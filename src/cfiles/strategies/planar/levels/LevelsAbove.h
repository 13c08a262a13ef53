// What the levels of a region or a profile have cut where the next one comes.
//
//   LevelsAbove above(lowestLevel, run);
//   above.Cut(passes, level, radius);       // from the highest down
//   if (above.TipAt(place) > z) ...         // coming straight down there, the tool meets material before it is at z
//   if (!above.Holds(lead, tolerance)) ...  // on that lead it meets stock that no level has taken off
//
// Ramps and leads need different answers. A ramp begins where the tip stops: TipAt sets the tool's foot on the ground,
// which finds the slivers that passes have missed. A lead may leave the ground by a hair, so Holds measures distances
// from all that the tool went along. Both look only at what was cut near the place.
#pragma once

#include <array>
#include <memory>

#include "cfiles/contact/stock/CutGround.h"
#include "cfiles/curves/BoxIndex.h"
#include "cfiles/passes/leads/CurveIndex.h"
#include "cfiles/strategies/planar/PlanarRun.h"

// How wide a sliver a mill may cut in addition, at its whole depth.
inline double path25_Sliver(const MillToolRecord &tool) { return 0.2 * 2 * tool.topRadius; }
// Whether, at a depth, the shank is wider than the flutes by more than such a sliver.
bool path25_ShankNeedsRoom(const MillToolRecord &tool, double depth);

class LevelsAbove {
 public:
  // The run must know its curves already, and outlive this.
  LevelsAbove(double lowestLevel, const PlanarRun &planarRun);

  // Adds a level that was cut. Several levels may share the `passes`, which have no leads. The `level` has its leads;
  // it must outlive this and stay as it is. `radius` is the tool's at the height of the highest curve.
  void Cut(const std::shared_ptr<const ZLevel> &passes, const ZLevel &level, double radius);
  bool IsEmpty() const { return layers.empty(); }

  // Where the tip stops when the tool comes straight down.
  double TipAt(const Vec3 &place);

  // Whether the tool stays on the ground of the last level all along a way, or leaves it by no more than the tolerance.
  // A lead that goes farther meets stock that no level has taken off, and cuts all of it at once. Where the tool is
  // deeper than its flutes, the shank needs room, too.
  bool Holds(const Trace &way, double tolerance);
  // The same for all passes of a level; false when the user cancels.
  bool Holds(const ZLevel &passes, double tolerance);
  // Whether the mill, without its shank, is on that ground anywhere on a pass.
  bool IsOnGround(const Trace &pass, double tolerance);
  // Cuts off the ends of an open pass that lead away from that ground, as round an obstacle that breaks the pass. A
  // pass that is nowhere on the ground stays as it is.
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
  // The moves that may have cut at a place, without their parts that are farther away.
  std::vector<Move> MovesNear(const Vec3 &place, Layer &layer) const;
  static const CurveIndex &WaysOn(Layer &layer);
  std::vector<Vec3> PlacesOn(const Trace &way) const;
  bool Holds(const Vec3 &place, double tolerance);
  bool HoldsMill(const Vec3 &place, double tolerance);  // without its shank
  bool HasRoomForShank(const Vec3 &place);
  // What earlier operations have left; null where that is unknown.
  const StandingStock *Standing();
  // Whether earlier operations have cleared a place down to a height.
  bool WasClearedBefore(const Vec3 &place, double height);

  const PlanarRun &run;
  const double stockTop;
  const ToolFoot foot;
  std::vector<Layer> layers;
  double lastRadius = 0;
  const StandingStock *standing = nullptr;
  bool hasAsked = false;
};
