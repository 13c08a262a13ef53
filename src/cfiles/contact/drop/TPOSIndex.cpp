#include "cfiles/contact/drop/TPOSIndex.h"

#include <numeric>

#include "cfiles/base/geometry/bs.h"

namespace {

constexpr double kMaxBins = 2000;
// Bins of a third of the mean tip segment: each is filed four times, and a drop sees a third more than it must.
constexpr double kBinsPerSegment = 3;

int BinCountOf(double wanted) { return wanted > 1 ? static_cast<int>(std::min(wanted, kMaxBins)) : 1; }

int BinCountFor(const ElemArray<TipSegment> &segments) {
  double covered = 0;
  for (const TipSegment &segment : segments) {
    covered += std::max(std::min(segment.t2, 1.0) - std::max(segment.t1, 0.0), 0.0);  // some lie beside the line
  }
  return BinCountOf(segments.size() * kBinsPerSegment / std::max(covered, kBinsPerSegment));
}

}  // namespace

void TPOS_FreeTipSegmentIndex(TipSegmentIndex *&index) { delete std::exchange(index, nullptr); }

Owned<TipSegmentIndex> TPOS_CreateTipSegmentIndex(const Vec3 &start, const Vec3 &end, double step) {
  Owned<TipSegmentIndex> index = MakeOwned<TipSegmentIndex>();
  index->leastCount = BinCountOf(std::ceil(Distance(start, end) / step - kZeroTolerance));
  TPOS_FillTipSegmentIndex(start, end, {}, *index);
  return index;
}

void TPOS_ClearTipSegmentIndex(TipSegmentIndex &index) {
  index.count = 1;
  index.binStarts.assign(2, 0);
  index.entries.clear();
}

// A counting sort: each bin's count goes two slots on, and filing moves its start one slot on.
void TPOS_FillTipSegmentIndex(const Vec3 &start, const Vec3 &end, const ElemArray<TipSegment> &segments,
                              TipSegmentIndex &index) {
  index.start = start;
  index.end = end;
  index.count = std::max(index.leastCount, BinCountFor(segments));
  const auto forEachEntry = [&](auto &&visit) {
    for (const TipSegment &segment : segments) {
      for (int bin = index.BinAt(segment.t1), last = index.BinAt(segment.t2); bin <= last; ++bin) visit(bin, segment);
    }
  };
  std::vector<int> &starts = index.binStarts;
  starts.assign(index.count + 2, 0);
  forEachEntry([&](int bin, const TipSegment &) { ++starts[bin + 2]; });
  std::partial_sum(starts.begin(), starts.end(), starts.begin());
  index.entries.resize(starts.back());
  forEachEntry([&](int bin, const TipSegment &segment) { index.entries[starts[bin + 1]++] = &segment; });
}
