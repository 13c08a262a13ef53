// CadCommand: the curves that a drawing or an editing command works from. The user picks them in steps made by
// CurveStep, or has selected them before the command starts:
//
//   void Begin() override {
//     SetSteps({CurveStep({62375, "Pick curve to offset"}), ...});
//     TakeSelection(Selected::AllAtOnce);
//   }
//
// A step that is needed only after a pick, or only after a selection, says so in `isNeeded`. DrawingCommand.h adds
// curves to those that are there, CurveEditCommand.h replaces them, surfaces/SurfaceCommand.h makes surfaces.
#pragma once

#include "CmdTargets/part/PartModel.h"
#include "cfiles/cad/CADTrace.h"
#include "cfiles/trace/near/ClosestPointFinder.h"
#include "command/base/steps/InteractiveCommand.h"

inline constexpr UserText kInvalidCurve{62349, "Invalid curve"}, kCurveInUse{62582, "Cannot edit region(s) is use!"};

// How selected curves answer the steps that ask for one: all the first of them, or each another.
enum class Selected { AllAtOnce, OneAStep };

class CadCommand : public InteractiveCommand {
 protected:
  struct Pick {
    MGraphic *object = nullptr;
    Vec3 point;           // of the curve, under the click; the start of one that was selected before
    Vec3 place;           // of the curve, nearest to where a snap has taken the click
    FittedCurve element;  // the line or arc at the point
    int step = 0;         // that asked for it; when it asks again, the pick is gone
    bool clicked = true;  // not selected before
  };
  std::vector<Pick> picks;
  const Trace &CurveOf(int index) const { return *picks[index].object->GetTrace(); }
  PickedCurve Picked(int index) const { return {CurveOf(index), picks[index].point}; }
  ObjectList PickedObjects() const;

  static CommandInputStep CurveStep(const UserText &prompt) {
    return PickStep(PickMode::Single, kKindCurve, prompt, kInvalidCurve);
  }
  // The right button or an empty line ends it.
  static CommandInputStep CurvesStep(const UserText &prompt) {
    return PickStep(PickMode::Repeated, kKindCurve, prompt, kInvalidCurve);
  }
  // For a place on the first picked curve. Only one that was selected before needs it: a click has shown the place too.
  CommandInputStep PlaceStep(const UserText &prompt) const;
  Vec3 PickedPlace() const;
  // For the end of Begin. Without a selection it does nothing.
  void TakeSelection(Selected order);

  // On the first picked curve; fast enough for the mouse also on a very long one.
  TraceFoot FindClosestPoint(const Vec3 &point) const;
  // Marks the one that the mouse would give.
  void ShowClosestPoint(Points given, TempDrawable &band) const;

  // The construction plane.
  const CoordFrame &Plane() const { return part.GetConstructionPlane(); }

  // The largest gap that joins two curves.
  double Gap() const { return part.settings.hookupTol[part.GetUnitMode()]; }

  // Asks when operations use some of the objects. After No the step is to be asked again, and says why.
  bool MayChange(const ObjectList &objects);

  void OnInput(CommandInput input) override;
  void ForgetPicks() override;

 private:
  void AddClicked(MGraphic &object);

  mutable std::optional<ClosestPointFinder> finder;  // of the first picked curve, once it was needed
};

// The same command, which first shows curves that the user has hidden.
CommandDeclaration ShowingCurves(CommandDeclaration declaration);

template <class Cmd>
Command DeclareShowing(CommandDeclaration declaration) {
  return Command(ShowingCurves(DeclareInteractive(std::move(declaration), [] { return std::make_unique<Cmd>(); })));
}
