// What the engine may draw in the 3D view, through the host table. Points are in world coordinates.
#pragma once

#include <algorithm>

#include "cfiles/base/host/host.h"

// The view's palette. A number without a name here is white.
enum class DisplayColor : int { Blue = 1, Green = 2, Cyan = 3, Red = 4, Magenta = 5, Yellow = 6, White = 7 };

// During a computation: drawn at once over the image, and gone at the next repaint.

inline void display_DrawTempPoint(DisplayColor color, const Vec3 &point) {
  host_Table().display.drawTempPoint(color, point);
}
inline void display_DrawTempLine(DisplayColor color, const Vec3 &a, const Vec3 &b) {
  host_Table().display.drawTempLine(color, a, b);
}
inline void display_DrawTempLineWhite(const Vec3 &a, const Vec3 &b) { display_DrawTempLine(DisplayColor::White, a, b); }
inline void display_DrawTempArc3Points(DisplayColor color, const Vec3 &a, const Vec3 &b, const Vec3 &c) {
  host_Table().display.drawTempArc(color, a, b, c);
}
inline void display_DrawTempCircle3Points(DisplayColor color, const Vec3 &a, const Vec3 &b, const Vec3 &c) {
  host_Table().display.drawTempCircle(color, a, b, c);
}

// During a repaint. Colour and width hold until they are set again.

inline void display_SetColorRgb(RgbColor color) { host_Table().display.setColor(color); }

inline constexpr double kThinnestLine = 0.5, kThickestLine = 10;
// In pixels; returns the width that was in force.
inline double display_SetLineWidth(double width) {
  return host_Table().display.setLineWidth(std::clamp(width, kThinnestLine, kThickestLine));
}
// For the thickness of the user's settings.
inline double display_LineWidthOfThickness(int thickness) {
  return std::clamp<double>(thickness, kThinnestLine, kThickestLine);
}

// The points lie one after the other in memory, so the view can draw them with one call.
inline void display_DrawPolyline(std::span<const Vec3> points) { host_Table().display.drawPolyline(points); }
inline void display_DrawLine(const Vec3 &from, const Vec3 &to) { display_DrawPolyline({{from, to}}); }
// Sets the colour too.
inline void display_DrawColoredLine(DisplayColor color, const Vec3 &from, const Vec3 &to) {
  host_Table().display.drawColoredLine(color, from, to);
}

// The simulated stock, within a list of triangles that the view has begun.
enum class StockColorClass : int { Uncut = 0, Cut = 1, Marked = 2 };
inline void display_SetStockColorClass(StockColorClass color) { host_Table().display.setStockColorClass(color); }
inline void display_DrawTriangleFlat(const Vec3 &a, const Vec3 &b, const Vec3 &c) {
  host_Table().display.drawTriangleFlat(a, b, c);
}
// The view may keep what `draw` sends in a numbered slot, and show that in its place while the fingerprint stays.
inline void display_DrawKept(int slot, std::uint64_t fingerprint, const std::function<void()> &draw) {
  host_Table().display.drawKept(slot, fingerprint, draw);
}
// The simulation kit's stock, all at once (StockScene.h).
inline void display_DrawStock(const StockScene &scene) { host_Table().display.drawStock(scene); }

inline WindowPoint display_WorldToWindow(const Vec3 &point) { return host_Table().display.worldToWindow(point); }
