// Recommended cutting data, from the file data/FEEDSSPEEDS:
//
//   # a comment
//   Milling                                           a word alone names the type of the lines that follow
//   {
//   Steel Carbide 100 m/min 0.05 mm 6 mm              stock and tool material, surface speed, feed per tooth, and the
//   }                                                 diameter below which tools get less of it; 0 for none
//
// Names are compared exactly. The last line needs its line end.
#pragma once

#include <array>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "CmdTargets/part/UnitMode.h"
#include "cfiles/base/files/InputFile.h"
#include "cfiles/machining/MopParams.h"

struct FeedsSpeedsEntry {
  double surfaceSpeed = 0;
  std::string speedUnit;
  double feedPerTooth = 0;
  std::string lengthUnit;
  double fullDiameter = 0;  // a thinner tool gets as much less feed
  std::string diameterUnit;
};

class CFeedsSpeedsDatabase {
 public:
  using Keys = std::vector<std::string>;

  // Lines that mean nothing are passed over.
  explicit CFeedsSpeedsDatabase(InputFile &file);

  // The keys are in the order in which the file first names them. Where it names none there is one empty key.
  const Keys &GetTypes() const { return types; }
  const Keys &GetStockMaterials() const { return stockMaterials; }
  const Keys &GetToolMaterials() const { return toolMaterials; }

  // The data of the line with these three keys. Zeros when the file has the keys, but no line with all three; none when
  // one of them is unknown.
  std::optional<FeedsSpeedsEntry> FindEntry(const std::string &type, const std::string &stockMaterial,
                                            const std::string &toolMaterial) const;

  // Feeds and speeds for a stock material, from the data of the first type and the first tool material. A stock
  // material without data gets those of the first one. The record's id is 0.
  MopFeedsSpeeds FillFeedsRecord(UnitMode units, double toolDiameter, int flutes,
                                 const std::string &stockMaterial = {}) const;

 private:
  Keys types, stockMaterials, toolMaterials;
  std::map<std::array<std::string, 3>, FeedsSpeedsEntry> entries;
};

// What Load Feeds/Speeds works out, step by step. Speeds are whole numbers, and so are cut feeds in millimetres.
double feeds_SurfaceSpeed(UnitMode units, const FeedsSpeedsEntry &entry);  // in m/min or ft/min
double feeds_SpindleSpeed(UnitMode units, double surfaceSpeed, double toolDiameter);
// The listed feed, or less for a tool that is thinner than the listed diameter. Pointed tools have the diameter 0, and
// get the listed feed.
double feeds_PerTooth(UnitMode units, const FeedsSpeedsEntry &entry, double toolDiameter);
double feeds_CutFeed(UnitMode units, double feedPerTooth, double spindleSpeed, int flutes);

// Changes the cut feed, and the other feeds in proportion. Where the old or the new cut feed is 0, the others get the
// shares that they have in a new part.
void feeds_SetCutFeed(double cutFeed, MopFeedsSpeeds &feeds);

// An unknown unit leaves the value as it is. Speeds are "mm/min" or "mmpm", "m/sec", "ft/min" or "fpm" and the like;
// lengths "mm", "in", "m" and "ft".
double SpeedToMmPerMin(std::string_view unit, double value);
double SpeedFromMmPerMin(std::string_view unit, double value);
double LengthToMm(std::string_view unit, double value);
double LengthFromMm(std::string_view unit, double value);
