// The states of all commands, which the program asks for whenever it is idle, among 100,000 selected circles.
#include <benchmark/benchmark.h>

#include "cfiles/trace/figures.h"
#include "classlib/TestApplication.h"
#include "cppfiles/document/LumDoc.h"
#include "cppfiles/frame/CMainFrame.h"
#include "cppfiles/view/CLumView.h"

namespace {

void StatesOfAllCommands(benchmark::State &state) {
  const TestApplication application;
  CLumDoc doc;
  CMainFrame frame(doc);
  const CLumView view(doc, frame);
  TraceList circles;
  for (int i = 0; i < 100'000; ++i) trace_AppendToList(Circle({i % 300 * 5.0, i / 300 * 5.0, 0}, 2), circles);
  doc.database.SelectCurves(doc.database.AddTraces(std::move(circles)));
  for (auto _ : state) frame.commands.UpdateStates();
}
BENCHMARK(StatesOfAllCommands)->Unit(benchmark::kMillisecond);

}  // namespace
