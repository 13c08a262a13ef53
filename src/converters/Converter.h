// What swconv and alibconv share: the command line, and the way from the kernel's parts to the mesh archive.
//
//   swconv DOCUMENT UNITS TOLERANCE ARCHIVE     UNITS: 0 inches, else millimetres
//
// Where the document has solids, its sheets stay out of the archive, and their number is printed.
#pragma once

#include <string>
#include <vector>

#include "cfiles/base/status.h"
#include "kits/pskernel/pskernel.h"

// Receives the document into the kernel's session and gives its parts. KernelFailed, with the kernel's reason, or
// another failure.
using ReceiveDocument = Status (*)(const std::string &path, std::vector<KernelTag> &parts);

// Runs the program, and gives its exit code: 0 once the archive is written, else 1, with the reason on the standard
// error stream. The journal's name may be empty.
int converter_Main(int argc, char **argv, const std::string &journalName, ReceiveDocument receive);
