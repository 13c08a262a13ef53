#include "classlib/help.h"

#include <QDirIterator>
#include <QKeyEvent>
#include <QRegularExpression>
#include <QScrollBar>
#include <QTextBrowser>

#include "classlib/TestApplication.h"
#include "classlib/forms/CPropertySheet.h"
#include "classlib/steps.h"
#include "support/check.h"
#include "support/files.h"

namespace {

QString ReadPage(const QUrl &page) { return QString::fromUtf8(ReadFile(page.toLocalFile().toStdString())); }

TEST(HelpPages, LeadOnlyToWhatExists) {
  const QRegularExpression links("(?:href=\"|src=\"|; url=)([^\"]+)");
  int topics = 0;
  QDirIterator pages(ProgramPath("Help").c_str(), {"*.html"}, QDir::Files, QDirIterator::Subdirectories);
  while (pages.hasNext()) {
    const QUrl page = QUrl::fromLocalFile(pages.next());
    const QString text = ReadPage(page);
    topics += text.contains("http-equiv");
    for (const QRegularExpressionMatch &link : links.globalMatch(text)) {
      const QUrl target = page.resolved(link.captured(1));
      const bool exists = QFileInfo(target.toLocalFile()).isFile();
      EXPECT_TRUE(exists) << page.path().toStdString() << " leads to " << link.captured(1).toStdString();
      if (!exists || !target.hasFragment()) continue;
      EXPECT_TRUE(ReadPage(target).contains("id=\"" + target.fragment() + '"')) << link.captured(1).toStdString();
    }
  }
  EXPECT_GT(topics, 80);
  EXPECT_TRUE(HasHelp(ProgramPath("Help/FennPrint.chm").c_str(), 102));
}

struct Help : testing::Test {
  static QTextBrowser &Browser() { return *FrontDialog().findChild<QTextBrowser *>(); }

  TestApplication application;
  const QString file = application.GetHelpFilePath();
};

TEST_F(Help, OpensAtTheTopicAndLeadsOn) {
  ShowHelp(file, 1239);
  QApplication::processEvents();
  EXPECT_EQ(Browser().source().fileName(), "roughing.html");
  EXPECT_GT(Browser().verticalScrollBar()->value(), 0);
  DoSteps(FrontDialog(), "press Contents");
  EXPECT_EQ(Browser().source().fileName(), "index.html");
  DoSteps(FrontDialog(), "press Back");
  EXPECT_EQ(Browser().source().fileName(), "roughing.html");
  ShowHelp(file, "index");
  EXPECT_EQ(Browser().source().fileName(), "index.html");
  FrontDialog().close();
}

TEST_F(Help, TellsOfAMissingPage) {
  ShowHelp(file, 4711);
  const Texts messages = application.TakeMessages();
  ASSERT_EQ(messages.size(), 1U);
  EXPECT_NE(messages[0].find("4711.html"), std::string::npos);
}

// A window of its own would be blocked by the sheet. Enter still means OK there.
TEST_F(Help, BelongsToTheSheetThatAsks) {
  struct : CPropertyPage {
    using CPropertyPage::CPropertyPage;
    Dialog Describe() override { return {}; }
  } page("Page");
  CPropertySheet sheet("Sheet");
  sheet.AddPage(page);
  sheet.SetHelpID(1178);
  const int outcome = RunModal([&] { return sheet.DoModal(); },
                               [&](QWidget &window) {
                                 DoSteps(window, "press Help");
                                 const auto *browser = window.findChild<QTextBrowser *>();
                                 ASSERT_TRUE(browser && browser->isVisible());
                                 EXPECT_EQ(browser->window()->parentWidget(), &window);
                                 QKeyEvent enter(QEvent::KeyPress, Qt::Key_Return, Qt::NoModifier);
                                 QApplication::sendEvent(&window, &enter);
                               });
  EXPECT_EQ(outcome, kIdOk);
  ShowHelp(file, "index");
  EXPECT_EQ(FrontDialog().parentWidget(), nullptr);
  FrontDialog().close();
}

}  // namespace
