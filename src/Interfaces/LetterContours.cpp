#include "Interfaces/LetterContours.h"

#include <boost/polygon/polygon.hpp>
#include <map>

#include "cfiles/base/geometry/PolygonGrid.h"
#include "cfiles/curves/BoxIndex.h"

namespace {

using Point = boost::polygon::point_data<int>;
using Area = boost::polygon::polygon_set_data<int>;

BoundingBox BoxOf(const std::vector<Contour> &contours) {
  BoundingBox box;
  for (const Contour &contour : contours) {
    for (const Vec3 &point : contour) bbox_AddPoint(box, point);
  }
  return box;
}

struct Side {
  Point from, to;
  std::size_t contour = 0;
  bool isFirst = false, isLast = false;

  BoundingBox Box() const {
    BoundingBox box;
    for (const Point &end : {from, to}) bbox_AddPoint(box, {double(end.x()), double(end.y())});
    return box;
  }

  // On which side of the line through this one a point lies: -1, 0 or 1.
  int SideOf(const Point &point) const {
    const std::int64_t x = to.x() - from.x(), y = to.y() - from.y();
    const std::int64_t turn = x * (point.y() - from.y()) - y * (point.x() - from.x());
    return (turn > 0) - (turn < 0);
  }

  // Whether they cross or touch, where their boxes do.
  bool Meets(const Side &other) const {
    return SideOf(other.from) * SideOf(other.to) <= 0 && other.SideOf(from) * other.SideOf(to) <= 0;
  }
};

// Outlines that touch in a point count as apart from each other, and a profile of the one would cut through the other.
// These go on into each other there, along a bridge that is too narrow to be seen. Covered is what lies on their right.
class Bridges {
 public:
  Bridges(const std::vector<Contour> &outlines, double longest) : width(longest) {
    for (const Contour &outline : outlines) {
      const std::size_t first = corners.size(), count = outline.size() - 1;
      for (std::size_t i = 0; i < count; ++i)
        corners.push_back({outline[i], first + (i + count - 1) % count, first + (i + 1) % count});
    }
    std::map<std::pair<double, double>, std::vector<std::size_t>> places;
    for (std::size_t i = 0; i < corners.size(); ++i) places[{corners[i].place.x, corners[i].place.y}].push_back(i);
    bridged = corners;
    for (const auto &[place, touching] : places) {
      if (touching.size() == 1) continue;
      for (const std::size_t corner : touching) GoOn(corner, touching);
    }
  }

  std::vector<Contour> Outlines() const {
    std::vector<Contour> outlines;
    std::vector<bool> taken(bridged.size());
    for (std::size_t first = 0; first < bridged.size(); ++first) {
      if (taken[first]) continue;
      Contour &outline = outlines.emplace_back();
      for (std::size_t i = first; !taken[i]; i = bridged[i].after) {
        taken[i] = true;
        outline.push_back(bridged[i].place);
      }
      outline.push_back(outline.front());
    }
    return outlines;
  }

 private:
  struct Corner {
    Vec3 place;
    std::size_t before = 0, after = 0;
  };

  // Lets the outline go on from this corner along the side that bounds the same uncovered gap, which may belong to
  // another outline. The corner moves a little into the gap.
  void GoOn(std::size_t corner, const std::vector<std::size_t> &touching) {
    const Vec3 place = corners[corner].place, back = corners[corners[corner].before].place - place;
    double least = 2 * kTwoPi;
    for (const std::size_t other : touching) {
      const Vec3 ahead = corners[corners[other].after].place - place;
      const double from = std::atan2(back.y, back.x), turn = from - std::atan2(ahead.y, ahead.x);
      const double open = turn > 0 ? turn : turn + kTwoPi, middle = from - open / 2;
      if (open >= least) continue;
      least = open;
      const double reach = std::min({width, LengthXY(back) / 4, LengthXY(ahead) / 4});
      bridged[corner].place = place + Vec3{std::cos(middle), std::sin(middle)} * reach;
      bridged[corner].after = corners[other].after;
    }
  }

  const double width;
  std::vector<Corner> corners, bridged;
};

// All is judged on the grid of the union, so that what touches none here touches none there either.
class Union {
 public:
  explicit Union(const std::vector<Contour> &given) : contours(given), grid(BoxOf(given)) {
    for (const Contour &contour : contours) outlines.push_back(OnGrid(contour));
    const std::vector<bool> crosses = FindCrossing();
    isSound = std::ranges::find(crosses, true) == crosses.end() && !HasHoleInNothing();
    for (std::size_t i = 0; !isSound && i < contours.size(); ++i) {
      if (crosses[i]) continue;
      for (const Point &point : outlines[i]) untouched[point] = &contours[i];
    }
  }

  // Whether the contours can stay as they are.
  bool IsSound() const { return isSound; }

  std::vector<Contour> Outlines() const {
    std::vector<boost::polygon::polygon_with_holes_data<int>> parts;
    Covered().get(parts);
    std::vector<Contour> united;
    for (const auto &part : parts) {
      united.push_back(OutlineOf(part, boost::polygon::CLOCKWISE));
      for (auto hole = part.begin_holes(); hole != part.end_holes(); ++hole)
        united.push_back(OutlineOf(*hole, boost::polygon::COUNTERCLOCKWISE));
    }
    return Bridges(united, grid.LengthOf(32)).Outlines();
  }

