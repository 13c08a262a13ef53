/*
 * Reads a machine program and makes it the toolpath of the operation. If it is to be projected and
 * there is a part, its cuts are seen from above and go through path_Run as passes laid onto the
 * part. Otherwise its own records are used, with a late tool load moved ahead of the first move: a
 * complete program replaces the job's toolpath, an incomplete one is appended to the records
 * already there.
 */
#include "cfiles/strategies/finishing/guided/ReversePost.h"

#include "cfiles/base/host/remarks.h"
#include "cfiles/base/host/usermessage.h"
#include "cfiles/base/text/MStr.h"
#include "cfiles/machining/CLSStepper.h"
#include "cfiles/machining/GCode.h"
#include "cfiles/machining/MopProgramPath.h"
#include "cfiles/mesh/geom.h"
#include "cfiles/strategies/PathSetup.h"
#include "cfiles/strategies/finishing/guided/Guided.h"
#include "cfiles/strategies/finishing/guided/GuidedPasses.h"
#include "cfiles/strategies/laying/Pieces.h"
#include "cfiles/toolpath/clsmodes.h"
#include "cfiles/toolpath/clsquery.h"
#include "cfiles/toolpath/files/clsread.h"
#include "cfiles/toolpath/files/clsunit.h"
#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceMake.h"

namespace {

// The passes of a program, seen from above. A transfer ends a pass, and begins the next one where it arrives.
Status CutsOf(const ClsToolpath &program, TraceList &passes) {
  CLSStepper stepper = CLSStepper_Create(program);
  Trace *pass = nullptr;
  for (Vec3 point; CLSStepper_NextPoint(stepper, point);) {
    // The point a transfer arrives at opens a new trace, so transfers in a row leave traces of a
    // single point.
    if (!pass || stepper.isTransfer) pass = trace_AppendToList(ring_Create<TracePoint>(), passes)->trace.get();
    // Moves straight up or down add no point: from (5,5,10) to (5,5,-2) the trace keeps one.
    if (pass->empty() || DistanceXY(trace_LastPosition(*pass), point) > kPointTolerance)
      trace_AppendPoint(*pass, InXY(point));
  }
  // The end of the loop doesn't say whether the stepping went through, so the stepper's status is
  // handed on.
  return stepper.status;
}

Status ReadClProgram(const std::string &path, const Workpiece &part, Owned<ClsToolpath> &program) {
  int faultyLines = 0;
  const Status status = cls_ReadClFile(path, program, faultyLines, {part.frame, part.metric});
  // Unsupported keeps its own meaning for the caller; the other failures become one status. Faulty
  // lines, in contrast, only bring a message, and the program is still used.
  if (status != Status::Ok) return status == Status::Unsupported ? status : Status::UnreadableProgram;
  if (faultyLines > 0) {
    appsup_ShowMessage(
        {0, "%1 lines of the file could not be read; the toolpath may lack moves.", {std::to_string(faultyLines)}});
  }
  return Status::Ok;
}

// Notes the records up to the first position that isn't a crossing, or that lies in a cycle, where
// a crossing cuts too. That record itself isn't noted. Without such a position, the modes are
// those at the end of the program.
ClsModes ModesAtFirstCut(const ClsToolpath &program) {
  ClsModes modes;
  for (const ClsRecord &record : program.records) {
    if (record.IsPosition() && (!modes.IsCrossing() || modes.InCycle())) break;
    modes.Note(record);
  }
  return modes;
}

// Text may go somewhere before it loads its tool, but no machine can without the tool's length.
void LoadBeforeFirstMove(ClsToolpath &program) {
  // Needs a program with at least one position record, which job_ReversePost checks beforehand.
  ClsRecord *move = cls_FirstPositionRecord(program), *load = cls_FindKeyword(program, nullptr, "LOADTL");
  // The first load is late if a search from the first move on finds the same record.
  const bool isLate = load && load == cls_FindKeyword(program, move, "LOADTL");
  // A load that comes only after the first cut stays where it is.
  if (!isLate || !ModesAtFirstCut(program).tool) return;
  // The load is taken out first, then put between the records before the first move and the rest:
  // move, move, load, cut becomes load, move, move, cut.
  Owned<ClsRecord> loading = bslist_Remove(load, program.records);
  List<ClsRecord> moves = bslist_SplitAt(move, program.records);
  bslist_Append(std::move(loading), program.records);
  bslist_AppendList(std::move(moves), program.records);
}

// Whether a program says all that the post needs before it cuts. The reader of G-code sees to that.
bool IsComplete(const ClsToolpath &program) {
  const ClsModes modes = ModesAtFirstCut(program);
  // A motion start is enough by itself; without one, the unit, the tool and the spindle must all
  // be there, the last two by the first cut.
  return cls_FindMotionStart(program) || (cls_NamesUnit(program) && modes.tool && modes.spindle);
}

// Appends a program that was read from a text and isn't complete. It comes behind the header records of the toolpath,
// so that what the text does name comes later, and holds.
void AppendText(ClsToolpath program, ClsToolpath &toolpath) {
  const auto isOfTool = [](const ClsRecord &record) {
    return !record.IsKeyword("MODE") && !record.IsKeyword("MOTION");
  };
  // If the text has its own tool by the first cut, the toolpath keeps only its MODE and MOTION
  // records, so that the operation's tool isn't named ahead of it.
  if (ModesAtFirstCut(program).tool) bslist_RemoveIf(isOfTool, toolpath.records);
  toolpath.msys = program.msys;
  bslist_AppendList(std::move(program.records), toolpath.records);
}

Status ReadProgram(const Job &job, Owned<ClsToolpath> &program) {
  const std::string path = mop_GetProgramPath(job.Cut());
  const bool isText = bs_HasExtension(path, ".cls") || bs_HasExtension(path, ".apt");
  if (isText) return ReadClProgram(path, job.workpiece, program);
  return GCode_ReadForeignFile(path,
                               {.metric = job.workpiece.metric,
                                .name = job.operation.name,
                                .toolText = job.MillTool().name,
                                .tool = &job.Tool(),
                                .msys = job.workpiece.frame},
                               program);
}

Status LayOntoPart(const ClsToolpath &program, Job &job) {
  // std::cref spares a copy of the program, which belongs to the caller and outlives this call.
  const Status status = job_RunPathDriver(std::bind_front(path_ReversePostMilling, std::cref(program)), {}, job);
  if (status == Status::NoToolpath) {
    remarks_Add({0, job.Regions().empty() ? "The program makes no cuts across the part."
                                          : "The program makes no cuts across the part in the selected curves."});
  }
  return status;
}

}  // namespace

