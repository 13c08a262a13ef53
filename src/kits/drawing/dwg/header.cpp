// The header variables of a DWG file stand one after the other, without names. Only the way to one of them is here.
#include "kits/drawing/dwg/DwgObject.h"

namespace {

using enum Release;

// A letter for each variable: b flag, s short, l long, d double, r raw double, c colour, t text, h reference,
// S the next free handle.
struct Run {
  Release first, last;
  std::string_view kinds;
};
constexpr std::string_view kSpace =  // origin, extents, limits, and the coordinate system with its six views
    "ddddddddd"
    "rrrr"
    "d"
    "ddddddddd"
    "h"
    "hsh"
    "dddddddddddddddddd";
constexpr Run kUpToInsertionUnits[] = {
    {R2000, R2018, "ddddttttll"},
    {R2000, R2000, "h"},
    {R2000, R2018, "bbbbbbbbb"},
    {R2004, R2018, "b"},
    {R2000, R2018,
     "bbbbbbbbbbb"
     "ssssssss"},
    {R2004, R2018, "lll"},
    {R2000, R2018,
     "sssssssssssssssssss"
     "ddddddddddddddddddddd"
     "t"
     "llll"},
    {R2004, R2018, "lll"},
    {R2000, R2018,
     "llll"
     "c"
     "S"
     "hhhhh"
     "d"},
    {R2000, R2018, kSpace},  // of the paper
    {R2000, R2018, kSpace},  // of the model
    {R2000, R2018,
     "tt"
     "ddddddddd"},
    {R2007, R2018, "ddsc"},
    {R2000, R2018,
     "bbbbbb"
     "sss"},
    {R2007, R2018, "s"},
    {R2000, R2018,
     "dddddddd"
     "dbs"
     "bbbb"
     "ccc"
     "sssssssssss"
     "bb"
     "ssss"
     "bs"},
    {R2007, R2018, "b"},
    {R2010, R2018, "bdtdt"},
    {R2000, R2018,
     "hhhhh"
     "ss"
     "hhhhhhhhh"},
    {R2000, R2000, "h"},
    {R2000, R2018,
     "hhh"
     "ss"
     "tt"
     "hhh"},
    {R2004, R2018, "hh"},
    {R2000, R2018, "l"},
};

// Skips a variable of this kind. Texts and references have streams of their own since 2007.
void SkipVariable(char kind, DwgObject &header) {
  const bool inPlace = !header.Since(R2007);
  if (kind == 'b') header.B();
  if (kind == 's') header.BS();
  if (kind == 'l') header.BL();
  if (kind == 'd') header.BD();
  if (kind == 'r') header.RD();
  if (kind == 't' && inPlace) header.T();
  if (kind == 'S' || (kind == 'h' && inPlace)) header.H();
  if (kind != 'c') return;
  header.BS();
  if (!header.Since(R2004)) return;
  header.BL();
  const int names = header.RC();
  for (int bit : {1, 2}) {
    if (names & bit) SkipVariable('t', header);
  }
}

}  // namespace

int ReadInsertionUnits(const DwgSections &sections) try {
  constexpr int kSizeAt = 16, kFirstByte = 20;
  const std::string_view bytes = sections.header;
  if (sections.release < R2000 || bytes.size() <= kFirstByte) return 0;
  DwgObject header{{bytes, 8 * kFirstByte, 8 * bytes.size()}, sections.release, sections.codePage};
  if (header.Since(R2010) && Bits(header).RL() == 0) header.RL();
  const std::uint64_t checked = header.Position() / 8 - kSizeAt + NumberAt<std::uint32_t>(bytes, kSizeAt);
  RequireSound(DwgCrc(Piece(bytes, kSizeAt, checked)) == NumberAt<std::uint16_t>(bytes, kSizeAt + checked));
  if (header.Since(R2007)) header.RL();
  if (header.Since(R2013)) header.Raw(header.Few(3));
  for (const Run &run : kUpToInsertionUnits) {
    if (sections.release < run.first || sections.release > run.last) continue;
    for (const char kind : run.kinds) SkipVariable(kind, header);
  }
  return header.BS();
} catch (const OdError &) {
  return 0;
}
