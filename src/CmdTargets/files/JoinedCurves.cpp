#include "CmdTargets/files/JoinedCurves.h"

#include <functional>
#include <map>
#include <queue>
#include <set>
#include <tuple>
#include <unordered_map>

#include "CmdTargets/files/DrawnDirections.h"
#include "CmdTargets/files/NearEnds.h"
#include "cfiles/base/host/appsup.h"
#include "cfiles/curves/BoxIndex.h"
#include "cfiles/curves/cv.h"
#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/chains/TraceChains.h"
#include "cfiles/trace/near/pointhash.h"

namespace {

// Writes the number of its piece into each point, which keeps it while the pieces are joined.
void NumberPieces(TraceList &curves) {
  std::uint64_t number = 0;
  for (TraceListNode &node : curves) {
    for (TracePoint &point : *node.trace) point.spare = number;
    ++number;
  }
}

std::string_view LayerOf(std::size_t number, const ImportAttributes &attributes) {
  return number < attributes.size() ? attributes[number].layerName : std::string_view();
}

// Returns for each curve the attributes of the piece with which it begins, and clears the numbers in its points. A
// piece beyond the attributes gets those of an object without a record.
ImportAttributes TakeAttributesOfFirstPieces(TraceList &curves, const ImportAttributes &attributes) {
  ImportAttributes found;
  for (TraceListNode &node : curves) {
    const std::uint64_t number = node.trace->front().spare;
    found.push_back(number < attributes.size() ? attributes[number] : RhinoObjectInfo{.colorByLayer = true});
    for (TracePoint &point : *node.trace) point.spare = 0;
  }
  return found;
}

// Puts the two ends at each seam between joined pieces into one place. The pieces have met within the tolerance, and
// there is no line between them.
void CloseSeams(TraceList &curves) {
  for (TraceListNode &node : curves) {
    if (trace_GetLength(*node.trace) <= kPointTolerance) continue;
    Vec3 last = trace_FirstPosition(*node.trace);
    for (TracePoint &point : *node.trace) {
      const Vec3 own = point.position;
      if (Distance(last, own) <= kPointTolerance) point.position = last;
      last = own;
    }
    trace_RemoveDegenerateElements(node.trace);
  }
}

// A line or arc, known by its ends and its middle whichever way round it runs. A line that others end on counts as
// several.
struct Side {
  int ends[2] = {};  // the numbers of the places, the lower one first
  Vec3 middle;
  std::string_view layer;

  std::uint64_t Key() const { return std::uint64_t(ends[0]) << 32 | std::uint64_t(ends[1]); }
};

// An open curve of the file.
struct Piece {
  TraceListNode *node = nullptr;
  std::string_view layer;
  int ends[2] = {};
  std::vector<Side> sides;
  bool doubled = false;    // lies on others of its layer
  bool isOnOther = false;  // a side of it lies on one of another layer
  bool repeats = false;    // lies on others of its layer, but outlines share them

  int EndAcross(int end) const { return ends[end == ends[0]]; }
};
using Pieces = std::vector<Piece>;

// Where lines and arcs end.
class Places {
 public:
  int NumberOf(const Vec3 &point) { return places.FindOrAdd(point); }
  const Vec3 &At(int number) const { return places[number]; }

  void BuildIndex() {
    std::vector<BoundingBox> boxes;
    for (int i = 0; i < places.size(); ++i) boxes.push_back({places[i], places[i]});
    index = BoxIndex(boxes);
  }

  // The numbers of the places on a straight way, in their order, with those of both its ends.
  std::vector<int> Along(const Vec3 &from, const Vec3 &to) {
    std::vector<std::pair<double, int>> passed{{-1, NumberOf(from)}, {2, NumberOf(to)}};
    BoundingBox box{from, from};
    bbox_AddPoint(box, to);
    bbox_ExpandBy(box, kPointTolerance);
    index.ForEachOverlap(box, [&](int i) {
      const Foot foot = cv_ClosestPointOnSegment(At(i), from, to);
      const bool isInside = i != passed[0].second && i != passed[1].second && foot.distance <= kPointTolerance;
      if (isInside) passed.emplace_back(foot.t, i);
    });
    std::ranges::sort(passed);
    std::vector<int> numbers;
    for (const auto &[share, number] : passed) numbers.push_back(number);
    return numbers;
  }

