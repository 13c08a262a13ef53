/*
 * Fits the elements of several traces and finds those that may cross a given one. The constructor
 * measures the elements, takes the prevailing axes from their chords, and indexes the boxes of
 * their pieces in those axes. A search tests the indexed boxes against the strip or ring around
 * the given element, then leads from the pieces back to their elements through `owners`. The
 * result is a selection to be tested further, since boxes and margins are generous.
 */
#include "cfiles/trace/near/ElementIndex.h"

#include <complex>

namespace {

constexpr int kMaxPieces = 64;
constexpr double kMaxPieceSweep = kPi / 2;

// Nothing further from an element than this can cross it.
double Reach(const FittedCurveXY &curve) { return kCrossingWindow * curve.Length() + kPointTolerance; }

// The fourth power of a direction is the same for all four ways along a pair of axes, so these add up.
Matrix3 PrevailingAxes(const std::vector<MeasuredElement> &elements) {
  // Each chord counts with the square of its length. Chords at 45 and 135 degrees both have a
  // fourth power at 180 degrees, so they reinforce each other, and a quarter of that gives axes at
  // 45 degrees.
  std::complex<double> sum;
  for (const MeasuredElement &element : elements) {
    const Vec3 chord = element.curve.end - element.curve.start;
    const std::complex<double> squared(Square(chord.x) - Square(chord.y), 2 * chord.x * chord.y);
    // A closed circle has no chord and would divide by zero.
    if (DotXY(chord, chord) > 0) sum += squared * squared / DotXY(chord, chord);
  }
  const double angle = std::arg(sum) / 4;
  if (!std::isfinite(angle)) return {};
  const Vec3 x{std::cos(angle), std::sin(angle), 0};
  return {x, LeftOf(x), kAxisZ};
}

double MeanLength(const std::vector<MeasuredElement> &elements) {
  double sum = 0;
  for (const MeasuredElement &element : elements) sum += element.curve.Length();
  // Without elements this gives 0 instead of dividing by zero; the constructor then raises it to
  // kPointTolerance.
  return sum / static_cast<double>(std::max<std::size_t>(elements.size(), 1));
}

// The length asks for pieces near `pieceLength`, the sweep for at most a quarter turn each: a full
// circle gets at least 4. A count that is not a number fails the comparison and gives 1.
int CountPieces(const FittedCurveXY &curve, double pieceLength) {
  const double count = std::max(std::round(curve.Length() / pieceLength), std::ceil(curve.Sweep() / kMaxPieceSweep));
  return count > 1 ? static_cast<int>(std::min<double>(count, kMaxPieces)) : 1;
}

template <class Visit>
void ForEachPieceBox(const FittedCurveXY &curve, double pieceLength, const Matrix3 &axes, Visit &&visit) {
  const int count = CountPieces(curve, pieceLength);
  const double sagitta = curve.straight ? 0 : curve.arc.radius * Square(curve.Sweep() / count) / 8;  // or a bit more
  // A box around the two ends of a piece misses the bulge between them. For a quarter turn of
  // radius 1 the bulge is 0.293 and the estimate 0.308, so the box still covers the arc.
  const double margin = Reach(curve) + sagitta;
  Vec3 from = ToLocal(axes, curve.start);
  for (int i = 1; i <= count; ++i) {
    const Vec3 to = ToLocal(axes, curve.PointAt(static_cast<double>(i) / count));
    BoundingBox box = cv_BoxOfTwoPoints(std::exchange(from, to), to);
    bbox_ExpandBy(box, margin);
    visit(box);
  }
}

// The strip along a line, or the ring along a circle, in which an element can be crossed.
class Surroundings {
 public:
  Surroundings(const FittedCurveXY &curve, const Matrix3 &axes)
      : straight(curve.straight),
        origin(ToLocal(axes, straight ? curve.start : curve.arc.centre)),
        normal(LeftOf(UnitOrZero(ToLocal(axes, InXY(curve.end - curve.start))))),
        radius(curve.arc.radius),
        reach(Reach(curve)) {
    // With this piece length only the sweep can ask for a cut, which is enough for one overall
    // box.
    ForEachPieceBox(curve, DBL_MAX, axes, [&](const BoundingBox &piece) { box = bbox_Union(box, piece); });
  }

