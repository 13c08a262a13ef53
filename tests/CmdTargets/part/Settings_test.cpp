/*
 * Checks how settings pass to and from a text store, and how default feeds and speeds come out of
 * their table. The settings tests put a map in the place of the store, so that they can see
 * exactly which keys are read and written. A value equal to what the store already yields is not
 * written, and most of these tests build on that. The feeds tests work out the expected numbers
 * from cutting speed, diameter and feed per tooth.
 */
#include <gmock/gmock.h>

#include "CmdTargets/part/PartModel.h"
#include "support/check.h"
#include "support/damage.h"
#include "support/files.h"

namespace {

using Values = std::map<std::string, std::string>;

// The store keeps references to the map, so the map must outlive it. A missing key reads as
// nullopt.
SettingsStore StoreIn(Values &values) {
  return {[&](auto &key) { return values.contains(key) ? std::optional(values.at(key)) : std::nullopt; },
          [&](auto &key, auto &text) { values[key] = text; }};
}

Settings Read(Values values) { return settings_Read(StoreIn(values)); }

// Into an empty store, which gives the defaults.
Values Written(const Settings &settings) {
  Values values;
  settings_Write(settings, StoreIn(values));
  return values;
}

TEST(Settings, BadValuesLeaveTheDefaults) {
  const Values bad = {{"StockColor", "300,0,0"}, {"CutColor", "1,2"},         {"ArcColor", "1,2,3,4"},
                      {"GridColor", "1.5,2,3"},  {"PartTolMetric", "0"},      {"GradientBackground", "7"},
                      {"DisplayMode", "1"},      {"SimulationSpeed", "fast"}, {"Lighting", "0.1,2,0.1"}};
  // Nothing is written, so every bad value has left its default in place: colours out of range or
  // with the wrong number of parts, a zero tolerance, and words for numbers.
  EXPECT_EQ(Written(Read(bad)), Values());
  EXPECT_EQ(Settings().postViewer, "");
  EXPECT_EQ(Read({{"SimulationModule", "2"}}).simulationModule, SimulationModule::Polygonal);
}

TEST(Settings, ComeBackBitForBit) {
  Settings settings;
  // The sum is 0.30000000000000004 and not 0.3, so it survives only if the text carries all the
  // digits of a double.
  settings.partTol.inch = 0.1 + 0.2;
  EXPECT_TRUE(settings_Override("StockColor", "1, 2, 3", settings));
  EXPECT_FALSE(settings_Override("FutureOption", "1", settings));
  const Settings again = Read(Written(settings));
  EXPECT_EQ(again.partTol, settings.partTol);
  EXPECT_EQ(again.stockColor, (RgbColor{1, 2, 3}));
}

TEST(Settings, OnlyWhatHasChangedIsWritten) {
  Values known = {{"PostViewer", "edit"}, {"StockColor", "1, 2, 3"}, {"ToolLibrary", "mine.csv"}, {"ModelUnits", "0"}};
  Values written;
  Settings settings = Read(known);
  settings.postViewer.clear();
  // Reads from one map and writes to the other, so that only the changes show up.
  settings_Write(settings, {StoreIn(known).read, StoreIn(written).write});
  // The unchanged colour is absent. The cleared viewer needs a word of its own, and the single
  // tool library moves to the key for the unit that ModelUnits names.
  EXPECT_EQ(written, (Values{{"PostViewer", "<NONE>"}, {"ToolLibraryEnglish", "mine.csv"}, {"ToolLibraryMetric", ""}}));
}

// A row that names another's member would change two keys.
TEST(Settings, EachKeyHasAMemberOfItsOwn) {
  std::vector<std::string> keys;
  // Gives no values and merely collects the keys that are asked for.
  settings_Read({.read = [&](auto &key) { return keys.push_back(key), std::nullopt; }});
  std::erase_if(keys, [](const std::string &key) { return settings_KindOf(key) == SettingKind::Unknown; });
  for (const std::string &key : keys) {
    Values written;
    // Tries values until one is accepted and differs from the default, since a default would write
    // nothing. With both 0 and 1 in the list, a switch is changed whichever way it stands.
    for (const char *other : {"7,8,9", "0.4,0.4,0.4", "0.75", "32798", "3", "0", "1"}) {
      Settings settings;
      if (settings_Override(key, other, settings)) written = Written(settings);
      if (!written.empty()) break;
    }
    EXPECT_THAT(written, testing::ElementsAre(testing::Key(key)));
  }
}

TEST(FeedsSpeeds, TheShippedFileGivesTheDefaults) {
  PartModel part({}, SourcePath("data/FEEDSSPEEDS"));
  const MopFeedsSpeeds feeds = part.GetDefaults().feeds;
  // 100 m/min on a diameter of 12 gives 100,000 / (pi * 12) = 2652.582 turns. Two teeth at 0.05
  // make 265.258, and the engage and plunge feeds are 0.75 and 2 times that.
  EXPECT_THAT((std::vector{feeds.spindleSpeed, feeds.cutFeed, feeds.engageFeed, feeds.plungeFeed, feeds.feedPerTooth}),
              testing::ElementsAre(2652.582, 265.258, 198.943, 530.516, 0.05));
  part.SetUnitMode(UnitMode::Inch);
  // The inch default is a half-inch tool, 12.7 mm: about 2506 turns and 250.6 mm, or 9.87 inches,
  // a minute.
  EXPECT_NEAR(part.GetDefaults().feeds.cutFeed, 2 * 100'000 / (kPi * 12.7) * 0.05 / 25.4, 0.001);
}

TEST(FeedsSpeeds, ThinToolsGetLessATooth) {
  FeedsSpeedsEntry entry{.feedPerTooth = 0.05, .lengthUnit = "mm", .fullDiameter = 6, .diameterUnit = "mm"};
  const auto feedFor = [&](double diameter) { return feeds_PerTooth(UnitMode::Millimetre, entry, diameter); };
  // Below the full diameter the feed shrinks in proportion: 0.05 * 3 / 6. The results are rounded,
  // which is why the others can be compared exactly with short decimals.
  EXPECT_EQ(feedFor(3), 0.025);
  EXPECT_EQ(feedFor(0.8), 0.0066667);
  EXPECT_EQ(feeds_PerTooth(UnitMode::Inch, entry, 0.125), 0.0010417);
  // A diameter of zero counts as unknown and gets the full feed, as do tools at or above the full
  // diameter.
  for (const double diameter : {0, 6, 60}) EXPECT_EQ(feedFor(diameter), 0.05);
  entry.fullDiameter = 0;
  EXPECT_EQ(feedFor(0.8), 0.05);
}

TEST(FeedsSpeeds, ReadsSectionsAndKeys) {
  const std::string text =
      "Out side 1 mpm 1 mm 0 mm\nRough\n{\r\nAl HSS 1 fpm 2 in 3 x\nAl HSS 4 mps 5x in 6 x\n# Cu HSS\nFine\nCu PCD "
      "7\n}\n"
      "{\nLost Line 1 mpm 1 mm 0 mm";
  InputFile file(text);
  const CFeedsSpeedsDatabase database(file);
  EXPECT_THAT(database.GetTypes(), testing::ElementsAre("Rough", "Fine"));
  EXPECT_THAT(database.GetStockMaterials(), testing::ElementsAre("Al", "Cu"));
  const FeedsSpeedsEntry entry = database.FindEntry("Rough", "Al", "HSS").value();
  // The later of two rows for the same key wins: 4 m/s is 240,000 mm/min. Its feed of "5x" is read
  // as 5, and 5 inches are 127 mm.
  EXPECT_EQ(SpeedToMmPerMin(entry.speedUnit, entry.surfaceSpeed), 240'000);
  EXPECT_EQ(LengthToMm(entry.lengthUnit, entry.feedPerTooth), 127);
  // Known names without a row of their own give an entry of zeros, while a name seen only outside
  // the braces gives none.
  EXPECT_EQ(database.FindEntry("Fine", "Al", "PCD").value().surfaceSpeed, 0);
  EXPECT_FALSE(database.FindEntry("Fine", "Out", "PCD"));
  ExpectSurvivesDamage(text, [](InputFile &damaged) {
    CFeedsSpeedsDatabase(damaged).FillFeedsRecord(UnitMode::Inch, 1, 2);
    return Status::Ok;
  });
}

}  // namespace
