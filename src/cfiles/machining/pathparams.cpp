/*
 * Turns a block of clearance parameters into a height in Z, and a block of cut parameters into a
 * distance between passes. The heights build on one another: path_ComputeClearanceZ works from the
 * boxes, path_ComputeClearanceOverStock adds the stock that the boxes lack, and
 * path_ComputeSafeClearance lifts a result that is too low for path_MaterialTop. Nothing is kept
 * between calls. When a status other than Ok comes back from these functions' own checks, the
 * output argument has not been written.
 */
#include "cfiles/machining/pathparams.h"

#include "cfiles/base/geometry/bs.h"
#include "cfiles/toolpath/tools/MTOOLShape.h"

namespace {

constexpr double kPercent = 0.01;

double TopOr(const BoundingBox &box, double otherwise) { return bbox_IsValid(box) ? box.max.z : otherwise; }

// The field that the chosen mode reads. Automatic has none, so 0 makes two automatic blocks
// compare equal whatever their other fields hold.
double ValueInForce(const MopClearanceParams &clearance) {
  switch (clearance.clearanceMode) {
    case ClearanceMode::AbovePart: return clearance.partOffset;
    case ClearanceMode::AboveStock: return clearance.stockOffset;
    case ClearanceMode::Absolute: return clearance.clearanceZ;
    default: return 0;
  }
}

// Radius 5 with corner radius 1 leaves a flat of 2 * 4 = 8. With corner radius 5 no flat is left,
// and the full diameter of 10 is used, so that a percentage still gives a step.
double EffectiveDiameter(const MillToolRecord &tool) {
  const double flat = tool.radius - tool.cornerRadius;
  return 2 * (flat > kPointTolerance ? flat : tool.radius);
}

double LeastClearance(double offset) { return std::max(offset, bs_IsMetric() ? 5.0 : 0.2); }

// 0 when there is none.
double Stepover(const MopCutParams &cut, const MillToolRecord &tool, const BoundingBox *box, ScallopShape scallop) {
  switch (cut.stepoverMode) {
    case StepoverMode::PassCount:
      if (!box || cut.passCount <= 0) return 0;
      // The outermost passes lie half a width beyond the box, and n passes have n - 1 gaps: 90 in
      // Y, a width of 10 and 5 passes give 100 / 4 = 25. A single pass has no gap to divide by, so
      // it takes half the span, here 50.
      return (bbox_Size(*box).y + EffectiveDiameter(tool)) / (cut.passCount == 1 ? 2 : cut.passCount - 1);
    case StepoverMode::Distance: return cut.stepoverDistance;
    case StepoverMode::Percent: return cut.stepoverPercent * EffectiveDiameter(tool) * kPercent;
    case StepoverMode::Scallop:
      // The negated test also catches NaN. The 0 returned here, like that of value_or below, ends
      // as BadStepover in path_ComputeStepover.
      if (!(cut.scallopHeight > kZeroTolerance)) return 0;
      return scallop == ScallopShape::Sphere ? MTOOL_SphereCutWidthAtDepth(cut.scallopHeight, tool)
                                             : MTOOL_CutWidthAtDepth(cut.scallopHeight, tool).value_or(0);
    default: return 0;
  }
}

}  // namespace

bool path_IsSameClearance(const MopClearanceParams &a, const MopClearanceParams &b) {
  return a.clearanceMode == b.clearanceMode && std::abs(ValueInForce(a) - ValueInForce(b)) <= kPointTolerance;
}

Status path_ComputeClearanceZ(const JobBoxes &boxes, double offset, const MopClearanceParams &clearance,
                              double &height) {
  const double partTop = TopOr(bbox_Union(boxes.part, boxes.curves), 0), stockTop = TopOr(boxes.stock, partTop);
  switch (clearance.clearanceMode) {
    case ClearanceMode::Automatic: height = std::max(partTop, stockTop) + LeastClearance(offset); break;
    case ClearanceMode::AbovePart: height = partTop + clearance.partOffset; break;
    case ClearanceMode::AboveStock: height = stockTop + clearance.stockOffset; break;
    case ClearanceMode::Absolute: height = clearance.clearanceZ; break;
    default: return Status::BadClearance;
  }
  return Status::Ok;
}

Status path_ComputeClearanceOverStock(const JobBoxes &boxes, double offset, const MopClearanceParams &clearance,
                                      double &height) {
  QX_TRY(path_ComputeClearanceZ(boxes, offset, clearance, height));
  const bool stockCounts =
      clearance.clearanceMode == ClearanceMode::Automatic || clearance.clearanceMode == ClearanceMode::AboveStock;
  // For a missing stock, the call above took the top of part and curves, so the rise is still to
  // be added: block tops of 25 and 20 add 5. A negative rise counts as 0 and can't lower the
  // height.
  if (stockCounts && !bbox_IsValid(boxes.stock)) height += std::max(0.0, clearance.stockTop - clearance.partTop);
  return Status::Ok;
}

double path_MaterialTop(const JobBoxes &boxes, const MopClearanceParams &clearance, double cutTop) {
  const double top = std::max(cutTop, TopOr(boxes.part, cutTop));
  // With a part top of 10, no stock, and block tops of 15 and 10, this gives 10 + 15 - 10 = 15. If
  // the block puts the stock below the part, the outer maximum keeps `top`.
  return std::max(top, TopOr(boxes.stock, top + clearance.stockTop - clearance.partTop));
}

Status path_ComputeSafeClearance(const JobBoxes &boxes, double offset, const MopClearanceParams &clearance,
                                 double cutTop, double &height) {
  QX_TRY(path_ComputeClearanceOverStock(boxes, offset, clearance, height));
  const double top = path_MaterialTop(boxes, clearance, cutTop);
  // A height level with the material is replaced too, and so is NaN, because the comparison is
  // negated.
  if (!(height > top + bs_GetTolerance(Tolerance::General))) height = top + LeastClearance(offset);
  return Status::Ok;
}

Status path_ComputeStepover(const MopCutParams &cut, const MillToolRecord &tool, const BoundingBox *box,
                            ScallopShape scallop, double &stepover) {
  const double step = Stepover(cut, tool, box, scallop);
  if (!(step > kPointTolerance)) return Status::BadStepover;
  stepover = step;
  return Status::Ok;
}
