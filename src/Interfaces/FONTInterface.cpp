// The layout of a text. Up to the last step all is in the part's unit, with the first base line on the X axis.
#include "Interfaces/FONTInterface.h"

#include <cmath>

#include "Interfaces/Font.h"
#include "cfiles/base/geometry/Affine.h"
#include "cfiles/base/geometry/bs.h"
#include "cfiles/trace/TraceMake.h"

namespace {

// Stands for the width of a space everywhere, whatever advance the font gives its own.
constexpr double kSpace = 192;  // font units
constexpr double kParagraphPitch = 5.0 / 3;

// The outline belongs to the font and stays in font units; box and origin are already scaled to
// the part's unit.
struct Letter {
  const GlyphOutline *glyph;
  BoundingBox box;  // where it stands
  Vec3 origin;
};

// A word, a line, a column or the whole text.
struct Letters {
  std::vector<Letter> all;
  int breaksBefore = 0;  // line feeds before a word
  double bottom = 0;     // of a text: the base of its last line

  BoundingBox Box() const {
    BoundingBox box;
    for (const Letter &letter : all) box = bbox_Union(box, letter.box);
    return box;
  }

  // Box and origin move together. Write places the outline by the origin alone, while all
  // measuring uses the box, so they must not drift apart.
  void Add(Letter letter, const Vec3 &shift) {
    all.push_back({letter.glyph, {letter.box.min + shift, letter.box.max + shift}, letter.origin + shift});
  }

  void Add(const Letters &others, const Vec3 &shift) {
    for (const Letter &letter : others.all) Add(letter, shift);
  }
};

BoundingBox BoxOf(const GlyphOutline &glyph, double scale) {
  BoundingBox box;
  for (const Contour &contour : glyph.contours) {
    for (const Vec3 &point : contour) bbox_AddPoint(box, point * scale);
  }
  return box;
}

// Sets one text: Set finds the scale, splits the text into words, arranges them in lines or
// columns, and writes the turned outlines. The scale has to be known before WordsOf runs, because
// boxes and origins are made with it.
class Typesetter {
 public:
  Typesetter(const FontTextParams &textParams, Font &face) : params(textParams), font(face) {}

  Status Set(const WideString &text, TraceList &curves) {
    // The text height is that of a capital M: if M is 1400 font units high, a height of 7 gives a
    // scale of 0.005. A font without a usable M cannot be scaled.
    const double capital = Glyph(u'M').contours.empty() ? 0 : bbox_Size(BoxOf(Glyph(u'M'), 1)).y;
    if (!(capital > 0)) return Status::BadArgument;
    scale = params.textHeight / capital;
    const std::vector<Letters> words = WordsOf(text);
    if (words.empty()) return Status::BadArgument;
    // Here the words keep their places on one base line from the insertion point; attachment,
    // wrapping and columns have no effect.
    if (params.layoutMode == TextLayout::Line) {
      for (const Letters &word : words) Write(word, params.insertionPoint);
    } else {
      const Letters box = params.vertical ? InColumns(words) : InLines(words);
      Write(box, PlaceOfBox(box));
    }
    for (const Contour &contour : letter_UniteAll(std::move(written)))
      trace_AppendToList(trace_MakePolyline(contour), curves);
    return Status::Ok;
  }

 private:
  // Round strokes keep the general tolerance also in tall letters.
  const GlyphOutline &Glyph(char16_t character) {
    // Dividing by the scale turns the tolerance into font units: at a scale of 0.05 it becomes 20
    // times as large, unless kFontHeight caps it.
    return font.Glyph(character, bs_GetTolerance(Tolerance::General) * std::min(kFontHeight, 1 / scale));
  }

  // The words of the text, each at its place in a line that is never wrapped.
  std::vector<Letters> WordsOf(const WideString &text) {
    std::vector<Letters> words(1);
    double pen = 0;
    for (int i = 0; i < text.GetLength(); ++i) {
      const char16_t character = text.GetAt(i);
      if (character == u' ' || character == u'\n') {
        // Several spaces in a row open only one new word, while its line feeds add up: "A\n\nB"
        // gives B two breaks. Line feeds after the last word are dropped with the empty word at
        // the end.
        if (!words.back().all.empty()) words.emplace_back();
        words.back().breaksBefore += character == u'\n';
        // In a box each paragraph starts again at 0, which InLines relies on; elsewhere a line
        // feed is as wide as a space.
        pen = character == u'\n' && params.layoutMode == TextLayout::Box ? 0 : pen + kSpace;
        continue;
      }
      const GlyphOutline &glyph = Glyph(character);
      if (i > 0) pen += font.Kerning(text.GetAt(i - 1), character);
      if (!glyph.contours.empty()) words.back().Add({&glyph, BoxOf(glyph, scale)}, {pen * scale, 0});
      pen += glyph.advance;
    }
    if (words.back().all.empty()) words.pop_back();
    return words;
  }

  // 0, a half or 1 of the way to the right, and down.
  double ShareAcross() const { return static_cast<int>(params.attachment) % 3 / 2.0; }
  // The whole-number division comes first: an attachment of 5 gives 5 / 3 = 1, so half way down,
  // and 5 % 3 = 2, so fully to the right.
  double ShareDown() const { return static_cast<int>(params.attachment) / 3 / 2.0; }

