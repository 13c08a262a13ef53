// Making collision models. A box lies along the principal axes of its triangles' surface, and is split across the
// longest at their centre of gravity.
#include "boxtree/boxtree.h"
#include "boxtree/eigen.h"
#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/host/appsup.h"

namespace {

constexpr int kMostTrustedSweeps = 30;
constexpr int kBoxesPerPoll = 1024;

// Copies, so that the triangles of a box lie together in memory while it is fitted.
struct Piece {
  Triangle corners;
  double area = 0;
  int item = 0;

  Vec3 Mean() const { return (corners[0] + corners[1] + corners[2]) * (1.0 / 3); }
};
using Pieces = std::span<Piece>;

// The moments of a surface about a point on it: about a far origin, rounding would drown the shape of a small surface.
class SurfaceMoments {
 public:
  explicit SurfaceMoments(Pieces pieces) : origin(pieces.front().corners[0]) {
    for (const Piece &piece : pieces) Add(piece);
  }

  Vec3 Centre() const { return origin + first / area; }

  SymmetricMatrix Covariance() const {
    const Vec3 mean = first / area;
    const Vec3 d = squares - Squares(mean) * area, m = mixed - Mixed(mean) * area;
    return {{{d.x, m.z, m.y}, {m.z, d.y, m.x}, {m.y, m.x, d.z}}};
  }

 private:
  static Vec3 Squares(const Vec3 &v) { return {v.x * v.x, v.y * v.y, v.z * v.z}; }
  static Vec3 Mixed(const Vec3 &v) { return {v.y * v.z, v.z * v.x, v.x * v.y}; }

  void Add(const Piece &piece) {
    const Vec3 p = piece.corners[0] - origin, q = piece.corners[1] - origin, r = piece.corners[2] - origin;
    const Vec3 sum = p + q + r;
    const double weight = piece.area * (1.0 / 12);
    area += piece.area;
    first += sum * (4 * weight);
    squares += (Squares(sum) + Squares(p) + Squares(q) + Squares(r)) * weight;
    mixed += (Mixed(sum) + Mixed(p) + Mixed(q) + Mixed(r)) * weight;
  }

