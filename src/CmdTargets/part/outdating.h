// Which toolpaths go out of date when earlier operations or the stock change.
#pragma once

class PartModel;

struct MopRecord;

// Whether the operation's toolpath goes at rapid through what earlier operations have cleared, or has no levels there.
// Such a toolpath is out of date once the operation has another place among the others.
bool RunsThroughCleared(const MopRecord &op);

// Whether both operations move the same tool in the same way, so that no later operation has to care.
bool CutsTheSame(const MopRecord &op, const MopRecord &successor);

// Whether `later`, or a question about it, counted on something that `changed` has cut, and that is missing once
// `successor` stands in its place. A null `successor` cuts nothing; `changed` itself leaves nothing missing.
bool MissesCut(const MopRecord &changed, const MopRecord *successor, const MopRecord &later);

// Call this after a toolpath was edited; `before` has the old one. Puts the later operations out of date that miss what
// the new one no longer cuts.
void OutdateForLostCut(const MopRecord &before, const MopRecord &edited, PartModel &part);

// Whether `later` came down or crossed where `changed` had cut:
// - Re-roughings rely on every earlier operation.
// - Holes, facings without a "Top (T)", and all that clears an area below the top of the stock rely on every milling.
// - Operations that finish the part rely on every roughing.
bool ReliesOn(const MopRecord &changed, const MopRecord &later);

// Call this after the stock was replaced or moved, and send the hint afterwards. Puts these toolpaths out of date:
// - roughings and facings,
// - those that run through cleared ground (RunsThroughCleared), or go round the rotary axis,
// - those that were made for a lower stock, or may have asked what is left of the stock.
void OutdateForNewStock(PartModel &part);
