/*
 * Extends the Qt file dialog with a column at its right edge, holding a picture of the selected
 * part and two boxes for what to overwrite. Selecting a file reads its thumbnail, and entering a
 * folder empties the picture. The caller asks for the state of the boxes after the dialog has
 * closed, so the dialog object must still exist then.
 */
#include "command/document/CPreviewFileDialog.h"

#include <QGridLayout>

#include "classlib/Language.h"
#include "classlib/forms/Form.h"
#include "cppfiles/document/PartThumbnail.h"

namespace {

constexpr QSize kPreviewSize{180, 250};

}  // namespace

CPreviewFileDialog::CPreviewFileDialog(std::vector<FileKind> fileKinds, const std::string &start)
    : FileDialog(Open, std::move(fileKinds), start),
      geometry(tr("Overwrite Geometry?")),
      operations(tr("Overwrite Mops?")) {
  preview.setProperty(kControlIdProperty, 1655);
  preview.setFrameShape(QFrame::StyledPanel);
  preview.setAlignment(Qt::AlignCenter);
  preview.setWordWrap(true);
  preview.setFixedSize(kPreviewSize + QSize(2, 2));
  geometry.setProperty(kControlIdProperty, 1000);
  geometry.setChecked(true);
  operations.setProperty(kControlIdProperty, 1002);
  operations.setChecked(true);

  auto *column = new QVBoxLayout;
  for (QWidget *widget : std::initializer_list<QWidget *>{&preview, &geometry, &operations}) column->addWidget(widget);
  column->addStretch();
  auto *grid = static_cast<QGridLayout *>(layout());
  // The cast relies on the grid of the dialog that Qt draws itself. A row span of -1 reaches to
  // the bottom edge.
  grid->addLayout(column, 1, grid->columnCount(), -1, 1);
  resize(width() + kPreviewSize.width(), height());

  connect(this, &QFileDialog::currentChanged, this, [this](const QString &path) { ShowPreview(path); });
  connect(this, &QFileDialog::directoryEntered, this, [this] { ShowPreview({}); });
  ShowPreview({});
}

void CPreviewFileDialog::ShowPreview(const QString &path) {
  CImageSnapshot picture = QFileInfo(path).isFile() ? ReadPartThumbnail(path.toStdString()) : CImageSnapshot{};
  if (picture.GetWidth() <= 0) return preview.setText(tr("Preview not available"));
  // The image borrows the pixels of picture, and scaled() may return it unchanged if the size
  // already fits. Hence the copy below.
  const QImage image(picture.Row(0).data(), picture.GetWidth(), picture.GetHeight(), std::ssize(picture.Row(0)),
                     QImage::Format_RGB888);
  // At a pixel ratio of 2 the picture is fitted into 360 by 500 pixels, then shown as 180 by 250.
  QPixmap fitted = QPixmap::fromImage(
      image.scaled(kPreviewSize * devicePixelRatio(), Qt::KeepAspectRatio, Qt::SmoothTransformation).copy());
  fitted.setDevicePixelRatio(devicePixelRatio());
  preview.setPixmap(fitted);
}
