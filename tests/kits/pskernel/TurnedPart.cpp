/*
 * Draws a random profile that leaves the axis at the bottom and comes back to it at the top, sums
 * up the volume and area of the solid it sweeps, and writes that solid as a body. The profile is
 * fixed by the constructor, while AddTo draws anew how each surface and ring is told, so Volume
 * and Area hold for whatever it writes. AddTo makes the edges first and then the faces that share
 * them. Place and Direction carry the profile into space for all of them.
 */
#include "kits/pskernel/TurnedPart.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace {

constexpr double kNaN = std::numeric_limits<double>::quiet_NaN();
// Only arcs are held to this; a sloping line may still halve its radius.
constexpr double kLeastRadius = 0.004;

// The radius of 0 is what marks a piece as straight everywhere below.
ProfilePiece Line(const ProfilePoint &from, const ProfilePoint &to) { return {from, to, {}, 0}; }

// The height takes the radius without its sign, so both kinds of arc rise with the angle. With a
// radius of -0.01 and an angle of 0 the arc ends 0.01 nearer to the axis than its centre.
ProfilePiece Arc(const ProfilePoint &from, const ProfilePoint &centre, double radius, double toAngle) {
  return {
      from, {centre.r + radius * std::cos(toAngle), centre.z + std::abs(radius) * std::sin(toAngle)}, centre, radius};
}

// Rises, and ends off the axis.
ProfilePiece RandomPiece(const ProfilePoint &from, bool canBeFlat, Random &random) {
  // From a radius of 0.01 this goes out to between 0.011 and 0.02, or in to between 0.005 and
  // 0.0095, so it can't reach the axis.
  const double wide = from.r + (random.Chance() ? 1 : -0.5) * random.Real(0.1, 1) * from.r,
               high = from.z + random.Real(0.002, 0.02);
  switch (random.Int(0, canBeFlat ? 3 : 2)) {
    case 0: return Line(from, {from.r, high});
    case 1: return Line(from, {wide, high});
    case 2: {
      const double radius = random.Real(0.003, 0.03) * (random.Chance() ? 1 : -1);
      // Both angles stay within a quarter turn of 0. There the height grows with the angle, and
      // AngleAt can get the angle back from the height alone.
      const double start = random.Real(-1.4, 0.5), end = random.Real(start + 0.3, 1.5);
      // Solved backwards from the start angle, so that the arc begins exactly at `from`.
      const ProfilePoint centre{from.r - radius * std::cos(start), from.z - std::abs(radius) * std::sin(start)};
      const ProfilePiece arc = Arc(from, centre, radius, end);
      // An arc that bulges outwards is narrowest at one of its ends. One that bulges inwards is
      // narrowest at angle 0, which is taken even if the arc doesn't pass it.
      const double narrowest = std::min(arc.to.r, radius < 0 ? centre.r + radius : from.r);
      return narrowest >= kLeastRadius ? arc : Line(from, {from.r, high});
    }
    default: return Line(from, {wide, from.z});
  }
}

// From the axis to a point, or back again: a disc, a cone, a cap of a ball, or the tip of a ring that closes on its
// axis.
ProfilePiece RandomEnd(const ProfilePoint &at, bool isTop, Random &random) {
  const double side = isTop ? 1 : -1, height = random.Real(0.3, 1.5) * at.r;
  ProfilePiece end = Line(at, {0, at.z + side * height});
  const int kind = random.Int(0, 3);
  if (kind == 0) end.to.z = at.z;
  if (kind >= 2) {
    // The centre lies on the axis, or beyond it.
    end.centre = {kind == 2 ? 0 : -random.Real(0.1, 1) * at.r, at.z - side * random.Real(-0.3, 1) * at.r * (kind == 2)};
    // Makes the arc pass through `at`. For a point at radius 0.01 and a centre at -0.005 the
    // radius is 0.015, and the arc meets the axis about 0.0141 above or below the centre.
    end.radius = std::hypot(at.r - end.centre.r, at.z - end.centre.z);
    end.to.z = end.centre.z + side * std::sqrt(end.radius * end.radius - end.centre.r * end.centre.r);
  }
  // The piece was built towards the axis, but the profile runs upwards, so the bottom one has to
  // start there.
  if (!isTop) std::swap(end.from, end.to);
  return end;
}

}  // namespace

