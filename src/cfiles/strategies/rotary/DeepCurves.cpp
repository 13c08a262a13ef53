#include "cfiles/strategies/rotary/DeepCurves.h"

#include <cfloat>

#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/host/remarks.h"
#include "cfiles/base/text/text.h"
#include "cfiles/contact/stock/stock.h"
#include "cfiles/curves/cv.h"
#include "cfiles/mesh/TRI.h"
#include "cfiles/toolpath/cls.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/TraceStroke.h"
#include "cfiles/trace/regions/TraceRegions.h"

namespace {

double MostBelow() { return bs_IsMetric() ? 2 : 0.08; }

// The outermost place of the curves between two stations on the axis. On a line along the axis it is the middle.
std::optional<Vec3> OutermostOf(const TraceList &curves, const RotaryAxis &axis, double low, double high) {
  std::optional<Vec3> outermost;
  const auto take = [&](const Vec3 &place) {
    if (!outermost || axis.RadiusOf(place) > axis.RadiusOf(*outermost) + kPointTolerance) outermost = place;
  };
  for (const TraceListNode &curve : curves) {
    const Owned<Trace> chords = trace_StrokeArcs(bs_GetTolerance(Tolerance::General), *curve.trace);
    std::optional<Vec3> previous;
    for (const TracePoint &point : *chords) {
      const Vec3 to = point.position, from = std::exchange(previous, to).value_or(to);
      const double start = axis.StationOf(from), length = axis.StationOf(to) - start;
      const auto [enters, leaves] = std::minmax({(low - start) / length, (high - start) / length});  // perhaps infinite
      const double first = std::max(0.0, enters), last = std::min(1.0, leaves);
      if (first <= last) {
        for (const double share : {(first + last) / 2, first, last}) take(Lerp(from, to, share));
      }
    }
  }
  return outermost;
}

// The height of a triangle over a place, seen from above; -DBL_MAX where the triangle doesn't lie over it.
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

// The radius of the largest cylinder about the axis that fits into the box. The axis runs along X or Y.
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

// Whether the operation has milled down to this place, or nearly, while the table stood still.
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

// Whether a curve that isn't a line looks like one from the axis: a closed curve in a plane with the axis does, and so
// does an open one that crosses the axis.
bool Collapses(const Trace &curve, const RotaryAxis &axis) {
  const double tolerance = bs_GetTolerance(Tolerance::General);
  const Owned<Trace> chords = trace_StrokeArcs(tolerance, curve);
  if (chords->empty()) return false;
  const auto radiusOf = [&](const TracePoint &point) { return axis.RadiusOf(point.position); };
  const RadialLine outermost = axis.LineThrough(std::ranges::max_element(*chords, {}, radiusOf)->position);
  const CoordFrame plane{outermost.foot, axis.AxesFacing(outermost.direction)};
  BoundingBox box;
  for (const TracePoint &point : *chords) bbox_AddPoint(box, ToLocal(plane, point.position));
  const Vec3 size = bbox_Size(box);
  const bool isMereLine = size.x <= tolerance || size.z <= tolerance;
  return size.y <= tolerance && !isMereLine && (trace_GetGap(*chords) <= tolerance || box.min.z < -tolerance);
}

void DoubtDepth(const RotaryAxis &axis, const TraceList &curves, const Job &job) {
  const Workpiece &workpiece = job.workpiece;
  const JobBoxes boxes = job.Boxes();
  const BoundingBox &bar = workpiece.part ? boxes.part : boxes.stock;
  const double end = MostBelow() / 10;
  const std::optional<Vec3> place =
      OutermostOf(curves, axis, axis.StationOf(bar.min) + end, axis.StationOf(bar.max) - end);
  if (!place) return;
  const double depth = SurfaceAt(axis.LineThrough(*place), axis, workpiece) - axis.RadiusOf(*place);
  const auto hasMilled = [&](const MopRecord *op) { return HasMilledAt(*place, workpiece.frame, *op); };
  if (depth <= MostBelow() || std::ranges::any_of(workpiece.earlier, hasMilled)) return;
  const std::string shown = text_Format("%.4g", depth);
  if (workpiece.part) {
    remarks_AddDoubt(
        {0,
         "Even the outermost curve is %1 below the part's surface, and the tool goes straight down to it.  Move the "
         "curves above the part with \"Translate Selection\", and then check \"Project Curve(s) to Model\".",
         {shown}});
  } else {
    remarks_AddDoubt({0,
                      "Even the outermost curve is %1 below the stock's surface, and the tool goes straight down to "
                      "it.  Move the curves up to the surface with \"Translate Selection\", because \"Project Curve(s) "
                      "to Model\" needs a 3D part.",
                      {shown}});
  }
}

}  // namespace

void job_DoubtDeepCurves(const RotaryAxis &axis, const TraceList &curves, const Job &job) {
  if (!job.Cut().projectToPart()) return DoubtDepth(axis, curves, job);
  TraceList joined;
  if (trace_PrepareCurves(0, curves, joined) != Status::Ok) return;
  const auto collapses = [&](const TraceListNode &curve) { return Collapses(*curve.trace, axis); };
  if (std::ranges::none_of(joined, collapses)) return;
  remarks_AddDoubt({0,
                    "Some curves are in one plane with the rotation axis, and would only become lines along the part "
                    "and rings round it.  First move them above the part with \"Translate Selection\"."});
}
