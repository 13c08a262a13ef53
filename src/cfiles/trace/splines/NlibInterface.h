// The bridge to the NURBS kit: the records in which the engine keeps curves, surfaces and trimmed faces.
//
// NlibConstruct.h makes them from traces and points, NLIBStroke.h turns curves into traces, and cfiles/nurbs turns
// faces into meshes. Every record owns what it holds. In a trace of the parameter plane x is u and y is v.
#pragma once

#include <array>

#include "cfiles/base/color.h"
#include "cfiles/trace/trace.h"
#include "kits/nlib/nlib.h"

struct Mesh;

struct NurbsCurveRecord {
  NlibCurve curve;                          // empty in a composite
  std::vector<NurbsCurveRecord> subCurves;  // the pieces of a composite, in order
  Owned<Trace> stroked;                     // of a trim curve, where it is known: it stands for the curve then
};

struct NurbsSurfaceRecord {
  NlibSurface surface;
};

struct TrimEdge {
  NurbsCurveRecord curve;
  bool inParameterPlane = true;  // else in space, until the face is rebuilt
};

struct TrimLoop {
  std::vector<TrimEdge> edges;
};

struct SurfaceMaterial {
  static constexpr RgbaColor kWhite{1, 1, 1, 1};

  RgbColor color{255, 0, 0};
  std::array<RgbaColor, 4> colorSets{kWhite, kWhite, kWhite, kWhite};
  std::int32_t shininess = 128;
  double opacity = 1;
};

// A face and its mesh know each other, and neither owns the other: whichever is freed first clears the other's link.
class NurbsFace {
 public:
  NurbsFace() = default;
  ~NurbsFace() { Unlink(); }
  NurbsFace(const NurbsFace &) = delete;
  NurbsFace &operator=(const NurbsFace &) = delete;

  bool untrimmed = false;  // it is the whole surface, whatever the loops say
  NurbsSurfaceRecord surface;
  std::vector<TrimLoop> loops;  // the outer one, then the holes
  SurfaceMaterial material;

  Mesh *GetMesh() const { return mesh; }
  // Call it as face.Link(mesh, mesh.sourceFace). An earlier mesh stays with its owner.
  void Link(Mesh &shown, NurbsFace *&linkOfMesh);
  void Unlink();

 private:
  Mesh *mesh = nullptr;
  NurbsFace **linkBack = nullptr;
};

using NurbsFaces = Ring<Owned<NurbsFace>>;

// A body of an imported file.
struct NurbsBrep {
  NurbsFaces faces;
};

inline Owned<NurbsFace> NlibInterface_CreateFace() { return MakeOwned<NurbsFace>(); }
inline void NlibInterface_InitMaterial(SurfaceMaterial &material) { material = {}; }
inline void NlibInterface_SetColorRGB(PackedColor color, SurfaceMaterial &material) {
  material.color = bs_ColorToRgb(color);
}

// The curves of a record in order, however deep its composites nest.
std::vector<const NurbsCurveRecord *> NlibInterface_PiecesOf(const NurbsCurveRecord &record);

// The parameter plane.

constexpr double NlibInterface_GetParameterFloor() { return 1e-7; }
// Parameters this close count as equal; never below the floor.
double NlibInterface_ParameterTolerance(const NlibSurface &surface);
double NlibInterface_ParameterDiagonal(const NlibSurface &surface);
// Moves a place that is outside the range, or within the parameter tolerance of its ends, onto them.
void NlibInterface_ClampParameters(const NlibSurface &surface, Vec3 &place);
// A place outside the range is clamped first. NurbsFailed when that does not help, or the point is not finite.
Status NlibInterface_EvaluateClamped(const NlibSurface &surface, Vec3 place, Vec3 &point);
