/*
 * Sends one file in chunks to a printer queue and shows how far it has been read. OnOutput is the
 * centre: it asks for whatever is missing, opens the file, lets Send feed the printer and then
 * reports the outcome. Sending runs on the window's own thread and pumps messages between chunks,
 * so events arrive in the middle of it. The flag sending therefore guards closing, dropping and
 * the buttons, and UpdateControls has to follow each change of it.
 */
#include "fennprint/MachinePrintDlg.h"

#include <QDropEvent>
#include <QFileDialog>
#include <QLabel>
#include <QLayout>
#include <QMenu>
#include <QMimeData>
#include <QProgressBar>
#include <QPushButton>
#include <QTimer>

#include "cfiles/base/host/appsup.h"
#include "classlib/Language.h"
#include "classlib/look/Look.h"
#include "classlib/messages.h"
#include "fennprint/AboutDlg.h"
#include "fennprint/PrinterSetupDlg.h"

namespace {

constexpr std::int64_t kChunkBytes = 10240;
constexpr int kPathColumns = 48;

template <class Object>
Object *Numbered(int id, Object *object) {
  object->setObjectName(QString::number(id));
  return object;
}

QLabel *CentredLabel(int id) {
  auto *label = Numbered(id, new QLabel);
  label->setAlignment(Qt::AlignCenter);
  label->setTextFormat(Qt::PlainText);
  label->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);  // a long path must not widen the window
  return label;
}

// Rounds to the nearest percent: 1 byte of 3 gives 203 / 6 = 33, and 2 of 3 give 403 / 6 = 67. The
// size must not be 0; Send calls this only after it has read something, so an empty file never
// gets here.
int PercentRead(const InputFile &file) {
  return static_cast<int>((file.Position() * 200 + file.Size()) / (file.Size() * 2));
}

// Takes the first of several files. The result is empty when the drop carries no address or one
// that isn't a local file.
QString DroppedFile(const QDropEvent &event) { return event.mimeData()->urls().value(0).toLocalFile(); }

// Called once opening has failed, to find the likeliest reason: a missing path first, then
// something that is no file, and what remains is put down to permissions.
QString WhyUnreadable(const QString &path) {
  const QFileInfo found(path);
  if (!found.exists()) return tr("There is no file %1.").arg(path);
  return (found.isFile() ? tr("You may not read %1.") : tr("%1 is not a file.")).arg(path);
}

}  // namespace

CMachinePrintDlg::CMachinePrintDlg(const QString &file, const QString &printer)
    : filePath(file), printerName(printer), autoClose(!file.isEmpty()) {
  setWindowIcon(ProgramIcon());
  setAcceptDrops(true);
  MakeControls();
  UpdateControls();
  // The timer fires once the event loop runs, so sending begins when the dialog is up and not
  // inside the constructor. As autoClose stays set, a retry that succeeds after a failed first
  // send closes the window too.
  if (autoClose) QTimer::singleShot(0, this, &CMachinePrintDlg::OnOutput);
}

void CMachinePrintDlg::MakeControls() {
  pathLabel = CentredLabel(kFilePath);
  percentLabel = CentredLabel(kPercentage);
  progress = Numbered(kProgress, new QProgressBar);
  progress->setTextVisible(false);
  progress->setValue(0);
  // The labels ignore the width of their text, so the bar sets the least width of the window.
  progress->setMinimumWidth(kPathColumns * fontMetrics().averageCharWidth());

  auto *buttons = new QHBoxLayout;
  buttons->addWidget(closeButton = MakeButton(kClose, tr("Close"), [this] { reject(); }));
  // This only leaves a request. Send sees it after its next pumping of messages, and a stalled
  // printer connection sees it while it waits.
  buttons->addWidget(cancelButton = MakeButton(kCancel, tr("Cancel"), appsup_RequestAbort));
  buttons->addWidget(outputButton = MakeButton(kOutput, tr("Output"), [this] { OnOutput(); }));
  buttons->addWidget(menuButton = MakeMenuButton());
  outputButton->setProperty(kAccentProperty, true);

  auto *rows = new QVBoxLayout(this);
  rows->setContentsMargins(Em(0.75), Em(0.75), Em(0.75), Em(0.75));
  rows->setSpacing(Em(0.5));
  for (QWidget *row : std::initializer_list<QWidget *>{pathLabel, percentLabel, progress}) rows->addWidget(row);
  rows->addLayout(buttons);
  // The window can be made wider, to show more of the path, but not higher.
  setMaximumHeight(sizeHint().height());
}

QPushButton *CMachinePrintDlg::MakeButton(Control id, const QString &label, const std::function<void()> &action) {
  auto *button = Numbered(id, new QPushButton(label));
  button->setAutoDefault(false);  // Enter must not start a machine
  connect(button, &QPushButton::clicked, this, action);
  return button;
}

QPushButton *CMachinePrintDlg::MakeMenuButton() {
  auto *menu = new QMenu(this);
  Numbered(kPrinterSetup, menu->addAction(NumberedText(32, "PrinterSetup..."), this, [this] { ChoosePrinter(); }));
  Numbered(kAbout, menu->addAction(NumberedText(101, "&About..."), this, [this] { CAboutDlg(this).exec(); }));
  auto *button = new QPushButton(tr("Menu"));
  button->setAutoDefault(false);
  button->setMenu(menu);
  return button;
}

