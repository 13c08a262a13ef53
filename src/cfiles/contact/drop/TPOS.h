// The drop cutter: a tool with its axis along Z comes down over a point; where does its tip stop on the part, and what
// does it touch?
//
// Most callers drop through a LineProjector (projline.h), which prepares the index that a drop needs. The contact with
// a single element is in TPOSPLN.h, TPOSLIN.h and TPOSVRT.h, the way back from a contact to the tip in TPOSTip.h.
#pragma once

#include <cstdint>

#include "cfiles/base/containers/array.h"
#include "cfiles/mesh/mesh.h"

struct Geom;
struct TipSegmentIndex;
struct MillToolRecord;

enum class MeshElementKind : std::int16_t { None = 0, Facet = 1, Edge = 2, Vertex = 3 };

// A triangle, an edge or a vertex of a mesh.
struct MeshElement {
  MeshElement() = default;
  MeshElement(MeshTriangle &element) : kind(MeshElementKind::Facet), triangle(&element) {}
  MeshElement(MeshEdge &element) : kind(MeshElementKind::Edge), edge(&element) {}
  MeshElement(MeshVertex &element) : kind(MeshElementKind::Vertex), vertex(&element) {}

  MeshElementKind kind = MeshElementKind::None;  // tells which of the pointers is the one
  union {
    MeshTriangle *triangle = nullptr;
    MeshEdge *edge;
    MeshVertex *vertex;
  };
};

// A line projector brackets a sharp change of contact between two positions that are closer than its tolerance.
enum class ContactClass : std::int32_t { Ordinary = 1, BeforeChange = 2, AfterChange = 3 };

struct ToolPosition {
  Vec3 query;      // where the tool is dropped; a drop along Z reads only x and y
  Vec3 direction;  // of a radial drop: from the rotation axis to the query point
  // Tip, contact, normal and element mean something only while `valid`.
  Vec3 tip;  // of the real tool: that of an offset copy, raised by its allowance
  Vec3 contact;
  Vec3 normal;  // of unit length, towards the tool
  MeshElement element;
  ContactClass contactClass = ContactClass::Ordinary;
  bool valid = false;  // whether the tool touches anything
  // How far the shank, where it is what touches, holds the tip above the place at which the flutes alone would rest.
  // DBL_MAX where these would touch nothing. Then there is no element.
  double heldUp = 0;
};

// Drops the tool at a point of the line that the index was filled for, with the tool that it was filled for. Writes
// `valid` and, at a contact, the four fields that go with it. A shape without a ToolFigure touches nothing.
// It uses the geometry's marks: one drop at a time.
void TPOS_DropTool(const MillToolRecord &tool, const Vec3 &query, Geom &geom, TipSegmentIndex &index,
                   ToolPosition &position);

// A flat end touches level ground in many places at once, and a drop names any of them. This gives a dropped position
// the contact nearest to its axis among those that would stop the tip at most `within` lower. The tip stays.
void TPOS_TakeNearestContact(const MillToolRecord &tool, double within, Geom &geom, TipSegmentIndex &index,
                             ToolPosition &position);

// Whether the tool touches a silhouette edge (proj_MarkSilhouetteEdges), or a vertex of one.
bool TPOS_IsOnMarkedEdge(const ToolPosition &position);

// Temporary white lines in the view between the tips of valid neighbours.
void display_DrawToolPositionChain(const ElemArray<ToolPosition> &positions);
