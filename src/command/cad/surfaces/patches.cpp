// Patches between corners or curves.
#include "cfiles/base/geometry/bs.h"
#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/TraceSplit.h"
#include "cfiles/trace/TraceStroke.h"
#include "cfiles/trace/chains/TraceJoin.h"
#include "cfiles/trace/near/TraceDistance.h"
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

class SurfaceCoonsCmd : public SurfaceCommand {
  // More sides than four may not have been selected.
  void Begin() override {
    liveFeedback = true;
    SetSteps({CurveStep({62417, "Pick four (chain) curves"}), CurveStep({62367, "Pick second curve"}),
              CurveStep({62368, "Pick third curve"}), CurveStep({62369, "Pick fourth curve"})});
    if (part.database.GetCurves().GetSelected().size() <= 4) TakeSelection(Selected::OneAStep);
  }

  // A pick deselects the one before, so the sides that are found already are marked.
  void DrawFeedback(Points, TempDrawable &band) override {
    band.style = 3;
    for (const Pick &side : picks)
      std::ranges::move(side.object->StrokePieces(part.GetPartTolerance()), std::back_inserter(band.polylines));
  }

  Status Build() override {
    TraceList sides;
    for (const Pick &side : picks) trace_AppendToList(trace_Copy(*side.object->GetTrace()), sides);
    QX_TRY(CheckChain(trace_CopyTraceList(sides)));
    NurbsSurfaceRecord patch;
    QX_TRY(NlibInterface_CreateCoonsSurface(sides, patch));
    return AddPatch(std::move(patch));
  }

  // Whether they close up, end to end.
  Status CheckChain(TraceList sides) const {
    QX_TRY(trace_JoinTracesInList(Gap(), sides));
    return bslist_Count(sides) == 1 && trace_GetGap(*sides.head->trace) <= Gap() ? Status::Ok : Status::BadArgument;
  }
};

class SurfaceRuledCmd : public SurfaceCommand {
  void Begin() override {
    SetSteps({CurvesStep({62387, "Pick two planar curve(s) and hit right mouse button when done"})});
    if (part.database.GetCurves().GetSelected().size() == 2) TakeSelection(Selected::AllAtOnce);
  }

  Status Build() override {
    const ObjectList &sides = part.database.GetCurves().GetSelected();
    if (sides.size() != 2) return Status::BadArgument;
    Owned<Trace> first = trace_Copy(*sides[0]->GetTrace());
    const Owned<Trace> second = trace_Copy(*sides[1]->GetTrace());
    QX_TRY(Align(first, *second));
    NurbsSurfaceRecord patch;
    QX_TRY(NlibInterface_CreateRuledSurface(*first, *second, patch));
    return AddPatch(std::move(patch));
  }

  // Whether the curve begins at its place nearest to the point, as the inner of two rectangles does that were drawn
  // from the same corner. Such starts belong together.
  static bool BeginsNearest(const Vec3 &point, const Trace &trace) {
    const Vec3 nearest = trace_FindClosestPoint(point, trace).point;
    return Distance(nearest, trace_FirstPosition(trace)) <= bs_GetTolerance(Tolerance::General);
  }

  static double SumOfDistances(const Trace &a, const Trace &b) {
    double sum = 0;
    auto place = b.begin();
    for (const TracePoint &point : a) sum += Distance(point.position, (*place++).position);
    return sum;
  }

  // Whether two closed curves lie nearer to each other, place by place, when one of them is turned round.
  static Status FindOpposed(const Trace &first, const Trace &second, bool &opposed) {
    constexpr int kSteps = 16;
    Owned<Trace> a, b;
    QX_TRY(trace_Resample(first, {}, kSteps, a));
    QX_TRY(trace_Resample(second, {}, kSteps, b));
    const double apart = SumOfDistances(*a, *b);
    ring_Reverse(*b);
    opposed = SumOfDistances(*a, *b) < apart;
    return Status::Ok;
  }

  static bool HaveAsManyCorners(const Trace &a, const Trace &b) {
    return !trace_HasArcs(a) && !trace_HasArcs(b) && trace_CountElements(a) == trace_CountElements(b);
  }

  // Makes the first curve begin near the start of the second. If both are polygons with as many corners, it begins at a
  // corner: their corners belong together. Each point counts as a share of its curve, so none may be there twice.
  static void BeginNear(const Trace &second, Owned<Trace> &first) {
    if (!HaveAsManyCorners(*first, second)) return trace_SetStartNearest(second, *first);
    const auto distance = [start = trace_FirstPosition(second)](const TracePoint &corner) {
      return Distance(corner.position, start);
    };
    trace_SetStartNearestPoint(std::ranges::min_element(*first, {}, distance)->position, *first);
    trace_RemoveDegenerateElements(first);
  }

  // Makes the sides begin and run together, so that the rules don't cross.
  static Status Align(Owned<Trace> &first, Trace &second) {
    const Vec3 start = trace_FirstPosition(*first);
    bool opposed = Distance(start, trace_LastPosition(second)) < Distance(start, trace_FirstPosition(second));
    if (trace_IsClosed(*first)) {
      if (!trace_IsClosed(second)) return Status::BadArgument;
      if (!BeginsNearest(start, second)) BeginNear(second, first);
      QX_TRY(FindOpposed(*first, second, opposed));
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
