// The linker: the moves between cuts. A strategy writes its passes with a placeholder between each two (PassWriter.h);
// the linker replaces these by real moves and adds the first entry and the last exit.
//
//   QX_TRY(passlink_AddAllLinks({.block = entryExit, .chordTolerance = 0.01, .transferHeight = 25}, toolpath));
//
// A link is a lead out of one pass, a level transfer and a lead into the next (Leads.h); or, in skim mode between close
// passes with nothing in the way, one move at the feed. The toolpath is edited in place, in linear time. Each routine
// gives BadArgument for a toolpath without records or a chord tolerance that is not above 0.
#pragma once

#include <cfloat>
#include <optional>

#include "cfiles/base/status.h"
#include "cfiles/machining/MopParams.h"
#include "cfiles/passes/links/LeadShapes.h"
#include "cfiles/toolpath/edit/clspick.h"
#include "cfiles/trace/trace.h"

class LeadRoom;
struct LineProjector;
struct MillToolRecord;
struct Projection;
struct StandingStock;

struct LinkRules {
  const MopEntryExitParams &block;
  double chordTolerance = 0;  // of the arcs of leads
  double transferHeight = 0;
  // On the part. Without one nothing is tried against it, and there are neither skim nor direct links.
  LineProjector *projector = nullptr;
  bool allowDirect = true;
  bool stepsDown = false;        // a direct link to a lower pass need only be clear at the height where it crosses
  double lowestSkim = -DBL_MAX;  // keeps skim links above stock that the projector does not know
  // The side of the first and the last lead, when there is no projector to choose it. Without a side the flag
  // kClsLeadToLeft of the pass's point decides.
  std::optional<LeadSide> side;
  // Skim links also rise over what the passes before them leave of this stock. It comes with the tool that cuts.
  const StandingStock *standing = nullptr;
  const MillToolRecord *tool = nullptr;
  double bottom = -DBL_MAX;  // a lead in line with a sloping pass gives way if it dips below this
  double table = -DBL_MAX;   // a lead runs level rather than below this, unless its pass lies lower
  // A lead from the side that would leave it goes straight off the pass, and is none where that leaves it, too.
  const LeadRoom *room = nullptr;
};

// How far a skim link stays above what it crosses.
double passlink_LinkClearance(const MopEntryExitParams &block, double intol, double outol);

// Appends a placeholder; none between points above each other.
void passlink_AddRetractTransferEngage(Vec3 from, Vec3 to, double transferHeight, ClsToolpath &toolpath);

Status passlink_AddLinks(const LinkRules &rules, ClsToolpath &toolpath);
// NoValidData for a toolpath that has no move, or no MOTION/START to put the entry behind.
Status passlink_AddInitialEntry(const LinkRules &rules, ClsToolpath &toolpath);
Status passlink_AddFinalExit(const LinkRules &rules, ClsToolpath &toolpath);
// All three.
Status passlink_AddAllLinks(const LinkRules &rules, ClsToolpath &toolpath);
// The same on a projector of its own, with the projection's margin as the chord tolerance.
Status passlink_LinkToolpath(Projection &projection, LinkRules rules, ClsToolpath &toolpath);

// After cls_InsertSplitPoints: takes the picked pieces out and bridges each gap over the transfer height, the stretches
// next to the cut (relinkRetractLength, relinkEngageLength) at their feeds. New leads keep off the operation's curves,
// which are given in the toolpath's frame. The picks are spoilt. `changed` tells whether there was a piece.
Status passlink_RelinkToolpath(const MopEntryExitParams &block, double transferHeight, const TraceList &curves,
                               const ClsPickRing &picks, ClsToolpath &toolpath, bool &changed);
