// Points or circles at equal distances along a curve, both ends included.
#include "cfiles/base/text/text.h"
#include "cfiles/trace/TraceStroke.h"
#include "command/cad/points/PointItems.h"

namespace {

struct CurveDivision {
  int count = 4;
  PointItems items;
};

class CR_PointsOnCurveCmd : public PatternCommand {
  void Begin() override {
    // A count of 0 can be left from an earlier run, since TakeCount accepts it; the defaults then
    // return, radius included.
    if (division.count == 0) division = {};
    const UserText ofPoints{62549, "Enter number of POINTS along the curve"};
    const UserText ofCircles{62552, "Enter number of CIRCLES along the curve"};
    CommandInputStep count =
        ValuesStep(division.items.circles ? ofCircles : ofPoints,
                   {[this] { return ShowCount(); }, [this](auto typed) { return TakeCount(typed); }});
    liveFeedback = true;
    SetSteps({CurveStep({62553, "Pick the curve to draw the POINTS/CIRCLES on"}), count});
    TakeSelection(Selected::AllAtOnce);
  }

  std::string ShowCount() const {
    return ":: N=" + std::to_string(division.count) + ", [R=" + text_Fixed(division.items.radius) + ']';
  }
  // A radius counts only if exactly two numbers are typed; otherwise the items become points.
  // Without a usable count nothing changes and the entry is refused.
  bool TakeCount(std::span<const double> typed) {
    const std::optional<int> count = typed.empty() ? std::nullopt : CountOf(typed[0]);
    if (!count) return false;
    division.count = *count;
    division.items.TakeRadius(typed.size() == 2 ? std::optional(typed[1]) : std::nullopt);
    return true;
  }

  // Strokes the arcs of the curve into chords within the general tolerance and spreads the places
  // along those. A place between two chord ends lies slightly off an arc, so each is moved to the
  // closest point of the real curve before its item is added.
  Status Build(Points, TraceList &curves) const override {
    Owned<Trace> places;
    QX_TRY(
        trace_Resample(*trace_StrokeArcs(bs_GetTolerance(Tolerance::General), CurveOf(0)), {}, division.count, places));
    for (const TracePoint &place : *places)
      QX_TRY(AddItem(division.items, FindClosestPoint(place.position).point, curves));  // off the chords
    return Status::Ok;
  }

  void DrawFeedback(Points given, TempDrawable &band) override { ShowClosestPoint(given, band); }

  // A count of 0 or less ends the command as done, so Build never resamples with such a count.
  bool Execute() override { return division.count <= 0 || PatternCommand::Execute(); }

  CurveDivision &division = Remembered<CR_PointsOnCurveCmd>(CurveDivision());
};

const Command kPointsOnCurve = DeclareShowing<CR_PointsOnCurveCmd>(
    {.id = 33235, .name = "Points on Curve", .prompt = "Points equidistant on Curve"});

}  // namespace
