// lab trace IN.mrg VERB ... OUT: reads a region file, lets one verb after the other work on its traces, and writes a
// region file or a picture. A verb is a function and one line that announces it, in any file of this folder:
//
//   const TraceVerb kStroke{"stroke", "TOLERANCE", Stroke};
#pragma once

#include <map>

#include "cfiles/trace/trace.h"
#include "lab/drawing.h"

struct TraceJob {
  TraceList traces;
  // For the picture: a number for picture_Colour, by trace. Emptied before each verb; then each trace gets its own.
  std::map<const Trace *, int> colours;
};

struct TraceVerb {
  // Takes its own arguments, and leaves the words after them.
  using Run = void (*)(LabArguments &arguments, TraceJob &job);
  TraceVerb(const char *name, const char *arguments, Run run);
};

// Fails when the file can't be read or holds no trace.
TraceList lab_ReadRegions(const std::string &path, double tolerance = kDefaultDrawingTolerance);
