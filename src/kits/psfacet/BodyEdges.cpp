#include "kits/psfacet/BodyEdges.h"

#include <GeomAdaptor_Curve.hxx>
#include <Geom_BSplineCurve.hxx>
#include <algorithm>
#include <cmath>
#include <optional>
#include <ranges>

#include "kits/psfacet/Foot.h"
#include "kits/psfacet/SurfaceCurves.h"

namespace {

constexpr double kLeastShare = 1e-9;   // of a closed curve
constexpr double kShareOfEdges = 0.7;  // of the tolerance, so that sides between two edges keep to it
constexpr double kWidestTurn = 0.5;    // from chord to chord
constexpr double kWidestSag = 0.0625;  // of a chord's length, which comes to the same
constexpr double kWidestGap = 1, kMostWaves = 200;
constexpr double kLongestChord = 0.05;  // of an edge whose curve is a point
constexpr int kMostHalvings = 16, kLeastPieces = 4;

// The curve of an edge in the edge's direction, and where on it the edge lies if that isn't up to its vertices.
struct EdgeCurve {
  Handle(Geom_Curve) curve;
  std::optional<gp_Pnt> start, end;
};

struct Range {
  double from, to;
};

// The curve of an edge that has none itself. Each of its fins has a curve on its own surface, which runs as the fin
// does. Curves on blends are the worst, and only taken if there is no other.
Handle(Geom_Curve) CurveOfFins(const TransmitNode &edge, Geometry &geometry) {
  const TransmitNode *best = nullptr;
  for (const TransmitNode *fin : {edge.Link(XField::Fin), LinkOf(edge, XField::Fin).Link(XField::Other)}) {
    if (!fin || !fin->Link(XField::Curve)) continue;
    const TransmitNode &basis = LinkOf(*fin->Link(XField::Curve), XField::Basis);
    if (!best || LinkOf(basis, XField::Surface).Type() != XType::Blend) best = fin;
  }
  if (!best) throw Unbuildable("an edge has no curve");
  const TransmitNode &trimmed = LinkOf(*best, XField::Curve);
  const Handle(Geom_Curve) curve = MakeSurfaceCurve(LinkOf(trimmed, XField::Basis), NumberOf(trimmed, XField::T1),
                                                    NumberOf(trimmed, XField::T2), geometry);
  return best->Flag(XField::Sense) ? curve : curve->Reversed();
}

EdgeCurve CurveOf(const TransmitNode &edge, Geometry &geometry) {
  const TransmitNode *own = edge.Link(XField::Curve);
  if (!own) return {CurveOfFins(edge, geometry), {}, {}};
  const bool isTrimmed = own->Type() == XType::TrimmedCurve;
  const TransmitNode &basis = isTrimmed ? LinkOf(*own, XField::Basis) : *own;
  EdgeCurve along{geometry.CurveOf(basis), {}, {}};
  if (!basis.Flag(XField::Sense)) along.curve = along.curve->Reversed();
  if (isTrimmed) {
    along.start = PlaceOf(*own, XField::P1);
    along.end = PlaceOf(*own, XField::P2);
  }
  return along;
}

gp_Pnt PlaceOfVertex(const TransmitNode &vertex) { return PlaceOf(LinkOf(vertex, XField::Point)); }

// Whether these are two vertices so close together that an edge between them may do without its curve.
bool AreClose(const TransmitNode *start, const TransmitNode *end) {
  return start && start != end && PlaceOfVertex(*start).Distance(PlaceOfVertex(*end)) < kLongestChord;
}

// Where on its curve an edge lies between its ends.
Range RangeOf(const EdgeCurve &along, const gp_Pnt &first, const gp_Pnt &last, bool isClosed) {
  const Geom_Curve &curve = *along.curve;
  if (isClosed && !curve.IsPeriodic()) return {curve.FirstParameter(), curve.LastParameter()};
  const CurveFoot foot(along.curve);
  Range range{foot.ParameterOf(along.start.value_or(first)), foot.ParameterOf(along.end.value_or(last))};
  if (curve.IsPeriodic()) {
    const double period = curve.Period(), length = std::fmod(range.to - range.from, period);
    range.to = range.from + length + (length < kLeastShare * period ? period : 0);
    if (isClosed) range.to = range.from + period;
  }
  if (!(range.from < range.to)) throw Unbuildable("an edge runs against its curve");
  return range;
}

// Where an edge without a vertex begins, which may be anywhere on its curve.
gp_Pnt BeginningOf(const EdgeCurve &along) {
  const Geom_Curve &curve = *along.curve;
  return along.start && curve.IsPeriodic() ? *along.start : curve.Value(curve.FirstParameter());
}

// Halves a curve until its chords lie close to it.
class CurveSplitter {
 public:
  CurveSplitter(const Handle(Geom_Curve) & along, double within) : curve(along), tolerance(within) {
    if (curve.GetType() != GeomAbs_BSplineCurve) return;
    waves = (curve.NbKnots() - 2) / (curve.LastParameter() - curve.FirstParameter());
  }

