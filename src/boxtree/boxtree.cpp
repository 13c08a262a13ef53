// Colliding two models. All is worked out in the frame of the first.
#include "boxtree/boxtree.h"

namespace {

// A span from boxtree_Contacts looks straight into this vector, so it holds good only until the
// next collision.
std::vector<CollisionPair> report;

class Collision {
 public:
  // A point x of the second model lands at frame2 applied to scale * x. Without rotations, scales
  // 2 and 6 and shifts 10 and 30 give a ratio of 3 and an origin of (30 - 10) / 2 = 10: x = 1
  // lands at 13, and both 13 * 2 + 10 and 1 * 6 + 30 are 36.
  Collision(const ModelPlacement &place1, const CollisionModel &first, const ModelPlacement &place2,
            const CollisionModel &second)
      : model1(first), model2(second), scale(place2.scale / place1.scale) {
    const auto turned = [&](const Vec3 &axis) { return ToWorld(place1.rotation, place2.rotation * axis); };
    frame2 = {ToWorld(place1.rotation, place2.translation - place1.translation) / place1.scale,
              {turned(kAxisX), turned(kAxisY), turned(kAxisZ)}};
  }

  void Run(CollideMode mode) {
    const bool firstOnly = mode == CollideMode::FirstContact;
    waiting.push_back({0, 0});
    while (!waiting.empty() && !(firstOnly && !report.empty())) {
      const auto [index1, index2] = waiting.back();
      waiting.pop_back();
      Compare(index1, index2);
    }
    // ReportAllIn can add many contacts in one step, so the surplus is cut here.
    if (firstOnly && !report.empty()) report.resize(1);
  }

 private:
  void Compare(int index1, int index2) {
    const CollisionBox &box1 = model1.boxes[index1], &box2 = PlacedBox(index2);
    const BoxOverlap overlap = boxtree_CompareBoxes(box1, box2);
    if (overlap == BoxOverlap::Apart) return;
    // A box model has no triangles to open, so a leaf that overlaps it, or a whole branch inside
    // it, is reported at once. For two box models leafCount is 0 and nothing is added.
    if (model2.IsBoxModel() && (box1.IsLeaf() || overlap == BoxOverlap::Inside)) return ReportAllIn(box1);
    if (box1.IsLeaf() && box2.IsLeaf()) return CompareLeaves(box1, box2);
    // Opens the box with the larger half size along x: with 4 against 6, the second. A leaf cannot
    // be opened, so then the other one is.
    const bool openSecond = !box2.IsLeaf() && (box1.IsLeaf() || box1.halfSize.x <= box2.halfSize.x);
    for (const int child : {0, 1}) {
      waiting.emplace_back(openSecond ? index1 : box1.firstChild + child,
                           openSecond ? box2.firstChild + child : index2);
    }
  }

  void ReportAllIn(const CollisionBox &box1) const {
    // Backwards, because Run takes the second child first: this is the order that going down to
    // the leaves would give.
    for (int i = box1.leafCount - 1; i >= 0; --i) report.push_back({.first = model1.leafItems[box1.firstLeaf + i]});
  }

  void CompareLeaves(const CollisionBox &leaf1, const CollisionBox &leaf2) const {
    const int item2 = model2.leafItems[leaf2.firstLeaf];
    if (model1.IsBoxModel()) return report.push_back({.second = item2});
    const Triangle corners = mesh_GetTriangleCorners(model2.TriangleOf(leaf2));
    const Triangle placed{Placed(corners[0]), Placed(corners[1]), Placed(corners[2])};
    if (boxtree_TrianglesMeet(mesh_GetTriangleCorners(model1.TriangleOf(leaf1)), placed)) {
      report.push_back({model1.leafItems[leaf1.firstLeaf], item2});
    }
  }

  Vec3 Placed(const Vec3 &point) const { return ToWorld(frame2, point * scale); }

  // A box of the second model, in its place. Mostly it is the one that was asked for last, so that one is kept.
  const CollisionBox &PlacedBox(int index) {
    if (index == std::exchange(placedIndex, index)) return placedBox;
    placedBox = model2.boxes[index];
    auto &[origin, axes] = placedBox.frame;
    origin = Placed(origin);
    for (Vec3 *axis : {&axes.x, &axes.y, &axes.z}) *axis = ToWorld(frame2.axes, *axis);
    placedBox.halfSize *= scale;
    return placedBox;
  }

  const CollisionModel &model1, &model2;
  const double scale;
  CoordFrame frame2;
  std::vector<std::pair<int, int>> waiting;
  int placedIndex = -1;
  CollisionBox placedBox;
};

void ListTriangles(const CollisionModel &model, int CollisionPair::*side, PtrDArray<MeshTriangle> *list) {
  // A box model's side of a pair is kBoxSide, which is no index into its items.
  if (!list || model.IsBoxModel()) return;
  for (const CollisionPair &pair : report) darray_AppendPtr(*model.items[pair.*side].triangle, *list);
}

}  // namespace

int boxtree_Collide(const ModelPlacement &place1, const CollisionModel &model1, const ModelPlacement &place2,
                    const CollisionModel &model2, CollideMode mode) {
  // Must come first: with FirstContact, Run stops at once if the report holds anything.
  report.clear();
  Collision(place1, model1, place2, model2).Run(mode);
  return boxtree_ContactCount();
}

int boxtree_CollideIdentity(const CollisionModel &model1, const CollisionModel &model2, CollideMode mode) {
  return boxtree_Collide({}, model1, {}, model2, mode);
}

int boxtree_ContactCount() { return static_cast<int>(report.size()); }
std::span<const CollisionPair> boxtree_Contacts() { return report; }

void boxtree_CollideToLists(const CollisionModel &model1, const CollisionModel &model2, PtrDArray<MeshTriangle> *list1,
                            PtrDArray<MeshTriangle> *list2) {
  // Both are emptied before either is filled, so one list passed twice gathers the triangles of
  // both sides.
  for (PtrDArray<MeshTriangle> *list : {list1, list2}) {
    if (list) darray_ClearPtrs(*list);
  }
  boxtree_CollideIdentity(model1, model2, CollideMode::AllContacts);
  ListTriangles(model1, &CollisionPair::first, list1);
  ListTriangles(model2, &CollisionPair::second, list2);
}
