// The operations in a part file: a count and their records (MopArchive.h), which name tool and regions by their places
// among the file's tools and curves.
#pragma once

#include "cfiles/machining/MopArchive.h"
#include "objects/MGraphic.h"

// A tool or a region that is not in its list is written as -1, and so is each curve that was lost.
Status WriteOperations(OutputFile &file, Toolpaths toolpaths, const OperationRing &operations, const ToolList &tools,
                       const ObjectList &curves);

// A reference that matches nothing is dropped. A region that is dropped counts as a lost curve, and puts the operation
// out of date. If an operation can't be read, `operations` gets those before it.
Status ReadOperations(InputFile &file, Toolpaths toolpaths, const ToolList &tools, const OwnedObjects &curves,
                      OperationRing &operations);
