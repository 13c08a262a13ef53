// A printed page is the scene's picture, as large as fits.
#include "cppfiles/view/commands/printing.h"

#include <QFileInfo>
#include <QPainter>
#include <QPrintDialog>
#include <QPrintPreviewDialog>
#include <QPrinterInfo>

#include "classlib/messages.h"
#include "cppfiles/frame/handlers.h"
#include "cppfiles/view/CLumView.h"

namespace {

// A printer that won't open and one that fails while finishing both fall through to the message,
// since only a successful end() returns early.
void PrintPage(QPrinter *printer) {
  const QImage picture = CLumView::Get().GetScenePicture();
  QPainter painter;
  if (painter.begin(printer)) {
    // A 1600 by 900 picture on a 4000 by 3000 viewport grows to 4000 by 2250, and centring leaves
    // about 375 pixels above and below.
    QRect place({}, picture.size().scaled(painter.viewport().size(), Qt::KeepAspectRatio));
    place.moveCenter(painter.viewport().center());
    painter.drawImage(place, picture);
    if (painter.end()) return;
  }
  ShowMessage({tr("The page could not be printed."), MessageIcon::Error});
}

// The base constructor has already chosen the output file when this runs. A square view is printed
// in portrait.
struct ViewPrinter : PartPrinter {
  ViewPrinter() {
    setDocName(QString::fromStdString(Doc().GetTitle()));
    setPageOrientation(CLumView::Get().width() > CLumView::Get().height() ? QPageLayout::Landscape
                                                                          : QPageLayout::Portrait);
  }
};

void OnPrint() {
  ViewPrinter printer;
  if (QPrintDialog(&printer, CLumView::Get().window()).exec() == QDialog::Accepted) PrintPage(&printer);
}

void OnPrintPreview() {
  ViewPrinter printer;
  QPrintPreviewDialog preview(&printer, CLumView::Get().window());
  // The preview emits this whenever it needs the page again, so PrintPage may run several times.
  // The printer is declared first and so outlives the preview.
  QObject::connect(&preview, &QPrintPreviewDialog::paintRequested, PrintPage);
  preview.exec();
}

const Command kPrint{{.id = 57607, .name = "Print", .prompt = "Print the 3D view", .key = "Ctrl+P", .run = OnPrint}};
const Command kPrintPreview{
    {.id = 57609, .name = "Print Preview", .prompt = "Show the page that would be printed", .run = OnPrintPreview}};

}  // namespace

PartPrinter::PartPrinter() : QPrinter(HighResolution) {
  if (!QPrinterInfo::availablePrinterNames().isEmpty()) return;
  // Just the last suffix is dropped: "plate.v2.prt" proposes "plate.v2.pdf".
  const QFileInfo part(QString::fromStdString(Doc().ProposePath()));
  setOutputFileName(part.absolutePath() + '/' + part.completeBaseName() + ".pdf");
}
