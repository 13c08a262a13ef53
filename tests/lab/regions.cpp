// The verbs of `lab trace` that work on regions.
#include "cfiles/trace/regionjobs.h"
#include "lab/trace.h"

namespace {

void Prepare(LabArguments &, TraceJob &job) {
  // The list can be empty although lab_ReadRegions refuses an empty one, as an earlier verb may
  // drop traces. Then there is nothing to do, and no error.
  if (!job.traces.empty()) lab_Check(PrepareAll(job.traces), "prepare");
}

void Split(LabArguments &, TraceJob &job) {
  if (!job.traces.empty()) lab_Check(SplitAll(job.traces), "split");
}

// The colours last until the next verb other than measure, so nest has to come after the verbs
// that change the traces.
void Nest(LabArguments &, TraceJob &job) { job.colours = NestAll(job.traces); }

void Offset(LabArguments &arguments, TraceJob &job) { OffsetAll(arguments.Number("DISTANCE"), job.traces); }

void Clip(LabArguments &arguments, TraceJob &job) {
  const std::string path = arguments.Word("REGION.mrg");
  lab_Check(ClipAll(lab_ReadRegions(path), job.traces), path);
}

void Zigzag(LabArguments &arguments, TraceJob &job) {
  // Both words are taken even when there are no traces, or RunTrace would read them as verbs.
  const double step = arguments.PositiveNumber("STEP"), degrees = arguments.Number("DEGREES");
  if (!job.traces.empty()) lab_Check(ZigzagAll(step, AxesAtDegrees(degrees), job.traces), "zigzag");
}

const TraceVerb kPrepare{"prepare", "", Prepare};
const TraceVerb kSplit{"split", "", Split};
const TraceVerb kNest{"nest", "", Nest};
const TraceVerb kOffset{"offset", "DISTANCE", Offset};
const TraceVerb kClip{"clip", "REGION.mrg", Clip};
const TraceVerb kZigzag{"zigzag", "STEP DEGREES", Zigzag};

}  // namespace
