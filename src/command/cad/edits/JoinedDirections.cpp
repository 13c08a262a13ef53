/*
 * Reverses closed joined curves that run against most of what they were made from. JoinedCurves
 * takes the closed curves of the list and puts the boxes of their elements in an index. The middle
 * of a piece then finds the nearest element, and the curve that owns it adds the piece's length to
 * its sums by direction and bulge. Curves are reversed after the last piece is counted, because
 * the sums refer to the direction they had at the start.
 */
#include "command/cad/edits/JoinedDirections.h"

#include "cfiles/curves/BoxIndex.h"
#include "cfiles/trace/TraceMeasure.h"

namespace {

// A vector along the normal. Its length is twice the area between the curve and its chord.
Vec3 AreaOf(const Trace &trace) {
  constexpr int kChords = 4;  // of each element
  const Vec3 first = trace_FirstPosition(trace);
  Vec3 area;
  for (const TraceElement &element : trace_Elements(trace)) {
    const FittedCurve curve = trace_FitElement(element);
    Vec3 from = curve.start - first;
    for (int i = 1; i <= kChords; ++i) {
      const Vec3 to = curve.PointAt(double(i) / kChords) - first;
      // Sums triangles seen from the first point; the exchange hands over the old vector and keeps
      // the new one for the next chord. A unit square that runs counter-clockwise in the xy plane
      // gives (0, 0, 2).
      area += Cross(std::exchange(from, to), to);
    }
  }
  return area;
}

struct JoinedCurve {
  Trace *trace = nullptr;
  Vec3 normal;
  double half = 0;                              // of its length
  double against = 0;                           // the length of the pieces that run so
  double outwardAlong = 0, outwardAgainst = 0;  // of those that aren't cut into it

  void Count(const Trace &piece, bool runsAlong) {
    const double length = trace_GetLength(piece);
    const bool hasSay = trace_CountElements(piece) > 1 || length > half;
    // A small single piece is left out only when it runs against the curve. One that runs along
    // still counts in favour of the present direction.
    if (!runsAlong && !hasSay) return;
    const double bulge = Dot(AreaOf(piece), normal) * (runsAlong ? 1 : -1);
    // Twice an area divided by a length is a width, which is why a point tolerance can judge it.
    const bool isOutward = bulge > kPointTolerance * length;  // a line isn't
    if (!runsAlong) against += length;
    if (isOutward) (runsAlong ? outwardAlong : outwardAgainst) += length;
  }
  bool RunsBackwards() const {
    constexpr double kGoodPart = 0.25;
    // With half = 50, against = 60 and outwardAgainst = 40, the curve turns if outwardAlong is
    // below 10. If outwardAgainst is 0 it stays, since no length is less than 0.
    return against > half && outwardAlong < kGoodPart * outwardAgainst;
  }
};

class JoinedCurves {
 public:
  explicit JoinedCurves(const TraceList &joined) {
    std::vector<BoundingBox> boxes;
    for (const TraceListNode &node : joined) {
      if (!trace_IsClosed(*node.trace)) continue;
      for (const TraceElement &element : trace_Elements(*node.trace)) {
        // The owner is the index that the curve gets when it is pushed after this loop. Elements
        // and boxes grow together, so a number from the index fits both.
        elements.push_back({trace_FitElement(element), curves.size()});
        boxes.push_back(elements.back().curve.Box());
      }
      curves.push_back({node.trace.get(), UnitOrZero(AreaOf(*node.trace)), trace_GetLength(*node.trace) / 2});
    }
    index = BoxIndex(boxes);
  }

  // With the curve in which its middle lies.
  void Count(const Trace &piece, double gap) {
    const TraceMidpoint half = trace_GetMidpoint(piece, nullptr, trace_FirstPosition(piece), nullptr);
    if (!half.elementNode) return;  // it has no length
    const CurvePoint middle = trace_FitElement(trace_ElementAtNode(half.elementNode)).Evaluate(0.5);
    BoundingBox window{middle.point, middle.point};
    bbox_ExpandBy(window, gap);
    const Element *nearest = nullptr;
    Foot foot{.distance = gap};
    index.ForEachOverlap(window, [&](int i) {
      const Foot found = elements[i].curve.ClosestPoint(middle.point);
      // The search starts with the gap as its limit and narrows it with each nearer foot, so a
      // piece farther away than the gap counts for no curve.
      if (found.distance > foot.distance) return;
      foot = found;
      nearest = &elements[i];
    });
    if (nearest) curves[nearest->owner].Count(piece, Dot(nearest->curve.Evaluate(foot.t).tangent, middle.tangent) > 0);
  }

  std::vector<JoinedCurve> curves;

 private:
  struct Element {
    FittedCurve curve;
    std::size_t owner;
  };

  std::vector<Element> elements;
  BoxIndex index;
};

}  // namespace

void joins_KeepDirections(const std::vector<const Trace *> &pieces, double gap, TraceList &joined) {
  JoinedCurves closed(joined);
  for (const Trace *piece : pieces) closed.Count(*piece, std::max(gap, kPointTolerance));
  for (const JoinedCurve &curve : closed.curves) {
    if (curve.RunsBackwards()) ring_Reverse(*curve.trace);
  }
}
