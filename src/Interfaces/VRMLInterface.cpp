#include "Interfaces/VRMLInterface.h"

#include "Interfaces/VRMLTransforms.h"
#include "Interfaces/partfile.h"
#include "Interfaces/words.h"
#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/text/text.h"
#include "cfiles/mesh/tess.h"

namespace {

// Tokens.

// What a line leaves for the next.
struct Cleaning {
  std::string text;
  bool inString = false;
};

// Drops comments and strings, makes blanks of commas and what is unprintable, and sets brackets and braces apart.
std::string_view VRMLInterface_CleanLine(std::string_view line, Cleaning &state) {
  state.text.clear();
  for (std::size_t i = 0; i < line.size() && (state.inString || line[i] != '#'); ++i) {
    const char c = line[i];
    if (state.inString) {
      state.inString = c != '"';
      i += c == '\\';
    } else if (c == '[' || c == ']' || c == '{' || c == '}') {
      state.text += {' ', c, ' '};
    } else {
      state.inString = c == '"';
      state.text += c == ',' || c == '"' || static_cast<unsigned char>(c) < ' ' ? ' ' : c;
    }
  }
  return state.text;
}

class Tokens {
 public:
  explicit Tokens(InputFile &file)
      : words(file, [this](std::string_view line) { return VRMLInterface_CleanLine(line, cleaning); }) {}

  // Empty at the end.
  std::string_view Next() {
    const std::string_view token = words.Next();
    depth += (token == "{") - (token == "}");
    transforms.Note(token);
    return token;
  }
  // Gives every value of the list ahead to `take`. False when the file ends within it.
  template <class Take>
  bool ReadList(Take &&take) {
    for (std::string_view token = Next(); !token.empty(); token = Next()) {
      if (token == "]" || token == "}") return true;
      if (token != "[") take(token);
    }
    return false;
  }
  // How many braces are open.
  std::int64_t Depth() const { return depth; }
  bool PassedTransform() const { return transforms.MetOtherThanIdentity(); }
  Status status() const { return words.status(); }

 private:
  Cleaning cleaning;
  FileWords words;
  std::int64_t depth = 0;
  VRMLTransformWatch transforms;
};

bool Contains(std::string_view token, std::string_view part) { return token.find(part) != token.npos; }

// Lists.

constexpr int kEndOfFace = -1, kNoIndex = -2;

// Reads the points of the node whose name was just read. False when the node has none, or the file ends within them.
bool VRMLInterface_ReadPoints(Tokens &tokens, ElemArray<Vec3> &points) {
  array_Clear(points);
  for (std::string_view token = tokens.Next(); !Contains(token, "point"); token = tokens.Next()) {
    if (token.empty() || token == "}") return false;
  }
  Vec3 point;
  int axis = 0;
  return tokens.ReadList([&](std::string_view token) {
    point[axis] = ParseCoordinate(token);
    axis = (axis + 1) % 3;
    if (axis == 0) array_Append(point, points);
  });
}

// Reads the vertex numbers of faces. Each face ends with kEndOfFace, which a file may leave out after the last. Empty
// when the file ends within the list.
VertexNumbers VRMLInterface_ReadIndices(Tokens &tokens) {
  VertexNumbers indices;
  const auto take = [&](std::string_view token) { array_Append(text_ParseInt(token).value_or(kNoIndex), indices); };
  if (!tokens.ReadList(take)) return {};
  array_Append(kEndOfFace, indices);
  return indices;
}

// Faces.

// Two triangles for every further pair of indices; one index without a partner is left over.
void VRMLInterface_StripToTriangles(const VertexNumbers &strip, IndexedFaces &faces) {
  for (int i = 3; i < strip.size(); i += 2) {
    faces.Add(strip[i - 3], strip[i - 2], strip[i]);
    faces.Add(strip[i], strip[i - 1], strip[i - 3]);
  }
  faces.leftOut += strip.size() % 2;
}

Status Tessellate(const ElemArray<Vec3> &points, const VertexNumbers &polygon, Owned<TessWork> &work,
                  IndexedFaces &faces) {
  QX_TRY(tess_Triangulate(points, polygon, work));
  // The triangles come wound against the polygon, and would face away from their neighbours.
  const std::span<const std::int32_t> corners = work->RealTriangles();
  for (std::size_t i = 0; i < corners.size(); i += 3) faces.Add(corners[i], corners[i + 2], corners[i + 1]);
  faces.leftOut += polygon.size() - 2 - work->realCount;
  return Status::Ok;
}

enum class IndexMode { Faces, Strips, Lines };

class Scanner {
 public:
  Scanner(const std::string &filePath, InputFile &file, Geom &target) : path(filePath), tokens(file), geom(target) {}

