/*
 * Tracks in run.absoluteStretch whether an incremental program is writing absolute coordinates for
 * a while. The first routine sets the flag ahead of a macro, the second acts only while it is set,
 * and the last clears it after the move and writes the incremental code.
 */
#include "ppg/engine/PostAbsolute.h"

#include <algorithm>

#include "ppg/MStr.h"
#include "ppg/engine/PostBlock.h"
#include "ppg/engine/PostRotary.h"

namespace {

bool HasCode(std::string_view line, std::string_view code) { return !code.empty() && MStr_Holds(line, code); }

// The last code in the macro decides. On a line that holds both codes the incremental one wins, as
// it is tested second.
bool EndsIncremental(const PostDefinition &definition, const PostLines &macro) {
  bool incremental = false;
  for (const std::string &line : macro) {
    if (HasCode(line, definition.GENERAL_AbsCode)) incremental = false;
    if (HasCode(line, definition.GENERAL_IncCode) || HasCode(line, "[OUTPUT_MODE_CODE]")) incremental = true;
  }
  return incremental;
}

}  // namespace

void post_BeginAbsoluteFor(PostRun &run, const PostLines &macro) {
  const auto movesAbsolutely = [&](const std::string &line) {
    return HasCode(line, run.definition.GENERAL_AbsCode) && post_HasLinearAxisMacro(run.macros.Line(line));
  };
  if (!run.IsIncremental() || std::ranges::none_of(macro, movesAbsolutely)) return;
  run.absoluteStretch = true;
  run.allAxesDue = true;  // their words still hold increments
  post_ShowStandingAngles(run);
}

void post_StayAbsoluteAfter(PostRun &run, const PostLines &macro) {
  if (!run.absoluteStretch || !EndsIncremental(run.definition, macro)) return;
  post_WriteBlock(run, run.definition.GENERAL_AbsCode, PostWriteMode::NumberedWhole);
}

void post_EndAbsolute(PostRun &run) {
  // Clearing the flag here keeps later moves from writing the code again.
  if (!std::exchange(run.absoluteStretch, false)) return;
  post_WriteBlock(run, run.definition.GENERAL_IncCode, PostWriteMode::NumberedWhole);
}
