// The pages of the construction grid. They only send hints: the 3D view changes the grid, and puts it back on Cancel.
// Grid Preferences has its command; these two have none.
#pragma once

void OpenGridElevation();
void OpenGridOrigin();
