/*
 * Generates random sequences of hole operations on a solid with three holes and compares the
 * questions asked with those Site::Ask finds by walking down each hole. A Site and its Steps are
 * plain millimetres; OnMachine turns them into a mesh, circles and a block in a part, and runs
 * each step. The first test compares after each step that is not a pocket, and again as all are
 * generated once more, when the later steps are known too. Questions marks results near a bound as
 * close, and those are not compared. Two smaller tests take a narrow boss and holes that lie
 * outside the block.
 */
#include "cfiles/strategies/HoleDepths.h"

#include <regex>

#include "CmdTargets/operations/Shop.h"
#include "CmdTargets/part/SamplePart.h"
#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/text/text.h"
#include "cfiles/base/util.h"
#include "cfiles/machining/Bored.h"
#include "cfiles/trace/TraceMake.h"
#include "objects/User.h"
#include "support/check.h"

namespace {

using enum MopType;

constexpr int kHoles = 3;
constexpr double kApart = 50, kCell = 0.05, kMill = 3;

struct Step {
  MopType type;
  bool fromBelow;
  double width, depth;  // of the full width
  bool addsToolTip;
  bool reams = false;  // a drilling, with a reamer

  bool NeedsHole() const { return reams || type == Tapping || type == Boring || type == ThreadMilling; }
  // The height of a point of 118 degrees: 3.6 for a drill 12 wide. A reamer counts as flat.
  double Point() const { return type == Drilling && !reams ? width / 2 / std::tan(59 * kRadiansPerDegree) : 0; }
};

// In millimetres, below where the hole begins on the side of the step.
struct Questions {
  int inPart = 0, shallow = 0, tooEarly = 0, onlyPoint = 0;
  double belowBlock = 0;
  bool isClose = false;  // to the bounds of one

  // More than 0.5 of metal counts as one hole. Between 0.3 and 0.7 the result is left uncompared,
  // since a small difference in measuring would change it.
  void Count(double metal, int &count) {
    count += metal > 0.5;
    isClose |= std::abs(metal - 0.5) < 0.2;
  }
};

// Three bored blocks in a row, in a stock that is larger above and below.
struct Site {
  Bored holes[kHoles];
  double above = 0, below = 0;

  double Height() const { return holes[0].HeightOf(0); }
  // The radii run from the top down, one for each kStep. A radius of 0 is a solid piece, where
  // metal begins at the axis, and outside the part there is none, even where there is stock.
  bool IsMetal(int hole, double radius, double z) const {
    if (z < 0 || z > Height()) return false;
    return radius > holes[hole].radii[static_cast<int>((Height() - z) / Bored::kStep)];
  }
  double CurveRadius(int hole, bool fromBelow) const {
    const std::vector<double> &radii = holes[hole].radii;
    const double radius = fromBelow ? radii.back() : radii.front();
    // Where the mouth is solid a circle is drawn all the same, so that the step has something to
    // select.
    return radius > 0 ? radius : 3;
  }

