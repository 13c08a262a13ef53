#include "cfiles/machining/GCode.h"

#include <array>
#include <climits>

#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/host/appsup.h"
#include "cfiles/base/text/text.h"
#include "cfiles/base/util.h"
#include "cfiles/machining/GCodeWords.h"
#include "cfiles/toolpath/clsbuild.h"
#include "cfiles/toolpath/files/clsapt.h"
#include "cfiles/toolpath/files/clsprogram.h"

namespace {

// By so much half the chord may exceed R: a half circle whose numbers were rounded.
constexpr double kRadiusSlack = 0.002;
// By so much an arc's end may miss its circle.
constexpr double kMissInMillimetres = 0.1, kMissInInches = 0.004;

// By their G and M numbers.
enum class Motion { None = -1, Rapid = 0, Linear = 1, Clockwise = 2, CounterClockwise = 3 };
enum class Spindle { Clockwise = 3, CounterClockwise = 4, Off = 5 };

bool IsArc(Motion motion) { return motion == Motion::Clockwise || motion == Motion::CounterClockwise; }

// What the numbers of a line are for. Of two on one line the later in this list counts.
enum class Purpose { Move, NoMove, MachinePlace, SetPosition, ShiftOrigin, Unsupported };

Purpose PurposeOf(int g) {
  if (g == 4 || g == 10) return Purpose::NoMove;
  if (g == 28 || g == 30 || g == 53 || g == 153) return Purpose::MachinePlace;
  if (g == 92) return Purpose::SetPosition;
  if (g == 52) return Purpose::ShiftOrigin;
  const bool cannedCycle = g == 73 || g == 74 || g == 76 || (g >= 81 && g <= 89);
  const bool macroCall = g == 65 || g == 66, otherCoordinates = g == 16 || g == 51 || g == 68;
  const bool otherFeed = g == 93 || g == 95, compensation = g == 41 || g == 42;
  const bool isUnsupported = cannedCycle || macroCall || otherCoordinates || otherFeed || compensation;
  return isUnsupported ? Purpose::Unsupported : Purpose::Move;
}

// Three words, such as X, Y and Z, as far as a line gives them.
struct Triple {
  std::array<std::optional<double>, 3> words;

  bool Any() const { return words[0] || words[1] || words[2]; }
  Vec3 Or(const Vec3 &other) const {
    return {words[0].value_or(other.x), words[1].value_or(other.y), words[2].value_or(other.z)};
  }
};

int WholePart(double number) { return static_cast<int>(std::clamp<double>(number, 0, INT_MAX)); }

// Of the shorter arc from start to end, or of the longer for a radius below 0.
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
  void TellOfStops() const { stops.Tell(); }

 private:
  // What holds for one line only.
  struct Line {
    Triple target, centre;
    std::optional<double> radius, feed, speed, p, workOffset;
    Purpose purpose = Purpose::Move;
    std::optional<int> tool;
    int pattern = 0;            // a code that with some words cuts a circle or a row of holes, or mirrors what follows
    bool namesNoPlace = false;  // its axes say where smoothing or mirroring ends
    bool namesArc = false, stopsSpindle = false, stops = false, changesTool = false;

    // G54.1 has a number of its own.
    std::pair<double, double> WorkOffset() const {
      return {*workOffset, WholePart(*workOffset) == 54 ? p.value_or(0) : 0};
    }
  };

  void TakeWord(char letter, double number, Line &line);
  void TakeG(double number, Line &line);
  void TakeM(int code, Line &line);
  Line ReadWords(std::string_view text);
  void ConvertLengths(Line &line) const;
  bool LeavesWorkOffset(const Line &line) const;
  bool UsesPattern(const Line &line) const;
  Status RunSpecial(const Line &line);
  void RiseToMachinePlace(const Line &line);
  void LiftEarlierMoves(double height);
  void NoteHeight(const Line &line);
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
  Changer changer;
  std::pair<double, double> workOffset{54, 0};
  Vec3 position;
  bool heightIsKnown = false;
  std::optional<double> highest;  // of the moves so far
  LengthUnit partUnit = options.metric ? LengthUnit::Millimetre : LengthUnit::Inch, programUnit = partUnit;
  bool incremental = false;
  Motion motion = Motion::None;
  int planeAxis = 2;  // the one that is normal to arcs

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

void Controller::TakeG(double number, Line &line) {
  const int code = WholePart(number);
  if (code <= 3) motion = static_cast<Motion>(code);
  if (code == 2 || code == 3) line.namesArc = true;
  if (code >= 17 && code <= 19) planeAxis = 19 - code;
  if (code == 20 || code == 21) programUnit = code == 20 ? LengthUnit::Inch : LengthUnit::Millimetre;
  if (code >= 54 && code <= 59) line.workOffset = number;
  line.purpose = std::max(line.purpose, PurposeOf(code));
  line.namesNoPlace |= number == 5.1 || number == 50.1 || number == 100;
  if (number == code && (code == 12 || code == 13 || (code >= 70 && code <= 72) || code == 101)) line.pattern = code;
  if (number == 90 || number == 91) incremental = number == 91;  // 90.1 and 91.1 are other matters
}

void Controller::TakeM(int code, Line &line) {
  if (code == 90 || code == 91) incremental = code == 91;
  if (code == 2 || code == 30) ended = true;
  if (code == 97 || code == 98) line.purpose = Purpose::Unsupported;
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
  if (letter <= 'C' && number != 0) line.purpose = Purpose::Unsupported;
  if (letter == 'P') line.p = number;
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

// A speed for a spindle that stands still says nothing yet.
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
  circle.centre = byMode[static_cast<int>(options.centreMode)];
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
    if (options.centreMode == ArcCentreMode::FromStart) centreWords = {};
  }
  cls_AddGoto(position, toolpath);
  highest = std::max(position.z, highest.value_or(position.z));
  return Status::Ok;
}

