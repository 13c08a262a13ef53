// The reader of 3DM files, archive versions 2 to 8, as far as a part needs them. This header is all that a caller sees:
//
//   Chunk.h     the bytes and their nesting
//   curves.h    curves with their parameters, and their NURBS forms
//   shapes.h    the geometry classes: surfaces, breps, extrusions, meshes
//   tables.h    layers, materials, attributes, blocks and their placing
//
// All shapes come as NURBS in the file's unit. An extrusion comes as a brep, a block instance as placed copies of its
// members. Texts are code page 1252, with "?" for what that lacks.
#pragma once

#include <array>
#include <string>
#include <variant>

#include "cfiles/base/color.h"
#include "cfiles/base/files/InputFile.h"
#include "cfiles/base/geometry/Affine.h"
#include "kits/nlib/nlib.h"

struct ON_Point {
  Vec3 point;
};

// The segments of a poly-curve, however they nest; any other curve is one.
struct ON_Curve {
  std::vector<NlibCurve> segments;
};

// A face, which looks along Su x Sv.
struct ON_BrepFace {
  NlibSurface surface;
  // In the parameter plane, the outer one first. A face without any is its whole surface.
  std::vector<ON_Curve> loops;
};

// A loose surface is one too, of one face.
struct ON_Brep {
  std::vector<ON_BrepFace> faces;
};

struct ON_Mesh {
  std::vector<Vec3> vertices;
  std::vector<std::array<int, 4>> faces;  // within `vertices`; the last two are equal in a triangle
};

using ON_Geometry = std::variant<ON_Point, ON_Curve, ON_Brep, ON_Mesh>;

enum class ON_Source { Layer = 0, Object = 1, Material = 2, Parent = 3 };

// An index may lie outside its table.
struct ON_3dmObjectAttributes {
  int layer = 0, material = -1;
  RgbColor color{0, 0, 0};
  ON_Source colorSource{}, materialSource{};  // never Parent in what is handed out
  std::string name;
};

struct ON_Object {
  ON_Geometry geometry;
  ON_3dmObjectAttributes attributes;
};

struct ON_Layer {
  std::string name;
  RgbColor color{0, 0, 0};
  bool visible = true;
  int material = -1;
};

struct ON_Material {
  RgbColor diffuse{128, 128, 128};
};

// Null for an index outside the table.
template <class Entry>
const Entry *ON_EntryAt(const std::vector<Entry> &table, int index) {
  return index >= 0 && index < std::ssize(table) ? &table[index] : nullptr;
}

struct ON_Model {
  int unitSystem = 0;
  double absoluteTolerance = 0, metresPerUnit = 1;  // the second counts for a custom unit
  std::vector<ON_Material> materials;
  std::vector<ON_Layer> layers;
  std::vector<ON_Object> objects;  // in the order of the file
  // Faces, and whole objects that have some, that could not be read: the tool would cut there.
  int lostFaces = 0;
};

// What breps carry for drawing them is coarse and often absent; it serves only as a second opinion.
enum class ON_DisplayMeshes { Skip, AsObjects };

// Unsupported for another version than 2 to 8; Unreadable3dm for a file that is cut, damaged or asks for far more
// memory than its size justifies. Aborted on cancel.
Status ON_ReadModel(InputFile &file, ON_Model &model, ON_DisplayMeshes displayMeshes = ON_DisplayMeshes::Skip);

// After a mirror faces and triangles still look outwards.
void ON_Transform(const Affine &xform, ON_Geometry &geometry);