  // By a walk down each hole, in small cells.
  Questions Ask(const std::vector<Step> &steps, std::size_t at) const {
    const Step &step = steps[at];
    Questions asked;
    // Turns a distance from the face the step works from into a height above the part's bottom.
    const auto heightAt = [&](double down, bool fromBelow) { return fromBelow ? down : Height() - down; };
    const bool spots = step.addsToolTip && step.depth < step.Point();
    // Metal at this radius means that the modelled hole is narrower than the tool. A drill 12 wide
    // looks at 5.28 if it only spots, else at 4.2; for one 6 wide, radius - 1 = 2 is the smaller.
    const double radius = step.width / 2, looked = spots ? 0.88 * radius : std::min(0.7 * radius, radius - 1);
    // Asks for depth alone, not for width: a narrower hole made before counts as cut too.
    const auto takes = [&](const Step &other, double z) {
      asked.isClose |= other.type == ThreadMilling;  // it leaves a core, or a part of one
      return other.fromBelow ? z < other.depth : z > Height() - other.depth;
    };
    for (int hole = 0; hole < kHoles; ++hole) {
      // Open near the axis just under the face. A hole that the solid does not show cannot
      // contradict the tool.
      const bool isModelled = !IsMetal(hole, 0.1, heightAt(0.1, step.fromBelow));
      double inPart = 0, standing = 0, inWall = 0, wall = 0, wallAbove = 0;
      // Looks at the middle of each cell, so no height falls on a face. A depth of -1 gives no
      // cells at all.
      for (double down = kCell / 2; down < step.depth; down += kCell) {
        const double z = heightAt(down, step.fromBelow);
        inPart += isModelled && IsMetal(hole, looked, z) ? kCell : 0;
        // Metal well outside the tool. It is summed before the cut cells are left out, so it tells
        // how much wall the step has passed on its way down.
        wall += IsMetal(hole, 1.5 * radius, z) ? kCell : 0;
        const bool isCut = std::any_of(steps.begin(), steps.begin() + at, [&](auto &s) { return takes(s, z); });
        if (isCut || z < -below || z > Height() + above) continue;
        // The stock above and below the part is full, so it counts as a wall although IsMetal
        // finds none there.
        const bool isOutside = z < 0 || z > Height();
        standing += kCell;
        inWall += isOutside || IsMetal(hole, 1.5 * radius, z) ? kCell : 0;
        // Keeps the wall passed down to the lowest cell that is still uncut.
        wallAbove = wall;
      }
      // What is hollow below a wall has been cut from another side, or will be.
      asked.isClose |= std::abs(wallAbove - 0.5) < 0.2;
      if (wallAbove > 0.5) standing = inWall;
      for (const double each : holes[hole].radii) {
        // A radius within a tenth of either one looked at could fall on both sides of it.
        asked.isClose |= std::abs(each - looked) < 0.1 * each || std::abs(each - 1.5 * radius) < 0.1 * each;
      }
      asked.Count(inPart, asked.inPart);
      // How far the tip passes the far side of the stock. In a part 20 high with 2 of stock below,
      // a drill 22 wide and 18 deep ends at 24.6, which is 2.6 out.
      const double out = step.depth + step.Point() - Height() - (step.fromBelow ? above : below);
      asked.isClose |= std::abs(out) < 0.05;
      if (step.addsToolTip && step.depth < step.width && out > 0) {
        double underHole = 0;
        // From the end of the full width to the far face: if the part is hollow there, the point
        // harms nothing and is not counted.
        for (double down = step.depth + kCell / 2; down < Height(); down += kCell) {
          underHole += IsMetal(hole, 0.7 * radius, heightAt(down, step.fromBelow)) ? kCell : 0;
        }
        asked.Count(underHole, asked.onlyPoint);
      }
      if (!step.NeedsHole()) continue;
      bool isMade = false, isMadeLater = false;
      for (std::size_t i = 0; i < steps.size(); ++i) {
        const Step &other = steps[i];
        // What is left can make a hole: drilling, hole pocketing and boring.
        if (i == at || other.type == Tapping || other.type == ThreadMilling || other.type == Pocketing) continue;
        const bool isSameSide = other.fromBelow == step.fromBelow;
        if (i > at) {
          // Only a narrower one from the same side will do, as a wider one later is no preparation
          // for this step.
          isMadeLater |= isSameSide && other.width < step.width;
        } else {
          // From the other side it has to meet this step: in a part 20 high, a step 8 deep needs
          // one more than 12 deep.
          isMade |= isSameSide || other.depth > Height() - step.depth;
        }
      }
      // An earlier hole takes precedence, so the metal left is then blamed on its depth and not on
      // the order of the steps.
      if (isMade || isMadeLater) asked.Count(standing, isMade ? asked.shallow : asked.tooEarly);
    }
    // Without the point, unlike the way out above.
    const double under = step.depth - Height() - (step.fromBelow ? above : below);
    bool isAccepted = false;
    for (std::size_t i = 0; i < at; ++i) {
      const bool isHole = steps[i].type != Pocketing, isSameSide = steps[i].fromBelow == step.fromBelow;
      // An earlier hole from this side that went as deep has raised the question already, so it is
      // not expected again.
      isAccepted |= isHole && isSameSide && steps[i].depth >= step.depth;
    }
    asked.isClose |= std::abs(under - 5) < 0.1;
    if (under > 5 && !isAccepted) asked.belowBlock = under;
    return asked;
  }
};

// Reads a double, as one of the numbers is a length; the counts come out whole.
double NumberIn(const std::string &said, const char *pattern) {
  std::smatch number;
  return std::regex_search(said, number, std::regex(pattern)) ? std::stod(number[1]) : 0;
}

Site RandomSite(Random &random) {
  Site site{.above = random.Real(0, 3), .below = random.Chance() ? 0 : random.Real(0, 4)};
  // Drawn once for all the holes, because Height reads only the first and takes the others to be
  // as high.
  const int pieces = random.Int(2, 5);
  for (Bored &hole : site.holes) {
    for (int piece = 0; piece < pieces; ++piece) {
      // The first piece has none before it to go on from.
      const bool goesOn = piece > 0 && random.Chance(0.4);
      hole.radii.push_back(goesOn ? hole.radii.back() : random.Chance(0.2) ? 0 : random.Int(2, 10));
    }
  }
  return site;
}

Step RandomStep(bool fromBelow, Random &random) {
  constexpr MopType kTypes[] = {Drilling, Drilling, HolePocketing, Pocketing, Tapping, Boring, ThreadMilling};
  Step step{kTypes[random.Int(0, 6)], fromBelow, double(random.Int(6, 12)), double(random.Int(1, 22)), random.Chance()};
  if (step.type == Drilling && random.Chance()) {  // for hinges and magnets
    step.width = random.Int(13, 30);
    step.depth = random.Int(3, 12);
  }
  step.reams = step.type == Drilling && random.Chance(0.3);
  // The full width then stays 1 above the face. Type adds the point, which is at least 1.8 high,
  // so the depth typed is still positive.
  if (step.type == Drilling && !step.reams && !step.addsToolTip && random.Chance()) step.depth = -1;  // only spotted
  return step;
}

// The site on the machine, in either unit, along any of the axes.
class OnMachine {
 public:
  OnMachine(const Site &known, Random &random) : site(known), unit(random.Chance() ? 1 : 1 / kMillimetresPerInch) {
    part.SetUnitMode(unit == 1 ? UnitMode::Millimetre : UnitMode::Inch);
    const Vec3 axes[] = {kAxisX, kAxisY, kAxisZ, -kAxisX, -kAxisY, -kAxisZ};
    const int up = random.Int(0, 5);
    // Both frames begin at the bottom of the first hole and share x; the z of each points out of
    // the face it works from.
    frames[0].origin = frames[1].origin = random.Point(100) * unit;
    EXPECT_OK(bs_FrameFromXZ(axes[(up + 1) % 6], axes[up], frames[0].axes));
    EXPECT_OK(bs_FrameFromXZ(frames[0].axes.x, -axes[up], frames[1].axes));

    // Each block reaches 24 from its axis, so neighbours 50 apart leave a gap of 2.
    const double reach = kApart / 2 - 1;
    Soup soup;
    for (int i = 0; i < kHoles; ++i) {
      for (Triangle triangle : site.holes[i].Triangles(60, reach)) {
        for (Vec3 &corner : triangle) corner = At(corner + kAxisX * (kApart * i));
        soup.push_back(triangle);
      }
      for (const bool fromBelow : {false, true}) {
        Owned<Trace> circle;
        EXPECT_OK(trace_MakeCircle(At({kApart * i, 0, fromBelow ? 0 : site.Height()}),
                                   site.CurveRadius(i, fromBelow) * unit, frames[0].axes.x, frames[0].axes.z, circle));
        // The index is the side: 0 for the circles on top, 1 for those at the bottom, as with the
        // frames.
        curves[fromBelow].push_back(&part.database.AddObject(part.database.CreateCurve(std::move(circle))));
      }
    }
    part.database.AddObject(part.database.CreateSurface(MeshOf(soup)));
    BoundingBox block;
    bbox_AddPoint(block, At({-reach, -reach, -site.below}));
    bbox_AddPoint(block, At({kApart * (kHoles - 1) + reach, reach, site.Height() + site.above}));
    SetBoxStock(block, part);
  }

