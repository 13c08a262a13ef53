// What would make a program wrong although it can be written, and what its reader should know.
//
// Objections are raised before posting. A user is asked; a batch refuses to post, but for a slight objection it only
// adds a remark. Remarks (remarks.h) stand beside a good program.
#pragma once

#include <vector>

#include "cfiles/base/host/remarks.h"
#include "cfiles/machining/mop.h"

struct PostDefinition;

// The names of the operations for the user, with commas between them, in the order of the operations, each once.
std::string post_NamesOf(const OperationSelection &operations);

// Whether the toolpath is missing, or older than something that it was computed from. An edit by hand does not count.
bool post_IsToolpathUnfit(const MopRecord &op);

struct PostObjection {
  UserText statement;
  UserText question = {0, "%1  Post anyway?", {appsup_Text(statement)}};
  bool isSlight = false;
};

// Finds
// - toolpaths that are unfit, or have no speed or feed,
// - different tools with the same number, since a machine loads only the first (slight where they have the same shape),
// - operations that are posted without the turn of the table that stands before them in `all`.
std::vector<PostObjection> post_FindObjections(const OperationSelection &operations, const OperationRing &all);

// Finds the first of these faults of the zero, which the program of a machine doesn't name:
// - An operation is not measured from the zero that was set for it, because a turn of the table stands between them.
// - An operation needs another zero than those before it, or the part clamped in another way.
// - A zero was set behind all operations, so that none uses it (slight, for the next clamping may have it).
std::vector<PostObjection> post_FindOtherZeros(const OperationSelection &operations, const OperationRing &all,
                                               const MachineRecord &machine);

// Tools whose length the post takes from the register 0 (slight, for the operator may set the length by hand).
std::vector<PostObjection> post_FindMissingLengths(const OperationSelection &operations,
                                                   const PostDefinition &definition);

// Finds mills and drills that turn counter-clockwise.
std::vector<Remark> post_FindRemarks(const OperationSelection &operations);
// Finds the same, and also what the post writes for the tools' registers, and through which holes a tool for reverse
// boring fits when the post moves it aside.
std::vector<Remark> post_FindRemarks(const OperationSelection &operations, const PostDefinition &definition,
                                     bool metric);
