// Drawings for the tests: one description, written as a text DXF or as a DWG of release 2000.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "kits/drawing/OdDb.h"

// What lies on this layer is written as invisible.
inline constexpr std::string_view kUnseenLayer = "Unseen";

// Lines, arcs, light polylines, ellipses, faces, inserts and texts. Block n is called "Bn". A drawing that shows on a
// layout has its model space there.
std::string DxfOf(const OdDbDatabase &drawing);
// A text DXF of these groups, "code value" each, as its entities.
std::string DxfOfGroups(const std::vector<std::string> &groups);

enum class DwgFault { None, ChainInARing, LyingCount };
std::string DwgOf(const OdDbDatabase &drawing, DwgFault fault = DwgFault::None);
