// A drop along Z, in a frame that stands at the foot of the line: the rotation axis is at the height 0.
#include "cfiles/contact/rotary/TPOSRadial.h"

#include "cfiles/contact/drop/TPOSCONT.h"
#include "cfiles/contact/drop/TPOSLIN.h"
#include "cfiles/contact/drop/TPOSPLN.h"
#include "cfiles/curves/cv.h"
#include "cfiles/mesh/Grid4Ax.h"
#include "cfiles/toolpath/tools/MTOOL.h"

namespace {

constexpr double kRoundingOfTurn = 1e-11;
// A contact on the very border of a facet is left to the edge, which may lie a trifle beyond the tool's rim.
constexpr double kRimSlack = 1e-8;
constexpr double kSteepestTellingSide = 1e-3;  // the z of its normal

// Turning tilts what is level by its rounding, and a flat end would touch that now at one rim, now at the other.
void LevelOutRounding(Triangle &c) {
  for (const auto &[from, to] : {std::pair{0, 1}, {0, 2}, {1, 2}}) {
    if (bs_IsEqualTol(c[from].z, c[to].z, kRoundingOfTurn)) c[to].z = c[from].z;
  }
}

// The normal of a triangle; none for a needle whose normal is so much a matter of rounding that its own corners lie off
// its plane.
std::optional<Vec3> TrustedNormal(const Triangle &c) {
  Vec3 normal;
  if (!tri_Normal(c[0], c[1], c[2], normal)) return std::nullopt;
  const double off = std::max(std::abs(Dot(normal, c[1] - c[0])), std::abs(Dot(normal, c[2] - c[0])));
  return off <= kTouchTolerance ? std::optional(normal) : std::nullopt;
}

// Whether a point of a triangle's plane lies on the triangle. Its height is tested, too: over an all but upright
// triangle the place may be inside and yet the height far off.
bool LiesOn(const Vec3 &point, const Triangle &corners) {
  BoundingBox box = tri_Box(corners);
  bbox_ExpandBy(box, kTouchTolerance);
  return bbox_ContainsPoint(point, box) && tri_ContainsPointXY(point, corners);
}

// The highest contact among the triangles that it is shown. An element that carries the mark has been tried.
class RadialDrop {
 public:
  RadialDrop(const ToolFigure &figure, const CoordFrame &local, MeshMark searchMark)
      : tool(figure), edgeTool(figure), frame(local), mark(searchMark) {
    edgeTool.topRadius += kRimSlack;
  }

  void Try(MeshTriangle &triangle) {
    if (!triangle.IsLive() || std::exchange(triangle.mark, mark) == mark) return;
    const auto [p, q, r] = mesh_GetTriangleVertices(triangle);
    Triangle corners{ToLocal(frame, p->position), ToLocal(frame, q->position), ToLocal(frame, r->position)};
    if (!MayHoldHigher(tri_Box(corners))) return;
    LevelOutRounding(corners);
    if (SettleByPlane(corners, triangle)) return;
    for (int i = 0; i < 3; ++i) TryEdge(corners[i], corners[(i + 1) % 3], *triangle.edges[i]);
  }

  double ToBeat() const { return best.tip.z + kRoundingOfTurn; }

  // No higher than this can anything in the box hold the tip. About a smooth surface its broad side tells most.
  double CeilingOf(const OrientedBox &box) const {
    const Matrix3 &axes = box.frame.axes;
    const Vec3 centre = ToLocal(frame, box.frame.origin), &half = box.halfSize;
    const Vec3 reach{box.ReachAlong(frame.axes.x), box.ReachAlong(frame.axes.y), box.ReachAlong(frame.axes.z)};
    const double ceiling = CeilingOf(BoundingBox{centre - reach, centre + reach});
    if (ceiling <= ToBeat()) return ceiling;
    const Vec3 across = ToLocal(frame.axes, half.y < half.z ? axes.y : axes.z), up = across.z < 0 ? -across : across;
    if (up.z < kSteepestTellingSide) return ceiling;
    return std::min(ceiling, (Dot(up, centre - tool.TouchingPoint(up)) + std::min(half.y, half.z)) / up.z);
  }

