// The tool, lowered along Z through `query`, against the plane of a triangle.
#pragma once

#include "cfiles/contact/drop/ToolFigure.h"
#include "cfiles/mesh/TRI.h"

// The unit normal may point up or down. None for an upright plane; a flat end touches a level one in its middle.
// The contact may lie outside the triangle (ask tri_ContainsPointXY): then the tool rests on an edge, and no higher.
std::optional<Contact> TPOSPLN_FacetContact(const Vec3 &query, const ToolFigure &tool, const Triangle &triangle,
                                            const Vec3 &normal);

// The same also for a plane that is all but upright. There the place of the contact is right, but rounding may put its
// height far off.
std::optional<Contact> TPOSPLN_SteepFacetContact(const Vec3 &query, const ToolFigure &tool, const Triangle &triangle,
                                                 const Vec3 &normal);
