/*
 * Works out the passes of the cut patterns as lists of points and draws them over a pocket or an
 * island. PatternPasses first builds the passes as climb cuts in cutting order, then reverses
 * those that the chosen direction runs the other way, so the order must be settled before the
 * directions. DrawPattern and DrawParallel both take their passes from it, while DrawConnections
 * lays out its own rings. PatternPicture turns a set of options into the number of its picture.
 */
#include "dialogs/pictures/patterns.h"

#include <algorithm>

#include "dialogs/pictures/Sketch.h"

namespace {

// The four boxes share the centre (120, 60), so rings grown from them stay concentric. The wall
// pass runs 7 inside the edge of the pocket.
constexpr QRectF kBlock{14, 8, 212, 104}, kPocket{23, 15, 194, 90};
constexpr QRectF kWallPass{30, 22, 180, 76}, kIsland{66, 48, 108, 24};
constexpr int kLineCount = 5;
constexpr double kRingStep = 10.5;

QRectF Grown(const QRectF &box, double margin) { return box.adjusted(-margin, -margin, margin, margin); }

// Counter-clockwise as seen, from the middle of the lower side.
QPolygonF Ring(const QRectF &box) {
  const QPointF start{box.center().x(), box.bottom()};
  return {start, box.bottomRight(), box.topRight(), box.topLeft(), box.bottomLeft(), start};
}

std::vector<QPolygonF> ClimbLines(const PatternOptions &options) {
  // With a clean-up the lines stop 8 short of the wall pass, which leaves room for the ring that
  // is drawn there afterwards.
  const QRectF area = Grown(kWallPass, options.cleanup ? -8 : -2);
  std::vector<QPolygonF> lines;
  for (int i = 0; i < kLineCount; ++i) {
    // Both edges of the area get a line. Without a clean-up the area is 72 high, so the five lines
    // lie 18 apart.
    const double done = area.height() * i / (kLineCount - 1);
    const double y = options.fromFarSide ? area.top() + done : area.bottom() - done;
    const QPolygonF rightward{{area.left(), y}, {area.right(), y}};
    // From the top the remaining material is below, to the right of a tool that moves right. From
    // the bottom it is above, so the tool must move left.
    lines.push_back(options.fromFarSide ? rightward : Reversed(rightward));
  }
  return lines;
}

// From the outside the material stands inside each ring, but for the first, which is cut along the wall.
std::vector<QPolygonF> ClimbPocketRings(bool fromOutside) {
  std::vector<QPolygonF> rings;
  for (int level = 0; level < 4; ++level) {
    const QPolygonF ring = Ring(Grown(kWallPass, -level * kRingStep));
    rings.push_back(fromOutside && level > 0 ? Reversed(ring) : ring);
  }
  // The rings were built from the wall inwards, and cutting from the inside needs the smallest
  // first.
  if (!fromOutside) std::ranges::reverse(rings);
  return rings;
}

std::vector<QPolygonF> ClimbIslandRings() {
  std::vector<QPolygonF> rings;
  // From the outermost ring to the one along the island, clockwise, which keeps the island and the
  // material round it on the tool's right.
  for (int level = 2; level >= 0; --level) rings.push_back(Reversed(Ring(Grown(kIsland, 8 + level * 12.5))));
  return rings;
}

std::vector<QPolygonF> ClimbPasses(const PatternOptions &options) {
  if (options.pattern == CutPattern::Linear) return ClimbLines(options);
  return options.pattern == CutPattern::Offset ? ClimbPocketRings(options.fromFarSide) : ClimbIslandRings();
}

// Mixed rings count from the wall, whose own pass stays climb.
bool RunsAgainstClimb(const PatternOptions &options, int index, int count) {
  if (options.direction != CutDirection::Mixed) return options.direction == CutDirection::Conventional;
  const bool wallLast =
      options.pattern == CutPattern::PartOffset || (options.pattern == CutPattern::Offset && !options.fromFarSide);
  // Turns the index into a distance from the wall and reverses the odd ones. Of four rings cut
  // from the inside, the last is at the wall and stays climb, while the first counts as 3 and is
  // reversed. Lines count from the first, so they simply alternate.
  return (wallLast ? count - 1 - index : index) % 2 == 1;
}

// A pocket, or the face round an island.
void DrawGround(Sketch &sketch, CutPattern pattern) {
  if (pattern == CutPattern::PartOffset) {
    sketch.Body(RoundedBox(kBlock, 2), Material::Stock);
    sketch.Body(RoundedBox(kIsland, 3), Material::Part);
  } else {
    sketch.Body(RoundedBox(kBlock, 2), Material::Part);
    sketch.Body(RoundedBox(kPocket, 9), Material::Stock);
  }
}

void DrawRing(Sketch &sketch, const QPolygonF &ring, double radius, Stroke stroke) {
  sketch.Path(Rounded(ring, radius), stroke);
  // Relies on the ring starting in the middle of its lower side: the second point then tells which
  // way it runs.
  const QPointF middle = ring.boundingRect().center(), ahead{ring[1].x() > ring[0].x() ? 1.0 : -1.0, 0};
  const QPointF lower = ring[0] + 30 * ahead;
  sketch.Arrow(lower, ahead, stroke);
  // The point opposite the first arrow through the centre. For the wall pass these are (150, 98)
  // and (90, 22), and the direction flips with the side.
  sketch.Arrow(2 * middle - lower, -ahead, stroke);
}

void DrawRings(Sketch &sketch, const std::vector<QPolygonF> &rings, bool aroundIsland) {
  for (const QPolygonF &ring : rings) {
    // Round an island the corner radius grows with the distance, so the corners stay concentric
    // with the island's own radius of 3.
    DrawRing(sketch, ring, aroundIsland ? (ring.boundingRect().height() - kIsland.height()) / 2 + 3 : 3, Stroke::Cut);
  }
  // The rings start at the same x, so one straight line from the first to the last crosses the
  // starts between. There must be at least one ring.
  sketch.Line(rings.front().first(), rings.back().first(), Stroke::Chosen, {1});
  sketch.Start(rings.front().first(), Stroke::Chosen);
}

void DrawPattern(Sketch &sketch, PatternOptions options) {
  const std::vector<QPolygonF> passes = PatternPasses(options);
  DrawGround(sketch, options.pattern);
  if (options.pattern == CutPattern::Linear) {
    sketch.Passes(passes, options.direction == CutDirection::Mixed, {0.25, 0.75});
  } else {
    DrawRings(sketch, passes, options.pattern == CutPattern::PartOffset);
  }
  if (options.cleanup) {
    const QPolygonF wall = Ring(Grown(kWallPass, 1));
    // The ring runs climb for the mixed direction too.
    DrawRing(sketch, options.direction == CutDirection::Conventional ? Reversed(wall) : wall, 4, Stroke::Chosen);
  }
}

// The part is a mound, seen by its level lines.
void DrawParallel(Sketch &sketch, ParallelOptions options) {
  sketch.Body(RoundedBox(kBlock, 2), Material::Stock);
  // The largest oval comes first, or it would cover the smaller ones.
  for (const double size : {1.0, 0.62, 0.27}) sketch.Body(Oval(kBlock.center(), 84 * size, 44 * size), Material::Part);
  const std::vector<QPolygonF> lines =
      PatternPasses({CutPattern::Linear, options.direction, options.start == CutSide::Top});
  sketch.Passes(lines, options.direction == CutDirection::Mixed, {0.25, 0.75});
}

// Climb cuts: outwards in a pocket, inwards round an island.
void DrawConnections(Sketch &sketch, ConnectionOptions options) {
  const bool inPocket = options.pattern == CutPattern::Offset;
  const double step = inPocket ? 15 : 13, ahead = inPocket ? 1 : -1;
  DrawGround(sketch, options.pattern);
  QPointF last;
  for (int level = 2; level >= 0; --level) {
    const QRectF box = inPocket ? Grown(kWallPass, -level * step) : Grown(kIsland, 7 + level * step);
    // Smooth joints move 39 further along the direction of travel from ring to ring, to 81, 120
    // and 159 in a pocket. Otherwise they share the middle.
    const QPointF joint{box.center().x() + (options.smooth ? ahead * (1 - level) * 39 : 0), box.bottom()};
    const QPointF reach{options.smooth ? ahead * 21 : 0, 0};
    sketch.Path(RoundedBox(box, inPocket ? 4 : 10 + level * step), Stroke::Cut);
    sketch.Arrow({box.center().x(), box.top()}, {-ahead, 0}, Stroke::Cut);
    QPainterPath link(last);
    // Both control points lie level with their ends, so a smooth link leaves one ring and joins
    // the next along its tangent. Without reach it is a straight line.
    link.cubicTo(last + reach, joint - reach, joint);
    // The first ring has nothing to link from. A null point can mark that, since no joint lies at
    // the origin.
    if (!last.isNull()) sketch.Path(link, Stroke::Chosen, {0.5});
    last = joint;
  }
}

using enum CutDirection;
using enum CutPattern;
// Names for the flags in the tables below. Bottom and top, like inside and outside, fill the same
// field, fromFarSide.
constexpr bool kBottom = false, kTop = true, kInside = false, kOutside = true, kCleanup = true;

}  // namespace

