/*
 * Builds the group of cut heights and the group of cutting order for a machining page. Ties carry
 * values between the fields and the cut block, Describe lays out controls over the same fields,
 * and the spin bounds read those fields afresh at each step.
 */
#include "dialogs/groups/levels.h"

#include <cfloat>

// The result holds references to both arguments, so they must outlive it. With a bottom of 0, a
// top of 0.1 can't step down to 0, but a top of -5 may still climb towards it.
Bound AboveBottom(const std::int32_t &topOn, const double &bottom) {
  return [&](double before, double after) { return topOn && (after > before || after > bottom) ? after : before; };
}

Bound BelowTop(const std::int32_t &bottomOn, const double &top) {
  return [&](double before, double after) { return bottomOn && (after < before || after < top) ? after : before; };
}

Ties<MopCutParams> LevelRange::CutTies() {
  // DBL_MAX marks an open top and -DBL_MAX an open bottom.
  return {{topOn, &Cut::useGivenZ},
          UnlessNotSet<Cut>(topZ, &Cut::givenZ, DBL_MAX, scene.PartOrOrigin().max.z),
          {bottomOn, &Cut::useBottomZ},
          UnlessNotSet<Cut>(bottomZ, &Cut::bottomZ, -DBL_MAX, scene.PartOrOrigin().min.z),
          {clearFlats, &Cut::clearFlats}};
}

Group LevelRange::Describe() {
  const double step = scene.LengthStep();
  return {
      tr("Cut Levels"),
      {{Check(1131, tr("Top (T)"), topOn).AnyCode(), Number(1077, topZ).Spin(1135, step, AboveBottom(topOn, bottomZ))},
       {Check(1132, tr("Bottom (B)"), bottomOn).AnyCode(),
        Number(1079, bottomZ).Spin(1136, step, BelowTop(bottomOn, topZ))},
       {Check(1130, tr("Clear Flats (F)"), clearFlats)}},
      {Picture(1138, 219)}};
}

void LevelRange::UpdateControls() {
  Enable(topZ, topOn);
  Enable(bottomZ, bottomOn);
}

Group LevelOrder::Describe() {
  return {tr("Cut Levels Ordering"),
          {{Option(1048, tr("Level First"), depthFirst, 0)},
           {Option(1049, tr("Depth First"), depthFirst, 1).AlsoWhile([this] { return depthFirst; })}},
          {Picture(1139, [this] { return depthFirst ? 273 : 274; })}};
}
