/*
 * Compares what the program asks the user about cut sides with counts worked out here from the
 * shapes alone. MakeShapes and Draw make a random drawing, Pocket and AddOtherProfile add
 * operations that change the answer, WorkOut predicts the counts, and WhatIsSaidIn reads them from
 * the messages. The list of shapes carries the state between these steps, so Draw, NoteCleared and
 * AddOtherProfile must have set their flags before WorkOut runs. Further tests do the same for
 * shallow tracks and for carvings. The random tests end by demanding that their questions came up
 * often enough.
 */
#include "CmdTargets/operations/CutSides.h"

#include <ranges>
#include <regex>

#include "CmdTargets/operations/Shop.h"
#include "CmdTargets/part/SamplePart.h"
#include "cfiles/base/geometry/bs.h"
#include "cfiles/mesh/shapes.h"
#include "cfiles/toolpath/tracer.h"
#include "cfiles/trace/TraceElement.h"
#include "cfiles/trace/figures.h"
#include "objects/User.h"
#include "support/check.h"

namespace {

// The code below fills this by position, at times up to runsClockwise, so the order of the first
// six fields matters. The objects in drawn belong to the part's database.
struct Shape {
  bool isRound = false;
  Vec3 centre;
  double halfWidth = 0, halfHeight = 0;  // the radius, both
  bool isSelected = false, runsClockwise = false, isHidden = false, isDouble = false;
  bool isPocketed = false;  // selected for a pocketing
  bool isCleared = false;   // by that, on its inside, and about as deep as the profile goes
  bool isIsland = false;    // in what is cleared so
  bool isOfOther = false;   // selected for another profile
  ObjectList drawn;

  // What is as near as copies are lies on it.
  bool Contains(const Vec3 &p, double near) const {
    // Heights are ignored. A negative near shrinks the shape, which RunsInside uses to find a line
    // at some distance inside the border.
    const double x = std::abs(p.x - centre.x), y = std::abs(p.y - centre.y);
    return isRound ? std::hypot(x, y) < halfWidth + near : x < halfWidth + near && y < halfHeight + near;
  }
  bool Holds(const Shape &other, double near = 0.05) const {
    // The size must be strictly larger, since with the margin two equal shapes would hold each
    // other. That also makes every walk outwards through NextRound end, as each step reaches a
    // larger shape.
    const std::vector<Vec3> border = Samples(*other.Outline(), 200);
    return Size() > other.Size() && std::ranges::all_of(border, [&](const Vec3 &p) { return Contains(p, near); });
  }
  bool IsStepOf(const Shape &other) const { return isRound && other.isRound && DistanceXY(centre, other.centre) == 0; }
  // Of two round a third that cross, the smaller is the next.
  double Size() const { return halfWidth * halfHeight * (isRound ? 4 + kPi : 8); }
  Owned<Trace> Outline() const {
    const Vec3 half{halfWidth, halfHeight, 0};
    Owned<Trace> outline = isRound ? Circle(centre, halfWidth) : Rectangle(centre - half, centre + half);
    // This relies on Circle and Rectangle giving curves that run counter-clockwise.
    if (runsClockwise) ring_Reverse(*outline);
    return outline;
  }
};
using Shapes = std::vector<Shape>;

// Many of them round one centre.
void DrawNest(const Vec3 &centre, double room, Random &random, Shapes &shapes) {
  // This ends the recursion: every nested call gets at most 0.9 of the room.
  if (room < 2) return;
  Shape shape{random.Chance(0.6), centre, room, room, random.Chance(0.6), random.Chance()};
  if (!shape.isRound) {
    // With at most 0.7 of the room each way, a corner is at most 0.99 of it from the centre, so a
    // rectangle stays in the circle that it was given.
    shape.halfWidth *= random.Real(0.5, 0.7);
    shape.halfHeight *= random.Real(0.5, 0.7);
  }
  shapes.push_back(shape);
  const double inside = std::min(shape.halfWidth, shape.halfHeight);
  if (random.Chance()) return DrawNest(centre, random.Real(0.6, 0.9) * inside, random, shapes);
  const double turn = random.Real(0, 6);
  for (int i = random.Int(1, 3); i > 0; --i) {
    // The nests are about a third of a turn apart and don't touch. Where inside is 40, their
    // centres are 22 out and at least 37.9 from each other, and each has a room of 16: they reach
    // out to 38, and two of them need 32.
    DrawNest(centre + 0.55 * inside * Vec3{std::cos(turn + 2.1 * i), std::sin(turn + 2.1 * i)}, 0.4 * inside, random,
             shapes);
  }
}

enum class Among { Selected, InView, Pocketed, All };  // the first two at the same height

// Gives the smallest shape that holds the inner one, or null. The result points into the list,
// which mustn't grow while it is in use.
const Shape *NextRound(const Shape &inner, const Shapes &shapes, Among among) {
  const Shape *next = nullptr;
  for (const Shape &shape : shapes) {
    const bool isBeside = shape.centre.z == inner.centre.z && !shape.isHidden;
    const bool counts = among == Among::All || (among == Among::Pocketed && shape.isPocketed) ||
                        (isBeside && (among == Among::InView || (among == Among::Selected && shape.isSelected)));
    // Size adds the area to that of the box round the shape. A square of 18 by 18 has 648 and a
    // circle with a radius of 10 has 714, so the square comes first although its area is a little
    // larger.
    if (counts && (!next || shape.Size() < next->Size()) && shape.Holds(inner)) next = &shape;
  }
  return next;
}

// More than steps of its own.
bool HoldsOthers(const Shape &outline, const Shapes &shapes) {
  return std::ranges::any_of(shapes, [&](const Shape &inner) {
    // The walk starts one step outside the inner shape and goes to larger ones, so an outline
    // never counts as held by itself. It ends at the outline, or at null when that isn't round the
    // inner shape.
    const Shape *around = NextRound(inner, shapes, Among::All);
    while (around && around != &outline) around = NextRound(*around, shapes, Among::All);
    return around && !inner.IsStepOf(outline);
  });
}

// Round ones that run the other way.
bool HasBores(const Shape &plate, const Shapes &shapes, Among among) {
  return std::ranges::any_of(shapes, [&](const Shape &shape) {
    // A bore must have the plate as its very next shape, so a circle in a circle of the plate
    // doesn't count. What is next depends on the kind that the caller asks for.
    const bool counts = among == Among::All || !shape.isHidden;
    return counts && shape.isRound && shape.runsClockwise != plate.runsClockwise &&
           NextRound(shape, shapes, among) == &plate;
  });
}

struct Profile {
  bool outsideIsClockwise = false;
  // The material left under the cut. The default means that there is no such profile: it is so far
  // from any real value that CutOutTogether stays false. With 0.3 below the own profile, 0.33
  // below the other one is near enough, and 0.4 isn't.
  double stockBelow = DBL_MAX;

