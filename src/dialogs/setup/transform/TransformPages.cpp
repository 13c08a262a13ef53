/*
 * Lets the user enter a move, rotation, mirroring or scaling on the pages of one sheet. The pages
 * only collect values: OK hands a transform and a number of copies to the owner's apply, while
 * Cancel, or a move or scaling that would change nothing, goes to its cancel. OwnedPage holds what
 * they share, namely the owner, the copies, the anchor and the rows for points. Points are entered
 * in the owner's frame, and picked ones are converted to it.
 */
#include "dialogs/setup/transform/TransformPages.h"

#include <cmath>

#include "CmdTargets/part/refusals.h"
#include "cfiles/base/geometry/bs.h"
#include "cppfiles/frame/handlers.h"
#include "dialogs/CPickPropertySheet.h"
#include "dialogs/OperationPage.h"
#include "dialogs/pictures/edits.h"

namespace {

constexpr int kMostCopies = 10000, kPickedDecimals = 6;

enum class Anchor : std::int32_t { Origin, Centre, Minimum, Maximum };

class OwnedPage : public OperationPage {
 protected:
  OwnedPage(QString tabTitle, TransformOwner by) : OperationPage(std::move(tabTitle)), owner(std::move(by)) {}

  void OnCancel() override { owner.cancel(); }

  // Its pages open with what leaves the tool upright.
  bool IsForToolpath() const { return owner.toolpathBox.has_value(); }

  Row CopiesRow() {
    return {Label(tr("Number of Copies")), Number(1472, copies).Spin(1473, 1, BelowZeroTo(0)).Between(0, kMostCopies)};
  }
  Combo AnchorCombo() {
    // The entries must stay in the order of Anchor, as the choice is stored as its number.
    return Combo(1020, Combo::Numbered({tr("Origin"), tr("Center"), tr("Minimum"), tr("Maximum")}), anchor);
  }

  Vec3 AnchorPoint() const {
    const BoundingBox box = Doc().database.ComputeBoundingBox(kAllObjects, &owner.frame);
    // Without a valid box, as without objects to measure, each anchor falls back to the origin of
    // the frame.
    if (anchor == Anchor::Origin || !bbox_IsValid(box)) return {};
    return anchor == Anchor::Centre ? bbox_Centre(box) : anchor == Anchor::Minimum ? box.min : box.max;
  }

  // The fields have the ids from `firstId` on, their spins those from `firstSpinId` on.
  Row PointRow(const QString &label, Vec3 &point, int firstId, int firstSpinId, double step, int pickId,
               const QString &pickText) {
    Row row{Label(label)};
    // Three fields with consecutive ids, so the caller must leave firstId + 2 and firstSpinId + 2
    // free. They and the pick button refer to `point` itself, which therefore has to be a member
    // of the page and not a local.
    for (int i = 0; double *value : {&point.x, &point.y, &point.z}) {
      row.push_back(Label(QString(QChar('X' + i))));
      row.push_back(Number(firstId + i, *value).Spin(firstSpinId + i, step, NoBound()));
      ++i;
    }
    row.push_back(PickButton(pickId, pickText, [this, &point](const Vec3 &picked) {
      point = ToLocal(owner.frame, picked);
      // Drops the digits that the conversion to the frame leaves behind: 12.3456789 becomes
      // 12.345679.
      for (double *value : {&point.x, &point.y, &point.z}) *value = bs_RoundToDecimals(*value, kPickedDecimals);
    }));
    return row;
  }

  const TransformOwner owner;
  std::int32_t copies = 0;
  Anchor anchor = Anchor::Origin;
};

class CPartMove : public OwnedPage {
 public:
  explicit CPartMove(const TransformOwner &by) : OwnedPage(tr("Move"), by) {}

 private:
  Dialog Describe() override {
    const Group points{tr("Points"),
                       {PointRow(tr("From"), from, 1162, 1362, owner.moveStep, 1344, tr("Pick From Point")),
                        PointRow(tr("To"), to, 1351, 1365, owner.moveStep, 1350, tr("Pick To Point"))}};
    return {{{points, {tr("Copies"), {CopiesRow()}, {Picture(kNoId, kMovePicture)}}}}};
  }

  void OnOK() override {
    // Too short a move counts as none, even if copies were asked for.
    if (Distance(from, to) < 1e-6) return owner.cancel();
    owner.apply(MoveBy{to - from}, copies);
  }

