// Changes of operations that compute no new toolpath: texts, settings, and the edits of the toolpath editor. Each tells
// the views and reports its failure, but for mopedit_ChangeToolpath and mopedit_SlowWayDown, which leave that to the
// caller.
#pragma once

#include <functional>

#include "CmdTargets/part/PartModel.h"
#include "cfiles/toolpath/edit/clspick.h"

// Code page 1252.
struct OperationTexts {
  std::string name, programNumber, comment;
};

// An empty text leaves the stored one.
void mopedit_SetTexts(const OperationTexts &texts, MopRecord &op, PartModel &part);

// These two change a setting. Toolpaths that no longer suit it go out of date, or one program would mix both kinds:
// those that depend on the programmed point, or those that hold arcs, if arcs are no longer kept.
void mopedit_SetProgrammedPoint(ProgrammedPoint point, PartModel &part);
void mopedit_SetKeptArcs(int outputLinearizedArcs, PartModel &part);
// Whether the operation has a toolpath that would be another one for the other programmed point.
bool mopedit_DependsOnPoint(const MopRecord &op);
// How far the programmed point of the operation's toolpath lies above the tool's tip.
double mopedit_PointAboveTip(const MopRecord &op, const PartModel &part);

// The next three edit the picked pieces (clspick.h) of an operation, which must have a toolpath. Afterwards `picks`
// is empty, unless there was nothing to edit.

// Takes the picked pieces out, and bridges the gaps at the clearance height. A drilling operation loses the picked
// holes. Refused for the 4th axis.
Status mopedit_RelinkToolpath(ClsPickRing &picks, MopRecord &op, PartModel &part);
// The same with all that is not picked.
Status mopedit_IsolateMotions(ClsPickRing &picks, MopRecord &op, PartModel &part);
Status mopedit_ChangeSectionZ(ZChange mode, double z, ClsPickRing &picks, MopRecord &op, PartModel &part);

// Calls `change`, which edits the toolpath of the operation. Later operations that counted on a cut which is gone go
// out of date. If `change` fails or is cancelled, the toolpath is restored from a copy: pointers to its records are
// then invalid.
Status mopedit_ChangeToolpath(MopRecord &op, PartModel &part, const std::function<Status()> &change);

// Call this after an edit of the toolpath: it makes the tool come down into material no faster than it engages. Places
// that earlier operations have cleared count as material, too. Aborted when the user cancels.
Status mopedit_SlowWayDown(const PartModel &part, MopRecord &op);
