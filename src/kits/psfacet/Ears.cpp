#include <algorithm>
#include <cmath>
#include <queue>

#include "kits/psfacet/FaceTriangles.h"

namespace {

constexpr int kAllDemands = 2;

// Twice the area, positive if counterclockwise.
double AreaOf(const gp_XY &a, const gp_XY &b, const gp_XY &c) { return (b - a).Crossed(c - a); }

// Finds the corners in a region without looking at all.
class Grid {
 public:
  explicit Grid(const std::vector<Corner> &all) : corners(all) {
    low = high = corners[0].place;
    for (const Corner &corner : corners) {
      low = {std::min(low.X(), corner.place.X()), std::min(low.Y(), corner.place.Y())};
      high = {std::max(high.X(), corner.place.X()), std::max(high.Y(), corner.place.Y())};
    }
    side = std::max(1, static_cast<int>(std::sqrt(corners.size() / 2.0)));
    cells.resize(side * side);
  }

  void Add(int corner) {
    cells[Index(corners[corner].place.Y(), 1) * side + Index(corners[corner].place.X(), 0)].push_back(corner);
  }

  // Whether a corner in the cells between the two places is meant. Forgets the corners that aren't wanted any more.
  template <class IsWanted, class IsMeant>
  bool AnyIn(const gp_XY &from, const gp_XY &to, IsWanted &&isWanted, IsMeant &&isMeant) {
    for (int row = Index(from.Y(), 1); row <= Index(to.Y(), 1); ++row) {
      for (int column = Index(from.X(), 0); column <= Index(to.X(), 0); ++column) {
        std::vector<int> &cell = cells[row * side + column];
        std::erase_if(cell, [&](int corner) { return !isWanted(corner); });
        if (std::any_of(cell.begin(), cell.end(), isMeant)) return true;
      }
    }
    return false;
  }

 private:
  int Index(double value, int axis) const {
    const double from = axis ? low.Y() : low.X(), to = axis ? high.Y() : high.X();
    return to > from ? std::clamp(static_cast<int>((value - from) / (to - from) * side), 0, side - 1) : 0;
  }

  const std::vector<Corner> &corners;
  gp_XY low, high;
  int side;
  std::vector<std::vector<int>> cells;
};

// Cuts off corner after corner.
class EarCutter {
 public:
  explicit EarCutter(const Outline &of) : outline(of), corners(of.corners), grid(of.corners) {
    const int count = static_cast<int>(corners.size());
    owners.assign(count, -1);
    for (int i = 0; i < count; ++i) {
      nodes.push_back({(i + count - 1) % count, (i + 1) % count, -1 - i});
    }
    for (int i = 0; i < count; ++i) {
      if (TurnAt(i) <= 0) grid.Add(i);
    }
  }

  std::vector<FaceTriangle> Cut() {
    int left = static_cast<int>(corners.size());
    // Where the rim crosses itself by a hair no corner may pass the test; then the demands fall.
    for (int demands = kAllDemands; left > 3;) {
      const int before = left;
      for (int i = 0; i < std::ssize(nodes); ++i) MakeOffer(i);
      while (!offers.empty() && left > 3) {
        const Offer offer = offers.top();
        offers.pop();
        if (nodes[offer.corner].isCut || nodes[offer.corner].version != offer.version) continue;
        if (!IsEar(offer.corner, demands)) continue;
        const int previous = nodes[offer.corner].previous;
        OfferAgain(CutOff(offer.corner));
        OfferAgain(previous);
        --left;
        if (demands < kAllDemands) break;
      }
      demands = left < before ? kAllDemands : demands - 1;
    }
    const auto last = std::ranges::find(nodes, false, &Node::isCut);
    CutOff(static_cast<int>(last - nodes.begin()));
    for (std::size_t i = 0; i < owners.size(); ++i) {
      if (outline.twins[i] >= 0) Link(owners[i], owners[outline.twins[i]]);
    }
    return std::move(triangles);
  }

 private:
  struct Node {
    int previous, next;
    int outside;  // of the side that starts here: the triangle's side there, or -1 - i for side i of the outline
    bool isCut = false;
    int version = 0;
  };

  // Short cuts come first, since they leave well-shaped triangles.
  struct Offer {
    double length;
    int corner, version;
    bool operator<(const Offer &other) const { return length > other.length; }
  };

  void MakeOffer(int i) {
    const Node &node = nodes[i];
    if (node.isCut) return;
    const gp_XY cut = corners[node.next].place - corners[node.previous].place;
    offers.push({cut.SquareModulus(), i, node.version});
  }

  void OfferAgain(int i) {
    ++nodes[i].version;
    MakeOffer(i);
  }

  double TurnAt(int i) const {
    return AreaOf(corners[nodes[i].previous].place, corners[i].place, corners[nodes[i].next].place);
  }

  bool IsEar(int i, int demands) {
    if (demands <= 0) return true;
    if (TurnAt(i) <= 0) return false;
    return demands == 1 || IsEmpty(corners[nodes[i].previous].place, corners[i].place, corners[nodes[i].next].place);
  }

  // Whether no other corner lies in the ear. Only a corner that points inwards can be the first to do so.
  bool IsEmpty(const gp_XY &a, const gp_XY &b, const gp_XY &c) {
    const auto [left, right] = std::minmax({a.X(), b.X(), c.X()});
    const auto [low, high] = std::minmax({a.Y(), b.Y(), c.Y()});
    const auto isWanted = [&](int other) { return !nodes[other].isCut && TurnAt(other) <= 0; };
    return !grid.AnyIn({left, low}, {right, high}, isWanted, [&](int other) {
      const gp_XY &place = corners[other].place;
      if (place.IsEqual(a, 0) || place.IsEqual(b, 0) || place.IsEqual(c, 0)) return false;
      return AreaOf(a, b, place) >= 0 && AreaOf(b, c, place) >= 0 && AreaOf(c, a, place) >= 0;
    });
  }

  // Gives the next corner.
  int CutOff(int i) {
    const int before = nodes[i].previous, after = nodes[i].next, triangle = static_cast<int>(triangles.size());
    triangles.push_back({{corners[before], corners[i], corners[after]}, {-1, -1, -1}});
    Attach(3 * triangle, nodes[before].outside);
    Attach(3 * triangle + 1, nodes[i].outside);
    if (nodes[after].next == before) {
      Attach(3 * triangle + 2, nodes[after].outside);
    } else {
      nodes[before].outside = 3 * triangle + 2;
    }
    nodes[before].next = after;
    nodes[after].previous = before;
    nodes[i].isCut = true;
    return after;
  }

  void Attach(int side, int outside) {
    if (outside >= 0) {
      Link(side, outside);
    } else {
      owners[-1 - outside] = side;
    }
  }

  void Link(int side, int other) {
    triangles[side / 3].neighbours[side % 3] = other;
    triangles[other / 3].neighbours[other % 3] = side;
  }

  const Outline &outline;
  const std::vector<Corner> &corners;
  Grid grid;
  std::vector<Node> nodes;
  std::priority_queue<Offer> offers;
  std::vector<int> owners;  // the triangles' sides along the outline
  std::vector<FaceTriangle> triangles;
};

}  // namespace

std::vector<FaceTriangle> CutIntoTriangles(const Outline &outline) { return EarCutter(outline).Cut(); }
