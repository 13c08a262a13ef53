// Questions about the side on which a profile of a drawing cuts, and about what a carving cuts away. Whether a closed
// curve is a hole can only be guessed from the curves round it, and a boss or a part in a cut-out looks the same: so
// the user is asked.
#pragma once

#include "CmdTargets/operations/SheetCurves.h"

// Asks when the tool seems to be on the wrong side of a closed curve, in the cases below. A curve is in another one
// only if both are at the same height and in view, unless the case says otherwise. Copies of a curve count once.
//
// Holes: the curve is cut on its outside, and
// - the next selected curve round it is cut on its outside, too,
// - it is in no selected curve, but in an opening of the drawing, or in a step of its own hole,
// - it is in no selected curve, the profile goes through the stock, and the next curve round it is a plate with bores:
//   that runs the same way, and a circle in it the other way, or
// - it is in no selected curve, but it is a window in the outline of another profile (see below).
//
// Small circles: a circle as small as a screw hole is cut on its outside and through the stock, and is in no other
// curve. The drawing may have only the openings of a panel.
//
// Steps: two circles round one centre are both cut on their inside, and no outline of a part is between them.
//
// Pockets that a pocketing clears (ClearedPockets.h): a pocket is cut on its outside, or an island in it on its inside.
// The other questions leave these curves out.
//
// Outlines: a curve that holds more than the steps of a hole is cut on its inside, and is in no other curve, even at
// another height or hidden. A pocket with bosses that is drawn alone passes for an outline until a pocketing clears it.
// If the profile goes through the stock, the curve may also be in a rectangle that isn't selected, has its sides along
// the axes and is in no other curve: then it may be a part on its sheet, or an opening in a plate.
//
// Windows: one profile cuts a curve on its outside, and another profile the next outline round it, at any heights.
// - An outline is any curve that a profile cuts on its outside. A curve out of which parts with bores are cut is a
//   sheet, and no outline. Hidden curves are neither windows nor outlines.
// - Both profiles cut from the same side and about equally deep, through at least about half of the stock. Their order
//   doesn't matter.
// - Between the two curves there may be others that run the same way as the window and aren't cut as deep, as the rim
//   of a pocket, but no opening.
// - Only the profile of the window asks. That of the outline adds a remark with the number of such windows.
//
// Tracks: the profile only scratches, as round the tracks of a circuit board, and cuts most curves on their inside.
// In a profile that scratches, outlines are never doubted, and a hole only if it is in a selected circle with the same
// centre, as in a pad: otherwise the very side that is advised here would be doubted.
void sides_Doubt(const SheetCurves &curves);

// Asks when closed curves that aren't selected lie in the area that is carved, inside the selected curves or outside
// them: as the letters in a border of which only the line was to be engraved. Where the inside is carved, letters in a
// selected frame of two lines are safe, for only the area between the lines is carved.
// Beside a 3D part first drop the curves that the part keeps: leads_DropSpared.
void sides_DoubtCarving(CutSide side, const SheetCurves &curves);