// Brings the window in line with filePath, printerName and sending. It also runs on each resize,
// because how much of the path fits depends on the label's width.
void CMachinePrintDlg::UpdateControls() {
  const QString caption = tr("Pellora Print");
  setWindowTitle(printerName.isEmpty() ? caption : tr("%1 to %2").arg(caption, printerName));
  const QString shown = filePath.isEmpty() ? tr("Drop a file here, or press Output to choose one") : filePath;
  // The left end is cut, so the file's name stays readable.
  pathLabel->setText(fontMetrics().elidedText(shown, Qt::ElideLeft, pathLabel->width()));
  for (QWidget *idleOnly : std::initializer_list<QWidget *>{closeButton, outputButton, menuButton})
    idleOnly->setEnabled(!sending);
  cancelButton->setEnabled(sending);
  // A resize can come in the middle of a send, and the progress shown must survive it.
  if (sending) return;
  percentLabel->clear();
  progress->setValue(0);
}

void CMachinePrintDlg::ShowPercentage(int percent) {
  percentLabel->setText(QString("%1 %").arg(percent));
  progress->setValue(percent);
}

// Escape and the window's close box end up here as well. Closing is refused during a send, since
// OnOutput is still on the stack and goes on using this object.
void CMachinePrintDlg::reject() {
  if (!sending) QDialog::reject();
}

void CMachinePrintDlg::resizeEvent(QResizeEvent *) { UpdateControls(); }

// While a file is being sent, its name stays on show.
void CMachinePrintDlg::dragEnterEvent(QDragEnterEvent *event) {
  event->setDropAction(Qt::CopyAction);  // after a move the sender would delete the file
  event->setAccepted(!sending && !DroppedFile(*event).isEmpty());
}

void CMachinePrintDlg::dropEvent(QDropEvent *event) {
  // A send may have begun since the drag was accepted on entering.
  if (sending) return;
  filePath = DroppedFile(*event);
  UpdateControls();
  event->setDropAction(Qt::CopyAction);
  event->accept();
}

// A cancelled choice empties filePath. OnOutput calls this only when the path is empty already, so
// no earlier choice is lost.
bool CMachinePrintDlg::ChooseFile() {
  filePath = QFileDialog::getOpenFileName(
      this, {}, {}, tr("prn (*.prn,*.plt)") + " (*.prn *.plt *.PRN *.PLT);;" + tr("all (*.*)") + " (*)", nullptr,
      QFileDialog::HideNameFilterDetails);
  UpdateControls();
  return !filePath.isEmpty();
}

// The queues are asked for afresh each time. After Cancel the former printer stays.
bool CMachinePrintDlg::ChoosePrinter() {
  CPrinterSetupDlg setup(CRawPrinter::Queues(), printerName, this);
  if (setup.exec() != Accepted) return false;
  printerName = setup.Chosen();
  UpdateControls();
  return true;
}

void CMachinePrintDlg::OnOutput() {
  if ((filePath.isEmpty() && !ChooseFile()) || (printerName.isEmpty() && !ChoosePrinter())) return;
  // The file is opened before the printer, so an unreadable one never creates a job.
  InputFile file;
  if (file.Open(filePath.toStdString()) != Status::Ok) {
    ShowMessage({WhyUnreadable(filePath)});
    return;
  }
  CRawPrinter printer;
  // Set before Send, whose pumping of messages could otherwise let a second click on Output start
  // another send.
  sending = true;
  UpdateControls();
  const Status status = status_Guard([&] { return Send(file, printer); });
  // After success Close has already given up the job and this does nothing. After a cancel or a
  // read error the job is still there, and it is withdrawn before the user is told so.
  printer.Abort();
  sending = false;
  UpdateControls();
  if (status != Status::Ok) return TellFailure(status, printer);
  // Closing works only because sending has been cleared above.
  if (autoClose) reject();
}

Status CMachinePrintDlg::Send(InputFile &file, CRawPrinter &printer) {
  const Abortable busy;
  QX_TRY(printer.Open(printerName.toStdString(), QFileInfo(filePath).absoluteFilePath().toStdString()));
  // A file of 25000 bytes goes out as 10240, 10240 and 4520 bytes, and the display shows 41, 82
  // and 100 percent. The percentage counts bytes read, so it runs one chunk ahead of the printer.
  // An empty file goes straight to Close.
  for (std::string chunk; !file.AtEnd();) {
    chunk.resize(std::min(kChunkBytes, file.Remaining()));
    QX_TRY(file.Read(chunk.data(), chunk.size()));
    ShowPercentage(PercentRead(file));
    QX_TRY(printer.Write(chunk));
    appsup_PumpMessages();
    if (appsup_IsAbortRequested()) return Status::Aborted;
  }
  return printer.Close();
}

void CMachinePrintDlg::TellFailure(Status status, const CRawPrinter &printer) const {
  const QString withdrawn = "\n\n" + tr("The job was withdrawn from the queue.");
  switch (status) {
    // This can only mean the printer, as OnOutput deals with a file that doesn't open before it
    // calls Send.
    case Status::CannotOpenFile: ShowMessage({.text = NumberedText(105, "Driver was not found!"), .id = 105}); break;
    case Status::Aborted: ShowMessage({tr("Sending was cancelled.") + withdrawn, MessageIcon::Information}); break;
    case Status::ReadFailed: ShowMessage({tr("%1 could not be read to its end.").arg(filePath) + withdrawn}); break;
    case Status::WriteFailed:
      ShowMessage({tr("%1 did not accept the job: %2").arg(printerName, QString::fromStdString(printer.ErrorText()))});
      break;
    default: (void)appsup_ReportError(status);
  }
}
