/*
 * Asks for the numbers of a toolpath edit and passes them to the editor once the dialog ends with
 * OK. The dialogs defined here bind their controls to their own fields, check them through
 * IsValid, and are read by the Ask functions after DoModal. Cancel therefore leaves the toolpath
 * alone. Reduction uses a dialog defined elsewhere, and the transform sheet is modeless, so it
 * works through a callback instead of a result.
 */
#include "ui/editor/editdialogs.h"

#include "CmdTargets/operations/editor/ToolpathEditor.h"
#include "cfiles/toolpath/clsmeasure.h"
#include "cppfiles/frame/handlers.h"
#include "dialogs/pictures/edits.h"
#include "dialogs/settings/ReduceToolpathDlg.h"
#include "dialogs/setup/transform/TransformPages.h"

namespace {

// The limit on the copies of one edit: an array of 100 by 100 just passes, 101 by 100 makes 10100
// and is refused.
constexpr int kMostCopies = 10000;

// Base of the dialogs below. One that has something to check overrides IsValid; the others accept
// any input.
class EditDialog : public CDialog<OperationPage> {
 protected:
  EditDialog(const QString &caption, int helpId) : CDialog(caption) { SetHelpID(helpId); }
  virtual bool IsValid() const { return true; }

 private:
  bool Confirms() override {
    if (!IsValid()) appsup_ShowMessage({0, "Invalid value"});
    return IsValid();
  }
};

// Works on a copy of the document's default parameters and writes it back in OnOK, so Cancel
// changes no defaults.
struct ArcFitDlg : EditDialog {
  ArcFitDlg() : EditDialog(tr("Arc Fit Parameters"), 292) {}

  Dialog Describe() override {
    const Group limits{tr("Arcs"),
                       {{Label(tr("Arc Fit Tolerance (t)")), Number(1291, params.tolerance)},
                        {Label(tr("Minimum Length (L)")), Number(1292, params.minArcLength)},
                        {Label(tr("Maximum Radius (r)")), Number(1293, params.maxRadius)}},
                       {Picture(kNoId, kArcFitPicture)}};
    const Group planes{
        tr("Constraint Plane "),
        {{Check(1288, tr("XY Plane"), inXY), Check(1049, tr("XZ Plane"), inXZ), Check(1050, tr("YZ Plane"), inYZ)}}};
    return {{{limits, planes}}};
  }

  bool IsValid() const override { return params.tolerance > 0; }

  void OnOK() override {
    // The dialog asks for one tolerance, which serves for both fields.
    params.fitTolerance = params.tolerance;
    params.fitXY = inXY;
    params.fitXZ = inXZ;
    params.fitYZ = inYZ;
    Doc().GetDefaults().arcParams = params;
  }

  ClsArcParams params = Doc().GetDefaults().arcParams;
  // The check boxes work on these integers, which OnOK puts back into params. They must be
  // declared after params, from which they start.
  std::int32_t inXY = params.fitXY, inXZ = params.fitXZ, inYZ = params.fitYZ;
};

struct InstanceXYDlg : EditDialog {
  // One axis of the array. The size is the toolpath's extent, and spacing and length start from
  // it: an extent of 40 gives one copy, spacing 40 and length 40.
  struct Direction {
    double size, spacing = size, length = size;
    std::int32_t count = 1;
  };

  explicit InstanceXYDlg(const Vec3 &partSize)
      : EditDialog(tr("Instance Toolpath in a Rectangular Array"), 1230), x{partSize.x}, y{partSize.y} {}

  // A spin control has its field's id plus 100: 1302 goes with 1402.
  static Number Count(int id, Direction &along) { return Number(id, along.count).Spin(id + 100, 1, FloorAt(1)); }
  static Number Spacing(int id, Direction &along) {
    return Number(id, along.spacing).Spin(id + 100, 0.1, BelowZeroTo(0));
  }
  static Number Length(int id, Direction &along) {
    return Number(id, along.length).Spin(id + 100, 1, [&along](double before, double after) {
      // Up doubles the length and down halves it, but never below the toolpath's own size. With
      // size 3 it goes 3, 6, 12 and back to 3, where a further step down gives 1.5 and is raised
      // to 3.
      return std::max(after > before ? before * 2 : before / 2, along.size);
    });
  }

  Dialog Describe() override {
    const Group method{tr("Method and Order"),
                       {{Option(1294, tr("Spaced"), fitted, false), Option(1295, tr("Fitted"), fitted, true)},
                        {Option(1304, tr("X First"), yFirst, false), Option(1305, tr("Y First"), yFirst, true)}},
                       {Picture(kNoId, [this] { return kFittedGridPictures.NumberOf(fitted); })}};
    const Group sizes{tr("Array"),
                      {{Label(tr("# in X")), Count(1302, x), Label(tr("# in Y")), Count(1303, y)},
                       {Label(tr("X Spacing")), Spacing(1296, x), Label(tr("Y Spacing")), Spacing(1297, y)},
                       {Label(tr("X Length")), Length(1284, x), Label(tr("Y Length")), Length(1285, y)}}};
    return {{{method, sizes}}};
  }

  void UpdateControls() override {
    for (const Direction *along : {&x, &y}) {
      // Spaced takes a count and a spacing; Fitted takes a length, from which FitCopies gets both.
      EnableWithSpin(along->count, !fitted);
      EnableWithSpin(along->spacing, !fitted);
      EnableWithSpin(along->length, fitted);
    }
  }

