/*
 * Turns a stream of tagged binary records into a list of boundaries, each a trace of points. The
 * header settles the byte order once, and the numbers read after it follow that. Records are then
 * taken one at a time: a begin record opens a trace, lines and arcs append to it, and another type
 * closes and stores it. The list is built aside and handed over at the end, so an error leaves the
 * caller's list untouched.
 */
#include "KVBBatchJob/aims_fsls_io.h"

#include <array>

#include "cfiles/base/files/archive.h"
#include "cfiles/base/geometry/bs.h"
#include "cfiles/curves/cvArcStroke.h"
#include "cfiles/trace/TraceMake.h"
#include "cfiles/trace/chains/TraceClosure.h"

namespace {

enum RecordType : std::int32_t { kEndMark = -2, kBegin = 0, kLine = 2, kArc = 3 };
constexpr int kHeaderBytesAfterMark = 24, kTailBytes = 8;

// A record does not tell its length, so the reader stays in step only if this count is right: a
// wrong one shifts the records that follow. A type not listed counts as having no doubles. 12 is
// the most that the four triples of a Record can hold.
int DoublesOf(std::int32_t type) {
  switch (type) {
    case 14: return 1;
    case 12:
    case 13: return 2;
    case 4: return 3;
    case kLine: return 6;
    case kArc:
    case 7:
    case 8:
    case 9:
    case 17:
    case 18:
    case 19: return 12;
    default: return 0;
  }
}

struct Record {
  std::int32_t type = 0;
  std::array<Vec3, 4> triples;
};

struct PathFile {
  InputFile &file;
  bool swapped = false;

  template <class T>
  Status Read(T &value) {
    std::array<char, sizeof(T)> bytes;
    QX_TRY(file.Read(bytes.data(), bytes.size()));
    if (swapped) std::ranges::reverse(bytes);
    value = std::bit_cast<T>(bytes);
    return Status::Ok;
  }

  Status ReadHeader() {
    // 1 written in the other byte order reads as 1 << 24 = 16777216. The mark is read while
    // swapped is still false, so the two values tell the orders apart.
    constexpr std::int32_t kMark = 1, kSwappedMark = 1 << 24;
    std::int32_t mark = 0;
    QX_TRY(Read(mark));
    if (mark != kMark && mark != kSwappedMark) return Status::BadFileFormat;
    swapped = mark == kSwappedMark;
    return archive_Skip(kHeaderBytesAfterMark, file);
  }

  // EndOfData or ReadFailed when there is none.
  Status ReadRecord(Record &record) {
    QX_TRY(archive_Skip(sizeof(std::int32_t), file));
    QX_TRY(Read(record.type));
    if (record.type == kEndMark) return Status::EndOfData;
    // Double i goes to coordinate i % 3 of triple i / 3: i = 7 is the y of the third triple, an
    // arc's centre.
    for (int i = 0; i < DoublesOf(record.type); ++i) QX_TRY(Read(record.triples[i / 3][i % 3]));
    return archive_Skip(kTailBytes, file);
  }
};

// Counter-clockwise about its axis, once round when its ends are one; without an axis the shorter way.
Status BuildArc(const Record &record, Arc &arc, CoordFrame &frame) {
  const auto &[start, end, centre, axis] = record.triples;
  if (bs_IsZeroVector(axis)) return cvArc_FromCentreStartEnd3D(false, centre, start, end, arc, frame);
  // radial is the part of start - centre at right angles to the axis, so the centre slides along
  // the axis into the plane of the start. With centre (0,0,0), axis (0,0,2) and start (3,0,5),
  // radial is (3,0,0), the origin (0,0,5) and the radius 3.
  const Vec3 z = UnitOrZero(axis), radial = start - centre - z * Dot(start - centre, z);
  frame.origin = start - radial;
  QX_TRY(bs_FrameFromXZ(radial, z, frame.axes));
  // The angle is measured from the start, so equal ends would give about 0 and not a full turn.
  const bool isCircle = bs_PointsEqualTol(start, end, kPointTolerance);
  arc = {.endAngle = isCircle ? kTwoPi : cvArc_AngleOf(ToLocal(frame, end), {}), .radius = Length(radial)};
  return Status::Ok;
}

// Where one element starts at the end of the one before, the joint is stored once.
void AppendIfNew(const Vec3 &point, Trace &boundary) {
  if (boundary.empty() || Distance(point, trace_LastPosition(boundary)) > kZeroTolerance)
    trace_AppendPoint(boundary, point);
}

Status AppendArc(const Record &record, double tolerance, Trace &boundary) {
  constexpr double kLargestRadius = 1e9, kFinestShare = 1e-8;
  Arc arc;
  CoordFrame frame;
  // The comparison is negated so that a radius that is NaN is refused too.
  if (BuildArc(record, arc, frame) != Status::Ok || !(arc.radius < kLargestRadius)) return Status::Degenerate;
  ElemArray<Vec3> points;
  // The tolerance is at least 1e-8 of the radius, which limits how finely a huge arc is stroked: a
  // radius of 1e6 raises 0.001 to 0.01.
  cvArc_StrokeArcToWorld(std::max(tolerance, arc.radius * kFinestShare), arc, frame, points);
  // Both ends come from the record and not from the stroke, so rounding in the stroke can't open a
  // gap to the neighbouring elements.
  AppendIfNew(record.triples[0], boundary);
  for (int i = 1; i + 1 < points.size(); ++i) AppendIfNew(points[i], boundary);
  AppendIfNew(record.triples[1], boundary);
  return Status::Ok;
}

Status AppendElement(const Record &record, double tolerance, Trace &boundary) {
  if (!std::ranges::all_of(record.triples, IsFinite)) return Status::BadFileFormat;
  if (record.type == kArc) return AppendArc(record, tolerance, boundary);
  AppendIfNew(record.triples[0], boundary);
  trace_AppendPoint(boundary, record.triples[1]);
  return Status::Ok;
}

}  // namespace

Status aims_fsls_io_ReadBoundaries(InputFile &file, double arcTolerance, TraceList &boundaries) {
  PathFile path{file};
  QX_TRY(path.ReadHeader());
  TraceList read;
  Owned<Trace> open;
  // A failed read ends the loop as the end mark does, so a file that is cut off still gives the
  // boundaries ended before. The record is emptied each time, or a line would keep the third and
  // fourth triple of an earlier arc.
  for (Record record; path.ReadRecord(record = {}) == Status::Ok;) {
    if (record.type == kBegin) {
      open = ring_Create<TracePoint>();
    } else if (record.type == kLine || record.type == kArc) {
      if (open) QX_TRY(AppendElement(record, arcTolerance, *open));
    } else if (open && !open->empty()) {
      trace_SnapClose(kPointTolerance, *open);
      trace_AppendToList(std::move(open), read);
    }
  }
  // A trace that is still open here was never ended and is dropped, which is an error only if no
  // other was stored. A file that begins no boundary gives Ok and an empty list.
  if (read.empty() && open && !open->empty()) return Status::NoValidData;
  boundaries = std::move(read);
  return Status::Ok;
}
