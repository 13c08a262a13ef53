/*
 * Compares where operations cross the part now with where the new default clearance would take
 * them, and gives it to those that would rise. Operations on the fourth axis are compared by their
 * distance from the rotary axis, the others by their height in their own coordinate system. The
 * defaults in the part must already hold the new choice when this runs, with `before` holding the
 * old one. One question covers the whole list, and nothing is changed until it is answered with
 * Yes.
 */
#include "CmdTargets/operations/LowClearances.h"

#include "CmdTargets/operations/MopMan.h"
#include "CmdTargets/operations/OperationEdits.h"
#include "CmdTargets/operations/OperationRules.h"
#include "cfiles/base/geometry/bs.h"
#include "cfiles/strategies/PathSetup.h"
#include "cfiles/strategies/rotary/RotaryLinks.h"
#include "cfiles/toolpath/clsmeasure.h"
#include "cfiles/toolpath/tools/MTOOLShape.h"

namespace {

// A mill counts with its largest radius, wherever on its shape that lies, and an operation without
// a tool as a point.
double ToolRadius(const MopRecord &op) {
  if (!op.tool) return 0;
  return op.tool->mill ? MTOOL_LargestRadius(*op.tool->mill) : op.tool->drill->radius;
}

// Whether the transfers of an operation also clear the curves. Finishing and roughing know the part alone: the curves
// round an area may be drawn at any height.
bool KnowsCurves(const MopRecord &op) {
  return !job_FinishesPart(op.type) && !rules_Find(op.type)->levelsFollowPart && op.type != MopType::ReversePostMilling;
}

// All boxes are measured in the frame `in`, or in the model's own coordinates if that frame isn't
// a local one, so they may only be compared with heights in the same frame.
JobBoxes BoxesFor(const MopRecord &op, const CoordFrame &in, const PartModel &part) {
  const CoordFrame *frame = part_IsLocalFrame(in) ? &in : nullptr;
  JobBoxes boxes{.part = part.database.ComputeBoundingBox(kAllSurfaces, frame)};
  if (KnowsCurves(op)) boxes.curves = part.database.ComputeBoundingBox(kAllCurves, frame);
  const BoundingBox *partBox = bbox_IsValid(boxes.part) ? &boxes.part : nullptr;
  if (part.GetStock()) (void)stock_GetBox(frame, partBox, *part.GetStock(), boxes.stock);
  return boxes;
}

// The distance from the rotary axis at which the operation would cross with this clearance; 0 if it can't be computed.
double RadiusWith(const MopClearanceParams &clearance, const MopRecord &op, PartModel &part) {
  const auto &[entryExit, cut] = *op.strategy;
  const RotaryAxis axis{part.machine.primaryCentre, part.machine.primaryAxis};
  const RotaryJob job{axis, BoxesFor(op, {}, part), cut, entryExit, clearance};
  const bool engraves = op.type == MopType::FourthAxisEngraving;
  const double layers = cut.useGivenZ ? cut.givenZ : 0;
  // With a part radius of 40, a stock of 0.5 and a given Z of 2 the result is 42.5. A negative sum
  // counts as 0, so it never brings the tool closer than the part itself.
  const double partRadius = engraves ? axis.RadiusOf(bbox_IsValid(job.boxes.part) ? job.boxes.part : job.boxes.curves)
                                     : Path4_RadiusOf(part.GetPartGeometry(), axis) + std::max(cut.stock + layers, 0.0);
  double radius = 0;
  return Path4_ComputeClearanceRadius(job, partRadius, ToolRadius(op), radius) == Status::Ok ? radius : 0;
}

// The height at which the operation crosses now. A good toolpath tells it best: the tool may have to cross higher than
// it was asked to.
double HeightOf(const MopRecord &op, const JobBoxes &boxes, const PartModel &part) {
  // A toolpath from before a change of the clearance still shows the old crossing, so both flags
  // must be clear.
  const bool isGood = (mop_GetOutdatedParts(op) & (kMopToolpathOutdated | kMopClearanceChanged)) == 0;
  if (isGood) return cls_HighestZ(*op.toolpath) - mopedit_PointAboveTip(op, part);
  double height = 0;
  (void)path_ComputeSafeClearance(boxes, ToolRadius(op), *op.clearance, boxes.curves.max.z, height);
  return height;
}

// Whether the operation crosses lower than this clearance asks for.
bool LiftsOverTable(const MopClearanceParams &clearance, const MopRecord &op, const PartModel &part) {
  const JobBoxes boxes = BoxesFor(op, part.GetOperationMcs(&op), part);
  double height = 0;
  return path_ComputeClearanceZ(boxes, ToolRadius(op), clearance, height) == Status::Ok &&
         height > HeightOf(op, boxes, part) + bs_GetTolerance(Tolerance::General);
}

// The cheap tests come first, as the last step may measure the part's geometry.
bool IsLifted(const MopRecord &op, MachiningDefaults &before, PartModel &part) {
  const MopClearanceParams &next = part.GetDefaults().ClearanceFor(op.type);
  if (!op.clearance || !mopman_IsAvailable(op.type)) return false;
  if (path_IsSameClearance(next, before.ClearanceFor(op.type)) || path_IsSameClearance(next, *op.clearance))
    return false;
  if (op.type == MopType::ReversePostMilling && !op.strategy->cut.projectToPart()) return false;
  // The address tells whether this is the fourth-axis clearance, so `next` must stay a reference:
  // with a copy this would be false for every operation.
  const bool isRadius = &next == &part.GetDefaults().clearance4;
  const bool isHeight = next.clearanceMode == ClearanceMode::Absolute && !isRadius;
  // A height of 50 above one zero is another place than 50 above a second one. A radius counts
  // from the axis, so it is exempt.
  if (isHeight && part.FindZeroOperation(&op) != part.FindZeroOperation(nullptr)) return false;
  if (!mop_IsFourthAxis(op)) return LiftsOverTable(next, op, part);
  return RadiusWith(next, op, part) > RadiusWith(*op.clearance, op, part) + bs_GetTolerance(Tolerance::General);
}

// Whether its cuts are joined below the clearance. Some kinds never do that, whatever is set.
bool Skims(const MopRecord &op) {
  using enum MopType;
  // Hole cycles have a retract mode of their own, and the link mode isn't asked for them.
  if (op.holeAux) return op.holeAux->retractMode == HoleRetract::Skim;
  const bool crossesHigh = op.type == HolePocketing || op.type == ThreadMilling || op.type == ReMachining ||
                           mop_IsFourthAxis(op) ||
                           (op.type == Engraving && op.strategy->cut.engraveControl() == EngraveControl::OnCurves);
  return !crossesHigh && op.strategy->entryExit.linkMode == LinkMode::Skim;
}

bool Accepts(const std::vector<MopRecord *> &lower) {
  const auto skimming = std::ranges::count_if(lower, [](const MopRecord *op) { return Skims(*op); });
  const UserText question{
      0,
      "Operations that cross the part below the new clearance: %1.  Use the new clearance for them as well?",
      {std::to_string(lower.size())}};
  if (skimming == 0) return appsup_Ask(question);
  // With five operations, two of them skimming, the first text with its 5 becomes %1 and the 2
  // follows, so the user still answers only once.
  return appsup_Ask(
      {0,
       "%1\n\nOperations that will still move lower between their cuts, because their Cut Transfer is \"Skim\": %2.",
       {appsup_Text(question), std::to_string(skimming)}});
}

}  // namespace

void clearances_OfferHigher(MachiningDefaults before, PartModel &part) {
  std::vector<MopRecord *> lower;
  for (const Owned<MopRecord> &op : part.GetOperationRing()) {
    // The list is complete before anything changes, because the question needs its length.
    if (IsLifted(*op, before, part)) lower.push_back(op.get());
  }
  if (lower.empty() || !Accepts(lower)) return;
  for (MopRecord *op : lower) {
    op->clearance = part.GetDefaults().ClearanceFor(op->type);
    // The copy brought along the id of the defaults, so each operation gets a new one.
    op->clearance->id = NextObjectId();
    part.GetClearanceExtents(op, *op->clearance);
  }
  part.NoteOperationEdit();
  part.UpdateAllViews(HintClearanceChanged);
}
