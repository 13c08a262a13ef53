/*
 * Turns the tools and the operations of a part into tables of finished texts, ready to be shown or
 * printed. Each function lists its columns first, then adds a row per record with the cells in
 * that same order, so a new column needs a cell at the same place. Numbers get their unit and
 * decimals here, by the part's units.
 */
#include "dialogs/setup/reports/Report.h"

#include "CmdTargets/operations/MachiningTime.h"
#include "CmdTargets/part/PartModel.h"
#include "classlib/Language.h"
#include "classlib/controls/numbertext.h"
#include "classlib/recordtext.h"

namespace {

QString Amount(double value, const char *unit, int decimals = 2) {
  return QString::number(value, 'f', decimals) + ' ' + tr(unit);
}

// The tool, the feeds and the toolpath may each be absent, and get a substitute text. `minutes` is
// used just when both toolpath and feeds are there.
QStringList RowOf(const MopRecord &op, bool metric, double minutes) {
  QStringList row{FromRecordText(op.name), mop_GetOutdatedParts(op) == 0 ? tr("Clean") : tr("Dirty"),
                  op.tool ? FromRecordText(Tool_Record(*op.tool).name) : tr("No Tool"),
                  op.feeds ? Amount(op.feeds->cutFeed, metric ? "mm/min" : "in/min") : "0.0"};
  // Two empty cells keep the row at six, one for each column.
  if (!op.toolpath) return row << QString() << QString();
  return row << QString::number(cls_CountMoves(*op.toolpath)) << (op.feeds ? Amount(minutes, "min") : tr("0.0 min"));
}

}  // namespace

ReportTable ToolsReport(const PartModel &part) {
  ReportTable report{tr("Tools Information"),
                     {{NumberedText(62142, "Name"), 100},
                      {NumberedText(62227, "Tool Type"), 80},
                      {NumberedText(62143, "Radius"), 80},
                      {NumberedText(62144, "Corner Radius"), 80},
                      {NumberedText(62145, "Taper"), 60},
                      {NumberedText(62146, "Flute Length"), 80},
                      {NumberedText(62147, "Tool Length"), 80},
                      {NumberedText(62148, "Tool #"), 45},
                      {NumberedText(62149, "Material"), 90}}};
  const auto length = [metric = part.IsMetric()](double value) {
    return Amount(value, metric ? "mm" : "in", LengthDecimals(metric));
  };
  for (const ToolEntry &entry : part.tools) {
    const CuttingTool &tool = Tool_Record(entry);
    report.rows.push_back(
        {FromRecordText(tool.name), entry.mill ? NumberedText(62226, "MillTool") : NumberedText(62186, "DrillTool"),
         length(tool.radius), length(tool.cornerRadius), Amount(tool.taperAngle, "deg"), length(tool.fluteLength),
         length(tool.totalLength), QString::number(tool.toolNumber), FromRecordText(tool.material)});
  }
  return report;
}

ReportTable OperationsReport(const PartModel &part) {
  ReportTable report{tr("Mops Information"),
                     {{NumberedText(62150, "Name"), 140},
                      {NumberedText(62151, "Status"), 70},
                      {NumberedText(62152, "Tool "), 100},
                      {NumberedText(62153, "Cut Feed"), 90},
                      {NumberedText(62154, "# of GOTOs"), 80},
                      {NumberedText(62155, "Machine Time"), 80}}};
  // Without operations the table stays empty, with no total either.
  if (part.GetOperationRing().empty()) return report;
  double total = 0;
  for (const Owned<MopRecord> &op : part.GetOperationRing()) {
    // Both pointers are checked before the time is computed. An operation that lacks one of them
    // adds 0 to the total.
    const double minutes = op->toolpath && op->feeds ? MachiningMinutes(*op, part.IsMetric()) : 0;
    report.rows.push_back(RowOf(*op, part.IsMetric(), minutes));
    // The sum is of unrounded minutes, so it can differ from the sum of the printed ones: twice
    // 0.004 shows as 0.00 and 0.00, with a total of 0.01.
    total += minutes;
  }
  // A row without cells separates the total from the operations. The total then stands under
  // Machine Time, with its label one column before it.
  report.rows.emplace_back();
  report.rows.push_back({{}, {}, {}, {}, tr("Total"), Amount(total, "min")});
  return report;
}
