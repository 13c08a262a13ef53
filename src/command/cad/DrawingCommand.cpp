/*
 * Turns the curves of Build either into new objects or into a preview, and offers the helpers with
 * which a Build makes them. Execute and DrawFeedback call the same Build, one with the points
 * given so far and one with those of the moment, so the preview matches the result. The plane
 * helpers flatten a point first and then lift it to the height of the drawing.
 */
#include "command/cad/DrawingCommand.h"

#include "cfiles/trace/TraceStroke.h"
#include "cppfiles/frame/handlers.h"

bool DrawingCommand::Execute() {
  TraceList curves;
  if (!Succeeded(Build(points, curves)) || curves.empty()) return false;
  newObjects = part.database.CreateCurves(std::move(curves));
  return true;
}

void DrawingCommand::DrawFeedback(Points given, TempDrawable &band) {
  TraceList curves;
  if (IsLastStep() && Build(given, curves) == Status::Ok && !curves.empty()) return Show(curves, band);
  // Also reached in the last step when Build fails or gives nothing, so the user still sees the
  // points.
  band.Add(given);
}

void DrawingCommand::Show(const TraceList &curves, TempDrawable &band) const {
  for (const TraceListNode &node : curves) {
    const Owned<Trace> stroked = trace_StrokeArcs(part.GetPartTolerance(), *node.trace);
    std::vector<Vec3> &line = band.polylines.emplace_back();
    for (const TracePoint &point : *stroked) line.push_back(point.position);
  }
}

CoordFrame DrawingCommand::DrawnOn() const {
  CoordFrame plane = Plane();
  // With the plane at height 0 and a first point typed as 1,2,5, the origin rises by 5, and a
  // later point 4,6,0 lands on 4,6,5.
  if (IsFirstPointTyped()) plane.origin += plane.axes.z * ToLocal(plane, points.front()).z;
  return plane;
}

Vec3 DrawingCommand::OnPlane(const Vec3 &point) const { return FromPlane(InPlane(point)); }

Status DrawingCommand::Add(Owned<Trace> trace, TraceList &curves) {
  return Add(trace_MakeListNode(std::move(trace)), curves);
}

Status DrawingCommand::Add(Owned<TraceListNode> node, TraceList &curves) {
  if (node) bslist_Append(std::move(node), curves);
  return Status::Ok;
}

Status DrawingCommand::AddCircle(const Vec3 &centre, double radius, TraceList &curves) const {
  if (radius < kPointTolerance) return Status::Ok;
  Owned<Trace> circle;
  QX_TRY(trace_MakeCircle(centre, radius, Plane().axes.x, Plane().axes.z, circle));
  return Add(std::move(circle), curves);
}

Status DrawingCommand::AddRectangle(const Vec3 &corner, const Vec3 &opposite, TraceList &curves) const {
  const Vec3 a = InPlane(corner), c = InPlane(opposite);
  // Corners 0,0 and 4,3 give 0,0, then 4,0, then 4,3, then 0,3.
  return Add(trace_MakeQuadNode(FromPlane(a), FromPlane({c.x, a.y, 0}), FromPlane(c), FromPlane({a.x, c.y, 0})),
             curves);
}
