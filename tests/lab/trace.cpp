/*
 * Runs a chain of verbs over the traces of a region file or a drawing. TraceVerb objects enter
 * their functions in a shared map while the program starts up, and RunTrace looks each word up
 * there. A known verb takes its own arguments and works on the TraceJob in place; the first
 * unknown word is taken as the output and ends the chain. Colours that a verb leaves in the job
 * are used when a picture is saved.
 */
#include "lab/trace.h"

#include <cstdio>

#include "cfiles/base/text/MStr.h"
#include "cfiles/base/text/text.h"
#include "cfiles/trace/RegionFile.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/TraceSimplify.h"
#include "cfiles/trace/TraceStroke.h"
#include "cfiles/trace/chains/TraceJoin.h"
#include "lab/Picture.h"

namespace {

struct Verb {
  std::string arguments;
  TraceVerb::Run run;
};

// A static inside a function is built at its first use, so the map exists even when a TraceVerb in
// another file is constructed before the variables of this one.
std::map<std::string, Verb> &Verbs() {
  static std::map<std::string, Verb> verbs;
  return verbs;
}

std::string VerbList() {
  std::string list;
  for (const auto &[name, verb] : Verbs()) {
    list += (list.empty() ? "" : ", ") + name + (verb.arguments.empty() ? "" : " ") + verb.arguments;
  }
  return list;
}

void Join(LabArguments &, TraceJob &job) {
  if (!job.traces.empty()) lab_Check(trace_JoinTracesInList(bs_GetTolerance(Tolerance::General), job.traces), "join");
}

void Simplify(LabArguments &, TraceJob &job) {
  trace_SimplifyTraceList(bs_GetTolerance(Tolerance::General), job.traces);
}

void Stroke(LabArguments &arguments, TraceJob &job) {
  trace_StrokeArcsInList(arguments.PositiveNumber("TOLERANCE"), job.traces);
}

std::string Text(double value) {
  const std::string digits = text_Fixed(value);
  // A value such as -0.000000001 would print as a zero with a minus, and lose its match with a
  // plain zero.
  return digits == text_Fixed(-0.0) ? text_Fixed(0) : digits;
}

std::string Text(const Vec3 &p) { return "(" + Text(p.x) + ", " + Text(p.y) + ", " + Text(p.z) + ")"; }

void Measure(LabArguments &, TraceJob &job) {
  int number = 0;
  for (const TraceListNode &node : job.traces) {
    const Trace &trace = *node.trace;
    const BoundingBox box = trace_GetTightBox(trace);
    double area = 0;
    // Whether the trace is closed is read from the status: without an area it is printed as open.
    const bool closed = trace_GetArea(trace, area) == Status::Ok;
    std::printf("%d: %s, elements %d, length %s, area %s, centroid %s, box %s to %s\n", ++number,
                closed ? "closed" : "open", trace_CountElements(trace), Text(trace_GetLength(trace)).c_str(),
                closed ? Text(area).c_str() : "none", Text(trace_GetCentroid(trace)).c_str(), Text(box.min).c_str(),
                Text(box.max).c_str());
  }
}

Status SavePicture(const std::string &path, const TraceJob &job) {
  SvgPicture picture;
  int number = 0;
  for (const TraceListNode &node : job.traces) {
    const auto chosen = job.colours.find(node.trace.get());
    // The counter moves on just for traces without a colour of their own; traces with the same
    // number share a colour.
    picture.Draw(*node.trace, {.colour = picture_Colour(chosen == job.colours.end() ? number++ : chosen->second)});
  }
  return picture.Save(path);
}

void Save(const std::string &path, const TraceJob &job) {
  if (bs_HasExtension(path, ".mrg")) return lab_Check(trace_WriteRegionFile(path, job.traces), path);
  if (bs_HasExtension(path, ".svg")) return lab_Check(SavePicture(path, job), path);
  // A mistyped verb ends up here as the name of an output, hence the list of verbs.
  lab_Fail("\"" + path + "\" is neither *.mrg nor *.svg nor one of the verbs: " + VerbList());
}

void RunTrace(LabArguments &arguments) {
  if (arguments.Left() == 0) lab_Fail("IN.mrg is missing; the verbs are: " + VerbList());
  const std::string path = arguments.Word("IN.mrg");
  TraceJob job{lab_ReadRegions(path, lab_TakeDrawingTolerance(arguments))};
  for (;;) {
    const std::string word = arguments.Word("OUT");
    if (!Verbs().contains(word)) {
      // Words left over are refused only after a proper output name. For a mistyped verb the
      // message in Save is the more useful one.
      if (bs_HasExtension(word, ".mrg") || bs_HasExtension(word, ".svg")) arguments.End();
      return Save(word, job);
    }
    const TraceVerb::Run run = Verbs()[word].run;
    // The keys are addresses of traces, which a verb may replace. Measure leaves the traces alone,
    // so the colours of nest survive "nest measure out.svg".
    if (run != Measure) job.colours.clear();
    run(arguments, job);
    // Otherwise the loop would go on to ask for OUT and fail.
    if (run == Measure && arguments.Left() == 0) return;
  }
}

const TraceVerb kJoin{"join", "", Join};
const TraceVerb kSimplify{"simplify", "", Simplify};
const TraceVerb kStroke{"stroke", "TOLERANCE", Stroke};
const TraceVerb kMeasure{"measure", "", Measure};

const LabVerb kVerb{"trace", "IN.mrg VERB ... OUT",
                    "works on curves, also of *.dxf and *.dwg; OUT is *.mrg or *.svg, and not needed after measure; "
                    "lab trace lists the verbs",
                    RunTrace};

}  // namespace

// A name announced twice keeps the later function.
TraceVerb::TraceVerb(const char *name, const char *arguments, Run run) { Verbs()[name] = {arguments, run}; }

TraceList lab_ReadRegions(const std::string &path, double tolerance) {
  TraceList list;
  int duplicates = 0;
  if (!lab_IsDrawing(path)) {
    lab_Check(trace_ReadRegionFile(path, list, duplicates), path);
  } else if (const DwgImporter drawing = lab_ReadDrawing(path, tolerance); drawing.curves) {
    list = std::move(drawing.curves->traces);
  }
  // Also catches a drawing without curves, for which the list was not filled.
  if (list.empty()) lab_Fail(path + " holds no curves");
  // Goes to stderr, so that the lines of measure on stdout stay unmixed.
  if (duplicates > 0) std::fprintf(stderr, "lab: %s: left out %d curves given twice\n", path.c_str(), duplicates);
  return list;
}
