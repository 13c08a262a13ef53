/*
 * Builds the faces of a body as OpenCASCADE shapes by following the links from region to shell to
 * face, and from each face through loops and fins to edges and vertices. One BodyBuilder serves
 * the whole body and remembers the edges and vertices it has made, which is how neighbouring faces
 * come to share them. For each face the wires come first, because points along them are handed to
 * the surface to build its carrier. A face that fails with a known kind of exception is kept with
 * its problem, and the others are still built.
 */
#include "kits/psfacet/Body.h"

#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRep_Builder.hxx>
#include <BRep_Tool.hxx>
#include <Standard_ErrorHandler.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <algorithm>
#include <optional>

#include "kits/psfacet/Foot.h"
#include "kits/psfacet/SurfaceCurves.h"

namespace {

constexpr double kSolidKind = 1;
constexpr double kExact = 1e-5;       // of edges and vertices without a tolerance of their own
constexpr double kLeastShare = 1e-9;  // of a closed curve
constexpr int kPointsOfEdge = 32;

// A chain ends or is a ring.
std::vector<const TransmitNode *> ChainFrom(const TransmitNode *first, XField next) {
  std::vector<const TransmitNode *> chain;
  // The test for an empty chain lets the first node in; after that, meeting it again closes the
  // ring.
  for (const TransmitNode *node = first; node && (chain.empty() || node != first); node = node->Link(next)) {
    chain.push_back(node);
  }
  return chain;
}

double ToleranceOf(const TransmitNode &node) {
  const double own = node.Number(XField::Tolerance) * kMillimetresPerMetre;
  // Clamping would let a NaN through, so that is sorted out first. Otherwise 5 becomes 1, and 0
  // becomes kExact.
  return std::isfinite(own) ? std::clamp(own, kExact, 1.0) : kExact;
}

// The curve of an edge in the edge's direction, and where on it the edge lies if it isn't all of it.
struct EdgeCurve {
  Handle(Geom_Curve) curve;
  std::optional<gp_Pnt> start, end;
};

struct Range {
  double from, to;
};

// Where on its curve an edge lies between its ends.
Range RangeOf(const EdgeCurve &along, const gp_Pnt &first, const gp_Pnt &last, bool isClosed) {
  const Geom_Curve &curve = *along.curve;
  // Both ends are the same vertex, whose foot would give one parameter twice, so the whole curve
  // is taken.
  if (isClosed && !curve.IsPeriodic()) return {curve.FirstParameter(), curve.LastParameter()};
  const CurveFoot foot(along.curve);
  Range range{foot.ParameterOf(along.start.value_or(first)), foot.ParameterOf(along.end.value_or(last))};
  if (curve.IsPeriodic()) {
    // An edge may cross the seam: with period 10, from 9 and to 2, the length is -7, and adding a
    // period moves the end to 12. A length of about 0 becomes a whole turn.
    const double period = curve.Period(), length = std::fmod(range.to - range.from, period);
    range.to = range.from + length + (length < kLeastShare * period ? period : 0);
    // A closed edge takes exactly one turn, whatever small difference the two feet show.
    if (isClosed) range.to = range.from + period;
  }
  // Written as a negation so that NaN is refused too.
  if (!(range.from < range.to)) throw Unbuildable("an edge runs against its curve");
  return range;
}

class BodyBuilder {
 public:
  explicit BodyBuilder(Geometry &all) : geometry(all) {}

  TopoDS_Face FaceOf(const TransmitNode &node) {
    const TransmitNode &surface = LinkOf(node, XField::Surface);
    std::vector<TopoDS_Wire> wires;
    for (const TransmitNode *loop : ChainFrom(node.Link(XField::FirstLoop), XField::Next)) {
      const TopoDS_Wire wire = WireOf(*loop);
      if (!wire.IsNull()) wires.push_back(wire);
    }
    const auto [shape, isTurned] = geometry.SurfaceOf(surface).Under(PointsOf(wires));
    // Either differing senses or a turned carrier reverses the face, and the two together cancel
    // out.
    const bool isOutward = (surface.Flag(XField::Sense) == node.Flag(XField::Sense)) != isTurned;
    TopoDS_Face face;
    if (wires.empty()) {
      // Without wires the face takes the natural bounds of its surface.
      face = BRepBuilderAPI_MakeFace(shape, kExact);
    } else {
      builder.MakeFace(face, shape, kExact);
    }
    // Reversing the face turns its wires round as well; reversing them beforehand keeps them
    // running as their loops do.
    for (const TopoDS_Wire &wire : wires) builder.Add(face, isOutward ? wire : TopoDS::Wire(wire.Reversed()));
    return isOutward ? face : TopoDS::Face(face.Reversed());
  }

 private:
  // Null for a tip or a pole.
  TopoDS_Wire WireOf(const TransmitNode &loop) {
    TopoDS_Wire wire;
    for (const TransmitNode *fin : ChainFrom(loop.Link(XField::Fin), XField::Forward)) {
      const TransmitNode *edge = fin->Link(XField::Edge);
      if (!edge) continue;
      // Made only once a fin has an edge, so a loop without edges gives null, which FaceOf leaves
      // out.
      if (wire.IsNull()) builder.MakeWire(wire);
      builder.Add(wire, fin->Flag(XField::Sense) ? EdgeOf(*edge) : TopoDS::Edge(EdgeOf(*edge).Reversed()));
    }
    return wire;
  }

  const TopoDS_Edge &EdgeOf(const TransmitNode &node) {
    TopoDS_Edge &edge = edges[&node];
    // The key is the node's address, so a second face at this edge gets the same TopoDS_Edge. If
    // MakeEdge throws, the entry stays null and the next face tries again.
    if (edge.IsNull()) edge = MakeEdge(node);
    return edge;
  }

