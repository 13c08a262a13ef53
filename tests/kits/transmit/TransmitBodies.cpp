#include "kits/transmit/TransmitBodies.h"

#include <map>

namespace {

// Each node names the next one, and the first one is given.
int Chain(TransmitWriter &data, const std::vector<int> &nodes) {
  for (std::size_t i = 1; i < nodes.size(); ++i) data.Set(nodes[i - 1], XField::Next, nodes[i]);
  return nodes.empty() ? 0 : nodes.front();
}

}  // namespace

int TransmitBody::AddVertex(const Vec3 &point) {
  return data.Add(XType::Vertex, {{XField::Point, data.Add(XType::Point, {{XField::P, point}})}});
}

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
  const bool turned = senses == FaceSenses::BothTurned;
  std::vector<int> vertices;
  for (const Vec3 &corner : corners) vertices.push_back(AddVertex(corner));
  std::map<std::pair<int, int>, int> lines;
  for (const std::vector<int> &polygon : polygons) {
    Loop loop;
    for (std::size_t i = 0; i < polygon.size(); ++i) {
      const int from = polygon[i], to = polygon[(i + 1) % polygon.size()];
      if (const auto known = lines.find({to, from}); known != lines.end()) {
        loop.push_back({known->second, false});
      } else {
        loop.push_back({lines[{from, to}] = AddLine(vertices[from], vertices[to]), true});
      }
    }
    const Vec3 &first = corners[polygon[0]], &second = corners[polygon[1]], &third = corners[polygon[2]];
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
    for (const bool forward : {true, false}) {
      if (edges[i].fins[forward ? 0 : 1] == 0) AddFin(0, {static_cast<int>(i), forward});  // at the rim of a sheet
    }
    const auto [with, against] = edges[i].fins;
    data.Set(with, XField::Other, against);
    data.Set(against, XField::Other, with);
    data.Set(edges[i].node, XField::Fin, with);
  }
  const int shell = data.Add(XType::Shell, {{XField::FirstFace, Chain(data, faces)}});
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
  body.AddFace(addSurface(XType::Cylinder, foot, kAxisZ), '+', {{{low}}, {{high, false}}});
  body.AddFace(addSurface(XType::Plane, foot, -kAxisZ), '+', {{{low, false}}});
  body.AddFace(addSurface(XType::Plane, top, kAxisZ), '+', {{{high}}});
  return body.Finish();
}

int transmit_AddPlate(TransmitWriter &data, const Vec3 &size, const std::vector<TransmitHole> &holes) {
  const auto add = [&](XType type, const Vec3 &at, const Vec3 &axis, double radius = 0) {
    const Vec3 &across = axis.z == 0 ? kAxisZ : kAxisX;
    return data.Add(type, {{XField::P, at}, {XField::A, axis}, {XField::X, across}, {XField::Radius, radius}});
  };
  const Vec3 feet[] = {{}, {size.x, 0, 0}, {size.x, size.y, 0}, {0, size.y, 0}}, up{0, 0, size.z};
  TransmitBody plate(data);
  int low[4], high[4], lower[4], upper[4], posts[4];
  for (int i = 0; i < 4; ++i) {
    low[i] = plate.AddVertex(feet[i]);
    high[i] = plate.AddVertex(feet[i] + up);
    posts[i] = plate.AddLine(low[i], high[i]);
  }
  for (int i = 0; i < 4; ++i) {
    lower[i] = plate.AddLine(low[i], low[(i + 1) % 4]);
    upper[i] = plate.AddLine(high[i], high[(i + 1) % 4]);
  }
  std::vector<TransmitBody::Loop> bottom{{{lower[3], false}, {lower[2], false}, {lower[1], false}, {lower[0], false}}},
      top{{{upper[0]}, {upper[1]}, {upper[2]}, {upper[3]}}};
  for (int i = 0; i < 4; ++i) {
    const Vec3 outwards = Cross(UnitOrZero(feet[(i + 1) % 4] - feet[i]), kAxisZ);
    plate.AddFace(add(XType::Plane, feet[i], outwards), '+',
                  {{{lower[i]}, {posts[(i + 1) % 4]}, {upper[i], false}, {posts[i], false}}});
  }
  for (const auto &[centre, radius] : holes) {
    const int foot = plate.AddEdge(add(XType::Circle, centre, kAxisZ, radius)),
              head = plate.AddEdge(add(XType::Circle, centre + up, kAxisZ, radius));
    plate.AddFace(add(XType::Cylinder, centre, kAxisZ, radius), '-', {{{foot, false}}, {{head}}});
    bottom.push_back({{foot}});
    top.push_back({{head, false}});
  }
  plate.AddFace(add(XType::Plane, {}, -kAxisZ), '+', bottom);
  plate.AddFace(add(XType::Plane, up, kAxisZ), '+', top);
  return plate.Finish();
}

int transmit_AddSphere(TransmitWriter &data, const Vec3 &centre, double radius) {
  TransmitBody body(data);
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
  return data.Add(XType::Partition, {{XField::FirstBody, Chain(data, bodies)}});
}

int transmit_AddPartList(TransmitWriter &data, const std::vector<int> &parts) {
  return data.Add(XType::PartList, {{XField::Parts, parts}});
}
