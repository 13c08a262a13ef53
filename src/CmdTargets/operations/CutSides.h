// Doubts about the side on which a profile of a drawing cuts, and about what is carved. Only the curves round a closed
// one tell whether it may be a hole, and they don't tell it from a boss, or from a part in a cut-out: so the user is
// asked.
#pragma once

#include "CmdTargets/operations/SheetCurves.h"

// Asks when the tool goes round the outside of a closed curve, and
// - round the outside of the next selected one round it, too,
// - none that is selected is round it, and it lies in an opening of the drawing, or in a step of its own hole,
// - none that is selected is round it, the profile goes through the stock, and the next curve round it runs the same
//   way, but a circle in that doesn't: as a window that was drawn into a plate with bores, or
// - none that is selected is round it, and another profile from this side cuts out the next outline round it.
// So it does when a circle as small as a screw hole is cut out so, and lies in no curve in view: the drawing may have
// only the openings of a panel. And when two circles about one centre are both cut on their inside, unless the outline
// of a part is between them. Curves at other heights count as not there.
//
// Of pockets that a pocketing clears (ClearedPockets.h) it asks, in other words, when the tool goes round the outside
// of one, or cuts an island on its inside.
//
// Asks when an outline is cut on its inside: a curve in no other one, at any height or hidden, that holds more than the
// steps of a hole. A pocket with bosses that is drawn alone passes for an outline until a pocketing clears it. Where
// the profile goes through the stock, a curve may be a part on its sheet, or an opening in a plate, if the curve round
// it is a rectangle with its sides along the axes, and lies in no other one.
//
// An outline is what a profile cuts out, round its outside, at any height. It and the profile of a window in it go
// about as deep, through all of the stock or about half. Between the two there may be curves that run the same way as
// the window and aren't cut as deep, as the rim of a pocket, but no opening. Where another profile has the window
// already, before or behind this one, that of the outline only says so. A curve out of which parts with bores are cut
// is a sheet, and no outline; and what is hidden is no window, and has none.
//
// Of a profile that only scratches, as round the tracks of a circuit board, it asks when most curves are cut on their
// inside. Outlines and curves in others aren't doubted there, or the side that it advises would be: only a circle in
// one round the same centre, as the hole in a pad.
//
// Copies of an outline count once.
void sides_Doubt(const SheetCurves &curves);

// Asks when what is carved inside the curves, or outside them, holds others: the letters in a border that was only to
// be engraved. Between the two lines of a frame nothing lies.
void sides_DoubtCarving(CutSide side, const SheetCurves &curves);
