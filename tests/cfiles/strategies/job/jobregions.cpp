/*
 * Turns the words of a `region` statement into loops of lines and arcs. TakeFigure has the figure
 * built in the plane z = 0, and then applies the options that may follow it. The random figures
 * begin with an outline and then try places for islands, asking NearestEdge how much room there
 * is. The seed of the statement fixes all their draws, so one draw more or less, or a new order,
 * changes what existing seeds give.
 */
#include "cfiles/strategies/job/jobregions.h"

#include <cfloat>

#include "cfiles/base/geometry/bs.h"
#include "cfiles/trace/TraceMake.h"
#include "cfiles/trace/TraceSplit.h"
#include "cfiles/trace/figures.h"

namespace {

Owned<Trace> TakeRectangle(Words &words) {
  const Vec3 low = words.PointXY(), high = words.PointXY();
  if (!words.AtNumber()) return Rectangle(low, high);
  return std::move(trace_MakeRoundedRectangle(low, {high.x, low.y}, high, {low.x, high.y}, words.Number())->trace);
}

Owned<Trace> TakeCircle(Words &words) {
  const Vec3 centre = words.PointXY();
  return Circle(centre, words.Number());
}

// The corners alternate between the two radii, at equal angles. `star 51 33 5 8 3.5` has ten, 36
// degrees apart: the first at (59, 33), the next 3.5 from the centre.
Owned<Trace> TakeStar(Words &words) {
  const Vec3 centre = words.PointXY();
  const double points = words.Number(), radii[] = {words.Number(), words.Number()};
  if (points < 2 || points > 1e6) Words::Fail("a star has from two to a million points");
  std::vector<Vec3> corners;
  for (int i = 0; i < 2 * points; ++i) {
    corners.push_back(centre + Vec3{std::cos(i * kPi / points), std::sin(i * kPi / points)} * radii[i % 2]);
  }
  return Polygon(corners);
}

// Ends at the first word that is neither a number nor `via`, and leaves it for the options in
// TakeFigure.
Owned<Trace> TakeChain(Words &words, bool closed) {
  Owned<Trace> trace = Polyline({words.PointXY()});
  for (;;) {
    if (words.Take("via")) {
      // Read in a statement of its own, because C++ doesn't fix the order in which arguments are
      // evaluated.
      const Vec3 through = words.PointXY();
      trace_AppendArc(*trace, through, words.PointXY());
    } else if (words.AtNumber()) {
      trace_AppendPoint(*trace, words.PointXY());
    } else {
      break;
    }
  }
  const Vec3 first = trace_FirstPosition(*trace);
  // A polygon whose last point is its first gets no further side, so it can also close with an
  // arc.
  if (closed && trace_LastPosition(*trace) != first) trace_AppendPoint(*trace, first);
  return trace;
}

TraceList TakeAtZero(Words &words) {
  const std::string figure = words.Word();
  if (figure == "rect") return ListOf(TakeRectangle(words));
  if (figure == "circle") return ListOf(TakeCircle(words));
  if (figure == "star") return ListOf(TakeStar(words));
  if (figure == "polygon" || figure == "line") return ListOf(TakeChain(words, figure == "polygon"));
  if (figure != "random" && figure != "plate") Words::Fail("there is no figure \"" + figure + "\"");
  const double radius = words.Number(), gap = figure == "plate" ? words.Number() : 0;
  Random random(text_ParseInt(words.Word()).value_or(0));
  // A plate with a gap of 0 or less becomes a random region.
  TraceList loops = gap > 0 ? RandomPlate(random, radius, gap) : RandomRegion(random, radius);
  const bool oriented = words.Take("oriented");
  for (TraceListNode &loop : loops) {
    // The head is the outer boundary and keeps its direction; the islands turn round.
    if (oriented && &loop != loops.head) ring_Reverse(*loop.trace);
  }
  return loops;
}

// Two round ends, and a neck between them.
Owned<Trace> Dumbbell(Random &random, double radius) {
  const auto at = [&](double x, double y) { return Vec3{x, y} * radius; };
  const double neck = random.Real(0.03, 0.2), left = -random.Real(0.05, 0.2), right = random.Real(0.05, 0.2);
  Owned<Trace> trace = Polyline({at(right, -neck)});
  trace_AppendArc(*trace, at(random.Real(0.8, 1.1), 0), at(right, neck));
  trace_AppendPoint(*trace, at(left, neck * random.Real(0.7, 1.3)));
  trace_AppendPoint(*trace, at(-0.3, random.Real(0.4, 0.7)));
  trace_AppendArc(*trace, at(-random.Real(0.9, 1.1), 0), at(-0.4, -random.Real(0.4, 0.7)));
  trace_AppendPoint(*trace, at(left, -neck));
  trace_AppendPoint(*trace, at(right, -neck));
  return trace;
}

// Where a place within the first loop, and outside the others, comes nearest to one of them.
std::optional<Vec3> NearestEdge(const TraceList &loops, const Vec3 &place) {
  int around = 0;
  Vec3 nearest{DBL_MAX, 0, 0};
  for (const TraceListNode &node : loops) {
    const std::vector<Vec3> points = Samples(*node.trace, 100);
    double turned = 0;
    for (std::size_t i = 1; i < points.size(); ++i) {
      const Vec3 a = points[i - 1] - place, b = points[i] - place;
      if (Length(a) < Distance(nearest, place)) nearest = points[i - 1];
      turned += std::atan2(CrossXY(a, b), Dot(a, b));
    }
    around += std::abs(turned) > kPi;
  }
  return around == 1 ? std::optional(nearest) : std::nullopt;
}

// With arms from a fifth of the plate on.
Owned<Trace> PlateOutline(Random &random, double radius) {
  // As `low` is below 0, `high` above it and `arm` less than 1, no outline crosses itself.
  const double low = random.Real(-0.6, -0.1), high = random.Real(0.1, 0.6), arm = random.Real(0.2, 0.5);
  const std::vector<std::vector<Vec3>> outlines{
      {{-1, -1}, {1, -1}, {1, 1}, {-1, 1}},                                                // a rectangle
      {{-1, -1}, {1, -1}, {1, low}, {high, low}, {high, 1}, {-1, 1}},                      // an L
      {{low, -1}, {high, -1}, {high, 0}, {1, 0}, {1, 1}, {-1, 1}, {-1, 0}, {low, 0}},      // a T
      {{-1, -1}, {1, -1}, {1, 1}, {high, 1}, {high, low}, {low, low}, {low, 1}, {-1, 1}},  // a U
      {{-1, -arm}, {low, -arm}, {low, -1}, {1, 0}, {low, 1}, {low, arm}, {-1, arm}},       // an arrow
      {{-1, 0}, {low, -1}, {1, 0}, {low, 1}},                                              // a kite
  };
  std::vector<Vec3> corners = outlines[random.Int(0, static_cast<int>(outlines.size()) - 1)];
  for (Vec3 &corner : corners) corner *= radius;
  return Polygon(corners);
}

// Round, or with a corner towards the nearest edge.
Owned<Trace> Pad(Random &random, const Vec3 &centre, const Vec3 &toEdge) {
  if (random.Chance(0.4)) return Circle(centre, Length(toEdge));
  const int corners = random.Int(3, 5);
  std::vector<Vec3> points;
  for (int i = 0; i < corners; ++i) points.push_back(centre + bs_RotateVector(toEdge, kAxisZ, i * kTwoPi / corners));
  return Polygon(points);
}

}  // namespace

