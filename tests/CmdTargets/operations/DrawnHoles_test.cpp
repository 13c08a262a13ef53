/*
 * Runs hole operations on circles drawn on a plate and compares the questions put to the user with
 * what the plate's own millimetres lead to expect. RandomPlate makes the plate, OnMachine draws it
 * in a part of random unit and direction, and Make generates an operation on the circles and
 * returns the messages, from which NumberIn reads a count. The first test varies the operation and
 * the side it works from. The second varies the drill and its depth, with WidthAt as the model of
 * the tool.
 */
#include <regex>

#include "CmdTargets/operations/Shop.h"
#include "CmdTargets/part/SamplePart.h"
#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/text/text.h"
#include "cfiles/base/util.h"
#include "cfiles/toolpath/tools/DTool.h"
#include "cfiles/trace/TraceMake.h"
#include "objects/User.h"
#include "support/check.h"
#include "support/random.h"

namespace {

using enum MopType;

constexpr Vec3 kSize{100, 40, 0};

struct DrawnHole {
  double radius = 0, pocket = 0;  // its circle lies on the floor of a pocket
  double sink = 0;                // the radius of a circle round it
};

// In millimetres, drawn on its face. The blank is higher on both sides, unless the plate is a sheet.
struct Plate {
  // The skin lies above the face at z = 0, the rest below the back at z = -thickness.
  double thickness = 20, skin = 0, rest = 0;
  std::vector<DrawnHole> holes = {};
  bool hasCopies = false;  // of the circles, on the back

  // Three holes stand at x = 20, 50 and 80. No circle has a radius over 10, so neighbours keep 10
  // or more between them.
  Vec3 PlaceOf(std::size_t hole) const { return {20 + 30 * static_cast<double>(hole), 20, -holes[hole].pocket}; }
};

Plate RandomPlate(Random &random) {
  Plate plate{.thickness = random.Real(2, 25)};
  if (random.Chance()) {
    plate.skin = random.Real(0.05, std::min(0.3 * plate.thickness, 4.5));
    plate.rest = random.Real(0, std::min(0.8 * plate.thickness, 4.5));
  }
  for (int i = 0; i < 3; ++i) {
    const double pocket = random.Chance(0.3) ? random.Real(0.05, 0.3) * plate.thickness : 0;
    // A sink has a radius of at least 8, so it is never smaller than the hole inside it.
    plate.holes.push_back({random.Real(1, 8), pocket, random.Chance(0.2) ? random.Real(8, 10) : 0});
  }
  plate.hasCopies = random.Chance(0.3);
  return plate;
}

// The plate on the machine, in either unit, along any of the axes.
class OnMachine {
 public:
  OnMachine(const Plate &known, bool isTurnedOver, Random &random)
      : plate(known), isTurned(isTurnedOver), unit(random.Chance() ? 1 : 1 / kMillimetresPerInch) {
    part.SetUnitMode(unit == 1 ? UnitMode::Millimetre : UnitMode::Inch);
    const Vec3 axes[] = {kAxisX, kAxisY, kAxisZ, -kAxisX, -kAxisY, -kAxisZ};
    // The next axis in the list is never parallel to the chosen one, since the opposite of each
    // stands three places on.
    const int up = random.Int(0, 5);
    drawing.origin = random.Point(100) * unit;
    EXPECT_OK(bs_FrameFromXZ(axes[(up + 1) % 6], axes[up], drawing.axes));
    machine.origin = drawing.origin;
    // When turned over, the machine keeps the drawing's origin and x, and its z points out of the
    // back.
    EXPECT_OK(bs_FrameFromXZ(drawing.axes.x, isTurned ? -axes[up] : axes[up], machine.axes));
    DrawAll();
    BoundingBox block;
    // The frame follows the world's axes, so two opposite corners give the whole block whichever
    // way it is turned.
    bbox_AddPoint(block, At({0, 0, -plate.thickness - plate.rest}));
    bbox_AddPoint(block, At(kSize + kAxisZ * plate.skin));
    SetBoxStock(block, part);
    part.SetCurrentOperation(&part.AddOperation(::SetMcs(machine)));
  }

