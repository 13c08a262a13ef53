// MObject: what curves, surfaces, layers and coordinate systems have in common, so that undo can file any of them.
#pragma once

#include <cstdint>

#include "cfiles/base/objectid.h"

// What an object is, as bits; filters of the selection are masks of them.
using KindFlags = std::uint32_t;
inline constexpr KindFlags kKindCurve = 0x8;
inline constexpr KindFlags kKindSurface = 0x10;
inline constexpr KindFlags kKindPoint = 0x20;  // the shape of a curve is one of these five, or none
inline constexpr KindFlags kKindLine = 0x40;
inline constexpr KindFlags kKindPolyline = 0x80;
inline constexpr KindFlags kKindArc = 0x100;
inline constexpr KindFlags kKindCircle = 0x200;
inline constexpr KindFlags kKindPlane = 0x400;  // a surface that was drawn as a plane
inline constexpr KindFlags kKindCsys = 0x800;

// What the undo entry that filed it last has done with it.
enum class UndoRole { None = 0, Added = 2, Removed = 4, Modified = 8 };

class MObject {
 public:
  virtual ~MObject() = default;
  MObject(const MObject &) = delete;
  MObject &operator=(const MObject &) = delete;

  KindFlags GetKindFlags() const { return kindFlags; }
  void SetKindFlags(KindFlags flags) { kindFlags = flags; }
  void AddKindFlags(KindFlags flags) { kindFlags |= flags; }

  // 0 until a command files it or a part file brings one.
  ObjectId GetId() const { return id; }
  void SetId(ObjectId newId) { id = newId; }

  UndoRole undoRole = UndoRole::None;

 protected:
  explicit MObject(KindFlags flags) : kindFlags(flags) {}

 private:
  KindFlags kindFlags;
  ObjectId id = 0;
};
