// The elements of traces, fitted once, and a search for those that may cross a given one. It serves TraceCross.h.
//
// Boxes along the axes hold slanting lines badly: in a zigzag at 45 degrees every box meets every other. So the index
// turns its axes to the direction that most of the length has, cuts long elements into pieces, and is asked with the
// line or circle itself rather than with its box.
#pragma once

#include <vector>

#include "cfiles/curves/BoxIndex.h"
#include "cfiles/trace/TraceElement.h"

// How far beyond its ends an element is still crossed, as a share of its length.
inline constexpr double kCrossingWindow = 1e-6;

struct MeasuredElement : TraceElement {
  FittedCurveXY curve;
  BoundingBox box;
  double length = 0;  // in space
  const Trace *trace = nullptr;
  int traceNumber = 0;  // among the traces of its index

  explicit MeasuredElement(const TraceElement &element);
};

// Of all the traces, in order; elements without length are left out.
std::vector<MeasuredElement> trace_MeasureElements(std::span<const Trace *const> traces);

class ElementIndex {
 public:
  explicit ElementIndex(std::span<const Trace *const> traces);

  const std::vector<MeasuredElement> &Elements() const { return elements; }

  // The places in Elements(), from `first` on and ascending, of all that `element` crosses, and of a few more.
  void FindCandidates(const MeasuredElement &element, int first, std::vector<int> &found) const;

 private:
  std::vector<MeasuredElement> elements;
  Matrix3 axes;
  BoxIndex pieces;          // in the coordinates of `axes`
  std::vector<int> owners;  // for each piece the place of its element
};
