/*
 * Finds the system font nearest to a face name, weight and slant, and turns its letters into
 * closed polygons whose curves are stroked within a tolerance. Fontconfig picks the font file,
 * FreeType reads it, and Font scales the file's units to a common cell height. Font::Glyph sends
 * FreeType round an outline through the callbacks of Pen, then sets the winding, unites what
 * overlaps and keeps the result. The lookups share one static FontSystem, which owns the opened
 * faces.
 */
#include "Interfaces/Font.h"

#include <fontconfig/fontconfig.h>
#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_OUTLINE_H
#include FT_TRUETYPE_TABLES_H

#include <memory>

#include "Interfaces/DxfCrvGeom.h"
#include "Interfaces/FONTInterface.h"
#include "cfiles/base/text/MStr.h"
#include "cfiles/curves/CrvStroker.h"

namespace {

using Pattern = std::unique_ptr<FcPattern, decltype(&FcPatternDestroy)>;

// The two libraries, and the faces that have been opened.
struct FontSystem {
  FontSystem() { FT_Init_FreeType(&library); }
  ~FontSystem() {
    // ~Font hands its face back to the library, so the fonts must go while the library still
    // exists.
    fonts.clear();
    FT_Done_FreeType(library);
    FcConfigDestroy(config);
  }

  FcConfig *config = FcInitLoadConfigAndFonts();
  FT_Library library = nullptr;
  std::map<std::tuple<std::string, bool, bool>, std::unique_ptr<Font>> fonts;
};

FontSystem &System() {
  static FontSystem system;
  return system;
}

std::string TextOf(const FcPattern *pattern, const char *property) {
  FcChar8 *text = nullptr;
  return FcPatternGetString(pattern, property, 0, &text) == FcResultMatch ? reinterpret_cast<const char *>(text) : "";
}

Pattern Nearest(const std::string &faceName, bool bold, bool italic) {
  const Pattern wanted(
      FcPatternBuild(nullptr, FC_FAMILY, FcTypeString, faceName.c_str(), FC_WEIGHT, FcTypeInteger,
                     bold ? FC_WEIGHT_BOLD : FC_WEIGHT_REGULAR, FC_SLANT, FcTypeInteger,
                     italic ? FC_SLANT_ITALIC : FC_SLANT_ROMAN, FC_OUTLINE, FcTypeBool, FcTrue, nullptr),
      FcPatternDestroy);
  // FcFontMatch expects both substitutions to have been made: the configuration's aliases first,
  // then defaults for what is still unset.
  FcConfigSubstitute(System().config, wanted.get(), FcMatchPattern);
  FcDefaultSubstitute(wanted.get());
  FcResult result;
  return {FcFontMatch(System().config, wanted.get(), &result), FcPatternDestroy};
}

std::unique_ptr<Font> Open(const Pattern &pattern) {
  int index = 0;
  FT_Face face = nullptr;
  if (!pattern) return nullptr;
  // The index picks one face of a collection file. It stays 0 when the pattern has none.
  FcPatternGetInteger(pattern.get(), FC_INDEX, 0, &index);
  if (FT_New_Face(System().library, TextOf(pattern.get(), FC_FILE).c_str(), index, &face) != 0) return nullptr;
  return std::make_unique<Font>(face);
}

template <class Visit>
void ForEachOutlineFont(Visit &&visit) {
  const FcFontSet *all = FcConfigGetFonts(System().config, FcSetSystem);
  for (int i = 0; all && i < all->nfont; ++i) {
    FcBool outline = FcFalse;
    FcPatternGetBool(all->fonts[i], FC_OUTLINE, 0, &outline);
    if (outline) visit(all->fonts[i]);
  }
}

// Follows FreeType round an outline.
struct Pen {
  static Pen &Of(void *user) { return *static_cast<Pen *>(user); }

  Vec3 At(const FT_Vector *point) const { return {point->x * scale, point->y * scale}; }
  Contour &Current() { return glyph.contours.back(); }

  int Line(const FT_Vector *to) {
    // A point equal to the last one is left out, so that no side has zero length.
    if (Current().empty() || Current().back() != At(to)) Current().push_back(At(to));
    return 0;
  }

  // Adds the inner points only: the start is in the contour already, and the end goes in through
  // Line with its own coordinates. A result other than 0 makes FT_Outline_Decompose stop, and
  // Font::Glyph then leaves the glyph empty.
  int Curve(const CurveEvaluator &evaluate, const FT_Vector *to) {
    ElemArray<double> params;
    if (CrvStroker_StrokeParams(tolerance, 0, 1, params, evaluate) != Status::Ok) return 1;
    for (const double t : params) {
      if (Vec3 point; t > 0 && t < 1 && evaluate(t, point) == Status::Ok) Current().push_back(point);
    }
    return Line(to);
  }

  int Quadratic(const FT_Vector *control, const FT_Vector *to) {
    return Curve(std::bind_front(DxfCrvGeom_Evaluate, QuadraticSegment{Current().back(), At(control), At(to)}), to);
  }