  Status Run() {
    for (std::string_view token = tokens.Next(); !token.empty(); token = tokens.Next()) QX_TRY(Take(token));
    if (tokens.Depth() > 0) partfile_MarkCutShort(geom);
    for (Owned<Mesh> &mesh : geom.meshes) mesh->transformIgnored |= tokens.PassedTransform();
    return tokens.status();
  }

 private:
  Status Take(std::string_view token) {
    if (Contains(token, "IndexedFaceSet")) return BeginSet(IndexMode::Faces);
    if (Contains(token, "IndexedTriangleStripSet")) return BeginSet(IndexMode::Strips);
    if (token == "IndexedLineSet") return BeginSet(IndexMode::Lines);
    if (token == "Coordinate3" || token == "Coordinate") {
      pointsServeLaterSets = token == "Coordinate3";
      setHasPoints = VRMLInterface_ReadPoints(tokens, points);
      if (!setHasPoints) array_Clear(points);
    } else if (Contains(token, "coordIndex") && mode != IndexMode::Lines) {
      indices = VRMLInterface_ReadIndices(tokens);
    }
    // Indices wait to the end of their node, in which their own points may yet follow.
    const bool isDue = setHasPoints || tokens.Depth() <= depthAroundSet;
    return isDue && !points.empty() && !indices.empty() ? AddMesh() : Status::Ok;
  }

  Status BeginSet(IndexMode newMode) {
    mode = newMode;
    depthAroundSet = tokens.Depth();
    setHasPoints = pointsServeLaterSets;
    array_Clear(indices);
    return Status::Ok;
  }

  Status AddMesh() {
    IndexedFaces faces;
    VertexNumbers polygon;
    for (const int index : std::exchange(indices, {})) {
      if (index == kEndOfFace) {
        QX_TRY(AddPolygon(polygon, faces));
        array_Clear(polygon);
      } else {
        if (!points.HasIndex(index)) return Status::BadArgument;
        array_Append(index, polygon);
      }
    }
    return partfile_AddMesh(path, points, std::move(faces), geom);
  }

  Status AddPolygon(const VertexNumbers &polygon, IndexedFaces &faces) {
    if (polygon.size() < 3) return Status::Ok;
    if (polygon.size() == 3) {
      faces.Add(polygon[0], polygon[1], polygon[2]);
    } else if (mode == IndexMode::Strips) {
      VRMLInterface_StripToTriangles(polygon, faces);
    } else if (polygon.size() == 4) {
      AddQuad(polygon, faces);
    } else {
      return Tessellate(points, polygon, work, faces);
    }
    return Status::Ok;
  }

  // Splits the quad into two triangles. The diagonal between the first and the third corner may lie outside, across a
  // dent; then the other one splits it.
  void AddQuad(const VertexNumbers &quad, IndexedFaces &faces) {
    const auto normal = [&](int a, int b, int c) {
      return bs_TriangleNormal(points[quad[a]], points[quad[b]], points[quad[c]]);
    };
    const int first = Dot(normal(0, 1, 2), normal(2, 3, 0)) < 0;
    faces.Add(quad[first], quad[first + 1], quad[first + 2]);
    faces.Add(quad[first + 2], quad[(first + 3) % 4], quad[first]);
  }

  const std::string &path;
  Tokens tokens;
  Geom &geom;
  Owned<TessWork> work;

  ElemArray<Vec3> points;             // the last list read
  bool pointsServeLaterSets = false;  // version 1.0 has them before a set, version 2.0 within it

  // The set at hand.
  IndexMode mode = IndexMode::Faces;
  std::int64_t depthAroundSet = 0;
  bool setHasPoints = false;
  VertexNumbers indices;  // not yet made into a mesh
};

}  // namespace

Status VRMLInterface_ReadFile(const std::string &path, Owned<Geom> &geom) {
  return partfile_Read(path, VRMLInterface_ReadMeshes, geom_Create(false, GeomSource::Vrml), geom);
}

Status VRMLInterface_ReadMeshes(const std::string &path, InputFile &file, Geom &geom) {
  return Scanner(path, file, geom).Run();
}