  bool operator()(const BoxIndex::Rect &rect) const {
    // The strip and the ring run on beyond the element's ends; this box limits them to its extent.
    if (!bbox_Overlaps2D(box, {{rect.minX, rect.minY}, {rect.maxX, rect.maxY}})) return false;
    const Vec3 half{(rect.maxX - rect.minX) / 2, (rect.maxY - rect.minY) / 2};
    const Vec3 middle = Vec3{rect.minX, rect.minY} + half - origin;
    return straight ? MeetsStrip(middle, half) : MeetsRing(middle, half);
  }

 private:
  static Vec3 Mirrored(const Vec3 &v) { return {std::abs(v.x), std::abs(v.y)}; }

  // Compares the distance of the middle from the line with how far the rectangle extends along the
  // normal. A square of half size 1 extends 1.41 towards a line at 45 degrees. Without a chord the
  // normal is zero and the box alone decides.
  bool MeetsStrip(const Vec3 &middle, const Vec3 &half) const {
    return std::abs(DotXY(middle, normal)) <= DotXY(half, Mirrored(normal)) + reach;
  }

  // Mirroring into one quadrant leaves distances from the centre unchanged. A small rectangle in
  // the middle of a large circle fails the second test, although it lies within the circle's box.
  bool MeetsRing(const Vec3 &middle, const Vec3 &half) const {
    const Vec3 farthest = Mirrored(middle) + half, gap = Mirrored(middle) - half;
    const Vec3 nearest{std::max(gap.x, 0.0), std::max(gap.y, 0.0)};
    return LengthXY(nearest) <= radius + reach && LengthXY(farthest) >= radius - reach;
  }

  // Comes before `origin`, whose initializer reads it; members are initialised in order of
  // declaration.
  bool straight;
  Vec3 origin, normal;
  double radius, reach;
  BoundingBox box;
};

}  // namespace

MeasuredElement::MeasuredElement(const TraceElement &element)
    : TraceElement(element), curve(trace_FitElementXY(element)) {
  const FittedCurve inSpace = trace_FitElement(element);
  length = inSpace.Length();
  box = inSpace.Box();
  if (IsCurved()) bbox_ExpandBy(box, bs_GetTolerance(Tolerance::General));
}

std::vector<MeasuredElement> trace_MeasureElements(std::span<const Trace *const> traces) {
  std::size_t count = 0;
  for (const Trace *trace : traces) count += trace_CountElements(*trace);
  std::vector<MeasuredElement> elements;
  elements.reserve(count);
  for (int number = 0; number < std::ssize(traces); ++number) {
    for (const TraceElement &element : trace_Elements(*traces[number])) {
      MeasuredElement &measured = elements.emplace_back(element);
      measured.trace = traces[number];
      measured.traceNumber = number;
      // Written so that a length that is not a number is dropped too. The length in space counts,
      // so an upright element stays although it has no length in XY.
      if (!(measured.length >= kZeroTolerance)) elements.pop_back();
    }
  }
  return elements;
}

ElementIndex::ElementIndex(std::span<const Trace *const> traces)
    : elements(trace_MeasureElements(traces)), axes(PrevailingAxes(elements)) {
  const double pieceLength = std::max(MeanLength(elements), kPointTolerance);
  std::vector<BoundingBox> boxes;
  boxes.reserve(2 * elements.size());
  for (int place = 0; place < std::ssize(elements); ++place) {
    ForEachPieceBox(elements[place].curve, pieceLength, axes, [&](const BoundingBox &box) {
      // Boxes and owners grow together, so the number of a piece is also its place in `owners`.
      boxes.push_back(box);
      owners.push_back(place);
    });
  }
  pieces = BoxIndex(boxes);
}

// `element` is given in the usual coordinates and turned here. With `first` one past the element's
// own place, a loop over all elements meets each pair once.
void ElementIndex::FindCandidates(const MeasuredElement &element, int first, std::vector<int> &found) const {
  found.clear();
  pieces.Search(Surroundings(element.curve, axes), [&](int piece) {
    if (owners[piece] >= first) found.push_back(owners[piece]);
  });
  // An element in several pieces may be found several times; sorting brings the repeats together
  // for std::unique.
  std::sort(found.begin(), found.end());
  found.erase(std::unique(found.begin(), found.end()), found.end());
}
