/*
 * Turns the fields of one DWG entity into the matching shape. ShapeOf picks a reader by the
 * object's type, and the readers share a DwgObject that moves forward with every read. A field
 * that no shape needs must therefore still be read or skipped to reach the next one, and reads
 * must not be reordered. Several reads in one braced list are sound because such lists are
 * evaluated from left to right. The older polylines and the meshes take their points from child
 * objects through context.forChildren, which reads the list of children from the owner, so the
 * owner's flags are taken before it.
 */
#include "kits/drawing/dwg/shapes.h"

namespace {

using enum Release;
using Shape = OdDbEntity::Shape;
using Context = const DwgContext &;

// kOfFrame is tested on the flags of a vertex, the others on those of the polyline or mesh that
// owns it.
constexpr int kClosed = 1, kSmoothed = 4, kOfFrame = 16, kClosedInN = 32;

// A count of 0 or less gives an empty list. Nothing is reserved, so a damaged count claims no
// memory before its elements are read.
template <class Read>
auto ReadList(int count, Read &&read) {
  std::vector<decltype(read())> list;
  while (count-- > 0) list.push_back(read());
  return list;
}

// From release 2000 on the ends are interleaved by axis: start x, end x, start y, end y, then z.
// Each end coordinate is read against the start's as its default. A level line stores no z at all,
// hence the break.
OdDbLine ReadLine(DwgObject &in) {
  if (!in.Since(R2000)) return {in.P(), in.P()};
  OdDbLine line;
  const bool level = in.B();
  for (double Vec3::*axis : {&Vec3::x, &Vec3::y, &Vec3::z}) {
    if (axis == &Vec3::z && level) break;
    line.start.*axis = in.RD();
    line.end.*axis = in.DD(line.start.*axis);
  }
  return line;
}

// Stops right behind the normal, where ShapeOf goes on to read the two angles of an arc.
OdDbCircle ReadCircle(DwgObject &in) {
  OdDbCircle circle{in.P(), in.BD()};
  in.SkipThickness();
  circle.normal = in.Normal();
  return circle;
}

OdDbPolyline ReadLightPolyline(DwgObject &in) {
  enum {
    kNormal = 1,
    kThickness = 2,
    kWidth = 4,
    kElevation = 8,
    kBulges = 16,
    kWidths = 32,
    kIsClosed = 512,
    kIds = 1024
  };
  // The flags tell which of the optional fields are present. Testing them in any other order would
  // read one field as another.
  const int flags = in.BS();
  OdDbPolyline polyline{.closed = (flags & kIsClosed) != 0};
  if (flags & kWidth) in.BD();
  if (flags & kElevation) polyline.elevation = in.BD();
  if (flags & kThickness) in.BD();
  if (flags & kNormal) polyline.normal = in.P();
  // All counts stand before the lists. Those of the ids and widths are read only to get past them,
  // since their lists follow the bulges and are not needed.
  const int count = in.Count(), bulges = flags & kBulges ? in.Count() : 0;
  if (flags & kIds && in.Since(R2010)) in.BL();
  if (flags & kWidths) in.BL();
  std::vector<OdVertex2d> &vertices = polyline.vertices;
  while (std::ssize(vertices) < count) {
    // The first vertex has no predecessor to serve as its default, and before release 2000 no
    // vertex uses one.
    const bool whole = vertices.empty() || !in.Since(R2000);
    // The new vertex is built before push_back adds it, so back() is still the previous one.
    vertices.push_back(whole ? OdVertex2d{in.RD(), in.RD()}
                             : OdVertex2d{in.DD(vertices.back().x), in.DD(vertices.back().y)});
  }
  // The two counts are stored separately. With 4 vertices and 6 bulges only 4 are read, which
  // keeps the index within the vertices.
  for (int i = 0; i < std::min(count, bulges); ++i) vertices[i].bulge = in.BD();
  return polyline;
}

// The weights are either empty or as many as the control points, one read after each point.
void ReadControlPoints(DwgObject &in, OdDbSpline &spline) {
  in.B();
  spline.closed = in.B();
  in.B();
  in.BD();
  in.BD();
  const int knots = in.Count(), points = in.Count();
  const bool weighted = in.B();
  spline.knots = ReadList(knots, [&] { return in.BD(); });
  while (std::ssize(spline.controlPoints) < points) {
    spline.controlPoints.push_back(in.P());
    if (weighted) spline.weights.push_back(in.BD());
  }
}

void ReadFitPoints(DwgObject &in, OdDbSpline &spline) {
  in.BD();
  spline.startTangent = in.P();
  spline.endTangent = in.P();
  spline.fitPoints = ReadList(in.Count(), [&] { return in.P(); });
}

OdDbSpline ReadSpline(DwgObject &in) {
  constexpr std::uint32_t kByFitPoints = 2, kOwnKnots = 15;
  OdDbSpline spline;
  // Up to release 2010 this first number alone decides. From 2013 on it is still read, but the
  // flags overrule it: flags 1 with spacing 0 means fit points, flags 1 with spacing 15 means
  // control points and stored knots.
  bool fitted = in.BL() == kByFitPoints;
  if (in.Since(R2013)) {
    const std::uint32_t flags = in.BL(), spacing = in.BL();
    fitted = flags & 1 && spacing != kOwnKnots;
    spline.spacing = static_cast<OdDbSpline::Spacing>(spacing);
  }
  spline.degree = in.Count();
  if (fitted) {
    ReadFitPoints(in, spline);
  } else {
    ReadControlPoints(in, spline);
  }
  return spline;
}

OdDb2dPolyline Read2dPolyline(DwgObject &in, Context context) {
  OdDb2dPolyline polyline;
  polyline.closed = in.BS() & kClosed;
  in.BS();
  in.BD();
  in.BD();
  in.SkipThickness();
  polyline.elevation = in.BD();
  polyline.normal = in.Normal();
  context.forChildren(in, [&](DwgObject &vertex) {
    // The type is tested first, so the flags are read only from an object that has them here.
    // Vertices of the frame are left out.
    if (vertex.type != DwgType::Vertex2d || vertex.RC() & kOfFrame) return;
    const Vec3 point = vertex.P();
    if (vertex.BD() >= 0) vertex.BD();  // a negative width stands for both
    polyline.vertices.push_back({point.x, point.y, vertex.BD()});
  });
  return polyline;
}

// Relies on the order of DwgType: FaceRecord must stay outside this range, because
// ReadPolyFaceMesh passes its face records here too, after their corners were read.
void AddVertex(DwgObject &vertex, std::vector<Vec3> &points) {
  const bool isVertex = vertex.type >= DwgType::Vertex3d && vertex.type <= DwgType::FaceVertex;
  if (isVertex && !(vertex.RC() & kOfFrame)) points.push_back(vertex.P());
}

// The first byte is passed over; the closed bit is in the second.
OdDb3dPolyline Read3dPolyline(DwgObject &in, Context context) {
  in.RC();
  OdDb3dPolyline polyline{{}, (in.RC() & kClosed) != 0};
  context.forChildren(in, [&](DwgObject &vertex) { AddVertex(vertex, polyline.vertices); });
  return polyline;
}

OdDbPolyFaceMesh ReadPolyFaceMesh(DwgObject &in, Context context) {
  in.BS();
  in.BS();
  OdDbPolyFaceMesh mesh;
  context.forChildren(in, [&](DwgObject &child) {
    // Brings back the sign of a corner number: 0xFFFD becomes -3.
    const auto corner = [&]() -> int { return static_cast<std::int16_t>(child.BS()); };
    if (child.type == DwgType::FaceRecord) mesh.faces.push_back({corner(), corner(), corner(), corner()});
    AddVertex(child, mesh.vertices);
  });
  return mesh;
}

OdDbPolygonMesh ReadPolygonMesh(DwgObject &in, Context context) {
  const int flags = in.BS();
  in.BS();
  // The second pair of sizes counts the smoothed points. With flags 4 and sizes 4, 5, 10, 12 the
  // mesh is 10 by 12, which fits because AddVertex drops the vertices of the frame.
  const int sizes[] = {in.BS(), in.BS(), in.BS(), in.BS()}, first = flags & kSmoothed ? 2 : 0;
  OdDbPolygonMesh mesh{sizes[first], sizes[first + 1], (flags & kClosed) != 0, (flags & kClosedInN) != 0};
  context.forChildren(in, [&](DwgObject &vertex) { AddVertex(vertex, mesh.vertices); });
  return mesh;
}

OdDbFace ReadFace(DwgObject &in) {
  if (!in.Since(R2000)) return {{in.P(), in.P(), in.P(), in.P()}};
  in.B();
  // Leaves out the z of the first corner only. The later corners still read theirs, with the
  // corner before as the default.
  const bool level = in.B();
  OdDbFace face{{Vec3{in.RD(), in.RD(), level ? 0 : in.RD()}}};
  for (int i = 1; i < 4; ++i) {
    const Vec3 &before = face.corners[i - 1];
    face.corners[i] = {in.DD(before.x), in.DD(before.y), in.DD(before.z)};
  }
  return face;
}

Vec3 ReadScale(DwgObject &in) {
  if (!in.Since(R2000)) return in.P();
  // Form 0 stores x, and y and z with x as default; 1 takes x as 1 and stores y and z against it;
  // 2 stores one factor for all axes; 3 stores nothing and means 1, 1, 1.
  const int form = in.BB();
  const double x = form % 2 ? 1 : in.RD();
  return form >= 2 ? Vec3{x, x, x} : Vec3{x, in.DD(x), in.DD(x)};
}

OdDbBlockReference ReadInsert(DwgObject &in, Context context) {
  OdDbBlockReference reference{context.blockAt(in.Reference()), in.P(), ReadScale(in)};
  reference.rotation = in.BD();
  reference.normal = in.P();
  if (in.type != DwgType::InsertArray) return reference;
  // The bit is read in every release, but a count follows it only when it is set and only from
  // release 2004 on. Missing that count would shift the columns and rows.
  if (in.B() && in.Since(R2004)) in.BL();
  reference.columns = in.BS();
  reference.rows = in.BS();
  reference.columnSpacing = in.BD();
  reference.rowSpacing = in.BD();
  return reference;
}

// From release 2000 on a bit of the first byte says that a field is left out.
OdDbText ReadText(DwgObject &in, Context context) {
  enum {
    kNoElevation = 1,
    kNoPoint = 2,
    kNoOblique = 4,
    kNoRotation = 8,
    kNoWidth = 16,
    kNoGeneration = 32,
    kNoHorizontal = 64,
    kNoVertical = 128
  };
  const bool old = !in.Since(R2000);
  const int leftOut = old ? 0 : in.RC();
  // A field that is left out counts as 0 and takes nothing from the object. Calls whose result is
  // dropped, as for the oblique angle, are there to move past the field.
  const auto real = [&](int bit) { return leftOut & bit ? 0 : old ? in.BD() : in.RD(); };
  const double elevation = real(kNoElevation);
  OdDbText text{.style = context.styleAt(in.Reference()), .position = {in.RD(), in.RD(), elevation}};
  Vec3 point;
  if (!(leftOut & kNoPoint))
    point = old ? Vec3{in.RD(), in.RD()} : Vec3{in.DD(text.position.x), in.DD(text.position.y)};
  text.normal = in.Normal();
  in.SkipThickness();
  real(kNoOblique);
  text.rotation = real(kNoRotation);
  // No bit is tested, so the height is read in any case.
  text.height = real(0);
  real(kNoWidth);
  text.text = in.T();
  const auto code = [&](int bit) { return leftOut & bit ? 0 : in.BS(); };
  AlignText({code(kNoGeneration), code(kNoHorizontal), code(kNoVertical)}, point, text);
  return text;
}

OdDbMText ReadMText(DwgObject &in, Context context) {
  OdDbMText text{.style = context.styleAt(in.Reference()), .location = in.P(), .normal = in.P()};
  text.direction = in.P();
  text.referenceWidth = in.BD();
  if (in.Since(R2007)) in.BD();
  text.height = in.BD();
  text.attachment = in.BS();
  text.drawingDirection = in.BS();
  text.actualHeight = in.BD();
  text.actualWidth = in.BD();
  text.text = in.T();
  if (!in.Since(R2000)) return text;
  in.BS();
  text.spacingFactor = in.BD();
  return text;
}

}  // namespace

