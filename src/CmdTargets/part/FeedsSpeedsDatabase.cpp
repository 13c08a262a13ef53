/*
 * Reads a text table of cutting data and works out speeds and feeds from it. The constructor
 * collects entries under tool type, stock material and tool material, and lists each key in the
 * order in which it first appears; the first ones serve as defaults. Conversions go through
 * millimetres and millimetres a minute, so any two units can be combined. FillFeedsRecord makes a
 * whole record from an entry, while the feeds_ functions compute single values and carry a changed
 * cut feed over to the other feeds.
 */
#include "CmdTargets/part/FeedsSpeedsDatabase.h"

#include <algorithm>

#include "cfiles/base/text/MStr.h"
#include "cfiles/base/text/text.h"

namespace {

using Factors = std::map<std::string_view, double>;

// A unit that is not in the table has the factor 1, so "mm" and "mm/min" need no entry, and a
// misspelt unit counts as them.
double FactorOf(std::string_view unit, const Factors &factors) {
  const auto found = factors.find(unit);
  return found == factors.end() ? 1 : found->second;
}

double SpeedFactor(std::string_view unit) {
  return FactorOf(unit, {{"mm/sec", 60},
                         {"mmps", 60},
                         {"mmpsec", 60},
                         {"m/sec", 60000},
                         {"mps", 60000},
                         {"mpsec", 60000},
                         {"m/min", 1000},
                         {"mpm", 1000},
                         {"in/sec", 1524},
                         {"ips", 1524},
                         {"in/min", 25.4},
                         {"ipm", 25.4},
                         {"ft/sec", 18288},
                         {"fps", 18288},
                         {"ft/min", 304.8},
                         {"fpm", 304.8}});
}

double LengthFactor(std::string_view unit) { return FactorOf(unit, {{"in", 25.4}, {"m", 1000}, {"ft", 304.8}}); }

// The words of each line that has some and is no comment.
std::vector<std::vector<std::string>> ReadLines(InputFile &file) {
  constexpr std::size_t kLongestLine = 1023;
  std::string bytes(file.Remaining(), 0);
  if (file.Read(bytes.data(), bytes.size()) != Status::Ok) return {};
  // Ends the text at the first byte 0xFF, or at its end if there is none, and then goes back to
  // the last line break. An unfinished last line is dropped, and a text without a line break
  // becomes empty.
  bytes.resize(bytes.rfind('\n', bytes.find('\xFF')) + 1);
  InputFile text(std::move(bytes));
  std::vector<std::vector<std::string>> lines;
  for (std::string_view line; text.ReadLine(line) == Status::Ok;) {
    // A line that is too long is left out as a whole, not cut.
    if (line.size() > kLongestLine) continue;
    std::vector<std::string> words;
    for (std::string_view word; !(word = MStr_TakeWord(line)).empty();) words.emplace_back(word);
    if (!words.empty() && words[0][0] != '#') lines.push_back(std::move(words));
  }
  return lines;
}

// A word without a number counts as 0.
double NumberOf(std::string_view word) { return text_TakeDouble(word).value_or(0); }

bool Has(const CFeedsSpeedsDatabase::Keys &keys, const std::string &key) { return std::ranges::count(keys, key) > 0; }

// Keeps the order of first appearance, on which the defaults in FillFeedsRecord depend.
void AddKey(const std::string &key, CFeedsSpeedsDatabase::Keys &keys) {
  if (!Has(keys, key)) keys.push_back(key);
}

// The units in which a part shows its values. They must be spelt as in the factor tables, or they
// would silently count as millimetres.
constexpr PerUnit<std::string_view> kSpeedUnit{"ft/min", "m/min"}, kLengthUnit{"in", "mm"};
constexpr double kFeedDigits = 1e3;
constexpr double kEngageShare = 0.75, kTransferShare = 2;  // of the cut feed

// Rounds a value towards zero, to a multiple of 1 / `perUnit`. A value that misses a multiple only by a rounding error
// counts as that multiple.
double Truncated(double value, double perUnit) { return std::trunc(value * perUnit * (1 + 1e-12)) / perUnit; }

double Whole(double value) { return Truncated(value, 1); }

// A cut feed of 10 gives 10 for the approach, 7.5 for engage and retract, and 20 for departure,
// transfer and plunge.
void ShareOutCutFeed(MopFeedsSpeeds &feeds) {
  feeds.approachFeed = feeds.cutFeed;
  feeds.engageFeed = feeds.retractFeed = Truncated(kEngageShare * feeds.cutFeed, kFeedDigits);
  feeds.departureFeed = feeds.transferFeed = feeds.plungeFeed = Truncated(kTransferShare * feeds.cutFeed, kFeedDigits);
}

}  // namespace

