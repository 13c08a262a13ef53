/*
 * Builds displaced repeats of a toolpath's motion and splices them in behind one of its records. A
 * Copier gathers the new records in a composer: NewCopy hands out a fresh copy of the original,
 * the caller transforms it, and one of the Enter methods appends it. The copier leaves the
 * original untouched until Finish, so all its copies come from the same source and are displaced
 * from there. The tool's last position is carried from copy to copy, because a rise starts at it.
 */
#include "cfiles/toolpath/edit/clscopies.h"

#include <algorithm>

#include "cfiles/toolpath/clsmodes.h"
#include "cfiles/toolpath/clsquery.h"
#include "cfiles/toolpath/edit/clscrossings.h"

namespace {

// Crossings go up with the cuts, but not down.
void MoveCuts(const Vec3 &vector, ClsToolpath &toolpath) {
  // The translation comes first, since the function is asked about lowered heights: with vector.z
  // = -5 a crossing now at 45 was at 45 + 5 = 50.
  cls_Translate(toolpath, vector);
  if (vector.z < 0) cls_KeepCrossingsUp([&](double height) { return height - vector.z; }, toolpath);
}

// After the record.
ClsModes ModesAt(const ClsToolpath &toolpath, const ClsRecord &place) {
  ClsModes modes;
  for (const ClsRecord &record : toolpath.records) {
    modes.Note(record);
    if (&record == &place) break;
  }
  return modes;
}

// The first position, or the record that opens its block.
ClsRecord *MotionBegin(const ClsToolpath &toolpath) {
  // Needs a toolpath with a position, as the result is dereferenced; the public functions check
  // for one before they make a Copier.
  ClsRecord *first = cls_FirstPositionRecord(toolpath);
  const ClsRecord *opener = ModesAt(toolpath, *first).block[0];
  return opener ? cls_FindBackward(toolpath, first, [&](const ClsRecord &record) { return &record == opener; }) : first;
}

// The last position, or the record that closes its block.
ClsRecord *MotionEnd(const ClsToolpath &toolpath) {
  ClsRecord *last = cls_LastPositionRecord(toolpath);
  ClsModes modes = ModesAt(toolpath, *last);
  ClsRecord *end = cls_FindForward(toolpath, last, [&](const ClsRecord &record) {
    modes.Note(record);
    return !modes.InBlock();
  });
  // A block that is never closed ends at the last position.
  return end ? end : last;
}

// Gathers copies of a toolpath's motion, one after the other, to be put behind one of its records.
class Copier {
 public:
  Copier(ClsToolpath &original, ClsRecord &after)
      : toolpath(original), anchor(after), end(MotionEnd(original)), composer(ModesAt(original, after)) {
    // An anchor in front of the first position leaves `tool` empty, and RiseTo then does nothing
    // until a copy has been entered.
    if (const ClsRecord *position = cls_PositionRecordAtOrBefore(original, &after)) tool = *position;
  }
  explicit Copier(ClsToolpath &original) : Copier(original, *MotionEnd(original)) {}

  // Begins a copy, which the caller may transform before it is entered.
  ClsToolpath &NewCopy() {
    composer.CloseBlock();
    cls_ClearRecords(copy);
    // The leading records are copied too. AppendCopy does not repeat them, but ModesAt needs them
    // to tell which modes hold at the copy's first position.
    for (const ClsRecord &record : toolpath.records) {
      cls_AddCopy(record, copy);
      if (&record == end) break;
    }
    return copy;
  }

  void Mark(MotionCode code) { composer.AppendMarker(code); }

  void RiseTo(double z) {
    composer.CloseBlock();
    if (tool && tool->position().z < z) Link(MotionCode::Retract, *tool, z);
  }

  // Three ways into the copy, each of which appends it.

  void Enter() { AppendCopy(false); }

  void EnterAsOriginal() {
    const ClsRecord *start = cls_FindMotionStart(copy), *begin = MotionBegin(copy);
    // Repeats what stands between the motion start and the first position. It stops before a
    // block's opener, as AppendCopy opens the block itself.
    for (const ClsRecord *record = start ? start->next : begin; record != begin && record != copy.records.head;) {
      composer.Append(*std::exchange(record, record->next));
    }
    AppendCopy(false);
  }

  void EnterByLinks(std::optional<double> clearanceZ) {
    const ClsRecord &first = *cls_FirstPositionRecord(copy);
    const double z = first.position().z;
    const bool isHole = ModesAt(copy, first).InCycle();  // the cycle brings the tool down
    // A first position at -3 with a clearance of 50 gives a transfer at 50, an engage to -3 and a
    // cut at -3. Without a clearance the transfer runs at -3 too. A clearance below the first
    // position does not lower the transfer.
    if (clearanceZ || !isHole) Link(MotionCode::Transfer, first, std::max(clearanceZ.value_or(z), z));
    if (!isHole) Link(MotionCode::Engage, first, z);
    if (!isHole) Link(MotionCode::Cut, first, z);
    AppendCopy(!isHole);
  }

  // What follows the anchor finds the modes that it left.
  void RestoreAnchorModes() { composer.Restore(ModesAt(toolpath, anchor)); }

  Status Finish() {
    if (!composer.Composed().records.empty()) composer.CloseBlock();
    bslist_InsertListAfter(std::move(composer.Composed().records), anchor);
    cls_MarkEdited(toolpath);
    return Status::Ok;
  }

 private:
  // A move like `model`, which keeps its tool axis, at another height.
  void Link(MotionCode code, const ClsRecord &model, double z) {
    composer.AppendMarker(code);
    // Append returns the written record, so `model` keeps its own height.
    composer.Append(model).position().z = z;
  }

