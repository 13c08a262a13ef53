/*
 * Keeps a tree of cells, each halved or quartered at its centre, and turns its leaves into
 * triangles. Refining and balancing both split leaves and look across sides through
 * QTREE_Neighbour, which climbs until it can cross over and comes down on the other side. Once no
 * side has more than two leaves across it, the corners get numbers, and each leaf picks a triangle
 * pattern by which of its sides have a midpoint. Cells split after the numbering have unnumbered
 * corners.
 */
#include "cfiles/mesh/QTREE.h"

#include <algorithm>
#include <bit>
#include <span>

#include "cfiles/base/host/appsup.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/near/pointhash.h"

namespace {

// Named after the coordinate that is halved: X gives a left and a right part, Y a lower and an
// upper one.
enum class Split { X, Y, Both };

// The corner or child so many steps counter-clockwise from the start of the side. Steps 0 and 1 lie on the side, 3 and
// 2 face them.
int Turned(QuadSide side, int steps) { return (static_cast<int>(side) + steps) % 4; }
// Counting from the side lets the same code serve all four: for East, steps 0 and 1 are the
// children at corners 1 and 2.
QuadCell *Child(const QuadCell &cell, QuadSide side, int steps) { return cell.children[Turned(side, steps)]; }

bool IsRight(int corner) { return corner == 1 || corner == 2; }
bool IsUpper(int corner) { return corner >= 2; }

// Whether the split divides the side; whether it runs beside it.
bool IsSplitAlong(QuadSide side, const QuadCell &cell) { return Child(cell, side, 0) != Child(cell, side, 1); }
bool IsSplitAcross(QuadSide side, const QuadCell &cell) { return Child(cell, side, 0) != Child(cell, side, 3); }

// A half fills two slots, so a plain walk would meet it twice. Split in x, the slots hold left,
// right, right, left and the first two differ; split in y, they hold low, low, high, high and the
// middle two do.
std::span<QuadCell *const> DistinctChildren(const QuadCell &cell) {
  const std::span<QuadCell *const> all = cell.children;
  if (QTREE_IsLeaf(&cell)) return {};
  if (!QTREE_IsSplitY(&cell)) return all.first(2);
  return QTREE_IsSplitX(&cell) ? all : all.subspan(1, 2);
}

Status RequireRoot(const QuadCell &cell) { return cell.parent ? Status::BadArgument : Status::Ok; }

template <class Visit>
void ForEachLeafFacing(QuadSide side, QuadCell *cell, Visit &&visit) {
  if (!cell) return;
  if (QTREE_IsLeaf(cell)) return visit(cell);
  // The cell lies across the side, so its children at steps 3 and 2 touch it, in that order
  // counter-clockwise round the cell that asks. Where the split only runs beside the side, both
  // steps give the same child, which is visited once.
  ForEachLeafFacing(side, Child(*cell, side, 3), visit);
  if (IsSplitAlong(side, *cell)) ForEachLeafFacing(side, Child(*cell, side, 2), visit);
}

int CountCells(const QuadCell &cell) {
  int count = 1;
  for (const QuadCell *child : DistinctChildren(cell)) count += CountCells(*child);
  return count;
}

void AppendLeaves(QuadCell &cell, QuadCells &leaves) {
  if (QTREE_IsLeaf(&cell)) array_Append(&cell, leaves);
  for (QuadCell *child : DistinctChildren(cell)) AppendLeaves(*child, leaves);
}

// Splitting.

Owned<QuadCell> PartAt(int corner, Split split, QuadCell &whole) {
  Owned<QuadCell> part(new QuadCell{whole.centre, whole.up, whole.down, whole.left, whole.right});
  part->parent = &whole;
  if (split != Split::Y) {
    // Only the coordinate that is split changes. Centre 10 with 4 to the left gives a left half
    // with centre 8 and 2 to each side.
    part->left = part->right = (IsRight(corner) ? whole.right : whole.left) / 2;
    part->centre.x += IsRight(corner) ? part->left : -part->left;
  }
  if (split != Split::X) {
    part->up = part->down = (IsUpper(corner) ? whole.up : whole.down) / 2;
    part->centre.y += IsUpper(corner) ? part->up : -part->up;
  }
  return part;
}

void SplitLeaf(Split split, QuadCell &leaf) {
  if (split == Split::Both) {
    Owned<QuadCell> parts[4];
    // All parts exist before the leaf takes any, so an allocation that throws leaves it a leaf and
    // frees the parts already made.
    for (int corner = 0; corner < 4; ++corner) parts[corner] = PartAt(corner, split, leaf);
    for (int corner = 0; corner < 4; ++corner) leaf.children[corner] = parts[corner].release();
    return;
  }
  Owned<QuadCell> lowerLeft = PartAt(0, split, leaf), upperRight = PartAt(2, split, leaf);
  QuadCell *low = lowerLeft.release(), *high = upperRight.release();
  leaf.children = split == Split::X ? std::array{low, high, high, low} : std::array{low, low, high, high};
}

// Splits the leaf if it has too many neighbours on a side. False when it needs no split.
bool Balance(int maxSideLeaves, QuadCell &leaf) {
  const auto crowded = [&](QuadSide side) { return QTREE_CountSideLeaves(side, leaf) > maxSideLeaves; };
  // Leaves along the south or north side lie next to each other in x, so only a split in x shares
  // them out.
  const bool inX = crowded(QuadSide::South) || crowded(QuadSide::North);
  const bool inY = crowded(QuadSide::East) || crowded(QuadSide::West);
  if (inX || inY) SplitLeaf(inX && inY ? Split::Both : inX ? Split::X : Split::Y, leaf);
  return inX || inY;
}

bool Holds(const QuadCell &cell, const BoundingBox &box) {
  const Vec3 low = QTREE_GetCorner(0, cell), high = QTREE_GetCorner(2, cell);
  return low.x - kPointTolerance < box.min.x && low.y - kPointTolerance < box.min.y &&
         high.x + kPointTolerance > box.max.x && high.y + kPointTolerance > box.max.y;
}

QuadCell *LeafHolding(const BoundingBox &box, QuadCell &cell) {
  if (QTREE_IsLeaf(&cell)) return &cell;
  for (QuadCell *child : DistinctChildren(cell)) {
    // A box that straddles the split fits no child, and the null tells the caller that it is cut
    // already.
    if (Holds(*child, box)) return LeafHolding(box, *child);
  }
  return nullptr;
}

Split SplitByNeighbours(const QuadCell &leaf) {
  const auto count = [&](QuadSide side) { return QTREE_CountSideLeaves(side, leaf); };
  const bool fewerBeside =
      count(QuadSide::East) + count(QuadSide::West) < count(QuadSide::South) + count(QuadSide::North);
  return fewerBeside ? Split::X : Split::Y;
}

// Whether the box lies on one side of the cell's centre. In a tiny cell that doesn't count: a box without width, or one
// a hair outside its cell, would be clear of the centre for ever.
bool IsClear(double centre, double extent, double low, double high) {
  return extent > kPointTolerance && (low > centre || high < centre);
}

void RefineAround(const BoundingBox &box, QuadCell &leaf) {
  const bool clearX = IsClear(leaf.centre.x, leaf.left, box.min.x, box.max.x);
  const bool clearY = IsClear(leaf.centre.y, leaf.down, box.min.y, box.max.y);
  const Split split = clearX == clearY ? SplitByNeighbours(leaf) : clearX ? Split::X : Split::Y;
  SplitLeaf(split, leaf);
  const bool beyond = split == Split::X ? box.max.x >= leaf.centre.x : box.max.y >= leaf.centre.y;
  // Goes on while the box is clear of the centre, as it then lies wholly in one part. In a cell
  // from 0 to 8 a box from 5 to 6 misses the centre 4; in the half from 4 to 8 it touches the
  // centre 6, and unless it is clear in y, that split is the last.
  if (clearX || clearY) RefineAround(box, *leaf.children[beyond ? 2 : 0]);
}

// Well above the rounding by which two cells disagree about a corner, and below the distance between any two.
double CornerTolerance(const QuadCells &leaves) {
  double narrowest = DBL_MAX;
  for (const QuadCell *leaf : leaves)
    narrowest = std::min({narrowest, leaf->left + leaf->right, leaf->up + leaf->down});
  return std::max(narrowest / 4, kZeroTolerance);
}

// Triangles.

// The corners of a leaf, and the midpoints of its sides.
enum LeafPoint { c0, c1, c2, c3, m0, m1, m2, m3 };

// The triangles of a leaf, by the mask of the midpoints that it has: two, and one more for each midpoint.
// clang-format off
constexpr LeafPoint kPatterns[16][6][3] = {
    {{c0, c1, c2}, {c2, c3, c0}},
    {{c0, m0, c3}, {c3, m0, c2}, {c2, m0, c1}},
    {{c1, m1, c0}, {c0, m1, c3}, {c3, m1, c2}},
    {{c0, m0, c3}, {m1, c3, m0}, {m0, c1, m1}, {c3, m1, c2}},
    {{c2, m2, c1}, {c1, m2, c0}, {c0, m2, c3}},
    {{c0, m2, c3}, {m2, c0, m0}, {m0, c2, m2}, {c2, m0, c1}},
    {{c1, m1, c0}, {m2, c0, m1}, {m1, c2, m2}, {c0, m2, c3}},
    {{c0, m2, c3}, {m2, c0, m0}, {m0, m1, m2}, {m0, c1, m1}, {m1, c2, m2}},
    {{c3, m3, c2}, {c2, m3, c1}, {c1, m3, c0}},
    {{c3, m3, c2}, {m0, c2, m3}, {m3, c0, m0}, {c2, m0, c1}},
    {{c1, m3, c0}, {m3, c1, m1}, {m1, c3, m3}, {c3, m1, c2}},
    {{c3, m1, c2}, {m1, c3, m3}, {m3, m0, m1}, {m3, c0, m0}, {m0, c1, m1}},
    {{c2, m2, c1}, {m3, c1, m2}, {m2, c3, m3}, {c1, m3, c0}},
    {{c2, m0, c1}, {m0, c2, m2}, {m2, m3, m0}, {m2, c3, m3}, {m3, c0, m0}},
    {{c1, m3, c0}, {m3, c1, m1}, {m1, m2, m3}, {m1, c2, m2}, {m2, c3, m3}},
    {{m3, c0, m0}, {m2, m3, m0}, {m2, c3, m3}, {m0, c1, m1}, {m0, m1, m2}, {m1, c2, m2}}};
// clang-format on

}  // namespace

