/*
 * Connects the arc settings with the post definition, lays out the page and rebuilds the arc
 * blocks when the output format changes. The page adds its own groups to the code and block groups
 * inherited from ArcPage, which reach the arcs member through Formats. Picking a format puts it
 * into the shared definition at once, replaces the blocks of all planes and then refreshes the
 * controls.
 */
#include "postgen/pages/CPPCircle.h"

#include "postgen/editor/CPPGPropertySheet.h"

PostTies CPPCircle::DefinitionTies() {
  // The index of a block is its PostPlane: 0 is XY, 1 is ZX and 2 is YZ. The plane list in
  // ArcPage::BlockGroup has the same order, and the two must stay in step, or the page would edit
  // the block of another plane.
  return {{arcs.clockwiseCode, &Post::CIRCLE_ClockwiseArcCode},
          {arcs.cclockwiseCode, &Post::CIRCLE_CClockwiseArcCode},
          Lines(arcs.blocks[0], &Post::CIRCLE_BlockXY),
          Lines(arcs.blocks[1], &Post::CIRCLE_BlockZX),
          Lines(arcs.blocks[2], &Post::CIRCLE_BlockYZ),
          {xyPlaneCode, &Post::CIRCLE_XYPlaneCode},
          {zxPlaneCode, &Post::CIRCLE_ZXPlaneCode},
          {yzPlaneCode, &Post::CIRCLE_YZPlaneCode},
          {arcFormat, &Post::CIRCLE_Format},
          {arcCenter, &Post::CIRCLE_ArcCenterCoordinate},
          {valuesWhenDifferent, &Post::CIRCLE_Modal},
          {negativeRadiusCW, &Post::CIRCLE_SignedRadius},
          {limitArcs, &Post::CIRCLE_LimitArcs},
          {limitAngle, &Post::CIRCLE_LimitAngle}};
}

Dialog CPPCircle::Describe() {
  const Group codes = WithRows(CodeGroup(), {{Check(1174, tr("Limit Arcs to Angle"), limitArcs).AnyCode(),
                                              Number(1145, limitAngle).Between(0, 360)}});
  const Group planes{tr("Plane Code"),
                     {{Label(tr("XY")), Code(1058, xyPlaneCode)},
                      {Label(tr("ZX")), Code(1061, zxPlaneCode)},
                      {Label(tr("YZ")), Code(1060, yzPlaneCode)}}};
  const Group centre{tr("Arc Center ( I, J, K )"),
                     {{Choice(1094, tr("Absolute"), arcCenter, kCenterAbsolute)},
                      {Choice(1096, tr("Vector from Center to Start"), arcCenter, kCenterMinusStart)},
                      {Choice(1095, tr("Vector from Start to Center"), arcCenter, kStartMinusCenter)},
                      {Choice(1097, tr("Unsigned Vector from Start to Center"), arcCenter, kCenterUnsigned)},
                      {Label(tr("ISO controls need the second: I = center - start."))}}};
  return {{{codes, Beside(planes), FormatGroup(), Beside(centre), BlockGroup(tr("Circle Block Format"), 3)}}};
}

Group CPPCircle::FormatGroup() {
  // Runs when one of the three formats is picked and overwrites edited blocks with defaults.
  // UpdateData(false) has to come second, as it carries the members to the controls; before the
  // reset it would show the old blocks.
  const auto newBlocks = [this] {
    SetDefaultBlocks();
    UpdateData(false);
  };
  return {tr("Output Format"),
          {{Choice(1125, tr("I , J , K  and Radius"), arcFormat, kCenterAndRadius, newBlocks),
            Choice(1126, tr("I , J , K only"), arcFormat, kCenterOnly, newBlocks),
            Choice(1127, tr("Radius only"), arcFormat, kRadiusOnly, newBlocks)},
           {Check(1131, tr("Output values only when different"), valuesWhenDifferent).AnyCode()},
           {Check(1213, tr("Use -R for CW Arcs"), negativeRadiusCW).AnyCode()}}};
}

void CPPCircle::UpdateControls() {
  // Counts on kRadiusOnly ranking above the two formats that write I, J and K. With the radius
  // alone no centre is written, so the choice of its form is disabled.
  Enable(arcCenter, arcFormat < kRadiusOnly);
  Enable(limitAngle, limitArcs);
}

void CPPCircle::SetDefaultBlocks() {
  // DefaultArcBlock reads the format from the definition and not from this page, so the new choice
  // is copied there first. Without this line the blocks would be built for the previous format.
  Sheet().definition.CIRCLE_Format = arcFormat;
  for (int each = 0; each < kPlaneCount; ++each)
    arcs.blocks[each] = DefaultArcBlock(Sheet().definition, PostPlane{each});
}