  // With a mill that is wider than the plate.
  void Face() {
    const double z = isTurned ? -plate.thickness : 0;
    std::vector<Vec3> ends;
    // The path runs along the middle of the plate, which is 40 wide, so a mill of 100 covers it.
    // The points are local to the machine's frame, which the operation gets below.
    for (const double x : {0.0, kSize.x}) ends.push_back(ToLocal(machine, At({x, kSize.y / 2, z})));
    Owned<MopRecord> op = CutThrough("Face", AddTool(text_Format("flat:%g", 100 * unit), part), ends);
    op->toolpath->msys = machine;
    part.SetCurrentOperation(&part.AddOperation(std::move(op)));
  }

  // What Generate says.
  std::string Make(MopType type, ToolEntry *tool, const std::function<void(MopBlocks &)> &set) {
    part.currentTool = tool;
    part.database.SelectCurves(circles);
    EXPECT_OK(mopMan.DefineOperation(type, Sheet(SheetOutcome::Generate, set)));
    return user.TakeMessages();
  }

  // Held by reference, so the plate has to outlive the job.
  const Plate &plate;
  const bool isTurned;
  const double unit;
  User user;
  PartModel part;
  CMopMan mopMan{part};

 private:
  // Places are scaled before they are moved, because the frame's origin is already in the part's
  // unit.
  Vec3 At(const Vec3 &place) const { return ToWorld(drawing, place * unit); }

  MGraphic *Draw(const Vec3 &centre, double radius) {
    Owned<Trace> circle;
    EXPECT_OK(trace_MakeCircle(At(centre), radius * unit, drawing.axes.x, drawing.axes.z, circle));
    return &part.database.AddObject(part.database.CreateCurve(std::move(circle)));
  }

  void DrawAll() {
    // Not added to the circles, so it is never selected. It gives the face a curve at z = 0 even
    // if all holes begin in pockets.
    Draw({}, 1);
    for (std::size_t i = 0; i < plate.holes.size(); ++i) {
      for (const double radius : {plate.holes[i].radius, plate.holes[i].sink}) {
        if (radius == 0) continue;
        const Vec3 place = plate.PlaceOf(i), back{place.x, place.y, -plate.thickness};
        MGraphic *const drawn = Draw(place, radius), *const copy = plate.hasCopies ? Draw(back, radius) : nullptr;
        // Without copies a turned job gets the circles on the face, which is then the far side.
        circles.push_back(isTurned && copy ? copy : drawn);
      }
    }
  }

