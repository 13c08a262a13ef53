/*
 * Lays out and ties the counts and depths of roughing and finishing passes, with depth labels and
 * picture supplied by the caller, and greys out each kind's fields by its own switch.
 */
#include "dialogs/groups/passes.h"

Ties<MopCutParams> CountedPasses::CutTies() {
  return {{roughPasses, &Cut::roughPasses},         {roughPassCount, &Cut::roughPassCount},
          {roughDepth, &Cut::roughPassDepth},       {finishPasses, &Cut::finishPasses},
          {finishPassCount, &Cut::finishPassCount}, {finishDepth, &Cut::finishPassDepth}};
}

Group CountedPasses::Describe(const QString &roughLabel, const QString &finishLabel, int picture) {
  return {tr("Stepdown Control "),
          {{Check(1314, tr("Roughing Passes"), roughPasses).AnyCode()},
           {Label(tr("# of Passes")), Number(1316, roughPassCount).AboveZero()},
           {Label(roughLabel), Number(1317, roughDepth)},
           {Check(1315, tr("Finishing Passes"), finishPasses).AnyCode()},
           {Label(tr("# of Passes")), Number(1318, finishPassCount).AboveZero()},
           {Label(finishLabel), Number(1319, finishDepth)}},
          {Picture(1137, picture)}};
}

// The two kinds are independent: with roughing off and finishing on, only the finishing count and
// depth can be edited.
void CountedPasses::UpdateControls() {
  Enable({roughPassCount, roughDepth}, roughPasses);
  Enable({finishPassCount, finishDepth}, finishPasses);
}
