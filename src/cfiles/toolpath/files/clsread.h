// Reads APT CL text, our own or another system's, into a new toolpath with the id 0 and no header records.
//
// TOOL, TLDATA/MILL and MSYS lines fill the header. RAPID, FEDRAT, DWELL, PAINT/COLOR, GOTO, GOTO5AX, CIRCLE, HPARMS,
// SPARMS, HELIX, SPIRAL and ROTATE lines become records of their kinds; an empty field repeats the last value, and a
// line that lacks a field is dropped. A helix or spiral also gets its moves (clswinding.h). Every other line WORD/text,
// CYCLE and ROTABL too, becomes a keyword record. A line that ends with a single "$" goes on in the next one, and "$$"
// begins a comment. A remark names the stops that are left out (STOP, OPSTOP).
//
// Behind the first FEDRAT a colour changes no feed (cls_PaintToFeedrates); before that it stands for one of the
// operation's.
//
// Unsupported for another system's way of moving the tool (GODLTA, GOFWD, TLON and their like): the moves behind it
// would start from the wrong place. A remark and the log name its line.
//
// A line is faulty when it is a move, an arc or a feed, and was dropped or has a field that is not wholly a number;
// such a field counts as the number with which it begins, or as 0. So is a HELIX or SPIRAL without its circle, behind
// which the tool goes straight. The log names each, and the user should be warned.
#pragma once

#include <optional>

#include "cfiles/base/files/InputFile.h"
#include "cfiles/toolpath/cls.h"

// The part that takes the text.
struct ClsReceiver {
  CoordFrame frame;            // for text without an MSYS line
  std::optional<bool> metric;  // text in the other unit is converted; without this it stays
};

Status cls_ReadClText(InputFile &file, Owned<ClsToolpath> &toolpath, int &faultyLines,
                      const ClsReceiver &receiver = {});
Status cls_ReadClFile(const std::string &path, Owned<ClsToolpath> &toolpath, int &faultyLines,
                      const ClsReceiver &receiver = {});
