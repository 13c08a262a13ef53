/*
 * Follows the modes of a toolpath and writes the records that bring them back after moves have
 * changed places. ClsModes sorts each record into settings, speeds or the open block. ClsComposer
 * keeps such modes for its own output, so Restore can compare what a move needs with what already
 * holds and append only the difference. Every record it appends goes through Note, without which
 * the two would drift apart.
 */
#include "cfiles/toolpath/clsmodes.h"

#include <algorithm>

#include "cfiles/toolpath/clscycle.h"

namespace {

using Records = std::array<const ClsRecord *, 3>;

// Null is the same as nothing, not even as another null.
bool Same(const ClsRecord *a, const ClsRecord *b) { return a && b && (a == b || cls_SameStatement(*a, *b)); }

bool SetsClass(const ClsRecord *record) { return record && cls_FeedClassSetBy(*record) != FeedClass::None; }

bool SetsSpeed(const ClsRecord &record) {
  return record.kind == ClsKind::Rapid || record.kind == ClsKind::Feedrate || SetsClass(&record);
}

// RAPID and FEDRAT replace each other, so they share one place among the speeds.
ClsKind SortOfSpeed(const ClsRecord &record) { return record.kind == ClsKind::Rapid ? ClsKind::Feedrate : record.kind; }

// Puts the record last among the speeds. An earlier one of its sort, or else an empty place, makes room.
void NoteSpeed(const ClsRecord &record, Records &speeds) {
  auto old =
      std::ranges::find_if(speeds, [&](const ClsRecord *r) { return r && SortOfSpeed(*r) == SortOfSpeed(record); });
  if (old == speeds.end()) old = speeds.begin();
  // Closes the gap and keeps the others in order, with empty places in front. Marker, COLOR, RAPID
  // followed by a new marker becomes COLOR, RAPID, marker.
  std::rotate(old, old + 1, speeds.end());
  speeds.back() = &record;
}

bool IsWinding(const ClsRecord &record, std::string_view text) {
  return record.IsKeyword("HELIX", text) || record.IsKeyword("SPIRAL", text);
}

bool NoteBlock(const ClsRecord &record, ClsModes &modes) {
  // The records of a helix or spiral are kept only after its START; elsewhere they aren't part of
  // a block.
  const bool winding = modes.InBlock() && !modes.InCycle();
  if (cls_ClosesCycle(record) || IsWinding(record, "END")) {
    modes.block = {};
  } else if (cls_OpensCycle(record) || IsWinding(record, "START")) {
    // Also clears the two other places, so nothing of an earlier block remains.
    modes.block = {&record};
  } else if (winding && (record.kind == ClsKind::Helix || record.kind == ClsKind::Spiral)) {
    modes.block[1] = &record;
  } else if (winding && (record.kind == ClsKind::Hparms || record.kind == ClsKind::Sparms)) {
    modes.block[2] = &record;
  } else {
    return false;
  }
  return true;
}

const ClsRecord **SettingOf(const ClsRecord &record, ClsModes &modes) {
  if (record.IsKeyword("LOADTL")) return &modes.tool;
  if (record.IsKeyword("SPINDL")) return &modes.spindle;
  if (record.IsKeyword("COOLNT")) return &modes.coolant;
  return record.IsKeyword("CUTCOM") ? &modes.cutcom : nullptr;
}

}  // namespace

ClsRole ClsModes::Note(const ClsRecord &record) {
  if (record.IsPosition()) return ClsRole::Plain;
  if (NoteBlock(record, *this)) return ClsRole::Block;
  if (const ClsRecord **setting = SettingOf(record, *this)) {
    *setting = &record;
    return ClsRole::Mode;
  }
  if (!SetsSpeed(record)) return ClsRole::Plain;
  NoteSpeed(record, speeds);
  return ClsRole::Mode;
}

// A block is opened either by a START keyword or by a cycle, so what isn't the one is the other.
bool ClsModes::InCycle() const { return InBlock() && !IsWinding(*block[0], "START"); }

bool ClsModes::IsCrossing() const {
  const ClsRecord *speed = speeds.back();
  return speed && (speed->kind == ClsKind::Rapid || cls_FeedClassSetBy(*speed) == FeedClass::Transfer);
}

void cls_SwapCutcomSide(ClsRecord &record) {
  constexpr std::string_view kLeft = "LEFT", kRight = "RIGHT";
  if (!record.IsKeyword("CUTCOM")) return;
  std::string &text = record.keyword().text;
  // Only the side at the front is replaced and the rest of the text stays: "LEFT,5" becomes
  // "RIGHT,5".
  if (text.starts_with(kLeft)) {
    text.replace(0, kLeft.size(), kRight);
  } else if (text.starts_with(kRight)) {
    text.replace(0, kRight.size(), kLeft);
  }
}

