// From a key to the repainted sample, in a definition all of whose macros have so many lines.
#include <benchmark/benchmark.h>

#include <QKeyEvent>

#include "classlib/TestApplication.h"
#include "classlib/steps.h"
#include "postgen/editor/CPPGPropertySheet.h"
#include "ppg/PostKeys.h"
#include "support/files.h"

namespace {

// Appends to what the macros already hold. Keys of another kind give a null pointer, which the
// loop's condition turns into no lines at all.
void FillMacros(int lines, PostDefinition &definition) {
  for (const PostSection &section : ppg_Sections()) {
    for (const PostKey &key : section.keys) {
      const auto *macro = std::get_if<PostBlockKey>(&key.kind);
      for (int line = 0; macro && line < lines; ++line) {
        array_Append("[G_CODE][DELIMITER][NEXT_X][DELIMITER][NEXT_Y]", definition.*macro->member);
      }
    }
  }
}

void Key(benchmark::State &state) {
  TestApplication application("QXPostGen");
  CPPGPropertySheet sheet(SourcePath("data/Posts/IsoMill-mm.spm"), "");
  if (!sheet.OpenDefinition()) return state.SkipWithError("no definition");
  FillMacros(state.range(0), sheet.definition);
  // Comes after the macros are filled, so that the pages show the added lines.
  sheet.FillPages();
  // The timed loop runs inside the modal dialog, from the second function, since only then are
  // there live controls to type into.
  RunModal([&] { return sheet.DoModal(); },
           [&](QWidget &window) {
             DoSteps(window, "tab Motion");
             for (auto _ : state) {
               QKeyEvent key(QEvent::KeyPress, Qt::Key_A, Qt::NoModifier, "A");
               // sendEvent delivers at once and does not take ownership, so the event can live on
               // the stack.
               QApplication::sendEvent(FindControl(window, 1142), &key);
               // Handles what the key left in the event queue, such as the repaint, so that it
               // falls within the iteration.
               QApplication::processEvents();
             }
             // Closes the dialog; DoModal would not return without it.
             sheet.done(kIdOk);
           });
}

// The number of keys is fixed, so both sizes receive the same 40.
BENCHMARK(Key)->Arg(10)->Arg(1000)->Iterations(40)->Unit(benchmark::kMillisecond);

}  // namespace
