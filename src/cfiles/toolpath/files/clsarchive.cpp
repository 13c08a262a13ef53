/*
 * Stores a toolpath in binary form and reads it back. HeaderLayout and BodyLayout give the order
 * of the fields once, and run with a Writer or a Reader, whose members have the same names. The
 * header comes first, then the number of stored records, then for each its kind and the body that
 * belongs to that kind. What the form leaves out is either noted in the log or, for MOTION/START,
 * put back after reading.
 */
#include "cfiles/toolpath/files/clsarchive.h"

#include <algorithm>

#include "cfiles/base/files/archive.h"
#include "cfiles/base/host/appsup.h"
#include "cfiles/base/text/text.h"
#include "cfiles/toolpath/clsquery.h"

namespace {

constexpr int kNameBytes = kClsMaxName + 1, kToolNameBytes = kClsMaxToolName + 1, kWordBytes = kClsMaxKeyword + 1;
// The fields of these three lengths have no closing zero when they are full. A keyword's text is there twice: first its
// beginning, which doesn't count when it is read, then all of it.
constexpr int kUnitBytes = 8, kTextPreviewBytes = 32, kTextBytes = 97;

// Zero bytes fill a short text up to the width, and a longer one is cut there. The text is taken
// by value because it is resized.
void WriteFilled(std::string text, int width, OutputFile &file) {
  text.resize(width);
  file.Write(text);
}

// The two directions of one layout, which is thus given once.

struct Writer {
  OutputFile &file;

  // Gives Ok even when the disk is full: a failed write shows in file.status(), which
  // cls_WriteToolpath returns at its end. The Status is there so that the layouts can treat both
  // directions alike.
  template <class... T>
  Status Values(const T &...values) {
    archive_WriteAll(file, values...);
    return Status::Ok;
  }
  Status Flag(bool flag) { return Values(std::int32_t{flag}); }
  // Cut one short of the width, so that at least one zero closes the field. Filled() may use the
  // last byte too.
  Status Text(const std::string &text, int width) { return Filled(text.substr(0, width - 1), width); }
  Status Filled(const std::string &text, int width) {
    WriteFilled(text, width, file);
    return Status::Ok;
  }
};

struct Reader {
  InputFile &file;

