// The tip segments of a line, sorted into equal bins along it, so that a drop looks only at those of its own bin.
//
// The index points into the array that it was filled from, which must stay as it is until the index is filled again.
#pragma once

#include <span>
#include <vector>

#include "cfiles/contact/drop/TPOSSegments.h"

// What the drops through an index have cost.
struct DropEffort {
  std::int64_t drops = 0;
  std::int64_t segmentsSeen = 0;
  std::int64_t contactTests = 0;

  void operator+=(const DropEffort &more) {
    drops += more.drops, segmentsSeen += more.segmentsSeen, contactTests += more.contactTests;
  }
};

struct TipSegmentIndex;
void TPOS_FreeTipSegmentIndex(TipSegmentIndex *&index);

// Ready to be filled as it is.
struct TipSegmentIndex {
  static constexpr auto kFree = &TPOS_FreeTipSegmentIndex;

  Vec3 start, end;
  int leastCount = 1;  // of bins; a fill takes more where the tip segments are many and short
  int count = 1;
  std::vector<int> binStarts{0, 0};  // of each bin in `entries`, and the end of the last
  std::vector<const TipSegment *> entries;
  DropEffort effort;

  double PlaceOf(const Vec3 &point) const {
    const double squaredLength = DotXY(end - start, end - start);
    return squaredLength > 0 ? DotXY(point - start, end - start) / squaredLength : 0;
  }
  int BinAt(double t) const { return t > 0 ? static_cast<int>(std::min(t * count, count - 1.0)) : 0; }
  // The tip segments of a bin, in the order of the array that the index was filled from.
  std::span<const TipSegment *const> Bin(int bin) const {
    return {entries.data() + binStarts[bin], entries.data() + binStarts[bin + 1]};
  }

  // Calls `visit(const TipSegment &)` once for each that meets the stretch from t1 up to t2.
  template <class Visit>
  void ForEachBetween(double t1, double t2, Visit &&visit) const {
    for (int first = BinAt(t1), last = BinAt(t2), bin = first; bin <= last; ++bin) {
      for (const TipSegment *segment : Bin(bin)) {
        if (segment->t1 <= t2 && segment->t2 >= t1 && (bin == first || BinAt(segment->t1) == bin)) visit(*segment);
      }
    }
  }
};

// An empty index whose bins are no longer than `step` on this line, as far as that is worth their memory.
Owned<TipSegmentIndex> TPOS_CreateTipSegmentIndex(const Vec3 &start, const Vec3 &end, double step);

void TPOS_ClearTipSegmentIndex(TipSegmentIndex &index);

// Replaces what it holds with the tip segments of this line. Memory is used again.
void TPOS_FillTipSegmentIndex(const Vec3 &start, const Vec3 &end, const ElemArray<TipSegment> &segments,
                              TipSegmentIndex &index);