  void TurnTo(bool below) { part.SetCurrentOperation(&part.AddOperation(::SetMcs(frames[below]))); }

  Status Add(const Step &step) {
    const double width = step.width * unit, mill = kMill * unit;
    std::string tool = text_Format("flat:%g", mill);
    if (step.type == Drilling) tool = text_Format(step.reams ? "reamer:%g" : "drill:%g", width);
    if (step.type == Tapping) tool = text_Format("tap:%g:%g", width, unit);
    if (step.type == Boring) tool = text_Format("bore:%g", width);
    if (step.type == ThreadMilling) tool = text_Format("thread:%g:%g", mill, unit);
    // A pocket is made as a finished path and not through the sheet, so no circles are selected
    // and no tool is made current for it.
    if (step.type == Pocketing) return Clear(step);
    part.currentTool = AddTool(tool, part);
    part.database.SelectCurves(curves[step.fromBelow]);
    const auto type = [&](MopBlocks &blocks) { Type(step, blocks); };
    return mopMan.DefineOperation(step.type, Sheet(SheetOutcome::Generate, type));
  }

  const Site &site;
  const double unit;
  User user;
  PartModel part;
  CMopMan mopMan{part};

 private:
  Vec3 At(const Vec3 &place) const { return ToWorld(frames[0], place * unit); }

