// Font: the outlines of one face, in font units. Its ascent and descent together are kFontHeight of those.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "Interfaces/LetterContours.h"

struct FT_FaceRec_;

inline constexpr double kFontHeight = 576;

struct GlyphOutline {
  std::vector<Contour> contours;  // those of holes run counter-clockwise, whatever the font file has
  double advance = 0;
};

class Font {
 public:
  // The nearest that the system has, which is kept; null when it has none at all.
  static Font *Find(const std::string &faceName, bool bold, bool italic);

  explicit Font(FT_FaceRec_ *openFace);
  ~Font();
  Font(const Font &) = delete;
  Font &operator=(const Font &) = delete;

  bool Has(char16_t character) const;
  // Empty for a character that the face lacks. The chords stay within the tolerance.
  const GlyphOutline &Glyph(char16_t character, double tolerance);
  double Kerning(char16_t previous, char16_t character) const;

 private:
  FT_FaceRec_ *face;
  double scale;  // from the face's own units
  std::map<std::pair<char16_t, double>, GlyphOutline> glyphs;
};
