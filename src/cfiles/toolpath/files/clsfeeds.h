// The feeds of markers, for those who write a toolpath.
#pragma once

#include <algorithm>

#include "cfiles/toolpath/clscodes.h"

// The feed of a motion marker: that of its class, with three exceptions.
// - Straight down into material, by a vertical engage or approach, the tool goes no faster than with the plunge feed,
//   which many lower for just that.
// - Lines and arcs out of a cut may lie in standing stock, and are no faster than the cut.
// - A Z translation goes at its share of the cut feed, but no faster than an engage.
inline double cls_FeedOfMotion(const ClsFeeds &feeds, MotionCode code, double zTranslationPercent = 100) {
  if (code == MotionCode::VerticalEngage) return std::min(feeds.plunge, feeds.engage);
  if (code == MotionCode::Approach105) return std::min(feeds.plunge, feeds.approach);
  if (code == MotionCode::Retract116 || code == MotionCode::HRadialRetract) return std::min(feeds.retract, feeds.cut);
  if (code == MotionCode::ZTranslation) return std::min(feeds.cut * zTranslationPercent / 100, feeds.engage);
  return cls_FeedOfClass(feeds, cls_FeedClassOfMotion(code));
}
