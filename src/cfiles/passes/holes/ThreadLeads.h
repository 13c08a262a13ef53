// The ways into a thread's groove and out of it. They are level, and on the free side of the pass.
#pragma once

#include <functional>
#include <span>

#include "cfiles/machining/MopParams.h"
#include "cfiles/passes/PassCodes.h"

struct ThreadSite {
  Vec3 centre;
  ThreadType type = ThreadType::Internal;
  double pitch = 0;
  // The axes of other external threads, and how far the tool's axis must stay from them.
  std::span<const Vec3> neighbours;
  double neighbourDistance = 0;
  std::function<bool(const TraceList &lead)> isBlocked;  // by the part beside an external thread
};

// Puts leads before and behind the one helix in the list, as the block asks: a quarter circle whose radius differs from
// the helix's by the edge clearance, and a line. Leads that would hit a neighbour or the part are left out. Where they
// end less than a pitch from the helix's circle, a radial line leads on, so that the tool never moves up or down in its
// own groove. False where even that touches the part.
bool TraceProfile_MakeThreadLeads(const ThreadSite &site, const MopEntryExitParams &block, TraceList &passes);
