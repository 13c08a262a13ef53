/*
 * Builds a random plate whose front wall follows a wavy cubic spline and meets the top in a
 * rolling fillet, and works out its volume independently of the body. The constructor draws the
 * frame, the radius and the poles of the wall. WallAt evaluates the spline, and PointAt derives
 * from it the places used for corners and curves. AddTo must set data before the other Add methods
 * run; it then writes surfaces, edges and faces and finishes the body.
 */
#include "kits/pskernel/FilletedPlate.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double kPiece = 0.003, kDepth = 0.006, kHeight = 0.006;
constexpr double kWave = 0.08, kBend = 0.15, kMostBend = 4.5;  // radians: from piece to piece, and from end to end
constexpr int kDegree = 3;

// Of a clamped, even cubic spline.
double KnotAt(int i, int pieces) { return std::clamp(i - kDegree, 0, pieces); }

// Where the control point i of a straight line lies.
double AbscissaOf(int i, int pieces) {
  // The mean of three knots. Poles at these abscissas give a line of even speed: for 2 pieces they
  // are 0, 1/3, 1, 5/3 and 2.
  return (KnotAt(i + 1, pieces) + KnotAt(i + 2, pieces) + KnotAt(i + 3, pieces)) / kDegree;
}

}  // namespace

FilletedPlate::FilletedPlate(Random &itsRandom, int itsPieces, double isBeyond)
    : random(itsRandom),
      frame(random.Frame(0.05)),
      pieces(itsPieces),
      beyond(isBeyond / kPiece),
      radius(random.Real(0.0005, 0.003)) {
  // Above 30 pieces the second limit counts: with 100 the bend is at most 0.045 a piece, 4.5 in
  // all, which stays below a full turn.
  const double bend = random.Real(-1, 1) * std::min(kBend, kMostBend / pieces);
  double heading = 0;
  poles = {{}};
  for (int i = 1; i < pieces + kDegree; ++i) {
    // Spacing the poles like the abscissas makes one unit of t about kPiece long.
    const double step = (AbscissaOf(i, pieces) - AbscissaOf(i - 1, pieces)) * kPiece;
    poles.push_back(poles.back() + Vec3{std::cos(heading), std::sin(heading)} * step);
    heading += bend + random.Real(-kWave, kWave);
  }
}

// De Boor's way.
Vec3 FilletedPlate::WallAt(double t, Vec3 &tangent) const {
  const double inside = std::clamp(t, 0.0, double(pieces));
  // At t = pieces the last piece is used, since no piece begins there.
  const int piece = std::min(static_cast<int>(inside), pieces - 1);
  Vec3 points[kDegree + 1];
  std::copy_n(poles.begin() + piece, kDegree + 1, points);
  for (int level = 1; level <= kDegree; ++level) {
    // The derivative comes from the two points left before the last level. It would be divided by
    // the knot span, which is 1 here.
    if (level == kDegree) tangent = (points[kDegree] - points[kDegree - 1]) * kDegree;
    // Runs downwards because points[i - 1] must still be that of the level before.
    for (int i = kDegree; i >= level; --i) {
      const double from = KnotAt(piece + i, pieces), to = KnotAt(piece + i + kDegree + 1 - level, pieces);
      points[i] = points[i - 1] + (points[i] - points[i - 1]) * ((inside - from) / (to - from));
    }
  }
  // Beyond either end the wall goes on straight along its tangent.
  return points[kDegree] + tangent * (t - inside);
}

Vec3 FilletedPlate::PointAt(double t, double z, double outwards) const {
  Vec3 tangent;
  const Vec3 place = WallAt(t, tangent);
  // Outwards is to the left of the tangent: for a wall along X it is Y. Negative distances lie
  // inside the plate.
  return ToWorld(frame, place + Cross(kAxisZ, UnitOrZero(tangent)) * outwards + kAxisZ * z);
}

