// Part Information: what the part consists of, and how large it is.
#include "cfiles/base/text/text.h"
#include "classlib/controls/Text.h"
#include "classlib/forms/CDialog.h"
#include "cppfiles/frame/handlers.h"
#include "dialogs/SheetFrame.h"

namespace {

// Fixed to three decimals, whatever the part's units: 1, 2.5 and 0 give {1.000,2.500,0.000}.
QString Triple(const Vec3 &v) { return text_Format("{%.3f,%.3f,%.3f}", v.x, v.y, v.z).c_str(); }

// The texts are made once, when the dialog is constructed, and are read-only. There is nothing to
// take back, so the Cancel button is removed.
class CPartInfoDlg : public CDialog<> {
 public:
  CPartInfoDlg() : CDialog(tr("Part Information"), SheetFrame::Get()) {
    SetHelpID(144);
    RemoveCancelButton();
  }

 private:
  // `text` is passed on by reference, so it should be a member of the dialog and not a temporary
  // made in Describe.
  static Row Fact(const QString &label, int id, QString &text) {
    return {Label(label), Text(id, text).ReadOnly().Wide()};
  }

  Dialog Describe() override {
    const Group contents{tr("Contents"),
                         {Fact(tr("Filename"), 1115, file), Fact(tr("# of Triangles"), 1116, triangles),
                          Fact(tr("# of Meshes"), 1120, meshes), Fact(tr("# of Curves"), 1121, curves)}};
    const Group size{
        tr("Size"),
        {Fact(tr("Box"), 1122, corners), Fact(tr("Lengths (X,Y,Z)"), 1124, lengths), Fact(tr("Center"), 1126, centre)}};
    return {{{contents, size}}};
  }

  // An empty part has no geometry to measure, so it gets a box with two default corners. The box
  // must stay above the corners, lengths and centre, which are computed from it in the order of
  // declaration.
  const BoundingBox box = Doc().GetObjectCount() > 0 ? Doc().GetGeometryBoundingBox() : BoundingBox{{}, {}};
  QString file = QString::fromStdString(Doc().GetSourcePath());
  QString triangles = QString::number(Doc().database.GetTriangleCount());
  QString meshes = QString::number(Doc().GetSurfaceCount()), curves = QString::number(Doc().GetCurveCount());
  QString corners = Triple(box.min) + ", " + Triple(box.max);
  QString lengths = Triple(bbox_Size(box)), centre = Triple(bbox_Centre(box));
};

const Command kPartInformation{
    {.id = 32868, .name = "Part Information", .prompt = "Show the part's file, contents and size", .run = [] {
       CPartInfoDlg().DoModal();
     }}};

}  // namespace
