// Which toolpaths no longer pass for good when what lies before them has changed.
#pragma once

class PartModel;

struct MopRecord;

// Whether its toolpath goes at rapid through what the operations before it have cleared, or has no levels there. So it
// doesn't pass for good at another place among them.
bool RunsThroughCleared(const MopRecord &op);

// Whether the tool moves as before, so that nobody behind has to care.
bool CutsTheSame(const MopRecord &op, const MopRecord &successor);

// Whether `later`, or a question about it, took into account what `changed` has cut, and misses some of that once
// `successor` stands in its place; null for none.
bool MissesCut(const MopRecord &changed, const MopRecord *successor, const MopRecord &later);

// After a toolpath was edited: those behind it that miss what it no longer cuts. `before` has the old one.
void OutdateForLostCut(const MopRecord &before, const MopRecord &edited, PartModel &part);

// Whether `later` came down or crossed where `changed` had cut: after a roughing, all that finishes the part; holes and
// facings without a "Top (T)" after any milling, and so what clears an area below the top of the stock.
bool ReliesOn(const MopRecord &changed, const MopRecord &later);

// After the stock has been replaced or moved: the roughings and facings, what runs through cleared ground or goes round
// the rotary axis, and all that knew a lower one or have asked what stands. The caller sends the hint.
void OutdateForNewStock(PartModel &part);
