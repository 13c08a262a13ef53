/*
 * Gathers what surrounds the toolpath of an operation (feeds, rotary axes, coolant, tool) into a
 * settings object, then hands that and the toolpath to a record writer. The APT path writes name,
 * comment, frame and feeds straight to the file, while lines that belong among the records travel
 * as finished text in AptSettings. TurnToFrame both writes a line and fills in settings, so it has
 * to run before cls_WriteAptRecords. The desktop mill path uses the same feeds and the same
 * primary axis, and passes the caller's DesktopMillState through.
 */
#include "cfiles/machining/clsop.h"

#include <algorithm>
#include <cstdlib>

#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/text/MStr.h"
#include "cfiles/base/text/text.h"
#include "cfiles/toolpath/files/clsapt.h"
#include "cfiles/toolpath/tools/Tool.h"

namespace {

// Characters of comment text in one PPRINT record, without the word itself.
constexpr std::size_t kCommentWidth = 64;

// The feeds with which an operation is written. Older part files lack some of them, and with a feed of 0 the machine
// would all but stand still, so each missing feed is replaced by a similar one.
// - Engage: no faster than the cut. Who types only the cut feed leaves the engage feed of another material behind.
// - Approach and departure: the last stretch before a cut and the first one after it. Material may stand there, so the
//   approach is no faster than the engage, and the departure no faster than the cut.
// - Plunge: for the air, so it may be faster than the cut, except in plunge roughing, which cuts with it.
std::optional<ClsFeeds> FeedsOf(const MopRecord &operation) {
  // An operation without feeds is no error here: cls_WriteAptOperation has already refused it if
  // its toolpath needs them.
  if (!operation.feeds) return std::nullopt;
  const MopFeedsSpeeds &block = *operation.feeds;
  const auto given = [](double feed, double otherwise) { return feed > 0 ? feed : otherwise; };
  // The cut feed is the substitute as well as the limit. With cut 200, engage 0 and approach 300,
  // the engage becomes 200 and the approach min(300, 200) = 200.
  const double engage = std::min(given(block.engageFeed, block.cutFeed), block.cutFeed);
  // Not limited by the cut, as the tool is then leaving the material. The departure starts from
  // this value but is limited: retract 500, cut 200 and no departure feed give a departure of 200.
  const double retract = given(block.retractFeed, block.cutFeed);
  const double plunge = given(block.plungeFeed, engage);
  // With plunge 800 and cut 200, plunge roughing gets 200 and any other operation keeps 800.
  return ClsFeeds{.spindleSpeed = block.spindleSpeed,
                  .plunge = cls_CutsByPlunging(operation) ? std::min(plunge, block.cutFeed) : plunge,
                  .approach = std::min(given(block.approachFeed, engage), engage),
                  .engage = engage,
                  .cut = block.cutFeed,
                  .retract = retract,
                  .depart = std::min(given(block.departureFeed, retract), block.cutFeed),
                  .transfer = given(block.transferFeed, block.cutFeed),
                  .transferAtRapid = block.transferAtRapid != 0};
}

// An unset variable means 100, the full cut feed. Text from which text_TakeInt gets no number
// gives 0, which cls_SlowsZTranslations treats as no slowing.
double ZTranslationPercent() {
  const char *setting = std::getenv("QRX_ZTRANS_FFACTOR");
  std::string_view digits = setting ? setting : "100";
  return text_TakeInt(digits).value_or(0);
}

// For text that is stored in AptSettings and doesn't pass through WriteLine, so it has to carry
// its own line end.
std::string Line(std::string text) { return text.append(kLineEnd); }

// The primary rotary axis. Its centre counts from the zero of the toolpath, as all positions do.
ClsRotaryLine PrimaryLine(const MachineRecord &machine, const ClsToolpath &toolpath) {
  return {ToLocal(toolpath.msys, machine.primaryCentre), machine.primaryAxis};
}

// Returns the lines as one text, because their place is behind a record that cls_WriteAptRecords
// has yet to write.
std::string MachineLines(const MachineRecord &machine, const ClsToolpath &toolpath) {
  const auto rotary = [](const Vec3 &centre, const Vec3 &axis) {
    return Line(cls_AptPoints("ROTCTR", {centre})) + Line(cls_AptPoints("ROTAXS", {axis}));
  };
  // The number of the enumerator goes into the program, so renumbering MachineKind would change
  // the output.
  std::string lines = Line(text_Format("MACHINE/%d", static_cast<int>(machine.kind))) +
                      Line(cls_AptPoints("TLCHPT", {machine.toolChangePoint}));
  const ClsRotaryLine primary = PrimaryLine(machine, toolpath);
  if (machine.kind == MachineKind::FourAxis) lines += rotary(primary.centre, primary.direction);
  if (machine.kind == MachineKind::FiveAxis) lines += rotary(machine.secondaryCentre, machine.secondaryAxis);
  return lines;
}

// No tool, and a coolant value without a case of its own, both give NONE, so the COOLNT line is
// never left without a word.
std::string CoolantWord(const ToolEntry *tool) {
  switch (tool ? Tool_Record(*tool).coolant : Coolant::None) {
    case Coolant::Flood: return "FLOOD";
    case Coolant::Mist: return "MIST";
    case Coolant::Through: return "THROUGH";
    default: return "NONE";
  }
}

// Splits the comment at its line breaks first, then at the width: a line of 150 characters becomes
// records of 64, 64 and 22. An empty comment writes nothing.
void WriteComment(std::string_view comment, OutputFile &file) {
  while (!comment.empty()) {
    std::string_view line = MStr_TakeField('\n', comment);
    while (line.ends_with('\r')) line.remove_suffix(1);
    // The test stands at the end so that a blank line inside the comment still gives one empty
    // PPRINT record. A line of exactly 128 characters gives two records and no empty third.
    do {
      file.WriteLine("PPRINT/" + cls_AptOneLine(line.substr(0, kCommentWidth)));
      line.remove_prefix(std::min(kCommentWidth, line.size()));
    } while (!line.empty());
  }
}

void WriteFeedSettings(const ClsFeeds &feeds, bool metric, OutputFile &file) {
  using enum FeedClass;
  for (const FeedClass feedClass : {Plunge, Approach, Engage, Cut, Retract, Depart, Transfer}) {
    std::string line = "FEDSET/";
    line.append(cls_FeedClassName(feedClass)).append("," + text_Fixed(cls_FeedOfClass(feeds, feedClass)) + ",");
    file.WriteLine(line.append(cls_FeedUnitWord(metric)));
  }
}

void WriteToolComment(const CuttingTool &tool, OutputFile &file) {
  // D is the diameter, so a radius of 5 is written as 10, while R is the corner radius as it is
  // stored.
  file.WriteLine(text_Format("PPRINT/MCUTOOL T%d D%f R%f F%f L%f", tool.toolNumber, 2 * tool.radius, tool.cornerRadius,
                             tool.fluteLength, tool.totalLength));
}

// The origin counts as well as the axes: a frame that is only shifted isn't the world's, and so
// gets a ROT5AXIS line, too.
bool IsWorldFrame(const CoordFrame &frame) {
  const auto same = [](const Vec3 &a, const Vec3 &b) { return bs_PointsEqualTol(a, b, kPointTolerance); };
  return same(frame.origin, {}) && same(frame.axes.x, kAxisX) && same(frame.axes.y, kAxisY) &&
         same(frame.axes.z, kAxisZ);
}

RotarySolution SolutionFor(const Matrix3 &axes, const MachineRecord &machine) {
  RotarySolution solution;
  const bool hasRotaryAxes = machine.kind == MachineKind::FourAxis || machine.kind == MachineKind::FiveAxis;
  // The solver's result is used only with Ok. Otherwise a fresh solution with the letters A and B
  // takes its place, so that TurnToFrame can write its line for a machine without rotary axes as
  // well.
  if (hasRotaryAxes && machine_SolveRotaryAngles(axes, machine, solution) == Status::Ok) return solution;
  return {.primaryLetter = RotaryLetter::A, .secondaryLetter = RotaryLetter::B};
}

std::string AxisText(RotaryLetter letter, const ClsRotaryAngle &angle) {
  // The cast relies on RotaryLetter and ClsTableAxis numbering their letters alike.
  return std::string(cls_AptAxisWord(static_cast<ClsTableAxis>(letter))) + cls_AptAngle(angle);
}

// Tells the post how the rotary axes turn for the frame, and the record writer what follows from that.
void TurnToFrame(const MopRecord &operation, MachineRecord &machine, AptSettings &settings, OutputFile &file) {
  const RotarySolution solution = SolutionFor(operation.toolpath->msys.axes, machine);
  // Which of the solutions is taken, and which way each axis turns, depends on where the axes
  // stand now. The current angles may therefore be reset only after both calls.
  const RotaryAngles target = machine_PickRotarySolution(machine.current, solution);
  const RotaryDirections ways = machine_RotaryDirections(machine.current, target);
  const ClsRotaryAngle first{target.primary * kDegreesPerRadian, ways.primary == RotaryDirection::Clockwise};
  const ClsRotaryAngle second{target.secondary * kDegreesPerRadian, ways.secondary == RotaryDirection::Clockwise};
  file.WriteLine("ROT5AXIS/" + AxisText(solution.primaryLetter, first) + "," +
                 AxisText(solution.secondaryLetter, second));
  machine.current = {};

  // Angles for the first GOTO are set only when at least one axis really turns; the comparison
  // allows for rounding.
  if (!bs_IsEqual(target.primary, 0) || !bs_IsEqual(target.secondary, 0)) settings.firstGotoAngles = {first, second};
  if (machine.kind == MachineKind::FiveAxis && !machine.keepRotatedCoordinates) {
    // The distance from the pivot to the tool's tip: a gage length of 100 and a tool of 80 give
    // 180. Without a tool the gage length alone counts.
    settings.pivotLength = machine.gageLength + (operation.tool ? Tool_Record(*operation.tool).totalLength : 0);
  }
}

}  // namespace

