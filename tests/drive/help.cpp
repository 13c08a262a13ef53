// The read-out of the window of the help.
#include <QTextBrowser>
#include <QTextTable>

#include "drive/targets.h"

namespace {

QString TextOf(const QTextTableCell &cell) {
  QStringList lines;
  for (auto block = cell.begin(); !block.atEnd(); ++block) lines << block.currentBlock().text();
  return lines.join(' ');
}

void PrintRows(const QTextTable &table) {
  for (int row = 0; row < table.rows(); ++row) {
    QStringList cells;
    for (int column = 0; column < table.columns(); ++column) cells << TextOf(table.cellAt(row, column));
    Print("page " + cells.join(" | "));
  }
}

// The window of the help may stand beside a sheet, which is in front.
const QTextDocument &OpenPage() {
  QWidgetList found = QApplication::allWidgets();
  found.removeIf(
      [](const QWidget *widget) { return !qobject_cast<const QTextBrowser *>(widget) || !widget->isVisible(); });
  return *static_cast<QTextBrowser *>(Only(found, "page of the help"))->document();
}

void PrintPage(StepWords &) {
  for (auto part = OpenPage().rootFrame()->begin(); !part.atEnd(); ++part) {
    if (const auto *table = qobject_cast<QTextTable *>(part.currentFrame())) {
      PrintRows(*table);
    } else if (!part.currentBlock().text().isEmpty()) {  // as it is behind a table
      Print("page " + part.currentBlock().text());
    }
  }
}

const ReadOut kPage{"page", PrintPage};

}  // namespace
