// QXPostC on so many GOTO lines, beside awk doing no more than printing their numbers. The times are the processor's.
#include <benchmark/benchmark.h>

#include "cfiles/base/text/text.h"
#include "support/files.h"
#include "support/random.h"

namespace {

// Returns the path of the file. The seed is fixed, so equal counts give equal files and both
// programs get the same input.
std::string WriteMoves(std::int64_t count) {
  Random random(1);
  std::string text = "FEDRAT/MMPM,1000\r\n";
  for (std::int64_t i = 0; i < count; ++i) {
    const Vec3 point = random.Point(300);
    text += "GOTO/" + text_Fixed(point.x) + ',' + text_Fixed(point.y) + ',' + text_Fixed(point.z) + "\r\n";
  }
  return WriteTempFile("moves.cls", text);
}

// The work is done in another process, so its processor time is handed over as the time of the
// iteration. That counts only for benchmarks registered with UseManualTime.
void Measure(benchmark::State &state, const std::vector<std::string> &command) {
  for (auto _ : state) {
    const Outcome outcome = RunProgram(command);
    if (outcome.exitCode != 0) return state.SkipWithError("the program failed; has ./run built it?");
    state.SetIterationTime(outcome.cpuSeconds);
  }
  state.SetItemsProcessed(state.iterations() * state.range(0));
}

// The input is written while the command is put together, before Measure starts.
void Post(benchmark::State &state) {
  Measure(state, {ProgramPath("QXPostC"), SourcePath("data/Posts/IsoMill-mm.spm"), WriteMoves(state.range(0)),
                  TempPath("moves.nc"), "x"});
}

void Awk(benchmark::State &state) {
  // Splitting at slashes and commas turns GOTO/1,2,3 into GOTO, 1, 2 and 3, so the coordinates are
  // fields 2 to 4.
  Measure(state, {"mawk", "-F[/,]", R"({printf "X%.3f Y%.3f Z%.3f\n",$2,$3,$4})", WriteMoves(state.range(0))});
}

BENCHMARK(Post)->Arg(250'000)->Arg(1'000'000)->Arg(4'000'000)->Iterations(3)->UseManualTime()->Unit(
    benchmark::kMillisecond);
BENCHMARK(Awk)->Arg(1'000'000)->Iterations(3)->UseManualTime()->Unit(benchmark::kMillisecond);

}  // namespace
