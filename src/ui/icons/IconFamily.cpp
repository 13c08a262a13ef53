/*
 * Makes the program's icons from lines of stroke text and keeps each one made. FamilyIcon looks
 * for the id and mark among the kept icons first; a new pair goes to MakeIcon, which finds the
 * strokes in the joined tables.
 */
#include "ui/icons/IconFamily.h"

#include <algorithm>
#include <map>

#include "classlib/look/icons.h"
#include "ui/icons/strokes.h"

namespace {

// Commands that do what another does, and look the same.
const std::map<int, int> kTwins{{57635, 33022}, {57634, 107},   {57637, 33023}, {33031, 32885},
                                {33030, 32976}, {33029, 32979}, {33032, 32889}, {33033, 32890}};

std::vector<IconText> AllIcons() {
  std::vector<IconText> all;
  for (const auto &table : {kWindowIcons, kDrawingIcons, kMachiningIcons})
    all.insert(all.end(), table.begin(), table.end());
  return all;
}

std::string_view StrokesOf(IconMark mark) {
  switch (mark) {
    case IconMark::None: return "";
    case IconMark::Pending: return "@pending";
    case IconMark::Outdated: return "@outdated";
    case IconMark::Done: return "@done";
    case IconMark::Clashed: return "@clashed";
  }
  return "";
}

QIcon MakeIcon(int id, IconMark mark) {
  static const std::vector<IconText> all = AllIcons();
  // A twin takes its partner's strokes: 57635 is looked up as 33022.
  const auto found = std::ranges::find(all, kTwins.contains(id) ? kTwins.at(id) : id, &IconText::id);
  if (found == all.end()) return {};
  return IconOf([strokes = found->strokes, mark](QPainter &painter) {
    DrawStrokes(strokes, painter);
    // The mark is drawn last, so it lies over the icon.
    if (mark != IconMark::None) DrawStrokes(StrokesOf(mark), painter);
  });
}

}  // namespace

QIcon FamilyIcon(int id, IconMark mark) {
  static std::map<std::pair<int, IconMark>, QIcon> kept;
  const auto [place, isNew] = kept.try_emplace({id, mark});
  // An id without strokes is kept too, as an empty icon, so the tables are searched once for each
  // pair.
  if (isNew) place->second = MakeIcon(id, mark);
  return place->second;
}

std::vector<int> FamilyIconIds() {
  std::vector<int> ids;
  for (const IconText &icon : AllIcons()) ids.push_back(icon.id);
  return ids;
}
