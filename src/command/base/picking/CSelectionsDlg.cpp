/*
 * Lets the user choose one of several objects that lie under a click. Choose opens the list at the
 * mouse and runs it modally; each change of row shows that candidate as selected in the database,
 * and afterwards the earlier selection is put back. The constructor saves that selection, so a
 * dialog must be made before anything is highlighted and serves for one choice.
 */
#include "command/base/picking/CSelectionsDlg.h"

#include <QScreen>
#include <QVBoxLayout>

#include "classlib/Language.h"
#include "classlib/forms/Form.h"
#include "classlib/look/Look.h"
#include "cppfiles/view/CLumView.h"
#include "objects/UniqueName.h"

namespace {

constexpr int kListId = 1147, kMostRows = 12;
constexpr QPoint kMouseInList{5, 5};

QString KindName(const MGraphic &object) {
  // A mesh that is not a plane is called a surface, whatever its kind would be named.
  if (object.GetMesh() && !(object.GetKindFlags() & kKindPlane)) return NumberedText(62616, "Surface");
  return QString::fromStdString(objects_KindName(object.GetKindFlags()));
}

}  // namespace

CSelectionsDlg::CSelectionsDlg(MDataBase &ofDatabase, ObjectList objects)
    : QDialog(CLumView::Get().window()),
      database(ofDatabase),
      candidates(std::move(objects)),
      selectedBefore(database.GetObjects(kSelectedObjects)) {
  setWindowTitle(tr("Selections"));
  list.setProperty(kControlIdProperty, kListId);
  // Without tracking, itemEntered would come only while a mouse button is held.
  list.setMouseTracking(true);
  list.setUniformItemSizes(true);
  for (const MGraphic *object : candidates) list.addItem(KindName(*object));
  auto *column = new QVBoxLayout(this);
  column->setContentsMargins({});
  column->addWidget(&list);
  // As high as its rows, up to twelve: 3 candidates show 3 rows, 20 show 12 and scroll.
  list.setFixedSize(Em(11), list.sizeHintForRow(0) * std::min(list.count(), kMostRows) + 2 * list.frameWidth() + 2);
  setFixedSize(list.size());

  const auto take = [this](QListWidgetItem *item) {
    // Rows were added in the order of the candidates, so the row is the index. The list must not
    // be sorted.
    chosen = ObjectList{candidates[list.row(item)]};
    accept();
  };
  connect(&list, &QListWidget::itemClicked, this, take);
  connect(&list, &QListWidget::itemActivated, this, take);
  connect(&list, &QListWidget::itemEntered, this, [this](QListWidgetItem *item) { list.setCurrentItem(item); });
  connect(&list, &QListWidget::currentRowChanged, this, [this](int row) { Highlight(row); });
}

std::optional<ObjectList> CSelectionsDlg::Choose(QPoint at) {
  MoveListTo(at - kMouseInList);
  // Moves the current row from none to the first, which highlights the first candidate at once.
  list.setCurrentRow(0);
  list.setFocus();
  exec();
  // Later row changes must not highlight again once the selection is restored.
  list.disconnect(this);
  ShowAsSelected(selectedBefore);
  return chosen;
}

void CSelectionsDlg::MoveListTo(QPoint at) {
  const QRect room = parentWidget()->screen()->availableGeometry();
  // Shifted left or up to fit: with a right edge of 1919 and a width of 150, x = 1850 becomes
  // 1769. A point outside this screen's free area is taken as it is.
  if (room.contains(at)) at = {std::min(at.x(), room.right() - width()), std::min(at.y(), room.bottom() - height())};
  setGeometry({at, size()});
}

void CSelectionsDlg::Highlight(int row) {
  if (row < 0) return;
  ObjectList shown = selectedBefore;
  // Candidates that were selected before are left out, so that just the current one stands out:
  // with A and C selected and A and B to choose from, row B shows C and B.
  std::erase_if(shown, [&](const MGraphic *object) { return std::ranges::count(candidates, object) > 0; });
  shown.push_back(candidates[row]);
  ShowAsSelected(shown);
}

// Selects only these objects, and tells only the 3D view. Deselecting everything first keeps their order, in which they
// are machined.
void CSelectionsDlg::ShowAsSelected(const ObjectList &objects) {
  database.DeselectAllSurfaces();
  database.DeselectAllCurves();
  database.SelectSurfaces(objects);
  database.SelectCurves(objects);
  CLumView::Get().Invalidate();
}

void CSelectionsDlg::closeEvent(QCloseEvent *event) {
  // An empty list tells the close box from Escape, which leaves the result unset. A choice already
  // made is kept.
  if (!chosen) chosen.emplace();
  QDialog::closeEvent(event);
}
