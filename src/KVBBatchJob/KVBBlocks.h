// The parameter blocks of an operation, from the sections of the partner's job. What is missing stays zero.
#pragma once

#include "KVBBatchJob/paramfile.h"
#include "cfiles/machining/mop.h"

MopStrategy KVBBlocks_ReadRoughing(const ParamSection &keys);
MopStrategy KVBBlocks_ReadPencil(const ParamSection &keys);
MopClearanceParams KVBBlocks_ReadClearance(const ParamSection &keys);

// Whether the roughing takes its levels from a table of depths.
bool KVBBlocks_HasDepthTable(const ParamSection &keys);
