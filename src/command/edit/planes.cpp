// The CPlane menu: moving and turning the construction plane, and saving it as a coordinate system.
#include "cfiles/base/geometry/bs.h"
#include "classlib/recordtext.h"
#include "command/base/steps/InteractiveCommand.h"
#include "cppfiles/frame/handlers.h"
#include "cppfiles/view/CLumView.h"

namespace {

// These commands compute a new construction plane from points, numbers, a picked object or the
// view, and apply it through ChangePlane. That records the plane it replaces together with the
// current step, so a single step can be taken back while the command runs, and the whole command
// afterwards. The planes are built from unit axes at right angles, and input that gives no clear
// direction is refused before the plane changes. The last command stores the present plane under a
// name and leaves the plane itself alone.
const UserText kOriginPoint{62413, "Pick origin point or enter coordinates x, y and z"};

// Shorter than this, the cross product of two unit vectors gives no direction.
double LeastSine() { return bs_GetTolerance(Tolerance::Angle); }

// A command with several steps shows each change at once. What was changed before Escape stays, and can be undone.
class ConstructionPlaneCmd : public InteractiveCommand {
 public:
  bool UndoChanges() override {
    // The first record holds the plane from before the command, so one undo takes back all its
    // steps together.
    part.SetConstructionGrid(changes.front().before);
    return true;
  }
  bool RedoChanges() override {
    part.SetConstructionGrid(after);
    return true;
  }

 protected:
  bool HasChanges() const override { return !changes.empty(); }
  const CoordFrame &GetPlane() const { return part.GetConstructionPlane(); }
  void ChangePlane(const CoordFrame &plane) {
    // The old plane must be recorded before the grid is set, because GetPlane returns a reference
    // to the part's own plane.
    changes.push_back({GetCurrentStep(), GetPlane()});
    after = plane;
    part.SetConstructionGrid(plane);
  }

 private:
  struct Change {
    int step;
    CoordFrame before;
  };

  // Both ways of leaving early finish the command instead of dropping it, which keeps the changes
  // made so far in the history.
  void Cancel() override { Finish(); }
  void Terminate() override { Finish(); }

  void UndoLastInput() override {
    InteractiveCommand::UndoLastInput();
    // The base class steps back first; then the changes made in the step now current, or later,
    // are taken back, newest first. After turning about x in step 0 and y in step 1, going back
    // from step 2 to step 1 removes the y turn and keeps the x turn. Redo must restore what
    // remains, so the stored result follows.
    for (; !changes.empty() && changes.back().step >= GetCurrentStep(); changes.pop_back()) {
      after = changes.back().before;
      part.SetConstructionGrid(after);
    }
  }

