// Questions on the shape of a milling tool, and the tool grown by an allowance. Heights count from the tip, radii from
// the axis.
#pragma once

#include <optional>

#include "cfiles/toolpath/tools/MTOOL.h"

// Straight or tapered.
inline bool MTOOL_IsBall(MillToolShape shape) {
  return shape == MillToolShape::Ball || shape == MillToolShape::TaperBall;
}
inline bool MTOOL_IsFlat(MillToolShape shape) {
  return shape == MillToolShape::Flat || shape == MillToolShape::TaperFlat;
}
inline bool MTOOL_IsTapered(MillToolShape shape) {
  return shape >= MillToolShape::TaperFlat && shape <= MillToolShape::TaperCornerRadius;
}

// Whether the shank has a typed width of its own. The others show theirs in their outline.
inline bool MTOOL_HasShank(MillToolShape shape) {
  return MTOOL_IsParametricKind(shape) || shape == MillToolShape::Face || shape == MillToolShape::Thread;
}

// Whether it may be wider at its tip than above: a lollipop or a dovetail mill.
bool MTOOL_Undercuts(MillToolShape shape);
// How high its head is, if what is above that is narrower, so that it can go under a lip: of those two, and of a face
// mill with a thinner shank, which may stand for a T-slot mill. DBL_MAX for all others.
double MTOOL_HeadHeight(const MillToolRecord &tool);

// How high its round or pointed end is, above which it has its full width. Of a long cone or a form only as much counts
// as that is from the axis.
double MTOOL_EndHeight(const MillToolRecord &tool);

// The tool with its surface moved out by `allowance` (in, below 0); its tip lies that much lower. A flat end gets a
// corner, a corner that is used up becomes sharp. The copy has a new id and no outline. NegativeTolerance when nothing
// is left of a ball.
Status MTOOL_CreateOffsetCopy(const MillToolRecord &tool, double allowance, Owned<MillToolRecord> &copy);

// How wide the tool is anywhere between its tip and that height, shank included; of lollipop and dovetail mills, which
// may undercut, how wide they are at that height. Errs on the wide side, by 1e-5. BadArgument for a general shape
// without an outline.
Status MTOOL_CutRadiusAtHeight(const MillToolRecord &tool, double height, double &radius);
// Whether that is the shank's width, and not the flutes'.
bool MTOOL_IsShankWidest(const MillToolRecord &tool, double height);

// The way back, for parametric shapes only (else BadArgument). A straight tool never gets wider than its corner: beyond
// it that is the corner's height. Within the tip of a tapered flat tool the height is that of its cone, below 0.
Status MTOOL_HeightAtRadius(const MillToolRecord &tool, double radius, double &height);

// The chord of a ball of the tool's radius that is sunk by `depth`.
double MTOOL_BallWidthAtDepth(const MillToolRecord &tool, double depth);

// The width of the groove that the tool's end cuts at a depth, for a step-over; its full width is 0.999 of the
// diameter, so that passes overlap. None for a general shape.
std::optional<double> MTOOL_CutWidthAtDepth(double depth, const MillToolRecord &tool);
// The same as if the tool were a ball.
double MTOOL_SphereCutWidthAtDepth(double depth, const MillToolRecord &tool);
