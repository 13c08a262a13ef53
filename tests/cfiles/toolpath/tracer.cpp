/*
 * Plays a toolpath the way a simple machine would and lists the moves it makes, so that programs
 * can be compared by what they do and not by how they are recorded. Records and written text go
 * through the same machine, which keeps speed, spindle, arc and hole depth until a position turns
 * them into a deed. The rest supplies programs for this: random ones, ones from a one-line
 * outline, and ones read from text. Outlines also name the program when a test fails.
 */
#include "cfiles/toolpath/tracer.h"

#include <algorithm>
#include <sstream>

#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/text/MStr.h"
#include "cfiles/base/text/text.h"
#include "cfiles/toolpath/clsbuild.h"
#include "cfiles/toolpath/files/clsread.h"
#include "cfiles/trace/figures.h"

namespace {

// Ends closer than this are one point to a machine.
constexpr double kResolution = 1e-5;

// Speed, spindle and hole depth hold until something changes them, while an arc holds for one
// position only. A program that sets no speed moves at the cutting feed.
struct Machine {
  Deeds deeds;
  double speed = kTracedFeeds.cut;
  std::optional<ClsCircle> arc;
  std::optional<double> holeDepth;
  std::string spindle;

  // The middle of an arc lies to the right of its chord, seen against the axis.
  static Vec3 Middle(const ClsCircle &circle, const Vec3 &from, const Vec3 &to) {
    // Ends that coincide make a full circle. There is no chord to go by, so the middle is the
    // point opposite the start: from 5,0,0 about the origin it is -5,0,0.
    if (Distance(from, to) < kResolution) return circle.centre + UnitOrZero(circle.centre - from) * circle.radius;
    // From 5,0,0 to 0,5,0 about the z axis, chord cross axis is 5,5,0, so the middle is
    // 3.54,3.54,0. With the axis turned round it is -3.54,-3.54,0, the middle of the long way, so
    // arcs beyond a half turn need no case of their own.
    return circle.centre + UnitOrZero(Cross(to - from, circle.axis)) * circle.radius;
  }

  void MoveTo(const Vec3 &to) {
    Deed deed{.to = to, .speed = speed, .holeDepth = holeDepth, .spindle = spindle};
    // The first position has nowhere to come from, so an arc before it is dropped and leaves no
    // middle.
    if (arc && !deeds.empty()) deed.arcMiddle = Middle(*arc, deeds.back().to, to);
    // A repeated position is no move and is left out, unless it closes a full circle, is drilled,
    // or follows a hole.
    const bool stays = !deeds.empty() && !deeds.back().holeDepth && Distance(deeds.back().to, to) < kResolution;
    if (!stays || arc || holeDepth) deeds.push_back(deed);
    arc.reset();
  }

  void Say(const std::string &keyword, const std::string &text) {
    // This one speed is passed over, so a program that states it traces like one that does not.
    if (keyword == "SPINDL" && text != "RPM,9000,CLW") spindle = text;
    if (keyword != "CYCLE") return;
    // Reads the number after the first comma: "DRILL,7,IPM,50,CLEAR,2" gives 7. The depth then
    // holds for the positions that follow, until OFF. Text without a number there throws.
    holeDepth = text == "OFF" ? std::nullopt : std::optional(std::stod(text.substr(text.find(',') + 1)));
  }
};

// Transfers are asked for apart, so that they compare equal to an explicit rapid.
double SpeedOf(FeedClass feedClass) {
  return feedClass == FeedClass::Transfer ? kRapidSpeed : cls_FeedOfClass(kTracedFeeds, feedClass);
}

std::vector<double> NumbersOf(const std::string &text) {
  std::vector<double> numbers;
  std::istringstream fields(text);
  for (std::string field; std::getline(fields, field, ',');) {
    // Fields that are not numbers are skipped and take no index, so a feed is the first number
    // whether its unit stands before or after it.
    if (const std::optional<double> number = text_ParseDouble(field)) numbers.push_back(*number);
  }
  return numbers;
}

std::string Short(const Vec3 &point) {
  // Adding 0.0 turns a negative zero into a plain one; otherwise -0.0004 would print as "-0".
  const auto tidy = [](double value) { return std::round(value * 1000) / 1000 + 0.0; };
  return text_Format("%g,%g,%g", tidy(point.x), tidy(point.y), tidy(point.z));
}

std::string Describe(const Deed &deed) {
  return text_Format("to %s at %g", Short(deed.to).c_str(), deed.speed) +
         (deed.arcMiddle ? " through " + Short(*deed.arcMiddle) : "") + (deed.holeDepth ? " drilling " : " ") +
         deed.spindle;
}

// Only positions have a tolerance; speed, hole depth and spindle must match exactly. Both deeds
// must have an arc middle or both lack one before the middles are read.
bool Same(const Deed &a, const Deed &b, double tolerance) {
  return Distance(a.to, b.to) <= tolerance && a.speed == b.speed && a.holeDepth == b.holeDepth &&
         a.spindle == b.spindle && !a.arcMiddle == !b.arcMiddle &&
         (!a.arcMiddle || Distance(*a.arcMiddle, *b.arcMiddle) <= tolerance);
}

std::optional<MotionCode> MarkerNamed(std::string_view name) {
  // Tries the codes from 0 up to ZTranslation, so a code above that one would not be found by its
  // name.
  for (int code = 0; code <= static_cast<int>(MotionCode::ZTranslation); ++code) {
    if (cls_MotionCodeName(MotionCode{code}) == name) return MotionCode{code};
  }
  return std::nullopt;
}

ClsCycle Drilling(double depth) {
  return {.type = ClsCycleType::Drill, .subType = ClsCycleSubType::Drill, .depth = depth, .clearance = 2};
}

// Writes a random program record by record and keeps track of where the tool is. `at` means
// something only once `started` is set, and `inHole` holds from the end of a cycle until the next
// position. Arcs and helices begin at `at`, so they need the first and must leave the hole before
// they start.
class Programmer {
 public:
  Programmer(Random &source, ClsToolpath &target, bool isForeign)
      : random(source), toolpath(target), foreign(isForeign) {}