  FittedRow RowOf(const Direction &along) const {
    // The count is made a double, so the product in IsValid cannot overflow an integer.
    return fitted ? FitCopies(along.length, along.size) : FittedRow{1.0 * along.count, along.spacing};
  }
  bool IsValid() const override {
    // Each count is tested as well as the product; otherwise -5 by -5 would pass as 25.
    return RowOf(x).count >= 1 && RowOf(y).count >= 1 && RowOf(x).count * RowOf(y).count <= kMostCopies;
  }
  // Meant for after OK: IsValid has then kept both counts between 1 and kMostCopies, so the casts
  // fit.
  ClsGrid Grid() const {
    return {static_cast<int>(RowOf(x).count), static_cast<int>(RowOf(y).count), RowOf(x).step, RowOf(y).step};
  }

  Direction x, y;
  std::int32_t fitted = false, yFirst = false;
};

struct InstanceZDlg : EditDialog {
  InstanceZDlg() : EditDialog(tr("Instance Toolpath in Z"), 1255) {}

  Dialog Describe() override {
    const Group stack{tr("Levels"),
                      {{Label(tr("# in Z")), Number(1368, levels).Spin(1468, 1, FloorAt(1))},
                       {Label(tr("Z Spacing")), Number(1367, spacing).Spin(1467, 0.1, BelowZeroTo(0.1))}},
                      {Picture(kNoId, kInstanceZPicture)}};
    return {{{stack}}};
  }

  // Unlike the array in XY, there is one count here, so it is held against the limit directly.
  bool IsValid() const override { return levels >= 1 && levels <= kMostCopies; }

  std::int32_t levels = 1;
  double spacing = 0.1;
};

struct MoveInZDlg : EditDialog {
  explicit MoveInZDlg(double toolRadius) : EditDialog(tr("Move Selected Motions Up/Down"), 1199), shift(toolRadius) {}

  Dialog Describe() override {
    const Group height{
        tr("Height"),
        {{Option(1206, tr("DeltaZ (dZ)"), mode, ZChange::Shift), Number(1022, shift).Spin(1122, 0.1, NoBound())},
         {Option(1207, tr("Absolute Z "), mode, ZChange::Set), Number(1165, z).Spin(1265, 0.1, NoBound())}},
        {Picture(kNoId, [this] { return kAbsoluteZPictures.NumberOf(mode == ZChange::Set); })}};
    return {{{height}}};
  }

  void UpdateControls() override {
    // Only the number of the chosen mode can be edited, and AskMoveInZ passes on only that one.
    EnableWithSpin(shift, mode == ZChange::Shift);
    EnableWithSpin(z, mode == ZChange::Set);
  }

  ZChange mode = ZChange::Shift;
  double shift, z = 0;
};

}  // namespace

void AskArcFit(ToolpathEditor &editor) {
  ArcFitDlg dialog;
  if (dialog.DoModal() == kIdOk) editor.FitArcs(dialog.params);
}

void AskInstanceXY(ToolpathEditor &editor) {
  if (!editor.RequireMotion()) return;
  const BoundingBox box = editor.GetPartBox();
  // An invalid box counts as size zero, so spacing and length then start at 0.
  InstanceXYDlg dialog(bbox_IsValid(box) ? bbox_Size(box) : Vec3{});
  if (dialog.DoModal() == kIdOk) editor.InstanceXY(dialog.Grid(), dialog.yFirst);
}

void AskInstanceZ(ToolpathEditor &editor) {
  if (!editor.RequireMotion()) return;
  InstanceZDlg dialog;
  if (dialog.DoModal() == kIdOk) editor.InstanceZ(dialog.levels, dialog.spacing);
}

void AskMoveInZ(ToolpathEditor &editor) {
  MoveInZDlg dialog(editor.GetToolpath()->toolRadius);
  if (dialog.DoModal() == kIdOk)
    editor.MoveSelectionInZ(dialog.mode, dialog.mode == ZChange::Set ? dialog.z : dialog.shift);
}

void AskReduction(ToolpathEditor &editor) {
  // Remembers the last accepted tolerance for each unit mode, so that a value in one unit is not
  // offered in the other. It starts at zero, for which the part's tolerance is offered.
  static PerUnit<double> last;
  double &tolerance = last[Doc().GetUnitMode()];
  ReduceToolpathDlg dialog;
  dialog.reductionTolerance = tolerance > 0 ? tolerance : Doc().GetPartTolerance();
  dialog.toleranceStep = Doc().IsMetric() ? 0.1 : 0.01;
  if (dialog.DoModal() != kIdOk) return;
  // Stored only after OK, so a cancelled value is not offered next time.
  tolerance = dialog.reductionTolerance;
  editor.StrokeArcs(tolerance);
}

void AskTransform(ToolpathEditor &editor) {
  if (!editor.RequireMotion()) return;
  using enum TransformPage;
  // The sheet can call this after the function has returned, so the editor must outlive the sheet.
  TransformOwner owner{.apply = [&editor](const Movement &movement, int copies) { editor.Transform(movement, copies); },
                       .frame = editor.GetToolpath()->msys,
                       .moveStep = Doc().IsMetric() ? 1 : 0.1,
                       .toolpathBox = BoundingBox{}};
  // The box was given a value above so that it can be filled in here. If it cannot be computed,
  // the error is reported and no sheet opens.
  if (const Status status = cls_GetBoundingBox(*editor.GetToolpath(), *owner.toolpathBox); status != Status::Ok) {
    return Reported(appsup_ReportError(status));
  }
  OpenTransformSheet(NumberedText(62258, "Transform Toolpath"), 132, {Move, Rotate, Mirror, Scale}, owner);
}
