// The time from the call of an operation's sheet until its first page has been painted, pictures included.
#include "dialogs/sheets.h"

#include <benchmark/benchmark.h>

#include <QPixmapCache>

#include "classlib/TestApplication.h"
#include "classlib/steps.h"

namespace {

void Show(benchmark::State &state, const KnownSheet &sheet) {
  const TestApplication application;
  Blocks blocks(sheet.type);
  for (auto _ : state) {
    QPixmapCache::clear();
    RunModal([&] { return sheet.run(blocks, {.part = kSamplePart}); },
             [](QWidget &) { QApplication::processEvents(); });
  }
}

BENCHMARK_CAPTURE(Show, HorizontalRoughing, KnownSheets().at("HorizontalRoughing"))->Unit(benchmark::kMillisecond);
// The one with the most pages and controls, and the one with the most pictures on its first page.
BENCHMARK_CAPTURE(Show, AdvancedPocketing, KnownSheets().at("AdvancedPocketing"))->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Show, PlateauMachining, KnownSheets().at("PlateauMachining"))->Unit(benchmark::kMillisecond);

}  // namespace