  // With a mill that is wider than any hole's middle.
  Status Clear(const Step &step) {
    std::vector<Vec3> middles;
    for (int i = 0; i < kHoles; ++i) {
      // Local to the step's own frame. From below, z points down from the bottom, so a floor 5
      // deep is at -5; from above it is at Height() - 5.
      middles.push_back(Vec3{kApart * i, 0, (step.fromBelow ? 0 : site.Height()) - step.depth} * unit);
    }
    Owned<MopRecord> op = CutThrough("Slot", AddTool(text_Format("flat:%g", 14 * unit), part), middles);
    op->toolpath->msys = frames[step.fromBelow];
    // Made current like the others, since the test takes each step's record from there.
    part.SetCurrentOperation(&part.AddOperation(std::move(op)));
    return Status::Ok;
  }

  void Type(const Step &step, MopBlocks &blocks) const {
    if (blocks.hole) {
      blocks.hole->addToolTip = step.addsToolTip;
      // The depth of a step is that of the full width. If the program does not add the point, it
      // is typed in as well: 13.6 for a drill 12 wide and 10 deep.
      blocks.hole->drillDepth = (step.depth + (step.addsToolTip ? 0 : step.Point())) * unit;
      return;
    }
    MopCutParams &cut = blocks.strategy->cut;
    cut.intol = cut.outtol = 0.05 * unit;
    if (step.type == ThreadMilling) {
      cut.threadDiameter() = step.width * unit;
      cut.threadLength() = step.depth * unit;
      cut.leadCount = static_cast<int>(step.depth);
      return;
    }
    cut.holeDiameter = step.width * unit;
    cut.holeDepth = step.depth * unit;
    cut.stepdownMode = StepdownMode::Distance;
    cut.roughStepdown = 8 * unit;
  }

