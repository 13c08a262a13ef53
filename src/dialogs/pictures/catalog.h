// The pictures of the machining pages, by number. A family of them is one drawing function and the options that each
// number stands for; a page finds the number from its options.
#pragma once

#include <vector>

#include "classlib/Picture.h"
#include "dialogs/pictures/patterns.h"

// Empty for a number that there isn't.
Drawing MachiningPicture(int number);
std::vector<int> MachiningPictureNumbers();

// kNoPicture for a code that has none. Options that the pattern ignores don't count.
int PatternPicture(PatternOptions options);
int MaterialEntryPicture(MaterialEntry kind);
int TransferPicture(LinkMode kind);
