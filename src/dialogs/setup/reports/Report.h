// The two reports, as tables of texts, and their printing.
#pragma once

#include "classlib/controls/Table.h"

class PartModel;
class QPagedPaintDevice;

struct ReportTable {
  QString title;
  std::vector<TableColumn> columns;
  TableRows rows;
};

ReportTable ToolsReport(const PartModel &part);
// With the time that each is likely to take, and their total.
ReportTable OperationsReport(const PartModel &part);

// Across the width of the paper; every page has `owner` and the title above it, the column titles, and its number and
// the date below. An empty report gives one page. The number of pages, or 0 when the device fails.
int PrintReport(const ReportTable &report, const QString &owner, QPagedPaintDevice &paper);
