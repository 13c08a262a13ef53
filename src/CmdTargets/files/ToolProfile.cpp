#include "CmdTargets/files/ToolProfile.h"

#include "CmdTargets/files/RegionMan.h"
#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/util.h"
#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/TraceTransform.h"
#include "cfiles/trace/chains/TraceChains.h"
#include "cfiles/trace/near/TraceDistance.h"
#include "cfiles/trace/regions/TraceTwins.h"

namespace {

// Whether the curve runs from a tip up, as the profile of a tool does. If the axis or the other half of the tool was
// drawn with it, the joined curve is closed, has its tip in the middle, or begins with an upright line.
bool IsToolProfile(const Trace &curve) {
  const double tolerance = bs_GetTolerance(Tolerance::General);
  const BoundingBox box = trace_GetTightBox(curve);
  const TraceNode &first = *curve.used.head, &last = *first.prev;
  const bool isTipFirst = first.data.position.y < last.data.position.y;
  const Vec3 &tip = (isTipFirst ? first : last).data.position;
  const Vec3 &next = (isTipFirst ? first.next : last.prev)->data.position;
  return trace_GetGap(curve) > tolerance && bbox_Size(box).x > tolerance && box.min.y >= tip.y - tolerance &&
         std::abs(next.x - tip.x) > tolerance;
}

// Whether no other piece comes near a corner or an end of the curve. There the profile would go on: behind a gap, or
// where the line of an edge meets it.
bool IsWhole(const Trace &curve, const TraceList &pieces) {
  const double widestGap = bs_IsMetric() ? 1 : 0.04;
  return std::ranges::all_of(pieces, [&](const TraceListNode &piece) {
    const auto isMet = [&](const TracePoint &point) {
      return trace_FindClosestElement(point.position, *piece.trace).distance <= widestGap;
    };
    return piece.trace.get() == &curve || std::ranges::none_of(curve, isMet);
  });
}

// Whether a single line or arc is the whole profile, as of a V-bit or a core box bit. Then all other pieces are
// upright, like the axis, or lie above it within its width.
bool IsWholeAlone(const Trace &curve, const TraceList &pieces) {
  const double hair = bs_IsMetric() ? 0.1 : 0.004;
  BoundingBox room = trace_GetTightBox(curve);
  if (bbox_Size(room).y <= hair) return false;
  bbox_ExpandBy(room, hair);
  room.max.y = DBL_MAX;
  return std::ranges::all_of(pieces, [&](const TraceListNode &piece) {
    const BoundingBox box = trace_GetTightBox(*piece.trace);
    return bbox_Size(box).x <= hair || bbox_Contains2D(box, room);
  });
}

// The first piece if it has several lines and arcs, else what single ones make when they are joined, as a drawing may
// have them. Null if that is no profile.
Owned<Trace> ProfileOf(TraceList pieces) {
  if (trace_CountElements(*pieces.head->trace) > 1) return std::move(pieces.head->trace);
  Owned<Trace> first = trace_Copy(*pieces.head->trace);
  const double tolerance = bs_GetTolerance(Tolerance::General);
  const auto isDouble = [](const Trace &, const Trace &, bool isTwinLater) { return isTwinLater; };
  trace_DropTwins(tolerance, isDouble, pieces);
  tracegraph_ResolveCrossings(tolerance, pieces);
  trace_RemoveDegenerateElementsInList(pieces);
  if (pieces.empty()) return nullptr;
  if (IsToolProfile(*pieces.head->trace) && IsWhole(*pieces.head->trace, pieces)) return std::move(pieces.head->trace);
  if (!IsToolProfile(*first) || !IsWholeAlone(*first, pieces)) return nullptr;
  return first;
}

}  // namespace

Owned<Trace> toolprofile_Read(const std::string &path, const PartModel &part) {
  ImportedPart imported;
  if (!util_FileExists(path) || regions_Read(path, part, imported) != Status::Ok) return nullptr;
  if (imported.units && imported.units != part.GetUnitMode()) {
    trace_ScaleTraceList(imported.curves, part.IsMetric() ? kMillimetresPerInch : 1 / kMillimetresPerInch);
  }
  return ProfileOf(std::move(imported.curves));
}
