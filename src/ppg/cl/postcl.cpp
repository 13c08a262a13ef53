/*
 * Reads a CL text into a PostClProgram: its records in order, the frame, rotary axis and centre,
 * the names, and counts of stops and lost moves. postcl_ReadClText hands each statement to a
 * Reader, which cuts off the first word, chooses a routine by it and lets that routine take the
 * fields from the front. Records are appended through Add, which counts a tool-steering statement
 * with bad numbers as a lost move instead of storing it. Feed, units and a pending TOOL line carry
 * over from one statement to the next, so statements must come in file order.
 */
#include "ppg/cl/postcl.h"

#include <algorithm>
#include <cmath>

#include "cfiles/base/ErrorHook.h"
#include "cfiles/base/text/cltext.h"
#include "ppg/cl/PostFields.h"

namespace {

using Kind = PostClKind;
using Type = PostClCycleType;
using SubType = PostClSubType;

// The most characters that are kept of a word.
constexpr std::size_t kKeywordWidth = 31, kUnitsWidth = 11, kRotaryWidth = 7, kNameWidth = 255, kToolNameWidth = 31;

// Returns a copy, as it must: the word is a view into a statement whose string is used again for
// the next one.
std::string Cut(std::string_view word, std::size_t width) { return std::string(word.substr(0, width)); }

// Without such a statement the tool takes another way, or takes it at another feed.
bool SteersTool(Kind kind) {
  using enum PostClKind;
  // Names the exceptions, so a new kind counts as steering the tool until it is added here.
  return kind != Keyword && kind != Paint && kind != Stkbox && kind != Tlchpt;
}

// Lets ReadFeedrate accept a unit that stands alone, without a number.
bool IsFeedUnit(std::string_view word) { return word == "IPM" || word == "MMPM" || word == "IPR" || word == "MMPR"; }

std::string RotaryWord(PostFields &fields) { return Cut(fields.Word(), kRotaryWidth); }

// Hole cycles

struct SubTypeWord {
  // The type belongs to the key: UD1 means something else for drilling, tapping, boring and back
  // boring.
  Type type;
  std::string_view word;
  SubType subType;
};

constexpr SubTypeWord kSubTypeWords[] = {
    {Type::Drill, "DEEP", SubType::Deep},
    {Type::Drill, "CSINK", SubType::CounterSink},
    {Type::Drill, "BRKCHP", SubType::BreakChip},
    {Type::Drill, "UD1", SubType::UserDrill1},
    {Type::Drill, "UD2", SubType::UserDrill2},
    {Type::Tap, "RIGHT", SubType::TapRight},
    {Type::Tap, "LEFT", SubType::TapLeft},
    {Type::Tap, "UD1", SubType::UserTap1},
    {Type::Tap, "UD2", SubType::UserTap2},
    {Type::Bore, "DRAG", SubType::BoreDrag},
    {Type::Bore, "NODRAG", SubType::BoreNoDrag},
    {Type::Bore, "MANUAL", SubType::BoreManual},
    {Type::Bore, "UD1", SubType::UserBore1},
    {Type::Bore, "UD2", SubType::UserBore2},
    {Type::BackBore, "UD1", SubType::UserBackBore1},
    {Type::BackBore, "UD2", SubType::UserBackBore2},
};

constexpr std::string_view kMetricFeed = "MMPM";
// Each word names the member that takes the number behind it. IPM and MMPM share the feed;
// TakeCycleValues tells them apart by the word.
constexpr std::pair<std::string_view, double PostClCycle::*> kCycleValues[] = {
    {"IPM", &PostClCycle::feed},        {kMetricFeed, &PostClCycle::feed}, {"TPI", &PostClCycle::pitch},
    {"CLEAR", &PostClCycle::clearance}, {"INCR", &PostClCycle::increment}, {"DWELL", &PostClCycle::dwell},
    {"ORIENT", &PostClCycle::orient}};

Type TakeCycleType(PostFields &fields) {
  const std::string_view word = fields.Word();
  // Take leaves the next word in place unless it is BACK, so in BORE,DRAG the DRAG is still there
  // for TakeSubType.
  if (word == "BORE") return fields.Take("BACK") ? Type::BackBore : Type::Bore;
  return word == "DRILL" ? Type::Drill : word == "TAP" ? Type::Tap : Type::Unknown;
}

// Plain drilling and back boring have no word: the depth stands there.
SubType TakeSubType(Type type, PostFields &fields) {
  if (fields.AtEnd()) return SubType::Unknown;
  for (const SubTypeWord &entry : kSubTypeWords) {
    // The type is tested first, so that a word is taken only when it belongs to this type.
    if (entry.type == type && fields.Take(entry.word)) return entry.subType;
  }
  if (type == Type::Drill) return SubType::Drill;
  if (type == Type::BackBore) return SubType::BackBore;
  // Tapping, boring and unknown types have no plain form, so the unlisted word is dropped rather
  // than read later as the name of a value.
  fields.Word();
  return SubType::Unknown;
}

void TakeDepth(PostFields &fields, PostClCycle &cycle) {
  // A user tap has a word for the hand before the depth, which must be taken whatever it says. For
  // the other subtypes the hand follows from the subtype itself.
  const bool namesHand = cycle.subType == SubType::UserTap1 || cycle.subType == SubType::UserTap2;
  cycle.leftHand = namesHand ? fields.Word() == "LEFT" : cycle.subType == SubType::TapLeft;
  // CSINK has its angle before the depth, so this line can't move below the next one.
  if (cycle.subType == SubType::CounterSink) cycle.countersinkAngle = fields.Real();
  cycle.depth = fields.Real();
  // The width of the cone at that depth, from the full angle in degrees: 90 degrees and depth 0.25
  // give 2 * 0.25 * tan(45) = 0.5.
  cycle.countersinkDiameter = 2 * cycle.depth * std::tan(cycle.countersinkAngle / 2 * kRadiansPerDegree);
}

void TakeCycleValues(PostFields &fields, PostClCycle &cycle) {
  while (!fields.AtEnd()) {
    const std::string_view word = fields.Word();
    // A name at the end without a number is ignored. Asking for the number would mark the fields
    // incomplete, and ReadCycle would then refuse the whole cycle.
    if (fields.AtEnd()) return;
    const auto *named = std::ranges::find_if(kCycleValues, [&](const auto &value) { return value.first == word; });
    if (named == std::end(kCycleValues)) {
      // Skips the value of an unknown name, so that names and values stay in step. It is taken as
      // a word because it need not be a number.
      fields.Word();
    } else {
      cycle.*named->second = fields.Real();
      // The last feed decides the units: IPM clears what an earlier MMPM has set.
      if (named->second == &PostClCycle::feed) cycle.feedUnits = word == kMetricFeed ? kMetricFeed : "";
    }
  }
}

// Each step takes its fields from the front, so the order is fixed: DRILL,0.5,IPM,10 gives type
// Drill, no subtype word, depth 0.5 and feed 10. Without a known subtype no depth is taken and the
// rest is read as names and values.
PostClCycle TakeHoleCycle(PostFields &fields) {
  PostClCycle cycle{.active = true, .type = TakeCycleType(fields)};
  cycle.subType = TakeSubType(cycle.type, fields);
  if (cycle.subType != SubType::Unknown) TakeDepth(fields, cycle);
  TakeCycleValues(fields, cycle);
  return cycle;
}

// Every field has a fixed place. Missing ones come back empty or 0 here, and ReadCycle then finds
// the fields incomplete and adds no record. A mode word that is not tested leaves the default
// mode.
PostClThread TakeThread(PostFields &fields) {
  PostClThread thread;
  const std::string_view mode = fields.Word();
  if (mode == "BOXCYCLE") thread.mode = PostClThreadMode::BoxCycle;
  if (mode == "SINGLEBLOCK") thread.mode = PostClThreadMode::SingleBlock;
  thread.inside = fields.Word() != "OD";
  // The order of this list is the order of the numbers in the statement.
  for (double *value : {&thread.majorDiameter, &thread.minorDiameter, &thread.length, &thread.angle, &thread.pitch,
                        &thread.taper, &thread.depth, &thread.firstDepth}) {
    *value = fields.Real();
  }
  thread.hand = fields.Word() == "RIGHT" ? 1 : -1;
  thread.clockwise = fields.Word() != "CCLW";
  thread.finishCuts = fields.Int();
  thread.minimumDepth = fields.Real();
  thread.finishStock = fields.Real();
  thread.infeedType = fields.Int();
  return thread;
}

// Statements

class Reader {
 public:
  explicit Reader(PostClProgram &target) : program(target) {}

