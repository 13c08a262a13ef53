// Surfaces and extrusions.
#include <algorithm>

#include "kits/opennurbs/shapes.h"

namespace {

using Surface = std::optional<NlibSurface>;

// The one gate for the surfaces built below, so that callers need only test for none.
Surface Checked(NlibSurface surface) {
  return E_surdef(surface) == Status::Ok ? Surface(std::move(surface)) : std::nullopt;
}

// The net that `combine` makes of each pair of control points.
template <class Combine>
Surface ProductOf(const NlibCurve &u, const NlibCurve &v, ON_BinaryArchive &archive, Combine &&combine) {
  // Two short curves can give a huge net, so its size is charged before it is built.
  if (!archive.Spend(std::ssize(u.points) * std::ssize(v.points) * sizeof(NlibPoint))) return std::nullopt;
  // `combine` must be affine in each argument while the other is held; then multiplied weights
  // give the exact product surface. In the net v runs fastest.
  NlibSurface surface{u.knots, v.knots};
  for (const NlibPoint &a : u.points) {
    for (const NlibPoint &b : v.points)
      surface.net.push_back(NlibPointAt(combine(A_extpoc(a), A_extpoc(b)), a.weight * b.weight));
  }
  return Checked(std::move(surface));
}

NlibCurve LineOver(const Interval &range, const Vec3 &from, const Vec3 &to) {
  return {{1, {range.from, range.from, range.to, range.to}}, {NlibPointAt(from), NlibPointAt(to)}};
}

Surface ReadPlane(Chunk &data) {
  const ChunkVersion version = data.Version();
  const CoordFrame plane = data.Plane();
  const Interval u = data.Range(), v = data.Range();
  // Later versions give the extents apart from the parameters: with u from 0 to 1 and x from -5 to
  // 5, u = 0.5 lies at x = 0. Earlier ones use the parameters as lengths.
  const Interval x = version.minor >= 1 ? data.Range() : u, y = version.minor >= 1 ? data.Range() : v;
  return ProductOf(LineOver(u, plane.axes.x * x.from, plane.axes.x * x.to),
                   LineOver(v, plane.axes.y * y.from, plane.axes.y * y.to), data.archive,
                   [&](const Vec3 &a, const Vec3 &b) { return plane.origin + a + b; });
}

Surface ReadRevolution(Chunk &data) {
  const ChunkVersion version = data.Version();
  const Vec3 base = data.Point(), axis = UnitOrZero(data.Point() - base);
  const Interval angles = data.Range(), range = version.major == 2 ? data.Range() : angles;
  data.Skip(48);
  const bool transposed = data.Int();
  const StoredCurve stored = data.Byte() ? ReadCurve(ReadObject(data)) : StoredCurve{};
  // A unit circle whose points serve as cosine and sine in `turn`, with `range` as its parameters.
  const ArcSegment arc{{}, kAxisX, kAxisY, angles, range};
  if (stored.empty() || axis == Vec3{} || !arc.IsSound()) return std::nullopt;
  const NlibCurve profile = FormWithSameParameters(stored);
  const NlibCurve circle = FormWithSameParameters({arc});
  const auto turn = [&](const Vec3 &by, const Vec3 &point) {
    // For the z axis through the origin, the point (2, 0, 5) and `by` (0, 1) have the foot (0, 0,
    // 5) and give (0, 2, 5).
    const Vec3 foot = base + axis * Dot(point - base, axis);
    return foot + (point - foot) * by.x + Cross(axis, point - foot) * by.y;
  };
  if (!transposed) return ProductOf(circle, profile, data.archive, turn);
  // The profile runs along u here, so the arguments swap places.
  return ProductOf(profile, circle, data.archive, [&](const Vec3 &point, const Vec3 &by) { return turn(by, point); });
}

Surface ReadSum(Chunk &data) {
  data.Version();
  const Vec3 base = data.Point();
  data.Skip(48);
  const StoredCurve u = ReadCurve(ReadObject(data)), v = ReadCurve(ReadObject(data));
  if (u.empty() || v.empty()) return std::nullopt;
  return ProductOf(FormWithSameParameters(u), FormWithSameParameters(v), data.archive,
                   [&](const Vec3 &a, const Vec3 &b) { return base + a + b; });
}

struct Extrusion {
  std::vector<StoredCurve> profiles;  // the outer one, then the holes
  std::array<Affine, 2> ends;         // from the plane of the profiles
  std::array<bool, 2> capped{true, true};
  bool transposed = false;
};

void ReadEnds(Chunk &data, Extrusion &extrusion) {
  const Vec3 from = data.Point(), to = data.Point();
  const double shares[2] = {data.Real(), data.Real()};
  const Vec3 y = data.Point(), z = UnitOrZero(to - from), x = Cross(y, z);
  const bool mitred[2] = {data.Byte() != 0, data.Byte() != 0};
  for (int end = 0; end < 2; ++end) {
    const Vec3 normal{data.Read<double>(), data.Read<double>(), data.Read<double>()};
    // The cutting plane as a slope per unit of x and y. The normal (0, -0.6, 0.8) gives slope.y =
    // 0.75, so a point at y = 4 moves 3 along the path. The normal is read even when unused, to
    // keep the place in the data.
    const Vec3 slope = mitred[end] ? normal / -normal.z : Vec3{};
    // The third axis is zero because profiles are flat.
    extrusion.ends[end] = {x + z * slope.x, y + z * slope.y, {}, Lerp(from, to, shares[end])};
  }
}

Extrusion ReadExtrusionFields(Chunk data) {
  Extrusion extrusion;
  data.Skip(4);
  const int minor = data.Int();
  const StoredObject profile = ReadObject(data);
  ReadEnds(data, extrusion);
  data.Skip(16);
  extrusion.transposed = data.Byte();
  // The count is read only from minor 1 on. With several profiles the segments of the curve are
  // the outline and the holes; otherwise the whole curve is one outline.
  extrusion.profiles =
      minor >= 1 && data.Int() > 1 ? ReadSegments(profile) : std::vector<StoredCurve>{ReadCurve(profile)};
  if (minor >= 2) extrusion.capped = {data.Byte() != 0, data.Byte() != 0};
  return extrusion;
}

bool IsClosed(const ON_Curve &curve) {
  const NlibCurve &first = curve.segments.front(), &last = curve.segments.back();
  // The gap is measured against both boxes: two diagonals of 100 allow 2e-4.
  const double size = Length(bbox_Size(N_curbox(first))) + Length(bbox_Size(N_curbox(last)));
  return Distance(nlib_PointAt(first, first.knots.Low()), nlib_PointAt(last, last.knots.High())) <= 1e-6 * size;
}

// The plane of a cap. Its parameters are the coordinates of the profiles, so that the profiles are its trims.
Surface CapSurface(const Affine &end, const ON_Curve &outline, ON_BinaryArchive &archive) {
  BoundingBox box;
  for (const NlibCurve &segment : outline.segments) {
    // Positive weights keep a curve within the hull of its control points, so the box holds the
    // whole outline.
    for (const NlibPoint &point : segment.points) bbox_AddPoint(box, A_extpoc(point));
  }
  return ProductOf(LineOver({box.min.x, box.max.x}, end.x * box.min.x, end.x * box.max.x),
                   LineOver({box.min.y, box.max.y}, end.y * box.min.y, end.y * box.max.y), archive,
                   [&](const Vec3 &a, const Vec3 &b) { return end.origin + a + b; });
}

void AddFace(Surface surface, std::vector<ON_Curve> loops, bool turned, StoredBrep &stored) {
  // A surface that fails is counted, and the other faces stay.
  stored.lostFaces += !surface;
  if (!surface) return;
  stored.brep.faces.push_back({std::move(*surface), std::move(loops)});
  if (turned) TurnOver(stored.brep.faces.back());
}

}  // namespace

