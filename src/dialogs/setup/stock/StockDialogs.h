// The small dialogs in which a stock gets its measures. Each edits its argument, which changes only on OK, and says
// whether that was pressed. The commands are in stocks.cpp.
#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <optional>

#include "cfiles/base/geometry/vec3.h"
#include "cfiles/contact/stock/stock.h"

enum class StockAxis : std::int32_t { X, Y };

struct BoxStockValues {
  Vec3 corner, size;
};

// What the user has said of the bar in the chuck.
struct TypedBar {
  std::array<std::optional<double>, 2> start;  // when it lies along X, and along Y
  std::optional<double> length, radius;
};

struct CylinderStockValues {
  StockAxis axis = StockAxis::X;
  Vec3 start;
  double length = 0, radius = 0;
  TypedBar typed;
};

struct PartCylinderValues {
  StockAxis axis = StockAxis::X;
  double offset = 0;
};

// What a box with margins lies around, and what it is to be.
enum class MarginUse { PartStock, ToolpathStock, PartRegion, StockRegion };

bool EditBoxStock(BoxStockValues &box);
// `onAxis` proposes the cylinder about that axis of the world, for when it is chosen. What was typed is kept then, and
// grows only where the proposed one wouldn't fit in.
bool EditCylinderStock(std::function<CylinderStockValues(StockAxis)> onAxis, CylinderStockValues &cylinder);
bool EditPartCylinderStock(PartCylinderValues &cylinder);
bool EditMargins(MarginUse use, Vec3 &margins);
bool EditPartOffset(double &offset);
// `part` is what "Set Part Z's" sets.
bool EditRegionsStock(const StockExtrusion &part, StockExtrusion &heights);

// Those last accepted for Part Box Stock or a bounding-box region, which share them.
Vec3 &RememberedPartMargins();