  CoordFrame frames[2];  // from above and from below
  ObjectList curves[2];
};

std::string TellOf(const Site &site, const std::vector<Step> &steps) {
  std::string story = text_Format("stock %.2f and %.2f larger", site.above, site.below);
  for (const Bored &hole : site.holes) {
    story += "\nhole";
    for (const double radius : hole.radii) story += text_Format(" %g", radius);
  }
  for (const Step &step : steps) {
    story += text_Format("\n%d%s from %s, %g wide, %g deep, tip %d", static_cast<int>(step.type),
                         step.reams ? " with a reamer" : "", step.fromBelow ? "below" : "above", step.width, step.depth,
                         step.addsToolTip);
  }
  return story;
}

}  // namespace

// Also when all is generated once more, and what comes later is known.
TEST(HoleDepths, AreAskedAboutAsAWalkDownEachHoleFindsThem) {
  Random random;
  int asked[5] = {};
  for (int trial = 0; trial < Trials(200); ++trial) {
    const Site site = RandomSite(random);
    OnMachine job(site, random);
    std::vector<Step> steps;
    std::vector<MopRecord *> made;
    const auto compare = [&](std::size_t at) {
      const Questions expected = site.Ask(steps, at);
      // Taken before the return below, or the messages of a result that is left out would be read
      // as those of the next.
      const std::string said = job.user.TakeMessages();
      if (expected.isClose) return;
      SCOPED_TRACE(text_Format("trial %d, at %d, ", trial, static_cast<int>(at)) + TellOf(site, steps) + "\n" + said);
      // In the order of the five expectations below. The distance comes in the part's unit and is
      // brought back to millimetres.
      const double found[] = {NumberIn(said, "in the part than the tool makes them: (\\d+)"),
                              NumberIn(said, "were made: (\\d+)"), NumberIn(said, "later operation makes: (\\d+)"),
                              NumberIn(said, "goes ([\\d.]+) below") / job.unit,
                              NumberIn(said, "comes out below the stock: (\\d+)")};
      EXPECT_EQ(found[0], expected.inPart);
      EXPECT_EQ(found[1], expected.shallow);
      EXPECT_EQ(found[2], expected.tooEarly);
      EXPECT_NEAR(found[3], expected.belowBlock, 0.2);
      EXPECT_EQ(found[4], expected.onlyPoint);
      for (int i = 0; i < 5; ++i) asked[i] += found[i] > 0;
    };
    // At 0 all steps come from below, at 5 none do.
    const int turnAt = random.Int(0, 5);
    for (int i = 0; i < 5; ++i) {
      if (i == 0 || i == turnAt) job.TurnTo(i >= turnAt);
      steps.push_back(RandomStep(i >= turnAt, random));
      ASSERT_OK(job.Add(steps.back())) << TellOf(site, steps) << job.user.TakeMessages();
      made.push_back(job.part.GetCurrentOperation());
      // No later step is known yet, so the question about one is not expected in this pass.
      if (steps.back().type != Pocketing) compare(i);
    }
    // Each step is now judged with the whole list, in the same order, so those after it count as
    // later operations.
    for (std::size_t i = 0; i < steps.size(); ++i) {
      if (steps[i].type == Pocketing) continue;
      ASSERT_OK(job.mopMan.RegenerateOperation(*made[i]));
      compare(i);
    }
  }
  // With 200 trials, each of the five questions must have come up at least once.
  for (const int count : asked) EXPECT_GE(count, Trials(200) / 200);
}

TEST(HoleDepths, ABossThatIsNarrowerThanTheDrillIsAskedAboutHoweverDeepThatGoes) {
  for (const double depth : {1, 3, 5}) {
    User user;
    PartModel part;
    // The block reaches 4.5 from the axis, less than the drill's radius of 6, so the drill takes
    // the whole boss. With a point 3.6 high, depths of 1 and 3 only spot it and 5 goes past that.
    const Bored boss{.radii = {3, 3}};
    part.database.AddObject(part.database.CreateSurface(MeshOf(boss.Triangles(60, 4.5))));
    Owned<Trace> circle;
    ASSERT_OK(trace_MakeCircle({0, 0, boss.HeightOf(0)}, 3, kAxisX, kAxisZ, circle));
    part.database.SelectCurves({&part.database.AddObject(part.database.CreateCurve(std::move(circle)))});
    part.currentTool = AddTool("drill:12", part);
    const auto type = [&](MopBlocks &blocks) {
      blocks.hole->addToolTip = true;
      blocks.hole->drillDepth = depth;
    };
    CMopMan mopMan{part};
    ASSERT_OK(mopMan.DefineOperation(Drilling, Sheet(SheetOutcome::Generate, type)));
    EXPECT_EQ(NumberIn(user.TakeMessages(), "less deep or narrower in the part than the tool makes them: (\\d+)"), 1)
        << depth;
  }
}