  void ReadLine(std::string_view line) {
    // Must come first: it takes the word that belongs to the TOOL line off this line before the
    // rest is read as a statement.
    if (toolWordFollows) ReadToolWord(line);
    const std::string_view word = TakeStatementWord(cltext_WithoutComment(line));
    // Adds 1 or 0. The whole line is tested here, not the one without its comment.
    program.stops += cltext_IsStop(line);
    // Such a word counts once even if both tests are true. It still goes on to ReadStatement.
    program.lostMoves += cltext_IsMisspeltMotionWord(word) || cltext_IsForeignMotionWord(word);
    ReadStatement(word, line);
  }

 private:
  // The fields are then those behind it.
  std::string_view TakeStatementWord(std::string_view line) {
    const auto isSeparator = [](char c) { return c == '/' || c == ','; };
    const auto start = std::ranges::find_if_not(line, isSeparator), end = std::find_if(start, line.end(), isSeparator);
    // Steps over one separator, if there is one: GOTO/1,2,3 leaves 1,2,3, while RAPID ends with
    // the line and leaves no fields.
    fields = PostFields({end + (end != line.end()), line.end()});
    return {start, end};
  }

  // The word comes from the line without its comment, and fields is already set behind it. The
  // full line is passed only for ReadKeyword, which takes whatever no other routine claims.
  void ReadStatement(std::string_view word, std::string_view line) {
    if (word == "GOTO") return ReadGoto();
    if (word == "RAPID") return Add(Kind::Rapid, PostClNothing{});
    if (word == "FEDRAT") return ReadFeedrate();
    if (word == "CIRCLE" || word == "HPARMS" || word == "SPARMS") return ReadCircle();
    if (word == "HELIX") return ReadHelixOrSpiral(Kind::Helix);
    if (word == "SPIRAL") return ReadHelixOrSpiral(Kind::Spiral);
    if (word == "CYCLE") return ReadCycle();
    if (word == "GOTO5AX") return ReadGoto5Ax();
    if (word == "ROTABL") return ReadRotabl();
    // Braces make the first turn take its fields before the second; the same holds for the other
    // payloads built in this way.
    if (word == "ROT5AXIS") return Add(Kind::Rot5Axis, PostClRot5Axis{TakeNamedTurn(), TakeNamedTurn()});
    if (word == "FEDSET") return ReadFeedClass();
    if (word == "TLCHPT") return AddIfComplete(Kind::Tlchpt, fields.Point());
    if (word == "STKBOX") return AddIfComplete(Kind::Stkbox, PostClStockBox{fields.Point(), fields.Point()});
    if (word == "PAINT") return ReadPaint();
    if (word == "MSYS") return ReadFrame();
    if (word == "ROTAXS") return ReadVector(program.rotaryAxis);
    if (word == "ROTCTR") return ReadVector(program.rotaryCentre);
    if (word == "TOOL") return void(toolWordFollows = true);
    ReadKeyword(line);
  }

