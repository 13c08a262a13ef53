// CurveEditCommand: a command that replaces curves by others made from them. It picks the curves, asks when operations
// use them, and has those operations go on with what takes a curve's place.
//
//   class ER_TrimCmd : public CurveEditCommand {
//     void Begin() override { SetSteps({CurveStep({62372, "Pick curve to trim"})}); }
//     Status Edit() override {
//       TraceList pieces;
//       QX_TRY(CADTrace_Trim(Boundaries(), Picked(0), pieces));
//       return Replace(0, std::move(pieces));
//     }
//   };
//
// Edit works on copies, and nothing in the database changes unless all of it succeeds.
#pragma once

#include "CmdTargets/part/PartModel.h"
#include "cfiles/cad/CADTrace.h"
#include "command/base/steps/InteractiveCommand.h"

inline constexpr UserText kInvalidCurve{62349, "Invalid curve"};

class CurveEditCommand : public InteractiveCommand {
 protected:
  struct Pick {
    MGraphic *object = nullptr;
    Vec3 point;  // of the curve, under the click
  };
  // One for each step that has picked a curve, or one for each selected curve. A step that is asked again has lost its
  // own.
  std::vector<Pick> picks;
  PickedCurve Picked(int index) const { return {*picks[index].object->GetTrace(), picks[index].point}; }

  static CommandInputStep CurveStep(const UserText &prompt) {
    return PickStep(PickMode::Single, kKindCurve, prompt, kInvalidCurve);
  }
  // For a command that works on the selection, if there is one: whether it has taken it. Their points are their starts.
  bool TakeSelection();
  // The curves that the user sees, to cut and lengthen others by.
  Traces Boundaries() const;

  // Works on `picks`, and replaces or adds. A failure has the last step asked again.
  virtual Status Edit() = 0;
  // Operations get the first piece in the curve's place; without pieces they lose it.
  Status Replace(MGraphic &curve, TraceList pieces);
  Status Replace(int index, TraceList pieces) { return Replace(*picks[index].object, std::move(pieces)); }
  void AddCurve(Owned<Trace> trace);

  // A marker where the first picked, or else selected, curve is nearest to the mouse.
  void ShowNearestPoint(Points given, TempDrawable &band) const;

  void OnInput(CommandInput input) override;
  void UndoLastInput() override;
  bool Execute() final;

 private:
  ObjectList PickedObjects() const;
  void Forget();

  std::size_t earlierPicks = 0;  // of the steps before the last one that picked
  ObjectList succeeded, gone;
  OwnedObjects successors, others;
};
