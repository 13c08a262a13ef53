/*
 * Gives the variables of a table the values that a phase of a post run, or the sample output,
 * begins with. Preparation keeps references to one definition and one table, and its steps set
 * variables by name through Each, which looks every name up and passes over those the table
 * doesn't have. The samples take the steps of a run start and a file start first, and then
 * overwrite or extend some of those texts. ppg_ExpandVariables afterwards reads the texts and puts
 * them into a line in place of the bracketed names.
 */
#include "ppg/variables/PpgTabUtil.h"

#include <initializer_list>

#include "ppg/MStr.h"

namespace {

using enum PostOutputState;
using Names = std::initializer_list<std::string_view>;

std::string Pair(const std::string &first, const std::string &second) { return "{" + first + "/" + second + "}"; }

// One code stands alone when the second is empty or the same: "M03" and "" give "M03", while "M03"
// and "M04" give "{M03/M04}".
std::string BothChoices(const std::string &first, const std::string &second) {
  return second.empty() || second == first ? first : Pair(first, second);
}

class Preparation {
 public:
  Preparation(const PostDefinition &definition, PostVariableTable &variables) : d(definition), table(variables) {}

  void StartModes() {
    // The value is itself a variable's name, not a code. ShowChoices later replaces it in [G_CODE]
    // for the samples, but not in BEF_URMODE.
    Text({"[G_CODE]", "BEF_URMODE"}, "[LINEAR]");
    Each({"BEF_GCODE", "BEF_PMODE"}, [](PostVariable &variable) { Tab_SetText(variable, variable.name); });
    Text({"[CLNT_CODE]", "[CYCL_CODE]"}, "");
    // Only the state is set here. StartBlocks gives these two their texts, and since setters leave
    // outputState alone, the mark survives that.
    Mark({"[SPINDLE_BLK]", "[FEEDRATE_BLK]"}, Written);
    Int({"COOLANT_MODE", "[ENGAGE_FEED]", "[CUT_FEED]", "[RETRACT_FEED]", "[RAPID_FEED]", "[TOOL_ADJST_REG]",
         "CYCL_TYPE"},
        0);
    Text({"[ROTATION_AXIS]"}, d.GENERALMOTION_Aaxis);
    Text({"[ROTATION_MODE]"}, d.GENERAL_AbsCode);
    Text({"[ROTATION_DIR]"}, d.GENERALMOTION_ClockwiseRotation);
    Real({"[ANGLE]", "[NEXT_R]", "[ROTATION_FEEDVALUE]", "[TOOL_LENGTH]", "[CYCL_CLEAR+DEPTH]", "[CYCL_IPM]",
          "[CYCL_IPR]", "[CYCL_1/TPI]", "[CYCL_TPI]", "[CYCL_SCALED_DWELL]", "[CYCL_DWELL]"},
         0);
    Mark({"[ANGLE]", "[NEXT_R]"}, Changed);
    Number({"[ZFEEDRATE]"}, d.FEEDRATE_LowValue, PpgTabUtil_FeedFormat(d));
  }

  void StartRun() {
    StartToolAndSpeeds();
    StartPositions();
    StartCodes();
    Each({"[SEQNUM]"}, [&](PostVariable &variable) { Tab_SetSequenceInt(variable, d.GENERAL_SequenceStartNo); });
    Int({"TRANS_ERROR", "TRANS_WARNING"}, 0);
    // [CYCL_ORIENT] and [CYCL_INCR] get a state but no value here; the others had their zeros from
    // StartModes.
    Mark({"[CYCL_CLEAR+DEPTH]", "[CYCL_IPR]", "[CYCL_TPI]", "[CYCL_1/TPI]", "[CYCL_IPM]", "[CYCL_SCALED_DWELL]",
          "[CYCL_DWELL]", "[CYCL_ORIENT]", "[CYCL_INCR]"},
         Changed);
    Text({"PRE_LINE"}, "");
    Real({"SCALE_FOR_UNITS"}, 1);
  }

  void StartBlocks() {
    Text({"[FEEDRATE_BLK]"}, d.FEEDRATE_Block);
    Text({"[SPINDLE_BLK]"}, d.SPINDLE_Block);
  }

