/*
 * Converts an edge or a face into rational B-splines in the shape's own coordinates. For a face,
 * the edges' curves in the parameter plane are gathered into loops and brought into order; the
 * loops and the bounds then decide whether there is an area to convert. The surface within these
 * bounds is taken over exactly where possible and approximated otherwise. Either way it keeps its
 * parameters, which lets the loops pass through unchanged. An undamaged face without area gives an
 * empty result, while damage and failed conversions end in an exception.
 */
#include "kits/hwtranslate/Splines.h"

#include <BRepTools.hxx>
#include <BRep_Tool.hxx>
#include <Geom2dConvert.hxx>
#include <Geom2d_BSplineCurve.hxx>
#include <Geom2d_TrimmedCurve.hxx>
#include <GeomAdaptor_Surface.hxx>
#include <GeomConvert.hxx>
#include <GeomConvert_ApproxSurface.hxx>
#include <Geom_BSplineCurve.hxx>
#include <Geom_BSplineSurface.hxx>
#include <Geom_BezierSurface.hxx>
#include <Geom_Plane.hxx>
#include <Geom_RectangularTrimmedSurface.hxx>
#include <Geom_TrimmedCurve.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Iterator.hxx>
#include <algorithm>
#include <stdexcept>

namespace {

// Millimetres: what the approximation aims at, and beyond what a surface is given up.
constexpr double kAimedError = 1e-4, kLargestError = 2e-3;
constexpr int kApproximationDegree = 7, kMostPatches = 500;
// An edge whose range is at most kNoWidth adds no curve to its loop. A face narrower than
// kSliverWidth must first pass IsIntact.
constexpr double kNoWidth = 1e-9, kSliverWidth = 1e-7;  // of a range of parameters
// OpenCASCADE marks unbounded geometry by huge parameters, so a range this wide is refused.
constexpr double kWidestRange = 1e12;

using BSplineSurface = Handle(Geom_BSplineSurface);

struct Range {
  double u0, u1, v0, v1;
};

void Require(bool done) {
  if (!done) throw std::runtime_error("the shape can't be converted");
}

// The sequence repeats each knot by its multiplicity, so a spline that is not periodic has poles +
// degree + 1 values. TurnOver derives its row length from that.
Knots KnotsOf(int degree, const TColStd_Array1OfReal &sequence) {
  Knots knots{degree};
  for (const double knot : sequence) knots.values.push_back(knot);
  return knots;
}

// Reverses the direction of the knots, which keep their range.
void Mirror(Knots &knots) {
  // The valid range runs from the knot at index `degree` to the one as far from the back. With
  // degree 1, the knots 0 0 1 3 3 have the sum 3 and become 3 3 2 0 0, then 0 0 2 3 3 once
  // reversed.
  const double sum = knots.values[knots.degree] + knots.values.rbegin()[knots.degree];
  for (double &knot : knots.values) knot = sum - knot;
  std::ranges::reverse(knots.values);
}

// Curves.

gp_Pnt InSpace(const gp_Pnt &point) { return point; }
gp_Pnt InSpace(const gp_Pnt2d &point) { return {point.X(), point.Y(), 0}; }

template <class BSpline>
SplineCurve PlainCurve(const opencascade::handle<BSpline> &spline) {
  // This changes the given spline itself. A periodic one has fewer poles than its knots would need
  // in the plain form.
  if (spline->IsPeriodic()) spline->SetNotPeriodic();
  SplineCurve curve{KnotsOf(spline->Degree(), spline->KnotSequence())};
  for (int i = 1; i <= spline->NbPoles(); ++i) curve.poles.push_back({InSpace(spline->Pole(i)), spline->Weight(i)});
  return curve;
}

template <class Trimmed, class Curve>
opencascade::handle<Trimmed> Trim(const opencascade::handle<Curve> &curve, double first, double last) {
  // A trimmed curve may not exceed its basis, so the range is clipped. A periodic curve has no
  // ends to clip to, but gets at most one period: with period 4, the range 3 to 9 ends at 7.
  if (curve->IsPeriodic()) return new Trimmed(curve, first, std::min(last, first + curve->Period()));
  return new Trimmed(curve, std::max(first, curve->FirstParameter()), std::min(last, curve->LastParameter()));
}

// Loops.

struct LoopPiece {
  SplineCurve curve;
  // Points of the parameter plane, in the direction of the loop.
  gp_Pnt2d start, end;
};
using Pieces = std::vector<LoopPiece>;

// Appends the edge's curve on the face, in the direction of the edge. The edge must come with its orientation, since a
// seam has two curves.
void AppendPiece(const TopoDS_Edge &edge, const TopoDS_Face &face, Pieces &pieces) {
  double first = 0, last = 0;
  const Handle(Geom2d_Curve) curve = BRep_Tool::CurveOnSurface(edge, face, first, last);
  Require(!curve.IsNull() && std::abs(last - first) < kWidestRange);
  // Also skips an edge whose last parameter lies before its first.
  if (last - first <= kNoWidth) return;
  const auto spline = Geom2dConvert::CurveToBSplineCurve(Trim<Geom2d_TrimmedCurve>(curve, first, last));
  LoopPiece piece{PlainCurve(spline), curve->Value(first), curve->Value(last)};
  // The range follows the curve and not the edge, so for a reversed edge both the spline and its
  // ends must be swapped.
  if (edge.Orientation() == TopAbs_REVERSED) {
    Reverse(piece.curve);
    std::swap(piece.start, piece.end);
  }
  pieces.push_back(std::move(piece));
}

// Counts the gap from the last piece back to the first as well, so a closed loop gives 0 and a
// single piece is measured from its end to its own start.
double SumOfGaps(const Pieces &pieces) {
  double sum = 0;
  for (std::size_t i = 0; i < pieces.size(); ++i) sum += pieces[i].end.Distance(pieces[(i + 1) % pieces.size()].start);
  return sum;
}

// Greedy: the first piece stays, and each further place gets the remaining piece that starts
// nearest to the end before it. The rotation keeps the others in their order. There must be at
// least one piece.
Pieces ChainedByNearest(Pieces pieces) {
  for (auto next = pieces.begin() + 1; next < pieces.end(); ++next) {
    const auto gap = [&](const LoopPiece &piece) { return piece.start.SquareDistance(next[-1].end); };
    const auto nearest = std::ranges::min_element(next, pieces.end(), {}, gap);
    std::rotate(next, nearest, nearest + 1);
  }
  return pieces;
}

// A wire mostly has its edges in order, forwards or backwards, but need not.
Pieces InOrder(Pieces pieces) {
  if (SumOfGaps(pieces) <= kAimedError) return pieces;
  Pieces backwards(pieces.rbegin(), pieces.rend());
  if (SumOfGaps(backwards) < SumOfGaps(pieces)) pieces = std::move(backwards);
  Pieces chained = ChainedByNearest(pieces);
  // The pieces already have their direction, so just their order is in question. The chain must
  // halve the gaps to win: with gaps of 0.5 in the wire's order, a chain with 0.3 is turned down.
  return SumOfGaps(chained) < SumOfGaps(pieces) / 2 ? chained : pieces;
}

std::vector<Pieces> LoopsOf(const TopoDS_Face &face) {
  std::vector<Pieces> loops;
  for (TopoDS_Iterator wire(face); wire.More(); wire.Next()) {
    Pieces pieces;
    for (TopoDS_Iterator edge(wire.Value()); edge.More(); edge.Next()) {
      // The iterator combines the edge's orientation with that of its wire. Internal and external
      // edges lie in the face without bounding it.
      const TopAbs_Orientation sense = edge.Value().Orientation();
      const bool bounds =
          edge.Value().ShapeType() == TopAbs_EDGE && (sense == TopAbs_FORWARD || sense == TopAbs_REVERSED);
      if (bounds) AppendPiece(TopoDS::Edge(edge.Value()), face, pieces);
    }
    if (!pieces.empty()) loops.push_back(InOrder(std::move(pieces)));
  }
  return loops;
}

// Whether the loops enclose an area, by their control polygons. The moments count too, so that the halves of a figure
// eight do not cancel.
bool HasArea(const std::vector<Pieces> &loops, const Range &range) {
  const double width = range.u1 - range.u0, height = range.v1 - range.v0;
  if (width <= kNoWidth || height <= kNoWidth) return false;
  double area = 0;
  for (const Pieces &loop : loops) {
    std::vector<gp_XY> corners;
    for (const LoopPiece &piece : loop) {
      for (const auto &[place, weight] : piece.curve.poles) {
        corners.emplace_back((place.X() - range.u0) / width, (place.Y() - range.v0) / height);
      }
    }
    gp_XYZ sums;
    for (std::size_t i = 0; i < corners.size(); ++i) {
      const gp_XY &a = corners[i], &b = corners[(i + 1) % corners.size()];
      // The third component adds up to twice the signed area, the first two to six times its
      // moments. The unit square gives (3, 3, 2). The lobes of a figure eight cancel in the area,
      // but lie at different places and so leave a moment.
      sums += gp_XYZ(a.X() + b.X(), a.Y() + b.Y(), 1) * (a ^ b);
    }
    area += sums.Modulus();
  }
  // A face without loops covers its whole range. The corners are scaled to that range, so the
  // limit does not depend on the face's size.
  return loops.empty() || area > kNoWidth;
}

// Whether its loops are closed and pass through its vertices. If not, it has lost its area by damage.
bool IsIntact(const TopoDS_Face &face, const std::vector<Pieces> &loops) {
  const Handle(Geom_Surface) surface = BRep_Tool::Surface(face);
  for (TopExp_Explorer vertex(face, TopAbs_VERTEX); vertex.More(); vertex.Next()) {
    const gp_Pnt point = BRep_Tool::Pnt(TopoDS::Vertex(vertex.Current()));
    // In a closed loop each vertex is the start of some piece, so checking the starts is enough. A
    // vertex with no loop at all fails.
    const auto startsThere = [&](const LoopPiece &piece) {
      return surface->Value(piece.start.X(), piece.start.Y()).Distance(point) <= kLargestError;
    };
    if (std::ranges::none_of(loops, [&](const Pieces &loop) { return std::ranges::any_of(loop, startsThere); }))
      return false;
  }
  return std::ranges::all_of(loops, [](const Pieces &loop) { return SumOfGaps(loop) <= kLargestError; });
}

// Surfaces.

Handle(Geom_Surface) Untrimmed(Handle(Geom_Surface) surface) {
  // Trims can be nested. Without them ExactSpline can recognise the spline beneath, and the face's
  // bounds do the cutting instead.
  while (const auto trimmed = Handle(Geom_RectangularTrimmedSurface)::DownCast(surface))
    surface = trimmed->BasisSurface();
  return surface;
}

// The part of the surface within the range.
BSplineSurface Cut(const Geom_BSplineSurface &whole, Range range) {
  // Segment changes the surface in place, and other faces may share it.
  const BSplineSurface part = BSplineSurface::DownCast(whole.Copy());
  if (whole.IsUPeriodic()) range.u1 = std::min(range.u1, range.u0 + whole.UPeriod());
  if (whole.IsVPeriodic()) range.v1 = std::min(range.v1, range.v0 + whole.VPeriod());
  part->Segment(range.u0, range.u1, range.v0, range.v1);
  if (part->IsUPeriodic()) part->SetUNotPeriodic();
  if (part->IsVPeriodic()) part->SetVNotPeriodic();
  // The part of a periodic surface may come back moved by whole periods.
  const auto shifted = [](TColStd_Array1OfReal knots, double offset, double period) {
    // With period 4, a range from 9 and a part that starts at 1, the offset 8 is two periods, and
    // each knot grows by 8. Without this the loops would lie beside the surface.
    for (double &knot : knots) knot += period * std::round(offset / period);
    return knots;
  };
  Range found;
  part->Bounds(found.u0, found.u1, found.v0, found.v1);
  if (whole.IsUPeriodic()) part->SetUKnots(shifted(part->UKnots(), range.u0 - found.u0, whole.UPeriod()));
  if (whole.IsVPeriodic()) part->SetVKnots(shifted(part->VKnots(), range.v0 - found.v0, whole.VPeriod()));
  return part;
}

bool Agree(const Geom_Surface &original, const Geom_BSplineSurface &spline, const Range &range) {
  constexpr double kShares[] = {0, 0.13, 0.5, 0.71, 1};
  for (const double s : kShares) {
    for (const double t : kShares) {
      const double u = std::lerp(range.u0, range.u1, s), v = std::lerp(range.v0, range.v1, t);
      // Compares points of equal parameters, since the loops rely on these. Written as a negation
      // so that a distance that is no number counts as a disagreement.
      if (!(original.Value(u, v).Distance(spline.Value(u, v)) <= kLargestError)) return false;
    }
  }
  return true;
}

// The surface itself as a spline. Null when it is no spline, or can't be cut to the range.
BSplineSurface ExactSpline(const Handle(Geom_Surface) & surface, const Range &range) try {
  // A Bezier surface is converted whole; the loops do the trimming.
  if (surface->IsKind(STANDARD_TYPE(Geom_BezierSurface))) return GeomConvert::SurfaceToBSplineSurface(surface);
  const BSplineSurface spline = BSplineSurface::DownCast(surface);
  if (spline.IsNull()) return nullptr;
  const BSplineSurface part = Cut(*spline, range);
  // A failed cut, like an exception from Segment, leads PlainSurface to the approximation instead
  // of losing the face.
  return Agree(*surface, *part, range) ? part : nullptr;
} catch (const Standard_Failure &) {
  return nullptr;
}

BSplineSurface Approximation(const Handle(Geom_Surface) & surface, const Range &range) {
  const Handle(Adaptor3d_Surface) part = new GeomAdaptor_Surface(surface, range.u0, range.u1, range.v0, range.v1);
  const GeomConvert_ApproxSurface fit(part, kAimedError, GeomAbs_C1, GeomAbs_C1, kApproximationDegree,
                                      kApproximationDegree, kMostPatches, 0);
  // A fit that misses the aimed error is still good up to kLargestError. MaxError is the fit's own
  // figure, so samples are compared too.
  Require(fit.HasResult() && fit.MaxError() <= kLargestError && Agree(*surface, *fit.Surface(), range));
  return fit.Surface();
}

SplineFace PlainSurface(const Handle(Geom_Surface) & surface, const Range &range) {
  const auto [u0, u1, v0, v1] = range;
  if (surface->IsKind(STANDARD_TYPE(Geom_Plane))) {
    // A plane is linear in its parameters, so a bilinear patch between the corners is exact and
    // keeps them: u from 2 to 5 gives the knots 2 2 5 5.
    return {{1, {u0, u0, u1, u1}},
            {1, {v0, v0, v1, v1}},
            {{surface->Value(u0, v0)}, {surface->Value(u0, v1)}, {surface->Value(u1, v0)}, {surface->Value(u1, v1)}}};
  }
  BSplineSurface spline = ExactSpline(surface, range);
  if (spline.IsNull()) spline = Approximation(surface, range);
  SplineFace face{KnotsOf(spline->UDegree(), spline->UKnotSequence()),
                  KnotsOf(spline->VDegree(), spline->VKnotSequence())};
  // Poles count from 1. The inner loop over v puts the row of each u after the other.
  for (int i = 1; i <= spline->NbUPoles(); ++i) {
    for (int j = 1; j <= spline->NbVPoles(); ++j) face.net.push_back({spline->Pole(i, j), spline->Weight(i, j)});
  }
  return face;
}

template <class Shape>
Shape Unplaced(Shape shape) {
  // The parameter is a copy that shares the geometry, so the caller's shape keeps its place.
  shape.Location(TopLoc_Location());
  shape.Orientation(TopAbs_FORWARD);
  return shape;
}

}  // namespace

