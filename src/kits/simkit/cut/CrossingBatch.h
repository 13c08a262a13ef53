// Moves crossings onto the surface of a sweep. Every root is bracketed on its edge: Newton's steps find it, or halving
// where they would leave the bracket.
//
// One distance is a long chain of roots and divisions. So many crossings take each step together, and the processor
// works on several at once.
#pragma once

#include "kits/simkit/cut/Sweep.h"

namespace simkit {

class CrossingBatch {
 public:
  CrossingBatch(const Sweep &swept, int colourIndex, NodeGrid &stock)
      : sweep(swept), colour(colourIndex), grid(stock) {}

  // A crossing is known by its brick and its number there, which it must keep until Finish.
  // An old one moves if it lies inside; a new one, on an edge that ends inside, has a guess for its place.
  enum class Age { Old, New };
  void Add(Age age, Int3 brick, int number, const Crossing &crossing) {
    const Vec3 node = ToPoint(brick * kBrickNodes) + kBrickPoints[crossing.bit];
    points[count] = node + kDirections[crossing.way] * crossing.place;
    roots[count] = {node, crossing.place, 0, 1, brick, number, crossing.way, age == Age::Old};
    if (++count == kCapacity) Round();
  }

  // Whether any has moved.
  bool Finish();

 private:
  static constexpr int kCapacity = Sweep::kMostAtOnce;

  struct Root {
    Vec3 node;
    double place, outer, inner;
    Int3 brick;
    int number;
    Way way;
    bool unproven;  // to lie inside
    int steps = 0;
  };

  void Round();
  bool Stays(const Root &root, const Tangent &tangent) const;
  static bool Advance(Root &root, const Tangent &tangent);
  void Store(const Root &root, const Tangent &tangent);

  const Sweep &sweep;
  const int colour;
  NodeGrid &grid;
  int count = 0;
  bool movedSome = false;
  Int3 editedBrick{-1, -1, -1};
  std::vector<Crossing> *edited = nullptr;

  // Each thread has one set, since a move is over sooner than they could be made.
  static thread_local constinit std::array<Root, kCapacity> roots;
  static thread_local constinit std::array<Vec3, kCapacity> points;
  static thread_local constinit std::array<Tangent, kCapacity> tangents;
};

}  // namespace simkit
