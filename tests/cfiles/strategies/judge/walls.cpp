// The shapes that regions make.
#include "cfiles/strategies/judge/Shape.h"

namespace {

// Through the three points, the way they run. A full circle ends where it began.
void AppendArc(const Vec3 &a, const Vec3 &b, const Vec3 &c, bool full, double sagitta, std::vector<Vec3> &points) {
  const Vec3 u = InXY(b - a), v = InXY(c - a);
  // Twice the signed area of the triangle, positive for a counterclockwise arc. Three points in a
  // line have no centre, so nothing is added and the caller's next point leaves a straight chord.
  const double turn = CrossXY(u, v);
  if (std::abs(turn) < 1e-12) return;
  // The centre takes its height from `a`, so an arc comes out flat even if its end lies higher or
  // lower.
  const Vec3 centre = a + Cross(u * Dot(v, v) - v * Dot(u, u), kAxisZ) / (-2 * turn);
  const Vec3 start = InXY(a - centre), end = InXY(c - centre), aside = Cross(kAxisZ, start) * (turn > 0 ? 1 : -1);
  const double angle = std::atan2(Dot(end, aside), Dot(end, start));
  const double sweep = full ? kTwoPi : angle < 0 ? angle + kTwoPi : angle;
  // A chord that spans an angle t leaves the arc by about r t² / 8, which gives the widest step.
  // Half a circle of radius 1 within 0.01 takes ceil(3.1416 * 3.54) = 12 steps. The loop adds only
  // the 11 points between, as both ends come from the caller.
  const double steps = std::ceil(sweep * std::sqrt(Length(start) / (8 * sagitta)));
  for (int i = 1; i < steps; ++i) {
    points.push_back(centre + start * std::cos(sweep * i / steps) + aside * std::sin(sweep * i / steps));
  }
}

// Interior points wait in `inner` until the next ordinary one: one of them makes an arc, two a
// full circle through both. The trace must begin with an ordinary point, since an arc starts at
// the last point made.
std::vector<Vec3> PolylineOf(const Trace &trace, double sagitta) {
  std::vector<Vec3> points, inner;
  for (const TracePoint &point : trace) {
    if (point.IsArcInterior()) {
      inner.push_back(point.position);
      continue;
    }
    const bool full = inner.size() > 1;
    // The start is copied because AppendArc takes it by reference while it adds to the same
    // vector.
    if (!inner.empty())
      AppendArc(Vec3(points.back()), inner[0], full ? inner[1] : point.position, full, sagitta, points);
    points.push_back(point.position);
    inner.clear();
  }
  return points;
}

// Edges are sorted into bands of y, so a question about a point looks only at the edges near its
// height. The box of the bands has no width, which leaves y as the only direction to divide.
class Walls {
 public:
  Walls(const ShapeSpec &given, const MopRegions &regions, const Cells &cells)
      : spec(given), bands({cells.box.min, {cells.box.min.x, cells.box.max.y}}, 4 * cells.size), inBand(bands.Count()) {
    for (const Trace *region : regions) AddLoop(PolylineOf(*region, spec.Sagitta()));
    for (int i = 0; i < std::ssize(loops); ++i) {
      // Depth counts the other loops around a loop's start, so all loops must have been added
      // before. An outline, an island in it and a hole in the island get 0, 1 and 2.
      loops[i].depth = static_cast<int>(std::ranges::count_if(Around(loops[i].start), [&](int j) { return j != i; }));
      if (loops[i].depth == 0) outerTop = std::min(outerTop, loops[i].top);
    }
    if (outerTop == HUGE_VAL) outerTop = highest;  // loops on one another are all inside
  }

  struct Edge : Stretch {
    int loop;
  };

  bool IsWall(const Edge &edge) const { return spec.kind != "face" || loops[edge.loop].depth > 0; }
  bool IsInRegions(const Vec3 &point) const { return !Around(point).empty(); }

  // Of the part; none over the floor.
  std::optional<double> TopAt(const Vec3 &point) const {
    if (spec.kind == "left" || spec.kind == "right") return std::nullopt;
    const std::vector<int> around = Around(point);
    // An odd number of loops means inside the drawn area. That is open for a pocket but metal for
    // "outside", so one test serves both. On an island in a pocket two loops lie around, and the
    // deeper one, the island's own, gives the top.
    if ((around.size() % 2 == 1) != (spec.kind == "outside")) return std::nullopt;
    if (around.empty()) return spec.kind == "face" ? std::nullopt : std::optional(outerTop);
    return loops[std::ranges::max(around, {}, [&](int loop) { return loops[loop].depth; })].top;
  }

  // Calls `visit(edge, distance)` for the walls within reach, for some more than once.
  template <class Visit>
  void Near(const Vec3 &point, double reach, Visit &&visit) const {
    // An edge is stored in each band that it touches, hence the repeats. Callers must do something
    // that may be done twice, such as taking a maximum.
    bands.Near({point, point}, reach, [&](int band) {
      for (const Edge &edge : inBand[band]) {
        const auto [left, right] = std::minmax(edge.from.x, edge.to.x);
        if (point.x < left - reach || point.x > right + reach || !IsWall(edge)) continue;
        if (const double distance = edge.DistanceTo(point); distance < reach) visit(edge, distance);
      }
    });
  }

  // Starts from what lies under the tool's axis and lifts the tip over each wall in reach. With
  // nothing kept, a sharp 45 degree tool 3 away from a wall that stands 5 above the floor is 3
  // high there, so its tip ends 2 above the floor.
  double TipAt(const Vec3 &place, const Cutter &cutter) const {
    double tip = std::max(spec.floor, TopAt(place).value_or(spec.floor));
    // Where the tool fits exactly, chords and rounding must not keep it out.
    const double kept = spec.allowance - spec.Sagitta();
    Near(place, cutter.RadiusAt(highest - spec.floor) + kept, [&](const Edge &edge, double distance) {
      tip = std::max(tip, edge.from.z - cutter.HeightAt(distance - kept));
    });
    return tip;
  }

