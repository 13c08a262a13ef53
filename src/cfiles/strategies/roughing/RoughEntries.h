// How the tool gets into the pass lists of an area, and from one to the next. It comes down, in this order of choice:
// in the air beside the material; where it has been before, to go on sideways; or on a ramp through the material.
#pragma once

#include <unordered_set>

#include "cfiles/passes/leads/CurveIndex.h"
#include "cfiles/passes/patterns/PatternValues.h"
#include "cfiles/strategies/roughing/RoughBorder.h"

class RoughEntries {
 public:
  // `top` is that of the material in the area. The border and its pass lists must stay as they are meanwhile.
  RoughEntries(RoughWork &work, const RoughBorder &border, double top);

  // Gives the passes that go before a list, which may be empty; none when there is no room to enter.
  // Fails as the projector does.
  Status path_AddRoughEntry(const TraceList &passes, std::optional<TraceList> &entry) const;
  // The tool may come down on these from now on.
  void NoteCut(const TraceList &passes);

 private:
  Status FromAir(const Trace &pass, std::optional<TraceList> &entry) const;
  Status FromCutGround(const Vec3 &start, std::optional<TraceList> &entry) const;
  bool IsInAir(const Vec3 &from, const Vec3 &to) const;
  std::vector<Vec3> LandingsNear(const Vec3 &start, double reach) const;
  bool IsWithinStep(const Vec3 &point) const;
  TraceList VerticalApproach(const Vec3 &point) const;

  const RoughWork &work;
  PathRun &run;
  const NestNode &region;
  const double height, top;
  const RegionGuard guard;
  const TraceList airSides;  // the open sides, where they are surely clear of material
  const CurveIndex air;
  std::vector<MeasuredElement> elements;  // of those and of all passes
  BoxIndex elementBoxes;
  std::unordered_set<const Trace *> clear;  // which of them the tool may come down on
};

// Writes the moves from where the toolpath ends, if it has begun, to the target. Fails as the projector does.
Status path_LinkRough(RoughWork &work, const Vec3 &target);
