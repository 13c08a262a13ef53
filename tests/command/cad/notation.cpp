/*
 * Turns curves and meshes into short strings that a test can compare, and such strings back into
 * curves. CurveText and SurfaceText bring positions into the plane before PointText writes them,
 * and CurveOfText reads positions in the plane and puts them back into the world. Rounding in
 * Figure makes the text coarser than the geometry, so a curve read back from its own text agrees
 * only to about a hundredth.
 */
#include "command/cad/notation.h"

#include <QStringList>

#include "cfiles/trace/TraceElement.h"
#include "cfiles/trace/TraceMake.h"

namespace {

// Adding 0.0 turns a negative zero into a plain one: -0.001 rounds to -0, which would print as
// "-0" and slip past PointText's test for a height of "0".
QString Figure(double value) { return QString::number(std::round(value * 100) / 100 + 0.0); }

QString PointText(const Vec3 &p) {
  const QString height = Figure(p.z);
  return Figure(p.x) + ',' + Figure(p.y) + (height == "0" ? "" : ',' + height);
}

}  // namespace

QString CurveText(const Trace &curve, const CoordFrame &plane) {
  const auto place = [&](const Vec3 &point) { return PointText(ToLocal(plane, point)); };
  QString text = place(trace_FirstPosition(curve));
  for (const TraceElement &element : trace_Elements(curve)) {
    const FittedCurve fitted = trace_FitElement(element);
    if (element.kind == ElementKind::Circle) {
      const Vec3 radius = element.Start() - fitted.Centre(), after = fitted.PointAt(0.25) - fitted.Centre();
      // Looks at the circle from the tip of the plane's z axis. From 5,0 about 0,0, a quarter on
      // at 0,5 gives a cross product of 0,0,25, so the text says ccw.
      const bool counterClockwise = Dot(Cross(radius, after), plane.axes.z) > 0;
      text += (counterClockwise ? " ccw " : " cw ") + place(fitted.Centre());
      continue;
    }
    if (element.kind == ElementKind::Arc) text += " (" + place(fitted.PointAt(0.5)) + ')';
    if (element.kind != ElementKind::Point) text += ' ' + place(element.End());
  }
  return text;
}

Vec3 PointOfText(const QString &text) {
  const QStringList figures = text.split(',');
  // A figure that is absent reads as 0, so "4" is the point 4,0,0.
  return {figures[0].toDouble(), figures.value(1).toDouble(), figures.value(2).toDouble()};
}

Owned<Trace> CurveOfText(const QString &text, const CoordFrame &plane) {
  QStringList words = text.split(' ');
  const auto next = [&] { return ToWorld(plane, PointOfText(words.takeFirst().remove('(').remove(')'))); };
  Owned<Trace> trace = ring_Create<TracePoint>();
  trace_AppendPoint(*trace, next());
  while (!words.empty()) {
    if (words.first().endsWith("cw")) {
      const bool clockwise = words.takeFirst() == "cw";
      const Vec3 start = trace_LastPosition(*trace), centre = next(), radius = start - centre;
      // The circle is made through its start, a point a quarter turn on and the opposite point.
      // For "5,0 cw 0,0" these are 5,0 then 0,-5 then -5,0, and their order gives the direction.
      // Words after the centre are not read.
      const Vec3 across = Cross(plane.axes.z, radius) * (clockwise ? -1 : 1);
      return trace_MakeCircle3Points(start, centre + across, centre - radius);
    }
    const bool curved = words.first().startsWith('(');
    // Taken before the arc's end, since each call of next() removes a word.
    const Vec3 point = next();
    if (curved)
      trace_AppendArc(*trace, point, next());
    else
      trace_AppendPoint(*trace, point);
  }
  return trace;
}

QString SurfaceText(const Mesh &mesh, const CoordFrame &plane) {
  double area = 0, openEdges = 0;
  Vec3 normals;
  BoundingBox box;
  for (const MeshTriangle &triangle : mesh.triangles) {
    if (!triangle.IsLive()) continue;
    const auto way = [&](int i) { return triangle.edges[i]->End() - triangle.edges[i]->Start(); };
    const double own = Length(Cross(way(0), way(1))) / 2;
    area += own;
    // Weighted by area, so that the division by the whole area gives a mean that does not depend
    // on how a face is split into triangles.
    normals += triangle.normal * own;
    for (const MeshEdge *edge : triangle.edges) {
      bbox_AddPoint(box, ToLocal(plane, edge->Start()));
      bbox_AddPoint(box, ToLocal(plane, edge->End()));
      if (!edge->OtherTriangle(triangle)) openEdges += Distance(edge->Start(), edge->End());
    }
  }
  const auto about = [](double value) { return QString::number(value, 'g', 3); };
  const auto place = [](const Vec3 &p) {
    return PointText({std::round(p.x * 10) / 10, std::round(p.y * 10) / 10, std::round(p.z * 10) / 10});
  };
  // The frame has the plane's axes but no origin, because a direction must be turned and not
  // shifted.
  const Vec3 facing = ToLocal({{}, plane.axes}, normals / area);
  return "surface " + about(area) + " facing " + place(facing) + " edge " + about(openEdges) + " in " + place(box.min) +
         ' ' + place(box.max);
}
