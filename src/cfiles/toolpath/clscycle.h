// Hole cycles, for those who spell them out: the desktop mill, the stepper and the display.
//
// A cycle opens with a CYCLE record, or, in a toolpath that was read from CL text, with the keyword CYCLE. Either way
// every position up to CYCLE/OFF is a hole.
#pragma once

#include <optional>

#include "cfiles/toolpath/clsrecord.h"

inline bool cls_ClosesCycle(const ClsRecord &record) { return record.IsKeyword("CYCLE", "OFF"); }
inline bool cls_OpensCycle(const ClsRecord &record) {
  return record.kind == ClsKind::Cycle || (record.IsKeyword("CYCLE") && !cls_ClosesCycle(record));
}

// The cycle that the record opens. Of a keyword only the type, depth, clearance and feed are known, and nothing when it
// is not worded as ours are: systems don't agree on what their depths are measured from.
std::optional<ClsCycle> cls_CycleOpenedBy(const ClsRecord &record);

// The tool crosses to `over`, comes to `above`, cuts to `bottom` and returns to `above`.
struct ClsHoleMoves {
  Vec3 over, above, bottom;
};

// `height` is the tool's; without one it starts above the hole.
ClsHoleMoves cls_HoleMoves(const ClsCycle &cycle, const Vec3 &top, std::optional<double> height);
