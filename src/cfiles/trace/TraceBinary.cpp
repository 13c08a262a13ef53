/*
 * Moves traces between memory and the part file: a count, then the points, with flags only from
 * the version that has them. Reading fills a new trace or list and hands it over after the last
 * point, so a failure half way leaves the caller's own as it was.
 */
#include "cfiles/trace/TraceBinary.h"

#include "cfiles/base/files/archive.h"
#include "cfiles/trace/chains/TraceClosure.h"

namespace {

constexpr double kFirstVersionWithFlags = 4;
constexpr double kRoundingGap = 1e-12;

// Unlike other counts of the part file, these may be negative, for none.
Status ReadCount(int &count, int minBytesEach, InputFile &file) {
  QX_TRY(archive_Read(count, file));
  // The check sees a negative count as 0; the caller still gets the negative one and returns
  // before its loop.
  return archive_CheckCount(std::max(count, 0), minBytesEach, file);
}

Status ReadPoint(double version, InputFile &file, TracePoint &point) {
  QX_TRY(archive_Read(point.position, file));
  if (version >= kFirstVersionWithFlags) QX_TRY(archive_Read(point.flags, file));
  // Negated so that a NaN, for which this comparison is false, becomes 0 as well; plus infinity
  // stays and fails below.
  if (!(point.position.z > -DBL_MAX)) point.position.z = 0;
  return IsFinite(point.position) ? Status::Ok : Status::ReadFailed;
}

}  // namespace

Status trace_WriteBinary(double version, OutputFile &file, const Trace &trace) {
  archive_WriteCount(ring_Count(trace), file);
  for (const TracePoint &point : trace) {
    archive_Write(point.position, file);
    if (version >= kFirstVersionWithFlags) archive_Write(point.flags, file);
  }
  return file.status();
}

Status trace_ReadBinary(double version, InputFile &file, Owned<Trace> &trace) {
  int count = 0;
  QX_TRY(ReadCount(count, sizeof(Vec3), file));
  if (count <= 0) return Status::Ok;
  Owned<Trace> read = ring_Create<TracePoint>();
  while (count-- > 0) QX_TRY(ReadPoint(version, file, ring_Append(*read, {})->data));
  trace = std::move(read);
  return Status::Ok;
}

Status trace_ReadBinaryList(double version, InputFile &file, TraceList &list) {
  int count = 0;
  QX_TRY(ReadCount(count, sizeof(std::int32_t), file));
  if (count <= 0) return Status::Ok;
  TraceList read;
  while (count-- > 0) {
    Owned<Trace> trace;
    QX_TRY(trace_ReadBinary(version, file, trace));
    if (trace) trace_SnapClose(kRoundingGap, *trace);
    bslist_Append(MakeOwned<TraceListNode>(), read)->trace = std::move(trace);
  }
  list = std::move(read);
  return Status::Ok;
}
