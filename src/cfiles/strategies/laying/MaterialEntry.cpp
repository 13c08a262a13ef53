/*
 * Puts a way down before a pass: a vertical line if the block asks for no usable ramp, else the
 * first ramp that fits. The ramps are tried in turn, and `entry` carries the result between the
 * tries: as long as it is empty, none has fitted. The kind that the block names goes first, and
 * the ramp along the pass is the last resort.
 */
#include "cfiles/strategies/laying/MaterialEntry.h"

#include "cfiles/base/geometry/bs.h"
#include "cfiles/passes/PassCodes.h"
#include "cfiles/passes/leads/TAHOffset.h"
#include "cfiles/passes/links/LeadChecks.h"
#include "cfiles/trace/TraceMake.h"

namespace {

constexpr double kFlattestRamp = 0.05, kSteepestRamp = 89.9;  // degrees

bool AsksForRamp(const MopEntryExitParams &block) {
  using enum MaterialEntry;
  const MaterialEntry type = block.inMaterialEntryType;
  return (type == PathRamp || type == LinearRamp || type == HelixRamp) && block.rampAngleDeg >= kFlattestRamp &&
         block.rampAngleDeg <= kSteepestRamp;
}

void AppendLine(MotionCode code, const Vec3 &from, const Vec3 &to, TraceList &passes) {
  bslist_Append(trace_MakeLineNode(from, to), passes)->motionCode = code;
}

// Leaves `entry` empty for a ramp that is null or meets the part.
Status TryRamp(MotionCode code, Owned<Trace> ramp, const Vec3 &start, PathRun &run, std::optional<TraceList> &entry) {
  if (!ramp) return Status::Ok;
  const Vec3 end = trace_LastPosition(*ramp), way[] = {start, end};
  bool collides = false;
  // Two ways are checked: the ramp itself, and the straight line from its end to the start of the
  // pass, which becomes the connection below. Only when both are free is `entry` filled, so a
  // refused ramp leaves it empty for the next try.
  QX_TRY(passlink_TraceCollidesAwayFromEnd(TraceEnd::End, *ramp, run.projector, collides));
  if (!collides) QX_TRY(passlink_ShapeCollides(true, way, run.projector, collides));
  if (collides) return Status::Ok;
  bslist_Append(pass_Make(code, std::move(ramp)), entry.emplace());
  if (Distance(end, start) > kPointTolerance) AppendLine(kPassConnection, end, start, *entry);
  return Status::Ok;
}

}  // namespace

Status path_MakeMaterialEntry(PathRun &run, const NestNode &region, const Trace &pass, double top,
                              std::optional<TraceList> &entry) {
  const MopEntryExitParams &block = run.entryExit;
  const Vec3 start = trace_FirstPosition(pass);
  entry.reset();
  if (!AsksForRamp(block)) {
    const Vec3 above = start + kAxisZ * block.verticalApproachDistance;
    entry.emplace();
    // Without an approach distance the list stays empty but present. That differs from no list at
    // all, which means that no entry was found.
    if (above.z > start.z + kPointTolerance) AppendLine(kPassVerticalEntry, above, start, *entry);
    return Status::Ok;
  }
  const RampSite site{region, pass, run.transferHeight};
  const double angle = block.rampAngleDeg * kRadiansPerDegree;
  // The block's height is raised if it would start the ramp in the material. With the top at 10, a
  // clearance of 2 and a start at 5, it is at least 7.
  const double height = std::max(block.rampHeight, top + run.linkClearance - start.z);
  if (block.inMaterialEntryType == MaterialEntry::HelixRamp) {
    QX_TRY(TryRamp(kPassHelixRamp, TAHOffset_MakeHelixRamp(site, height, angle, block.helixRadius), start, run, entry));
  } else if (block.inMaterialEntryType == MaterialEntry::LinearRamp) {
    QX_TRY(
        TryRamp(kPassZigzagRamp, TAHOffset_MakeZigzagRamp(site, height, block.rampDistance, angle), start, run, entry));
  }
  if (entry) return Status::Ok;
  // The third value is the length along the slope: a height of 7 at 30 degrees takes 14.
  // AsksForRamp has ruled out angles near zero, for which this would grow without bound.
  return TryRamp(kPassPathRamp, TAHOffset_MakePathRamp(site, run.stepover / 4, height / std::sin(angle), angle), start,
                 run, entry);
}
