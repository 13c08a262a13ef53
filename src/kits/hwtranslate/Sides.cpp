#include "kits/hwtranslate/Sides.h"

#include <BRepAdaptor_Curve.hxx>
#include <BRepBndLib.hxx>
#include <BRepBuilderAPI_Sewing.hxx>
#include <BRepGProp.hxx>
#include <BRepMesh_IncrementalMesh.hxx>
#include <BRep_Tool.hxx>
#include <Bnd_Box.hxx>
#include <GProp_GProps.hxx>
#include <GeomLib_IsPlanarSurface.hxx>
#include <Poly_Triangulation.hxx>
#include <Standard_Failure.hxx>
#include <TopExp_Explorer.hxx>
#include <TopTools_DataMapOfShapeInteger.hxx>
#include <TopTools_MapOfShape.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Face.hxx>
#include <algorithm>
#include <cmath>
#include <map>
#include <numbers>
#include <numeric>
#include <optional>
#include <set>
#include <span>

#include "kits/opencascade/Helper.h"

namespace {

// How far apart edges may lie that are one, and how far chords from their arc, as shares of the part's size.
constexpr double kSewing = 1e-4, kChord = 1e-3;
constexpr double kAngle = 0.5;  // between chords

// An open body is taken for a solid up to these shares of its surface:
// - kMostOpen: the length of the sum of its normals, each as long as its triangle is large. In a closed body it is 0.
// - kMostInwards: the faces that look inwards in the file. If more do, the body is a pocket.
constexpr double kMostOpen = 0.1, kMostInwards = 2.0 / 3;

constexpr int kProcessorSeconds = 60;

using Triangle = std::array<gp_XYZ, 3>;

// Runs of faces, by their numbers.
using Run = std::vector<int>;

// Faces that hang together, and which of them were turned over so that they agree with the first.
struct Body {
  Run faces;
  std::vector<bool> turned;
  std::vector<Triangle> triangles;  // anticlockwise as seen from outside
  bool isClosed = true;
  Bnd_Box box;
  double surface = 0, turnedSurface = 0, volume = 0, openness = 0;

  gp_XYZ Centre() const { return (box.CornerMin().XYZ() + box.CornerMax().XYZ()) / 2; }
  bool AgreesInTheFile() const { return std::ranges::count(turned, true) == 0; }
  bool IsSolid() const {
    const double inwards = volume > 0 ? turnedSurface : surface - turnedSurface;
    return isClosed || (openness <= kMostOpen && inwards <= kMostInwards * surface);
  }
};

// The sum of the normals, each as long as its triangle is large, and that of their lengths.
std::pair<gp_XYZ, double> AreaOf(std::span<const Triangle> triangles) {
  gp_XYZ sum;
  double lengths = 0;
  for (const auto &[a, b, c] : triangles) {
    const gp_XYZ normal = ((b - a) ^ (c - a)) / 2;
    sum += normal;
    lengths += normal.Modulus();
  }
  return {sum, lengths};
}

void Measure(Body &body) {
  if (body.triangles.empty()) return;
  for (const Triangle &triangle : body.triangles) {
    for (const gp_XYZ &corner : triangle) body.box.Add(gp_Pnt(corner));
  }
  const gp_XYZ centre = body.Centre();
  for (const auto &[a, b, c] : body.triangles) body.volume += (a - centre) * ((b - centre) ^ (c - centre)) / 6;
  body.openness = AreaOf(body.triangles).first.Modulus() / body.surface;
}

// How often one closed body goes round another, by the solid angles of its triangles: -1 if it faces inwards.
int WindingAround(const Body &inner, const Body &outer) {
  if (outer.box.IsOut(inner.box.CornerMin()) || outer.box.IsOut(inner.box.CornerMax())) return 0;
  const gp_XYZ point = inner.Centre();
  constexpr double kInPlane = 1e-9;
  double angle = 0;
  for (const Triangle &triangle : outer.triangles) {
    const gp_XYZ a = triangle[0] - point, b = triangle[1] - point, c = triangle[2] - point;
    const double la = a.Modulus(), lb = b.Modulus(), lc = c.Modulus();
    const double height = a * (b ^ c), product = la * lb * lc;
    if (std::abs(height) <= kInPlane * product) continue;
    angle += 2 * std::atan2(height, product + a * b * lc + b * c * la + c * a * lb);
  }
  return static_cast<int>(std::lround(angle / (4 * std::numbers::pi)));
}

// Whether each edge has its second face.
bool IsClosed(const TopoDS_Shape &shell) {
  TopTools_MapOfShape open;
  for (TopExp_Explorer edge(shell, TopAbs_EDGE); edge.More(); edge.Next()) {
    if (!BRep_Tool::Degenerated(TopoDS::Edge(edge.Current())) && !open.Add(edge.Current())) open.Remove(edge.Current());
  }
  return open.IsEmpty();
}

// Does the work and ignores its failure: one damaged face must not keep the others from being judged.
template <class Work>
void Try(Work &&work) {
  try {
    work();
  } catch (const Standard_Failure &) {
  }
}

class Sides {
 public:
  explicit Sides(const std::vector<TopoDS_Shape> &looseFaces) : faces(looseFaces) {
    Bnd_Box box;
    for (const TopoDS_Shape &face : faces) BRepBndLib::Add(face, box);
    size = std::sqrt(box.SquareExtent());
    FindEdges();
    Run rest;
    for (const Run &group : Groups()) {
      if (Agree(group)) {
        AddAsItIs(group);
      } else {
        rest.insert(rest.end(), group.begin(), group.end());
      }
    }
    std::ranges::sort(rest);
    for (const Run &run : RunsThatClose(rest)) Try([&] { Sew(run); });
  }

