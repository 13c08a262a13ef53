#include "Interfaces/STLInterface.h"

#include <algorithm>

#include "Interfaces/partfile.h"
#include "Interfaces/words.h"
#include "cfiles/base/files/archive.h"
#include "cfiles/base/text/MStr.h"
#include "cfiles/base/text/text.h"
#include "cfiles/mesh/meshstl.h"

namespace {

// The binary form.

constexpr int kHeaderBytes = 80, kRecordBytes = 50;

// The start of a record; two bytes of attributes follow.
struct BinaryFacet {
  float normal[3], corners[3][3];
};
static_assert(sizeof(BinaryFacet) == kRecordBytes - sizeof(std::uint16_t));

// Fails unless there are triangles and the file can hold them.
Status ReadBinaryHeader(InputFile &file, int &count) {
  const bool sound = archive_Skip(kHeaderBytes, file) == Status::Ok &&
                     archive_ReadCount(count, kRecordBytes, file) == Status::Ok && count > 0;
  return sound ? Status::Ok : Status::BadArgument;
}

// Reads a triangle. One that is all zeros is noted as unreadable: a copy that failed leaves zeros where the triangles
// were.
Status ReadBinaryFacet(InputFile &file, FaceSet &faces) {
  BinaryFacet facet;
  std::uint16_t attributes;
  QX_TRY(file.Read(&facet, sizeof facet));
  QX_TRY(archive_Read(attributes, file));
  Triangle corners;
  for (int i = 0; i < 3; ++i) corners[i] = {facet.corners[i][0], facet.corners[i][1], facet.corners[i][2]};
  const bool isBlank = std::ranges::all_of(facet.normal, [](float value) { return value == 0; }) &&
                       std::ranges::all_of(corners, [](const Vec3 &corner) { return corner == Vec3{}; });
  if (isBlank) {
    MESHFaceSet_NoteUnreadable(faces);
  } else {
    MESHFaceSet_AddCorners(corners, faces);
  }
  return Status::Ok;
}

Status ReadBinaryFacets(InputFile &file, int count, FaceSet &faces) {
  for (; count > 0; --count) QX_TRY(ReadBinaryFacet(file, faces));
  return Status::Ok;
}

// Notes when other bytes follow the triangles. They may be anything, also triangles that the count forgot; but zeros
// only fill a file up.
Status NoteOtherBytes(InputFile &file, FaceSet &faces) {
  const std::int64_t records = file.Remaining() / kRecordBytes;
  char byte = 0;
  while (byte == 0 && !file.AtEnd()) QX_TRY(file.Read(&byte, 1));
  if (byte == 0) return Status::Ok;
  faces.leftOut += static_cast<int>(std::min<std::int64_t>(records, INT_MAX / 2));
  faces.cutShort = true;
  return Status::Ok;
}

// Reads the bodies behind the first one in a file of ours, which has a body for each mesh.
Status ReadFurtherBodies(InputFile &file, FaceSet &faces) {
  while (file.Remaining() >= kRecordBytes) {
    const std::int64_t start = file.Position();
    std::string title;
    QX_TRY(archive_ReadText(title, static_cast<int>(std::min<std::int64_t>(file.Remaining(), kHeaderBytes)), file));
    if (title != kStlBinaryTitle) {
      QX_TRY(file.Seek(start));
      return NoteOtherBytes(file, faces);
    }
    int count;
    if (archive_ReadCount(count, kRecordBytes, file) != Status::Ok) return Status::BadArgument;
    QX_TRY(ReadBinaryFacets(file, count, faces));
  }
  return Status::Ok;
}

// The text form.

struct Keyword {
  std::string_view lower, upper;
  bool operator==(std::string_view word) const { return word == lower || word == upper; }
};
constexpr Keyword kSolid{"solid", "SOLID"}, kEndSolid{"endsolid", "ENDSOLID"}, kFacet{"facet", "FACET"},
    kEndFacet{"endfacet", "ENDFACET"}, kVertex{"vertex", "VERTEX"}, kEndLoop{"endloop", "ENDLOOP"};

// Not finite when the file ends within it.
Vec3 ReadCorner(FileWords &words) {
  Vec3 corner;
  for (int axis = 0; axis < 3; ++axis) {
    const std::string_view word = words.Next();
    corner[axis] = word.empty() || words.EndsAbruptly() ? kNotANumber : ParseCoordinate(word);
  }
  return corner;
}

// The corners of one facet, as a fan about the first.
struct Loop {
  Vec3 first, previous;
  int count = 0;

