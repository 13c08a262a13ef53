// Patches between corners or curves.
#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/TraceSplit.h"
#include "command/cad/DrawingCommand.h"
#include "command/cad/surfaces/SurfaceCommand.h"

namespace {

class SurfaceBilinearCmd : public SurfaceCommand {
  void Begin() override {
    SetSteps({PointStep(kFirstCorner), PointStep(kSecondCorner),
              PointStep({62362, "Pick third corner point or enter coordinates x,y and z"}),
              PointStep({62365, "Pick fourth corner point or enter coordinates x,y and z"})});
  }
  Status Build() override {
    NurbsSurfaceRecord patch;
    QX_TRY(NlibInterface_CreateBilinearSurface(points[0], points[1], points[2], points[3], patch));
    return AddPatch(std::move(patch), kKindPlane);
  }
  void DrawFeedback(Points given, TempDrawable &band) override { band.Add(given); }
};

// Picks a number of sides. More than those may not have been selected.
class SidesCommand : public SurfaceCommand {
 protected:
  void PickSides(std::size_t count) {
    const UserText prompts[] = {{62366, "Pick first curve"},
                                {62367, "Pick second curve"},
                                {62368, "Pick third curve"},
                                {62369, "Pick fourth curve"}};
    std::vector<CommandInputStep> sides;
    for (const UserText &prompt : std::span(prompts).first(count)) sides.push_back(CurveStep(prompt));
    liveFeedback = true;
    SetSteps(std::move(sides));
    if (part.database.GetCurves().GetSelected().size() <= count) TakeSelection(Selected::OneAStep);
  }

  // A pick deselects the one before, so the sides that are found already are marked.
  void DrawFeedback(Points, TempDrawable &band) override {
    band.style = 3;
    for (const Pick &side : picks)
      std::ranges::move(side.object->StrokePieces(part.GetPartTolerance()), std::back_inserter(band.polylines));
  }
};

class SurfaceCoonsCmd : public SidesCommand {
  void Begin() override { PickSides(4); }

  Status Build() override {
    TraceList sides;
    for (const Pick &side : picks) trace_AppendToList(trace_Copy(*side.object->GetTrace()), sides);
    NurbsSurfaceRecord patch;
    QX_TRY(NlibInterface_CreateCoonsSurface(sides, patch));
    return AddPatch(std::move(patch));
  }
};

class SurfaceRuledCmd : public SidesCommand {
  void Begin() override { PickSides(2); }

  Status Build() override {
    const Owned<Trace> first = trace_Copy(CurveOf(0)), second = trace_Copy(CurveOf(1));
    QX_TRY(Align(*first, *second));
    NurbsSurfaceRecord patch;
    QX_TRY(NlibInterface_CreateRuledSurface(*first, *second, patch));
    return AddPatch(std::move(patch));
  }

  // So that the rules don't cross.
  static Status Align(Trace &first, Trace &second) {
    const Vec3 start = trace_FirstPosition(first);
    bool opposed = Distance(start, trace_LastPosition(second)) < Distance(start, trace_FirstPosition(second));
    if (trace_IsClosed(first)) {
      if (!trace_IsClosed(second)) return Status::BadArgument;
      trace_SetStartNearest(second, first);
      const auto wayFrom = [](const Trace &t) { return trace_GetEndPointAndTangent(TraceEnd::Start, t).tangent; };
      opposed = Dot(wayFrom(first), wayFrom(second)) < 0;
    }
    if (opposed) ring_Reverse(second);
    return Status::Ok;
  }
};

const Command kCommands[] = {
    Declare<SurfaceBilinearCmd>(
        {.id = 33122, .name = "Bi-linear Surface from 4 Points", .prompt = "Create Bi-linear Surface from 4 Points"}),
    Declare<SurfaceCoonsCmd>({.id = 33121, .name = "Surface by 4 Curves", .prompt = "Create Surface by 4 Curves"}),
    Declare<SurfaceRuledCmd>({.id = 33117, .name = "Surface by 2 Curves", .prompt = "Create Surface By 2 Curves"})};

}  // namespace
