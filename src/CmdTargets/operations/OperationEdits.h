// Changes of an operation that compute no new toolpath: its texts, and the edits of the toolpath editor. Each tells the
// views and reports its failure.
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

// The settings. Toolpaths that were made otherwise go out of date, or one program would mix both: those that were laid
// for the other point, and those that hold arcs once these are to be lines.
void mopedit_SetProgrammedPoint(ProgrammedPoint point, PartModel &part);
void mopedit_SetKeptArcs(int outputLinearizedArcs, PartModel &part);
// Whether its toolpath is another for the other point.
bool mopedit_DependsOnPoint(const MopRecord &op);

// After these three the picks are gone, if there was a piece. The operation has a toolpath.

// Takes the picked pieces out and bridges the gaps at the clearance height. Of a drilling operation it takes the holes.
Status mopedit_RelinkToolpath(ClsPickRing &picks, MopRecord &op, PartModel &part);
// The same with all that is not picked.
Status mopedit_IsolateMotions(ClsPickRing &picks, MopRecord &op, PartModel &part);
Status mopedit_ChangeSectionZ(ZChange mode, double z, ClsPickRing &picks, MopRecord &op, PartModel &part);

// Changes the toolpath wholly or not at all: when `change` fails or is cancelled, it is as it was. Its records are
// others then. What counted on a cut that it loses is out of date.
Status mopedit_ChangeToolpath(MopRecord &op, PartModel &part, const std::function<Status()> &change);

// After an edit: no way down runs faster into material than the tool engages. What earlier operations have cut counts
// as material. Aborted when the user cancels.
Status mopedit_SlowWayDown(const PartModel &part, MopRecord &op);
