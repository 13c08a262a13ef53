#include "cfiles/strategies/job/jobregions.h"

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

Owned<Trace> TakeChain(Words &words, bool closed) {
  Owned<Trace> trace = Polyline({words.PointXY()});
  for (;;) {
    if (words.Take("via")) {
      const Vec3 through = words.PointXY();
      trace_AppendArc(*trace, through, words.PointXY());
    } else if (words.AtNumber()) {
      trace_AppendPoint(*trace, words.PointXY());
    } else {
      break;
    }
  }
  const Vec3 first = trace_FirstPosition(*trace);
  if (closed && trace_LastPosition(*trace) != first) trace_AppendPoint(*trace, first);
  return trace;
}

TraceList TakeAtZero(Words &words) {
  const std::string figure = words.Word();
  if (figure == "rect") return ListOf(TakeRectangle(words));
  if (figure == "circle") return ListOf(TakeCircle(words));
  if (figure == "star") return ListOf(TakeStar(words));
  if (figure == "polygon" || figure == "line") return ListOf(TakeChain(words, figure == "polygon"));
  if (figure != "random") Words::Fail("there is no figure \"" + figure + "\"");
  const double radius = words.Number();
  Random random(text_ParseInt(words.Word()).value_or(0));
  TraceList loops = RandomRegion(random, radius);
  const bool oriented = words.Take("oriented");
  for (TraceListNode &loop : loops) {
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

// Whether a disc lies within the first loop and outside the others, clear of them all.
bool HasRoom(const TraceList &loops, const Vec3 &centre, double radius) {
  int around = 0;
  for (const TraceListNode &node : loops) {
    const std::vector<Vec3> points = Samples(*node.trace, 100);
    double turned = 0;
    for (std::size_t i = 1; i < points.size(); ++i) {
      const Vec3 a = points[i - 1] - centre, b = points[i] - centre;
      if (Length(a) < radius) return false;
      turned += std::atan2(CrossXY(a, b), Dot(a, b));
    }
    around += std::abs(turned) > kPi;
  }
  return around == 1;
}

}  // namespace

TraceList TakeFigure(Words &words) {
  TraceList list = TakeAtZero(words);
  const double height = words.Named("z").value_or(0);
  const std::optional<Vec3> begin = words.Take("from") ? std::optional(words.PointXY()) : std::nullopt;
  const bool reversed = words.Take("reversed");
  for (TraceListNode &node : list) {
    if (begin) trace_SetStartNearestPoint(*begin, *node.trace);
    for (TracePoint &point : *node.trace) point.position.z = height;
    if (reversed) ring_Reverse(*node.trace);
  }
  return list;
}

TraceList RandomRegion(Random &random, double radius) {
  TraceList loops =
      ListOf(random.Chance(0.3) ? Dumbbell(random, radius) : RandomLoop(random, random.Int(5, 16), {}, radius));
  for (int wanted = random.Int(0, 3), tries = 0; wanted > 0 && tries < 50; ++tries) {
    const Vec3 centre = InXY(random.Point(0.7 * radius));
    const double size = radius * random.Real(0.05, 0.25);
    if (!HasRoom(loops, centre, 1.1 * size + 0.01 * radius)) continue;
    trace_AppendToList(random.Chance(0.3) ? Circle(centre, size) : RandomLoop(random, random.Int(4, 8), centre, size),
                       loops);
    --wanted;
  }
  return loops;
}
