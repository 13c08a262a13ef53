// The statements that neither move nor set a feed: tools, spindle, coolant, units, names and comments.
//
// Most only set variables; their blocks are written before the next move, by post_WritePendingBlocks.
#pragma once

#include <string_view>

#include "ppg/cl/PostCommand.h"
#include "ppg/engine/PostRun.h"

// Parses a keyword record and calls its setter; a word that the post doesn't know does nothing.
void post_PostWord(PostRun &run, const PostClKeyword &word);

// The macro for "LEFT", for "RIGHT" or, for any other side, for off; at once.
void post_WriteCutcom(PostRun &run, std::string_view side);

inline bool post_IsToolChangeDue(const PostRun &run) { return run.IsChanged(PostSlot::ToolNum); }
// The macro for the first tool, or the one for all later tools.
const PostLines &post_ToolChangeMacro(const PostRun &run);

// The macro of a pending tool change; gives the number of its blocks. The macro may have moved the machine and switched
// it off, so axes, codes, feed, spindle and coolant are then due again, unless the macro itself has written them. Up to
// its last stop (M0, M6, G37) only the macro starts the spindle, which stays off where the macro ends with M5 behind
// the way down.
int post_WriteToolChange(PostRun &run);

// Spindle and coolant, which follow a tool change and go before a move.
void post_WritePendingBlocks(PostRun &run);

void PpgTab_SetToolChange(PostRun &run, const PostToolLoad &load);
void PpgTab_SetToolData(PostRun &run, const PostToolData &data);
void PpgTab_SetFirstTool(PostRun &run, const PostToolLoad &load);
void PpgTab_SetCutter(PostRun &run, const PostCutterWord &cutter);
// A speed outside the limits counts as a warning. SPINDL/OFF is written at once.
void PpgTab_SetSpindle(PostRun &run, const PostSpindleWord &spindle);
void PpgTab_SetCoolant(PostRun &run, const PostCoolantWord &coolant);
void PpgTab_SetUnitScale(PostRun &run, const PostModeWord &mode);

// After a "$" the text is a macro line. Any other goes between the comment characters and can't get out from there.
void PpgTab_SetComment(PostRun &run, std::string_view text);

// Paths of this run, in UTF-8.
void PpgTab_SetPostName(PostRun &run, std::string_view path);
void PpgTab_SetInputFileName(PostRun &run, std::string_view path);

// Texts of the CL program.
void PpgTab_SetPartNumber(PostRun &run, std::string_view text);
void PpgTab_SetPartName(PostRun &run, std::string_view text);
void PpgTab_SetPartFileName(PostRun &run, std::string_view text);
void PpgTab_SetOperationName(PostRun &run, std::string_view text);
