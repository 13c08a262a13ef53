// Geom: the surfaces of one thing that is machined or shown, be it the part, the stock or a selection: its meshes and
// its NURBS surfaces, which it owns. Every change renews its id, by which grids and projections know they are stale.
#pragma once

#include <string>

#include "cfiles/base/containers/ring.h"
#include "cfiles/mesh/mesh.h"
#include "cfiles/trace/TraceTransform.h"
#include "cfiles/trace/splines/NlibInterface.h"

// Where it came from. The numbers are stored in files.
enum class GeomSource : std::int32_t {
  Built = 0,
  AsciiStl = 1,
  BinaryStl = 2,
  SolidKernel = 3,
  Raw = 6,
  File3dm = 7,
  Dxf = 8,
  Vrml = 9,
  PartnerFF = 13,
  PartnerFX = 14,
  Scanner = 15,
  CylinderStock = 99,
};

struct Geom;
void geom_Free(Geom *&geom);

struct Geom {
  static constexpr auto kFree = &geom_Free;

  // Which silhouette data is up to date; not stored in files.
  enum Flag : std::uint32_t { kSilhouetteMarked = 0x1, kSilhouetteDerived = 0x2 };

  MeshMark stamp = 0;  // the last mark that geom_NextMark gave out
  std::string name;
  GeomSource source = GeomSource::Built;
  bool metric = false;
  Ring<Owned<Mesh>> meshes;         // none is null
  Ring<NurbsFace *> faces;          // all, in order; they do not move with the meshes
  Ring<Owned<NurbsBrep>> surfaces;  // these own their faces,
  NurbsFaces looseFaces;            // and this the others
  int missingFaces = 0;             // of its source, that could not be read or faceted
  BoundingBox box;                  // of the meshes
  ObjectId id = 0;
  std::uint32_t flags = 0;
  int leftOut = 0;  // triangles of its source of which no mesh came; the meshes count their own
};

Owned<Geom> geom_Create(bool metric, GeomSource source);

// Null adds nothing.
void geom_AddMesh(Owned<Mesh> mesh, Geom &geom);
int geom_CountMeshes(const Geom &geom);

// Bodies and faces get their meshes later, from geom_FacetSurfaces in cfiles/nurbs.
void geom_AddSurfaces(Ring<Owned<NurbsBrep>> surfaces, Geom &geom);
void geom_AddFace(Owned<NurbsFace> face, Geom &geom);

// Begins a search: gives a mark that no element of the geometry carries, resetting them all when the marks run out.
MeshMark geom_NextMark(Geom &geom);
void geom_MarkAllMeshes(Geom &geom);

// Extent.

inline BoundingBox geom_GetBBox(const Geom &geom) { return geom.box; }
void geom_RecomputeBBox(Geom &geom);
BoundingBox geom_BBoxInFrame(const CoordFrame &frame, const Geom &geom);
// The sphere around the box; the origin and 0 for a geometry without meshes.
void geom_GetCentreAndRadius(const Geom &geom, Vec3 &centre, double &radius);

// Moving all meshes, as meshtransform.h moves one.

void geom_Translate(Geom &geom, const Vec3 &vector);
void geom_Scale(Geom &geom, double factor);
void geom_Transform(FrameMapping direction, Geom &geom, const CoordFrame &frame);
Status geom_Mirror(bool copy, Geom &geom, MirrorPlane plane, const Vec3 &point);

// Moving some of the geometry's own meshes. With a copy count of 0 they move themselves; else they stay, and copies
// moved once, twice, ... as far are added. BadArgument for a count below 0 or an empty mesh, which can't be copied; the
// copies made before it stay.

using MeshSelection = Ring<Mesh *>;
MeshSelection geom_SelectAllMeshes(Geom &geom);

Status geom_TranslateMeshes(int copyCount, Geom &geom, const Vec3 &vector, const MeshSelection &meshes);
Status geom_RotateMeshes(int copyCount, Geom &geom, const Vec3 &point, const Vec3 &axis, double angle,
                         const MeshSelection &meshes);
Status geom_MirrorMeshes(bool copy, Geom &geom, MirrorPlane plane, const Vec3 &point, const MeshSelection &meshes);
void geom_TranslateMeshesInPlace(Geom &geom, const Vec3 &vector, const MeshSelection &meshes);
void geom_RotateMeshesInPlace(Geom &geom, const Vec3 &point, const Vec3 &axis, double angle,
                              const MeshSelection &meshes);
