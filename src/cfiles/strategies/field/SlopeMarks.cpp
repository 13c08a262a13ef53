/*
 * Marks the cells near which a slope reaches a limit, and cuts polylines down to their stretches
 * in such cells. For marking, lines along both axes are projected onto the part, and each measure
 * is applied to the same contacts. For splitting, stretches are kept as lengths along a piece,
 * bridged over short gaps and over the seam of a closed piece, and only then turned into
 * polylines. Lengths are measured in space, but cells are looked up in XY.
 */
#include "cfiles/strategies/field/SlopeMarks.h"

#include "cfiles/base/geometry/bs.h"
#include "cfiles/passes/PassCodes.h"
#include "cfiles/strategies/laying/Drops.h"
#include "cfiles/trace/TraceElement.h"
#include "cfiles/trace/TraceMake.h"
#include "cfiles/trace/TraceMeasure.h"

namespace {

// Marking.

// Marks the cells around a line that runs along an axis.
void MarkAround(const Vec3 &a, const Vec3 &b, SlopeMarks &marks) {
  // Gives the cells whose middle is at most a step away from the line on this axis. With a step of
  // 1, a line at 2.3 gives cells 2 to 3, and one at 2 gives 1 to 3.
  const auto range = [&](int axis, int count) {
    const auto [low, high] = std::minmax({a[axis] - marks.origin[axis], b[axis] - marks.origin[axis]});
    return std::pair(std::max(int(std::ceil(low / marks.step - 1 - kPointTolerance)), 0),
                     std::min(int(std::floor(high / marks.step + 1 + kPointTolerance)), count - 1));
  };
  const auto [firstColumn, lastColumn] = range(0, marks.columns);
  const auto [firstRow, lastRow] = range(1, marks.rows);
  for (int i = firstColumn; i <= lastColumn; ++i) {
    for (int j = firstRow; j <= lastRow; ++j) marks.cells[std::size_t(i) * marks.rows + j] = true;
  }
}

// Marks where the measure reaches the limit. It is taken to change evenly between two positions.
void MarkAlong(const std::vector<ToolPosition> &positions, const SlopeMeasure &measure, double limit,
               SlopeMarks &marks) {
  double before = 0;
  for (std::size_t i = 0; i < positions.size(); ++i) {
    if (!positions[i].valid) continue;
    const double after = measure(positions[i].normal), start = std::exchange(before, after);
    // A line needs two valid neighbours. After a gap `before` is out of date, but the test of the
    // position before keeps it from being used.
    if (i == 0 || !positions[i - 1].valid || std::max(start, after) < limit) continue;
    const Vec3 &a = positions[i - 1].query, &b = positions[i].query;
    // Called only when one end is below the limit and the other is not, so the divisor can't be 0.
    // From 20 to 40 degrees with a limit of 30, it gives the middle.
    const auto crossing = [&] { return Lerp(a, b, (limit - start) / (after - start)); };
    MarkAround(start >= limit ? a : crossing(), after >= limit ? b : crossing(), marks);
  }
}

// Splitting.

// A part of a piece, from one length along it to another.
struct Stretch {
  double from, to;
};

std::vector<Stretch> MarkedStretches(const SlopeMarks &marks, double gap, const Trace &piece) {
  std::vector<Stretch> stretches;
  double way = 0;
  for (const TraceElement &line : trace_Elements(piece)) {
    const double length = Distance(line.Start(), line.End());
    // Pieces of at most half a step in XY, each judged by its middle. An upright line has no
    // length in XY and still gets one.
    const int count = std::max(int(std::ceil(DistanceXY(line.Start(), line.End()) / (marks.step / 2))), 1);
    for (int i = 0; i < count; ++i) {
      if (!marks.Has(Lerp(line.Start(), line.End(), (i + 0.5) / count))) continue;
      const Stretch next{way + length * i / count, way + length * (i + 1) / count};
      if (stretches.empty() || next.from - stretches.back().to >= gap) stretches.push_back(next);
      stretches.back().to = next.to;
    }
    way += length;
  }
  return stretches;
}

// A stretch that ends beyond the length of a closed piece goes on round it.
Owned<Trace> Extract(const Stretch &stretch, const Trace &piece) {
  Owned<Trace> part = ring_Create<TracePoint>();
  double way = 0;
  // The second lap serves stretches that run past the seam; for others it adds nothing, as it
  // starts at or beyond their end.
  for (int lap = 0; lap < (trace_IsClosed(piece) ? 2 : 1); ++lap) {
    for (const TraceElement &line : trace_Elements(piece)) {
      const double start = std::exchange(way, way + Distance(line.Start(), line.End()));
      // This also passes over lines without length, for which `at` would divide by 0.
      if (way <= std::max(start, stretch.from) || start >= stretch.to - kPointTolerance) continue;
      const auto at = [&](double length) { return Lerp(line.Start(), line.End(), (length - start) / (way - start)); };
      if (part->empty()) trace_AppendPoint(*part, at(std::max(stretch.from, start)));
      trace_AppendPoint(*part, stretch.to < way - kPointTolerance ? at(stretch.to) : line.End());
    }
  }
  return part;
}

// Joins the last stretch to the first if the gap over the seam is short. On a length of 100,
// stretches 5 to 20 and 80 to 95 leave a gap of 10 and become 80 to 120. A single stretch becomes
// the whole loop.
void BridgeSeam(double gap, double length, std::vector<Stretch> &stretches) {
  if (stretches.empty() || stretches.front().from + length - stretches.back().to >= gap) return;
  if (stretches.size() == 1) {
    stretches.front() = {0, length};
  } else {
    stretches.back().to = length + stretches.front().to;
    stretches.erase(stretches.begin());
  }
}

}  // namespace