  bool GoesRound(const Shape &shape) const { return shape.runsClockwise == outsideIsClockwise; }
  bool IsCutThrough() const { return stockBelow <= bs_GetTolerance(Tolerance::General); }
};

// From the same side.
struct Profiles {
  Profile own, other;
  double stockHeight = 0;

  // The own one is 0.5 deep.
  bool CutOutTogether() const { return own.stockBelow < 0.625 && std::abs(own.stockBelow - other.stockBelow) <= 0.05; }
  bool OwnCutsOut(const Shape &shape) const { return CutOutTogether() && shape.isSelected && own.GoesRound(shape); }
  bool OtherCutsOut(const Shape &shape) const { return CutOutTogether() && shape.isOfOther && other.GoesRound(shape); }
  bool OneCutsOut(const Shape &shape) const { return OwnCutsOut(shape) || OtherCutsOut(shape); }
  bool OneCutsAsDeep(const Shape &shape) const { return CutOutTogether() && (shape.isSelected || shape.isOfOther); }
};

// Runs from the nearest shape outwards and leaves out the inner one. OutlineRound needs this
// order, as it takes the first match.
std::vector<const Shape *> AllRound(const Shape &inner, const Shapes &shapes) {
  std::vector<const Shape *> round;
  const Shape *next = &inner;
  while ((next = NextRound(*next, shapes, Among::All))) round.push_back(next);
  return round;
}

// Bored parts are cut out in it.
bool IsSheet(const Shape &sheet, const Shapes &shapes, const Profiles &profiles) {
  return std::ranges::any_of(shapes, [&](const Shape &part) {
    // The part may be any number of steps inside the sheet, but its bores must be directly in it.
    return profiles.OneCutsOut(part) && HasBores(part, shapes, Among::All) &&
           std::ranges::count(AllRound(part, shapes), &sheet) > 0;
  });
}

// Null where that is a sheet, or an opening is between.
const Shape *OutlineRound(const Shape &window, const Shapes &shapes, const Profiles &profiles) {
  const std::vector<const Shape *> round = AllRound(window, shapes);
  // The nearest shape that one of the profiles cuts out. The shapes before it must run like the
  // window, and neither profile may cut along them; one that does hides the outline from the
  // window.
  const auto outline = std::ranges::find_if(round, [&](auto *shape) { return profiles.OneCutsOut(*shape); });
  const bool isFree = std::all_of(round.begin(), outline, [&](auto *shape) {
    return shape->runsClockwise == window.runsClockwise && !profiles.OneCutsAsDeep(*shape);
  });
  // The test for the end comes first because the others dereference the iterator.
  return outline != round.end() && isFree && !IsSheet(**outline, shapes, profiles) ? *outline : nullptr;
}

// WhatIsSaidIn and the running total in the test fill these by position, so a new count needs its
// place in both, and in the output and the final minimum as well.
struct Asked {
  int outside = 0, pockets = 0, islands = 0, steps = 0, outlines = 0, inSheets = 0, ofOther = 0, small = 0;

