/*
 * Compares names, finds a free one and gives a kind of object its word for the user.
 * names_MakeUnique cleans the wanted name into a stem, tries that, then tries numbered forms of
 * it. Each candidate is tested with names_Match against the whole list, so case and outer blanks
 * never make two names different.
 */
#include "objects/UniqueName.h"

#include <algorithm>

#include "cfiles/base/host/usermessage.h"
#include "cfiles/base/text/MStr.h"

namespace {

constexpr std::size_t kLongestName = kUniqueNameBytes - 1;

// For the stem Top, "top" and "Top(left)" count, "Top()" and "Topmost" do not.
bool IsVariantOf(std::string_view stem, std::string_view name) {
  if (!MStr_EqualNoCase(name.substr(0, stem.size()), stem)) return false;
  const std::string_view rest = name.substr(stem.size());
  return rest.empty() || (rest.size() > 2 && rest.front() == '(' && rest.back() == ')');
}

// The stem gives way, never the number: with "(12)" behind it, a stem of 128 bytes keeps 124.
std::string Numbered(std::string_view stem, std::ptrdiff_t number) {
  const std::string suffix = "(" + std::to_string(number) + ")";
  return std::string(stem.substr(0, kLongestName - suffix.size())) + suffix;
}

}  // namespace

bool names_Match(std::string_view a, std::string_view b) { return MStr_EqualNoCase(MStr_Trimmed(a), MStr_Trimmed(b)); }

std::string names_MakeUnique(std::string_view wanted, const std::vector<std::string_view> &taken) {
  // Trimmed again because the cut can leave a blank at the end.
  const std::string_view stem = MStr_Trimmed(MStr_Trimmed(wanted).substr(0, kLongestName));
  const auto isFree = [&](std::string_view name) {
    return std::ranges::none_of(taken, [&](std::string_view other) { return names_Match(name, other); });
  };
  if (isFree(stem)) return std::string(stem);
  // The count is only a first guess: Top and Top(2) give 2, which is taken, so the loop goes on to
  // Top(3).
  auto number = std::ranges::count_if(taken, [&](std::string_view name) { return IsVariantOf(stem, name); });
  while (!isFree(Numbered(stem, number))) ++number;
  return Numbered(stem, number);
}

std::string objects_KindName(KindFlags kind) {
  static const std::pair<KindFlags, UserText> kNames[] = {
      {kKindPoint, {62562, "Point"}}, {kKindArc, {62564, "Arc"}},           {kKindCircle, {62565, "Circle"}},
      {kKindLine, {62563, "Line"}},   {kKindPolyline, {62567, "Polyline"}}, {kKindCurve, {62566, "Curve"}},
      {kKindPlane, {62568, "Plane"}}, {kKindSurface, {62181, "Mesh"}}};
  for (const auto &[bit, name] : kNames) {
    if (kind & bit) return appsup_Text(name);
  }
  return {};
}
