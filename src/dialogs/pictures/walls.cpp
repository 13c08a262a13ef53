/*
 * Draws help pictures for 2.5-axis cuts: passes along a curved profile, round a pocket, beside a
 * straight wall, down in levels and into an engraved groove. Coordinates are those of the picture,
 * with y growing downwards, so the right-hand side of a move to the right is below it. The tables
 * at the end join picture numbers to drawing functions, either singly or as one function with a
 * set of options. The profile picture takes its passes from ProfilePasses, which other code can
 * call too, so both see the same order and directions.
 */
#include "dialogs/pictures/walls.h"

#include <cmath>

#include "cfiles/base/geometry/vec3.h"
#include "classlib/Language.h"
#include "dialogs/pictures/Sketch.h"

namespace {

// A mixed cut ends with a climb pass.
bool Climbs(CutDirection direction, int passesToCome) {
  // Counting back from the last pass keeps that one a climb however many there are: with 2, 1 and
  // 0 to come, a mixed cut goes climb, conventional, climb.
  return direction == CutDirection::Mixed ? passesToCome % 2 == 0 : direction == CutDirection::Climb;
}

// The tool's side is the larger half of the picture.
QPointF BesideProfile(CutSide side, double x, double distance) {
  // One full sine period from kLeft to kRight, 7 units high, so the curve starts and ends at its
  // mean height.
  const double wave = 7 * std::sin(kTwoPi * (x - kLeft) / (kRight - kLeft));
  // The distance is measured straight up or down, not square to the curve. For the right side a
  // distance of 14 gives a mean height of 48, for the left side 72.
  return {x, side == CutSide::Right ? 34 + distance + wave : 86 - distance + wave};
}

// The margin shortens the line at both ends; the points run from left to right for either side.
QPolygonF AlongProfile(CutSide side, double distance, double margin) {
  return Sampled(
      [=](double t) { return BesideProfile(side, std::lerp(kLeft + margin, kRight - margin, t), distance); });
}

// The curve at distance 0 is the edge that stock and part share, so both outlines are built from
// the same points and leave no gap.
void DrawProfile(Sketch &sketch, ProfileOptions options) {
  const QPolygonF curve = AlongProfile(options.side, 0, 0);
  const double behind = options.side == CutSide::Right ? kSky : kGround;
  // The far edge is reversed so that the outline goes out along the curve and comes back;
  // unreversed, the two ends would join crosswise.
  sketch.Body(curve + Reversed(AlongProfile(options.side, 62, 0)), Material::Stock);
  sketch.Body(curve + QPolygonF{{kRight, behind}, {kLeft, behind}}, Material::Part);
  sketch.Path(Polyline(curve), Stroke::Curve, {0.12, 0.88});
  sketch.Passes(ProfilePasses(options), options.direction == CutDirection::Mixed, {0.22, 0.78});
  // 14 is also the distance of the last pass in ProfilePasses; change the two together, or the
  // tool leaves its path.
  sketch.ToolFromAbove(BesideProfile(options.side, 120, 14), 13);
}

// In a pocket a climb cut runs counter-clockwise.
void DrawWallFinish(Sketch &sketch, CutDirection direction) {
  constexpr QRectF kPocket{23, 15, 194, 90};
  // Shrinks the pocket by the same amount on all four sides.
  const auto inside = [&](double by) { return kPocket.adjusted(by, by, -by, -by); };
  sketch.Body(RoundedBox({QPointF(kLeft, kSky), QPointF(kRight, kGround)}, 2), Material::Part);
  sketch.Body(RoundedBox(kPocket, 16), Material::Stock);
  sketch.Body(RoundedBox(inside(15), 6), Material::Gone);
  // The ring with one pass to come lies 22 inside the pocket edge and is drawn first; the last
  // one, at 11, is the nearest to the wall and stands out as chosen.
  for (const int toCome : {1, 0}) {
    const QRectF ring = inside(11 + 11 * toCome);
    // The heading along the bottom edge; the top edge takes its opposite. Right at the bottom and
    // left at the top is counter-clockwise, hence 1.0 for a climb.
    const QPointF ahead{Climbs(direction, toCome) ? 1.0 : -1.0, 0};
    const Stroke stroke = toCome == 0 ? Stroke::Chosen : Stroke::Cut;
    sketch.Path(RoundedBox(ring, 6), stroke);
    for (const double x : {78, 162}) {
      sketch.Arrow({x, ring.bottom()}, ahead, stroke);
      sketch.Arrow({x, ring.top()}, -ahead, stroke);
    }
  }
  // Centred on the bottom of the last ring, at y = 15 + 90 - 11 = 94.
  sketch.ToolFromAbove({120, inside(11).bottom()}, 11);
}

// Seen from above, with the wall on the left; the passes are climb cuts.
void DrawWall(Sketch &sketch, double wall, double far) {
  sketch.Body(Box(wall, 30, far, 92), Material::Stock);
  sketch.Body(Box(kLeft, 30, wall, 92), Material::Part);
}

// Runs down the picture, which puts the wall on the right of the move as a climb cut needs;
// swapping the ends would show conventional cuts.
void DrawSidePass(Sketch &sketch, double x, Stroke stroke) { sketch.Line({x, 30}, {x, 92}, stroke, {0.5}); }

void DrawWidth(Sketch &sketch) {
  // Four steps of 40 put the far edge at 216. The five passes lie at 56, 96, 136, 176 and 216, so
  // both edges get one.
  constexpr double kWall = 56, kStep = 40, kFar = kWall + 4 * kStep;
  DrawWall(sketch, kWall, kFar);
  for (int pass = 0; pass <= 4; ++pass) DrawSidePass(sketch, kWall + pass * kStep, Stroke::Cut);
  sketch.Dimension({kWall, 30}, {kFar, 30}, {0, -8}, tr("Total Width"));
  sketch.Dimension({kWall + 2 * kStep, 92}, {kWall + 3 * kStep, 92}, {0, 8}, tr("Step/Cut"));
}

void DrawTwoWidths(Sketch &sketch) {
  // The split is at 48 + 2 * 22 = 92 and the far edge at 92 + 3 * 42 = 218.
  constexpr double kWall = 48, kFine = 22, kCoarse = 42, kSplit = kWall + 2 * kFine, kFar = kSplit + 3 * kCoarse;
  DrawWall(sketch, kWall, kFar);
  sketch.Tint(Polyline(Box(kWall, 30, kSplit, 92)), Stroke::Chosen);
  for (int pass = 0; pass <= 3; ++pass) DrawSidePass(sketch, kSplit + pass * kCoarse, Stroke::Cut);
  // Stops after 48 and 70, as the pass on the split at 92 already belongs to the coarse loop
  // above.
  for (int pass = 0; pass < 2; ++pass) DrawSidePass(sketch, kWall + pass * kFine, Stroke::Chosen);
  sketch.Dimension({kWall, 30}, {kSplit, 30}, {0, -8}, tr("Finish"));
  sketch.Dimension({kSplit, 30}, {kFar, 30}, {0, -8}, tr("Rough"));
  sketch.Dimension({kWall, 92}, {kWall + kFine, 92}, {0, 8}, tr("Step/Cut"));
  sketch.Dimension({kSplit + kCoarse, 92}, {kSplit + 2 * kCoarse, 92}, {0, 8}, tr("Step/Cut"));
}

// Shared by the level pictures below, so their dimensions meet the lines of DrawLevels. The split
// comes to 32 + 3 * 16 = 80 and the bottom to 80 + 2 * 12 = 104.
constexpr double kTop = 32, kCoarse = 16, kFine = 12, kSplit = kTop + 3 * kCoarse, kBottom = kSplit + 2 * kFine;
constexpr double kNear = 62, kFar = 184;

void DrawLevels(Sketch &sketch, ToolTip tool) {
  // Six units wider than the stock on each side, and drawn first so that the stock laid over it
  // leaves a wall standing left and right.
  sketch.Body(Box(kNear - 6, kTop, kFar + 6, kGround), Material::Part);
  sketch.Body(Box(kNear, kTop, kFar, kBottom), Material::Stock);
  sketch.Tint(Polyline(Box(kNear, kSplit, kFar, kBottom)), Stroke::Chosen);
  for (int level = 1; level <= 5; ++level) {
    // Levels 1 to 3 come to 48, 64 and 80, levels 4 and 5 to 92 and 104: the last coarse level is
    // the split and the last fine one the bottom.
    const double y = level <= 3 ? kTop + level * kCoarse : kSplit + (level - 3) * kFine;
    sketch.Line({kNear + 3, y}, {kFar - 3, y}, level <= 3 ? Stroke::Cut : Stroke::Chosen, {0.75});
  }
  sketch.Tool({104, kTop + kCoarse}, 20, tool);
}

// The tool is a template argument so that each variant is a plain function that the table can
// hold.
template <ToolTip kTool>
void DrawDepths(Sketch &sketch) {
  DrawLevels(sketch, kTool);
  sketch.Dimension({kNear, kTop}, {kNear, kSplit}, {-13, 0}, tr("Rough"));
  sketch.Dimension({kNear, kSplit}, {kNear, kBottom}, {-13, 0}, tr("Finish"));
  // Marks one coarse step, 48 to 64, and the next line the last fine one, 92 to 104.
  sketch.Dimension({kFar, kTop + kCoarse}, {kFar, kTop + 2 * kCoarse}, {13, 0}, "RdZ");
  sketch.Dimension({kFar, kSplit + kFine}, {kFar, kBottom}, {13, 0}, "FdZ");
  sketch.Witness({kFar, kTop}, {200, kTop});
  sketch.Letter({207, kTop}, "T");
}

// The same levels with letters for the two ranges, and without the single steps or the top.
void DrawCountedDepths(Sketch &sketch) {
  DrawLevels(sketch, ToolTip::Vee);
  sketch.Dimension({kNear, kTop}, {kNear, kSplit}, {-13, 0}, "RDz");
  sketch.Dimension({kNear, kSplit}, {kNear, kBottom}, {-13, 0}, "FDz");
}

// In section: the curves are the dots.
template <EngraveControl kControl>
void DrawEngraving(Sketch &sketch) {
  constexpr double kSurface = 64, kHalf = 19, kAxis = 120;
  // The groove is 38 wide and 19 * 1.7 = 32.3 deep, so its tip is at y = 96.3.
  constexpr QPointF kTip{kAxis, kSurface + kHalf * 1.7};
  sketch.Body({{kLeft, kSurface},
               {kAxis - kHalf, kSurface},
               kTip,
               {kAxis + kHalf, kSurface},
               {kRight, kSurface},
               {kRight, kGround},
               {kLeft, kGround}},
              Material::Part);
  sketch.Tool(kTip, 60, ToolTip::Vee);
  sketch.Line({kAxis, 10}, {kAxis, 106}, Stroke::Guide);
  // On the curves the dot sits on the axis; otherwise the dots sit on the edges of the groove, at
  // x = 101 and 139.
  const double aside = kControl == EngraveControl::OnCurves ? 0 : kHalf;
  sketch.Witness({kAxis + aside, kSurface}, {176, 44});
  sketch.Caption({179, 42}, tr("Curve"), Qt::AlignLeft, 50);
  // With no offset both rounds draw the same dot, at x = 120.
  for (const double side : {-1, 1}) sketch.Start({kAxis + side * aside, kSurface}, Stroke::Chosen);
}

using enum CutDirection;

}  // namespace