  Vec3 from, to;
};

class PartRotate : public OwnedPage {
 public:
  explicit PartRotate(const TransformOwner &by) : OwnedPage(tr("Rotate"), by) {}

 private:
  Dialog Describe() override {
    // The spin wraps round at the ends: 360 + 45 gives 0, and 0 - 45 gives 360.
    const Bound round = [](double, double after) { return after > 360 ? 0 : after < 0 ? 360 : after; };
    const Group rotation{
        tr("Rotation"),
        {{Label(tr("Angle")), Number(1054, degrees).Spin(1055, 45, round)},
         {Label(tr("Axis")), Combo(1019, Combo::Numbered({tr("X Axis"), tr("Y Axis"), tr("Z Axis")}), axis)},
         {Label(tr("About(P)")), AnchorCombo()},
         CopiesRow()},
        {Picture(kNoId, kRotatePicture)}};
    return {{{rotation}}};
  }

  void OnOK() override {
    // Indexed by the number of the chosen entry, so the order has to match the combo in Describe.
    const Vec3 axes[] = {kAxisX, kAxisY, kAxisZ};
    owner.apply(RotateAbout{AnchorPoint(), axes[axis], degrees * kRadiansPerDegree}, copies);
  }

  double degrees = 90;
  std::int32_t axis = IsForToolpath() ? 2 : 0;
};

class CPartMirror : public OwnedPage {
 public:
  explicit CPartMirror(const TransformOwner &by) : OwnedPage(tr("Mirror"), by) {}

 private:
  Dialog Describe() override {
    // Choosing an anchor writes its coordinates into the plane point at once. OnOK uses that point
    // alone, so a later edit or pick replaces the anchor. PartRotate, by contrast, computes its
    // anchor on OK.
    const Action takeAnchor = [this] {
      mirror.point = AnchorPoint();
      UpdateData(false);
    };
    const auto planes = Combo::Numbered({tr("XY Plane"), tr("XZ Plane"), tr("YZ Plane")});
    const Group plane{tr("Mirror"),
                      {{Label(tr("Mirror Plane")), Combo(1469, planes, mirror.plane)},
                       {Label(tr("Point (P)")), AnchorCombo().Then(takeAnchor)},
                       {Check(1470, tr("Create Copy"), copies)}},
                      {Picture(kNoId, kMirrorPicture)}};
    const Group point{tr("Plane Point"),
                      {PointRow(tr("P"), mirror.point, 1162, 1362, 0.1, 1471, tr("Pick Plane Point"))}};
    return {{{plane, point}}};
  }

  void OnOK() override { owner.apply(mirror, copies); }

  MirrorAt mirror{.plane = IsForToolpath() ? MirrorPlane::YZ : MirrorPlane::XY};
};

class PartScale : public OwnedPage {
 public:
  explicit PartScale(const TransformOwner &by) : OwnedPage(tr("Scale"), by) {
    const ObjectScope scope = Doc().database.HasSelection() ? kSelectedObjects : kAllObjects;
    // A toolpath brings its own box. Otherwise the selection is measured, or everything if nothing
    // is selected. An invalid box gives lengths of 0.
    const BoundingBox box = owner.toolpathBox ? *owner.toolpathBox : Doc().database.ComputeBoundingBox(scope);
    const Vec3 size = bbox_IsValid(box) ? bbox_Size(box) : Vec3{};
    axes = {{{size.x, size.x}, {size.y, size.y}, {size.z, size.z}}};
  }

 private:
  enum class Mode : std::int32_t { Units, Uniform, NonUniform };
  // Extent is the size when the page opened and doesn't change. Follow keeps length equal to
  // factor times extent.
  struct Axis {
    double extent, length, factor = 1;
  };

  Dialog Describe() override {
    // Brings each length back to its extent and each factor to its default of 1, so that unequal
    // factors don't carry over into uniform scaling.
    const Action reset = [this] {
      for (Axis &axis : axes) axis = {axis.extent, axis.extent};
      UpdateData(false);
    };
    const Group modes{tr("Scaling"),
                      {{Option(1049, tr("Scale Units"), mode, Mode::Units),
                        Combo(1155, Combo::Numbered({tr("To Millimeters"), tr("To Inches")}), toInches)},
                       {Option(1048, tr("Uniform Scaling"), mode, Mode::Uniform).Then(reset)},
                       {Option(1050, tr("Non-Uniform Scaling"), mode, Mode::NonUniform).Then(reset)}},
                      {Picture(kNoId, kScalePicture)}};
    const Group sizes{
        tr("Size"),
        {AxisRow(0, tr("X Length"), tr("X Scale Factor")), AxisRow(1, tr("Y Length"), tr("Y Scale Factor")),
         AxisRow(2, tr("Z Length"), tr("Z Scale Factor"))}};
    return {{{modes, sizes}}};
  }

