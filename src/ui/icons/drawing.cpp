// The icons of the CAD tools bar. What is there already is dark, what the command makes is blue, a point that it takes
// or makes is orange.
#include "ui/icons/strokes.h"

namespace {

constexpr IconText kTable[] = {
    {33096, "faint M11 1 11 21 M1 11 21 11; hot O11 11 2.8"},                             // Point
    {33090, "ink M2 20 20 2 M0.5 18.5 3.5 21.5 M18.5 0.5 21.5 3.5; dot 11 11"},           // Mid Point
    {33091, "ink O11 11 9.5; dot 11 11"},                                                 // Center Point
    {33126, "dot 3 3 11 3 19 3 3 11 11 11 19 11 3 19 11 19 19 19"},                       // Point Grid
    {33092, "guide O11 11 8.5; dot 11 2.5 18.4 6.8 18.4 15.3 11 19.5 3.6 15.3 3.6 6.8"},  // Bolt Circle
    {33235, "ink M2 20 Q4 3 21 3; dot 2 20 5 10.5 11.5 4.8 21 3"},                        // Points on Curve

    {33123, "cut M3 20 20 3; dot 3 20 20 3"},                                                  // Line
    {33124, "cut M2 19 7 4 15 15 21 4; dot 2 19 7 4 15 15 21 4"},                              // Polyline
    {33097, "cut R2 5 21 18; dot 2 18 21 5"},                                                  // Rectangle
    {33132, "cut M7 4 16 4 Q22 4 22 10 L22 13 Q22 19 16 19 L7 19 Q1 19 1 13 L1 10 Q1 4 7 4"},  // Rounded Rectangle
    {33134, "ink M2 20 22 20; cut M2 20 17 2; pick A2 20 13 0 50; dot 2 20"},                  // Line at angle
    {33142, "cut M2 20 20 2 < >; dot 11 11"},                                                  // Line from Mid Point
    {33128, "ink A11 19 9 -10 190; cut M1 10 22 10 M11 10 11 1; dot 11 10"},           // Tangent/Normal at a curve
    {33133, "ink O15 15 6.5; cut M2 2 17.6 9 M2 2 10.4 10.4; dot 2 2"},                // Normal/Tangent to a curve
    {33130, "ink O5 16 4.3 O17 9 5.5; cut M0 14 19 0.7"},                              // Tangent to 2
    {33131, "ink A-3 11 8 -70 70 A26 11 8 110 250; cut M5 11 18 11; dot 5 11 18 11"},  // Normal to 2
    {33993, "ink A-4 8 8 -70 70 O16 14 6; cut M4 8 22 8; dot 4 8"},  // Normal to one, tangent to another

    {33099, "cut O11 11 9.5; ink M11 11 17.5 4.5 >; dot 11 11"},                     // Circle by radius
    {33100, "cut O11 11 9; ink M2 11 20 11; dot 2 11 20 11"},                        // Circle by diameter
    {33101, "cut O11 12 9; dot 11 3 3.2 16.5 18.8 16.5"},                            // Circle by 3 points
    {33238, "ink M0 20 23 20 M1 22 13 1 M22 22 10 1; pale O11.5 14 5.4"},            // Circle tangent to 3
    {33102, "guide M20 19 4 19 4 3; cut A4 19 16 0 90 >; dot 4 19 20 19"},           // Arc by centre
    {33239, "guide M2 17 20 17; cut A11 15 9.2 -12 192; dot 2 17 20 17; pin 11 6"},  // Arc by its ends
    {33103, "cut A20 20 17 90 180; dot 3 20 8 8 20 3"},                              // Arc by 3 points

    {33218, "pale M3 2 20 2 20 7 14 7 14 21 9 21 9 7 3 7Z"},  // Text
    {33992,
     "cut M12 12 C12 9 7 9 7 12.5 C7 18 16 18 16 12 C16 3.5 3 3.5 3 12.5 C3 24 21 24 21 11 Q21 5 16 2"},  // Spiral
    {33236, "cut M4 3 C24 1 24 10 10 10 C1 10 1 6 10 7 C24 8 24 16 10 16 C1 16 1 12 10 13 C24 14 23 22 5 22"},  // Helix
    {33144,
     "part M1 22 1 8 7 3 14 3 14 11 22 11 22 17 16 22Z; lit M8 16 14 11 22 11 16 16Z; blue M1 8 7 3 14 3 8 8Z; "
     "ink M8 8 8 16 M16 16 16 22"},  // One flat area
    {33145,
     "part M1 22 1 8 7 3 14 3 14 11 22 11 22 17 16 22Z; ink M8 8 8 16 M16 16 16 22; "
     "blue M1 8 7 3 14 3 8 8Z M8 16 14 11 22 11 16 16Z"},                                          // All flat areas
    {33104, "@patch 2.5 2.5 0.76; cut M0 16 Q5 5 11 3.5 Q18 1 23 8 Q18 11 13.5 22.5 Q8 16 0 16"},  // Edge curves
    {33252, "part O11.5 11.5 6.5; cut R2 2 21 21"},                                                // Bounding Region

    {33015, "ink M1 14 Q11 4 22 14; faint M5 19 18 19 >; pick M19 4 4 4 >"},             // Reverse
    {33016, "ink O11 13 8; faint O3 13 2; dot 19 13; pick A11 13 11.5 150 35 >"},        // Change Start
    {33017, "ink M1 20 Q3 12 8 10; cut M15 8 Q19 7 22 2; pick M9 2 14 18"},              // Split
    {33094, "ink M8 22 8 14 Q8 8 14 8 L22 8; cut M2 22 2 14 Q2 2 14 2 L22 2"},           // Offset
    {33098, "cut M1 21 11 12 Q16 7 22 12; dot 11 12; ink M2 5 8 5 > M21 5 14 5 >"},      // Join
    {33105, "ink E5 18 4.5 3 E18 6 4.5 3; cut M6 17 10 13 M13 11 17 7 E11.5 12 4.5 3"},  // Chain
    {33234,
     "cut M7 2 16 2 M21 7 21 16 M16 21 7 21 M2 16 2 7; pick M8 8 5 5 M15 8 18 5 M15 15 18 18 M8 15 5 18; dot 11.5 "
     "11.5"},                                                                                         // Explode
    {33116, "guide M3 13 3 3 13 3; ink M3 22 3 15 M15 3 22 3; cut A15 15 12 90 180; pin 3 15 15 3"},  // Fillet
    {33118, "guide M3 13 3 3 13 3; ink M3 22 3 15 M15 3 22 3; cut M3 15 15 3; pin 3 15 15 3"},        // Chamfer
    {33119, "ink M11 1 11 22; cut M1 12 11 12; guide M11 12 23 12; x M15 8 21 16 M21 8 15 16"},       // Trim
    {33120, "ink M21 1 21 22 M1 12 8 12; cut M8 12 19 12 >; dot 8 12"},                               // Extend

    {33108, "pale M1 18 7 6 22 6 16 18Z; dot 2 18 21 6"},  // Rectangular Plane
    {33109, "pale M4 7 Q10 2 15 6 Q18 8 21 10 Q24 18 14 18 Q2 21 2 14 Q1 9 4 7; paper E11 12 3.5 2.3"},  // Plane from
                                                                                                         // Curves
    {33110, "pale M1 8 C6 0 11 12 16 4 L16 17 C11 25 6 13 1 21Z; pick M21 20 21 3 >"},                   // Extruded
    {33111,
     "pale M7 4 C10 10 2 12 3 18 C4 23 19 23 20 18 C21 12 13 10 16 4Z; paper E11.5 4 4.5 1.8; pick M11.5 0 11.5 "
     "23"},  // Revolved
    {33117,
     "pale M3 5 Q11 -1 20 5 L22 20 Q11 13 1 20Z; cut M8.5 2.5 8 17 M14.5 2.5 15 17; pick M3 5 Q11 -1 20 5 M22 20 "
     "Q11 13 1 20"},                                                 // By 2 curves
    {33122, "pale M2 9 14 3 21 17 7 20Z; dot 2 9 14 3 21 17 7 20"},  // By 4 points
    {33121,
     "pale M2 3 Q11 8 21 2 Q17 11 21 21 Q11 16 2 21 Q7 11 2 3; pick M2 3 Q11 8 21 2 Q17 11 21 21 Q11 16 2 21 Q7 11 "
     "2 3"},                                                                                           // By 4 curves
    {33242, "part O11.5 13 7; pale M0 16 5 8 23 8 18 16Z; part M5 12 C5 0 18 0 18 12 Q11.5 15 5 12"},  // Parting Plane
    {33243, "part O11 12 5.5; cut R2 8 15 21 M2 8 8 2 21 2 15 8 M21 2 21 15 15 21"},                   // Bounding Box
};

}  // namespace

constinit const std::span<const IconText> kDrawingIcons = kTable;
