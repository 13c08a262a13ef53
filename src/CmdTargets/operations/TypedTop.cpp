/*
 * Checks the typed top of a new operation against the zeros for which earlier ones were typed, and
 * either switches it off or adds a doubt.
 */
#include "CmdTargets/operations/TypedTop.h"

#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/host/remarks.h"
#include "cfiles/base/text/text.h"

namespace {

// Whether heights from both zeros mean the same. They do if one zero only lies to the side of the other.
bool AreHeightsEqual(const HeightZero &a, const HeightZero &b) {
  if (a.setMcs == b.setMcs) return true;
  // With z up in both frames, an origin moved by (50, 0, 0) has a rise of 0, so the heights agree;
  // one moved by (50, 0, 5) has a rise of 5, and they don't.
  const double rise = Dot(b.frame.origin - a.frame.origin, b.frame.axes.z);
  return bs_PointsEqualTol(a.frame.axes.z, b.frame.axes.z, kPointTolerance) &&
         std::abs(rise) <= bs_GetTolerance(Tolerance::General);
}

bool CutsFromTypedTop(MopType type) {
  using enum MopType;
  constexpr MopType kAlongCurves[] = {Pocketing,         AdvancedPocketing, PocketFinishing, Profiling,
                                      AdvancedProfiling, ReMachining,       Engraving};
  return std::ranges::count(kAlongCurves, type) > 0;
}

}  // namespace

HeightZero typedtop_ZeroOfNew(const PartModel &part) {
  const MopRecord *setMcs = part.FindZeroOperation(nullptr);
  const CoordFrame frame = part.GetOperationMcs(nullptr);
  const BoundingBox surfaces = part.database.ComputeBoundingBox(kAllSurfaces, &frame);
  // Birth 0 stands for no zero operation, and NAN for a part without surfaces, which has no top.
  return {setMcs ? setMcs->birth : 0, frame, bbox_IsValid(surfaces) ? surfaces.max.z : NAN};
}

void typedtop_DropOther(const PartModel &part, MopRecord &record) {
  if (!CutsFromTypedTop(record.type)) return;
  const std::optional<HeightZero> last = part.setup.sheets.ZeroOf(record.type, part.GetUnitMode());
  // Without an earlier zero there is nothing to compare, so the record stays as it is. Only the
  // switch is cleared; givenZ keeps its number.
  if (last && !AreHeightsEqual(*last, typedtop_ZeroOfNew(part))) record.strategy->cut.useGivenZ = 0;
}

void typedtop_DoubtOfLowerSide(const MopRecord &record, const PartModel &part) {
  if (!CutsFromTypedTop(record.type)) return;
  if (!part.setup.sheets.HasTopOfLowerSide(typedtop_ZeroOfNew(part), part.GetUnitMode(), record)) return;
  remarks_AddDoubt({0,
                    "\"Top (T)\" is still %1, the height of a lower side of the part.  Type the height of this side.",
                    {text_Format("%.6g", record.strategy->cut.givenZ)}});
}