  // A keyword's text may be anything, so "$$" belongs to it.
  void ReadKeyword(std::string_view line) {
    // Sets fields again, this time from the whole line. A keyword with nothing behind it is not
    // kept.
    const std::string_view word = TakeStatementWord(line);
    if (!fields.Rest().empty()) AddKeyword(word, fields.Rest());
  }

  // A number that is not wholly one counts as what it begins with, so GOTO/1,2x,3 would send the
  // tool to Y2. For kinds that steer the tool such a record is refused and counted; the others are
  // kept as read.
  template <class Payload>
  void Add(Kind kind, Payload payload) {
    if (fields.NumbersWereWhole() || !SteersTool(kind)) {
      bslist_Append(postcl_NewRecord(kind, std::move(payload)), program.records);
    } else {
      ++program.lostMoves;
    }
  }

  // The payload is an argument and so has taken its fields before Complete is asked. GOTO/1,2 is
  // counted as a lost move, while an incomplete STKBOX is dropped without being counted.
  template <class Payload>
  void AddIfComplete(Kind kind, Payload payload) {
    if (fields.Complete()) return Add(kind, std::move(payload));
    program.lostMoves += SteersTool(kind);
  }

  void AddKeyword(std::string_view keyword, std::string_view text) {
    Add(Kind::Keyword, PostClKeyword{Cut(keyword, kKeywordWidth), std::string(text)});
  }

