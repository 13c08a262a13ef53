#include "Interfaces/DXFGeom.h"

#include <algorithm>

#include "Interfaces/partfile.h"
#include "Interfaces/words.h"
#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/text/MStr.h"
#include "cfiles/base/text/text.h"

namespace {

// Group codes. The coordinates of an entity's further points follow at kX + 1, kY + 1, ...
constexpr int kEndOfFile = INT_MIN, kEntity = 0, kX = 10, kY = 20, kZ = 30;
constexpr int kFlags = 70, kVertexCount = 71, kFaceCount = 72, kFirstCorner = 71, kLastCorner = 74;

// Flags of a POLYLINE.
constexpr int kIs3dPolyline = 8, kIsPolyfaceMesh = 64;

std::string_view DXFGeom_TrimLine(std::string_view line) { return MStr_TakeWord(line); }

// Stands at one group of the file: a line with a code and a line with its value.
class Groups {
 public:
  explicit Groups(InputFile &file) : lines(file) { Advance(); }

  int Code() const { return code; }
  std::string_view Value() const { return value; }
  bool AtEnd() const { return code == kEndOfFile; }
  bool MetEndMark() const { return metEndMark; }
  Status status() const { return lines.status(); }

  void Advance();

 private:
  // A last line without its end may have lost digits, and in a whole file it is only "EOF".
  bool NextLine() {
    if (!lines.Next(value)) return false;
    value = DXFGeom_TrimLine(value);
    metEndMark |= value == "EOF";
    return !lines.EndsAbruptly();
  }

