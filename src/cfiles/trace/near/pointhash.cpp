#include "cfiles/trace/near/pointhash.h"

#include <algorithm>
#include <bit>
#include <cstdint>
#include <utility>

#include "cfiles/base/geometry/bs.h"

namespace {

// Cells are this many tolerances wide, so that most searches stay in one of them and none needs more than two an axis.
constexpr double kCellWidth = 16;
// Keeps the borders of the cells away from round coordinates, which is where most points lie.
constexpr double kCellShift = 0.381966;
// A search looks this many tolerances far, lest rounding hide a neighbouring cell.
constexpr double kSearchWidth = 1.01;
constexpr double kSmallestCell = 1e-9;
constexpr int kFewestBuckets = 16;

std::uint64_t Mix(std::uint64_t hash, double cell) {
  constexpr std::uint64_t kOddMultiplier = 0x9e3779b97f4a7c15;
  hash ^= std::bit_cast<std::uint64_t>(cell + 0.0);  // adding 0 makes -0 into 0
  hash = (hash ^ hash >> 32) * kOddMultiplier;
  return hash ^ hash >> 32;
}

}  // namespace

PointHash::PointHash(double tolerance, PointMatch match, int expectedCount)
    : reach(tolerance), rule(match), cellsPerUnit(1 / std::max(kSmallestCell, kCellWidth * tolerance)) {
  entries.reserve(std::max(expectedCount, 0));
  Rehash(expectedCount);
}

bool PointHash::Coincide(const Vec3 &a, const Vec3 &b) const {
  if (rule == PointMatch::EachAxis) return bs_PointsEqualTol(a, b, reach);
  return (rule == PointMatch::Distance ? Distance(a, b) : DistanceXY(a, b)) <= reach;
}

// Whole numbers held as doubles, which no coordinate can overflow.
Vec3 PointHash::CellOf(const Vec3 &point) const {
  const auto cell = [&](double coordinate) { return std::floor(coordinate * cellsPerUnit + kCellShift); };
  return {cell(point.x), cell(point.y), rule == PointMatch::DistanceXY ? 0 : cell(point.z)};
}

std::size_t PointHash::BucketOf(const Vec3 &cell) const {
  return Mix(Mix(Mix(0, cell.x), cell.y), cell.z) & (buckets.size() - 1);
}

void PointHash::Link(int index) {
  int &first = buckets[BucketOf(CellOf(entries[index].point))];
  entries[index].next = first;
  first = index;
}

void PointHash::Rehash(int count) {
  buckets.assign(2 * std::bit_ceil<std::size_t>(std::max(count, kFewestBuckets)), kNone);
  for (int index = 0; index < size(); ++index) Link(index);
}

// In no order, and twice where two cells share a bucket.
template <class Visit>
void PointHash::VisitMatches(const Vec3 &point, Visit &&visit) const {
  const Vec3 margin = Vec3{reach, reach, reach} * kSearchWidth;
  const Vec3 ends[] = {CellOf(point - margin), CellOf(point + margin)};
  const auto count = [&](int axis) { return ends[0][axis] < ends[1][axis] ? 2 : 1; };
  for (int x = 0; x < count(0); ++x) {
    for (int y = 0; y < count(1); ++y) {
      for (int z = 0; z < count(2); ++z) {
        for (int i = buckets[BucketOf({ends[x].x, ends[y].y, ends[z].z})]; i != kNone; i = entries[i].next) {
          if (Coincide(point, entries[i].point)) visit(i);
        }
      }
    }
  }
}

int PointHash::Find(const Vec3 &point) const {
  int oldest = kNone;
  VisitMatches(point, [&](int index) {
    if (oldest == kNone || index < oldest) oldest = index;
  });
  return oldest;
}

void PointHash::FindAll(const Vec3 &point, std::vector<int> &found) const {
  found.clear();
  VisitMatches(point, [&](int index) { found.push_back(index); });
  std::sort(found.begin(), found.end());
  found.erase(std::unique(found.begin(), found.end()), found.end());
}

int PointHash::Add(const Vec3 &point) {
  entries.push_back({point});
  if (2 * entries.size() > buckets.size()) {
    Rehash(size());
  } else {
    Link(size() - 1);
  }
  return size() - 1;
}

int PointHash::FindOrAdd(const Vec3 &point) {
  const int index = Find(point);
  return index == kNone ? Add(point) : index;
}

std::vector<int> PointHash::AddAll(std::span<const Vec3> points) {
  constexpr int kLead = 8;
  const int count = static_cast<int>(points.size());
  entries.reserve(count);
  Rehash(count);
  std::vector<int> homes(count), mates(count, kNone);
  std::ranges::transform(points, homes.begin(), [&](const Vec3 &point) { return BucketOf(CellOf(point)); });
  const auto note = [&](int at, int mate) { mates[at] = mates[at] == kNone || mates[at] == mate ? mate : kSeveral; };
  for (int index = 0; index < count; ++index) {
    // A large table is waited for longer than it is searched: ask early for a bucket, and then for what is in it.
    if (index + 2 * kLead < count) {
      __builtin_prefetch(&buckets[homes[index + 2 * kLead]]);
      if (const int first = buckets[homes[index + kLead]]; first != kNone) __builtin_prefetch(&entries[first]);
    }
    VisitMatches(points[index], [&](int other) {
      note(index, other);
      note(other, index);
    });
    entries.push_back({points[index], std::exchange(buckets[homes[index]], index)});
  }
  return mates;
}

void PointHash::Move(int index, const Vec3 &point) {
  int *link = &buckets[BucketOf(CellOf(entries[index].point))];
  while (*link != index) link = &entries[*link].next;
  *link = entries[index].next;
  entries[index].point = point;
  Link(index);
}

PointHash GRID_CreateHashTable(int expectedCount) { return {kPointTolerance, PointMatch::EachAxis, expectedCount}; }
