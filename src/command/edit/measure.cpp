// The Measure menu. A result is one line in the command line's field, where it stays to be read and copied.
#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/text/text.h"
#include "cfiles/curves/cvArcStroke.h"
#include "command/base/steps/InteractiveCommand.h"
#include "cppfiles/frame/CMainFrame.h"
#include "cppfiles/frame/handlers.h"
#include "cppfiles/view/CLumView.h"

namespace {

// Each entry measures something on the part and writes the result as text into the command line's
// field. The commands with steps collect points or a curve and then format the figures; the box
// and centre entries compute theirs at once from the part's bounding box. Lengths, points and
// angles go through the same formatting, so they have six decimals throughout. None of the
// commands here changes the geometry.
const UserText kFirstPoint{62345, "Pick first point or enter coordinates x,y and z"};
const UserText kSecondPoint{62346, "Pick second point or enter coordinates x, y and z"};
const UserText kThirdPoint{62347, "Pick third point or enter coordinates x,y and z"};
const UserText kCenter{62602, "Center"};

std::string Figure(double value) {
  const std::string text = text_Fixed(value, 6);
  // A tiny negative value such as -0.0000001 rounds to "-0.000000"; dropping the first character
  // leaves a plain zero.
  return text == "-0.000000" ? text.substr(1) : text;
}
std::string Figures(const Vec3 &v) { return '{' + Figure(v.x) + ',' + Figure(v.y) + ',' + Figure(v.z) + '}'; }
std::string Named(const UserText &name, const std::string &value) { return appsup_Text(name) + ": " + value; }

std::string WithUnit(double length) {
  return Figure(length) + ' ' + appsup_Text(Doc().IsMetric() ? UserText{62604, "mm"} : UserText{62603, "in"});
}

void Show(const std::string &result) { CMainFrame::Get().commandLine.SetInputText(QString::fromStdString(result)); }

void ShowCircle(const CentreAndRadius &circle) {
  // The circle carries a radius but the label says diameter, hence the doubling.
  Show(Named({62601, "Arc Diameter"}, WithUnit(2 * circle.radius)) + ", " + Named(kCenter, Figures(circle.centre)));
}

class MeasureCommand : public InteractiveCommand {
  bool IsMeasurement() const override { return true; }
};

class VertexMeasureCommand : public MeasureCommand {
  void Begin() override { SetSteps({PointStep({62423, "Pick vertex point"})}); }
  bool Execute() override {
    Show(Named({62598, "Vertex"}, Figures(points[0])));
    return true;
  }
};

class DistanceMeasureCommand : public MeasureCommand {
  void Begin() override { SetSteps({PointStep(kFirstPoint), PointStep(kSecondPoint)}); }
  void DrawFeedback(Points given, TempDrawable &band) override { band.Add(given); }
  bool Execute() override {
    // From {0,0,0} to {3,0,-4} this shows D 5 and Dz 4, as the height difference loses its sign.
    const Vec3 way = points[1] - points[0];
    Show(Named({62599, "D"}, WithUnit(Length(way))) + ", " + Named({62600, "Dz"}, WithUnit(std::abs(way.z))) + "; " +
         Figures(points[0]) + " - " + Figures(points[1]) + ' ');
    return true;
  }
};

class ThreePointMeasureCommand : public MeasureCommand {
  void Begin() override {
    SetSteps({PointStep(kFirstPoint, {}), PointStep(kSecondPoint, {}), PointStep(kThirdPoint, {})});
  }
};

class ThreePointRadiusMeasureCommand : public ThreePointMeasureCommand {
  void DrawFeedback(Points p, TempDrawable &band) override {
    ElemArray<Vec3> arc;
    // The arc is drawn only once three points are there and can be stroked; otherwise the line
    // between the first two stands in. Taking first(2) needs at least two points.
    const bool round =
        p.size() == 3 && cvArc_StrokeThrough3Points(part.GetPartTolerance(), p[0], p[1], p[2], arc) == Status::Ok;
    band.Add(round ? Points(arc.data(), arc.size()) : p.first(2));
  }
  bool Execute() override {
    const FittedCurve circle(ArcSpan::Circle, points[0], points[1], points[2]);
    // Points on one line have no circle. The message replaces a result, and the false returned
    // below tells the base class that the step isn't done.
    if (circle.straight)
      Show(appsup_Text({62426, "Collinear points found"}));
    else
      ShowCircle({circle.Centre(), circle.arc.radius});
    return !circle.straight;
  }
};

// Measures the angle at the first point, between the directions to the other two.
class AngleMeasureCommand : public ThreePointMeasureCommand {
  void DrawFeedback(Points given, TempDrawable &band) override {
    // Draws one leg from the first point to each further one; with a single point given, the loop
    // has nothing to do.
    for (const Vec3 &end : given.subspan(1)) band.Add({{given[0], end}});
  }
  bool Execute() override {
    const Vec3 u = points[1] - points[0], v = points[2] - points[0];
    // The cross product's length is both lengths times the sine of the angle, so the limit is
    // relative and doesn't depend on the part's size. Directions that are parallel or opposite are
    // refused, and so is a leg of zero length, where both sides are 0.
    if (Length(Cross(u, v)) <= kZeroTolerance * Length(u) * Length(v)) return false;
    // Using atan2 gives 0 to 180 degrees without the rounding trouble of an arc cosine near its
    // ends. For u = {1,0,0} and v = {-1,1,0} the cross product has length 1 and the dot product is
    // -1, which gives 135.
    Show(Named({62605, "Angle"}, Figure(std::atan2(Length(Cross(u, v)), Dot(u, v)) / kRadiansPerDegree) + " deg"));
    return true;
  }
};

// Measures the first selected curve, or one that is clicked; the selection stays.
class ArcRadiusMeasureCommand : public MeasureCommand {
  void Begin() override {
    SetSteps({{{62585, "Pick Arc/Closed Curve to measure"}, {62349, "Invalid curve"}, InputMode::Pick, false}});
    // The step is set first because Measure ends in ShowStepError or Advance, and both need a
    // current step. If the selected curve can't be measured, the user can still click another.
    if (const ObjectList &selected = part.database.GetCurves().GetSelected(); !selected.empty()) Measure(selected);
  }
  void OnInput(CommandInput input) override {
    if (input != CommandInput::Click) return ShowStepError();
    Measure(PickByRay(CLumView::Get().GetCamera(), lastPixel, part.database.GetObjects(kAllCurves)));
  }
  void Measure(const ObjectList &curves) {
    // An empty pick, a curve without a circle and a radius of zero or less end in the same step
    // error.
    const auto circle = curves.empty() ? std::nullopt : curves.front()->AsCurve()->GetRadiusOrCentreDistance();
    if (!circle || circle->radius <= 0) return ShowStepError();
    ShowCircle(*circle);
    Advance();
  }
};

void OnPartBoundingBox() {
  const BoundingBox box = Doc().GetGeometryBoundingBox();
  Show(Named({62606, "Box"}, Figures(box.min)) + ", " + Figures(box.max) + "; " +
       Named({62607, "Lengths"}, Figures(bbox_Size(box))));
}

void OnPartCenter() { Show(Named(kCenter, Figures(bbox_Centre(Doc().GetGeometryBoundingBox())))); }

// Without a run action the entry is meant for Declare, which ties it to a command class. The
// enabled test keeps the box functions from running on a part without objects.
CommandDeclaration Entry(int id, const char *name, const char *prompt, Action run = {}) {
  return {.id = id, .name = name, .prompt = prompt, .enabled = [] { return Doc().GetObjectCount() > 0; }, .run = run};
}

const Command kCommands[] = {
    Declare<VertexMeasureCommand>(Entry(32907, "Vertex Coordinates", "Show the coordinates of a point")),
    Declare<DistanceMeasureCommand>(Entry(32908, "2 Vertex Distance", "Measure the distance between two points")),
    Declare<ThreePointRadiusMeasureCommand>(Entry(32910, "3 Vertex Radius", "Measure the circle through three points")),
    Declare<ArcRadiusMeasureCommand>(Entry(33244, "Arc Radius", "Measure an arc, a circle or a closed curve")),
    Declare<AngleMeasureCommand>(Entry(33261, "Angle", "Measure the angle at the first of three points")),
    Command(Entry(32911, "Part Bounding Box", "Show the box around the part", OnPartBoundingBox)),
    Command(Entry(32912, "Part Center", "Show the centre of the box around the part", OnPartCenter))};

}  // namespace
