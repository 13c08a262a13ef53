// Draws toolpaths in the 3D view, in world coordinates, through display.h.
//
// Straight moves have the colour of their feed class, arcs their own, and holes the palette colours of the paint codes
// of transfer and cut. Moves before the first marker have the colour that the view has set. When an arc can't be
// stroked, what comes before it is drawn and its status returned.
#pragma once

#include <optional>

#include "cfiles/base/host/display.h"
#include "cfiles/toolpath/clslevels.h"

struct ToolpathDisplayStyle {
  RgbColor retract, cut, arc, engage, transfer, approach, plunge, departure;
  int lineWidth = 0;  // for whole toolpaths; 0 leaves the view's
};

// The cut colour for a class without one of its own.
void cls_SetFeedClassColor(const ToolpathDisplayStyle &style, FeedClass feedClass);

// The toolpath keeps its lines until it is edited, so a repaint costs one call for each run of one colour.
Status cls_DrawToolpath(const ToolpathDisplayStyle &style, const ClsToolpath &toolpath);

// Parts, with both records included; a null last record is the end. They go on in the cut colour after an arc.
Status cls_DrawToolpathUpTo(const ToolpathDisplayStyle &style, const ClsToolpath &toolpath, const ClsRecord *last);
Status cls_DrawRecordRange(const ToolpathDisplayStyle &style, const ClsToolpath &toolpath, const ClsRecord &first,
                           FeedClass startClass, const ClsRecord *last);

// The four moves of each hole of a cycle, from the pen, a world point, which follows them. The cursor goes from the
// CYCLE record to the CYCLE/OFF, or the last record. Unless `immediate`, the lines are temporary ones.
void cls_DrawCycleMoves(const ClsToolpath &toolpath, std::optional<Vec3> &pen, const ClsRecord *&cursor,
                        bool immediate);

inline constexpr int kAllLevels = -1;

// The level with this number among those that have a value. When there is none, it draws all, the index becomes
// kAllLevels and there is no value.
Status cls_DrawZLevel(const std::optional<ClsRotaryLine> &fourthAxis, const ToolpathDisplayStyle &style,
                      const ClsToolpath &toolpath, int &levelIndex, std::optional<double> &levelValue);

struct ClsNearestPosition {
  Vec3 position;  // in world coordinates
  int pixels;     // the larger of the distances across and down
};

// The first of the positions that the view shows nearest to a pixel.
std::optional<ClsNearestPosition> cls_PickNearestPosition(const ClsToolpath &toolpath, WindowPoint pixel);