bool cls_HasLeftHandTool(const MopRecord &operation) {
  return operation.tool && Tool_Record(*operation.tool).direction == SpindleDirection::CounterClockwise;
}

// Such an operation removes material on its way down, which is why FeedsOf limits its plunge feed
// to the cut feed.
bool cls_CutsByPlunging(const MopRecord &operation) {
  return operation.type == MopType::PlungeRoughing || operation.type == MopType::PlungeReRoughing;
}

Status cls_WriteAptOperation(const AptOperationOptions &options, const MopRecord &operation, MachineRecord &machine,
                             OutputFile &file) {
  if (operation.type == MopType::SetMcs) return file.status();
  const ClsToolpath *toolpath = operation.toolpath.get();
  // This check has to precede the first WriteLine, so that a refused operation leaves no
  // half-written text in the file.
  if (toolpath && !operation.feeds && cls_NeedsFeeds(*toolpath)) return Status::NullReference;

  file.WriteLine("MOPNM/" + cls_AptOneLine(operation.name));
  WriteComment(operation.comment, file);
  // An operation without a toolpath still leaves its name and comment in the program, and that
  // counts as success.
  if (!toolpath) return file.status();

  AptSettings settings{.metric = options.metric,
                       .feeds = FeedsOf(operation),
                       .leftHandTool = cls_HasLeftHandTool(operation),
                       .zTranslationPercent = ZTranslationPercent(),
                       .helixRecords = (options.optionBits & kAptHelixRecords) != 0,
                       .spiralRecords = (options.optionBits & kAptSpiralRecords) != 0,
                       .toolChanged = options.toolChanged,
                       .coolantSwitched = options.coolantSwitched,
                       .linesAfterMode = MachineLines(machine, *toolpath),
                       .linesAfterToolChange = Line("COOLNT/" + CoolantWord(operation.tool)),
                       .ending = options.ending};
  file.WriteLine(cls_AptFrame(toolpath->msys));
  // Runs after the settings are built, because it adds the first angles and the pivot length to
  // them.
  if (!IsWorldFrame(toolpath->msys)) TurnToFrame(operation, machine, settings, file);
  if (settings.feeds) WriteFeedSettings(*settings.feeds, options.metric, file);
  if (options.withToolComment && operation.tool) WriteToolComment(Tool_Record(*operation.tool), file);
  if (settings.feeds && cls_StartsWithoutSpeed(*toolpath)) {
    file.WriteLine("FEDRAT/" + std::string(cls_FeedUnitWord(options.metric)) + "," + text_Fixed(settings.feeds->cut));
  }
  return cls_WriteAptRecords(settings, *toolpath, file);
}