  CoordFrame drawing, machine;
  ObjectList circles;
};

// Gives 0 where the pattern is not found, so a question that was not asked compares like a count
// of none. The pattern needs one group, round the digits.
int NumberIn(const std::string &said, const char *pattern) {
  std::smatch number;
  return std::regex_search(said, number, std::regex(pattern)) ? std::stoi(number[1]) : 0;
}

std::string ToolFor(MopType type, double width, double unit) {
  switch (type) {
    case Drilling: return text_Format("drill:%g", width * unit);
    case Tapping: return text_Format("tap:%g:%g", width * unit, unit);
    case Boring: return text_Format("bore:%g", width * unit);
    case ReverseBoring: return text_Format("backbore:%g", width * unit);
    case ThreadMilling: return text_Format("thread:%g:%g", 2 * unit, unit);
    // Milled holes get a mill of 2 mm whatever their width, which fits as the test makes them at
    // least 3 wide.
    default: return text_Format("flat:%g", 2 * unit);
  }
}

// In the part's unit.
void TypeHole(MopType type, double width, double depth, MopBlocks &blocks) {
  // Operations with a hole block take their width from the tool, so only the depth is typed here.
  if (blocks.hole) {
    blocks.hole->drillDepth = depth;
    blocks.hole->addToolTip = 0;
    return;
  }
  MopCutParams &cut = blocks.strategy->cut;
  (type == ThreadMilling ? cut.threadDiameter() : cut.holeDiameter) = width;
  (type == ThreadMilling ? cut.threadLength() : cut.holeDepth) = depth;
}

// Of a tool with a point, and perhaps a pilot, so far above its tip.
double WidthAt(double height, const DrillToolSpec &tool) {
  const auto cone = [](double length, double angle) { return 2 * length * std::tan(angle * kRadiansPerDegree); };
  // The tip angle is that of the whole point, hence the half: at 120 degrees and a height of 1 the
  // width is 2 * tan(60) = 3.46.
  const double point = cone(height, tool.tipAngle / 2);
  if (tool.tipDiameter == 0) return std::min(point, tool.diameter);
  if (height < tool.tipLength) return std::min(point, tool.tipDiameter);
  // The taper angle counts from the axis and is not halved. With a pilot 4 wide and 5 long, a
  // taper of 60 and a height of 6, the width is 4 + 3.46 = 7.46, unless the tool is narrower. At
  // 90 degrees the width jumps to the full diameter just above the pilot.
  return std::min(tool.tipDiameter + cone(height - tool.tipLength, tool.taperAngle), tool.diameter);
}

DrillToolSpec RandomPoint(Random &random) {
  DrillToolSpec tool{.diameter = random.Real(2, 14), .fluteLength = 50, .totalLength = 80};
  tool.tipAngle = random.Int(3, 7) * 20;
  if (random.Chance()) return tool;
  tool.tipDiameter = random.Real(0.2, 0.6) * tool.diameter;
  // Even the sharpest point, of 60 degrees, is only 0.87 of the pilot's width high, so the pilot
  // has its full width before the taper begins.
  tool.tipLength = random.Real(1, 2) * tool.tipDiameter;
  tool.taperAngle = random.Int(1, 3) * 30;  // the last has a flat shoulder, for counterbores
  return tool;
}

}  // namespace

// Also before the plate is faced, or the pocket milled at whose floor they begin.
TEST(DrawnHoles, AreAskedAboutWhereTheyWouldBeginAtTheFarSide) {
  Random random;
  constexpr MopType kTypes[] = {Drilling, HolePocketing, Tapping, Boring, ThreadMilling, ReverseBoring};
  for (int trial = 0; trial < Trials(300); ++trial) {
    const Plate plate = RandomPlate(random);
    OnMachine job(plate, random.Chance(), random);
    if (random.Chance()) job.Face();
    const MopType type = kTypes[random.Int(0, 5)];
    const double width = random.Int(3, 10) * job.unit, depth = random.Real(0.5, 6) * job.unit;
    const std::string said = job.Make(type, AddTool(ToolFor(type, width / job.unit, job.unit), job.part),
                                      [&](MopBlocks &blocks) { TypeHole(type, width, depth, blocks); });
    // Reverse boring is not asked about from either side. Facing first must not change the answer,
    // so it has no part in this.
    const bool isWrong = job.isTurned && !plate.hasCopies && type != ReverseBoring;
    // Counts holes, not circles: one with a sink has two circles selected and still counts once.
    EXPECT_EQ(NumberIn(said, "top of the material: (\\d+)"), isWrong ? 3 : 0)
        << text_Format("trial %d, type %d, %g thick, %g and %g more, turned %d", trial, static_cast<int>(type),
                       plate.thickness, plate.skin, plate.rest, job.isTurned)
        << said;
  }
}

