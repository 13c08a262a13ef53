#include "cfiles/strategies/PathSetup.h"

#include <ranges>

#include "cfiles/base/host/remarks.h"
#include "cfiles/base/text/text.h"
#include "cfiles/contact/stock/stock.h"
#include "cfiles/machining/MopDefaults.h"
#include "cfiles/strategies/HoleDepths.h"
#include "cfiles/strategies/field/CutLevels.h"
#include "cfiles/toolpath/tools/MTOOLShape.h"

namespace {

constexpr double kFineStepShare = 2.0 / 3;
constexpr double kLevelPlateauAngle = 1;  // degrees; steeper plateaus are found with a ball

// The tools.

double MeanTolerance(const MopCutParams &cut) { return (cut.intol + cut.outtol) / 2; }

Status GrowByTolerances(const MopCutParams &cut, const MillToolRecord &tool, Owned<MillToolRecord> &made) {
  return MTOOL_CreateOffsetCopy(tool, cut.intol + cut.outtol, made);
}

Status MakeRounded(const MillToolRecord &tool, double radius, double corner, Owned<MillToolRecord> &made) {
  const double fluteLength = std::max(tool.fluteLength, corner);
  return MTOOL_Create({.name = "Temporary",
                       .diameter = 2 * radius,
                       .cornerRadius = corner,
                       .fluteLength = fluteLength,
                       .totalLength = std::max(tool.totalLength, 2 * fluteLength),
                       .taperAngle = MTOOL_IsParametricKind(tool.shape) ? tool.taperAngle : 0},
                      made);
}

Status MakeHillSubstitute(const MopCutParams &cut, const MillToolRecord &tool, Owned<MillToolRecord> &made) {
  if (MTOOL_IsBall(tool.shape)) return GrowByTolerances(cut, tool, made);
  const double radius = tool.radius + MeanTolerance(cut);
  return MakeRounded(tool, radius, radius, made);
}

Status MakePlateauSubstitute(const MopCutParams &cut, const MillToolRecord &tool, double samplingStep,
                             Owned<MillToolRecord> &made) {
  if (cut.flatAngle > kLevelPlateauAngle) return MakeHillSubstitute(cut, tool, made);
  if (!MTOOL_IsFlat(tool.shape)) return GrowByTolerances(cut, tool, made);
  // The projection adds the stock to the tool, and so to its corner.
  const double growth = std::max(std::min(cut.stock, 0.0) + MeanTolerance(cut), 0.0);
  const double corner = std::max(std::min(tool.radius / 8, 1.5 * samplingStep) - std::max(cut.stock, 0.0), 0.0);
  if (growth > corner) return MTOOL_CreateOffsetCopy(tool, growth, made);
  return MakeRounded(tool, tool.radius + growth + corner, corner, made);
}

Status MakeReferenceBall(double diameter, Owned<MillToolRecord> &made) {
  return MTOOL_Create({.name = "Temporary",
                       .diameter = diameter,
                       .cornerRadius = diameter / 2,
                       .fluteLength = 5 * diameter,
                       .totalLength = 10 * diameter},
                      made);
}

// New operations.

bool RoughsInLevels(const MopRecord *op) {
  return op->type == MopType::HorizontalRoughing || op->type == MopType::HorizontalReRoughing;
}

// The step-down of a roughing. Its levels go down to `bottom`, unless a bottom was typed.
double StepOf(const MopRecord &roughing, double bottom) {
  const MopCutParams &cut = roughing.strategy->cut;
  if (!roughing.tool || !roughing.tool->mill) return 0;
  const double top = cut.useGivenZ ? cut.givenZ : roughing.clearance->stockTop;
  return path_StepdownOf(cut, *roughing.tool->mill, top - (cut.useBottomZ ? cut.bottomZ : bottom));
}

// The height of the steps that a roughing leaves, with its stock. 0 while nobody knows how deep a number of levels will
// reach.
double LayerLeftBy(const MopRecord &roughing) {
  const MopCutParams &cut = roughing.strategy->cut;
  if (!roughing.tool || !roughing.tool->mill) return 0;
  if (cut.stepdownMode == StepdownMode::Count && cut.bottomZ == -DBL_MAX) return 0;
  return StepOf(roughing, cut.bottomZ) + std::max(cut.stock, 0.0);
}

// The largest step-down of the earlier roughings that have cut the stock: steps of this height may still stand.
double RoughStep(double bottom, const Workpiece &workpiece) {
  double deepest = 0;
  for (const MopRecord *op : workpiece.earlier) {
    const bool hasCut = op->toolpath && std::ranges::count(workpiece.standing.cuts, op->toolpath->id,
                                                           &StandingStock::Cut::toolpath) > 0;
    if (hasCut && RoughsInLevels(op)) deepest = std::max(deepest, StepOf(*op, bottom));
  }
  return deepest;
}

// The projections.

Status ProjectPart(const PathSetup &setup, const MopCutParams &cut, Geom &part, Job &job) {
  Owned<MillToolRecord> tool;
  QX_TRY(job_MakeProjectedTool(setup.tool, cut, job.MillTool(), mop_SamplingStep(job.workpiece.metric), tool));
  return proj_CreateOrUpdate(setup.mode, {cut.intol, cut.outtol, cut.stock}, *tool, part, job.workpiece.partProjection,
                             path_LowestTipOf(cut));
}

// Projects the tool onto the stock. A stock that is an offset of the part is the part, seen with a thicker tool.
Status ProjectStock(StockView view, Geom &part, Job &job) {
  const StockRecord &stock = *job.workpiece.stock;
  const bool isOffset = stock.kind == StockKind::PartOffset;
  if (!isOffset && !stock.mesh) return Status::BadArgument;
  MachiningTolerances tolerances{job.Cut().intol, job.Cut().outtol, isOffset ? stock.offset : 0};
  if (view == StockView::WithAllowance) tolerances.stock += std::max(job.Cut().stock, 0.0);
  return proj_CreateOrUpdate(ProjectionMode::Grid, tolerances, job.MillTool(), isOffset ? part : *stock.mesh,
                             job.workpiece.stockProjection);
}

// The operation's clearance values, but with the top of the part alone, for the driver works out how far the stock
// rises above it. In the values as they are stored, drawn curves count as a piece of the part.
MopClearanceParams ClearanceOver(const Geom &part, const Job &job) {
  MopClearanceParams clearance = job.Clearance();
  const BoundingBox box = geom_GetBBox(part);
  if (job.workpiece.stock) clearance.partTop = std::min(clearance.partTop, bbox_IsValid(box) ? box.max.z : 0);
  return clearance;
}

// The box of the bodies that lie in the block, if only in part, and of all that hangs together with them, since a face
// may be a mesh of its own. Other bodies are left out: a vice may have been modelled beside the part, or the next part.
// If nothing lies in the block, it is the box of the whole part.
BoundingBox BoxOfBodiesIn(BoundingBox block, const Geom &part) {
  bbox_ExpandBy(block, -kPointTolerance);
  BoundingBox box;
  for (BoundingBox reach = block, before; reach != before;) {
    before = reach;
    for (const Owned<Mesh> &mesh : part.meshes) {
      if (bbox_Overlaps(mesh_GetBBox(*mesh), reach)) box = bbox_Union(box, mesh_GetBBox(*mesh));
    }
    if (!bbox_IsValid(box)) return part.box;
    reach = box;
    bbox_ExpandBy(reach, kPointTolerance);
  }
  return box;
}

// Asks about a part that sticks out of its stock. Only below the block may the part go on, for the other side. With
// curves chosen, or a block that was drawn, somebody has decided what comes off the part, and nothing is asked.
void DoubtSizeOfStock(const Geom &part, const Job &job) {
  if (!job.Regions().empty() || job.workpiece.stock->kind == StockKind::Regions) return;
  const double least = job.workpiece.metric ? 0.3 : 0.012;
  const BoundingBox block = job.Boxes().stock, bodies = BoxOfBodiesIn(block, part);
  const Vec3 low = block.min - bodies.min, high = bodies.max - block.max;
  const double out = std::max({low.x, low.y, high.x, high.y, high.z});
  if (out < least - kPointTolerance) return;
  remarks_AddDoubt({0,
                    "The part sticks out of its stock by %1, and that piece will be missing.  Use a larger stock, or "
                    "scale the part.",
                    {text_Format("%.4g", out)}});
}

constexpr std::string_view kBottomBelowStock =
    "The tool goes %1 below the stock, into whatever is there.  Check the height (B), which is measured from the zero "
    "of this operation.  Without it, the tool goes to the bottom of the part.";

Status RunOn(Geom &part, const PathDriver &driver, const PathSetup &setup, Job &job) {
  Workpiece &workpiece = job.workpiece;
  MopCutParams cut = job.Cut();
  if (setup.tool == ProjectedTool::ValleyReference) job_RaiseReferenceDiameter(job.MillTool(), cut);
  if (setup.stock == StockView::None) QX_TRY(job_FollowStock(workpiece));
  QX_TRY(ProjectPart(setup, cut, part, job));

  const TraceList regions = job.CopyRegions();
  const MopClearanceParams clearance = ClearanceOver(part, job);
  PathJob path{workpiece.partProjection, cut, job.EntryExit(), clearance, regions};
  path.block = job.Boxes().stock;
  if (setup.tool != ProjectedTool::Own) path.tool = &job.MillTool();
  path.samplingStep = mop_SamplingStep(workpiece.metric) * (setup.fineStep ? kFineStepShare : 1);
  if (job.operation.cutLevels) path.cutLevels = *job.operation.cutLevels;
  if (setup.stock == StockView::None && workpiece.standing.IsKnown()) {
    path.standing = &workpiece.standing;
    path.roughStep = RoughStep(part.box.min.z, workpiece);
  }
  if (setup.stock != StockView::None || path.standing) {
    path.findStandingPoints = [&](const StandingWindow &window, StandingStock &points) {
      workpiece.countsCuts = true;
      return job_FindStockPoints(window, workpiece, points);
    };
  }
  if (setup.stock != StockView::None) {
    QX_TRY(ProjectStock(setup.stock, part, job));
    path.stock = path.block;
    path.stockProjection = workpiece.stockProjection.get();
  }
  QX_TRY(driver(path, job.toolpath));
  job_DoubtMillDepth(kBottomBelowStock, job.MillTool(), job);
  if (setup.stock == StockView::Plain) DoubtSizeOfStock(part, job);
  return Status::Ok;
}

}  // namespace

