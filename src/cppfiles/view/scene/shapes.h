// The shapes (gl/Shape.h) of the things that the view shows. None of this needs OpenGL.
#pragma once

#include "CmdTargets/part/Settings.h"
#include "cfiles/mesh/mesh.h"
#include "cfiles/toolpath/tools/Tool.h"
#include "cppfiles/view/gl/Shape.h"
#include "objects/ConstructionGrid.h"
#include "objects/Viewport.h"

// In logical pixels.
inline constexpr double kCurveWidth = 1.325, kMarkerSize = 4.5, kThinAxisWidth = 1.25, kBoldAxisWidth = 2.5;

// When smooth, a corner's normal is the mean, by area, of the triangles there that lie within 30 degrees of its own.
Shape shape_OfFaces(const Mesh &mesh, DisplayMode mode);
Shape shape_OfEdges(const Mesh &mesh, WireframeMode mode);
Shape shape_OfBoxOutline(const BoundingBox &box);

// The lines that the camera sees, and of those that lie closer than two pixels only some.
Shape shape_OfGrid(const ConstructionGrid &grid, const CViewport &camera);
// The positive halves of its axes.
Shape shape_OfGridAxes(const ConstructionGrid &grid, RgbColor xColor, RgbColor yColor);

// The tool's tip in the world, and its axis, which is read in the frame; the zero vector is the frame's Z axis.
CoordFrame tool_Placement(const Vec3 &tip, const Vec3 &axis, const Matrix3 &frame);

// With the holder, if the settings show it, and in their colours. `form` is Triangles or Lines.
Shape shape_OfTool(const ToolEntry &tool, const CoordFrame &placement, Primitive form, const Settings &settings);
// The tool that follows the cursor, as lines.
Shape shape_OfToolGhost(const ToolEntry &tool, const CoordFrame &placement);

constexpr RgbColor InverseOf(RgbColor color) { return bs_SetRgb(255 - color.red, 255 - color.green, 255 - color.blue); }