double ProfilePiece::AngleAt(const ProfilePoint &point) const {
  // Rounding can push the quotient just past 1 at the pole of a ball, where asin would give NaN
  // without the clamp.
  return std::asin(std::clamp((point.z - centre.z) / std::abs(radius), -1.0, 1.0));
}

ProfilePoint ProfilePiece::At(double share) const {
  if (radius == 0) return {from.r + (to.r - from.r) * share, from.z + (to.z - from.z) * share};
  // Shares the angle rather than the height, so equal shares are equal lengths of arc.
  const double turn = AngleAt(from) + (AngleAt(to) - AngleAt(from)) * share;
  return {centre.r + radius * std::cos(turn), centre.z + std::abs(radius) * std::sin(turn)};
}

TurnedPart::TurnedPart(Random &itsRandom) : random(itsRandom), frame(random.Frame(0.05)) {
  // Otherwise the angle stays exactly kTwoPi, which IsWhole compares for; 6 is less than a full
  // turn, so a drawn angle can't be mistaken for it.
  if (random.Chance()) angle = random.Real(0.3, 6);
  profile = {RandomEnd({random.Real(0.005, 0.02), 0}, false, random)};
  // A flat piece may not follow another, or both would lie in one plane.
  bool canBeFlat = profile[0].from.z != profile[0].to.z;
  for (int pieces = random.Int(0, 3); pieces-- > 0;) {
    profile.push_back(RandomPiece(profile.back().to, canBeFlat, random));
    canBeFlat = profile.back().from.z != profile.back().to.z;
  }
  // Keeps the top, which may be a disc, out of the plane of a flat last piece. With a disc at the
  // bottom and no piece between, it is also what gives the part its height.
  if (!canBeFlat) profile.push_back(Line(profile.back().to, {profile.back().to.r, profile.back().to.z + 0.01}));
  profile.push_back(RandomEnd(profile.back().to, true, random));
}

Vec3 TurnedPart::Direction(const ProfilePoint &step, double turn) const {
  return ToWorld(frame.axes, {step.r * std::cos(turn), step.r * std::sin(turn), step.z});
}
Vec3 TurnedPart::Place(const ProfilePoint &point, double turn) const { return frame.origin + Direction(point, turn); }

double TurnedPart::Volume() const {
  constexpr int kSteps = 2000;
  double sum = 0;
  for (const ProfilePiece &piece : profile) {
    for (int i = 0; i < kSteps; ++i) {
      const ProfilePoint a = piece.At(double(i) / kSteps), b = piece.At(double(i + 1) / kSteps);
      // The mean of r squared over a slice of a cone, times its height. It is exact for straight
      // pieces, and flat ones add nothing. Half the angle turns the sum into a volume: a full
      // cylinder of radius 0.01 and height 0.01 sums to 1e-6, times pi.
      sum += (a.r * a.r + a.r * b.r + b.r * b.r) / 3 * (b.z - a.z);
    }
  }
  return sum * angle / 2;
}

double TurnedPart::Area() const {
  constexpr int kSteps = 2000;
  double turned = 0, flat = 0;
  for (const ProfilePiece &piece : profile) {
    for (int i = 0; i < kSteps; ++i) {
      const ProfilePoint a = piece.At(double(i) / kSteps), b = piece.At(double(i + 1) / kSteps);
      turned += (a.r + b.r) / 2 * std::hypot(b.r - a.r, b.z - a.z);
      // The area between the profile and the axis, which a part that isn't whole shows twice, once
      // at each end of its turn.
      flat += (a.r + b.r) / 2 * (b.z - a.z);
    }
  }
  return turned * angle + (IsWhole() ? 0 : 2 * flat);
}

