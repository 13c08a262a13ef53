// A milling job (cfiles/strategies/job/MillJob.h) as a part.
#pragma once

#include "CmdTargets/part/PartModel.h"
#include "cfiles/strategies/job/MillJob.h"

// Copies all of it into an empty part. Operations that have been computed are up to date.
void CopyJobIntoPart(const MillJob &job, PartModel &part);