// Expects the object at the start of its own fields. Another type gives the empty first
// alternative, whose index 0 ShowsAnything in tables.cpp takes as nothing to show.
Shape ShapeOf(DwgObject &in, const DwgContext &context) {
  switch (in.type) {
    case DwgType::Line: return ReadLine(in);
    case DwgType::Point: return OdDbPoint{in.P()};
    case DwgType::Circle: return ReadCircle(in);
    case DwgType::Arc: return OdDbArc{ReadCircle(in), in.BD(), in.BD()};
    case DwgType::Ellipse: return OdDbEllipse{in.P(), in.P(), in.P(), in.BD(), in.BD(), in.BD()};
    case DwgType::LightPolyline: return ReadLightPolyline(in);
    case DwgType::Spline: return ReadSpline(in);
    case DwgType::Polyline2d: return Read2dPolyline(in, context);
    case DwgType::Polyline3d: return Read3dPolyline(in, context);
    case DwgType::PolyFaceMesh: return ReadPolyFaceMesh(in, context);
    case DwgType::PolygonMesh: return ReadPolygonMesh(in, context);
    case DwgType::Face: return ReadFace(in);
    case DwgType::Insert:
    case DwgType::InsertArray: return ReadInsert(in, context);
    case DwgType::Text:
    case DwgType::AttributeDefinition: return ReadText(in, context);
    case DwgType::MText: return ReadMText(in, context);
    default: return {};
  }
}
