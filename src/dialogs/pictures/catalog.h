// The pictures of the machining pages, by number. They are drawn on a Sketch; a page finds a number through its Family.
#pragma once

#include <vector>

#include "classlib/controls/Picture.h"

// Empty for a number that there isn't.
Drawing MachiningPicture(int number);
std::vector<int> MachiningPictureNumbers();

// On kIconCanvas: a pointer that picks a point.
void DrawPickIcon(QPainter &painter);
