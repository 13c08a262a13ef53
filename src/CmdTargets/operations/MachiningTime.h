// How long an operation is likely to run, as the report and the toolpath editor show it.
#pragma once

struct MopRecord;

// It has a toolpath and feeds. 0 when the toolpath can't be measured.
double MachiningMinutes(const MopRecord &op, bool metric);
