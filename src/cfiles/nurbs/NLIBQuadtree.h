// The faceting of a surface: a quadtree over its parameters whose leaves are flat, then triangles for each leaf.
//
//   Owned<QuadCell> root;
//   QX_TRY(NLIBStroke_BuildTrimmedQuadtree(tolerance, surface, loops, root));
//   QX_TRY(NLIBStroke_MeshTrimmedQuadtree(name, surface, loops, *root, mesh));
//
// Loops are closed polylines of the parameter plane. Outer ones run counter-clockwise and holes clockwise; the sense
// alone says which is which. They may touch, but not cross. The mesh faces as the surface does, stays within about the
// tolerance of it, and has no crack, not even along a seam or at a pole. All give Aborted on cancel.
#pragma once

#include "cfiles/mesh/MESHFaceSet.h"
#include "cfiles/mesh/QTREE.h"
#include "cfiles/trace/splines/NlibInterface.h"

inline constexpr int kMaxQuadCells = 1'000'000;

// The loops cross, or their senses don't fit.
inline constexpr Status kInconsistentTrims{-100};

// NurbsFailed for a surface that is not sound or wider than kWidestNurbs, NoSolution beyond kMaxQuadCells.
Status NLIBStroke_BuildQuadtree(double tolerance, const NlibSurface &surface, Owned<QuadCell> &root);
// The tree is refined only where the face is. NullReference without loops.
Status NLIBStroke_BuildTrimmedQuadtree(double tolerance, const NlibSurface &surface, const TraceList &loops,
                                       Owned<QuadCell> &root);

// Both routines balance the tree first. Degenerate when no triangle has an area.
Status NLIBStroke_MeshQuadtree(std::string_view name, const NlibSurface &surface, QuadCell &root, Owned<Mesh> &mesh);
Status NLIBStroke_MeshTrimmedQuadtree(std::string_view name, const NlibSurface &surface, const TraceList &loops,
                                      QuadCell &root, Owned<Mesh> &mesh);

// Makes a mesh from triangles in the parameter plane: `triples` are indices of `places`. Places on the sides of the
// range that meet in space become one vertex.
Status NlibInterface_MeshFromTessellation(std::string_view name, const NlibSurface &surface,
                                          std::span<const Vec3> places, std::span<const int> triples,
                                          Owned<Mesh> &mesh);
