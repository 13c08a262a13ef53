// Solid parts: decoding transmit data of 12, 25 and 50 MB, and the facets of many small bodies. Both should grow
// linearly, and the memory that decoding takes be no more than a few times the data.
#include <benchmark/benchmark.h>

#include "kits/pskernel/KernelRig.h"
#include "kits/transmit/TransmitBodies.h"
#include "support/heap.h"

namespace {

// Boxes and cylinders in turn.
std::string ManyBodies(int count, TransmitForm form) {
  // The same seed at every call, so the sample of 100 that Decode measures is made like the first
  // 100 bodies of its full data.
  Random random(1);
  TransmitWriter data;
  std::vector<int> bodies;
  // The count so far picks the kind of the next body: 0, 2, 4 and so on become boxes, odd ones
  // cylinders, which take only x and z of the size.
  while (std::ssize(bodies) < count) {
    const Vec3 low = random.Point(0.4), size{0.01, 0.02, 0.03};
    bodies.push_back(std::ssize(bodies) % 2 ? transmit_AddCylinder(data, low, size.x, size.z)
                                            : transmit_AddBox(data, low, low + size));
  }
  return data.Write({.form = form, .root = transmit_AddPartition(data, bodies)});
}

// The argument is in MB, while ManyBodies wants a count, so a sample of 100 bodies gives the mean
// bytes of one. If the sample had 50,000 bytes, that would be 500 each, and 12 MB would ask for
// 24,000 bodies. The mean includes what the file needs besides its bodies, so the size is only
// near the argument; the MB counter shows the real one.
void Decode(benchmark::State &state, TransmitForm form) {
  const int sample = 100;
  const double bytesEach = double(ManyBodies(sample, form).size()) / sample;
  const std::string data = ManyBodies(static_cast<int>(state.range(0) * 1e6 / bytesEach), form);
  for (auto _ : state) {
    // Begun after the data has been made and anew in each iteration, so that the peak is that of
    // one decoding, without its input.
    const HeapWatch heap;
    TransmitData read;
    if (read.Decode(data) != Status::Ok) return state.SkipWithError("not decoded");
    state.counters["memory/data"] = double(heap.PeakBytes()) / data.size();
  }
  state.counters["MB"] = data.size() / 1e6;
  // The total over all iterations, from which the library works out bytes per second.
  state.SetBytesProcessed(state.iterations() * data.size());
}

void DecodeText(benchmark::State &state) { Decode(state, TransmitForm::Text); }
void DecodeBinary(benchmark::State &state) { Decode(state, TransmitForm::BigEndian); }

void Facet(benchmark::State &state) {
  KernelRig kernel;
  // Receive finds the data under this name. Making and receiving the bodies stays outside the
  // timed loop, which is for faceting alone.
  kernel.files["bodies"] = ManyBodies(static_cast<int>(state.range(0)), TransmitForm::BigEndian);
  const std::vector<KernelTag> bodies = kernel.Receive("bodies");
  for (auto _ : state) {
    for (const KernelTag body : bodies) {
      // A body without facets ends the benchmark with the kernel's reason, since the time of a
      // failed faceting would look like a good one.
      if (kernel.Facet(body).facets == 0) return state.SkipWithError(kernel.reason.c_str());
    }
  }
}

// Two faces with all the holes, as in a perforated plate.
void FacetPlate(benchmark::State &state) {
  const int across = static_cast<int>(state.range(0));
  const double pitch = 0.01;
  std::vector<TransmitHole> holes;
  // Hole i sits in the middle of its own square cell, counted row by row. With 15 across, hole 16
  // is in column 1 of row 1, at 0.015, 0.015. Its size is 0.3 of the pitch, so neighbours don't
  // touch.
  for (int i = 0; i < across * across; ++i)
    holes.push_back({{(i % across + 0.5) * pitch, (i / across + 0.5) * pitch}, 0.3 * pitch});
  TransmitWriter data;
  const int plate = transmit_AddPlate(data, {across * pitch, across * pitch, pitch}, holes);
  KernelRig kernel;
  kernel.files["plate"] = data.Write({.root = plate});
  const std::vector<KernelTag> parts = kernel.Receive("plate");
  for (auto _ : state) {
    state.counters["facets"] = kernel.Facet(parts.front()).facets;
  }
}

BENCHMARK(DecodeText)->Arg(12)->Arg(25)->Arg(50)->Unit(benchmark::kMillisecond);
BENCHMARK(DecodeBinary)->Arg(12)->Arg(25)->Arg(50)->Unit(benchmark::kMillisecond);
// The argument counts the holes along one side, so 15, 30 and 60 mean 225, 900 and 3600 holes.
// Each row has four times the holes of the one before, as each row of Facet has four times the
// bodies, and linear growth shows as four times the time.
BENCHMARK(FacetPlate)->Arg(15)->Arg(30)->Arg(60)->Iterations(1)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(Facet)->Arg(250)->Arg(1000)->Arg(4000)->Iterations(1)->UseRealTime()->Unit(benchmark::kMillisecond);

}  // namespace
