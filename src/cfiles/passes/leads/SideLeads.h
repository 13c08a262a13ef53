// Level leads at the ends of passes, in the largest size that has room.
//
//   const SideLeads sides(rules, borders);
//   SideWay way;
//   if (!sides.Fit(frame, params.entry, params.approach, way)) ...  // something of them is missing
//
// With cutter compensation the machine takes its offset up, or gives it up, all along the line, and so must the line
// leave the walls. What has no compensation stays clear of them.
#pragma once

#include "cfiles/passes/leads/CurveIndex.h"
#include "cfiles/passes/leads/EntryExitParams.h"
#include "cfiles/trace/TraceMeasure.h"

struct LeadRules;

// An end of a pass list. Leads are built from here outward; those that the tool comes in on are then reversed.
struct EndFrame {
  Vec3 point;
  Vec3 away;      // level, along the pass and out of it; zero when it is upright
  int sense = 1;  // 1 when the free side lies to the left of `away`
  bool compensated = false;

  Vec3 Aside() const { return Cross(kAxisZ, away) * sense; }
  void MoveTo(TraceEnd end, const Trace &trace);
};

// Both lead away from the pass, the line from where the lead ends.
struct SideWay {
  Owned<Trace> lead, line;
};

class SideLeads {
 public:
  // Borrows both. The borders are those of the region in which the passes lie.
  SideLeads(const LeadRules &leadRules, const CurveIndex &regionBorders) : rules(leadRules), borders(regionBorders) {}

  // Where not all that is wanted fits, only one of the two: the line if it is to switch the compensation. False when
  // there is neither, or no such line. An upright end takes none.
  bool Fit(const EndFrame &frame, const SideLead &lead, const SideLead &line, SideWay &way) const;
  bool HasRoomForAll(const EndFrame &frame, const SideLead &lead, const SideLead &line) const;

  // What ramps ask, too.

  // Whether the tool would cut into something.
  bool Touches(const Trace &trace) const;
  // Whether a straight line leaves the walls as it must to switch the compensation.
  bool LeavesWalls(const Trace &line) const;
  // Whether the largest offset would take the tool into a wall.
  bool IsAtWall(const Trace &trace) const;
  // Whether a way without compensation comes there from a start that is clear.
  bool ComesToWall(const Trace &way, const Vec3 &start) const;

 private:
  bool FitBoth(const EndFrame &frame, const SideLead &lead, const SideLead &line, SideWay &way) const;
  bool CanSwitchOn(const Trace &line, const SideLead &lead) const;
  Owned<Trace> LeadOn(const SideLead &lead, const Vec3 &onPass, EndFrame &frame) const;

  const LeadRules &rules;
  const CurveIndex &borders;
};
