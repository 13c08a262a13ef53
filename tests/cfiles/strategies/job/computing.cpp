/*
 * Runs a job's operations in order on a workpiece, and writes their toolpaths as a CL program. The
 * results go back into the operations themselves: toolpath, status and remarks. Once an operation
 * has turned the table, those after it see a turned copy of part and stock, until the next turn
 * replaces that copy. Computing has to come before writing, since an operation without a toolpath
 * is left out of the program.
 */
#include "cfiles/base/geometry/bs.h"
#include "cfiles/machining/MopProgram.h"
#include "cfiles/strategies/InFrame.h"
#include "cfiles/strategies/job/MillJob.h"
#include "cfiles/strategies/job/Words.h"
#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceMeasure.h"
#include "support/files.h"

namespace {

// With neither part nor curves this is a box of no size at the origin, so the part's top is 0 and
// not the end of an invalid box.
BoundingBox PartAndCurves(const JobBoxes &boxes) {
  const BoundingBox box = bbox_Union(boxes.part, boxes.curves);
  return bbox_IsValid(box) ? box : BoundingBox{{}, {}};
}

BoundingBox StockOrPart(const JobBoxes &boxes) {
  return bbox_IsValid(boxes.stock) ? boxes.stock : PartAndCurves(boxes);
}

BoundingBox WorkpieceBox(const JobBoxes &boxes) { return bbox_Union(boxes.stock, PartAndCurves(boxes)); }

void NoteHeights(const JobBoxes &boxes, MopClearanceParams &clearance) {
  clearance.partTop = PartAndCurves(boxes).max.z;
  clearance.stockTop = StockOrPart(boxes).max.z;
}

// The job's part and stock as they stand on the table after it has turned.
struct TurnedWorkpiece {
  // `workpiece` points to the `part` and `stock` of this same object, and is good only while it
  // lives. The curves are turned in a copy, which leaves the job's own as they were.
  TurnedWorkpiece(const MillJob &job, const CoordFrame &frame) {
    if ((job.part && job_CopyIntoFrame(*job.part, frame, part) != Status::Ok) ||
        (job.stock && job_CopyIntoFrame(*job.stock, frame, stock) != Status::Ok)) {
      Words::Fail("the part can't be turned");
    }
    TraceList curves = trace_CopyTraceList(job.curves);
    trace_TransformTraceList(FrameMapping::ToLocal, frame, curves);
    workpiece = {.metric = job.metric,
                 .frame = frame,
                 .part = part.get(),
                 .stock = stock.get(),
                 .curves = trace_GetListBoundingBox(curves)};
  }

  Owned<Geom> part;
  Owned<StockRecord> stock;
  Workpiece workpiece;
};

void Compute(Workpiece &workpiece, JobOperation &operation) {
  MopRecord &record = *operation.record;
  const RegionsInFrame regions(workpiece.frame, record);
  NoteHeights(job_BoxesOf(workpiece), *record.clearance);
  workpiece.machine = operation.machine;
  // Has to exist before the computation starts, to hear its remarks. They are kept when it fails,
  // too.
  RemarkCollector heard;
  operation.status = operations_Compute(workpiece, record, record.toolpath);
  operation.remarks = std::move(heard.remarks);
}

}  // namespace

Workpiece WorkpieceOf(const MillJob &job) {
  return {.metric = job.metric,
          .machine = job.machine,
          .part = job.part.get(),
          .stock = job.stock.get(),
          .curves = trace_GetListBoundingBox(job.curves)};
}

const JobOperation *ComputeJob(MillJob &job) {
  Workpiece workpiece = WorkpieceOf(job);
  return ComputeJob(job, workpiece);
}

const JobOperation *ComputeJob(MillJob &job, Workpiece &workpiece) {
  // Set again here, since a job in the other unit may have been read in the meantime.
  bs_SetUnitTolerances(job.metric);
  std::optional<TurnedWorkpiece> turned;
  for (JobOperation &operation : job.operations) {
    if (operation.isGiven) continue;
    CoordFrame frame;
    Workpiece &current = turned ? turned->workpiece : workpiece;
    current.earlier = OperationsOf(job, &operation);
    const bool turns = mop_GetSetupFrame(operation.machine, *operation.record, frame) == Status::Ok;
    // An operation that turns the table is itself computed on the unturned workpiece; the others
    // take the turned one as soon as there is one.
    Compute(turned && !turns ? turned->workpiece : workpiece, operation);
    if (operation.status != Status::Ok) return &operation;
    // Built from the job's own part and stock, so a second turn replaces the first and is not
    // added to it.
    if (turns) turned.emplace(job, frame);
  }
  return nullptr;
}

Status WriteProgram(const MillJob &job, const std::string &path) {
  OperationSelection selection;
  for (const JobOperation &operation : job.operations) {
    if (operation.record->toolpath) ring_Append(selection, operation.record.get());
  }
  const AptProgramOptions options{.partName = "Job",
                                  .box = StockOrPart(job_BoxesOf(WorkpieceOf(job))),
                                  .metric = job.metric,
                                  .optionBits = job.aptOptions,
                                  .workpiece = WorkpieceBox(job_BoxesOf(WorkpieceOf(job)))};
  // A copy, so that writing leaves the job's machine alone.
  MachineRecord machine = job.machine;
  OutputFile file;
  QX_TRY(file.Open(path));
  QX_TRY(mop_WriteAptProgram(file, options, machine, selection));
  return file.Commit();
}

std::string ProgramText(const MillJob &job) {
  const std::string path = TempPath("job.cls");
  const Status status = WriteProgram(job, path);
  if (status != Status::Ok) Words::Fail("the program: " + std::string(status_Message(status).text));
  return ReadFile(path);
}
