/*
 * Builds the contents of part files in memory, as strings, from a triangle soup or from polygons
 * over shared points. The small helpers turn numbers into text, raw bytes or DXF groups, and the
 * public functions join these in the order the format asks for. PolygonsOf leads from the first
 * input form to the second. DXF entities are made apart from their file, so several can be joined
 * before DxfOf wraps them.
 */
#include "Interfaces/writers.h"

#include <map>

#include "cfiles/base/text/text.h"

namespace {

// Three spellings of a number, each with 17 significant digits, enough to bring a double back
// exactly. A point of three halves reads "0.5 +5.0000000000000000e-01 0.5".
std::string TextOf(const Vec3 &p) { return text_Format("%.17g %+.16e %.17G", p.x, p.y, p.z); }

// Casts the values to T first, so plain integers can be passed for floats, then copies the array
// in the machine's own byte order.
template <class T, class... Values>
std::string BytesAs(Values... values) {
  const T all[] = {static_cast<T>(values)...};
  return {reinterpret_cast<const char *>(all), sizeof all};
}

// Five 32-bit integers and eight doubles, 84 bytes in all. The third integer is the count passed
// in; the others are fixed.
std::string PartnerHeader(std::size_t triangles) {
  return BytesAs<std::int32_t>(7, 8, triangles, 9, 10) + BytesAs<double>(1, 2, 3, 4, 5, 6, 7, 8);
}

// A DXF group is a code on one line and its value on the next; the code is padded to three places.
std::string Group(int code, const std::string &value) { return text_Format("%3d\n", code) + value + "\n"; }
std::string Group(int code, double value) { return Group(code, text_Format("%6.17g", value)); }
std::string Entity(const std::string &name) { return Group(0, name) + Group(5, "2F") + Group(8, "0"); }
// DXF puts x, y and z of a numbered corner ten codes apart: corner 2 has the codes 12, 22 and 32.
std::string Point(int number, const Vec3 &p) {
  return Group(10 + number, p.x) + Group(20 + number, p.y) + Group(30 + number, p.z);
}

std::string VrmlPoints(const Polygons &body) {
  std::string text = "point [\n";
  for (const Vec3 &point : body.points) text += "  " + TextOf(point) + ",\n";
  return text + "]\n";
}

std::string VrmlIndices(const Polygons &body) {
  std::string text = "coordIndex [\n";
  for (const auto &face : body.faces) {
    for (const int index : face) text += text_Format(" %d,", index);
    // The -1 ends a face, which lets faces have any number of corners.
    text += " -1,\n";
  }
  return text + "]\n";
}

}  // namespace

Polygons PolygonsOf(const Soup &soup) {
  Polygons body;
  std::map<std::array<double, 3>, int> numbers;
  for (const Triangle &triangle : soup) {
    std::vector<int> &face = body.faces.emplace_back();
    for (const Vec3 &p : triangle) {
      // The size is read before the insertion, so a new corner gets the index that push_back gives
      // it below. Corners match by exact value: two triangles with a common edge come to four
      // points.
      const auto [entry, isNew] = numbers.insert({{p.x, p.y, p.z}, static_cast<int>(numbers.size())});
      if (isNew) body.points.push_back(p);
      face.push_back(entry->second);
    }
  }
  return body;
}

std::string RawOf(const Soup &soup) {
  std::string text = "Object1\n";
  for (const auto &[a, b, c] : soup) text += TextOf(a) + " " + TextOf(b) + "\t" + TextOf(c) + "\n";
  return text;
}

std::string FFOf(const Soup &soup) {
  std::string bytes = PartnerHeader(soup.size());
  for (const Triangle &triangle : soup) {
    // Corners are narrowed to floats, so a triangle takes 36 bytes and the closing integer 4 more.
    for (const Vec3 &p : triangle) bytes += BytesAs<float>(p.x, p.y, p.z);
    bytes += BytesAs<std::int32_t>(-1);
  }
  return bytes;
}

std::string FXOf(const std::vector<Polygons> &bodies) {
  std::string bytes = PartnerHeader(1) + BytesAs<std::int32_t>(11, 12);
  for (const Polygons &body : bodies) {
    bytes += text_Format("FACE  %10zu%10zu%10d", body.points.size(), body.faces.size(), 2);
    for (const Vec3 &p : body.points) bytes += BytesAs<double>(p.x, p.y, p.z, 0, 0, 1);
    // Takes the first three corners, so the faces must be triangles.
    for (const auto &face : body.faces) bytes += BytesAs<std::int32_t>(face[0], face[1], face[2]);
    bytes += std::string(24, '7');
  }
  return bytes;
}

std::string Dxf3dFacesOf(const Polygons &body) {
  std::string text;
  for (const auto &face : body.faces) {
    text += Entity("3DFACE");
    // A 3DFACE has four corners. A triangle repeats its last one, and corners past the fourth are
    // not written.
    for (int i = 0; i < 4; ++i) text += Point(i, body.points[i < 3 ? face[i] : face.back()]);
  }
  return text;
}

// In group 70, 64 on the polyline says polyface mesh, 192 marks a vertex with a position and 128
// one that holds a face. All positions come before the faces, which refer to them by number.
std::string DxfPolyfaceOf(const Polygons &body) {
  std::string text = Entity("POLYLINE") + Group(66, 1) + Point(0, {}) + Group(70, 64) +
                     Group(71, static_cast<double>(body.points.size())) +
                     Group(72, static_cast<double>(body.faces.size()));
  for (const Vec3 &point : body.points) text += Entity("VERTEX") + Point(0, point) + Group(70, 192);
  for (const auto &face : body.faces) {
    text += Entity("VERTEX") + Point(0, {}) + Group(70, 128);
    // Polyface indices count from 1, and a minus sign hides the edge that starts there. Face 0, 1,
    // 2 is written as 1, -2, 3, so a reader must drop the sign.
    for (int i = 0; i < std::ssize(face); ++i) text += Group(71 + i, (face[i] + 1) * (i == 1 ? -1 : 1));
  }
  return text + Entity("SEQEND");
}

std::string DxfOf(const std::string &entities) {
  return Group(0, "SECTION") + Group(2, "ENTITIES") + entities + Group(0, "ENDSEC") + Group(0, "EOF");
}

std::string Vrml1Of(const Polygons &body) {
  return "#VRML V1.0 ascii\nSeparator {\nCoordinate3 {\n" + VrmlPoints(body) + "}\nIndexedFaceSet {\n" +
         VrmlIndices(body) + "}\n}\n";
}

// Here the points are a node inside the face set and follow the indices, while Vrml1Of puts them
// in a node of their own ahead of it.
std::string Vrml2Of(const Polygons &body) {
  return "#VRML V2.0 utf8\nShape {\ngeometry IndexedFaceSet {\n" + VrmlIndices(body) + "coord Coordinate {\n" +
         VrmlPoints(body) + "}\n}\n}\n";
}

std::string Replaced(std::string text, const std::string &from, const std::string &to) {
  // The search goes on behind the inserted text, so replacing "a" by "aa" comes to an end. An
  // empty `from` would match forever and must not be passed.
  for (std::size_t at = 0; (at = text.find(from, at)) != text.npos; at += to.size()) text.replace(at, from.size(), to);
  return text;
}
