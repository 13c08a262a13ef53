#include "cfiles/mesh/MOFF.h"

#include <algorithm>

#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/host/appsup.h"
#include "cfiles/base/text/text.h"
#include "cfiles/mesh/TPOSTip.h"
#include "cfiles/mesh/geom.h"
#include "cfiles/mesh/meshquery.h"
#include "cfiles/toolpath/tools/MTOOL.h"

namespace {

constexpr int kElementsPerPoll = 50000;
constexpr int kRecordsPerBlock = 4096;
constexpr double kBandShift = 1e-7, kCircleMargin = 4e-7;
constexpr double kLevelNormalZ = 0.99999999999999;
// A face whose centroid is this close to the edge, seen from above, is upright.
constexpr double kUprightOffLine = 1e-9;
constexpr double kBesideTaper = 1e-9;  // of a normal's z: just clear of the slope of a tapered tool's side
constexpr double kMaxSweepSteps = 1000;

// Records are floats, and must not come out smaller for that.
float RoundedUp(double value) {
  if (!(std::abs(value) < FLT_MAX)) return value < 0 ? -FLT_MAX : FLT_MAX;
  const float nearest = static_cast<float>(value);
  return nearest < value ? std::nextafter(nearest, FLT_MAX) : nearest;
}

float RoundedDown(double value) { return -RoundedUp(-value); }
float Rounded(double value) { return static_cast<float>(std::clamp<double>(value, -FLT_MAX, FLT_MAX)); }

Vec3 TipFor(const MillToolRecord &tool, const Vec3 &normal) { return TPOS_ContactPoint(tool, {}, normal); }

// Edges.

// An edge that is not upright. The tool touches it with the normals at right angles to it, from `left` over `crest` to
// `-left`; its faces leave a part of that half turn free.
struct EdgeAxes {
  explicit EdgeAxes(const MeshEdge &edge)
      : way(edge.End() - edge.Start()), left(mesh_LeftOfEdge(edge)), along{left.y, -left.x, 0} {}

  Vec3 Crest() const { return UnitOrZero(Cross(way, left)); }