  void AddProgram() {
    if (random.Chance()) cls_AddKeyword("SPINDL", "RPM,500,CLW", toolpath);
    spindleKnown = cls_FindKeyword(toolpath, nullptr, "SPINDL");
    for (int count = random.Int(1, 8); count > 0; --count) {
      AddModes();
      // Before the first position only holes and plain moves can be drawn, as the others need a
      // start. After it, 0 gives holes, 1 to 5 a move, 6 to 8 an arc and 9 a helix, or another arc
      // in a foreign program.
      const int choice = random.Int(0, started ? 9 : 1);
      choice == 0 ? AddHoles() : choice == 9 && !foreign ? AddHelix() : choice >= 6 ? AddArc() : Goto(random.Point(50));
      // Now and then repeats the position, which the tracer must not count as a move.
      if (started && !inHole && random.Chance(0.1)) cls_AddGoto(at, toolpath);
    }
    // Leaves modes behind the last move, where no position follows to use them.
    AddModes();
  }

 private:
  void Goto(const Vec3 &point) {
    cls_AddGoto(at = point, toolpath);
    started = true;
    inHole = false;
  }

  void AddModes() {
    while (random.Chance()) {
      // Foreign programs get only the first three kinds: rapid, feed and a keyword.
      switch (random.Int(0, foreign ? 2 : 7)) {
        case 0: cls_AddRapid(toolpath); break;
        case 1: cls_AddFeedrate(random.Int(1, 4) * 100, "MMPM", toolpath); break;
        case 2:
          // Without a spindle statement to begin with, the same words go in as an INSERT, which
          // the tracer ignores.
          cls_AddKeyword(spindleKnown ? "SPINDL" : "INSERT", random.Chance() ? "OFF" : "RPM,700,CLW", toolpath);
          break;
        case 3: cls_AddRecord(ClsKind::Paint, toolpath).paint() = {"COLOR", PaintCode{random.Int(2, 8)}}; break;
        case 4: cls_AddMotionType(MotionCode::ZLevel, toolpath); break;
        default: cls_AddMotionType(MotionCode{random.Int(96, 102)}, toolpath);
      }
    }
  }

  void AddArc() {
    if (inHole) Goto(random.Point(50));
    const Vec3 axis = random.Direction(), radial = UnitOrZero(Cross(axis, random.Direction())) * random.Real(1, 20);
    // Puts the tool on the circle: the radial is square to the axis and leads from the centre to
    // `at`.
    const Vec3 centre = at - radial;
    cls_AddCircle({centre, axis, Length(radial)}, toolpath);
    // Modes may stand between a circle and its end, and the arc must outlast them.
    if (random.Chance(0.2)) AddModes();
    // One arc in five ends where it began and is a full circle. The others turn by 0.2 to 6, short
    // of the full 6.28, so their ends stay apart.
    Goto(random.Chance(0.2) ? at : centre + bs_RotateVector(radial, axis, random.Real(0.2, 6)));
  }

