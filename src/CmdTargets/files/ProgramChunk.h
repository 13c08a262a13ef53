// The list of posted programs in a part file, which names operations by their places in the file.
#pragma once

#include "CmdTargets/part/PostedPrograms.h"

class InputFile;
class OutputFile;

Status WritePrograms(OutputFile &file, const PostedPrograms &posted, const OperationRing &operations);
// A place that matches nothing is dropped.
Status ReadPrograms(InputFile &file, const OperationRing &operations, PostedPrograms &posted);