// Told by the part's own axis. `larger` is the distance of a surface outside it, from which it is then offset.
int TurnedPart::AddPlain(const ProfilePiece &piece, double larger, char &sense) {
  const Vec3 axis = Direction({0, 1}), across = Direction({1, 0}, random.Real(0, kTwoPi));
  const double dr = piece.to.r - piece.from.r, dz = piece.to.z - piece.from.z, length = std::hypot(dr, dz);
  TransmitWriter::Values values{{XField::A, axis}, {XField::X, across}};
  if (piece.radius != 0) {
    const bool isBall = piece.centre.r == 0;
    // The natural normal leads away from the centre of the arc. Where the arc bulges inwards the
    // material lies on that side, so the normal has to be turned.
    sense = piece.radius > 0 ? '+' : '-';
    values.insert({XField::P, Place({0, piece.centre.z})});
    values.insert({XField::Radius, isBall ? piece.radius + larger : piece.centre.r});
    if (!isBall) values.insert({XField::Radius2, std::abs(piece.radius) + larger});
    return data->Add(isBall ? XType::Sphere : XType::Torus, values);
  }
  if (dz == 0) {
    // The plane's normal points up the axis. A profile that runs inwards has its material below,
    // one that runs outwards has it above.
    sense = dr < 0 ? '+' : '-';
    values.insert({XField::P, Place({0, piece.from.z + larger})});
    return data->Add(XType::Plane, values);
  }
  sense = '+';
  // The middle is off the axis even if one end is the tip of a cone, so the radius told there
  // isn't zero.
  const ProfilePoint middle = piece.At(0.5);
  values.insert({XField::P, Place({0, middle.z - larger * dr / length})});
  // Moves the middle along the outward normal. For a piece that goes 3 outwards and 4 up, the sine
  // is 0.6 and the cosine 0.8; a `larger` of 1 adds 0.8 to the radius and takes 0.6 off the
  // height.
  values.insert({XField::Radius, middle.r + larger * dz / length});
  if (dr == 0) return data->Add(XType::Cylinder, values);
  values.insert({XField::Sin, dr / length});
  values.insert({XField::Cos, dz / length});
  return data->Add(XType::Cone, values);
}

// A ball that rolls along a circle, between the cones or planes that touch it at both ends of the piece, or along one
// of these ends itself.
int TurnedPart::AddBall(const ProfilePiece &piece, char &sense) {
  sense = piece.radius > 0 ? '+' : '-';
  const auto circle = [&](const ProfilePoint &at) {
    return data->Add(XType::Circle, {{XField::P, Place({0, at.z})},
                                     {XField::A, Direction({0, 1})},
                                     {XField::X, Direction({1, 0})},
                                     {XField::Radius, at.r}});
  };
  // 0 is the lower end and 1 the upper; 2 and 3 match neither, so half of the balls roll between
  // two surfaces.
  const int edge = random.Int(0, 3);  // the end that is one, if any
  std::vector<int> supports;
  for (const ProfilePoint &end : {piece.from, piece.to}) {
    const double share = 1e-3 / std::abs(piece.radius);
    // A step of 1e-3 along the tangent: the way from the centre to the end, turned by a right
    // angle and scaled. The line through both points thus touches the arc at its end.
    const ProfilePoint beyond{end.r - (end.z - piece.centre.z) * share, end.z + (end.r - piece.centre.r) * share};
    char unused;
    if (edge == std::ssize(supports)) {
      supports.push_back(data->Add(XType::Blend, {{XField::Kind, 'R'}, {XField::Spine, circle(end)}}));
    } else {
      // Ordered by height, as AddPlain needs a rising line for its cone. The step leads downwards
      // when the radius is negative.
      supports.push_back(AddPlain(beyond.z > end.z ? Line(end, beyond) : Line(beyond, end), 0, unused));
    }
  }
  return data->Add(XType::Blend, {{XField::Kind, edge < 2 ? 'E' : 'R'},
                                  {XField::Supports, supports},
                                  {XField::Spine, circle(piece.centre)},
                                  {XField::Range, std::vector<double>{piece.radius, -piece.radius}}});
}