  void AddAligned(const Letters &line, Letters &box) const {
    if (line.all.empty()) return;
    const auto [low, high] = line.Box();
    // Lines on the left keep the gap before their first letter; others go by their visible extent.
    // In a box 100 wide, a centred line from 10 to 50 has its middle at 30 and moves by 50 - 30 =
    // 20, to 30..70.
    const double own = ShareAcross() == 0 ? 0 : std::lerp(low.x, high.x, ShareAcross());
    box.Add(line, {params.boxWidth * ShareAcross() - own, 0});
  }

  Letters InLines(const std::vector<Letters> &words) const {
    Letters box, line;
    Vec3 shift;
    double used = 0;
    for (const Letters &word : words) {
      const auto [low, high] = word.Box();
      // A wrap width of about 0 turns wrapping off. A word wider than the limit still goes on an
      // empty line, since wrapping it would only add a blank one.
      const bool wraps = std::abs(params.wrapWidth) > kPointTolerance && used + high.x - low.x > params.wrapWidth;
      if (word.breaksBefore > 0 || (wraps && !line.all.empty())) {
        AddAligned(std::exchange(line, {}), box);
        // With a spacing factor of 1 and a height of 3, a line feed goes down 5/3 * 3 = 5 and a
        // wrap 2 * 3 = 6.
        const double pitch = word.breaksBefore > 0 ? word.breaksBefore * kParagraphPitch * params.lineSpacingFactor
                                                   : params.lineSpacingFactor + 1;
        // A wrapped word still has its x from the unwrapped line, so its left edge is brought to
        // 0; the words after it keep the same shift.
        shift = {word.breaksBefore > 0 ? 0 : -low.x, shift.y - pitch * params.textHeight};
        used = 0;
      }
      line.Add(word, shift);
      used += high.x - low.x + kSpace * scale;
    }
    AddAligned(line, box);
    box.bottom = shift.y;
    return box;
  }

  void AddColumn(const Letters &column, Letters &box) const {
    // Shares out the free height: a column of 30 in a box of 50, attached half way down, sinks by
    // 10. One taller than the box stays at the top.
    if (!column.all.empty())
      box.Add(column, {0, -std::max(params.boxHeight - bbox_Size(column.Box()).y, 0.0) * ShareDown()});
  }

  Letters InColumns(const std::vector<Letters> &words) {
    const double pitch = 2 * params.textHeight, width = Glyph(u'M').advance * scale;
    Letters box, column;
    Vec3 place;
    for (const Letters &word : words) {
      // place.y is 0 or negative, so this adds the height already used. With a pitch of 10 and
      // place.y at -30, a word of three letters needs 60 and no longer fits a box of 60. Several
      // line feeds still begin just one column.
      if (!column.all.empty() && (word.breaksBefore > 0 || word.all.size() * pitch - place.y >= params.boxHeight)) {
        AddColumn(std::exchange(column, {}), box);
        place = {place.x + width + kSpace * scale, 0};
      }
      for (const Letter &letter : word.all) {
        // Centres the letter in the column and cancels its place in the line: a box from 40 to 50
        // in a width of 20 moves by -35, to 5..15.
        column.Add(letter, place + Vec3{(width - letter.box.min.x - letter.box.max.x) / 2, 0});
        place.y -= pitch;
      }
      place.y -= pitch;
    }
    AddColumn(column, box);
    box.bottom = box.Box().min.y;
    return box;
  }

  // At the top the capitals of the first line touch the insertion point, at the bottom the last
  // base does. Half way, with a height of 4 and a bottom of -10, the text moves up by 3 and
  // reaches from 7 to -7.
  Vec3 PlaceOfBox(const Letters &box) const {
    return {params.insertionPoint.x - params.boxWidth * ShareAcross(),
            params.insertionPoint.y - std::lerp(params.textHeight, box.bottom, ShareDown())};
  }

  void Write(const Letters &letters, const Vec3 &shift) {
    const double cosine = std::cos(params.rotation), sine = std::sin(params.rotation);
    const Affine turn{{cosine, sine}, {-sine, cosine}};
    for (const Letter &letter : letters.all) {
      // A copy is scaled and moved, as the font's outline may serve several letters of the text.
      written.push_back(letter.glyph->contours);
      for (Contour &contour : written.back()) {
        for (Vec3 &point : contour) point = turn(point * scale + letter.origin + shift);
      }
    }
  }

  const FontTextParams &params;
  Font &font;
  double scale = 1;  // from font units
  std::vector<std::vector<Contour>> written;
};

}  // namespace

Status FONTInterface_TextToCurves(const FontTextParams &params, const WideString &text, TraceList &curves) {
  if (params.layoutMode == TextLayout::None) return Status::NullReference;
  Font *font = Font::Find(params.faceName, params.bold, params.italic);
  return font ? Typesetter(params, *font).Set(text, curves) : Status::BadArgument;
}

// Names each missing letter once, in the order of the text. An unknown face also gives an empty
// result, so this alone does not show that the text can be set.
std::u16string FONTInterface_FindMissingLetters(const FontTextParams &params, const WideString &text) {
  const Font *font = Font::Find(params.faceName, params.bold, params.italic);
  std::u16string missing;
  for (int i = 0; font && i < text.GetLength(); ++i) {
    const char16_t character = text.GetAt(i);
    const bool isSpace = character == u' ' || character == u'\n';
    if (!isSpace && !font->Has(character) && missing.find(character) == missing.npos) missing += character;
  }
  return missing;
}