  void AppendCopy(bool standsAtFirst) {
    const ClsRecord *first = cls_FirstPositionRecord(copy);
    const ClsModes modes = ModesAt(copy, *first);
    composer.Restore(modes);
    composer.OpenBlock(modes);
    // After links the tool already stands at the first position, which is then left out. In a
    // block it is written all the same, because a helix counts its points.
    if (!standsAtFirst || modes.InBlock()) composer.Append(*first);
    for (const ClsRecord *record = first; (record = bslist_Next(record, copy.records));) composer.Append(*record);
    tool = *cls_LastPositionRecord(copy);
  }

  ClsToolpath &toolpath;
  ClsRecord &anchor;
  const ClsRecord *end;
  ClsComposer composer;
  ClsToolpath copy;
  std::optional<ClsRecord> tool;  // its last position
};

ClsRecord &InsertLevelMarker(ClsToolpath &toolpath) {
  ClsRecord *begin = MotionBegin(toolpath);
  ClsRecord *marker = bslist_InsertAfter(cls_NewRecord(ClsKind::MotionType, toolpath), *begin->prev);
  marker->motion() = MotionCode::ZLevel;
  // The list is circular: in front of its head stands its tail, so without this the marker would
  // be the last record instead of the first.
  if (begin == toolpath.records.head) toolpath.records.head = marker;
  return *marker;
}

void AppendLevel(double clearanceZ, double offset, Copier &copier) {
  MoveCuts({0, 0, offset}, copier.NewCopy());
  copier.EnterByLinks(clearanceZ);
  copier.RiseTo(clearanceZ);
  copier.Mark(MotionCode::Transfer);
}

}  // namespace

Status cls_CopyAlongVector(int count, const Vec3 &vector, ClsToolpath &toolpath) {
  if (count == 0) {
    MoveCuts(vector, toolpath);
    return Status::Ok;
  }
  if (!cls_FirstPositionRecord(toolpath)) return Status::BadArgument;
  Copier copier(toolpath);
  for (int k = 1; k <= count; ++k) {
    MoveCuts(vector * k, copier.NewCopy());
    copier.EnterByLinks(std::nullopt);
  }
  return copier.Finish();
}

Status cls_RotateCopies(int count, const Vec3 &point, const Vec3 &axis, double angle, ClsToolpath &toolpath) {
  if (count == 0) {
    cls_Rotate(toolpath, point, axis, angle);
    return Status::Ok;
  }
  if (!cls_FirstPositionRecord(toolpath)) return Status::BadArgument;
  Copier copier(toolpath);
  for (int k = 1; k <= count; ++k) {
    cls_Rotate(copier.NewCopy(), point, axis, angle * k);
    copier.EnterAsOriginal();
  }
  return copier.Finish();
}

Status cls_AppendMirroredCopy(ClsToolpath &toolpath, MirrorPlane plane, const Vec3 &point) {
  if (!cls_FirstPositionRecord(toolpath)) return Status::BadArgument;
  Copier copier(toolpath);
  cls_Mirror(copier.NewCopy(), plane, point);
  copier.EnterAsOriginal();
  return copier.Finish();
}

Status cls_InstanceXY(double clearanceZ, bool noLinks, const ClsGrid &grid, ClsToolpath &toolpath) {
  if (!cls_FirstPositionRecord(toolpath)) return Status::BadArgument;
  if (grid.columns < 1 || grid.rows < 1) return Status::Ok;
  Copier copier(toolpath);
  // Cell 0 is the toolpath itself. With 3 columns and 2 rows, cell 3 is column 1, row 1 without
  // links (3 / 2, 3 % 2) and column 0, row 1 with them (3 % 3, 3 / 3). The product is taken in 64
  // bits, as that of two ints could overflow.
  for (std::int64_t cell = 1; cell < std::int64_t{grid.columns} * grid.rows; ++cell) {
    const double column = noLinks ? cell / grid.rows : cell % grid.columns;
    const double row = noLinks ? cell % grid.rows : cell / grid.columns;
    cls_Translate(copier.NewCopy(), {column * grid.dx, row * grid.dy, 0});
    if (noLinks) {
      copier.Enter();
    } else {
      // Starts from the end of the previous copy, so it has to come before this one is entered.
      copier.RiseTo(clearanceZ);
      copier.EnterByLinks(clearanceZ);
    }
  }
  return copier.Finish();
}

Status cls_InstanceZ(double clearanceZ, int levels, double dz, ClsToolpath &toolpath) {
  if (!cls_FirstPositionRecord(toolpath)) return Status::BadArgument;
  // The copies begin at their first position and do not repeat this marker, which is why Mark
  // writes one for each of them.
  ClsRecord &marker = InsertLevelMarker(toolpath);
  if (dz < 0) {
    Copier below(toolpath);
    for (int k = 1; k < levels; ++k) {
      below.RiseTo(clearanceZ);
      below.Mark(MotionCode::ZLevel);
      AppendLevel(clearanceZ, k * dz, below);
    }
    return below.Finish();
  }
  // The marker now begins the top level, and each level ends with that of the next.
  Copier above(toolpath, marker);
  // Compares before it counts down: 3 levels with dz = 2 give k = 2 and 1, so offsets 4 and 2, and
  // the original at 0 is cut last. One level gives no copy.
  for (int k = levels; k-- > 1;) {
    AppendLevel(clearanceZ, k * dz, above);
    above.Mark(MotionCode::ZLevel);
  }
  above.RestoreAnchorModes();
  return above.Finish();
}
