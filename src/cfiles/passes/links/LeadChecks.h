// Leads, ramps and links tried against the part. Every routine sets lines of its own on the projector and takes their
// positions itself, so any line projector serves; each fails as the projector does.
//
// A move collides when it runs more than the projection's mean tolerance below where the tool comes to rest.
#pragma once

#include <span>

#include "cfiles/contact/projection/projline.h"
#include "cfiles/passes/links/LeadShapes.h"
#include "cfiles/trace/TraceMeasure.h"

// Creates a projector for these checks alone: it keeps no positions.
Status passlink_CreateProjector(Projection &projection, Owned<LineProjector> &projector);

// Four mean tolerances: what is skipped next to a pass, and how far the chords of a lead may lie from its arc.
inline double passlink_Margin(const MachiningTolerances &tolerances) { return 4 * tolerances.Mean(); }

// With `skipNearFirst`, not within the margin of the first point, which may stand against a wall.
Status passlink_ShapeCollides(bool skipNearFirst, std::span<const Vec3> points, LineProjector &projector,
                              bool &collides);
// The same for the shape of a lead. Next to its pass it may lean into the part, too, but by no more than the tolerance.
Status passlink_LeadCollides(std::span<const Vec3> shape, LineProjector &projector, bool &collides);
Status passlink_TraceCollides(const Trace &trace, LineProjector &projector, bool &collides);
Status passlink_TraceCollidesAwayFromEnd(TraceEnd skipped, const Trace &trace, LineProjector &projector,
                                         bool &collides);

// The highest tip between two places; -DBL_MAX when the tool touches nothing there.
Status passlink_MaxHeightAlongLine(const Vec3 &a, const Vec3 &b, LineProjector &projector, double &height);

// Raises `height` to the highest tip on the way of a rapid move that the machine bends (RapidBend.h).
Status passlink_RaiseOverBend(const Vec3 &from, const Vec3 &to, LineProjector &projector, double &height);

// The side on which the part is lower, or from which it does not touch the tool.
Status passlink_ChooseLeadSide(const PassEnd &end, LineProjector &projector, LeadSide &side);
