#include "CmdTargets/operations/ReferenceCut.h"

#include <cfloat>

#include "cfiles/curves/BoxIndex.h"
#include "cfiles/passes/leads/CurveIndex.h"
#include "cfiles/toolpath/cls.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/TraceTransform.h"
#include "cfiles/trace/regions/TraceClassify.h"
#include "cfiles/trace/regions/TraceTwins.h"

namespace {

std::optional<ReferenceKind> KindOf(const MopRecord &op) {
  switch (op.type) {
    using enum MopType;
    case Facing: return ReferenceKind::PartOffset;
    case Pocketing:
    case AdvancedPocketing:
    case PocketFinishing: return ReferenceKind::StockOffset;
    case Profiling:
    case AdvancedProfiling: return ReferenceKind::Profiling;
    case ReMachining: return op.strategy->cut.referenceKind();
    default: return std::nullopt;
  }
}

// In the frame of the new operation.
class SelectedCurves {
 public:
  SelectedCurves(const MopRegions &selected, const CoordFrame &machiningFrame)
      : regions(selected), frame(machiningFrame) {
    std::vector<BoundingBox> corners;
    for (const Trace *region : regions) {
      curves.push_back(trace_CopyInFrame(frame, *region));
      bbox_ExpandBy(corners.emplace_back(CornerOf(*curves.back())), trace_MostBetweenCopies());
    }
    index = BoxIndex(corners);
  }

  // Those that are among the others, or have a copy there; in order.
  std::vector<const Trace *> FindIn(const MopRegions &others) const {
    std::vector<bool> isFound(curves.size());
    for (const Trace *other : others) {
      const Owned<Trace> copy = trace_CopyInFrame(frame, *other);
      index.ForEachOverlap(CornerOf(*copy), [&](int i) {
        isFound[i] = isFound[i] || regions[i] == other || trace_AreTwins(trace_MostBetweenCopies(), *curves[i], *copy);
      });
    }
    std::vector<const Trace *> found;
    for (std::size_t i = 0; i < curves.size(); ++i) {
      if (isFound[i]) found.push_back(curves[i].get());
    }
    return found;
  }

 private:
  static BoundingBox CornerOf(const Trace &curve) {
    const Vec3 corner = trace_GetTightBox(curve).min;
    return {corner, corner};
  }

  const MopRegions &regions;
  const CoordFrame frame;
  std::vector<Owned<Trace>> curves;
  BoxIndex index;
};

// The place where a toolpath cuts nearest to a curve.
std::optional<Vec3> FindNearestCut(const ClsToolpath &toolpath, const CoordFrame &frame, const Trace &curve) {
  const CurveIndex index({&curve});
  std::optional<Vec3> nearest;
  double least = DBL_MAX;
  FeedClass speed = FeedClass::None;
  for (const ClsRecord &record : toolpath.records) {
    if (cls_FeedClassSetBy(record) != FeedClass::None) speed = cls_FeedClassSetBy(record);
    if (speed != FeedClass::Cut || !record.IsPosition()) continue;
    const Vec3 place = ToLocal(frame, ToWorld(toolpath.msys, record.position()));
    const double distance = index.NearestTo(place).distance;
    if (distance < least) std::tie(least, nearest) = std::pair(distance, place);
  }
  return nearest;
}

// On which side of a closed curve it has run; of others the block tells.
CutSide SideOf(const MopRecord &op, const CoordFrame &frame, const Trace &curve) {
  const Orientation direction = trace_GetOrientation(curve);
  const std::optional<Vec3> cut = op.toolpath ? FindNearestCut(*op.toolpath, frame, curve) : std::nullopt;
  const Containment where = cut && trace_IsClosedXY(curve) ? trace_ClassifyPoint(*cut, curve) : Containment::OnBoundary;
  if (direction == Orientation::None || where == Containment::OnBoundary) return op.strategy->cut.cutSide;
  return (where == Containment::Inside) == (direction == Orientation::CounterClockwise) ? CutSide::Left
                                                                                        : CutSide::Right;
}

}  // namespace

void reference_Propose(const PartModel &part, MopRecord &record) {
  const CoordFrame frame = part.GetOperationMcs(nullptr);
  const SelectedCurves selected(record.regions->traces, frame);
  const MopRecord *before = nullptr;
  std::vector<const Trace *> cut;
  for (const MopRecord *op : part.GetOperationsBefore(nullptr)) {
    if (!op->regions || !KindOf(*op)) continue;
    std::vector<const Trace *> found = selected.FindIn(op->regions->traces);
    if (!found.empty() && found.size() >= cut.size()) std::tie(before, cut) = std::pair(op, std::move(found));
  }
  if (!before) return;
  MopCutParams &values = record.strategy->cut;
  values.pattern = static_cast<CutPattern>(*KindOf(*before));
  if (values.referenceKind() == ReferenceKind::Profiling) values.cutSide = SideOf(*before, frame, *cut.front());
}
