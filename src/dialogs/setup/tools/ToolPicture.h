// The pictures of the tool types. Each is the outline that the engine builds for a stubby tool of the type, so that it
// can't differ from what is simulated.
#pragma once

#include "CmdTargets/part/ToolTypes.h"
#include "classlib/controls/Control.h"

// On kIconCanvas.
Drawing ToolIcon(const ToolType &type);

// The tool in its holder, with every measure of the type named.
QWidget *MakeToolPicture(const ToolType &type);
