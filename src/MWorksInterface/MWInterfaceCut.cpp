// The tools and the moves of MWInterface.h.
#include "MWorksInterface/KitConfig.h"
#include "MWorksInterface/KitModel.h"
#include "cfiles/base/geometry/bs.h"
#include "cfiles/mesh/TPOSTip.h"
#include "cfiles/toolpath/tools/Tool.h"
#include "cfiles/toolpath/tools/ToolOutline.h"

namespace {

// The quality at which ToleranceFor uses the general tolerance as it is. Lower qualities multiply
// it.
constexpr int kBestQuality = 10;
// Caps the facet tolerance for thin tools: a radius of 0.5 allows 0.05 at most.
constexpr double kToleranceShareOfRadius = 0.1;

using Profile = std::vector<LiProfilePoint>;

// An outline runs from the top down, a profile from the tip up. They meet at the top of the flutes; without any the
// whole tool cuts.
struct ToolProfiles {
  Profile cutter, shank;
};

// The shank exists only when some flute top lies above the tip. Otherwise every point goes to the
// cutter. The flute top itself is stored in both profiles, so the two meet without a gap: heights
// 50, 20 (flute top) and 0 give a shank of 20, 50 and a cutter of 0, 20 after the reversal. A null
// outline gives two empty profiles.
ToolProfiles ProfilesOf(const Trace *outline) {
  ToolProfiles profiles;
  bool isShank = outline && std::ranges::any_of(*outline, [](const TracePoint &point) {
                   return (point.flags & kPointFluteTop) && point.position.z > kPointTolerance;
                 });
  if (!outline) return profiles;
  for (const TracePoint &point : *outline) {
    // The absolute value makes a radius of x, whichever side of the axis the outline was drawn on.
    const LiProfilePoint at{std::abs(point.position.x), point.position.z};
    if (isShank) profiles.shank.push_back(at);
    isShank = isShank && !(point.flags & kPointFluteTop);
    if (!isShank) profiles.cutter.push_back(at);
  }
  std::ranges::reverse(profiles.cutter);
  std::ranges::reverse(profiles.shank);
  return profiles;
}

// A flute length of zero counts as not given, and then the whole tool cuts.
double CuttingLength(const MillToolRecord &tool) {
  return tool.fluteLength > kPointTolerance ? tool.fluteLength : tool.totalLength;
}

LiHandle CreateRoundedTaper(const MillToolRecord &tool) {
  const ToolEnd end = TPOS_EndOf(tool);
  return LiPrimitiveCreateTaperedTool(CuttingLength(tool), tool.topRadius,
                                      {end.flatRadius, end.cornerRadius, tool.taperAngle * kRadiansPerDegree});
}

// An entry without a mill must have a drill, which is read without a test. Mill shapes that have a
// primitive of their own are built from their dimensions; the others take the cutting part of
// their outline.
LiHandle CreateCutter(const ToolEntry &entry) {
  if (!entry.mill) return LiPrimitiveCreateTool(ProfilesOf(entry.drill->profile.get()).cutter);
  const MillToolRecord &tool = *entry.mill;
  const double length = CuttingLength(tool);
  switch (tool.shape) {
    case MillToolShape::Flat: return LiPrimitiveCreateFlatEndTool(length, tool.radius);
    case MillToolShape::Ball: return LiPrimitiveCreateBallEndTool(length, tool.radius);
    case MillToolShape::CornerRadius:
    case MillToolShape::Unnamed4: return LiPrimitiveCreateBullNodeTool(length, tool.radius, tool.cornerRadius);
    case MillToolShape::TaperBall:
    case MillToolShape::TaperCornerRadius: return CreateRoundedTaper(tool);
    default: return LiPrimitiveCreateTool(ProfilesOf(tool.outline.get()).cutter);
  }
}

// All that must touch nothing: the shank, from the flutes up, and the holder. Null when there is neither.
LiHandle CreateHolder(const MopRecord &op) {
  const ToolEntry &entry = *op.tool;
  // The holder begins where the tool ends, at its total length above the tip.
  const double radius = entry.holder.diameter / 2, bottom = Tool_Record(entry).totalLength;
  Profile profile = ProfilesOf(entry.mill ? entry.mill->outline.get() : entry.drill->profile.get()).shank;
  // The radii are changed for this operation before the test below, so a shank that has no width
  // left afterwards is dropped whole.
  for (LiProfilePoint &at : profile) at.radius = sim_ClashRadius(at.radius, op);
  const bool hasShank = std::ranges::any_of(profile, [](LiProfilePoint at) { return at.radius > kPointTolerance; });
  if (hasShank) {
    // Starts the profile on the axis, at the height of the lowest shank point, which closes the
    // shank from below.
    profile.insert(profile.begin(), {0, profile.front().height});
  } else {
    profile.clear();
  }
  // The holder's corners follow those of the shank in the same profile. With diameter 40, length
  // 60 and a tool of 80 they are (0, 80), (20, 80) and (20, 140). A holder without width or length
  // adds nothing.
  if (radius >= kZeroTolerance && entry.holder.length >= kZeroTolerance) {
    for (const LiProfilePoint corner :
         {LiProfilePoint{0, bottom}, {radius, bottom}, {radius, bottom + entry.holder.length}})
      profile.push_back(corner);
  }
  return profile.empty() ? nullptr : LiPrimitiveCreateToolHolder(profile);
}

// The model gets the handles only after both solids are in the session. If adding one fails, the
// model keeps the null tool that MWInterface_PrepareTool left, and MWInterface_CutMove then
// refuses to cut.
Status CreateTool(const MopRecord &op, KitModel &model) {
  LiHandle tool = CreateCutter(*op.tool), holder = CreateHolder(op);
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

// Fits the wanted mode to the way the model was built. A model not built as voxels can't take
// voxel cuts, so the mode gives way; a voxel model that is to cut otherwise is converted instead.
void SettleMode(KitModel &model) {
  if (model.builtMode != CutSimMode::Voxel && model.mode == CutSimMode::Voxel) model.mode = CutSimMode::Polygonal;
  if (model.builtMode == CutSimMode::Voxel && model.mode != CutSimMode::Voxel) MWInterface_MakePolygonal(model);
}

// Quality is clamped first, so 0 counts as 1 and can't divide by zero. With a general tolerance of
// 0.01, quality 5 gives 0.02, but a tool of radius 0.1 lowers that to 0.01.
double ToleranceFor(int quality, const ToolEntry &entry) {
  const double radius = entry.mill ? MTOOL_LargestRadius(*entry.mill) : entry.drill->radius;
  const double general = bs_GetTolerance(Tolerance::General) * kBestQuality / std::clamp(quality, 1, kBestQuality);
  return std::min(general, kToleranceShareOfRadius * radius);
}

Vec3 TipInWorld(const ClStepper &stepper) { return ToWorld(stepper.source->msys, stepper.current.position); }

// A zero axis means that the move has none, and the z axis of the operation's system is used. Only
// the axes of that system are applied, since a direction has no origin.
Vec3 AxisInWorld(CutSimMode mode, const ClStepper &stepper) {
  const bool ownAxis = mode == CutSimMode::FiveAxis && stepper.current.axis != Vec3{};
  return ToWorld(stepper.source->msys.axes, ownAxis ? stepper.current.axis : kAxisZ);
}

// Voxel cuts take no tool axis, so only the tip is placed. PlaceTool serves the two other modes.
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

// Cuts from where the tool stands to the stepper's position, so the tool must have been placed
// first. The record goes along with the cut and comes back in clash events, so it must live until
// the cuts are finished.
void DoCut(const ClStepper &stepper, KitModel &model) {
  const Vec3 tip = TipInWorld(stepper);
  ClsRecord *record = stepper.current.record;
  switch (model.mode) {
    case CutSimMode::Voxel: return LiRvDoLinearCut(*model.session, tip, record);
    case CutSimMode::Polygonal: return LiViToolDoLinearCut(*model.tool, tip, record);
    case CutSimMode::FiveAxis:
      return LiViToolDo5AxisLinearCut(*model.tool, tip, AxisInWorld(model.mode, stepper), record);
  }
}

// Marks the moves at which the tool or the holder clashed. One move may earn both marks.
void MarkClashes(const KitModel &model) {
  for (const LiEvent &clash : KitClash_Reported()) {
    const ClashPartner partner = KitClash_Classify(clash, model.tool.get(), model.holder.get());
    if (partner == ClashPartner::Tool) clash.record->flags |= kClsClash20;
    if (partner == ClashPartner::Holder) clash.record->flags |= kClsClash40;
  }
  // Handled events must go, or the next call would mark their records again.
  KitClash_Reset();
}

}  // namespace

// Finishing the old cuts comes before the reset, so that clashes they still report are thrown away
// unread rather than marked on dead records. Without a source or a tool the result is Ok, but the
// model has no tool and no move will be cut.
Status MWInterface_PrepareTool(int quality, const ClStepper &stepper) {
  KitModel *model = AsKitModel(stepper.model);
  if (!model) return Status::Ok;
  // A run that has failed may have left cuts, whose records are gone by now.
  LiMachiningSessionFinishCuts(*model->session);
  KitClash_Reset();
  model->tool = model->holder = nullptr;
  model->lastRecord = nullptr;
  const ToolEntry *entry = stepper.source ? stepper.node->data->tool : nullptr;
  if (!entry) return Status::Ok;
  // Must come before the choice below, since it can turn Voxel into Polygonal.
  SettleMode(*model);
  QX_TRY(CreateTool(*stepper.node->data, *model));
  if (model->mode == CutSimMode::Voxel) return PlaceUprightTool(stepper, *model);
  return PlaceTool(ToleranceFor(quality, *entry), stepper, *model);
}

// A transfer move only looks for clashes and removes nothing. Old clash marks are cleared when a
// record is first met, not at each move: if the second of five moves on an arc clashes, the other
// three leave its mark alone.
bool MWInterface_CutMove(const ClStepper &stepper) {
  KitModel *model = AsKitModel(stepper.model);
  ClsRecord *record = stepper.current.record;
  if (!model || !model->tool || !record) return false;
  LiPrimitiveSetInteractType(*model->tool, stepper.isTransfer ? LiInteraction::Clashes : LiInteraction::Cuts);
  // An arc or a hole is many moves on one record.
  if (std::exchange(model->lastRecord, record) != record) record->flags &= ~(kClsClash20 | kClsClash40);
  DoCut(stepper, *model);
  // The events may belong to earlier records than this one, as each carries its own.
  MarkClashes(*model);
  return true;
}

// Finishing can report further clashes, so they are marked after it.
void MWInterface_FinishCuts(CutSimModel &model) {
  KitModel *kit = AsKitModel(&model);
  if (!kit) return;
  LiMachiningSessionFinishCuts(*kit->session);
  MarkClashes(*kit);
}