  bool operator==(const Asked &) const = default;
};
std::ostream &operator<<(std::ostream &out, const Asked &asked) {
  return out << asked.outside << ' ' << asked.pockets << ' ' << asked.islands << ' ' << asked.steps << ' '
             << asked.outlines << ' ' << asked.inSheets << ' ' << asked.ofOther << ' ' << asked.small;
}

bool MayBeHole(const Shape &shape, const Shapes &shapes, const Profiles &profiles) {
  const Shape *outline = OutlineRound(shape, shapes, profiles);
  // A visible outline that the other profile cuts out is enough, whatever else is round the shape.
  if (outline && !outline->isHidden && profiles.OtherCutsOut(*outline)) return true;
  const Shape *next = NextRound(shape, shapes, Among::InView);
  if (!next) return false;
  const bool runsOtherWay = next->runsClockwise != shape.runsClockwise;
  // A circle on the same centre counts as an opening even if it runs the same way, like the steps
  // of a stepped bore.
  const bool isInOpening = runsOtherWay || shape.IsStepOf(*next);
  // Either the shape is in an opening of something that has a further visible shape round it, or
  // the profile cuts through and the shape lies beside bores, running like the plate that has
  // them.
  return (isInOpening && NextRound(*next, shapes, Among::InView)) ||
         (profiles.own.IsCutThrough() && !runsOtherWay && HasBores(*next, shapes, Among::InView));
}

Asked WorkOut(const Shapes &shapes, const Profiles &profiles) {
  Asked asked;
  for (const Shape &shape : shapes) {
    if (profiles.OtherCutsOut(shape) && !profiles.OwnCutsOut(shape) && !shape.isHidden) {
      const Shape *outline = OutlineRound(shape, shapes, profiles);
      // A null outline adds nothing, and otherwise the comparison adds one if it holds.
      asked.ofOther += outline && profiles.OwnCutsOut(*outline);
    }
    if (!shape.isSelected) continue;
    const bool isOutside = shape.runsClockwise == profiles.own.outsideIsClockwise;
    // What a pocketing has cleared is judged by this alone. The rim of a pocket is doubted when it
    // is cut on its outside, an island when it is cut on its inside, and neither reaches the
    // branches below.
    if (shape.isCleared || shape.isIsland) {
      asked.pockets += shape.isCleared && isOutside;
      asked.islands += shape.isIsland && !isOutside;
    } else if (const Shape *selected = NextRound(shape, shapes, Among::Selected)) {
      // A selected neighbour that runs the other way makes the usual pair of an outline and its
      // opening, so nothing is asked.
      if (selected->runsClockwise != shape.runsClockwise || selected->isCleared) continue;
      asked.outside += isOutside;
      // The result can be dereferenced: the selected shape round this one is at the same height,
      // and Draw never hides a selected shape, so at least that one is in view.
      const bool isInPart = NextRound(shape, shapes, Among::InView)->runsClockwise != shape.runsClockwise;
      asked.steps += !isOutside && shape.IsStepOf(*selected) && !isInPart;
    } else if (isOutside) {
      const bool mayBeHole = MayBeHole(shape, shapes, profiles);
      // A possible hole is already counted as outside, so a shape never adds to both that count
      // and the small ones. The limit for a small circle is a diameter of 6.
      const bool isAlone = !mayBeHole && !NextRound(shape, shapes, Among::InView);
      const bool isSmall = shape.isRound && 2 * shape.halfWidth <= 6 + bs_GetTolerance(Tolerance::General);
      asked.outside += mayBeHole;
      asked.small += isAlone && isSmall && profiles.own.IsCutThrough();
    } else if (HoldsOthers(shape, shapes)) {
      const Shape *around = NextRound(shape, shapes, Among::All);
      // The shape round it must be a rectangle with nothing round it, hidden shapes included. As
      // an outline has no shape round it at all, one shape can't count as both.
      const bool isInSheet = around && !around->isRound && !NextRound(*around, shapes, Among::All);
      asked.outlines += !around;
      asked.inSheets += isInSheet && profiles.own.IsCutThrough();
    }
  }
  return asked;
}

// Gives zero when the sentence isn't there, so a question that wasn't put and a count of zero are
// the same to the tests. The pattern needs one group, for the number.
int CountIn(const std::string &said, const char *pattern) {
  std::smatch count;
  return std::regex_search(said, count, std::regex(pattern)) ? std::stoi(count[1]) : 0;
}

// The order is that of the fields in Asked. Several sentences share the words "are cut on their
// inside", islands among them, so the patterns for outlines and sheets also need the text behind
// the number to tell them apart.
Asked WhatIsSaidIn(const std::string &said) {
  return {CountIn(said, "inside others and cut on their outside: (\\d+)"),
          CountIn(said, "Pockets that are cut on their outside: (\\d+)"),
          CountIn(said, "Islands in pockets that are cut on their inside: (\\d+)"),
          CountIn(said, "both cut on their inside: (\\d+)"),
          CountIn(said, "are cut on their inside: (\\d+)\\.  The part"),
          CountIn(said, "are cut on their inside: (\\d+)\\.  If they are parts"),
          CountIn(said, "another profile cuts on their outside: (\\d+)"),
          CountIn(said, "Small circles that are in no outline and cut on their outside: (\\d+)")};
}

// At two heights, and sometimes on a sheet. The first is always selected, and one that may go across others never.
Shapes MakeShapes(Random &random) {
  Shapes shapes;
  DrawNest({}, 80, random, shapes);
  const bool areTwoNests = random.Chance();
  if (areTwoNests) {
    DrawNest({1, 0, 3}, 60, random, shapes);  // beside the first: two circles that nearly meet pass for copies
  } else {
    // The first shape stays at 0, and some of the others go up to 3, where they no longer count as
    // beside it.
    for (Shape &shape : shapes | std::views::drop(1)) shape.centre.z = random.Chance(0.2) ? 3 : 0;
  }
  shapes.front().isSelected = true;
  // Shapes of the two nests can cross, so with two nests only those at one height are pocketed
  // together.
  const double pocketHeight = random.Chance() ? 0 : 3;
  for (Shape &shape : shapes) {
    shape.isPocketed = (!areTwoNests || shape.centre.z == pocketHeight) && random.Chance(0.7);
  }
  if (random.Chance()) {
    shapes.push_back({false, InXY(random.Point(60)), random.Real(5, 60), random.Real(5, 60)});
  }
  if (random.Chance(0.7)) {
    // The sheet below reaches 130 from the centre. At 100 this circle is on it, if there is one,
    // and at 150 it is beside it.
    const double radius = random.Real(1, 4), aside = random.Chance() ? 100 : 150;
    shapes.push_back({true, {aside, aside, 0}, radius, radius, true, random.Chance()});
  }
  if (random.Chance()) {
    shapes.push_back({false, {}, 130, 130, false, random.Chance()});
    shapes.back().isPocketed = random.Chance(0.3);
  }
  return shapes;
}

// Often the mirrored or turned copy of one beside the sheet that runs the same way.
Owned<MGraphic> MakeCurve(const Shape &shape, Random &random, const MDataBase &database) {
  if (random.Chance()) return database.CreateCurve(shape.Outline());
  // Both movements take x to 400 - x and keep y and the height. A shape at x = 30 is first made at
  // x = 370 and its copy lands at 30. The original isn't added to the database.
  const Vec3 between{200, 0, shape.centre.z};
  Movement movement = MirrorAt{MirrorPlane::YZ, between};
  if (random.Chance()) movement = RotateAbout{between, kAxisY, kPi};
  Shape original = shape;
  original.centre.x = 2 * between.x - shape.centre.x;
  const Owned<MGraphic> curve = database.CreateCurve(original.Outline());
  return std::move(objects_CopyTransformed({curve.get()}, movement).front());
}

// Too small to be seen.
void OpenLastLine(Random &random, Trace &outline) {
  Vec3 &last = outline.back().position;
  // Pulls the end back along its own line by 0.1 to 3 percent, so a last line of 40 leaves a gap
  // of 0.04 to 1.2 at the first corner.
  last = Lerp(last, trace_FindLastElement(0, outline).Start(), random.Real(0.001, 0.03));
}

// The member pointer says which flag counts, so the same code selects for the own profile and for
// the other one. Both copies of a double shape are taken.
void Select(const Shapes &shapes, bool Shape::*isSelected, PartModel &part) {
  ObjectList selected;
  for (const Shape &shape : shapes) {
    if (shape.*isSelected) selected.insert(selected.end(), shape.drawn.begin(), shape.drawn.end());
  }
  part.database.SelectCurves(selected);
}

// Some twice, and some hidden. Rectangles may have a gap. Gives one curve of each that is pocketed.
ObjectList Draw(Shapes &shapes, Random &random, PartModel &part, double shareOfGaps = 0) {
  ObjectList pocketed;
  part.layerMan.AddLayer({.name = "Shown"});
  CLayer &hidden = part.layerMan.AddLayer({.name = "Hidden", .visible = false});
  for (Shape &shape : shapes) {
    // A shape is hidden only if neither the own profile nor the pocketing uses it. WorkOut relies
    // on that when it looks for what is in view.
    shape.isHidden = !shape.isSelected && !shape.isPocketed && random.Chance(0.2);
    shape.isDouble = random.Chance(0.2);
    for (int copies = shape.isDouble ? 2 : 1; copies > 0; --copies) {
      Owned<MGraphic> made = MakeCurve(shape, random, part.database);
      // Of two copies, the first is moved by up to 0.04, less than the margin of 0.05 in Holds.
      // The second is in the exact place, and it is the one that is given to the pocketing.
      if (copies > 1) made->Transform(MoveBy{random.Real(0, 0.04) * InXY(random.Direction())});
      const bool hasGap = !shape.isRound && !shape.isDouble && !shape.isPocketed && random.Chance(shareOfGaps);
      if (hasGap) OpenLastLine(random, *made->GetTrace());
      MGraphic &curve = part.database.AddObject(std::move(made));
      if (shape.isHidden) curve.layer = &hidden;
      shape.drawn.push_back(&curve);
      if (shape.isPocketed && copies == 1) pocketed.push_back(&curve);
    }
  }
  Select(shapes, &Shape::isSelected, part);
  return pocketed;
}

Owned<MopRecord> ZeroOn(bool isBelow, double height) {
  // From below, Y and Z are both turned round, which is half a turn about X and keeps the frame
  // right-handed.
  return SetMcs({{0, 0, height}, isBelow ? Matrix3{kAxisX, -kAxisY, -kAxisZ} : Matrix3{}});
}

// Some areas of the drawing, which a profile of 0.5 follows.
struct Pocket {
  explicit Pocket(Random &random)
      : isFromBelow(random.Chance()), zero(random.Real(-5, 5)), depth(random.Chance() ? 0.5 : random.Real(0.2, 5)) {
    if (random.Chance(0.3)) top = random.Real(-4, 4);
    if (random.Chance()) type = MopType::AdvancedPocketing;
  }

