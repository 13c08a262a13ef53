// Runs the hard cases of tests/cfiles/regions.txt, whose head explains the language.
#include <algorithm>
#include <optional>
#include <sstream>
#include <stdexcept>

#include "cfiles/base/text/text.h"
#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceMake.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/TraceSimplify.h"
#include "cfiles/trace/chains/TraceChains.h"
#include "cfiles/trace/chains/TraceClosure.h"
#include "cfiles/trace/chains/TraceJoin.h"
#include "cfiles/trace/chains/TraceLoops.h"
#include "cfiles/trace/figures.h"
#include "cfiles/trace/regionjobs.h"
#include "cfiles/trace/regions/TraceClassify.h"
#include "support/check.h"
#include "support/files.h"

namespace {

// Tolerance of Facts::Fit, both for plain numbers and for the distance between two points.
constexpr double kAccuracy = 2e-5;

// Reading.

class Words {
 public:
  explicit Words(const std::string &line) : text(line) {}

  // Blanks are skipped before the test for the end, so a line of blanks, or one that ends in them,
  // has no further word.
  bool More() { return !(text >> std::ws).eof(); }
  std::string Word() {
    std::string word;
    if (!(text >> word)) throw std::runtime_error("a word is missing: " + text.str());
    return word;
  }
  double Number() { return text_ParseDouble(Word()).value(); }
  // Takes x,y or x,y,z written without blanks; a bracket in front marks an interior point of an
  // arc. "(3,4)" becomes " 3 4 ", which gives 3, 4 and a height of 0. The reads stand in braces,
  // which run from left to right, so x is read first.
  TracePoint Point() {
    std::string word = Word();
    TracePoint point{word.starts_with('(') ? kPointArcInterior : 0};
    std::replace_if(
        word.begin(), word.end(), [](char c) { return c == ',' || c == '(' || c == ')'; }, ' ');
    Words numbers(word);
    point.position = {numbers.Number(), numbers.Number(), numbers.More() ? numbers.Number() : 0};
    return point;
  }

 private:
  std::istringstream text;
};

struct Case {
  std::string name;
  std::vector<std::string> lines;
};

std::vector<Case> ReadCases() {
  std::vector<Case> cases;
  std::istringstream file(ReadFile(SourcePath("tests/cfiles/regions.txt")));
  for (std::string line; std::getline(file, line);) {
    line = line.substr(0, line.find('#'));
    if (!Words(line).More()) continue;
    // A blank at the start makes a line part of the case above it. Before the first name, size() -
    // 1 wraps round and at() throws.
    if (line.starts_with(' ')) {
      cases.at(cases.size() - 1).lines.push_back(line);
    } else {
      cases.push_back({line, {}});
    }
  }
  return cases;
}

// Returns null for a word that names no curve, and has then read nothing further, so Obey can try
// each line as a curve first and go on with the same words.
Owned<Trace> ReadCurve(const std::string &kind, Words &words) {
  Owned<Trace> trace = ring_Create<TracePoint>();
  if (kind == "curve" || kind == "loop") {
    while (words.More()) ring_Append(*trace, words.Point());
    if (kind == "loop") ring_Append(*trace, trace->front());
    return trace;
  }
  if (kind != "box" && kind != "circle") return nullptr;
  // Read in a statement of its own, since the arguments of one call have no fixed order and the
  // two reads could change places.
  const Vec3 place = words.Point().position;
  trace = kind == "box" ? Rectangle(place, words.Point().position) : Circle(place, words.Number());
  if (words.More() && words.Word() == "clockwise") ring_Reverse(*trace);
  return trace;
}

// Running.

struct Variant {
  const char *name;
  bool mirrored, reversedOrder, turned;

