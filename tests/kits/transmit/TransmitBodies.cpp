/*
 * Builds solids, sheets and assemblies as nodes of a TransmitWriter. Nodes refer to each other by
 * number, and 0 stands for none. A body grows from vertices over edges to faces, since each step
 * names what the one before has made. TransmitBody collects the edges and faces, and its Finish
 * pairs the fins and hangs everything under a body node, so it comes last. Upright adds walls and
 * holes on top of that, and the transmit functions return the finished node's number.
 */
#include "kits/transmit/TransmitBodies.h"

#include <map>
#include <optional>
#include <ranges>

namespace {

// Each node names the next one, and the first one is given.
int Chain(TransmitWriter &data, const std::vector<int> &nodes) {
  // For 7, 9 and 12 this links 7 to 9 and 9 to 12 and gives 7. The last link stays unset. A node
  // has one Next, so it can be in one chain at a time.
  for (std::size_t i = 1; i < nodes.size(); ++i) data.Set(nodes[i - 1], XField::Next, nodes[i]);
  return nodes.empty() ? 0 : nodes.front();
}

// The order turns round and each use changes its direction too, so that one edge still ends where
// the next begins: a, b, c become c, b, a, all run backwards.
TransmitBody::Loop Reversed(const TransmitBody::Loop &loop) {
  TransmitBody::Loop reversed;
  for (const TransmitBody::Use &use : std::views::reverse(loop)) reversed.push_back({use.edge, !use.forward});
  return reversed;
}

// A body between z = 0 and a height, whose other faces are upright.
class Upright {
 public:
  // Of walls, in the direction of their line.
  struct Rims {
    TransmitBody::Loop lower, upper;
  };
  // From here to the next corner, straight or anticlockwise about a centre.
  struct Piece {
    Vec3 foot;
    std::optional<Vec3> centre = {};
  };

  Upright(TransmitWriter &itsData, double height) : data(itsData), body(itsData), up{0, 0, height} {}

  // On a closed line, which runs anticlockwise.
  Rims AddWalls(const std::vector<Piece> &pieces, bool isHole) {
    const int count = static_cast<int>(pieces.size());
    std::vector<int> low, high, posts;
    Rims rims;
    // All posts come first, because a wall needs its own and the next one, and the last wall ends
    // at the first post.
    for (const Piece &piece : pieces) {
      low.push_back(body.AddVertex(piece.foot));
      high.push_back(body.AddVertex(piece.foot + up));
      posts.push_back(body.AddLine(low.back(), high.back()));
    }
    for (int i = 0; i < count; ++i) {
      const int next = (i + 1) % count;
      rims.lower.push_back({AddPiece(pieces[i], {}, low[i], low[next])});
      rims.upper.push_back({AddPiece(pieces[i], up, high[i], high[next])});
    }
    for (int i = 0; i < count; ++i) {
      const int next = (i + 1) % count;
      // On an anticlockwise line the right side is the outer one: along +x it is -y.
      const Vec3 right = Cross(UnitOrZero(pieces[next].foot - pieces[i].foot), kAxisZ);
      const int wall = pieces[i].centre ? AddRound(XType::Cylinder, *pieces[i].centre, RadiusOf(pieces[i]))
                                        : Add(XType::Plane, pieces[i].foot, right);
      // Along the foot, up the next post, back along the head and down its own post, which is
      // anticlockwise seen from outside the line.
      const TransmitBody::Loop loop{rims.lower[i], {posts[next]}, {rims.upper[i].edge, false}, {posts[i], false}};
      // Round a hole the material lies outside the line, so the face looks against its surface,
      // and its loop is reversed to match.
      body.AddFace(wall, isHole ? '-' : '+', {isHole ? Reversed(loop) : loop});
    }
    return rims;
  }

  Rims AddHole(const Vec3 &centre, double radius) {
    const int foot = body.AddEdge(AddRound(XType::Circle, centre, radius)),
              head = body.AddEdge(AddRound(XType::Circle, centre + up, radius));
    // A full circle needs no vertices, so the wall has two loops of one edge each. It faces the
    // axis, so they run opposite to those of a solid cylinder.
    body.AddFace(AddRound(XType::Cylinder, centre, radius), '-', {{{foot, false}}, {{head}}});
    return {{{foot}}, {{head}}};
  }