 private:
  PointHash places{kPointTolerance, PointMatch::Distance};
  BoxIndex index;
};

void AddSides(const TraceElement &element, std::string_view layer, Places &places, std::vector<Side> &sides) {
  const auto add = [&](int from, int to, const Vec3 &middle) {
    sides.push_back({{std::min(from, to), std::max(from, to)}, middle, layer});
  };
  if (element.IsCurved()) {
    return add(places.NumberOf(element.Start()), places.NumberOf(element.End()), trace_ElementMidpoint(element));
  }
  const std::vector<int> passed = places.Along(element.Start(), element.End());
  for (std::size_t i = 1; i < passed.size(); ++i) {
    add(passed[i - 1], passed[i], Midpoint(places.At(passed[i - 1]), places.At(passed[i])));
  }
}

Pieces OpenPiecesOf(TraceList &curves, const ImportAttributes &attributes) {
  Pieces pieces;
  Places places;
  std::size_t number = 0;
  for (TraceListNode &node : curves) {
    const std::string_view layer = LayerOf(number++, attributes);
    const int start = places.NumberOf(trace_FirstPosition(*node.trace)),
              end = places.NumberOf(trace_LastPosition(*node.trace));
    if (start == end) continue;
    pieces.push_back({&node, layer, {start, end}});
    for (const TraceElement &element : trace_Elements(*node.trace)) places.NumberOf(element.End());
  }
  places.BuildIndex();
  for (Piece &piece : pieces) {
    for (const TraceElement &element : trace_Elements(*piece.node->trace)) {
      AddSides(element, piece.layer, places, piece.sides);
    }
  }
  return pieces;
}

// A line or arc of the drawing on which one or several sides of a layer lie.
struct Stroke {
  const Side *side = nullptr;
  int drawn = 0, kept = 0;  // how often
  int wanted = 1;

  bool IsUnder(const Side &other) const { return Distance(side->middle, other.middle) <= kPointTolerance; }
};

class Strokes {
 public:
  explicit Strokes(const Pieces &pieces) {
    for (const Piece &piece : pieces) {
      for (const Side &side : piece.sides) ++Under(side).drawn;
    }
    for (auto &[key, stroke] : strokes) {
      for (const int end : stroke.side->ends) atPlace[{stroke.side->layer, end}].push_back(&stroke);
    }
    std::set<const Stroke *> seen;
    for (auto &[key, stroke] : strokes) {
      if (seen.insert(&stroke).second) KeepShared(NetworkOf(stroke, seen));
    }
  }

  Stroke &Under(const Side &side) {
    const auto [first, last] = strokes.equal_range(side.Key());
    for (auto &[key, stroke] : std::ranges::subrange(first, last)) {
      if (stroke.side->layer == side.layer && stroke.IsUnder(side)) return stroke;
    }
    return strokes.emplace(side.Key(), Stroke{&side})->second;
  }

  bool HasOnOtherLayer(const Side &side) const {
    const auto [first, last] = strokes.equal_range(side.Key());
    return std::any_of(first, last, [&](const auto &entry) {
      const Stroke &stroke = entry.second;
      return stroke.kept > 0 && stroke.side->layer != side.layer && stroke.IsUnder(side);
    });
  }

 private:
  // All that hang together on a layer, and the places where they meet.
  struct Network {
    std::vector<Stroke *> strokes;
    std::set<int> places;
  };

  Network NetworkOf(Stroke &first, std::set<const Stroke *> &seen) const {
    Network network{{&first}, {}};
    for (std::size_t i = 0; i < network.strokes.size(); ++i) {
      for (const int end : network.strokes[i]->side->ends) {
        if (!network.places.insert(end).second) continue;
        for (Stroke *next : atPlace.at({first.side->layer, end})) {
          if (seen.insert(next).second) network.strokes.push_back(next);
        }
      }
    }
    return network;
  }

  // Outlines side by side need the line between them twice. So where strokes branch and no end is left over, only as
  // many copies are too many as there are of all.
  void KeepShared(const Network &network) const {
    bool branches = false, isWhole = true;
    for (const int place : network.places) {
      const std::vector<Stroke *> &meeting = atPlace.at({network.strokes[0]->side->layer, place});
      int ends = 0;
      for (const Stroke *stroke : meeting) ends += stroke->drawn;
      branches = branches || meeting.size() > 2;
      isWhole = isWhole && ends % 2 == 0;
    }
    if (!branches || !isWhole) return;
    const int fewest = (*std::ranges::min_element(network.strokes, {}, &Stroke::drawn))->drawn;
    for (Stroke *stroke : network.strokes) stroke->wanted = stroke->drawn / fewest;
  }