Status cls_WriteMachineOperation(bool toolChange, const MopRecord &operation, std::vector<ClsRecord> lastMoves,
                                 double stepsPerUnit, DesktopMillState &state, const MachineRecord *machine,
                                 OutputFile &file) {
  if (!operation.toolpath) return file.status();
  if (operation.feeds) QX_TRY(cls_WriteMillSpindle(operation.feeds->spindleSpeed, state, file));
  // A table rotation ends here, after the spindle command: it gets no tool change, and `lastMoves`
  // are not written.
  if (operation.type == MopType::RotateTable) return cls_WriteTableRotation(*operation.toolpath, stepsPerUnit, file);
  if (toolChange && operation.tool) file.WriteLine(text_Format("J%d;", Tool_Record(*operation.tool).toolNumber));

  DesktopMillSettings settings{
      .stepsPerUnit = stepsPerUnit, .feeds = FeedsOf(operation), .lastMoves = std::move(lastMoves)};
  if (machine) settings.fourthAxis = PrimaryLine(*machine, *operation.toolpath);
  return cls_WriteMillRecords(settings, *operation.toolpath, state, file);
}

std::optional<ClsRotaryLine> cls_LevelAxis(const MopRecord &operation, const MachineRecord &machine) {
  if (!mop_IsFourthAxis(operation) || !operation.toolpath) return std::nullopt;
  // The toolpath is needed for its frame, in whose coordinates the axis has to be given.
  return PrimaryLine(machine, *operation.toolpath);
}

bool cls_SlowsZTranslations() {
  // Both bounds are excluded: 50 gives true, while 100, the default, and 0, the result of
  // unreadable text, give false.
  const double percent = ZTranslationPercent();
  return percent > 0 && percent < 100;
}