// A quarter of a circle has three control points, of which the middle one weighs less.
int TurnedPart::AddSplineSurface(const ProfilePiece &piece) {
  std::vector<double> values;
  for (int i = 0; i <= 8; ++i) {
    const double weight = i % 2 ? std::sqrt(0.5) : 1;
    for (const ProfilePoint &end : {piece.from, piece.to}) {
      // The odd points are the corners between the tangents, 1.414 times as far out, with a weight
      // of 0.707. The whole place is then multiplied by its weight, since the list holds weighted
      // coordinates. The two ends of the piece alternate, so V runs fastest.
      const Vec3 place = Place({end.r / weight, end.z}, i * kPi / 4) * weight;
      values.insert(values.end(), {place.x, place.y, place.z, weight});
    }
  }
  const auto list = [&](XType type, const std::vector<double> &of) { return data->Add(type, {{XField::Values, of}}); };
  const int nurbs = data->Add(XType::BSurfaceData, {{XField::UDegree, 2},
                                                    {XField::VDegree, 1},
                                                    {XField::UCount, 9},
                                                    {XField::VCount, 2},
                                                    {XField::UKnotCount, 5},
                                                    {XField::VKnotCount, 2},
                                                    {XField::Rational, 1},
                                                    {XField::Dimension, 4},
                                                    {XField::ControlPoints, list(XType::ControlPoints, values)},
                                                    {XField::UMults, list(XType::Multiplicities, {3, 2, 2, 2, 3})},
                                                    {XField::VMults, list(XType::Multiplicities, {2, 2})},
                                                    {XField::UKnots, list(XType::Knots, {0, 1, 2, 3, 4})},
                                                    {XField::VKnots, list(XType::Knots, {0, 1})}});
  return data->Add(XType::BSurface, {{XField::Nurbs, nurbs}});
}

int TurnedPart::AddSurface(const ProfilePiece &piece, char &sense) {
  const bool isFlat = piece.from.z == piece.to.z, isCylinder = piece.radius == 0 && piece.from.r == piece.to.r;
  // The ball has to stay well clear of the axis it is led around.
  const bool isBlend = piece.radius != 0 && piece.centre.r > std::abs(piece.radius) * 1.2;
  const bool isTip = piece.radius != 0 && piece.centre.r <= std::abs(piece.radius);  // the whole ring meets the axis
  sense = '+';
  // A form that doesn't fit the piece breaks out of the switch, and the piece is told plainly
  // instead.
  switch (random.Int(0, 4)) {
    case 0:
      if (isFlat) break;
      Tell("spun");
      // The profile curve rises, and upwards crossed with the way of turning points at the axis.
      // The spline surface has the turn first and the rise second, so its normal points outwards
      // and keeps '+'.
      sense = '-';
      return data->Add(XType::Spun, {{XField::Curve, AddProfileCurve(piece, random.Real(0, kTwoPi))},
                                     {XField::P, Place({0, random.Real(-1, 1)})},
                                     {XField::A, Direction({0, 1})},
                                     {XField::T0, isTip ? piece.AngleAt(piece.from) : kNaN},
                                     {XField::T1, isTip ? piece.AngleAt(piece.to) : kNaN}});
    case 1:
      if (!isCylinder) break;
      Tell("swept");
      return data->Add(XType::Swept, {{XField::Curve, AddRing(piece.from)}, {XField::D, Direction({0, 1})}});
    case 2: {
      if (isTip) break;
      Tell("offset");
      // A cylinder of radius 0.01 with 0.001 here gets a base of 0.011 and an offset of -0.001. If
      // the base is turned round, its normal points inwards and the offset is +0.001.
      const double by = random.Real(0, 0.002);
      const int base = AddPlain(piece, by, sense);
      const bool isTurned = random.Chance();
      data->Set(base, XField::Sense, isTurned ? '-' : '+');
      return data->Add(XType::Offset, {{XField::Surface, base}, {XField::Offset, isTurned ? by : -by}});
    }
    case 3:
      if (isFlat || piece.radius != 0) break;
      Tell("spline");
      return AddSplineSurface(piece);
    default:
      if (!isBlend) break;
      Tell("blend");
      return AddBall(piece, sense);
  }
  Tell("plain");
  return AddPlain(piece, 0, sense);
}

