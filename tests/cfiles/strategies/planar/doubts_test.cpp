// What the operations say of random openings and of random metal above a line, against plain arithmetic.
#include "cfiles/base/host/remarks.h"
#include "cfiles/base/text/text.h"
#include "cfiles/strategies/judge/moves.h"
#include "support/check.h"
#include "support/random.h"

namespace {

// Each choice is as likely as the others, so one that is listed twice comes up twice as often.
// Both bounds of Int can be drawn, hence the - 1.
template <class T, std::size_t kCount>
T OneOf(const T (&choices)[kCount], Random &random) {
  return choices[random.Int(0, kCount - 1)];
}

// Of the last operation.
std::string RemarksOn(std::string text, Random &random) {
  // Half of the jobs get this extra line, and the tests expect the same remarks with it as
  // without.
  if (random.Chance()) text += "placed\n";
  SCOPED_TRACE("\n" + text);
  MillJob job = ReadJob(text);
  // Remarks come from computing, so this must run before they are read.
  EXPECT_FALSE(ComputeJob(job));
  return remarks_Text(job.operations.back().remarks);
}

// Rounding shifts a value by up to 0.0005. A draw must keep farther than that from the limit that
// its test is about, or the job could fall on the other side of it.
std::string Number(double value) { return text_Format("%.3f", value); }

TEST(TightCurves, AreCountedBesideOnesWithRoom) {
  Random random;
  for (int trial = Trials(60); trial > 0; --trial) {
    const char *const kinds[] = {"Pocketing", "AdvancedPocketing", "Profiling", "AdvancedProfiling",
                                 "Engraving\ncut pattern 1"};
    const std::string kind = OneOf(kinds, random);
    const bool hasStock = !kind.starts_with("Engraving") && random.Chance();
    const double diameter = random.Real(2, 10), stock = hasStock ? random.Real(0.1, 1) : 0;
    std::string text = "region rect 0 0 30 30\n";
    int tight = 0;
    for (int i = random.Int(0, 8); i > 0; --i) {
      const bool isTight = random.Chance();
      // A slot needs the diameter and the stock on both sides. For a diameter of 5 and a stock of
      // 0.5 that is 6: tight ones are 2 to 5.9 wide, the others 6.1 to 16. None is wider than 32,
      // so at a spacing of 40 they stay apart. The first region, 30 by 30, has room for the tool
      // with the stock at these sizes only if the rest of the job leaves it so, and it is not
      // counted.
      const double width = diameter * (isTight ? random.Real(0.2, 0.98) : random.Real(1.02, 3)) + 2 * stock,
                   left = 40 * i;
      text += "region rect " + Number(left) + " 0 " + Number(left + width) + " 30\n";
      tight += isTight;
    }
    const std::string said = RemarksOn(text + "tool flat:" + Number(diameter) + "\noperation " + kind +
                                           "\ncut cutSide 1\ncut stock " + Number(stock) + "\ncut finishStock " +
                                           Number(stock) + "\ncut roughDepth 2\ncut roughStepdown 1\n",
                                       random);
    const std::string counted = "no room: " + std::to_string(tight) + ".";
    // With tight slots their exact number must be named. Without any, the remark must be missing
    // altogether.
    EXPECT_EQ(said.find(tight ? counted : "no room") != said.npos, tight > 0) << text << said;
    EXPECT_EQ(said.find("The Stock also needs room.") != said.npos, tight > 0 && stock > 0) << text << said;
  }
}

// Round and square pads in a row, some with a hole, at times in the opening of a plane.
TEST(Gaps, AreToldWhereTheToolDoesntFit) {
  Random random;
  for (int trial = Trials(100); trial > 0; --trial) {
    const bool isCarved = random.Chance(), isVCut = isCarved && random.Chance(0.2), isPointed = random.Chance();
    const double diameter = random.Real(1, 5), stock = isCarved ? 0 : OneOf({0.0, 0.4, -0.2}, random);
    // The gap that the tool needs. A pointed one at 45 degrees is 2 wider at 1 above its tip. A
    // negative stock lets it cut into the pads on both sides, so 3 at the tip with a stock of -0.2
    // would need 3 + 2 - 0.4 = 4.6. A positive stock does not make the needed gap wider.
    const double width = diameter + (isPointed ? 2 : 0) + 2 * std::min(stock, 0.0);  // 1 above the tip
    bool isTold = false;
    const auto takeGap = [&](bool isTight) {
      return width * (isTight ? random.Real(0.2, 0.97) : random.Real(1.03, 2));
    };
    std::string text;
    double middle = 0, right = 0;  // of the last pad
    for (int pads = random.Int(2, 6), i = 0; i < pads; ++i) {
      const double half = random.Real(3, 6);
      double left = 0;
      if (i > 0) {
        const bool isTight = random.Chance(0.2), hasTrack = isCarved && random.Chance();
        left = right + takeGap(isTight);
        // A thin bar from the middle of the last pad into the next joins the two, so there is no
        // gap to report. It has to be written before `middle` and `right` move on to the new pad.
        if (hasTrack) text += "region rect " + Number(middle + 1) + " -0.2 " + Number(left + 1) + " 0.2\n";
        isTold |= isTight && !hasTrack;
      }
      middle = left + half;
      right = middle + half;
      text += "region " +
              (random.Chance() ? "circle " + Number(middle) + " 0 " + Number(half)
                               : "rect " + Number(left) + " -3 " + Number(right) + " 3") +
              "\n";
      if (random.Chance()) text += "region circle " + Number(middle) + " 0 " + Number(half / 3) + " reversed\n";
    }
    if (random.Chance(0.3)) {
      const bool isTight = random.Chance(0.3);
      // The first pad starts at x = 0, so the opening's left side at -gap leaves just this gap.
      // The other sides stay at least 14 away, more than the tool needs.
      const double gap = takeGap(isTight);
      text += "region rect " + Number(-gap) + " -20 " + Number(right + 20) + " 20 reversed\n" + "region rect -40 -40 " +
              Number(right + 40) + " 40\n";
      isTold |= isTight;
    }
    const char *const kinds[] = {"Profiling", "AdvancedProfiling"};
    text += "tool " + (isPointed ? "taper:" + Number(diameter) + ":45" : "flat:" + Number(diameter)) + "\noperation " +
            (isCarved ? "Engraving\ncut pattern 1\ncut vCutting " + std::to_string(isVCut) : OneOf(kinds, random)) +
            "\ncut cutSide 0\ncut stock " + Number(stock) + "\ncut roughDepth 1\ncut roughStepdown " +
            OneOf({"1", "0.5"}, random) + "\n";
    const std::string said = RemarksOn(text, random);
    // Carving in V form adapts its depth to the gap, so nothing is reported there, however narrow
    // it is.
    EXPECT_EQ(said.find("doesn't fit between") != said.npos, isTold && !isVCut) << text << said;
  }
}

TEST(LineDoubts, AskWhereMoreThanOneAndAHalfStepsStand) {
  Random random;
  for (int trial = Trials(60); trial > 0;) {
    const double metal = random.Real(0, 5), depth = random.Real(0.1, 3), step = random.Real(0.1, 4);
    const bool isFaced = random.Chance(0.3), isCarved = random.Chance();
    // The depth is split into equal levels no higher than the step, and the first also takes the
    // metal above the line unless that was faced off. With metal 2, depth 3 and step 2 there are
    // two levels of 1.5. The first then takes 3.5, more than 1.5 * 2 = 3, and the question is due.
    const double first = (isFaced ? 0 : metal) + depth / std::ceil(depth / step);
    // A draw too near the limit is replaced and not counted, since `trial` goes down only after
    // this line.
    if (std::abs(first - 1.5 * step) < 0.05) continue;
    --trial;
    const char *const tools[] = {"taper:0:45", "taper:0:20", "flat:3", "ball:4", "drill:6"};
    std::string text = "stock box 0 0 -10 60 40 " + Number(metal) + "\n";
    // The facing goes down to 0, where the curves lie, so it takes the metal but nothing below the
    // line.
    if (isFaced) {
      text += "region rect 0 0 60 40\ntool flat:12\noperation Facing\ncut roughDepth 0\ncut roughStepdown 6\n";
    }
    text += "region rect 10 10 50 30\ntool " + std::string(OneOf(tools, random)) + "\noperation Engraving\n" +
            "cut pattern " + (isCarved ? "1" : "0") + "\ncut cutSide 1\ncut vCutting 1\ncut roughDepth " +
            Number(depth) + "\ncut roughStepdown " + Number(step) + "\n";
    const std::string said = RemarksOn(text, random);
    EXPECT_EQ(said.find("There is material above") != said.npos, first > 1.5 * step) << text << said;
  }
}

// In a recess or beside it, and for a scale from one side of the block to the other.
TEST(LineDoubts, AskWhereAnEngravingTakesNothing) {
  Random random;
  for (int trial = Trials(100); trial > 0;) {
    const bool hasStock = random.Chance(0.8), hasTop = random.Chance(0.3), isScale = random.Chance(0.3);
    // `floor` is the surface that the engraving meets. The scale runs at y = 45, beside the recess
    // that ends at 40, and so meets the top of the block at 0.
    const double recess = random.Chance(0.3) ? 0 : random.Real(0.1, 3), floor = isScale ? 0 : -recess;
    const double depth = OneOf({0.0, random.Real(0.02, 0.2), random.Real(0.1, 4), recess}, random);
    // Depth is measured from the given top, or else from the curve at 0. In a recess of 2, a depth
    // of 1 from the curve ends at -1, in the air, while from a top at -2 it ends at -3 and takes
    // metal.
    const double bottom = (hasTop ? floor : 0) - depth;
    // Ending exactly on the floor is kept as a case of its own: it takes nothing. Only near misses
    // are drawn again.
    if (bottom != floor && std::abs(bottom - floor) < 0.02) continue;
    --trial;
    std::string text = hasStock ? "stock box 0 0 -10 80 50 0\n" : "";
    if (recess > 0) {
      text += "region rect 10 10 50 40\ntool flat:6\noperation Pocketing\ncut stock 0\ncut roughDepth " +
              Number(recess) + "\ncut roughStepdown 3\n";
    }
    const char *const tools[] = {"taper:0:45", "taper:0.2:15", "flat:2", "ball:1", "drill:6"};
    text += "region " + std::string(isScale ? "line -9 45 89 45" : "rect 20 18 40 26") + "\ntool " +
            OneOf(tools, random) + "\noperation Engraving\ncut pattern " + (!isScale && random.Chance() ? "1" : "0") +
            "\ncut cutSide 1\ncut vCutting 1\ncut roughDepth " + Number(depth) +
            "\ncut roughStepdown 4\ncut useGivenZ " + std::to_string(hasTop) + "\ncut givenZ " + Number(floor) + "\n";
    const std::string said = RemarksOn(text, random);
    // Without a stock there is no surface to compare with, and the depth alone decides.
    const bool takesAny = hasStock ? bottom < floor : depth > 0;
    EXPECT_EQ(said.find("removes no material") != said.npos, !takesAny) << text << said;
  }
}

// From the back a drawing lies below the plate, which "Top (T)" keeps.
TEST(DepthDoubts, AFacingWithATopAsksWhenNothingStandsAboveIt) {
  Random random;
  for (int trial = Trials(30); trial > 0; --trial) {
    const double length = random.Real(40, 800), top = random.Real(1, 10);
    const double metal = random.Chance() ? 0 : random.Real(0.05, 5);
    const bool hasTop = random.Chance(0.8), isFaced = random.Chance(0.3), hasStock = random.Chance(0.9);
    const std::string facing = "operation Facing\ncut useGivenZ " + std::to_string(hasTop) + "\ncut givenZ " +
                               Number(top) + "\ncut roughDepth 0\ncut roughStepdown 6\n";
    std::string text = "region rect 0 0 " + Number(length) + " 40\ntool flat:20\n" + facing;
    // The same facing twice: the remark is read from the second, which finds its metal already
    // gone.
    if (isFaced) text += facing;
    // The block ends at the given top plus `metal`, so the facing with a depth of 0 has just
    // `metal` to take.
    if (hasStock) text = "stock box -1 -1 -9 " + Number(length + 1) + " 41 " + Number(top + metal) + "\n" + text;
    const std::string said = RemarksOn(text, random);
    // Without a given top the facing goes down to the curve at 0. That is at least 1 below the top
    // of the block, so it finds metal in any case, even after an equal one if the other conditions
    // fail to hold.
    EXPECT_EQ(said.find("removes no material") != said.npos, hasTop && hasStock && (isFaced || metal == 0))
        << text << said;
  }
}

// Also in an opening that is hardly wider than the mill, anywhere in a large sheet.
TEST(DepthDoubts, AskAboutADeepLevelInASmallOpening) {
  Random random;
  for (int trial = Trials(40); trial > 0; --trial) {
    const char *const kinds[] = {"AdvancedPocketing", "Profiling", "AdvancedProfiling"};
    // The opening admits the mill, if barely: for a diameter of 4 it is 4.6 to 12 wide.
    const double diameter = random.Real(1, 6), width = random.Real(1.15, 3) * diameter;
    // Stepdown and depth are equal, so there is a single level. It is at least 1.1 diameters deep,
    // which makes the question due in every trial.
    const double left = random.Real(5, 1400), below = random.Real(5, 900), depth = random.Real(1.1, 3) * diameter;
    const std::string text = "stock box 0 0 -20 1500 1000 0\nregion rect " + Number(left) + " " + Number(below) + " " +
                             Number(left + width) + " " + Number(below + width) + "\ntool flat:" + Number(diameter) +
                             "\noperation " + OneOf(kinds, random) + "\ncut cutSide 1\ncut roughStepdown " +
                             Number(depth) + "\ncut roughDepth " + Number(depth) + "\n";
    const std::string said = RemarksOn(text, random);
    EXPECT_NE(said.find("One level is"), said.npos) << text << said;
  }
}

// In the corners of a pocket, where nothing has been cut above them.
TEST(DepthDoubts, ReMachiningAsksWhereALevelTakesTooMuch) {
  Random random;
  for (int trial = Trials(20); trial > 0;) {
    const bool isPocketed = random.Chance();
    const double metal = isPocketed ? 0 : random.Real(0, 8), depth = random.Real(0.5, 9), step = random.Real(0.5, 9);
    // The level may take up to the diameter or one and a half steps, whichever is less. With metal
    // 4, depth 6 and step 4 the first of two levels takes 4 + 3 = 7. For a mill of 8 the limit is
    // min(8, 6) = 6, so it asks.
    const double diameter = random.Real(3, 8), most = std::min(diameter, 1.5 * step);
    const double first = metal + depth / std::ceil(depth / step);
    if (std::abs(first - most) < 0.2) continue;
    --trial;
    const std::string levels = "cut roughDepth " + Number(depth) + "\ncut roughStepdown " + Number(step) + "\n";
    std::string text = "stock box -2 -2 -10 62 42 " + Number(metal) + "\nregion rect 0 0 60 40\ntool flat:20\n";
    // The pocketing uses the mill of 20, which cannot reach into the corners. What remains there
    // is full height, so the sum for `first` still holds.
    if (isPocketed) text += "operation Pocketing\n" + levels;
    text += "tool flat:" + Number(diameter) + "\noperation ReMachining\ncut refToolDiameter 20\ncut cutSide 1\n" +
            "cut pattern " + (random.Chance() ? "1" : "2") + "\n" + levels;
    const std::string said = RemarksOn(text, random);
    EXPECT_EQ(said.find("One level is") != said.npos, first > most) << text << said;
  }
}

// In one level, below what was roughed there, and up to walls on which that has left a skin or more. A skin of a
// quarter of the mill may lie between two nodes of the map.
TEST(DepthDoubts, AskAboutADeepLevelOnlyWhereItWasntRoughed) {
  Random random;
  int roughed = 0;
  const int trials = Trials(40);
  for (int trial = 0; trial < trials; ++trial) {
    const char *const kinds[] = {"Pocketing", "AdvancedPocketing", "Profiling", "AdvancedProfiling"};
    const double diameter = random.Real(3, 16), length = random.Real(5, 15) * diameter;
    // `solid` is the height left at the bottom by the roughing. Half of the time it is 0 and the
    // roughing goes all the way down.
    const double depth = random.Real(1.1, 3) * diameter, solid = random.Chance() ? 0 : random.Real(0, 1) * depth;
    // Skins are drawn well to either side of the limit of 0.2 diameters used below. For a mill of
    // 10 they are up to 1.2, or from 3.6 to 4.5.
    const double skin = (random.Chance(0.7) ? random.Real(0, 0.12) : random.Real(0.36, 0.45)) * diameter;
    const bool hasStock = random.Chance(0.8);
    if (std::abs(solid - diameter) < 0.1) continue;
    std::string text = "region rect 0 0 " + Number(length) + " " + Number(5 * diameter) + "\n";
    if (hasStock) text = "stock box -5 -5 -60 " + Number(length + 5) + " " + Number(5 * diameter + 5) + " 0\n" + text;
    // A roughing this shallow is left out. `solid` is then at least 1.1 diameters less 0.1, so 3.2
    // for the smallest mill of 3, and the place rightly counts as not roughed.
    if (depth - solid > 0.1) {
      text += "tool flat:" + Number(diameter) + "\noperation Pocketing\ncut roughStepdown " + Number(diameter / 2) +
              "\ncut stock " + Number(skin) + "\ncut roughDepth " + Number(depth - solid) + "\n";
    }
    text += "tool flat:" + Number(diameter) + "\noperation " + OneOf(kinds, random) + "\ncut cutSide 1\n" +
            "cut roughStepdown " + Number(depth) + "\ncut roughDepth " + Number(depth) + "\n";
    const std::string said = RemarksOn(text, random);
    // All three must hold: a stock in which the roughing is recorded, less than a diameter left
    // below it, and a thin skin at the walls.
    const bool isRoughed = hasStock && solid < diameter && skin < 0.2 * diameter;
    EXPECT_EQ(said.find("One level is") != said.npos, !isRoughed) << text << said;
    roughed += isRoughed;
  }
  // Guards the draws themselves: if hardly any job were roughed, the check above would prove
  // little.
  EXPECT_GE(roughed, trials / 10);
}

// Two pockets with a thin wall between, one of which is cut. Its curve may be its rim, the outline of its floor, or
// that of a pocket in the floor that the part lacks.
TEST(DepthDoubts, AskWhereAPocketGoesBelowTheFloorOnWhichItsCurveLies) {
  Random random;
  int asked = 0;
  const int trials = Trials(100);
  for (int trial = 0; trial < trials; ++trial) {
    const char *const kinds[] = {"Pocketing", "AdvancedPocketing", "Profiling", "AdvancedProfiling"};
    enum { Rim, Floor, InFloor };
    // The outline of the floor is listed twice, as it is the only curve for which the question can
    // be due.
    const int curve = OneOf({Rim, Floor, Floor, InFloor}, random);
    const double pocket = random.Real(0.5, 8), depth = random.Real(0.5, 8), mill = random.Real(3, 12);
    // In the third case the curve is drawn in by `aside` at two sides, so it no longer matches the
    // outline of the floor.
    const double thickness = random.Real(0.5, 4), aside = curve == InFloor ? random.Real(0.5, 5) : 0;
    const bool hasTop = random.Chance(0.3), detects = random.Chance(0.2);
    // The level that the cut ends at, from the given top or the rim at 0, or else from the floor
    // on which the curve lies. With a pocket of 4 and a depth of 2 the latter gives -6, below the
    // floor at -4, and the question is due. From a given top it is -2 and there is none.
    const double floor = (hasTop || curve == Rim ? 0 : -pocket) - depth;
    if (std::abs(floor + pocket) < 0.2) continue;
    // The plate with two openings stands on a block that ends at `below`, which makes both pockets
    // that deep, with a wall of `thickness` from x = 40.
    const std::string next = Number(40 + thickness), below = Number(-pocket);
    const std::string text =
        "solid box 0 0 -20 80 50 " + below + "\nsolid plate " + below + " 0 rect 0 0 80 50 rect 10 10 40 40 rect " +
        next + " 10 70 40\nstock box 0 0 -20 80 50 0\nregion rect " + Number(10 + aside) + " 10.000 40 " +
        Number(40 - aside) + " z " + (curve == Rim ? "0" : below) + "\ntool flat:" + Number(mill) + "\noperation " +
        OneOf(kinds, random) + "\ncut cutSide 1\ncut roughStepdown 2\ncut roughDepth " + Number(depth) +
        "\ncut useGivenZ " + std::to_string(hasTop) + "\ncut givenZ 0\ncut useModelDepth " + std::to_string(detects) +
        "\n";
    const std::string said = RemarksOn(text, random);
    // With the depth taken from the model the drawn one does not count, so no question is
    // expected.
    const bool isBelowFloor = curve == Floor && floor < -pocket && !detects;
    EXPECT_EQ(said.find("at the foot of a wall") != said.npos, isBelowFloor) << text << said;
    asked += isBelowFloor;
  }
  EXPECT_GT(asked, trials / 10);
}

// A drawing lies on the first finished face of its plate. That may be turned over, and its curves copied to the other
// face; or the block was put above it.
struct DrawnPlate {
  enum Pose { Upright, TurnedOver, BlockTooHigh } pose;
  double thickness, skin, below;
  double boss;         // drawn above the first face
  bool hasHoleOnFace;  // a circle that was copied there