Surface ReadBareNurbsSurface(Chunk &data) {
  data.Version();
  const int dimension = data.Int(), rational = data.Int(), uOrder = data.Int(), vOrder = data.Int();
  data.Skip(8 + 56);
  // The braces keep the order of the file: u knots, v knots, points.
  return Checked({ReadKnots(data, uOrder), ReadKnots(data, vOrder), ReadControlPoints(data, dimension, rational)});
}

Surface ReadSurface(StoredObject object) {
  switch (object.kind) {
    case ON_Class::NurbsSurface: return ReadBareNurbsSurface(object.data);
    case ON_Class::PlaneSurface: return ReadPlane(object.data);
    case ON_Class::Revolution: return ReadRevolution(object.data);
    case ON_Class::SumSurface: return ReadSum(object.data);
    default: return std::nullopt;
  }
}

StoredBrep ReadExtrusion(Chunk &data) {
  const Extrusion extrusion = ReadExtrusionFields(data.Wrapper());
  // A single bad profile gives up the whole body, counted as one lost face.
  if (extrusion.profiles.empty() || std::ranges::any_of(extrusion.profiles, &StoredCurve::empty))
    return {.lostFaces = 1};
  StoredBrep stored;
  std::vector<ON_Curve> loops;
  // The line's two control points lie at x = 0 and x = 1 and so pick the start or the end map.
  const auto atEnd = [&](const Vec3 &point, const Vec3 &end) { return extrusion.ends[end.x > 0](point); };
  for (const StoredCurve &profile : extrusion.profiles) {
    AddFace(ProductOf(FormWithSameParameters(profile), LineOver({0, 1}, {}, kAxisX), data.archive, atEnd), {},
            extrusion.transposed, stored);
    loops.push_back(ExactForm(profile));
  }
  for (int end = 0; end < 2 && IsClosed(loops.front()); ++end) {
    if (!extrusion.capped[end]) continue;
    // Both caps look along the path at first, so the one at the start must be turned to look
    // outwards and the other not. A transposed extrusion reverses this, as it does for the walls.
    AddFace(CapSurface(extrusion.ends[end], loops.front(), data.archive), loops, (end == 0) != extrusion.transposed,
            stored);
  }
  return stored;
}
