#include "cfiles/passes/patterns/tahcutpat.h"
#include "cfiles/strategies/planar/LinkFloors.h"
#include "cfiles/strategies/planar/OtherFaces.h"

namespace {

constexpr DriverLog kLog{"Face Machining", 7, 6};

double ExtensionOf(const MopEntryExitParams &entryExit) {
  return entryExit.inAirType == AirEntry::Extension ? std::max(entryExit.extension, 0.0) : 0;
}

Status SetBorders(double tolerance, const OtherFaces &others, const PlanarRun &run, AreaWalls &walls, ZLevel &level) {
  const RegionOffset offset{OffsetMode::Face, level.height, tolerance, run.cut.stock, ExtensionOf(run.job.entryExit)};
  double offsetDistance = 0;
  QX_TRY(tahcutpat_OffsetPattern(offset, run.job.tool, walls.tree, offsetDistance));
  TraceList borders;
  traceoffset_TakeOffsets(walls.tree, borders);
  QX_TRY(others.KeepOff(walls, tolerance, borders));
  QX_TRY(path25_SetBorders(walls, run, std::move(borders), level));
  if (run.cut.compensation()) trace_SetMotionCodeTraceList(kBoundaryPass, level.regions);
  return Status::Ok;
}

Status AddLeads(const OtherFaces &others, const PlanarRun &run, const AreaWalls &walls, ZLevel &level) {
  QX_TRY(path25_JoinOneWayLines(run, level));
  LeadRules rules = path25_LeadRules(MopType::Facing, walls.index, walls.cutRadius + run.cut.stock, run);
  rules.isBlocked = [&](const Trace &lead) { return others.Block(walls, rules.tolerance, lead); };
  rules.rampFrom = path25_RampFrom(walls, run);
  if (run.cut.pattern != CutPattern::Linear) return path25_AddAreaLeads(rules, level);
  const auto &ramp = rules.params.ramp;
  if (ramp.kind == MaterialEntry::None) return Status::Ok;
  const bool zigzag = ramp.kind == MaterialEntry::LinearRamp;
  const double above = rules.rampFrom(trace_FirstPosition(*walls.curves.head->trace)) - level.height;
  tahcutpat_AddBoundaryLeadsToTree({rules.ceiling, std::max(ramp.height, above), ramp.angle, zigzag, ramp.legLength},
                                   level.nest);
  return Status::Ok;
}

Status Face(PlanarRun &run) {
  QX_TRY(path25_PrepareAreas({}, run));
  PatternValues values;
  QX_TRY(path25_GetPatternValues(run, values));
  values.smallestCornerRadius = run.cut.smallestRoundingRadius();
  const OtherFaces others(run);

  const auto makePasses = [&](AreaWalls &walls, ZLevel &level) {
    QX_TRY(SetBorders(values.tolerance, others, run, walls, level));
    switch (run.cut.pattern) {
      case CutPattern::Linear: return path25_MakeLines(values, run.cut.compensation(), walls.curves, level);
      case CutPattern::Offset:
      case CutPattern::PartOffset:
        QX_TRY(tahcutpat_FacingPattern(values, level.nest));
        path25_FinishOffsets(run.cut, level);
        return Status::Ok;
      default: return Status::Ok;
    }
  };
  const auto addLeads = [&](const AreaWalls &walls, bool, ZLevel &level) {
    return AddLeads(others, run, walls, level);
  };
  QX_TRY(path25_CutAreas({.splitNested = false, .makePasses = makePasses, .addLeads = addLeads}, run));
  path25_DoubtDeepLevels(run);

  const auto makeFloor = [&] {
    return path25_MakeFacingLinkFloor(run.tolerance, run.radius, ExtensionOf(run.job.entryExit), run.curves);
  };
  return path25_LinkOverFloor(makeFloor, run.cut.stock, run);
}

}  // namespace

Status path25_Facing(const PlanarJob &job, ClsToolpath &toolpath) {
  return path25_Run(kLog, ToleranceRule::Inside, job, toolpath, Face);
}
