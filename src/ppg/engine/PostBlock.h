// From a macro line to a block of the machine's program. This is where the output becomes modal.
//
// - A code, coordinate or feed that the machine already has is left out, and with it the blanks before its name.
// - [DELIMITER] stands only between two texts, the end-of-block character only once, at the very end.
// - A block that says nothing is not written and uses no sequence number.
// - A variable's text may name other variables. Names, file names and comments go out as they are.
// - An unknown name, one inside its own text, and any after 10,000 in one block go out literally and count as errors.
#pragma once

#include <string>
#include <string_view>

#include "ppg/engine/PostRun.h"

// Numbered: the block gets a sequence number where the definition uses them; the others name their own.
// Whole: it gets the end-of-block character, and a motion code that would stand alone waits for the next block.
enum class PostWriteMode { Plain = 1, Numbered = 2, Whole = 3, NumberedWhole = 4 };

// A straight move that reads like the block before it goes nowhere and can be dropped; other blocks can't.
enum class PostRepeat { Write, Drop };

// Gives whether a block was written. A line that moves a linear axis takes pending coolant, feed and speed along, and a
// rotary move the feed.
bool post_WriteBlock(PostRun &run, std::string_view line, PostWriteMode mode, PostRepeat repeat = PostRepeat::Write);

// Gives the number of blocks written.
int post_WriteLines(PostRun &run, const PostLines &lines, PostWriteMode mode, PostRepeat repeat = PostRepeat::Write);

// Puts the expansion, without a sequence number before it, in `run.block`; empty when it says nothing.
void post_ExpandBlock(PostRun &run, const PostMacroLine &line, PostWriteMode mode);

// A text that can't end the comment that it stands in, nor the program: the machine would carry out the rest of
// "Pocket (rough) Z-5", and read on no further than "Rest 50%".
std::string post_Confined(std::string text, const PostDefinition &definition);

// What the machine carries out of a line.
std::string post_WithoutComments(std::string line, const PostDefinition &definition);

// [SEQNUM] shows its number and holds the one after it, which is also the result.
int post_NextSequenceNumber(PostRun &run);

// Pads the digits before the decimal character; a text without one stays.
void post_PadLeadingZeros(const PostDefinition &definition, std::string &text);

// Each writes only if something is pending; the feed, only if the definition wants it in a block of its own.
void post_WriteSpindleBlock(PostRun &run);
void post_WriteFeedrateBlock(PostRun &run);
void post_WriteCoolantBlock(PostRun &run);
void post_WriteComment(PostRun &run);
