// No program runs this.
//
// Refining a chain of points that follows some line on the part. The caller says between which neighbours a point is
// missing, looks for it and inserts it; the refiner walks the chain and turns down what lies too far off to belong.
// A status of a callback ends the walk, and the points inserted so far stay.
#pragma once

#include <functional>

#include "cfiles/trace/trace.h"

// Around the middle of a chord, each at the probe distance: along the chord, and level to its sides.
struct ProbePoints {
  Vec3 back, forward, right, left;
};

// True when it has written a new point.
using ChainProbe = std::function<bool(const ProbePoints &around, TracePoint &newPoint)>;
// Puts a copy of the point behind `after`.
using ChainInsert = std::function<Status(Trace &chain, const TracePoint &newPoint, TraceNode *after)>;
using ChainPairTest = std::function<Status(const TracePoint &a, const TracePoint &b, bool &split)>;
using ChainTripleTest =
    std::function<Status(const TracePoint &a, const TracePoint &afterB, const TracePoint &b, bool &split)>;

// Splits each pair a, b until the test is content. A new point counts when the way from it to b is within 30 degrees of
// the chord's line, and both are at least a tenth of the step long, seen from above. `newPoint` is the probe's buffer.
Status gbufftrace_RefineChain(double step, double probeDistance, const ChainProbe &probe, const ChainInsert &insert,
                              const ChainPairTest &test, TracePoint &newPoint, Trace &chain);

// The same without a least length. The last pair is probed without a test, and from there on the first pair that gets
// no point ends the walk.
Status gbufftrace_RefineChainByTriples(double probeDistance, const ChainProbe &probe, const ChainInsert &insert,
                                       const ChainTripleTest &test, TracePoint &newPoint, Trace &chain);