  void ShowChoices() {
    const std::string &linear = d.MOTION_LinearMotionCode, &rapid = d.MOTION_RapidMotionCode;
    const std::string &perMinute = d.FEEDRATE_UnitsPerMinute, &perTurn = d.FEEDRATE_UnitsPerRevolution;
    Text({"[SPINDLE_ARC]"}, BothChoices(d.SPINDLE_ClockwiseRotationCode, d.SPINDLE_CClockwiseRotationCode));
    Text({"[SPINDLE_SPD_TYPE]"}, BothChoices(d.SPINDLE_ConstantRotationSpeed, d.SPINDLE_ConstantSurfaceSpeed));
    // Unlike BothChoices, this shows a pair even if one code is missing or both are equal: "G94"
    // and "" give "{G94/}". The text is empty only when both codes are.
    Text({"[FEEDRATE_UNITS_CODE]"}, perMinute.empty() && perTurn.empty() ? "" : Pair(perMinute, perTurn));
    // The linear code comes first in the pair, but the rapid code is the one that stands alone
    // when there is no choice to show.
    Text({"[G_CODE]"}, linear.empty() || linear == rapid ? rapid : Pair(linear, rapid));
    Text({"[LINEAR]"}, linear);
    Text({"[RAPID]"}, rapid);
  }

  // Puts the register letter before the text that is there, so the zeros must have been set
  // already: [NEXT_R] gets its own in StartModes, the others in StartPositions. With the letter
  // "I", the "0" of [NEXT_I] becomes "I0".
  void ShowRegisters() {
    Prefix("[NEXT_X]", d.GENERAL_XRegister);
    Prefix("[NEXT_Y]", d.GENERAL_YRegister);
    Prefix("[NEXT_Z]", d.GENERAL_ZRegister);
    Prefix("[NEXT_I]", d.CIRCLE_IRegister);
    Prefix("[NEXT_J]", d.CIRCLE_JRegister);
    Prefix("[NEXT_K]", d.CIRCLE_KRegister);
    Prefix("[NEXT_R]", d.CIRCLE_RRegister);
  }

  void Mark(Names names, PostOutputState state) {
    Each(names, [&](PostVariable &variable) { variable.outputState = state; });
  }

 private:
  void StartToolAndSpeeds() {
    // With -1 here and 0 for the next tool, the next tool differs from both at the start.
    Int({"[PREV_TOOL_NUM]", "[TOOL_NUM]"}, -1);
    Int({"[NEXT_TOOL_NUM]", "FLG_TLCHANGETIMES"}, 0);
    Mark({"[TOOL_ADJST_REG]"}, Changed);
    Speed("[SPINDLE_SPD]", d.SPINDLE_LowValue);
    Speed("[SPINDLE_SPD_MAX]", d.SPINDLE_HighValue);
    Number({"[FEEDRATE]"}, d.FEEDRATE_LowValue, PpgTabUtil_FeedFormat(d));
  }

  void StartPositions() {
    // The array behind an initializer_list lives as long as the list that was declared with it, so
    // these lists can be used several times in this function but must not be kept beyond it.
    const Names targets = {"[NEXT_X]", "[NEXT_Y]", "[NEXT_Z]"};
    const Names centre = {"[NEXT_I]", "[NEXT_J]", "[NEXT_K]", "[CENTER_X]", "[CENTER_Y]", "[CENTER_Z]"};
    Number(targets, 0, PpgTabUtil_PointedFormat(d, 1));
    Number({"NEXT_ABS_X", "NEXT_ABS_Y", "NEXT_ABS_Z", "[CURR_X]", "[CURR_Y]", "[CURR_Z]", "[NEXT_NONMDL_X]",
            "[NEXT_NONMDL_Y]", "[NEXT_NONMDL_Z]", "[START_X]", "[START_Y]", "[START_Z]"},
           0, PpgTabUtil_PointedFormat(d, 1));
    Real(centre, 0);
    Real({"[START_POSITION_X]", "[START_POSITION_Y]", "[START_POSITION_Z]"}, 0);
    Mark(targets, Changed);
    Mark(centre, Changed);
  }

