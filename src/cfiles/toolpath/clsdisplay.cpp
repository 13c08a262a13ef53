/*
 * Turns the records of a toolpath into strips of world points, each with an ink that names a
 * colour without fixing it, and then sends the strips to the display. Draughtsman walks the
 * records and builds the strips, handing cycles to WalkCycle, and Show looks up the colours in the
 * style. The strips of a whole toolpath are kept with it and used again until its id, edit count
 * or frame differs; those of a part are built for each call. Temporary cycle lines and the picking
 * of positions go to the display without strips.
 */
#include "cfiles/toolpath/clsdisplay.h"

#include <vector>

#include "cfiles/toolpath/clscircle.h"
#include "cfiles/toolpath/clscycle.h"

// The lines of a toolpath, free of any style.
struct ClsDrawing {
  // Unchanged sets no colour before drawing, OfClass and OfPalette go by the strip's feed class,
  // and OfArc takes the arc colour of the style.
  enum class Ink { Unchanged, OfClass, OfArc, OfPalette };

  // A polyline of one colour.
  struct Strip {
    Ink ink = Ink::Unchanged;
    FeedClass feedClass = FeedClass::Cut;
    // A range in `points`. Indices stay good while that vector grows, which pointers into it would
    // not.
    std::size_t first = 0, count = 0;
  };

  std::vector<Vec3> points;
  std::vector<Strip> strips;
  Status status = Status::Ok;

  // The toolpath's state when it was drawn.
  ObjectId id = 0;
  // Compared together with the id and the frame in DrawingOf. The frame counts because the points
  // are already in world coordinates.
  std::uint64_t editCount = 0;
  CoordFrame msys;
};

namespace {

using Ink = ClsDrawing::Ink;

DisplayColor PaletteColorOf(FeedClass feedClass) {
  return static_cast<DisplayColor>(cls_PaintCodeOfFeedClass(feedClass));
}

// Calls `lineTo(feedClass, point)` for each move; it must bring the pen there. Gives the record that ends the cycle.
template <class LineTo>
const ClsRecord *WalkCycle(const ClsToolpath &toolpath, const ClsRecord *at, const ClsRecord *last,
                           std::optional<Vec3> &pen, LineTo &&lineTo) {
  const CoordFrame &msys = toolpath.msys;
  // Stays empty when a keyword can't be read as a cycle, and the positions after it are then
  // passed over.
  std::optional<ClsCycle> cycle;
  for (;; at = at->next) {
    if (cls_OpensCycle(*at)) cycle = cls_CycleOpenedBy(*at);
    if (at->kind == ClsKind::Goto && cycle) {
      // The height of the pen is taken in the toolpath's own frame, since holes are laid out along
      // its Z axis. With the pen at z 50, the top at 0, a clearance of 2 and a depth of 14, the
      // tool visits z 50, 2, -14 and 2, and the next hole is approached at 2.
      const auto [over, above, bottom] =
          cls_HoleMoves(*cycle, at->position(), pen ? std::optional(ToLocal(msys, *pen).z) : std::nullopt);
      // Without a pen `over` is the same point as `above`, so the first two lines have no length.
      if (!pen) pen = ToWorld(msys, over);
      for (const Vec3 &point : {over, above}) lineTo(FeedClass::Transfer, ToWorld(msys, point));
      for (const Vec3 &point : {bottom, above}) lineTo(FeedClass::Cut, ToWorld(msys, point));
    }
    // Checked after the hole is drawn, so a hole at the last record still counts.
    if (at == last || cls_ClosesCycle(*at) || !bslist_Next(at, toolpath.records)) return at;
  }
}

enum class Extent { Whole, Part };

class Draughtsman {
 public:
  Draughtsman(const ClsToolpath &of, Extent what) : toolpath(of), extent(what) {}

  // Also remembers the class, so that DrawMove can go back to it after an arc.
  void SetClass(FeedClass feedClass) { SetInk(Ink::OfClass, classInForce = feedClass); }

  // Good for one call, as the drawing is moved out at the end. On a failed arc the loop stops, and
  // the strips so far are returned along with the status.
  ClsDrawing Draw(const ClsRecord *at, const ClsRecord *last) {
    for (; at && drawing.status == Status::Ok; at = at == last ? nullptr : bslist_Next(at, toolpath.records)) {
      if (const FeedClass set = cls_FeedClassSetBy(*at); set != FeedClass::None) SetClass(set);
      if (const std::optional<ClsMove> move = finder.Take(*at)) drawing.status = DrawMove(*move);
      // DrawCycle gives the record that ended the cycle, and the loop steps on from there, so
      // holes aren't drawn again as plain moves. The positions of a cycle that can't be read are
      // left to the move finder like any others.
      if (cls_OpensCycle(*at) && cls_CycleOpenedBy(*at)) at = DrawCycle(at, last);
    }
    return std::move(drawing);
  }