ClsRecord &ClsComposer::Append(const ClsRecord &record) {
  ClsRecord &copy = cls_AddCopy(record, composed);
  // Notes the copy and not the caller's record, so these modes point into `composed`. The modes
  // given to the constructor still point to records elsewhere, which must outlive their use here.
  current.Note(copy);
  return copy;
}

void ClsComposer::AppendMarker(MotionCode code) {
  ClsRecord marker(ClsKind::MotionType);
  marker.motion() = code;
  Append(marker);
}

void ClsComposer::AppendKeyword(std::string_view keyword, std::string_view text) {
  cls_AddKeyword(keyword, text, composed);
  current.Note(*bslist_GetLast(composed.records));
}

// The doubt is cleared last, because settings and speed both look at it. The block is left to
// OpenBlock and CloseBlock.
void ClsComposer::Restore(const ClsModes &wanted) {
  RestoreSettings(wanted);
  AppendCutIfNeeded(wanted);
  RestoreSpeed(wanted);
  distrusted = false;
}

void ClsComposer::RestoreSettings(const ClsModes &wanted) {
  // A tool change stops the spindle and the coolant.
  const bool toolChange = wanted.tool && !Same(wanted.tool, current.tool);
  if (toolChange) Append(*wanted.tool);
  if (wanted.spindle && (toolChange || !Same(wanted.spindle, current.spindle))) Append(*wanted.spindle);
  if (wanted.coolant && (toolChange || !Same(wanted.coolant, current.coolant))) Append(*wanted.coolant);

  // No CUTCOM at all counts as off, so compensation that is on gets switched off for a move that
  // never had any.
  const auto isOn = [](const ClsRecord *cutcom) { return cutcom && cutcom->keyword().text != "OFF"; };
  if (isOn(wanted.cutcom) && (distrusted || !Same(wanted.cutcom, current.cutcom))) Append(*wanted.cutcom);
  if (!isOn(wanted.cutcom) && isOn(current.cutcom)) AppendKeyword("CUTCOM", "OFF");
}

// Says by a marker or COLOR record that cuts follow, if `wanted` has neither but the records so far say otherwise or
// set a speed that `wanted` lacks. What holds before the first marker or feed has no record of its own to repeat.
void ClsComposer::AppendCutIfNeeded(const ClsModes &wanted) {
  if (std::ranges::any_of(wanted.speeds, SetsClass)) return;
  const auto last = std::find_if(current.speeds.rbegin(), current.speeds.rend(), SetsClass);
  const ClsRecord *setter = last == current.speeds.rend() ? nullptr : *last;
  const bool wrongClass = setter && cls_FeedClassSetBy(*setter) != FeedClass::Cut;
  // True when nothing wanted sets a speed, yet a RAPID or FEDRAT came after the last marker or
  // COLOR record.
  const bool wrongSpeed = !wanted.speeds.back() && current.speeds.back() != setter;
  if (!wrongClass && !wrongSpeed) return;
  if (!setter || !setter->IsColor()) return AppendMarker(MotionCode::Cut);
  // The paint is changed in the appended copy, to which the current modes point, so they see the
  // cut at once.
  Append(*setter).paint().value = PaintCode::Cut;
}

// The last wanted speed must also be the last one now, while the earlier ones may stand anywhere.
// From the first that doesn't hold, all are repeated, so that they end in the wanted order. If a
// cut marker and FEDRAT are wanted and the same marker and RAPID hold, only the FEDRAT is
// appended.
void ClsComposer::RestoreSpeed(const ClsModes &wanted) {
  const auto holds = [&](const ClsRecord *record) {
    if (record == wanted.speeds.back()) return Same(record, current.speeds.back());
    return std::ranges::any_of(current.speeds, [&](const ClsRecord *other) { return Same(record, other); });
  };
  bool repeat = distrusted;
  for (const ClsRecord *record : wanted.speeds) {
    repeat = repeat || (record && !holds(record));
    if (repeat && record) Append(*record);
  }
}

void ClsComposer::OpenBlock(const ClsModes &wanted) {
  // The opener comes first; noting it empties the other two places, which the records after it
  // then fill.
  for (const ClsRecord *record : wanted.block) {
    if (record) Append(*record);
  }
}

void ClsComposer::CloseBlock() {
  if (!current.InBlock()) return;
  // The opener's own keyword, HELIX or SPIRAL, is repeated with END.
  if (!current.InCycle()) return AppendKeyword(current.block[0]->keyword().keyword, "END");
  AppendKeyword("CYCLE", "OFF");
  Distrust();  // a cycle leaves the machine with its own feed
}
