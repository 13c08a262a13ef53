/*
 * Edits two sets of arc formats, one for the helix and one for the spiral, with the single set of
 * controls inherited from ArcPage. The type list picks the set through Formats, and the plane list
 * picks the block inside it. The ties cover both sets, so the one out of view is loaded and stored
 * as well.
 */
#include "postgen/pages/CPPHelixSpiral.h"

#include "postgen/editor/CPPGPropertySheet.h"

PostTies CPPHelixSpiral::DefinitionTies() {
  return {{helix.clockwiseCode, &Post::HELIXSPIRAL_ClockwiseArcCodeHelix},
          {helix.cclockwiseCode, &Post::HELIXSPIRAL_CClockwiseArcCodeHelix},
          Lines(helix.blocks[0], &Post::HELIXSPIRAL_BlockXYHelix),
          Lines(helix.blocks[1], &Post::HELIXSPIRAL_BlockZXHelix),
          Lines(helix.blocks[2], &Post::HELIXSPIRAL_BlockYZHelix),
          {spiral.clockwiseCode, &Post::HELIXSPIRAL_ClockwiseArcCodeSpiral},
          {spiral.cclockwiseCode, &Post::HELIXSPIRAL_CClockwiseArcCodeSpiral},
          Lines(spiral.blocks[0], &Post::HELIXSPIRAL_BlockXYSpiral),
          Lines(spiral.blocks[1], &Post::HELIXSPIRAL_BlockZXSpiral),
          Lines(spiral.blocks[2], &Post::HELIXSPIRAL_BlockYZSpiral)};
}

Dialog CPPHelixSpiral::Describe() {
  const QStringList types{NumberedText(408, "Helical Interpolation"), NumberedText(409, "Spiral Interpolation")};
  Group codes = CodeGroup();
  // The position in the list becomes interpolationType, so the order of types must match Formats,
  // where 0 is the helix and any other value the spiral.
  codes.pictures = {Selector(1209, NumberedText(414, "Select Interpolation Type"), types, interpolationType, *this)};
  return {{{codes, BlockGroup(tr("Block Format"), 7)}}};
}

// Resets six blocks, three planes for each of the two curves, and not just the block in view. Both
// curves use the same builder and differ in the word for the lead, K for the helix and Q for the
// spiral.
void CPPHelixSpiral::SetDefaultBlocks() {
  for (int each = 0; each < kPlaneCount; ++each) {
    helix.blocks[each] = DefaultHelixBlock(Sheet().definition, PostPlane{each}, "K[HELIX_LEAD]");
    spiral.blocks[each] = DefaultHelixBlock(Sheet().definition, PostPlane{each}, "Q[SPIRAL_LEAD]");
  }
}
