// The kinds of point on an object that the mouse may snap to, as bits. A surface has only ends: its vertices. A closed
// planar curve has a centre too.
#pragma once

inline constexpr int kSnapEnd = 1, kSnapMid = 2, kSnapCentre = 4, kSnapIntersection = 16, kSnapQuadrant = 32;