  // A mirrored frame is left-handed: what runs counterclockwise in the case runs clockwise in it,
  // which Sense, Nest and Loops make up for.
  CoordFrame Frame() const {
    CoordFrame frame = turned ? OddFrame() : CoordFrame{};
    if (mirrored) frame.axes.x = -frame.axes.x;
    return frame;
  }
};

constexpr Variant kVariants[] = {{"as given", false, false, false},
                                 {"mirrored", true, false, false},
                                 {"in reverse order", false, true, false},
                                 {"turned and moved", false, false, true},
                                 {"mirrored, in reverse order, turned and moved", true, true, true}};

// What a case may say about a trace, taken back to the case's own coordinates.
struct Facts {
  bool closed;
  std::map<std::string, double> numbers;
  std::map<std::string, Vec3> points;

  // The words are: closed or open, then names and values.
  bool Fit(const std::string &line) const {
    // Only what the line names is compared. A name is looked up among the points first, and one
    // that is in neither map throws from at(). The loop reads on after a mismatch, but fit cannot
    // become true again.
    Words words(line);
    bool fit = (words.Word() == "closed") == closed;
    while (words.More()) {
      const std::string name = words.Word();
      fit &= points.contains(name) ? Distance(points.at(name), words.Point().position) <= kAccuracy
                                   : bs_IsEqualTol(numbers.at(name), words.Number(), kAccuracy);
    }
    return fit;
  }

  std::string Text() const {
    std::ostringstream text;
    text << (closed ? "closed" : "open");
    for (const auto &[name, value] : numbers) text << ' ' << name << ' ' << text_Fixed(value);
    for (const auto &[name, p] : points) text << ' ' << name << text_Format(" %.6f,%.6f,%.6f", p.x, p.y, p.z);
    return text.str();
  }
};

class CaseRun {
 public:
  explicit CaseRun(const Variant &chosen) : variant(chosen), frame(chosen.Frame()) {}

  // Lines are obeyed in order, so curves must stand above the "do" that works on them. Once a verb
  // has failed, no later one runs, and status keeps the failure for Check.
  void Obey(const std::string &line) {
    Words words(line);
    const std::string first = words.Word();
    if (Owned<Trace> curve = ReadCurve(first, words)) return Add(*curve, traces);
    if (first == "region") return Add(*ReadCurve(words.Word(), words), region);
    if (first == "closed" || first == "open") return expected.push_back(line);
    if (first == "status") {
      expectedStatus = static_cast<Status>(words.Number());
    } else if (first == "do") {
      while (status == Status::Ok && words.More()) status = Apply(words.Word(), words);
    } else {
      // A count stands before what is expected: "2 closed area 2" is cut behind its first 2, and "
      // closed area 2" goes into the list twice. A word that is no count throws here.
      expected.insert(expected.end(), text_ParseInt(first).value(), line.substr(line.find(first) + first.size()));
    }
  }

  void Check() const {
    ASSERT_EQ(status, expectedStatus);
    // A failure that was expected ends the check; the traces it left are not compared.
    if (status != Status::Ok) return;
    std::vector<Facts> found;
    for (const TraceListNode &node : traces) found.push_back(FactsOf(*node.trace));
    for (const std::string &line : expected) {
      // A line takes the first trace that fits, and erasing that trace keeps two equal lines from
      // sharing it. Nothing is tried again, so exact lines belong before vague ones.
      const auto match = std::find_if(found.begin(), found.end(), [&](const Facts &facts) { return facts.Fit(line); });
      if (match == found.end()) ADD_FAILURE() << "missing:" << line;
      if (match != found.end()) found.erase(match);
    }
    for (const Facts &facts : found) ADD_FAILURE() << "not expected: " << facts.Text();
  }

 private:
  void Add(const Trace &curve, TraceList &list) const {
    TraceListNode *node = trace_AppendToList(Moved(curve, frame), list);
    // Each new node becomes the head, so that curves given as a, b, c are walked as c, b, a.
    if (variant.reversedOrder) list.head = node;
  }

