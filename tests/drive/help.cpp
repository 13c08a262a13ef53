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

void PrintPage(StepWords &) {
  const QTextDocument &page = *Only(InView<QTextBrowser>(), "page of the help")->document();
  for (auto part = page.rootFrame()->begin(); !part.atEnd(); ++part) {
    if (const auto *table = qobject_cast<QTextTable *>(part.currentFrame())) {
      PrintRows(*table);
    } else {
      Print("page " + part.currentBlock().text());
    }
  }
}

const ReadOut kPage{"page", PrintPage};

}  // namespace