  std::unordered_multimap<std::uint64_t, Stroke> strokes;
  std::map<std::pair<std::string_view, int>, std::vector<Stroke *>> atPlace;
};

// Marks the pieces that lie on others. Pieces with more sides stay, and of equal ones the first.
void MarkDoubles(Pieces &pieces) {
  std::vector<Piece *> ordered;
  for (Piece &piece : pieces) ordered.push_back(&piece);
  std::ranges::stable_sort(ordered, std::greater(), [](const Piece *piece) { return piece->sides.size(); });
  Strokes strokes(pieces);
  const auto isThere = [&](const Side &side) {
    const Stroke &stroke = strokes.Under(side);
    return stroke.kept >= stroke.wanted;
  };
  const auto isOnKept = [&](const Side &side) { return strokes.Under(side).kept > 0; };
  const auto isOnOther = [&](const Side &side) { return strokes.HasOnOtherLayer(side); };
  for (Piece *piece : ordered) {
    piece->isOnOther = std::ranges::any_of(piece->sides, isOnOther);
    piece->doubled = !piece->sides.empty() && std::ranges::all_of(piece->sides, isThere);
    if (piece->doubled) continue;
    piece->repeats = !piece->sides.empty() && std::ranges::all_of(piece->sides, isOnKept);
    for (const Side &side : piece->sides) ++strokes.Under(side).kept;
  }
}

// Marks all pieces of an outline if one of them lies on another layer's piece: a copy of an outline on another layer is
// a copy as a whole, also where it differs.
void SpreadAlongLayers(Pieces &pieces) {
  std::map<std::pair<std::string_view, int>, std::vector<Piece *>> atPlace;
  std::vector<Piece *> copies;
  for (Piece &piece : pieces) {
    if (piece.doubled) continue;
    for (const int end : piece.ends) atPlace[{piece.layer, end}].push_back(&piece);
    if (piece.isOnOther) copies.push_back(&piece);
  }
  while (!copies.empty()) {
    const Piece &copy = *copies.back();
    copies.pop_back();
    for (const int end : copy.ends) {
      for (Piece *next : atPlace[{copy.layer, end}]) {
        if (!std::exchange(next->isOnOther, true)) copies.push_back(next);
      }
    }
  }
}

// Finds the outlines that share a whole line. They branch at its ends, where the joining could take both copies of the
// line for a loop there and back. So each such outline is the shortest way from one end of a copy to the other, and the
// outline of the second copy keeps off that of the first.
class SharedLines {
 public:
  explicit SharedLines(Pieces &all) : pieces(all) {
    if (std::ranges::none_of(pieces, &Piece::repeats)) return;
    for (Piece &piece : pieces) {
      if (piece.doubled) continue;
      for (const int end : piece.ends) atPlace[{piece.layer, end}].push_back(&piece);
    }
  }

  std::vector<std::vector<Piece *>> FindOutlines() {
    std::vector<std::vector<Piece *>> outlines;
    for (Piece &piece : pieces) {
      if (!piece.repeats || taken.contains(&piece) || !HasCopy(piece)) continue;
      std::vector<Piece *> outline = ShortestOutline(piece);
      if (outline.empty()) continue;
      for (const Piece *side : outline) taken.emplace(side, std::ssize(outlines));
      std::ranges::sort(outline);
      outlines.push_back(std::move(outline));
    }
    return outlines;
  }

 private:
  // The way so far along the first copy's outline, all of it, where it leads, and by which piece.
  using Step = std::tuple<double, double, int, Piece *>;

  static bool AreCopies(const Piece &a, const Piece &b) {
    const auto isUnder = [&](const Side &side) {
      return side.Key() == a.sides[0].Key() && Distance(side.middle, a.sides[0].middle) <= kPointTolerance;
    };
    return std::ranges::is_permutation(a.ends, b.ends) && a.sides.size() == b.sides.size() &&
           (isUnder(b.sides.front()) || isUnder(b.sides.back()));
  }

  bool HasCopy(const Piece &piece) const {
    return std::ranges::any_of(atPlace.at({piece.layer, piece.ends[0]}),
                               [&](const Piece *other) { return other != &piece && AreCopies(piece, *other); });
  }

  std::set<std::ptrdiff_t> OutlinesOfCopies(const Piece &piece) const {
    std::set<std::ptrdiff_t> numbers;
    for (const Piece *other : atPlace.at({piece.layer, piece.ends[0]})) {
      const auto found = taken.find(other);
      if (found != taken.end() && AreCopies(piece, *other)) numbers.insert(found->second);
    }
    return numbers;
  }