Owned<QuadCell> QTREE_CreateRoot(const BoundingBox &range) {
  const Vec3 half = bbox_Size(range) / 2;
  return Owned<QuadCell>(new QuadCell{InXY(bbox_Centre(range)), half.y, half.y, half.x, half.x});
}

void QTREE_Free(QuadCell *&cell) {
  if (!cell) return;
  // Not by DistinctChildren: a builder that fails leaves a cell with only some of its children.
  auto &children = cell->children;
  for (QuadCell *child : children) {
    // A half stands in two slots; both are emptied before it is freed, or the second would free it
    // again. The loop variable is a copy, so it still points to the child.
    std::ranges::replace(children, child, nullptr);
    QTREE_Free(child);
  }
  delete std::exchange(cell, nullptr);
}

bool QTREE_IsLeaf(const QuadCell *cell) { return cell && cell->children == std::array<QuadCell *, 4>{}; }
bool QTREE_IsSplitX(const QuadCell *cell) { return cell && IsSplitAlong(QuadSide::South, *cell); }
bool QTREE_IsSplitY(const QuadCell *cell) { return cell && IsSplitAlong(QuadSide::East, *cell); }

Vec3 QTREE_GetCorner(int corner, const QuadCell &cell) {
  return {cell.centre.x + (IsRight(corner) ? cell.right : -cell.left),
          cell.centre.y + (IsUpper(corner) ? cell.up : -cell.down), 0};
}

