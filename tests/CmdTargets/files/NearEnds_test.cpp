/*
 * Tests how an import closes small gaps between curves whose ends are meant to meet, and where it
 * must leave them open. The tests collect pieces with Add, and Import then installs them together
 * and returns the curves that came of them. Gaps of up to about 0.005 mm are joined end to end,
 * while gaps of about 0.1 mm are bridged only where that closes a ring. A table holds single
 * situations, random outlines show that the result stays close to its pieces, and a large drawing
 * sets a limit on the time.
 */
#include "CmdTargets/files/NearEnds.h"

#include <chrono>

#include "CmdTargets/files/FileMan.h"
#include "cfiles/base/util.h"
#include "cfiles/cad/CADTrace.h"
#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceMake.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/figures.h"
#include "cfiles/trace/near/TraceDistance.h"
#include "objects/User.h"
#include "support/check.h"

namespace {

class NearEnds : public testing::Test {
 protected:
  // The two lists belong together by position, so both have to grow by one here.
  void Add(Owned<Trace> piece, const std::string &name, int level = 1) {
    trace_AppendToList(std::move(piece), imported.curves);
    imported.curveAttributes.push_back({.level = level, .name = name});
  }

  // Leaves an empty ImportedPart behind for the next pieces. Its units are back at their default
  // as well, so they must be set again before each import. The new curves replace those of the
  // last call, so pointers from that call must not be used any more.
  std::vector<const MGraphic *> Import() {
    EXPECT_OK(files.InstallImport(std::exchange(imported, {}), {}));
    std::vector<const MGraphic *> curves;
    for (const MGraphic *curve : part.database.GetObjects(kAllCurves)) curves.push_back(curve);
    return curves;
  }

