// Whole programs from operations: APT CL text for the post-processor, or the commands of a desktop mill.
//
// Without operations nothing is written. The first failure of an operation (clsop.h) or of the file ends the writing:
// commit the file only at success, so that no machine gets half a program.
#pragma once

#include "cfiles/base/geometry/bbox.h"
#include "cfiles/machining/clsop.h"

struct AptProgramOptions {
  std::string partName;  // code page 1252
  BoundingBox box;       // of the stock, or of the part when there is none
  bool metric = true;
  bool suppressSeqno = false;
  unsigned optionBits = 0;  // kAptHelixRecords, kAptSpiralRecords
  bool withToolComment = false;
  BoundingBox workpiece;  // stock and part together, above which the tool rises before the table turns
};

// Writes the program as APT CL text. A 5-axis machine counts as one with 4 axes unless its primary axis is Z: only then
// does its head tilt.
Status mop_WriteAptProgram(OutputFile &file, const AptProgramOptions &options, const MachineRecord &machine,
                           const OperationSelection &operations);

// The mill's steps to the part's unit: 100 to the millimetre, or as many as KESTRAN_OUTPUTSCALE says.
double mop_MachineStepsPerUnit(bool metric);

// Writes the program as commands of a desktop mill. Without a machine, moves with a tool axis are left out, and so are
// the moves from one operation to the next (Crossing.h). `workpiece` is the one of AptProgramOptions.
Status mop_WriteMachineProgram(OutputFile &file, double stepsPerUnit, const MachineRecord *machine,
                               const BoundingBox &workpiece, const OperationSelection &operations);
