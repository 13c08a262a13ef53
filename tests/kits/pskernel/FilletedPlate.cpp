#include "kits/pskernel/FilletedPlate.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double kPiece = 0.003, kWave = 0.0003, kDepth = 0.01, kHeight = 0.006;
constexpr int kDegree = 3;

// Of a clamped, even cubic spline.
double KnotAt(int i, int pieces) { return std::clamp(i - kDegree, 0, pieces); }

}  // namespace

FilletedPlate::FilletedPlate(Random &itsRandom, int itsPieces, double isBeyond)
    : random(itsRandom),
      frame(random.Frame(0.05)),
      pieces(itsPieces),
      beyond(isBeyond),
      radius(random.Real(0.0005, 0.003)) {
  for (int i = 0; i < pieces + kDegree; ++i) heights.push_back(random.Real(-kWave, kWave));
  // It ends along x, and is straight where the plate ends within it.
  for (int i = 1; i < (beyond < 0 ? kDegree + 1 : 2); ++i) {
    heights[i] = heights.front();
    heights[heights.size() - 1 - i] = heights.back();
  }
}

// De Boor's way. Beyond its ends the wall is straight.
double FilletedPlate::HeightAt(double x, double &slope) const {
  const double t = std::clamp(x / kPiece, 0.0, double(pieces));
  const int piece = std::min(static_cast<int>(t), pieces - 1);
  double points[kDegree + 1];
  std::copy_n(heights.begin() + piece, kDegree + 1, points);
  for (int level = 1; level <= kDegree; ++level) {
    if (level == kDegree) slope = (points[kDegree] - points[kDegree - 1]) * kDegree / kPiece;
    for (int i = kDegree; i >= level; --i) {
      const double from = KnotAt(piece + i, pieces), to = KnotAt(piece + i + kDegree + 1 - level, pieces);
      points[i] = points[i - 1] + (points[i] - points[i - 1]) * (t - from) / (to - from);
    }
  }
  return points[kDegree];
}

Vec3 FilletedPlate::PointAt(double x, double z, double outwards) const {
  double slope = 0;
  const double y = HeightAt(x, slope), along = outwards / std::hypot(1, slope);
  return ToWorld(frame, {x - slope * along, y + along, z});
}

std::vector<Vec3> FilletedPlate::LineAt(double z, double outwards) const {
  const double from = -beyond, to = pieces * kPiece + beyond;
  const int count = 2 * pieces + 2;
  std::vector<Vec3> points;
  for (int i = 0; i <= count; ++i) points.push_back(PointAt(from + (to - from) * i / count, z, outwards));
  return points;
}

// The removed corner is a square without a quarter of a circle. Its way is as long as the wall, since that ends in the
// direction in which it begins.
double FilletedPlate::Volume() const {
  constexpr int kSteps = 100'000;
  const double from = -beyond, step = (pieces * kPiece + 2 * beyond) / kSteps;
  double area = 0, length = 0;
  for (int i = 0; i < kSteps; ++i) {
    double slope = 0;
    area += (kDepth + HeightAt(from + (i + 0.5) * step, slope)) * step;
    length += std::hypot(1, slope) * step;
  }
  return area * kHeight - length * radius * radius * (1 - kPi / 4);
}

int FilletedPlate::AddList(XType type, const std::vector<double> &values) {
  return data->Add(type, {{XField::Values, values}});
}

int FilletedPlate::AddPlane(const Vec3 &at, const Vec3 &outwards) {
  const Vec3 across = outwards.x == 0 ? kAxisX : kAxisZ;
  return data->Add(XType::Plane, {{XField::P, ToWorld(frame, at)},
                                  {XField::A, ToWorld(frame.axes, outwards)},
                                  {XField::X, ToWorld(frame.axes, across)}});
}