  // The points between the ends.
  std::vector<gp_Pnt> Between(const Range &range) {
    if (curve.GetType() == GeomAbs_Line) return {};
    if (curve.GetType() == GeomAbs_Circle) return OfCircle(range);
    std::vector<double> cuts = {range.from};
    if (curve.GetType() == GeomAbs_BSplineCurve) AddKnots(range, cuts);
    cuts.push_back(range.to);
    const bool isClosed = curve.Value(range.from).Distance(curve.Value(range.to)) < tolerance;
    while (isClosed && std::ssize(cuts) <= kLeastPieces) Halve(cuts);
    for (std::size_t i = 1; i < cuts.size(); ++i) {
      const gp_Pnt to = curve.Value(cuts[i]);
      Add(cuts[i - 1], curve.Value(cuts[i - 1]), cuts[i], to, 0);
      if (i + 1 < cuts.size()) points.push_back(to);
    }
    return std::move(points);
  }

 private:
  std::vector<gp_Pnt> OfCircle(const Range &range) const {
    const double widest = 2 * std::acos(std::max(1 - tolerance / curve.Circle().Radius(), std::cos(kWidestTurn / 2)));
    const int pieces = static_cast<int>(std::ceil((range.to - range.from) / widest));
    std::vector<gp_Pnt> between;
    for (int i = 1; i < pieces; ++i) between.push_back(curve.Value(range.from + (range.to - range.from) * i / pieces));
    return between;
  }

  // Adds the knots at which the curve may bend sharply.
  void AddKnots(const Range &range, std::vector<double> &cuts) const {
    const Handle(Geom_BSplineCurve) spline = curve.BSpline();
    const double period = curve.IsPeriodic() ? curve.Period() : 0;
    const int turns = period > 0 ? 2 : 0;
    std::vector<double> sharp;
    for (int i = 1; i <= spline->NbKnots(); ++i) {
      if (spline->Multiplicity(i) < spline->Degree()) continue;
      for (int turn = -turns; turn <= turns; ++turn) sharp.push_back(spline->Knot(i) + turn * period);
    }
    std::ranges::sort(sharp);
    for (const double t : sharp) {
      if (t > cuts.back() + kLeastShare && t < range.to - kLeastShare) cuts.push_back(t);
    }
  }

  static void Halve(std::vector<double> &cuts) {
    std::vector<double> finer = {cuts[0]};
    for (std::size_t i = 1; i < cuts.size(); ++i) {
      finer.push_back((cuts[i - 1] + cuts[i]) / 2);
      finer.push_back(cuts[i]);
    }
    cuts = std::move(finer);
  }

  void Add(double from, const gp_Pnt &first, double to, const gp_Pnt &last, int halvings) {
    const double length = first.Distance(last);
    const double most = length > tolerance ? std::min(tolerance, kWidestSag * length) : tolerance;
    double sag = 0;
    const int pieces = 4 + static_cast<int>(std::min(kMostWaves, waves * (to - from)));  // so that none is overlooked
    for (int i = 1; i < pieces; ++i) sag = std::max(sag, DistanceFrom(first, last, from + (to - from) * i / pieces));
    if (sag <= most || halvings >= kMostHalvings) return;
    const double middle = (from + to) / 2;
    const gp_Pnt between = curve.Value(middle);
    Add(from, first, middle, between, halvings + 1);
    points.push_back(between);
    Add(middle, between, to, last, halvings + 1);
  }

