// What differs between the kinds of operation on their way through the manager: a row each. Name, kind of tool and
// driver stand in the engine's table (cfiles/strategies/operations.h).
#pragma once

#include <span>
#include <vector>

#include "CmdTargets/part/PartModel.h"

enum class Need {
  Surface,
  Tool,      // any
  ToolKind,  // that of the engine's table
  Stock,
  Regions,
  RotaryAxis,  // one that the user accepts; a machine without one gets one, through the middle of the part
  TableAxis,   // +X or +Y: the program knows no other
  PartOnAxis,  // after RotaryAxis
  TablePlace,  // the same for an axis that is there, and on it a round stock; asked only from the sheet
};

struct OperationRules {
  MopType type{};
  int command = 0;
  std::vector<Need> needs;  // checked in this order

  bool numbered = true;           // a new one gets a program number
  bool finished = true;           // arcs become points and the tip the centre, as the settings ask
  bool levelsFollowPart = false;  // a top or bottom level that is switched off is the part's
  bool makesStock = false;        // without a stock it gets the part's box
  bool samplesPart = false;       // the setting "PartSamplingFactor" goes into its block
  bool cutsRest = false;          // of the operation before it
};

std::span<const OperationRules> rules_All();
// Null for an unknown type.
const OperationRules *rules_Find(MopType type);

// A regeneration leaves out two needs: a stock, if a missing one will be made, and TablePlace, about which the user was
// asked with the sheet.
enum class Occasion { Sheet, Regeneration };

// Tells the user of the first need that is not met, and gives BadArgument.
Status rules_CheckNeeds(const OperationRules &rules, const MopRecord &op, PartModel &part, Occasion occasion);

// The name of a new operation with these blocks, in code page 1252. Operations that drill, tap or bore are named after
// their cycle.
std::string rules_DefaultName(const MopRecord &op);
