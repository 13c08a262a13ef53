// The pictures of tolerances, steps and levels.
#pragma once

#include "dialogs/pictures/Sketch.h"

void DrawTolerances(Sketch &sketch);
void DrawStepover(Sketch &sketch);
void DrawStepdown(Sketch &sketch);
void DrawLevelRange(Sketch &sketch);
void DrawLevelOrder(Sketch &sketch, bool depthFirst);
void DrawCornerRounding(Sketch &sketch);
void DrawArcFitting(Sketch &sketch);