QuadCell *QTREE_Neighbour(QuadSide side, const QuadCell &cell) {
  if (!cell.parent) return nullptr;
  const QuadCell &parent = *cell.parent;
  // Where the parent's split runs beside the side, a cell in the far half has its neighbour within
  // the same parent.
  if (IsSplitAcross(side, parent)) {
    if (&cell == Child(parent, side, 2)) return Child(parent, side, 1);
    if (&cell == Child(parent, side, 3)) return Child(parent, side, 0);
  }
  QuadCell *facing = QTREE_Neighbour(side, parent);
  if (!IsSplitAlong(side, parent)) return facing;
  while (facing && !IsSplitAlong(side, *facing)) facing = Child(*facing, side, 2);
  // The two cells run along the shared side in opposite directions, so the cell at the start of
  // the parent's side meets the child at step 3 and the one at its end the child at step 2. A leaf
  // met on the way down has no children, which ends the search in null.
  return facing ? Child(*facing, side, &cell == Child(parent, side, 0) ? 3 : 2) : nullptr;
}

QuadCells QTREE_GetNeighbours(QuadSide side, const QuadCell &cell) {
  QuadCells leaves;
  ForEachLeafFacing(side, QTREE_Neighbour(side, cell), [&](QuadCell *leaf) { array_Append(leaf, leaves); });
  return leaves;
}

// Zero at the border and also where a longer leaf lies across, so a larger neighbour doesn't crowd
// a small leaf.
int QTREE_CountSideLeaves(QuadSide side, const QuadCell &cell) {
  int count = 0;
  ForEachLeafFacing(side, QTREE_Neighbour(side, cell), [&](QuadCell *) { ++count; });
  return count;
}

Status QTREE_CountCells(const QuadCell &root, int &count) {
  QX_TRY(RequireRoot(root));
  count = CountCells(root);
  return Status::Ok;
}

Status QTREE_GetLeaves(QuadCell &root, QuadCells &leaves) {
  QX_TRY(RequireRoot(root));
  array_Clear(leaves);
  AppendLeaves(root, leaves);
  return Status::Ok;
}

