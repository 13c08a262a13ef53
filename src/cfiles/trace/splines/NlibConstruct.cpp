/*
 * Makes NURBS curves and surfaces by preparing traces, points and boxes for the construction calls
 * of the kit, whose status is handed back. Traces enter as polylines, so those that may hold arcs
 * are stroked into chords first. The patch with four sides needs the most preparation: its sides
 * may come in any order and direction after the first, and are matched by their ends.
 */
#include "cfiles/trace/splines/NlibConstruct.h"

#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceListOps.h"
#include "cfiles/trace/TraceStroke.h"
#include "kits/nlib/construct.h"

namespace {

constexpr int kSidesOfPatch = 4;

// The arcs are stroked first because the conversion reads nothing but point positions: an arc
// would shrink to its chord.
Status SideCurve(const Trace &trace, NlibCurve &curve) {
  return NlibInterface_TraceToCurve(*trace_StrokeArcs(bs_GetTolerance(Tolerance::General), trace), curve);
}

// Takes the side with an end nearest to the point out of the list, and lets it start there.
Status TakeSideFrom(const Vec3 &point, TraceList &sides, NlibCurve &curve) {
  TraceListNode *nearest = nullptr;
  bool startIsNearer = false;
  QX_TRY(trace_FindNearestEndTrace(point, sides, nearest, startIsNearer));
  // Once removed, the side can't be found again for another corner. Its node lives until the curve
  // is made.
  const Owned<TraceListNode> side = bslist_Remove(nearest, sides);
  if (!startIsNearer) ring_Reverse(*side->trace);
  return SideCurve(*side->trace, curve);
}

}  // namespace

// Takes the points alone; a trace with arcs has to be stroked beforehand.
Status NlibInterface_TraceToCurve(const Trace &trace, NlibCurve &curve) {
  return NlibInterface_PolylineCurve(false, trace, curve);
}

Status NlibInterface_PolylineCurve(bool reversed, const Trace &trace, NlibCurve &curve) {
  std::vector<Vec3> points;
  for (const TracePoint &point : trace) points.push_back(point.position);
  if (points.size() < 2) return Status::BadArgument;
  // Only the copied points are turned round, not the trace.
  if (reversed) std::ranges::reverse(points);
  return N_igs106(points, curve);
}

Status NlibInterface_MakeCurveFromTrace(const Trace &trace, double tolerance, NurbsCurveRecord &record) {
  return NlibInterface_TraceToCurve(*trace_StrokeArcs(tolerance, trace), record.curve);
}

Status NlibInterface_FormulateCurve(int degree, std::span<const double> knots, std::span<const Vec3> points,
                                    std::span<const double> weights, NlibCurve &curve) {
  return N_igs126({degree, {knots.begin(), knots.end()}}, points, weights, curve);
}

Status NlibInterface_FitCurve(int degree, std::span<const Vec3> points, const Vec3 &startDerivative,
                              const Vec3 &endDerivative, NlibCurve &curve) {
  return N_fitgcd(points, degree, startDerivative, endDerivative, curve);
}

Status NlibInterface_CreateBilinearSurface(const Vec3 &p1, const Vec3 &p2, const Vec3 &p3, const Vec3 &p4,
                                           NurbsSurfaceRecord &record) {
  // The corners come in order round the patch, but the kit wants them row by row, so the last two
  // change places: (0,0), (1,0), (1,1), (0,1) is passed as (0,0), (1,0), (0,1), (1,1).
  return N_cmsbil(p1, p2, p4, p3, record.surface);
}

Status NlibInterface_CreateCoonsSurface(const TraceList &sides, NurbsSurfaceRecord &record) {
  if (bslist_Count(sides) != kSidesOfPatch) return Status::BadArgument;
  // Sides are removed and reversed below, so this works on a copy.
  TraceList others = trace_CopyTraceList(sides);
  NlibCurve bottom, right, left, top;
  QX_TRY(SideCurve(*bslist_PopHead(others)->trace, bottom));
  // Opposite sides must run the same way. On a unit square with its bottom from (0,0) to (1,0),
  // right starts at (1,0), left at (0,0), and top at the end of left, (0,1). By then one side
  // remains, and the search only settles its direction.
  QX_TRY(TakeSideFrom(nlib_PointAt(bottom, 1), others, right));
  QX_TRY(TakeSideFrom(nlib_PointAt(bottom, 0), others, left));
  QX_TRY(TakeSideFrom(nlib_PointAt(left, 1), others, top));
  return N_ascblc(bottom, top, left, right, record.surface);
}

// Neither trace is turned to suit the other, so both should run the same way.
Status NlibInterface_CreateRuledSurface(const Trace &first, const Trace &second, NurbsSurfaceRecord &record) {
  NlibCurve a, b;
  QX_TRY(SideCurve(first, a));
  QX_TRY(SideCurve(second, b));
  return N_igs118(a, b, record.surface);
}

Status NlibInterface_CreateExtrudedSurface(const NurbsCurveRecord &directrix, const Vec3 &end,
                                           NurbsSurfaceRecord &record) {
  return N_igs122(directrix.curve, end, record.surface);
}

Status NlibInterface_CreateRevolvedSurface(const NurbsCurveRecord &generatrix, double startDegrees, double endDegrees,
                                           const Vec3 &axisStart, const Vec3 &axisEnd, NurbsSurfaceRecord &record) {
  return N_igs120(generatrix.curve, axisStart, axisEnd, startDegrees, endDegrees, record.surface);
}

Status NlibInterface_CreateBoxPlane(const BoundingBox &box, NlibSurface &plane) {
  const auto [low, high] = box;
  // Written so that NaN fails as well as a box without width or height.
  if (!(low.x < high.x && low.y < high.y)) return Status::NurbsFailed;
  return N_cmsbil(low, {high.x, low.y, low.z}, {low.x, high.y, low.z}, high, plane);
}

// The plane must have a width and a height, as both are divided by.
void NlibInterface_CurveToUnitSquare(const NlibSurface &plane, NlibCurve &curve) {
  const BoundingBox box = N_surbox(plane);
  // Coordinates are stored multiplied by their weight, so the shift is too. With weight 2, x = 5
  // is stored as 10; a box from 3 takes off 6, and 4 / 2 = 2 is left. If the box is 4 wide,
  // scaling makes that 0.5.
  for (NlibPoint &point : curve.points) point.weighted -= box.min * point.weight;
  U_cur3t2(curve);
  N_cursca(curve, {1 / bbox_Size(box).x, 1 / bbox_Size(box).y, 1});
}