  // A 1 for each face that looks into its solid.
  std::string Wrong() const {
    std::string wrong(faces.size(), 0);
    for (const Body &body : bodies) {
      if (!body.IsSolid()) continue;
      const bool isInsideOut = (body.volume < 0) != IsHollow(body);
      for (std::size_t i = 0; i < body.faces.size(); ++i) wrong[body.faces[i]] = body.turned[i] != isInsideOut;
    }
    return wrong;
  }

 private:
  struct Edge {
    int face;
    gp_XYZ centre;
    double length;
    gp_XYZ direction;  // as its face goes round, seen from the side that the file gives it
  };

  // Edges that coincide have the same number.
  struct Use {
    int edge;
    int way;  // 1 or -1
  };

  std::vector<Edge> Edges() const {
    std::vector<Edge> edges;
    for (int face = 0; face < std::ssize(faces); ++face) {
      const int side = FacesAlongNormal(faces[face]) ? 1 : -1;
      for (TopExp_Explorer edge(faces[face].Oriented(TopAbs_FORWARD), TopAbs_EDGE); edge.More(); edge.Next()) {
        Try([&] {
          GProp_GProps line;
          BRepGProp::LinearProperties(edge.Current(), line);
          if (line.Mass() <= kSewing * size) return;
          edges.push_back({face, line.CentreOfMass().XYZ(), line.Mass(), DirectionOf(edge.Current()) * side});
        });
      }
    }
    return edges;
  }

  // Along its chord, or for a closed one the normal of what it goes round.
  gp_XYZ DirectionOf(const TopoDS_Shape &edge) const {
    const std::vector<gp_XYZ> points = PointsOf(edge);
    const gp_XYZ chord = points.back() - points.front();
    if (chord.Modulus() > kSewing * size) return chord;
    gp_XYZ normal;
    for (std::size_t i = 1; i < points.size(); ++i) normal += (points[i - 1] - points[0]) ^ (points[i] - points[0]);
    return normal;
  }

  // Gives edges that coincide the same number. Edges coincide when their centres and lengths agree.
  void FindEdges() {
    std::vector<Edge> edges = Edges();
    std::ranges::sort(edges, {}, [](const Edge &edge) { return edge.centre.X(); });
    const double within = kSewing * size;
    std::vector<int> numbers(edges.size(), -1);
    uses.resize(faces.size());
    for (int i = 0; i < std::ssize(edges); ++i) {
      if (numbers[i] < 0) numbers[i] = i;
      uses[edges[i].face].push_back({numbers[i], edges[i].direction * edges[numbers[i]].direction > 0 ? 1 : -1});
      for (int j = i + 1; j < std::ssize(edges) && edges[j].centre.X() - edges[i].centre.X() <= within; ++j) {
        const bool coincide = (edges[j].centre - edges[i].centre).Modulus() <= within &&
                              std::abs(edges[j].length - edges[i].length) <= 2 * within;
        if (coincide && numbers[j] < 0) numbers[j] = numbers[i];
      }
    }
  }