 private:
  std::vector<Point> OnGrid(const Contour &contour) const {
    std::vector<Point> points;
    for (const Vec3 &place : contour) {
      const Point point = grid.PointAt<Point>(place);
      if (points.empty() || points.back() != point) points.push_back(point);
    }
    return points;
  }

  std::vector<Side> Sides() const {
    std::vector<Side> sides;
    for (std::size_t i = 0; i < outlines.size(); ++i) {
      const std::vector<Point> &points = outlines[i];
      for (std::size_t end = 1; end < points.size(); ++end)
        sides.push_back({points[end - 1], points[end], i, end == 1, end + 1 == points.size()});
    }
    return sides;
  }

  std::vector<bool> FindCrossing() const {
    const std::vector<Side> sides = Sides();
    std::vector<BoundingBox> boxes;
    for (const Side &side : sides) boxes.push_back(side.Box());
    const BoxIndex index(boxes);
    std::vector<bool> crosses(contours.size());
    for (int i = 0; i < std::ssize(sides); ++i) {
      const Side &side = sides[i];
      index.ForEachOverlap(boxes[i], [&](int j) {
        const Side &other = sides[j];
        const bool areNeighbours = side.contour == other.contour && (j == i + 1 || (side.isFirst && other.isLast));
        if (j > i && !areNeighbours && side.Meets(other)) crosses[side.contour] = crosses[other.contour] = true;
      });
    }
    return crosses;
  }

  // A few fonts have marks that run the other way than their letters.
  bool HasHoleInNothing() const {
    const auto isHole = [&](std::size_t i) { return WindingOf(outlines[i]) == boost::polygon::COUNTERCLOCKWISE; };
    std::vector<BoundingBox> holes, letters;
    for (std::size_t i = 0; i < contours.size(); ++i) (isHole(i) ? holes : letters).push_back(BoxOf({contours[i]}));
    return std::ranges::any_of(holes, [&](const BoundingBox &hole) {
      return std::ranges::none_of(letters, [&](const BoundingBox &letter) { return bbox_Contains2D(hole, letter); });
    });
  }

  static boost::polygon::direction_1d WindingOf(const std::vector<Point> &points) {
    return boost::polygon::winding(boost::polygon::polygon_data<int>(points.begin(), points.end()));
  }

  // The library covers what is wound round more often one way than the other.
  Area Covered() const {
    Area covered;
    for (const bool otherWay : {false, true}) {
      Area oneWay;
      for (const std::vector<Point> &outline : outlines)
        oneWay.insert_vertex_sequence(outline.begin(), outline.end(), boost::polygon::COUNTERCLOCKWISE, otherWay);
      oneWay.clean();
      covered.insert(oneWay);
    }
    return covered;
  }

  template <class Loop>
  Contour OutlineOf(const Loop &loop, boost::polygon::direction_1d wanted) const {
    Contour outline = ContourAlong(loop);
    if (WindingOf(OnGrid(outline)) != wanted) std::ranges::reverse(outline);
    return outline;
  }

  template <class Loop>
  Contour ContourAlong(const Loop &loop) const {
    if (const auto known = untouched.find(*loop.begin()); known != untouched.end()) return *known->second;
    Contour outline;
    for (const Point &point : loop) outline.push_back(grid.PlaceOf(point));
    if (outline.front() != outline.back()) outline.push_back(outline.front());
    return outline;
  }

  const std::vector<Contour> &contours;
  const PolygonGrid grid;
  std::vector<std::vector<Point>> outlines;
  bool isSound = false;
  std::map<Point, const Contour *> untouched;  // by their points, the contours that cross none
};

// A box and all that overlap it, directly or by way of others. None of those that are taken already.
std::vector<int> TakeGroup(int first, const std::vector<BoundingBox> &boxes, const BoxIndex &index,
                           std::vector<bool> &taken) {
  std::vector<int> group;
  const auto take = [&](int box) {
    if (!taken[box]) group.push_back(box);
    taken[box] = true;
  };
  take(first);
  for (std::size_t i = 0; i < group.size(); ++i) index.ForEachOverlap(boxes[group[i]], take);
  return group;
}

}  // namespace

std::vector<Contour> letter_Unite(std::vector<Contour> contours) {
  const Union all(contours);
  return all.IsSound() ? contours : all.Outlines();
}

std::vector<Contour> letter_UniteAll(std::vector<std::vector<Contour>> letters) {
  std::vector<BoundingBox> boxes;
  for (const std::vector<Contour> &letter : letters) boxes.push_back(BoxOf(letter));
  const BoxIndex index(boxes);
  std::vector<bool> taken(letters.size());
  std::vector<Contour> all;
  for (int first = 0; first < std::ssize(letters); ++first) {
    std::vector<int> group = TakeGroup(first, boxes, index, taken);
    std::ranges::sort(group);
    std::vector<Contour> contours;
    for (const int letter : group) std::ranges::move(letters[letter], std::back_inserter(contours));
    if (group.size() > 1) contours = letter_Unite(std::move(contours));
    std::ranges::move(contours, std::back_inserter(all));
  }
  return all;
}
