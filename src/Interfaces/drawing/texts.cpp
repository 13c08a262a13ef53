// Texts are set at the origin, and then put into their planes.
#include "Interfaces/drawing/dumpers.h"
#include "Interfaces/drawing/textcodes.h"
#include "kits/drawing/Placement.h"

namespace {

// The round strokes of a taller text, which only a damaged drawing has, would fill the memory.
constexpr double kTallest = 1e7;

// The status of the font search is not looked at, so a text gets its parameters whether or not the
// font is found.
FontTextParams ParamsOf(const OdTextStyle &style, TextLayout layout, double height) {
  FontTextParams params{.layoutMode = layout, .textHeight = height};
  FONTInterface_FindFontFile(style.fontFile, params.faceName);
  return params;
}

// A line in place of the text, from corner to corner.
Owned<Trace> DiagonalOf(const FontTextParams &params, const std::string &text, const DwgPlace &place) {
  constexpr double kWidthOfALetter = 0.7;
  std::size_t letters = 0;
  // Finds the longest line, counted in bytes of UTF-8: "AB" above "CDE" gives 3, which at height
  // 10 makes a width of 0.7 * 10 * 3 = 21.
  for (std::size_t start = 0, end = 0; end != text.npos; start = end + 1) {
    end = text.find('\n', start);
    letters = std::max(letters, std::min(end, text.size()) - start);
  }
  const double width = kWidthOfALetter * params.textHeight * letters;
  const double limit = params.wrapWidth > 0 ? params.wrapWidth : params.boxWidth;
  const bool wraps = params.layoutMode == TextLayout::Box && limit > 0;
  // The remainder is the column of the attachment: 0 left, 1 centre, 2 right. A centred width of
  // 21 has 10.5 before the point, and the line runs from -10.5 to 10.5.
  const double before = wraps ? 0 : width * (static_cast<int>(params.attachment) % 3) / 2;
  return LineDumper({{-before}, {wraps ? std::min(width, limit) : width - before, params.textHeight, 0}}, place);
}

// Set in the size that it gets in the world, where its round strokes have their tolerance.
TraceList Outlines(FontTextParams params, std::string_view text, const Affine &toBlock, const DwgPlace &place) {
  TraceList set, placed;
  const Affine toWorld = place.toWorld * toBlock;
  // For measuring, the diagonal will do, and no font is asked for outlines.
  if (place.onlyMeasures) {
    trace_AppendToList(DiagonalOf(params, DwgText_ReplaceSpecials(text), {toWorld}), placed);
    return placed;
  }
  // How much the map stretches the height of a letter. The lengths are multiplied by it here, and
  // fromSet divides by it again: height 2 in a block scaled by 25.4 is set at 50.8, then mapped
  // without being enlarged twice. A different stretch along x stays in fromSet.
  const double size = Length(toWorld.y);
  for (double *length : {&params.textHeight, &params.boxWidth, &params.boxHeight, &params.wrapWidth}) *length *= size;
  const WideString plain = WideString::FromUtf8(DwgText_ReplaceSpecials(text));
  // Put as a negation so that a height that is not a number fails too. A map that flattens the
  // text gives height 0 and ends here, before the division by size.
  if (!(params.textHeight > 0 && params.textHeight <= kTallest)) return placed;
  if (FONTInterface_TextToCurves(params, plain, set) != Status::Ok) return placed;
  const Affine fromSet = toWorld * Affine{kAxisX / size, kAxisY / size, kAxisZ / size, {}};
  for (TraceListNode &node : set) {
    trace_AppendToList(DwgImport_TransformTrace({fromSet, place.tolerance}, std::move(node.trace)), placed);
  }
  return placed;
}

}  // namespace

TraceList TextDumper(const OdDbText &text, const DwgPlace &place) {
  FontTextParams params = ParamsOf(text.style, TextLayout::Line, text.height);
  if (text.shareBefore > 0) {
    params.layoutMode = TextLayout::Box;
    // Without widths there is no limit to wrap at; the box serves to centre the text or set it
    // flush right at its position.
    params.boxWidth = params.wrapWidth = 0;
    params.attachment = text.shareBefore < 1 ? TextAttachment::BottomCentre : TextAttachment::BottomRight;
  }
  // Read from right to left: turned and moved within the plane first, then taken from the plane
  // into the block.
  return Outlines(params, text.text, OdPlaneOf(text.normal) * OdTurnedAt(text.position, text.rotation), place);
}

TraceList MTextDumper(const OdDbMText &text, const DwgPlace &place) {
  FontTextParams params = ParamsOf(text.style, TextLayout::Box, text.height);
  params.boxWidth = text.referenceWidth;
  params.boxHeight = text.actualHeight;
  params.wrapWidth = 2 * text.actualWidth;
  params.lineSpacingFactor = text.spacingFactor;
  params.vertical = text.drawingDirection == 3 || text.drawingDirection == 4;
  // Counted from 1 in the drawing and from 0 here; any other number leaves the default.
  if (text.attachment >= 1 && text.attachment <= 9) params.attachment = TextAttachment{text.attachment - 1};
  // Must come after ParamsOf, since a font at the start of the text replaces that of the style.
  const std::string plain = DwgText_RemoveFormats(text.text, params);
  const Affine plane = OdPlaneOf(text.normal);
  // The direction need not be of unit length or square to the normal. If it is zero or runs along
  // the normal, the cross product vanishes and the plane's own y is used. With z up and direction
  // along x, y is (0, 1, 0) and Cross(y, z) gives x again.
  const Vec3 up = UnitOrZero(Cross(plane.z, text.direction)), y = up == Vec3{} ? plane.y : up;
  return Outlines(params, plain, {Cross(y, plane.z), y, plane.z, text.location}, place);
}
