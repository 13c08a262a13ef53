/*
 * Prints a ReportTable page by page on any paged device. PrintReport opens the painter, builds one
 * ReportPages for the paper and asks the device for a new page before each one but the first.
 * ReportPages measures the columns once and derives the scale and the rows per page from them, so
 * the page count and the drawing agree.
 */
#include <QApplication>
#include <QDateTime>
#include <QPagedPaintDevice>
#include <QPainter>
#include <numeric>

#include "classlib/Language.h"
#include "classlib/look/Look.h"
#include "dialogs/setup/reports/Report.h"

namespace {

// The page is laid out in units of its own, and scaled to the paper's width.
constexpr int kFontSize = 12;
constexpr double kRow = 20, kInset = 5, kMargin = 28, kHead = 3 * kRow, kFoot = 3 * kRow;
constexpr double kLeastWidth = 640, kWidestColumn = 300;

QFont PrintFont(bool bold) {
  QFont font = QApplication::font();
  // The size is in layout units, not points, because the painter's scale turns it into the size on
  // paper. Measuring and drawing share this font, and without hinting the measured widths still
  // hold after scaling.
  font.setPixelSize(kFontSize);
  font.setBold(bold);
  font.setHintingPreference(QFont::PreferNoHinting);
  return font;
}

// Wide enough for their texts, and together not so narrow that the letters would be huge.
std::vector<double> ColumnWidths(const ReportTable &report) {
  const QFontMetricsF plain(PrintFont(false)), bold(PrintFont(true));
  std::vector<double> widths;
  for (qsizetype i = 0; const TableColumn &column : report.columns) {
    double text = bold.horizontalAdvance(column.title);
    for (const QStringList &row : report.rows) text = std::max(text, plain.horizontalAdvance(row.value(i)));
    // A text of 50 units needs 50 + 15 = 65, and becomes 80 in a column whose least width is 80. A
    // least width must not exceed kWidestColumn, as std::clamp requires ordered bounds.
    widths.push_back(std::clamp<double>(text + 3 * kInset, column.leastWidth, kWidestColumn));
    ++i;
  }
  // Columns that add up to 400 are stretched by 640 / 400 = 1.6. At 800 the factor stays 1, so
  // columns are never narrowed here; the smaller scale makes them fit the paper.
  const double stretch = std::max(1.0, kLeastWidth / std::reduce(widths.begin(), widths.end()));
  for (double &width : widths) width *= stretch;
  return widths;
}

class ReportPages {
 public:
  ReportPages(const ReportTable &printed, const QString &ownerName, const QPaintDevice &paper)
      : report(printed),
        owner(ownerName),
        scale(paper.width() / (width + 2 * kMargin)),
        height(paper.height() / scale) {}

  // Rounds up: 25 rows at 10 per page give (25 + 9) / 10 = 3. No rows give 0, which is raised to
  // 1.
  int Count() const { return std::max<int>(1, (report.rows.size() + RowsPerPage() - 1) / RowsPerPage()); }

  // From 0.
  void Draw(int page, QPainter &painter) const {
    // The translation is in layout units, because it applies before the scale: x = 0 lands at
    // kMargin * scale on the paper.
    painter.setTransform(QTransform::fromScale(scale, scale).translate(kMargin, 0));
    DrawBand(kRow, 2 * kRow, owner, report.title, painter);
    DrawBand(height - 2 * kRow, height - 2 * kRow, tr("Page %1 of %2").arg(page + 1).arg(Count()), date, painter);
    QStringList titles;
    for (const TableColumn &column : report.columns) titles << column.title;
    painter.fillRect(QRectF(0, kHead, width, kRow), kHairlineColor);
    DrawRow(kHead, titles, painter);
    // The column titles above were drawn in the bold font that DrawBand left in the painter. The
    // rows need the plain one, with which their widths were measured.
    painter.setFont(PrintFont(false));
    const std::size_t first = page * RowsPerPage(), end = std::min(first + RowsPerPage(), report.rows.size());
    for (std::size_t i = first; i < end; ++i) DrawRow(kHead + (i - first + 1) * kRow, report.rows[i], painter);
  }

 private:
  // One kRow goes to the column titles. A height of 905 gives (905 - 60 - 60 - 20) / 20 = 38.25,
  // so 38 rows. The minimum of 1 keeps Count from dividing by zero on very low paper.
  std::size_t RowsPerPage() const { return std::max(1.0, (height - kHead - kFoot - kRow) / kRow); }

  void DrawBand(double top, double lineY, const QString &left, const QString &right, QPainter &painter) const {
    const QRectF band(0, top, width, kRow);
    painter.setFont(PrintFont(true));
    painter.drawText(band, Qt::AlignLeft | Qt::AlignVCenter, left);
    painter.drawText(band, Qt::AlignRight | Qt::AlignVCenter, right);
    painter.fillRect(QRectF(0, lineY, width, 0.8), Qt::black);
  }

  void DrawRow(double top, const QStringList &cells, QPainter &painter) const {
    double left = 0;
    for (qsizetype i = 0; const double cellWidth : widths) {
      // A row may have fewer cells than there are columns: value() gives an empty text for those
      // that are absent.
      painter.drawText(QRectF(left + kInset, top, cellWidth - kInset, kRow), Qt::AlignVCenter | Qt::TextSingleLine,
                       cells.value(i++));
      left += cellWidth;
    }
    painter.fillRect(QRectF(0, top + kRow, width, 0.3), kOutlineColor);
  }

  // The order of these members matters: widths reads report, width reads widths, and scale and
  // height read width and scale. The table is held by reference and must outlive the pages. The
  // date is taken once, so it is the same on each page.
  const ReportTable &report;
  const QString owner, date = QLocale::system().toString(QDateTime::currentDateTime(), QLocale::ShortFormat);
  const std::vector<double> widths = ColumnWidths(report);
  const double width = std::reduce(widths.begin(), widths.end());
  const double scale, height;
};

}  // namespace

int PrintReport(const ReportTable &report, const QString &owner, QPagedPaintDevice &paper) {
  QPainter painter;
  if (!painter.begin(&paper)) return 0;
  const ReportPages pages(report, owner, paper);
  for (int page = 0; page < pages.Count(); ++page) {
    if (page > 0 && !paper.newPage()) return 0;
    pages.Draw(page, painter);
  }
  return painter.end() ? pages.Count() : 0;
}
