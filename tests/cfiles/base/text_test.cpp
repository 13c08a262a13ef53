/*
 * Checks the text helpers against references that don't share their code: printf for digits, iconv
 * for code page 1252, and literal results for parsing and cutting. The Take functions work on a
 * view they shorten as they read, so successive calls on one view depend on their order.
 */
#include "cfiles/base/text/text.h"

#include <iconv.h>

#include <cfloat>

#include "cfiles/base/text/MStr.h"
#include "support/check.h"
#include "support/files.h"
#include "support/random.h"

namespace {

TEST(Numbers, HaveTheDigitsOfPrintf) {
  Random random;
  for (int trial = 0; trial < Trials(300000); ++trial) {
    const int decimals = random.Int(0, 12);
    // Puts the value at or a hair beside a rounding tie: 12.5 / 100 is exactly 0.125 at two
    // decimals, while most such quotients are not exact in binary, so the last digit hangs on the
    // exact value.
    const double nearTie = (random.Int(0, 1 << 30) + 0.5) / std::pow(10, decimals);
    const double value = (random.Chance() ? nearTie : random.Magnitude(1e-12, 1e15)) * (random.Chance() ? 1 : -1);
    ASSERT_EQ(text_Fixed(value, decimals), text_Format("%.*f", decimals, value));
  }
  for (double value : {0.0, -0.0, -DBL_MAX, HUGE_VAL}) EXPECT_EQ(text_Fixed(value, 30), text_Format("%.30f", value));
}

TEST(Numbers, AreReadOnlyWhenWholeAndFinite) {
  EXPECT_EQ(text_ParseDouble(" +1.5E2\r"), 150);
  EXPECT_EQ(text_ParseDouble("-.5"), -0.5);
  // Underflow reads as zero, whereas overflow, as in 1e999 below, is refused.
  EXPECT_EQ(text_ParseDouble("1e-999"), 0);
  for (const char *bad : {"", "+", "+-1", "1,5", "1 2", "nan", "inf", "1e999", "0x10"}) {
    EXPECT_EQ(text_ParseDouble(bad), std::nullopt) << bad;
  }
  EXPECT_EQ(text_ParseInt("2147483648"), std::nullopt);
  std::string_view line = "12.Y-3";
  EXPECT_EQ(text_TakeDouble(line), 12);
  // TakeDouble has used up the point as well, and a failed take leaves the view as it was.
  EXPECT_EQ(text_TakeInt(line), std::nullopt);
  EXPECT_EQ(line, "Y-3");
}

TEST(Numbers, KeepTheirPointInACommaLocale) {
  const CommaLocale comma;
  EXPECT_EQ(text_Fixed(1.5, 2) + text_Format(" %g", 0.25), "1.50 0.25");
  EXPECT_EQ(text_ParseDouble("2.5"), 2.5);
}

TEST(CodePage, AgreesWithTheSystemsConverterAndLeadsBack) {
  const iconv_t converter = iconv_open("UTF-8", "CP1252");
  for (int code = 1; code < 256; ++code) {
    std::string byte(1, static_cast<char>(code));
    char expected[5] = {}, *in = byte.data(), *out = expected;
    std::size_t inLeft = 1, outLeft = 4;
    const bool defined = iconv(converter, &in, &inLeft, &out, &outLeft) == 0;
    // Bytes the converter leaves undefined, such as 0x81, are only checked for coming back
    // unchanged.
    EXPECT_TRUE(!defined || text_Cp1252ToUtf8(byte) == expected) << code;
    EXPECT_EQ(text_Utf8ToCp1252(text_Cp1252ToUtf8(byte)), byte);
  }
  iconv_close(converter);
  // A character the page lacks becomes one question mark, not one per byte, and so does a sequence
  // cut short.
  EXPECT_EQ(text_Utf8ToCp1252("a⌀b\xE2"), "a?b?");
}

TEST(Strings, AreCutTrimmedAndCompared) {
  std::string text = "x12.5\r\n\r", before = "old";
  MStr_TrimNewline(text);
  MStr_ToUpper(text);
  EXPECT_EQ(text, "X12.5");
  EXPECT_TRUE(!MStr_CopyBefore(text, 'Y', before) && before == "old");
  EXPECT_TRUE(MStr_CopyBefore(text, '.', before) && before == "X12");
  std::string_view words = "\t facet  normal";
  for (const char *word : {"facet", "normal", ""}) EXPECT_EQ(MStr_TakeWord(words), word);
  std::string_view fields = "DRILL,,14";
  for (const char *field : {"DRILL", "", "14", ""}) EXPECT_EQ(MStr_TakeField(',', fields), field);
  // Either slash separates, and the last one counts: "C:\data/" has 8 characters.
  EXPECT_EQ(bs_DirPartLength("C:\\data/part.txt"), 8);
  EXPECT_EQ(bs_DirPartLength("part.txt"), 0);
  EXPECT_TRUE(bs_HasExtension("part.STL", ".stl") && !bs_HasExtension("stl", ".stl"));
}

}  // namespace