// An entry of 30 m/min is 30000 / 304.8 = 98.4 ft/min, and gives 98 in an inch part.
double feeds_SurfaceSpeed(UnitMode units, const FeedsSpeedsEntry &entry) {
  return Whole(SpeedFromMmPerMin(kSpeedUnit[units], SpeedToMmPerMin(entry.speedUnit, entry.surfaceSpeed)));
}

// Speed over circumference: 100 ft/min with a tool of 0.5 inch is 30480 / (pi * 12.7) = 763.9, so
// 763 turns. The diameter must not be 0.
double feeds_SpindleSpeed(UnitMode units, double surfaceSpeed, double toolDiameter) {
  return Whole(SpeedToMmPerMin(kSpeedUnit[units], surfaceSpeed) / (kPi * LengthToMm(kLengthUnit[units], toolDiameter)));
}

double feeds_PerTooth(UnitMode units, const FeedsSpeedsEntry &entry, double toolDiameter) {
  const double listed = LengthFromMm(kLengthUnit[units], LengthToMm(entry.lengthUnit, entry.feedPerTooth));
  const double fullDiameter = LengthFromMm(kLengthUnit[units], LengthToMm(entry.diameterUnit, entry.fullDiameter));
  // Written as a negation so that a diameter that is not a number also gets the listed feed. A
  // full diameter of 0 never reaches the division.
  if (!(toolDiameter > 0 && toolDiameter < fullDiameter)) return listed;
  const double thin = listed * toolDiameter / fullDiameter;
  return text_ParseDouble(text_Format("%.5g", thin)).value_or(thin);  // as its field shows it
}

// The sign of the spindle speed does not matter. In millimetres 0.05 * 763 * 4 = 152.6 becomes
// 152; inches keep three decimals.
double feeds_CutFeed(UnitMode units, double feedPerTooth, double spindleSpeed, int flutes) {
  constexpr PerUnit<double> kDigits{1000, 1};  // a whole inch a minute is a coarse step
  return Truncated(feedPerTooth * std::abs(spindleSpeed) * flutes, kDigits[units]);
}

// Scales the other feeds along with the cut feed, so that ratios set by hand survive: from 10 to
// 15, a plunge feed of 20 becomes 30. The same value again changes nothing.
void feeds_SetCutFeed(double cutFeed, MopFeedsSpeeds &feeds) {
  const double before = std::exchange(feeds.cutFeed, cutFeed);
  if (before == cutFeed) return;
  // Without a positive feed on both sides there is no ratio to keep, so the feeds are shared out
  // anew. The new cut feed is already stored by then.
  if (!(before > 0 && cutFeed > 0)) return ShareOutCutFeed(feeds);
  for (double *feed : {&feeds.plungeFeed, &feeds.approachFeed, &feeds.engageFeed, &feeds.retractFeed,
                       &feeds.departureFeed, &feeds.transferFeed}) {
    *feed = std::round(*feed * cutFeed / before * kFeedDigits) / kFeedDigits;
  }
}