  void Save(const ObjectList &curves, PartModel &part, CMopMan &mopMan) const {
    part.AddOperation(ZeroOn(isFromBelow, zero));
    part.database.SelectCurves(curves);
    const auto setValues = [&](MopBlocks &blocks) {
      MopCutParams &cut = blocks.strategy->cut;
      // One stepdown takes the whole depth. Without a given top, the depth counts from the curves,
      // as NoteCleared works out below.
      cut.roughDepth = cut.roughStepdown = depth;
      cut.useGivenZ = top.has_value();
      cut.givenZ = top.value_or(0);
    };
    ASSERT_OK(mopMan.DefineOperation(type, Sheet(SheetOutcome::Save, setValues)));
  }

  // Heights count upwards on the side that is cut.
  void NoteCleared(Shapes &shapes) const {
    const auto heightOf = [&](const Shape &shape) { return isFromBelow ? -shape.centre.z : shape.centre.z; };
    const auto nextRound = [&](const Shape &shape) { return NextRound(shape, shapes, Among::Pocketed); };
    const auto floorOf = [&](const Shape &rim) {
      double highest = heightOf(rim);
      for (const Shape &island : shapes) {
        // Only islands directly in this rim raise the top that its depth counts from. Those
        // further in belong to a pocket of their own.
        if (island.isPocketed && nextRound(island) == &rim) highest = std::max(highest, heightOf(island));
      }
      // A given top is measured from the pocket's zero, along an axis that points down in the
      // world when the cut is from below. There the zero is subtracted, since heights are negated
      // as well.
      return (top ? *top + (isFromBelow ? -zero : zero) : highest) - depth;
    };
    for (Shape &shape : shapes) {
      if (!shape.isPocketed) continue;
      bool isRim = true;
      // Each pocketed shape round this one turns the answer over: with none or two it is a rim,
      // with one or three an island. An island therefore has a next shape, which the last line of
      // the loop dereferences.
      for (const Shape *next = nextRound(shape); next; next = nextRound(*next)) isRim = !isRim;
      // With a rim at 0, an island at 3 and a depth of 0.5, the floor is at 2.5. That is low
      // enough for the island, whose limit is 2.55, but not for the rim with -0.45. A depth of 5
      // puts the floor at -2, and both are noted.
      const double most = heightOf(shape) - 0.45 + bs_GetTolerance(Tolerance::General);
      shape.isCleared = isRim && floorOf(shape) <= most;
      shape.isIsland = !isRim && floorOf(*nextRound(shape)) <= most;
    }
  }