  Vec3 way, left, along;
};

struct Sweep {
  Vec3 from, to;
};

double DistanceLeftOf(const MeshEdge &edge, const EdgeAxes &axes, const MeshTriangle &face) {
  return DotXY(mesh_TriangleCentroid(face) - edge.Start(), axes.left);
}

// From the face's normal over the edge to the level normal on its free side.
Sweep SweepOffFace(const MeshEdge &edge, const EdgeAxes &axes, const MeshTriangle &face) {
  const Vec3 normal = mesh_UpwardNormal(face);
  const double distance = DistanceLeftOf(edge, axes, face);
  const bool freeOnRight = std::abs(distance) <= kUprightOffLine ? Dot(normal, axes.left) > 0 : distance > 0;
  return {normal, freeOnRight ? -axes.left : axes.left};
}

Sweep SweepBetweenFaces(MeshEdge &edge, const EdgeAxes &axes) {
  const MeshTriangle &a = *edge.triangles[0], &b = *edge.triangles[1];
  const auto [least, most] = std::minmax({DistanceLeftOf(edge, axes, a), DistanceLeftOf(edge, axes, b)});
  if (least < -kUprightOffLine && most > kUprightOffLine) return {mesh_UpwardNormal(a), mesh_UpwardNormal(b)};
  edge.flags |= MeshEdge::kFolded;
  return SweepOffFace(edge, axes, std::abs(b.normal.z) > std::abs(a.normal.z) ? b : a);
}

// Calls `visit(normal)` where the tip's path turns back or jumps within the sweep: on the crest, and on either side of
// the slope at which a tapered tool changes from its end to the top of its flutes.
template <class Visit>
void ForEachTurningNormal(const MillToolRecord &tool, const EdgeAxes &axes, const Sweep &sweep, Visit &&visit) {
  const auto [least, most] = std::minmax({Dot(sweep.from, axes.left), Dot(sweep.to, axes.left)});
  if (least <= 0 && most >= 0) visit(axes.Crest());
  if (tool.taperSine <= 0) return;
  const Vec3 crest = axes.Crest();
  for (const double z : {tool.taperSine - kBesideTaper, tool.taperSine + kBesideTaper}) {
    if (z >= crest.z) continue;
    const double up = z / crest.z, aside = std::sqrt(1 - Square(up));
    for (const double leftward : {aside, -aside}) {
      if (leftward >= least && leftward <= most) visit(crest * up + axes.left * leftward);
    }
  }
}

template <class Visit>
void ForEachStepNormal(double stepAngle, const Sweep &sweep, Visit &&visit) {
  visit(sweep.from);
  visit(sweep.to);
  const double angle = std::acos(std::clamp(Dot(sweep.from, sweep.to), -1.0, 1.0));
  const int steps = 1 + static_cast<int>(std::min(kMaxSweepSteps, angle / stepAngle));
  for (int i = 1; i < steps; ++i) {
    const Vec3 normal = UnitOrZero(Lerp(sweep.from, sweep.to, double(i) / steps), kZeroTolerance);
    if (normal != Vec3{}) visit(normal);
  }
}

bool SweepBand(double stepAngle, const MillToolRecord &tool, const EdgeAxes &axes, const Sweep &sweep,
               EdgeOffset &band) {
  BoundingBox tips;  // x along the edge, y to its left
  const auto addTip = [&](const Vec3 &normal) {
    const Vec3 tip = TipFor(tool, normal);
    bbox_AddPoint(tips, {DotXY(tip, axes.along), DotXY(tip, axes.left), 0});
  };
  ForEachStepNormal(stepAngle, sweep, addTip);
  ForEachTurningNormal(tool, axes, sweep, addTip);
  if (std::abs(tips.min.y) + std::abs(tips.max.y) <= kZeroTolerance) return false;
  bbox_ExpandBy(tips, kPointTolerance);
  band = {nullptr, RoundedDown(tips.min.x), RoundedUp(tips.max.x + LengthXY(axes.way)), RoundedDown(tips.min.y),
          RoundedUp(tips.max.y)};
  return true;
}

// The rim of a level face, on which the tool may stand with its whole width.
bool LevelBand(const MillToolRecord &tool, const EdgeAxes &axes, EdgeOffset &band) {
  const double width = DistanceXY(TipFor(tool, axes.left), TipFor(tool, -axes.left));
  if (width <= kZeroTolerance) return false;
  band = {nullptr, 0, RoundedUp(LengthXY(axes.way)), RoundedDown(-width / 2), RoundedUp(width / 2)};
  return true;
}

bool FindBand(double stepAngle, const MillToolRecord &tool, MeshEdge &edge, EdgeOffset &band) {
  const EdgeAxes axes(edge);
  const int faceCount = mesh_CountLiveTriangles(edge);
  if (axes.left == Vec3{} || faceCount == 0) return false;
  if (mesh_BordersOnNeedle(edge)) {
    edge.flags |= MeshEdge::kFolded;
    return SweepBand(stepAngle, tool, axes, {axes.left, -axes.left}, band);
  }
  if (faceCount == 2) return SweepBand(stepAngle, tool, axes, SweepBetweenFaces(edge, axes), band);
  const MeshTriangle &face = *edge.triangles[mesh_IsLiveTriangle(edge.triangles[0]) ? 0 : 1];
  const double up = std::abs(face.normal.z);
  if (up >= kLevelNormalZ) return LevelBand(tool, axes, band);
  const Sweep sweep = up <= kZeroTolerance ? Sweep{axes.left, -axes.left} : SweepOffFace(edge, axes, face);
  return SweepBand(stepAngle, tool, axes, sweep, band);
}

// Vertices.

// The normals between which the tool rolls over the edge; where a side is free, all.
Sweep SweepAtVertex(const MeshEdge &edge) {
  if (mesh_CountLiveTriangles(edge) == 2 && !(edge.flags & MeshEdge::kFolded)) {
    return {mesh_UpwardNormal(*edge.triangles[0]), mesh_UpwardNormal(*edge.triangles[1])};
  }
  const Vec3 left = mesh_LeftOfEdge(edge);
  return {left, -left};
}

// Bounds on the normals with which a tool can touch a vertex: those of its faces and all between them.
struct NormalsAtVertex {
  ToolEnd end;
  BoundingBox box;        // of the normals
  BoundingBox downhills;  // of the directions in which they lean

  void Add(const Vec3 &normal) {
    bbox_AddPoint(box, normal);
    if (end.flatRadius != 0 || end.tapered) bbox_AddPoint(downhills, end.Downhill(normal));
  }

