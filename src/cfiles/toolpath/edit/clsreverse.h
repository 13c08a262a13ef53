// Runs a toolpath backwards.
#pragma once

#include "cfiles/toolpath/cls.h"

// Reverses the toolpath between its first and its last position. What stands before and after these stays there, so the
// new start is entered as the old one was.
// - Moves keep their feed, spindle and coolant. They take the reverse of their motion code and colour, and have the
//   cutter compensation on the other side.
// - Rapid moves: what rose at rapid comes down as a plunge, as uncut stock may stand there. A plunge from a crossing
//   goes back to it at rapid.
// - Cycles still drill their holes, and the tool still rises over the hole that it leaves.
// - Helices stay whole, a dwell stays at its position, and a Z-level marker in front of its level.
void cls_ReverseToolpath(ClsToolpath &toolpath);
