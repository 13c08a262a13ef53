// Binds the 3D view to the simulation kit. The view registers and selects its window once, tells every new size, and
// calls KitWindow_Render while it draws: the kit's stock then comes through HostDisplay::drawStock.
#pragma once

#include "kits/simkit/LiKit.h"

// The values of LiControl::DrawingState: who makes the drawing context current.
enum class KitDrawingState { Driver = 0, Kit = 1, Application = 2 };

void KitWindow_Register(LiWindow window);
// Failed for one that is not registered.
LiResult KitWindow_Select(LiWindow window);
// When the window goes.
void KitWindow_Unregister(LiWindow window);

// Size and view code are the selected window's; one that is registered later starts with that code.
void KitWindow_Resize(int width, int height);
void KitWindow_SetViewCode(LiViewCode code);
void KitWindow_SetModelVisible(bool visible);

// Failed before there is a model, and when the drawing state asks for a window and none is selected.
LiResult KitWindow_Render();
