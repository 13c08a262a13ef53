/*
 * Drills at the centres of the curves in a region file and writes the result as CL text. Drill
 * reads the curves, Generate turns them into a single operation, and mop_WriteAptProgram writes
 * that with the machine and the box of the work. The depth is passed on as given, and
 * DPath_Drilling refuses a bad one.
 */
#include "cfiles/machining/DPath.h"
#include "cfiles/machining/MopProgram.h"
#include "cfiles/toolpath/tools.h"
#include "cfiles/trace/RegionFile.h"
#include "cfiles/trace/TraceMeasure.h"
#include "lab/lab.h"

namespace {

constexpr double kDiameter = 6;
constexpr MopFeedsSpeeds kFeeds{.spindleSpeed = 1500,
                                .plungeFeed = 100,
                                .approachFeed = 100,
                                .engageFeed = 100,
                                .cutFeed = 100,
                                .retractFeed = 500,
                                .departureFeed = 500,
                                .transferFeed = 2000,
                                .transferAtRapid = 1};
constexpr MopHoleAuxParams kAux{.approachDistance = 2};
constexpr MopClearanceParams kClearance{.clearanceMode = ClearanceMode::AbovePart, .partOffset = 5};

Owned<MopRecord> Generate(const TraceList &curves, double depth, ToolEntry &tool) {
  const MopHoleParams hole{.cycleType = MopType::Drilling,
                           .drillDepth = depth,
                           .drillCycle = ClsCycleSubType::Drill,
                           .sortHoles = 1,
                           .skipDuplicateHoles = 1};
  const MopRegions regions = mop_RegionsOf(curves);
  Owned<ClsToolpath> toolpath;
  // DPath_Drilling fills a toolpath that has to exist already, so it is created first.
  cls_CreateToolpath(true, "Drilling", tool.drill->name, &tool, {}, toolpath);
  lab_Check(DPath_Drilling({.curves = trace_GetListBoundingBox(curves)}, *tool.drill, kFeeds, regions, hole, kAux,
                           kClearance, *toolpath),
            "drilling");
  Owned<MopRecord> op;
  mop_SetHoleOp(hole.cycleType, "Drilling", &tool, &hole, &kAux, &kClearance, &kFeeds, &regions, toolpath.get(), op);
  return op;
}

void Drill(LabArguments &arguments) {
  const std::string in = arguments.Word("CIRCLES.mrg");
  const double depth = arguments.Number("DEPTH");
  const std::string out = arguments.Word("OUT.cls");
  // Ahead of the reading, so that the command line is settled before a file is touched.
  arguments.End();

  TraceList curves;
  int duplicates = 0;
  lab_Check(trace_ReadRegionFile(in, curves, duplicates), in);
  if (curves.empty()) lab_Fail(in + ": there are no curves");
  // The operation is given this tool's address, so the tool is declared ahead of operations and
  // outlives them.
  const Owned<ToolEntry> tool = Tool_Create(MakeDrill(kDiameter));
  tool->drill->toolNumber = 1;
  OperationRing operations;
  // Runs before the output file is opened, so a depth that is refused leaves that file alone.
  ring_Append(operations, Generate(curves, depth, *tool));

  BoundingBox box = trace_GetListBoundingBox(curves);
  // Takes the box down to the bottom of the holes: from 0 to -8 for a depth of 8.
  box.min.z -= depth;
  MachineRecord machine;
  OutputFile file;
  lab_Check(file.Open(out), out);
  lab_Check(mop_WriteAptProgram(file, {.partName = "Holes", .box = box}, machine, mop_SelectAll(operations)), out);
  lab_Check(file.Commit(), out);
}

const LabVerb kVerb{"drill", "CIRCLES.mrg DEPTH OUT.cls", "drills the centres of the curves, row by row", Drill};

}  // namespace
