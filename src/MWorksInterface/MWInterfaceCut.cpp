// The tools and the moves of MWInterface.h.
#include "MWorksInterface/KitConfig.h"
#include "MWorksInterface/KitModel.h"
#include "cfiles/base/geometry/bs.h"
#include "cfiles/mesh/TPOSTip.h"
#include "cfiles/toolpath/tools/Tool.h"

namespace {

constexpr int kBestQuality = 10;
constexpr double kToleranceShareOfRadius = 0.1;

// An outline runs from the top down, a profile from the tip up. A tool without one gives a primitive without a body.
LiHandle MWInterface_CreateProfileTool(const Trace *outline) {
  std::vector<LiProfilePoint> profile;
  if (outline) {
    for (const TracePoint &point : *outline) profile.push_back({std::abs(point.position.x), point.position.z});
  }
  std::ranges::reverse(profile);
  return LiPrimitiveCreateTool(profile);
}

LiHandle CreateRoundedTaper(const MillToolRecord &tool) {
  const ToolEnd end = TPOS_EndOf(tool);
  return LiPrimitiveCreateTaperedTool(tool.totalLength, tool.topRadius,
                                      {end.flatRadius, end.cornerRadius, tool.taperAngle * kRadiansPerDegree});
}

LiHandle CreateCutter(const ToolEntry &entry) {
  if (!entry.mill) return MWInterface_CreateProfileTool(entry.drill->profile.get());
  const MillToolRecord &tool = *entry.mill;
  switch (tool.shape) {
    case MillToolShape::Flat: return LiPrimitiveCreateFlatEndTool(tool.totalLength, tool.radius);
    case MillToolShape::Ball: return LiPrimitiveCreateBallEndTool(tool.totalLength, tool.radius);
    case MillToolShape::CornerRadius:
    case MillToolShape::Unnamed4:
      return LiPrimitiveCreateBullNodeTool(tool.totalLength, tool.radius, tool.cornerRadius);
    case MillToolShape::TaperBall:
    case MillToolShape::TaperCornerRadius: return CreateRoundedTaper(tool);
    default: return MWInterface_CreateProfileTool(tool.outline.get());
  }
}

// Null for a holder without size.
LiHandle MWInterface_CreateHolder(const ToolEntry &entry) {
  const double radius = entry.holder.diameter / 2, bottom = Tool_Record(entry).totalLength;
  if (radius < kZeroTolerance || entry.holder.length < kZeroTolerance) return nullptr;
  return LiPrimitiveCreateToolHolder({{{0, bottom}, {radius, bottom}, {radius, bottom + entry.holder.length}}});
}

Status MWInterface_CreateTool(const ToolEntry &entry, KitModel &model) {
  LiHandle tool = CreateCutter(entry), holder = MWInterface_CreateHolder(entry);
  for (const LiHandle &part : {tool, holder}) {
    if (!part) continue;
    QX_TRY(KitStatus(LiSolidsAdd(*model.session, part)));
    LiViSolidSetVisibility(*part, false);
  }
  model.tool = std::move(tool);
  model.holder = std::move(holder);
  MWInterface_ApplyColours(model);
  return Status::Ok;
}

void SettleMode(KitModel &model) {
  if (model.builtMode != CutSimMode::Voxel && model.mode == CutSimMode::Voxel) model.mode = CutSimMode::Polygonal;
  if (model.builtMode == CutSimMode::Voxel && model.mode != CutSimMode::Voxel) MWInterface_MakePolygonal(model);
}

double ToleranceFor(int quality, const ToolEntry &entry) {
  const double radius = entry.mill ? MTOOL_LargestRadius(*entry.mill) : entry.drill->radius;
  const double general = bs_GetTolerance(Tolerance::General) * kBestQuality / std::clamp(quality, 1, kBestQuality);
  return std::min(general, kToleranceShareOfRadius * radius);
}

Vec3 TipInWorld(const ClStepper &stepper) { return ToWorld(stepper.source->msys, stepper.current.position); }

Vec3 AxisInWorld(CutSimMode mode, const ClStepper &stepper) {
  const bool ownAxis = mode == CutSimMode::FiveAxis && stepper.current.axis != Vec3{};
  return ToWorld(stepper.source->msys.axes, ownAxis ? stepper.current.axis : kAxisZ);
}

Status PlaceUprightTool(const ClStepper &stepper, KitModel &model) {
  LiRvToolSelect(*model.session, model.tool);
  LiRvToolSetPosition(*model.session, TipInWorld(stepper));
  return model.holder ? KitStatus(LiRvToolAttachHolder(*model.tool, model.holder)) : Status::Ok;
}

Status PlaceTool(double tolerance, const ClStepper &stepper, KitModel &model) {
  LiViSolidSetFacetTolerance(*model.tool, tolerance);
  LiViSolidSetVisualTolerance(*model.tool, tolerance);
  LiViToolSelect(*model.session, model.tool);
  LiViToolSetPosition(*model.tool, TipInWorld(stepper));
  LiViToolSetAxis(*model.tool, AxisInWorld(model.mode, stepper));
  return model.holder ? KitStatus(LiViToolAttachHolder(*model.tool, model.holder)) : Status::Ok;
}

void DoCut(const ClStepper &stepper, KitModel &model) {
  const Vec3 tip = TipInWorld(stepper);
  switch (model.mode) {
    case CutSimMode::Voxel: return LiRvDoLinearCut(*model.session, tip);
    case CutSimMode::Polygonal: return LiViToolDoLinearCut(*model.tool, tip);
    case CutSimMode::FiveAxis: return LiViToolDo5AxisLinearCut(*model.tool, tip, AxisInWorld(model.mode, stepper));
  }
}

// One move may earn both.
std::uint16_t MarksOfClashes(const KitModel &model) {
  if (!KitClash_Occurred()) return 0;
  const bool tool = KitClash_Classify(model.tool.get(), nullptr) == ClashPartner::Tool;
  const bool holder = KitClash_Classify(nullptr, model.holder.get()) == ClashPartner::Holder;
  return (tool ? kClsClash20 : 0) | (holder ? kClsClash40 : 0);
}

}  // namespace

Status MWInterface_PrepareTool(int quality, const ClStepper &stepper) {
  KitModel *model = AsKitModel(stepper.model);
  if (!model) return Status::Ok;
  model->tool = model->holder = nullptr;
  model->lastRecord = nullptr;
  const ToolEntry *entry = stepper.source ? stepper.node->data->tool : nullptr;
  if (!entry) return Status::Ok;
  SettleMode(*model);
  QX_TRY(MWInterface_CreateTool(*entry, *model));
  if (model->mode == CutSimMode::Voxel) return PlaceUprightTool(stepper, *model);
  return PlaceTool(ToleranceFor(quality, *entry), stepper, *model);
}

bool MWInterface_CutMove(const ClStepper &stepper) {
  KitModel *model = AsKitModel(stepper.model);
  ClsRecord *record = stepper.current.record;
  if (!model || !model->tool || !record) return false;
  LiPrimitiveSetInteractType(*model->tool, stepper.isTransfer ? LiInteraction::Clashes : LiInteraction::Cuts);
  KitClash_Reset();
  DoCut(stepper, *model);
  // An arc or a hole is many moves on one record.
  if (std::exchange(model->lastRecord, record) != record) record->flags &= ~(kClsClash20 | kClsClash40);
  record->flags |= MarksOfClashes(*model);
  return true;
}