  void ReadGoto() {
    const Vec3 point = fields.Point();
    // Three numbers make a plain move and six a move with an axis. Four or five go on to the
    // second form, fall short there and count as lost.
    if (fields.AtEnd()) return AddIfComplete(Kind::Goto, point);
    AddIfComplete(Kind::GotoAxis, PostClGotoAxis{point, fields.Point()});
  }

  void ReadCircle() { AddIfComplete(Kind::Circle, PostClCircle{fields.Point(), fields.Point(), fields.Real()}); }

  void ReadHelixOrSpiral(Kind kind) {
    // START and END carry no numbers, so they add no record and are no lost move.
    if (fields.Take("START") || fields.Take("END")) return;
    const PostClHelixSpiral values{fields.Real(), fields.Real()};
    // Exactly two numbers are expected; a further field means another form, which is counted
    // instead of being read wrongly.
    if (fields.AtEnd()) return AddIfComplete(kind, values);
    ++program.lostMoves;
  }

  void ReadGoto5Ax() {
    // Anything but CCLW is clockwise, though a missing direction makes the statement incomplete.
    const auto takeTurn = [&] { return PostClGoto5Ax::Turn{fields.Real(), fields.Word() != "CCLW"}; };
    AddIfComplete(Kind::Goto5Ax, PostClGoto5Ax{fields.Point(), takeTurn(), takeTurn()});
  }

  void ReadRotabl() {
    // Added without asking for completeness: fields missing at the end stay empty or 0.
    Add(Kind::Rotabl,
        PostClRotary{RotaryWord(fields), RotaryWord(fields), fields.Real(), RotaryWord(fields), fields.Real()});
  }

  PostClRot5Axis::Turn TakeNamedTurn() { return {RotaryWord(fields), fields.Real(), RotaryWord(fields)}; }

  // Feed and units each hold until a statement names others.
  void ReadFeedrate() {
    const std::string_view first = fields.Word();
    const std::optional<double> number = text_ParseDouble(first);
    if (number && (*number != 0 || !fields.AtEnd())) {
      feedrate.feed = *number;
    } else if (number || IsFeedUnit(first) || !fields.AtEnd()) {
      feedrate.units = Cut(first, kUnitsWidth);
      if (!fields.AtEnd()) feedrate.feed = fields.Real();
    } else {
      ++program.lostMoves;
      return;
    }
    // The record holds both values, named or held over: after FEDRAT/IPM,10 a FEDRAT/20 adds 20
    // with IPM.
    Add(Kind::Fedrat, feedrate);
  }

