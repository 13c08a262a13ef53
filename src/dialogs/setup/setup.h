// The dialogs with which a job is set up. They work on the one document, and each declares its own command:
//
//   tools/        Create/Select Tool, for the types of CmdTargets/part/ToolTypes.h
//   feeds/        Set and Load Feeds/Speeds
//   stock/        the seven stocks, the margins of the bounding-box regions, Part Information
//   placement/    Set MCS, Locate Part Within Stock, Locate All Geometry
//   preferences/  the Preferences menu, and the construction grid's pages
//   selection/    Selection Masks, Select Holes, Object Properties
//   inspection/   the comparison of stock and part, the Z levels of a toolpath
//   transform/    the pages that move, rotate, mirror, scale and orient
//   reports/      the lists of tools and operations, and their printing
//
// Here is what the browsers open for one operation.
#pragma once

struct MopFeedsSpeeds;
struct MopRecord;
struct ToolEntry;

// After OK the chosen tool is the current one. For an operation it starts at that one's tool and offers the types that
// fit; the caller gives the operation the tool.
void EditTools(const MopRecord *operation = nullptr);

// A record that the user has changed gets a new id, and HintFeedsChanged is sent. Whether that was so.
// A feed that is typed counts as meant for this tool.
bool EditFeedsSpeeds(MopFeedsSpeeds &feeds, const ToolEntry *tool);
