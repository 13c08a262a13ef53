// A milling tool as the drop cutter sees it: one convex figure about an upright axis, of which any part may be missing.
//
//      \           /  topRadius, at topHeight: the top of the flutes
//       \         /   the side, upright or tapered
//        (_______)    sideRadius, at sideHeight: where the corner about the flat ends
//
// Being convex is what all contact rules rest on: along any straight line the height at which the tip would stop has a
// single peak.
#pragma once

#include <algorithm>
#include <cfloat>
#include <optional>

#include "cfiles/base/geometry/vec3.h"

struct MillToolRecord;

struct ToolFigure {
  double flatRadius = 0, cornerRadius = 0;
  double sideRadius = 0, sideHeight = 0;
  double topRadius = 0, topHeight = 0;  // those of the side unless it is tapered
  double taperSine = 0, taperCosine = 1, taperTangent = 0;
  double headHeight = DBL_MAX;  // what stands higher above the tip is a lip over a neck, and no cut takes it

  bool IsTapered() const { return taperTangent > 0; }

  // The height of the surface above the tip, at a distance from the axis up to topRadius.
  double HeightAt(double distance) const {
    if (distance <= flatRadius) return 0;
    if (distance >= sideRadius) return sideHeight + (IsTapered() ? (distance - sideRadius) / taperTangent : 0);
    const double out = std::min(distance - flatRadius, cornerRadius);
    return cornerRadius - std::sqrt((cornerRadius - out) * (cornerRadius + out));
  }

  // From the tip to the point that touches a plane with this unit normal, which does not point down.
  Vec3 TouchingPoint(const Vec3 &up) const;
};

inline ToolFigure TPOS_Disc(double radius) { return {.flatRadius = radius, .sideRadius = radius, .topRadius = radius}; }

// The figure of a flat, ball or bull-nose tool, straight or tapered, or of the capped ball of old files. Other shapes
// have none.
std::optional<ToolFigure> TPOS_FigureOf(const MillToolRecord &tool);

// Where a tool that comes down along Z first touches something, and where its tip then stands.
struct Contact {
  Vec3 point;
  Vec3 tip;
};