  std::vector<Piece *> ShortestOutline(Piece &shared) {
    const std::set<std::ptrdiff_t> known = OutlinesOfCopies(shared);
    const auto isOnKnown = [&](const Piece &piece) {
      return !known.empty() && std::ranges::any_of(OutlinesOfCopies(piece), [&](auto i) { return known.contains(i); });
    };
    std::map<int, Piece *> reached;
    std::priority_queue<Step, std::vector<Step>, std::greater<>> steps;
    steps.push({0, 0, shared.ends[1], &shared});
    for (; !steps.empty() && !reached.contains(shared.ends[0]) && stepsLeft > 0; --stepsLeft) {
      const auto [again, length, place, piece] = steps.top();
      steps.pop();
      if (!reached.try_emplace(place, piece).second) continue;
      for (Piece *next : atPlace.at({shared.layer, place})) {
        if (taken.contains(next) || AreCopies(shared, *next)) continue;
        const double further = trace_GetLength(*next->node->trace) + kPointTolerance;  // a whole line before two halves
        steps.push({again + isOnKnown(*next) * further, length + further, next->EndAcross(place), next});
      }
    }
    if (!reached.contains(shared.ends[0])) return {};
    std::vector<Piece *> outline{&shared};
    for (int place = shared.ends[0]; place != shared.ends[1]; place = outline.back()->EndAcross(place)) {
      outline.push_back(reached.at(place));
    }
    return outline;
  }

  Pieces &pieces;
  std::map<std::pair<std::string_view, int>, std::vector<Piece *>> atPlace;
  std::map<const Piece *, std::ptrdiff_t> taken;  // by which outline
  // A long way there and back is in no outline, and each of its lines would look at all that it leads to.
  std::ptrdiff_t stepsLeft = 100 * std::ssize(pieces);
};

// Drops the doubled pieces, and puts their number into `leftOut`. Returns the others in lists, each of which must be
// joined on its own: the first holds pieces of all layers, each other one an outline that shares a line, or the copies
// on one layer of what another layer has.
std::vector<TraceList> WithoutDoubles(TraceList curves, const ImportAttributes &attributes, int &leftOut) {
  Pieces pieces = OpenPiecesOf(curves, attributes);
  MarkDoubles(pieces);
  leftOut = std::ranges::count_if(pieces, &Piece::doubled);
  std::map<std::string_view, TraceList> copies;
  if (std::ranges::any_of(pieces, &Piece::isOnOther)) SpreadAlongLayers(pieces);
  std::vector<TraceList> outlines;
  for (const std::vector<Piece *> &outline : SharedLines(pieces).FindOutlines()) {
    TraceList &list = outlines.emplace_back();
    for (Piece *piece : outline) bslist_Append(bslist_Remove(std::exchange(piece->node, nullptr), curves), list);
  }
  for (const Piece &piece : pieces) {
    if (!piece.node || (!piece.doubled && !piece.isOnOther)) continue;
    Owned<TraceListNode> node = bslist_Remove(piece.node, curves);
    if (!piece.doubled) bslist_Append(std::move(node), copies[piece.layer]);
  }
  std::vector<TraceList> lists;
  lists.push_back(std::move(curves));
  std::ranges::move(outlines, std::back_inserter(lists));
  for (auto &[layer, list] : copies) lists.push_back(std::move(list));
  return lists;
}

}  // namespace

JoinedCurves part_AddJoinedCurves(ImportedPart &imported, PartModel &part) {
  const ImportAttributes &attributes = imported.curveAttributes;
  if (!attributes.empty()) NumberPieces(imported.curves);
  JoinedCurves result;
  std::vector<TraceList> lists = WithoutDoubles(std::move(imported.curves), attributes, result.doublesLeftOut);
  std::vector<LooseCurve> loose;
  TraceList joined;
  for (TraceList &list : lists) {
    tracegraph_ResolveCrossings(kPointTolerance, list);
    CloseSeams(list);
    for (TraceListNode &node : list) {
      loose.push_back({&node, LayerOf(node.trace->front().spare, attributes), &list != &lists.front()});
    }
    bslist_AppendList(std::move(list), joined);
  }
  if (!imported.keepDirections) part_CloseGaps(part.GetUnitMode(), std::move(loose), joined);
  const ImportAttributes kept = attributes.empty() ? attributes : TakeAttributesOfFirstPieces(joined, attributes);
  if (!imported.keepDirections) part_DirectDrawnCurves(kept, joined);
  result.added = part.database.AddTraces(std::move(joined), kept);
  return result;
}

void part_TellDoublesLeftOut(int count) {
  if (count == 0) return;
  appsup_ShowMessage({0, "Lines and arcs that were drawn twice were left out: %1", {std::to_string(count)}},
                     MessageIcon::Information);
}