  double DistanceFrom(const gp_Pnt &first, const gp_Pnt &last, double t) const {
    const gp_Vec chord(first, last), to(first, curve.Value(t));
    const double square = chord.SquareMagnitude();
    const double share = square > 0 ? std::clamp(to.Dot(chord) / square, 0.0, 1.0) : 0;
    return (to - chord * share).Magnitude();
  }

  GeomAdaptor_Curve curve;
  double tolerance;
  double waves = 0;  // the pieces of a spline, per unit of its parameter
  std::vector<gp_Pnt> points;
};

}  // namespace

std::vector<const TransmitNode *> ChainFrom(const TransmitNode *first, XField next) {
  std::vector<const TransmitNode *> chain;
  for (const TransmitNode *node = first; node && (chain.empty() || node != first); node = node->Link(next)) {
    chain.push_back(node);
  }
  return chain;
}

std::vector<int> BodyEdges::PointsOf(const TransmitNode &loop) {
  std::vector<int> points;
  for (const std::vector<int> &chain : ChainsOf(loop)) points.insert(points.end(), chain.begin(), chain.end() - 1);
  return points;
}

bool BodyEdges::IsChord(const TransmitNode &loop) {
  const std::vector<std::vector<int>> sides = ChainsOf(loop);
  return sides.size() == 2 && sides[0].size() == 2 && std::ranges::equal(sides[0], std::views::reverse(sides[1]));
}

// The chains of a loop's edges, in the loop's own direction.
std::vector<std::vector<int>> BodyEdges::ChainsOf(const TransmitNode &loop) {
  std::vector<std::vector<int>> all;
  for (const TransmitNode *fin : ChainFrom(loop.Link(XField::Fin), XField::Forward)) {
    const TransmitNode *edge = fin->Link(XField::Edge);
    if (!edge) continue;
    all.push_back(ChainOf(*edge));
    if (!fin->Flag(XField::Sense)) std::ranges::reverse(all.back());
  }
  return all;
}

const std::vector<int> &BodyEdges::ChainOf(const TransmitNode &edge) {
  std::vector<int> &chain = chains[&edge];
  if (chain.empty()) chain = MakeChain(edge);
  return chain;
}

std::vector<int> BodyEdges::MakeChain(const TransmitNode &edge) {
  NoteToleranceOf(edge);
  const TransmitNode &fin = LinkOf(edge, XField::Fin);
  const TransmitNode *end = fin.Link(XField::Vertex);
  const TransmitNode *start = end ? LinkOf(fin, XField::Other).Link(XField::Vertex) : nullptr;
  EdgeCurve along;
  try {
    along = CurveOf(edge, geometry);
  } catch (const Pointlike &) {
    if (!AreClose(start, end)) throw;
    return {PointOf(*start), PointOf(*end)};
  }
  const int first = start ? PointOf(*start) : Add(BeginningOf(along));
  const int last = start ? PointOf(*end) : first;
  const Range range = RangeOf(along, mesh[first], mesh[last], first == last);
  std::vector<int> chain = {first};
  for (const gp_Pnt &point : CurveSplitter(along.curve, tolerance * kShareOfEdges).Between(range)) {
    chain.push_back(Add(point));
  }
  chain.push_back(last);
  return chain;
}

void BodyEdges::NoteToleranceOf(const TransmitNode &node) {
  const double own = node.Number(XField::Tolerance) * kMillimetresPerMetre;
  if (own > gap) gap = std::min(own, kWidestGap);
}

int BodyEdges::PointOf(const TransmitNode &vertex) {
  NoteToleranceOf(vertex);
  const auto [place, isNew] = vertices.try_emplace(&vertex, 0);
  if (isNew) place->second = Add(PlaceOfVertex(vertex));
  return place->second;
}

int BodyEdges::Add(const gp_Pnt &point) {
  mesh.push_back(point);
  return static_cast<int>(mesh.size()) - 1;
}
