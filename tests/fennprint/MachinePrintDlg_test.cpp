/*
 * Drives the print dialog against a private print server and checks what reached the queue, what
 * was said and whether the dialog is ready again. A file comes in by a simulated drop or through
 * the constructor, and a click on Output sends it before the click returns. Tests step in during
 * that click, through a callback on the progress bar or a timer that answers the next dialog. The
 * server is made before the application and the windows, so it outlives them.
 */
#include "fennprint/MachinePrintDlg.h"

#include <gmock/gmock.h>

#include <QAction>
#include <QDropEvent>
#include <QLabel>
#include <QMimeData>
#include <QProgressBar>
#include <QPushButton>
#include <QTimer>
#include <QTreeWidget>
#include <filesystem>

#include "classlib/TestApplication.h"
#include "fennprint/MachinePrintApp.h"
#include "fennprint/PrintServer.h"
#include "support/check.h"
#include "support/files.h"
#include "support/random.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using enum CMachinePrintDlg::Control;

namespace {

// Controls carry their number as object name. The control must exist, since the result is a
// reference.
template <class Control = QPushButton>
Control &Find(const QWidget &dialog, int id) {
  return *dialog.findChild<Control *>(QString::number(id));
}

// Any value can occur, zero and line ends included, so a conversion as text on the way would show.
std::string AnyBytes(int count) {
  Random random;
  std::string bytes(count, '\0');
  for (char &byte : bytes) byte = static_cast<char>(random.Bits());
  return bytes;
}

// Takes no room on the disk.
std::string FileOfZeros(std::int64_t size) {
  const std::string path = WriteTempFile("zeros.prn", "");
  std::filesystem::resize_file(path, size);
  return path;
}

// Sends what Qt would send for a drag of two files; the dialog is expected to take the first. As
// in a real drag, the drop follows only if the window accepted the drag.
void Drop(QWidget &window, const std::string &path) {
  QMimeData files;
  files.setUrls({QUrl::fromLocalFile(path.c_str()), QUrl::fromLocalFile("/second")});
  QDragEnterEvent enter({}, Qt::CopyAction, &files, Qt::LeftButton, {});
  QDropEvent drop({}, Qt::CopyAction, &files, Qt::LeftButton, {});
  QApplication::sendEvent(&window, &enter);
  if (enter.isAccepted()) QApplication::sendEvent(&window, &drop);
}

// The open window with a file dropped on it.
struct Window : CMachinePrintDlg {
  explicit Window(const std::string &path, const QString &printer = "mill") : CMachinePrintDlg({}, printer) {
    show();
    Drop(*this, path);
  }

  // Presses Output; `meanwhile` is called whenever the percentage rises.
  void Output(const std::function<void(int percent)> &meanwhile = [](int) {}) {
    // The connection ends with this object, so the callback of one Output call is not called
    // during the next.
    const QObject watcher;
    connect(&Find<QProgressBar>(*this, kProgress), &QProgressBar::valueChanged, &watcher, [&](int percent) {
      // Going back to 0 is a change of value too, but no progress.
      if (percent > 0) meanwhile(percent);
    });
    Find(*this, kOutput).click();
  }