  // The groups of faces that hang together by their edges. Solids that touch may be one group.
  std::vector<Run> Groups() const {
    std::vector<int> leaders(faces.size());
    std::iota(leaders.begin(), leaders.end(), 0);
    const auto leaderOf = [&](int face) {
      while (leaders[face] != face) face = leaders[face] = leaders[leaders[face]];
      return face;
    };
    std::map<int, int> faceOfEdge;
    for (int face = 0; face < std::ssize(faces); ++face) {
      for (const Use &use : uses[face]) {
        leaders[leaderOf(face)] = leaderOf(faceOfEdge.try_emplace(use.edge, face).first->second);
      }
    }
    std::vector<Run> groups(faces.size());
    for (int face = 0; face < std::ssize(faces); ++face) groups[leaderOf(face)].push_back(face);
    std::erase_if(groups, [](const Run &group) { return group.empty(); });
    return groups;
  }

  // Closed surfaces whose faces agree run through each edge as often one way as the other. They are taken to be
  // right, or inside out, together; so where solids touch, it doesn't matter which face belongs to which.
  bool Agree(const Run &run) const {
    std::map<int, int> ways;
    for (const int face : run) {
      for (const Use &use : uses[face]) ways[use.edge] += use.way;
    }
    return !ways.empty() && std::ranges::all_of(ways, [](const auto &edge) { return edge.second == 0; });
  }

  void AddAsItIs(const Run &group) {
    Body &body = bodies.emplace_back();
    body.faces = group;
    body.turned.resize(group.size());
    for (const int face : group) {
      Try([&] { AddTriangles(TopoDS::Face(faces[face]), FacesAlongNormal(faces[face]), body); });
    }
    Measure(body);
  }

  // The faces of a solid follow each other in the file. Where solids touch, they would be sewn together, so each run
  // ends where every edge has its second face.
  std::vector<Run> RunsThatClose(const Run &rest) const {
    std::map<int, int> counts;
    for (const int face : rest) {
      for (const Use &use : uses[face]) ++counts[use.edge];
    }
    std::vector<Run> runs;
    std::set<int> open;
    for (const int face : rest) {
      if (open.empty()) runs.emplace_back();
      runs.back().push_back(face);
      for (const Use &use : uses[face]) {
        if (counts[use.edge] > 1 && open.erase(use.edge) == 0) open.insert(use.edge);
      }
    }
    return runs;
  }

  void Sew(const Run &run) {
    const Handle(BRepBuilderAPI_Sewing) sewing = new BRepBuilderAPI_Sewing(kSewing * size);
    for (const int face : run) sewing->Add(faces[face]);
    sewing->Perform();
    const TopoDS_Shape &sewn = sewing->SewedShape();
    TopTools_DataMapOfShapeInteger numbers;
    for (const int face : run) {
      const TopoDS_Shape found = sewing->IsModified(faces[face]) ? sewing->Modified(faces[face]) : faces[face];
      if (!found.IsNull()) numbers.Bind(found, face);
    }
    for (TopExp_Explorer shell(sewn, TopAbs_SHELL); shell.More(); shell.Next()) AddBody(shell.Current(), numbers);
    for (TopExp_Explorer face(sewn, TopAbs_FACE, TopAbs_SHELL); face.More(); face.Next())
      AddBody(face.Current(), numbers);
  }

  // Adds the shell as a body. Within a shell all faces agree, so each is compared with the first.
  void AddBody(const TopoDS_Shape &shell, const TopTools_DataMapOfShapeInteger &numbers) {
    Body &body = bodies.emplace_back();
    body.isClosed = IsClosed(shell);
    bool firstTurned = false;
    for (TopExp_Explorer face(shell, TopAbs_FACE); face.More(); face.Next()) {
      const int *number = numbers.Seek(face.Current());
      if (!number) continue;
      const bool alongNormal = face.Current().Orientation() == TopAbs_FORWARD;
      const bool turned = alongNormal != FacesAlongNormal(faces[*number]);
      if (body.faces.empty()) firstTurned = turned;
      body.faces.push_back(*number);
      body.turned.push_back(turned != firstTurned);
      const double before = body.surface;
      Try([&] { AddTriangles(TopoDS::Face(face.Current()), alongNormal != firstTurned, body); });
      if (body.turned.back()) body.turnedSurface += body.surface - before;
    }
    Measure(body);
  }

