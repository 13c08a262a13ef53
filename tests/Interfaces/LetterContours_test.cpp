/*
 * Checks that letter outlines are merged into clockwise contours that cover the same area, and
 * that glyphs read from fonts follow the same rule. Random stars and tangles are compared before
 * and after merging by winding numbers at sample points, and real fonts are compared with the
 * pixels FreeType paints. Contours are closed, with the first point repeated at the end. Clockwise
 * is negative both in SignedArea and in WindingAbout, so ink has winding -1 and empty ground 0.
 */
#include "Interfaces/LetterContours.h"

#include <fontconfig/fontconfig.h>
#include <ft2build.h>
#include FT_FREETYPE_H

#include <cmath>

#include "Interfaces/Font.h"
#include "cfiles/base/text/text.h"
#include "support/check.h"
#include "support/random.h"

namespace {

// How often the contours wind round a point, counter-clockwise: by the ray to its right.
int WindingAbout(const Vec3 &point, const std::vector<Contour> &contours) {
  int winding = 0;
  for (const Contour &contour : contours) {
    // Reading the front needs at least one point, so an empty contour must not be passed.
    EXPECT_EQ(contour.front(), contour.back());
    for (std::size_t i = 1; i < contour.size(); ++i) {
      const Vec3 from = contour[i - 1] - point, to = contour[i] - point;
      // Zero counts as below, so a corner exactly on the ray is counted for one of its two edges
      // and not for both.
      if ((from.y > 0) == (to.y > 0)) continue;
      const bool upward = to.y > 0;
      // The edge lies to the right if the point is on its left going up or on its right going
      // down. Edge (1, -1) to (1, 1) about the origin has cross product 2 and goes up, so it adds
      // 1.
      if ((CrossXY(from, to) > 0) == upward) winding += upward ? 1 : -1;
    }
  }
  return winding;
}

// Adds up triangles from the first corner, which keeps the numbers small for a contour far from
// the origin. The corners (0, 0), (0, 2), (1, 2), (1, 0) give (-2 - 2) / 2 = -2.
double SignedArea(const Contour &contour) {
  double doubled = 0;
  for (std::size_t i = 1; i < contour.size(); ++i)
    doubled += CrossXY(contour[i - 1] - contour[0], contour[i] - contour[0]);
  return doubled / 2;
}

// A star, perhaps with a hole, or a figure that may cross itself. Clockwise.
std::vector<Contour> RandomLetter(Random &random, const Vec3 &centre, double size) {
  const int corners = random.Int(3, 12);
  const bool tangled = random.Chance(0.2);
  Contour figure;
  for (int i = 0; i < corners; ++i) {
    // Each corner strays by less than one step, so the angles keep their order and the star does
    // not cross itself.
    const double angle = -kTwoPi * (i + random.Real(0, 0.9)) / corners;
    const Vec3 corner = Vec3{std::cos(angle), std::sin(angle)} * random.Real(0.4, 1);
    figure.push_back(centre + (tangled ? InXY(random.Point(1)) : corner) * size);
  }
  figure.push_back(figure.front());
  if (SignedArea(figure) > 0) std::ranges::reverse(figure);
  if (tangled || random.Chance()) return {figure};
  // Reversed, the hole runs counter-clockwise and cancels the star's -1 to 0 inside it.
  Contour hole(figure.rbegin(), figure.rend());
  for (Vec3 &corner : hole) corner = Lerp(centre, corner, 0.5);
  return {figure, hole};
}

TEST(LetterContours, CoverWhatIsWoundRound) {
  Random random;
  for (int trial = 0; trial < Trials(2000); ++trial) {
    const double size = random.Magnitude(1e-2, 1e4);
    const Vec3 place = random.Chance() ? Vec3() : InXY(random.Point(100 * size));
    std::vector<std::vector<Contour>> letters;
    std::vector<Contour> given;
    for (int count = random.Int(1, 6); count > 0; --count) {
      const Vec3 centre = place + InXY(random.Point(2 * size));
      const std::vector<Contour> letter = RandomLetter(random, centre, size * random.Real(0.2, 1));
      given.insert(given.end(), letter.begin(), letter.end());
      letters.push_back(letter_Unite(letter));
    }
    const std::vector<Contour> united = letter_Unite(given), text = letter_UniteAll(letters);
    // Contours that come back unchanged keep their winding numbers, so these are expected as they
    // were; merged ones may only give 0 or -1.
    const bool areApart = united == given;
    for (int i = 0; i < 50; ++i) {
      // Merging may move an edge slightly. A point whose winding changes within a hair to either
      // side is too close to an edge to judge.
      const Vec3 point = place + InXY(random.Point(3 * size)), hair = Vec3{1, 1} * size * 1e-4;
      const int winding = WindingAbout(point, given);
      if (WindingAbout(point - hair, given) != winding || WindingAbout(point + hair, given) != winding) continue;
      EXPECT_EQ(WindingAbout(point, united), areApart ? winding : winding == 0 ? 0 : -1) << "trial " << trial;
      const auto covers = [&](const std::vector<Contour> &letter) { return WindingAbout(point, letter) != 0; };
      // Judged letter by letter: a loop of +1 in one letter and -1 in another cancel in the joint
      // list but must both stay covered here.
      EXPECT_EQ(covers(text), std::ranges::any_of(letters, covers)) << "trial " << trial;
    }
  }
}

// A reflection in a point is a half turn, so the contour still runs clockwise.
Contour Mirrored(Contour contour, const Vec3 &centre) {
  for (Vec3 &point : contour) point = centre * 2 - point;
  return contour;
}

TEST(LetterContours, AreOneWhereTheyTouchInAPoint) {
  Random random;
  for (int trial = 0; trial < Trials(500); ++trial) {
    const double size = random.Magnitude(1e-2, 1e4);
    // The triangle lies above the origin and its mirror image below, so they share that one point
    // only.
    const Contour a{{}, {-size, random.Real(1, 3) * size}, {random.Real(0, 0.9) * size, 3 * size}, {}};
    const std::vector<Contour> united = letter_UniteAll({{a}, {Mirrored(a, {})}});
    ASSERT_EQ(united.size(), 1) << "trial " << trial;
    EXPECT_NEAR(SignedArea(united[0]), 2 * SignedArea(a), 1e-3 * size * size);
  }
}

TEST(LetterContours, TurnMarksThatRunTheOtherWay) {
  // The letter has area -2 and the mark +0.5. The mark lies above the letter, not inside it, so it
  // is no hole and has to be turned.
  const Contour letter{{}, {0, 2}, {1, 2}, {1, 0}, {}}, mark{{0, 3}, {1, 3}, {1, 4}, {0, 3}};
  const std::vector<Contour> united = letter_Unite({letter, mark});
  ASSERT_EQ(united.size(), 2);
  for (const Contour &contour : united) EXPECT_LT(SignedArea(contour), 0);
}

// As fonts keep the larger part of themselves, in hexadecimal digits.
std::string Encrypted(const std::string &plain) {
  std::string hex;
  unsigned key = 55665;
  for (const char byte : "0000" + plain) {
    // The shift binds before the exclusive or. The first byte, '0' or 0x30, meets the key's upper
    // byte 0xD9 and gives e9. The cipher byte then goes into the next key, so the order of bytes
    // matters; the four zeros in front are skipped on reading.
    const unsigned cipher = (static_cast<unsigned char>(byte) ^ key >> 8) & 0xFF;
    key = ((cipher + key) * 52845 + 22719) & 0xFFFF;
    hex += text_Format("%02x", cipher);
  }
  return hex;
}

// With PostScript outlines, which run counter-clockwise round a letter. The only one is a square.
std::string SquareFont() {
  // In a Type 1 glyph a small number n is the byte n + 139, so 0, 100 and -100 are 139, 239 and
  // 39.
  const std::string zero(1, char(139)), width(1, char(239)), back(1, char(39));
  const std::string square =
      zero + width + "\x0D" + zero + "\x16" + width + "\x06" + width + "\x07" + back + "\x06\x09\x0E";
  // The length stands first because the glyph is binary and cannot be split like text.
  const std::string glyph = std::to_string(square.size()) + " RD " + square + " ND\n";
  return "%!PS-AdobeFont-1.0: Square\n/FontName /Square def\n/FontMatrix [0.001 0 0 0.001 0 0] def\n"
         "/Encoding StandardEncoding def\n/FontBBox {0 0 100 100} def\ncurrentfile eexec\n" +
         Encrypted("dup /Private 3 dict dup begin\n/lenIV -1 def\n2 index /CharStrings 2 dict dup begin\n/.notdef " +
                   glyph + "/I " + glyph + "end\nend\nmark currentfile closefile\n");
}

TEST(LetterContours, RunClockwiseWhateverTheKindOfFont) {
  FT_Library library = nullptr;
  FT_Face face = nullptr;
  const std::string file = SquareFont();
  ASSERT_EQ(FT_Init_FreeType(&library), 0);
  ASSERT_EQ(FT_New_Memory_Face(library, reinterpret_cast<const FT_Byte *>(file.data()), file.size(), 0, &face), 0);
  {
    // The inner block ends the font's life before the library closes, which destroys the faces
    // still open in it. The file's bytes must outlive the face, as FreeType does not copy them.
    Font font(face);
    const std::vector<Contour> contours = font.Glyph(u'I', 0.1).contours;
    ASSERT_EQ(contours.size(), 1);
    EXPECT_LT(SignedArea(contours[0]), 0);
  }
  FT_Done_FreeType(library);
}

std::vector<std::string> FontFiles() {
  std::vector<std::string> files;
  FcConfig *config = FcInitLoadConfigAndFonts();
  const FcFontSet *fonts = FcConfigGetFonts(config, FcSetSystem);
  for (int i = 0; fonts && i < fonts->nfont; ++i) {
    FcChar8 *file = nullptr;
    // The string belongs to the configuration, so it is copied before that is destroyed.
    if (FcPatternGetString(fonts->fonts[i], FC_FILE, 0, &file) == FcResultMatch)
      files.emplace_back(reinterpret_cast<char *>(file));
  }
  FcConfigDestroy(config);
  // Sorted, so that the same random number picks the same file whatever order the fonts are listed
  // in.
  std::ranges::sort(files);
  return files;
}

// Whatever way round the font has them, and wherever its parts lie across each other. `library` paints the letter.
void CompareWithPaint(FT_Library library, const std::string &file, char16_t character) {
  // Opened twice, so that the pixel size set for painting does not touch the face the Font works
  // with.
  FT_Face face = nullptr, painted = nullptr;
  ASSERT_EQ(FT_New_Face(library, file.c_str(), 0, &face), 0);
  ASSERT_EQ(FT_New_Face(library, file.c_str(), 0, &painted), 0);
  const std::unique_ptr<FT_FaceRec_, decltype(&FT_Done_Face)> closing(painted, FT_Done_Face);
  Font font(face);
  if (!FT_IS_SCALABLE(painted) || !font.Has(character)) return;
  const GlyphOutline &glyph = font.Glyph(character, 0.1);
  FT_Set_Pixel_Sizes(painted, 0, 200);
  ASSERT_EQ(FT_Load_Char(painted, character, FT_LOAD_RENDER | FT_LOAD_NO_HINTING | FT_LOAD_LINEAR_DESIGN), 0);
  const FT_GlyphSlot letter = painted->glyph;
  // Converts pixels to the units of the outline. With an advance of 0.6 for 500 of 1000 font
  // units, a pixel is 0.6 / 500 * 1000 / 200 = 0.006. A glyph without advance gives no scale and
  // is left out.
  const double pixel = glyph.advance / letter->linearHoriAdvance * painted->units_per_EM / 200;
  if (letter->linearHoriAdvance == 0) return;
  int wrong = 0;
  for (int row = 0; row < int(letter->bitmap.rows); ++row) {
    for (int column = 0; column < int(letter->bitmap.width); ++column) {
      const int shade = letter->bitmap.buffer[row * letter->bitmap.pitch + column];
      const Vec3 centre{letter->bitmap_left + column + 0.5, letter->bitmap_top - row - 0.5};
      // Only pixels that are quite empty or quite full are judged; those on an edge are partly
      // covered.
      if (shade == 0 || shade == 255) wrong += WindingAbout(centre * pixel, glyph.contours) != (shade == 0 ? 0 : -1);
    }
  }
  EXPECT_EQ(wrong, 0) << file << " U+" << std::hex << int(character);
}

TEST(LetterContours, CoverWhatTheFontPaints) {
  Random random;
  const std::vector<std::string> files = FontFiles();
  FT_Library library = nullptr;
  ASSERT_EQ(FT_Init_FreeType(&library), 0);
  for (int trial = 0; trial < Trials(200); ++trial) {
    const int last = std::ssize(files) - 1;
    CompareWithPaint(library, files.at(random.Int(0, last)), random.Int(0x21, 0x24F));
  }
  FT_Done_FreeType(library);
}

}  // namespace
