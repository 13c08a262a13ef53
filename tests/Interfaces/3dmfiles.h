// Small 3DM files, written for tests and benchmarks. Each routine gives the bytes of one piece.
#pragma once

#include <array>
#include <string>
#include <vector>

#include "cfiles/base/color.h"
#include "cfiles/base/geometry/vec3.h"

struct Writer3dm {
  using Bytes = std::string;
  using Points = std::vector<Vec3>;

  // With 4-byte lengths below 50.
  int version = 4;
  int unitSystem = 2;
  double metresPerUnit = 1;
  Bytes materials, layers, blocks, objects, otherTable;

  Bytes File() const;

  void AddLayer(const std::u16string &name, RgbColor color, bool visible = true, int material = -1);
  void AddMaterial(RgbColor diffuse);
  // An id is a small number.
  void AddBlock(int id, const std::vector<int> &members);

  struct Attributes {
    std::u16string name;
    int layer = 0, colorSource = 0;
    RgbColor color;
    int material = -1;
    int memberId = 0;  // not 0: it is a member of a block
  };
  // An object is one of those below.
  struct Object {
    std::int64_t type;
    Bytes bytes;
  };
  void Add(const Object &object, const Attributes &attributes);
  void Add(const Object &object) { Add(object, {}); }

  Object Point(const Vec3 &point) const;
  // Over 0, 1, 2 ...
  Object Polyline(const Points &points) const;
  // Level, over a range of its own.
  Object Arc(const Vec3 &centre, double radius, double fromAngle, double toAngle) const;
  Object PolyCurve(const std::vector<Object> &segments) const;

  // Level, with x and y as its parameters.
  Object Plane(const Vec3 &low, const Vec3 &high) const;
  // Once round the Z axis; the parameter that goes round is in degrees.
  Object Revolution(const Object &profile, bool transposed) const;
  // Up the Z axis.
  Object Extrusion(const std::vector<Object> &profiles, double height) const;

  struct Trim {
    Object curve;
    double from, to;
    bool backwards = false;
  };
  // Of one face with one loop.
  Object Brep(const Object &surface, const std::vector<Trim> &loop, bool reversed = false) const;
  Object Mesh(const Points &vertices, const std::vector<std::array<int, 4>> &faces, bool packed = true) const;
  // The images of the three axes and of the origin.
  Object Instance(int block, const std::array<Vec3, 4> &columns) const;
  Object OfUnknownClass(std::int64_t type) const;

  Bytes Chunk(std::uint32_t code, const Bytes &body) const;

 private:
  Bytes Head(std::uint32_t code, std::int64_t value) const;
  Bytes Classed(const char *id, const Bytes &data) const;
  Bytes Table(std::uint32_t code, const Bytes &records) const;
  Bytes BrepTable(const std::vector<Bytes> &entries) const;
};

// Gives every chunk that can still be found the checksum of what it holds now.
std::string WithMendedSums(std::string file);