Status job_RunPathDriver(const PathDriver &driver, const PathSetup &setup, Job &job) {
  Workpiece &workpiece = job.workpiece;
  if (setup.stock != StockView::None && !workpiece.stock) return Status::BadArgument;
  QX_TRY(path_CheckTolerances(job.Cut()));
  if (workpiece.part) return RunOn(*workpiece.part, driver, setup, job);
  if (setup.needsPart) return Status::BadArgument;
  const Owned<Geom> nothing = geom_Create(workpiece.metric, GeomSource::Built);
  const Status status = status_Guard([&] { return RunOn(*nothing, driver, setup, job); });
  workpiece.partProjection.reset();  // it must not outlive its part
  return status;
}

Status job_MakeProjectedTool(ProjectedTool which, const MopCutParams &cut, const MillToolRecord &tool,
                             double samplingStep, Owned<MillToolRecord> &made) {
  switch (which) {
    case ProjectedTool::PlateauSubstitute: return MakePlateauSubstitute(cut, tool, samplingStep, made);
    case ProjectedTool::HillSubstitute: return MakeHillSubstitute(cut, tool, made);
    case ProjectedTool::ValleyReference: return MakeReferenceBall(cut.refToolDiameter, made);
    case ProjectedTool::Own: break;
  }
  made = MTOOL_Copy(tool);
  return Status::Ok;
}

