/*
 * Turns the separate faces of a body into one mesh whose triangles share points along common
 * edges. The faces go into one shell, which is healed and then meshed, and the triangulations are
 * read back face by face. They are welded by the identity of edges and vertices, not by the
 * nearness of points. Which sides are open can only be told once the last face is in.
 */
#include "kits/psfacet/Meshing.h"

#include <BRepMesh_IncrementalMesh.hxx>
#include <BRep_Builder.hxx>
#include <BRep_Tool.hxx>
#include <Poly_PolygonOnTriangulation.hxx>
#include <Poly_Triangulation.hxx>
#include <ShapeBuild_ReShape.hxx>
#include <ShapeFix_Face.hxx>
#include <ShapeFix_Shape.hxx>
#include <ShapeFix_Shell.hxx>
#include <ShapeFix_Wire.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <algorithm>
#include <map>

namespace {

constexpr double kPrecision = 1e-5, kWidestGap = 0.1;
constexpr double kWidestTurn = 0.5;  // between neighbouring triangles, in radians
// Left alone, these modes are -1, by which ShapeFix decides for itself.
constexpr int kOff = 0;

// Joins the triangles of the faces by the edges and vertices that they share.
class Welder {
 public:
  explicit Welder(BodyMesh &to) : mesh(to) {}

  // Edges go first, so that their points get shared indices; a node that still has -1 afterwards
  // gets a point of its own.
  void Add(const TopoDS_Face &face, int node) {
    TopLoc_Location location;
    const Handle(Poly_Triangulation) own = BRep_Tool::Triangulation(face, location);
    if (own.IsNull()) return;
    std::vector<int> places(own->NbNodes() + 1, -1);
    for (TopExp_Explorer edge(face, TopAbs_EDGE); edge.More(); edge.Next()) {
      AddEdge(TopoDS::Edge(edge.Current()), own, location, places);
    }
    for (int i = 1; i <= own->NbNodes(); ++i) {
      if (places[i] < 0) places[i] = Append(own->Node(i));
    }
    for (int i = 1; i <= own->NbTriangles(); ++i) {
      int a, b, c;
      own->Triangle(i).Get(a, b, c);
      // Triangles follow the surface and not the face, so a reversed face needs them turned: 1, 2,
      // 3 becomes 1, 3, 2.
      if (face.Orientation() == TopAbs_REVERSED) std::swap(b, c);
      AddTriangle({{places[a], places[b], places[c]}, node});
    }
  }

  // After the last face.
  void FindOpenSides() {
    for (const auto &[edge, sides] : sidesOf) {
      if (sides.uses != 2) mesh.open.insert(sides.all.begin(), sides.all.end());
    }
  }

 private:
  // A seam is met twice in its one face, so it counts 2, as an edge between two faces does; a rim
  // counts 1.
  struct EdgeSides {
    int uses = 0;
    std::set<MeshSide> all;
  };

  void AddEdge(const TopoDS_Edge &edge, const Handle(Poly_Triangulation) & own, const TopLoc_Location &location,
               std::vector<int> &places) {
    const Handle(Poly_PolygonOnTriangulation) polygon = BRep_Tool::PolygonOnTriangulation(edge, own, location);
    if (polygon.IsNull()) return;
    EdgeSides &sides = sidesOf[edge.TShape().get()];
    ++sides.uses;
    for (int i = 1; i <= polygon->NbNodes(); ++i) {
      // The first face to come by adds the point, and later ones take its index. This needs the
      // edge to have equally many nodes in each face.
      const auto [place, isNew] = shared.try_emplace(KeyOf(edge, i, polygon->NbNodes()), 0);
      if (isNew) place->second = Append(own->Node(polygon->Node(i)));
      places[polygon->Node(i)] = place->second;
      if (i > 1) sides.all.insert(std::minmax(places[polygon->Node(i - 1)], place->second));
    }
  }