  // A verb reads its own arguments from the shared words: "offset 2 join" leaves join for the next
  // round. Verbs that report no status of their own count as Ok.
  Status Apply(const std::string &verb, Words &words) {
    const double tolerance = bs_GetTolerance(Tolerance::General);
    if (verb == "join") return trace_JoinTracesInList(tolerance, traces);
    if (verb == "prepare") return PrepareAll(traces);
    if (verb == "split") return SplitAll(traces);
    if (verb == "clip") return ClipAll(region, traces);
    if (verb == "zigzag") return Zigzag(words);
    if (verb == "simplify") {
      trace_SimplifyTraceList(tolerance, traces);
    } else if (verb == "nest") {
      Nest();
    } else if (verb == "offset") {
      // A mirror image runs the other way round, which swaps its sides, so an offset of 2 must
      // become -2 to go to the same side as in the case.
      OffsetAll(Sense() * words.Number(), traces);
    } else if (verb == "loops") {
      Loops(words.Word() == "leftmost" ? TurnRule::Leftmost : TurnRule::Rightmost);
    } else if (verb == "chains") {
      tracegraph_ResolveCrossings(tolerance, traces);
      trace_SnapCloseTraceList(kPointTolerance, traces);
    } else {
      throw std::runtime_error("no such verb: " + verb);
    }
    return Status::Ok;
  }

  double Sense() const { return variant.mirrored ? -1 : 1; }

  Status Zigzag(Words &words) {
    const double step = words.Number();
    // The directions go through the frame as the curves did, so the lines cross a turned shape as
    // they cross the given one.
    const Matrix3 axes = AxesAtDegrees(words.Number());
    return ZigzagAll(step, {ToWorld(frame.axes, axes.x), ToWorld(frame.axes, axes.y), kAxisZ}, traces);
  }

  // Nesting and the turn rules prefer a side, so for them a mirror image is reversed, to turn as the case does.
  void Nest() {
    levels = NestAll(traces);
    if (variant.mirrored) trace_ReverseTraceList(traces);
  }

  void Loops(TurnRule rule) {
    // Reversed before, so that leftmost means the same turn as in the case, and again after, so
    // that the results run as they would without this step.
    if (variant.mirrored) trace_ReverseTraceList(traces);
    tracegraph_ResolveLoops(kZeroTolerance, rule, traces);
    trace_SnapCloseTraceList(kPointTolerance, traces);
    if (variant.mirrored) trace_ReverseTraceList(traces);
  }

  Facts FactsOf(const Trace &trace) const {
    double size = 0;
    const bool closed = trace_GetArea(trace, size) == Status::Ok;
    const BoundingBox box = trace_GetTightBox(trace);
    // Mirroring flips the orientation and Sense flips it back, so "area" keeps the sign it has in
    // the case, while "size" has no such factor. The points return through ToLocal, but "bottom"
    // and "top" do not, so the frames must leave heights alone.
    return {closed,
            {{"area", size * Sense() * static_cast<int>(trace_GetOrientation(trace))},
             {"size", size},
             {"length", trace_GetLength(trace)},
             {"elements", trace_CountElements(trace)},
             {"level", levels.contains(&trace) ? levels.at(&trace) : 0},
             {"bottom", box.min.z},
             {"top", box.max.z}},
            {{"centroid", ToLocal(frame, trace_GetCentroid(trace))},
             {"from", ToLocal(frame, trace_FirstPosition(trace))},
             {"to", ToLocal(frame, trace_LastPosition(trace))}}};
  }

  Variant variant;
  CoordFrame frame;
  TraceList traces, region;
  // Keyed by address, so entries hold only as long as the traces that were nested stay alive. A
  // trace without an entry has level 0.
  std::map<const Trace *, int> levels;
  Status status = Status::Ok, expectedStatus = Status::Ok;
  std::vector<std::string> expected;
};

TEST(Regions, HardCases) {
  const std::vector<Case> cases = ReadCases();
  // Without this, a file that yields no cases would pass, as the loops would not run.
  ASSERT_FALSE(cases.empty());
  for (const Case &hard : cases) {
    for (const Variant &variant : kVariants) {
      SCOPED_TRACE(hard.name + " [" + variant.name + "]");
      CaseRun run(variant);
      for (const std::string &line : hard.lines) run.Obey(line);
      run.Check();
    }
  }
}

}  // namespace