double SpeedToMmPerMin(std::string_view unit, double value) { return value * SpeedFactor(unit); }
double SpeedFromMmPerMin(std::string_view unit, double value) { return value / SpeedFactor(unit); }
double LengthToMm(std::string_view unit, double value) { return value * LengthFactor(unit); }
double LengthFromMm(std::string_view unit, double value) { return value / LengthFactor(unit); }

// A lone word names the type for the rows that follow, and braces on lines of their own enclose
// the rows. Rows outside braces are ignored.
CFeedsSpeedsDatabase::CFeedsSpeedsDatabase(InputFile &file) {
  std::string type;
  bool inSection = false;
  for (const std::vector<std::string> &words : ReadLines(file)) {
    if (words.size() == 1 && (words[0] == "{" || words[0] == "}")) {
      inSection = words[0] == "{";
    } else if (words.size() == 1) {
      type = words[0];
      AddKey(type, types);
    } else if (inSection) {
      // Lone words were dealt with above, so there are at least two here. The materials are listed
      // even if the row has the wrong length and gives no entry.
      AddKey(words[0], stockMaterials);
      AddKey(words[1], toolMaterials);
      if (words.size() != 8) continue;
      // After the two materials come three pairs of a number and its unit. A later row with the
      // same keys replaces the earlier one.
      entries[{type, words[0], words[1]}] = {NumberOf(words[2]), words[3],           NumberOf(words[4]),
                                             words[5],           NumberOf(words[6]), words[7]};
    }
  }
  // An empty key in an otherwise empty list lets FillFeedsRecord take the first of each, even when
  // the file could not be read.
  for (Keys *keys : {&types, &stockMaterials, &toolMaterials}) {
    if (keys->empty()) keys->emplace_back();
  }
}

// An unknown key gives none; known keys that have no row together give a blank entry.
std::optional<FeedsSpeedsEntry> CFeedsSpeedsDatabase::FindEntry(const std::string &type,
                                                                const std::string &stockMaterial,
                                                                const std::string &toolMaterial) const {
  if (!Has(types, type) || !Has(stockMaterials, stockMaterial) || !Has(toolMaterials, toolMaterial)) return {};
  const auto found = entries.find({type, stockMaterial, toolMaterial});
  return found == entries.end() ? FeedsSpeedsEntry{} : found->second;
}

// Uses the first type and the first tool material, and the first stock material if the wanted one
// has no entry with them. FindEntry cannot return none for these, since the keys come from its own
// lists.
MopFeedsSpeeds CFeedsSpeedsDatabase::FillFeedsRecord(UnitMode units, double toolDiameter, int flutes,
                                                     const std::string &stockMaterial) const {
  const auto found = entries.find({types[0], stockMaterial, toolMaterials[0]});
  const FeedsSpeedsEntry entry =
      found == entries.end() ? *FindEntry(types[0], stockMaterials[0], toolMaterials[0]) : found->second;
  const double speed = SpeedToMmPerMin(entry.speedUnit, entry.surfaceSpeed);
  const double perTooth = feeds_PerTooth(units, entry, toolDiameter);
  // Kept unrounded, as are the speed and the feed per tooth. Values are cut off only when stored,
  // so the cut feed carries no rounding from the fields beside it.
  const double revolutions = speed / (kPi * LengthToMm(kLengthUnit[units], toolDiameter));

  // The factors are the shares with which ShareOutCutFeed makes the feeds, and have to stay the
  // same as those.
  MopFeedsSpeeds feeds{.transferAtRapid = 1,
                       .retractFactor = kEngageShare,
                       .engageFactor = kEngageShare,
                       .transferFactor = kTransferShare};
  feeds.surfaceSpeed = Truncated(SpeedFromMmPerMin(kSpeedUnit[units], speed), 1e4);
  feeds.feedPerTooth = Truncated(perTooth, 1e4);
  feeds.spindleSpeed = Truncated(revolutions, 1e3);
  feeds.cutFeed = Truncated(flutes * revolutions * perTooth, kFeedDigits);
  // Needs the cut feed, so it comes after it is set.
  ShareOutCutFeed(feeds);
  return feeds;
}
