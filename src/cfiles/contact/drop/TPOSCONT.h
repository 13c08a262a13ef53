// The normal at a contact, as the tool's surface there tells it.
#pragma once

#include "cfiles/contact/drop/ToolFigure.h"

// The normal of the tool's surface at a contact: of unit length, from the contact into the tool. A sharp rim has no
// normal of its own, so there it is level for a straight tool and upright for a tapered one. `tip` is that of the
// figure, without any allowance.
Vec3 TPOSCONT_ShapeNormal(const ToolFigure &tool, const Vec3 &tip, const Vec3 &contact);

// The same, never pointing down.
inline Vec3 TPOSCONT_ContactNormal(const ToolFigure &tool, const Vec3 &tip, const Vec3 &contact) {
  const Vec3 normal = TPOSCONT_ShapeNormal(tool, tip, contact);
  return normal.z < 0 ? -normal : normal;
}
