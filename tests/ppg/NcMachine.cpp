/*
 * Turns two kinds of program text into the same list of motions, so that they can be compared.
 * Machine reads NC blocks: Block splits a line into words, which change the modal state at once or
 * wait in words, and then the block as a whole moves, drills or goes to the reference point. A
 * block that breaks one of the machine's rules throws with its own text. ClProgram lets its
 * statements gather state, and each GOTO writes out one motion from it. Motion::PointAt gives
 * points on the curves of either.
 */
#include "ppg/NcMachine.h"

#include <algorithm>
#include <cctype>
#include <cmath>
#include <map>
#include <sstream>
#include <stdexcept>
#include <utility>

namespace {

// NaN survives addition, so an incremental move from an unknown place stays unknown, and the
// IsFinite checks in Move and Arc find it.
const Vec3 kUnknown{NAN, NAN, NAN};

void Require(bool holds, const std::string &what) {
  if (!holds) throw std::runtime_error(what);
}

// Cuts each piece at a carriage return, so both kinds of line ending work. An empty text gives no
// pieces, and a separator at the very end adds none.
std::vector<std::string> Pieces(const std::string &text, char separator) {
  std::vector<std::string> pieces;
  std::istringstream stream(text);
  for (std::string piece; std::getline(stream, piece, separator);) pieces.push_back(piece.substr(0, piece.find('\r')));
  return pieces;
}

Vec3 Across(const Vec3 &v, const Vec3 &axis) { return v - axis * Dot(v, axis); }

// A whole turn where the ends meet.
double Sweep(const Motion &curve, double meeting) {
  const Vec3 a = Across(curve.start - curve.centre, curve.axis), b = Across(curve.end - curve.centre, curve.axis);
  const double angle = std::atan2(Dot(Cross(a, b), curve.axis), Dot(a, b));
  // atan2 gives -pi to pi, so minus a quarter turn becomes three quarters. Ends that meet would
  // give about 0 instead of a whole turn, hence the test for them comes first.
  return Distance(a, b) <= meeting ? kTwoPi : angle < 0 ? angle + kTwoPi : angle;
}

class Machine {
 public:
  explicit Machine(const MachineOptions &chosen) : options(chosen), at(chosen.startsAtZero ? Vec3{} : kUnknown) {}

  std::vector<Motion> Run(const std::string &nc) {
    for (const std::string &line : Pieces(nc, '\n')) Block(line);
    Require(ended, "the program has no end");
    return motions;
  }

 private:
  void Block(std::string line) {
    block = line;
    if (line == "%" || line.starts_with('(')) return;
    // Looks at the whole block, notes in brackets included, before the comma becomes the point
    // that std::stod reads.
    Check(line.find(options.decimalComma || options.countsMicrons ? '.' : ',') == line.npos, "a wrong decimal sign");
    std::ranges::replace(line, ',', '.');
    Check(!ended, "after the end");
    words.clear();
    special = 0;
    while (line.find('(') != line.npos) line.erase(line.find('('), line.find(')') + 1 - line.find('('));
    for (std::size_t place = 0; (place = line.find_first_not_of(" \t;", place)) != line.npos;) {
      const char letter = static_cast<char>(std::toupper(line[place++]));
      const std::size_t end = std::min(line.find_first_not_of("+-.0123456789", place), line.size());
      Check(end > place && std::string("GMNOTHDSFXYZAIJKRQP").find(letter) != line.npos, "a bad word");
      // Each word takes effect as it is read, so the order within a block counts: T5 M6 loads tool
      // 5, M6 T5 the tool chosen before.
      Word(letter, line.substr(place, end - place));
      place = end;
    }
    if (special) return special < 30 ? Reference() : AwaitHand();
    if (options.callsHoles && motion > 3 && motion != kNoMotion) return DefineOrCall();
    Check(!Has('H') || Has('Z'), "a tool length without a height");
    if (Has('X') || Has('Y') || Has('Z') || Has('A') || Has('I') || Has('J') || Has('K') || Has('R')) Move();
  }

