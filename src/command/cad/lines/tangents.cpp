// Lines that are normal or tangent to curves.
#include "cfiles/cad/CADLine.h"
#include "command/cad/DrawingCommand.h"

namespace {

constexpr UserText kEndPoint{62537, "Pick the end point of the Normal orTangent"};
constexpr RgbColor kNormalColor{250, 10, 10}, kTangentColor = kChosenCandidateColor;

// A line no longer than kPointTolerance is left out, yet the result is still Ok, so a degenerate
// line doesn't count as a failure of the command.
Status AddLine(const CandidateLine &line, TraceList &curves) {
  if (Distance(line.start, line.end) > kPointTolerance) bslist_Append(trace_MakeLineNode(line.start, line.end), curves);
  return Status::Ok;
}

// Colour and style belong to the band as a whole, so lines that were added to it before take them
// on too.
void Highlight(const CandidateLine &line, RgbColor color, TempDrawable &band) {
  band.Add({{line.start, line.end}});
  band.color = color;
  band.style = 2;
}

// Lines at one curve.

// Draws a line from the place where a curve was picked. Near the normal or the tangent there, the line snaps to it.
class CR_RegionLinePerp : public DrawingCommand {
  void Begin() override {
    liveFeedback = true;
    SetSteps({CurveStep({62530, "Pick the curve to draw the normal or tangent from"}),
              PlaceStep({62536, "Pick the normal point on curve"}), PointStep(kEndPoint)});
    TakeSelection(Selected::OneAStep);
  }

  // The base class handles the input first, so IsLastStep tells of the step that follows it. The
  // foot is worked out on reaching the end point step and then stays put while the mouse moves.
  // The input that finishes the command leaves it as it is, for Build to use.
  void OnInput(CommandInput input) override {
    DrawingCommand::OnInput(input);
    if (IsLastStep() && !IsFinished()) foot = CADLine_FrameAt(CurveOf(0), Plane().axes.z, PickedPlace());
  }

  // Until the end point is asked for there is no foot yet, so only the closest place on the curve
  // is shown. After that CADLine_SnapEnd gets the end by reference and must run before the line is
  // drawn, as it may move it.
  void DrawFeedback(Points given, TempDrawable &band) override {
    if (!IsLastStep()) return ShowClosestPoint(given, band);
    CandidateLine line{foot.point, given.back()};
    switch (CADLine_SnapEnd(foot, line.end)) {
      case LineSnap::Free: return band.Add({{line.start, line.end}});
      case LineSnap::Normal: return Highlight(line, kNormalColor, band);
      case LineSnap::Tangent: return Highlight(line, kTangentColor, band);
    }
  }

  // Snaps the raw end point just as the feedback does, so the line made is the one that was shown.
  // The kind of snap only matters for the colour and is ignored here.
  Status Build(Points given, TraceList &curves) const override {
    CandidateLine line{foot.point, given.back()};
    CADLine_SnapEnd(foot, line.end);
    return AddLine(line, curves);
  }

  CurveFrame foot;  // while the end is asked for
};

// From a point to the curve: the normal, or after an empty line the tangent.
class CR_NormalTangentLineCmd : public DrawingCommand {
  void Begin() override {
    liveFeedback = true;
    CommandInputStep normal = PointStep(kEndPoint);
    CommandInputStep tangent = PointStep({62542, "Pick Tangent end point or enter for other solution"});
    normal.inputMode = tangent.inputMode = InputMode::Pick;
    // Accepts an empty line too and stores nothing, so points stays empty, which is what makes the
    // tangent step needed.
    normal.values.take = [](std::span<const double>) { return true; };
    tangent.isNeeded = [this] { return points.empty(); };
    SetSteps({CurveStep({62540, "Pick the curve to draw the normal or tangent to"}), normal, tangent});
    TakeSelection(Selected::OneAStep);
  }

