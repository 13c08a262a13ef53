// A chain of lines through any number of points. Its first point again closes it; Enter or the right button ends it.
#include "command/cad/DrawingCommand.h"

namespace {

class CR_PolylineCmd : public DrawingCommand {
  void Begin() override { SetSteps({PointStep(kAnyPoint)}); }

  // To snap to, for closing.
  std::optional<Vec3> GetReferencePoint() const override {
    return points.size() > 1 ? std::optional(points.front()) : std::nullopt;
  }

  bool IsClosed() const { return points.size() > 2 && Distance(points.front(), points.back()) < kZeroTolerance; }

  void OnInput(CommandInput input) override {
    if (input == CommandInput::EmptyLine) return FinishOpen();
    const bool hasPoint = points.size() > vertexCount;
    if (!hasPoint) return ShowMessageAndKeepPoints();
    vertexCount = points.size();
    if (IsClosed()) return Advance();
    BeginStep();
  }
  void OnRButtonDown(const ViewEvent &) override { FinishOpen(); }

  void FinishOpen() {
    if (points.size() < 2) return End();
    Advance();
  }

  // In the one step of this command an error must not take the points so far.
  void ShowMessageAndKeepPoints() {
    const std::vector<Vec3> kept = points;
    ShowStepError();
    points = kept;
  }

  void UndoLastInput() override {
    DrawingCommand::UndoLastInput();
    vertexCount = points.size();
  }

  void DrawFeedback(Points given, TempDrawable &band) override { band.Add(given); }
  Status Build(Points p, TraceList &curves) const override { return Add(trace_MakePolyline(p), curves); }

  std::size_t vertexCount = 0;
};

const Command kPolyline =
    DeclareShowing<CR_PolylineCmd>({.id = 33124, .name = "Polygon/Polyline", .prompt = "Create polygon/polyline"});

}  // namespace
