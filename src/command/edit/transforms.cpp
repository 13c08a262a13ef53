// Moving, turning, scaling and mirroring the selection, or copies of it. A sheet asks for the numbers; by the user's
// preference the command line and the view do.
#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/host/remarks.h"
#include "cfiles/trace/TraceStroke.h"
#include "command/base/steps/SelectionCommand.h"
#include "cppfiles/frame/handlers.h"
#include "dialogs/setup/transform/TransformPages.h"

namespace {

// The commands here turn input into a Movement and apply it to the selection. Either a sheet
// supplies the movement and a number of copies, or the steps collect points, numbers and text from
// which GetMovement builds it. Both ways meet in TransformCmd::Apply, which makes copies, moves
// the objects themselves, or converts the whole part when a scaling amounts to a change of units.
// Arcs that a scaling would distort are replaced by polylines on the way.
const UserText kInvalidVector{62403, "Invalid vector"};

// Whether the plane of the arc is scaled alike in all directions.
bool StaysCircular(const TraceElement &arc, const ScaleBy &scaling) {
  const auto [fx, fy, fz] = scaling.factors;
  const auto scaled = [&](const Vec3 &v) { return Vec3{v.x * fx, v.y * fy, v.z * fz}; };
  // Two perpendicular unit vectors in the arc's plane are scaled; the arc stays circular only if
  // they remain perpendicular and equally long.
  const Matrix3 axes = trace_FitElement(arc).frame.axes;
  const Vec3 u = scaled(axes.x), v = scaled(axes.y);
  // The slack grows with the squared length, so the test doesn't depend on how large the factors
  // are.
  const double slack = kPointTolerance * Dot(u, u);
  // Factors {2,2,1} on an arc in XY give squared lengths 4 and 4 and pass; {2,1,1} gives 4 and 1
  // and fails. The dot product is needed too: with axes at 45 degrees, {2,1,1} leaves the lengths
  // equal but the dot product at -1.5.
  return std::abs(Dot(u, v)) <= slack && std::abs(Dot(u, u) - Dot(v, v)) <= slack;
}

bool HasStretchedArc(const MGraphic &object, const ScaleBy &scaling) {
  // Only objects with a trace can hold arcs, so others scale directly.
  if (!object.GetTrace()) return false;
  for (const TraceElement &element : trace_Elements(*object.GetTrace())) {
    if (element.IsCurved() && !StaysCircular(element, scaling)) return true;
  }
  return false;
}

// Base of the transform commands. A derived class offers a sheet, steps or both, and defines the
// movement its steps add up to; applying it and replacing distorted arcs happen here.
class TransformCmd : public SelectionCommand {
 protected:
  struct Sheet {
    TransformPage page;
    int helpId;
  };
  virtual std::optional<Sheet> GetSheet() const { return std::nullopt; }
  // Once all steps have their input. None when that defines no movement, and the last step is asked again.
  virtual std::optional<Movement> GetMovement() const = 0;

  // Empty unless a line was typed. False has the step asked again.
  virtual bool TakeText(const QString &) { return false; }

  void OnInput(CommandInput input) override {
    if (Step().inputMode != InputMode::Text) return SelectionCommand::OnInput(input);
    // TakeText gets upper case without outer blanks, so the derived classes compare with capitals
    // only.
    if (TakeText(input == CommandInput::Typed ? GetCommandLineInput().text.trimmed().toUpper() : "")) return Advance();
    ShowStepError();
  }

 private:
  void Begin() override {
    const std::optional<Sheet> wanted = GetSheet();
    // A command without a sheet uses the steps whatever the preference says.
    if (!wanted || !part.settings.dialogTransformCommands) return SelectionCommand::Begin();
    const TransformOwner owner{.apply = [this](const Movement &by, int copies) { Apply(by, copies); },
                               .cancel = [this] { End(); }};
    sheet = &OpenTransformSheet(Command::Find(commandId)->Prompt(), wanted->helpId, {wanted->page}, owner);
  }

  bool Execute() override {
    const std::optional<Movement> by = GetMovement();
    // The steps have no question about copies, so this way moves the objects themselves.
    if (by) Apply(*by, 0);
    return by.has_value();
  }

  // With no copies the objects themselves move; else copy k is moved k times.
  void Apply(const Movement &by, int copies) {
    const ObjectList selected = part.database.GetObjects(kSelectedObjects);
    if (selected.empty()) ShowMessage(NumberedText(62393, "Invalid selection"));
    // This must be decided before anything is copied or moved: conversion takes in the whole part,
    // not just the selection, and replaces the scaling.
    if (!selected.empty() && ChangesUnits(by) && Doc().MayChangeUnits()) return ConvertPart();
    for (int copy = 1; copy <= copies; ++copy) {
      // Each copy starts from the originals and not from the copy before. Moving by 10 with three
      // copies puts them at 10, 20 and 30.
      std::ranges::move(objects_CopyTransformed(selected, by, copy), std::back_inserter(newObjects));
    }
    if (copies > 0) return Finish();
    modifiedObjects = selected;
    movement = by;
    // The list of modified objects must be filled by now, since the replacement takes the
    // stretched curves out of it.
    if (const auto *scaling = std::get_if<ScaleBy>(&by)) ReplaceStretchedArcs(*scaling);
    // The polylines take over the selection of the curves they replace, but only if nothing was
    // picked within this command. The pointers are gathered before Finish deals with the lists.
    const ObjectList successors = GetPickedObjects().empty() ? objects_Borrow(newObjects) : ObjectList{};
    Finish(Relink::Yes);
    Interaction::Get().selectionMan.Select(successors, SelectionChange::Toggle);
  }

