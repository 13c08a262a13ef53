/*
 * Checks the help pages on disk, the search through them and the window that shows them. The page
 * test follows the links in the files themselves. The search tests write three small pages to a
 * temporary folder and compare the links of the result page. The window tests call ShowHelp and
 * then reach the browser through the front dialog, so a window must be open before they look at
 * it.
 */
#include "classlib/help.h"

#include <QDirIterator>
#include <QKeyEvent>
#include <QLineEdit>
#include <QRegularExpression>
#include <QScrollBar>
#include <QTextBlock>
#include <QTextBrowser>

#include "classlib/TestApplication.h"
#include "classlib/forms/CPropertySheet.h"
#include "classlib/helpsearch.h"
#include "classlib/steps.h"
#include "support/check.h"
#include "support/files.h"
#include "support/random.h"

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
      // A fragment is looked up only in a file that exists: "b.html#taps" needs id="taps" in
      // b.html.
      if (!exists || !target.hasFragment()) continue;
      EXPECT_TRUE(ReadPage(target).contains("id=\"" + target.fragment() + '"')) << link.captured(1).toStdString();
    }
  }
  // Without this the test would also pass on an empty folder, where the loop checks nothing.
  EXPECT_GT(topics, 80);
  EXPECT_TRUE(HasHelp(ProgramPath("Help/FennPrint.chm").c_str(), 102));
}

// Where the chapters begin that are found in three small pages.
Texts Found(const QString &typed) {
  // The index leads from "gasket" to b.html#taps, though that page never uses the word.
  WriteTempFile("index.html", "<h1 id=\"help\">Taps</h1>\n<li><a href=\"b.html#taps\">gasket</a></li>\n");
  WriteTempFile("a.html", "<h1 id=\"mills\">Mills</h1>\n<p>A gasket, a gasket and a Fr\u00e4ser.</p>\n<p>M80</p>\n");
  WriteTempFile("b.html",
                "<p><a href=\"a.html\">before</a></p>\n<h1 id=\"drills\">Drills</h1>\n<p>Chamfer and tap.</p>\n"
                "<h2 id=\"taps\">Taps</h2>\n<p>For threads.</p>\n<tr><td>M8</td><td>6.8</td></tr>\n");
  const QString page = FindInHelp(TempPath("").c_str(), typed);
  Texts places;
  // Keeps the order of the links on the result page, so the tests compare the ranking too.
  for (const QRegularExpressionMatch &link : QRegularExpression("<a href=\"([^\"]+)").globalMatch(page)) {
    places.push_back(link.captured(1).toStdString());
  }
  return places;
}

TEST(HelpSearch, FindsTheChapterThatIsAboutIt) {
  EXPECT_EQ(Found("gasket"), (Texts{"b.html#taps", "a.html"}));  // so the index calls it
  // The chapter headed "Taps" comes before the one that has "tap" only in its text.
  EXPECT_EQ(Found("how do I tap?"), (Texts{"b.html#taps", "b.html"}));
  // M80 in a.html must not count as a hit for "m8".
  EXPECT_EQ(Found("\"m8\""), Texts{"b.html#taps"});
  EXPECT_EQ(Found("chamfr"), Texts{"b.html"});
  EXPECT_EQ(Found("FR\u00c4SER"), Texts{"a.html"});
  // "before" stands ahead of the first heading of its page. Without a hit the index is the only
  // link.
  for (const char *nothing : {"before", "how do I", "%-+", ""}) EXPECT_EQ(Found(nothing), Texts{"index.html#index"});
}

struct Help : testing::Test {
  static QTextBrowser &Browser() { return *FrontDialog().findChild<QTextBrowser *>(); }

  TestApplication application;
  // Must stay below the application, which has to exist before it can be asked for the path.
  const QString file = application.GetHelpFilePath();
};

TEST_F(Help, OpensAtTheTopicAndLeadsOn) {
  ShowHelp(file, 1239);
  QApplication::processEvents();
  EXPECT_EQ(Browser().source().fileName(), "roughing.html");
  // The topic lies below the top of its page, so the window must have scrolled to it.
  EXPECT_GT(Browser().verticalScrollBar()->value(), 0);
  DoSteps(FrontDialog(), "press Contents");
  EXPECT_EQ(Browser().source().fileName(), "index.html");
  DoSteps(FrontDialog(), "press Back");
  EXPECT_EQ(Browser().source().fileName(), "roughing.html");
  ShowHelp(file, "index");
  EXPECT_EQ(Browser().source().fileName(), "index.html");
  FrontDialog().close();
}

TEST_F(Help, TakesWhateverIsTypedOrPasted) {
  // Signs with a meaning in HTML, in URLs or in regular expressions, and letters beyond ASCII.
  const QString signs = "\"'<>&%#+?/\\;=-_.,:()[]{}*^$|~ 0358 mM \u00e4\u00df\u0416\u4e2d\u00bd\u20ac drill";
  Random random;
  ShowHelp(file, "index");
  auto &field = *FrontDialog().findChild<QLineEdit *>();
  for (int trial = Trials(100); trial > 0; --trial) {
    QString typed = "x";
    for (int left = random.Int(0, 120); left > 0; --left) typed += signs[random.Int(0, signs.size() - 1)];
    field.selectAll();
    field.insert(typed);
    emit field.returnPressed();
    const QString shown = Browser().document()->firstBlock().text();
    // The page begins with the typed text, cut to 100 characters: of 121 typed, the last 21 are
    // missing. Both sides are simplified because HTML joins runs of blanks.
    EXPECT_EQ(shown.simplified(), typed.first(std::min<qsizetype>(typed.size(), 100)).simplified());
  }
  FrontDialog().close();
}

TEST_F(Help, OpensWhileTheWindowBeforeWaitsForItsEnd) {
  ShowHelp(file, "index");
  FrontDialog().close();
  ShowHelp(file, "index");
  // Delivers the deletion that the first window waits for. Had the second call taken up that
  // window again, the browser would now be gone.
  QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
  EXPECT_TRUE(Browser().isVisible());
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
                                 // Goes to the sheet while its help is open; the outcome kIdOk
                                 // below shows that it still ended the sheet.
                                 QApplication::sendEvent(&window, &enter);
                               });
  EXPECT_EQ(outcome, kIdOk);
  ShowHelp(file, "index");
  // With no sheet open, the help window stands alone.
  EXPECT_EQ(FrontDialog().parentWidget(), nullptr);
  FrontDialog().close();
}

}  // namespace
