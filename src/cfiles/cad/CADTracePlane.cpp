#include "cfiles/cad/CADTracePlane.h"

#include "cfiles/base/bs.h"
#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/TraceTransform.h"

Status CADTrace_GetPlanarCentroid(const Trace &trace, Vec3 &centroid) {
  bool planar = false;
  Vec3 normal;
  QX_TRY(trace_IsPlanar(kPointTolerance, trace, planar, normal));
  if (!planar) return Status::BadArgument;
  CoordFrame plane{trace_FirstPosition(trace)};
  QX_TRY(bs_FrameFromNormal(normal, plane.axes));
  const Owned<Trace> flat = trace_Copy(trace);
  trace_TransformByFrame(FrameMapping::ToLocal, plane, *flat);
  centroid = ToWorld(plane, trace_GetCentroid(*flat));
  return Status::Ok;
}