Status QTREE_RefineForTraces(QuadCell &root, const TraceList &traces) {
  QX_TRY(RequireRoot(root));
  if (traces.empty()) return Status::BadArgument;
  for (const TraceListNode &node : traces) {
    const BoundingBox box = trace_GetBoundingBox(*node.trace);
    if (!bbox_IsValid(box) || !Holds(root, box)) continue;
    if (QuadCell *leaf = LeafHolding(box, root)) RefineAround(box, *leaf);
  }
  return Status::Ok;
}

Status QTREE_Subdivide(QuadCell &root, int maxSideLeaves) {
  if (maxSideLeaves < 1) return Status::BadArgument;
  for (bool changed = true; changed;) {
    QuadCells leaves;
    QX_TRY(QTREE_GetLeaves(root, leaves));
    const int countBefore = leaves.size();
    // The list grows as leaves are split, and the loop reaches the new ones too. A split can crowd
    // a leaf already passed, and split cells stay in the list, so another pass starts from fresh
    // leaves until one changes nothing.
    for (int i = 0; i < leaves.size(); ++i) {
      if (appsup_CheckAbort()) return Status::Aborted;
      if (Balance(maxSideLeaves, *leaves[i])) AppendLeaves(*leaves[i], leaves);
    }
    changed = leaves.size() > countBefore;
  }
  return Status::Ok;
}

Status QTREE_NumberCorners(QuadCell &root, int &count, ElemArray<double> &points) {
  QuadCells leaves;
  QX_TRY(QTREE_GetLeaves(root, leaves));
  PointHash places(CornerTolerance(leaves), PointMatch::EachAxis, leaves.size());
  for (QuadCell *leaf : leaves) {
    // Leaves that meet at a place get the same number there, which is what joins their triangles.
    for (int corner = 0; corner < 4; ++corner) leaf->corners[corner] = places.FindOrAdd(QTREE_GetCorner(corner, *leaf));
  }
  count = places.size();
  array_Clear(points);
  // Number n has its x at 2n and its y at 2n + 1.
  for (int i = 0; i < count; ++i) {
    array_Append(places[i].x, points);
    array_Append(places[i].y, points);
  }
  return Status::Ok;
}

Status QTREE_SideMidpoints(const QuadCell &leaf, unsigned &mask, std::array<std::int32_t, 4> &numbers) {
  if (!QTREE_IsLeaf(&leaf)) return Status::BadArgument;
  unsigned divided = 0;
  std::array<std::int32_t, 4> found;
  for (const QuadSide side : kQuadSides) {
    const QuadCells across = QTREE_GetNeighbours(side, leaf);
    if (across.size() > 2) return Status::BadArgument;
    // The first leaf across ends where the second begins, so its corner at step 2 is the midpoint:
    // for South, the upper right corner of the left one.
    found[Turned(side, 0)] = across.size() == 2 ? across[0]->corners[Turned(side, 2)] : kUnnumbered;
    if (across.size() == 2) divided |= 1u << Turned(side, 0);
  }
  // Written only now, so that a failure leaves the caller's values as they were.
  mask = divided;
  numbers = found;
  return Status::Ok;
}

Status QTREE_SideMidpoint(QuadSide side, const QuadCell &leaf, Vec3 &point) {
  const QuadCells across = QTREE_GetNeighbours(side, leaf);
  if (!QTREE_IsLeaf(&leaf) || across.size() != 2) return Status::BadArgument;
  point = QTREE_GetCorner(Turned(side, 2), *across[0]);
  return Status::Ok;
}

Status QTREE_TriangulateLeaf(const QuadCell &leaf, int &count, ElemArray<std::int32_t> &triples) {
  unsigned mask = 0;
  std::array<std::int32_t, 4> midpoints;
  QX_TRY(QTREE_SideMidpoints(leaf, mask, midpoints));
  // Mask 5, with midpoints on south and north, gives four triangles. The unused entries of a
  // pattern are zero, which reads as c0, so the loop must stop at the count.
  count = 2 + std::popcount(mask);
  for (const auto &triangle : std::span(kPatterns[mask]).first(count)) {
    for (const LeafPoint point : triangle)
      array_Append(point < m0 ? leaf.corners[point] : midpoints[point - m0], triples);
  }
  return Status::Ok;
}

Status QTREE_TriangulateLeaves(QuadCell &root, int &count, ElemArray<std::int32_t> &triples) {
  QuadCells leaves;
  QX_TRY(QTREE_GetLeaves(root, leaves));
  // Gathered apart, so that a leaf that fails leaves the caller's list untouched.
  ElemArray<std::int32_t> all;
  int ofLeaf = 0;
  for (const QuadCell *leaf : leaves) QX_TRY(QTREE_TriangulateLeaf(*leaf, ofLeaf, all));
  count = all.size() / 3;
  triples = std::move(all);
  return Status::Ok;
}
