// Apart from step.cpp, since OpenCASCADE's headers and ours share some names.
#pragma once

#include <string>

// By OpenCASCADE alone, on one thread.
void ReadAndMeshByReference(const std::string &path, bool isIges, double tolerance);