int TurnedPart::AddProfileCurve(const ProfilePiece &piece, double turn) {
  if (piece.radius == 0) {
    const ProfilePoint step{piece.to.r - piece.from.r, piece.to.z - piece.from.z};
    return data->Add(XType::Line,
                     {{XField::P, Place(piece.from, turn)}, {XField::D, UnitOrZero(Direction(step, turn))}});
  }
  // Its angle rises with the height: from the outside to the top.
  const Vec3 outwards = Direction({piece.radius > 0 ? 1.0 : -1.0, 0}, turn);
  // Crossing this axis with `outwards` gives the part's own axis, so the circle climbs as its
  // angle grows, for either sign of the radius.
  return data->Add(XType::Circle, {{XField::P, Place(piece.centre, turn)},
                                   {XField::A, Cross(outwards, Direction({0, 1}))},
                                   {XField::X, outwards},
                                   {XField::Radius, std::abs(piece.radius)}});
}

int TurnedPart::AddRingSpline(const ProfilePoint &point) {
  std::vector<double> values;
  for (int i = 0; i <= 8; ++i) {
    const double weight = i % 2 ? std::sqrt(0.5) : 1;
    // The same nine weighted points as one row of the spline surface; the first and the last
    // coincide and close the ring.
    const Vec3 place = Place({point.r / weight, point.z}, i * kPi / 4) * weight;
    values.insert(values.end(), {place.x, place.y, place.z, weight});
  }
  const auto list = [&](XType type, const std::vector<double> &of) { return data->Add(type, {{XField::Values, of}}); };
  const int nurbs = data->Add(XType::BCurveData, {{XField::Degree, 2},
                                                  {XField::Count, 9},
                                                  {XField::KnotCount, 5},
                                                  {XField::Rational, 1},
                                                  {XField::Dimension, 4},
                                                  {XField::ControlPoints, list(XType::ControlPoints, values)},
                                                  {XField::Mults, list(XType::Multiplicities, {3, 2, 2, 2, 3})},
                                                  {XField::Knots, list(XType::Knots, {0, 1, 2, 3, 4})}});
  return data->Add(XType::BCurve, {{XField::Nurbs, nurbs}});
}

int TurnedPart::AddRing(const ProfilePoint &point) {
  if (random.Chance(0.3)) {
    Tell("spline-ring");
    return AddRingSpline(point);
  }
  return data->Add(XType::Circle, {{XField::P, Place({0, point.z})},
                                   {XField::A, Direction({0, 1})},
                                   {XField::X, Direction({1, 0}, random.Real(0, kTwoPi))},
                                   {XField::Radius, point.r}});
}

// Of a ring without a vertex, which may begin anywhere on its curve.
int TurnedPart::AddWholeRing(const ProfilePoint &point) {
  const int ring = AddRing(point);
  if (random.Chance()) return ring;
  Tell("trimmed");
  const Vec3 start = Place(point, random.Real(0, kTwoPi));
  // Both ends are the same point, so the trimmed curve is the full ring begun at `start`.
  return data->Add(XType::TrimmedCurve, {{XField::Basis, ring}, {XField::P1, start}, {XField::P2, start}});
}

