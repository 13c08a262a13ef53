#include "cfiles/contact/projection/proj.h"

#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/host/appsup.h"
#include "cfiles/mesh/MESHFaceSet.h"
#include "cfiles/toolpath/tools/MTOOLShape.h"

namespace {

// The tool.

void MakeStraight(double radius, double corner, MillToolRecord &tool) {
  using enum MillToolShape;
  tool.shape = corner == 0 ? Flat : corner < radius ? CornerRadius : Ball;
  tool.radius = tool.baseRadius = tool.topRadius = radius;
  tool.cornerRadius = corner;
  tool.taperAngle = tool.taperTangent = tool.taperSine = tool.cornerExtent = tool.tangentHeight = tool.taperLength = 0;
  tool.taperCosine = 1;
}

// Lets a cone that was shrunk by more than its end is wide come to a point at its tip. Its shrunk sides would meet only
// above the tip, and an engraver would then cut deeper below the surface than it is told. So the allowance holds for
// the tip, not for the sides.
void MakePointed(MillToolRecord &tool) {
  tool.radius = tool.baseRadius = 0;
  MTOOL_DeriveCornerTerms(tool);
  tool.topRadius = tool.taperTangent * tool.taperLength;
}

// Turns a tool into a convex figure that holds its flutes, for only a convex figure can be dropped.
void FitForContact(MillToolRecord &tool) {
  if (!MTOOL_HasShank(tool.shape)) tool.shankDiameter = 0;
  // From above, only the lower half of its head meets the part.
  if (tool.shape == MillToolShape::Lollipop) return MakeStraight(tool.radius, tool.cornerRadius, tool);
  if (!MTOOL_IsParametricKind(tool.shape)) {
    return MakeStraight(tool.shape == MillToolShape::Dovetail ? tool.radius : MTOOL_LargestRadius(tool), 0, tool);
  }
  if (tool.taperAngle == 0) return;
  if (tool.taperAngle < 0 || tool.taperLength <= 0) return MakeStraight(tool.cornerExtent, tool.cornerRadius, tool);
  if (tool.baseRadius < 0) MakePointed(tool);
}

bool HasWideShank(const MillToolRecord &tool) {
  return tool.shankDiameter / 2 + tool.offsetAllowance > tool.topRadius + kPointTolerance;
}

// The height of the shank's lower end above the tip. An offset copy of a tapered tool has flutes that are longer by the
// allowance, which doesn't move the shank.
double HeightOfShank(const MillToolRecord &tool) {
  return tool.fluteLength - (tool.taperAngle > 0 ? tool.offsetAllowance : 0);
}

bool IsSameFigure(const MillToolRecord &a, const MillToolRecord &b) {
  const bool sameShank = HasWideShank(a) == HasWideShank(b) &&
                         (!HasWideShank(a) || (a.shankDiameter == b.shankDiameter && a.fluteLength == b.fluteLength));
  // Longer flutes make a tapered tool wider at the top.
  return MTOOL_Equal(a, b) && a.topRadius == b.topRadius && sameShank;
}

// The shank.

// All that reaches above a height; null when that is nothing.
Owned<Geom> CopyOfHighPart(double height, const Geom &geom) {
  FaceSet faces;
  for (const Owned<Mesh> &mesh : geom.meshes) {
    if (!(mesh->box.max.z > height)) continue;
    for (const MeshTriangle &triangle : mesh->triangles) {
      if (!triangle.IsLive()) continue;
      const Triangle corners = mesh_GetTriangleCorners(triangle);
      if (std::max({corners[0].z, corners[1].z, corners[2].z}) > height) MESHFaceSet_AddCorners(corners, faces);
    }
  }
  Owned<Mesh> mesh;
  if (MESHFaceSet_CreateMesh("High part", std::move(faces), mesh) != Status::Ok) return nullptr;
  Owned<Geom> high = geom_Create(geom.metric, GeomSource::Built);
  geom_AddMesh(std::move(mesh), *high);
  high->flags |= Geom::kSilhouetteMarked;  // nobody asks for it
  return high;
}

Status MakeShank(const Projection &flutes, Owned<ShankProjection> &shank) {
  const MillToolRecord &tool = *flutes.tool;
  if (!HasWideShank(tool)) return Status::Ok;
  const double height = HeightOfShank(tool), lowestTip = std::min(flutes.lowestTip, flutes.geom->box.min.z);
  Owned<Geom> part = CopyOfHighPart(lowestTip + height - std::abs(tool.offsetAllowance), *flutes.geom);
  if (!part) return Status::Ok;
  Owned<MillToolRecord> plain, grown;
  QX_TRY(MTOOL_Create({.name = "Shank",
                       .diameter = tool.shankDiameter,
                       .fluteLength = tool.shankDiameter,
                       .totalLength = 2 * tool.shankDiameter},
                      plain));
  QX_TRY(MTOOL_CreateOffsetCopy(*plain, tool.offsetAllowance, grown));
  Owned<ShankProjection> made = MakeOwned<ShankProjection>();
  QX_TRY(proj_Create(ProjectionMode::Grid, flutes.tolerances, std::move(grown), *part, made->projection));
  made->part = std::move(part);
  made->height = height;
  made->lowestTip = lowestTip;
  shank = std::move(made);
  return Status::Ok;
}

// Building.

enum class Silhouette { Keep, Mark };

// Whether a projection still fits its part. The meshes are asked as well, for offsetting a mesh for another tool need
// not change the id of its geometry.
bool IsUpToDate(const Projection &projection) {
  const auto hasOurOffsets = [&](const Owned<Mesh> &mesh) {
    return mesh->offsets && mesh->offsets->complete && mesh->id < projection.id;
  };
  return projection.geom->id < projection.id &&
         (projection.mode == ProjectionMode::Collision || std::ranges::all_of(projection.geom->meshes, hasOurOffsets));
}

Status BuildGrid(GridLists lists, Projection &projection) {
  Geom &geom = *projection.geom;
  return GRID_Update(lists, geom, geom.box, MTOOL_LargestRadius(*projection.tool), projection.grid);
}

Status BuildOffsetGrid(Silhouette silhouette, Projection &projection) {
  const MachiningTolerances &tolerances = projection.tolerances;
  for (Owned<Mesh> &mesh : projection.geom->meshes) {
    QX_TRY(MOFF_OffsetMesh(tolerances.Mean(), *projection.tool, *mesh, mesh->offsets));
  }
  if (silhouette == Silhouette::Keep) {
    appsup_LogWrite("Starting grid building");
    QX_TRY(BuildGrid(GridLists::Offsets, projection));
    appsup_LogWrite("Ending grid building");
    return Status::Ok;
  }
  appsup_LogWrite("Starting Silhoutte processing");
  QX_TRY(BuildGrid(GridLists::Offsets | GridLists::Triangles, projection));
  QX_TRY(proj_MarkSilhouetteEdges(std::max(tolerances.intol, tolerances.outol), *projection.grid, *projection.geom));
  appsup_LogWrite("Ending Silhoutte processing");
  return Status::Ok;
}

Status BuildCollisionModel(Projection &projection) {
  appsup_LogWrite("Starting collision model building");
  QX_TRY(GRID_UpdateCollisionModel(*projection.geom, projection.collisionCache));
  appsup_LogWrite("Ending collision model building");
  return Status::Ok;
}

// Builds a projection. This makes every other projection on the part stale, and if it fails, this one too.
Status Build(Silhouette silhouette, Projection &projection) {
  const Abortable busy;
  projection.id = 0;
  projection.geom->id = NextObjectId();
  projection.grid.reset();
  projection.shank.reset();
  if (projection.mode == ProjectionMode::Grid) {
    QX_TRY(BuildOffsetGrid(silhouette, projection));
    QX_TRY(MakeShank(projection, projection.shank));
  } else {
    QX_TRY(BuildCollisionModel(projection));
  }
  projection.geom->id = NextObjectId();
  projection.id = NextObjectId();
  return Status::Ok;
}

bool HasSilhouette(const Geom &geom) { return geom.flags & Geom::kSilhouetteMarked; }

Status Rebuild(ProjectionMode mode, const MachiningTolerances &tolerances, Owned<MillToolRecord> tool, Geom &geom,
               double lowestTip, Projection &projection) {
  const bool marksHold = HasSilhouette(geom) && geom.id < projection.id;
  // Until the new one stands it keeps what it was made for, but nothing that was built.
  projection = {0, projection.tolerances, std::move(projection.tool), projection.geom, projection.mode};
  Projection next{0, tolerances, std::move(tool), &geom, mode};
  next.lowestTip = lowestTip;
  QX_TRY(Build(marksHold ? Silhouette::Keep : Silhouette::Mark, next));
  projection = std::move(next);
  return Status::Ok;
}

}  // namespace

