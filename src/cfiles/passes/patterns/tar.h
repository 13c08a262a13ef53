// The pattern that clears a region on spokes from its centre.
#pragma once

#include "cfiles/passes/patterns/PatternValues.h"

// Replaces the pass lists of every region. From the Inside the first spoke runs outward. One way, every part of a spoke
// is a list of its own; else they run to and fro, and are joined where the region allows. With a count of 0 the
// step-over, at the rim, decides. BadStepover; BadSpiralDiameter for a region without extent.
Status tar_MakeRadialPasses(const PatternValues &values, double levelZ, bool oneWay, int count, NestTree &tree);