  // A vertex belongs to several edges; an edge without length is a vertex.
  using Key = std::pair<const TopoDS_TShape *, int>;
  // Of 5 points, 1 and 5 go by their vertices, with 0 as the number, and 2 to 4 by the edge. The
  // edge is taken forward, so that its first vertex fits the first node whichever way a face runs
  // along it.
  static Key KeyOf(const TopoDS_Edge &edge, int point, int last) {
    const TopoDS_Edge forward = TopoDS::Edge(edge.Oriented(TopAbs_FORWARD));
    if (point == 1 || BRep_Tool::Degenerated(edge)) return {TopExp::FirstVertex(forward).TShape().get(), 0};
    if (point == last) return {TopExp::LastVertex(forward).TShape().get(), 0};
    return {edge.TShape().get(), point};
  }

  int Append(const gp_Pnt &point) {
    mesh.facets.points.push_back(point);
    return static_cast<int>(mesh.facets.points.size()) - 1;
  }

  void AddTriangle(const Triangle &triangle) {
    const auto &[a, b, c] = triangle.points;
    // Welding can make corners fall together, as at a pole: a triangle 9, 9, 12 has no area left.
    if (a != b && b != c && c != a) mesh.facets.triangles.push_back(triangle);
  }

  BodyMesh &mesh;
  std::map<Key, int> shared;
  std::map<const TopoDS_TShape *, EdgeSides> sidesOf;
};

// Adds parameter curves, seams and poles. The fixes that are off take faces for what they are not.
void Heal(ShapeFix_Shape &fix) {
  fix.SetPrecision(kPrecision);
  fix.SetMaxTolerance(kWidestGap);
  fix.FixShellTool()->FixOrientationMode() = kOff;
  ShapeFix_Face &faces = *fix.FixFaceTool();
  faces.FixOrientationMode() = kOff;
  faces.FixSmallAreaWireMode() = kOff;
  faces.FixIntersectingWiresMode() = kOff;
  faces.FixLoopWiresMode() = kOff;
  faces.FixSplitFaceMode() = kOff;
  ShapeFix_Wire &wires = *fix.FixWireTool();
  wires.FixReorderMode() = kOff;
  wires.FixSmallMode() = kOff;
  wires.FixNotchedEdgesMode() = kOff;
  wires.FixSelfIntersectionMode() = kOff;
  wires.FixIntersectingEdgesMode() = kOff;
  wires.FixNonAdjacentIntersectingEdgesMode() = kOff;
  wires.FixSelfIntersectingEdgeMode() = kOff;
  fix.Perform();
}

TopoDS_Shell ShellOf(const Body &body) {
  BRep_Builder builder;
  TopoDS_Shell shell;
  builder.MakeShell(shell);
  for (const BodyFace &face : body.faces) {
    if (!face.shape.IsNull()) builder.Add(shell, face.shape);
  }
  return shell;
}

}  // namespace

BodyMesh MeshBody(const Body &body, double tolerance) {
  ShapeFix_Shape fix(ShellOf(body));
  Heal(fix);
  IMeshTools_Parameters parameters;
  parameters.Deflection = tolerance;
  parameters.Angle = kWidestTurn;
  // The constructor already does the meshing and stores the result in the faces, where the welder
  // finds it.
  BRepMesh_IncrementalMesh mesher(fix.Shape(), parameters);
  BodyMesh mesh;
  Welder welder(mesh);
  for (const BodyFace &face : body.faces) {
    if (face.shape.IsNull()) continue;
    // Healing may have replaced or split the face; the context tells what became of it, and each
    // part keeps the original's node.
    for (TopExp_Explorer part(fix.Context()->Apply(face.shape), TopAbs_FACE); part.More(); part.Next()) {
      welder.Add(TopoDS::Face(part.Current()), face.node->Index());
    }
  }
  welder.FindOpenSides();
  return mesh;
}
