#include "cfiles/machining/GCode.h"

#include <array>
#include <climits>

#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/host/appsup.h"
#include "cfiles/base/host/remarks.h"
#include "cfiles/base/text/text.h"
#include "cfiles/base/util.h"
#include "cfiles/machining/GCodeWords.h"
#include "cfiles/toolpath/clsbuild.h"
#include "cfiles/toolpath/files/clsapt.h"
#include "cfiles/toolpath/files/clsprogram.h"

namespace {

// Half the chord may exceed R by this much: a half circle whose numbers were rounded.
constexpr double kRadiusSlack = 0.002;
// The end of an arc may miss its circle by this much.
constexpr double kMissInMillimetres = 0.1, kMissInInches = 0.004;

// The values are the G and M numbers.
enum class Motion { None = -1, Rapid = 0, Linear = 1, Clockwise = 2, CounterClockwise = 3 };
enum class Spindle { Clockwise = 3, CounterClockwise = 4, Off = 5 };

int WholePart(double number) { return static_cast<int>(std::clamp<double>(number, 0, INT_MAX)); }

bool IsArc(Motion motion) { return motion == Motion::Clockwise || motion == Motion::CounterClockwise; }

// What the numbers of a line are for. Of two on one line the later in this list counts.
enum class Purpose { Move, NoMove, MachinePlace, SetPosition, ShiftOrigin, Unsupported };

Purpose PurposeOf(int g) {
  if (g == 4 || g == 10 || g == 22) return Purpose::NoMove;
  if (g == 28 || g == 30 || g == 53 || g == 153) return Purpose::MachinePlace;
  if (g == 92) return Purpose::SetPosition;
  if (g == 52) return Purpose::ShiftOrigin;
  const bool cannedCycle = g == 73 || g == 74 || g == 76 || (g >= 79 && g <= 89 && g != 80);
  const bool macroCall = g == 65 || g == 66, otherCoordinates = g == 16 || g == 51;
  const bool otherFeed = g == 93 || g == 95, compensation = g == 41 || g == 42;
  const bool isUnsupported = cannedCycle || macroCall || otherCoordinates || otherFeed || compensation;
  return isUnsupported ? Purpose::Unsupported : Purpose::Move;
}

// Whether coordinates beside this G code mean what they seem to, or what PurposeOf says. Any other code could shift,
// bend or shape the move.
bool IsKnownBesideAPlace(double g) {
  struct Range {
    int first, last;
  };
  constexpr Range kWhole[] = {{0, 4},     {8, 10},    {15, 15},   {17, 23},   {28, 28},  {30, 30},
                              {40, 40},   {43, 44},   {49, 50},   {52, 62},   {64, 64},  {67, 67},
                              {69, 71},   {80, 80},   {90, 92},   {94, 94},   {96, 100}, {103, 103},
                              {153, 154}, {187, 187}, {500, 645}, {700, 700}, {710, 710}};
  constexpr double kOthers[] = {5.1, 43.4, 50.1, 54.1, 54.2, 54.4, 59.1, 59.2, 59.3, 61.1, 90.1, 91.1, 92.1};
  const bool isWhole = g == WholePart(g);
  return isWhole ? std::ranges::any_of(kWhole, [&](Range range) { return range.first <= g && g <= range.last; })
                 : std::ranges::count(kOthers, g) > 0;
}

// Whether the code chooses a work offset without an H word.
bool ChoosesWorkOffset(int g) {
  return (g >= 54 && g <= 59) || g == 110 || g == 111 || (g >= 114 && g <= 129) || g == 247 || (g >= 505 && g <= 599);
}

bool TakesLines(int g) { return g == 14 || (g >= 20 && g <= 29); }

// Three words, such as X, Y and Z, as far as a line gives them.
struct Triple {
  std::array<std::optional<double>, 3> words;