  // In the tangent step any input other than a click switches to the other side and starts the
  // step again: Right, Left, then Right once more. Clicks, and the inputs of earlier steps, go to
  // the base class.
  void OnInput(CommandInput input) override {
    if (!IsLastStep() || input == CommandInput::Click) return DrawingCommand::OnInput(input);
    side = side == TangentSide::Right ? TangentSide::Left : TangentSide::Right;
    BeginStep();
  }

  // The current step decides which line is meant. In the last one it is the tangent on the chosen
  // side, which may not exist. Before that it is the shortest way to the curve, which is square to
  // a smooth curve wherever it ends inside it.
  std::optional<CandidateLine> LineFrom(const Vec3 &point) const {
    if (IsLastStep()) return CADLine_TangentFrom(point, CurveOf(0), side);
    return CandidateLine{point, FindClosestPoint(point).point};
  }

  void DrawFeedback(Points given, TempDrawable &band) override {
    // LineFrom needs the picked curve, so nothing can be shown before there is one.
    if (picks.empty()) return;
    const std::optional<CandidateLine> line = LineFrom(given.back());
    if (line && IsLastStep()) return Highlight(*line, kTangentColor, band);
    if (line) band.Add({{line->start, line->end}});
  }

  // A point without a tangent adds no curve and still gives Ok.
  Status Build(Points given, TraceList &curves) const override {
    const std::optional<CandidateLine> line = LineFrom(given.back());
    return line ? AddLine(*line, curves) : Status::Ok;
  }

  TangentSide side = TangentSide::Right;
};

// Lines between two curves.

// Where several lines are possible, the user picks one.
class LineBetweenCommand : public DrawingCommand {
 protected:
  LineBetweenCommand() { liveFeedback = true; }

  // The elements come in the order of picking, a first. Subclasses rely on it where the two play
  // different parts.
  virtual CandidateLines Solve(const FittedCurve &a, const FittedCurve &b) const = 0;

  // Must come after both curve steps, since its test reads the first two picks.
  CommandInputStep CandidateStep() {
    CommandInputStep step = PointStep({62543, "Pick the candidate solution"});
    step.inputMode = InputMode::Pick;
    // This test also does the solving: it fills candidates, which feedback, Build and Execute read
    // later. Four candidates have the user asked for one; a single one or none skips the step.
    step.isNeeded = [this] {
      candidates = Solve(picks[0].element, picks[1].element);
      return candidates.size() > 1;
    };
    return step;
  }

  void DrawFeedback(Points given, TempDrawable &band) override {
    if (!IsLastStep()) return;
    // Once the mouse is near enough to choose a candidate, that one is drawn alone; otherwise they
    // are all drawn.
    if (const auto chosen = CADLine_ChooseCandidate(candidates, given.back()))
      return Highlight(candidates[*chosen], kChosenCandidateColor, band);
    for (const CandidateLine &line : candidates) band.Add({{line.start, line.end}});
  }

  // With one candidate or none the pick step was skipped and given may be empty, so both cases are
  // settled before given.back() is read.
  Status Build(Points given, TraceList &curves) const override {
    if (candidates.size() == 1) return AddLine(candidates.front(), curves);
    const auto chosen = candidates.empty() ? std::nullopt : CADLine_ChooseCandidate(candidates, given.back());
    return chosen ? AddLine(candidates[*chosen], curves) : Status::Ok;
  }

  // A click beside all candidates takes none.
  bool Execute() override { return DrawingCommand::Execute() || candidates.size() > 1; }