  Lines lines;
  int code = kEndOfFile;
  std::string_view value;
  bool metEndMark = false;
};

void Groups::Advance() {
  code = kEndOfFile;
  do {
    if (!NextLine()) return;
  } while (value.empty());
  const std::optional<int> number = text_ParseInt(value);
  // A word in the place of a code means that a line was lost; taken as a name, it brings the pairs back into step.
  if (!number || NextLine()) code = number.value_or(kEntity);
}

// The numbers of an entity by their group codes, which may come in any order. Of two with one code the first counts.
using Entity = std::array<std::optional<double>, kLastCorner + 1>;

// Takes the entity at hand, up to the next, if it is of the kind asked for.
std::optional<Entity> DXFGeom_MatchLine(Groups &groups, std::string_view kind) {
  if (groups.Code() != kEntity || groups.Value() != kind) return std::nullopt;
  Entity entity;
  for (groups.Advance(); groups.Code() != kEntity && !groups.AtEnd(); groups.Advance()) {
    const int code = groups.Code();
    if (code >= kX && code <= kLastCorner && !entity[code]) entity[code] = ParseCoordinate(groups.Value());
  }
  return entity;
}

bool DXFGeom_ReadRealPair(const Entity &entity, int code, double &value) {
  if (entity[code]) value = *entity[code];
  return entity[code].has_value();
}

// Reads a whole number. One beyond the range becomes INT_MAX, which is too large for any count or corner.
bool DXFGeom_ReadIntPair(const Entity &entity, int code, int &value) {
  double number = 0;
  if (!DXFGeom_ReadRealPair(entity, code, number)) return false;
  value = std::abs(number) < INT_MAX ? static_cast<int>(number) : INT_MAX;
  return true;
}

// 3DFACE.

using FaceCorners = std::array<Vec3, 4>;

bool DXFGeom_ReadFaceCorners(const Entity &face, FaceCorners &corners) {
  for (int i = 0; i < std::ssize(corners); ++i) {
    if (!face[kX + i] || !face[kY + i] || !face[kZ + i]) return false;
    corners[i] = {*face[kX + i], *face[kY + i], *face[kZ + i]};
  }
  return true;
}

bool IsCollapsed(const Triangle &corners) {
  const Vec3 first = corners[1] - corners[0], second = corners[2] - corners[1];
  return IsFinite(first) && IsFinite(second) &&
         Length(Cross(UnitOrZero(first, kZeroTolerance), UnitOrZero(second, kZeroTolerance))) <= kZeroTolerance;
}

// A face with three corners repeats one; the half that this collapses is no loss.
void DXFGeom_AddFace(const FaceCorners &p, FaceSet &faces) {
  for (const Triangle &half : {Triangle{p[0], p[1], p[2]}, Triangle{p[0], p[2], p[3]}}) {
    if (!IsCollapsed(half)) MESHFaceSet_AddCorners(half, faces);
  }
}

// Reads the 3DFACE entities that follow one another from here.
void DXFGeom_Read3dFaces(Groups &groups, FaceSet &faces) {
  while (const std::optional<Entity> face = DXFGeom_MatchLine(groups, "3DFACE")) {
    if (FaceCorners corners; DXFGeom_ReadFaceCorners(*face, corners)) {
      DXFGeom_AddFace(corners, faces);
    } else {
      ++faces.leftOut;
    }
  }
}

void AddFaceMesh(const std::string &path, FaceSet faces, Geom &geom) {
  const int count = faces.triples.size() / 3 + faces.leftOut;
  Owned<Mesh> mesh;
  if (MESHFaceSet_CreateMesh(text_Utf8ToCp1252(path), std::move(faces), mesh) != Status::Ok) geom.leftOut += count;
  geom_AddMesh(std::move(mesh), geom);
}

// POLYLINE: a polyface mesh is a VERTEX for each point, and then a VERTEX for each face.

Status ReadPolyfacePoints(Groups &groups, int count, ElemArray<Vec3> &points) {
  while (points.size() < count) {
    const std::optional<Entity> vertex = DXFGeom_MatchLine(groups, "VERTEX");
    if (!vertex || !(*vertex)[kX]) return Status::NoValidData;
    array_Append({*(*vertex)[kX], (*vertex)[kY].value_or(0), (*vertex)[kZ].value_or(0)}, points);
  }
  return Status::Ok;
}

// Corners count from 1, and a sign only hides an edge. A face of one or two corners is a point or a line.
Status ReadPolyfaceFace(const Entity &face, bool endsFile, IndexedFaces &faces) {
  std::array<int, 4> corners{};
  int count = 0;
  while (count < std::ssize(corners) && DXFGeom_ReadIntPair(face, kFirstCorner + count, corners[count])) ++count;
  if (count < 3) return count == 0 || endsFile ? Status::NoValidData : Status::Ok;
  const auto vertex = [&](int corner) { return std::abs(corners[corner]) - 1; };
  faces.Add(vertex(0), vertex(1), vertex(2));
  if (corners[3] != 0) faces.Add(vertex(0), vertex(2), vertex(3));
  return Status::Ok;
}

// Reads all faces that follow, also beyond the claimed number: one that is too low must not leave holes in the part.
Status ReadPolyfaceFaces(Groups &groups, int claimed, IndexedFaces &faces) {
  int count = 0;
  for (; const std::optional<Entity> face = DXFGeom_MatchLine(groups, "VERTEX"); ++count) {
    QX_TRY(ReadPolyfaceFace(*face, groups.AtEnd(), faces));
  }
  return count < claimed ? Status::NoValidData : Status::Ok;
}

Status DXFGeom_ReadPolyfaceMesh(const std::string &path, const Entity &polyline, Groups &groups, Geom &geom) {
  int flags = 0, vertexCount, faceCount;
  if (!DXFGeom_ReadIntPair(polyline, kFlags, flags) && groups.AtEnd()) return Status::NoValidData;
  if ((flags & kIs3dPolyline) || !(flags & kIsPolyfaceMesh)) return Status::Ok;
  if (!DXFGeom_ReadIntPair(polyline, kVertexCount, vertexCount) ||
      !DXFGeom_ReadIntPair(polyline, kFaceCount, faceCount)) {
    return Status::NoValidData;
  }
  if (vertexCount < 0 || faceCount < 0) return Status::BadArgument;
  ElemArray<Vec3> points;
  IndexedFaces faces;
  QX_TRY(ReadPolyfacePoints(groups, vertexCount, points));
  QX_TRY(ReadPolyfaceFaces(groups, faceCount, faces));
  return partfile_AddMesh(path, points, std::move(faces), geom);
}

}  // namespace

Status DXFGeom_ReadMeshFile(const std::string &path, Owned<Geom> &geom) {
  return partfile_Read(path, DXFGeom_ReadMeshes, geom_Create(false, GeomSource::Dxf), geom);
}

Status DXFGeom_ReadMeshes(const std::string &path, InputFile &file, Geom &geom) {
  Groups groups(file);
  FaceSet faces;
  while (!groups.AtEnd()) {
    DXFGeom_Read3dFaces(groups, faces);
    if (const std::optional<Entity> polyline = DXFGeom_MatchLine(groups, "POLYLINE")) {
      QX_TRY(DXFGeom_ReadPolyfaceMesh(path, *polyline, groups, geom));
    } else {
      groups.Advance();
    }
  }
  QX_TRY(groups.status());
  AddFaceMesh(path, std::move(faces), geom);
  if (!groups.MetEndMark()) partfile_MarkCutShort(geom);
  return Status::Ok;
}
