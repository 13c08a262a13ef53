// The icons of the main bar, the view bar, the snaps, the managers and the tree of geometry.
#include "ui/icons/IconFamily.h"
#include "ui/icons/strokes.h"

namespace {

// Some rows rely on the exact points of a motif. Top, Front and Right draw "@blank" and repaint
// one of its faces in blue with the same corners, so a change to that motif in motifs.cpp has to
// be made here too. A scaled motif is placed by its result: "@cube 4.6 4.6 0.6" turns the cube's
// range of 2 to 21 into 4.6 + 1.2 = 5.8 to 4.6 + 12.6 = 17.2, which is centred on 11.5 and inside
// the corner marks at 1 and 22. Numbers after `dot` or `pin` are separate points: "dot 3 20 21 20
// 17 6" makes three, with no line between them.
constexpr IconText kTable[] = {
    {57600, "@sheet"},                                                                              // New
    {57601, "@folder"},                                                                             // Open
    {57603, "@disk"},                                                                               // Save
    {57607, "paper R6 2 17 8; shade R1 8 22 17; paper R6 14 17 22; cut M9 17 14 17 M9 19 14 19"},   // Print
    {33022, "ink M7 1 15 16 M16 1 8 16; cut O6 18.5 3.3 O17 18.5 3.3"},                             // Cut
    {107, "paper R2 1 14 16 R8 7 21 22; cut M11 12 18 12 M11 15 18 15 M11 18 18 18"},               // Copy
    {33023, "sand R2 3 17 20; shade R6 1 13 5; paper R10 9 21 22; cut M13 14 18 14 M13 17 18 17"},  // Paste
    {33163, "pale M2 9 9 3 9 7 C22 6 24 16 18 21 C19 14 16 11 9 11 L9 15Z"},                        // Undo
    {33183, "pale M21 9 14 3 14 7 C1 6 -1 16 5 21 C4 14 7 11 14 11 L14 15Z"},                       // Redo
    {33258, "cut A11.5 11.5 9 20 -290 >; green M9 7.5 16 11.5 9 15.5Z"},                            // Recall
    {32854, "@sheet 3 0 1; ink M10 19 C12 6 17 22 19 10; y M0 10 10 10 >"},                         // Import Curves
    {33081, "guide R1 12 10 21; pale R13 2 22 11; pick M6 16 16 7 >"},                              // Translate
    {33078, "guide R8 14 21 21; pale M8 21 3 16 12 7 17 12Z; pick A8 19 15 25 75 >"},               // Rotate
    {33260,
     "guide M3 20 21 20; pale M3 20 15 20 12.6 12.8Z; pick A3 20 18 5 40 >; dot 3 20 21 20 17 6"},  // By 3 Points
    {33079, "pale R2 2 21 21; paper R2 13 10 21; pick M10 13 18 5 >"},                              // Scale
    {33080, "paper M8 5 8 19 1 19Z; pale M15 5 15 19 22 19Z; guide M11.5 1 11.5 22"},               // Mirror

    {32778, "@cube 4.6 4.6 0.6; cut M1 6 1 1 6 1 M17 1 22 1 22 6 M22 17 22 22 17 22 M6 22 1 22 1 17"},  // Fit
    {32790, "pale R1 1 17 14; @lens 7 7 0.7"},                                                          // Zoom Box
    {32774, "@lens; cut M5 9 13 9 M9 5 9 13"},                                                          // Zoom In
    {32775, "@lens; cut M5 9 13 9"},                                                                    // Zoom Out
    {32777, "paper R1 2 22 21; cut M3 11.5 8 11.5 > M20 11.5 15 11.5 >; dot 11.5 11.5"},                // Center
    {32776, "cut M1 11 21 11 < > M11 1 11 21 < >"},                                                     // Pan
    {32844, "@lens 0 3 0.75; cut M20 2 20 21 < >"},                                                     // Zoom Dynamics
    {32842, "lit O11.5 11.5 9.5; cut M2 10 C4 17 15 17 20 12 > M13 21 C6 19 6 8 11 3 >"},               // Trackball
    {32849, "ink M11 22 11 2 >; cut M7 9 C-2 11 1 18 11 18 C22 18 25 11 15 9 >"},                      // Rotate About Z
    {32786, "@blank; blue M2 8 8 2 21 2 15 8Z"},                                                       // Top
    {32787, "@blank; blue R2 8 15 21"},                                                                // Front
    {32846, "@blank; blue M15 8 21 2 21 15 15 21Z"},                                                   // Right
    {32788, "lit R8 8 21 21 M21 8 15 2 2 2 8 8Z; blue M8 8 2 2 2 15 8 21Z"},                           // Left
    {32789, "lit M2 6 11 1 20 6 11 11Z; pale M2 6 11 11 11 22 2 17Z; blue M20 6 11 11 11 22 20 17Z"},  // Iso
    {33256, "@plane 0 2 1; paper M3 5 Q11.5 -2 20 5 Q11.5 12 3 5; dark O11.5 5 1.8; pick M11 11 11 18 >"},  // To CPlane
    {32814, "@block; @slash"},                                              // Hide Stock
    {32815, "@zigzag; @slash"},                                             // Hide Toolpath
    {32872, "@loop; @slash"},                                               // Hide Regions
    {33001, "ink R2 2 20 20 M8 2 8 20 M14 2 14 20 M2 8 20 8 M2 14 20 14"},  // Grid
    {33042, "ink M5 18 22 18 > M5 18 5 1 >; pin 5 18; @slash"},             // Hide Axes
    {32878, "shade O11.5 11.5 10; part O10 10 7.4; halo O8 7.5 2.2"},       // Shade

    {32907, "ink M3 21 11.5 6 20 21; dot 11.5 6"},                                          // Vertex Coordinates
    {32908, "faint M3 4 3 18 M20 4 20 18; cut M4 8 19 8 < >; dot 3 19 20 19"},              // 2 Vertex Distance
    {32910, "ink A11.5 18 11 0 180; cut M11.5 18 18.5 10.4 >; dot 2 12.5 11.5 7 21 12.5"},  // 3 Vertex Radius
    {33244, "ink A4 20 16 0 90; cut M4 20 14.6 9.4 >; dot 4 20"},                           // Arc Radius
    {33261, "ink M3 20 21 20 M3 20 15 4; cut A3 20 11 0 53; dot 3 20"},                     // Angle
    {32911, "part O11.5 9.5 6; guide R3 1 20 18; cut M3 22 20 22 < >"},                     // Part Bounding Box
    {32912, "part O11.5 11.5 9.5; dot 11.5 11.5"},                                          // Part Center

    {59145, "ink M1 6 22 6 M1 17 22 17 M6 1 6 22 M17 1 17 22; hot O17 6 3.4"},  // Grid Snap
    {59144, "ink M3 1 3 20 22 20; pick M3 11 12 11 12 20"},                     // Ortho Snap
    {59150, "ink M6 17 22 17 > M6 17 6 1 >; hot O6 17 3.4"},                    // Origin
    {59142, "ink M2 21 18 5; hot O18 5 3.4"},                                   // End
    {59143, "ink M2 21 21 2; hot O11.5 11.5 3.4"},                              // Mid
    {59146, "ink O11.5 11.5 10; hot O11.5 11.5 3.4"},                           // Center
    {59147, "ink M2 21 21 2 M2 2 21 21; hot O11.5 11.5 3.4"},                   // Intersection
    {59149, "ink O11.5 11.5 8.5; dot 11.5 3 20 11.5 11.5 20 3 11.5"},           // Quadrant

    {32885, "@pointer"},                                                                     // Select one
    {32976, "guide R1 2 20 16; @pointer 9 7 0.72"},                                          // Select by rectangle
    {32979, "guide M1 8 9 1 21 4 18 15 5 19Z; @pointer 9 7 0.72"},                           // Select by polygon
    {32889, "guide R1 1 22 22; warm R4 4 11 11 O16 16 4 M13 10 17 4 20 10Z"},                // Select all
    {32890, "ink R4 4 11 11 O16 16 4; @slash"},                                              // Select none
    {32886, "warm M2 5 Q8 -1 13 4 Q16 6 19 7 Q21 16 11 17 Q1 20 1 12Z; @pointer 9 7 0.72"},  // Select Regions
    {33161, "@layers"},                                                                      // Layer Manager
    {33178, "@layers; @plus"},                                                               // New Layer
    {33179, "@layers; @minus"},                                                              // Delete Layer
    {33175, "@axes"},                                                                        // CSYS Manager
    {33188, "@axes; @minus"},                                                                // Delete CSYS
    {33189, "@plane 0 1 1; x M8 16 21 16 >; cut M8 16 8 1 >"},                               // Align with CPlane
    {33190, "@axes 0 5 0.78; paper M11 5 Q17 -1 23 5 Q17 11 11 5; dark O17 5 1.5"},          // View to CSYS
    {33040, "@cube 3 7 0.7; pick A11.5 13 11 160 25 >"},                                     // Orient
    {33259, "@cube 7 0 0.7; pick M3 20 22 20 > M3 20 3 2 >; dot 3 20"},                      // Locate

    {kIconGeometry, "@cube"},
    {kIconSurfaces, "@patch 0 4 0.9; pale M3 11 Q7 3 12 2 Q18 0 22 5 Q17 7 14 16 Q9 10 3 11Z"},
    {kIconNoSurfaces, "guide M1 15 Q6 6 11 5 Q17 3 22 8 Q17 10 13 21 Q8 14 1 15Z"},
    {kIconSurface, "@patch"},
    {kIconCurves, "ink M1 13 C5 -6 14 16 22 2; cut O14 17 5"},
    {kIconNoCurves, "guide M1 13 C5 -6 14 16 22 2 O14 17 5"},
    {kIconCurve, "ink M3 19 C5 -6 17 28 20 4; pin 3 19 20 4"},
    {kIconStock, "@block"},
    {kIconCutStock, "@block; part M6 8 11.5 5.4 17 8 11.5 10.6Z"},
    {kIconNoStock, "guide M1 8 11.5 3 22 8 22 16 11.5 21 1 16Z M1 8 11.5 13 22 8 M11.5 13 11.5 21"},
};

}  // namespace

// Only a view: the rows stay in the table above, and their texts in the string literals the rows
// point to. All of it exists for the whole run, so a reader may keep a row or its text without
// copying. Nothing can be added at run time; a new icon is a new row in the table, and the span's
// length follows from it.
constinit const std::span<const IconText> kWindowIcons = kTable;
