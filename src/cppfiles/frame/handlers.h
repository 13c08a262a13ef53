// What every command's handler needs.
#pragma once

#include "cfiles/base/appsup.h"
#include "classlib/Command.h"
#include "classlib/Language.h"
#include "cppfiles/document/LumDoc.h"

inline CLumDoc &Doc() { return CLumDoc::Get(); }

// Tells the user of a failure.
inline bool Succeeded(Status status) { return status == Status::Ok || appsup_ReportError(status) == Status::Ok; }

// For a status that the document has told the user of already, and after which the handler has nothing left to do.
inline void Reported(Status) {}
