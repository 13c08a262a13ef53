/*
 * Builds the control groups that the arc pages share and expands the block in view for the sample.
 * A derived page calls CodeGroup and BlockGroup from its Describe and supplies the data through
 * the virtual Formats, so the same controls can serve more than one set of codes and blocks.
 */
#include "postgen/pages/ArcPage.h"

#include "postgen/editor/CPPGPropertySheet.h"

Group ArcPage::CodeGroup() {
  // Formats is called at each access instead of once here, because a derived page may return
  // another set after the user picks another kind of curve. The block lambda below follows the
  // plane in the same way.
  const auto clockwise = [this]() -> std::string & { return Formats().clockwiseCode; };
  const auto counterClockwise = [this]() -> std::string & { return Formats().cclockwiseCode; };
  return {tr("G Code"),
          {{Label(tr("Clockwise Arc Code")), Code(1054, clockwise)},
           {Label(tr("C-clockwise Arc Code")), Code(1056, counterClockwise)}}};
}

Group ArcPage::BlockGroup(const QString &caption, int lines) {
  const QStringList planes{NumberedText(410, "Plane XY"), NumberedText(411, "Plane ZX"), NumberedText(412, "Plane YZ")};
  const auto block = [this]() -> std::string & { return Formats().blocks[plane]; };
  return {caption,
          BlockRows(tr("Block Format"), {1140, 1141, 1103}, block, sampleOutput, lines, [this] { SetDefaultBlocks(); }),
          {Selector(1210, NumberedText(415, "Select Plane"), planes, plane, *this)}};
}

void ArcPage::DrawSamples() {
  // The variables are set before the block is expanded, or the sample would show the codes of an
  // earlier drawing.
  SetSample("[G_CODE]", ArcCodeChoices(Formats().clockwiseCode, Formats().cclockwiseCode));
  SetSample("[CIR_PLANE]", PlaneCodeChoices(Sheet().definition));
  sampleOutput = ExpandLines(Formats().blocks[plane]);
}