  // Whether it takes numbers from the part's unit to that of new parts.
  bool ChangesUnits(const Movement &by) const {
    // For an inch part when new parts are metric this is 25.4, and only a scaling by that figure
    // in all three directions counts. With equal units the factor is 1 and scaling stays scaling.
    const double factor = kMillimetresPer[part.GetUnitMode()] / kMillimetresPer[part.settings.modelUnits];
    const auto *scaling = std::get_if<ScaleBy>(&by);
    return scaling && factor != 1 && bs_PointsEqualTol(scaling->factors, {factor, factor, factor}, kZeroTolerance);
  }

  // No sheet and no history outlives that. The machine is the shop's, and keeps its numbers.
  void ConvertPart() {
    End();
    // Has to exist before the conversion starts, so that the remarks made on the way are gathered
    // and shown together at the end.
    const RemarkCollector heard;
    part.ConvertTo(part.settings.modelUnits);
    Doc().fileMan.RemarkUnitsOfTools();
    remarks_Show(heard.remarks);
  }

  // No arc can become an ellipse, so its curve makes way for a polyline.
  void ReplaceStretchedArcs(const ScaleBy &scaling) {
    // Keeps the order within both groups, puts the unstretched objects first and returns the range
    // of the others.
    const auto stretched = std::ranges::stable_partition(
        modifiedObjects, [&](const MGraphic *object) { return !HasStretchedArc(*object, scaling); });
    // Copied out before the erase below, which invalidates the range.
    removedObjects.assign(stretched.begin(), stretched.end());
    modifiedObjects.erase(stretched.begin(), stretched.end());
    for (const MGraphic *object : removedObjects) newObjects.push_back(Stretched(*object, scaling));
  }

  Owned<MGraphic> Stretched(const MGraphic &object, const ScaleBy &scaling) const {
    const auto [x, y, z] = scaling.factors;
    // The deviation grows with the scaling, so it is made smaller beforehand. With a tolerance of
    // 0.01 and a largest factor of 4, stroking at 0.0025 leaves at most 0.01 afterwards.
    const double tolerance = part.GetPartTolerance() / std::max({x, y, z});
    // Stroking comes before scaling, while the arcs are still circular; the straight pieces can
    // then be scaled by any factors.
    Owned<MGraphic> polyline = part.database.CreateCurve(trace_StrokeArcs(tolerance, *object.GetTrace()));
    static_cast<GraphicAttributes &>(*polyline) = object;
    polyline->name = object.name;
    polyline->Transform(scaling);
    return polyline;
  }
};

class TranslateObjectsCmd : public TransformCmd {
  std::optional<Sheet> GetSheet() const override { return {{TransformPage::Move, 151}}; }

  std::vector<CommandInputStep> FurtherSteps() override {
    return {PointStep({62394, "Pick from point or enter coordinates x,y and z"}),
            PointStep({62395, "Pick to point or enter coordinates x,y and z"}),
            TextStep({62576, "Enter principal direction to move along [ X, Y or Z]"}, kInvalidVector)};
  }

  void DrawFeedback(Points given, TempDrawable &band) override {
    if (given.size() == 2) band.Add(given);
  }

  // Without a letter it moves the whole way.
  bool TakeText(const QString &text) override {
    direction = {1, 1, 1};
    if (text.isEmpty()) return true;
    // Only the first letter counts. "Y" gives {0,1,0}, which later cancels the X and Z parts of
    // the way; another letter gives zero and is refused.
    direction = {double(text[0] == 'X'), double(text[0] == 'Y'), double(text[0] == 'Z')};
    return direction != Vec3{};
  }

  std::optional<Movement> GetMovement() const override {
    const Vec3 way = points[1] - points[0];
    return MoveBy{{way.x * direction.x, way.y * direction.y, way.z * direction.z}};
  }

  Vec3 direction;
};

class RotateObjectsCmd : public TransformCmd {
  std::optional<Sheet> GetSheet() const override { return {{TransformPage::Rotate, 1188}}; }

  std::vector<CommandInputStep> FurtherSteps() override {
    return {PointStep({62584, "Pick rotation center point"}),
            PointStep({62399, "Pick start point of rotation axis vector"}, kInvalidVector),
            PointStep({62577, "Pick end point of the rotation axis vector"}, kInvalidVector),
            ValuesStep({62400, "Enter the angle of rotation"}, NewValue([this](double typed) {
                         degrees = typed;
                         return true;
                       }))};
  }

