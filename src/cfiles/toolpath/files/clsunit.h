// Text in another unit than the part's. Inside a part one unit holds for all: for the view, the simulation, the moves
// between operations, and every post.
#pragma once

#include "cfiles/toolpath/cls.h"

// Whether the text names its unit, by MODE/UNIT,1 or 4. "MODE/MILL" names none.
bool cls_NamesUnit(const ClsToolpath &text);

// What makes a length of the text one in the part's unit. 1 when the text names that unit, or none.
double cls_ScaleToUnit(bool metric, const ClsToolpath &text);

// The records, with the lengths in statements for the post, such as those of a hole cycle. A feed that names its own
// unit stays as it is, and so does the header.
void cls_ConvertToUnit(bool metric, ClsToolpath &text);