  bool Any() const { return words[0] || words[1] || words[2]; }
  Vec3 Or(const Vec3 &other) const {
    return {words[0].value_or(other.x), words[1].value_or(other.y), words[2].value_or(other.z)};
  }
};

// Finds the circle of the shorter arc from start to end, or of the longer one for a radius below 0.
Status CircleByRadius(const Vec3 &start, const Vec3 &end, double radius, ClsCircle &circle) {
  const double halfChord = Distance(start, end) / 2;
  if (halfChord <= kZeroTolerance || halfChord > std::abs(radius) + kRadiusSlack) return Status::Degenerate;
  circle.radius = std::max(std::abs(radius), halfChord);
  const double aside = std::copysign(std::sqrt(Square(circle.radius) - Square(halfChord)), radius);
  circle.centre = Midpoint(start, end) + UnitOrZero(Cross(circle.axis, end - start)) * aside;
  return Status::Ok;
}

// Which tool cuts. A T word only calls one, and M6 puts it in.
class Changer {
 public:
  void Call(int tool) { called = tool; }
  // Without a call since the last change nobody knows what the operator puts in.
  void Change(int number, std::string_view line) {
    loaded = std::exchange(called, std::nullopt).value_or(--unknown);
    lineNumber = number;
    text = line;
  }
  void Cut() { cutting = cutting.value_or(loaded); }
  bool HoldsOther() const { return cutting && *cutting != loaded; }  // than the one that has cut
  void TellRefused() const { cls_TellRefusedLine("G-code", lineNumber, text); }

 private:
  int lineNumber = 0;  // of the last change
  std::string text;
  int unknown = -1, loaded = unknown;
  std::optional<int> called, cutting;
};

// The state of a controller, which writes records in place of moving.
class Controller {
 public:
  Controller(const GCodeOptions &chosen, ClsToolpath &target) : options(chosen), toolpath(target) {}
  Status RunLine(std::string_view text);
  bool HasEnded() const { return ended; }
  Status End();

 private:
  // What holds for one line only.
  struct Line {
    std::string_view text;
    Triple target, centre;
    std::optional<double> radius, feed, speed, p, h, q, workOffset;
    Purpose purpose = Purpose::Move;
    std::optional<int> tool;
    bool namesNoPlace = false;    // its axes say where smoothing or mirroring ends, or what the blank is
    bool namesUnit = false;       // by a code that elsewhere drills rows of holes
    bool namesAngle = false;      // where the code is one for polar places
    bool endsLength = false;      // of the tool, so that Z is the height of the spindle
    bool returns = false;         // from a subprogram; beside a place it calls a cycle there
    bool endsPolar = false;       // by a code that elsewhere chooses a work offset, by H
    bool takesLines = false;      // where the code runs those that an N behind it names
    bool hasUnknownCode = false;  // that may make something else of a place
    bool namesMotion = false, namesArc = false, stopsSpindle = false, stops = false, changesTool = false;
    bool namesToolLength = false, callsLines = false;

    bool NamesPlace() const { return target.Any() || centre.Any() || radius; }
    // Some have a number of their own: G54.1 P2, G15 H2 and G247 Q339=2. The first of the latter is that of G54: what
    // the machine has chosen until a program does.
    std::pair<double, double> WorkOffset() const {
      const int code = WholePart(*workOffset);
      if ((code == 15 && h == 1) || (code == 247 && q == 1)) return {54, 0};
      return {*workOffset, (code == 54 ? p : code == 15 ? h : code == 247 ? q : std::nullopt).value_or(0)};
    }
  };

  void TakeWord(char letter, double number, Line &line);
  void SetMode(double g);
  void TakeG(double number, Line &line);
  void TakeM(int code, Line &line);
  Line ReadWords(std::string_view text);
  void ConvertLengths(Line &line) const;
  bool LeavesWorkOffset(const Line &line) const;
  bool IsUnclear(const Line &line, const GCodeWords &words) const;
  Status RunSpecial(const Line &line);
  void RiseToMachinePlace(const Line &line);
  void LiftEarlierMoves(double height);
  void NoteHeight(const Line &line);
  void NotePitch(const Vec3 &start, const Line &line);
  Status RunMove(const Line &line);
  void NoteModalWords(const Line &line);
  void WriteSpindle();
  void WriteFeed();
  Status Move(const Vec3 &start);
  bool EndsOn(const ClsCircle &circle) const;
  Status ArcFrom(Vec3 start, ClsCircle &circle) const;

  const GCodeOptions &options;
  ClsToolpath &toolpath;

