// A milling job as text, for `lab mill`, the tests and the benchmarks: one statement a line, `#` comments.
//
//   units inch                        only as the first statement; else millimetres
//   part FILE                         paths are relative to the job
//   stock box X0 Y0 Z0 X1 Y1 Z1 | mesh FILE | offset DISTANCE
//   rotary x|y X Y Z                  the 4th axis and its centre
//   regions FILE.mrg | none           these three hold for the operations that follow
//   tool TOOL [flutes LENGTH] [shank DIAMETER] [inserts WIDTH]    as ParseToolEntry takes it
//   holder DIAMETER LENGTH REACH      for the last tool, beginning REACH above its tip
//   operation KEY                     with its default blocks; the keys are in operations.cpp
//   cut FIELD VALUE                   a value of that operation, `cut roughDepth 5`; MopFields.cpp lists all blocks
//   levels Z Z ...                    its cut levels, in place of the step-down
//   helix records                     anywhere: helices and spirals as their records, not as points
//   program FILE.cls                  an operation whose toolpath is this text; but the first after ReversePostMilling
//                                     names the file which that one reads
//   model voxel|polygonal|map [QUALITY], compare TOLERANCE      for the cutting simulation
//
// After RotateTable the operations work on the part as it then stands. Only the cutting simulation follows that turn;
// the judge and its picture don't.
//
// Hard cases need no files, and say what must hold of them:
//
//   region FIGURE ...                 see jobregions.h; the first after an operation begins a new set
//   solid SOLID ...                   adds to the part; see jobsolids.h
//   stock solid SOLID ...             the same as the stock
//   placed                            the engine gets the job turned, moved and in the other unit
//   shape ..., expect ..., cell ...   for the judge of that operation (judge/Verdict.h)
//
// A new statement is a row in MillJob.cpp. What is wrong with a job is thrown as a std::runtime_error.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "cfiles/base/host/remarks.h"
#include "cfiles/contact/stock/stock.h"
#include "cfiles/strategies/operations.h"
#include "cfiles/toolpath/cls.h"

struct JobOperation {
  const OperationKind *kind = nullptr;
  Owned<MopRecord> record;
  std::vector<std::string> checks;  // the judge's statements
  Status status = Status::Ok;       // of computing it
  std::vector<Remark> remarks;      // that the engine made then
  MachineRecord machine;
  std::string programFile;
  bool isGiven = false;  // its toolpath was read, and is not computed
};

// Turned about Z and moved, and then scaled.
struct Placement {
  CoordFrame frame;
  double scale = 1;

  Vec3 Apply(const Vec3 &point) const { return ToWorld(frame, point) * scale; }
  Vec3 Undo(const Vec3 &point) const { return ToLocal(frame, point / scale); }
};

struct JobSimulation {
  CutSimKind kind = CutSimKind::Kit;
  bool polygonal = false;
  int quality = 1;
  double compareTolerance = 0;  // 0: no comparison
};

struct MillJob {
  bool metric = true;
  MachineRecord machine;  // as it is at the end
  Owned<Geom> part;
  Owned<StockRecord> stock;
  TraceList curves;  // the regions of all operations
  ToolList tools;
  std::vector<JobOperation> operations;
  unsigned aptOptions = 0;
  JobSimulation simulation;

  // After `placed`: how, and the job as it was written.
  Placement placement;
  std::unique_ptr<MillJob> written;

  const MillJob &AsWritten() const { return written ? *written : *this; }
};

// The message for a bad statement begins "line N: ". Both set the tolerance table for the job's unit.
MillJob ReadJob(std::string_view text, const std::string &folder = ".");
MillJob ReadJobFile(const std::string &path);

// In order, up to but without `end`.
std::vector<const MopRecord *> OperationsOf(const MillJob &job, const JobOperation *end = nullptr);

Workpiece WorkpieceOf(const MillJob &job);

// Gives the operations their toolpaths, in order, up to the first that fails, which it returns; else null.
const JobOperation *ComputeJob(MillJob &job);
// With the projections that earlier computations have left.
const JobOperation *ComputeJob(MillJob &job, Workpiece &workpiece);

// Those that have a toolpath, as CL text.
Status WriteProgram(const MillJob &job, const std::string &path);
std::string ProgramText(const MillJob &job);
