#include "CmdTargets/files/SheetFrames.h"

#include "cfiles/base/geometry/bs.h"
#include "cfiles/curves/BoxIndex.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/regions/TraceClassify.h"

namespace {

constexpr int kFewestTitleLines = 2;
constexpr double kLeastShare = 0.5;  // of the area of the drawing
constexpr double kRounding = 1e-5;

struct Drawn {
  const Trace *curve = nullptr;
  BoundingBox box;
};

double AreaOf(const BoundingBox &box) { return bbox_Size(box).x * bbox_Size(box).y; }

BoundingBox Grown(BoundingBox box, double distance) {
  bbox_ExpandBy(box, distance);
  return box;
}

class FrameSearch {
 public:
  FrameSearch(const TraceList &curves, const ImportAttributes &attributes, double tolerance) : near(tolerance) {
    std::size_t number = 0;
    BoundingBox all;
    for (const TraceListNode &node : curves) {
      const bool isText = number < attributes.size() && attributes[number].isText;
      ++number;
      const Drawn drawn{node.trace.get(), trace_GetTightBox(*node.trace)};
      if (!bbox_IsValid(drawn.box)) continue;  // a point
      all = bbox_Union(all, drawn.box);
      (isText ? texts : trace_IsClosed(*drawn.curve) ? outlines : lines).push_back(drawn);
    }
    const auto canBeFrame = [&](const Drawn &outline) {
      return AreaOf(outline.box) >= kLeastShare * AreaOf(all) && IsUprightRectangle(outline) && HasText(outline);
    };
    std::ranges::copy_if(outlines, std::back_inserter(candidates), canBeFrame);
    std::erase_if(outlines, canBeFrame);
    std::vector<BoundingBox> boxes;
    for (const Drawn &outline : outlines) boxes.push_back(Grown(outline.box, near));
    outlineBoxes = BoxIndex(boxes);
  }

  std::vector<const Trace *> Find() const {
    std::vector<Drawn> titled;
    std::ranges::copy_if(candidates, std::back_inserter(titled), [&](const Drawn &c) { return HasTitleBlock(c); });
    std::vector<const Trace *> frames;
    for (const Drawn &candidate : candidates) {
      if (std::ranges::any_of(titled, [&](const Drawn &frame) { return IsIn(frame, candidate); })) {
        frames.push_back(candidate.curve);
      }
    }
    return frames;
  }

 private:
  bool IsIn(const Drawn &inner, const Drawn &outer) const { return bbox_Contains2D(inner.box, Grown(outer.box, near)); }
  bool IsWellInside(const Vec3 &point, const Drawn &rectangle) const {
    return bbox_ContainsPoint2D(point, Grown(rectangle.box, -near));
  }
  bool IsOnEdge(const Vec3 &point, const Drawn &rectangle) const {
    return bbox_ContainsPoint2D(point, Grown(rectangle.box, near)) && !IsWellInside(point, rectangle);
  }

  // It fills its box.
  bool IsUprightRectangle(const Drawn &outline) const {
    double area = 0;
    return trace_GetArea(*outline.curve, area) == Status::Ok && area >= (1 - kRounding) * AreaOf(outline.box);
  }

  bool HasText(const Drawn &outline) const {
    return std::ranges::any_of(texts, [&](const Drawn &text) { return IsIn(text, outline); });
  }

  bool EndsAtOpening(const Vec3 &end, const Drawn &rectangle) const {
    bool found = false;
    outlineBoxes.ForEachOverlap({end, end}, [&](int i) {
      const Drawn &outline = outlines[i];
      found = IsWellInside(outline.box.min, rectangle) && IsWellInside(outline.box.max, rectangle) &&
              trace_ClassifyPoint(end, *outline.curve, near) == Containment::OnBoundary;
      return !found;
    });
    return found;
  }

  bool HasTitleLines(const Drawn &rectangle) const {
    const auto leadsIn = [&](const Vec3 &from, const Vec3 &to) {
      return IsOnEdge(from, rectangle) && IsWellInside(to, rectangle) && !EndsAtOpening(to, rectangle);
    };
    return std::ranges::count_if(lines, [&](const Drawn &line) {
             const Vec3 start = trace_FirstPosition(*line.curve), end = trace_LastPosition(*line.curve);
             return leadsIn(start, end) || leadsIn(end, start);
           }) >= kFewestTitleLines;
  }

  // A box in a corner, of which two lines may have been joined into one.
  bool IsTitleBox(const Drawn &drawn, const Drawn &rectangle) const {
    const Vec3 size = bbox_Size(drawn.box);
    const BoundingBox inner = Grown(rectangle.box, -near);
    const auto reaches = [&](double Vec3::*axis) {
      return (drawn.box.min.*axis < inner.min.*axis) != (drawn.box.max.*axis > inner.max.*axis);
    };
    return reaches(&Vec3::x) && reaches(&Vec3::y) && IsIn(drawn, rectangle) &&
           trace_GetLengthXY(*drawn.curve) >= (1 - kRounding) * (size.x + size.y) && HasText(drawn);
  }

  bool HasTitleBlock(const Drawn &rectangle) const {
    const auto isTitleBox = [&](const Drawn &drawn) { return IsTitleBox(drawn, rectangle); };
    return HasTitleLines(rectangle) || std::ranges::any_of(lines, isTitleBox) ||
           std::ranges::any_of(outlines, isTitleBox);
  }

  double near;
  std::vector<Drawn> texts, lines, outlines, candidates;  // the outlines without those that can be frames
  BoxIndex outlineBoxes;
};

}  // namespace

std::vector<const Trace *> part_FindSheetFrames(const TraceList &curves, const ImportAttributes &attributes,
                                                double near) {
  return FrameSearch(curves, attributes, near).Find();
}
