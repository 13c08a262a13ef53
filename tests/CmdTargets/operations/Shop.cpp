/*
 * Builds a small part with a surface, curves, a stock and tools, and defines operations on it as a
 * user would. Define first lets Prepare set the current tool and the selected curves, then opens
 * the sheet, where SetValues fills in coarse values before the caller's own function runs. Sheet
 * takes the place of the user at the dialog and returns a fixed button. Lengths are written in
 * millimetres and multiplied by `unit`, so a part in inches has the same size as a metric one.
 */
#include "CmdTargets/operations/Shop.h"

#include "CmdTargets/part/SamplePart.h"
#include "cfiles/base/text/text.h"
#include "cfiles/base/util.h"
#include "cfiles/machining/MopProgram.h"
#include "cfiles/machining/MopProgramPath.h"
#include "cfiles/mesh/shapes.h"
#include "cfiles/trace/figures.h"
#include "support/check.h"
#include "support/files.h"

namespace {

// As a part file keeps them.
Vec3 InFloats(const Vec3 &point) { return {float(point.x), float(point.y), float(point.z)}; }

Soup Hills(double height, double unit) {
  Soup soup = HeightFieldSoup(30, 10, [&](double x, double y) {
    // The distance from the middle is the larger of the X and Y offsets: up to 6 the hill is level
    // on top, and from there it falls to its foot at 9. With a height of 6 the surface runs from
    // -3 to 3.
    const double ridge = std::clamp((9 - std::max(std::abs(x - 15), std::abs(y - 15))) / 3, 0.0, 1.0);
    return height * (ridge - 0.5);
  });
  for (Triangle &triangle : soup) {
    // Y is centred and shrunk from 0 to 30 into -12 to 12, the same edges as the stock has, whose
    // corners are rounded to floats as well.
    for (Vec3 &corner : triangle) corner = InFloats(Vec3{corner.x, (corner.y - 15) * 0.8, corner.z} * unit);
  }
  return soup;
}

}  // namespace

OperationSheet Sheet(SheetOutcome button, std::function<void(MopBlocks &)> set) {
  // The button and `set` are copied into the sheet, but what `set` itself holds by reference must
  // outlive it. `set` runs whichever button follows, Cancel too.
  return [=](MopType, MopBlocks &blocks, const MopSheetRequest &) {
    if (set) set(blocks);
    return button;
  };
}

Shop::Shop(PartModel &model, CMopMan &manager, double height)
    : part(model), mopMan(manager), unit(model.IsMetric() ? 1 : 1 / kMillimetresPerInch) {
  MDataBase &database = part.database;
  // The curves lie level with the top of the hills.
  const auto at = [&](double x, double y) { return Vec3{x, y, height / 2} * unit; };
  const auto add = [&](Owned<Trace> trace) { return &database.AddObject(database.CreateCurve(std::move(trace))); };
  database.AddObject(database.CreateSurface(MeshOf(Hills(height, unit))));
  square = add(Rectangle(at(1, -11), at(29, 11)));
  circle = add(Circle(at(15, 0), 7 * unit));
  left = add(Polyline({at(4, -6), at(26, -6)}));
  right = add(Polyline({at(4, 5), at(26, 6)}));
  SetBoxStock({InFloats(Vec3{0, -12, -height / 2 - 1} * unit), InFloats(Vec3{30, 12, height / 2 + 2} * unit)}, part);
  flat = Tool("flat", {4});
  ball = Tool("ball", {3});
  thread = Tool("thread", {4, 1});
  drill = Tool("drill", {3});
  tap = Tool("tap", {3, 0.5});
  bore = Tool("bore", {4});
  backBore = Tool("backbore", {4});
  part.GetDefaults().feeds = {.spindleSpeed = 2000,
                              .plungeFeed = 90,
                              .approachFeed = 150,
                              .engageFeed = 120,
                              .cutFeed = 200,
                              .retractFeed = 300,
                              .departureFeed = 400,
                              .transferAtRapid = 1};
}

ToolEntry *Shop::Tool(const char *word, std::vector<double> sizes) {
  std::string text = word;
  for (const double size : sizes) text += ":" + text_Fixed(size * unit);
  return AddTool(text, part);
}

