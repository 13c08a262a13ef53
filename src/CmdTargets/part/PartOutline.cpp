#include "CmdTargets/part/PartOutline.h"

#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/regions/TraceEnclosure.h"

namespace {

// How much larger the area of a panel is than that of a groove or a rebate in it.
constexpr double kTimesGroove = 4, kTimesRebate = 1.5;

double FlatSizeOf(const BoundingBox &box) {
  const Vec3 size = bbox_Size(box);
  return size.x * size.y;
}

// The share of the box that lies in the other one, as seen from above. Along an axis where the box has no extent only
// its place counts.
double ShareIn(const BoundingBox &other, const BoundingBox &box) {
  double share = 1;
  for (const int axis : {0, 1}) {
    const double low = std::max(box.min[axis], other.min[axis]), high = std::min(box.max[axis], other.max[axis]);
    const double size = box.max[axis] - box.min[axis];
    if (low > high) return 0;
    if (size > kPointTolerance) share *= (high - low) / size;
  }
  return share;
}

// Whether the box lies across the edge of the panel like a rebate, which is drawn past the edge so that the tool runs
// out there.
// - The next panel may overlap this one by rounding, but with less of it inside.
// - A small part lies in the step round it like that. But the step reaches past the part hardly farther than the tool
//   needs, and a panel reaches farther past its rebate.
bool LiesAsRebate(const BoundingBox &panel, const BoundingBox &box) {
  constexpr double kLeastShare = 0.2;
  const double farthest = bs_IsMetric() ? 25 : 1;
  const Vec3 size = bbox_Size(panel);
  double left = 0;  // of the panel, beside the curve
  for (const int axis : {0, 1}) {
    const double past = std::max(panel.min[axis] - box.min[axis], box.max[axis] - panel.max[axis]);
    if (past > std::min(farthest, size[axis] / 3) + kPointTolerance) return false;
    left = std::max({left, box.min[axis] - panel.min[axis], panel.max[axis] - box.max[axis]});
  }
  return left > 2 * farthest && ShareIn(panel, box) >= kLeastShare;
}

// The importer calls the outlines of letters "Text1", "MText2" and so on.
bool IsLetter(const MGraphic &curve) {
  const std::string_view name = curve.name;
  const std::string_view stem = name.substr(0, name.find_last_not_of("0123456789") + 1);
  return stem.size() < name.size() && (stem == "Text" || stem == "MText" || stem == "Rtext");
}

class Drawing {
 public:
  Drawing(const ObjectList &curves, const CoordFrame *inFrame) : frame(inFrame) {
    for (const MGraphic *curve : curves) {
      if (IsLetter(*curve)) {
        letters.push_back(curve);
      } else {
        others.push_back({curve, FlatSizeOf(curve->GetBoundingBox())});
      }
    }
    std::ranges::stable_sort(others, std::greater(), &Drawn::size);
  }

  // The largest come first, for what they hold need not be looked at.
  BoundingBox GetPartBox() {
    BoundingBox fromAbove, box;
    for (const auto &[curve, size] : others) {
      const BoundingBox own = curve->GetBoundingBox(), ownInFrame = InFrame(*curve);
      const bool isHeld = bbox_Contains2D(own, fromAbove) && bbox_Contains2D(ownInFrame, box);
      if (!isHeld && IsOnlyAcross(*curve)) continue;
      fromAbove = bbox_Union(fromAbove, own);
      box = bbox_Union(box, ownInFrame);
    }
    if (AreNotes(fromAbove)) return box;
    for (const MGraphic *letter : letters) box = bbox_Union(box, InFrame(*letter));
    return box;
  }

 private:
  struct Drawn {
    const MGraphic *curve;
    double size;
  };

  struct Outline {
    const Trace *trace;
    BoundingBox box;
    double area = 0;
    std::optional<TraceEnclosure> enclosure = {};

    const TraceEnclosure &Enclosure() { return enclosure ? *enclosure : enclosure.emplace(*trace, kPointTolerance); }
  };

  BoundingBox InFrame(const MGraphic &curve) const {
    return frame ? curve.GetBoundingBoxInFrame(*frame) : curve.GetBoundingBox();
  }

