// The post-processor: from CL programs to the program of the machine that a post definition describes.
//
//   post.h               files and the result of a run
//   cl/postcl.h          the CL program, read
//   variables/Tab.h      the variables of the definition's macros
//   engine/PostRun.h     what a run knows
//   engine/PostRecords.h the way through a CL program; from there to the kinds of record
//   engine/PostBlock.h   from a macro line to a block
#pragma once

#include <string>
#include <vector>

#include "ppg/engine/PostRun.h"

struct PostRunContext {
  std::string outputPath;   // gets the definition's extension if it has none
  std::string listingPath;  // empty for no listing; gets ".lis" if it names another file of the run
  std::string definitionPath;
  ElemArray<std::string> inputPaths;
};

struct PostResult {
  enum Failure { None = 0, CannotWriteNc = -1, CannotReadDefinition = -2, CannotReadCl = -3 };
  Failure failure = None;
  int errors = 0;  // see PostRun::CountError
  // Why it failed, where that alone would puzzle, and why there are errors
  std::vector<std::string> reasons = {};
  std::vector<std::string> notes = {};  // on a good program: what its reader would not expect
};

// The machine's program is written whole or not at all, and never over an input. A CL file that can't be read is left
// out of it, and when none can be read, a program that is there stays. A listing that can't be written is no failure.
[[nodiscard]] PostResult post_Translate(PostRunContext &context);

// Translates one input of a run, with the options that the environment gives. A file without any move counts as an
// error.
Status post_TranslateClFile(PostRun &run, const std::string &path);

// After the last input: the end code, and the counts into the listing.
void post_FinishRun(PostRun &run);
