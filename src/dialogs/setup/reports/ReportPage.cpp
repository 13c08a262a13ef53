// The window of a report, with its Print button.
#include <QApplication>
#include <QPrintDialog>

#include "cppfiles/frame/handlers.h"
#include "cppfiles/view/commands/printing.h"
#include "dialogs/CCutPropertySheet.h"
#include "dialogs/setup/reports/Report.h"

namespace {

// What tells one report from the other: the function that makes its table, the help topic and the
// ids of its two controls.
struct ReportKind {
  ReportTable (*make)(const PartModel &);
  int helpId, listId, printId;
};

// Holds the table that was made when the window opened, so the list and the printout show the same
// rows.
class ReportPage : public CPropertyPage {
 public:
  // The base class is initialised first, so the title is read before the table is moved into
  // `report`.
  ReportPage(const ReportKind &reportKind, ReportTable table)
      : CPropertyPage(table.title), kind(reportKind), report(std::move(table)) {}

 private:
  Dialog Describe() override {
    const Group list{{},
                     {{Table(kind.listId, report.columns, report.rows).Background({255, 248, 157})},
                      {Button(kind.printId, tr("Print"), [this] { Print(); })}}};
    return {{{list}}};
  }

  void Print() {
    PartPrinter printer;
    printer.setDocName(QApplication::applicationName());
    QPrintDialog dialog(&printer, Widget()->window());
    // PrintReport draws all the pages, so the dialog must not offer a range.
    dialog.setOption(QAbstractPrintDialog::PrintPageRange, false);
    if (dialog.exec() != QDialog::Accepted) return;
    if (PrintReport(report, QString::fromStdString(Doc().GetTitle()), printer) > 0) return;
    // A count of 0 means that the device failed, perhaps after some pages. The job is then dropped
    // before the user is told.
    printer.abort();
    appsup_ShowMessage({0, "The report could not be printed."});
  }

  const ReportKind &kind;
  ReportTable report;
};

void ShowReport(const ReportKind &kind) {
  // The page and the sheet live on the stack, which works because DoModal returns after the window
  // has closed. `kind` may be a temporary of the caller for the same reason. The page is declared
  // first, so the sheet that refers to it is destroyed before it.
  ReportPage page(kind, kind.make(Doc()));
  CCutPropertySheet sheet(page.Title());
  sheet.SetHelpID(kind.helpId);
  sheet.RemoveApplyButton();
  sheet.RemoveTabs();
  sheet.AddPage(page);
  sheet.DoModal();
}

const Command kToolsList{{.id = 32946, .name = "Tools List", .prompt = "List and print the tools", .run = [] {
                            ShowReport({ToolsReport, 1219, 1266, 1267});
                          }}};
const Command kOperationsList{{.id = 32945,
                               .name = "Machining Operations List",
                               .prompt = "List and print the operations, with their machining times",
                               .run = [] {
                                 ShowReport({OperationsReport, 1218, 1147, 1265});
                               }}};

}  // namespace
