/*
 * Lowers a tool onto a part at the points of a raster and saves what it touches, as lines of text
 * or as a shaded picture. DropTool takes its words in order, builds the projection and picks one
 * of two writers, which share a signature so that one conditional can choose between them. Both
 * writers go through DropAll, which walks the raster row by row with a single line projector and
 * hands the touching positions to a callback.
 */
#include "cfiles/base/files/OutputFile.h"
#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/text/text.h"
#include "cfiles/contact/projection/projline.h"
#include "lab/Image.h"
#include "lab/mesh.h"

namespace {

constexpr double kMaxDrops = 1e8;
constexpr double kToleranceShare = 0.001;  // of the tool's radius; single drops are exact whatever it is
constexpr int kDecimals = 9;

// Points at every step over a box, from its lowest corner.
struct Raster {
  Vec3 origin;
  double step;
  int columns, rows;

  Vec3 At(int column, int row) const { return {origin.x + column * step, origin.y + row * step, 0}; }
};

Raster RasterOver(const BoundingBox &box, double step) {
  // The tolerance keeps rounding from costing the last point when the length is a whole number of
  // steps, and the 1 counts the point at the start. A length of 100 at step 10 gives 11 points.
  const auto count = [&](double length) { return std::floor(length / step + kPointTolerance) + 1; };
  const double columns = count(bbox_Size(box).x), rows = count(bbox_Size(box).y);
  // The counts are still doubles here, so a huge one is refused before the casts to int, which
  // can't hold it. Written as a negation, the test also refuses NaN.
  if (!(columns * rows <= kMaxDrops)) lab_Fail("STEP is too small for this part");
  return {box.min, step, static_cast<int>(columns), static_cast<int>(rows)};
}

// Calls `visit(column, row, position)` where the tool touches the part.
template <class Visit>
void DropAll(Projection &projection, const Raster &raster, Visit &&visit) {
  Owned<LineProjector> projector;
  lab_Check(proj_CreateLineProjector(projection, {}, {}, projector), "projector");
  for (int row = 0; row < raster.rows; ++row) {
    // The projector works on one row at a time: the line is set, then prepared, and only then
    // asked for positions along it.
    proj_SetLine(raster.At(0, row), raster.At(raster.columns - 1, row), *projector);
    lab_Check(proj_PrepareLine(*projector), "projector");
    for (int column = 0; column < raster.columns; ++column) {
      const ToolPosition position = proj_PositionAt(*projector, raster.At(column, row));
      // Points without contact are skipped, so a visitor may miss columns or whole rows.
      if (position.valid) visit(column, row, position);
    }
  }
}

// Adding 0 takes the sign off a zero.
std::string LineOf(const ToolPosition &position) {
  std::string line;
  for (const Vec3 &v : {position.tip, position.contact, position.normal}) {
    for (const double number : {v.x, v.y, v.z})
      text_AppendFixed(line += ' ', bs_RoundToDecimals(number, kDecimals) + 0.0, kDecimals);
  }
  // Every number was added with a space before it; this drops the first one.
  return line.substr(1);
}

Status WriteText(Projection &projection, const Raster &raster, const std::string &path) {
  OutputFile file;
  QX_TRY(file.Open(path));
  DropAll(projection, raster, [&](int, int, const ToolPosition &position) { file.WriteLine(LineOf(position)); });
  return file.Commit();
}

// A pixel for each drop; white where nothing is touched.
Status WritePicture(Projection &projection, const Raster &raster, const std::string &path) {
  const BoundingBox &box = projection.geom->box;
  Image image(raster.columns, raster.rows, {255, 255, 255});
  struct Drop {
    // Row 0 looks back at row -1, so the start value has to be lower still, or an untouched column
    // would pass for a neighbour.
    int row = -2;
    double height = 0;
  };
  // Place 0 is the left neighbour of column 0. It is never written, so it counts as untouched.
  std::vector<Drop> latest(raster.columns + 1);  // of each column, one place on
  DropAll(projection, raster, [&](int column, int row, const ToolPosition &position) {
    const double height = position.tip.z;
    const auto riseFrom = [&](const Drop &other, int itsRow) {
      return other.row == itsRow ? height - other.height : 0;
    };
    // At this moment latest[column] holds the left neighbour in this row and latest[column + 1]
    // still holds this column in the row before. That is why the new height is stored last. A rise
    // of 1 from the left at step 1 gives (-1, 0, 1); a missing neighbour counts as level.
    const Vec3 normal{-riseFrom(latest[column], row), -riseFrom(latest[column + 1], row - 1), raster.step};
    // The lower bound keeps a flat part, whose box has no height, from a division by zero.
    const double share = (height - box.min.z) / std::max(bbox_Size(box).z, kPointTolerance);
    // Raster row 0 has the lowest y and goes to the last row of the image.
    image.At(column, raster.rows - 1 - row) = ReliefColour(share, UnitOrZero(normal));
    latest[column + 1] = {row, height};
  });
  return image.Save(path);
}

void DropTool(LabArguments &arguments) {
  const Owned<Geom> part = lab_ReadPart(arguments.Word("PART"));
  const Owned<MillToolRecord> tool = lab_TakeMillTool(arguments, *part);
  const Raster raster = RasterOver(part->box, arguments.PositiveNumber("STEP"));
  const std::string out = arguments.Word("OUT");
  arguments.End();
  const double tolerance = kToleranceShare * MTOOL_LargestRadius(*tool);
  Owned<Projection> projection;
  lab_Check(proj_CreateOrUpdate(ProjectionMode::Grid, {tolerance, tolerance}, *tool, *part, projection), "projection");
  lab_Check((out.ends_with(".png") ? WritePicture : WriteText)(*projection, raster, out), out);
}

const LabVerb kVerb{"drop", "PART.stl TOOL STEP OUT",
                    "lowers the tool at every STEP: tip, contact and normal as text, or the heights as OUT.png",
                    DropTool};

}  // namespace
