// What would make a program wrong although it can be written.
#pragma once

#include <string>
#include <vector>

#include "cfiles/base/host/usermessage.h"
#include "cfiles/machining/mop.h"

// Missing, or older than something that it was computed from. An edit by hand does not count.
bool post_IsToolpathUnfit(const MopRecord &op);

// One reason against posting, as a question for a user and as a statement for a batch.
struct PostObjection {
  UserText question, statement;
};

// Toolpaths that are unfit; tools of different shape under one number, since a machine loads only the first; and
// operations without the turn of the table that stands before them in `all`.
std::vector<PostObjection> post_FindObjections(const OperationSelection &operations, const OperationRing &all);

// For the program of a machine, which names no zero: operations for which a turn of the table has ended the zero that
// was set before it, or else those that don't have their zero in common.
std::vector<PostObjection> post_FindOtherZeros(const OperationSelection &operations, const OperationRing &all,
                                               const MachineRecord &machine);
