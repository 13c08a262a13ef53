// From a description to widgets.
#pragma once

#include "classlib/Description.h"

// Creates every control on `page`, in the order of reading, which is also that of the Tab key. All distances follow the
// font. Fields line up over the groups of a column, and spare height is shared by the groups that have a picture.
void LayOut(const Dialog &dialog, ControlSite &site, QWidget &page);
