// Trimming curves between their crossings with others.
#include "command/cad/CurveEditCommand.h"

namespace {

class ER_TrimCmd : public CurveEditCommand {
  void Begin() override { SetSteps({CurveStep({62372, "Pick curve to trim"})}); }
  Status Edit() override {
    TraceList pieces;
    QX_TRY(CADTrace_Trim(Boundaries(), Picked(0), pieces));
    return Replace(0, std::move(pieces));
  }
};

const Command kTrim =
    Declare<ER_TrimCmd>({.id = 33119, .name = "Trim Curve", .prompt = "Remove a piece of a curve between crossings"});

}  // namespace
