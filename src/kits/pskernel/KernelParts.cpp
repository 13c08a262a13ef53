/*
 * Turns the nodes of transmit data into entities of the session. PartsReader first makes an entity
 * for each body node, then picks the top nodes and flattens every assembly among them into a plain
 * list of bodies, each with its whole place. Entities enter the session only after everything was
 * read, so damaged data add nothing to it.
 */
#include "kits/pskernel/KernelParts.h"

#include <cmath>
#include <set>

namespace {

// The depth stops an assembly that holds itself. The count stops shallow nesting that multiplies:
// 20 levels with two instances each would place 2^20, about a million, bodies.
constexpr int kMostInstances = 100'000, kMostDepth = 100;
constexpr double kMostMetres = 1000, kLeastVolume = 1e-12;  // of a metre's cube, once placed

struct Part {
  KernelEntity entity;
  std::vector<KernelEntity> placed;  // of an assembly
};

using Nodes = std::vector<const TransmitNode *>;

Nodes ChainOf(const TransmitNode *first) {
  Nodes nodes;
  for (const TransmitNode *node = first; node; node = node->Link(XField::Next)) nodes.push_back(node);
  return nodes;
}

// The facet program's time allowance and the check that its mesh has every face both rest on this
// number.
int CountFaces(const TransmitNode &body) {
  std::size_t count = 0;
  for (const TransmitNode *region : ChainOf(body.Link(XField::FirstRegion))) {
    for (const TransmitNode *shell : ChainOf(region->Link(XField::FirstShell))) {
      count += ChainOf(shell->Link(XField::FirstFace)).size();
    }
  }
  return static_cast<int>(count);
}

// The range is checked before the cast, since casting a NaN or a double too large for the integer
// is undefined. Anything outside gives 0.
std::int32_t KindOf(const TransmitNode &body) {
  constexpr int kFirst = kPkSolid, kLast = kPkGeneral;
  const double kind = body.Number(XField::Kind);  // may be NaN
  return kind >= kFirst && kind <= kLast ? static_cast<std::int32_t>(kind) : 0;
}

// The triple product is the volume of the placed unit cube, so flattened places fail. Its sign is
// ignored, which lets mirrored places through. A uniform scale has to be above 1e-4, as its cube
// is compared.
bool IsSound(const Affine &place) {
  const auto isNear = [](const Vec3 &v) { return Length(v) <= kMostMetres; };  // not so for NaN
  return isNear(place.x) && isNear(place.y) && isNear(place.z) && isNear(place.origin) &&
         std::abs(Dot(Cross(place.x, place.y), place.z)) > kLeastVolume;
}

// Where the instance puts its part: a point x goes to scale (M x + T). False when the transform is damaged.
bool PlaceOf(const TransmitNode &instance, Affine &place) {
  place = {};
  const TransmitNode *transform = instance.Link(XField::Transform);
  if (!transform) return true;
  const std::span<const double> m = transform->Numbers(XField::Matrix);
  if (m.size() != 9) return false;
  const double given = transform->Number(XField::Scale), scale = std::isnan(given) ? 1 : given;
  // The matrix is stored by rows, while the place holds the images of the axes, which are its
  // columns. The scale applies to the translation too: with no rotation, T = (1, 0, 0) and scale
  // 2, the point (1, 0, 0) goes to (4, 0, 0).
  place = {Vec3{m[0], m[3], m[6]} * scale, Vec3{m[1], m[4], m[7]} * scale, Vec3{m[2], m[5], m[8]} * scale,
           transform->Vector(XField::Translation) * scale};
  return IsSound(place);
}

// Its map is keyed by the addresses of the graph's nodes, so the graph must outlive it.
class PartsReader {
 public:
  PartsReader(const TransmitData &itsGraph, const std::shared_ptr<const std::string> &data) : graph(itsGraph) {
    for (const TransmitNode &node : graph.Nodes()) {
      if (node.Type() != XType::Body) continue;
      bodies[&node] = {
          .isPart = false, .data = data, .node = node.Index(), .faceCount = CountFaces(node), .bodyKind = KindOf(node)};
    }
  }

