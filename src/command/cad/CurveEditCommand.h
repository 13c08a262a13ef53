// CurveEditCommand: a command that replaces curves by others made from them. It asks when operations use these, and has
// those operations go on with what takes a curve's place.
//
//   class ER_TrimCmd : public CurveEditCommand {
//     void Begin() override { SetSteps({CurveStep({62372, "Pick curve to trim"})}); }
//     Status Edit() override {
//       TraceList pieces;
//       QX_TRY(CADTrace_Trim(Boundaries(), Plane().axes.z, Picked(0), pieces));
//       return Replace(0, std::move(pieces));
//     }
//   };
//
// Edit works on copies, and nothing in the database changes unless all of it succeeds.
#pragma once

#include "command/cad/CadCommand.h"

class CurveEditCommand : public CadCommand {
 protected:
  // The curves that the user sees, to cut and lengthen others by.
  Traces Boundaries() const;

  // Works on `picks`, and replaces or adds. A failure has the last step asked again.
  virtual Status Edit() = 0;
  // The pieces get the curve's layer and colour. Operations that use it go on with the first piece; without pieces, or
  // with Relink::No, they lose it.
  Status Replace(MGraphic &curve, TraceList pieces, Relink relink = Relink::Yes);
  Status Replace(int index, TraceList pieces, Relink relink = Relink::Yes) {
    return Replace(*picks[index].object, std::move(pieces), relink);
  }
  // For a single piece, or none.
  static TraceList Only(Owned<Trace> piece);
  void AddCurve(Owned<Trace> trace);

  bool Execute() final;

 private:
  ObjectList succeeded, gone;
  OwnedObjects successors, others;
};
