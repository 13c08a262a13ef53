// Whatever was done to a part: generated anew, it gives the program of the same part made from nothing.
#include "CmdTargets/operations/OperationEdits.h"
#include "CmdTargets/operations/RotarySetup.h"
#include "CmdTargets/operations/Shop.h"
#include "CmdTargets/part/SamplePart.h"
#include "CmdTargets/part/StockZeros.h"
#include "Simulation/CutSim.h"
#include "cfiles/base/text/MStr.h"
#include "cfiles/base/text/text.h"
#include "cfiles/machining/MopProgram.h"
#include "cfiles/toolpath/cls.h"
#include "cfiles/toolpath/tools.h"
#include "cppfiles/document/Blueprint.h"
#include "cppfiles/document/Desk.h"
#include "objects/User.h"
#include "support/check.h"
#include "support/files.h"

namespace {

using enum MopType;

// Tasks that set a zero or turn the table; they have no heights, tool or feed to hand on.
bool IsSetup(const Task &task) { return mop_GetCategory(task.type) == MopCategory::Setup; }
bool IsCut(const Task &task) { return !IsSetup(task); }

// The jobs.

Blueprint Part(UnitMode units, std::vector<Task> tasks) {
  Blueprint plan{.units = units, .tasks = std::move(tasks)};
  const double unit = plan.Unit();
  // A pyramid that is 8 units high at (16, 16) and falls to 0 at the edges: there the larger
  // distance is 16, and 8 - 16 / 2 = 0.
  plan.surface = HeightFieldSoup(32 * unit, 4, [&](double x, double y) {
    return 8 * unit - std::max(std::abs(x - 16 * unit), std::abs(y - 16 * unit)) / 2;
  });
  const auto square = [&](double low, double high) {
    const double a = low * unit, b = high * unit, z = 8 * unit;
    return std::vector<Vec3>{{a, a, z}, {b, a, z}, {b, b, z}, {a, b, z}, {a, a, z}};
  };
  // Two closed squares and an open line, all level with the peak. Tasks name them by their index
  // here, so the order matters; the same goes for the radii, which Task::tool picks.
  plan.curves = {square(4, 28), square(10, 22), {{4 * unit, 2 * unit, 8 * unit}, {28 * unit, 6 * unit, 8 * unit}}};
  plan.stock = BoundingBox{{0, 0, 0}, Vec3{32, 32, 10} * unit};
  plan.radii = {2 * unit, 1 * unit};
  return plan;
}

// Together they cover cuts with and without curves, a turned table, the fourth axis, and cuts
// behind one zero or between two.
const std::vector<Task> kJobs[] = {
    {{.type = HorizontalFinishing}, {.type = ParallelFinishing, .tool = 1}},
    {{.type = Pocketing, .curves = {1}}, {.type = Profiling, .curves = {0}}, {.type = Engraving, .curves = {2}}},
    {{.type = ParallelFinishing}, {.type = RotateTable, .turn = 90}, {.type = Profiling, .curves = {0}}},
    {{.type = FourthAxisFinishing}, {.type = ParallelFinishing, .tool = 1}},
    {{.type = SetMcs, .zero = {1, 2, 8}}, {.type = FourthAxisFinishing}},
    {{.type = SetMcs, .zero = {1, 2, 8}},
     {.type = Profiling, .curves = {0}},
     {.type = SetMcs},
     {.type = ParallelFinishing}},
};

// A document and what it must stand for. Every change goes into both.
struct Walk {
  Random &random;
  Blueprint plan;
  CLumDoc doc{SetupForTests()};

  Walk(Random &source, const Blueprint &start) : random(source), plan(start) { Begin(start); }

  // The heights must be typed into the plan before MakeFrom builds the document from it. Confirm
  // then repeats, task by task, what each of them left as proposals for the next.
  void Begin(const Blueprint &start) {
    plan = start;
    for (std::size_t i = 0; i < plan.tasks.size(); ++i) TypeSomething(i);
    MakeFrom(plan, doc);
    for (const Task &task : plan.tasks) Confirm(task);
  }

  // Most jobs have some height or limit of their own.
  void TypeSomething(std::size_t index) {
    Task &task = plan.tasks[index];
    // Behind a zero the heights would count from there, and the ranges below are meant for the
    // part as it lies.
    if (IsSetup(task) || plan.CountsFromZero(index)) return;
    if (task.type == FourthAxisFinishing) {
      // For this type the two are limits along X, here 16 to 24 and 2 to 8 units; for the others
      // they are Z heights. In both cases the ranges keep the top above the bottom.
      if (random.Chance()) task.heights = {Some(16, 24), Some(2, 8)};
      return;
    }
    if (random.Chance()) task.clearance = Some(20, 30);
    if (random.Chance()) task.heights = {Some(6, 8), Some(2, 4)};
  }