  int lineNumber = 0;
  bool ended = false;
  ClsProgramStops stops;
  std::optional<std::pair<int, std::string>> pitched;  // the first line with an arc of several turns
  Changer changer;
  std::pair<double, double> workOffset{54, 0};
  Vec3 position;
  bool heightIsKnown = false;
  std::optional<double> highest;  // of the moves so far
  LengthUnit partUnit = options.metric ? LengthUnit::Millimetre : LengthUnit::Inch, programUnit = partUnit;
  bool incremental = false;
  Motion motion = Motion::None;
  int planeAxis = 2;  // the one that is normal to arcs

  ArcCentreMode centreMode = options.centreMode;
  Vec3 centreWords;
  double radius = 0;
  bool centreIsNew = false;         // given since the last arc; it then wins over a radius
  std::optional<bool> arcByCentre;  // else by radius; none before the first word of either kind

  Spindle spindle = Spindle::Off;
  int speed = 0;
  bool spindleChanged = false;

  std::optional<double> feed;
  bool feedChanged = false, atRapid = false;
};

void Controller::SetMode(double g) {
  if (g == 0 || g == 1 || g == 2 || g == 3) motion = static_cast<Motion>(g);
  if (g == 17 || g == 18 || g == 19) planeAxis = 19 - WholePart(g);
  if (g == 20 || g == 70 || g == 700) programUnit = LengthUnit::Inch;
  if (g == 21 || g == 71 || g == 710) programUnit = LengthUnit::Millimetre;
  if (g == 90 || g == 91) incremental = g == 91;
  if (g != 90.1 && g != 91.1) return;
  centreMode = g == 90.1 ? ArcCentreMode::Absolute : ArcCentreMode::FromStart;
  centreWords = {};
}

void Controller::TakeG(double number, Line &line) {
  SetMode(number);
  const int code = WholePart(number);
  const bool namesBlank = code == 31 && motion == Motion::None;  // later it is the way of a probe
  line.namesMotion |= code <= 3;
  line.namesArc |= number == 2 || number == 3;
  line.namesUnit |= number == 70 || number == 71;
  line.namesNoPlace |= namesBlank || number == 5.1 || number == 50.1 || number == 100;
  line.endsLength |= code == 49;
  line.hasUnknownCode |= !namesBlank && !IsKnownBesideAPlace(number);
  line.takesLines |= TakesLines(code);
  line.endsPolar |= code == 15;
  line.namesToolLength |= code == 43 || code == 44;
  if (ChoosesWorkOffset(code)) line.workOffset = number;
  if (code == 154) line.workOffset = 54.1;
  line.purpose = std::max(line.purpose, PurposeOf(code));
}

void Controller::TakeM(int code, Line &line) {
  if (code == 90 || code == 91) incremental = code == 91;
  if (code == 2 || code == 30) ended = true;
  if (code == 97 || code == 98 || code == 198) line.purpose = Purpose::Unsupported;
  line.returns |= code == 99;
  line.stops |= code == 0 || code == 1;
  line.changesTool |= code == 6;
  if (code < 3 || code > 5) return;
  spindle = static_cast<Spindle>(code);
  spindleChanged = true;
  line.stopsSpindle = spindle == Spindle::Off;
}

void Controller::TakeWord(char letter, double number, Line &line) {
  if (letter >= 'X') line.target.words[letter - 'X'] = number;
  if (letter >= 'I' && letter <= 'K') line.centre.words[letter - 'I'] = number;
  if ((letter <= 'C' || (letter >= 'U' && letter <= 'W')) && number != 0) line.purpose = Purpose::Unsupported;
  line.namesAngle |= letter == 'H';
  line.endsLength |= letter == 'H' && number == 0;
  line.callsLines |= letter == 'N' && line.takesLines;
  if (letter == 'H') line.h = number;
  if (letter == 'P') line.p = number;
  if (letter == 'Q') line.q = number;
  if (letter == 'R') line.radius = number;
  if (letter == 'F') line.feed = number;
  if (letter == 'S') line.speed = number;
  if (letter == 'T') line.tool = WholePart(number);
  if (letter == 'G' && number >= 0) TakeG(number, line);
  if (letter == 'M') TakeM(WholePart(number), line);
}

void Controller::ConvertLengths(Line &line) const {
  if (programUnit == partUnit) return;
  auto &[x, y, z] = line.target.words;
  auto &[i, j, k] = line.centre.words;
  for (std::optional<double> *word : {&x, &y, &z, &i, &j, &k, &line.radius, &line.feed}) {
    if (*word) *word = util_ConvertLength(programUnit, **word, partUnit);
  }
}

void Controller::NoteModalWords(const Line &line) {
  if (line.feed) feed = line.feed;
  if (line.speed) speed = WholePart(*line.speed);
  feedChanged |= line.feed.has_value();
  spindleChanged |= line.speed && !line.stopsSpindle;
  centreWords = line.centre.Or(centreWords);
  centreIsNew |= line.centre.Any();
  radius = line.radius.value_or(radius);
  if (line.radius || line.centre.Any()) arcByCentre = centreIsNew;
}

// Writes the spindle's sense and speed. While the spindle stands still, the record says nothing yet.
void Controller::WriteSpindle() {
  const char *unit = options.speedsInRpm ? "RPM" : "RPS", *sense = spindle == Spindle::Clockwise ? "CLW" : "CCLW";
  cls_AddKeyword("SPINDL", spindle == Spindle::Off ? "" : text_Format("%s,%d,%s", unit, speed, sense), toolpath);
  spindleChanged = false;
}

// RAPID holds until the next feed, so a cut must end it even when the program has no new F.
void Controller::WriteFeed() {
  const bool endsRapid = atRapid && motion != Motion::Rapid;
  if (feed && (feedChanged || endsRapid)) {
    cls_AddFeedrate(*feed, cls_FeedUnitWord(options.metric), toolpath);
  } else if (endsRapid) {
    cls_AddMotionType(MotionCode::Cut, toolpath);
  }
  feedChanged = atRapid = false;
}

bool Controller::EndsOn(const ClsCircle &circle) const {
  const double allowed = programUnit == LengthUnit::Inch ? kMissInInches : kMissInMillimetres;
  const double miss = std::abs(Distance(position, circle.centre) - circle.radius);
  return miss <= util_ConvertLength(programUnit, allowed, partUnit) + kPointTolerance;
}

Status Controller::ArcFrom(Vec3 start, ClsCircle &circle) const {
  if (!arcByCentre) return Status::Degenerate;
  const Vec3 byMode[] = {centreWords, centreWords + start, centreWords - start};
  circle.centre = byMode[static_cast<int>(centreMode)];
  circle.centre[planeAxis] = start[planeAxis] = position[planeAxis];
  circle.axis[planeAxis] = motion == Motion::Clockwise ? -1 : 1;
  circle.radius = Distance(start, circle.centre);
  if (!*arcByCentre) QX_TRY(CircleByRadius(start, position, radius, circle));
  return circle.radius > kZeroTolerance && IsFinite(circle.centre) && EndsOn(circle) ? Status::Ok : Status::Degenerate;
}

Status Controller::Move(const Vec3 &start) {
  if (motion == Motion::None) return Status::Ok;
  if (motion != Motion::Rapid) {
    if (changer.HoldsOther()) return Status::Unsupported;
    changer.Cut();
  }
  if (motion == Motion::Rapid) {
    cls_AddRapid(toolpath);
    atRapid = true;
  } else if (motion != Motion::Linear) {
    ClsCircle circle;
    QX_TRY(ArcFrom(start, circle));
    if (!bslist_GetLast(toolpath.records)->IsPosition()) cls_AddGoto(start, toolpath);
    cls_AddCircle(circle, toolpath);
    centreIsNew = false;
    if (centreMode == ArcCentreMode::FromStart) centreWords = {};
  }
  cls_AddGoto(position, toolpath);
  highest = std::max(position.z, highest.value_or(position.z));
  return Status::Ok;
}

bool Controller::LeavesWorkOffset(const Line &line) const {
  return highest && line.workOffset && line.WorkOffset() != workOffset;
}

// Whether the line may mean something else than the reader would take it for.
bool Controller::IsUnclear(const Line &line, const GCodeWords &words) const {
  const bool isArc = line.namesArc || (IsArc(motion) && line.target.Any());
  const bool drillsRow = line.namesUnit && (line.centre.words[0] || line.centre.words[1]) && !isArc;
  const bool callsCycle = line.returns && line.target.Any();
  const bool callsLines = line.callsLines && !line.NamesPlace();
  const bool movesAfterAll = line.namesNoPlace && ((line.tool && line.target.Any()) || line.centre.Any());
  const bool hasUnknownCode = line.hasUnknownCode && (line.NamesPlace() || line.namesAngle);
  const bool hasUnknownWord = words.HasUnknownWord() && (line.NamesPlace() || line.namesMotion);
  return drillsRow || callsCycle || callsLines || movesAfterAll || hasUnknownCode || hasUnknownWord;
}

Controller::Line Controller::ReadWords(std::string_view text) {
  Line line{.text = text};
  GCodeWords words(text, options.commentCharacter);
  while (const std::optional<GCodeWord> word = words.Next()) TakeWord(word->letter, word->number, line);
  if (line.endsPolar && line.h && !line.namesToolLength && !line.workOffset) line.workOffset = 15;
  if (words.NamesMachinePlace()) line.purpose = std::max(line.purpose, Purpose::MachinePlace);
  if (words.NeedsEvaluation() || LeavesWorkOffset(line) || IsUnclear(line, words)) line.purpose = Purpose::Unsupported;
  if (line.namesNoPlace) line.target = line.centre = {};
  line.changesTool |= line.namesNoPlace && line.tool;
  ConvertLengths(line);
  return line;
}

// Raises the tool as high as it has been, for a line that sends it to a place of the machine: the program may count on
// this to leave the cut. A line without axes means all of them.
void Controller::RiseToMachinePlace(const Line &line) {
  NoteModalWords(line);
  const bool movesZ = line.target.words[2] || !line.target.Any();
  if (!movesZ || !highest || position.z >= *highest) return;
  position.z = *highest;
  cls_AddRapid(toolpath);
  cls_AddGoto(position, toolpath);
  atRapid = true;
}

Status Controller::RunSpecial(const Line &line) {
  if (line.purpose == Purpose::MachinePlace) RiseToMachinePlace(line);
  if (line.purpose == Purpose::SetPosition && !highest) position = line.target.Or(position);
  heightIsKnown |= line.purpose == Purpose::SetPosition && line.target.words[2];
  const bool shifts = (line.purpose == Purpose::SetPosition && line.target.Or(position) != position) ||
                      (line.purpose == Purpose::ShiftOrigin && line.target.Or({}) != Vec3{});
  return shifts || line.purpose == Purpose::Unsupported ? Status::Unsupported : Status::Ok;
}

// Lifts all moves so far to the first height that the program names. If the program begins with G0 X Y, the tool's
// height isn't known until then; 0 would be in the material.
void Controller::LiftEarlierMoves(double height) {
  for (ClsRecord &record : toolpath.records) {
    if (record.IsPosition()) record.position().z += height - position.z;
    if (record.HasCircle()) record.circle().centre.z += height - position.z;
  }
  highest = position.z = height;
}

// Lifts the earlier moves when the program names its first height. An incremental height doesn't lift them, nor does an
// upright arc, which has its shape from the height at which it starts.
void Controller::NoteHeight(const Line &line) {
  const std::optional<double> &z = line.target.words[2];
  if (!z || std::exchange(heightIsKnown, true)) return;
  if (highest && !incremental && !(IsArc(motion) && planeAxis != 2)) LiftEarlierMoves(*z);
}

// Notes the first arc of several turns. Its pitch is less than its way along the axis. But an absolute centre looks the
// same, so the line is refused only at the end, if until then all centres fit as ways from their starts.
void Controller::NotePitch(const Vec3 &start, const Line &line) {
  constexpr double kRounding = 0.99;
  const double pitch = std::abs(line.centre.words[planeAxis].value_or(0));
  const double way = std::abs(position[planeAxis] - start[planeAxis]);
  const bool turnsOften = centreMode == ArcCentreMode::FromStart && pitch > 0 && pitch < kRounding * way;
  if (turnsOften && !pitched) pitched.emplace(lineNumber, line.text);
}

Status Controller::End() {
  if (pitched) {
    cls_TellRefusedLine("G-code", pitched->first, pitched->second);
    return Status::Unsupported;
  }
  stops.Tell();
  return Status::Ok;
}

Status Controller::RunMove(const Line &line) {
  NoteModalWords(line);
  const bool fullCircle = line.namesArc && line.centre.Any();  // needs no end point
  if (!line.target.Any() && !fullCircle) return Status::Ok;
  NoteHeight(line);
  const Vec3 start = position;
  position = incremental ? start + line.target.Or({}) : line.target.Or(start);
  const bool liftsSpindle = line.endsLength && line.target.words[2] && motion == Motion::Rapid;
  if (liftsSpindle) position.z = std::max(position.z, highest.value_or(position.z));
  if (IsArc(motion) && line.p) return Status::Unsupported;
  if (IsArc(motion)) NotePitch(start, line);
  if (spindleChanged) WriteSpindle();
  WriteFeed();
  return Move(start);
}

Status Controller::RunLine(std::string_view text) {
  ++lineNumber;
  const Line line = ReadWords(text);
  if (line.stopsSpindle) {
    cls_AddKeyword("SPINDL", "OFF", toolpath);
    spindleChanged = false;
  }
  if (line.workOffset) workOffset = line.WorkOffset();
  if (line.stops) stops.Note(lineNumber, text);
  if (line.tool) changer.Call(*line.tool);
  if (line.changesTool) changer.Change(lineNumber, text);
  const Status status = line.purpose == Purpose::Move ? RunMove(line) : RunSpecial(line);
  if (status != Status::Ok && line.purpose == Purpose::Move && changer.HoldsOther()) {
    changer.TellRefused();
  } else if (status != Status::Ok) {
    cls_TellRefusedLine("G-code", lineNumber, text);
  } else if (line.purpose != Purpose::Move) {
    appsup_LogWrite(text_Format("G-code line %d is not followed: ", lineNumber) + text_Cp1252ToUtf8(text));
  }
  return status;
}

}  // namespace