  const ShapeSpec spec;
  std::vector<Edge> edges;

 private:
  struct Loop {
    Vec3 start;
    double top;
    int depth = 0;
  };

  void AddLoop(std::vector<Vec3> points) {
    for (Vec3 &point : points) {
      point.z = spec.top.value_or(point.z);
      highest = std::max(highest, point.z);
    }
    for (std::size_t i = 1; i < points.size(); ++i) {
      // The edge takes the index that its loop is about to get, so the loop is added last. Only
      // successive points are joined: a trace must return to its start to enclose anything.
      edges.push_back({{points[i - 1], points[i]}, static_cast<int>(loops.size())});
      bands.Near(edges.back(), 0, [&](int band) { inBand[band].push_back(edges.back()); });
    }
    loops.push_back({points[0], points[0].z});
  }

  // The loops that a ray to the right leaves.
  std::vector<int> Around(const Vec3 &point) const {
    // Each crossing to the right of the point puts a loop on the list or takes it off again, so
    // those crossed an odd number of times remain.
    std::vector<int> around;
    for (const auto &edge : inBand[bands.IndexOf(point)]) {
      const Vec3 &a = edge.from, &b = edge.to;
      // Counting an end that is level with the point as below it makes a shared corner count once.
      // It also leaves out level edges, for which the division would be by zero.
      if ((a.y > point.y) == (b.y > point.y) || a.x + (point.y - a.y) / (b.y - a.y) * (b.x - a.x) < point.x) continue;
      if (std::erase(around, edge.loop) == 0) around.push_back(edge.loop);
    }
    return around;
  }

  Cells bands;
  std::vector<std::vector<Edge>> inBand;
  std::vector<Loop> loops;
  double outerTop = HUGE_VAL, highest = -HUGE_VAL;
};

template <class Visit>
void AlongWalls(const Walls &walls, double step, Visit &&visit) {
  for (const Walls::Edge &edge : walls.edges) {
    if (!walls.IsWall(edge)) continue;
    // A length of 5 at a step of 2 gives 3 equal steps and 4 points. An edge of no length gives 0
    // steps and is passed over, which avoids 0 / 0.
    const double steps = std::ceil(DistanceXY(edge.from, edge.to) / step);
    const Vec3 left = UnitOrZero(Cross(kAxisZ, edge.to - edge.from));
    for (int i = 0; i <= steps && steps > 0; ++i) visit(Lerp(edge.from, edge.to, i / steps), left);
  }
}

// A tool that widens upwards reaches a wall first at its top, so only tops are sampled.
std::vector<PartPoint> PointsOf(const Walls &walls, const Cells &cells) {
  const double allowance = walls.spec.allowance;
  std::vector<PartPoint> points;
  AlongWalls(walls, cells.size / 2, [&](const Vec3 &point, const Vec3 &) { points.push_back({point, allowance}); });
  for (int i = 0; i < cells.Count(); ++i) {
    const Vec3 place = cells.Somewhere(i);
    std::optional<double> top = walls.TopAt(place);
    // With a negative allowance the tool may cut into the walls by that much, so tops this close
    // to one are not asked to remain.
    if (allowance < 0) walls.Near(place, -allowance, [&](const Stretch &, double) { top.reset(); });
    if (top) points.push_back({place + kAxisZ * *top});
  }
  return points;
}

// Those along the walls find slots that the cells miss.
std::vector<Vec3> PlacesOf(const Walls &walls, const Cutter &cutter, const Cells &cells) {
  const ShapeSpec &spec = walls.spec;
  const bool area = spec.kind == "pocket" || spec.kind == "face";
  std::vector<Vec3> tips;
  const auto add = [&](const Vec3 &place) {
    const double tip = walls.TipAt(place, cutter);
    // Along a profile only places where the tool gets down to the floor count. This also drops the
    // wrong side of "inside" and "outside", where both sides are tried and one lies on the part.
    if (area || tip <= spec.floor + spec.Sagitta()) tips.push_back({place.x, place.y, tip});
  };
  AlongWalls(walls, cells.size, [&](const Vec3 &point, const Vec3 &left) {
    // The radius at the height of the wall's top, so that a tapered tool touches the wall there
    // and not with its tip.
    const double distance = cutter.RadiusAt(point.z - spec.floor) + spec.allowance;
    if (spec.kind != "right") add(point + left * distance);
    if (spec.kind != "left") add(point - left * distance);
  });
  for (int i = 0; area && i < cells.Count(); ++i) add(cells.Somewhere(i));
  return tips;
}

}  // namespace

WantedShape ShapeOfRegions(const ShapeSpec &spec, const MopRegions &regions, const Cutter &cutter, const Cells &cells) {
  constexpr std::string_view kKinds[] = {"pocket", "face", "inside", "outside", "left", "right"};
  // Checked first, as the code above compares kinds by name and would treat an unknown one much
  // like a pocket.
  if (std::ranges::count(kKinds, spec.kind) == 0) Words::Fail("there is no shape \"" + spec.kind + "\"");
  // Shared, because the callbacks below are kept in the shape and use the walls after this
  // function has returned.
  const auto walls = std::make_shared<const Walls>(spec, regions, cells);
  WantedShape shape{spec.floor, PointsOf(*walls, cells), [=] { return PlacesOf(*walls, cutter, cells); }};
  if (spec.kind == "face") shape.concerns = [walls](const Vec3 &point) { return walls->IsInRegions(point); };
  return shape;
}