  bool isFromBelow = false;
  double zero = 0, depth = 0;
  std::optional<double> top;  // from that zero
  MopType type = MopType::Pocketing;
};

// Of a profile of 0.5 along the selected curves.
double StockBelow(bool isFromBelow, double half, const Shapes &shapes) {
  // The block reaches from -half to half, so it has the same heights from either side. The deepest
  // selected curve decides: at 0 in a block with a half of 0.6 it leaves 0.1, and with 0.4 the cut
  // goes through and the result is held at 0.
  double lowest = half;
  for (const Shape &shape : shapes) {
    if (shape.isSelected) lowest = std::min(lowest, (isFromBelow ? -shape.centre.z : shape.centre.z) - 0.5);
  }
  return std::max(lowest + half, 0.0);
}

// An operation for some of the shapes, before the next one or behind it, and sometimes from the other side: then it
// doesn't count.
void AddOtherProfile(MopRecord &zero, Profiles &profiles, Shapes &shapes, Random &random, CMopMan &mopMan,
                     PartModel &part) {
  // Up to 0.1 more or less than the own profile leaves, while CutOutTogether allows 0.05, so both
  // outcomes come up.
  const double height = profiles.stockHeight, asDeep = profiles.own.stockBelow + random.Real(-0.1, 0.1);
  const Profile profile{random.Chance(),
                        random.Chance(0.15) ? random.Real(0, 0.9) * height : std::clamp(asDeep, 0.0, 0.9 * height)};
  const bool isFromSameSide = random.Chance(0.8);
  // The comparison keeps the side of the given zero if the sides are to be the same, and turns it
  // round if not.
  const bool isFromBelow = (zero.mcsFrame->axes.z.z < 0) == isFromSameSide;
  for (Shape &shape : shapes) shape.isOfOther = random.Chance(shape.isSelected ? 0.2 : 0.6);
  if (std::ranges::none_of(shapes, &Shape::isOfOther)) return;
  part.SetCurrentOperation(&part.AddOperation(ZeroOn(isFromBelow, 0)));
  Select(shapes, &Shape::isOfOther, part);
  const auto setValues = [&](MopBlocks &blocks) {
    MopCutParams &cut = blocks.strategy->cut;
    cut.useGivenZ = true;
    // This zero is in the middle of the block, so half the height is its top. With a height of 2
    // and 0.1 to be left, the cut is 1.9 deep and ends at -0.9, above the underside at -1.
    cut.givenZ = height / 2;
    cut.roughDepth = cut.roughStepdown = height - profile.stockBelow;
    cut.cutSide = profile.outsideIsClockwise != isFromBelow ? CutSide::Left : CutSide::Right;
  };
  const MopType type = random.Chance() ? MopType::Profiling : MopType::AdvancedProfiling;
  EXPECT_OK(mopMan.DefineOperation(type, Sheet(SheetOutcome::Generate, setValues)));
  // The next operation is cut in the frame of the current one. Either choice has the frame of the
  // given zero, so the side of the own profile doesn't change.
  part.SetCurrentOperation(random.Chance() ? &zero : &part.AddOperation(SetMcs(*zero.mcsFrame)));
  // From the other side, the shapes keep their isOfOther flags, but the default in profiles.other
  // keeps these from counting.
  if (isFromSameSide) profiles.other = profile;
}

TEST(CutSides, AreDoubtedForThoseThatMayBeHoles) {
  Random random;
  Asked all;
  for (int trial = 0; trial < Trials(100); ++trial) {
    User user;
    PartModel part;
    CMopMan mopMan(part);
    part.currentTool = AddTool("flat:0.5", part);
    Shapes shapes = MakeShapes(random);
    const ObjectList pocketed = Draw(shapes, random, part, 0.3);
    const bool isFromBelow = random.Chance(), isLeft = random.Chance();
    const double half =
        std::array{0.4, 0.4, 0.4, 0.6, 1.1, 1.2, 5.0}[random.Int(0, 6)];  // of the block, of which 0.5 is cut
    // Left of a curve is its outside if it runs clockwise seen from above. From below that is
    // reversed, hence the comparison with the side.
    Profiles profiles{.own = {isLeft != isFromBelow, StockBelow(isFromBelow, half, shapes)}, .stockHeight = 2 * half};
    SetBoxStock({{-140, -140, -half}, {140, 140, half}}, part);
    const Pocket pocket(random);
    const bool isPocketed = !pocketed.empty() && random.Chance(0.7), isPocketedFirst = random.Chance(0.7);
    if (isPocketed && isPocketedFirst) pocket.Save(pocketed, part, mopMan);
    MopRecord &zero = part.AddOperation(ZeroOn(isFromBelow, random.Real(-5, 5)));
    if (isPocketed && !isPocketedFirst) pocket.Save(pocketed, part, mopMan);
    // A pocket from the other side clears nothing that matters here, so its shapes keep their
    // flags unset.
    if (isPocketed && pocket.isFromBelow == isFromBelow) pocket.NoteCleared(shapes);
    part.SetCurrentOperation(&zero);
    if (random.Chance(0.9)) AddOtherProfile(zero, profiles, shapes, random, mopMan, part);
    // The pocketing and the other profile have selected curves of their own since Draw, and their
    // messages are taken away too, so that what follows is about this profile alone.
    Select(shapes, &Shape::isSelected, part);
    user.TakeMessages();
    const Status status =
        mopMan.DefineOperation(MopType::Profiling, Sheet(SheetOutcome::Generate, [&](MopBlocks &blocks) {
                                 MopCutParams &cut = blocks.strategy->cut;
                                 cut.useGivenZ = false;
                                 cut.roughDepth = cut.roughStepdown = 0.5;
                                 cut.cutSide = isLeft ? CutSide::Left : CutSide::Right;
                               }));
    const std::string said = user.TakeMessages();
    ASSERT_OK(status) << said;
    const Asked asked = WhatIsSaidIn(said);
    EXPECT_EQ(asked, WorkOut(shapes, profiles)) << "trial " << trial << ' ' << said;
    // Generating the same operation again must ask the same questions.
    EXPECT_OK(mopMan.RegenerateOperation(*part.GetCurrentOperation()));
    EXPECT_EQ(WhatIsSaidIn(user.TakeMessages()), asked) << "trial " << trial;
    all = {all.outside + asked.outside, all.pockets + asked.pockets,   all.islands + asked.islands,
           all.steps + asked.steps,     all.outlines + asked.outlines, all.inSheets + asked.inSheets,
           all.ofOther + asked.ofOther, all.small + asked.small};
  }
  // Two counts of zero agree as well, so each question must have come up in earnest. For 100
  // trials that means three times each.
  EXPECT_GE(
      std::min({all.outside, all.pockets, all.islands, all.steps, all.outlines, all.inSheets, all.ofOther, all.small}),
      Trials(100) / 30)
      << all;
}

// Tracks with drilled pads, at times in the edge of their board, and which way a drawing lets all of these run.
struct Board {
  explicit Board(Random &random) : hasEdge(random.Chance()) {
    // Makes three to nine tracks, 4 apart, with a pad 1 from each end. The first shape is thus a
    // track, which the test below relies on.
    for (int i = random.Int(2, 8); i >= 0; --i) {
      const double length = random.Real(2, 12);
      shapes.push_back({false, {0, 4.0 * i, 0}, length, 1, true, hasEdge});
      for (const double x : {1 - length, length - 1})
        shapes.push_back({true, {x, 4.0 * i, 0}, 0.4, 0.4, false, !hasEdge});
    }
    // The edge reaches from -6 to 38 in Y and 20 to each side. The last track can end at 33 and
    // the longest at 12, so all are in it.
    if (hasEdge) shapes.push_back({false, {0, 16, 0}, 20, 22, random.Chance()});
    const bool areDrillsSelected = random.Chance(0.3);
    for (Shape &shape : shapes) shape.isSelected |= shape.isRound && areDrillsSelected;
  }