 private:
  // Only notes the ink. LineTo opens the strip when there is a line to put in it, so changes of
  // class without a move between them leave no empty strips.
  void SetInk(Ink ink, FeedClass feedClass) {
    if (next.ink == ink && next.feedClass == feedClass) return;
    next = {ink, feedClass};
    stripOpen = false;
  }

  void LineTo(const Vec3 &point) {
    // The first point of all only places the pen.
    const std::optional<Vec3> from = std::exchange(pen, point);
    if (!from) return;
    // A new strip repeats the point where the last one ended, so that the lines join. For A, B and
    // C with a change of ink at B, the points are A, B, B, C, and the second strip starts at 2
    // with a count of 2.
    if (!std::exchange(stripOpen, true)) {
      drawing.strips.push_back({next.ink, next.feedClass, drawing.points.size(), 1});
      drawing.points.push_back(*from);
    }
    drawing.points.push_back(point);
    ++drawing.strips.back().count;
  }

  Status DrawMove(const ClsMove &move) {
    if (!move.arc) {
      LineTo(ToWorld(toolpath.msys, move.to->position()));
      return Status::Ok;
    }
    // Leaves before the ink changes or a point is added, so a failed arc adds nothing to the
    // drawing.
    QX_TRY(cls_StrokeMoveFixed(move, arcPoints));
    SetInk(Ink::OfArc, FeedClass::Cut);
    // Point 0 is left out; the first chord runs from the pen to point 1.
    for (int i = 1; i < arcPoints.size(); ++i) LineTo(ToWorld(toolpath.msys, arcPoints[i]));
    SetInk(Ink::OfClass, extent == Extent::Whole ? classInForce : FeedClass::Cut);
    return Status::Ok;
  }

  const ClsRecord *DrawCycle(const ClsRecord *cycle, const ClsRecord *last) {
    // WalkCycle reads the same `pen` that LineTo moves, and so gets the height for each hole from
    // the end of the one before.
    const ClsRecord *end = WalkCycle(toolpath, cycle, last, pen, [&](FeedClass feedClass, const Vec3 &point) {
      SetInk(Ink::OfPalette, feedClass);
      LineTo(point);
    });
    // `classInForce` is left as it was, so an arc after the cycle still returns to the class of
    // the last marker.
    if (extent == Extent::Whole) SetInk(Ink::OfClass, FeedClass::Transfer);
    // The finder was not shown the records inside the cycle, so what it remembers is from before
    // the first hole.
    finder = {};
    return end;
  }

  const ClsToolpath &toolpath;
  Extent extent;
  ClsDrawing drawing;
  ClsDrawing::Strip next;
  bool stripOpen = false;
  FeedClass classInForce = FeedClass::Cut;
  std::optional<Vec3> pen;
  ClsMoveFinder finder;
  ElemArray<Vec3> arcPoints;
};

Status Show(const ToolpathDisplayStyle &style, const ClsDrawing &drawing) {
  for (const ClsDrawing::Strip &strip : drawing.strips) {
    const std::span<const Vec3> points = std::span(drawing.points).subspan(strip.first, strip.count);
    if (strip.ink == Ink::OfClass) cls_SetFeedClassColor(style, strip.feedClass);
    if (strip.ink == Ink::OfArc) display_SetColorRgb(style.arc);
    if (strip.ink != Ink::OfPalette) display_DrawPolyline(points);
    // Palette colours are given line by line, so these strips can't be drawn as one polyline. For
    // other inks the loop doesn't run.
    for (std::size_t i = 1; strip.ink == Ink::OfPalette && i < points.size(); ++i) {
      display_DrawColoredLine(PaletteColorOf(strip.feedClass), points[i - 1], points[i]);
    }
  }
  return drawing.status;
}

// The style is not part of the check, since strips hold inks and not colours. A drawing that ended
// at a failed arc is kept too, with its status. The reference holds until the toolpath's drawing
// is replaced or dropped.
const ClsDrawing &DrawingOf(const ClsToolpath &toolpath) {
  const ClsDrawing *kept = toolpath.drawing.get();
  if (kept && kept->id == toolpath.id && kept->editCount == toolpath.editCount && kept->msys == toolpath.msys) {
    return *kept;
  }
  toolpath.drawing.reset();
  ClsDrawing drawing = Draughtsman(toolpath, Extent::Whole).Draw(toolpath.records.head, nullptr);
  drawing.id = toolpath.id;
  drawing.editCount = toolpath.editCount;
  drawing.msys = toolpath.msys;
  toolpath.drawing = std::make_shared<ClsDrawing>(std::move(drawing));
  return *toolpath.drawing;
}

RgbColor ColorOf(const ToolpathDisplayStyle &style, FeedClass feedClass) {
  switch (feedClass) {
    case FeedClass::Engage: return style.engage;
    case FeedClass::Transfer: return style.transfer;
    case FeedClass::Retract: return style.retract;
    case FeedClass::Approach: return style.approach;
    case FeedClass::Plunge: return style.plunge;
    case FeedClass::Depart: return style.departure;
    default: return style.cut;
  }
}

}  // namespace