  // A new task leaves its values to the next one, and so does one that becomes current.
  void Confirm(const Task &task) {
    // Heights are remembered for each type by itself, the other values once for all types.
    if (IsCut(task)) plan.nextHeights[task.type] = task.heights;
    TakeOver(task);
  }
  void TakeOver(const Task &task) {
    // Curves come from any task, even from a setup that has none, which clears them. Tool and feed
    // come from cuts only, and a fourth axis cut leaves the clearance as it was.
    Task &next = plan.next;
    next.curves = task.curves;
    if (IsSetup(task)) return;
    std::tie(next.tool, next.feed) = std::tie(task.tool, task.feed);
    if (task.type != FourthAxisFinishing) next.clearance = task.clearance;
  }

  // Through its sheet, which makes it current.
  void Edit(int index, SheetOutcome button) {
    // The caller changes the task in the plan first; the sheet then types in what stands there.
    const Task &task = plan.tasks[index];
    if (doc.GetCurrentOperation() != &Operation(index)) TakeOver(task);
    // Needed even when the task is current already, as another tool may have been chosen for the
    // next task since.
    if (IsCut(task)) plan.next.tool = task.tool;
    EXPECT_OK(doc.mopMan.EditOperation(Operation(index),
                                       Sheet(button, [&](MopBlocks &blocks) { EnterHeights(task, blocks); })));
  }

  // As the browser does: the operation may have another zero there.
  void PutInFront(Owned<MopRecord> op) { part_Outdate(doc.InsertOperationAfter(nullptr, std::move(op))); }

  // Rests on the ring and plan.tasks having the same length and order, which each change has to
  // preserve.
  MopRecord &Operation(int task) const { return **ring_GetAt(doc.GetOperationRing(), task); }
  // One of a kind; -1 without any.
  int Any(bool (*fits)(const Task &)) const {
    std::vector<int> found;
    for (int i = 0; i < std::ssize(plan.tasks); ++i) {
      if (fits(plan.tasks[i])) found.push_back(i);
    }
    return found.empty() ? -1 : found[random.Int(0, std::ssize(found) - 1)];
  }
  int AnyCurve() const { return random.Int(0, std::ssize(plan.curves) - 1); }
  // The index serves for plan.curves too, so curves must be added to both in the same order.
  MGraphic &Curve(int index) const { return *doc.database.GetObjects(kAllCurves).at(index); }

  // Whole units, so that one job serves inches and millimetres alike.
  double Some(int low, int high) const { return random.Int(low, high) * plan.Unit(); }
  // Below the top of the part, as a sheet would count it.
  double SomeHeight(const MopRecord *op) const {
    // Measured in the frame of the operation, or of the next one for null. If the top lies at 8
    // units there, the result is one of 8, 7, 6 and 5.
    const CoordFrame frame = doc.GetOperationMcs(op);
    return std::round(doc.database.ComputeBoundingBox(kAllObjects, &frame).max.z / plan.Unit()) * plan.Unit() -
           Some(0, 3);
  }

  // All that was set up for the open part.
  void ForgetPart() {
    // Tool and feed stay, since they belong to no part.
    plan.next.curves.clear();
    plan.next.clearance.reset();
    plan.nextHeights.clear();
  }