  bool hasEdge;
  Shapes shapes;
};

// Whether the tool runs along the inside of a shape.
bool RunsInside(const Shape &shape, double toolRadius, const ClsToolpath &toolpath) {
  const auto isThere = [&](const Vec3 &p) { return shape.Contains(p, 0.05 - toolRadius); };
  // The two margins leave a band of 0.1 round the line where the tool's centre runs. For a pad
  // with a radius of 0.4 and a tool radius of 0.1 it is between 0.25 and 0.35 from the centre.
  const auto isAtLine = [&](const Vec3 &p) { return isThere(p) && !shape.Contains(p, -0.05 - toolRadius); };
  return std::ranges::any_of(TraceRecords(toolpath),
                             [&](const Deed &deed) { return isAtLine(ToWorld(toolpath.msys, deed.to)); });
}

TEST(CutSides, AreDoubtedForTracksThatLoseTheirCopper) {
  Random random;
  int asked = 0, unasked = 0;
  for (int trial = 0; trial < Trials(60); ++trial) {
    User user;
    PartModel part;
    CMopMan mopMan(part);
    Board board(random);
    part.currentTool = AddTool("flat:0.2", part);
    for (Shape &shape : board.shapes)
      shape.drawn = {&part.database.AddObject(part.database.CreateCurve(shape.Outline()))};
    // Where the height equals the depth, the cut goes through, and then nothing is merely
    // scratched.
    const double depth = std::array{0.1, 0.3, 0.4}[random.Int(0, 2)], height = random.Chance(0.2) ? depth : 1.6;
    const bool isFromBelow = random.Chance();
    const double zero = random.Chance() ? 0 : -height;
    if (isFromBelow) part.SetCurrentOperation(&part.AddOperation(ZeroOn(true, zero)));
    Select(board.shapes, &Shape::isSelected, part);
    SetBoxStock({{-20, -10, -height}, {20, 40, 0}}, part);
    const auto setValues = [&](MopBlocks &blocks) {
      MopCutParams &cut = blocks.strategy->cut;
      cut.useGivenZ = isFromBelow;
      // From below, the surface that is cut is at -height in the world. Seen from a zero at 0 it
      // is height up, and from a zero at -height it is at 0.
      cut.givenZ = height + zero;
      cut.roughDepth = depth;
      cut.roughStepdown = 0.1;
      cut.cutSide = random.Chance() ? CutSide::Left : CutSide::Right;
    };
    ASSERT_OK(mopMan.DefineOperation(MopType::Profiling, Sheet(SheetOutcome::Generate, setValues)));
    const std::string said = user.TakeMessages();
    const auto isScratched = [&](const Shape &shape) {
      return shape.isSelected && RunsInside(shape, 0.1, *part.GetCurrentOperation()->toolpath);
    };
    const bool isShallow = depth <= 0.3 && height > depth;
    // All tracks run the same way, so the first one speaks for them. The count that is asked about
    // also includes pads and the edge if the tool runs inside these.
    const bool areTracksLost = isShallow && isScratched(board.shapes.front());
    const int scratched = std::ranges::count_if(board.shapes, isScratched);
    EXPECT_EQ(CountIn(said, "only scratched along their inside: (\\d+)"), areTracksLost ? scratched : 0)
        << "trial " << trial << ' ' << said;
    const bool isAskedInVain = isShallow && !areTracksLost && said.find("Go back") != std::string::npos;
    EXPECT_FALSE(isAskedInVain) << "trial " << trial << ' ' << said;
    ++(areTracksLost ? asked : unasked);
  }
  // Both outcomes must be common enough, or one half of the expectations would hardly be tested.
  EXPECT_GE(std::min(asked, unasked), Trials(60) / 10);
}

int CountCarved(const Shapes &shapes, bool isInside, double near) {
  int carved = 0;
  for (const Shape &shape : shapes) {
    if (shape.isSelected || shape.isHidden || shape.centre.z != 0) continue;
    const int around = std::ranges::count_if(
        shapes, [&](const Shape &border) { return border.isSelected && border.Holds(shape, near); });
    // Inside the carving means an odd number of selected borders round the shape. Outside means an
    // even number, but not zero: what no border holds isn't counted on either side.
    if (around > 0 && (around % 2 == 1) == isInside) carved += shape.isDouble ? 2 : 1;
  }
  return carved;
}

TEST(CutSides, AreDoubtedForWhatACarvingCutsAway) {
  Random random;
  int all = 0;
  for (int trial = 0; trial < Trials(30); ++trial) {
    User user;
    PartModel part;
    CMopMan mopMan(part);
    part.currentTool = AddTool("taper:0:45", part);
    Shapes shapes = MakeShapes(random);
    // This must come before Draw, which decides by the selection what it may hide and what it
    // selects in the part.
    for (Shape &shape : shapes) shape.isSelected = shape.isSelected && shape.centre.z == 0;
    Draw(shapes, random, part);
    const bool isInside = random.Chance(0.7), isCarved = random.Chance(0.8);
    const auto setValues = [&](MopBlocks &blocks) {
      MopCutParams &cut = blocks.strategy->cut;
      cut.pattern = static_cast<CutPattern>(isCarved ? EngraveControl::ToCurves : EngraveControl::OnCurves);
      cut.cutSide = isInside ? CutSide::Left : CutSide::Right;
      cut.vCutting() = random.Chance();
      cut.roughDepth = cut.roughStepdown = 0.5;
    };
    ASSERT_OK(mopMan.DefineOperation(MopType::Engraving, Sheet(SheetOutcome::Generate, setValues)));
    const int asked = CountIn(user.TakeMessages(), "in the carved area that aren't selected: (\\d+)");
    // Copies lie up to 0.04 aside.
    const auto [least, most] = std::minmax({CountCarved(shapes, isInside, 0), CountCarved(shapes, isInside, 0.1)});
    EXPECT_TRUE(isCarved ? least <= asked && asked <= most : asked == 0) << "trial " << trial << ' ' << asked;
    all += asked;
  }
  // Trials without such shapes expect zero, so some of them must have asked.
  EXPECT_GE(all, Trials(30) / 5);
}

// A letter that stands in the part stays, and a hole in the carved floor goes.
TEST(CutSides, AreNotDoubtedForWhatAPartKeepsInACarving) {
  for (const bool hasFlatMill : {true, false}) {
    User user;
    PartModel part;
    CMopMan mopMan(part);
    part.currentTool = AddTool(hasFlatMill ? "flat:4" : "taper:0:45", part);
    // A base up to -3, four walls round it, and a block up to 0 under the rectangle of the letter.
    // The depth of 3 takes the carving down to the base.
    const std::vector<BoundingBox> boxes = {{{0, 0, -10}, {60, 40, -3}}, {{0, 0, -3}, {60, 2, 0}},
                                            {{0, 38, -3}, {60, 40, 0}},  {{0, 2, -3}, {2, 38, 0}},
                                            {{58, 2, -3}, {60, 38, 0}},  {{10, 10, -3}, {20, 30, 0}}};
    for (const BoundingBox &box : boxes) part.database.AddObject(part.database.CreateSurface(MeshOf(BoxSoup(box))));
    const auto draw = [&](Owned<Trace> curve) {
      return &part.database.AddObject(part.database.CreateCurve(std::move(curve)));
    };
    part.database.SelectCurves({draw(Rectangle({2, 2, 0}, {58, 38, 0}))});
    draw(Rectangle({10, 10, 0}, {20, 30, 0}));
    draw(Circle({40, 20, 0}, 4));
    const auto setValues = [&](MopBlocks &blocks) {
      MopCutParams &cut = blocks.strategy->cut;
      cut.pattern = static_cast<CutPattern>(EngraveControl::ToCurves);
      cut.cutSide = CutSide::Left;
      cut.vCutting() = !hasFlatMill;
      cut.roughDepth = 3;
      cut.roughStepdown = 1;
    };
    ASSERT_OK(mopMan.DefineOperation(MopType::Engraving, Sheet(SheetOutcome::Generate, setValues)));
    // The one that is counted is the circle, which lies over the carved floor. The letter's
    // rectangle isn't selected either, but its block reaches up to the curves.
    EXPECT_EQ(CountIn(user.TakeMessages(), "in the carved area that aren't selected: (\\d+)"), 1) << hasFlatMill;
  }
}

}  // namespace
