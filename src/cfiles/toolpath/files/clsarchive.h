// The binary form of a toolpath, inside an operation of the part file.
//
// The form has no room for DWELL and GOTO5AX records, a tap's variant and a keyword's text beyond 97 characters: what
// is lost is noted in the log. The operation keeps the direction of a table rotation (cls_SetRotablAbsolute).
// MOTION/START is not stored; it comes back behind the header records of a toolpath that begins with MODE and has any
// motion.
#pragma once

#include "cfiles/base/files/InputFile.h"
#include "cfiles/base/files/OutputFile.h"
#include "cfiles/toolpath/cls.h"

Status cls_WriteToolpath(const ClsToolpath &toolpath, OutputFile &file);

// The toolpath keeps its stored id. ReadFailed for a body that is cut off.
Status cls_ReadToolpath(InputFile &file, Owned<ClsToolpath> &toolpath);
