#include "cfiles/cad/CADTrace.h"
#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/TraceTransform.h"
#include "cfiles/trace/figures.h"
#include "command/base/PickRig.h"
#include "support/check.h"

namespace {

constexpr int kChain = 33105, kJoin = 33098;

// From one place on a side of an outline round the origin to another: into it, or out. The lines go on round the origin
// as the side does, so that the outline doesn't cross itself.
std::vector<Vec3> NotchInto(const FittedCurve &side, Random &random) {
  const Vec3 from = side.PointAt(random.Real(0.1, 0.4)), to = side.PointAt(random.Real(0.6, 0.9));
  const double depth = random.Chance() ? random.Real(0.75, 0.9) : random.Real(1.1, 1.25);
  std::vector<Vec3> corners{from};
  const int lines = random.Int(2, 5);
  for (int i = 1; i < lines; ++i) corners.push_back(depth * Lerp(from, to, double(i) / lines));
  corners.push_back(to);
  return corners;
}

// The piece between the ends of the notch goes.
void Trim(const Traces &notch, const Vec3 &middle, TraceList &outline) {
  TraceList trimmed;
  for (TraceListNode &piece : outline) {
    TraceList rest;
    if (trace_FindClosestPoint(middle, *piece.trace).distance > kPointTolerance) {
      trace_AppendToList(std::move(piece.trace), rest);
    } else {
      ASSERT_OK(CADTrace_Trim(notch, kAxisZ, {*piece.trace, middle}, rest));
    }
    bslist_AppendList(std::move(rest), trimmed);
  }
  outline = std::move(trimmed);
}

// Its pieces, and the lines of the notches, each drawn any way round. Every piece keeps a corner, also those at its
// start.
std::vector<Owned<Trace>> DrawNotches(const Trace &outline, Random &random) {
  std::vector<Owned<Trace>> drawing;
  TraceList rest = ListOf(trace_Copy(outline));
  int next = random.Int(1, 3);
  for (const TraceElement &element : trace_Elements(outline)) {
    if (element.index != next || element.index == trace_CountElements(outline) - 1) continue;
    next += random.Int(3, 9);  // more than half stays
    const FittedCurve side = trace_FitElement(element);
    const std::vector<Vec3> corners = NotchInto(side, random);
    Traces notch;
    for (std::size_t i = 1; i < corners.size(); ++i) {
      drawing.push_back(Polyline({corners[i - 1], corners[i]}));
      if (random.Chance()) ring_Reverse(*drawing.back());
      notch.push_back(drawing.back().get());
    }
    Trim(notch, side.PointAt(0.5), rest);
  }
  for (TraceListNode &piece : rest) drawing.push_back(std::move(piece.trace));
  return drawing;
}

TEST(Joins, AnOutlineRunsOnWhenNotchesAreDrawnIntoIt) {
  Random random;
  PickRig rig;
  for (int trial = 0; trial < Trials(1000); ++trial) {
    const Owned<Trace> outline = RandomLoop(random, random.Int(8, 14), {}, 10);
    if (random.Chance()) ring_Reverse(*outline);
    const CoordFrame plane = random.Frame(20);
    std::vector<Owned<Trace>> drawing = DrawNotches(*outline, random);
    rig.doc.New();
    ObjectList curves;
    while (!drawing.empty()) {
      const auto drawn = drawing.begin() + random.Int(0, std::ssize(drawing) - 1);
      curves.push_back(rig.AddCurve(Moved(**drawn, plane)));
      drawing.erase(drawn);
    }
    const bool isChain = random.Chance();
    if (isChain) curves.resize(1);
    rig.doc.database.SelectCurves(curves);
    rig.frame.RouteCommand(isChain ? kChain : kJoin);
    const ObjectList joined = rig.doc.database.GetObjects(kAllCurves);
    ASSERT_EQ(joined.size(), 1) << "trial " << trial;
    const Owned<Trace> flat = trace_CopyInFrame(plane, *joined[0]->GetTrace());
    ASSERT_TRUE(trace_IsClosed(*flat));
    EXPECT_EQ(SignedArea(*flat) > 0, SignedArea(*outline) > 0) << "trial " << trial;
  }
}

}  // namespace
