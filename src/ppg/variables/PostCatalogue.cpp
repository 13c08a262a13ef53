// The variables that a definition can name: slot, first value and explanation.
#include <algorithm>
#include <span>

#include "cfiles/base/text/MStr.h"
#include "ppg/variables/PpgTabUtil.h"

namespace {

using enum PostSlot;

// Each first-value setter has the signature of Entry::setFirstValue, so that the rows can hold
// them as plain function pointers. The definition stays unnamed in those whose value doesn't
// depend on it.
void NoText(PostVariable &variable, const PostDefinition &) { Tab_SetText(variable, ""); }
// For [SPINDLE_ARC] alone. The M3 is fixed here and not read from the definition, so it is the
// same for every post until the variable is set anew.
void SpindleDirection(PostVariable &variable, const PostDefinition &) { Tab_SetText(variable, "M3"); }
// For [SPINDLE_SPD_TYPE] alone; like the M3 above, G96 is a fixed text.
void SpeedType(PostVariable &variable, const PostDefinition &) { Tab_SetText(variable, "G96"); }
// [SEQNUM] and [PARTNUM] go through Counter, the other whole numbers through this setter. A new
// row has to pick the one whose Tab_ call its variable needs.
void Integer(PostVariable &variable, const PostDefinition &) { Tab_SetInt(variable, 0); }
void Counter(PostVariable &variable, const PostDefinition &) { Tab_SetSequenceInt(variable, 0); }
// Takes no format from the definition, which is what sets it apart from Number below.
void Real(PostVariable &variable, const PostDefinition &) { Tab_SetReal(variable, 0); }
// For [PREV_K] alone. As Real starts [PREV_I] and [PREV_J] with 0, the three begin as (0, 0, 1)
// and not as a vector without length.
void RealOne(PostVariable &variable, const PostDefinition &) { Tab_SetReal(variable, 1); }

// The value is zero as with Real, but it is written in a format that comes from the definition, so
// two posts can begin with differently written zeros. The definition must therefore be filled
// before the variables are registered.
void Number(PostVariable &variable, const PostDefinition &definition) {
  Tab_FormatReal(variable, 0, PpgTabUtil_PointedFormat(definition, 1));
}

// The member is a template argument, so each use is a function of its own with the common
// signature: CopyOf<&PostDefinition::MOTION_RapidMotionCode> is the setter of [RAPID]. Only
// std::string members fit; for another type, such as that of GENERAL_Delimiter, write a setter
// like DelimiterText.
template <std::string PostDefinition::*kMember>
void CopyOf(PostVariable &variable, const PostDefinition &definition) {
  // Read once, while registering: with "G00" as the rapid code in the definition, [RAPID] begins
  // as "G00", and an empty member gives an empty text. The setter isn't run again when the
  // definition changes later.
  Tab_SetText(variable, definition.*kMember);
}

void DelimiterText(PostVariable &variable, const PostDefinition &definition) {
  // The kind alone decides. With kSpaceDelimiter the user's own text is ignored, even when it is
  // filled in.
  switch (definition.GENERAL_Delimiter) {
    // No delimiter is an empty text and not a missing variable, so [DELIMITER] in a macro still
    // finds its slot.
    case kNoDelimiter: return Tab_SetText(variable, "");
    case kSpaceDelimiter: return Tab_SetText(variable, " ");
    case kTabDelimiter: return Tab_SetText(variable, "\t");
    // Takes every number not named above, also one that stands for no known kind. The user's text
    // may be empty, and then the result is the same as with kNoDelimiter.
    default: return Tab_SetText(variable, definition.GENERAL_UserDefinedDelimiter);
  }
}

// Ties a variable's written name to its slot, its first value and its explanation. As the
// explanation is the last member, the rows of kRunTimeVariables can leave it out, and it is then
// initialised from empty braces.
struct Entry {
  // The brackets belong to the name, as SlotOf in PostMacro.cpp is given the name with both of
  // them.
  std::string_view name;
  // Independent of the row's position: [DELIMITER] is the first row but has slot 13. No two rows
  // may share a slot, and each slot below Count needs a row in one of the two lists, or its place
  // stays null.
  PostSlot slot;
  // Register calls this without a test for null, so unlike the explanation it can't be left out of
  // a row.
  void (*setFirstValue)(PostVariable &variable, const PostDefinition &definition);
  // A number with its English text. The numbers follow neither the rows nor the slots:
  // [CYCL_Z-DEPTH] has 543 and the row after it 542. Move the two together when rows change
  // places.
  PostExplanation explanation;
};

// The answer for names that kCatalogue doesn't have. No row uses 652, so the number alone tells
// this answer from a real explanation; keep it free when adding rows.
constexpr PostExplanation kUnknown{652, "Unknown!"};

// In the order in which the generator lists them.
constexpr Entry kCatalogue[] = {
    {"[DELIMITER]", Delimiter, DelimiterText, {502, "The delimiter between values."}},
    {"[COMMENT]", Comment, NoText, {503, "Comment."}},
    {"[SEQ_PRECHAR]",
     SeqPrechar,
     CopyOf<&PostDefinition::GENERAL_PrefixLetter>,
     {504, "The prefix letter of sequence numbers."}},
    {"[SEQNUM]", Seqnum, Counter, {505, "Sequence number"}},
    {"[OUTPUT_UNITS_CODE]", OutputUnitsCode, NoText, {506, "Output unit code."}},
    {"[OUTPUT_MODE_CODE]", OutputModeCode, NoText, {507, "Output mode code."}},
    {"[START_POSITION_X]", StartPositionX, Real, {508, "Start Position X"}},
    {"[START_POSITION_Y]", StartPositionY, Real, {509, "Start Position Y"}},
    {"[START_POSITION_Z]", StartPositionZ, Real, {510, "Start Position Z"}},
    {"[START_CHAR]",
     StartChar,
     CopyOf<&PostDefinition::GENERAL_StartReadingChar>,
     {511, "The character of program start."}},
    {"[STOP_CHAR]", StopChar, CopyOf<&PostDefinition::GENERAL_StopReadingChar>, {512, "The character of block end."}},
    {"[EOB]", Eob, CopyOf<&PostDefinition::GENERAL_EndBlockCharacter>, {513, "The end of block character."}},
    {"[FEEDRATE_BLK]", FeedrateBlk, NoText, {514, "Feedrate (Block format)"}},
    {"[FEEDRATE_CODE]", FeedrateCode, NoText, {515, "Feedrate Code"}},
    {"[FEEDRATE]", Feedrate, Number, {516, "Feedrate (only value)"}},
    {"[FEEDRATE_UNITS_CODE]",
     FeedrateUnitsCode,
     NoText,
     {517, "Feedrate Units Code (Linear Units Per Minute/Revolution)"}},
    {"[SPINDLE_BLK]", SpindleBlk, NoText, {518, "Spindle (Block forrmat)"}},
    {"[SPINDLE_CODE]", SpindleCode, NoText, {519, "Spindle Code"}},
    {"[SPINDLE_SPD]", SpindleSpd, Number, {520, "Spindle speed"}},
    {"[SPINDLE_ARC]", SpindleArc, SpindleDirection, {521, "Spindle direction"}},
    {"[SPINDLE_SPD_TYPE]", SpindleSpdType, SpeedType, {522, "Constant Rotational Speed / Constant Surface Speed"}},
    {"[SPINDLE_SPD_MAX]", SpindleSpdMax, Number, {523, "Spindle speed Maximum"}},
    {"[G_CODE]", GCode, NoText, {524, "G Code (Rapid,Linear,Circle,Cycle code)"}},
    {"[LINEAR]", Linear, CopyOf<&PostDefinition::MOTION_LinearMotionCode>, {525, "Linear motion code"}},
    {"[RAPID]", Rapid, CopyOf<&PostDefinition::MOTION_RapidMotionCode>, {526, "Rapid motion code"}},
    {"[CYCL_IPM]", CyclIpm, Number, {527, "Feed per minute for cycles, but not for taps"}},
    {"[CYCL_IPR]", CyclIpr, Number, {528, "Feed per minute for cycle tap: speed x pitch"}},
    {"[CYCL_TPI]", CyclTpi, Number, {529, "Pitch for cycle tap, which is its feed per turn"}},
    {"[CYCL_1/TPI]", CyclInverseTpi, Number, {530, "Threads per inch or mm for cycle tap"}},
    {"[CYCL_SCALED_DWELL]", CyclScaledDwell, Number, {531, "Scaled dwell for cycles.(dwell * scalefactor)"}},
    {"[CYCL_DWELL]", CyclDwell, Number, {532, "Dwell value for cycles"}},
    {"[CYCL_ORIENT]", CyclOrient, Real, {533, "Orient for cyles"}},
    {"[CYCL_INCR]", CyclIncr, Number, {534, "Incremental for Deep or BreakChip."}},
    {"[CYCL_CLEAR]", CyclClear, Real, {535, "Clearance for cycles."}},
    {"[CYCL_DEPTH]", CyclDepth, Real, {536, "Drill depth for cycles."}},
    {"[CYCL_CSINK_DEPTH]", CyclCsinkDepth, Real, {537, "Drill depth for CSink"}},
    {"[CYCL_CSINK_DEPTH+CLEAR]", CyclCsinkDepthPlusClear, Real, {538, "Depth+Clear for CSink"}},
    {"[CYCL_CLEAR+DEPTH]", CyclClearPlusDepth, Number, {539, "Clearance + Depth for cycles"}},
    {"[CYCL_NEG_CLEAR+DEPTH]", CyclNegClearPlusDepth, Real, {540, "-(Clearance + Depth) for cycles."}},
    {"[CYCL_Z+CLEAR]", CyclZPlusClear, Real, {541, "Z + Clearance for cycles"}},
    {"[CYCL_Z-DEPTH]", CyclZMinusDepth, Real, {543, "Z - Depth for cycles."}},
    {"[CYCL_Z+DEPTH]", CyclZPlusDepth, Real, {542, "Z + Depth for cycles."}},
    {"[CYCL_Z+DEPTH+CLEAR]", CyclZPlusDepthPlusClear, Real, {544, "Z + Depth + Clearance for cycles."}},
    {"[CYCL_CLEAR+INCR]", CyclClearPlusIncr, Real, {545, "Clearance + Incremental for Deep or BreakChip."}},
    {"[CYCL_NUM_STEPS]", CyclNumSteps, Real, {546, "Number of steps for Deep/Peck cycles"}},
    {"[FIRST_TOOL_NUM]", FirstToolNum, Integer, {547, "First Tool Number"}},
    {"[PREV_TOOL_NUM]", PrevToolNum, Integer, {548, "Previous Tool Number."}},
    {"[PREV_TOOL_NUM_FLUTES]", PrevToolNumFlutes, Integer, {549, "Previous Tool Number of Flutes"}},
    {"[PREV_TOOL_ADJST_REG]", PrevToolAdjstReg, Integer, {550, "Previous Tool Adjust Register"}},
    {"[PREV_TOOL_CUTCOM_REG]", PrevToolCutcomReg, Integer, {551, "Previous Tool CutCom Register"}},
    {"[PREV_TOOL_ZOFFSET]", PrevToolZoffset, Number, {552, "Previous Tool Z Offset"}},
    {"[TOOL_NUM]", ToolNum, Integer, {553, "Tool Number"}},
    {"[TOOL_DIA]", ToolDia, Number, {554, "Tool Diameter"}},
    {"[TOOL_RAD]", ToolRad, Number, {555, "Tool Radius"}},
    {"[TOOL_LENGTH]", ToolLength, Number, {556, "Tool Length"}},
    {"[TOOL_NUM_FLUTES]", ToolNumFlutes, Integer, {557, "Tool Number of Flutes"}},
    {"[TOOL_ADJST_REG]", ToolAdjstReg, Integer, {558, "Tool Adjust Register"}},
    {"[TOOL_CUTCOM_REG]", ToolCutcomReg, Integer, {559, "Tool CutCom Register"}},
    {"[TOOL_ZOFFSET]", ToolZoffset, Number, {560, "Tool Z Offset"}},
    {"[NEXT_TOOL_NUM]", NextToolNum, Integer, {561, "Next Tool Number"}},
    {"[START_X]", StartX, Number, {562, "Start X Position"}},
    {"[START_Y]", StartY, Number, {563, "Start Y Position"}},
    {"[START_Z]", StartZ, Number, {564, "Start Z Position"}},
    {"[CURR_X]", CurrX, Number, {565, "Current X Position"}},
    {"[CURR_Y]", CurrY, Number, {566, "Current Y Position"}},
    {"[CURR_Z]", CurrZ, Number, {567, "Current Z Position"}},
    {"[NEXT_X]", NextX, Number, {568, "Next X Position (Modal)"}},
    {"[NEXT_Y]", NextY, Number, {569, "Next Y Position (Modal)"}},
    {"[NEXT_Z]", NextZ, Number, {570, "Next Z Position (Modal)"}},
    {"[NEXT_NONMDL_X]", NextNonmdlX, Number, {571, "Next X Position (Non Modal)"}},
    {"[NEXT_NONMDL_Y]", NextNonmdlY, Number, {572, "Next Y Position (Non Modal)"}},
    {"[NEXT_NONMDL_Z]", NextNonmdlZ, Number, {573, "Next Z Position (Non Modal)"}},
    {"[CIR_PLANE]", CirPlane, NoText, {574, "Circle Plane Code"}},
    {"[NEXT_I]", NextI, Number, {575, "Next I Value (Modal)"}},
    {"[NEXT_J]", NextJ, Number, {576, "Next J Value (Modal)"}},
    {"[NEXT_K]", NextK, Number, {577, "Next K Value (Modal)"}},
    {"[NEXT_R]", NextR, Number, {578, "Next R Value (Modal)"}},
    {"[POST_NAME]", PostName, NoText, {579, "Post File Name"}},
    {"[POST_NAME_LONG]", PostNameLong, NoText, {580, "Post File Name (Including Path)"}},
    {"[INPUTFILE_NAME]", InputfileName, NoText, {581, "Input File Name"}},
    {"[INPUTFILE_NAME_LONG]", InputfileNameLong, NoText, {582, "Input File Name  (Including Path)"}},
    {"[QXPFILE_NAME]", QxpfileName, NoText, {583, "Quarrix PartFile Name"}},
    {"[QXPFILE_NAME_LONG]", QxpfileNameLong, NoText, {584, "Quarrix PartFile Name  (Including Path)"}},
    {"[MOP_NAME]", MopName, NoText, {585, "Mop Name"}},
    {"[ROTATION_AXIS]", RotationAxis, NoText, {586, "Rotation Axis"}},
    {"[ROTATION_MODE]", RotationMode, NoText, {587, "Rotation Mode"}},
    {"[ANGLE]", Angle, Real, {588, "Angle"}},
    {"[ABS_ANGLE]", AbsAngle, Real, {653, "Absolute value of angle"}},
    {"[ROTATION_DIR]", RotationDir, NoText, {589, "Rotation Direction"}},
    {"[ROTATION_FEEDVALUE]", RotationFeedvalue, Number, {590, "Rotation Feedrate"}},
    {"[CENTER_X]", CenterX, Number, {591, "Arc Center X Coordinate"}},
    {"[CENTER_Y]", CenterY, Number, {592, "Arc Center Y Coordinate"}},
    {"[CENTER_Z]", CenterZ, Number, {593, "Arc Center Z Coordinate"}},
    {"[ROTATION_AXIS_SECONDARY]", RotationAxisSecondary, NoText, {594, "Secondary Rotation Axis "}},
    {"[ANGLE_SECONDARY]", AngleSecondary, Real, {595, "Rotation Angle of Secondary Axis"}},
    {"[ABS_ANGLE_SECONDARY]", AbsAngleSecondary, Real, {654, "Absolute value of secondary angle"}},
    {"[ROTATION_DIR_SECONDARY]", RotationDirSecondary, NoText, {596, "Rotation Direction of Secondary Axis"}},
    {"[PARTNAME]", Partname, NoText, {600, "Part Name"}},
    {"[PARTNUM]", Partnum, Counter, {601, "Part Number"}},
    {"[ZFEEDRATE]", Zfeedrate, Number, {602, "Feedrate x Z Feedrate Scale Factor"}},
    {"[NEXT_NONMDL_L]", NextNonmdlL, Real, {603, "Radius value for the Polar Coordinates"}},
    {"[NEXT_NONMDL_E]", NextNonmdlE, Real, {604, "Angle value for the Polar Coordinates"}},
    {"[HELIX_RADIUS]", HelixRadius, Real, {605, "Helix Radius"}},
    {"[HELIX_LEAD]", HelixLead, Real, {606, "Helix Lead (Total Depth/Number of revolutions)"}},
    {"[HELIX_NUM_REV]", HelixNumRev, Real, {607, "Helix Number of Revolutions"}},
    {"[HELIX_TOTAL_DEPTH]", HelixTotalDepth, Real, {608, "Helix Total Depth"}},
    {"[HELIX_ANGLE]", HelixAngle, Real, {609, "Helix Angle"}},
    {"[SPIRAL_START_RADIUS]", SpiralStartRadius, Real, {610, "Spiral Start Radius"}},
    {"[SPIRAL_END_RADIUS]", SpiralEndRadius, Real, {611, "Spiral End Radius"}},
    {"[SPIRAL_LEAD]", SpiralLead, Real, {612, "Spiral Lead = (End Radius - Start Radius)/Number of revolutions"}},
    {"[SPIRAL_NUM_REV]", SpiralNumRev, Real, {613, "Spiral Number of Revolutions"}},
    {"[SPIRAL_TOTAL_LENGTH]", SpiralTotalLength, Real, {614, "Spiral Total Length = End Radius - Start Radius"}},
    {"[SPIRAL_ANGLE]", SpiralAngle, Real, {615, "Spiral Angle"}},
    {"[HELIX_CCW_ARC]",
     HelixCcwArc,
     CopyOf<&PostDefinition::HELIXSPIRAL_CClockwiseArcCodeHelix>,
     {616, "Helix CCW Arc Code"}},
    {"[HELIX_CW_ARC]",
     HelixCwArc,
     CopyOf<&PostDefinition::HELIXSPIRAL_ClockwiseArcCodeHelix>,
     {617, "Helix CW Arc Code"}},
    {"[SPIRAL_CCW_ARC]",
     SpiralCcwArc,
     CopyOf<&PostDefinition::HELIXSPIRAL_CClockwiseArcCodeSpiral>,
     {618, "Spiral CCW Arc Code"}},
    {"[SPIRAL_CW_ARC]",
     SpiralCwArc,
     CopyOf<&PostDefinition::HELIXSPIRAL_ClockwiseArcCodeSpiral>,
     {619, "Spiral CW Arc Code"}},
    {"[STOCK_MIN_X]", StockMinX, Number, {620, "Stock Minimum X Value"}},
    {"[STOCK_MIN_Y]", StockMinY, Number, {621, "Stock Minimum Y Value"}},
    {"[STOCK_MIN_Z]", StockMinZ, Number, {622, "Stock Minimum Z Value"}},
    {"[STOCK_MAX_X]", StockMaxX, Number, {623, "Stock Maximum X Value"}},
    {"[STOCK_MAX_Y]", StockMaxY, Number, {624, "Stock Maximum Y Value"}},
    {"[STOCK_MAX_Z]", StockMaxZ, Number, {625, "Stock Maximum Z Value"}},
    {"[STOCK_LENGTH_X]", StockLengthX, Number, {626, "Stock X Length"}},
    {"[STOCK_LENGTH_Y]", StockLengthY, Number, {627, "Stock Y Length"}},
    {"[STOCK_LENGTH_Z]", StockLengthZ, Number, {628, "Stock Z Length"}},
    {"[PLUNGE_FEED]", PlungeFeed, Number, {629, "Plunge FeedRate"}},
    {"[APPROACH_FEED]", ApproachFeed, Number, {630, "Approach FeedRate"}},
    {"[ENGAGE_FEED]", EngageFeed, Number, {631, "Engage FeedRate"}},
    {"[CUT_FEED]", CutFeed, Number, {632, "Cut FeedRate"}},
    {"[RETRACT_FEED]", RetractFeed, Number, {633, "Retract FeedRate"}},
    {"[DEPART_FEED]", DepartFeed, Number, {634, "Depart FeedRate"}},
    {"[RAPID_FEED]", RapidFeed, Number, {635, "Rapid FeedRate"}},
    {"[TOOL_CHG_PT_X]", ToolChgPtX, Number, {636, "Tool Change Point X Coordinate"}},
    {"[TOOL_CHG_PT_Y]", ToolChgPtY, Number, {637, "Tool Change Point Y Coordinate"}},
    {"[TOOL_CHG_PT_Z]", ToolChgPtZ, Number, {638, "Tool Change Point Z Coordinate"}},
    {"[THREAD_DEPTH]", ThreadDepth, Real, {639, "Thread Depth"}},
    {"[THREAD_FIRST_DEPTH]", ThreadFirstDepth, Real, {640, "Thread first cut depth"}},
    {"[THREAD_MIN_DEPTH]", ThreadMinDepth, Real, {641, "Thread minimum cut depth"}},
    {"[THREAD_MAJOR_DIA]", ThreadMajorDia, Real, {643, "Thread major diameter"}},
    {"[THREAD_MINOR_DIA]", ThreadMinorDia, Real, {642, "Thead minor diameter"}},
    {"[THREAD_ANGLE]", ThreadAngle, Real, {644, "Thread angle"}},
    {"[THREAD_PITCH]", ThreadPitch, Real, {645, "Thread Pitch"}},
    {"[THREAD_TAPER]", ThreadTaper, Real, {646, "Thread taper angle"}},
    {"[THREAD_LENGTH]", ThreadLength, Real, {647, "Thread length"}},
    {"[THREAD_FINISH_STOCK]", ThreadFinishStock, Real, {648, "Thread finish stock value"}},
    {"[THREAD_FINISH_NUMCUTS]", ThreadFinishNumcuts, Integer, {649, "Thread finish number of cuts"}},
    {"[THREAD_DIR]", ThreadDir, Integer, {650, "Thread direction"}},
    {"[THREAD_INFEED_TYPE]", ThreadInfeedType, Integer, {651, "Thread infeed type"}},
};

// Variables without brackets are the engine's memory; no macro can name them.
constexpr Entry kRunTimeVariables[] = {
    {"[CCW_ARC]", CcwArc, CopyOf<&PostDefinition::CIRCLE_CClockwiseArcCode>},
    {"[CW_ARC]", CwArc, CopyOf<&PostDefinition::CIRCLE_ClockwiseArcCode>},
    {"[COMP_OFF]", CompOff, NoText},
    {"[COMP_LEFT]", CompLeft, NoText},
    {"[COMP_RIGHT]", CompRight, NoText},
    {"[DATE]", Date, NoText},
    {"[TIME]", Time, NoText},
    {"[PROGRAM_NAME]", ProgramName, NoText},
    {"BEF_GCODE", BefGcode, NoText},
    {"BEF_URMODE", BefUrmode, NoText},
    {"COOLANT_MODE", CoolantMode, Integer},
    {"CYCL_TYPE", CyclType, Integer},
    {"NEXT_ABS_X", NextAbsX, Number},
    {"NEXT_ABS_Y", NextAbsY, Number},
    {"NEXT_ABS_Z", NextAbsZ, Number},
    {"[PREV_I]", PrevI, Real},
    {"[PREV_J]", PrevJ, Real},
    {"[PREV_K]", PrevK, RealOne},
    {"FLG_TLCHANGETIMES", FlgTlchangetimes, Integer},
    {"[CYCL_CODE]", CyclCode, NoText},
    {"[CLNT_CODE]", ClntCode, NoText},
    {"BEF_PMODE", BefPmode, NoText},
    {"TRANS_ERROR", TransError, Integer},
    {"TRANS_WARNING", TransWarning, Integer},
    {"CYCL_TLANGL", CyclTlangl, Real},
    {"CYCL_DIA", CyclDia, Real},
    {"SCALE_FOR_UNITS", ScaleForUnits, Real},
    {"PRE_LINE", PreLine, NoText},
};

// Serves both lists. The span brings the length of the array along, so a new row is picked up with
// no count to adjust.
void Register(std::span<const Entry> entries, const PostDefinition &definition, PostVariableTable &table,
              PostVariableSlots &slots) {
  // One variable is filled again for each row and may still carry something from the row before. A
  // setter has to write its value in full and can't count on a fresh variable.
  PostVariable working;
  for (const Entry &entry : entries) {
    // The value has to be set first, since Tab_Register is handed the working variable as it
    // stands. The other way round, each variable would be registered with the value of the row
    // before it.
    entry.setFirstValue(working, definition);
    // An enum class doesn't turn into an index by itself, hence the cast. The slot's number says
    // which of the places is meant for this variable, whatever the position of its row.
    Tab_Register(table, slots.places, entry.name, static_cast<int>(entry.slot), working);
  }
}

}  // namespace

