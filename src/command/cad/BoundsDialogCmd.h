// BoundsDialogCmd: a command that asks, in the sheet "Define Bounds", for a rectangle round the part or the stock.
#pragma once

#include "command/base/steps/InteractiveCommand.h"

struct Bounds;

class BoundsDialogCmd : public InteractiveCommand {
  // Fills `newObjects`. The rectangle is a flat box, and like the result in the frame's coordinates.
  virtual Status Build(const BoundingBox &rectangle) = 0;

  void Begin() override;
  void ApplyBounds(const Bounds &bounds);
};

// Enabled while there is a part.
CommandDeclaration NeedingPart(CommandDeclaration declaration);
