/*
 * Lets the user choose a plane, a box and a height, and hands the resulting bounds to the command
 * on OK. Choices of plane, source or computed elevation end in SelectBox, which works out frame,
 * box and Z value afresh and refreshes the controls. Offsets go straight into the bounds. Choosing
 * a coordinate system also moves the MCS at once, so Cancel has to put it back.
 */
#include "dialogs/settings/CPartingPlaneDlg.h"

#include <algorithm>

namespace {

constexpr ControlId kFromStock{1350}, kPick{1343};

}  // namespace

CPickPropertySheet &CPartingPlaneDlg::OpenSheet(const QString &caption, BoundsCommand command) {
  // Not deleted here: the sheet is modeless and still open when this function returns.
  auto *sheet = new CPickPropertySheet(caption);
  sheet->SetHelpID(1366);
  sheet->RemoveApplyButton();
  sheet->MakePage<CPartingPlaneDlg>(std::move(command));
  sheet->Create();
  return *sheet;
}

// csys is read from command, not from the moved owner. This relies on command being declared
// before csys in the class.
CPartingPlaneDlg::CPartingPlaneDlg(BoundsCommand owner)
    : OperationPage(tr("Define Bounds")), command(std::move(owner)), csys(command.mcsIndex) {
  scene.metric = command.metric;
}

Dialog CPartingPlaneDlg::Describe() {
  const Action select = [this] { SelectBox(); };
  const Group source{tr("XY Bounds "),
                     {{Option(1344, tr("From Part Box"), boundsFrom, Source::Part).Then(select),
                       Option(kFromStock, tr("From Stock Box"), boundsFrom, Source::Stock).Then(select)}}};
  const Group offsets{
      tr("Offsets"),
      {{Label(tr("X Offset:")), Number(1346, bounds.xOffset).Spin(1349, scene.LengthStep(), NoBound())},
       {Label(tr("Y Offset:")), Number(1347, bounds.yOffset).Spin(1335, scene.LengthStep(), NoBound())}},
      {Picture(kNoId, 203)}};
  return {{{AlignmentGroup(), source, offsets, ElevationGroup()}}};
}

Group CPartingPlaneDlg::AlignmentGroup() {
  QStringList names;
  for (const BoundsCommand::Csys &system : command.systems) names << system.name;
  // The MCS moves first, then the box is taken in the same system's frame. The construction grid
  // option skips the first step and leaves the MCS where it is.
  const Action align = [this] {
    command.setMcs(command.systems.at(csys).frame);
    SelectBox();
  };
  return {
      tr("Align With XY Plane of "),
      {{Option(1351, tr("Coordinate System"), alignWith, Alignment::Csys).Then(align),
        Option(1352, tr("Construction Grid"), alignWith, Alignment::ConstructionGrid).Then([this] { SelectBox(); })},
       {Label(tr("Coordinate System to Align with:"))},
       {Combo(1627, Combo::Numbered(names), csys).Then(align)}}};
}

Group CPartingPlaneDlg::ElevationGroup() {
  const Action select = [this] { SelectBox(); };
  // The picked point is converted to the chosen frame, because zValue is a height above that plane
  // and not a world Z.
  const auto takeHeight = [this](const Vec3 &point) { bounds.zValue = ToLocal(bounds.frame, point).z; };
  return {tr("Elevation "),
          {{Option(1247, tr("Highest Z"), elevation, Elevation::Highest).Then(select),
            Option(1249, tr("Mid Z"), elevation, Elevation::Middle).Then(select),
            Option(1248, tr("Lowest Z"), elevation, Elevation::Lowest).Then(select),
            Option(1345, tr("Pick"), elevation, Elevation::Picked)},
           {Label(tr("Z Value:")), Number(1348, bounds.zValue).Spin(1337, scene.LengthStep(), NoBound()),
            HeightButton(kPick, tr("Pick the height"), takeHeight)}}};
}

void CPartingPlaneDlg::UpdateControls() {
  Enable(csys, alignWith == Alignment::Csys);
  Enable(kFromStock, command.stockBox != nullptr);
  Enable(kPick, elevation == Elevation::Picked);
}

void CPartingPlaneDlg::OnCancel() {
  // mcsIndex still names the system in force at the start, since the user's choice changes only
  // csys.
  command.setMcs(command.systems.at(command.mcsIndex).frame);
  command.abort();
}

void CPartingPlaneDlg::SelectBox() {
  bounds.frame = alignWith == Alignment::Csys ? command.systems.at(csys).frame : command.constructionPlane;
  const Boxes boxes = BoxesIn(bounds.frame);
  // An invalid stock box falls back to the part's.
  bounds.box = boundsFrom == Source::Stock && bbox_IsValid(boxes.stock) ? boxes.stock : boxes.part;
  // If the part's box is invalid too, the heights come from an empty box at the origin and the Z
  // value becomes 0. For heights from 0 to 20, Middle gives 10, Highest 20 and Lowest 0. Picked
  // matches no test and keeps its value.
  const BoundingBox heights = bbox_IsValid(bounds.box) ? bounds.box : BoundingBox{{}, {}};
  if (elevation == Elevation::Middle) bounds.zValue = bbox_Centre(heights).z;
  if (elevation == Elevation::Highest) bounds.zValue = heights.max.z;
  if (elevation == Elevation::Lowest) bounds.zValue = heights.min.z;
  UpdateData(false);
}

// Kept, since a box in a tilted frame takes every vertex of the part.
CPartingPlaneDlg::Boxes CPartingPlaneDlg::BoxesIn(const CoordFrame &frame) {
  const auto known = std::ranges::find(knownBoxes, frame, &Boxes::frame);
  if (known != knownBoxes.end()) return *known;
  knownBoxes.push_back({frame, command.partBox(frame), command.stockBox ? command.stockBox(frame) : BoundingBox()});
  return knownBoxes.back();
}