  Rims AddSlot(const TransmitHole &slot) {
    const Vec3 first = slot.centre - slot.reach, second = slot.centre + slot.reach,
               right = Cross(UnitOrZero(slot.reach), kAxisZ) * slot.radius;
    // With a reach of (2, 0, 0) and a radius of 1 about the origin, the line goes (-2, -1), (2,
    // -1), (2, 1), (-2, 1). The second and fourth pieces are half circles.
    return AddWalls({{first + right}, {second + right, second}, {second - right}, {first - right, first}}, true);
  }

  int Finish(const std::vector<TransmitBody::Loop> &bottom, const std::vector<TransmitBody::Loop> &top) {
    body.AddFace(Add(XType::Plane, {}, -kAxisZ), '+', bottom);
    body.AddFace(Add(XType::Plane, up, kAxisZ), '+', top);
    return body.Finish();
  }

 private:
  int Add(XType type, const Vec3 &at, const Vec3 &axis, double radius = 0) {
    // X has to be perpendicular to the axis. This choice holds for axes that are level or upright,
    // which are the ones used here.
    const Vec3 &across = axis.z == 0 ? kAxisZ : kAxisX;
    return data.Add(type, {{XField::P, at}, {XField::A, axis}, {XField::X, across}, {XField::Radius, radius}});
  }
  int AddRound(XType type, const Vec3 &centre, double radius) { return Add(type, centre, kAxisZ, radius); }
  static double RadiusOf(const Piece &piece) { return Length(piece.foot - *piece.centre); }
  int AddPiece(const Piece &piece, const Vec3 &at, int from, int to) {
    if (!piece.centre) return body.AddLine(from, to);
    return body.AddEdge(AddRound(XType::Circle, *piece.centre + at, RadiusOf(piece)), from, to);
  }

  TransmitWriter &data;
  TransmitBody body;
  Vec3 up;
};

}  // namespace

int TransmitBody::AddVertex(const Vec3 &point) {
  return data.Add(XType::Vertex, {{XField::Point, data.Add(XType::Point, {{XField::P, point}})}});
}

// Returns a place in the list of edges, not a node number, and that is what Use.edge holds.
int TransmitBody::AddEdge(int curve, int from, int to) {
  edges.push_back({data.Add(XType::Edge, {{XField::Curve, curve}}), from, to});
  return static_cast<int>(edges.size()) - 1;
}

int TransmitBody::AddLine(int from, int to) {
  const auto place = [&](int vertex) {
    const std::vector<double> &point = data.Get(static_cast<int>(data.Get(vertex, XField::Point)[0]), XField::P);
    return Vec3{point[0], point[1], point[2]};
  };
  const Vec3 direction = UnitOrZero(place(to) - place(from));
  return AddEdge(data.Add(XType::Line, {{XField::P, place(from)}, {XField::D, direction}}), from, to);
}

// A fin names the vertex at which it ends. Slot 0 is for the forward use and slot 1 for the
// backward one, so a second use in the same direction would replace the first.
int TransmitBody::AddFin(int loop, Use use) {
  Edge &edge = edges[use.edge];
  const int fin = data.Add(XType::Fin, {{XField::Loop, loop},
                                        {XField::Edge, edge.node},
                                        {XField::Sense, use.forward ? '+' : '-'},
                                        {XField::Vertex, use.forward ? edge.to : edge.from}});
  edge.fins[use.forward ? 0 : 1] = fin;
  return fin;
}

int TransmitBody::AddFace(int surface, char sense, const std::vector<Loop> &loops) {
  std::vector<int> nodes;
  for (const Loop &uses : loops) {
    nodes.push_back(data.Add(XType::Loop));
    std::vector<int> fins;
    for (const Use &use : uses) fins.push_back(AddFin(nodes.back(), use));
    // A loop without edges still gets one fin, which has no edge and follows itself in the ring
    // below.
    if (uses.empty()) fins.push_back(data.Add(XType::Fin, {{XField::Loop, nodes.back()}}));
    for (std::size_t i = 0; i < fins.size(); ++i) data.Set(fins[i], XField::Forward, fins[(i + 1) % fins.size()]);
    data.Set(nodes.back(), XField::Fin, fins.front());
  }
  faces.push_back(data.Add(
      XType::Face, {{XField::Surface, surface}, {XField::Sense, sense}, {XField::FirstLoop, Chain(data, nodes)}}));
  return faces.back();
}

