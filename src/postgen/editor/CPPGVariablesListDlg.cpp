/*
 * Lists the variables and changes one bound edit of a page from outside. Bind and Rebind record
 * the text of that edit, Insert puts a name into it, and UndoAll swaps between the recorded text
 * and the latest other one. With no edit bound, or after it is destroyed, these do nothing.
 */
#include "postgen/editor/CPPGVariablesListDlg.h"

#include <QPushButton>
#include <QTreeWidget>

#include "classlib/Language.h"
#include "classlib/forms/mnemonics.h"
#include "classlib/look/Look.h"
#include "postgen/editor/fields.h"
#include "ppg/variables/Tab.h"

namespace {

constexpr int kHelpContext = 158, kLeastHeight = 200;

}  // namespace

QTreeWidget *MakeVariableList(const QString &secondTitle) {
  auto *list = new QTreeWidget;
  list->setHeaderLabels({NumberedText(151, "Variable Name"), secondTitle});
  list->setColumnWidth(0, Em(13));
  list->setRootIsDecorated(false);
  list->setAlternatingRowColors(true);
  list->setUniformRowHeights(true);
  return list;
}

CPPGVariablesListDlg::CPPGVariablesListDlg(const PostVariableTable &explanations, QWidget *sheet)
    : CLayoutDialog(tr("Variables List"), sheet),
      list(WithId(1001, MakeVariableList(NumberedText(158, "Explanation")))) {
  // The keyboard stays in the edit, where the user goes on typing.
  setAttribute(Qt::WA_ShowWithoutActivating);
  AddRow({MakeButton(1121, tr("Add"), [this] { Insert(); }), MakeButton(1124, tr("Undo"), [this] { Undo(); }),
          MakeButton(1123, tr("Undo All"), [this] { UndoAll(); }), MakeHelpButton(kHelpContext), nullptr});
  AddFillingRow({list});
  for (const PostVariable &variable : explanations.variables) {
    list->addTopLevelItem(new QTreeWidgetItem({ShownText(variable.name), QString::fromStdString(variable.Text())}));
  }
  connect(list, &QTreeWidget::itemDoubleClicked, [this] { Insert(); });
  AssignMnemonics(*this);
  setMinimumHeight(kLeastHeight);
  resize(Em(42), Em(22));
}

void CPPGVariablesListDlg::Bind(QWidget &edit) {
  // Focus that comes back to the same edit must not record its text anew, or "Undo All" would
  // return only to that moment.
  if (targetEdit == &edit) return;
  targetEdit = &edit;
  Rebind();
}

void CPPGVariablesListDlg::Rebind() {
  if (targetEdit) boundText = alternateText = TextOfEdit(*targetEdit);
}

void CPPGVariablesListDlg::Insert() {
  if (targetEdit && !list->selectedItems().isEmpty())
    InsertIntoEdit(list->selectedItems().front()->text(0), *targetEdit);
}

void CPPGVariablesListDlg::Undo() {
  // "undo" is a slot of both QLineEdit and QPlainTextEdit, so the kind of edit does not matter.
  if (targetEdit) QMetaObject::invokeMethod(targetEdit, "undo");
}

void CPPGVariablesListDlg::UndoAll() {
  if (!targetEdit) return;
  const QString text = TextOfEdit(*targetEdit);
  // Bound at "G01" and now "G01 X", the edit goes back to "G01" at the first click, and "G01 X" is
  // kept; the second click finds the bound text and brings "G01 X" back. Inserting over a
  // selection, instead of setting the text, lets this be undone as well.
  if (text != boundText) alternateText = text;
  QMetaObject::invokeMethod(targetEdit, "selectAll");
  InsertIntoEdit(text != boundText ? boundText : alternateText, *targetEdit);
}
