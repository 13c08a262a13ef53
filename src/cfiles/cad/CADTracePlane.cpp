/*
 * Moves curves between world space and the frame of a tilted plane, and finds a planar curve's
 * centroid there before mapping it back.
 */
#include "cfiles/cad/CADTracePlane.h"

#include "cfiles/base/geometry/bs.h"
#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/TraceTransform.h"

Owned<Trace> CADTrace_FromPlane(Owned<Trace> flat, const CoordFrame &plane) {
  if (flat) trace_TransformByFrame(FrameMapping::ToWorld, plane, *flat);
  return flat;
}

Status CADTrace_GetPlanarCentroid(const Trace &trace, Vec3 &centroid) {
  bool planar = false;
  Vec3 normal;
  QX_TRY(trace_IsPlanar(kPointTolerance, trace, planar, normal));
  if (!planar) return Status::BadArgument;
  // With a point of the curve as origin, the curve lies at local z = 0.
  CoordFrame plane{trace_FirstPosition(trace)};
  QX_TRY(bs_FrameFromNormal(normal, plane.axes));
  centroid = ToWorld(plane, trace_GetCentroid(*trace_CopyInFrame(plane, trace)));
  return Status::Ok;
}
