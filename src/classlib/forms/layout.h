// From a description to widgets.
#pragma once

#include "classlib/forms/Description.h"

enum class Framing {
  Page,      // behind a tab of a sheet: each group is a panel
  Inset,     // behind a tab inside a page: the groups share the panel of the tabs
  Embedded,  // among the groups of a page, and like them
};

// Makes the widgets of all controls, as children of `page`. The fields of a column stand in line, those of the forms
// inside it too.
void LayOut(const Dialog &dialog, Framing framing, ControlSite &site, QWidget &page);
