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

// A 5-axis machine counts as one with 4 axes, but for those whose primary axis is Z: their heads tilt.
Status mop_WriteAptProgram(OutputFile &file, const AptProgramOptions &options, const MachineRecord &machine,
                           const OperationSelection &operations);

// The mill's steps to the part's unit: 100 to the millimetre, or as many as KESTRAN_OUTPUTSCALE says.
double mop_MachineStepsPerUnit(bool metric);

// Moves with a tool axis, and turns of the table, need the machine. The workpiece is that of AptProgramOptions.
Status mop_WriteMachineProgram(OutputFile &file, double stepsPerUnit, const MachineRecord *machine,
                               const BoundingBox &workpiece, const OperationSelection &operations);