bool SlopeMarks::Has(const Vec3 &place) const {
  // Kept as doubles until they are known to be in range, since a place far off might not fit an
  // integer.
  const double i = std::round((place.x - origin.x) / step), j = std::round((place.y - origin.y) / step);
  return i >= 0 && i < columns && j >= 0 && j < rows && cells[std::size_t(i) * rows + std::size_t(j)];
}

Status path_MarkSlopes(PathRun &run, double step, const BoundingBox &box, std::span<const SlopeMeasure> measures,
                       double limit, std::vector<SlopeMarks> &marks) {
  if (!bbox_IsValid(box) || !(step > kZeroTolerance)) return Status::BadArgument;
  const Vec3 origin = InXY(box.min), size = bbox_Size(box);
  // Tested before the conversion to int, which could overflow.
  if (!((size.x / step + 2) * (size.y / step + 2) <= kMaxMapNodes)) return Status::OutOfMemory;
  // The last line lies beyond the far edge: a size of 10 with a step of 3 gives 5 lines, at 0, 3,
  // 6, 9 and 12.
  const int columns = int(size.x / step) + 2, rows = int(size.y / step) + 2;
  std::vector<SlopeMarks> made(measures.size(), {origin, step, columns, rows, FieldMask(std::size_t(columns) * rows)});
  std::vector<ToolPosition> positions;
  for (int line = 0; line < columns + rows; ++line) {
    QX_TRY(path_Poll(double(line) / (columns + rows), run));
    const bool isColumn = line < columns;
    const Vec3 start = origin + (isColumn ? kAxisX * line : kAxisY * (line - columns)) * step;
    QX_TRY(path_ProjectLine(start, start + (isColumn ? kAxisY * size.y : kAxisX * size.x), run.projector, positions));
    for (std::size_t i = 0; i < measures.size(); ++i) MarkAlong(positions, measures[i], limit, made[i]);
  }
  marks = std::move(made);
  return Status::Ok;
}

void path_SplitByMarks(const SlopeMarks &marks, double gap, TraceList &pieces) {
  TraceList parts;
  for (const TraceListNode &piece : pieces) {
    std::vector<Stretch> stretches = MarkedStretches(marks, gap, *piece.trace);
    // The seam comes before the test of length, or two short ends that make one long stretch would
    // both be dropped.
    if (trace_IsClosed(*piece.trace)) BridgeSeam(gap, trace_GetLength(*piece.trace), stretches);
    for (const Stretch &stretch : stretches) {
      if (stretch.to - stretch.from >= gap) bslist_Append(pass_Make(kPassCut, Extract(stretch, *piece.trace)), parts);
    }
  }
  pieces = std::move(parts);
}
