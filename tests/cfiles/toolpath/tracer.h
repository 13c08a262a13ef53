// What the tool does when a program runs, worked out twice and without the engine's help: from the records, and from CL
// text. Tests compare this, not lists of records.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "cfiles/toolpath/files/clsapt.h"
#include "cfiles/trace/trace.h"
#include "support/check.h"
#include "support/random.h"

inline constexpr double kRapidSpeed = 1e9;

// The way to one position. A straight one without length is none, unless it is a hole or leaves one.
struct Deed {
  Vec3 to;
  double speed = 0;
  std::optional<Vec3> arcMiddle;
  std::optional<double> holeDepth;
  std::string spindle;  // the last SPINDL text other than that of kTracedFeeds
};
using Deeds = std::vector<Deed>;
// With its arc.
Owned<Trace> WayTo(const Deed &deed, const Vec3 &from);

// Classes that swap when a toolpath is reversed have the same feed here.
inline constexpr ClsFeeds kTracedFeeds{.spindleSpeed = 9000,
                                       .plunge = 120,
                                       .approach = 250,
                                       .engage = 120,
                                       .cut = 400,
                                       .retract = 120,
                                       .depart = 250,
                                       .transfer = 3000,
                                       .transferAtRapid = true};

Deeds TraceRecords(const ClsToolpath &toolpath);
Deeds TraceText(const std::string &text);

testing::AssertionResult SameDeeds(const Deeds &actual, const Deeds &expected, double tolerance = 1e-7);

// A short program of lines, arcs, full circles, cycles and helices, with every way to set a speed. Some are as a
// strategy makes them, some as they come from foreign text.
Owned<ClsToolpath> RandomProgram(Random &random);

// The records in short: "CUT 1,2,3 F200 CIRCLE/0,0,0,0,0,1,5 4,5,6 CYCLE/OFF". A word is a position, a feed, the name
// of a marker, "DRILL" for a cycle of depth 5 and clearance 2, or a line of CL text.
Owned<ClsToolpath> ToolpathOf(std::string_view outline);
// The same, but for a CIRCLE only its name.
std::string Outline(const ClsToolpath &toolpath);

Owned<ClsToolpath> ReadText(const std::string &text);
// With plain line feeds.
std::string TextOf(const ClsToolpath &toolpath, const AptSettings &settings = {.feeds = kTracedFeeds});
// Lines parted by spaces, and whole numbers without decimals.
std::string Terse(std::string text);
