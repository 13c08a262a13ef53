// CL programs as the main program writes them, in millimetres or inches.
#pragma once

#include <string>

#include "support/random.h"

// Lines, arcs in all planes and in none, from nearly nothing to whole turns, helices, spirals, holes and tool changes.
std::string RandomClProgram(Random &random);

// Operations whose tool goes round a rotary axis along X through `centre`, some after a turn of the table; in
// millimetres.
std::string RandomRotaryClProgram(Random &random, const Vec3 &centre);