  std::vector<Change> changes;
  CoordFrame after;
};

class CPlaneOriginCmd : public ConstructionPlaneCmd {
  void Begin() override { SetSteps({PointStep(kOriginPoint)}); }
  bool Execute() override {
    ChangePlane({points[0], GetPlane().axes});
    return true;
  }
};

// Moves the plane along its normal: by the number, or up to the height of the point that was clicked.
class CPlaneElevationCmd : public ConstructionPlaneCmd {
  void Begin() override {
    CommandInputStep step = PointStep({62411, "Enter CPlane elevation"}, kInvalidValue);
    // A typed number raises the plane as soon as it is taken, so Execute finds no point and has
    // only to confirm that something changed.
    step.values = NewValue([this](double typed) { return Raise(typed); });
    SetSteps({step});
  }
  bool Execute() override {
    if (points.empty()) return HasChanges();
    // The signed distance along the normal: a plane at height 2 facing up, with a point clicked at
    // height 5, gives 3. A point in the plane itself gives no movement and is refused.
    const double height = Dot(points[0] - GetPlane().origin, GetPlane().axes.z);
    return std::abs(height) > kPointTolerance && Raise(height);
  }
  bool Raise(double elevation) {
    ChangePlane({GetPlane().origin + GetPlane().axes.z * elevation, GetPlane().axes});
    return true;
  }
};

// Turns the plane about its own axes, one after the other. An empty line passes an axis over.
class CPlaneRotateCmd : public ConstructionPlaneCmd {
  void Begin() override {
    const StepValues angle = NewValue([this](double degrees) { return Rotate(degrees * kRadiansPerDegree); });
    SetSteps({ValuesStep({62406, "Enter angle to rotate about x axis"}, angle),
              ValuesStep({62408, "Enter angle to rotate about y axis"}, angle),
              ValuesStep({62407, "Enter angle to rotate about z axis"}, angle)});
  }
  bool Rotate(double angle) {
    // This copies the axes, so the three turns below start from the same plane. As the plane is
    // read anew in each step, the y turn uses the y axis that the x turn has left.
    const auto [x, y, z] = GetPlane().axes;
    const Vec3 axis = GetCurrentStep() == 0 ? x : GetCurrentStep() == 1 ? y : z;
    // The axis of the turn is passed through untouched, so it picks up no rounding error.
    const auto turned = [&](const Vec3 &v) { return v == axis ? v : bs_RotateVector(v, axis, angle); };
    ChangePlane({GetPlane().origin, {turned(x), turned(y), turned(z)}});
    return true;
  }
};

class CPlaneToViewCmd : public ConstructionPlaneCmd {
  void Begin() override {
    ChangePlane(CLumView::Get().GetCamera().GetFrame());
    Finish();
  }
};

// X runs from the first point to the second; the third lies on the side of Y.
class CPlaneThreePointsCmd : public ConstructionPlaneCmd {
  void Begin() override {
    SetSteps({PointStep(kOriginPoint), PointStep({62415, "Pick x axis point or enter coordinates x,y and z"}),
              PointStep({62414, "Pick y axis point or enter coordinates x,y and z"})});
  }
  void DrawFeedback(Points given, TempDrawable &band) override { band.AddPolygon(given); }
  bool Execute() override {
    const Vec3 x = UnitOrZero(points[1] - points[0]), aside = UnitOrZero(points[2] - points[0]);
    // Two points that coincide, or three on one line, leave the cross product too short, and the
    // zero vector reports that. For {0,0,0}, {2,0,0} and {1,3,0}, x is {1,0,0} and z becomes
    // {0,0,1}; y then follows as z cross x, {0,1,0}, at a right angle although the third point is
    // off that axis.
    const Vec3 z = UnitOrZero(Cross(x, aside), LeastSine());
    if (z == Vec3{}) return false;
    ChangePlane({points[0], {x, Cross(z, x), z}});
    return true;
  }
};

// The object's first triangle decides on the plane.
class CPlaneByObjectCmd : public ConstructionPlaneCmd {
  void Begin() override {
    SetSteps({PickStep(PickMode::Single, kKindSurface, {62412, "Pick planar object "}, {62351, "Invalid object"})});
  }
  bool Execute() override {
    const auto &triangles = GetPickedObjects().front()->GetMesh()->triangles;
    // Triangles that aren't live are passed over; a mesh without a live one defines no plane.
    const auto first = std::ranges::find_if(triangles, &MeshTriangle::IsLive);
    if (first == triangles.end()) return false;
    const Triangle corners = mesh_GetTriangleCorners(*first);
    Matrix3 axes;
    // A triangle without area has no usable normal, and then the pick is refused and the plane
    // stays.
    if (bs_FrameFromNormal(bs_TriangleNormal(corners[0], corners[1], corners[2]), axes) != Status::Ok) return false;
    ChangePlane({corners[0], axes});
    return true;
  }
};

// X follows a line as far as the plane allows; then the plane may be turned over.
class CPlaneXAxisCmd : public ConstructionPlaneCmd {
  void Begin() override {
    SetSteps(
        {PickStep(PickMode::Single, kKindLine, {62410, "Pick edge as reference X axis"}, {62393, "Invalid selection"}),
         ValuesStep({62409, "Enter 1 to flip CPlane"}, NewValue([this](double answer) {
                      if (answer > 0) Flip();
                      return true;
                    }))});
  }
  void OnInput(CommandInput input) override {
    // The turn is tried before the base class sees the pick, so a line that can't serve keeps the
    // command at this step.
    if (input == CommandInput::Picked && !GetPickedObjects().empty() && !TurnToLine()) return ShowStepError();
    ConstructionPlaneCmd::OnInput(input);
  }
  bool TurnToLine() {
    const Trace &line = *GetPickedObjects().front()->GetTrace();
    const Vec3 z = GetPlane().axes.z, along = UnitOrZero(trace_FirstPosition(line) - trace_LastPosition(line));
    // The part of the line along the normal drops out here. With z = {0,0,1} and a line along
    // {0.6,0,0.8}, y becomes {0,1,0} and x, as y cross z, {1,0,0}. A line parallel to the normal
    // leaves nothing and is refused.
    const Vec3 y = UnitOrZero(Cross(z, along), LeastSine());
    if (y != Vec3{}) ChangePlane({GetPlane().origin, {Cross(y, z), y, z}});
    return y != Vec3{};
  }
  void Flip() {
    const auto [x, y, z] = GetPlane().axes;
    // Negating two axes is a half turn about x, which keeps the system right-handed; negating z
    // alone would mirror it.
    ChangePlane({GetPlane().origin, {x, -y, -z}});
  }
};

class CsysFromCPlaneCmd : public InteractiveCommand {
  void Begin() override { SetSteps({TextStep({62416, "Enter name of csys"})}); }
  void OnInput(CommandInput input) override {
    // Input other than a typed line counts as an empty name, and so does a line of blanks.
    const QString name = input == CommandInput::Typed ? GetCommandLineInput().text.trimmed() : QString();
    if (name.isEmpty()) return ShowStepError();
    part.csysMan.AddCsys(
        {.name = ToRecordText(name), .color = part.settings.csColor, .frame = part.GetConstructionPlane()});
    part.SetModified();
    part.UpdateAllViews(HintRepaint);
    Advance();
  }
};

const Command kCommands[] = {
    Declare<CPlaneOriginCmd>({.id = 33168, .name = "CPlane Origin", .prompt = "Set CPlane Origin"}),
    Declare<CPlaneElevationCmd>({.id = 33169, .name = "CPlane Elevation", .prompt = "Set CPlane Elevation"}),
    Declare<CPlaneRotateCmd>({.id = 33170, .name = "CPlane Rotate", .prompt = "Rotate CPlane"}),
    Declare<CPlaneToViewCmd>({.id = 33171, .name = "CPlane to View", .prompt = "Set CPlane to View"}),
    Declare<CPlaneThreePointsCmd>({.id = 33172, .name = "CPlane by 3 Points", .prompt = "Set CPlane to 3 Points"}),
    Declare<CPlaneByObjectCmd>({.id = 33174, .name = "CPlane by Object", .prompt = "Align CPlane to planar object"}),
    Declare<CPlaneXAxisCmd>({.id = 33187, .name = "CPlane X-Axis", .prompt = "Specify CPlane X-Axis"}),
    Declare<CsysFromCPlaneCmd>({.id = 33173, .name = "CSYS from CPlane", .prompt = "Create CSYS from CPlane"})};

}  // namespace
