// What letters cover. Fonts may draw a part of a letter, such as the cedilla of "ç", across the rest of it, and the
// letters of a joined script lie across each other: they mean all that their contours wind round together.
#pragma once

#include <vector>

#include "cfiles/base/geometry/vec3.h"

using Contour = std::vector<Vec3>;  // ends on its start

// Contours that cross or touch each other, or themselves, become the outlines of all places that they wind round other
// than 0 times: clockwise, and those of the holes the other way. Where two touch in a point alone, they are one. All
// others stay as they are, unless these cover them.
std::vector<Contour> letter_Unite(std::vector<Contour> contours);

// The same for many letters, of each of which that has been done already. They keep their order.
std::vector<Contour> letter_UniteAll(std::vector<std::vector<Contour>> letters);
