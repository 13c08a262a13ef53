// What every command's handler needs.
#pragma once

#include "CmdTargets/part/refusals.h"
#include "classlib/Language.h"
#include "classlib/commands/Command.h"
#include "cppfiles/document/LumDoc.h"

inline CLumDoc &Doc() { return CLumDoc::Get(); }

// For a status that the document has told the user of already, and after which the handler has nothing left to do.
inline void Reported(Status) {}
