// Which toolpaths no longer pass for good when the stock has been replaced or moved.
#pragma once

class PartModel;

// The roughings, and those whose transfers lie too low now. The caller sends the hint.
void OutdateForNewStock(PartModel &part);
