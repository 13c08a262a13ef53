#include "dialogs/pictures/catalog.h"

#include <algorithm>
#include <map>

#include "dialogs/codes.h"
#include "dialogs/pictures/entries.h"
#include "dialogs/pictures/measures.h"

namespace {

template <class Options>
using Family = std::vector<std::pair<int, Options>>;
using Catalog = std::map<int, std::function<void(Sketch &)>>;

using enum CutDirection;
constexpr bool kBottom = false, kTop = true, kInside = false, kOutside = true, kCleanup = true;

// clang-format off
const Family<PatternOptions> kPatterns{
    {444, {kLinearPattern, Climb, kBottom}},             {445, {kLinearPattern, Climb, kBottom, kCleanup}},
    {357, {kLinearPattern, Climb, kTop}},                {354, {kLinearPattern, Climb, kTop, kCleanup}},
    {446, {kLinearPattern, Conventional, kBottom}},      {447, {kLinearPattern, Conventional, kBottom, kCleanup}},
    {358, {kLinearPattern, Conventional, kTop}},         {359, {kLinearPattern, Conventional, kTop, kCleanup}},
    {442, {kLinearPattern, Mixed, kBottom}},             {443, {kLinearPattern, Mixed, kBottom, kCleanup}},
    {360, {kLinearPattern, Mixed, kTop}},                {361, {kLinearPattern, Mixed, kTop, kCleanup}},
    {277, {kStockOffsetPattern, Climb, kInside}},        {276, {kStockOffsetPattern, Climb, kOutside}},
    {278, {kStockOffsetPattern, Conventional, kInside}}, {279, {kStockOffsetPattern, Conventional, kOutside}},
    {320, {kStockOffsetPattern, Mixed, kInside}},        {319, {kStockOffsetPattern, Mixed, kOutside}},
    {346, {kPartOffsetPattern, Climb}}, {345, {kPartOffsetPattern, Conventional}}, {347, {kPartOffsetPattern, Mixed}}};
// clang-format on
const Family<std::int32_t> kMaterialEntries{
    {221, kVerticalEngage}, {220, kPathRamp}, {317, kLinearRamp}, {318, kHelixRamp}};
const Family<std::int32_t> kTransfers{{180, kClearancePlaneTransfer}, {181, kSkimTransfer}};

template <class Options, class Draw>
void Add(Catalog &catalog, const Family<Options> &family, Draw draw) {
  for (const auto &entry : family) catalog[entry.first] = [=](Sketch &sketch) { draw(sketch, entry.second); };
}

Catalog MakeCatalog() {
  Catalog catalog{{205, DrawTolerances}, {206, DrawStepover},       {218, DrawStepdown},
                  {219, DrawLevelRange}, {392, DrawCornerRounding}, {297, DrawArcFitting}};
  Add(catalog, kPatterns, DrawPattern);
  Add(catalog, kMaterialEntries, DrawMaterialEntry);
  Add(catalog, kTransfers, DrawTransfer);
  Add<bool>(catalog, {{274, false}, {273, true}}, DrawLevelOrder);
  Add<bool>(catalog, {{417, false}, {416, true}}, DrawCutConnections);
  Add<std::int32_t>(catalog, {{224, kVerticalEngage}, {223, kLinearExtension}}, DrawAirEntry);
  Add<std::int32_t>(catalog, {{592, kLinearRetract}, {590, kRadialRetract}}, DrawExit);
  return catalog;
}

const Catalog &Pictures() {
  static const Catalog catalog = MakeCatalog();
  return catalog;
}

template <class Options>
int NumberOf(const Family<Options> &family, const Options &options) {
  const auto found = std::ranges::find(family, options, &std::pair<int, Options>::second);
  return found == family.end() ? kNoPicture : found->first;
}

}  // namespace

Drawing MachiningPicture(int number) {
  if (!Pictures().contains(number)) return {};
  return [number](QPainter &painter) {
    Sketch sketch(painter);
    Pictures().at(number)(sketch);
  };
}

std::vector<int> MachiningPictureNumbers() {
  std::vector<int> numbers;
  for (const auto &entry : Pictures()) numbers.push_back(entry.first);
  return numbers;
}

int PatternPicture(PatternOptions options) {
  if (options.pattern != kLinearPattern) options.cleanup = false;
  if (options.pattern == kPartOffsetPattern) options.fromFarSide = false;
  return NumberOf(kPatterns, options);
}

int MaterialEntryPicture(std::int32_t kind) { return NumberOf(kMaterialEntries, kind); }
int TransferPicture(std::int32_t kind) {
  return NumberOf(kTransfers, kind > kSkimTransfer ? kClearancePlaneTransfer : kind);
}
