// The commands that move the camera. All of them work during a computation.
#include "cppfiles/frame/CMainFrame.h"
#include "cppfiles/frame/handlers.h"
#include "cppfiles/view/CLumView.h"
#include "cppfiles/view/input/ViewInput.h"

namespace {

// Looked up at each call, because the commands below are static objects and are built before the
// view. Their actions must not keep a reference to it.
CLumView &View() { return CLumView::Get(); }
ViewInput &Input() { return View().GetInput(); }

// The other makers go through this one, so whileBusy is set for each command of the table.
CommandDeclaration Move(int id, const char *name, const char *prompt, Action run) {
  return {.id = id, .name = name, .prompt = prompt, .whileBusy = true, .run = std::move(run)};
}

// ApplyStandardView also ends a view mode and fits the model, so a standard view does not keep the
// zoom.
CommandDeclaration Standard(int id, const char *name, const char *prompt, StandardView kind) {
  return Move(id, name, prompt, [kind] { View().ApplyStandardView(kind); });
}

bool TurnsBySteps(ViewMode mode) { return mode == ViewMode::Clockwise || mode == ViewMode::CounterClockwise; }

// The mode's number serves as the command id, so the ViewMode values must agree with the ids in
// the menus.
CommandDeclaration Mode(ViewMode mode, const char *name, const char *prompt) {
  CommandDeclaration command = Move(static_cast<int>(mode), name, prompt, [mode] {
    // Only a stepping mode is switched off by choosing it again: Clockwise during Clockwise gives
    // None, while Pan during Pan sets Pan once more.
    const bool ends = TurnsBySteps(mode) && Input().GetMode() == mode;
    Input().SetMode(ends ? ViewMode::None : mode);
    // The prompt is fetched by id when the action runs, as the finished Command does not exist yet
    // while this lambda is made. Ending a mode shows no prompt.
    if (!ends) CMainFrame::Get().commandLine.Interrupt(Command::Find(static_cast<int>(mode))->Prompt());
  });
  // Menus can ask for the check mark before there is a view, so Exists has to come first; Get
  // would dereference null.
  command.checked = [mode] { return CLumView::Exists() && Input().GetMode() == mode; };
  return command;
}

// The lambdas capture a copy of the axis, so the reference need not outlive the call.
CommandDeclaration StepAxis(int id, const char *name, const Vec3 &axis) {
  CommandDeclaration command = Move(id, name, "Choose the axis about which each click turns the model", [axis] {
    Input().stepAxis = axis;
    // A stepping mode goes on, so the axis can be changed between two clicks; another mode is
    // ended.
    if (!TurnsBySteps(Input().GetMode())) View().CancelViewCommand();
  });
  command.checked = [axis] { return CLumView::Exists() && Input().stepAxis == axis; };
  return command;
}

// A factor above 1 enlarges. The table uses 2 and 0.5, so Zoom In and Zoom Out undo each other.
void ZoomBy(double factor) {
  View().CancelViewCommand();
  // Going through MoveCamera counts as motion, so a slow scene appears roughly first and finely
  // after the pause.
  View().MoveCamera([factor](CViewport &camera) { camera.Zoom(factor); });
}

void OnRepaint() {
  View().CancelViewCommand();
  // Renders the scene again even if nothing has marked it stale, and before the command returns.
  View().PaintNow();
}

void OnViewToCPlane() {
  // Uses the plane and grid of the moment; the view does not follow the plane when that changes
  // later.
  View().SetViewFromLookAt(csys_GetView(Doc().GetConstructionPlane(), Doc().GetConstructionGrid()));
}

// Menus refer to these by id, so the order here has no effect on them. Names and prompts are
// separate from the menu labels.
const Command kCommands[] = {
    Command(Move(32774, "Zoom In", "Show the model twice as large", [] { ZoomBy(2); })),
    Command(Move(32775, "Zoom Out", "Show the model half as large", [] { ZoomBy(0.5); })),
    Command(Move(32778, "Fit", "Fit part, stock and toolpath into the window", [] { View().Fit(); })),
    Command(Move(32779, "Repaint", "Redraw the view", OnRepaint)),
    Command(Move(33256, "View to CPlane", "Look straight at the construction plane", OnViewToCPlane)),
    Command(Standard(32786, "Top View", "Look from above", StandardView::Top)),
    Command(Standard(32787, "Front View", "Look from the front", StandardView::Front)),
    Command(Standard(32846, "Right View", "Look from the right", StandardView::Right)),
    Command(Standard(32788, "Left View", "Look from the left", StandardView::Left)),
    Command(Standard(32789, "Iso View", "Look from the front, the right and above", StandardView::Iso)),
    Command(Mode(ViewMode::ZoomBox, "Zoom Box", "Click two corners of the area that will fill the window")),
    Command(Mode(ViewMode::Center, "Center", "Click the point that will be in the middle")),
    Command(Mode(ViewMode::Pan, "Pan Dynamics", "Drag to move the model")),
    Command(Mode(ViewMode::Zoom, "Zoom Dynamics", "Drag up to zoom in, down to zoom out")),
    Command(Mode(ViewMode::Trackball, "Trackball", "Drag to turn the model")),
    Command(Mode(ViewMode::RotateAboutZ, "Dynamic Rotate About Z", "Drag to turn the model about the Z axis")),
    Command(Mode(ViewMode::Clockwise, "Rotate Clockwise", "Each click turns the model by 10 degrees")),
    Command(Mode(ViewMode::CounterClockwise, "Rotate Counter Clockwise", "Each click turns the model by 10 degrees")),
    Command(StepAxis(32781, "Rotate about X axis", kAxisX)),
    Command(StepAxis(32782, "Rotate about Y axis", kAxisY)),
    Command(StepAxis(32783, "Rotate about Z axis", kAxisZ))};

}  // namespace
