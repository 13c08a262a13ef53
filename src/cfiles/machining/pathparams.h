// What every driver works out from its parameter blocks: the height of transfers and the distance between passes.
#pragma once

#include "cfiles/base/geometry/bbox.h"
#include "cfiles/base/status.h"
#include "cfiles/machining/MopParams.h"

struct MillToolRecord;

// Whether both blocks ask for the same clearance. Only the mode that is chosen and its own field count.
bool path_IsSameClearance(const MopClearanceParams &a, const MopClearanceParams &b);

// What is on the table, in the machining frame. Whatever is missing has an empty box.
struct JobBoxes {
  BoundingBox stock, part, curves;
  BoundingBox otherCurves;    // of those in view, what the operation doesn't use
  bool isStockDrawn = false;  // on curves: it may not fill its box
};

// Gives the height of transfers. In the automatic mode it is above stock, part and curves by `offset`, or by 5 mm (0.2
// inch) if that is more. Without a stock, the top of part and curves stands for it; without these, 0 does. BadClearance
// for a mode without a name.
Status path_ComputeClearanceZ(const JobBoxes &boxes, double offset, const MopClearanceParams &clearance,
                              double &height);
// The same for a driver that may not get the stock: then the block tells how far the stock rises above the part.
Status path_ComputeClearanceOverStock(const JobBoxes &boxes, double offset, const MopClearanceParams &clearance,
                                      double &height);

// The height above which the tool can hit nothing: the top of the stock, of the part or of the cut, whichever is
// highest. Without a stock, the block tells how far it rises above the others.
double path_MaterialTop(const JobBoxes &boxes, const MopClearanceParams &clearance, double cutTop);
// The same as path_ComputeClearanceOverStock, but always above path_MaterialTop: a height that isn't clearly above it
// is replaced by that top plus `offset`, or plus 5 mm (0.2 inch) if that is more.
Status path_ComputeSafeClearance(const JobBoxes &boxes, double offset, const MopClearanceParams &clearance,
                                 double cutTop, double &height);

// What leaves the scallops: the end of the tool, or a ball of its radius.
enum class ScallopShape { Tool, Sphere };

// Gives the distance between passes. A number of passes is spread over the box in Y. A percentage refers to the width
// of the tool's flat end, or to the diameter of a ball. BadStepover when the block gives no step above 1e-6.
Status path_ComputeStepover(const MopCutParams &cut, const MillToolRecord &tool, const BoundingBox *box,
                            ScallopShape scallop, double &stepover);