  bool IsOpenAndIdle() const {
    return isVisible() && Find(*this, kOutput).isEnabled() && !Find(*this, kCancel).isEnabled() &&
           Find<QLabel>(*this, kPercentage).text().isEmpty() && Find<QProgressBar>(*this, kProgress).value() == 0;
  }
};

// Answers the next dialog that opens.
void OnNextDialog(const std::function<void(QDialog &)> &answer) {
  // The timer fires in the event loop of the dialog that opens, so this must be called before the
  // step that opens it, which does not return until the dialog is answered.
  QTimer::singleShot(0, [answer] { answer(dynamic_cast<QDialog &>(*QApplication::activeModalWidget())); });
}

TEST(FennPrint, SendsADroppedFileByteForByteAndShowsHowFar) {
  const PrintServer server;
  TestApplication application;
  const std::string bytes = AnyBytes(25000);
  Window window(WriteTempFile("part.prn", bytes));
  EXPECT_EQ(window.windowTitle(), "Pellora Print to mill");
  EXPECT_TRUE(Find<QLabel>(window, kFilePath).text().endsWith("/part.prn"));
  EXPECT_THAT(server.Delivered(), IsEmpty()) << "dropping sends nothing";

  Texts shown;
  window.Output([&](int) { shown.push_back(Find<QLabel>(window, kPercentage).text().toStdString()); });
  // Sends the same file a second time through the same dialog, hence the two copies expected
  // below.
  window.Output();
  // The steps fit chunks of 10240 bytes: 10240 of 25000 is 40.96 percent, 20480 is 81.92, and the
  // rest makes 100.
  EXPECT_THAT(shown, ElementsAre("41 %", "82 %", "100 %"));
  // Compared outside the matcher, so that a failure does not print the raw bytes.
  EXPECT_TRUE(server.Delivered() == std::vector(2, bytes));
  EXPECT_THAT(application.TakeMessages(), IsEmpty());
  EXPECT_TRUE(window.IsOpenAndIdle());
}

TEST(FennPrint, CancelLeavesNothingInTheQueue) {
  const PrintServer server;
  TestApplication application;
  // In the last chunk, and so far into 5 GB that 32 bits would long have overflowed.
  for (const auto &[size, when] : {std::pair<std::int64_t, int>{25000, 100}, {5'000'000'000, 1}}) {
    Window window(FileOfZeros(size));
    int last = 0;
    window.Output([&](int percent) {
      last = percent;
      // While a job is being sent the window refuses to close, and Output cannot be pressed again.
      EXPECT_FALSE(window.close() || Find(window, kOutput).isEnabled());
      // The click comes from the event loop and not from within the progress signal, as a user's
      // would.
      if (percent == when) QTimer::singleShot(0, &Find(window, kCancel), &QPushButton::click);
    });
    // No further percentage was reported after the cancel.
    EXPECT_EQ(last, when);
    EXPECT_THAT(application.TakeMessages(), ElementsAre(HasSubstr("cancelled")));
    EXPECT_THAT(server.Delivered(), IsEmpty());
    EXPECT_TRUE(window.IsOpenAndIdle());
  }
}

TEST(FennPrint, TellsWhatWentWrongAndLeavesNoHalfJob) {
  // The limit of 2 MB lets the jobs of 1 MB through and makes the server refuse the one of 20 MB.
  PrintServer server("MaxRequestSize 2m");
  TestApplication application;
  const std::string file = TempPath("zeros.prn");
  // The file is always made as zeros.prn, but the path given to the dialog can differ: one names a
  // file that is not there, another the server's own folder.
  const struct {
    std::string path;
    std::int64_t size;
    const char *printer, *message;
    std::function<void(int)> meanwhile = [](int) {};
  } cases[] = {
      {file, 100, "nowhere", "Driver was not found!"},
      {file, 100, "closed", "closed did not accept the job"},
      {file + "x", 100, "mill", "There is no file"},
      {TempPath("cups"), 100, "mill", "is not a file"},
      {file, 1'000'000, "mill", "could not be read", [&](int) { std::filesystem::resize_file(file, 500'000); }},
      {file, 20'000'000, "mill", "mill did not accept the job"},
      {file, 1'000'000, "mill", "mill did not accept the job",
       [&](int percent) {
         // The server stays stopped from here on, and the last case relies on that, so the order
         // of the cases matters.
         if (percent == 50) server.Stop();
       }},
      {file, 100, "mill", "Driver was not found!"},
  };
  for (const auto &[path, size, printer, message, meanwhile] : cases) {
    // Made anew for every case, as an earlier one cuts the file short while it is being read.
    FileOfZeros(size);
    Window window(path, printer);
    window.Output(meanwhile);
    EXPECT_THAT(application.TakeMessages(), ElementsAre(HasSubstr(message)));
    EXPECT_THAT(server.Delivered(), IsEmpty()) << message;
    EXPECT_TRUE(window.IsOpenAndIdle()) << message;
  }
}

// A path given to the constructor starts the output without a click. On failure the window stays
// open to be used again.
TEST(FennPrint, StartedWithAFileItClosesOnlyAfterSuccess) {
  const PrintServer server;
  TestApplication application;
  const QString empty = WriteTempFile("empty.prn", "").c_str();
  CMachinePrintDlg failing(empty, "nowhere");
  failing.show();
  ASSERT_TRUE(PumpUntil([&] { return !application.TakeMessages().empty(); }));
  EXPECT_TRUE(failing.isVisible());

  // That exec returns at all is the proof that the dialog closed by itself.
  CMachinePrintDlg(empty, "mill").exec();
  EXPECT_THAT(application.TakeMessages(), IsEmpty());
  EXPECT_THAT(server.Delivered(), IsEmpty());
}

TEST(FennPrint, CancellingTheChoiceOfPrinterSendsNothing) {
  const PrintServer server;
  TestApplication application;
  // With an empty printer name, Output has to ask for a printer first.
  Window window(WriteTempFile("part.prn", "PU;"), "");
  OnNextDialog([](QDialog &setup) {
    EXPECT_EQ(setup.findChild<QTreeWidget *>()->currentItem()->text(0), "mill") << "the default";
    setup.reject();
  });
  window.Output();
  // The title names no printer, so the cancelled choice was not kept.
  EXPECT_EQ(window.windowTitle(), "Pellora Print");
  EXPECT_THAT(server.Delivered(), IsEmpty());
}

TEST(FennPrint, RemembersTheChosenPrinterForTheNextStart) {
  const PrintServer server;
  {
    // The block ends this application before the real program is started below.
    const TestApplication application("FennPrint");
    // The inner answer is set up before the setup dialog is opened, because trigger does not
    // return until that dialog is closed. Only then is Close clicked, which lets Run return.
    OnNextDialog([](QDialog &window) {
      OnNextDialog([](QDialog &setup) {
        auto &list = *setup.findChild<QTreeWidget *>();
        list.setCurrentItem(list.findItems("router", Qt::MatchExactly).at(0));
        setup.accept();
      });
      Find<QAction>(window, kPrinterSetup).trigger();
      Find(window, kClose).click();
    });
    CMachinePrintApp::Run({});
  }
  // If the window stayed open, timeout would end the program with code 124 and the check of the
  // exit code would fail.
  const Outcome outcome = RunProgram({"timeout", "60", ProgramPath("FennPrint"), WriteTempFile("part.prn", "PU;")});
  EXPECT_EQ(outcome.exitCode, 0) << outcome.err;
  EXPECT_THAT(server.Delivered("router"), ElementsAre("PU;"));
}

}  // namespace