  template <class... T>
  Status Values(T &...values) {
    return archive_ReadAll(file, values...);
  }
  Status Flag(bool &flag) { return archive_ReadFlag(flag, file); }
  // The last byte is dropped even if it holds a character, so the text that comes back is at most
  // width - 1 long, as Writer::Text leaves it.
  Status Text(std::string &text, int width) {
    QX_TRY(Filled(text, width));
    text = text.substr(0, width - 1);
    return Status::Ok;
  }
  Status Filled(std::string &text, int width) { return archive_ReadText(text, width, file); }
};

// Header is deduced as const for writing and as changeable for reading. The order and widths here
// are the stored form itself: a change would make toolpaths that are already stored unreadable.
template <class Direction, class Header>
Status HeaderLayout(Direction io, Header &header) {
  QX_TRY(io.Values(header.id, header.editedByHand));
  QX_TRY(io.Text(header.name, kNameBytes));
  QX_TRY(io.Values(header.msys));
  QX_TRY(io.Text(header.toolName, kToolNameBytes));
  return io.Values(header.toolRadius, header.cornerRadius, header.fluteLength, header.taperAngle, header.tipAngle);
}

// The record must have its kind before this is called, since the kind chooses the payload. When
// reading, cls_AddRecord sees to that.
template <class Direction, class Record>
Status BodyLayout(Direction io, Record &record) {
  switch (record.kind) {
    case ClsKind::Feedrate:
      QX_TRY(io.Values(record.feedrate().value));
      return io.Filled(record.feedrate().unit, kUnitBytes);
    case ClsKind::Goto: return io.Values(record.position());
    case ClsKind::Circle:
    case ClsKind::Hparms:
    case ClsKind::Sparms: {
      auto &circle = record.circle();
      return io.Values(circle.centre, circle.axis, circle.radius, circle.reserved);
    }
    case ClsKind::Paint: {
      auto &paint = record.paint();
      QX_TRY(io.Text(paint.word, kWordBytes));
      return io.Values(paint.value, paint.reserved[0], paint.reserved[1], paint.reserved[2]);
    }
    case ClsKind::Keyword:
      QX_TRY(io.Filled(record.keyword().text, kTextPreviewBytes));
      QX_TRY(io.Text(record.keyword().keyword, kWordBytes));
      // Read into the same string as the preview, which it replaces; so the longer field has to
      // come second.
      return io.Filled(record.keyword().text, kTextBytes);
    case ClsKind::Cycle: {
      auto &cycle = record.cycle();
      return io.Values(cycle.type, cycle.subType, cycle.depth, cycle.threadsPerInch, cycle.feed, cycle.clearance,
                       cycle.increment, cycle.dwell, cycle.orient);
    }
    case ClsKind::MotionType: return io.Values(std::get<MotionCode>(record.payload));
    case ClsKind::Rotabl:
      QX_TRY(io.Values(record.rotabl().axis, record.rotabl().centre));
      QX_TRY(io.Flag(record.rotabl().absolute));
      return io.Values(record.rotabl().degrees);
    case ClsKind::GotoAxis: return io.Values(record.gotoAxis().point, record.gotoAxis().axis);
    case ClsKind::Helix:
    case ClsKind::Spiral: return io.Values(record.helix().first, record.helix().second);
    // Such a record is stored as its kind alone.
    default: return Status::Ok;
  }
}

// The numbers of the enumerators go into the file, so the order of ClsKind between these two can't
// change without giving stored records another meaning.
bool IsStoredKind(std::int32_t kind) {
  return kind >= static_cast<int>(ClsKind::Rapid) && kind <= static_cast<int>(ClsKind::Sparms);
}

bool IsStored(const ClsRecord &record) {
  return IsStoredKind(static_cast<int>(record.kind)) && !record.IsKeyword("MOTION", "START");
}

// A text of 97 characters still fits, one of 98 loses its end. MOTION/START is no loss, since
// RestoreMotionStart brings it back.
bool LosesSomething(const ClsRecord &record) {
  if (record.kind == ClsKind::Cycle) return record.cycle().tapVariant != ClsTapVariant::None;
  if (record.kind == ClsKind::Keyword) return record.keyword().text.size() > kTextBytes;
  return record.kind == ClsKind::Dwell || record.kind == ClsKind::Goto5Ax;
}

bool IsHeaderRecord(const ClsRecord &record) {
  constexpr std::string_view kWords[] = {"MODE", "CUTTER", "LOADTL", "PPRINT", "TLDATA", "CUTDIR"};
  return std::ranges::any_of(kWords, [&](std::string_view word) { return record.IsKeyword(word); });
}

void RestoreMotionStart(ClsToolpath &toolpath) {
  ClsRecord *first = toolpath.records.head;
  if (!first || !first->IsKeyword("MODE") || cls_FindMotionStart(toolpath)) return;
  // A toolpath of nothing but keywords has no motion to start. Past this check there is also sure
  // to be a record that is not a header record, so the next search finds one.
  if (!cls_FindForward(toolpath, first, [](const ClsRecord &record) { return record.kind != ClsKind::Keyword; }))
    return;
  // The first record is MODE, itself a header record, so the one found has a predecessor. MODE,
  // LOADTL, SPINDL, GOTO becomes MODE, LOADTL, MOTION/START, SPINDL, GOTO.
  ClsRecord *motion = cls_FindForward(toolpath, first, [](const ClsRecord &record) { return !IsHeaderRecord(record); });
  bslist_InsertAfter(cls_NewRecord(ClsKind::Keyword, toolpath), *motion->prev)->keyword() = {"MOTION", "START"};
}

}  // namespace

Status cls_WriteToolpath(const ClsToolpath &toolpath, OutputFile &file) {
  const List<ClsRecord> &records = toolpath.records;
  QX_TRY(HeaderLayout(Writer{file}, toolpath));
  // Must count by the same test as the loop below, because the reader takes exactly this many
  // records.
  archive_WriteCount(std::count_if(records.begin(), records.end(), IsStored), file);
  bool lost = false;
  for (const ClsRecord &record : records) {
    // Asked before the skip, so that a record that is left out altogether is noted as lost too.
    lost = lost || LosesSomething(record);
    if (!IsStored(record)) continue;
    archive_Write(static_cast<std::int32_t>(record.kind), file);
    QX_TRY(BodyLayout(Writer{file}, record));
  }
  if (lost) {
    appsup_LogWrite("The toolpath of \"" + text_Cp1252ToUtf8(toolpath.name) +
                    "\" is saved without its dwells, 5-axis moves, tap variants and the ends of long texts");
  }
  return file.status();
}

Status cls_ReadToolpath(InputFile &file, Owned<ClsToolpath> &toolpath) {
  // Filled on the side: the caller's toolpath stays as it was if the reading fails halfway.
  Owned<ClsToolpath> read = MakeOwned<ClsToolpath>();
  QX_TRY(HeaderLayout(Reader{file}, *read));
  int count = 0;
  std::int32_t kind = 0;
  QX_TRY(archive_ReadCount(count, sizeof kind, file));
  while (count-- > 0) {
    QX_TRY(archive_Read(kind, file));
    if (IsStoredKind(kind)) QX_TRY(BodyLayout(Reader{file}, cls_AddRecord(static_cast<ClsKind>(kind), *read)));
  }
  RestoreMotionStart(*read);
  toolpath = std::move(read);
  return Status::Ok;
}
