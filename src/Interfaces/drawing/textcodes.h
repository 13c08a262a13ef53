// The codes in the texts of a drawing, which nobody wants engraved. All is UTF-8.
#pragma once

#include "Interfaces/FONTInterface.h"

// %%c, %%d, %%p and %%% become their characters; the switches %%u and %%o go.
std::string DwgText_ReplaceSpecials(std::string_view text);

// Makes a multi-line text plain: braces and format codes go, a paragraph becomes a line feed, a stack "a/b". A change
// of font at the very start goes into the parameters.
std::string DwgText_RemoveFormats(std::string_view text, FontTextParams &params);
