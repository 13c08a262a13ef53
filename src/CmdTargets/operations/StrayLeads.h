// Leads that run into another part of the sheet. The leads of a profile keep off the curves of their own operation
// only, since a toolpath depends on no others. So the user is told when they run into any other curve.
#pragma once

#include "CmdTargets/operations/SheetCurves.h"
#include "objects/Movement.h"

// Adds a remark that counts the leads which enter a closed curve in view that isn't selected. Leads may enter
// - a curve that crosses the profiled one;
// - a curve that lies round the profiled one. They may cut across it only if it is the outermost, a frame or the blank;
// - the hole in the middle of a step that is narrower than the tool: a smaller circle round the same centre.
// Leads that lie above one another count once.
void leads_NoteStray(const MopRecord &op, const SheetCurves &curves);

// Asks when a pass of a profile cuts into a part beside the profiled ones. It asks only if the profile goes through the
// stock or leaves no more than a skin: in a shallower one, the holes in the floor round a boss would look like parts. A
// curve is no part if it
// - lies in a selected curve, or round one;
// - crosses a selected curve or a larger one, as a groove past the edge of a panel;
// - is less than two mills wide, as a hole to start in, or a letter.
void leads_DoubtPasses(const MopRecord &op, const SheetCurves &curves);

// Takes the curves out of the list from which no pass takes anything, such as those round what a 3D part keeps.
void leads_DropSpared(const MopRecord &op, TraceList &curves);

// Whether a lead or a pass of a profile would cut into the next part once the toolpath is copied by these movements.
// The next parts are the moved copies of all closed curves that the tool goes round on their outside. False if the
// toolpath cuts into these curves already where they are.
bool leads_CutIntoCopies(const MopRecord &op, const std::vector<Movement> &movements);