void cls_SetFeedClassColor(const ToolpathDisplayStyle &style, FeedClass feedClass) {
  display_SetColorRgb(ColorOf(style, feedClass));
}

Status cls_DrawToolpath(const ToolpathDisplayStyle &style, const ClsToolpath &toolpath) {
  const ClsDrawing &drawing = DrawingOf(toolpath);
  if (style.lineWidth == 0) return Show(style, drawing);
  // The call gives back the width that was set before, which is restored below whatever the
  // status.
  const double viewsWidth = display_SetLineWidth(display_LineWidthOfThickness(style.lineWidth));
  const Status status = Show(style, drawing);
  display_SetLineWidth(viewsWidth);
  return status;
}

Status cls_DrawToolpathUpTo(const ToolpathDisplayStyle &style, const ClsToolpath &toolpath, const ClsRecord *last) {
  return Show(style, Draughtsman(toolpath, Extent::Part).Draw(toolpath.records.head, last));
}

Status cls_DrawRecordRange(const ToolpathDisplayStyle &style, const ClsToolpath &toolpath, const ClsRecord &first,
                           FeedClass startClass, const ClsRecord *last) {
  Draughtsman draughtsman(toolpath, Extent::Part);
  // The range may begin after the marker that set its class, so the caller has to name it.
  draughtsman.SetClass(startClass);
  return Show(style, draughtsman.Draw(&first, last));
}

void cls_DrawCycleMoves(const ClsToolpath &toolpath, std::optional<Vec3> &pen, const ClsRecord *&cursor,
                        bool immediate) {
  const auto drawLine = immediate ? display_DrawColoredLine : display_DrawTempLine;
  // The pen can be dereferenced because WalkCycle fills it before the first line. The cursor must
  // not be null on entry.
  cursor = WalkCycle(toolpath, cursor, nullptr, pen, [&](FeedClass feedClass, const Vec3 &point) {
    drawLine(PaletteColorOf(feedClass), *std::exchange(pen, point), point);
  });
}

Status cls_DrawZLevel(const std::optional<ClsRotaryLine> &fourthAxis, const ToolpathDisplayStyle &style,
                      const ClsToolpath &toolpath, int &levelIndex, std::optional<double> &levelValue) {
  int index = 0;
  for (ClsZLevel level; levelIndex >= 0 && cls_NextZLevel(fourthAxis, toolpath, level);) {
    // `index` goes up only for levels with a value. If just the first and third levels have one,
    // number 1 is the third level.
    if (!level.value || index++ != levelIndex) continue;
    levelValue = level.value;
    return cls_DrawRecordRange(style, toolpath, *level.marker, level.startClass, level.last);
  }
  levelIndex = kAllLevels;
  levelValue.reset();
  return cls_DrawToolpath(style, toolpath);
}

std::optional<ClsNearestPosition> cls_PickNearestPosition(const ClsToolpath &toolpath, WindowPoint pixel) {
  constexpr int kOutOfReach = 100000;
  std::optional<ClsNearestPosition> nearest;
  for (const ClsRecord &record : toolpath.records) {
    if (!record.IsPosition()) continue;
    const Vec3 position = ToWorld(toolpath.msys, record.position());
    const WindowPoint shown = display_WorldToWindow(position);
    // Widened to 64 bits so that far-off window coordinates can't overflow the subtraction. A
    // position shown 3 across and 4 down from the pixel is at 4.
    const auto pixels = std::max(std::abs(std::int64_t{shown.x} - pixel.x), std::abs(std::int64_t{shown.y} - pixel.y));
    // Strictly less, so the first of several equally near positions wins. The limit also keeps the
    // distance within an int.
    if (pixels < (nearest ? nearest->pixels : kOutOfReach)) nearest = {position, static_cast<int>(pixels)};
  }
  return nearest;
}