 private:
  CandidateLines candidates;
};

class CR_LineTangent2Cmd : public LineBetweenCommand {
  void Begin() override {
    SetSteps({CurveStep({62534, "Pick first curve to draw the tangent to"}),
              CurveStep({62533, "Pick second curve to draw the tangent to"}), CandidateStep()});
    TakeSelection(Selected::OneAStep);
  }
  CandidateLines Solve(const FittedCurve &a, const FittedCurve &b) const override { return CADLine_TangentTo2(a, b); }
};

// The first pick is the curve that is touched, the second the one met at a right angle, and
// CADLine_NormalTangent takes them in this order.
class CR_LineNormalTangentCmd : public LineBetweenCommand {
  void Begin() override {
    SetSteps({CurveStep({62535, "Pick curve to draw the tangent to"}),
              CurveStep({62544, "Pick the curve to draw the normal to"}), CandidateStep()});
    TakeSelection(Selected::OneAStep);
  }
  CandidateLines Solve(const FittedCurve &a, const FittedCurve &b) const override {
    return CADLine_NormalTangent(a, b);
  }
};

// Draws the common normal of two elements. Between parallel lines it goes through the mouse.
class CR_LineNormal2Cmd : public LineBetweenCommand {
  void Begin() override {
    CommandInputStep slide = PointStep({62543, "Pick the candidate solution"});
    // An empty line is accepted as well; Build then falls back on the cursor, as no point was
    // given.
    slide.values.take = [](std::span<const double>) { return true; };
    // Parallel elements have common normals side by side without number, so a place has to single
    // one out. For others this step is skipped.
    slide.isNeeded = [this] { return AreParallel(); };
    SetSteps({CurveStep({62531, "Pick first curve to draw the normal to"}),
              CurveStep({62532, "Pick second curve to draw the normal to"}), slide, CandidateStep()});
    TakeSelection(Selected::OneAStep);
  }

  bool AreParallel() const { return CADLine_AreParallel(picks[0].element, picks[1].element); }
  CandidateLine LineThrough(const Vec3 &point) const {
    return CADLine_CommonNormal(picks[0].element, picks[1].element, point);
  }
  CandidateLines Solve(const FittedCurve &a, const FittedCurve &b) const override { return CADLine_NormalTo2(a, b); }

  void DrawFeedback(Points given, TempDrawable &band) override {
    // The count is tested first because AreParallel reads both picks.
    if (picks.size() < 2 || !AreParallel()) return LineBetweenCommand::DrawFeedback(given, band);
    const CandidateLine line = LineThrough(given.back());
    const auto isOn = [](const FittedCurve &element, const Vec3 &end) {
      return element.ClosestPoint(end).distance <= kPointTolerance;
    };
    // Counts the ends that lie on the elements themselves, the start on the first and the end on
    // the second. With 0 the line is drawn plain, with 1 in the candidate colour, with 2 in the
    // colour of a chosen one.
    const int ends = isOn(picks[0].element, line.start) + isOn(picks[1].element, line.end);
    if (ends == 0) return band.Add({{line.start, line.end}});
    Highlight(line, ends == 2 ? kChosenCandidateColor : kCandidateColor, band);
  }

  Status Build(Points given, TraceList &curves) const override {
    if (!AreParallel()) return LineBetweenCommand::Build(given, curves);
    // The point is missing when the step was ended with an empty line. If there is no cursor place
    // either, nothing is added and the result is Ok.
    const std::optional<Vec3> place = given.empty() ? GetCursor() : given.back();
    return place ? AddLine(LineThrough(*place), curves) : Status::Ok;
  }
};

const Command kCommands[] = {
    Declare<CR_RegionLinePerp>(
        {.id = 33128, .name = "Tangent/Normal Line", .prompt = "Line tangent/normal from a curve"}),
    Declare<CR_NormalTangentLineCmd>(
        {.id = 33133, .name = "Normal/Tangent Line", .prompt = "Line Normal/Tangent to a curve"}),
    DeclareShowing<CR_LineTangent2Cmd>(
        {.id = 33130, .name = "Line Tangent to 2", .prompt = "Draw a line that touches two curves"}),
    Declare<CR_LineNormal2Cmd>(
        {.id = 33131, .name = "Line normal to 2", .prompt = "Draw a line at right angles to two curves"}),
    Declare<CR_LineNormalTangentCmd>({.id = 33993,
                                      .name = "Line normal to a curve and tangent to another",
                                      .prompt = "Draw a line that touches one curve and is square to another"})};

}  // namespace
