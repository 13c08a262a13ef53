// PointHash: finds the stored points that coincide with a given one, in constant time. It merges the ends of traces
// and the corners of triangle soups.
//
//   PointHash corners(kPointTolerance, PointMatch::EachAxis);
//   for (const Vec3 &corner : soup) indices.push_back(corners.FindOrAdd(corner));
//
// Points are numbered from 0 in the order in which they are added. Every answer is that of a search through all of
// them: where a point lies relative to the cells of the table plays no part. The table grows and frees by itself.
#pragma once

#include <climits>
#include <cstddef>
#include <span>
#include <type_traits>
#include <vector>

#include "cfiles/base/geometry/vec3.h"
#include "cfiles/base/status.h"

// What must be at most the tolerance for two points to coincide.
enum class PointMatch { DistanceXY, Distance, EachAxis };

class PointHash {
 public:
  static constexpr int kNone = -1, kSeveral = -2;

  // Knowing how many points will come only saves time.
  PointHash(double tolerance, PointMatch match, int expectedCount = 0);

  int size() const { return static_cast<int>(entries.size()); }
  const Vec3 &operator[](int index) const { return entries[index].point; }

  // The oldest point that coincides with `point`, or kNone.
  int Find(const Vec3 &point) const;
  // All that do, oldest first; `found` is emptied before.
  void FindAll(const Vec3 &point, std::vector<int> &found) const;

  // Stores the point even when it coincides with another.
  int Add(const Vec3 &point);
  int FindOrAdd(const Vec3 &point);
  // Fills an empty table, and gives for each point the only other one that coincides with it, or kNone or kSeveral. For
  // many points that is faster than to ask one by one.
  std::vector<int> AddAll(std::span<const Vec3> points);
  // The point keeps its number, and with it its age.
  void Move(int index, const Vec3 &point);

 private:
  struct Entry {
    Vec3 point;
    int next = kNone;  // in its bucket
  };

  bool Coincide(const Vec3 &a, const Vec3 &b) const;
  Vec3 CellOf(const Vec3 &point) const;
  std::size_t BucketOf(const Vec3 &cell) const;
  void Link(int index);
  void Rehash(int count);
  template <class Visit>
  void VisitMatches(const Vec3 &point, Visit &&visit) const;

  double reach;
  PointMatch rule;
  double cellsPerUnit;
  std::vector<Entry> entries;
  std::vector<int> buckets;  // the first entry of each; a power of two of them
};

// The table for mesh corners: within kPointTolerance on each axis.
PointHash GRID_CreateHashTable(int expectedCount);

// Keeps `points[0..count)` free of doubles: gives the record at `point`, which is appended when there is none. A
// record is a Vec3 or has a `position`; all `count` of them must have come in through this table. `point` may lie in
// `points`. BadArgument when a new record would exceed the capacity.
template <class Record>
Status GRID_FindOrAddPoint(PointHash &table, Record *points, int &count, Vec3 point, Record *&found,
                           int capacity = INT_MAX) {
  int index = table.Find(point);
  if (index == PointHash::kNone) {
    if (count >= capacity) return Status::BadArgument;
    table.Add(point);
    index = count++;
    if constexpr (std::is_same_v<Record, Vec3>) {
      points[index] = point;
    } else {
      points[index].position = point;
    }
  }
  found = points + index;
  return Status::Ok;
}
