// Runs a toolpath backwards.
#pragma once

#include "cfiles/toolpath/cls.h"

// What stands before the first position and after the last stays there, so the new start is entered as the old one was.
// Every move keeps its feed, spindle and coolant, takes the reverse of its motion code and colour, and has the cutter
// compensation on the other side. Only what rose at rapid comes down as a plunge, as uncut stock may stand there, and a
// plunge from a crossing goes back to it at rapid. Cycles still drill their holes and the tool still rises over the
// hole that it leaves; helices stay whole; a dwell stays at its position, a Z-level marker in front of its level.
void cls_ReverseToolpath(ClsToolpath &toolpath);