// From any side of the block, also where they cut its edge.
TEST(HoleDepths, HolesBesideTheBlockAreAskedAbout) {
  Random random;
  int asked = 0, unasked = 0;
  for (int trial = 0; trial < Trials(100); ++trial) {
    User user;
    PartModel part;
    const double unit = random.Chance() ? 1 : 1 / kMillimetresPerInch, width = random.Int(2, 12) * unit;
    part.SetUnitMode(unit == 1 ? UnitMode::Millimetre : UnitMode::Inch);
    CoordFrame frame{random.Point(100) * unit};
    const Vec3 axes[] = {kAxisX, kAxisY, kAxisZ, -kAxisX, -kAxisY, -kAxisZ};
    const int up = random.Int(0, 5);
    ASSERT_OK(bs_FrameFromXZ(axes[(up + 1) % 6], axes[up], frame.axes));
    const Vec3 size{random.Real(50, 90) * unit, random.Real(50, 90) * unit, 30 * unit};
    BoundingBox block;
    // The frame's origin is the middle of the block, so each side is half the size away.
    bbox_AddPoint(block, ToWorld(frame, -size / 2));
    bbox_AddPoint(block, ToWorld(frame, size / 2));
    SetBoxStock(block, part);
    part.SetCurrentOperation(&part.AddOperation(::SetMcs(frame)));

    ObjectList circles;
    int expected = 0;
    bool isClose = false;
    for (int i = random.Int(1, 6); i > 0; --i) {
      const Vec3 hole{random.Real(-45, 45) * unit, random.Real(-45, 45) * unit, size.z / 2};
      // Above 0 where the whole circle lies beyond a side. In a block 60 wide, a hole 8 wide at x
      // = 35 is 1 out, while one at 33 still cuts the edge and is not counted.
      const double out = std::max(std::abs(hole.x) - size.x / 2, std::abs(hole.y) - size.y / 2) - width / 2;
      expected += out > 0;
      isClose |= std::abs(out) < 0.01 * unit;
      Owned<Trace> circle;
      ASSERT_OK(trace_MakeCircle(ToWorld(frame, hole), width / 2, frame.axes.x, frame.axes.z, circle));
      circles.push_back(&part.database.AddObject(part.database.CreateCurve(std::move(circle))));
    }
    part.database.SelectCurves(circles);
    const bool isMilled = random.Chance();
    // The mill is half as wide as the hole, which is typed in below; a drill is as wide as the
    // hole itself.
    part.currentTool = AddTool(text_Format(isMilled ? "flat:%g" : "drill:%g", isMilled ? width / 2 : width), part);
    const auto type = [&](MopBlocks &blocks) {
      if (isMilled) blocks.strategy->cut.holeDiameter = width;
    };
    CMopMan mopMan{part};
    ASSERT_OK(mopMan.DefineOperation(isMilled ? HolePocketing : Drilling, Sheet(SheetOutcome::Generate, type)));
    const std::string said = user.TakeMessages();
    if (isClose) continue;
    EXPECT_EQ(NumberIn(said, "beside the stock: (\\d+)"), expected) << "trial " << trial << '\n' << said;
    ++(expected > 0 ? asked : unasked);
  }
  // Both outcomes have to be common, so neither asking always nor never asking would pass.
  EXPECT_GT(std::min(asked, unasked), Trials(100) / 10);
}