// A line beside the wall's is longer by its distance times the angle by which the wall turns. The removed corner is a
// square without a quarter of a circle.
double FilletedPlate::Volume() const {
  constexpr int kSteps = 100'000;
  const double step = (To() - From()) / kSteps;
  double length = 0, turn = 0;
  Vec3 before, tangent;
  WallAt(From(), before);
  for (int i = 0; i < kSteps; ++i) {
    WallAt(From() + (i + 0.5) * step, tangent);
    length += Length(tangent) * step;
    // For unit vectors a small step apart the cross product is nearly the angle, positive to the
    // left, where the lines inside the plate are the longer ones.
    turn += CrossXY(UnitOrZero(before), UnitOrZero(tangent));
    before = tangent;
  }
  // The centroid is measured from the wall and comes to about 0.223 of the radius.
  const double corner = radius * radius * (1 - kPi / 4), centroid = radius * (5.0 / 6 - kPi / 4) / (1 - kPi / 4);
  // The section's area is multiplied by the length of the line through its centroid, which for the
  // full section lies at half the depth.
  return kHeight * kDepth * (length + kDepth / 2 * turn) - corner * (length + centroid * turn);
}

int FilletedPlate::AddList(XType type, const std::vector<double> &values) {
  return data->Add(type, {{XField::Values, values}});
}

int FilletedPlate::AddPlane(const Vec3 &at, const Vec3 &outwards) {
  // The point is already in world coordinates, but the normal is in those of the frame and has to
  // be turned. The X direction must be perpendicular to it: Z for upright planes, X for level
  // ones.
  return data->Add(XType::Plane, {{XField::P, at},
                                  {XField::A, ToWorld(frame.axes, outwards)},
                                  {XField::X, ToWorld(frame.axes, outwards.z == 0 ? kAxisZ : kAxisX)}});
}

// A swept curve, or a surface of splines, which may also be lower than the wall. The natural normal points inwards.
int FilletedPlate::AddWall() {
  const bool isSwept = random.Chance();
  // With beyond above zero the surface covers just 0.1 to 0.2 of the height, less than its face;
  // otherwise it reaches past the plate below and above.
  const double low = kHeight * (beyond > 0 ? 0.1 : -1), high = kHeight * (beyond > 0 ? 0.2 : 2);
  std::vector<double> values, knots, mults(pieces + 1, 1);
  for (const Vec3 &pole : poles) {
    for (const double z : {low, high}) {
      const Vec3 place = ToWorld(frame, pole + kAxisZ * z);
      values.insert(values.end(), {place.x, place.y, place.z});
      // A swept surface needs one curve, whereas the other kind takes two points for each pole,
      // low before high.
      if (isSwept) break;
    }
  }
  for (int i = 0; i <= pieces; ++i) knots.push_back(i);
  // For 2 pieces the multiplicities are 4, 1, 4. Their sum of 9 equals the 5 poles plus the degree
  // plus 1.
  mults.front() = mults.back() = kDegree + 1;
  const int points = AddList(XType::ControlPoints, values), allKnots = AddList(XType::Knots, knots),
            allMults = AddList(XType::Multiplicities, mults);
  if (isSwept) {
    const int nurbs = data->Add(XType::BCurveData, {{XField::Degree, kDegree},
                                                    {XField::Count, double(poles.size())},
                                                    {XField::KnotCount, pieces + 1},
                                                    {XField::Dimension, 3},
                                                    {XField::ControlPoints, points},
                                                    {XField::Mults, allMults},
                                                    {XField::Knots, allKnots}});
    return data->Add(XType::Swept, {{XField::Curve, data->Add(XType::BCurve, {{XField::Nurbs, nurbs}})},
                                    {XField::D, ToWorld(frame.axes, kAxisZ)}});
  }
  const int nurbs = data->Add(XType::BSurfaceData, {{XField::UDegree, kDegree},
                                                    {XField::VDegree, 1},
                                                    {XField::UCount, double(poles.size())},
                                                    {XField::VCount, 2},
                                                    {XField::UKnotCount, pieces + 1},
                                                    {XField::VKnotCount, 2},
                                                    {XField::Dimension, 3},
                                                    {XField::ControlPoints, points},
                                                    {XField::UMults, allMults},
                                                    {XField::VMults, AddList(XType::Multiplicities, {2, 2})},
                                                    {XField::UKnots, allKnots},
                                                    {XField::VKnots, AddList(XType::Knots, {0, 1})}});
  return data->Add(XType::BSurface, {{XField::Nurbs, nurbs}});
}

// It may go on beyond the strip by some pieces.
int FilletedPlate::AddIntersection(int surface, int other, double z, double outwards, double more) {
  const int count = 2 * pieces + 2;
  const double from = From() - more, step = (To() + more - from) / count;
  std::vector<Vec3> points;
  // Includes both ends, so there is one point more than there are steps: 11 for 4 pieces.
  for (int i = 0; i <= count; ++i) points.push_back(PointAt(from + step * i, z, outwards));
  const int chart = data->Add(XType::Chart, {{XField::Points, points}, {XField::Scale, 1}});
  return data->Add(XType::Intersection, {{XField::Surfaces, std::vector{surface, other}}, {XField::Chart, chart}});
}

