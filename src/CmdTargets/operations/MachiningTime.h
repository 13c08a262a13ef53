// How long an operation is likely to run, as the report and the toolpath editor show it.
#pragma once

struct MopRecord;

// The estimated minutes; 0 when the toolpath can't be measured. The operation must have a toolpath and feeds.
double MachiningMinutes(const MopRecord &op, bool metric);