void job_RaiseReferenceDiameter(const MillToolRecord &tool, MopCutParams &cut) {
  if (cut.refToolDiameter > 2 * tool.radius) return;
  cut.refToolDiameter = 3 * tool.radius;
  cut.restOverlap = tool.radius / 4;
}

bool job_FinishesPart(MopType type) {
  using enum MopType;
  constexpr MopType kFinishings[] = {ParallelFinishing,       ParallelHillMachining, HorizontalFinishing,
                                     HorizontalHillMachining, PlateauMachining,      PocketFinishing,
                                     PencilTracing,           ValleyReMachining,     SpiralMachining,
                                     RadialMachining,         CurveMachining,        Between2Curves};
  return std::ranges::count(kFinishings, type) > 0;
}

void job_ClearRoughing(std::span<const MopRecord *const> earlier, bool metric, MopRecord &op) {
  const auto roughing = std::ranges::find_if(std::views::reverse(earlier), RoughsInLevels);
  if (!job_FinishesPart(op.type) || roughing == std::ranges::rend(earlier)) return;
  const double unit = metric ? 1 : 0.05;
  const double height = std::ceil(LayerLeftBy(**roughing) / unit - kPointTolerance) * unit;
  MopEntryExitParams &block = op.strategy->entryExit;
  for (double *value : {&block.linkClearance, &block.approachOffset, &block.relinkEngageLength}) {
    *value = std::max(*value, height);
  }
}
