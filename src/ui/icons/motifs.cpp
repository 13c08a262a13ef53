// The figures that several icons have.
#include "ui/icons/strokes.h"

namespace {

constexpr Motif kTable[] = {
    {"pending", "halo O17 17 4.6; shade O17 17 3.2"},
    {"outdated", "halo O16.5 16.5 6.6; red O16.5 16.5 5.5; chalk M16.5 13 16.5 17 M16.5 20 16.5 20.2"},
    {"clashed", "halo O16.5 16.5 6.6; red O16.5 16.5 5.5; chalk M14 14 19 19 M19 14 14 19"},
    {"done", "halo O16.5 16.5 6.6; green O16.5 16.5 5.5; chalk M13.6 16.7 15.7 19 19.4 14.2"},
    {"plus", "halo O18 18 5.5; green O18 18 4.5; chalk M18 15.5 18 20.5 M15.5 18 20.5 18"},
    {"minus", "halo O18 18 5.5; red O18 18 4.5; chalk M15.5 18 20.5 18"},
    {"sheet", "paper M4 1 14 1 19 6 19 22 4 22Z; ink M14 1 14 6 19 6"},
    {"folder", "sand M1 20 1 4 8 4 10 7 19 7 19 20Z; stock M1 20 5 11 23 11 19 20Z"},
    {"disk", "blue M2 2 18 2 21 5 21 21 2 21Z; halo R7 3 16 8 R6 13 17 20; blue R13 4 14 7"},
    {"lens", "dark M15 16.5 16.5 15 22 20.5 20.5 22Z; paper O9.5 9.5 7.8"},
    {"gear",
     "part M10 1 13 1 13.7 4.2 15.2 4.8 17.9 3 20 5.1 18.2 7.8 18.8 9.3 22 10 22 13 18.8 13.7 18.2 15.2 20 17.9 "
     "17.9 20 15.2 18.2 13.7 18.8 13 22 10 22 9.3 18.8 7.8 18.2 5.1 20 3 17.9 4.8 15.2 4.2 13.7 1 13 1 10 4.2 9.3 "
     "4.8 7.8 3 5.1 5.1 3 7.8 4.8 9.3 4.2Z; paper O11.5 11.5 3.6"},
    {"pointer", "paper M5 2 5 19 9.3 15.2 12.2 21.5 15 20.2 12.2 14 18 14Z"},
    {"slash", "chalk M3 22.5 22.5 3 M1 20.5 20.5 1; x M2 21.5 21.5 2"},
    {"cube", "part R2 8 15 21; lit M2 8 8 2 21 2 15 8Z; shade M15 8 21 2 21 15 15 21Z"},
    {"blank", "lit R2 8 15 21 M2 8 8 2 21 2 15 8Z M15 8 21 2 21 15 15 21Z"},
    {"block", "stock M1 8 11.5 3 22 8 11.5 13Z; sand M1 8 11.5 13 11.5 21 1 16Z M22 8 11.5 13 11.5 21 22 16Z"},
    {"bar", "sand M3 6 3 17 C3 22.5 20 22.5 20 17 L20 6Z; stock E11.5 6 8.5 4"},
    {"hill", "part M1 22 1 18 C7 18 6 9 11.5 9 C17 9 16 18 22 18 L22 22Z"},
    {"mound", "part M5 18 C8 18 8 10 11.5 10 C15 10 15 18 18 18Z"},
    {"patch", "part M1 15 Q6 6 11 5 Q17 3 22 8 Q17 10 13 21 Q8 14 1 15Z"},
    {"loop", "ink M4 6 Q10 0 15 5 Q18 8 21 10 Q24 19 14 20 Q3 23 3 15 Q1 9 4 6"},
    {"axes", "x M8 15 22 15 >; y M8 15 1.5 21.5 >; cut M8 15 8 1 >"},
    {"plane", "pale M1 20 7 10 22 10 16 20Z"},
    {"layers",
     "shade M1 16 11.5 11 22 16 11.5 21Z; part M1 11.5 11.5 6.5 22 11.5 11.5 16.5Z; pale M1 7 11.5 2 22 7 11.5 12Z"},
    {"shank", "shade R8 1 15 7"},
    {"mill", "@shank; lit R8 7 15 22; cut M8 13 15 9 M8 17 15 13 M8 21 15 17"},
    {"drill", "@shank; lit M8 7 15 7 15 18 11.5 22 8 18Z; pick M8 13 15 8 M8 18 15 13"},
    {"slab", "part R1 2 22 21"},
    {"bore", "part R1 11 6 22 R17 11 22 22"},
    {"roller", "part M4 6 19 6 C23 6 23 18 19 18 L4 18Z; lit E4 12 3 6"},
    {"zigzag", "cut M2 4 21 4 21 9 2 9 2 14 21 14 21 19 3 19 >"},
    {"play", "green M5 3 20 11.5 5 20Z"},
};

}  // namespace

// Read by DrawMotif each time a stroke begins with "@". Because of constinit the span is ready
// before any code runs at startup, so an icon may be drawn even while other globals are still
// being set up. DrawMotif keeps references into the table, which is fine as the table lives as
// long as the program.
constinit const std::span<const Motif> kMotifs = kTable;