  void AddHoles() {
    const int depth = random.Int(1, 9);
    foreign ? cls_AddKeyword("CYCLE", text_Format("DRILL,%d,IPM,50,CLEAR,2", depth), toolpath)
            : cls_AddCycle(Drilling(depth), toolpath);
    // Sometimes the first hole lies right where the tool stands. This needs a program without a
    // CYCLE keyword so far, so foreign programs, which were just given one, never get it.
    const bool belowTool = started && !inHole && !cls_FindKeyword(toolpath, nullptr, "CYCLE") && random.Chance(0.2);
    if (belowTool) Goto(at);
    // At least one hole follows unless there is one below the tool, so no cycle is left empty.
    for (int count = random.Int(belowTool ? 0 : 1, 3); count > 0; --count) Goto(random.Point(50));
    cls_AddKeyword("CYCLE", "OFF", toolpath);
    // Must come after the positions, as each of them clears it.
    inHole = true;
  }

  void AddHelix() {
    if (inHole) Goto(random.Point(50));
    const Vec3 centre = at - kAxisX;
    cls_AddKeyword("HELIX", "START", toolpath);
    cls_AddHelix(1, 1, toolpath);
    cls_AddHparms(centre, kAxisZ, 1, toolpath);
    // Step 0 is the place where the tool already stands. Each step turns by one radian and sinks
    // by 1/6.28, which makes 1 for a full turn; the last one lies 0.48 lower.
    for (int step = 0; step < 4; ++step) Goto(centre + Vec3{std::cos(step), std::sin(step), -step / kTwoPi});
    cls_AddKeyword("HELIX", "END", toolpath);
    Goto(at);
  }

  Random &random;
  ClsToolpath &toolpath;
  bool foreign, started = false, inHole = false, spindleKnown = false;
  Vec3 at;
};

}  // namespace

Owned<Trace> WayTo(const Deed &deed, const Vec3 &from) {
  if (!deed.arcMiddle) return Polyline({from, deed.to});
  Owned<Trace> way = Polyline({from, *deed.arcMiddle, deed.to});
  // The middle point is marked as the inside of an arc; without the mark the way would be two
  // straight lines.
  way->used.head->next->data.flags |= kPointArcInterior;
  return way;
}

Deeds TraceRecords(const ClsToolpath &toolpath) {
  Machine machine;
  for (const ClsRecord &record : toolpath.records) {
    if (record.kind == ClsKind::Rapid) machine.speed = kRapidSpeed;
    if (record.kind == ClsKind::Feedrate) machine.speed = record.feedrate().value;
    // Comes after the plain rapid and feed, so a feed class set by the same record wins over them.
    if (cls_FeedClassSetBy(record) != FeedClass::None) machine.speed = SpeedOf(cls_FeedClassSetBy(record));
    if (record.kind == ClsKind::Circle) machine.arc = record.circle();
    if (record.kind == ClsKind::Cycle) machine.holeDepth = record.cycle().depth;
    if (record.kind == ClsKind::Keyword) machine.Say(record.keyword().keyword, record.keyword().text);
    // Comes last, so a record that is a position moves with all the modes known up to and
    // including itself.
    if (record.IsPosition()) machine.MoveTo(record.position());
  }
  return machine.deeds;
}

Deeds TraceText(const std::string &text) {
  Machine machine;
  std::istringstream lines(text);
  for (std::string line; std::getline(lines, line);) {
    // A line without a slash is its own word and its own rest, which does for RAPID.
    const std::string word = line.substr(0, line.find('/')), rest = line.substr(line.find('/') + 1);
    const std::vector<double> n = NumbersOf(rest);
    if (word == "RAPID") machine.speed = kRapidSpeed;
    // `at` throws when numbers are missing, so a damaged line cannot pass for a move.
    if (word == "FEDRAT") machine.speed = n.at(0);
    if (word == "CIRCLE") machine.arc = {{n.at(0), n.at(1), n.at(2)}, {n.at(3), n.at(4), n.at(5)}, n.at(6)};
    if (word == "GOTO") machine.MoveTo({n.at(0), n.at(1), n.at(2)});
    // Gets every line and picks out the spindle and the cycle itself.
    machine.Say(word, rest);
  }
  return machine.deeds;
}

testing::AssertionResult SameDeeds(const Deeds &actual, const Deeds &expected, double tolerance) {
  const auto [got, wanted] =
      std::ranges::mismatch(actual, expected, [&](const Deed &a, const Deed &b) { return Same(a, b, tolerance); });
  // The comparison stops at the end of the shorter list, so both ends must be reached; otherwise
  // the longer list has a move that the message sets against "nowhere".
  if (got == actual.end() && wanted == expected.end()) return testing::AssertionSuccess();
  return testing::AssertionFailure() << "move " << got - actual.begin() << " goes "
                                     << (got == actual.end() ? "nowhere" : Describe(*got)) << " and should go "
                                     << (wanted == expected.end() ? "nowhere" : Describe(*wanted));
}