  User user;
  PartModel part;
  CFileMan files{part};
  ImportedPart imported;
};

TEST_F(NearEnds, AreJoinedWhereTheyMeanOnePlace) {
  struct Line {
    std::string name;
    int level;
    std::vector<Vec3> points;
  };
  const Line a{"a", 1, {{0, 0, 0}, {40, 0, 0}}};
  // Just under the widest gap that is joined: 0.0045 is closed, while 0.0055 in the second case
  // stays open.
  const double near = 0.0045;
  // Two halves of a ring with a gap of 0.1 at two corners, too wide for a plain join. They are
  // closed if both are on one layer, no other curve touches there, and the ring is large enough
  // for its gaps: a side of 4 is, a side of 2 is not. A gap of 0.2 is too wide.
  const Line halfRing{"a", 1, {{0, 0, 0}, {40, 0, 0}, {40, 30, 0}}},
      otherHalf{"b", 1, {{39.9, 30, 0}, {0, 30, 0}, {0, 0.1, 0}}};
  // Where three ends are in reach, two at the same distance from the third leave all apart, but a
  // clearly nearer one is joined, such as 0.0008 against 0.0045. An end on the same layer goes
  // before a nearer one on another layer; with only two ends, the layer doesn't matter. A curve
  // whose own ends meet closes by itself, even if a neighbour is nearer.
  const struct {
    const char *what;
    std::vector<Line> lines;
    // A name that is missing here was joined to another piece or, as a crumb of about 0.1 at a
    // ring with gaps, left out. The small closed hole and the single point are kept.
    std::string curves;  // as they come in; ! is a closed one
  } cases[] = {
      {"one closes over two curves, which keep their order",
       {{"x", 1, {{90, 0, 0}, {91, 0, 0}}},
        a,
        {"y", 1, {{95, 0, 0}, {96, 0, 0}}},
        {"b", 1, {{40, near, 0}, {9, 9, 0}, {0, near, 0}}}},
       "x a! y "},
      {"a wider gap", {a, {"b", 1, {{40.0055, 0, 0}, {50, 9, 0}}}}, "a b "},
      {"another height", {a, {"b", 1, {{40, 0, 0.5}, {50, 9, 0.5}}}}, "a b "},
      {"three ends", {a, {"b", 1, {{40, near, 0}, {50, 9, 0}}}, {"c", 1, {{40, -near, 0}, {50, -9, 0}}}}, "a b c "},
      {"the nearest two of three",
       {a, {"b", 1, {{40, near, 0}, {50, 9, 0}}}, {"c", 1, {{40, 3e-6, 0}, {50, -9, 0}}}},
       "a b "},
      {"the nearer two of three",
       {a, {"b", 1, {{40, near, 0}, {50, 9, 0}}}, {"c", 1, {{40, -0.0008, 0}, {50, -9, 0}}}},
       "a b "},
      {"two of three on a layer",
       {a, {"b", 2, {{40, -near / 2, 0}, {50, 9, 0}}}, {"c", 1, {{40, near, 0}, {50, -9, 0}}}},
       "a b "},
      {"two layers", {a, {"b", 2, {{40, near, 0}, {50, 9, 0}}}}, "a "},
      {"a line that was drawn nearly twice", {a, {"b", 1, {{0, near, 0}, {40, near, 0}}}}, "a b "},
      {"a copy on another layer", {a, {"b", 2, {{40, near, 0}, {0, near, 0}}}}, "a b "},
      {"a line shorter than the widest gap",
       {a, {"b", 1, {{40.000003, 0, 0}, {40.0005, 0, 0}}}, {"c", 1, {{40.000503, 0, 0}, {50, 9, 0}}}},
       "a "},
      {"a crumb in the gap",
       {a, {"b", 1, {{40.0002, 0.0003, 0}, {40.0004, -0.0003, 0}}}, {"c", 1, {{40.0006, 0, 0}, {50, 9, 0}}}},
       "a "},
      {"a curve that closes by itself",
       {{"a", 1, {{0, 0, 0}, {9, 0, 0}, {9, 9, 0}, {0, near, 0}}}, {"b", 1, {{0, 5e-5, 0}, {-9, 0, 0}}}},
       "a! b "},
      {"a ring with wider gaps, and crumbs and a point there",
       {halfRing,
        {"crumb", 1, {{0, 0.05, 0}, {0.04, 0.08, 0}}},
        {"another", 1, {{20, 0.1, 0}, {20.1, 0.1, 0}}},
        {"hole", 1, {{20, 0.1, 0}, {20.03, 0.1, 0}, {20, 0.13, 0}, {20, 0.1, 0}}},
        otherHalf,
        {"point", 1, {{0, 0.05, 0}}}},
       "a! hole! point! "},
      {"a crumb at the corner of a ring with a gap",
       {halfRing, {"crumb", 1, {{40, 30, 0}, {40.1, 30, 0}}}, {"b", 1, {{40, 30, 0}, {0, 30, 0}, {0, 0.1, 0}}}},
       "a! "},
      {"a wire frame",
       {{"a", 2, {{0, 0, 0}, {40, 0, 0}}},
        {"b", 1, {{0, 0, 0}, {10, 12, 0}}},
        {"c", 2, {{40, 0, 0}, {40, 20, 0}}},
        {"d", 2, {{50, 12, 0}, {50, 32, 0}}},
        {"e", 2, {{40, 0, 0}, {50, 12, 0}}},
        {"f", 1, {{40, 20, 0}, {0, 20, 0}}},
        {"g", 2, {{50, 32, 0}, {10, 32, 0}}},
        {"h", 1, {{40, 20, 0}, {50, 32, 0}}},
        {"i", 1, {{0, 20, 0}, {0, 0, 0}}},
        {"j", 2, {{10, 32, 0}, {10, 12, 0}}},
        {"k", 2, {{0, 20, 0}, {10, 32, 0}}}},
       "a b i c e f h "},
      {"panels that share their sides",
       {{"a", 1, {{20, 10, 0}, {0, 10, 0}}},
        {"b", 1, {{60, 0, 0}, {60, 10, 0}}},
        {"c", 1, {{19.97, -0.03, 0}, {20, 10, 0}}},
        {"d", 1, {{39.97, 9.98, 0}, {40, 0, 0}}},
        {"e", 1, {{60, 0, 0}, {40, 0, 0}}},
        {"f", 1, {{20.03, 0.03, 0}, {40, 0, 0}}},
        {"g", 1, {{20, 0, 0}, {20, 10, 0}}},
        {"h", 1, {{40, 10, 0}, {19.98, 10.02, 0}}},
        {"i", 1, {{20, 0, 0}, {-0.02, 0.02, 0}}},
        {"j", 1, {{0, 10, 0}, {0.02, -0.02, 0}}},
        {"k", 1, {{60, 10, 0}, {40.03, 10.02, 0}}},
        {"l", 1, {{40, 0, 0}, {40, 10, 0}}}},
       "c d f i k "},
      {"a small ring",
       {{"a", 1, {{0, 0, 0}, {4, 0, 0}, {4, 4, 0}}}, {"b", 1, {{3.9, 4, 0}, {0, 4, 0}, {0, 0.1, 0}}}},
       "a! "},
      {"a ring with too wide a gap", {halfRing, {"b", 1, {{39.8, 30, 0}, {0, 30, 0}, {0, 0.1, 0}}}}, "a b "},
      {"bridges that hold what lies within",
       {{"a", 1, {{0, 0, 0}, {2, 0, 0}, {2, 2, 0}}}, {"b", 1, {{1.9, 2, 0}, {0, 2, 0}, {0, 0.1, 0}}}},
       "a b "},
      {"a ring on two layers", {halfRing, {"b", 2, otherHalf.points}}, "a b "},
      {"a ring that somebody else touches", {halfRing, otherHalf, {"c", 1, {{0, -0.1, 0}, {-9, 0, 0}}}}, "a b c "},
      {"a ring of one curve", {{"a", 1, {{0, 0, 0}, {40, 0, 0}, {40, 30, 0}, {0, 0.1, 0}}}}, "a "},
      {"hatching", {a, {"b", 1, {{40, 0.1, 0}, {0, 0.1, 0}}}}, "a b "},
      {"two tracks", {a, {"b", 1, {{0, 0.1, 0}, {20, 0.45, 0}, {40, 0.1, 0}}}}, "a b "},
  };
  for (const UnitMode units : {UnitMode::Millimetre, UnitMode::Inch}) {
    for (const auto &[what, lines, expected] : cases) {
      SCOPED_TRACE(what);
      imported.units = units;
      for (const Line &line : lines) {
        Owned<Trace> drawn = Polyline(line.points);
        // The same cases at a scale of 0.04 for inches. The gap of 0.0045 becomes 0.00018, so the
        // limits have to follow the unit.
        for (TracePoint &point : *drawn) point.position *= units == UnitMode::Inch ? 0.04 : 1;
        Add(std::move(drawn), line.name, line.level);
      }
      std::string found;
      for (const MGraphic *curve : Import()) {
        found += curve->name + (trace_IsClosed(*curve->GetTrace()) ? "! " : " ");
      }
      EXPECT_EQ(found, expected);
    }
  }
}

// A line as its ends, an arc as its centre, its radius and its angles.
void WriteWithDecimals(int decimals, Trace &piece) {
  const auto written = [&](double value) { return bs_RoundToDecimals(value, decimals); };
  const auto writtenPoint = [&](const Vec3 &point) { return Vec3{written(point.x), written(point.y)}; };
  const std::vector<Vec3> points = Positions(piece);
  Vec3 centre;
  const bool isArc = points.size() == 3;
  if (isArc) {
    ASSERT_OK(trace_GetArcCentre(points[0], points[1], points[2], centre));
  }
  const double radius = written(Distance(points[0], centre));
  for (TracePoint &point : piece) {
    const Vec3 outwards = UnitOrZero(point.position - centre);
    point.position = isArc ? writtenPoint(centre) + radius * outwards : writtenPoint(point.position);
  }
}

// Treats the list as a ring, so the last piece is also measured against the first. It needs at
// least one piece, and all in order and running the same way, so it must be called before pieces
// are reversed.
double WidestGap(const TraceList &pieces) {
  const std::vector<const Trace *> all = trace_TracesOf(pieces);
  double widest = Distance(trace_LastPosition(*all.back()), trace_FirstPosition(*all.front()));
  for (std::size_t i = 1; i < all.size(); ++i) {
    widest = std::max(widest, Distance(trace_LastPosition(*all[i - 1]), trace_FirstPosition(*all[i])));
  }
  return widest;
}

// Also an arc that runs nearly all the way round, and swings with its end; and across wider gaps between longer lines.
TEST_F(NearEnds, LeaveTheirCurvesWhereTheyAre) {
  Random random;
  for (int trial = Trials(600); trial > 0 && !HasFailure(); --trial) {
    SCOPED_TRACE(trial);
    const bool isInch = random.Chance();
    const bool isWide = random.Chance(0.3);
    // The wide gap of 0.14 is tried with a radius of 20 or more, as small rings are not bridged;
    // the narrow one from 0.5 upwards.
    const double unit = isInch ? 0.04 : 1, radius = random.Magnitude(isWide ? 20 : 0.5, 200) * unit,
                 gap = (isWide ? 0.14 : 0.0049) * unit;
    imported.units = isInch ? UnitMode::Inch : UnitMode::Millimetre;
    Owned<Trace> outline = RandomLoop(random, random.Int(4, 30), random.Point(100 * unit), radius, random.Real(0, 1));
    if (!isWide && random.Chance(0.3)) {  // a disc with a notch
      // The first arc goes the long way round, through {-radius, 0}. The second goes through the
      // mirror image of {radius, 0} in the line between the ends: with a radius of 100 and half =
      // 0.1, x is 99.5 and the notch reaches in to 99.
      const double half = random.Real(0.1, 1.5), x = std::cos(half) * radius, y = std::sin(half) * radius;
      outline = Polyline({{x, y, 0}});
      trace_AppendArc(*outline, {-radius, 0, 0}, {x, -y, 0});
      trace_AppendArc(*outline, {2 * x - radius, 0, 0}, {x, y, 0});
    }
    TraceList pieces = CADTrace_Explode(*outline);
    const bool isWritten = !isWide && random.Chance();
    for (TraceListNode &piece : pieces) {
      if (isWritten) {
        WriteWithDecimals(isInch ? 4 : 3, *piece.trace);
      } else {
        // Each end moves by half the gap at most, so two neighbours that move apart stay within
        // the whole gap.
        for (TracePoint *end : {&piece.trace->front(), &piece.trace->back()}) {
          end->position += random.Real(0, gap / 2) * InXY(random.Direction());
        }
      }
    }
    if (WidestGap(pieces) > gap) continue;  // two arcs in inches can miss each other by 0.00024
    for (TraceListNode &piece : pieces) {
      if (random.Chance()) ring_Reverse(*piece.trace);
      // Copies go into the import, because the result is measured against the pieces below.
      Add(trace_Copy(*piece.trace), "outline");
    }
    const std::vector<const MGraphic *> curves = Import();
    ASSERT_EQ(curves.size(), 1);
    ASSERT_TRUE(trace_IsClosed(*curves[0]->GetTrace()));
    // Each sample is measured against the nearest piece. With the narrow gap, 5 * 0.0049 = 0.0245
    // mm is allowed, so an arc may give way a little but not swing elsewhere.
    for (const Vec3 &point : Samples(*curves[0]->GetTrace(), 8)) {
      double distance = kFarAway;
      for (const TraceListNode &piece : pieces) {
        distance = std::min(distance, trace_FindClosestPoint(point, *piece.trace).distance);
      }
      EXPECT_LE(distance, 5 * gap);
    }
  }
}

// Each dot might be a crumb of each outline.
TEST_F(NearEnds, AreFoundFastInAShadedDrawing) {
  Random random;
  // Testing each dot against each outline would make 90 million pairs.
  constexpr int kOutlines = 3000, kDots = 30'000;
  for (int i = 0; i < kOutlines; ++i) {
    const Vec3 at{30.0 * i, 0, 0};
    Add(Polyline({at, at + Vec3{20, 0, 0}, at + Vec3{20, 20, 0}}), "outline");
    Add(Polyline({at + Vec3{19.9, 20, 0}, at + Vec3{0, 20, 0}, at + Vec3{0, 0.1, 0}}), "outline");
  }
  for (int i = 0; i < kDots; ++i) {
    const Vec3 at{random.Real(0, 30.0 * kOutlines), random.Real(1, 19), 0};
    Add(Polyline({at, at + Vec3{0.1, 0, 0}}), "dot");
  }
  // The drawing is complete before the clock starts. Import runs within the next check, so its
  // time is what counts.
  const auto start = std::chrono::steady_clock::now();
  EXPECT_EQ(std::ranges::count_if(Import(), [](const MGraphic *curve) { return trace_IsClosed(*curve->GetTrace()); }),
            kOutlines);
  EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(10));
}

}  // namespace
