// Reads APT CL text, our own or another system's, into a new toolpath with the id 0 and no header records.
//
// What becomes of the lines:
// - TOOL, TLDATA/MILL and MSYS fill the header.
// - RAPID, FEDRAT, DWELL, PAINT/COLOR, GOTO, GOTO5AX, CIRCLE, HPARMS, SPARMS, HELIX, SPIRAL and ROTATE become records
//   of their kinds. An empty field repeats the last value, and a line that lacks a field is dropped. A helix or spiral
//   also gets its moves (clswinding.h).
// - Every other line WORD/text, CYCLE and ROTABL too, becomes a keyword record.
// - Stops (STOP, OPSTOP) are left out, and a remark names them.
// - A line that ends with a single "$" goes on in the next one, and "$$" begins a comment.
//
// Colours: before the first FEDRAT a colour stands for a feed of the operation's. Behind it a colour changes no feed
// (cls_PaintToFeedrates).
//
// Other systems' ways of moving the tool (GODLTA, GOFWD, TLON and their like) are Unsupported: the moves behind them
// would start from the wrong place. A remark and the log name the line.
//
// Faulty lines: the log names each, and the user should be warned. A move, an arc or a feed is faulty when it was
// dropped, or when a field is not wholly a number. Such a field counts as the number with which it begins, or as 0. A
// HELIX or SPIRAL without its circle is faulty too: behind it the tool goes straight.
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