  // With callsHoles a cycle code only stores its words, and G79 runs the stored cycle at X and Y.
  // The motion code is cleared after either, so the next move has to name its own.
  void DefineOrCall() {
    constexpr int kCall = 79;
    if (motion != kCall) {
      holeWords = words;
      defined = motion;
    } else {
      motion = defined;
      Check(Has('X') && Has('Y'), "a call without a place");
      Move();
    }
    motion = kNoMotion;
  }

  void Word(char letter, const std::string &number) {
    std::size_t used = 0;
    double value = std::stod(number, &used);
    // stod stops at a second point or sign: of 1.2.3 it uses 3 characters out of 5, and the word
    // fails.
    Check(used == number.size(), "a bad number");
    const bool isLength = std::string("XYZAIJKRQ").find(letter) != std::string::npos;
    const bool mayLackPoint = options.countsMicrons || options.decimalComma || !isLength || value == 0;
    Check(mayLackPoint || number.find('.') != number.npos, "a length without a point counts in microns");
    // X1500 becomes 1.5 and a dwell of P500 becomes 0.5; F and S stay as written.
    if (options.countsMicrons && (isLength || letter == 'P')) value /= 1000;
    if (letter == 'G') return GCode(static_cast<int>(value));
    if (letter == 'M') return MCode(static_cast<int>(value));
    Check(words.emplace(letter, value).second, "a word twice");
    if (letter == 'F') feed = value;
    if (letter == 'S') speed = value;
    if (letter == 'T') nextTool = static_cast<int>(value);
    if (letter == 'H') lengthRegister = static_cast<int>(value);
  }

  // Or the tool's length is measured.
  void AwaitHand() { Check(turning == 0, "the spindle turns under a hand"); }

  void GCode(int code) {
    // The stored heights end with G0 to G3 and G80, so the next cycle has to give Z and R again.
    if (code <= 3 || code == kNoMotion) holeWords.clear();
    if (code <= 3 || (code >= 73 && code <= 89))
      motion = code;
    else if (code >= 17 && code <= 19)
      normal = 19 - code;
    else if (code == 20 || code == 21)
      unitsRight = options.metric == (code == 21);
    else if (code == 28 || code == 29 || code == 31 || code == 37 || code == 38)
      special = code;
    else if (code == 90 || code == 91)
      incremental = code == 91;
    else if (code == 93 || code == 94)
      SetInverseTime(code == 93);
    else if (code >= 40 && code <= 42)
      compensation = code == 40 ? 0 : code == 41 ? 1 : -1;
    else
      Check(code == 43 || code == 49 || code == 54 || code == 98 || code == 99, "an unknown G code");
    if (code == 98 || code == 99) holesEndAtApproach = code == 99;
  }

  // A feed of one mode means nothing in the other.
  void SetInverseTime(bool on) {
    if (std::exchange(inverseTime, on) != on) feed = 0;
  }

  // The assignment in the last branch is meant: M30 sets ended, and another code that gets that
  // far fails.
  void MCode(int code) {
    if (code >= 3 && code <= 5)
      turning = code == 3 ? 1 : code == 4 ? -1 : 0;
    else if (code == 7 || code == 8 || code == 9 || code == 88)
      state.coolant = code;
    else if (code == 6)
      ChangeTool();
    else if (code <= 1)
      AwaitHand();
    else
      Check(ended = code == 30, "an unknown M code");
  }

  // Nothing that was modal can be relied on afterwards.
  void ChangeTool() {
    Check(home, "a tool change in the part");
    state = {.tool = nextTool};
    // With lengthRegister at 0, Move refuses a tool of another number until its H has been read.
    feed = speed = turning = lengthRegister = 0;
    motion = kNoMotion;
    normal = -1;
    lastCentre = kUnknown;
  }

  void Reference() {
    Check(incremental && Has('Z') && words['Z'] == 0, "to the reference point by a detour");
    Check(compensation == 0, "to the reference point with compensation on");
    // A second G28 in a row must not overwrite left with the unknown place, because G29 goes back
    // to it.
    if (special == 28 && !home) left = at;
    home = special == 28;
    at = home ? kUnknown : left;
  }

