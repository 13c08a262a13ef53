/*
 * Turns two binary triangle layouts into meshes, chosen by the extension. Both begin with the same
 * header and then part ways: loose triangles are gathered in one face set that becomes one mesh,
 * while blocks are read in a loop, each adding to a shared geometry. The steps read on from one
 * file position, so each must consume exactly its bytes or all that follow are misread.
 */
#include "Interfaces/KVBInterface.h"

#include "Interfaces/partfile.h"
#include "cfiles/base/files/archive.h"
#include "cfiles/base/text/MStr.h"
#include "cfiles/base/text/text.h"

namespace {

// The count follows the first 8 bytes, so the header takes 8 + 4 + 72 = 84; FX blocks begin 8
// later, at 92.
constexpr int kBytesBeforeCount = 8, kBytesAfterCount = 72, kMoreBytesOfFX = 8;
constexpr int kLooseTriangleBytes = 40;
constexpr int kBlockHeaderBytes = 36, kVertexBytes = 48, kTripleBytes = 12, kExtraBytes = 12;

// To its users a file that ends early is like any other bad one.
Status ShortIsBad(Status status) { return status == Status::ReadFailed ? Status::BadArgument : status; }

// Refuses a count of zero or less, also for FX, where the number is otherwise ignored.
Status ReadHeader(InputFile &file, std::int32_t &triangleCount) {
  QX_TRY(archive_Skip(kBytesBeforeCount, file));
  QX_TRY(archive_Read(triangleCount, file));
  QX_TRY(archive_Skip(kBytesAfterCount, file));
  return triangleCount > 0 ? Status::Ok : Status::BadArgument;
}

// FF.

Status ReadLooseTriangle(InputFile &file, Triangle &corners) {
  for (Vec3 &corner : corners) {
    float x, y, z;
    QX_TRY(archive_ReadAll(file, x, y, z));
    corner = {x, y, z};
  }
  std::int32_t unused;
  return archive_Read(unused, file);
}

Status ReadLooseTriangles(const std::string &path, InputFile &file, Owned<Mesh> &mesh) {
  std::int32_t count;
  QX_TRY(ReadHeader(file, count));
  // Must come before the face set, which is sized by what the file merely claims.
  QX_TRY(archive_CheckCount(count, kLooseTriangleBytes, file));
  FaceSet faces(count);
  for (Triangle corners; count > 0; --count) {
    QX_TRY(ReadLooseTriangle(file, corners));
    MESHFaceSet_AddCorners(corners, faces);
  }
  return MESHFaceSet_CreateMesh(text_Utf8ToCp1252(path), std::move(faces), mesh);
}

// FX.

struct BlockCounts {
  int vertices, triangles, extras;
};

// A label and the three counts, as text between blanks.
Status ReadBlockHeader(InputFile &file, BlockCounts &counts) {
  std::string header;
  QX_TRY(archive_ReadText(header, kBlockHeaderBytes, file));
  std::string_view rest = header;
  // The label is one word and is dropped; the three counts behind it are taken in order.
  MStr_TakeWord(rest);
  for (int *count : {&counts.vertices, &counts.triangles, &counts.extras}) {
    const std::optional<int> number = text_TakeInt(rest);
    if (!number || *number < 0) return Status::BadArgument;
    *count = *number;
  }
  return Status::Ok;
}

Status ReadVertices(InputFile &file, int count, ElemArray<Vec3> &points) {
  QX_TRY(archive_CheckCount(count, kVertexBytes, file));
  array_Reserve(points, count);
  for (Vec3 point, unused; count > 0; --count) {
    // Six doubles make the 48 bytes of a vertex; the first three are its position.
    QX_TRY(archive_ReadAll(file, point, unused));
    array_Append(point, points);
  }
  return Status::Ok;
}

Status ReadTriples(InputFile &file, int count, IndexedFaces &faces) {
  QX_TRY(archive_CheckCount(count, kTripleBytes, file));
  for (std::int32_t a, b, c; count > 0; --count) {
    QX_TRY(archive_ReadAll(file, a, b, c));
    faces.Add(a, b, c);
  }
  return Status::Ok;
}

Status ReadBlock(const std::string &path, InputFile &file, Geom &geom) {
  BlockCounts counts;
  ElemArray<Vec3> points;
  IndexedFaces faces;
  QX_TRY(ReadBlockHeader(file, counts));
  QX_TRY(ReadVertices(file, counts.vertices, points));
  QX_TRY(ReadTriples(file, counts.triangles, faces));
  // Widened first, since 12 bytes times 200 million extras, 2.4 billion, would overflow an int.
  QX_TRY(archive_Skip(std::int64_t{kExtraBytes} * counts.extras, file));
  return partfile_AddMesh(path, points, std::move(faces), geom);
}

// Stops when fewer than 36 bytes remain, too few for a block header: 20 left over mark the
// geometry as cut short, 0 do not. A block that breaks off after its header fails the whole file
// instead.
Status ReadBlocks(const std::string &path, InputFile &file, Geom &geom) {
  std::int32_t unused;
  QX_TRY(ReadHeader(file, unused));
  QX_TRY(archive_Skip(kMoreBytesOfFX, file));
  while (file.Remaining() >= kBlockHeaderBytes) QX_TRY(ReadBlock(path, file, geom));
  if (!file.AtEnd()) partfile_MarkCutShort(geom);
  return Status::Ok;
}

Status ReadFXFile(const std::string &path, Owned<Geom> &geom) {
  InputFile file;
  Owned<Geom> made;
  QX_TRY(file.Open(path));
  QX_TRY(KVBInterface_ReadFX(path, file, made));
  if (!made) return Status::BadArgument;
  geom = std::move(made);
  return Status::Ok;
}

}  // namespace

Status KVBInterface_ReadFile(const std::string &path, std::string_view extension, Owned<Geom> &geom) {
  if (path.empty()) return Status::BadArgument;
  if (extension == "fx" || extension == "FX") return ReadFXFile(path, geom);
  if (extension != "ff" && extension != "FF") return Status::BadArgument;
  return partfile_Read(path, KVBInterface_ReadFF, geom_Create(true, GeomSource::PartnerFF), geom);
}

Status KVBInterface_ReadFF(const std::string &path, InputFile &file, Owned<Mesh> &mesh) {
  return ShortIsBad(ReadLooseTriangles(path, file, mesh));
}

// Builds a geometry of its own, so a failure leaves the caller's as it was. Without meshes it sets
// null and still succeeds, which ReadFXFile turns into BadArgument.
Status KVBInterface_ReadFX(const std::string &path, InputFile &file, Owned<Geom> &geom) {
  Owned<Geom> made = geom_Create(true, GeomSource::PartnerFX);
  QX_TRY(ShortIsBad(ReadBlocks(path, file, *made)));
  geom = geom_CountMeshes(*made) > 0 ? std::move(made) : nullptr;
  return Status::Ok;
}