Owned<ClsToolpath> RandomProgram(Random &random) {
  Owned<ClsToolpath> toolpath;
  // Three programs in ten start from an empty toolpath and hold simpler records.
  const bool foreign = random.Chance(0.3);
  foreign ? cls_CreateEmptyToolpath(toolpath) : cls_CreateToolpath(true, "Random", "", nullptr, {}, toolpath);
  Programmer(random, *toolpath, foreign).AddProgram();
  return toolpath;
}

Owned<ClsToolpath> ToolpathOf(std::string_view outline) {
  Owned<ClsToolpath> toolpath;
  cls_CreateEmptyToolpath(toolpath);
  for (std::string word; !(word = MStr_TakeWord(outline)).empty();) {
    if (const std::optional<MotionCode> code = MarkerNamed(word)) {
      cls_AddMotionType(*code, *toolpath);
    } else if (word == "DRILL") {
      // An outline does not tell the depth of a cycle, so one of any depth comes back from its
      // outline with 5.
      cls_AddCycle(Drilling(5), *toolpath);
    } else if (word.starts_with("HELIX/START") || word == "HELIX/END") {
      cls_AddKeyword("HELIX", word.substr(word.find('/') + 1), *toolpath);
    } else {
      const bool feed = word[0] == 'F' && text_ParseDouble(word.substr(1));
      // F100 becomes FEDRAT/100. A word that begins with a digit, sign or point is a position:
      // 10,0,5 becomes GOTO/10,0,5. Any other word is read as a line of text as it stands.
      const std::string line = feed ? "FEDRAT/" + word.substr(1) : word[0] < 'A' ? "GOTO/" + word : word;
      bslist_AppendList(std::move(ReadText(line)->records), toolpath->records);
    }
  }
  return toolpath;
}

std::string Outline(const ClsToolpath &toolpath) {
  const auto wordOf = [](const ClsRecord &record) -> std::string {
    switch (record.kind) {
      case ClsKind::Rapid: return "RAPID";
      case ClsKind::Feedrate: return text_Format("F%g", record.feedrate().value);
      case ClsKind::Circle: return "CIRCLE";
      case ClsKind::Paint: return text_Format("PAINT/COLOR,%d", static_cast<int>(record.paint().value));
      case ClsKind::Keyword: return record.keyword().keyword + "/" + record.keyword().text;
      case ClsKind::Cycle: return "DRILL";
      case ClsKind::MotionType: return std::string(cls_MotionCodeName(record.motion()));
      case ClsKind::Helix: return text_Format("HELIX/%g,%g", record.helix().first, record.helix().second);
      case ClsKind::Hparms: return "HPARMS/" + Short(record.circle().centre) + "," + Short(record.circle().axis);
      case ClsKind::Dwell: return text_Format("DWELL/%g", record.dwell().seconds);
      default: return record.IsPosition() ? Short(record.position()) : "?";
    }
  };
  std::string outline;
  for (const ClsRecord &record : toolpath.records) outline += (outline.empty() ? "" : " ") + wordOf(record);
  return outline;
}

// The number of faulty lines is not handed on, so a caller that cares must look at the records.
Owned<ClsToolpath> ReadText(const std::string &text) {
  InputFile file(text);
  Owned<ClsToolpath> toolpath;
  int faultyLines = 0;
  EXPECT_OK(cls_ReadClText(file, toolpath, faultyLines));
  return toolpath;
}

std::string TextOf(const ClsToolpath &toolpath, const AptSettings &settings) {
  OutputFile file;
  EXPECT_OK(cls_WriteAptRecords(settings, toolpath, file));
  std::string text = file.Bytes();
  // With line feeds alone, splitting into lines leaves no stray character at the end of a word
  // such as RAPID.
  std::erase(text, '\r');
  return text;
}

std::string Terse(std::string text) {
  // Takes the decimals off whole numbers only: 10.000000 becomes 10, while 0.500000 stays.
  for (std::size_t at; (at = text.find(".000000")) != std::string::npos;) text.erase(at, 7);
  std::erase(text, '\r');
  std::ranges::replace(text, '\n', ' ');
  // Drops the blank made from the last line end, so the text must end in one. Empty text stays
  // empty, because the length wraps round to the largest value.
  return text.substr(0, text.size() - 1);
}
