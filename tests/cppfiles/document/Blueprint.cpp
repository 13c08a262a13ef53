/*
 * Turns a Blueprint, a plain description of a part, into a document with geometry, stock, tools
 * and operations. MakeFrom sets up the document and then goes through the tasks in order: Choose
 * puts the task's curves, tool, feeds and clearance into the document, and AddTask defines the
 * operation from that state, typing in sizes and heights. The two must be called in this order for
 * each task.
 */
#include "cppfiles/document/Blueprint.h"

#include <cfloat>

#include "CmdTargets/operations/Shop.h"
#include "CmdTargets/part/SamplePart.h"
#include "cfiles/base/text/text.h"
#include "cfiles/trace/figures.h"

namespace {

void EnterSizes(const CLumDoc &doc, MopBlocks &blocks) {
  // In inches the sizes are 1/32 of the metric numbers: the stepover is 8 mm or 0.25 inch.
  const double unit = doc.IsMetric() ? 1 : 1.0 / 32;
  if (!blocks.strategy) return;
  MopCutParams &cut = blocks.strategy->cut;
  cut.intol = cut.outtol = unit / 8;
  cut.stepoverMode = StepoverMode::Distance;
  cut.stepoverDistance = 8 * unit;
  cut.stepdownMode = StepdownMode::Distance;
  cut.roughStepdown = 4 * unit;
}

}  // namespace

bool Blueprint::CountsFromZero(std::size_t task) const {
  bool counts = false;
  // The last change before the task decides, and the task itself doesn't count. With SetMcs, a
  // milling task, RotateTable and another milling task, the answer is true for task 1 and false
  // for task 3.
  for (std::size_t i = 0; i < std::min(task, tasks.size()); ++i) {
    if (tasks[i].type == MopType::SetMcs) counts = true;
    if (tasks[i].type == MopType::RotateTable) counts = false;
  }
  return counts;
}

MopFeedsSpeeds FeedsOf(const Task &task) {
  return {.id = NextObjectId(), .spindleSpeed = 1000, .plungeFeed = 50, .cutFeed = task.feed, .transferAtRapid = 1};
}

void Choose(const Task &task, CLumDoc &doc) {
  ObjectList curves;
  // Indices count curves in the order they were added; at() throws if a task names one that isn't
  // there.
  for (const int curve : task.curves) curves.push_back(doc.database.GetObjects(kAllCurves).at(curve));
  doc.database.SelectCurves(curves);
  doc.currentTool = bslist_GetAt(doc.tools, task.tool);
  MachiningDefaults &next = doc.GetDefaults();
  next.feeds = FeedsOf(task);
  next.clearance.clearanceMode = task.clearance ? ClearanceMode::Absolute : ClearanceMode::Automatic;
  next.clearance.clearanceZ = task.clearance.value_or(0);
}

Owned<MGraphic> MakeCurve(const std::vector<Vec3> &points, const CLumDoc &doc) {
  return doc.database.CreateCurve(Polyline(points));
}

void EnterHeights(const Task &task, MopBlocks &blocks) {
  if (blocks.rotation) blocks.rotation->angle = task.turn;
  if (blocks.mcsFrame) blocks.mcsFrame = CoordFrame{task.zero};
  if (!blocks.strategy) return;
  MopCutParams &cut = blocks.strategy->cut;
  // This type has limits without an on/off flag, so a missing height becomes the largest or
  // smallest double, which limits nothing.
  if (task.type == MopType::FourthAxisFinishing) {
    cut.highLimit() = task.heights.top.value_or(DBL_MAX);
    cut.lowLimit() = task.heights.bottom.value_or(-DBL_MAX);
    return;
  }
  // Here flags tell whether a height is given; without one the number beside it is left as it was.
  cut.useGivenZ = task.heights.top.has_value();
  cut.useBottomZ = task.heights.bottom.has_value();
  if (task.heights.top) cut.givenZ = *task.heights.top;
  if (task.heights.bottom) cut.bottomZ = *task.heights.bottom;
}

void AddTask(const Task &task, Typed typed, CLumDoc &doc) {
  const auto enter = [&](MopBlocks &blocks) {
    EnterSizes(doc, blocks);
    if (typed == Typed::Heights) EnterHeights(task, blocks);
  };
  // A refused task throws, so a blueprint can't quietly give a document with fewer operations than
  // tasks.
  if (doc.mopMan.DefineOperation(task.type, Sheet(SheetOutcome::Save, enter)) != Status::Ok)
    throw std::runtime_error("a task is refused");
}

void MakeFrom(const Blueprint &blueprint, CLumDoc &doc) {
  // Units come first, because EnterSizes asks the document for them later.
  doc.ChangeUnits(blueprint.units);
  doc.settings.programmedPoint = blueprint.point;
  doc.settings.outputLinearizedArcs = blueprint.keepsArcs ? kKeepArcs : 0;
  doc.database.AddObject(doc.database.CreateSurface(MeshOf(blueprint.surface)));
  for (const std::vector<Vec3> &curve : blueprint.curves) doc.database.AddObject(MakeCurve(curve, doc));
  if (blueprint.stock) SetBoxStock(*blueprint.stock, doc);
  // The tool is described by its diameter, so a radius of 2.5 is passed on as 5.
  for (const double radius : blueprint.radii) AddTool("ball:" + text_Fixed(2 * radius, 6), doc);
  doc.machine = blueprint.machine;
  for (const Task &task : blueprint.tasks) {
    Choose(task, doc);
    AddTask(task, Typed::Heights, doc);
  }
}
