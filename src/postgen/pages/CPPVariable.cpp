#include "postgen/pages/CPPVariable.h"

#include <QTreeWidget>

#include "classlib/look/Look.h"
#include "postgen/editor/CPPGPropertySheet.h"
#include "postgen/editor/CPPGVariablesListDlg.h"

namespace {

// The value as the page shows it. A blank or a tab stands in quotes, or it would look like nothing.
QString Visible(const std::string &value) {
  if (value == "\t") return "\"    \"";
  return value == " " ? "\" \"" : ShownText(value);
}

}  // namespace

QWidget *CPPVariable::FillPlaceholder(int) {
  list = MakeVariableList(NumberedText(152, "Value"));
  list->setMinimumHeight(Em(30));
  return list;
}

void CPPVariable::DrawSamples() {
  list->clear();
  for (const PostVariable &variable : Sheet().valueTable.variables) {
    list->addTopLevelItem(new QTreeWidgetItem({ShownText(variable.name), Visible(variable.Text())}));
  }
}
