#include "cppfiles/view/front/drawables.h"

#include "cfiles/toolpath/clscircle.h"

namespace {

// The points along a picked piece of the toolpath, in the toolpath's frame. Each end of the piece names the position at
// which it lies, or at which its move starts. Such a move is cut short.
std::vector<Vec3> PointsOf(const ClsPickPair &pair, const ClsToolpath *toolpath) {
  std::vector<Vec3> points{pair.start.point};
  ClsMoveFinder finder;
  ElemArray<Vec3> arc;
  const ClsRecord *record = toolpath && pair.start.record != pair.end.record ? pair.start.record : nullptr;
  for (; record; record = record == pair.end.record ? nullptr : bslist_Next(record, toolpath->records)) {
    const std::optional<ClsMove> move = finder.Take(*record);
    if (!move || record == pair.start.record) continue;
    if (move->arc && cls_StrokeMoveFixed(*move, arc) == Status::Ok) points.insert(points.end(), arc.begin(), arc.end());
    points.push_back(record->position());
  }
  points.push_back(pair.end.point);
  return points;
}

}  // namespace

void ToolpathHighlight::Show(const ClsToolpath *toolpath, const ClsPickRing &picked) {
  Clear();
  for (const ClsPickPair &pair : cls_PickPairs(picked)) {
    for (Vec3 &point : pieces.emplace_back(PointsOf(pair, toolpath))) {
      if (toolpath) point = ToWorld(toolpath->msys, point);
    }
  }
}
