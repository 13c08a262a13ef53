/*
 * Times the making of a drilling toolpath and the handling of long toolpaths that come from
 * G-code. For the latter, a program of random moves is written as text and read into a toolpath,
 * which is then either the thing measured or the input prepared before the loop. The moves come
 * from a fixed seed, so a given size means the same work each time. The drilling benchmark also
 * measures memory and has to stay registered ahead of the others.
 */
#include <benchmark/benchmark.h>

#include "cfiles/base/text/text.h"
#include "cfiles/machining/CLSStepper.h"
#include "cfiles/machining/DPath.h"
#include "cfiles/machining/GCode.h"
#include "cfiles/toolpath/tools.h"
#include "cfiles/trace/TraceMake.h"
#include "support/heap.h"
#include "support/random.h"

namespace {

// One feed line and then a numbered move for each count, with N starting at 0. The lines end in CR
// LF.
std::string Program(std::int64_t moves) {
  Random random(1);
  std::string program = "G1 F500\r\n";
  for (int i = 0; i < moves; ++i) {
    const Vec3 to = random.Point(200);
    program += text_Format("N%d X%.4f Y%.4f Z%.4f\r\n", i, to.x, to.y, to.z);
  }
  return program;
}

// A failure aborts the whole program, as there is no benchmark state here to report it to.
Owned<ClsToolpath> Read(const std::string &program) {
  InputFile file(program);
  Owned<ClsToolpath> toolpath;
  if (GCode_Read(file, {}, toolpath) != Status::Ok) std::abort();
  return toolpath;
}

// Three sizes: 10,000, 100,000 and 1,000,000 moves.
void Sizes(benchmark::internal::Benchmark *bench) {
  bench->RangeMultiplier(10)->Range(10'000, 1'000'000)->Unit(benchmark::kMillisecond);
}

// It comes first, and runs once, because records that are given back stay in their pool and would count as free.
void DrillHoles(benchmark::State &state) {
  Random random(1);
  TraceList points;
  for (int i = 0; i < state.range(0); ++i) bslist_Append(trace_MakePointNode(random.Point(500)), points);
  const MopHoleParams hole{.cycleType = MopType::Drilling, .drillDepth = 5, .sortHoles = 1, .skipDuplicateHoles = 1};
  for (auto _ : state) {
    // The watch starts before the toolpath exists, and is read below while the toolpath is still
    // alive, so the bytes include what it holds.
    const HeapWatch heap;
    ClsToolpath toolpath;
    if (DPath_Drilling({.part = {{}, {}}}, *MakeDrill(6), {}, mop_RegionsOf(points), hole, {}, {}, toolpath) !=
        Status::Ok) {
      std::abort();
    }
    state.counters["bytes a hole"] = static_cast<double>(heap.Bytes()) / state.range(0);
  }
}
BENCHMARK(DrillHoles)->Arg(100'000)->Iterations(1)->Unit(benchmark::kMillisecond);

void ReadGCode(benchmark::State &state) {
  const std::string program = Program(state.range(0));
  for (auto _ : state) Read(program);
  // The bytes of all iterations together, from which the library works out a throughput.
  state.SetBytesProcessed(state.iterations() * std::ssize(program));
}
BENCHMARK(ReadGCode)->Apply(Sizes);

void SetOperation(benchmark::State &state) {
  // Writing and reading the program stay outside the timed loop.
  const Owned<ClsToolpath> toolpath = Read(Program(state.range(0)));
  for (auto _ : state) {
    Owned<MopRecord> op;
    // The record is new in each iteration, while the toolpath is the same one throughout.
    mop_SetMillOp(MopType::Facing, "", nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, toolpath.get(), op);
  }
}
BENCHMARK(SetOperation)->Apply(Sizes);

void Step(benchmark::State &state) {
  const Owned<ClsToolpath> toolpath = Read(Program(state.range(0)));
  for (auto _ : state) {
    // The stepping itself is the loop's condition, so the body has nothing to do. Each iteration
    // starts from a new stepper and walks until a step reports false.
    for (CLSStepper stepper = CLSStepper_Create(*toolpath); CLSStepper_Step(stepper);) continue;
  }
}
BENCHMARK(Step)->Apply(Sizes);

}  // namespace