  void AddEdge(const MeshEdge &edge) {
    const Sweep sweep = SweepAtVertex(edge);
    Add(sweep.from);
    Add(sweep.to);
    // The arc between the two bulges, at most up to where its tangents meet.
    bbox_AddPoint(box, (sweep.from + sweep.to) / std::max(1 + Dot(sweep.from, sweep.to), kZeroTolerance));
  }
};

// Seen from above, with the vertex as the origin.
struct Circle {
  Vec3 centre;
  double radius = 0;
};

Circle operator+(const Circle &a, const Circle &b) { return {a.centre + b.centre, a.radius + b.radius}; }
Circle operator*(const Circle &circle, double factor) { return {circle.centre * factor, circle.radius * factor}; }

// The circle, or the one with this radius about the origin if that is smaller. Use it for what is known to lie within
// `radius` of the origin anyway.
Circle AtMost(double radius, const Circle &circle) { return circle.radius > radius ? Circle{{}, radius} : circle; }

Circle AroundUnitVectors(const BoundingBox &box) {
  return bbox_IsValid(box) ? AtMost(1, {InXY(bbox_Centre(box)), LengthXY(bbox_Size(box)) / 2}) : Circle{};
}

Circle AroundBoth(const Circle &a, const Circle &b) {
  const double radius = (DistanceXY(a.centre, b.centre) + a.radius + b.radius) / 2;
  if (radius <= std::max(a.radius, b.radius)) return a.radius > b.radius ? a : b;
  return {a.centre + UnitOrZero(b.centre - a.centre) * (radius - a.radius), radius};
}

// A circle around all places of the tip while the tool rolls over the vertex. Between two faces the tip swings out of
// the circle around its places on them, which therefore will not do. This one is put together from the circles in which
// the flat, the corner and the top of the flutes carry the tip.
Circle CircleOfTips(const MillToolRecord &tool, const NormalsAtVertex &normals) {
  const Circle downhill = AroundUnitVectors(normals.downhills);
  const Circle onEnd = downhill * normals.end.flatRadius + AroundUnitVectors(normals.box) * normals.end.cornerRadius;
  if (!normals.end.tapered || normals.box.min.z > tool.taperSine + kBesideTaper) return onEnd;
  const Circle onTop = downhill * tool.topRadius;
  return normals.box.max.z < tool.taperSine - kBesideTaper ? onTop : AroundBoth(onEnd, onTop);
}

VertexOffset RecordOfCircle(MeshVertex &vertex, const Vec3 &centre, double radius) {
  const float x = Rounded(centre.x), y = Rounded(centre.y);
  return {&vertex, x, y, RoundedUp(radius + kCircleMargin + std::abs(centre.x - x) + std::abs(centre.y - y))};
}

// The whole mesh.

template <class Element, class Record, class Offset>
Status OffsetAll(ElemArray<Element> &elements, DArray<Record> &records, Offset &&offset) {
  darray_Clear(records);
  if (records.blocks.empty()) records.blockSize = std::clamp(elements.size(), 1, kRecordsPerBlock);
  for (int i = 0; i < elements.size(); ++i) {
    if (i % kElementsPerPoll == 0 && appsup_CheckAbort()) return Status::Aborted;
    offset(elements[i]);
  }
  return Status::Ok;
}

Status OffsetTriangles(const MillToolRecord &tool, Mesh &mesh, MeshOffsets &offsets) {
  offsets.depth = 0;
  return OffsetAll(mesh.triangles, offsets.triangles, [&](MeshTriangle &triangle) {
    const TriangleOffset &record = darray_Append(
        {&triangle, MOFF_TriangleOffset(tool, triangle), mesh_GetTriangleVertices(triangle)}, offsets.triangles);
    offsets.depth = std::max(offsets.depth, -record.vector.z);
  });
}

Status OffsetEdges(double stepAngle, const MillToolRecord &tool, Mesh &mesh, MeshOffsets &offsets) {
  return OffsetAll(mesh.edges, offsets.edges, [&](MeshEdge &edge) {
    edge.flags &= ~(MeshEdge::kHasOffset | MeshEdge::kFolded);
    EdgeOffset record;
    if (!MOFF_EdgeOffset(stepAngle, tool, edge, record)) return;
    for (float *bound : {&record.s0, &record.s1, &record.w0, &record.w1}) *bound = Rounded(*bound + kBandShift);
    darray_Append(record, offsets.edges);
    edge.flags |= MeshEdge::kHasOffset;
  });
}

Status OffsetVertices(const MillToolRecord &tool, Mesh &mesh, MeshOffsets &offsets) {
  return OffsetAll(mesh.vertices, offsets.vertices, [&](MeshVertex &vertex) {
    vertex.flags &= ~MeshVertex::kHasOffset;
    Vec3 centre;
    double radius;
    if (!MOFF_VertexOffset(tool, vertex, centre, radius)) return;
    darray_Append(RecordOfCircle(vertex, centre, radius), offsets.vertices);
    vertex.flags |= MeshVertex::kHasOffset;
  });
}

}  // namespace

