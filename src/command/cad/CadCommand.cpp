/*
 * Collects the curves that a command works from, clicked or selected beforehand, as picks that
 * remember the step that asked for them. Derived commands read the picks when they execute; when a
 * step is asked again, its picks and those of later steps are dropped. Closest points on the first
 * picked curve come from a finder that is built on first use.
 */
#include "command/cad/CadCommand.h"

#include "cfiles/cad/CADGeomCnstr.h"
#include "cppfiles/frame/handlers.h"
#include "cppfiles/view/CLumView.h"
#include "objects/HitTests.h"

ObjectList CadCommand::PickedObjects() const {
  ObjectList objects;
  for (const Pick &each : picks) objects.push_back(each.object);
  return objects;
}

void CadCommand::AddClicked(MGraphic &object) {
  const CViewport &camera = CLumView::Get().GetCamera();
  const Trace &curve = *object.GetTrace();
  const Vec3 point = PickTrace(camera, lastPixel, curve).value_or(trace_FirstPosition(curve));
  // A curve may lie far behind the point that the click has given.
  const Vec3 click = GetCursor().value_or(point), nearest = trace_FindClosestPoint(click, curve).point;
  // The nearest point counts only if it looks close to the click in the view; otherwise the point
  // under the mouse is taken.
  const bool isThere = PixelDistanceToSegment3D(camera, nearest, nearest, click).pixels < kHitPixels;
  const Vec3 place = isThere ? nearest : point;
  picks.push_back({&object, point, place, CADGeomCnstr_NearestElement(curve, point), GetCurrentStep()});
}

void CadCommand::OnInput(CommandInput input) {
  if (input == CommandInput::Picked) {
    // The picks must be there before the base class advances, since that may already execute the
    // command.
    for (MGraphic *object : GetPickedObjects()) AddClicked(*object);
  }
  InteractiveCommand::OnInput(input);
}

void CadCommand::TakeSelection(Selected order) {
  const ObjectList selected = part.database.GetCurves().GetSelected();
  for (MGraphic *curve : selected) {
    const int step = GetCurrentStep();
    const Vec3 &start = trace_FirstPosition(*curve->GetTrace());
    picks.push_back({curve, start, start, CADGeomCnstr_NearestElement(*curve->GetTrace(), start), step, false});
    if (order == Selected::AllAtOnce && curve != selected.back()) continue;
    Advance();
    // Advance may have finished the command, or stayed at the step because Execute failed. With
    // OneAStep, three selected curves and two picking steps, the third curve is ignored.
    const bool asksForAnother = !IsFinished() && GetCurrentStep() > step && Step().pickMode != PickMode::None;
    if (!asksForAnother) return;
  }
}

CommandInputStep CadCommand::PlaceStep(const UserText &prompt) const {
  CommandInputStep step = PointStep(prompt);
  // Evaluated only after a curve step, as it needs a first pick.
  step.isNeeded = [this] { return !picks.front().clicked; };
  return step;
}

Vec3 CadCommand::PickedPlace() const {
  // For a curve selected beforehand, the first point of the command must be the one from
  // PlaceStep.
  return picks.front().clicked ? picks.front().place : FindClosestPoint(points.front()).point;
}

void CadCommand::ShowClosestPoint(Points given, TempDrawable &band) const {
  if (!picks.empty()) band.Add({{FindClosestPoint(given.back()).point}});
}

TraceFoot CadCommand::FindClosestPoint(const Vec3 &point) const {
  if (!finder) finder.emplace(CurveOf(0));
  return finder->Find(point);
}

bool CadCommand::MayChange(const ObjectList &objects) {
  if (part.database.GetOperationLinks().ConfirmModifyList(objects) != ModifyAnswer::Refused) return true;
  reason = kCurveInUse;
  return false;
}

void CadCommand::ForgetPicks() {
  // The finder belongs to the first curve, which may be among the dropped ones; it is rebuilt when
  // needed.
  if (std::erase_if(picks, [this](const Pick &each) { return each.step >= GetCurrentStep(); }) > 0) finder.reset();
  InteractiveCommand::ForgetPicks();
}

CommandDeclaration ShowingCurves(CommandDeclaration declaration) {
  // Wraps the existing `run`, so the declaration must already have one, as in DeclareShowing.
  declaration.run = [run = std::move(declaration.run)] {
    if (std::exchange(Doc().settings.hideRegions, false)) Doc().UpdateAllViews(HintRepaint);
    run();
  };
  return declaration;
}
