#include "CmdTargets/files/JoinedCurves.h"

#include <functional>
#include <map>
#include <unordered_map>

#include "cfiles/base/host/appsup.h"
#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/chains/TraceChains.h"
#include "cfiles/trace/near/pointhash.h"

namespace {

// Each point carries the number of its piece through the joining.
void NumberPieces(TraceList &curves) {
  std::uint64_t number = 0;
  for (TraceListNode &node : curves) {
    for (TracePoint &point : *node.trace) point.spare = number;
    ++number;
  }
}

// A piece beyond the attributes gets those of an object without a record.
ImportAttributes TakeAttributesOfFirstPieces(TraceList &curves, const ImportAttributes &attributes) {
  ImportAttributes found;
  for (TraceListNode &node : curves) {
    const std::uint64_t number = node.trace->front().spare;
    found.push_back(number < attributes.size() ? attributes[number] : RhinoObjectInfo{.colorByLayer = true});
    for (TracePoint &point : *node.trace) point.spare = 0;
  }
  return found;
}

// Two pieces have met within the tolerance, and each has brought its own end. There is no line between them.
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

// A line or arc, known by its ends and its middle whichever way round it runs.
struct Side {
  int ends[2] = {};  // the numbers of the places, the lower one first
  Vec3 middle;
  std::string_view layer;

  std::uint64_t Key() const { return std::uint64_t(ends[0]) << 32 | std::uint64_t(ends[1]); }
};

// That is open.
struct Piece {
  TraceListNode *node = nullptr;
  std::string_view layer;
  int ends[2] = {};
  std::vector<Side> sides;
  bool doubled = false;    // lies on others of its layer
  bool isOnOther = false;  // a side of it lies on one of another layer
};
using Pieces = std::vector<Piece>;

Pieces OpenPiecesOf(TraceList &curves, const ImportAttributes &attributes) {
  Pieces pieces;
  PointHash places(kPointTolerance, PointMatch::Distance);
  std::size_t number = 0;
  for (TraceListNode &node : curves) {
    const std::string_view layer = number < attributes.size() ? attributes[number].layerName : std::string_view();
    ++number;
    const int start = places.FindOrAdd(trace_FirstPosition(*node.trace)),
              end = places.FindOrAdd(trace_LastPosition(*node.trace));
    if (start == end) continue;
    Piece &piece = pieces.emplace_back(Piece{&node, layer, {start, end}});
    for (const TraceElement &element : trace_Elements(*node.trace)) {
      const auto [low, high] = std::minmax({places.FindOrAdd(element.Start()), places.FindOrAdd(element.End())});
      piece.sides.push_back({{low, high}, trace_ElementMidpoint(element), layer});
    }
  }
  return pieces;
}

// Those with more sides stay, and of equal ones the first.
void MarkDoubles(Pieces &pieces) {
  std::vector<Piece *> ordered;
  for (Piece &piece : pieces) ordered.push_back(&piece);
  std::ranges::stable_sort(ordered, std::greater(), [](const Piece *piece) { return piece->sides.size(); });
  std::unordered_multimap<std::uint64_t, const Side *> drawn(pieces.size());
  for (Piece *piece : ordered) {
    std::size_t doubledSides = 0;
    for (const Side &side : piece->sides) {
      bool isOnOwn = false;
      const auto [first, last] = drawn.equal_range(side.Key());
      for (const auto &[key, other] : std::ranges::subrange(first, last)) {
        if (Distance(side.middle, other->middle) > kPointTolerance) continue;
        (side.layer == other->layer ? isOnOwn : piece->isOnOther) = true;
      }
      if (isOnOwn) ++doubledSides;
    }
    piece->doubled = doubledSides > 0 && doubledSides == piece->sides.size();
    if (piece->doubled) continue;
    for (const Side &side : piece->sides) drawn.emplace(side.Key(), &side);
  }
}

// A copy of an outline on another layer is one as a whole, also where it differs.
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

// Lists that are to be joined each for itself: the first holds all layers, and each other one what is a copy there.
std::vector<TraceList> WithoutDoubles(TraceList curves, const ImportAttributes &attributes, int &leftOut) {
  Pieces pieces = OpenPiecesOf(curves, attributes);
  MarkDoubles(pieces);
  leftOut = std::ranges::count_if(pieces, &Piece::doubled);
  std::map<std::string_view, TraceList> copies;
  if (std::ranges::any_of(pieces, &Piece::isOnOther)) SpreadAlongLayers(pieces);
  for (const Piece &piece : pieces) {
    if (!piece.doubled && !piece.isOnOther) continue;
    Owned<TraceListNode> node = bslist_Remove(piece.node, curves);
    if (!piece.doubled) bslist_Append(std::move(node), copies[piece.layer]);
  }
  std::vector<TraceList> lists;
  lists.push_back(std::move(curves));
  for (auto &[layer, list] : copies) lists.push_back(std::move(list));
  return lists;
}

}  // namespace

JoinedCurves part_AddJoinedCurves(TraceList curves, const ImportAttributes &attributes, PartModel &part) {
  if (!attributes.empty()) NumberPieces(curves);
  JoinedCurves result;
  TraceList joined;
  for (TraceList &list : WithoutDoubles(std::move(curves), attributes, result.doublesLeftOut)) {
    tracegraph_ResolveCrossings(kPointTolerance, list);
    bslist_AppendList(std::move(list), joined);
  }
  const ImportAttributes kept = attributes.empty() ? attributes : TakeAttributesOfFirstPieces(joined, attributes);
  CloseSeams(joined);
  result.added = part.database.AddTraces(std::move(joined), kept);
  return result;
}

void part_TellDoublesLeftOut(int count) {
  if (count == 0) return;
  appsup_ShowMessage({0, "Lines and arcs that were drawn twice were left out: %1", {std::to_string(count)}},
                     MessageIcon::Information);
}