  double Face() const { return pose == Upright ? 0 : thickness; }  // that is on top
  std::string Text() const {
    // With a thickness of 10, a skin of 1 and 3 below, the block is drawn from -13 to 1. Half a
    // turn about x makes that -1 to 13, with the upper face at 10. BlockTooHigh gives the same -1
    // to 13 without a turn. The copied hole is written before the turn, so its height has the
    // opposite sign there.
    const bool isAbove = pose == BlockTooHigh, isTurned = pose == TurnedOver;
    return "rotary x 0 0 0\nstock box -2 -2 " + Number(isAbove ? -skin : -thickness - below) + " 62 42 " +
           Number(isAbove ? thickness + below : skin) + "\nregion rect 0 0 60 40 z " + Number(boss) + "\n" +
           (hasHoleOnFace ? "region circle 30 20 3 z " + Number(isTurned ? -Face() : Face()) + "\n" : "") +
           "operation RotateTable\nrotate 16 " + (isTurned ? "180" : "0") + "\n";
  }
};

// Reads the toolpath, so the job must have been computed. Without any position the result is
// DBL_MAX, which is below no limit.
double LowestOf(const JobOperation &operation) {
  double lowest = DBL_MAX;
  for (const ClsRecord &record : operation.record->toolpath->records) {
    if (record.IsPosition()) lowest = std::min(lowest, record.position().z);
  }
  return lowest;
}

// The largest share of the last tool's middle that comes down on metal where a move falls more steeply than 45 degrees.
double MostMetalUnder(double middle, double bottom, const MillJob &job) {
  constexpr double kCell = 0.5, kHair = 0.3;
  // The needles cover 140 by 140 even when the stock is a large sheet, as the regions lie within
  // that.
  Needles stock({{-70, -70, bottom}, {70, 70, 0}}, kCell);
  double most = 0;
  for (const Move &move : MovesOf(job, 0.01)) {
    // Moves are taken in program order, and each is judged before it cuts, since afterwards its
    // own metal would be gone. Tools are numbered from 1, so the count is the number of the last
    // one.
    if (move.tool == bslist_Count(job.tools) && move.from.z - move.to.z > DistanceXY(move.from, move.to)) {
      double metal = 0;
      stock.cells.Near({move.to, move.to}, middle, [&](int index) {
        // A needle stands for a cell of 0.25. With a middle of 4, whose disc is 50.3, a hundred
        // needles with metal make 25, about half. Going out below the stock counts as ending at
        // its bottom, and kHair keeps a rest of rounding from counting.
        const Vec3 &top = stock.tops[index];
        if (DistanceXY(top, move.to) < middle && top.z > std::max(bottom, move.to.z) + kHair) metal += Square(kCell);
      });
      most = std::max(most, metal / (kPi * Square(middle)));
    }
    stock.Cut(CutterOf(job.AsWritten(), move), move);
  }
  return most;
}

// In a plate or a large sheet, on a ramp or without one, also where a thinner mill has cleared the place, and where the
// tool goes out below the stock.
TEST(Falls, AreDoubtedWhereTheFaceOrWhatInsertsLeaveComesDownOnMetal) {
  Random random;
  int asked = 0;
  const int trials = Trials(100);
  for (int trial = 0; trial < trials; ++trial) {
    const char *const kinds[] = {"Pocketing", "AdvancedPocketing",
                                 "Profiling", "AdvancedProfiling",
                                 "Engraving", "HolePocketing\ncut holeDepth 6\ncut holeDiameter 30"};
    const bool isFacing = random.Chance(0.4);
    const std::string kind = isFacing ? "Facing" : OneOf(kinds, random);
    const bool isSheet = random.Chance(0.3), hasRamp = random.Chance();
    const double diameter = random.Real(8, 20), inserts = random.Real(0.1, 0.25) * diameter;
    // Draws anew at each call, so the clearing and the operation after it get different steps and
    // depths.
    const auto levels = [&] {
      return "\ncut cutSide 1\ncut roughStepdown " + Number(random.Real(1, 6)) + "\ncut roughDepth " +
             OneOf({"6", "12"}, random) + "\n";
    };
    const std::string bottom = OneOf({"-30", "-11.8", "-6"}, random);
    std::string text =
        isSheet ? "stock box -1500 -750 " + bottom + " 1500 750 0\n" : "stock box -70 -70 " + bottom + " 70 70 0\n";
    const std::string wide = Number(isFacing && !isSheet ? random.Real(60, 70) : random.Real(25, 40));
    const std::string boss = Number(isFacing ? random.Real(1, 20) : random.Real(1, 5));
    text +=
        "region rect -" + wide + " -" + wide + " " + wide + " " + wide + "\nregion circle 0 0 " + boss + " reversed\n";
    if (random.Chance(0.3)) text += "tool flat:6\noperation Pocketing\ncut stock 0" + levels();
    text += "tool flat:" + Number(diameter) + " inserts " + Number(inserts) + "\noperation " + kind + levels() +
            "entry rampDistance 30\nentry rampAngleDeg " + (hasRamp ? "3" : "0") + "\nentry inMaterialEntryType " +
            (isFacing ? "1" : OneOf({"2", "7", "8"}, random)) + "\n";
    if (random.Chance()) text += "placed\n";
    SCOPED_TRACE("\n" + text);
    MillJob job = ReadJob(text);
    ASSERT_FALSE(ComputeJob(job));
    // The part that must not land on metal. A mill of 16 with inserts of 3 has a middle of radius
    // 5, but for a facing the whole face of radius 8 counts.
    const double middle = diameter / 2 - (isFacing ? 0 : inserts);
    const double share = MostMetalUnder(middle, std::stod(bottom), job);
    // Between these shares the needles are too coarse to decide, so the trial is passed over,
    // though it still counts as one.
    if (share > 0.3 && share < 0.4) continue;
    const std::string said = remarks_Text(job.operations.back().remarks);
    EXPECT_EQ(said.find("straight down into the stock") != said.npos, share >= 0.4) << share << said;
    asked += share >= 0.4;
  }
  // Both answers have to be common, or a remark that is given in every case or in none could pass.
  EXPECT_GT(asked, trials / 10);
  EXPECT_LT(asked, trials * 0.8);
}

TEST(DepthDoubts, AskBeforeADrawnPlateIsMilledAwayFromAbove) {
  Random random;
  int spoilt = 0;
  const int trials = Trials(240);
  for (int trial = 0; trial < trials; ++trial) {
    const char *const kinds[] = {"Facing",    "Pocketing",         "AdvancedPocketing", "ReMachining",
                                 "Profiling", "AdvancedProfiling", "Engraving"};
    const std::string kind = OneOf(kinds, random);
    const bool isFacing = kind == "Facing";
    const double thickness = random.Real(2, 20);
    // A facing may have no depth and only clean the face; the other operations go into the plate
    // by a tenth or more of its thickness.
    const double depth = isFacing && random.Chance(0.3) ? 0 : random.Real(0.1, 0.8) * thickness;
    const DrawnPlate::Pose pose =
        OneOf({DrawnPlate::Upright, DrawnPlate::TurnedOver, DrawnPlate::BlockTooHigh}, random);
    const double skin = random.Real(0, pose == DrawnPlate::BlockTooHigh ? 0.2 : 0.6) * thickness;
    // Three tenths of the block's height. The curves' distance from its top is compared with this,
    // which decides below when a boss or copied curves may be drawn.
    const double below = random.Real(0, 8), mostUnder = 0.3 * (thickness + skin + below);
    // With curves that high in a block on its first side, lower ones may be floors.
    const bool knowsFloors = pose == DrawnPlate::BlockTooHigh && !(isFacing && depth > 0);
    const double boss = skin < mostUnder ? random.Real(-skin, skin) : 0;
    const DrawnPlate plate{pose, thickness, skin, below, boss, !knowsFloors && random.Chance()};
    // The copy is written at -thickness, which the turn brings up to the upper face.
    const bool isCopied = pose == DrawnPlate::TurnedOver && skin + thickness > mostUnder && random.Chance(0.3);
    // Where the cut should end if it is measured from the upper face. For a plate of 10 turned
    // over and a depth of 3 that is 7, while measured from a curve left at 0 it would be -3,
    // through the whole plate.
    const double floor = plate.Face() - depth;
    std::string text = plate.Text() + "region rect " + (isFacing ? "0 0 60 40" : "12 10 48 30") + " z " +
                       Number(isCopied ? -thickness : 0) + "\ntool flat:6\noperation " + kind +
                       (kind == "ReMachining" ? "\ncut refToolDiameter 12\ncut pattern 1" : "") +
                       "\ncut cutSide 1\ncut roughStepdown " + Number(random.Real(0.1, 0.6) * thickness) +
                       "\ncut roughDepth " + Number(depth) + "\n";
    // Naming the upper face as the top gives the right start, even if the curves lie on the other
    // face.
    if (random.Chance()) text += "cut useGivenZ 1\ncut givenZ " + Number(plate.Face()) + "\n";
    SCOPED_TRACE("\n" + text);
    MillJob job = ReadJob(text);
    ASSERT_FALSE(ComputeJob(job));
    const JobOperation &last = job.operations.back();
    // Taken from the toolpath itself and not from how the job was drawn, so the question has to
    // come just where the tool really goes too deep.
    const bool isSpoilt = LowestOf(last) < floor - 0.01;
    const std::string said = remarks_Text(last.remarks);
    EXPECT_EQ(said.find("at the bottom of the stock") != said.npos, isSpoilt) << said;
    spoilt += isSpoilt;
  }
  EXPECT_GT(spoilt, trials / 10);
}

}  // namespace
