// A CL program as the post-processor holds it: one typed record for each statement of the text, in order.
//
// These are not the records of a toolpath: the post shares only the text with the main program. Numbers are as in the
// file, in the unit that its MODE statement names; angles are in degrees.
#pragma once

#include <cstdint>
#include <string>

#include "cfiles/base/containers/bslist.h"
#include "cfiles/base/containers/pool.h"
#include "cfiles/base/files/InputFile.h"
#include "cfiles/base/geometry/vec3.h"

// Behind each kind, its payload.
enum class PostClKind : std::int32_t {
  Rapid = 1,      // PostClNothing
  Fedrat = 2,     // PostClFeedrate
  Goto = 3,       // PostClGoto
  Circle = 4,     // PostClCircle; also from HPARMS and SPARMS
  Paint = 5,      // PostClColor
  Keyword = 6,    // PostClKeyword: every statement without a kind of its own
  Cycle = 7,      // PostClCycle
  GotoAxis = 10,  // PostClGotoAxis
  Helix = 11,     // PostClHelixSpiral
  Spiral = 12,    // PostClHelixSpiral
  Rotabl = 13,    // PostClRotary
  Rothed = 14,    // PostClRotary; the reader makes none
  Fedset = 15,    // PostClFeedClass
  Stkbox = 16,    // PostClStockBox
  Tlchpt = 17,    // PostClPoint
  Thread = 19,    // PostClThread
  Rot5Axis = 20,  // PostClRot5Axis
  Goto5Ax = 21,   // PostClGoto5Ax
};

struct PostClNothing {};

using PostClGoto = Vec3;
using PostClPoint = Vec3;

struct PostClFeedrate {
  double feed = 0;
  std::string units;  // IPM, MMPM, IPR, MMPR; empty until a statement names one
};

// The next GOTO ends an arc that runs counter-clockwise about the axis.
struct PostClCircle {
  Vec3 centre, axis;
  double radius = 0;
};

struct PostClColor {
  int value = 0;
};

struct PostClKeyword {
  std::string keyword, text;
};

struct PostClGotoAxis {
  Vec3 point, axis;
};

// Makes the next CIRCLE a helix or spiral that gains `lead` in each turn and `total` in all.
struct PostClHelixSpiral {
  double lead = 0, total = 0;
};

struct PostClRotary {
  std::string axis, mode;  // AAXIS, BAXIS or CAXIS; ABS or INC
  double angle = 0;
  std::string direction;  // CLW or CCLW
  double feed = 0;
};

struct PostClRot5Axis {
  struct Turn {
    std::string axis;
    double angle = 0;
    std::string direction;
  } primary, secondary;
};

struct PostClGoto5Ax {
  Vec3 point;
  struct Turn {
    double angle = 0;
    bool clockwise = false;
  } primary, secondary;
};

// In the order of the classes, which count from 1.
inline constexpr std::string_view kPostFeedClassWords[] = {"PLUNGE",  "APPROACH", "ENGAGE",  "CUT",
                                                           "RETRACT", "DEPART",   "TRANSFER"};

struct PostClFeedClass {
  double feed = 0;
  int motionClass = 0;
  std::string units;
};

struct PostClStockBox {
  Vec3 min, max;
};

enum class PostClCycleType { Unknown = -1, Off = 0, Drill = 100, Tap = 110, Bore = 120, BackBore = 130 };

// clang-format off
enum class PostClSubType {
  Unknown = -1, Off = 0,
  Drill = 1, Deep, CounterSink, BreakChip, UserDrill1, UserDrill2,
  TapRight = 7, TapLeft, UserTap1, UserTap2,
  BoreDrag = 11, BoreNoDrag, BoreManual, UserBore1, UserBore2,
  BackBore = 16, UserBackBore1, UserBackBore2
};
// clang-format on

// Every GOTO up to the next CYCLE/OFF is the top of a hole. CYCLE/OFF itself is all zero.
struct PostClCycle {
  bool active = false;
  double countersinkAngle = 0, countersinkDiameter = 0;
  PostClCycleType type = PostClCycleType::Off;
  PostClSubType subType = PostClSubType::Off;
  double depth = 0;
  double pitch = 0;  // stands after the word TPI
  double feed = 0, clearance = 0, increment = 0, dwell = 0;
  std::string_view feedUnits;  // MMPM, or empty for that of the lengths, which IPM means in both unit systems
  double orient = 0;           // the angle at which the spindle stops
  bool leftHand = false;       // of a tap

  friend bool operator==(const PostClCycle &, const PostClCycle &) = default;
};

enum class PostClThreadMode { Automatic = 0, BoxCycle = 1, SingleBlock = 2 };

struct PostClThread {
  PostClThreadMode mode = PostClThreadMode::Automatic;
  bool inside = false;
  int hand = 0;  // 1 right, -1 left
  bool clockwise = false;
  int infeedType = 0, finishCuts = 0;
  double pitch = 0, angle = 0, majorDiameter = 0, minorDiameter = 0, depth = 0, length = 0, taper = 0;
  double firstDepth = 0, finishStock = 0, minimumDepth = 0;
};

struct PostClRecord;
void postcl_ReleaseRecord(PostClRecord *&record);

// Records come from a pool, each only as large as its payload needs.
struct PostClRecord : ListNode<PostClRecord> {
  static constexpr auto kFree = &postcl_ReleaseRecord;
  PostClKind kind = PostClKind::Rapid;
  void (*destroy)(PostClRecord *record) = nullptr;  // knows the payload's type

  // The type is the one that stands behind the kind.
  template <class Payload>
  const Payload &As() const;
};

template <class Payload>
struct PostClRecordOf final : PostClRecord, Pooled<PostClRecordOf<Payload>> {
  explicit PostClRecordOf(Payload values) : payload(std::move(values)) {}
  Payload payload;
};

template <class Payload>
const Payload &PostClRecord::As() const {
  return static_cast<const PostClRecordOf<Payload> &>(*this).payload;
}

template <class Payload>
Owned<PostClRecord> postcl_NewRecord(PostClKind kind, Payload payload) {
  Owned<PostClRecord> record(new PostClRecordOf<Payload>(std::move(payload)));
  record->kind = kind;
  record->destroy = [](PostClRecord *self) { delete static_cast<PostClRecordOf<Payload> *>(self); };
  return record;
}

inline bool postcl_IsCycleOff(const PostClRecord &record) {
  return record.kind == PostClKind::Cycle && !record.As<PostClCycle>().active;
}

struct PostClProgram;
void postcl_FreeProgram(PostClProgram *&program);

struct PostClProgram {
  static constexpr auto kFree = &postcl_FreeProgram;
  std::string name, toolName;  // of a TOOL statement
  CoordFrame msys;
  List<PostClRecord> records;
  Vec3 rotaryAxis, rotaryCentre;  // zero for a machine without one
  int lostMoves = 0;              // moves, arcs, cycles and feeds that were passed over
  int stops = 0;                  // STOP and OPSTOP, for which definitions have no words
};

// A statement that lacks fields is passed over, and so is a move, an arc, a cycle or a feed whose word is misspelt or
// in which something else stands for a finite decimal number. A "$$" comment may end any but a keyword's line, and a
// single "$" says that it goes on in the next one. Another system's moves, such as GODLTA, count as lost.
Status postcl_ReadClText(InputFile &file, Owned<PostClProgram> &program);
Status postcl_ReadClFile(const std::string &path, Owned<PostClProgram> &program);