  // Whether the face looks along its surface's normal in the form in which main.cpp sends it.
  static bool FacesAlongNormal(const TopoDS_Shape &face) {
    const bool mirrored = face.Location().Transformation().VectorialPart().Determinant() < 0;
    return (face.Orientation() == TopAbs_REVERSED) == mirrored;
  }

  void AddTriangles(const TopoDS_Face &face, bool alongNormal, Body &body) const {
    const bool isPlane = GeomLib_IsPlanarSurface(BRep_Tool::Surface(face), kSewing * size).IsPlanar();
    std::vector<Triangle> triangles;
    if (isPlane) {
      AddFan(face, triangles);
    } else {
      AddMesh(face, triangles);
    }
    const auto [normal, area] = AreaOf(triangles);
    body.surface += isPlane ? normal.Modulus() : area;
    for (const auto &[a, b, c] : triangles)
      body.triangles.push_back(alongNormal ? Triangle{a, b, c} : Triangle{b, a, c});
  }

  // In the direction of the edge.
  static std::vector<gp_XYZ> PointsOf(const TopoDS_Shape &edge) {
    constexpr int kSides = 16;  // of a curve
    const BRepAdaptor_Curve curve(TopoDS::Edge(edge));
    const int sides = curve.GetType() == GeomAbs_Line ? 1 : kSides;
    std::vector<gp_XYZ> points;
    for (int i = 0; i <= sides; ++i) {
      points.push_back(curve.Value(std::lerp(curve.FirstParameter(), curve.LastParameter(), double(i) / sides)).XYZ());
    }
    if (edge.Orientation() == TopAbs_REVERSED) std::ranges::reverse(points);
    return points;
  }

  // From one point to all edges, some backwards: together they are the face. Meshing a plane with 900 holes takes 10 s.
  static void AddFan(const TopoDS_Face &face, std::vector<Triangle> &triangles) {
    std::optional<gp_XYZ> centre;
    for (TopExp_Explorer edge(face.Oriented(TopAbs_FORWARD), TopAbs_EDGE); edge.More(); edge.Next()) {
      const std::vector<gp_XYZ> points = PointsOf(edge.Current());
      if (!centre) centre = points.front();
      for (std::size_t i = 1; i < points.size(); ++i) triangles.push_back({*centre, points[i - 1], points[i]});
    }
  }

  void AddMesh(const TopoDS_Face &face, std::vector<Triangle> &triangles) const {
    BRepMesh_IncrementalMesh(face, kChord * size, false, kAngle);
    TopLoc_Location place;
    const Handle(Poly_Triangulation) mesh = BRep_Tool::Triangulation(face, place);
    for (int i = 1; !mesh.IsNull() && i <= mesh->NbTriangles(); ++i) {
      Triangle &triangle = triangles.emplace_back();
      for (const int corner : {0, 1, 2}) {
        triangle[corner] = mesh->Node(mesh->Triangle(i).Value(corner + 1)).Transformed(place).XYZ();
      }
    }
  }

  // Whether the body is a hollow: it lies in a solid and faces the other way. A body that faces the same way is a part
  // in its stock, say.
  bool IsHollow(const Body &body) const {
    if (!body.AgreesInTheFile() || !body.isClosed) return false;
    int winding = 0;
    for (const Body &other : bodies) {
      if (&other == &body || !other.AgreesInTheFile() || !other.isClosed) continue;
      winding += WindingAround(body, other);
    }
    return winding * body.volume < 0;
  }

  const std::vector<TopoDS_Shape> &faces;
  double size = 0;
  std::vector<std::vector<Use>> uses;  // of edges by each face
  std::vector<Body> bodies;
};

}  // namespace

void FaceOutwards(std::vector<Item> &items) {
  std::vector<TopoDS_Shape> faces;
  std::vector<Item *> itemsOfFaces;
  for (Item &item : items) {
    if (item.shape.ShapeType() != TopAbs_FACE) continue;
    faces.push_back(item.shape);
    itemsOfFaces.push_back(&item);
  }
  if (faces.empty()) return;
  // Damaged faces may crash or stall the sewing, which also changes them.
  const std::string wrong = helper_WorkApart(faces.size(), kProcessorSeconds, [&] { return Sides(faces).Wrong(); });
  for (std::size_t i = 0; i < wrong.size(); ++i) {
    if (wrong[i]) itemsOfFaces[i]->shape.Reverse();
  }
}