Status MOFF_OffsetMesh(double tolerance, const MillToolRecord &tool, Mesh &mesh, Owned<MeshOffsets> &offsets) {
  const double reach = MTOOL_LargestRadius(tool);
  if (!(tolerance > 0 && tolerance < 2 * reach)) return Status::BadTolerances;
  if (!offsets) offsets = MakeOwned<MeshOffsets>();
  const Abortable busy;
  offsets->complete = false;
  offsets->reach = reach;
  QX_TRY(OffsetTriangles(tool, mesh, *offsets));
  QX_TRY(OffsetEdges(std::acos((reach - tolerance) / reach), tool, mesh, *offsets));
  QX_TRY(OffsetVertices(tool, mesh, *offsets));
  offsets->complete = true;
  offsets->id = NextObjectId();
  mesh.id = NextObjectId();
  return Status::Ok;
}

Vec3 MOFF_TriangleOffset(const MillToolRecord &tool, const MeshTriangle &triangle) {
  if (!triangle.IsLive()) return {};
  const bool upright = std::abs(triangle.normal.z) < kZeroTolerance;
  return TipFor(tool, upright ? UnitOrZero(InXY(triangle.normal)) : mesh_UpwardNormal(triangle));
}

bool MOFF_EdgeOffset(double stepAngle, const MillToolRecord &tool, MeshEdge &edge, EdgeOffset &record) {
  if (!mesh_IsExposedEdge(edge) || !FindBand(stepAngle, tool, edge, record)) return false;
  record.edge = &edge;
  record.ends = edge.vertices;
  return true;
}

bool MOFF_VertexOffset(const MillToolRecord &tool, const MeshVertex &vertex, Vec3 &centre, double &radius) {
  if (!vertex.IsLive()) return false;
  NormalsAtVertex normals{TPOS_EndOf(tool)};
  for (const MeshEdge *edge : vertex.Edges()) {
    if (edge->IsLive() && (edge->flags & MeshEdge::kHasOffset)) normals.AddEdge(*edge);
  }
  if (!bbox_IsValid(normals.box) || mesh_IsSunkenVertex(vertex)) return false;
  const Circle tips = AtMost(MTOOL_LargestRadius(tool), CircleOfTips(tool, normals));
  centre = InXY(vertex.position) + tips.centre;
  radius = tips.radius;
  return true;
}

std::array<Vec3, 4> MOFF_EdgeOffsetQuad(const EdgeOffset &record) {
  const EdgeAxes axes(*record.edge);
  const Vec3 near = record.edge->Start() + axes.along * record.s0, far = record.edge->Start() + axes.along * record.s1;
  const Vec3 right = axes.left * record.w0, left = axes.left * record.w1;
  return {near + right, near + left, far + right, far + left};
}

void MOFF_LogStatistics(const Geom &geom) {
  std::int64_t vertices = 0, edges = 0, triangles = 0, holders = 0;
  for (const Owned<Mesh> &mesh : geom.meshes) {
    if (!mesh->offsets) continue;
    vertices += darray_MemorySize(mesh->offsets->vertices);
    edges += darray_MemorySize(mesh->offsets->edges);
    triangles += darray_MemorySize(mesh->offsets->triangles);
    holders += sizeof(MeshOffsets);
  }
  const auto kb = [](std::int64_t bytes) { return static_cast<int>(bytes / 1024); };
  appsup_LogWrite("Offset Geom Statistics: ");
  appsup_LogWrite(text_Format("Total Memory for vertex offsets:  %d Kb", kb(vertices)));
  appsup_LogWrite(text_Format("Total Memory for edge offsets:  %d Kb", kb(edges)));
  appsup_LogWrite(text_Format("Total Memory for triangle offsets:  %d Kb", kb(triangles)));
  appsup_LogWrite(text_Format("Total Memory for %d offset meshes:  %d Kb", geom_CountMeshes(geom),
                              kb(vertices + edges + triangles + holders)));
}
