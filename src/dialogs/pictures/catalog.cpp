#include "dialogs/pictures/catalog.h"

#include <algorithm>
#include <map>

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
    {444, {CutPattern::Linear, Climb, kBottom}},             {445, {CutPattern::Linear, Climb, kBottom, kCleanup}},
    {357, {CutPattern::Linear, Climb, kTop}},                {354, {CutPattern::Linear, Climb, kTop, kCleanup}},
    {446, {CutPattern::Linear, Conventional, kBottom}},      {447, {CutPattern::Linear, Conventional, kBottom, kCleanup}},
    {358, {CutPattern::Linear, Conventional, kTop}},         {359, {CutPattern::Linear, Conventional, kTop, kCleanup}},
    {442, {CutPattern::Linear, Mixed, kBottom}},             {443, {CutPattern::Linear, Mixed, kBottom, kCleanup}},
    {360, {CutPattern::Linear, Mixed, kTop}},                {361, {CutPattern::Linear, Mixed, kTop, kCleanup}},
    {277, {CutPattern::Offset, Climb, kInside}},        {276, {CutPattern::Offset, Climb, kOutside}},
    {278, {CutPattern::Offset, Conventional, kInside}}, {279, {CutPattern::Offset, Conventional, kOutside}},
    {320, {CutPattern::Offset, Mixed, kInside}},        {319, {CutPattern::Offset, Mixed, kOutside}},
    {346, {CutPattern::PartOffset, Climb}}, {345, {CutPattern::PartOffset, Conventional}}, {347, {CutPattern::PartOffset, Mixed}}};
// clang-format on
const Family<MaterialEntry> kMaterialEntries{{221, MaterialEntry::Vertical},
                                             {220, MaterialEntry::PathRamp},
                                             {317, MaterialEntry::LinearRamp},
                                             {318, MaterialEntry::HelixRamp}};
const Family<LinkMode> kTransfers{{180, LinkMode::ClearancePlane}, {181, LinkMode::Skim}};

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
  Add<AirEntry>(catalog, {{224, AirEntry::Vertical}, {223, AirEntry::Extension}}, DrawAirEntry);
  Add<LeadKind>(catalog, {{592, LeadKind::Line}, {590, LeadKind::Arc}}, DrawExit);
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
  if (options.pattern != CutPattern::Linear) options.cleanup = false;
  if (options.pattern == CutPattern::PartOffset) options.fromFarSide = false;
  return NumberOf(kPatterns, options);
}

int MaterialEntryPicture(MaterialEntry kind) { return NumberOf(kMaterialEntries, kind); }
int TransferPicture(LinkMode kind) {
  return NumberOf(kTransfers, kind > LinkMode::Skim ? LinkMode::ClearancePlane : kind);
}
