// The outline of a tool or holder: half of its section, as a trace that drawing and simulation turn about the axis.
//
// It lies in the XZ plane: a point at radius r and height h above the tip is (-r, 0, h). It runs from the top, on the
// axis, down to the tip. The `vector` of each point is the outward unit normal, so a corner is the same position twice.
#pragma once

#include "cfiles/trace/trace.h"

// In the flags of the point at the top of the cutting length.
inline constexpr std::uint32_t kPointFluteTop = 0x800;

// A direction in the section.
struct OutlineNormal {
  double outward, upward;
};
inline constexpr OutlineNormal kFacingUp{0, 1}, kFacingDown{0, -1}, kFacingOut{1, 0}, kFacingIn{-1, 0};

// That of a cone that widens upwards at this angle from the axis, in radians.
inline OutlineNormal ConeNormal(double angle) { return {std::cos(angle), -std::sin(angle)}; }
// That of a side that grows so much wider over such a rise.
inline OutlineNormal SideNormal(double widening, double rise) { return ConeNormal(std::atan2(widening, rise)); }

// Draws an outline from the top down.
class OutlinePen {
 public:
  // The flat top at `height`, out to its edge, where the side begins.
  OutlinePen(double radius, double height, OutlineNormal side = kFacingOut);

  void Point(double radius, double height, OutlineNormal normal, std::uint32_t flags = 0);
  // The last point again, for the piece that begins there.
  void Turn(OutlineNormal normal);
  void Corner(double radius, double height, OutlineNormal before, OutlineNormal after);
  void MarkFluteTop() { trace->back().flags |= kPointFluteTop; }

  // An arc about (radius, height); its points are named by their angle from straight up, outwards, in radians.
  struct Circle {
    double radius, height, size;
  };
  void PointOn(const Circle &circle, double angle, std::uint32_t flags = 0);
  // From the last point, which lies at `from`. An arc without length adds nothing.
  void Arc(const Circle &circle, double from, double to);

  Owned<Trace> Finish() { return std::move(trace); }

 private:
  Owned<Trace> trace = ring_Create<TracePoint>();
};
