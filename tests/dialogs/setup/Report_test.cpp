/*
 * Builds small parts in memory and checks the rows and the page counts of their reports. AddMill
 * appends a tool to the part and returns its entry, which AddCut then takes, or null for a cut
 * without a tool. Each cut follows the same short path, so the expected times depend on the feed
 * alone. PagesOf prints a report to a PDF and returns the number of pages.
 */
#include "dialogs/setup/reports/Report.h"

#include <QPdfWriter>

#include "CmdTargets/part/PartModel.h"
#include "cfiles/toolpath/files/clsread.h"
#include "classlib/TestApplication.h"
#include "support/check.h"
#include "support/files.h"

namespace {

void AddCut(ToolEntry *tool, double feed, PartModel &part) {
  Owned<ClsToolpath> toolpath;
  int faultyLines = 0;
  // The path is the hypotenuse of 60 and 80, so it is 100 long and the time is 100 / feed.
  InputFile text(std::string("GOTO/0,0,0\nGOTO/60,80,0\n"));
  ASSERT_OK(cls_ReadClText(text, toolpath, faultyLines));
  const MopFeedsSpeeds feeds{.cutFeed = feed};
  Owned<MopRecord> op;
  mop_SetMillOp(MopType::Engraving, "Cut", tool, {}, {}, {}, &feeds, {}, toolpath.get(), op);
  part.AddOperation(std::move(op));
}

ToolEntry *AddMill(int number, PartModel &part) {
  Owned<MillToolRecord> tool;
  EXPECT_OK(
      MTOOL_Create({.name = "Mill", .diameter = 6, .cornerRadius = 1, .fluteLength = 20, .totalLength = 50}, tool));
  tool->toolNumber = number;
  // The part's list takes over the tool, so the returned pointer is good only while the part keeps
  // that entry.
  return bslist_Append(Tool_Create(std::move(tool)), part.tools);
}

// QX_KEEP=FOLDER keeps the files, to be looked at.
int PagesOf(const ReportTable &report) {
  const QString folder = qEnvironmentVariable("QX_KEEP", QString::fromStdString(TempPath("")));
  QPdfWriter paper(folder + '/' + report.title + ".pdf");
  return PrintReport(report, "bracket", paper);
}

TEST(Reports, TimesAreLengthOverFeed) {
  const TestApplication application;
  PartModel part;
  AddCut(AddMill(3, part), 100, part);
  AddCut(nullptr, 0, part);
  AddCut(part.tools.head, 400, part);
  // Feeds of 100 and 400 give 1.00 and 0.25 min. A feed of zero must give 0.00, not a division by
  // zero, and the total is 1.25.
  const TableRows expected{{"Cut", "Clean", "Mill", "100.00 mm/min", "2", "1.00 min"},
                           {"Cut", "Dirty", "No Tool", "0.00 mm/min", "2", "0.00 min"},
                           {"Cut", "Clean", "Mill", "400.00 mm/min", "2", "0.25 min"},
                           {},
                           {"", "", "", "", "Total", "1.25 min"}};
  EXPECT_EQ(OperationsReport(part).rows, expected);
  EXPECT_EQ(ToolsReport(part).rows.at(0).join('|').toStdString(),
            "Mill|MillTool|3.00 mm|1.00 mm|0.00 deg|20.00 mm|50.00 mm|3|");
  part.SetUnitMode(UnitMode::Inch);
  // 13 / 128 is 0.1015625. With two decimals both radii would read 0.10, so inches need four.
  Tool_Record(*part.tools.head).radius = 13 / 128.0;  // a #7 drill has 0.1005
  EXPECT_EQ(ToolsReport(part).rows.at(0).at(2), "0.1016 in");
}

TEST(Reports, LongOnesTakeSeveralPages) {
  const TestApplication application;
  PartModel part;
  // A part without tools still prints one page.
  EXPECT_EQ(PagesOf(ToolsReport(part)), 1);
  for (int number = 1; number <= 200; ++number) AddCut(AddMill(number, part), 10 * number, part);
  for (const ReportTable &report : {ToolsReport(part), OperationsReport(part)}) {
    // Two hundred tools on 4 or 5 pages means 50 or 40 rows a page on average.
    EXPECT_GE(PagesOf(report), 4);
    EXPECT_LE(PagesOf(report), 5);
  }
  // The folder does not exist, so the writer cannot open its file and no page may be counted.
  QPdfWriter nowhere(QString::fromStdString(TempPath("no/such/folder.pdf")));
  EXPECT_EQ(PrintReport(ToolsReport(part), {}, nowhere), 0);
}

}  // namespace
