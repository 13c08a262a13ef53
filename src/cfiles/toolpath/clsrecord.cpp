/*
 * Keeps the payload of a CL record in step with its kind. Building and resetting a record both go
 * through one table from kind to zeroed payload, so the typed accessors can be used at once to
 * fill it in.
 */
#include "cfiles/toolpath/clsrecord.h"

namespace {

ClsRecord::Payload ZeroedPayload(ClsKind kind) {
  switch (kind) {
    case ClsKind::Feedrate: return Boxed<ClsFeedrate>();
    case ClsKind::Goto: return Vec3{};
    case ClsKind::Circle:
    case ClsKind::Hparms:
    case ClsKind::Sparms: return Boxed<ClsCircle>();
    case ClsKind::Paint: return Boxed<ClsPaint>();
    case ClsKind::Keyword: return Boxed<ClsKeyword>();
    case ClsKind::Cycle: return Boxed<ClsCycle>();
    case ClsKind::MotionType: return MotionCode::Unset;
    case ClsKind::Rotabl: return Boxed<ClsRotabl>();
    case ClsKind::GotoAxis: return Boxed<ClsGotoAxis>();
    case ClsKind::Helix:
    case ClsKind::Spiral: return ClsHelix{};
    case ClsKind::Dwell: return ClsDwell{};
    case ClsKind::Goto5Ax: return Boxed<ClsGoto5Ax>();
    default: return {};
  }
}

}  // namespace

ClsRecord::ClsRecord(ClsKind ofKind) : payload(ZeroedPayload(ofKind)), kind(ofKind) {}
ClsRecord::ClsRecord(const ClsRecord &other) = default;
ClsRecord &ClsRecord::operator=(const ClsRecord &other) = default;
ClsRecord::~ClsRecord() = default;

// The new payload is built first, so a failed allocation leaves the record as it was.
void cls_ResetRecord(ClsKind kind, ClsRecord &record) {
  record.payload = ZeroedPayload(kind);
  record.kind = kind;
  record.flags = 0;
}

// The kind is compared too, because CIRCLE, HPARMS and SPARMS hold the same payload type.
bool cls_SameStatement(const ClsRecord &a, const ClsRecord &b) { return a.kind == b.kind && a.payload == b.payload; }

// Both strings are built before the assignment, so the views may point into the payload itself.
void cls_SetKeywordText(ClsKeyword &payload, std::string_view keyword, std::string_view text) {
  payload = {std::string(keyword.substr(0, kClsMaxKeyword)), std::string(text.substr(0, kClsMaxText))};
}

FeedClass cls_FeedClassSetBy(const ClsRecord &record) {
  if (record.kind == ClsKind::MotionType) return cls_FeedClassOfMotion(record.motion());
  return record.IsColor() ? cls_FeedClassOfPaintCode(record.paint().value) : FeedClass::None;
}
