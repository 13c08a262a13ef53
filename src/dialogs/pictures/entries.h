// The pictures of the ways into, between and out of the cuts. The codes are those of dialogs/codes.h.
#pragma once

#include <cstdint>

#include "dialogs/pictures/Sketch.h"

void DrawMaterialEntry(Sketch &sketch, std::int32_t kind);
void DrawAirEntry(Sketch &sketch, std::int32_t kind);
void DrawTransfer(Sketch &sketch, std::int32_t kind);
void DrawExit(Sketch &sketch, std::int32_t kind);
