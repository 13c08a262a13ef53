// The icons of stocks, tools, operations and the simulation. The part is grey, the stock sand, a cut blue.
#include "ui/icons/IconFamily.h"
#include "ui/icons/strokes.h"

namespace {

// Strokes are painted in the order of the text, so a body comes first and badges last. In "@mill
// -3 0 1; @plus" the tool keeps its size but moves 3 to the left, its body from 8..15 to 5..12,
// which clears the badge, whose white rim begins at 18 - 5.5 = 12.5. Where a text is split over
// two literals, the compiler joins them with nothing between, so the space before the break must
// stay: without it "21 " and "19.5" would become one number. The compiler doesn't check the texts;
// a wrong word shows up only when its icon is drawn, so draw each row you change.
constexpr IconText kTable[] = {
    {32817, "@block; @plus"},                                                      // Create/Load Stock
    {32800, "@block 0 -2 0.95; ink M1 22 21 22 < >"},                              // Box Stock
    {33085, "@bar"},                                                               // Cylinder Stock
    {32802, "stock R1 5 22 20; part M1 20 C7 20 6 5 11.5 5 C17 5 16 20 22 20Z"},   // Part Box Stock
    {33086, "stock O11.5 11.5 10.5; part R4.5 4.5 18.5 18.5"},                     // Part Cylinder Stock
    {32801, "sand M0 22 0 14 C4 14 4 4 11.5 4 C19 4 19 14 23 14 L23 22Z; @hill"},  // Part Offset Stock
    {32927,
     "sand M2 7 2 16 C2 24 21 22 21 14 L21 6Z; stock M2 7 C2 0 10 5 14 2 C24 1 24 11 12 12 Q2 13 2 7"},  // Regions
                                                                                                         // Stock
    {32803, "stock R1 1 22 22; @zigzag 3 3 0.74"},                      // Toolpath Box Stock
    {33041, "stock R1 1 22 22; part R8 13 15 20; pick M3 7 20 7 < >"},  // Locate Part Within Stock

    {32810, "@mill -3 0 1; @plus"},                                                // Create/Select Tool
    {32793, "@mill -6 0 0.9; @folder 8 8 0.65"},                                   // Load Tool Library
    {32870, "@mill -6 0 0.9; @disk 9 9 0.62"},                                     // Save Tool Library
    {32946, "@mill -6 0 1; ink M13 4 22 4 M13 9 22 9 M13 14 22 14 M13 19 22 19"},  // Tools Info
    {kIconTools, "@mill -5.5 0 1; @drill 5.5 0 1"},
    {kIconBallMill, "shade R7 1 16 7; pale M7 7 16 7 16 17 C16 23.5 7 23.5 7 17Z"},
    {kIconFlatMill, "shade R7 1 16 7; pale R7 7 16 22"},
    {kIconBullMill, "shade R7 1 16 7; pale M5 7 18 7 18 18 Q18 22 14 22 L9 22 Q5 22 5 18Z"},
    {kIconTaperMill, "shade R6 1 17 7; pale M6 7 17 7 13 22 10 22Z"},
    {kIconThreadMill, "shade R9 1 14 9; pale M9 9 14 9 19 11 14 14 19 16.5 14 19 19 22 4 22 9 19 4 16.5 9 14 4 11Z"},
    {kIconFaceMill, "shade R8 2 15 12; pale M4 12 19 12 22 20 1 20Z; cut M8 16 8 20 M15 16 15 20"},
    {kIconDovetailMill, "shade R9 1 14 12; pale M9 12 14 12 20 22 3 22Z"},
    {kIconLollipopMill, "shade R10 1 13 12; pale O11.5 16 6"},
    {kIconUserMill, "shade R8 1 15 7; pale M3 7 20 7 20 11 Q14 12 14 22 L9 22 Q9 12 3 11Z"},
    {kIconDrill, "@shank; warm M8 7 15 7 15 18 11.5 22 8 18Z; pick M8 13 15 8 M8 18 15 13"},
    {kIconTap, "shade R9 1 14 7; warm R8 7 15 22; pick M6 11 17 9 M6 15 17 13 M6 19 17 17"},
    {kIconBore, "shade R7 1 14 21; hot M14 15 21 21 14 21Z"},
    {kIconReverseBore, "shade R7 1 11 22; warm R7 18 15 22; hot M15 22 15 18 21 12 21 22Z"},
    {kIconCenterDrill, "shade R6 1 17 9; warm M6 9 17 9 13 15 13 20 11.5 22 10 20 10 15Z"},
    {kIconReamer, "shade R9 1 14 8; warm M7 8 16 8 16 20 14 22 9 22 7 20Z; pick M10 9 10 21 M13 9 13 21"},

    {33224, "part M1 22 1 2 16 2 16 9 7 9 7 18 22 18 22 22Z; blue R12 9 14 13; sand R10 15 20 18"},  // Setup Machine
    {33192, "part M1 22 1 17 8 11 22 11 22 16 15 22Z; x M8 14 21 14 >; cut M8 14 8 1 >; dot 8 14"},  // Set MCS
    {32831,
     "paper M3 19 C-4 -2 27 -2 20 19Z; cut M5 13 7 13.5 M7 7.5 8.3 9 M11.5 5.5 11.5 7.5; pick M11.5 15 17 8; dot "
     "11.5 15"},                                                                  // Feeds
    {32836, "pale M1 7 6 2 22 2 17 7Z; part R2 18 21 22; pick M11 9 11 16 < >"},  // Clearance
    {32986, "@hill; @mill 4.5 -1 0.6; cut M1 13 5 13 M18 13 22 13"},              // Machining Methods
    {32891, "@zigzag 0 0 0.8; warm M9 22 10.5 17 19 8.5 22.5 12 14 20.5Z"},       // Toolpath Editor
    {61471,
     "@sheet; cut M7 9 9 9 M12 9 16 9 M7 13 9 13 M7 17 9 17; green M12 15 17 15 17 12 23 17 17 22 17 19 12 19Z"},  // Post
    {121, "@zigzag 0 0 0.8; @play 9 8 0.68"},                       // Generate
    {32917, "@zigzag 0 0 0.8; @play 5 10 0.58; @play 11 10 0.58"},  // Generate All
    {kIconOperations, "blue R1 2 5 6 R1 10 5 14 R1 18 5 22; ink M9 4 22 4 M9 12 22 12 M9 20 22 20"},
    {kIconParameters, "ink M1 4 22 4 M1 12 22 12 M1 20 22 20; blue O7 4 2.4 O16 12 2.4 O10 20 2.4"},
    {kIconToolpath, "@zigzag"},

    {62021, "@play"},                                                              // Simulate
    {61464, "blue R5 4 9 19 R14 4 18 19"},                                         // Pause
    {34011, "red R5 5 18 18"},                                                     // Stop
    {61463, "green R4 4 6 19 M10 4 21 11.5 10 19Z"},                               // Step
    {33013, "green M5 2 18 2 11.5 10Z; cut M2 13 21 13 M2 17 21 17 M2 21 21 21"},  // Step Z Levels
    {61465, "green M1 5 9 11.5 1 18Z M10 5 18 11.5 10 18Z R20 5 22 18"},           // To End
    {61466, "blue M22 5 14 11.5 22 18Z M13 5 5 11.5 13 18Z R1 5 3 18"},            // Rewind
    {33075,
     "blue M1 21 1 16 Q5 16 7 9 L7 21Z; green M8 21 8 7 Q11.5 0 15 7 L15 21Z; red M16 21 16 9 Q18 16 22 16 L22 "
     "21Z"},           // Compare
    {33157, "@gear"},  // Simulation Settings

    {32805,
     "stock R1 2 22 22; @hill; cut M2 5 21 5 M2 9 7 9 M16 9 21 9 M2 13 5 13 M18 13 21 13"},  // Horizontal Roughing
    {33077, "stock R1 2 22 22; @hill; cut M4 1 4 14 > M11.5 0 11.5 7 > M19 1 19 14 >"},      // Plunge Roughing
    {62042,
     "sand M1 18 1 13 4 13 4 7 19 7 19 13 22 13 22 18Z; @hill; pick M5 3 18 3 M0 9 2 9 M21 9 23 9"},     // Re-roughing
    {33114, "sand M1 18 1 13 4 13 4 7 19 7 19 13 22 13 22 18Z; @hill; pick M2 1 2 10 > M21 1 21 10 >"},  // Plunge
                                                                                                         // Re-roughing
    {32804,
     "@hill; cut M1 14 C6 14 5 5 11.5 5 C18 5 17 14 22 14 M1 10 C5 10 4 1 11.5 1 C19 1 18 10 22 10"},       // Parallel
                                                                                                            // Finishing
    {32999, "part M1 22 1 8 C7 8 5 18 11.5 18 C18 18 16 8 22 8 L22 22Z; cut E11.5 5 9 3.5 E11.5 9 4.5 2"},  // 3 Axis
                                                                                                            // Pocketing
    {32773,
     "part M3 22 8 2 15 2 20 22Z; cut M4 6 Q11.5 10 19 6 M2.5 11 Q11.5 16 20.5 11 M1 16 Q11.5 22 22 16"},  // Horizontal
                                                                                                           // Finishing
    {32806, "shade M1 3 11 9 11 19 1 22Z; lit M22 3 11 9 11 19 22 22Z; blue R10 6 12 20"},                 // Pencil
    {32807, "part M1 3 11.5 18 22 3 22 22 1 22Z; warm M6 10 Q11.5 15 17 10 L11.5 18Z; cut O11.5 7 3.5"},   // Valley
    {32809, "part M1 22 5 10 18 10 22 22Z; cut M4 7 19 7 19 3 4 3"},                                       // Plateau
    {32808, "@hill; pick M1 14 Q5 13 7 6 M22 14 Q18 13 16 6 M0 9 Q2 8 3 3 M23 9 Q21 8 20 3"},        // Parallel Hill
    {62048, "@hill; pick M3 6 8 6 M15 6 20 6 M1 10 6 10 M17 10 22 10 M0 14 4 14 M19 14 23 14"},      // Horizontal Hill
    {32919, "part O11 11 10.5; cut M11 2 11 20 M2 11 20 11 M4.6 4.6 17.4 17.4 M17.4 4.6 4.6 17.4"},  // Radial
    {32922,
     "part O11.5 11.5 10.8; cut M12 12 C12 9.5 8 9.5 8 12.5 C8 17 15.5 17 15.5 12 C15.5 5 4.5 5 4.5 12.5 C4.5 21 "
     "19.5 22 19.5 10"},                                                                                     // Spiral
    {32923, "@slab; cut M4 17 C7 -2 15 25 19 6"},                                                            // Curve
    {33089, "@slab; ink M1 6 Q11 0 22 7 M1 19 Q11 14 22 19; cut M4 6 4 17 9 16 9 5 14 5 14 16 19 17 19 7"},  // Between
                                                                                                             // 2 Curves
    {33019, "@hill; @sheet 0 0 0.55; cut M13 3 Q19 3 19 12 >"},  // Reverse Post

    {32983, "stock R3 4 20 19; cut M0 7 23 7 23 12 0 12 0 16 22 16 >"},                               // Facing
    {32942, "@slab; paper R4 5 19 18; cut R7 8 16 15 M10 11.5 13 11.5"},                              // Pocketing
    {32952, "part R6 7 17 17; cut M8 21 17 21 Q21 21 21 17 L21 7 Q21 3 17 3 L6 3 Q2 3 2 7 L2 18 >"},  // Profiling
    {33185, "@slab; paper R4 5 19 18; cut R9 10 14 13; pick R6 7 17 16"},  // Advanced Pocketing
    {33191,
     "part R8 9 15 15; pick R5 6 18 18; cut M5 22 18 22 Q22 22 22 18 L22 6 Q22 2 18 2 L5 2 Q1 2 1 6 L1 18 "
     ">"},  // Advanced Profiling
    {33149,
     "@slab; paper R4 5 19 18; hot M4 5 10 5 Q4 5 4 11Z M19 5 13 5 Q19 5 19 11Z M4 18 10 18 Q4 18 4 12Z M19 18 13 "
     "18 Q19 18 19 12Z"},                                                     // Re-Machining
    {62311, "@slab; paper O11.5 11.5 8; cut O11.5 11.5 4.8 O11.5 11.5 1.6"},  // Hole Pocketing
    {33147,
     "part M1 2 7 2 4 5 7 8 4 11 7 14 4 17 7 21 1 21Z M22 2 16 2 19 5 16 8 19 11 16 14 19 17 16 21 22 21Z; cut M9 "
     "4 14 7 9 10 14 13 9 16 14 19"},                      // Thread Milling
    {32981, "@slab; cut M6 18 11.5 5 17 18 M8 14 15 14"},  // Engraving

    {32954, "@bore; @drill 1.2 -1 0.9"},                                                           // Drilling
    {32955, "@bore; shade R10 0 13 6; warm R9 6 14 21; pick M7 11 16 9 M7 15 16 13 M7 19 16 17"},  // Tapping
    {32957, "@bore; shade R8 1 11 16; hot M11 11 16 16 11 16Z; cut M19 1 19 8 >"},                 // Boring
    {32959,
     "part R1 6 6 14 R17 6 22 14; shade R9 1 12 22; hot M12 22 12 20 19 16 19 22Z; cut M3 23 3 17 >"},  // Reverse
                                                                                                        // Boring
    {33050, "shade R9 17 14 22; part E11.5 14 10.5 4; pick M2 8 C5 1 17 1 21 8 >"},                     // Rotate Table
    {33069,
     "@roller; cut M8 5 C12 5 12 19 8 19 M12 5 C16 5 16 19 12 19 M16 5 C20 5 20 19 16 19"},  // 4th Axis Finishing
    {33070, "@roller; cut M10 16 14 8 18 16 M11.5 13 16.5 13; pick M8 3 Q14 -1 20 3 >"},     // 4th Axis Engraving

    {1189, "cut M1 4 22 4; pick M1 9 22 9; @pointer 8 8 0.68"},                      // Single Select Motions
    {1190, "@zigzag 3 3 0.74; guide R1 1 22 22"},                                    // Rectangle Select Motions
    {1191, "@zigzag 5 6 0.56; guide M11.5 0 23 9 19 22 4 22 0 9Z"},                  // Polygon Select Motions
    {1192, "@zigzag 5 5 0.58; guide O11.5 11.5 10.8"},                               // Circle Select Motions
    {1193, "cut M1 20 6 20 M17 3 22 3; pick M6 20 6 11 17 11 17 3; dot 6 20 17 3"},  // Chain Select Motions
    {1195, "cut M1 9 7 9 M16 9 22 9; faint M7 9 16 9; @minus"},                      // Cut Selected Motions
    {1196, "faint M2 4 21 4 M2 19 21 19; pick M2 11 21 11; dot 2 11 21 11"},         // Isolate Selected Motions
    {1197,
     "cut M1 20 6 20 M17 20 22 20; pick M6 20 6 4 17 4 17 20; ink M11.5 21 11.5 8 >"},  // Move Selected Motions in Z
    {33990, "cut M1 3 10 3 10 8 1 8; @loop 6 6 0.75"},                         // Convert Toolpath Selection to Curve
    {1204, "cut M1 11 22 11 < > M11 1 11 22 < >"},                             // Transform Toolpath
    {1205, "cut M2 7 21 7 >; pick M21 16 2 16 >"},                             // Reverse Toolpath
    {1201, "cut R2 13 9 20; pick R13 13 20 20 R2 2 9 9 R13 2 20 9"},           // Instance in XY
    {1203, "pick E11.5 4 9 2.6 E11.5 11.5 9 2.6; cut E11.5 19 9 2.6"},         // Instance in Z
    {1202, "cut A11.5 17 10 0 180; dot 1.5 17 6.5 8.3 16.5 8.3 21.5 17"},      // Fit arcs to toolpath
    {33991, "faint A11.5 17 10 0 180; cut M1.5 17 6.5 8.3 16.5 8.3 21.5 17"},  // Reduce Toolpath
    {1199, "ink M2 3 21 3 M2 15 10 15 M2 21 10 21; pick M2 9 21 9; @plus"},    // Insert Motion Command
    {1200, "cut M7 20 14 20 C23 20 23 7 14 7 L2 7 >"},                         // Toolpath Edit Undo
    {33233, "@zigzag 0 0 0.8; @disk 9 9 0.62"},                                // Save Edits
};

}  // namespace

// The table itself is local to its source file, and this span is the only way to it from
// elsewhere. A const at namespace level would normally be local too; it is the extern declaration
// in strokes.h that gives it a name other files can link to, so that header has to stay included
// here. The span takes its length from the array, and a new row needs no count to be changed.
constinit const std::span<const IconText> kMachiningIcons = kTable;
