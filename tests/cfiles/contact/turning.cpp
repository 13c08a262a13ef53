/*
 * Builds triangle parts about the X axis and lays a tool on them by radial projection. A
 * TurningRig makes its geometry, then a projection of the tool on it, then a pass projector on
 * that, and each step needs the one before. Pass and Segment feed their points to the projector,
 * whose sink appends to the shared positions, while Drop works on the projector's line and leaves
 * positions alone.
 */
#include "cfiles/contact/turning.h"

#include "cfiles/contact/dropping.h"

Vec3 AboutX(double x, double angle, double radius) { return {x, -radius * std::sin(angle), radius * std::cos(angle)}; }

Soup TubeSoup(double length, int rings, int sides, const std::function<double(double x, double angle)> &radius) {
  Points vertices;
  for (int i = 0; i < (rings + 1) * sides; ++i) {
    const double x = length * (i / sides) / rings, angle = kTwoPi * (i % sides) / sides;
    vertices.push_back(AboutX(x, angle, radius(x, angle)));
  }
  Soup soup;
  for (int i = 0; i < rings * sides; ++i) {
    // The last vertex of a ring joins up with its first: with 4 sides, i = 7 gives 7 - 3 + 0 = 4.
    const int next = i - i % sides + (i + 1) % sides;
    soup.push_back({vertices[i], vertices[next], vertices[next + sides]});
    soup.push_back({vertices[i], vertices[next + sides], vertices[i + sides]});
  }
  return soup;
}

Soup PinsSoup(Random &random, double length, double leastRadius, double greatestRadius, int count) {
  Soup soup;
  for (int i = 0; i < count; ++i) {
    const double width = random.Magnitude(0.01, 1);
    const CoordFrame frame{kAxisX * random.Real(0, length),
                           RotaryAxis{}.AxesFacing(AboutX(0, random.Real(0, kTwoPi), 1))};
    soup = std::move(soup) + Placed(BoxSoup({{}, {width, width, random.Real(leastRadius, greatestRadius)}}), frame);
  }
  return soup;
}

RotarySource SourceOf(Points points) {
  return [points = std::move(points), given = std::size_t(0)](Vec3 &next) mutable {
    if (given < points.size()) next = points[given++];
    // False comes along with the last point, not after it: two points return true, then false.
    return given < points.size();
  };
}

TurningRig::TurningRig(const Soup &part, const MillToolRecord &tool, const RotaryAxis &axis,
                       const MachiningTolerances &tolerances)
    : geom(GeomOf(part)) {
  Require(proj_CreateOrUpdate(ProjectionMode::Collision, tolerances, tool, *geom, projection));
  Require(proj_CreateRotaryPassProjector(axis, *projection, {}, proj_AppendTo(positions), projector));
}

ToolPosition TurningRig::Drop(const Vec3 &query) {
  ToolPosition position{.query = query};
  Require(proj_DropRadially(*projector->line, position));
  return position;
}

const ElemArray<ToolPosition> &TurningRig::Pass(Points points) {
  // The sink appends, so the results of the last call must go first. The reference returned is to
  // this same array, which the next Pass or Segment overwrites.
  array_Clear(positions);
  proj_SetRotaryPassSource(SourceOf(std::move(points)), *projector);
  Require(proj_RunRotaryPass(*projector));
  return positions;
}

const ElemArray<ToolPosition> &TurningRig::Segment(const Vec3 &from, const Vec3 &to) {
  array_Clear(positions);
  proj_SetRotaryPassSource(SourceOf({from, to}), *projector);
  Require(proj_RunRotarySegment(*projector));
  return positions;
}