  // Measured when the first curve is in doubt: in most drawings none is.
  std::vector<Outline> &Outlines() {
    if (outlines) return *outlines;
    outlines.emplace();
    for (const Drawn &drawn : others) {
      Outline outline{drawn.curve->GetTrace(), drawn.curve->GetBoundingBox()};
      if (trace_GetArea(*outline.trace, outline.area) == Status::Ok) outlines->push_back(std::move(outline));
    }
    return *outlines;
  }

  bool IsOnlyAcross(const MGraphic &curve) {
    const bool isLine = curve.GetKindFlags() & kKindLine;
    return isLine ? IsMiddleLine(curve) : IsGroove(curve);
  }

  bool IsGroove(const MGraphic &curve) {
    constexpr double kFullBox = 0.85, kLeastShare = 0.75;
    const Trace &trace = *curve.GetTrace();
    const BoundingBox box = curve.GetBoundingBox();
    double area = 0;
    if (trace_GetArea(trace, area) != Status::Ok) return false;
    const bool mayBeRebate = area >= kFullBox * FlatSizeOf(box);
    if (others.front().size <= (mayBeRebate ? kTimesRebate : kTimesGroove) * area) return false;
    return std::ranges::any_of(Outlines(), [&](Outline &outline) {
      const bool liesSo = (outline.area > kTimesGroove * area && ShareIn(outline.box, box) >= kLeastShare) ||
                          (mayBeRebate && outline.area > kTimesRebate * area && LiesAsRebate(outline.box, box) &&
                           !HoldsHolePast(outline.box, box));
      return liesSo && outline.Enclosure().IsCrossedBy(trace);
    });
  }

  // An ear may have a hole, which a rebate has not.
  bool HoldsHolePast(const BoundingBox &panel, const BoundingBox &box) {
    BoundingBox inside = box;
    bbox_ExpandBy(inside, -kPointTolerance);
    return std::ranges::any_of(Outlines(), [&](const Outline &hole) {
      return bbox_Contains2D(hole.box, inside) && !bbox_Contains2D(hole.box, panel);
    });
  }

  bool IsMiddleLine(const MGraphic &line) {
    constexpr double kLeastShare = 1.0 / 3;
    const Trace &trace = *line.GetTrace();
    return std::ranges::any_of(Outlines(), [&](Outline &outline) {
      const auto isOutside = [&](const TracePoint &end) {
        return outline.Enclosure().Classify(end.position) == Containment::Outside;
      };
      return ShareIn(outline.box, line.GetBoundingBox()) >= kLeastShare &&
             std::all_of(trace.begin(), trace.end(), isOutside) && outline.Enclosure().IsCrossedBy(trace);
    });
  }

  // Whether the letters that reach out of the box of all else stand beside it, and are small.
  bool AreNotes(const BoundingBox &box) const {
    constexpr double kHighest = 0.25;
    const auto holdsAll = [&](const Drawn &drawn) {
      return bbox_Contains2D(box, drawn.curve->GetBoundingBox()) && trace_IsClosedXY(*drawn.curve->GetTrace());
    };
    if (letters.empty() || std::ranges::none_of(others, holdsAll)) return false;
    BoundingBox beside;
    double highest = 0;
    for (const MGraphic *letter : letters) {
      const BoundingBox own = letter->GetBoundingBox();
      if (bbox_Contains2D(own, box)) continue;
      const Vec3 size = bbox_Size(own);
      highest = std::max({highest, size.x, size.y});
      beside = bbox_Union(beside, own);
    }
    const Vec3 size = bbox_Size(box);
    return !bbox_Overlaps2D(beside, box) && highest <= kHighest * std::min(size.x, size.y);
  }

  const CoordFrame *frame;
  std::vector<Drawn> others;
  std::vector<const MGraphic *> letters;
  std::optional<std::vector<Outline>> outlines;
};

}  // namespace

BoundingBox outline_GetPartBox(const ObjectList &curves, const CoordFrame *frame) {
  return Drawing(curves, frame).GetPartBox();
}