  void StartCodes() {
    // Any mode that is neither absolute nor incremental takes the centre code; the next line picks
    // out the absolute one.
    const std::string &notAbsolute = d.GENERAL_Mode == kIncrementalMode ? d.GENERAL_IncCode : d.GENERAL_AbsCenterCode;
    Text({"[OUTPUT_MODE_CODE]"}, d.GENERAL_Mode == kAbsoluteMode ? d.GENERAL_AbsCode : notAbsolute);
    Text({"[OUTPUT_UNITS_CODE]"}, d.GENERAL_Units == 0 ? d.GENERAL_InchCode : d.GENERAL_MetricCode);
    Text({"[CIR_PLANE]"}, d.CIRCLE_XYPlaneCode);
    Text({"[FEEDRATE_CODE]"}, d.FEEDRATE_Code);
    Text({"[SPINDLE_CODE]"}, d.SPINDLE_Code);
  }

  // Tab_Find counts each hit, so preparing a variable also raises its useCount.
  template <class Set>
  void Each(Names names, Set &&set) {
    for (const std::string_view name : names) {
      if (PostVariable *variable = Tab_Find(table, name)) set(*variable);
    }
  }
  void Text(Names names, std::string_view text) {
    Each(names, [&](PostVariable &variable) { Tab_SetText(variable, text); });
  }
  void Int(Names names, int value) {
    Each(names, [&](PostVariable &variable) { Tab_SetInt(variable, value); });
  }
  void Real(Names names, double value) {
    Each(names, [&](PostVariable &variable) { Tab_SetReal(variable, value); });
  }
  void Number(Names names, double value, PostNumberFormat format) {
    Each(names, [&](PostVariable &variable) { Tab_FormatReal(variable, value, format); });
  }
  void Speed(std::string_view name, double value) {
    Each({name}, [&](PostVariable &variable) { Tab_FormatSpindle(variable, value, PpgTabUtil_SpindleFormat(d)); });
  }
  // Asking for the text turns a waiting number into characters now, and the variable becomes a
  // text. A second call would add the letter again.
  void Prefix(std::string_view name, const std::string &letter) {
    Each({name}, [&](PostVariable &variable) { Tab_SetText(variable, letter + variable.Text()); });
  }

  const PostDefinition &d;
  PostVariableTable &table;
};

}  // namespace

// Samples counts as run start and file start together. A file start alone leaves tool numbers and
// coordinates such as [NEXT_X] as the run has them, and ToolLoad changes nothing.
void PpgTabUtil_PrepareValues(const PostDefinition &definition, PostPhase phase, PostVariableTable &table) {
  Preparation prepare(definition, table);
  const bool samples = phase == PostPhase::Samples;
  const bool runStart = phase == PostPhase::RunStart || samples, fileStart = phase == PostPhase::FileStart || samples;
  if (runStart || fileStart) prepare.StartModes();
  if (runStart) prepare.StartRun();
  if (fileStart) prepare.StartBlocks();
  // The sample steps come last because StartModes would put "[LINEAR]" back into [G_CODE], and the
  // zeros set earlier would wipe out the register letters.
  if (samples) prepare.ShowChoices();
  if (samples) prepare.ShowRegisters();
  if (phase == PostPhase::AfterCycle) prepare.Mark({"[FEEDRATE_BLK]", "[FEEDRATE]"}, Changed);
  if (phase == PostPhase::RunEnd) prepare.Mark({"[NEXT_X]", "[NEXT_Y]", "[NEXT_Z]"}, Written);
}

void ppg_ExpandVariables(std::string &text, PostVariableTable &table) {
  std::string expanded;
  // These views point into `text`, which therefore must stay unchanged until the loop is over; the
  // result grows in a string of its own.
  std::string_view rest = text, inner, prefix, suffix;
  for (; MStr_SplitEnclosed(rest, '[', ']', inner, prefix, suffix) != kNoPair; rest = suffix) {
    // The 2 takes in both brackets, since the table's names have them: in "N[SEQNUM]" the prefix
    // has 1 character and the inner part 6, so 8 characters from position 1 give "[SEQNUM]".
    const std::string_view name = rest.substr(prefix.size(), inner.size() + 2);
    const PostVariable *variable = Tab_Find(table, name);
    // An unknown name stays as it was written. The search goes on behind the name, so a name
    // within an inserted text isn't replaced.
    expanded.append(prefix).append(variable ? std::string_view(variable->Text()) : name);
  }
  text = expanded.append(rest);
}
