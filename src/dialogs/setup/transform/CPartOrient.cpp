/*
 * Asks which face of the part is to end on top and turns the answer into a coordinate frame about
 * the centre of the geometry's bounding box. AskOrientation runs the dialog and gives nothing
 * unless it ends with OK. Axes supplies X and Y, and their cross product becomes Z, pointing out
 * of the chosen face.
 */
#include "classlib/forms/CDialog.h"
#include "cppfiles/frame/handlers.h"
#include "cppfiles/view/CLumView.h"
#include "dialogs/OperationPage.h"
#include "dialogs/pictures/edits.h"
#include "dialogs/setup/transform/TransformPages.h"

namespace {

class CPartOrient : public CDialog<OperationPage> {
 public:
  CPartOrient() : CDialog(tr("Orient all Geometry in part")) { SetHelpID(1223); }

  // X and Y of the new frame.
  std::pair<Vec3, Vec3> Axes() const {
    const Matrix3 view = CLumView::Get().GetCamera().GetFrame().axes;
    switch (face) {
      // Minus X cross Y is minus Z, the outward direction of the bottom. X has to be turned as
      // well, or the frame would point up again.
      case Face::Bottom: return {-kAxisX, kAxisY};
      case Face::Back: return {-kAxisX, kAxisZ};
      case Face::Right: return {kAxisY, kAxisZ};
      case Face::Left: return {-kAxisY, kAxisZ};
      case Face::UpInView: return {-view.x, view.z};
      // Covers Front and also Unchosen, so OK without a choice gives the frame of the front face.
      default: return {kAxisX, kAxisZ};
    }
  }

 private:
  enum class Face : std::int32_t { Unchosen, Bottom, Front, Back, Right, Left, UpInView };

  Dialog Describe() override {
    const Group faces{tr("Face That Ends on Top"),
                      {{Option(1281, tr("Bottom (-Z)"), face, Face::Bottom)},
                       {Option(1049, tr("Front (-Y)"), face, Face::Front)},
                       {Option(1048, tr("Back (+Y)"), face, Face::Back)},
                       {Option(1050, tr("Right (+X)"), face, Face::Right)},
                       {Option(1282, tr("Left (-X)"), face, Face::Left)},
                       {Option(1283, tr("Set As Current View Direction"), face, Face::UpInView)}},
                      {Picture(kNoId, kOrientPicture)}};
    return {{{faces}}};
  }

  Face face = Face::Unchosen;
};

}  // namespace

std::optional<CoordFrame> AskOrientation() {
  CPartOrient dialog;
  if (dialog.DoModal() != kIdOk) return std::nullopt;
  const auto [x, y] = dialog.Axes();
  return CoordFrame{bbox_Centre(Doc().GetGeometryBoundingBox()), {x, y, Cross(x, y)}};
}
