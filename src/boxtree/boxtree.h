// The collision model: a tree of oriented boxes over the triangles of a part, which finds those at a place from
// whatever direction the tool comes.
//
//   QX_TRY(boxtree_BuildGeomModel(geom, part));
//   const Owned<CollisionModel> tool = boxtree_CreateBoxModel(kAxisX, kAxisY, centre, size);
//   boxtree_CollideToLists(*part, *tool, &triangles, nullptr);
//
// A model only points to its triangles: after a change of the geometry, build a new one. Every model is complete.
#pragma once

#include <span>
#include <vector>

#include "boxtree/OrientedBox.h"
#include "cfiles/base/containers/darray.h"
#include "cfiles/mesh/geom.h"

// A triangle of a model. Its place among the model's items is the index by which a contact names it.
struct CollisionTriItem {
  Mesh *mesh = nullptr;
  MeshTriangle *triangle = nullptr;
};

// In the model's own frame. It holds its triangles, but not always the boxes of its children.
struct CollisionBox : OrientedBox {
  int firstChild = 0;  // the second follows it; 0 in a leaf
  int firstLeaf = 0;   // its stretch of the model's `leafItems`
  int leafCount = 0;

  bool IsLeaf() const { return firstChild == 0; }
};

struct CollisionModel;
void boxtree_FreeModel(CollisionModel *&model);

struct CollisionModel {
  static constexpr auto kFree = &boxtree_FreeModel;

  std::vector<CollisionBox> boxes;      // the root first
  std::vector<CollisionTriItem> items;  // mesh by mesh, in their order there
  std::vector<int> leafItems;           // the index of each leaf's item, in the order of the tree

  // Whether the model is one solid box, without triangles.
  bool IsBoxModel() const { return items.empty(); }
  MeshTriangle &TriangleOf(const CollisionBox &leaf) const { return *items[leafItems[leaf.firstLeaf]].triangle; }
};

// Making models.

// Makes a model of the live triangles. A model that `model` holds is freed first, so after a failure there is none:
// EmptyModel without a live triangle, Aborted when the user cancels.
Status boxtree_BuildGeomModel(Geom &geom, Owned<CollisionModel> &model);

// The axes are of unit length and perpendicular; the third is their cross product. `size` is from face to face.
Owned<CollisionModel> boxtree_CreateBoxModel(const Vec3 &firstAxis, const Vec3 &secondAxis, const Vec3 &centre,
                                             const Vec3 &size);
// Makes another box of a box model, without allocating.
void boxtree_SetBox(const Vec3 &firstAxis, const Vec3 &secondAxis, const Vec3 &centre, const Vec3 &size,
                    CollisionModel &boxModel);

// Colliding. Two triangles are in contact when they touch; a triangle and a box model already when the box of the
// triangle's leaf does, and the boxes above it. Two box models never are.

// A point x of the model lies at scale * rotation * x + translation.
struct ModelPlacement {
  Matrix3 rotation;
  Vec3 translation;
  double scale = 1;  // above 0
};

enum class CollideMode : std::int32_t { AllContacts = 1, FirstContact = 2 };

// The indices of an item of either model.
struct CollisionPair {
  static constexpr int kBoxSide = -1;
  int first = kBoxSide, second = kBoxSide;
  friend auto operator<=>(const CollisionPair &, const CollisionPair &) = default;
};

// Both return the number of contacts.
int boxtree_Collide(const ModelPlacement &place1, const CollisionModel &model1, const ModelPlacement &place2,
                    const CollisionModel &model2, CollideMode mode);
int boxtree_CollideIdentity(const CollisionModel &model1, const CollisionModel &model2, CollideMode mode);

// The report of the last collision, of which the process has one.
int boxtree_ContactCount();
std::span<const CollisionPair> boxtree_Contacts();

// Replaces what the lists hold with either model's triangle of every contact. A list may be null.
void boxtree_CollideToLists(const CollisionModel &model1, const CollisionModel &model2, PtrDArray<MeshTriangle> *list1,
                            PtrDArray<MeshTriangle> *list2);

// Searching with shapes other than a box. Neither is for a box model.

// The first triangle for which `meets(const Triangle &)` holds, or null. It is looked for
// only in boxes for which `meets(const OrientedBox &)` does.
template <class Meets>
MeshTriangle *boxtree_FindTriangle(const CollisionModel &model, Meets &&meets) {
  for (std::vector<int> waiting{0}; !waiting.empty();) {
    const CollisionBox &box = model.boxes[waiting.back()];
    waiting.pop_back();
    if (box.IsLeaf()) {
      if (meets(mesh_GetTriangleCorners(model.TriangleOf(box)))) return &model.TriangleOf(box);
    } else if (meets(static_cast<const OrientedBox &>(box))) {
      waiting.insert(waiting.end(), {box.firstChild, box.firstChild + 1});
    }
  }
  return nullptr;
}

// For the triangle that scores highest. `ceiling(const OrientedBox &)` is a score that nothing in the box exceeds;
// `visit(MeshTriangle &)` returns the score to beat from now on. Promising boxes come first, so few are opened.
template <class Ceiling, class Visit>
void boxtree_VisitHighest(const CollisionModel &model, Ceiling &&ceiling, Visit &&visit) {
  double toBeat = -DBL_MAX;
  for (std::vector<std::pair<double, int>> waiting{{DBL_MAX, 0}}; !waiting.empty();) {
    const auto [promise, index] = waiting.back();
    waiting.pop_back();
    if (promise <= toBeat) continue;
    const CollisionBox &box = model.boxes[index];
    if (box.IsLeaf()) {
      toBeat = visit(model.TriangleOf(box));
    } else {
      const auto rated = [&](int child) { return std::pair(ceiling(model.boxes[child]), child); };
      const auto [worse, better] = std::minmax({rated(box.firstChild), rated(box.firstChild + 1)});
      waiting.insert(waiting.end(), {worse, better});
    }
  }
}