  void ReadFeedClass() {
    const auto word = std::ranges::find(kPostFeedClassWords, fields.Word());
    const double feed = fields.Real();
    // Both a known class word and some text for the units are needed; otherwise the statement is
    // passed over.
    if (word == std::end(kPostFeedClassWords) || fields.Rest().empty()) return;
    // Classes count from 1, and postcl_ListFedset subtracts the 1 again.
    const int motionClass = static_cast<int>(word - kPostFeedClassWords) + 1;
    Add(Kind::Fedset, PostClFeedClass{feed, motionClass, Cut(fields.Rest(), kUnitsWidth)});
  }

  void ReadPaint() {
    if (fields.Take("COLOR") && !fields.Rest().empty()) Add(Kind::Paint, PostClColor{MStr_LeadingInt(fields.Rest())});
  }

  // Take consumes a word only when it matches, so the tests can follow one another on the same
  // field. OFF becomes a default cycle, while ON and THREAD,END become keyword records.
  void ReadCycle() {
    if (fields.Take("OFF")) return Add(Kind::Cycle, PostClCycle{});
    if (fields.Take("ON")) return AddKeyword("CYCLE", "ON");
    if (!fields.Take("THREAD")) return AddIfComplete(Kind::Cycle, TakeHoleCycle(fields));
    if (fields.Take("END")) return AddKeyword("THREAD", "END");
    AddIfComplete(Kind::Thread, TakeThread(fields));
  }

  void ReadFrame() {
    CoordFrame frame{fields.Point(), {fields.Point(), fields.Point(), fields.Point()}};
    frame.axes.z = Cross(frame.axes.x, frame.axes.y);
    if (fields.Complete()) program.msys = frame;
  }

  void ReadVector(Vec3 &vector) {
    const Vec3 read = fields.Point();
    // The old vector stays unless all three numbers are there.
    if (fields.Complete()) vector = read;
    // No record is added here, so the check for whole numbers that Add would make has to be done
    // in place.
    program.lostMoves += !fields.NumbersWereWhole();
  }

  // The first word after a TOOL line is like PATH/name,TOOL,toolname.
  void ReadToolWord(std::string_view &line) {
    std::string_view word = MStr_TakeWord(line), before;
    // An empty line leaves the flag set, so the search goes on with the next one.
    toolWordFollows = word.empty();
    // Without a slash the names stay as they were. PATH/MILL1,TOOL,EM10 gives the name MILL1 and
    // the tool name EM10.
    if (MStr_SplitAt(word, '/', before, word) < 0) return;
    PostFields names(word);
    program.name = Cut(names.Word(), kNameWidth);
    if (names.Take("TOOL")) program.toolName = Cut(names.Word(), kToolNameWidth);
  }

  PostClProgram &program;
  // What is left of the current statement. It is a view into the line given to ReadLine and must
  // not be used after that call.
  PostFields fields{""};
  PostClFeedrate feedrate;
  bool toolWordFollows = false;
};

}  // namespace

// The caller's pointer is null before destroy runs, so it never points to a freed record, and a
// second call does nothing.
void postcl_ReleaseRecord(PostClRecord *&record) {
  if (PostClRecord *released = std::exchange(record, nullptr)) released->destroy(released);
}

void postcl_FreeProgram(PostClProgram *&program) { delete std::exchange(program, nullptr); }

Status postcl_ReadClText(InputFile &file, Owned<PostClProgram> &program) {
  Owned<PostClProgram> read = MakeOwned<PostClProgram>();
  Reader reader(*read);
  int lines = 0;
  // The body reads a statement and the loop's step passes it to the reader, so a statement that
  // could not be read never gets there. An empty file gives an empty program and Ok.
  for (std::string statement; !file.AtEnd(); reader.ReadLine(statement)) {
    QX_TRY(ErrorHook(cltext_ReadStatement(file, statement, lines)));
  }
  // Handed over only after the last statement; an early return leaves the caller's program
  // untouched.
  program = std::move(read);
  return Status::Ok;
}

Status postcl_ReadClFile(const std::string &path, Owned<PostClProgram> &program) {
  InputFile file;
  QX_TRY(ErrorHook(file.Open(path)));
  return postcl_ReadClText(file, program);
}