// Call this first, and with a filled definition, which CopyOf, Number and DelimiterText read at
// once. Until PpgTab_AddRunTimeVariables has followed, the places of its variables, such as Date
// or PrevK, are null, and operator[] hands out that null without a test.
void PpgTabUtil_RegisterVariables(const PostDefinition &definition, PostVariableTable &table,
                                  PostVariableSlots &variableSlots) {
  // Sets all places to null, so that no pointer into an earlier table stays behind. Run-time
  // variables registered before this line would lose their places as well, which is why they come
  // second. The table itself isn't emptied here.
  variableSlots = {};
  Register(kCatalogue, definition, table, variableSlots);
}

// Adds to the places already filled and clears none. Macro lines can be compiled only after this
// call: SlotOf reads the name behind one place after another, and OwnCodeOf asks for the texts of
// CwArc and CcwArc, which are registered here.
void PpgTab_AddRunTimeVariables(const PostDefinition &definition, PostVariableTable &table,
                                PostVariableSlots &variableSlots) {
  // The rows of this list have no explanation, but Register doesn't look at that member, so both
  // lists can go through it.
  Register(kRunTimeVariables, definition, table, variableSlots);
}

// Needs neither a table nor a definition, as it searches the constant rows. The brackets count:
// "[FEEDRATE]" gives 516, "FEEDRATE" gives kUnknown. So does "[DATE]", since the run-time
// variables aren't searched.
PostExplanation PpgTabUtil_Explanation(std::string_view name) {
  // Case doesn't matter here, so "[Feedrate]" gives 516, too. The search goes from row to row and
  // stops at the first match; of two rows with one name, the later would never be shown.
  const auto found = std::ranges::find_if(kCatalogue, [&](const Entry &e) { return MStr_EqualNoCase(e.name, name); });
  // Without a match, find_if gives the end of the array, where there is no row to read; hence the
  // test before the explanation is taken.
  return found == std::end(kCatalogue) ? kUnknown : found->explanation;
}
