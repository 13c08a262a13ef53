// Which toolpaths no longer pass for good when what lies before them has changed.
#pragma once

class PartModel;

struct MopRecord;

// Whether its toolpath goes at rapid through what the operations before it have cleared, or has no levels there. So it
// doesn't pass for good at another place among them.
bool RunsThroughCleared(const MopRecord &op);

// Whether `later` came down or crossed where `changed` had cut: after a roughing, all that finishes the part; holes and
// facings without a "Top (T)" after any milling, and so what clears an area below the top of the stock.
bool ReliesOn(const MopRecord &changed, const MopRecord &later);

// After the stock has been replaced or moved: the roughings, facings and holes, what goes round the rotary axis, and
// all that knew a lower one. The caller sends the hint.
void OutdateForNewStock(PartModel &part);