void proj_Free(Projection *&projection) { delete std::exchange(projection, nullptr); }

Status proj_Create(ProjectionMode mode, const MachiningTolerances &tolerances, Owned<MillToolRecord> tool, Geom &geom,
                   Owned<Projection> &projection, double lowestTip) {
  if (!tool) return Status::BadArgument;
  FitForContact(*tool);
  Owned<Projection> made(new Projection{0, tolerances, std::move(tool), &geom, mode});
  made->lowestTip = lowestTip;
  QX_TRY(Build(HasSilhouette(geom) ? Silhouette::Keep : Silhouette::Mark, *made));
  projection = std::move(made);
  return Status::Ok;
}

Status proj_CreateOrUpdate(ProjectionMode mode, const MachiningTolerances &tolerances, const MillToolRecord &tool,
                           Geom &geom, Owned<Projection> &projection, double lowestTip) {
  Owned<MillToolRecord> copy;
  QX_TRY(MTOOL_CreateOffsetCopy(tool, tolerances.Allowance(), copy));
  FitForContact(*copy);
  if (MTOOL_LargestRadius(*copy) < kZeroTolerance) return Status::NegativeTolerance;
  if (!projection) {
    QX_TRY(proj_Create(mode, tolerances, std::move(copy), geom, projection, lowestTip));
  } else if (proj_IsStale(mode, tolerances, *copy, geom, projection.get()) ||
             (HasWideShank(*copy) && projection->lowestTip != lowestTip)) {
    QX_TRY(Rebuild(mode, tolerances, std::move(copy), geom, lowestTip, *projection));
  }
  proj_LogStatistics(*projection);
  return Status::Ok;
}

Status proj_Refresh(Projection &projection) {
  if (IsUpToDate(projection)) return Status::Ok;
  const bool markingBrokenOff = projection.id == 0 && !HasSilhouette(*projection.geom);
  return Build(markingBrokenOff ? Silhouette::Mark : Silhouette::Keep, projection);
}

bool proj_IsStale(ProjectionMode mode, const MachiningTolerances &tolerances, const MillToolRecord &toolCopy,
                  const Geom &geom, const Projection *projection) {
  return !projection || projection->mode != mode || projection->geom != &geom || !IsUpToDate(*projection) ||
         !IsSameFigure(toolCopy, *projection->tool) || projection->tolerances != tolerances;
}

void proj_LogStatistics(const Projection &projection) {
  appsup_LogWrite("Projection Object Statistics:");
  if (projection.grid) GRID_LogStatistics(*projection.grid);
  MOFF_LogStatistics(*projection.geom);
}
