#include "kits/simkit/cut/CrossingBatch.h"

#include <utility>

namespace simkit {
namespace {

constexpr double kLastStep = 0.02;  // cells; it is taken on trust
constexpr int kMostSteps = 20;

}  // namespace

thread_local constinit std::array<CrossingBatch::Root, CrossingBatch::kCapacity> CrossingBatch::roots{};
thread_local constinit std::array<Vec3, CrossingBatch::kCapacity> CrossingBatch::points{};
thread_local constinit std::array<Tangent, CrossingBatch::kCapacity> CrossingBatch::tangents{};

// Whether an old crossing stays where it is, because the tool doesn't reach it. A sharp tool may have passed between
// two nodes without a trace, and a later cut have put a crossing there. That must be no clash when the tool comes back,
// so a shrunk tool has to reach the edge's end as well.
bool CrossingBatch::Stays(const Root &root, const Tangent &tangent) const {
  return tangent.distance >= kInside || (sweep.IsShrunk() && !sweep.Holds(root.node + kDirections[root.way]));
}

// Moves the root a step nearer to where the tool cuts its edge. False when it has arrived.
bool CrossingBatch::Advance(Root &root, const Tangent &tangent) {
  const double outer = tangent.distance > 0 ? root.place : root.outer;
  const double inner = tangent.distance > 0 ? root.inner : root.place;
  const double fall = std::max(-Dot(tangent.gradient, kDirections[root.way]), kExact);
  const double step = tangent.distance / fall, next = std::max(root.place + step, 0.0);
  const bool arrived =
      std::abs(tangent.distance) < kLastStep * fall || inner - outer < kExact || root.steps == kMostSteps;
  root.place = next >= outer && next < inner ? next : arrived ? root.place : (outer + inner) / 2;
  root.outer = outer;
  root.inner = inner;
  root.unproven = false;
  ++root.steps;
  return !arrived;
}

void CrossingBatch::Store(const Root &root, const Tangent &tangent) {
  if (std::exchange(editedBrick, root.brick) != root.brick)
    edited = &grid.Edit(root.brick).crossings[BrickIndex(root.brick)];
  Crossing &crossing = (*edited)[root.number];
  crossing.place = float(root.place);
  crossing.colour = colour;
  crossing.SetNormal(-tangent.gradient);
  movedSome = true;
}

// Moves all roots on, and stores those that have arrived, until half the batch is free for more.
void CrossingBatch::Round() {
  do {
    sweep.AtEach(std::span(points).first(count), tangents);
    int left = 0;
    for (int k = 0; k < count; ++k) {
      Root &root = roots[k];
      if (root.unproven && Stays(root, tangents[k])) continue;
      if (Advance(root, tangents[k])) {
        points[left] = root.node + kDirections[root.way] * root.place;
        roots[left++] = root;
      } else {
        Store(root, tangents[k]);
      }
    }
    count = left;
  } while (count > kCapacity / 2);
}

bool CrossingBatch::Finish() {
  while (count > 0) Round();
  return movedSome;
}

}  // namespace simkit
