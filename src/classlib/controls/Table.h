// Table: rows of texts under titled columns, of which the user may select one. For lists of up to a few thousand.
//
//   Table(1147, {{tr("Name"), 167}}, rows).Selecting(row, [this] { LoadRow(); })
#pragma once

#include <QColor>
#include <QStringList>
#include <vector>

#include "classlib/controls/Control.h"

class QTreeWidget;

struct TableColumn {
  QString title;
  int leastWidth = 0;  // pixels; it grows with its texts
};

using TableRows = std::vector<QStringList>;

class Table : public Control {
 public:
  // The rows are a member of the page.
  Table(int controlId, std::vector<TableColumn> tableColumns, const TableRows &tableRows)
      : id(controlId), columns(std::move(tableColumns)), rows(tableRows) {}

  // A selection writes the member and counts as a click.
  Table &Selecting(int &row, Action then);
  Table &OnDoubleClick(Action action);
  Table &Background(QColor color);

  QWidget *Create(ControlSite &site) override;
  void ShowChoice() override;
  QWidget *Input() const override;

 private:
  void ShowRows();

  int id;
  std::vector<TableColumn> columns;
  const TableRows &rows;
  TableRows shownRows;
  int *selected = nullptr;
  Action followUp, onDoubleClick;
  QColor background;
  QTreeWidget *list = nullptr;
};
