#include "CmdTargets/files/SheetFrames.h"

#include "cfiles/base/geometry/bs.h"
#include "cfiles/curves/BoxIndex.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/near/TraceDistance.h"
#include "cfiles/trace/regions/TraceClassify.h"
#include "cfiles/trace/regions/TraceSurroundings.h"

namespace {

constexpr int kFewestTitleLines = 2;
// The shares of the drawing's area that all frames must have together, and that each must have. The second one only
// limits how many rectangles are looked at.
constexpr double kLeastShare = 0.5, kLeastShareOfOne = 0.1;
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
    BoundingBox all, closed;
    for (const TraceListNode &node : curves) {
      const bool isText = number < attributes.size() && attributes[number].isText;
      ++number;
      const Drawn drawn{node.trace.get(), trace_GetTightBox(*node.trace)};
      if (!bbox_IsValid(drawn.box)) continue;  // a point
      all = bbox_Union(all, drawn.box);
      (isText ? texts : trace_IsClosed(*drawn.curve) ? outlines : lines).push_back(drawn);
      if (!isText && AreaOf(drawn.box) > 0 && trace_IsClosed(*drawn.curve)) closed = bbox_Union(closed, drawn.box);
    }
    areaOfAll = AreaOf(all);
    areaOfClosed = AreaOf(closed);
    const auto canBeFrame = [&](const Drawn &outline) {
      return AreaOf(outline.box) >= kLeastShareOfOne * areaOfClosed && trace_FillsBox(*outline.curve) &&
             HasText(outline);
    };
    std::ranges::copy_if(outlines, std::back_inserter(candidates), canBeFrame);
    std::erase_if(outlines, [&](const Drawn &outline) { return FillsDrawing(outline) && canBeFrame(outline); });
    outlineBoxes = IndexOf(outlines);
    lineBoxes = IndexOf(lines);
  }

  // A rectangle in a frame is a part, unless it is nearly as large: then the frame is double.
  std::vector<const Trace *> Find() const {
    std::vector<const Trace *> frames;
    std::vector<Drawn> sheets;
    double covered = 0;
    for (const Drawn &frame : TitledFromLargest()) {
      const auto around = std::ranges::find_if(sheets, [&](const Drawn &sheet) { return IsIn(frame, sheet); });
      if (around == sheets.end()) {
        covered += AreaOf(frame.box);
        sheets.push_back(frame);
      } else if (!IsDouble(frame, *around)) {
        continue;
      }
      frames.push_back(frame.curve);
    }
    return covered >= kLeastShare * areaOfClosed ? frames : std::vector<const Trace *>{};
  }

 private:
  BoxIndex IndexOf(const std::vector<Drawn> &all) const {
    std::vector<BoundingBox> boxes;
    for (const Drawn &drawn : all) boxes.push_back(Grown(drawn.box, near));
    return BoxIndex(boxes);
  }

  // The rectangles with a title block, and those round them that make a double frame, from the largest to the smallest.
  std::vector<Drawn> TitledFromLargest() const {
    std::vector<Drawn> titled, frames;
    std::ranges::copy_if(candidates, std::back_inserter(titled), [&](const Drawn &c) { return HasTitleBlock(c); });
    std::ranges::copy_if(candidates, std::back_inserter(frames), [&](const Drawn &candidate) {
      return std::ranges::any_of(titled, [&](const Drawn &inner) { return IsDouble(inner, candidate); });
    });
    std::ranges::stable_sort(frames, std::greater(), [](const Drawn &frame) { return AreaOf(frame.box); });
    return frames;
  }

  bool FillsDrawing(const Drawn &outline) const { return AreaOf(outline.box) >= kLeastShare * areaOfAll; }
  bool IsDouble(const Drawn &inner, const Drawn &outer) const {
    return IsIn(inner, outer) && AreaOf(inner.box) >= kLeastShare * AreaOf(outer.box);
  }
  bool IsIn(const Drawn &inner, const Drawn &outer) const { return bbox_Contains2D(inner.box, Grown(outer.box, near)); }
  bool IsWellInside(const Vec3 &point, const Drawn &rectangle) const {
    return bbox_ContainsPoint2D(point, Grown(rectangle.box, -near));
  }
  bool IsOnEdge(const Vec3 &point, const Drawn &rectangle) const {
    return bbox_ContainsPoint2D(point, Grown(rectangle.box, near)) && !IsWellInside(point, rectangle);
  }

  bool HasText(const Drawn &outline) const {
    return std::ranges::any_of(texts, [&](const Drawn &text) { return IsIn(text, outline); });
  }

  // Where a point is in relation to the openings in a rectangle. Inside one counts before on the edge of another.
  Containment InOpening(const Vec3 &point, const Drawn &rectangle) const {
    Containment found = Containment::Outside;
    outlineBoxes.ForEachOverlap({point, point}, [&](int i) {
      const Drawn &outline = outlines[i];
      if (!IsWellInside(outline.box.min, rectangle) || !IsWellInside(outline.box.max, rectangle)) return true;
      const Containment where = trace_ClassifyPoint(point, *outline.curve, near);
      if (where != Containment::Outside) found = where;
      return where != Containment::Inside;
    });
    return found;
  }

  // Whether a line from one place on the edge ends on one from another place there.
  bool EndsOnTitleLine(const Vec3 &from, const Vec3 &end, const Drawn &rectangle) const {
    bool found = false;
    lineBoxes.ForEachOverlap({end, end}, [&](int i) {
      const Trace &line = *lines[i].curve;
      const auto begins = [&](const Vec3 &place) {
        return IsOnEdge(place, rectangle) && DistanceXY(place, from) > near;
      };
      found = (begins(trace_FirstPosition(line)) || begins(trace_LastPosition(line))) &&
              trace_FindClosestElement(end, line).distance <= near;
      return !found;
    });
    return found;
  }

  // The views of a plate may have dimensions that begin on its edge, too, but they don't end on each other.
  bool HasTitleLines(const Drawn &rectangle) const {
    const bool mustMeet = !FillsDrawing(rectangle);
    const auto leadsIn = [&](const Vec3 &from, const Vec3 &to) {
      return IsOnEdge(from, rectangle) && IsWellInside(to, rectangle) &&
             InOpening(to, rectangle) == Containment::Outside && (!mustMeet || EndsOnTitleLine(from, to, rectangle));
    };
    return std::ranges::count_if(lines, [&](const Drawn &line) {
             const Vec3 start = trace_FirstPosition(*line.curve), end = trace_LastPosition(*line.curve);
             return leadsIn(start, end) || leadsIn(end, start);
           }) >= kFewestTitleLines;
  }

  // A box in a corner, of which two lines may have been joined into one. Those that meet in a hole are its dimensions.
  bool IsTitleBox(const Drawn &drawn, const Drawn &rectangle) const {
    const Vec3 size = bbox_Size(drawn.box);
    const BoundingBox inner = Grown(rectangle.box, -near);
    const auto reaches = [&](double Vec3::*axis) {
      return (drawn.box.min.*axis < inner.min.*axis) != (drawn.box.max.*axis > inner.max.*axis);
    };
    const auto isInHole = [&](const TracePoint &point) {
      return InOpening(point.position, rectangle) == Containment::Inside;
    };
    return reaches(&Vec3::x) && reaches(&Vec3::y) && IsIn(drawn, rectangle) &&
           trace_GetLengthXY(*drawn.curve) >= (1 - kRounding) * (size.x + size.y) && HasText(drawn) &&
           std::none_of(drawn.curve->begin(), drawn.curve->end(), isInHole);
  }

  bool HasTitleBlock(const Drawn &rectangle) const {
    const auto isTitleBox = [&](const Drawn &drawn) { return IsTitleBox(drawn, rectangle); };
    return HasTitleLines(rectangle) || std::ranges::any_of(lines, isTitleBox) ||
           std::ranges::any_of(outlines, isTitleBox);
  }

  double near, areaOfAll = 0, areaOfClosed = 0;
  std::vector<Drawn> texts, lines, outlines, candidates;  // the outlines without those that can be the only frame
  BoxIndex outlineBoxes, lineBoxes;
};

}  // namespace

std::vector<const Trace *> part_FindSheetFrames(const TraceList &curves, const ImportAttributes &attributes,
                                                double near) {
  return FrameSearch(curves, attributes, near).Find();
}