int FilletedPlate::AddTo(TransmitWriter &to) {
  data = &to;
  TransmitBody body(to);
  const double centre = kHeight - radius;
  const auto addOffset = [&](int surface, double by) {
    return to.Add(XType::Offset, {{XField::Surface, surface}, {XField::Offset, by}});
  };
  // The wall's normal points inwards, so a positive offset leads into the plate, by the whole
  // depth to its back.
  const int wall = AddWall(), behind = addOffset(wall, kDepth), bottom = AddPlane(frame.origin, -kAxisZ),
            top = AddPlane(PointAt(0, kHeight), kAxisZ);
  // The spine is the line of the fillet's centres, one radius behind the wall and below the top.
  // By chance it runs on by up to 30 pieces at both ends.
  const int spine = AddIntersection(addOffset(wall, radius), AddPlane(PointAt(0, centre), kAxisZ), centre, -radius,
                                    random.Chance() ? random.Real(0, 30) : 0);
  const int fillet = to.Add(XType::Blend, {{XField::Kind, 'R'},
                                           {XField::Supports, std::vector{wall, top}},
                                           {XField::Spine, spine},
                                           {XField::Range, std::vector<double>{radius, radius}}});
  const int boundary = to.Add(XType::BlendBoundary, {{XField::Blend, fillet}});

  // Around the strip: behind below and above, the fillet's two ends, and the wall below.
  constexpr int kCorners = 5;
  const struct {
    double z, outwards;
  } places[] = {{0, -kDepth}, {kHeight, -kDepth}, {kHeight, -radius}, {centre, 0}, {0, 0}};
  int corners[2][kCorners], sides[2][kCorners], along[kCorners], ends[2];
  for (const int end : {0, 1}) {
    const double t = end ? To() : From();
    Vec3 tangent;
    WallAt(t, tangent);
    const Vec3 outwards = UnitOrZero(tangent) * (end ? 1 : -1);
    ends[end] = AddPlane(PointAt(t, 0), outwards);
    for (int i = 0; i < kCorners; ++i) {
      corners[end][i] = body.AddVertex(PointAt(t, places[i].z, places[i].outwards));
    }
    // Turning from Z about the reversed tangent leads outwards, so the arc runs from corner 2,
    // straight above its centre, to corner 3 on the wall.
    const int arc = to.Add(XType::Circle, {{XField::P, PointAt(t, centre, -radius)},
                                           {XField::A, ToWorld(frame.axes, -UnitOrZero(tangent))},
                                           {XField::X, ToWorld(frame.axes, kAxisZ)},
                                           {XField::Radius, radius}});
    for (int i = 0; i < kCorners; ++i) {
      const int from = corners[end][i], next = corners[end][(i + 1) % kCorners];
      sides[end][i] = i == 2 ? body.AddEdge(arc, from, next) : body.AddLine(from, next);
    }
  }
  // The face i lies between the lines i and i + 1.
  const int faces[] = {behind, top, fillet, wall, bottom};
  const int others[] = {bottom, behind, boundary, boundary, wall}, firsts[] = {behind, top, top, wall, bottom};
  for (int i = 0; i < kCorners; ++i) {
    const int curve = AddIntersection(firsts[i], others[i], places[i].z, places[i].outwards);
    along[i] = body.AddEdge(curve, corners[0][i], corners[1][i]);
  }
  TransmitBody::Loop first, last;
  for (int i = 0; i < kCorners; ++i) {
    // The wall is reversed because its normal points into the plate. The loop goes along line i,
    // over the far end and back, so neighbouring faces use a shared line in opposite directions.
    body.AddFace(faces[i], faces[i] == wall ? '-' : '+',
                 {{{along[i]}, {sides[1][i]}, {along[(i + 1) % kCorners], false}, {sides[0][i], false}}});
    first.push_back({sides[0][i]});
    // The far end is walked backwards, since the faces around the strip use its sides forwards; at
    // the near end it is the other way round.
    last.push_back({sides[1][kCorners - 1 - i], false});
  }
  body.AddFace(ends[0], '+', {first});
  body.AddFace(ends[1], '+', {last});
  return body.Finish();
}
