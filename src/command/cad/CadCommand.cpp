#include "command/cad/CadCommand.h"

#include "cppfiles/view/CLumView.h"
#include "objects/HitTests.h"

ObjectList CadCommand::PickedObjects() const {
  ObjectList objects;
  for (const Pick &each : picks) objects.push_back(each.object);
  return objects;
}

void CadCommand::OnInput(CommandInput input) {
  if (input == CommandInput::Picked) {
    for (MGraphic *object : GetPickedObjects()) {
      const auto hit = PickTrace(CLumView::Get().GetCamera(), lastPixel, *object->GetTrace());
      picks.push_back({object, hit.value_or(trace_FirstPosition(*object->GetTrace())), GetCurrentStep()});
    }
  }
  InteractiveCommand::OnInput(input);
}

void CadCommand::TakeSelection(Selected order) {
  const ObjectList selected = part.database.GetCurves().GetSelected();
  for (MGraphic *curve : selected) {
    const int step = GetCurrentStep();
    picks.push_back({curve, trace_FirstPosition(*curve->GetTrace()), step, false});
    if (order == Selected::AllAtOnce && curve != selected.back()) continue;
    Advance();
    const bool asksForAnother = !IsFinished() && GetCurrentStep() > step && Step().pickMode != PickMode::None;
    if (!asksForAnother) return;
  }
}

TraceFoot CadCommand::FindClosestPoint(const Vec3 &point) const {
  if (!finder) finder.emplace(CurveOf(0));
  return finder->Find(point);
}

bool CadCommand::MayChange(const ObjectList &objects) {
  if (part.database.GetOperationLinks().ConfirmModifyList(objects) != ModifyAnswer::Refused) return true;
  reason = {62582, "Cannot edit region(s) is use!"};
  return false;
}

void CadCommand::ForgetPicks() {
  if (std::erase_if(picks, [this](const Pick &each) { return each.step >= GetCurrentStep(); }) > 0) finder.reset();
  InteractiveCommand::ForgetPicks();
}