  using Map = std::function<Vec3(const Vec3 &)>;
  void MapPart(const Map &map) {
    for (Triangle &triangle : plan.surface) std::ranges::transform(triangle, triangle.begin(), map);
    for (std::vector<Vec3> &curve : plan.curves) std::ranges::transform(curve, curve.begin(), map);
  }
  void MapStock(const Map &map) {
    if (!plan.stock) return;
    // The map may swap the corners, as turning the part over does, so the box is put together anew
    // from both. This holds only for maps that keep its sides parallel to the axes.
    const Vec3 a = map(plan.stock->min), b = map(plan.stock->max);
    plan.stock = bbox_Union({a, a}, {b, b});
  }
};

// Changes.

void Move(const Vec3 &way, Task &task) {
  // The limits of a fourth axis cut lie along X, so they follow that share of the way, while its
  // clearance is a height like any other. Values that aren't set stay unset and are left to the
  // program to find.
  const double height = task.type == FourthAxisFinishing ? way.x : way.z;
  if (task.heights.top) *task.heights.top += height;
  if (task.heights.bottom) *task.heights.bottom += height;
  if (task.clearance) *task.clearance += way.z;
}

// The document moves its geometry and its setup; the plan then has to move each number that is
// given in the world.
void LocateAll(const Vec3 &way, Walk &walk) {
  walk.doc.database.TransformObjects(kAllObjects, MoveBy{way});
  walk.doc.setup.MoveAlong(way);
  const auto move = [&](const Vec3 &point) { return point + way; };
  walk.MapPart(move);
  walk.MapStock(move);
  Blueprint &plan = walk.plan;
  for (std::size_t i = 0; i < plan.tasks.size(); ++i) {
    plan.tasks[i].zero += way;
    // Behind a zero the heights are counted from it. The zero has moved already, so moving them as
    // well would shift the cut twice.
    if (!plan.CountsFromZero(i)) Move(way, plan.tasks[i]);
  }
  // The axis goes along only if some task turns the table; otherwise its place stays as the
  // machine has it.
  if (std::ranges::any_of(plan.tasks, &Task::TurnsTheTable)) plan.machine.primaryCentre += way;
  if (plan.CountsFromZero(walk.doc.GetOperationsBefore(nullptr).size())) return;  // where the next one would go
  Move(way, plan.next);
  for (auto &[type, heights] : plan.nextHeights) {
    // Wrapped into a task so that Move can tell by the type whether the heights run along X or Z.
    Task task{.type = type, .heights = heights};
    Move(way, task);
    heights = task.heights;
  }
}

// It goes on with the tool and the feeds of its last cut.
void Reopen(Walk &walk) {
  // The caller must have saved the part under this name. The loop ends with the values of the last
  // cut; without any cut the tool is the first and the feed stays as it was.
  EXPECT_OK(walk.doc.OpenPath(TempPath("part.qxp")));
  walk.ForgetPart();
  Task &next = walk.plan.next;
  next.tool = 0;
  for (const Task &task : walk.plan.tasks) {
    if (IsCut(task)) std::tie(next.tool, next.feed) = std::tie(task.tool, task.feed);
  }
}

// The user lets zeros that lie on the stock go along.
void ChangeStock(Walk &walk, const std::function<void()> &change) {
  std::optional<BoundingBox> &stock = walk.plan.stock;
  // Reads the stock anew at each call: before the change it gives the old places, after it the new
  // ones.
  const auto placeAt = [&](const Vec3 &share) {
    const Vec3 size = bbox_Size(*stock);
    return stock->min + Vec3{share.x * size.x, share.y * size.y, share.z * size.z};
  };
  for (Task &task : walk.plan.tasks) {
    // Without stock the places found earlier are kept, so zeros still follow when a stock is set
    // again later.
    if (!stock) break;  // the last places count
    task.placeOnStock.reset();
    for (int place = 0; place < 27; ++place) {
      // Goes through corners, middles of edges and faces, and the centre. Place 14 gives 14 % 3 =
      // 2, 14 / 3 % 3 = 1 and 14 / 9 = 1, thus the shares 1, 0.5 and 0.5: the middle of the face
      // at the largest X.
      const Vec3 share{place % 3 / 2.0, place / 3 % 3 / 2.0, place / 9 / 2.0};
      if (IsNear(task.zero, placeAt(share))) task.placeOnStock = share;
    }
  }
  // Places must be noted before the change and followed after it, just as the plan does on both
  // sides of this.
  zeros_NotePlaces(walk.doc);
  change();
  zeros_FollowStock(walk.doc);
  for (Task &task : walk.plan.tasks) {
    if (stock && task.placeOnStock) task.zero = placeAt(*task.placeOnStock);
  }
}

struct Change {
  const char *name;
  std::function<void(Walk &)> make;
};

// Each entry does one thing to the document by the calls that a user's action would lead to, and
// works out the result for the plan on its own. Entries that change nothing in the plan claim that
// the program stays the same.
const Change kChanges[] = {
    {"Locate all Geometry",
     [](Walk &w) {
       LocateAll({w.Some(-40, 40), w.Some(-40, 40), w.Some(-40, 40)}, w);
     }},
    {"Locate all Geometry, and Undo",
     [](Walk &w) {
       const Vec3 way{w.Some(-40, 40), w.Some(-40, 40), w.Some(-40, 40)};
       LocateAll(way, w);
       // Every number that the first move shifted in the plan must come back too, proposals
       // included.
       LocateAll(-way, w);
     }},
    {"Translate Selection",
     [](Walk &w) {
       // Only the geometry moves; stock, zeros and heights stay. Z is 0, so typed heights still
       // fit the part.
       const Vec3 way{w.Some(-9, 9), w.Some(-9, 9), 0};
       w.doc.database.TransformObjects(kAllObjects, MoveBy{way});
       w.MapPart([&](const Vec3 &point) { return point + way; });
     }},
    {"Orient all Geometry",
     [](Walk &w) {
       // Half a turn about Y through the middle of the geometry: X and Z change sign, and that
       // middle becomes the origin.
       const CoordFrame frame{bbox_Centre(w.doc.GetGeometryBoundingBox()), {-kAxisX, kAxisY, -kAxisZ}};
       w.doc.database.TransformObjects(kAllObjects, MapByFrame{FrameMapping::ToLocal, frame});
       w.doc.setup.TurnAlong(FrameMapping::ToLocal, frame);
       const auto map = [&](const Vec3 &point) { return ToLocal(frame, point); };
       w.MapPart(map);
       w.MapStock(map);
       // Seen from above, a part turned over has its closed curves running the other way round.
       // Reversing the points restores the direction they had.
       for (std::vector<Vec3> &curve : w.plan.curves) std::ranges::reverse(curve);
     }},
    {"a curve moves",
     [](Walk &w) {
       const int index = w.AnyCurve();
       const Vec3 way{w.Some(-2, 2), w.Some(-2, 2), 0};
       w.doc.database.TransformList({&w.Curve(index)}, MoveBy{way});
       for (Vec3 &point : w.plan.curves[index]) point += way;
     }},
    {"a curve is mirrored",
     [](Walk &w) {
       const int index = w.AnyCurve();
       const double y = bbox_Centre(w.Curve(index).GetBoundingBox()).y;
       w.doc.database.TransformList({&w.Curve(index)}, MirrorAt{MirrorPlane::XZ, {0, y, 0}});
       // Mirrored at its own middle, the curve stays in its place: the line from Y = 2 to Y = 6
       // has y = 4, so its ends become 6 and 2. The points are then reversed, as a mirror changes
       // the sense of a closed curve.
       for (Vec3 &point : w.plan.curves[index]) point.y = 2 * y - point.y;
       std::ranges::reverse(w.plan.curves[index]);
     }},
    {"the curves come in again",
     [](Walk &w) {
       // Part makes three curves, so this can take effect once in a job.
       if (w.plan.curves.size() > 3) return;  // of what lies there twice one comes in
       ObjectList added;
       EXPECT_OK(w.doc.regionMan.ExportRegions(TempPath("curves.mrg")));
       EXPECT_OK(w.doc.regionMan.ImportCurves(TempPath("curves.mrg"), added));
       EXPECT_EQ(added.size(), w.plan.curves.size());
       std::vector<std::vector<Vec3>> same = w.plan.curves;
       // Joining puts the open ones first.
       std::ranges::stable_partition(same,
                                     [](const std::vector<Vec3> &curve) { return curve.front() != curve.back(); });
       w.plan.curves.insert(w.plan.curves.end(), same.begin(), same.end());
     }},
    {"a taller part",
     [](Walk &w) {
       // Only the surface rises, from a peak of 8 units to one of 10 the first time; curves, stock
       // and typed heights stay where they are.
       for (Triangle &triangle : w.plan.surface) {
         for (Vec3 &corner : triangle) corner.z += 2 * w.plan.Unit();
       }
       w.doc.database.DeleteObjects(w.doc.database.GetObjects(kAllSurfaces), Force::Yes);
       w.doc.database.AddObject(w.doc.database.CreateSurface(MeshOf(w.plan.surface)));
     }},
    {"another stock",
     [](Walk &w) {
       BoundingBox box = w.doc.GetGeometryBoundingBox();
       // The box is as wide as the geometry and stands 1 to 9 units above it.
       box.max.z += w.Some(1, 9);
       ChangeStock(w, [&] {
         SetBoxStock(box, w.doc);
         w.plan.stock = box;
       });
     }},
    {"no stock",
     [](Walk &w) {
       ChangeStock(w, [&] {
         w.doc.simulation.SetStock(nullptr);
         w.plan.stock.reset();
       });
     }},
    {"the stock moves",
     [](Walk &w) {
       const Vec3 way{w.Some(-2, 2), w.Some(-2, 2), w.Some(0, 2)};
       ChangeStock(w, [&] {
         w.doc.simulation.MoveStock(way);
         w.MapStock([&](const Vec3 &point) { return point + way; });
       });
     }},
    {"a larger tool",
     [](Walk &w) {
       // The size is set, not multiplied, so a second time leaves it at 1.5 units. The text takes
       // the diameter, hence twice the radius.
       w.plan.radii[1] = 1.5 * w.plan.Unit();
       ToolEntry &tool = *bslist_GetAt(w.doc.tools, 1);
       Owned<ToolEntry> larger = ParseToolEntry("ball:" + text_Fixed(2 * w.plan.radii[1], 6));
       Tool_Record(*larger).toolNumber = Tool_Record(tool).toolNumber;
       Tool_Record(*larger).id = NextObjectId();
       // Only the mill inside the entry is replaced. The entry itself stays, because operations
       // point to it.
       tool.mill = std::move(larger->mill);
     }},
    {"another tool",
     [](Walk &w) {
       const int index = w.Any(IsCut);
       if (index < 0) return;
       MopRecord &op = w.Operation(index);
       // The number is drawn once and goes into the plan on the way, so both sides get the same
       // tool. The new stamp marks the choice as changed.
       op.tool = bslist_GetAt(w.doc.tools, w.plan.tasks[index].tool = w.random.Int(0, 1));
       op.toolStamp = NextObjectId();
     }},
    {"another feed",
     [](Walk &w) {
       const int index = w.Any(IsCut);
       if (index < 0) return;
       w.Operation(index).feeds->cutFeed = w.plan.tasks[index].feed = w.random.Int(1, 9) * 100;
       w.Operation(index).feeds->id = NextObjectId();
     }},
    {"an absolute clearance",
     [](Walk &w) {
       const int index = w.Any([](const Task &task) { return IsCut(task) && task.type != FourthAxisFinishing; });
       if (index < 0) return;
       MopClearanceParams &clearance = *w.Operation(index).clearance;
       // Added to a height in the operation's own frame, so the clearance lies well above the part
       // behind a zero as well.
       w.plan.tasks[index].clearance = clearance.clearanceZ = w.SomeHeight(&w.Operation(index)) + w.Some(20, 30);
       clearance.clearanceMode = ClearanceMode::Absolute;
       clearance.id = NextObjectId();
     }},
    {"typed heights",
     [](Walk &w) {
       const int index = w.Any([](const Task &task) { return IsCut(task) && task.type != FourthAxisFinishing; });
       if (index < 0) return;
       Task &task = w.plan.tasks[index];
       // The two heights are drawn apart, so the bottom may come out above the top: with a part
       // top of 8, 8 - 3 = 5 against 8 - 0 - 1 = 7. Whatever comes of that must be the same in
       // both documents.
       task.heights = {w.SomeHeight(&w.Operation(index)), w.SomeHeight(&w.Operation(index)) - w.Some(1, 3)};
       w.Edit(index, SheetOutcome::Save);
     }},
    {"typed limits",
     [](Walk &w) {
       const int index = w.Any([](const Task &task) { return task.type == FourthAxisFinishing; });
       if (index < 0) return;
       Task &task = w.plan.tasks[index];
       const double low = w.doc.GetGeometryBoundingBox().min.x;
       // Counted from the lower X end of the geometry, wherever earlier changes have moved it; 10
       // at least against 8 at most keeps them in order.
       task.heights = {low + w.Some(10, 20), low + w.Some(2, 8)};
       w.Edit(index, SheetOutcome::Save);
     }},
    {"other regions",
     [](Walk &w) {
       const int index = w.Any([](const Task &task) { return !task.curves.empty(); });
       if (index < 0) return;
       w.plan.tasks[index].curves = {w.AnyCurve()};
       mop_SetRegions(w.Operation(index), {w.Curve(w.plan.tasks[index].curves[0]).GetTrace()});
     }},

    {"a task is selected",
     [](Walk &w) {
       const int index = w.Any([](const Task &) { return true; });
       if (index < 0) return;
       // Selecting the current task again must not bring back its values over proposals chosen in
       // the meantime.
       if (w.doc.GetCurrentOperation() != &w.Operation(index)) w.TakeOver(w.plan.tasks[index]);
       w.doc.SetCurrentOperation(&w.Operation(index));
     }},
    {"the next tool",
     [](Walk &w) { w.doc.currentTool = bslist_GetAt(w.doc.tools, w.plan.next.tool = w.random.Int(0, 1)); }},
    {"the next curves",
     [](Walk &w) {
       w.plan.next.curves = {w.AnyCurve()};
       w.doc.database.SelectCurves({&w.Curve(w.plan.next.curves[0])});
     }},
    {"the next feed", [](Walk &w) { w.doc.GetDefaults().feeds.cutFeed = w.plan.next.feed = w.random.Int(1, 9) * 100; }},
    {"the next clearance",
     [](Walk &w) {
       MopClearanceParams &clearance = w.doc.GetDefaults().clearance;
       // Higher than the clearances typed elsewhere, 80 to 90 units, so a next task that ignored
       // it would differ in its program.
       w.plan.next.clearance = clearance.clearanceZ = w.Some(80, 90);
       clearance.clearanceMode = ClearanceMode::Absolute;
     }},

    {"a task is deleted",
     [](Walk &w) {
       const int index = w.Any([](const Task &) { return true; });
       if (index < 0) return;
       w.doc.RemoveOperation(&w.Operation(index));
       w.plan.tasks.erase(w.plan.tasks.begin() + index);
     }},
    {"a task moves to the front",
     [](Walk &w) {
       const int index = w.Any([](const Task &) { return true; });
       if (index < 0) return;
       w.PutInFront(w.doc.RemoveOperation(&w.Operation(index)));
       // With index 2, the order A, B, C becomes C, A, B, as when the third operation is taken out
       // and put in front.
       std::rotate(w.plan.tasks.begin(), w.plan.tasks.begin() + index, w.plan.tasks.begin() + index + 1);
     }},
    {"a task is pasted",
     [](Walk &w) {
       const int index = w.Any(IsCut);
       if (index < 0) return;
       // The task is copied with its numbers unchanged, although another zero may apply to them at
       // the front.
       w.PutInFront(mop_CopyOp(w.Operation(index)));
       w.plan.tasks.insert(w.plan.tasks.begin(), Task(w.plan.tasks[index]));
     }},
    {"a new task",
     [](Walk &w) {
       Task task{.type = HorizontalFinishing, .tool = w.random.Int(0, 1), .feed = w.Some(10, 20)};
       w.doc.SetCurrentOperation(nullptr);
       task.heights.top = w.SomeHeight(nullptr);
       Choose(task, w.doc);
       // Must make no difference for a cut: the plan appends the task either way.
       w.doc.zeroGoesFirst = w.random.Chance();  // the list's head is selected
       AddTask(task, Typed::Heights, w.doc);
       w.doc.zeroGoesFirst = false;
       w.plan.tasks.push_back(task);
       w.Confirm(task);
     }},
    {"a zero, in front if it is the first",
     [](Walk &w) {
       const Task task{.type = SetMcs, .zero = {w.Some(0, 9), w.Some(0, 9), w.Some(0, 9)}};
       w.doc.SetCurrentOperation(nullptr);
       w.doc.zeroGoesFirst = true;
       AddTask(task, Typed::Heights, w.doc);
       w.doc.zeroGoesFirst = false;
       // Only a zero that stands first sends the new one to the end; one further back doesn't.
       const bool isSecond = !w.plan.tasks.empty() && w.plan.tasks.front().type == SetMcs;
       w.plan.tasks.insert(isSecond ? w.plan.tasks.end() : w.plan.tasks.begin(), task);
       // No cut, so it leaves only its empty list of curves to the next task.
       w.TakeOver(task);
     }},
    {"another zero, or another turn",
     [](Walk &w) {
       const int index = w.Any(IsSetup);
       if (index < 0) return;
       Task &task = w.plan.tasks[index];
       // At least one unit, so the zero really changes. Having been typed, it is no longer tied to
       // its old place on the stock.
       task.zero.x += w.Some(1, 9);
       task.placeOnStock.reset();
       task.turn = w.random.Int(0, 3) * 90;
       w.Edit(index, SheetOutcome::Generate);
     }},

    {"another axis",
     [](Walk &w) {
       // A copy from before the change, which rotary_FollowMachine needs beside the new record to
       // see what has changed.
       const MachineRecord before = w.doc.machine;
       w.doc.machine.primaryCentre = w.plan.machine.primaryCentre = {0, w.Some(0, 9), w.Some(-9, 0)};
       rotary_FollowMachine(before, w.doc);
     }},
    {"another place to change tools",
     [](Walk &w) {
       const MachineRecord before = w.doc.machine;
       w.doc.machine.toolChangePoint = w.plan.machine.toolChangePoint = {0, 0, w.Some(50, 90)};
       rotary_FollowMachine(before, w.doc);
     }},
    {"the other programmed point",
     [](Walk &w) {
       const bool atTip = w.plan.point == ProgrammedPoint::ToolTip;
       w.plan.point = atTip ? ProgrammedPoint::ToolCentre : ProgrammedPoint::ToolTip;
       mopedit_SetProgrammedPoint(w.plan.point, w.doc);
     }},
    {"lines for arcs",
     [](Walk &w) {
       // There is no way back in the table, so the rest of the walk goes on with lines.
       w.plan.keepsArcs = false;
       mopedit_SetKeptArcs(0, w.doc);
     }},

    {"a sheet is cancelled",
     [](Walk &w) {
       const int index = w.Any(IsCut);
       if (index < 0) return;
       EXPECT_EQ(w.doc.mopMan.EditOperation(w.Operation(index), Sheet(SheetOutcome::Cancel)), Status::Aborted);
       // Even a cancelled sheet leaves the tool of its task as the next one. The rest of the plan
       // stays, the task itself included.
       w.plan.next.tool = w.plan.tasks[index].tool;
     }},
    {"the other units, and back",
     [](Walk &w) {
       w.doc.SetUnitMode(w.plan.units == UnitMode::Inch ? UnitMode::Millimetre : UnitMode::Inch);
       w.doc.SetUnitMode(w.plan.units);
       // Changing the units empties the job, and changing back doesn't restore it. The proposals
       // for the next task must survive both conversions.
       w.plan.tasks.clear();
     }},
    {"its own knowledge base",
     [](Walk &w) {
       if (w.Any([](const Task &task) { return !task.curves.empty(); }) >= 0) return;
       EXPECT_OK(w.doc.fileMan.SaveKnowledgeBase(TempPath("base.qkb")));
       EXPECT_OK(w.doc.fileMan.LoadKnowledgeBase(TempPath("base.qkb")));
       // Loading the base puts the first tool up as the next one; the tasks themselves must come
       // through unchanged.
       w.plan.next.tool = 0;
     }},

    {"Generate",
     [](Walk &w) {
       const int index = w.Any([](const Task &) { return true; });
       // The outcome doesn't matter here, since some tasks can't be made. Generating early must
       // only leave no trace in the final program.
       if (index >= 0) (void)w.doc.mopMan.RegenerateOperation(w.Operation(index));
     }},
    {"Generate All", [](Walk &w) { w.doc.mopMan.GenerateAll(); }},
    {"Simulate To End", [](Walk &w) { w.doc.mopMan.SimulateOperations(w.doc.GetSelectedOrAllOperations()); }},

    {"Save and Open",
     [](Walk &w) {
       EXPECT_OK(w.doc.SaveTo(TempPath("part.qxp")));
       Reopen(w);
     }},
    {"Save, New and Open",
     [](Walk &w) {
       EXPECT_OK(w.doc.SaveTo(TempPath("part.qxp")));
       w.doc.New();
       // Reopen takes the feed from the last cut. In a job without any cut the plan keeps its old
       // one, so the emptied document has to be given the same.
       w.doc.GetDefaults().feeds = FeedsOf(w.plan.next);
       Reopen(w);
     }},
    {"another part is opened",
     [](Walk &w) {
       // Starting each triangle at its next corner leaves the shape and the side it faces alone,
       // though the file gets other contents.
       for (Triangle &triangle : w.plan.surface) std::ranges::rotate(triangle, triangle.begin() + 1);
       EXPECT_OK(w.doc.OpenPath(WriteTempFile("part.stl", BinaryStlOf(w.plan.surface))));
       // The file brings only the surface, so the curves are added again in the order of the plan.
       for (const std::vector<Vec3> &curve : w.plan.curves) w.doc.database.AddObject(MakeCurve(curve, w.doc));
       w.plan.tasks.clear();
       w.plan.stock.reset();
       w.plan.machine.primaryCentre = {};
       w.ForgetPart();
     }},
    {"New, and another job",
     [](Walk &w) {
       w.doc.New();
       Blueprint next = Part(w.plan.units, kJobs[w.random.Int(0, std::size(kJobs) - 1)]);
       // These two are settings of the program and outlast the part, so the plan for the new job
       // must carry them over.
       std::tie(next.point, next.keepsArcs) = std::tie(w.plan.point, w.plan.keepsArcs);
       w.Begin(next);
     }},
};

// The comparison.

std::optional<std::string> TextOf(CLumDoc &doc, MopRecord &op) {
  // Each operation is written as a program of its own, so a difference can be laid to one task.
  // The text before STKBOX is cut off and takes no part in the comparison.
  OperationSelection one;
  ring_Append(one, &op);
  OutputFile file;
  if (mop_WriteAptProgram(file, {.box = {{}, {}}, .metric = doc.IsMetric()}, doc.machine, one) != Status::Ok)
    return std::nullopt;
  const std::string text = file.Bytes();
  return text.substr(text.find("STKBOX"));
}

// Numbers may differ by what rounding leaves.
bool IsSameLine(std::string_view a, std::string_view b) {
  if (a == b) return true;
  while (!a.empty() || !b.empty()) {
    const std::string_view left = MStr_TakeField(',', a), right = MStr_TakeField(',', b);
    // For "GOTO/1.5" the number begins behind the slash. A field without one gives npos, and npos
    // + 1 is 0, so it is read from its start.
    const auto number = [](std::string_view field) { return text_ParseDouble(field.substr(field.find('/') + 1)); };
    const std::optional<double> x = number(left), y = number(right);
    // With 1.0000 against 1.0004 the lines count as the same, with 1.002 they don't. A field that
    // only one line has is empty on the other side and makes a difference, unless it is empty
    // itself.
    if (left != right && !(x && y && std::abs(*x - *y) < 1e-3)) return false;
  }
  return true;
}

std::string FirstDifference(std::string_view a, std::string_view b) {
  // Runs until both texts are used up, so lines that only the longer one has are reported too.
  while (!a.empty() || !b.empty()) {
    const std::string_view left = MStr_TakeField('\n', a), right = MStr_TakeField('\n', b);
    if (!IsSameLine(left, right)) return std::string(left) + " instead of " + std::string(right);
  }
  return {};
}

// A task that can't be made now has no text. Each is outdated first: with only other feeds it would keep its toolpath,
// which may still come down above stock that is gone.
std::vector<std::optional<std::string>> Generated(CLumDoc &doc) {
  std::vector<std::optional<std::string>> texts;
  for (const Owned<MopRecord> &op : doc.GetOperationRing()) {
    part_Outdate(*op);
    // In the order of the ring, as a task may depend on the stock that those before it leave.
    const bool good = doc.mopMan.RegenerateOperation(*op) == Status::Ok;
    texts.push_back(good ? TextOf(doc, *op) : std::nullopt);
  }
  return texts;
}

// Of any kind that was made before, with what the document proposes; the plan must know that too.
void AddNextTask(Walk &walk) {
  Task task = walk.plan.next;
  const bool isBehindZero = walk.plan.CountsFromZero(walk.plan.tasks.size());
  // Begins with a kind that needs no curves, so there is something to choose even if no cut was
  // made before.
  std::vector<std::pair<MopType, Heights>> kinds{{HorizontalFinishing, {}}};
  for (const auto &[type, heights] : walk.plan.nextHeights) {
    if (type == HorizontalFinishing) kinds.front().second = heights;
    const bool needsCurves = type == Profiling || type == Pocketing || type == Engraving;
    if (needsCurves && (task.curves.empty() || (heights.top && isBehindZero))) continue;  // it may lose the top
    kinds.push_back({type, heights});
  }
  std::tie(task.type, task.heights) = kinds[walk.random.Int(0, std::ssize(kinds) - 1)];
  walk.doc.SetCurrentOperation(nullptr);
  // Nothing is typed: the document fills in its own proposals, while the plan uses what it has
  // noted in next and nextHeights. A value that was taken over wrongly thus shows up as a
  // different program.
  AddTask(task, Typed::Nothing, walk.doc);
  walk.plan.tasks.push_back(task);
}

// True when all could be made. One that can't be keeps its old toolpath, which those behind it count on.
bool Compare(Walk &walk) {
  CLumDoc fresh(SetupForTests());
  // The fresh document sees only the plan and none of the changes, so whatever the walked one has
  // kept by mistake stands out.
  MakeFrom(walk.plan, fresh);
  const auto texts = Generated(walk.doc), expected = Generated(fresh);
  EXPECT_EQ(texts.size(), expected.size());
  // Stops at the shorter list; a difference in length has been reported just before.
  for (std::size_t i = 0; i < std::min(texts.size(), expected.size()); ++i) {
    const int type = static_cast<int>(walk.plan.tasks[i].type);
    EXPECT_EQ(texts[i].has_value(), expected[i].has_value()) << "task " << i << " of type " << type;
    if (!texts[i] || !expected[i]) return false;
    EXPECT_EQ(FirstDifference(*texts[i], *expected[i]), "") << "task " << i << " of type " << type;
  }
  return true;
}

// Of the tool's way in the world.
BoundingBox BoxOfWay(CLumDoc &doc) {
  BoundingBox box;
  for (const Owned<MopRecord> &op : doc.GetOperationRing()) {
    EXPECT_OK(doc.mopMan.RegenerateOperation(*op));
    if (!op->toolpath) continue;
    for (const ClsRecord &record : op->toolpath->records) {
      if (!record.IsPosition()) continue;
      // Positions are stored in the system of the toolpath, which moves with a zero. Only in the
      // world can the ways before and after be compared.
      const Vec3 point = ToWorld(op->toolpath->msys, record.position());
      box = bbox_Union(box, {point, point});
    }
  }
  return box;
}

TEST(Locating, LeavesTheCutOnThePart) {
  Random random;
  User user;
  for (const UnitMode units : kUnitModes) {
    for (const std::vector<Task> &job : kJobs) {
      SCOPED_TRACE("job " + std::to_string(&job - kJobs));
      // Filled up for each job, so that questions asked in an earlier one can't use up the
      // answers.
      user.answers.assign(100, Answer::Yes);
      Walk walk(random, Part(units, job));
      const BoundingBox before = BoxOfWay(walk.doc);
      // At least 8 units along each axis, far more than the tolerance of one, so an axis that
      // didn't go along is noticed.
      const Vec3 way{walk.Some(-40, -8), walk.Some(8, 40), walk.Some(-40, -8)};
      LocateAll(way, walk);
      const BoundingBox after = BoxOfWay(walk.doc);
      const double tolerance = walk.plan.Unit();  // a turn of 180 degrees may go either way round
      EXPECT_TRUE(IsNear(after.min - way, before.min, tolerance));
      EXPECT_TRUE(IsNear(after.max - way, before.max, tolerance));
    }
  }
}

TEST(Sequences, GiveTheProgramOfTheSamePartMadeFromNothing) {
  Random random;
  User user;
  CutSim_FillHostTable();
  const int rounds = Trials(250);
  int complete = 0;
  for (int round = rounds; round > 0; --round) {
    user.answers.assign(100, Answer::Yes);
    const UnitMode units = kUnitModes[random.Int(0, 1)];
    Walk walk(random, Part(units, kJobs[random.Int(0, std::size(kJobs) - 1)]));
    std::string names;
    for (int i = random.Int(1, 5); i > 0; --i) {
      const Change &change = kChanges[random.Int(0, std::size(kChanges) - 1)];
      names += std::string(names.empty() ? "" : "; ") + change.name;
      change.make(walk);
    }
    SCOPED_TRACE(names);
    // Comes last, after all changes, to test the proposals that they have left as well.
    AddNextTask(walk);
    complete += Compare(walk);
  }
  // Compare ends early at a task that can't be made. If that happened in more than half of the
  // rounds, the test would pass while comparing little.
  EXPECT_GE(2 * complete, rounds) << "too few jobs in which all can be made";
}

// What the last one that was cut leaves.
std::vector<float> HeightsLeft(CLumDoc &doc) {
  // Without a current operation the stock is restored as it is after the last one. The heights are
  // returned as a copy, so the next simulation doesn't alter them.
  doc.SetCurrentOperation(nullptr);
  doc.simulation.RestoreOperationStock();
  return doc.GetStock()->SimulatedMap()->heights;
}

// Whatever was done since the stock was cut last.
TEST(Sequences, SimulateToEndLeavesWhatCuttingAllAnewDoes) {
  Random random;
  User user;
  CutSim_FillHostTable();
  for (int round = Trials(40); round > 0; --round) {
    user.answers.assign(100, Answer::Yes);
    Walk walk(random, Part(kUnitModes[random.Int(0, 1)], kJobs[random.Int(0, std::size(kJobs) - 1)]));
    CLumDoc &doc = walk.doc;
    const auto simulateToEnd = [&] { doc.mopMan.SimulateOperations(mop_SelectAll(doc.GetOperationRing())); };
    // Cuts the stock once before the changes, so that there are results which the changes have to
    // make invalid.
    doc.mopMan.GenerateAll();
    simulateToEnd();
    std::string names;
    for (int i = random.Int(1, 4); i > 0; --i) {
      const Change &change = kChanges[random.Int(0, std::size(kChanges) - 1)];
      names += std::string(names.empty() ? "" : "; ") + change.name;
      change.make(walk);
    }
    // The changes may have deleted every task or taken the stock away, and then there is nothing
    // to compare.
    if (!doc.simulation.EnsureModel() || doc.GetOperationRing().empty()) continue;
    simulateToEnd();
    const std::vector<float> heights = HeightsLeft(doc);
    EXPECT_OK(doc.simulation.SimulateUpTo(*doc.GetOperationRing().back()));
    // Compared without a tolerance: both runs cut the same toolpaths into the same stock, so even
    // the last bit has to agree.
    EXPECT_TRUE(HeightsLeft(doc) == heights) << names;
  }
}

}  // namespace