  void Move() {
    Check(unitsRight && motion != kNoMotion, "no units or no motion code");
    Motion made{.start = at, .end = at, .state = state, .source = block};
    for (int axis = 0; axis < 3; ++axis) {
      if (Has("XYZ"[axis])) made.end[axis] = words["XYZ"[axis]] + (incremental ? at[axis] : 0);
    }
    if (Has('A')) table = (options.tableTurnsBack ? -words['A'] : words['A']) + (incremental ? table : 0);
    // At the reference point a rapid without Z only shifts at and records nothing. The next
    // recorded motion then comes straight down in Z.
    if (home && !Has('Z') && motion == 0) return void(at = made.end);
    Check(!home || !(Has('X') || Has('Y') || Has('A')), "down from the reference point at a slant");
    Check(lengthRegister == state.tool, "the length of another tool");
    Check(IsFinite(made.end), "an axis is not known");
    Check(motion == 0 || (inverseTime ? Has('F') : feed > 0), "no feed");
    Check(motion == 0 || !inverseTime || motion == 1, "a curve or a hole in inverse time");
    made.inverseTime = inverseTime && motion == 1;
    made.table = table;
    made.compensation = compensation;
    made.state.feed = motion == 0 ? 0 : feed;
    made.state.spindle = speed * turning;
    // Set before Hole runs, which corrects at.z to the height where the tool is left.
    at = made.end;
    home = false;
    if (motion == 2 || motion == 3) Arc(made);
    if (motion > 3) Hole(made);
    motions.push_back(made);
  }

  void Arc(Motion &arc) {
    Check(normal >= 0 && IsFinite(arc.start), "an arc without plane or start");
    arc.kind = Motion::Curve;
    // G3 turns counterclockwise about the positive normal and G2 about the negative one, so the
    // sweep is positive for both.
    arc.axis[normal] = motion == 3 ? 1 : -1;
    Has('R') ? CentreByRadius(arc) : CentreByWords(arc);
    arc.sweep = Sweep(arc, 1e-9);
    const auto radius = [&](const Vec3 &point) { return Length(Across(point - arc.centre, arc.axis)); };
    Check(std::abs(radius(arc.start) - radius(arc.end)) < (options.metric ? 0.003 : 0.0003), "the radii differ");
  }

  void CentreByWords(Motion &arc) {
    for (int axis = 0; axis < 3; ++axis) {
      if (axis == normal) continue;
      Check(Has("IJK"[axis]) || (options.modalCentres && std::isfinite(lastCentre[axis])), "a centre word is missing");
      // Kept as written, be it an offset or a coordinate: from X10, I-10 puts the centre at 0 when
      // centres are relative, as I0 does when they are absolute.
      if (Has("IJK"[axis])) lastCentre[axis] = words["IJK"[axis]];
      arc.centre[axis] = lastCentre[axis] + (options.absoluteCentres ? 0 : arc.start[axis]);
    }
  }

  void CentreByRadius(Motion &arc) {
    const Vec3 chord = Across(arc.end - arc.start, arc.axis);
    const double radius = words['R'], half = Length(chord) / 2;
    Check(half > 0 && half <= radius, "no arc has this radius");
    const double height = std::sqrt(radius * radius - half * half);
    // The centre goes to the side of the chord that gives an arc of at most half a turn. From (0,
    // 0) to (24, 0) with G3 and R13, half is 12, height 5 and the centre (12, 5). Near a half
    // circle height shrinks, and a small rounding of the ends moves the centre far; doubt passes
    // this on, here as 13 / 5 = 2.6.
    arc.centre = arc.start + chord / 2 + UnitOrZero(Cross(arc.axis, chord)) * height;
    arc.doubt = radius / height;
  }

