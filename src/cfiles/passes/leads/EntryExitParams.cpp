/*
 * Turns the entry/exit block of an operation into the one form that the lead builders read,
 * choosing fields by the type of operation. Ramps come from IntoMaterial, which pocketing and
 * facing start from; level leads at both ends come from FromTheSide, which profiling and engraving
 * start from. What a builder leaves unset keeps its default, which means no such lead. Degrees
 * become radians here, and lengths pass unchanged.
 */
#include "cfiles/passes/leads/EntryExitParams.h"

#include <algorithm>

#include "cfiles/base/geometry/bs.h"

namespace {

// A lead never turns towards the wall: a negative angle counts as 0.
SideLead LineOrArc(LeadKind kind, double length, double degrees, double radius) {
  return {kind, length, std::max(degrees, 0.0) * kRadiansPerDegree, radius};
}

// Unlike in LineOrArc, the angle keeps its sign. Every mode but Line gives None, so IsWanted then
// refuses the lead whatever its length.
SideLead OuterLine(Approach mode, double length, double degrees) {
  return {mode == Approach::Line ? LeadKind::Line : LeadKind::None, length, degrees * kRadiansPerDegree};
}

EntryExitParams IntoMaterial(const MopEntryExitParams &block) {
  using enum MaterialEntry;
  const MaterialEntry kind = block.inMaterialEntryType;
  // Without one of the three ramps the vertical approach is dropped too, since the whole result
  // stays at its defaults.
  if (kind != PathRamp && kind != LinearRamp && kind != HelixRamp) return {};
  return {
      .approachHeight = block.verticalApproachDistance,
      .ramp = {kind, block.rampAngleDeg * kRadiansPerDegree, block.rampHeight, block.rampDistance, block.helixRadius}};
}

EntryExitParams OfPocketing(const MopEntryExitParams &block) {
  EntryExitParams params = IntoMaterial(block);
  params.exit = LineOrArc(block.inMaterialExitType, block.inMaterialExitLength, block.inMaterialExitAngle,
                          block.inMaterialExitRadius);
  params.departure =
      OuterLine(block.inMaterialDepartureType, block.inMaterialDepartureLength, block.inMaterialDepartureAngle);
  return params;
}

EntryExitParams OfFacing(const MopEntryExitParams &block) {
  EntryExitParams params = IntoMaterial(block);
  // The angle stays 0, so the tool runs straight on past the end of the pass.
  params.exit = {LeadKind::Line, block.extension};
  return params;
}

EntryExitParams FromTheSide(const MopEntryExitParams &block) {
  return {
      .entry = LineOrArc(block.engageKind, block.engageRampLength, block.engageRampAngle, block.engageArcRadius),
      .exit = LineOrArc(block.retractKind, block.retractRampLength, block.retractRampAngle, block.retractArcRadius)};
}

EntryExitParams OfProfiling(const MopEntryExitParams &block) {
  EntryExitParams params = FromTheSide(block);
  params.approach = OuterLine(block.approachMode, block.approachLineLength, block.approachLineAngle);
  params.departure = OuterLine(block.departureMode, block.departureLineLength, block.departureLineAngle);
  params.onEveryLevel = block.leadsOnEveryLevel != 0;
  return params;
}

EntryExitParams OfEngraving(const MopEntryExitParams &block) {
  EntryExitParams params = FromTheSide(block);
  // In any other mode the height stays 0, and the offset in the block has no effect.
  if (block.approachMode == Approach::Vertical) params.approachHeight = block.approachOffset;
  return params;
}

}  // namespace

// A line is judged by its length alone and an arc by its radius alone, so an arc of length 0 still
// counts. Sizes within the tolerance, and negative ones, make no lead.
bool SideLead::IsWanted() const {
  return (kind == LeadKind::Line && length > kPointTolerance) || (kind == LeadKind::Arc && radius > kPointTolerance);
}

EntryExitParams pathentryexit_GetEntryExitParams(MopType type, const MopEntryExitParams &block) {
  switch (type) {
    case MopType::Pocketing: return OfPocketing(block);
    case MopType::Profiling: return OfProfiling(block);
    case MopType::Facing: return OfFacing(block);
    case MopType::Engraving: return OfEngraving(block);
    default: return {};
  }
}
