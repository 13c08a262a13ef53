// A small part on which an operation of every kind can be made, as a user makes it.
#pragma once

#include "CmdTargets/operations/MopMan.h"

// A sheet on which the user sets something and presses a button.
OperationSheet Sheet(SheetOutcome button, std::function<void(MopBlocks &)> set = {});

class Shop {
 public:
  // Hills in a block of 30 x 24, `height` high and about the X axis, in a stock 2 higher; its curves and tools. All
  // is in millimetres, converted to the part's unit.
  Shop(PartModel &model, CMopMan &manager, double height = 6);

  // With a tool and curves that suit the kind, and coarse steps unless `set` has others. It goes behind the current
  // operation.
  Status Define(MopType type, SheetOutcome button = SheetOutcome::Generate, std::function<void(MopBlocks &)> set = {});
  // Only chooses them.
  void Prepare(MopType type);

 private:
  ToolEntry *Tool(const char *word, std::vector<double> sizes);
  void SetValues(MopType type, MopBlocks &blocks) const;

  PartModel &part;
  CMopMan &mopMan;
  double unit;  // a millimetre
  ToolEntry *flat, *ball, *thread, *drill, *tap, *bore, *backBore;
  MGraphic *square, *circle, *left, *right;
};

// The CL text of all operations.
std::string ClTextOf(PartModel &part);