  int Cubic(const FT_Vector *first, const FT_Vector *second, const FT_Vector *to) {
    const Vec3 a = Current().back(), b = At(first), c = At(second), d = At(to);
    // One step of de Casteljau's scheme gives a quadratic that meets the cubic at t. Control
    // values 0, 0, 1, 1 at t = 0.5 become 0, 0.5, 1, whose value there is 0.5, as is the cubic's.
    const auto evaluate = [=](double t, Vec3 &point) {
      return DxfCrvGeom_Evaluate({Lerp(a, b, t), Lerp(b, c, t), Lerp(c, d, t)}, t, point);
    };
    return Curve(evaluate, to);
  }

  double scale, tolerance;
  GlyphOutline glyph;
};

using Point = const FT_Vector *;

const FT_Outline_Funcs kPenMoves{
    .move_to =
        [](Point to, void *pen) {
          Pen::Of(pen).glyph.contours.emplace_back();
          return Pen::Of(pen).Line(to);
        },
    .line_to = [](Point to, void *pen) { return Pen::Of(pen).Line(to); },
    .conic_to = [](Point control, Point to, void *pen) { return Pen::Of(pen).Quadratic(control, to); },
    .cubic_to = [](Point first, Point second, Point to, void *pen) { return Pen::Of(pen).Cubic(first, second, to); }};

// Fonts with PostScript outlines wind round their letters the other way.
std::vector<Contour> Clockwise(FT_Outline &outline, std::vector<Contour> contours) {
  // FreeType ends a contour with a line to its start, so the first point stands there twice. A
  // triangle has four points, and anything shorter has no area.
  std::erase_if(contours, [](const Contour &contour) { return contour.size() < 4; });
  if (FT_Outline_Get_Orientation(&outline) == FT_ORIENTATION_POSTSCRIPT) {
    for (Contour &contour : contours) std::ranges::reverse(contour);
  }
  return contours;
}

double CellHeightOf(FT_Face face) {
  const auto *metrics = static_cast<const TT_OS2 *>(FT_Get_Sfnt_Table(face, FT_SFNT_OS2));
  const int stated = metrics ? metrics->usWinAscent + metrics->usWinDescent : 0;
  // The descender lies below the base and is negative, so subtracting it adds its depth. The
  // result is a divisor and hence at least 1.
  return stated > 0 ? stated : std::max(face->ascender - face->descender, 1);
}

}  // namespace

Font *Font::Find(const std::string &faceName, bool bold, bool italic) {
  const auto [entry, isNew] = System().fonts.try_emplace({faceName, bold, italic});
  // A null is kept as well, so a font that cannot be opened is tried once.
  if (isNew) entry->second = Open(Nearest(faceName, bold, italic));
  return entry->second.get();
}

// A cell of 2304 units gives a scale of 0.25.
Font::Font(FT_Face openFace) : face(openFace), scale(kFontHeight / CellHeightOf(face)) {}
Font::~Font() { FT_Done_Face(face); }

bool Font::Has(char16_t character) const { return FT_Get_Char_Index(face, character) != 0; }

const GlyphOutline &Font::Glyph(char16_t character, double tolerance) {
  const auto [entry, isNew] = glyphs.try_emplace({character, tolerance});
  const FT_UInt index = isNew ? FT_Get_Char_Index(face, character) : 0;
  // Index 0 means that the face lacks the letter, or that the entry was there already; both return
  // what the map holds. A failure from here on leaves the entry empty for good. References handed
  // out stay valid, as a map does not move its entries.
  if (index == 0 || FT_Load_Glyph(face, index, FT_LOAD_NO_SCALE) != 0) return entry->second;
  Pen pen{scale, tolerance, {.advance = face->glyph->advance.x * scale}};
  if (FT_Outline_Decompose(&face->glyph->outline, &kPenMoves, &pen) != 0) return entry->second;
  pen.glyph.contours = letter_Unite(Clockwise(face->glyph->outline, std::move(pen.glyph.contours)));
  entry->second = std::move(pen.glyph);
  return entry->second;
}

double Font::Kerning(char16_t previous, char16_t character) const {
  FT_Vector amount{};
  FT_Get_Kerning(face, FT_Get_Char_Index(face, previous), FT_Get_Char_Index(face, character), FT_KERNING_UNSCALED,
                 &amount);
  return amount.x * scale;
}

void FONTInterface_FindFontFile(std::string_view fileName, std::string &faceName) {
  if (fileName.empty()) return;
  ForEachOutlineFont([&](const FcPattern *font) {
    // The slash makes the whole name count: "arial.ttf" does not find "myarial.ttf". When several
    // fonts match, the last one gives the name.
    if (bs_HasExtension(TextOf(font, FC_FILE), '/' + std::string(fileName))) faceName = TextOf(font, FC_FAMILY);
  });
}
