// The cutter compensation of a machine, as a machinist uses it: he measures the first part, and types how much wider or
// narrower the tool has cut. The toolpath stays, and the control shifts what has compensation.
//
// The rule: whatever he types, a wall that is finished with compensation comes out to size. So nothing else may touch
// it, nor may the tool lie against it while the control takes its offset up or gives it up, which it does evenly along
// one straight move. A cut that breaks the rule enters the wall by all that the tool is too wide; from a tool that is
// too narrow it would only leave what the compensated cut then takes.
//
// These do no harm: a lead that comes near, but not as near as the tool is too wide; a way up or down beside the wall
// with the offset still on; a lead that touches another wall than that of its pass; walls without compensation, where
// Generate says that there was no room for it.
#pragma once

#include "cfiles/strategies/judge/Shape.h"

// How deep a tool that is wider by some tolerances, which the control knows, enters walls that are finished with
// compensation. Without end where it is switched on a curve, at which a control stops.
Worst DeepestWhenWorn(const WantedShape &shape, const ShapeSpec &spec, const Cutter &cutter, double cutFeed,
                      std::span<const Move> moves, const Cells &cells);
