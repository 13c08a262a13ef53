#include "cfiles/mesh/meshholes.h"

#include "cfiles/curves/BoxIndex.h"
#include "cfiles/curves/cv.h"

namespace {

bool IsOnRim(const MeshEdge &edge) { return edge.IsLive() && mesh_CountLiveTriangles(edge) == 1; }

const MeshTriangle &OnlyTriangle(const MeshEdge &edge) {
  return *edge.triangles[!mesh_IsLiveTriangle(edge.triangles[0])];
}

// The next edge on the rim of a hole. The way goes round the triangles at the corner, so that each edge has just one
// next, also where two rims meet. Null where more than two triangles share an edge, which doesn't know all of them.
const MeshEdge *NextOnRim(const MeshEdge &edge, const MeshVertex &corner) {
  const MeshEdge *next = &edge;
  for (const MeshTriangle *triangle = &OnlyTriangle(edge); mesh_IsLiveTriangle(triangle);) {
    next = *std::ranges::find_if(triangle->edges, [&](const MeshEdge *side) {
      return side != next && std::ranges::count(side->vertices, &corner) > 0;
    });
    if (std::ranges::count(next->triangles, triangle) == 0) return nullptr;
    triangle = next->OtherTriangle(*triangle);
  }
  return next;
}

struct Rim {
  std::vector<const MeshEdge *> edges;
  bool isClosed = false;
  double length = 0;
  Vec3 area;     // as a normal
  Vec3 normals;  // of the triangles beside it, each as long as its edge

  void Add(const MeshEdge &edge, const Vec3 &from, const Vec3 &to) {
    edges.push_back(&edge);
    const Vec3 &origin = edges.front()->Start();
    length += Distance(from, to);
    area += Cross(from - origin, to - origin) / 2;
    const Vec3 inTriangle = mesh_TriangleCentroid(OnlyTriangle(edge)) - from;
    normals += Distance(from, to) * UnitOrZero(Cross(inTriangle, to - from));
  }

  // Whether the rim is that of a hole in a plane, and not of a narrow gap or the end of a tube. The normals add up to
  // the whole length at a hole and to 0 at a tube, so the limit is halfway.
  bool IsHole(double narrowest) const {
    return isClosed && 2 * Length(area) >= narrowest * length && Dot(normals, UnitOrZero(area)) > length / 2;
  }
};

Rim RimFrom(const MeshEdge &first, const Mesh &mesh, std::vector<bool> &isSeen) {
  Rim rim;
  const MeshEdge *edge = &first;
  const MeshVertex *from = first.vertices[0];
  while (edge && !isSeen[mesh_IndexOf(*edge, mesh)]) {
    isSeen[mesh_IndexOf(*edge, mesh)] = true;
    const MeshVertex *to = edge->OtherVertex(*from);
    rim.Add(*edge, from->position, to->position);
    edge = NextOnRim(*edge, *to);
    from = to;
  }
  rim.isClosed = edge == &first;
  return rim;
}

std::vector<Rim> RimsOf(const Geom &geom) {
  std::vector<Rim> rims;
  for (const Owned<Mesh> &mesh : geom.meshes) {
    std::vector<bool> isSeen(mesh->edges.size());
    for (const MeshEdge &edge : mesh->edges) {
      if (IsOnRim(edge) && !isSeen[mesh_IndexOf(edge, *mesh)]) rims.push_back(RimFrom(edge, *mesh, isSeen));
    }
  }
  return rims;
}

// Tells holes from faces that meet there, and were each given corners of their own.
class RimIndex {
 public:
  explicit RimIndex(const std::vector<Rim> &rims) {
    std::vector<BoundingBox> boxes;
    for (const Rim &rim : rims) {
      for (const MeshEdge *edge : rim.edges) {
        edges.emplace_back(edge, &rim);
        bbox_AddPoint(boxes.emplace_back(), edge->Start());
        bbox_AddPoint(boxes.back(), edge->End());
      }
    }
    index = BoxIndex(boxes);
  }

  // Along more than half of its length.
  bool HasOtherBeside(const Rim &rim, double reach) const {
    double length = 0;
    for (const MeshEdge *edge : rim.edges) {
      if (IsNearOther(Midpoint(edge->Start(), edge->End()), rim, reach)) length += Distance(edge->Start(), edge->End());
    }
    return length > rim.length / 2;
  }

 private:
  bool IsNearOther(const Vec3 &point, const Rim &own, double reach) const {
    bool isNear = false;
    BoundingBox around{point, point};
    bbox_ExpandBy(around, reach);
    index.ForEachOverlap(around, [&](int i) {
      const auto [edge, rim] = edges[i];
      isNear = rim != &own && cv_ClosestPointOnSegment(point, edge->Start(), edge->End()).distance <= reach;
      return !isNear;
    });
    return isNear;
  }

  std::vector<std::pair<const MeshEdge *, const Rim *>> edges;
  BoxIndex index;
};

bool FacesShareCorners(const Geom &geom) {
  constexpr int kEdgesPerRimEdge = 10;
  std::ptrdiff_t all = 0, onRims = 0;
  for (const Owned<Mesh> &mesh : geom.meshes) {
    all += std::ranges::count_if(mesh->edges, &MeshEdge::IsLive);
    onRims += std::ranges::count_if(mesh->edges, IsOnRim);
  }
  return kEdgesPerRimEdge * onRims <= all;
}

}  // namespace

int geom_CountHoles(double narrowest, const Geom &geom) {
  if (!FacesShareCorners(geom)) return 0;
  const std::vector<Rim> rims = RimsOf(geom);
  if (std::ranges::none_of(rims, [&](const Rim &rim) { return rim.IsHole(narrowest); })) return 0;
  const RimIndex index(rims);
  return std::ranges::count_if(
      rims, [&](const Rim &rim) { return rim.IsHole(narrowest) && !index.HasOtherBeside(rim, narrowest); });
}
