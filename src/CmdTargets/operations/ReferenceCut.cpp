/*
 * Walks back from the latest operation to find which earlier ones cut the regions of a new
 * re-machining, and derives its kind and side from them. Selection holds the regions as copies in
 * one frame and matches each operation's curves against them; TakeSides then reads the toolpath to
 * see on which side each match was cut. The sides are kept in the selection's curves from one
 * operation to the next, so the newest must come first. The walk ends at the first operation that
 * has cut all regions.
 */
#include "CmdTargets/operations/ReferenceCut.h"

#include <algorithm>
#include <ranges>

#include "cfiles/curves/BoxIndex.h"
#include "cfiles/passes/leads/CurveIndex.h"
#include "cfiles/toolpath/cls.h"
#include "cfiles/toolpath/tools/MTOOL.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/TraceTransform.h"
#include "cfiles/trace/regions/TraceClassify.h"
#include "cfiles/trace/regions/TraceTwins.h"

namespace {

// Operations without a kind are passed over by the walk, as if they had cut nothing. A
// re-machining hands on the kind that it refers to itself.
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

// All is in the frame of the new operation.
struct SelectedCurve {
  const Trace &region;
  Owned<Trace> trace;
  BoundingBox box;
  std::optional<CutSide> side;  // that was cut last
};

// The selected curves that an operation has cut, or copies of them.
struct CommonCurves {
  struct Curve {
    SelectedCurve *selected = nullptr;
    bool isTurned = false;  // its copy runs the other way
  };
  std::vector<Curve> curves;
  bool isOtherNear = false;  // the operation has cut another curve round them, in them or close by
};

class Selection {
 public:
  // Box number i in the index must belong to curve number i, so both lists grow together. The
  // boxes are widened by the distance that copies may differ, or a slightly shifted copy could
  // miss its overlap.
  Selection(const MopRegions &regions, const CoordFrame &machiningFrame) : frame(machiningFrame) {
    std::vector<BoundingBox> reaches;
    for (const Trace *region : regions) {
      Owned<Trace> trace = trace_CopyInFrame(frame, *region);
      const BoundingBox box = trace_GetTightBox(*trace);
      curves.push_back({*region, std::move(trace), box});
      bbox_ExpandBy(reaches.emplace_back(box), trace_MostBetweenCopies());
    }
    index = BoxIndex(reaches);
  }

  // Gives each selected curve at most once, even if the operation holds several copies of it, so
  // that the caller can compare the number found with the number selected. The result points into
  // `curves`, which must not grow meanwhile.
  CommonCurves FindIn(const MopRegions &others) {
    CommonCurves common;
    std::vector<bool> isFound(curves.size());
    for (const Trace *other : others) {
      const Owned<Trace> copy = trace_CopyInFrame(frame, *other);
      bool isSelected = false, isNear = false;
      index.ForEachOverlap(trace_GetTightBox(*copy), [&](int i) {
        isNear = true;
        SelectedCurve &curve = curves[i];
        if (&curve.region != other && !trace_AreTwins(trace_MostBetweenCopies(), *curve.trace, *copy)) return;
        isSelected = true;
        // A second copy counts as selected by now, so it doesn't set isOtherNear.
        if (isFound[i]) return;
        isFound[i] = true;
        common.curves.push_back({&curve, trace_GetOrientation(*curve.trace) != trace_GetOrientation(*copy)});
      });
      common.isOtherNear = common.isOtherNear || (isNear && !isSelected);
    }
    return common;
  }

  std::vector<SelectedCurve> curves;

