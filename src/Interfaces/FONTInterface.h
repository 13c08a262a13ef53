// Texts as closed outline curves in the plane Z = 0, from the system's fonts. A face that the system lacks gives its
// nearest, as "Arial" gives Liberation Sans. Letters run clockwise, and their holes, which are curves of their own, the
// other way. What lies across each other has one outline.
//
//   const FontTextParams params{.layoutMode = TextLayout::Line, .textHeight = 10};
//   QX_TRY(FONTInterface_TextToCurves(params, WideString(u"Größe 8"), curves));
#pragma once

#include <string>

#include "cfiles/base/text/WideString.h"
#include "cfiles/trace/trace.h"

enum class TextLayout { None = 0, Line = 1, Box = 2 };

// Where the insertion point lies on the box, whose top is that of a capital and whose bottom is the last line's base.
enum class TextAttachment {
  TopLeft,
  TopCentre,
  TopRight,
  MiddleLeft,
  MiddleCentre,
  MiddleRight,
  BottomLeft,
  BottomCentre,
  BottomRight
};

struct FontTextParams {
  TextLayout layoutMode = TextLayout::None;
  std::string faceName = "Arial";
  bool bold = false, italic = false;
  Vec3 insertionPoint;      // of a line: the left end of its base
  double textHeight = 0.2;  // of a capital M
  double rotation = 0;      // about the world's Z axis, last of all; radians

  // These are for text in a box. There a line feed begins a new line, which lies 5/3 of the height times the factor
  // lower.
  double boxWidth = 1, boxHeight = 0.2;
  double wrapWidth = 1;          // 0: no wrapping
  double lineSpacingFactor = 1;  // wrapped lines lie the height times (factor + 1) apart
  bool vertical = false;         // in columns, which end at the box's height
  TextAttachment attachment = TextAttachment::TopLeft;
};

// Appends the curves. BadArgument for a text without any, or a font without an M; NullReference without a layout.
Status FONTInterface_TextToCurves(const FontTextParams &params, const WideString &text, TraceList &curves);

// The characters for which the font has no letter; the curves lack them. Each once.
std::u16string FONTInterface_FindMissingLetters(const FontTextParams &params, const WideString &text);

// The face of the font file of this name, in any case of letters. It stays as it is when the system has none.
void FONTInterface_FindFontFile(std::string_view fileName, std::string &faceName);