void TransmitBody::AddPolyhedron(const std::vector<Vec3> &corners, const std::vector<std::vector<int>> &polygons,
                                 FaceSenses senses) {
  // Plane and face are turned together, so the two turns cancel and the face looks outwards either
  // way.
  const bool turned = senses == FaceSenses::BothTurned;
  std::vector<int> vertices;
  for (const Vec3 &corner : corners) vertices.push_back(AddVertex(corner));
  std::map<std::pair<int, int>, int> lines;
  for (const std::vector<int> &polygon : polygons) {
    Loop loop;
    for (std::size_t i = 0; i < polygon.size(); ++i) {
      const int from = polygon[i], to = polygon[(i + 1) % polygon.size()];
      // Neighbouring polygons run along their common edge in opposite directions. In a box, 3 2 1
      // 0 adds the line from 1 to 0, and 0 1 5 4 then finds it and uses it backwards.
      if (const auto known = lines.find({to, from}); known != lines.end()) {
        loop.push_back({known->second, false});
      } else {
        loop.push_back({lines[{from, to}] = AddLine(vertices[from], vertices[to]), true});
      }
    }
    const Vec3 &first = corners[polygon[0]], &second = corners[polygon[1]], &third = corners[polygon[2]];
    // The first three corners settle the direction, so they must not lie on one line, and the
    // polygon must run anticlockwise seen from outside.
    const Vec3 outwards = UnitOrZero(Cross(second - first, third - second));
    const int plane = data.Add(XType::Plane, {{XField::P, first},
                                              {XField::A, outwards},
                                              {XField::X, UnitOrZero(second - first)},
                                              {XField::Sense, turned ? '-' : '+'}});
    AddFace(plane, turned ? '-' : '+', {loop});
  }
}

int TransmitBody::Finish(int kind) {
  for (std::size_t i = 0; i < edges.size(); ++i) {
    // The pairing below needs both fins. A single triangle gives its edges forward fins, so three
    // backward ones without a loop are added.
    for (const bool forward : {true, false}) {
      if (edges[i].fins[forward ? 0 : 1] == 0) AddFin(0, {static_cast<int>(i), forward});  // at the rim of a sheet
    }
    const auto [with, against] = edges[i].fins;
    data.Set(with, XField::Other, against);
    data.Set(against, XField::Other, with);
    data.Set(edges[i].node, XField::Fin, with);
  }
  const int shell = data.Add(XType::Shell, {{XField::FirstFace, Chain(data, faces)}});
  // Kind 1 puts the shell into the 'S' region; another kind, such as the triangle's 3, puts it
  // into 'V'. This region is made first, as the other names it as its next.
  const int inside = data.Add(XType::Region, {{XField::Kind, 'S'}, {XField::FirstShell, kind == 1 ? shell : 0}});
  const int outside = data.Add(
      XType::Region, {{XField::Kind, 'V'}, {XField::FirstShell, kind == 1 ? 0 : shell}, {XField::Next, inside}});
  return data.Add(XType::Body, {{XField::Kind, kind}, {XField::FirstRegion, outside}});
}

int transmit_AddBox(TransmitWriter &data, const Vec3 &low, const Vec3 &high, FaceSenses senses) {
  std::vector<Vec3> corners;
  for (const double z : {low.z, high.z}) {
    for (const auto &[x, y] : {std::pair{low.x, low.y}, {high.x, low.y}, {high.x, high.y}, {low.x, high.y}}) {
      corners.push_back({x, y, z});
    }
  }
  TransmitBody box(data);
  box.AddPolyhedron(corners, {{3, 2, 1, 0}, {4, 5, 6, 7}, {0, 1, 5, 4}, {1, 2, 6, 5}, {2, 3, 7, 6}, {3, 0, 4, 7}},
                    senses);
  return box.Finish();
}

