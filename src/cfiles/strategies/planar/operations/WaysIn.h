// Level ways in from beside the block, so that the tool of a facing doesn't come down into the material around a face.
#pragma once

#include <array>

#include "cfiles/strategies/planar/levels/AreaLevels.h"

class WaysIn {
 public:
  // The standing stock may be null or unknown.
  WaysIn(const PlanarRun &planarRun, const StandingStock *standingStock)
      : run(planarRun), block(planarRun.job.boxes.stock), standing(standingStock) {}

  static double LongestOf(const PlanarRun &run) { return kLongestInDiameters * 2 * run.radius; }

  bool KnowBlock() const { return bbox_IsValid(block); }

  // Call this before asking for the ways into a level: it keeps those of the level above, which lower levels follow.
  void BeginLevel(const AreaWalls &walls);

  // Finds the shortest way to a start from beside the block, or none if the start is in the air already. False if the
  // way is too long or blocked, crosses the face, or has more material over it than the level can take.
  bool Find(const LeadRules &rules, const Trace &face, const Vec3 &start, Owned<Trace> &way);
  // Finds a way that comes onto a closed pass where the pass is nearest to a side of the block, and runs along the pass
  // to its start. Null if the pass is open, or no such way is free.
  Owned<Trace> FindAlong(const LeadRules &rules, const Trace &face, const Trace &pass);
  // Finds the way to a start from the nearest cut of the level, on which the tool comes down in the air. If that way is
  // blocked there is none, and the tool comes down at the start itself: the cut has taken what stood under its middle.
  // False if no cut is that near.
  bool FindOverCuts(const LeadRules &rules, double radius, const ZLevel &level, const Vec3 &start,
                    Owned<Trace> &way) const;

 private:
  using Line = std::array<Vec3, 2>;
  struct Detour;
  static constexpr double kLongestInDiameters = 6;

  double BesideBlock() const;
  Vec3 WayOut(const Vec3 &start) const;
  static Detour DetourFrom(const Line &side, const Trace &reversedPass);
  std::vector<Detour> DetoursTo(const Trace &pass) const;
  bool IsFreeAbove(const Line &line) const;
  bool IsBlockHigher() const;
  bool WasCleared(const Line &line) const;
  bool IsClearBeyondRim(const Line &line) const;
  bool CutsGroove(const Trace &face, const Line &line) const;
  bool StaysAround(const Trace &face, const Vec3 &place) const;
  bool IsBlocked(const LeadRules &rules, const Trace &way) const;

  const PlanarRun &run;
  const BoundingBox &block;
  const StandingStock *const standing;
  bool isFirst = true;
  double firstTop = DBL_MAX;      // of what the first level takes
  std::vector<Line> above, here;  // of the level above, and of this one
};