  void OnInput(CommandInput input) override {
    // Axis points that coincide are caught here, before an angle is taken for an axis without
    // direction.
    if (points.size() == 3 && GetAxis() == Vec3{}) return ShowStepError();
    TransformCmd::OnInput(input);
  }

  Vec3 GetAxis() const { return UnitOrZero(points[2] - points[1], kZeroTolerance); }
  std::optional<Movement> GetMovement() const override {
    // Without an angle there is no movement, and the last step is asked again.
    if (!degrees) return std::nullopt;
    return RotateAbout{points[0], GetAxis(), *degrees * kRadiansPerDegree};
  }

  std::optional<double> degrees;
};

// About the first point, from the second towards the third.
class Rotate3PointsCmd : public TransformCmd {
  std::vector<CommandInputStep> FurtherSteps() override {
    return {PointStep({62345, "Pick first point or enter coordinates x,y and z"}),
            PointStep({62346, "Pick second point or enter coordinates x, y and z"}),
            PointStep({62347, "Pick third point or enter coordinates x,y and z"})};
  }

  void DrawFeedback(Points given, TempDrawable &band) override { band.AddPolygon(given); }

  std::optional<Movement> GetMovement() const override {
    const Vec3 from = points[1] - points[0], to = points[2] - points[0], across = Cross(from, to);
    // A relative limit, so the distance of the points doesn't matter. Directions that are opposite
    // are refused as well: a half turn has no definite axis here.
    if (Length(across) <= bs_GetTolerance(Tolerance::Angle) * Length(from) * Length(to)) return std::nullopt;
    // The angle is never negative, as the axis carries the sense of the turn. From {1,0,0} to
    // {0,2,0} the axis is {0,0,1} and the angle 90 degrees; the unequal lengths play no part.
    return RotateAbout{points[0], UnitOrZero(across), std::atan2(Length(across), Dot(from, to))};
  }
};

class ScaleObjectsCmd : public TransformCmd {
  std::optional<Sheet> GetSheet() const override { return {{TransformPage::Scale, 1189}}; }

  std::vector<CommandInputStep> FurtherSteps() override {
    // Each step writes straight into its own member, so a factor already entered survives when a
    // later one is refused.
    return {FactorStep({62396, "Enter X scale factor"}, factors.x),
            FactorStep({62397, "Enter Y scale factor"}, factors.y),
            FactorStep({62398, "Enter Z scale factor"}, factors.z)};
  }

  static CommandInputStep FactorStep(const UserText &prompt, double &factor) {
    return ValuesStep(prompt, NewValue([&factor](double typed) {
                        // Zero would flatten the objects and a negative factor would mirror them,
                        // so both are refused and the old factor stays.
                        if (typed > kZeroTolerance) factor = typed;
                        return typed > kZeroTolerance;
                      }));
  }

  std::optional<Movement> GetMovement() const override { return ScaleBy{factors}; }

  Vec3 factors{1, 1, 1};
};

class MirrorObjectsCmd : public TransformCmd {
  std::optional<Sheet> GetSheet() const override { return {{TransformPage::Mirror, 1278}}; }

  std::vector<CommandInputStep> FurtherSteps() override {
    return {PointStep({62402, "Pick mirror point or enter the coordinates x, y and z"}),
            TextStep({62581, "Enter Mirror Plane (XY, YZ or ZX)"})};
  }

  bool TakeText(const QString &text) override {
    static const std::map<QString, MirrorPlane> kPlanes{{"XY", MirrorPlane::XY}, {"YX", MirrorPlane::XY},
                                                        {"ZX", MirrorPlane::XZ}, {"XZ", MirrorPlane::XZ},
                                                        {"YZ", MirrorPlane::YZ}, {"ZY", MirrorPlane::YZ}};
    // Either order of the letters works, and text after the first two is ignored, so "XY PLANE" is
    // accepted.
    const auto named = kPlanes.find(text.left(2));
    if (named == kPlanes.end()) return false;
    plane = named->second;
    return true;
  }

  std::optional<Movement> GetMovement() const override { return MirrorAt{plane, points[0]}; }

  MirrorPlane plane{};
};

CommandDeclaration Entry(int id, const char *name, const char *prompt) {
  // Asks for objects in the part, not for a selection, since the objects can still be picked once
  // the command runs.
  return {.id = id, .name = name, .prompt = prompt, .enabled = [] { return Doc().GetObjectCount() > 0; }};
}

const Command kCommands[] = {Declare<TranslateObjectsCmd>(Entry(33081, "Translate", "Translate Selection")),
                             Declare<RotateObjectsCmd>(Entry(33078, "Rotate", "Rotate Selection")),
                             Declare<Rotate3PointsCmd>(Entry(33260, "3Pt Rotate", "Rotate Selection by 3 Points")),
                             Declare<ScaleObjectsCmd>(Entry(33079, "Scale", "Scale Selection")),
                             Declare<MirrorObjectsCmd>(Entry(33080, "Mirror", "Mirror Selection"))};

}  // namespace
