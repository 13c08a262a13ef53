// The circle that touches three points, lines or circles. In place of the second or third the user may take the mouse's
// point: the preview shows the circles through it, and an empty line keeps them.
#include "cfiles/base/geometry/bs.h"
#include "cfiles/cad/CADGeomCnstr.h"
#include "command/cad/DrawingCommand.h"

namespace {

// The entity steps gather picks, and perhaps one point. The check whether the candidate step is
// needed then solves for the circles and stores them, and the last preview and Build both draw
// from that store, so they number the circles alike.
class CR_CircleTangent3Cmd : public DrawingCommand {
  void Begin() override {
    liveFeedback = true;
    CommandInputStep third =
        EntityStep({62571, "Pick the third point, line or arc entity OR hit enter for mouse point"});
    // Once the mouse's point is taken, also at the second step, no third entity is asked for.
    third.isNeeded = [this] { return !mouseTaken; };
    CommandInputStep candidate = PointStep({62543, "Pick the candidate solution"});
    candidate.inputMode = InputMode::Pick;
    candidate.values.show = [this] { return CountText(); };
    candidate.isNeeded = [this] {
      // Build relies on this assignment: it does not solve again itself.
      solution = Solve(points);
      // After three picks even a single circle is shown for confirmation. With the mouse's point
      // the user has already seen the circles, so only two or more need a choice. Without a circle
      // there is nothing to ask, and Build adds nothing.
      return solution.circles.size() > (mouseTaken ? 1 : 0);
    };
    CommandInputStep first = EntityStep({62569, "Pick the first point, line or circle entity"});
    // Overrides EntityStep, which lets points in; the first entity has to be a picked one.
    first.takesPoints = false;
    SetSteps({first, EntityStep({62570, "Pick the second point, line or arc entity OR hit enter for mouse point"}),
              third, candidate});
  }

  static CommandInputStep EntityStep(const UserText &prompt) {
    CommandInputStep step = CurveStep(prompt);
    step.message = {62572, "Invalid point, line or arc entity"};
    step.inputMode = InputMode::Numbers;
    step.takesPoints = true;
    return step;
  }

  void OnInput(CommandInput input) override {
    // Set anew at every input, so a later pick or click clears it. It must be set before the base
    // handles the input, as the steps ask for it.
    mouseTaken = input == CommandInput::EmptyLine && !picks.empty() && !IsLastStep() && GetCursor();
    if (mouseTaken) points.push_back(*GetCursor());
    DrawingCommand::OnInput(input);
  }

  struct Solution {
    CoordFrame plane;
    std::vector<TangentCircle> circles;
  };

  // The circles that touch the picks and the given points; none when these share no plane.
  Solution Solve(Points given) const {
    std::vector<FittedCurve> entities;
    for (const Pick &each : picks) entities.push_back(each.element);
    // A point goes in as a curve that ends where it starts.
    for (const Vec3 &point : given) entities.emplace_back(point, point);
    Solution found{Plane(), {}};
    // A failed solution counts as one without circles, so that callers need to check only the
    // list.
    if (CADGeomCnstr_CircleTangent(entities, found.plane, found.circles) != Status::Ok) found.circles.clear();
    return found;
  }

  std::string CountText() const {
    const std::size_t count = solution.circles.size();
    const UserText noun = count == 1 ? UserText{62573, "solution"} : UserText{62574, "solutions"};
    return " ( " + std::to_string(count) + ' ' + appsup_Text(noun) + ')';
  }

  // Gives the index of the circle to take, or nothing when several are left and no point tells
  // them apart.
  static std::optional<int> Choose(const Solution &among, Points given) {
    if (among.circles.size() == 1) return 0;
    if (given.empty()) return {};
    // The centres are in the coordinates of the solution's plane, so the point has to be as well.
    return CADGeomCnstr_ChooseCandidate(among.circles, ToLocal(among.plane, given.back()));
  }

  Status AddTo(TraceList &curves, const TangentCircle &circle, const CoordFrame &plane) const {
    const Vec3 centre = ToWorld(plane, circle.centre);
    // The absolute value lets a plane that faces the other way count as parallel: -1 becomes 1.
    // AddCircle then uses the axes of the construction plane, so the circle runs round like
    // others.
    const bool isParallel = bs_IsEqual(std::abs(Dot(plane.axes.z, Plane().axes.z)), 1);
    if (isParallel) return AddCircle(centre, circle.radius, curves);
    Owned<Trace> trace;
    QX_TRY(trace_MakeCircle(centre, circle.radius, plane.axes.x, plane.axes.z, trace));
    return Add(std::move(trace), curves);
  }

  void DrawFeedback(Points given, TempDrawable &band) override {
    if (picks.empty()) return;
    // Before the last step the mouse's point still changes the circles, so they are solved again
    // at each call. In the last step it only chooses among the stored ones.
    const Solution shown = IsLastStep() ? solution : Solve(given);
    const std::optional<int> chosen = IsLastStep() || shown.circles.size() == 1 ? Choose(shown, given) : std::nullopt;
    TraceList curves;
    for (int i = 0; i < std::ssize(shown.circles); ++i) {
      // Without a choice all circles are drawn. With three circles and index 1 chosen, only the
      // second is.
      if ((!chosen || *chosen == i) && AddTo(curves, shown.circles[i], shown.plane) != Status::Ok) return;
    }
    Show(curves, band);
    band.color = chosen ? kChosenCandidateColor : kCandidateColor;
  }

  Status Build(Points given, TraceList &curves) const override {
    // No choice returns Ok without a curve, which Execute treats as not done.
    const std::optional<int> chosen = Choose(solution, given);
    return chosen ? AddTo(curves, solution.circles[*chosen], solution.plane) : Status::Ok;
  }

  Solution solution;
  bool mouseTaken = false;
};

const Command kCircleTangent = DeclareShowing<CR_CircleTangent3Cmd>(
    {.id = 33238, .name = "Circle Tangent to 3", .prompt = "Create a circle that touches three points, lines or arcs"});

}  // namespace