int transmit_AddCylinder(TransmitWriter &data, const Vec3 &foot, double radius, double height) {
  const Vec3 top = foot + kAxisZ * height;
  const auto addSurface = [&](XType type, const Vec3 &at, const Vec3 &axis) {
    return data.Add(type, {{XField::P, at}, {XField::A, axis}, {XField::X, kAxisX}, {XField::Radius, radius}});
  };
  TransmitBody body(data);
  const int low = body.AddEdge(addSurface(XType::Circle, foot, kAxisZ));
  const int high = body.AddEdge(addSurface(XType::Circle, top, kAxisZ));
  // The wall uses the low circle forwards and the high one backwards, and the caps use them the
  // other way, so each circle gets both its fins.
  body.AddFace(addSurface(XType::Cylinder, foot, kAxisZ), '+', {{{low}}, {{high, false}}});
  body.AddFace(addSurface(XType::Plane, foot, -kAxisZ), '+', {{{low, false}}});
  body.AddFace(addSurface(XType::Plane, top, kAxisZ), '+', {{{high}}});
  return body.Finish();
}

int transmit_AddPlate(TransmitWriter &data, const Vec3 &size, const std::vector<TransmitHole> &holes) {
  Upright plate(data, size.z);
  Upright::Rims outer = plate.AddWalls({{{}}, {{size.x, 0, 0}}, {{size.x, size.y, 0}}, {{0, size.y, 0}}}, false);
  std::vector<TransmitBody::Loop> bottom{Reversed(outer.lower)}, top{outer.upper};
  for (const TransmitHole &hole : holes) {
    const Upright::Rims rims = hole.reach == Vec3{} ? plate.AddHole(hole.centre, hole.radius) : plate.AddSlot(hole);
    // A hole's lower rim is anticlockwise from above and so clockwise from below, as a hole in the
    // bottom face needs. The top is seen from above, so its rim is reversed.
    bottom.push_back(rims.lower);
    top.push_back(Reversed(rims.upper));
  }
  return plate.Finish(bottom, top);
}

int transmit_AddSphere(TransmitWriter &data, const Vec3 &centre, double radius) {
  TransmitBody body(data);
  // A whole sphere has no boundary, so its face has no loops and the body no edges.
  body.AddFace(data.Add(XType::Sphere,
                        {{XField::P, centre}, {XField::Radius, radius}, {XField::A, kAxisZ}, {XField::X, kAxisX}}),
               '+', {});
  return body.Finish();
}

int transmit_AddTriangle(TransmitWriter &data, const std::array<Vec3, 3> &corners) {
  constexpr int kSheet = 3;
  TransmitBody sheet(data);
  sheet.AddPolyhedron({corners.begin(), corners.end()}, {{0, 1, 2}});
  return sheet.Finish(kSheet);
}

int transmit_AddAssembly(TransmitWriter &data, const std::vector<TransmitPlace> &places) {
  std::vector<int> instances;
  for (const TransmitPlace &place : places) {
    instances.push_back(data.Add(XType::Instance, {{XField::Part, place.part}}));
    if (place.isPlain) continue;
    const Matrix3 &m = place.rows;
    data.Set(instances.back(), XField::Transform,
             data.Add(XType::Transform, {{XField::Matrix, std::vector<Vec3>{m.x, m.y, m.z}},
                                         {XField::Translation, place.translation},
                                         {XField::Scale, place.scale}}));
  }
  return data.Add(XType::Assembly, {{XField::FirstInstance, Chain(data, instances)}});
}

int transmit_AddPartition(TransmitWriter &data, const std::vector<int> &bodies) {
  // The bodies are linked through their own Next, so none may be listed twice: twice in a row, it
  // would link to itself.
  return data.Add(XType::Partition, {{XField::FirstBody, Chain(data, bodies)}});
}

int transmit_AddPartList(TransmitWriter &data, const std::vector<int> &parts) {
  // The list holds numbers and leaves Next alone, so a listed part may also stand in an assembly.
  return data.Add(XType::PartList, {{XField::Parts, parts}});
}