// Or where they are wider than deep, and only its point comes out of the sheet.
TEST(DrawnHoles, AreAskedAboutWhereWhatSpotsThemMakesThemWide) {
  Random random;
  int asked = 0, askedOfPoint = 0;
  for (int trial = 0; trial < Trials(600); ++trial) {
    const Plate plate = RandomPlate(random);
    OnMachine job(plate, false, random);
    const DrillToolSpec spec = RandomPoint(random);
    // Three kinds of tool follow: a plain drill without a pilot, a centre drill, and a
    // counterbore, whose shoulder is at 90 degrees.
    const bool hasPilot = spec.tipDiameter > 0, isCentreDrill = hasPilot && spec.taperAngle < 90;
    const bool addsTip = random.Chance(0.7);
    const double depth = random.Real(0.1, 10);

    double point = 0, wide = 0;  // how high above its tip the tool, or its pilot, has its full width
    while (WidthAt(point, spec) < (hasPilot ? spec.tipDiameter : spec.diameter) - 1e-9) point += 1e-3;
    while (WidthAt(wide, spec) < spec.diameter - 1e-9) wide += 1e-3;
    // How deep the full width goes in. A plain drill 10 wide with a point of 120 degrees has point
    // = wide = 2.89, so a depth of 1 gives 1 with the tip added and -1.89 without.
    const double wideDepth = depth + (addsTip ? point : 0) - wide;
    // Too near a bound to tell, as the heights above are found in steps of 0.001.
    if (std::abs(wideDepth - 0.5) < 0.02 || std::abs(depth - wide) < 0.02) continue;
    // A centre drill is wrong as soon as its full width goes in. A plain drill is wrong only where
    // the added tip takes it there at a depth less than its point, and a counterbore never is.
    const bool isWrong = wideDepth > 0.5 && (isCentreDrill || (addsTip && !hasPilot && depth < wide));
    // For a tool 10 wide, holes count below a radius of 3.5 or 4.4. A sink is always too wide to
    // count, as 0.44 * 14 is less than 8.
    const double narrow = (isCentreDrill ? 0.35 : 0.44) * spec.diameter;
    const auto isNarrow = [&](const DrawnHole &hole) { return std::max(hole.radius, hole.sink) < narrow; };

    ToolEntry *const tool = AddTool("drill:1", job.part);
    DrillToolSpec inUnit = spec;
    // Lengths only, since angles are the same in either unit. The spec itself stays in millimetres
    // for the checks below.
    for (double *size :
         {&inUnit.diameter, &inUnit.fluteLength, &inUnit.totalLength, &inUnit.tipDiameter, &inUnit.tipLength}) {
      *size *= job.unit;
    }
    ASSERT_OK(DTool_Rebuild(inUnit, *tool->drill));
    const std::string said = job.Make(Drilling, tool, [&](MopBlocks &blocks) {
      blocks.hole->drillDepth = depth * job.unit;
      blocks.hole->addToolTip = addsTip;
    });
    const int found = NumberIn(said, "than the tool makes them: (\\d+)");
    EXPECT_EQ(found, isWrong ? std::ranges::count_if(plate.holes, isNarrow) : 0)
        << text_Format("trial %d, %g wide, pilot %g, point %g, depth %g, tip %d", trial, spec.diameter,
                       spec.tipDiameter, spec.tipAngle, depth, addsTip);
    // The advice fits a plain drill, whose added tip is the cause, but not a centre drill.
    EXPECT_EQ(said.find("switch off") != std::string::npos, found > 0 && !isCentreDrill);
    asked += found > 0;

    const double left = plate.thickness - depth;
    if (std::abs(left - 0.5) < 0.02 || std::abs(left - point) < 0.02) continue;
    // The point pierces the sheet while the full width stays inside. With the drill above, a sheet
    // 3 thick and a depth of 1, the 2 that are left are less than 2.89.
    const bool onlyPointComesOut =
        addsTip && !hasPilot && depth > 0.5 && depth < spec.diameter && left > 0.5 && left < point;
    const auto isOnFace = [](const DrawnHole &hole) { return hole.pocket == 0; };
    const int ofPoint = NumberIn(said, "comes out below the stock: (\\d+)");
    EXPECT_EQ(ofPoint, onlyPointComesOut && plate.skin == 0 ? std::ranges::count_if(plate.holes, isOnFace) : 0);
    askedOfPoint += ofPoint > 0;
  }
  // Keeps the test from passing without a question: 600 trials need 30 of the first kind and 1 of
  // the second.
  EXPECT_GE(asked, Trials(600) / 20);
  EXPECT_GE(askedOfPoint, Trials(600) / 600);
}