 private:
  const CoordFrame frame;
  BoxIndex index;
};

std::vector<Vec3> FindCuts(const MopRecord &op, const CoordFrame &frame) {
  std::vector<Vec3> cuts;
  if (!op.toolpath) return cuts;
  FeedClass speed = FeedClass::None;
  for (const ClsRecord &record : op.toolpath->records) {
    // A feed class holds until another record sets one. It is updated before the position is
    // tested, so a record that does both counts with its new speed.
    if (cls_FeedClassSetBy(record) != FeedClass::None) speed = cls_FeedClassSetBy(record);
    if (speed != FeedClass::Cut || !record.IsPosition()) continue;
    cuts.push_back(ToLocal(frame, ToWorld(op.toolpath->msys, record.position())));
  }
  return cuts;
}

// How far from a curve the tool is at most where it runs along it.
double ReachOf(const MopRecord &op) {
  const MopCutParams &cut = op.strategy->cut;
  const double radius = op.tool && op.tool->mill ? MTOOL_LargestRadius(*op.tool->mill) : 0;
  return radius + cut.stock + cut.intol + cut.outtol + trace_MostBetweenCopies();
}

// The side of a closed curve on which cuts are within reach; nothing when there are none, or some on both.
std::optional<CutSide> FindSide(const std::vector<Vec3> &cuts, double reach, const SelectedCurve &curve) {
  const Orientation direction = trace_GetOrientation(*curve.trace);
  if (direction == Orientation::None || !trace_IsClosedXY(*curve.trace)) return std::nullopt;
  const CurveIndex index({curve.trace.get()});
  const TraceClassifier classifier(*curve.trace);
  BoundingBox box = curve.box;
  bbox_ExpandBy(box, reach);
  bool isInside = false, isOutside = false;
  for (const Vec3 &cut : cuts) {
    if (!bbox_ContainsPoint2D(cut, box) || !index.IsWithin(reach, cut)) continue;
    const Containment where = classifier.Classify(cut);
    isInside = isInside || where == Containment::Inside;
    isOutside = isOutside || where == Containment::Outside;
  }
  if (isInside == isOutside) return std::nullopt;
  return isInside == (direction == Orientation::CounterClockwise) ? CutSide::Left : CutSide::Right;
}

// Notes on which side the operation has cut each of these curves, unless a later operation has told it already.
void TakeSides(const MopRecord &op, const CoordFrame &frame, const CommonCurves &common) {
  const MopCutParams &values = op.strategy->cut;
  const bool hasSide = KindOf(op) == ReferenceKind::Profiling && !values.sideFromModel;
  const std::vector<Vec3> cuts = FindCuts(op, frame);
  for (const auto &[curve, isTurned] : common.curves) {
    if (curve->side) continue;
    curve->side = FindSide(cuts, ReachOf(op), *curve);
    // The typed side speaks for the operation's own curve, so it is no help for a copy that runs
    // the other way. Such a curve stays open for an older operation to tell.
    if (!curve->side && hasSide && !isTurned) curve->side = values.cutSide;
  }
}

}  // namespace

void reference_Propose(const PartModel &part, MopRecord &record) {
  MopCutParams &values = record.strategy->cut;
  values.pattern = static_cast<CutPattern>(ReferenceKind::Profiling);
  values.cutSide = CutSide::Right;
  if (record.regions->traces.empty()) return;
  const CoordFrame frame = part.GetOperationMcs(nullptr);
  Selection selection(record.regions->traces, frame);
  for (const MopRecord *op : part.GetOperationsBefore(nullptr) | std::views::reverse) {
    const std::optional<ReferenceKind> kind = op->regions ? KindOf(*op) : std::nullopt;
    if (!kind) continue;
    const CommonCurves common = selection.FindIn(op->regions->traces);
    if (common.curves.empty()) continue;
    const bool areAll = common.curves.size() == selection.curves.size();
    if (areAll && !common.isOtherNear && kind != ReferenceKind::Profiling) {
      values.pattern = static_cast<CutPattern>(*kind);
      return;
    }
    TakeSides(*op, frame, common);
    if (areAll) break;
  }
  const auto isLeft = [](const SelectedCurve &curve) { return curve.side == CutSide::Left; };
  // A curve whose side is still unknown counts as not left, so one of them is enough for the
  // right.
  if (std::ranges::all_of(selection.curves, isLeft)) values.cutSide = CutSide::Left;
}