  void Add(const Vec3 &corner, FaceSet &faces) {
    if (count >= 2) MESHFaceSet_AddCorners({first, previous, corner}, faces);
    (count++ == 0 ? first : previous) = corner;
  }
  void End(FaceSet &faces) {
    if (count == 1 || count == 2) MESHFaceSet_NoteUnreadable(faces);
    count = 0;
  }
};

// Whether zeros stand in front of other text, as a copy that failed leaves them. Behind the last text they only fill a
// file up.
bool HasZerosWithin(std::string_view line) {
  const std::size_t zero = line.find('\0');
  return zero != line.npos && line.find_first_not_of('\0', zero) != line.npos;
}

Status ReadFacets(InputFile &file, FaceSet &faces) {
  FileWords words(file, [&](std::string_view line) {
    faces.cutShort |= HasZerosWithin(line);
    return line;
  });
  Loop loop;
  bool isOpen = false;  // a solid without its end
  for (std::string_view word = words.Next(); !word.empty(); word = words.Next()) {
    if (word == kFacet || word == kSolid || word == kEndSolid) isOpen = word != kEndSolid;
    if (word == kVertex) {
      loop.Add(ReadCorner(words), faces);
    } else if (word == kFacet || word == kEndLoop) {
      loop.End(faces);
    } else if (word == kSolid || word == kEndSolid) {
      words.SkipRestOfLine();
    }
  }
  loop.End(faces);
  faces.cutShort |= isOpen;
  return words.status();
}

// The bytes up to the end of the first facet, to guess the number of triangles by. The file stays where it stands.
Status STLInterface_EstimateFacetSize(InputFile &file, std::int64_t &bytes) {
  constexpr std::int64_t kShortestFacet = 55;
  const std::int64_t start = file.Position();
  FileWords words(file);
  for (std::string_view word = words.Next(); !word.empty() && word != kEndFacet;) word = words.Next();
  bytes = std::max(file.Position() - start, kShortestFacet);
  return file.Seek(start);
}

// Telling the two apart.

constexpr std::int64_t kProbeBytes = 4096, kShortFileBytes = 256;

bool HasWord(std::string_view text, const Keyword &keyword) {
  while (!text.empty()) {
    if (MStr_TakeWord(text) == keyword) return true;
  }
  return false;
}

StlFormat FormatByContent(std::string_view start) {
  if (start.find('\0') != start.npos) return StlFormat::Binary;
  if (HasWord(start, kFacet)) return StlFormat::Ascii;
  return std::ssize(start) < kShortFileBytes ? StlFormat::Binary : StlFormat::Neither;
}

Status ReadGeom(const std::string &path, GeomSource source, MeshReading read, Owned<Geom> &geom) {
  QX_TRY(partfile_Read(path, read, geom_Create(false, source), geom));
  geom->name = text_Utf8ToCp1252(path.substr(bs_DirPartLength(path)));
  return Status::Ok;
}

}  // namespace

Status STLInterface_DetectFormat(const std::string &path, StlFormat &format) {
  InputFile file;
  QX_TRY(file.Open(path));
  std::string start(std::min(file.Size(), kProbeBytes), '\0');
  QX_TRY(file.Read(start.data(), start.size()));
  QX_TRY(file.Seek(0));
  int count;
  format = ReadBinaryHeader(file, count) == Status::Ok ? StlFormat::Binary : FormatByContent(start);
  return Status::Ok;
}

Status STLInterface_ReadAscii(const std::string &path, Owned<Geom> &geom) {
  return ReadGeom(path, GeomSource::AsciiStl, STLInterface_ReadAsciiMesh, geom);
}

Status STLInterface_ReadBinary(const std::string &path, Owned<Geom> &geom) {
  return ReadGeom(path, GeomSource::BinaryStl, STLInterface_ReadBinaryMesh, geom);
}

Status STLInterface_Read(const std::string &path, Owned<Geom> &geom) {
  StlFormat format;
  QX_TRY(STLInterface_DetectFormat(path, format));
  if (format == StlFormat::Neither) return Status::BadFileFormat;
  return format == StlFormat::Ascii ? STLInterface_ReadAscii(path, geom) : STLInterface_ReadBinary(path, geom);
}

Status STLInterface_ReadAsciiMesh(const std::string &path, InputFile &file, Owned<Mesh> &mesh) {
  std::int64_t facetBytes;
  QX_TRY(STLInterface_EstimateFacetSize(file, facetBytes));
  FaceSet faces(static_cast<int>(std::min<std::int64_t>(file.Remaining() / facetBytes, INT_MAX)));
  QX_TRY(ReadFacets(file, faces));
  return MESHFaceSet_CreateMesh(text_Utf8ToCp1252(path), std::move(faces), mesh);
}

Status STLInterface_ReadBinaryMesh(const std::string &path, InputFile &file, Owned<Mesh> &mesh) {
  int count;
  QX_TRY(ReadBinaryHeader(file, count));
  FaceSet faces(count);
  QX_TRY(ReadBinaryFacets(file, count, faces));
  QX_TRY(ReadFurtherBodies(file, faces));
  return MESHFaceSet_CreateMesh(text_Utf8ToCp1252(path), std::move(faces), mesh);
}
