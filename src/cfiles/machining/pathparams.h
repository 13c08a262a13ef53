// What every driver works out from its parameter blocks: the height of transfers and the distance between passes.
#pragma once

#include "cfiles/base/geometry/bbox.h"
#include "cfiles/base/status.h"
#include "cfiles/machining/MopParams.h"

struct MillToolRecord;

// Whether both ask for the same, whatever stands in the fields of the other modes.
bool path_IsSameClearance(const MopClearanceParams &a, const MopClearanceParams &b);

// What stands on the table, in the machining frame. What is not there keeps its empty box.
struct JobBoxes {
  BoundingBox stock, part, curves;
  BoundingBox otherCurves;    // of those in view, what the operation doesn't use
  bool isStockDrawn = false;  // on curves: it may not fill its box
};

// `offset` is the distance above it all in the automatic mode. Without a stock the part counts, without a part 0.
// BadClearance for a mode without a name.
Status path_ComputeClearanceZ(const JobBoxes &boxes, double offset, const MopClearanceParams &clearance,
                              double &height);
// The same for a driver that may not be shown the stock: then the block tells how far that rises above the part.
Status path_ComputeClearanceOverStock(const JobBoxes &boxes, double offset, const MopClearanceParams &clearance,
                                      double &height);

// The highest that there may be anything to hit: the stock, or what the block tells of it, the part, the top of a cut.
double path_MaterialTop(const JobBoxes &boxes, const MopClearanceParams &clearance, double cutTop);
// path_ComputeClearanceOverStock, but a height that is not above that top, or only by a hair, becomes the top plus
// `offset`.
Status path_ComputeSafeClearance(const JobBoxes &boxes, double offset, const MopClearanceParams &clearance,
                                 double cutTop, double &height);

// What leaves the scallops: the end of the tool, or a ball of its radius.
enum class ScallopShape { Tool, Sphere };

// A number of passes is spread over the box in Y. A percentage is of the tool's flat end, or of a ball's diameter.
// BadStepover when the block gives no step above 1e-6.
Status path_ComputeStepover(const MopCutParams &cut, const MillToolRecord &tool, const BoundingBox *box,
                            ScallopShape scallop, double &stepover);