Status path_ReversePostMilling(const ClsToolpath &program, const PathJob &job, ClsToolpath &toolpath) {
  return path_Run("Toolpath Project", job, RegionNeed::Optional, toolpath, [&](PathRun &run) {
    TraceList cuts;
    QX_TRY(CutsOf(program, cuts));
    // Clears away the single points that transfers in a row leave, along with cuts too short to be
    // worth a pass.
    trace_RemoveShortTraces(2 * run.tolerance, cuts);
    path_ClipToRegions(run, cuts);
    // Each cut becomes a pass of its own. They aren't alternated, so the cuts keep the direction
    // of the program.
    PlannedPasses passes;
    while (!cuts.empty()) bslist_Append(bslist_PopHead(cuts), passes.emplace_back());
    QX_TRY(guided_Cut(run, std::move(passes)));
    return path_LinkRun(true, run);
  });
}

Status job_ReversePost(Job &job) {
  Owned<ClsToolpath> program;
  QX_TRY(ReadProgram(job, program));
  if (!cls_FirstPositionRecord(*program)) {
    remarks_Add({0, "The program has no moves."});
    return Status::NoToolpath;
  }
  if (job.Cut().projectToPart() && bbox_IsValid(job.Boxes().part)) return LayOntoPart(*program, job);
  LoadBeforeFirstMove(*program);
  if (!IsComplete(*program)) {
    AppendText(std::move(*program), job.toolpath);
    return Status::Ok;
  }
  // The assignment replaces the whole toolpath, so the id of the job's is carried over first.
  program->id = job.toolpath.id;
  job.toolpath = std::move(*program);
  return Status::Ok;
}
