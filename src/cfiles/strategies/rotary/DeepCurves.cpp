#include "cfiles/strategies/rotary/DeepCurves.h"

#include <cfloat>

#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/host/remarks.h"
#include "cfiles/base/text/text.h"
#include "cfiles/contact/stock/stock.h"
#include "cfiles/curves/cv.h"
#include "cfiles/mesh/TRI.h"
#include "cfiles/toolpath/cls.h"
#include "cfiles/trace/TraceStroke.h"

namespace {

double MostBelow() { return bs_IsMetric() ? 2 : 0.08; }

Vec3 OutermostOf(const TraceList &curves, const RotaryAxis &axis) {
  Vec3 outermost = axis.point;
  for (const TraceListNode &curve : curves) {
    const Owned<Trace> chords = trace_StrokeArcs(bs_GetTolerance(Tolerance::General), *curve.trace);
    for (const TracePoint &point : *chords) {
      if (axis.RadiusOf(point.position) > axis.RadiusOf(outermost)) outermost = point.position;
    }
  }
  return outermost;
}

// Of a triangle over a place, seen from above; -DBL_MAX where it isn't.
double HeightOver(const Vec3 &place, const Triangle &corners) {
  Vec3 normal;
  if (!tri_ContainsPointXY(place, corners) || !tri_Normal(corners[0], corners[1], corners[2], normal)) return -DBL_MAX;
  const std::optional<Vec3> point = tri_PlaneHeightAt(place, corners[0], normal);
  return point ? point->z : -DBL_MAX;
}

// How far from the axis a body reaches on a radial line. Beside a wall that is the lower side; -DBL_MAX where nothing
// is.
double SurfaceAt(const RadialLine &line, const RotaryAxis &axis, const Geom &body) {
  const double x = MostBelow() * 0.049, y = MostBelow() * 0.031;  // odd shares, so that no place lies on an edge
  const std::array<Vec3, 4> places{{{x, y}, {-x, y}, {x, -y}, {-x, -y}}};
  const CoordFrame facing{line.foot, axis.AxesFacing(line.direction)};
  std::array<double, 4> heights;
  heights.fill(-DBL_MAX);
  for (const Owned<Mesh> &mesh : body.meshes) {
    for (int i = 0; i < mesh->triangles.size(); ++i) {
      if (!mesh->triangles[i].IsLive()) continue;
      Triangle corners = mesh_GetTriangleCorners(mesh->triangles[i]);
      for (Vec3 &corner : corners) corner = ToLocal(facing, corner);
      for (int k = 0; k < 4; ++k) heights[k] = std::max(heights[k], HeightOver(places[k], corners));
    }
  }
  return std::ranges::min(heights);
}

// About the axis, along X or Y.
double LargestRadiusIn(const BoundingBox &box, const RotaryAxis &axis) {
  const Vec3 below = axis.point - box.min, above = box.max - axis.point;
  const double aside = axis.direction == kAxisX ? std::min(below.y, above.y) : std::min(below.x, above.x);
  return std::min({aside, below.z, above.z});
}

double SurfaceAt(const RadialLine &line, const RotaryAxis &axis, const Workpiece &workpiece) {
  if (workpiece.part) return SurfaceAt(line, axis, *workpiece.part);
  if (!workpiece.stock || !workpiece.stock->mesh) return -DBL_MAX;
  return std::min(SurfaceAt(line, axis, *workpiece.stock->mesh), LargestRadiusIn(workpiece.stock->box, axis));
}

// Down to a place, from a side on which the table stood still.
bool HasMilledAt(const Vec3 &place, const CoordFrame &frame, const MopRecord &op) {
  if (!op.toolpath || !op.tool || !op.tool->mill || mop_IsFourthAxis(op)) return false;
  const Vec3 lowest = ToLocal(op.toolpath->msys, ToWorld(frame, place));
  std::optional<Vec3> last;
  for (const ClsRecord &record : op.toolpath->records) {
    if (!record.IsPosition()) continue;
    const Vec3 to = record.position(), from = std::exchange(last, to).value_or(to);
    if (std::max(from.z, to.z) > lowest.z + MostBelow()) continue;
    if (cv_ClosestPointOnSegment2D(lowest, from, to).distance <= op.tool->mill->radius) return true;
  }
  return false;
}

}  // namespace

void job_DoubtDeepCurves(const RotaryAxis &axis, const TraceList &curves, const Job &job) {
  const Workpiece &workpiece = job.workpiece;
  const RadialLine outermost = axis.LineThrough(OutermostOf(curves, axis));
  const double depth = SurfaceAt(outermost, axis, workpiece) - axis.RadiusOf(outermost.query);
  const auto hasMilled = [&](const MopRecord *op) { return HasMilledAt(outermost.query, workpiece.frame, *op); };
  if (depth <= MostBelow() || std::ranges::any_of(workpiece.earlier, hasMilled)) return;
  const std::string shown = text_Format("%.4g", depth);
  if (workpiece.part) {
    remarks_AddDoubt(
        {0,
         "Even the outermost of the curves lies %1 below the part's surface, and the tool goes straight down to it.  "
         "Check \"Project Curve(s) to Model\" to engrave the surface.",
         {shown}});
  } else {
    remarks_AddDoubt(
        {0,
         "Even the outermost of the curves lies %1 below the stock's surface, and the tool goes straight down to it.  "
         "\"Project Curve(s) to Model\" needs a 3D part.  Without one move them up to the surface with "
         "\"Translate Selection\".",
         {shown}});
  }
}
