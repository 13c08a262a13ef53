// The pictures of the ways into, between and out of the cuts.
#pragma once

#include "cfiles/machining/MopCodes.h"
#include "dialogs/pictures/Sketch.h"

void DrawMaterialEntry(Sketch &sketch, MaterialEntry kind);
void DrawAirEntry(Sketch &sketch, AirEntry kind);
void DrawTransfer(Sketch &sketch, LinkMode kind);
void DrawExit(Sketch &sketch, LeadKind kind);