  Row AxisRow(int i, const QString &length, const QString &factor) {
    Axis &axis = axes[i];
    // Only the direction of the spin's step counts: 1 goes up to 2 and 4, or down to 0.5 and 0.25.
    // Spinning thus keeps a positive factor positive.
    const Bound twofold = [](double before, double after) { return after > before ? before * 2 : before / 2; };
    const Action byLength = [this, &axis] {
      // A length of 50 on an extent of 20 gives the factor 2.5. A flat axis can't be divided by;
      // it gets 1, and Follow sets its length back to 0.
      axis.factor = axis.extent > kZeroTolerance ? axis.length / axis.extent : 1;
      Follow(axis);
    };
    return {Label(length), Number(1284 + i, axis.length).Spin(1384 + i, 0.1, NoBound()).OnChange(byLength),
            Label(factor),
            Number(1287 + i, axis.factor).Spin(1387 + i, 1, twofold).OnChange([this, &axis] { Follow(axis); })};
  }

  void Follow(const Axis &changed) {
    // With extents of 20 and 10 and X changed to 2.5, uniform scaling gives lengths of 50 and 25.
    // Otherwise the other axes keep their factors and the lengths they had.
    for (Axis &axis : axes) {
      if (mode == Mode::Uniform) axis.factor = changed.factor;
      axis.length = axis.factor * axis.extent;
    }
    UpdateData(false);
  }

  void UpdateControls() override {
    Enable(toInches, mode == Mode::Units);
    for (const Axis &axis : axes) {
      EnableWithSpin(axis.length, mode != Mode::Units);
      EnableWithSpin(axis.factor, mode != Mode::Units);
    }
  }

  Vec3 Factors() const {
    if (mode != Mode::Units) return {axes[0].factor, axes[1].factor, axes[2].factor};
    // To inches, a length of 25.4 becomes 1; to millimeters, 1 becomes 25.4.
    const double factor = toInches ? 1 / 25.4 : 25.4;
    return {factor, factor, factor};
  }

  bool Confirms() override {
    const auto [x, y, z] = Factors();
    // For geometry, one factor that is zero or negative is enough to refuse the input and show the
    // message.
    if (IsForToolpath() || std::min({x, y, z}) > kZeroTolerance) return true;
    appsup_ShowMessage(kInvalidParameters);
    return false;
  }

  void OnOK() override {
    // Untouched factors are exactly 1, so comparing without a tolerance is enough here. Changing
    // units never gives 1.
    if (Factors() == Vec3{1, 1, 1}) return owner.cancel();
    owner.apply(ScaleBy{Factors()}, 0);
  }

  Mode mode = IsForToolpath() ? Mode::Uniform : Mode::Units;
  std::int32_t toInches = false;
  std::array<Axis, 3> axes{};
};

}  // namespace

CPickPropertySheet &OpenTransformSheet(const QString &caption, int helpId, std::initializer_list<TransformPage> pages,
                                       const TransformOwner &owner) {
  // Made on the heap because the sheet goes on after this function returns and the caller gets a
  // reference to it.
  auto *sheet = new CPickPropertySheet(caption);
  sheet->RemoveApplyButton();
  sheet->SetHelpID(helpId);
  // The pages are added in the order the caller lists them, all before the sheet is created. Each
  // one copies the owner, so the caller's object need not last.
  for (const TransformPage page : pages) {
    switch (page) {
      case TransformPage::Move: sheet->MakePage<CPartMove>(owner); break;
      case TransformPage::Rotate: sheet->MakePage<PartRotate>(owner); break;
      case TransformPage::Mirror: sheet->MakePage<CPartMirror>(owner); break;
      case TransformPage::Scale: sheet->MakePage<PartScale>(owner); break;
    }
  }
  sheet->Create();
  return *sheet;
}