  bool Read(std::vector<Part> &parts);

 private:
  Nodes TopNodes() const;
  bool Expand(const TransmitNode &assembly, const Affine &place, int depth, std::vector<KernelEntity> &placed);

  const TransmitData &graph;
  std::map<const TransmitNode *, KernelEntity> bodies;
  // Runs on through all top nodes and nested assemblies, so the limit holds for the data as a
  // whole.
  int instances = 0;
};

// The parts of the root that no assembly holds.
Nodes PartsReader::TopNodes() const {
  // The graph must have a root here.
  const TransmitNode &root = *graph.Root();
  if (root.Type() == XType::Partition) return ChainOf(root.Link(XField::FirstBody));
  if (root.Type() != XType::PartList) return {&root};
  std::set<const TransmitNode *> known;
  for (const TransmitNode &node : graph.Nodes()) {
    if (node.Type() == XType::Instance) known.insert(node.Link(XField::Part));
  }
  Nodes nodes;
  for (std::size_t i = 0; i < root.Count(XField::Parts); ++i) {
    const TransmitNode *part = root.Link(XField::Parts, i);
    // The insertion fails for a part that some instance holds and for one listed before: a list of
    // A, B, A with an instance of B gives just A.
    if (part && known.insert(part).second) nodes.push_back(part);
  }
  return nodes;
}

// Places multiply on the way down, the inner one acting first. The product is checked again for
// each body, since two sound places can make an unsound one: moves of 600 m and 600 m end at 1200
// m. On false, `placed` is left partly filled.
bool PartsReader::Expand(const TransmitNode &assembly, const Affine &place, int depth,
                         std::vector<KernelEntity> &placed) {
  for (const TransmitNode *instance : ChainOf(assembly.Link(XField::FirstInstance))) {
    const TransmitNode *part = instance->Link(XField::Part);
    Affine inner;
    if (!part || !PlaceOf(*instance, inner) || ++instances > kMostInstances) return false;
    const Affine whole = place * inner;
    if (part->Type() == XType::Assembly) {
      if (depth == kMostDepth || !Expand(*part, whole, depth + 1, placed)) return false;
    } else {
      const auto body = bodies.find(part);
      if (body == bodies.end() || !IsSound(whole)) return false;
      placed.push_back(body->second);
      placed.back().place = whole;
    }
  }
  return true;
}

// Needs two passes, as the totals span all assemblies: a body placed 3 times in one and once in
// another gets 4 everywhere.
void CountCopies(std::vector<Part> &parts) {
  std::map<int, int> copies;  // by the body's node
  for (const Part &part : parts) {
    for (const KernelEntity &body : part.placed) ++copies[body.node];
  }
  for (Part &part : parts) {
    for (KernelEntity &body : part.placed) body.copies = copies[body.node];
  }
}

bool PartsReader::Read(std::vector<Part> &parts) {
  for (const TransmitNode *node : TopNodes()) {
    Part &part = parts.emplace_back();
    if (const auto body = bodies.find(node); body != bodies.end()) {
      part.entity = body->second;
    } else {
      part.entity.kind = kPkAssemblyClass;
      if (node->Type() != XType::Assembly || !Expand(*node, {}, 1, part.placed)) return false;
    }
    // Set on the part's own copy only; the entities in `bodies` stay false, and so do the placed
    // bodies copied from them.
    part.entity.isPart = true;
  }
  CountCopies(parts);
  return true;
}

}  // namespace

PkCode kernel_AddParts(const TransmitData &graph, const std::shared_ptr<const std::string> &data,
                       std::vector<KernelTag> &tags) {
  std::vector<Part> parts;
  if (!PartsReader(graph, data).Read(parts)) return kPkDamaged;
  for (Part &part : parts) {
    // Members go in before their assembly, which needs their tags.
    for (KernelEntity &body : part.placed) part.entity.members.push_back(kernel_Add(std::move(body)));
    tags.push_back(kernel_Add(std::move(part.entity)));
  }
  return kPkOk;
}
