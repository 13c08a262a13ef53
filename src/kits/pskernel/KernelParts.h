// The parts of transmit data, taken into the session.
#pragma once

#include "kits/pskernel/KernelSession.h"
#include "kits/transmit/Transmit.h"

// The bodies, and the assemblies with their placed bodies. kPkDamaged when an assembly holds itself, or places more
// bodies than any real one.
PkCode kernel_AddParts(const TransmitData &graph, const std::shared_ptr<const std::string> &data,
                       std::vector<KernelTag> &parts);