  // G98: the tool comes back to the height at which it was, as it always does from a back bore.
  void Hole(Motion &hole) {
    Check(Has('Z') == Has('R'), "half of a hole's heights");
    // Replaces the whole set, so a P or Q of an earlier hole does not linger; a missing one reads
    // as 0 below.
    if (Has('Z')) holeWords = words;
    Check(normal == 2 && !holeWords.empty() && IsFinite(hole.start), "a hole along another axis, or without heights");
    Check((motion != 86 && motion != 88) || holeWords.contains('P'), "a bore without its dwell");
    hole.kind = Motion::Hole;
    hole.cycle = motion;
    // In incremental mode R counts from the start and Z from R: from 50, R-47 and Z-13 give 3 and
    // -10.
    hole.feedFrom = holeWords['R'] + (incremental ? hole.start.z : 0);
    hole.bottom = holeWords['Z'] + (incremental ? hole.feedFrom : 0);
    hole.q = holeWords['Q'];
    hole.dwell = holeWords['P'];
    at.z = hole.left = holesEndAtApproach && motion != 87 ? hole.feedFrom : hole.start.z;
  }

  bool Has(char letter) const { return words.contains(letter); }
  void Check(bool holds, const char *what) const {
    if (!holds) Require(false, what + (": " + block));
  }

  static constexpr int kNoMotion = 80;
  MachineOptions options;
  std::vector<Motion> motions;
  std::string block;
  std::map<char, double> words, holeWords;
  Vec3 at, left, lastCentre = kUnknown;
  MachineState state;
  double feed = 0, speed = 0, table = 0;
  int motion = kNoMotion, defined = kNoMotion, normal = -1, special = 0, turning = 0, nextTool = 0, lengthRegister = 0;
  bool holesEndAtApproach = false;
  bool inverseTime = false, incremental = false, unitsRight = false, home = false, ended = false;
  int compensation = 0;
};

class ClProgram {
 public:
  explicit ClProgram(bool metricMachine) : metric(metricMachine) {}

  std::vector<Motion> Run(const std::string &cl) {
    for (const std::string &line : Pieces(cl, '\n')) {
      statement = line;
      fields = Pieces(line.substr(line.find('/') + 1), ',');
      Statement(line.substr(0, line.find('/')));
    }
    return motions;
  }

 private:
  void Statement(const std::string &word) {
    // An inch program on a metric machine is scaled by 25.4. MODE has to come before TLDATA,
    // FEDRAT and CYCLE, which scale their values as they are read.
    if (word == "MODE") scale = metric == (Number(1) == 4) ? 1 : metric ? 25.4 : 1 / 25.4;
    if (word == "MOPNM") ++operation;
    if (word == "MSYS") frame = {Triple(0), {Triple(3), Triple(6), Triple(9)}};
    if (word == "LOADTL") state.tool = static_cast<int>(Number(0));
    if (word == "TLDATA") lift = Number(4) * scale;
    if (word == "SPINDL") state.spindle = Is("OFF") ? 0 : Is("CLW") ? Number(1) : -Number(1);
    if (word == "COOLNT") state.coolant = Is("FLOOD") ? 8 : Is("MIST") ? 7 : Is("THROUGH") ? 88 : 9;
    if (word == "RAPID") state.feed = 0;
    if (word == "FEDRAT") state.feed = Number(1) * scale;
    if (word == "HELIX" || word == "SPIRAL") turns = Number(1) / Number(0);
    if (word == "CIRCLE" || word == "HPARMS" || word == "SPARMS") Circle();
    if (word == "CYCLE") Cycle();
    if (word == "CUTCOM") compensation = Is("OFF") ? 0 : Is("LEFT") ? 1 : -1;
    if (word == "GOTO") Goto();
  }

  void Circle() {
    next = {.kind = Motion::Curve, .centre = Point(), .axis = UnitOrZero({Number(3), Number(4), Number(5)})};
  }