  const TopoDS_Vertex &VertexOf(const TransmitNode &node) {
    TopoDS_Vertex &vertex = vertices[&node];
    if (vertex.IsNull()) builder.MakeVertex(vertex, PlaceOf(LinkOf(node, XField::Point)), ToleranceOf(node));
    return vertex;
  }

  TopoDS_Edge MakeEdge(const TransmitNode &node) {
    const TransmitNode &fin = LinkOf(node, XField::Fin);
    const TransmitNode *end = fin.Link(XField::Vertex);
    // The vertex of the edge's fin is taken as the end and that of the other fin as the start. If
    // the fin has no vertex, the edge is closed and gets one made for it below.
    const TransmitNode *start = end ? LinkOf(fin, XField::Other).Link(XField::Vertex) : nullptr;
    const EdgeCurve along = CurveOf(node);
    TopoDS_Vertex first, last;
    if (start) {
      first = VertexOf(*start);
      last = VertexOf(*end);
    } else {  // OpenCASCADE wants a vertex also on a whole circle
      builder.MakeVertex(first, along.curve->Value(along.curve->FirstParameter()), ToleranceOf(node));
      last = first;
    }
    const Range range = RangeOf(along, BRep_Tool::Pnt(first), BRep_Tool::Pnt(last), first.IsSame(last));
    TopoDS_Edge edge;
    builder.MakeEdge(edge, along.curve, ToleranceOf(node));
    builder.Add(edge, first.Oriented(TopAbs_FORWARD));
    builder.Add(edge, last.Oriented(TopAbs_REVERSED));
    builder.Range(edge, range.from, range.to);
    return edge;
  }

  EdgeCurve CurveOf(const TransmitNode &edge) {
    const TransmitNode *own = edge.Link(XField::Curve);
    if (!own) return {CurveOfFins(edge), {}, {}};
    const bool isTrimmed = own->Type() == XType::TrimmedCurve;
    const TransmitNode &basis = isTrimmed ? LinkOf(*own, XField::Basis) : *own;
    EdgeCurve along{geometry.CurveOf(basis), {}, {}};
    // Reversed gives a new curve and leaves the one from geometry as it was.
    if (!basis.Flag(XField::Sense)) along.curve = along.curve->Reversed();
    if (isTrimmed) {
      along.start = PlaceOf(*own, XField::P1);
      along.end = PlaceOf(*own, XField::P2);
    }
    return along;
  }

  // Each fin of such an edge has a curve of its own surface, which runs as the fin does. Those of blends are the worst.
  Handle(Geom_Curve) CurveOfFins(const TransmitNode &edge) {
    const TransmitNode *best = nullptr;
    for (const TransmitNode *fin : ChainFrom(edge.Link(XField::Fin), XField::Other)) {
      const TransmitNode *trimmed = fin->Link(XField::Curve);
      if (!trimmed) continue;
      const bool isOnBlend = LinkOf(LinkOf(*trimmed, XField::Basis), XField::Surface).Type() == XType::Blend;
      // A curve off the blends replaces any earlier choice; one on a blend is taken only while
      // there is no other.
      if (!best || !isOnBlend) best = fin;
    }
    if (!best) throw Unbuildable("an edge has no curve");
    const TransmitNode &trimmed = LinkOf(*best, XField::Curve);
    const Handle(Geom_Curve) curve = MakeSurfaceCurve(LinkOf(trimmed, XField::Basis), NumberOf(trimmed, XField::T1),
                                                      NumberOf(trimmed, XField::T2), geometry);
    return best->Flag(XField::Sense) ? curve : curve->Reversed();
  }

  static std::vector<gp_Pnt> PointsOf(const std::vector<TopoDS_Wire> &wires) {
    std::vector<gp_Pnt> points;
    for (const TopoDS_Wire &wire : wires) {
      for (TopExp_Explorer edge(wire, TopAbs_EDGE); edge.More(); edge.Next()) {
        double from, to;
        const Handle(Geom_Curve) curve = BRep_Tool::Curve(TopoDS::Edge(edge.Current()), from, to);
        for (int i = 0; i <= kPointsOfEdge; ++i) points.push_back(curve->Value(from + (to - from) * i / kPointsOfEdge));
      }
    }
    return points;
  }

  Geometry &geometry;
  BRep_Builder builder;
  std::map<const TransmitNode *, TopoDS_Vertex> vertices;
  std::map<const TransmitNode *, TopoDS_Edge> edges;
};

BodyFace TryToBuild(const TransmitNode &face, BodyBuilder &builder) {
  try {
    // Has to stand inside the try: where OpenCASCADE is set up for it, signals such as a bad
    // memory access become a Standard_Failure, which is caught below.
    OCC_CATCH_SIGNALS
    return {&face, builder.FaceOf(face), {}};
  } catch (const Unbuildable &failure) {
    return {&face, {}, failure.what()};
  } catch (const Standard_Failure &failure) {
    return {&face, {}, failure.GetMessageString()};
  }
}

}  // namespace

Body BuildBody(const TransmitNode &node, Geometry &geometry) {
  Body body{node.Number(XField::Kind) == kSolidKind, {}};
  BodyBuilder builder(geometry);
  for (const TransmitNode *region : ChainFrom(node.Link(XField::FirstRegion), XField::Next)) {
    for (const TransmitNode *shell : ChainFrom(region->Link(XField::FirstShell), XField::Next)) {
      for (const TransmitNode *face : ChainFrom(shell->Link(XField::FirstFace), XField::Next)) {
        body.faces.push_back(TryToBuild(*face, builder));
      }
    }
  }
  return body;
}