  void Finish(double allowance, ToolPosition &position) const {
    if (!touched) return;
    position.valid = best.tip.z >= 0;
    position.tip = ToWorld(frame, kAxisZ * (std::max(best.tip.z, 0.0) + allowance));
    position.contact = ToWorld(frame, best.point);
    position.normal = ToWorld(frame.axes, TPOSCONT_ContactNormal(tool, best.tip, best.point));
    position.element = *touched;
  }

 private:
  double CeilingOf(const BoundingBox &box) const {
    const Vec3 nearest{std::clamp(0.0, box.min.x, box.max.x), std::clamp(0.0, box.min.y, box.max.y), 0};
    const double aside = LengthXY(nearest) - kRimSlack;
    return box.max.z >= 0 && aside <= tool.topRadius ? box.max.z - tool.HeightAt(aside) : -DBL_MAX;
  }

  bool MayHoldHigher(const BoundingBox &box) const { return box.max.z > best.tip.z && CeilingOf(box) > best.tip.z; }

  // Nothing of a triangle holds the tool higher than its plane does. False when the edges have to tell.
  bool SettleByPlane(const Triangle &corners, MeshTriangle &triangle) {
    const std::optional<Vec3> normal = TrustedNormal(corners);
    const std::optional<Contact> contact =
        normal ? TPOSPLN_SteepFacetContact({}, tool, corners, *normal) : std::nullopt;
    if (!contact) return false;
    if (contact->tip.z <= best.tip.z) return true;
    if (!LiesOn(contact->point, corners)) return false;
    Keep(*contact, triangle);
    return true;
  }

  void TryEdge(const Vec3 &a, const Vec3 &b, MeshEdge &edge) {
    if (std::exchange(edge.mark, mark) == mark || !MayHoldHigher(cv_BoxOfTwoPoints(a, b))) return;
    if (const std::optional<EdgeContact> contact = TPOSLIN_EdgeContact({}, edgeTool, a, b)) Keep(*contact, edge);
  }

  void Keep(const Contact &contact, const MeshElement &element) {
    if (contact.tip.z > best.tip.z) best = contact, touched = element;
  }

  const ToolFigure &tool;
  ToolFigure edgeTool;
  const CoordFrame &frame;
  const MeshMark mark;
  Contact best{{}, {0, 0, -DBL_MAX}};
  std::optional<MeshElement> touched;
};

// `showAll(RadialDrop &)` brings the triangles.
template <class ShowAll>
Status Drop(const RadialLine &line, const MillToolRecord &tool, Geom &geom, ToolPosition &position, ShowAll &&showAll) {
  position.valid = false;
  CoordFrame frame{line.foot};
  if (bs_FrameFromNormal(line.direction, frame.axes) != Status::Ok) return Status::BadArgument;
  if (const std::optional<ToolFigure> figure = TPOS_FigureOf(tool)) {
    RadialDrop drop(*figure, frame, geom_NextMark(geom));
    showAll(drop);
    drop.Finish(tool.offsetAllowance, position);
  }
  return Status::Ok;
}

}  // namespace

Status TPOS_DropAlong(const RadialLine &line, const MillToolRecord &tool, Geom &geom, Grid &grid,
                      const Ring<GridCell> &cells, ToolPosition &position) {
  return Drop(line, tool, geom, position, [&](RadialDrop &drop) {
    Grid4Ax_ForEachTriangle(cells, grid, [&](MeshTriangle &triangle) { drop.Try(triangle); });
  });
}

Status TPOS_DropAlongHits(const RadialLine &line, const MillToolRecord &tool, Geom &geom,
                          const PtrDArray<MeshTriangle> &hits, ToolPosition &position) {
  return Drop(line, tool, geom, position, [&](RadialDrop &drop) {
    for (MeshTriangle *triangle : hits) drop.Try(*triangle);
  });
}

Status TPOS_DropAlongModel(const RadialLine &line, const MillToolRecord &tool, Geom &geom, const CollisionModel &model,
                           ToolPosition &position) {
  return Drop(line, tool, geom, position, [&](RadialDrop &drop) {
    const auto ceiling = [&](const OrientedBox &box) { return drop.CeilingOf(box); };
    boxtree_VisitHighest(model, ceiling, [&](MeshTriangle &triangle) { return drop.Try(triangle), drop.ToBeat(); });
  });
}