  void Cycle() {
    // A hole stays in next after a GOTO, so one CYCLE serves a row of positions until OFF, another
    // cycle or a curve replaces it.
    next = {.kind = Is("OFF") ? Motion::Line : Motion::Hole, .feedFrom = After("CLEAR") * scale};
    if (Is("OFF")) return;
    next.dwell = After("DWELL");
    next.q = After("INCR") * scale;
    if (Is("BACK") || After("ORIENT") > 0) next.q = metric ? 0.2 : 0.008;  // the shift of the shipped posts
    // The depth is the field just before TPI or IPM, so the statement must have that word: 10,IPM
    // gives -10, measured from the hole's position.
    next.bottom = -std::stod(std::ranges::find(fields, Is("TAP") ? "TPI" : "IPM")[-1]) * scale;
    // A tap's feed is pitch times speed, 1.5 at 500 giving 750, so SPINDL has to come before
    // CYCLE.
    next.state.feed = (Is("TAP") ? After("TPI") * std::abs(state.spindle) : After("IPM")) * scale;
    // The first match in this order wins. Dwell and q have to be set by now, as they choose
    // between codes.
    const std::pair<const char *, int> codes[] = {{"DEEP", 83},
                                                  {"BRKCHP", 73},
                                                  {"CSINK", 82},
                                                  {"RIGHT", 84},
                                                  {"LEFT", 74},
                                                  {"MANUAL", 88},
                                                  {"BACK", 87},
                                                  {"DRAG", next.dwell > 0 ? 89 : 85},
                                                  {"NODRAG", next.q > 0 ? 76 : 86},
                                                  {"DRILL", next.dwell > 0 ? 82 : 81},
                                                  {"BORE", 85}};  // in the shop's own way
    next.cycle = std::ranges::find_if(codes, [&](const auto &code) { return Is(code.first); })->second;
  }

  void Goto() {
    Motion made = next;
    made.start = at;
    made.end = at = Point();
    made.state = state;
    made.source = statement;
    made.operation = operation;
    made.compensation = compensation;
    if (fields.size() == 6) made.toolAxis = ToWorld(frame.axes, Triple(3));
    if (made.kind == Motion::Curve) made.sweep = Sweep(made, 2e-6 * scale);
    // Adds whole turns only: a count of 2.25 with a sweep of a quarter turn adds 2 and makes 2.25
    // turns.
    if (turns > 0) made.sweep += kTwoPi * std::round(turns - made.sweep / kTwoPi);
    if (made.kind == Motion::Hole)
      PlaceHole(made);
    else
      next = {};
    turns = 0;
    motions.push_back(made);
  }

  // Back boring cuts from below up to the hole's position.
  void PlaceHole(Motion &hole) const {
    // Goto has replaced the state, so the cycle's own feed is put back. By now at.z is the hole's
    // position: at 0 with a depth of -20 a back bore feeds from -20 up to 0.
    hole.state.feed = next.state.feed;
    hole.feedFrom = at.z + (hole.cycle == 87 ? next.bottom : next.feedFrom);
    hole.bottom = at.z + (hole.cycle == 87 ? 0 : next.bottom);
  }

  double Number(int index) const { return std::stod(fields.at(index)); }
  Vec3 Triple(int first) const { return {Number(first), Number(first + 1), Number(first + 2)}; }
  // The lift is added before the frame is applied, so it follows the frame's own Z.
  Vec3 Point() const { return ToWorld(frame, Triple(0) * scale + kAxisZ * lift); }
  bool Is(const char *word) const { return std::ranges::count(fields, word) > 0; }
  double After(const char *word) const { return Is(word) ? std::stod(std::ranges::find(fields, word)[1]) : 0; }

  bool metric;
  std::vector<Motion> motions;
  std::string statement;
  std::vector<std::string> fields;
  MachineState state;
  Motion next;
  CoordFrame frame;
  Vec3 at;
  int operation = -1;
  double scale = 1, lift = 0, turns = 0;
  int compensation = 0;
};

}  // namespace

// Radius and height change evenly with the angle, so a spiral or helix arrives at end: radii of 10
// and 20 give 15 at half the sweep. Neither the sweep nor the first radius may be 0.
Vec3 Motion::PointAt(double angle) const {
  const Vec3 radial = Across(start - centre, axis);
  const double share = angle / sweep, endRadius = Length(Across(end - centre, axis));
  const Vec3 turned = radial * std::cos(angle) + Cross(axis, radial) * std::sin(angle);
  return start - radial + turned * (1 + (endRadius / Length(radial) - 1) * share) +
         axis * (Dot(end - start, axis) * share);
}

std::vector<Motion> RunNc(const std::string &nc, const MachineOptions &options) { return Machine(options).Run(nc); }

std::vector<Motion> RunCl(const std::string &cl, bool metric) { return ClProgram(metric).Run(cl); }
