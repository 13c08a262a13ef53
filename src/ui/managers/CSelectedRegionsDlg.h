// The window "Selected Regions", in which the user picks curves and sees their names. It is modeless; while it is open
// the frame takes only the commands of the view.
#pragma once

struct MopRecord;

// With an operation it starts from that one's regions, and gives it the selected curves when it is closed.
void OpenSelectedRegions(MopRecord *operation);