bool Controller::LeavesWorkOffset(const Line &line) const {
  return highest && line.workOffset && line.WorkOffset() != workOffset;
}

// On other machines G70 and G71 are the units, beside which an arc may stand.
bool Controller::UsesPattern(const Line &line) const {
  const auto &[i, j, k] = line.centre.words;
  if (line.pattern == 101) return line.target.Any();
  if (line.pattern == 12 || line.pattern == 13) return i.has_value();
  const bool isArc = line.namesArc || (IsArc(motion) && line.target.Any());
  return line.pattern != 0 && (i || j) && !isArc;
}

Controller::Line Controller::ReadWords(std::string_view text) {
  Line line;
  GCodeWords words(text, options.commentCharacter);
  while (const std::optional<GCodeWord> word = words.Next()) TakeWord(word->letter, word->number, line);
  if (line.namesNoPlace) line.target = line.centre = {};
  if (words.NamesMachinePlace()) line.purpose = std::max(line.purpose, Purpose::MachinePlace);
  if (words.NeedsEvaluation() || LeavesWorkOffset(line) || UsesPattern(line)) line.purpose = Purpose::Unsupported;
  ConvertLengths(line);
  return line;
}

// A program may count on it to leave the cut. A line without axes means all of them.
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

// A program that begins with G0 X Y leaves the tool at a height that it does not tell; 0 would be in the material.
void Controller::LiftEarlierMoves(double height) {
  for (ClsRecord &record : toolpath.records) {
    if (record.IsPosition()) record.position().z += height - position.z;
    if (record.HasCircle()) record.circle().centre.z += height - position.z;
  }
  highest = position.z = height;
}

// An upright arc has its shape from the height at which it starts.
void Controller::NoteHeight(const Line &line) {
  const std::optional<double> &z = line.target.words[2];
  if (!z || std::exchange(heightIsKnown, true)) return;
  if (highest && !incremental && !(IsArc(motion) && planeAxis != 2)) LiftEarlierMoves(*z);
}

Status Controller::RunMove(const Line &line) {
  NoteModalWords(line);
  const bool fullCircle = line.namesArc && line.centre.Any();  // needs no end point
  if (!line.target.Any() && !fullCircle) return Status::Ok;
  if (IsArc(motion) && line.p) return Status::Unsupported;  // a number of turns

  NoteHeight(line);
  const Vec3 start = position;
  position = incremental ? start + line.target.Or({}) : line.target.Or(start);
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

Status GCode_Read(InputFile &file, const GCodeOptions &options, Owned<ClsToolpath> &toolpath) {
  Owned<ClsToolpath> read;
  cls_CreateToolpath(options.metric, options.name, options.toolText, options.tool, options.msys, read);
  Controller controller(options, *read);
  for (std::string_view line; !file.AtEnd() && !controller.HasEnded();) {
    QX_TRY(file.ReadLine(line));
    QX_TRY(controller.RunLine(line));
  }
  controller.TellOfStops();
  toolpath = std::move(read);
  return Status::Ok;
}

Status GCode_ReadFile(const std::string &path, const GCodeOptions &options, Owned<ClsToolpath> &toolpath) {
  InputFile file;
  return file.Open(path) == Status::Ok ? GCode_Read(file, options, toolpath) : Status::UnreadableProgram;
}

Status GCode_ReadForeignFile(const std::string &path, GCodeOptions options, Owned<ClsToolpath> &toolpath) {
  options.centreMode = ArcCentreMode::FromStart;
  if (const Status status = GCode_ReadFile(path, options, toolpath); status != Status::Degenerate) return status;
  appsup_LogWrite("The G-code is read again, with absolute centres");
  options.centreMode = ArcCentreMode::Absolute;
  return GCode_ReadFile(path, options, toolpath);
}