std::vector<QPolygonF> PatternPasses(const PatternOptions &options) {
  std::vector<QPolygonF> passes = ClimbPasses(options);
  const int count = static_cast<int>(passes.size());
  for (int i = 0; i < count; ++i) {
    // A ring keeps its starting point when reversed, because it ends where it begins.
    if (RunsAgainstClimb(options, i, count)) passes[i] = Reversed(passes[i]);
  }
  return passes;
}

// clang-format off
const Family<PatternOptions> kPatternPictures{DrawPattern, {
    {444, {Linear, Climb, kBottom}},        {445, {Linear, Climb, kBottom, kCleanup}},
    {357, {Linear, Climb, kTop}},           {354, {Linear, Climb, kTop, kCleanup}},
    {446, {Linear, Conventional, kBottom}}, {447, {Linear, Conventional, kBottom, kCleanup}},
    {358, {Linear, Conventional, kTop}},    {359, {Linear, Conventional, kTop, kCleanup}},
    {442, {Linear, Mixed, kBottom}},        {443, {Linear, Mixed, kBottom, kCleanup}},
    {360, {Linear, Mixed, kTop}},           {361, {Linear, Mixed, kTop, kCleanup}},
    {277, {Offset, Climb, kInside}},        {276, {Offset, Climb, kOutside}},
    {278, {Offset, Conventional, kInside}}, {279, {Offset, Conventional, kOutside}},
    {320, {Offset, Mixed, kInside}},        {319, {Offset, Mixed, kOutside}},
    {346, {PartOffset, Climb}}, {345, {PartOffset, Conventional}}, {347, {PartOffset, Mixed}}}};

const Family<ParallelOptions> kParallelPictures{DrawParallel, {
    {437, {Climb, CutSide::Bottom}},        {439, {Climb, CutSide::Top}},
    {436, {Conventional, CutSide::Bottom}}, {438, {Conventional, CutSide::Top}},
    {441, {Mixed, CutSide::Bottom}},        {440, {Mixed, CutSide::Top}}}};

const Family<ConnectionOptions> kConnectionPictures{DrawConnections, {
    {417, {Offset, false}}, {416, {Offset, true}}, {576, {PartOffset, false}}, {575, {PartOffset, true}}}};
// clang-format on

int PatternPicture(PatternOptions options) {
  // The comparison covers all the fields and the table lists ignored ones as false, so they are
  // cleared before the lookup. An Offset climb from outside with cleanup set thus still finds 276.
  if (options.pattern != Linear) options.cleanup = false;
  if (options.pattern == PartOffset) options.fromFarSide = false;
  return kPatternPictures.NumberOf(options);
}
