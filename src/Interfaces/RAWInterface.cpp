#include "Interfaces/RAWInterface.h"

#include <cmath>

#include "Interfaces/partfile.h"
#include "Interfaces/words.h"
#include "cfiles/base/text/MStr.h"
#include "cfiles/base/text/text.h"

namespace {

constexpr int kWordsPerTriangle = 9;

// Whether the line has nine words, most of which are numbers. The other words are damaged; a title may have nine words
// too.
bool IsTriangle(std::string_view line) {
  int words = 0, numbers = 0;
  for (std::string_view word = MStr_TakeWord(line); !word.empty(); word = MStr_TakeWord(line)) {
    ++words;
    numbers += std::isfinite(ParseCoordinate(word));
  }
  return words == kWordsPerTriangle && 2 * numbers > words;
}

bool NextTriangleLine(Lines &lines, std::string_view &line) {
  while (lines.Next(line)) {
    if (IsTriangle(line)) return true;
  }
  return false;
}

Triangle ParseTriangle(std::string_view line) {
  Triangle corners;
  for (Vec3 &corner : corners) {
    for (int axis = 0; axis < 3; ++axis) corner[axis] = ParseCoordinate(MStr_TakeWord(line));
  }
  return corners;
}

// Guesses the number of triangles by the length of the first. The file stays where it stands.
Status RAWInterface_EstimateLines(InputFile &file, int &count) {
  const std::int64_t start = file.Position(), bytes = file.Remaining();
  Lines lines(file);
  std::string_view line;
  const std::int64_t estimate = NextTriangleLine(lines, line) ? bytes / std::ssize(line) : 0;
  count = static_cast<int>(std::min<std::int64_t>(estimate, INT_MAX));
  return file.Seek(start);
}

}  // namespace

Status RAWInterface_ReadFile(const std::string &path, Owned<Geom> &geom) {
  const Status status = partfile_Read(path, RAWInterface_ReadMesh, geom_Create(false, GeomSource::Raw), geom);
  return status == Status::CannotOpenFile ? Status::NullReference : status;
}

Status RAWInterface_ReadMesh(const std::string &path, InputFile &file, Owned<Mesh> &mesh) {
  int estimate;
  QX_TRY(RAWInterface_EstimateLines(file, estimate));
  FaceSet faces(estimate);
  Lines lines(file);
  for (std::string_view line; NextTriangleLine(lines, line);) MESHFaceSet_AddCorners(ParseTriangle(line), faces);
  QX_TRY(lines.status());
  faces.cutShort |= lines.EndsAbruptly();
  return MESHFaceSet_CreateMesh(text_Utf8ToCp1252(path), std::move(faces), mesh);
}
