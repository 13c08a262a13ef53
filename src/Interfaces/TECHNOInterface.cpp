#include "Interfaces/TECHNOInterface.h"

#include "Interfaces/partfile.h"
#include "Interfaces/words.h"
#include "cfiles/base/text/MStr.h"
#include "cfiles/base/text/text.h"

namespace {

struct ScanGrid {
  double stepY, stepX;
  int rows, columns;
};

// Reads a number, or a scanner's mark for a gap. Any other word is an error: it would shift every later height to the
// wrong node.
Status ReadNumber(FileWords &words, double &number) {
  const std::string_view word = words.Next();
  QX_TRY(words.status());
  if (word.empty()) return Status::EndOfData;
  const std::optional<double> parsed = text_ParseDouble(word);
  if (!parsed && !MStr_EqualNoCase(word.substr(word.starts_with('-')), "nan")) return Status::BadFileFormat;
  number = parsed.value_or(kNotANumber);
  return Status::Ok;
}

Status ReadHeader(FileWords &words, std::int64_t fileBytes, ScanGrid &grid) {
  constexpr int kShortestHeight = 2;        // a digit and a blank
  constexpr int kMostNodes = INT_MAX / 12;  // each brings two triangles, and they twelve ends of edges
  double unused, stepY, stepX, rows, columns;
  for (double *number : {&unused, &unused, &stepY, &stepX, &rows, &columns}) QX_TRY(ReadNumber(words, *number));
  if (!(rows >= 2 && columns >= 2)) return Status::BadArgument;
  const double nodes = std::trunc(rows) * std::trunc(columns);
  if (nodes * kShortestHeight > static_cast<double>(fileBytes)) return Status::EndOfData;
  if (nodes > kMostNodes) throw std::bad_alloc();
  grid = {stepY, stepX, static_cast<int>(rows), static_cast<int>(columns)};
  return Status::Ok;
}

Status ReadNodes(FileWords &words, const ScanGrid &grid, ElemArray<Vec3> &nodes) {
  array_Reserve(nodes, grid.rows * grid.columns);
  Vec3 node;
  for (int row = 0; row < grid.rows; ++row, node.y += grid.stepY) {
    node.x = 0;
    for (int column = 0; column < grid.columns; ++column, node.x += grid.stepX) {
      QX_TRY(ReadNumber(words, node.z));
      array_Append(node, nodes);
    }
  }
  return Status::Ok;
}

// Two triangles for each cell of the grid. A cell is split from its next column to its next row, and faces up when both
// steps are positive.
IndexedFaces CellsOf(const ScanGrid &grid) {
  IndexedFaces faces;
  array_Reserve(faces.triples, 6 * (grid.rows - 1) * (grid.columns - 1));
  for (int row = 0; row + 1 < grid.rows; ++row) {
    for (int column = 0; column + 1 < grid.columns; ++column) {
      const int here = row * grid.columns + column, above = here + grid.columns;
      faces.Add(above, here, here + 1);
      faces.Add(here + 1, above + 1, above);
    }
  }
  return faces;
}

}  // namespace

Status TECHNOInterface_ReadFile(const std::string &path, Owned<Geom> &geom) {
  if (path.empty()) return Status::BadArgument;
  return partfile_Read(path, TECHNOInterface_ReadGrid, geom_Create(true, GeomSource::Scanner), geom);
}

Status TECHNOInterface_ReadGrid(const std::string &path, InputFile &file, Owned<Mesh> &mesh) {
  FileWords words(file);
  ScanGrid grid;
  ElemArray<Vec3> nodes;
  Owned<Mesh> made;
  QX_TRY(ReadHeader(words, file.Remaining(), grid));
  QX_TRY(ReadNodes(words, grid, nodes));
  QX_TRY(partfile_CreateMesh(path, nodes, CellsOf(grid), made));
  if (!made) return Status::BadArgument;
  made->cutShort = words.EndsAbruptly();
  mesh = std::move(made);
  return Status::Ok;
}