namespace {

// What one reading of a program comes to, and what it says.
struct Reading {
  Status status{};
  int lines = 0;  // as far as it got
  Owned<ClsToolpath> toolpath;
  std::vector<Remark> remarks;
};

Status ReadLines(InputFile &file, const GCodeOptions &options, Reading &reading) {
  cls_CreateToolpath(options.metric, options.name, options.toolText, options.tool, options.msys, reading.toolpath);
  Controller controller(options, *reading.toolpath);
  for (std::string_view line; !file.AtEnd() && !controller.HasEnded(); ++reading.lines) {
    QX_TRY(file.ReadLine(line));
    QX_TRY(controller.RunLine(line));
  }
  return controller.End();
}

Reading ReadAll(InputFile &file, const GCodeOptions &options) {
  RemarkCollector heard;
  Reading reading;
  reading.status = ReadLines(file, options, reading);
  reading.remarks = std::move(heard.remarks);
  return reading;
}

Status HandOver(Reading reading, Owned<ClsToolpath> &toolpath) {
  for (const Remark &remark : reading.remarks) remarks_Add(remark.text);
  if (reading.status == Status::Ok) toolpath = std::move(reading.toolpath);
  return reading.status;
}

}  // namespace

Status GCode_Read(InputFile &file, const GCodeOptions &options, Owned<ClsToolpath> &toolpath) {
  return HandOver(ReadAll(file, options), toolpath);
}

Status GCode_ReadFile(const std::string &path, const GCodeOptions &options, Owned<ClsToolpath> &toolpath) {
  InputFile file;
  return file.Open(path) == Status::Ok ? GCode_Read(file, options, toolpath) : Status::UnreadableProgram;
}

// Tries arc centres that count from the start of the arc, and then absolute ones. If neither reading comes to the end,
// the one that got farther shows where the program is at fault.
Status GCode_ReadForeignFile(const std::string &path, GCodeOptions options, Owned<ClsToolpath> &toolpath) {
  InputFile file;
  if (file.Open(path) != Status::Ok) return Status::UnreadableProgram;
  options.centreMode = ArcCentreMode::FromStart;
  Reading reading = ReadAll(file, options);
  if (reading.status == Status::Degenerate) {
    appsup_LogWrite("The G-code is read again, with absolute centres");
    options.centreMode = ArcCentreMode::Absolute;
    QX_TRY(file.Seek(0));
    if (Reading second = ReadAll(file, options); second.lines >= reading.lines) reading = std::move(second);
  }
  return HandOver(std::move(reading), toolpath);
}