// A climb cut has the wall on its right, so it runs with the curve when the tool is on the left.
std::vector<QPolygonF> ProfilePasses(const ProfileOptions &options) {
  std::vector<QPolygonF> passes;
  // From the outermost pass to the one at the profile: distances 52, 33 and 14.
  for (const int toCome : {2, 1, 0}) {
    const QPolygonF forward = AlongProfile(options.side, 14 + 19 * toCome, 12);
    // True when both tests hold or neither does. A climb on the left and a conventional cut on the
    // right run forward; a mixed cut on the right runs reversed, forward, reversed.
    passes.push_back(Climbs(options.direction, toCome) == (options.side == CutSide::Left) ? forward
                                                                                          : Reversed(forward));
  }
  return passes;
}

// The engraving page picks 573 or 574 by number itself, so a change here must be made there too.
const Singles kWallPictures{{571, DrawWidth},
                            {570, DrawTwoWidths},
                            {326, DrawDepths<ToolTip::Flat>},
                            {572, DrawDepths<ToolTip::Vee>},
                            {281, DrawCountedDepths},
                            {574, DrawEngraving<EngraveControl::OnCurves>},
                            {573, DrawEngraving<EngraveControl::ToCurves>}};
const Family<CutDirection> kWallFinishPictures{DrawWallFinish, {{544, Climb}, {545, Conventional}, {546, Mixed}}};
// clang-format off
const Family<ProfileOptions> kProfilePictures{DrawProfile, {
    {331, {Climb, CutSide::Right}},        {333, {Climb, CutSide::Left}},
    {569, {Conventional, CutSide::Right}}, {568, {Conventional, CutSide::Left}},
    {332, {Mixed, CutSide::Right}},        {334, {Mixed, CutSide::Left}}}};
// clang-format on