void Shop::Prepare(MopType type) {
  using enum MopType;
  ObjectList curves;
  part.currentTool = flat;
  switch (type) {
    case Drilling: part.currentTool = drill; break;
    case Tapping: part.currentTool = tap; break;
    case Boring: part.currentTool = bore; break;
    case ReverseBoring: part.currentTool = backBore; break;
    case ThreadMilling: part.currentTool = thread; break;
    case HorizontalRoughing:
    case PlungeRoughing:
    case Facing:
    case Pocketing:
    case AdvancedPocketing:
    case Profiling:
    case AdvancedProfiling:
    case HolePocketing: break;
    // A kind without a case here gets the ball, and one without a case in the second switch gets
    // no curves, so a new kind needs a look at both.
    default: part.currentTool = ball;
  }
  switch (type) {
    case Facing:
    case Pocketing:
    case AdvancedPocketing:
    case Profiling:
    case AdvancedProfiling:
    case ReMachining:
    case PocketFinishing:
    case PlungeReRoughing: curves = {square}; break;
    case Drilling:
    case Tapping:
    case Boring:
    case ReverseBoring:
    case ThreadMilling:
    case HolePocketing:
    case RadialMachining:
    case SpiralMachining: curves = {circle}; break;
    case Engraving:
    case CurveMachining:
    case FourthAxisEngraving: curves = {left}; break;
    case Between2Curves: curves = {left, right}; break;
    default: break;
  }
  part.database.SelectCurves(curves);
}

void Shop::SetValues(MopType type, MopBlocks &blocks) const {
  if (blocks.rotation) std::tie(blocks.rotation->angle, blocks.rotation->direction) = std::pair(10, 1);
  if (blocks.hole) blocks.hole->drillDepth = 5 * unit;
  if (type == MopType::Tapping) blocks.hole->tapOption = ClsTapVariant::User1;
  if (blocks.mcsFrame) blocks.mcsFrame = CoordFrame{Vec3{2, 1, -1} * unit, OddFrame().axes};
  if (!blocks.strategy) return;
  MopCutParams &cut = blocks.strategy->cut;
  cut.intol = cut.outtol = 0.1 * unit;
  if (type == MopType::ThreadMilling) {
    cut.threadDiameter() = 10 * unit;
    cut.threadLength() = 2 * unit;
    return;
  }
  if (type == MopType::ReversePostMilling) {
    const std::string moves = text_Format("GOTO/%f,0,0\nGOTO/%f,%f,0\n", 4 * unit, 26 * unit, 5 * unit);
    EXPECT_OK(mop_SetProgramPath(WriteTempFile("given.cls", moves), cut));
    return;
  }
  cut.stepoverMode = StepoverMode::Percent;
  cut.stepoverPercent = 60;
  cut.roughDepth = unit;
  cut.holeDepth = 5 * unit;
  // Three is those 2 and the roughDepth of 1 together, so a single step is enough.
  cut.roughStepdown = 3 * unit;  // the stock stands 2 above the curves
  // The earlier tool of 8 is wider than the ball of 3 that Prepare gives these kinds, so it can
  // have left corners for the ball to cut.
  if (type == MopType::ReMachining || type == MopType::ValleyReMachining) cut.refToolDiameter = 8 * unit;
  if (type == MopType::ReMachining) cut.pattern = static_cast<CutPattern>(ReferenceKind::StockOffset);
}

Status Shop::Define(MopType type, SheetOutcome button, std::function<void(MopBlocks &)> set) {
  Prepare(type);
  return mopMan.DefineOperation(type, Sheet(button, [&](MopBlocks &blocks) {
                                  // The caller's values come last and so win over the defaults.
                                  SetValues(type, blocks);
                                  if (set) set(blocks);
                                }));
}

std::string ClTextOf(PartModel &part) {
  OutputFile file;
  const Status status = mop_WriteAptProgram(file, {.box = {{}, {}}, .metric = part.IsMetric()}, part.machine,
                                            mop_SelectAll(part.GetOperationRing()));
  // Throws instead of returning an empty text, so that a comparison of two texts cannot pass
  // because both failed.
  if (status != Status::Ok) throw std::runtime_error("no CL text");
  return file.Bytes();
}