int TurnedPart::AddTo(TransmitWriter &to) {
  data = &to;
  TransmitBody body(to);
  const int count = static_cast<int>(profile.size());
  // Rings lie between the pieces; the ends of a part that isn't whole have vertices and the profile as edges.
  std::vector<int> rings, starts, ends, startLines, endLines;
  // Ring i lies below piece i and ring i + 1 above it, so there is one more than there are pieces.
  // The two on the axis are -1, as they have no length.
  for (int i = 0; i <= count; ++i) {
    const ProfilePoint point = i < count ? profile[i].from : profile.back().to;
    const bool isTip = i == 0 || i == count;
    if (!IsWhole()) {
      starts.push_back(body.AddVertex(Place(point)));
      // At a tip both ends of the turn meet on the axis and must share one vertex.
      ends.push_back(isTip ? starts.back() : body.AddVertex(Place(point, angle)));
    }
    rings.push_back(isTip       ? -1
                    : IsWhole() ? body.AddEdge(AddWholeRing(point))
                                : body.AddEdge(AddRing(point), starts[i], ends[i]));
  }
  for (int i = 0; i < count && !IsWhole(); ++i) {
    startLines.push_back(body.AddEdge(AddProfileCurve(profile[i], 0), starts[i], starts[i + 1]));
    endLines.push_back(body.AddEdge(AddProfileCurve(profile[i], angle), ends[i], ends[i + 1]));
  }
  // Each edge ends up in two loops, once forwards and once backwards. A ring runs forwards in the
  // face above it and backwards in the one below.
  for (int i = 0; i < count; ++i) {
    char sense = '+';
    const int surface = AddSurface(profile[i], sense);
    if (random.Chance()) {  // the same, told the other way round
      to.Set(surface, XField::Sense, '-');
      // Turning the surface and the face together leaves the outside of the part where it was.
      sense = sense == '+' ? '-' : '+';
    }
    std::vector<TransmitBody::Loop> loops;
    if (IsWhole()) {
      if (rings[i] >= 0) loops.push_back({{rings[i]}});
      if (rings[i + 1] >= 0) loops.push_back({{rings[i + 1], false}});
      const bool hasTip = loops.size() < 2 && profile[i].from.z != profile[i].to.z && profile[i].centre.r != 0;
      if (hasTip) loops.push_back({});
    } else {
      // Along the lower ring, up the end line, back along the upper ring and down the start line.
      // At a tip the missing ring leaves three sides, which still meet.
      TransmitBody::Loop loop;
      if (rings[i] >= 0) loop.push_back({rings[i]});
      loop.push_back({endLines[i]});
      if (rings[i + 1] >= 0) loop.push_back({rings[i + 1], false});
      loop.push_back({startLines[i], false});
      loops = {loop};
    }
    body.AddFace(surface, sense, loops);
  }
  if (!IsWhole()) {
    // Runs from the top tip down to the bottom one and closes both end faces, which use it in
    // opposite directions.
    const int axis = body.AddLine(starts.back(), starts.front());
    TransmitBody::Loop start, end;
    for (int i = 0; i < count; ++i) {
      start.push_back({startLines[i]});
      // Taken from the top down and backwards, since this face is seen from the other side than
      // the one at the start.
      end.push_back({endLines[count - 1 - i], false});
    }
    start.push_back({axis});
    end.push_back({axis, false});
    const auto addPlane = [&](double turn, char sense, const TransmitBody::Loop &loop) {
      // Points the way the part turns: into the material at turn 0, hence '-', and out of it at
      // `angle`, hence '+'.
      const Vec3 across = Direction({1, 0}, turn + kPi / 2);
      body.AddFace(
          data->Add(XType::Plane, {{XField::P, Place({}, turn)}, {XField::A, across}, {XField::X, Direction({0, 1})}}),
          sense, {loop});
    };
    addPlane(0, '-', start);
    addPlane(angle, '+', end);
  }
  return body.Finish();
}
