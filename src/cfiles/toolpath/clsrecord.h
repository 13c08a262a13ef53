// ClsRecord: one statement of a cutter-location (CL) program. Its kind says which payload it has:
//
//   if (record.kind == ClsKind::Circle) radius = record.circle().radius;
//   if (record.IsPosition()) tip = record.position();
//
// Asking for the payload of another kind is a programming error and throws. Positions are those of the tool's tip, in
// the toolpath's machining frame. Records come by the million, so a position or a motion code lies in the record itself
// and only the rarer payloads on the heap. Copying a record copies its payload, never its place in a list.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <variant>

#include "cfiles/base/containers/bslist.h"
#include "cfiles/base/containers/pool.h"
#include "cfiles/base/geometry/vec3.h"
#include "cfiles/toolpath/clscodes.h"

// The numbers are stored in part files. A kind without a name here has no payload and is never written.
enum class ClsKind : std::uint8_t {
  Rapid = 1,       // moves run at rapid until the next feed
  Feedrate = 2,    // feedrate()
  Goto = 3,        // position()
  Circle = 4,      // circle(): the move to the next position is an arc
  Paint = 5,       // paint()
  Keyword = 6,     // keyword()
  Cycle = 7,       // cycle(): every position up to the keyword CYCLE/OFF is a hole
  MotionType = 8,  // motion(): a marker that says what the following moves are for
  Rotabl = 9,      // rotabl()
  GotoAxis = 10,   // gotoAxis(), position()
  Helix = 11,      // helix()
  Spiral = 12,     // helix()
  Hparms = 13,     // circle(): the circle about which a helix winds
  Sparms = 14,     // circle(): the same for a spiral
  Dwell = 20,      // dwell()
  Goto5Ax = 23,    // goto5Ax(), position()
};

// Bits of a record's flags. None is stored in files.
inline constexpr std::uint16_t kClsPickedEnd = 0x04;    // an end of a move that the user has picked
inline constexpr std::uint16_t kClsSplitPoint = 0x10;   // put where a move crosses the border of a region
inline constexpr std::uint16_t kClsClash20 = 0x20;      // the simulation's marks
inline constexpr std::uint16_t kClsClash40 = 0x40;      //
inline constexpr std::uint16_t kClsLeadToLeft = 0x100;  // a GOTO whose entry or exit lies to the left of the pass

// The longest texts; longer ones are cut.
inline constexpr std::size_t kClsMaxUnit = 11, kClsMaxKeyword = 31, kClsMaxText = 1023;

struct ClsFeedrate {
  double value = 0;
  std::string unit;      // "MMPM", "IPM" or empty
  bool cutting = false;  // not stored
  bool operator==(const ClsFeedrate &) const = default;
};

// An arc runs counter-clockwise about the unit axis, from the position before its record to the position after it.
struct ClsCircle {
  Vec3 centre, axis;
  double radius = 0, reserved = 0;
  bool operator==(const ClsCircle &) const = default;
};
using ClsHelixParams = ClsCircle;

struct ClsPaint {
  std::string word;  // only "COLOR" means something
  PaintCode value{};
  std::int32_t reserved[3] = {};
  bool operator==(const ClsPaint &) const = default;
};

// The line KEYWORD/text.
struct ClsKeyword {
  std::string keyword, text;
  bool operator==(const ClsKeyword &) const = default;
};

enum class ClsCycleType : std::int32_t { Drill = 100, Tap = 110, Bore = 120, BackBore = 130 };

enum class ClsCycleSubType : std::int32_t {
  None = 0,
  Drill = 1,
  Deep = 2,
  Countersink = 3,
  BreakChip = 4,
  Drag = 5,
  NoDrag = 6,
  Manual = 7,
  Back = 8,
  RightHand = 9,
  LeftHand = 10,
  DrillUser1 = 11,
  DrillUser2 = 12,
  BackUser1 = 16,
  BackUser2 = 17,
  BoreUser1 = 18,
  BoreUser2 = 19,
};

enum class ClsTapVariant : std::int32_t { None = 0, User1 = 14, User2 = 15 };

// Depth and clearance count from the hole's position, downwards and upwards.
struct ClsCycle {
  ClsCycleType type{};
  ClsCycleSubType subType{};
  ClsTapVariant tapVariant{};
  double depth = 0, threadsPerInch = 0, feed = 0, clearance = 0, increment = 0, dwell = 0, orient = 0;
  bool operator==(const ClsCycle &) const = default;
};

enum class ClsTableAxis : std::int32_t { A = 0, B = 1, C = 2 };

struct ClsRotabl {
  ClsTableAxis axis{};
  Vec3 centre;
  bool absolute = false, clockwise = false;
  double degrees = 0;
  bool operator==(const ClsRotabl &) const = default;
};

struct ClsGotoAxis {
  Vec3 point, axis;  // the unit axis points from the tip to the holder
  bool operator==(const ClsGotoAxis &) const = default;
};

// Two lengths, whose meaning the strategy and the post agree on.
struct ClsHelix {
  double first = 0, second = 0;
  bool operator==(const ClsHelix &) const = default;
};

struct ClsDwell {
  double seconds = 0;
  bool operator==(const ClsDwell &) const = default;
};

struct ClsRotaryAngle {
  double degrees = 0;
  bool clockwise = false;
  bool operator==(const ClsRotaryAngle &) const = default;
};

