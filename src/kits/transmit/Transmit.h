// The transmit data in which solid modellers hand over their parts, as text or binary: a graph of numbered nodes, each
// with a type and fields. Nothing here knows of faces; the kernel (kits/pskernel) reads parts and assemblies from the
// graph, and psfacet (kits/psfacet) the faces.
//
//   TransmitData data;
//   QX_TRY(data.Decode(bytes));                                     // the reason of a refusal is in data.Problem()
//   const TransmitNode *surface = face.Link(XField::Surface);       // null for "none"
//   if (surface && surface->Type() == XType::Cylinder) radius = surface->Number(XField::Radius);
//
// Lengths are metres and angles radians, as stored. A field that is not set, or that the node's type lacks, is NaN, 0,
// null or empty, so a wrong link never leads to a crash. In decoded data
// - every link leads to a node, and those between parts, faces, loops, fins, edges and vertices to one of their type,
// - chains by Next end, and chains by Forward end or are rings,
// - numbers are finite and places within 1000 m.
// But geometry may be of any type, also of one that is not listed here, and may lead to itself.
#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <string_view>

#include "cfiles/base/geometry/vec3.h"
#include "cfiles/base/status.h"

enum class XType : std::int16_t {
  None = 0,
  Assembly = 10,
  Instance = 11,
  Body = 12,
  Shell = 13,
  Face = 14,
  Loop = 15,
  Edge = 16,
  Fin = 17,
  Vertex = 18,
  Region = 19,
  Point = 29,
  Line = 30,
  Circle = 31,
  Ellipse = 32,
  Intersection = 38,
  Chart = 40,
  Limit = 41,
  ControlPoints = 45,
  Plane = 50,
  Cylinder = 51,
  Cone = 52,
  Sphere = 53,
  Torus = 54,
  Blend = 56,
  BlendBoundary = 59,
  Offset = 60,
  Swept = 67,
  Spun = 68,
  Transform = 100,
  Partition = 101,
  BSurface = 124,
  BSurfaceData = 126,
  Multiplicities = 127,
  Knots = 128,
  TrimmedCurve = 133,
  BCurve = 134,
  BCurveData = 136,
  SurfaceCurve = 137,
  PartList = 176,
};

enum class XField : std::uint8_t {
  None,
  // Structure
  Next,
  Part,       // of an instance: a body or an assembly
  Transform,  // of an instance
  FirstInstance,
  FirstBody,  // of a partition
  Parts,      // of a part list: bodies and assemblies
  Kind,       // of a body a number (1 solid, 2 wire, 3 sheet, 6 general); of a region, limit or blend a letter
  FirstRegion,
  FirstShell,
  FirstFace,
  FirstLoop,
  Surface,
  Sense,  // true for '+'
  Fin,
  Tolerance,
  Curve,
  Loop,
  Forward,
  Vertex,
  Other,
  Edge,
  Point,  // of a vertex
  // Geometry
  P,  // a place
  D,  // a direction
  A,  // an axis
  X,  // the axis from which angles count
  Radius,
  Radius2,
  Sin,
  Cos,
  T0,
  T1,
  T2,
  P1,
  P2,
  Scale,
  Surfaces,  // two, of an intersection
  Chart,
  Start,
  End,
  Points,  // vectors of a chart or a limit
  Supports,
  Spine,
  Range,
  Side,
  Blend,
  Offset,
  Matrix,  // nine numbers, row by row
  Translation,
  Nurbs,
  Basis,
  BCurve,
  // Splines
  Degree,
  UDegree,
  VDegree,
  Count,  // of control points
  UCount,
  VCount,
  KnotCount,
  UKnotCount,
  VKnotCount,
  UPeriodic,
  VPeriodic,
  Periodic,
  Rational,
  Dimension,
  ControlPoints,
  Mults,
  UMults,
  VMults,
  Knots,
  UKnots,
  VKnots,
  Values,  // the numbers of control points, multiplicities and knots
};

class TransmitLayout;
struct TransmitStore;

class TransmitNode {
 public:
  XType Type() const;
  int Index() const { return index; }  // as in the data; positive

  // An array has one more than one item.
  std::size_t Count(XField field) const;
  const TransmitNode *Link(XField field, std::size_t item = 0) const;
  // A number, also a whole one. NaN when it isn't set.
  double Number(XField field, std::size_t item = 0) const;
  // The numbers of all items; a vector has three.
  std::span<const double> Numbers(XField field) const;
  // NaN in each coordinate when it isn't set.
  Vec3 Vector(XField field, std::size_t item = 0) const;
  // Truths, and senses: true for '+'.
  bool Flag(XField field) const;
  // 0 for none.
  char Letter(XField field) const;

 private:
  friend class TransmitReader;
  friend struct TransmitStore;

  const TransmitStore *store = nullptr;
  const TransmitLayout *layout = nullptr;
  std::int32_t index = 0;
  std::int32_t length = 0;                       // of the variable field
  std::uint32_t firstLink = 0, firstNumber = 0;  // in the store
};

class TransmitData {
 public:
  TransmitData();
  ~TransmitData();

  // ReadFailed for damaged data, Unsupported for a form that needs layouts we lack, each with its Problem.
  Status Decode(std::string_view bytes);
  // The version of the modeller that wrote the data, from their first few thousand bytes. Fails as Decode does.
  Status DecodeVersion(std::string_view start, int &version);
  // A sentence or two for the user.
  const std::string &Problem() const { return problem; }

  const TransmitNode *Root() const;
  const TransmitNode *Find(int index) const;
  // All, by index.
  std::span<const TransmitNode> Nodes() const;

 private:
  Status Finish(Status status);

  std::unique_ptr<TransmitStore> store;
  std::string problem;
};
