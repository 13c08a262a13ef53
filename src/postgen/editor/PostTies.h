// The ties between a page's members and the post definition (see Tie.h). Texts stay in code page 1252.
#pragma once

#include "classlib/forms/Tie.h"
#include "ppg/ppg.h"

using PostTies = Ties<PostDefinition>;

// The member has all lines, each followed by CR LF; it goes back as one element.
Tie<PostDefinition> Lines(std::string &member, PostLines PostDefinition::*field);
