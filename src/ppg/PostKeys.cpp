/*
 * Describes the layout of a post definition as constant tables: sections, and within each the keys
 * with the PostDefinition member, default and width that belong to them. Code that handles a
 * definition can walk ppg_Sections, or find a section by name and then a key within it. The key
 * name is made from the member name by the macros, so the two can't drift apart. Keys that need a
 * condition, or whose name differs from their member, are written out in full.
 */
#include "ppg/PostKeys.h"

#include <algorithm>

namespace {

// After the name: the default, or {} for none, and what else the kind of key has.
#define QX_KEY(kind, section, name, ...)                                      \
  PostKey {                                                                   \
#name, Post##kind##Key { &PostDefinition::section##_##name, __VA_ARGS__ } \
  }
// A block key names only its member and has no place for a default. As in QX_KEY, `#name` turns
// the member's name into the key's text, so renaming a member of PostDefinition also renames its
// key.
#define QX_BLOCK(section, name)                               \
  PostKey {                                                   \
#name, PostBlockKey { &PostDefinition::section##_##name } \
  }

// Serves both as the default of XYZLeadingZerosNumOfDigit and as the value HasOwnPadding compares
// with; the two must agree, or an untouched definition would count as changed.
constexpr int kPaddedDigits = 3;

// One condition for both padding keys, so they are treated as a pair. The defaults 0 and 3 give
// false; 0 and 4 give true for both, although the first still has its default.
bool HasOwnPadding(const PostDefinition &definition) {
  return definition.GENERAL_XYZShowLeadingZeros != 0 || definition.GENERAL_XYZLeadingZerosNumOfDigit != kPaddedDigits;
}

// False for every definition. The keys that carry it stay in the table, so ppg_FindKey still finds
// them.
bool OnlyInOldFiles(const PostDefinition &) { return false; }

// The {} holds the place of the default, so that the 3 reaches the member after it.
constexpr PostKey kInformation[] = {
    QX_KEY(Real, INFORMATION, Version, {}, 3),
    QX_KEY(Real, INFORMATION, MacroVersion, {}, 3),
};

// The last two entries are spelled out because QX_KEY has no place for a condition. Their digits
// are set apart from LeadingZerosNumOfDigit, which has its own 3: changing kPaddedDigits leaves
// that one alone. Registers and other single signs are given PostWidth::Character, while codes
// such as "G90" keep the default width.
constexpr PostKey kGeneral[] = {
    QX_KEY(Text, GENERAL, Extension, "NC", PostWidth::Extension),
    QX_KEY(Text, GENERAL, StartReadingChar, "%", PostWidth::Character),
    QX_KEY(Text, GENERAL, StopReadingChar, "%", PostWidth::Character),
    QX_KEY(Int, GENERAL, UseSequencNo, 1),
    QX_KEY(Text, GENERAL, PrefixLetter, "N", PostWidth::Character),
    QX_KEY(Int, GENERAL, Increment, 1),
    QX_KEY(Int, GENERAL, SequenceStartNo, 1),
    QX_KEY(Int, GENERAL, ShowLeadingZeros, 1),
    QX_KEY(Int, GENERAL, LeadingZerosNumOfDigit, 3),
    QX_KEY(Int, GENERAL, Mode, kAbsoluteMode),
    QX_KEY(Text, GENERAL, AbsCode, "G90"),
    QX_KEY(Text, GENERAL, IncCode, "G91"),
    QX_KEY(Text, GENERAL, AbsCenterCode, "G92"),
    QX_KEY(Int, GENERAL, Units, 0),
    QX_KEY(Text, GENERAL, InchCode, "G20"),
    QX_KEY(Text, GENERAL, MetricCode, "G21"),
    QX_KEY(Int, GENERAL, ModalGCode, 1),
    QX_KEY(Int, GENERAL, ModalXYZ, 1),
    QX_KEY(Int, GENERAL, ModalFeedrate, 1),
    QX_KEY(Int, GENERAL, ModalSpindle, 1),
    QX_KEY(Int, GENERAL, Delimiter, kSpaceDelimiter),
    QX_KEY(Text, GENERAL, UserDefinedDelimiter, "", PostWidth::Character),
    QX_KEY(Text, GENERAL, EndBlockCharacter, "", PostWidth::Character),
    QX_KEY(Int, GENERAL, OutputPlusSign, 0),
    QX_KEY(Int, GENERAL, CommentOutput, 0),
    QX_KEY(Text, GENERAL, CommentStartChar, "("),
    QX_KEY(Text, GENERAL, CommentEndChar, ")"),
    QX_KEY(Int, GENERAL, CommentSequenceMode, 0),
    QX_KEY(Text, GENERAL, XRegister, "X", PostWidth::Character),
    QX_KEY(Text, GENERAL, YRegister, "Y", PostWidth::Character),
    QX_KEY(Text, GENERAL, ZRegister, "Z", PostWidth::Character),
    {"XYZShowLeadingZeros", PostIntKey{&PostDefinition::GENERAL_XYZShowLeadingZeros, 0}, HasOwnPadding},
    {"XYZLeadingZerosNumOfDigit", PostIntKey{&PostDefinition::GENERAL_XYZLeadingZerosNumOfDigit, kPaddedDigits},
     HasOwnPadding},
};

// LinearBlock is a text key of format width, but RapidBlock is a block key: the default rapid
// format has two lines, the linear one a single line. Order is what DefaultLinearBlock and
// DefaultArcBlock pass on to set the order of the axis words. ShowMotionTrailingZeros has no
// default, unlike the number of decimal places beside it.
constexpr PostKey kMotion[] = {
    QX_KEY(Text, MOTION, BlockPrefix, ""),
    QX_KEY(Text, MOTION, LinearMotionCode, "G01"),
    QX_KEY(Text, MOTION, RapidMotionCode, "G00"),
    QX_KEY(Text, MOTION, BlockPostfix, ""),
    QX_KEY(Int, MOTION, Order, 0),
    QX_KEY(Int, MOTION, RapidFormat, 1),
    QX_KEY(Real, MOTION, ScaleFactorX, 1),
    QX_KEY(Real, MOTION, ScaleFactorY, 1),
    QX_KEY(Real, MOTION, ScaleFactorZ, 1),
    QX_KEY(Int, MOTION, NumOfDecimalPlaces, 6),
    QX_KEY(Text, MOTION, LinearBlock, "", PostWidth::Format),
    QX_KEY(Int, MOTION, ShowMotionTrailingZeros, {}),
    QX_BLOCK(MOTION, RapidBlock),
};

// Each plane has a code and a block of its own. Format decides which words DefaultArcBlock adds:
// its default, kCenterAndRadius, gives both the centre and "[NEXT_R]". With the three default
// plane codes PlaneCodeChoices gives "{G17/G18/G19}", in the order XY, ZX, YZ and not in the order
// of the keys here.
constexpr PostKey kCircle[] = {
    QX_KEY(Text, CIRCLE, ClockwiseArcCode, "G02"),
    QX_KEY(Text, CIRCLE, CClockwiseArcCode, "G03"),
    QX_KEY(Text, CIRCLE, XYPlaneCode, "G17"),
    QX_KEY(Text, CIRCLE, YZPlaneCode, "G19"),
    QX_KEY(Text, CIRCLE, ZXPlaneCode, "G18"),
    QX_BLOCK(CIRCLE, BlockXY),
    QX_BLOCK(CIRCLE, BlockZX),
    QX_BLOCK(CIRCLE, BlockYZ),
    QX_KEY(Int, CIRCLE, ArcCenterCoordinate, kCenterAbsolute),
    QX_KEY(Int, CIRCLE, Modal, 0),
    QX_KEY(Int, CIRCLE, Format, kCenterAndRadius),
    QX_KEY(Int, CIRCLE, SignedRadius, 0),
    QX_KEY(Int, CIRCLE, SwitchPlanes, 0),
    QX_KEY(Int, CIRCLE, LimitArcs, 0),
    QX_KEY(Real, CIRCLE, LimitAngle, 180),
    QX_KEY(Text, CIRCLE, IRegister, "I"),
    QX_KEY(Text, CIRCLE, JRegister, "J"),
    QX_KEY(Text, CIRCLE, KRegister, "K"),
    QX_KEY(Text, CIRCLE, RRegister, "R"),
};

// Helix and spiral have separate codes and separate blocks for each plane. None of these keys has
// a default, so the arc codes of the CIRCLE section are not repeated here.
constexpr PostKey kHelixSpiral[] = {
    QX_KEY(Text, HELIXSPIRAL, ClockwiseArcCodeHelix, {}),
    QX_KEY(Text, HELIXSPIRAL, CClockwiseArcCodeHelix, {}),
    QX_KEY(Text, HELIXSPIRAL, ClockwiseArcCodeSpiral, {}),
    QX_KEY(Text, HELIXSPIRAL, CClockwiseArcCodeSpiral, {}),
    QX_BLOCK(HELIXSPIRAL, BlockXYHelix),
    QX_BLOCK(HELIXSPIRAL, BlockZXHelix),
    QX_BLOCK(HELIXSPIRAL, BlockYZHelix),
    QX_BLOCK(HELIXSPIRAL, BlockXYSpiral),
    QX_BLOCK(HELIXSPIRAL, BlockZXSpiral),
    QX_BLOCK(HELIXSPIRAL, BlockYZSpiral),
};

constexpr PostKey kGeneralMotion[] = {
    QX_KEY(Text, GENERALMOTION, ClockwiseRotation, "-"),
    QX_KEY(Text, GENERALMOTION, CClockwiseRotation, ""),
    QX_KEY(Text, GENERALMOTION, Aaxis, "A"),
    QX_KEY(Text, GENERALMOTION, Baxis, "B"),
    QX_KEY(Text, GENERALMOTION, Caxis, "C"),
    QX_KEY(Real, GENERALMOTION, ScaleFactor, 57.295779513082, 12),
    QX_KEY(Int, GENERALMOTION, ShowTrailingZeros, 1),
    QX_KEY(Int, GENERALMOTION, NumOfDecimalPlaces, 1),
    QX_KEY(Int, GENERALMOTION, RestrictToPositiveAngles, {}),
    QX_BLOCK(GENERALMOTION, LinearBlock),
    QX_BLOCK(GENERALMOTION, RapidBlock),
    {"TableCode", PostBlockKey{&PostDefinition::GENERALMOTION_LinearBlock}, OnlyInOldFiles},
    {"HeadCode", PostBlockKey{&PostDefinition::GENERALMOTION_LinearBlock}, OnlyInOldFiles},
    {"FeedValueScaleFactor", PostRealKey{&PostDefinition::FEEDRATE_FeedScaleFactor}, OnlyInOldFiles},
    {"ShowFeedTrailingZeros", PostIntKey{&PostDefinition::FEEDRATE_FeedShowTrailingZeros}, OnlyInOldFiles},
    {"FeedValNumOfDecimalPlaces", PostIntKey{&PostDefinition::FEEDRATE_FeedNumOfDecimalPlaces}, OnlyInOldFiles},
};

// The default Block has a literal S, while the spindle page's default format uses [SPINDLE_CODE];
// a changed Code therefore shows only in a format that holds the placeholder. BlockPrefix and
// BlockPostfix are stored apart from Block and enter it when a default format is built.
constexpr PostKey kSpindle[] = {
    QX_KEY(Text, SPINDLE, BlockPrefix, ""),
    QX_KEY(Text, SPINDLE, Code, "S"),
    QX_KEY(Text, SPINDLE, BlockPostfix, ""),
    QX_KEY(Text, SPINDLE, ClockwiseRotationCode, "M03"),
    QX_KEY(Text, SPINDLE, CClockwiseRotationCode, "M04"),
    QX_KEY(Text, SPINDLE, OffCode, "M05"),
    QX_KEY(Real, SPINDLE, HighValue, 10000),
    QX_KEY(Real, SPINDLE, LowValue, 100),
    QX_KEY(Real, SPINDLE, ScaleFactor, 1),
    QX_KEY(Int, SPINDLE, NumOfDecimalPlaces, 2),
    QX_KEY(Text, SPINDLE, Block, "S[SPINDLE_SPD][SPINDLE_ARC]", PostWidth::Format),
    QX_KEY(Int, SPINDLE, ShowSpindleTrailingZeros, {}),
    QX_KEY(Text, SPINDLE, ConstantSurfaceSpeed, ""),
    QX_KEY(Text, SPINDLE, ConstantRotationSpeed, ""),
};

// The keys that begin with Feed belong to the angular feed rate on the feed page and are the
// current home of the values that GENERALMOTION also accepts under older names. Both scale factors
// and ZScaleFactor start at 1, which leaves a number as it is. The trailing zeros flags have no
// default.
constexpr PostKey kFeedrate[] = {
    QX_KEY(Text, FEEDRATE, BlockPrefix, ""),
    QX_KEY(Text, FEEDRATE, Code, "F"),
    QX_KEY(Text, FEEDRATE, BlockPostfix, ""),
    QX_KEY(Real, FEEDRATE, HighValue, 10000),
    QX_KEY(Real, FEEDRATE, LowValue, 100),
    QX_KEY(Real, FEEDRATE, ScaleFactor, 1),
    QX_KEY(Int, FEEDRATE, NumOfDecimalPlaces, 2),
    QX_KEY(Text, FEEDRATE, Block, "F[FEEDRATE]", PostWidth::Format),
    QX_KEY(Int, FEEDRATE, OutputPlace, 1),
    QX_KEY(Int, FEEDRATE, ShowTrailingZeros, {}),
    QX_KEY(Real, FEEDRATE, FeedScaleFactor, 1),
    QX_KEY(Int, FEEDRATE, FeedShowTrailingZeros, {}),
    QX_KEY(Int, FEEDRATE, FeedNumOfDecimalPlaces, 2),
    QX_KEY(Real, FEEDRATE, ZScaleFactor, 1),
    QX_KEY(Text, FEEDRATE, UnitsPerRevolution, ""),
    QX_KEY(Text, FEEDRATE, UnitsPerMinute, ""),
    QX_KEY(Text, FEEDRATE, InverseTime, ""),
};

// Defaults need not be unique: CoolantOn and CoolantTap both start as M51, so a code can't be
// traced back to one key.
constexpr PostKey kMiscellaneous[] = {
    QX_KEY(Text, MISCELLANEOUS, CoolantOff, "M09"),        QX_KEY(Text, MISCELLANEOUS, CoolantOn, "M51"),
    QX_KEY(Text, MISCELLANEOUS, CoolantMist, "M07"),       QX_KEY(Text, MISCELLANEOUS, CoolantFlood, "M08"),
    QX_KEY(Text, MISCELLANEOUS, CoolantThru, "M50"),       QX_KEY(Text, MISCELLANEOUS, CoolantTap, "M51"),
    QX_KEY(Text, MISCELLANEOUS, CompensationOff, "G40"),   QX_KEY(Text, MISCELLANEOUS, CompensationLeft, "G41"),
    QX_KEY(Text, MISCELLANEOUS, CompensationRight, "G42"), QX_KEY(Text, MISCELLANEOUS, CompensationLength, "G43"),
};

// Its only key has the same name as the one in the END section, so a key is identified by section
// and name together.
constexpr PostKey kStartup[] = {
    QX_BLOCK(STARTUP, ProgramCode),
};

// The macros are block keys and can have several lines. The register is held to the width of one
// character.
constexpr PostKey kToolChange[] = {
    QX_KEY(Text, TOOLCHANGE, AdjustRegister, "H", PostWidth::Character),
    QX_BLOCK(TOOLCHANGE, FirstMacro),
    QX_BLOCK(TOOLCHANGE, Macro),
    QX_BLOCK(TOOLCHANGE, CutComLeft),
    QX_BLOCK(TOOLCHANGE, CutComRight),
    QX_BLOCK(TOOLCHANGE, CutComOff),
    QX_KEY(Int, TOOLCHANGE, Use2DigitFormat, 0),
};

// A cycle has two keys: a text key for its code word and, further down, a block key for its macro.
// The names of a pair don't always match, as with BoreNoDragDwellOrient and BoreNoDragDOCode; the
// table of cycle kinds joins them. Spellings such as TapCCWode are also the key's text, so
// correcting the member's name would make files with the old key unreadable under the new one.
// Several cycles share a default, G82 for DrillDwell and CounterSink for example, so the code word
// doesn't identify the cycle.
constexpr PostKey kCycles[] = {
    QX_KEY(Text, CYCLES, DrillDwell, "G82"),
    QX_KEY(Text, CYCLES, DrillNoDwell, "G81"),
    QX_KEY(Text, CYCLES, Deep, "G83"),
    QX_KEY(Text, CYCLES, BreakChip, "G83"),
    QX_KEY(Text, CYCLES, CounterSink, "G82"),
    QX_KEY(Text, CYCLES, TapClockwise, "G84"),
    QX_KEY(Text, CYCLES, TapCClockwise, "G84"),
    QX_KEY(Text, CYCLES, BoreDragDwell, "G89"),
    QX_KEY(Text, CYCLES, BoreDragNoDwell, "G85"),
    QX_KEY(Text, CYCLES, BoreNoDragDwellOrient, "G76"),
    QX_KEY(Text, CYCLES, BoreNoDragDwellNoOrient, "G86"),
    QX_KEY(Text, CYCLES, BoreNoDragNoDwellOrient, "G76"),
    QX_KEY(Text, CYCLES, BoreNoDragNoDwellNoOrient, "G86"),
    QX_KEY(Text, CYCLES, BoreManualDwell, "G87"),
    QX_KEY(Text, CYCLES, BoreManualNoDwell, "G87"),
    QX_KEY(Text, CYCLES, BoreReverseDwell, "G86"),
    QX_KEY(Text, CYCLES, BoreReverseNoDwell, "G86"),
    QX_KEY(Text, CYCLES, CycleOff, "G80"),
    QX_KEY(Text, CYCLES, RigidTapClockwise, "T00"),
    QX_KEY(Text, CYCLES, RigidTapCClockwise, "T01"),
    QX_KEY(Text, CYCLES, UDDrill01, ""),
    QX_KEY(Text, CYCLES, UDDrill02, ""),
    QX_KEY(Text, CYCLES, UDTap01, ""),
    QX_KEY(Text, CYCLES, UDTap02, ""),
    QX_KEY(Text, CYCLES, UDBore01, ""),
    QX_KEY(Text, CYCLES, UDBore02, ""),
    QX_KEY(Text, CYCLES, UDRBore01, ""),
    QX_KEY(Text, CYCLES, UDRBore02, ""),
    QX_KEY(Text, CYCLES, TurnCycleThreadAutomatic, ""),
    QX_KEY(Text, CYCLES, TurnCycleThreadBoxCycle, ""),
    QX_KEY(Text, CYCLES, TurnCycleThreadSingleBlock, ""),
    QX_KEY(Real, CYCLES, ScaleFactor, 1),
    QX_KEY(Int, CYCLES, Optimize, 0),
    QX_KEY(Text, CYCLES, FeedrateRegister, "F", PostWidth::Character),
    QX_KEY(Text, CYCLES, IncRegister, "Q", PostWidth::Character),
    QX_KEY(Text, CYCLES, DwellRegister, "P", PostWidth::Character),
    QX_KEY(Text, CYCLES, ClearRegister, "R", PostWidth::Character),
    QX_KEY(Text, CYCLES, OrientRegister, "Q", PostWidth::Character),
    QX_BLOCK(CYCLES, DrillDwellCode),
    QX_BLOCK(CYCLES, DrillNoDwellCode),
    QX_BLOCK(CYCLES, DeepCode),
    QX_BLOCK(CYCLES, BreakChipCode),
    QX_BLOCK(CYCLES, TapCWCode),
    QX_BLOCK(CYCLES, CounterSinkCode),
    QX_BLOCK(CYCLES, TapCCWode),
    QX_BLOCK(CYCLES, BoreDragDwellCode),
    QX_BLOCK(CYCLES, BoreDragNoDwellCode),
    QX_BLOCK(CYCLES, BoreNoDragDOCode),
    QX_BLOCK(CYCLES, BoreNoDragDNOCode),
    QX_BLOCK(CYCLES, BoreNoDragNDOCode),
    QX_BLOCK(CYCLES, BoreNoDragNDNOCode),
    QX_BLOCK(CYCLES, BoreManualDwellCode),
    QX_BLOCK(CYCLES, BoreManualNoDwellCode),
    QX_BLOCK(CYCLES, BoreReverseDwellCode),
    QX_BLOCK(CYCLES, BoreReverseNoDwellCode),
    QX_BLOCK(CYCLES, RigidTapClockwiseCode),
    QX_BLOCK(CYCLES, RigidTapCClockwiseCode),
    QX_BLOCK(CYCLES, UDDrill01Code),
    QX_BLOCK(CYCLES, UDDrill02Code),
    QX_BLOCK(CYCLES, UDTap01Code),
    QX_BLOCK(CYCLES, UDTap02Code),
    QX_BLOCK(CYCLES, UDBore01Code),
    QX_BLOCK(CYCLES, UDBore02Code),
    QX_BLOCK(CYCLES, UDRBore01Code),
    QX_BLOCK(CYCLES, UDRBore02Code),
    QX_BLOCK(CYCLES, TurnCycleThreadAutomaticCode),
    QX_BLOCK(CYCLES, TurnCycleThreadBoxCycleCode),
    QX_BLOCK(CYCLES, TurnCycleThreadSingleBlockCode),
    QX_BLOCK(CYCLES, CycleOffCode),
};

constexpr PostKey kEnd[] = {
    QX_BLOCK(END, ProgramCode),
};

// Each row gives the name used for lookup, the title, the keys and, for three sections, how their
// blocks end; the others take the default of PostSection. Title and name must both be given, since
// one doesn't follow from the other: GENERALMOTION has the title "4AXIS MOTION DEFINITION
// SECTION". The key tables must be declared above this one, as the rows refer to them.
constexpr PostSection kSections[] = {
    {"INFORMATION", "INFORMATION SECTION", kInformation},
    {"GENERAL", "GENERAL DEFINITION SECTION", kGeneral},
    {"MOTION", "MOTION DEFINITION SECTION", kMotion},
    {"CIRCLE", "CIRCLE DEFINITION SECTION", kCircle, PostBlockEnd::IsMarker},
    {"HELIXSPIRAL", "HELIXSPIRAL DEFINITION SECTION", kHelixSpiral, PostBlockEnd::IsMarker},
    {"GENERALMOTION", "4AXIS MOTION DEFINITION SECTION", kGeneralMotion},
    {"SPINDLE", "SPINDLE DEFINITION SECTION", kSpindle},
    {"FEEDRATE", "FEEDRATE DEFINITION SECTION", kFeedrate},
    {"MISCELLANEOUS", "MISCELLANEOUS DEFINITION SECTION", kMiscellaneous},
    {"STARTUP", "STARTUP DEFINITION SECTION", kStartup},
    {"TOOLCHANGE", "TOOLCHANGE DEFINITION SECTION", kToolChange},
    {"CYCLES", "CYCLES DEFINITION SECTION", kCycles, PostBlockEnd::IsMarker},
    {"END", "END DEFINITION SECTION", kEnd},
};

// Works for sections and keys alike, as both have a `name`. The comparison is exact, including
// case, and the first match wins. The pointer leads into the static tables, so the caller neither
// frees it nor needs to copy the entry.
template <class Entry>
const Entry *FindNamed(std::span<const Entry> entries, std::string_view name) {
  const auto found = std::ranges::find(entries, name, &Entry::name);
  // The end of the span must not be dereferenced, so an unknown name becomes null before the
  // address is taken.
  return found == entries.end() ? nullptr : &*found;
}

}  // namespace

// The outer span and the key spans in its rows refer to static tables and stay valid for the whole
// run.
std::span<const PostSection> ppg_Sections() { return kSections; }

const PostSection *ppg_FindSection(std::string_view name) {
  // TOOLAXIS is a second name for GENERALMOTION. It is replaced before the search, so it needs no
  // row and the section doesn't appear twice when all sections are walked.
  return FindNamed(ppg_Sections(), name == "TOOLAXIS" ? "GENERALMOTION" : name);
}

// Looks only in the given section: "ProgramCode" leads to a different member in STARTUP than in
// END. The condition of a key is not examined, so "TableCode" is found although OnlyInOldFiles is
// false. An unknown name gives null.
const PostKey *ppg_FindKey(const PostSection &section, std::string_view name) { return FindNamed(section.keys, name); }