TraceList TakeFigure(Words &words) {
  // The options have a fixed order. After `reversed z 5` the `z 5` would be left unread.
  TraceList list = TakeAtZero(words);
  const double height = words.Named("z").value_or(0);
  const std::optional<Vec3> begin = words.Take("from") ? std::optional(words.PointXY()) : std::nullopt;
  const bool reversed = words.Take("reversed");
  for (TraceListNode &node : list) {
    // Comes before the height is set, as `begin` has z = 0 and so has the loop until then.
    if (begin) trace_SetStartNearestPoint(*begin, *node.trace);
    for (TracePoint &point : *node.trace) point.position.z = height;
    if (reversed) ring_Reverse(*node.trace);
  }
  return list;
}

TraceList RandomRegion(Random &random, double radius) {
  TraceList loops =
      ListOf(random.Chance(0.3) ? Dumbbell(random, radius) : RandomLoop(random, random.Int(5, 16), {}, radius));
  // Each island that fits joins `loops`, so the next one keeps clear of it as well. After 50 tries
  // there may be fewer than wanted.
  for (int wanted = random.Int(0, 3), tries = 0; wanted > 0 && tries < 50; ++tries) {
    const Vec3 centre = InXY(random.Point(0.7 * radius));
    const double size = radius * random.Real(0.05, 0.25);
    const std::optional<Vec3> edge = NearestEdge(loops, centre);
    // For a radius of 20 and an island of size 2, the nearest edge must be at least 2.2 + 0.2 =
    // 2.4 away.
    if (!edge || Distance(*edge, centre) < 1.1 * size + 0.01 * radius) continue;
    trace_AppendToList(random.Chance(0.3) ? Circle(centre, size) : RandomLoop(random, random.Int(4, 8), centre, size),
                       loops);
    --wanted;
  }
  return loops;
}

TraceList RandomPlate(Random &random, double radius, double gap) {
  TraceList loops = ListOf(PlateOutline(random, radius));
  for (int wanted = random.Int(1, 3), tries = 0; wanted > 0 && tries < 50; ++tries) {
    const Vec3 centre = InXY(random.Point(radius));
    const std::optional<Vec3> edge = NearestEdge(loops, centre);
    // The pad reaches towards the edge until the drawn share of the gap is left: 8 away, with a
    // gap of 4 and a draw of 0.5, its size is 6 and 2 stay free.
    const double size = edge ? Distance(*edge, centre) - gap * random.Real(0.5, 1.5) : 0;
    // A place without an edge has size 0 and is dropped here, before `*edge` is read below.
    if (size < 0.05 * radius || size > 0.5 * radius) continue;
    trace_AppendToList(Pad(random, centre, UnitOrZero(*edge - centre) * size), loops);
    --wanted;
  }
  return loops;
}
