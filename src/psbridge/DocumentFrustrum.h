// Callbacks that let the kernel read the part of a document as if it were a file. Schema files stay ordinary ones.
#pragma once

#include <functional>
#include <string>

#include "cfiles/base/status.h"
#include "kits/pskernel/pskernel.h"

// Finds the part's transmit data in the document at that path.
using DocumentReader = std::function<Status(const std::string &path, std::string &data)>;

// With the memory routines of `current`. The reader holds until the next call here.
PkFrustrum document_Frustrum(const PkFrustrum &current, DocumentReader reader);

// Runs a receive while the kernel has those callbacks, and then gives it back its own. Gives its error, or theirs.
int document_Receive(DocumentReader reader, const std::function<int()> &receive);
