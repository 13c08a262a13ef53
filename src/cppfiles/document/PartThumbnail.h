// The picture that a part file carries for the Open dialog.
#pragma once

#include "cppfiles/document/ImageSnapshot.h"

// Reads the picture of a part file. Empty for any other file, of which only the first bytes are read, and for a part
// without a picture that can be shown.
CImageSnapshot ReadPartThumbnail(const std::string &path);