struct ClsGoto5Ax {
  Vec3 point;
  ClsRotaryAngle first, second;
  bool operator==(const ClsGoto5Ax &) const = default;
};

// A value that lives on the heap and is copied and compared as a value.
template <class T>
class Boxed {
 public:
  Boxed() : value(std::make_unique<T>()) {}
  Boxed(const Boxed &other) : value(std::make_unique<T>(*other)) {}
  Boxed(Boxed &&) noexcept = default;
  Boxed &operator=(Boxed other) noexcept {
    value.swap(other.value);
    return *this;
  }
  T &operator*() const { return *value; }
  bool operator==(const Boxed &other) const { return **this == *other; }

 private:
  std::unique_ptr<T> value;
};

struct ClsRecord : ListNode<ClsRecord>, Pooled<ClsRecord> {
  using Payload = std::variant<std::monostate, Vec3, MotionCode, ClsHelix, ClsDwell, Boxed<ClsFeedrate>,
                               Boxed<ClsCircle>, Boxed<ClsPaint>, Boxed<ClsKeyword>, Boxed<ClsCycle>, Boxed<ClsRotabl>,
                               Boxed<ClsGotoAxis>, Boxed<ClsGoto5Ax>>;

  [[no_unique_address]] Payload payload;  // the next two fields lie in its padding
  ClsKind kind{};
  std::uint16_t flags = 0;

  ClsRecord() = default;
  // With a zeroed payload.
  explicit ClsRecord(ClsKind ofKind);
  ClsRecord(const ClsRecord &other);
  ClsRecord &operator=(const ClsRecord &other);
  ~ClsRecord();

  bool IsPosition() const { return kind == ClsKind::Goto || kind == ClsKind::GotoAxis || kind == ClsKind::Goto5Ax; }
  bool HasCircle() const { return kind == ClsKind::Circle || kind == ClsKind::Hparms || kind == ClsKind::Sparms; }
  bool IsMarker(MotionCode code) const { return kind == ClsKind::MotionType && motion() == code; }
  bool IsColor() const { return kind == ClsKind::Paint && paint().word == "COLOR"; }
  bool IsKeyword(std::string_view word) const { return kind == ClsKind::Keyword && keyword().keyword == word; }
  bool IsKeyword(std::string_view word, std::string_view text) const {
    return IsKeyword(word) && keyword().text == text;
  }

  Vec3 &position() {
    return kind == ClsKind::GotoAxis  ? gotoAxis().point
           : kind == ClsKind::Goto5Ax ? goto5Ax().point
                                      : std::get<Vec3>(payload);
  }
  MotionCode &motion() { return std::get<MotionCode>(payload); }
  ClsHelix &helix() { return std::get<ClsHelix>(payload); }
  ClsDwell &dwell() { return std::get<ClsDwell>(payload); }
  ClsFeedrate &feedrate() { return Unbox<ClsFeedrate>(); }
  ClsCircle &circle() { return Unbox<ClsCircle>(); }
  ClsPaint &paint() { return Unbox<ClsPaint>(); }
  ClsKeyword &keyword() { return Unbox<ClsKeyword>(); }
  ClsCycle &cycle() { return Unbox<ClsCycle>(); }
  ClsRotabl &rotabl() { return Unbox<ClsRotabl>(); }
  ClsGotoAxis &gotoAxis() { return Unbox<ClsGotoAxis>(); }
  ClsGoto5Ax &goto5Ax() { return Unbox<ClsGoto5Ax>(); }

  const Vec3 &position() const { return const_cast<ClsRecord *>(this)->position(); }
  MotionCode motion() const { return std::get<MotionCode>(payload); }
  const ClsHelix &helix() const { return std::get<ClsHelix>(payload); }
  const ClsDwell &dwell() const { return std::get<ClsDwell>(payload); }
  const ClsFeedrate &feedrate() const { return Unbox<ClsFeedrate>(); }
  const ClsCircle &circle() const { return Unbox<ClsCircle>(); }
  const ClsPaint &paint() const { return Unbox<ClsPaint>(); }
  const ClsKeyword &keyword() const { return Unbox<ClsKeyword>(); }
  const ClsCycle &cycle() const { return Unbox<ClsCycle>(); }
  const ClsRotabl &rotabl() const { return Unbox<ClsRotabl>(); }
  const ClsGotoAxis &gotoAxis() const { return Unbox<ClsGotoAxis>(); }
  const ClsGoto5Ax &goto5Ax() const { return Unbox<ClsGoto5Ax>(); }

 private:
  template <class T>
  T &Unbox() const {
    return *std::get<Boxed<T>>(payload);
  }
};
static_assert(sizeof(ClsRecord) <= 48, "a marker and its move must stay below 100 bytes");

// Makes the record one of `kind`, with a zeroed payload and no flags; its place in a list stays.
void cls_ResetRecord(ClsKind kind, ClsRecord &record);

// Kind, flags and payload.
inline void cls_CopyRecordPayload(const ClsRecord &from, ClsRecord &to) { to = from; }

// Whether two records say the same; flags don't count.
bool cls_SameStatement(const ClsRecord &a, const ClsRecord &b);

void cls_SetKeywordText(ClsKeyword &payload, std::string_view keyword, std::string_view text);

// The class that a marker or a COLOR record gives to the following moves; None for every other record.
FeedClass cls_FeedClassSetBy(const ClsRecord &record);
