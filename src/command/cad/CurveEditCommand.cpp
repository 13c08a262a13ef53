#include "command/cad/CurveEditCommand.h"

#include "cfiles/trace/TraceDistance.h"
#include "cppfiles/view/CLumView.h"
#include "objects/HitTests.h"

void CurveEditCommand::OnInput(CommandInput input) {
  if (input == CommandInput::Picked && !GetPickedObjects().empty()) {
    MGraphic *object = GetPickedObjects().front();
    const auto hit = PickTrace(CLumView::Get().GetCamera(), lastPixel, *object->GetTrace());
    earlierPicks = picks.size();
    picks.push_back({object, hit.value_or(trace_FirstPosition(*object->GetTrace()))});
  }
  InteractiveCommand::OnInput(input);
}

bool CurveEditCommand::TakeSelection() {
  for (MGraphic *curve : part.database.GetCurves().GetSelected())
    picks.push_back({curve, trace_FirstPosition(*curve->GetTrace())});
  return !picks.empty();
}

void CurveEditCommand::ShowNearestPoint(Points given, TempDrawable &band) const {
  const ObjectList &selected = part.database.GetCurves().GetSelected();
  if (picks.empty() && selected.empty()) return;
  const MGraphic &curve = picks.empty() ? *selected.front() : *picks.front().object;
  band.Add({{trace_FindClosestPoint(given.back(), *curve.GetTrace()).point}});
}

void CurveEditCommand::UndoLastInput() {
  if (!picks.empty()) picks.pop_back();
  InteractiveCommand::UndoLastInput();
}

Traces CurveEditCommand::Boundaries() const {
  Traces traces;
  for (const MGraphic *curve : part.database.GetDisplayedCurves()) traces.push_back(curve->GetTrace());
  return traces;
}

Status CurveEditCommand::Replace(MGraphic &curve, TraceList pieces) {
  OwnedObjects objects = part.database.CreateCurves(std::move(pieces));
  if (objects.empty()) {
    gone.push_back(&curve);
    return Status::Ok;
  }
  succeeded.push_back(&curve);
  successors.push_back(std::move(objects.front()));
  std::move(objects.begin() + 1, objects.end(), std::back_inserter(others));
  return Status::Ok;
}

void CurveEditCommand::AddCurve(Owned<Trace> trace) { others.push_back(part.database.CreateCurve(std::move(trace))); }

ObjectList CurveEditCommand::PickedObjects() const {
  ObjectList objects;
  for (const Pick &each : picks) objects.push_back(each.object);
  return objects;
}

void CurveEditCommand::Forget() {
  succeeded.clear();
  gone.clear();
  successors.clear();
  others.clear();
  if (Step().pickMode != PickMode::None) picks.resize(earlierPicks);
}

bool CurveEditCommand::Execute() {
  const MOperationLinks &links = part.database.GetOperationLinks();
  const bool refused = links.ConfirmModifyList(PickedObjects()) == ModifyAnswer::Refused;
  Step().message = refused ? UserText{62582, "Cannot edit region(s) is use!"} : kInvalidCurve;
  if (refused || Edit() != Status::Ok) {
    Forget();
    return false;
  }
  // Two changes, as operations go on with the successors alone.
  removedObjects = std::exchange(succeeded, {});
  newObjects = std::exchange(successors, {});
  CommitChanges(Relink::Yes);
  removedObjects = std::exchange(gone, {});
  newObjects = std::exchange(others, {});
  return true;
}