  const Vec3 origin;
  double area = 0;
  Vec3 first, squares, mixed;
};

OrientedBox BoxAround(Pieces pieces, const CoordFrame &frame) {
  BoundingBox extent;
  for (const Piece &piece : pieces) {
    for (const Vec3 &corner : piece.corners) bbox_AddPoint(extent, ToLocal(frame, corner));
  }
  return {{ToWorld(frame, bbox_Centre(extent)), frame.axes}, bbox_Size(extent) / 2};
}

// Along the longest side and the normal; the world's for a triangle that has no normal.
Matrix3 AxesOfTriangle(const Triangle &c) {
  const auto shorter = [](const Vec3 &a, const Vec3 &b) { return Dot(a, a) < Dot(b, b); };
  const Vec3 along = UnitOrZero(std::max({c[0] - c[2], c[2] - c[1], c[1] - c[0]}, shorter));
  const Vec3 across = UnitOrZero(Cross(Cross(c[1] - c[0], c[2] - c[1]), along));
  if (across == Vec3{} || std::abs(Dot(along, across)) > kZeroTolerance) return {};
  return {along, across, Cross(along, across)};
}

CoordFrame PrincipalFrame(Pieces pieces) {
  const SurfaceMoments moments(pieces);
  const std::optional<PrincipalAxes> found = eigen_PrincipalAxes(moments.Covariance());
  if (!found || found->sweeps > kMostTrustedSweeps) return {moments.Centre()};
  const Matrix3 &axes = found->axes;
  return {moments.Centre(), {axes.x, axes.y, Cross(axes.x, axes.y)}};
}

// Moves the first child's pieces to the front and counts them. Neither child is left empty.
int Divide(Pieces pieces, const CoordFrame &frame) {
  const int count = static_cast<int>(pieces.size());
  int below = 0;
  if (count == 2) return 1;
  for (Piece &piece : pieces) {
    if (Dot(piece.Mean() - frame.origin, frame.axes.x) < 0) std::swap(piece, pieces[below++]);
  }
  return below == 0 || below == count ? count / 2 : below;
}

// Gives the box its shape and, unless it is a leaf, two children that have none yet.
void FitBox(int index, Pieces all, std::vector<CollisionBox> &boxes) {
  const int first = boxes[index].firstLeaf, count = boxes[index].leafCount;
  const Pieces pieces = all.subspan(first, count);
  const Triangle &some = pieces.front().corners;
  const CoordFrame frame = count == 1 ? CoordFrame{some[0], AxesOfTriangle(some)} : PrincipalFrame(pieces);
  boxes[index] = {BoxAround(pieces, frame), count == 1 ? 0 : static_cast<int>(boxes.size()), first, count};
  if (count == 1) return;
  const int below = Divide(pieces, frame);
  boxes.push_back({{}, 0, first, below});
  boxes.push_back({{}, 0, first + below, count - below});
}

std::vector<CollisionTriItem> LiveTrianglesOf(Geom &geom) {
  std::vector<CollisionTriItem> items;
  for (Owned<Mesh> &mesh : geom.meshes) {
    for (MeshTriangle &triangle : mesh->triangles) {
      if (triangle.IsLive()) items.push_back({mesh.get(), &triangle});
    }
  }
  return items;
}

// A triangle without area weighs as much as the smallest other, so that every box has a centre.
std::vector<Piece> PiecesOf(const std::vector<CollisionTriItem> &items) {
  std::vector<Piece> pieces;
  pieces.reserve(items.size());
  double smallest = DBL_MAX;
  for (const CollisionTriItem &item : items) {
    const Triangle corners = mesh_GetTriangleCorners(*item.triangle);
    pieces.push_back({corners, tri_Area(corners), static_cast<int>(pieces.size())});
    if (pieces.back().area > 0) smallest = std::min(smallest, pieces.back().area);
  }
  for (Piece &piece : pieces) {
    if (piece.area == 0) piece.area = smallest < DBL_MAX ? smallest : 1;
  }
  return pieces;
}

Status BuildTree(CollisionModel &model) {
  std::vector<Piece> pieces = PiecesOf(model.items);
  model.boxes.reserve(2 * pieces.size() - 1);
  model.boxes.push_back({{}, 0, 0, static_cast<int>(pieces.size())});
  std::vector<int> waiting{0};
  for (int fitted = 0; !waiting.empty(); ++fitted) {
    if (fitted % kBoxesPerPoll == 0 && appsup_CheckAbort()) return Status::Aborted;
    const int index = waiting.back();
    waiting.pop_back();
    FitBox(index, pieces, model.boxes);
    if (const int child = model.boxes[index].firstChild) waiting.insert(waiting.end(), {child + 1, child});
  }
  model.leafItems.reserve(pieces.size());
  for (const Piece &piece : pieces) model.leafItems.push_back(piece.item);
  return Status::Ok;
}

}  // namespace

void boxtree_FreeModel(CollisionModel *&model) { delete std::exchange(model, nullptr); }

Status boxtree_BuildGeomModel(Geom &geom, Owned<CollisionModel> &model) {
  const Abortable busy;
  model.reset();
  if (appsup_CheckAbort()) return Status::Aborted;
  Owned<CollisionModel> made(new CollisionModel{.items = LiveTrianglesOf(geom)});
  if (made->items.empty()) return Status::EmptyModel;
  QX_TRY(BuildTree(*made));
  model = std::move(made);
  return Status::Ok;
}

Owned<CollisionModel> boxtree_CreateBoxModel(const Vec3 &firstAxis, const Vec3 &secondAxis, const Vec3 &centre,
                                             const Vec3 &size) {
  Owned<CollisionModel> model = MakeOwned<CollisionModel>();
  boxtree_SetBox(firstAxis, secondAxis, centre, size, *model);
  return model;
}

void boxtree_SetBox(const Vec3 &firstAxis, const Vec3 &secondAxis, const Vec3 &centre, const Vec3 &size,
                    CollisionModel &boxModel) {
  const Matrix3 axes{firstAxis, secondAxis, Cross(firstAxis, secondAxis)};
  boxModel.boxes.assign(1, CollisionBox{{{centre, axes}, size / 2}});
}