// A swept curve, or a surface of splines. The natural normal points inwards.
int FilletedPlate::AddWall() {
  const bool isSwept = random.Chance();
  const int count = static_cast<int>(heights.size());
  // Within the wall, or beyond it.
  const double low = kHeight * (beyond > 0 ? 0.1 : -1), high = kHeight * (beyond > 0 ? 0.2 : 2);
  std::vector<double> values, knots, mults(pieces + 1, 1);
  for (int i = 0; i < count; ++i) {
    const double x = (KnotAt(i + 1, pieces) + KnotAt(i + 2, pieces) + KnotAt(i + 3, pieces)) / kDegree * kPiece;
    for (const double z : {low, high}) {
      const Vec3 place = ToWorld(frame, {x, heights[i], z});
      values.insert(values.end(), {place.x, place.y, place.z});
      if (isSwept) break;
    }
  }
  for (int i = 0; i <= pieces; ++i) knots.push_back(i);
  mults.front() = mults.back() = kDegree + 1;
  const int points = AddList(XType::ControlPoints, values), allKnots = AddList(XType::Knots, knots),
            allMults = AddList(XType::Multiplicities, mults);
  if (isSwept) {
    const int nurbs = data->Add(XType::BCurveData, {{XField::Degree, kDegree},
                                                    {XField::Count, count},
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
                                                    {XField::UCount, count},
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

int FilletedPlate::AddIntersection(int surface, int other, double z, double outwards) {
  const int chart = data->Add(XType::Chart, {{XField::Points, LineAt(z, outwards)}, {XField::Scale, 1}});
  return data->Add(XType::Intersection, {{XField::Surfaces, std::vector{surface, other}}, {XField::Chart, chart}});
}

int FilletedPlate::AddTo(TransmitWriter &to) {
  data = &to;
  TransmitBody body(to);
  const double centre = kHeight - radius;
  const int wall = AddWall(), bottom = AddPlane({}, -kAxisZ), top = AddPlane({0, 0, kHeight}, kAxisZ);
  const int offset = to.Add(XType::Offset, {{XField::Surface, wall}, {XField::Offset, radius}});
  const int spine = AddIntersection(offset, AddPlane({0, 0, centre}, kAxisZ), centre, -radius);
  const int fillet = to.Add(XType::Blend, {{XField::Kind, 'R'},
                                           {XField::Supports, std::vector{wall, top}},
                                           {XField::Spine, spine},
                                           {XField::Range, std::vector<double>{radius, radius}}});
  const int boundary = to.Add(XType::BlendBoundary, {{XField::Blend, fillet}});

  // The outlines of both ends: back below and above, the fillet's two ends, and the wall below.
  constexpr int kCorners = 5;
  int corners[2][kCorners], sides[2][kCorners], along[kCorners];
  for (const int end : {0, 1}) {
    const double x = end ? pieces * kPiece + beyond : -beyond;
    const Vec3 places[] = {ToWorld(frame, {x, -kDepth, 0}), ToWorld(frame, {x, -kDepth, kHeight}),
                           PointAt(x, kHeight, -radius), PointAt(x, centre), PointAt(x, 0)};
    for (int i = 0; i < kCorners; ++i) corners[end][i] = body.AddVertex(places[i]);
    const int arc = to.Add(XType::Circle, {{XField::P, PointAt(x, centre, -radius)},
                                           {XField::A, ToWorld(frame.axes, -kAxisX)},
                                           {XField::X, ToWorld(frame.axes, kAxisZ)},
                                           {XField::Radius, radius}});
    for (int i = 0; i < kCorners; ++i) {
      const int from = corners[end][i], next = corners[end][(i + 1) % kCorners];
      sides[end][i] = i == 2 ? body.AddEdge(arc, from, next) : body.AddLine(from, next);
    }
  }
  const int curves[] = {0, 0, AddIntersection(top, boundary, kHeight, -radius),
                        AddIntersection(wall, boundary, centre, 0), AddIntersection(wall, bottom, 0, 0)};
  for (int i = 0; i < kCorners; ++i) {
    const int from = corners[0][i], next = corners[1][i];
    along[i] = curves[i] ? body.AddEdge(curves[i], from, next) : body.AddLine(from, next);
  }
  const int surfaces[] = {AddPlane({0, -kDepth, 0}, -kAxisY), top, fillet, wall, bottom};
  for (int i = 0; i < kCorners; ++i) {
    const int next = (i + 1) % kCorners;
    body.AddFace(surfaces[i], surfaces[i] == wall ? '-' : '+',
                 {{{along[i]}, {sides[1][i]}, {along[next], false}, {sides[0][i], false}}});
  }
  TransmitBody::Loop first, last;
  for (int i = 0; i < kCorners; ++i) {
    first.push_back({sides[0][i]});
    last.push_back({sides[1][kCorners - 1 - i], false});
  }
  body.AddFace(AddPlane({-beyond, 0, 0}, -kAxisX), '+', {first});
  body.AddFace(AddPlane({pieces * kPiece + beyond, 0, 0}, kAxisX), '+', {last});
  return body.Finish();
}
