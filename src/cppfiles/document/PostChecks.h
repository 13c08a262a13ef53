// What would make a program wrong although it can be written, and what its reader should know.
//
// An objection is raised before posting. A user is asked; a batch refuses, or says a slight one and goes on. Remarks
// (remarks.h) stand beside a good program.
#pragma once

#include <vector>

#include "cfiles/base/host/remarks.h"
#include "cfiles/machining/mop.h"

struct PostDefinition;

// For the user: behind commas, in the order of the operations, each once.
std::string post_NamesOf(const OperationSelection &operations);

// Missing, or older than something that it was computed from. An edit by hand does not count.
bool post_IsToolpathUnfit(const MopRecord &op);

struct PostObjection {
  UserText statement;
  UserText question = {0, "%1  Post anyway?", {appsup_Text(statement)}};
  bool isSlight = false;
};

// Toolpaths that are unfit or have no speed or feed; different tools under one number, since a machine loads only the
// first (slight where they cut alike); and operations without the turn of the table that stands before them in `all`.
std::vector<PostObjection> post_FindObjections(const OperationSelection &operations, const OperationRing &all);

// For the program of a machine, which names no zero: operations for which a turn of the table has ended the zero that
// was set before it, or else those that don't have their zero in common; or else a zero that was set behind them all
// (slight, for the next clamping may have it).
std::vector<PostObjection> post_FindOtherZeros(const OperationSelection &operations, const OperationRing &all,
                                               const MachineRecord &machine);

// Tools whose length the post takes from the register 0 (slight, for the operator may set the length by hand).
std::vector<PostObjection> post_FindMissingLengths(const OperationSelection &operations,
                                                   const PostDefinition &definition);

// Mills and drills that turn counter-clockwise.
std::vector<Remark> post_FindRemarks(const OperationSelection &operations);
// What the post makes of the tools' registers, and for which holes its shift is enough for reverse boring.
std::vector<Remark> post_FindRemarks(const OperationSelection &operations, const PostDefinition &definition,
                                     bool metric);