SplineCurve SplineOfEdge(const TopoDS_Edge &edge) {
  TopLoc_Location place;
  double first = 0, last = 0;
  const Handle(Geom_Curve) curve = BRep_Tool::Curve(Unplaced(edge), place, first, last);
  Require(!curve.IsNull() && last - first < kWidestRange);
  SplineCurve spline = PlainCurve(GeomConvert::CurveToBSplineCurve(Trim<Geom_TrimmedCurve>(curve, first, last)));
  // `place` is where the curve lies within the edge, not the edge's own location. Moving the poles
  // moves the whole spline, and the weights stay.
  for (Pole &pole : spline.poles) pole.position.Transform(place);
  return spline;
}

std::optional<SplineFace> SplineOfFace(const TopoDS_Face &placed) {
  const TopoDS_Face face = Unplaced(placed);
  std::vector<Pieces> loops = LoopsOf(face);
  Range range;
  BRepTools::UVBounds(face, range.u0, range.u1, range.v0, range.v1);
  Require(range.u1 - range.u0 < kWidestRange && range.v1 - range.v0 < kWidestRange);
  const bool hasArea = HasArea(loops, range);
  const bool isSliver = std::min(range.u1 - range.u0, range.v1 - range.v0) < kSliverWidth;
  // Damage can make a face look empty or thin, so such a face must prove intact or it throws. An
  // intact one without area yields nothing and is no loss; an intact sliver with area is
  // converted.
  Require((hasArea && !isSliver) || IsIntact(face, loops));
  if (!hasArea) return std::nullopt;
  TopLoc_Location place;
  const Handle(Geom_Surface) surface = Untrimmed(BRep_Tool::Surface(face, place));
  SplineFace spline = PlainSurface(surface, range);
  // The loops lie in the parameter plane, which a move in space does not affect.
  for (Pole &pole : spline.net) pole.position.Transform(place);
  for (Pieces &pieces : loops) {
    SplineLoop &loop = spline.loops.emplace_back();
    for (LoopPiece &piece : pieces) loop.push_back(std::move(piece.curve));
  }
  return spline;
}

void TurnOver(SplineFace &face) {
  const double sum = face.u.values[face.u.degree] + face.u.values.rbegin()[face.u.degree];
  const std::ptrdiff_t rowLength = std::ssize(face.v.values) - face.v.degree - 1;
  Mirror(face.u);
  // Reversing the whole net turns both the rows and the poles in each row; the next line undoes
  // the latter. Two rows abc def become fedcba, then def abc.
  std::ranges::reverse(face.net);
  for (auto row = face.net.begin(); row != face.net.end(); row += rowLength) std::reverse(row, row + rowLength);
  for (SplineLoop &loop : face.loops) {
    std::ranges::reverse(loop);
    // Mirroring u keeps the loops on their part of the surface but flips their winding. Reversing
    // the order and each curve restores it.
    for (SplineCurve &curve : loop) {
      Reverse(curve);
      for (Pole &pole : curve.poles) pole.position.SetX(sum - pole.position.X());
    }
  }
}

// The curve now has at t the point it had at first + last - t. The weights move along with their
// poles.
void Reverse(SplineCurve &curve) {
  Mirror(curve.knots);
  std::ranges::reverse(curve.poles);
}
