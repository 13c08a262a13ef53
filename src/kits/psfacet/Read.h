// The numbers of transmit nodes as OpenCASCADE wants them: lengths are millimetres. What can't be used throws.
#pragma once

#include <gp_Ax2.hxx>
#include <gp_Pnt.hxx>
#include <stdexcept>

#define Square SquareOfNumber  // OpenCASCADE has a Square too
#include "kits/transmit/Transmit.h"
#undef Square

inline constexpr double kMillimetresPerMetre = 1000;

// Thrown for a face or an edge that can't be built, and with it the whole body.
struct Unbuildable : std::runtime_error {
  using runtime_error::runtime_error;
};

// Shorter chords along the edges may help.
struct Tangled : Unbuildable {
  using Unbuildable::Unbuildable;
};

// A curve without a length, which a very short edge can do without.
struct Pointlike : Unbuildable {
  using Unbuildable::Unbuildable;
};

const TransmitNode &LinkOf(const TransmitNode &node, XField field, std::size_t item = 0);
double NumberOf(const TransmitNode &node, XField field, std::size_t item = 0);
double LengthOf(const TransmitNode &node, XField field, std::size_t item = 0);
gp_Pnt PlaceOf(const TransmitNode &node, XField field = XField::P, std::size_t item = 0);
gp_Dir DirectionOf(const TransmitNode &node, XField field);
// At P, with the main direction A and the first axis X.
gp_Ax2 FrameOf(const TransmitNode &node);
