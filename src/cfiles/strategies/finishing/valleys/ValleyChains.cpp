/*
 * Joins loose valley points into polylines. Each point has two link slots, one for either way
 * along its valley; pairs that lie close together offer links, and the cheapest are taken first.
 * Neighbours on the same faces are linked first, then the open ends of the resulting chains,
 * directly or by way of a corner. The order matters: a filled slot is not given up, and the ends
 * are known only from the first links.
 */
#include "cfiles/strategies/finishing/valleys/ValleyChains.h"

#include <array>

#include "cfiles/base/host/appsup.h"
#include "cfiles/curves/BoxIndex.h"

namespace {

constexpr double kAlikeCosine = 0.819;                // 35 degrees
constexpr double kNeighbourReach = 2, kEndReach = 3;  // in steps
constexpr std::size_t kFewestPoints = 3;

// A point, looking one way or the other along its valley.
struct Outlook {
  int point = 0;
  bool backward = false;

  Outlook Turned() const { return {point, !backward}; }
};

// Between two outlooks that face each other.
struct Link {
  Outlook from, to;
  double cost = 0;
  std::optional<Vec3> corner;
};

double Sine(const Vec3 &a, const Vec3 &b) { return Length(Cross(a, b)); }

// Calls visit(i, j), with i < j, for all that may lie within a distance of each other, seen from above.
Status ForEachPair(std::span<const Vec3> places, double distance, const std::function<void(int, int)> &visit) {
  std::vector<BoundingBox> boxes;
  for (const Vec3 &place : places) boxes.push_back({place, place});
  const BoxIndex index(boxes);
  std::vector<int> near;
  for (int i = 0; i < std::ssize(places); ++i) {
    if (i % 256 == 0 && appsup_CheckAbort()) return Status::Aborted;
    bbox_ExpandBy(boxes[i], distance);
    index.FindOverlaps(boxes[i], near);
    for (const int j : near) {
      // With j > i a pair is reported once and no point meets itself. The distance is measured in
      // XY only, so callers for whom height counts test the full distance again.
      if (j > i && DistanceXY(places[i], places[j]) <= distance) visit(i, j);
    }
  }
  return Status::Ok;
}

std::vector<Vec3> TipsOf(std::span<const ValleyPoint> points) {
  std::vector<Vec3> tips;
  for (const ValleyPoint &point : points) tips.push_back(point.tip);
  return tips;
}

// A row and a column may find the same place.
Status RemoveDoubles(double distance, std::vector<ValleyPoint> &points) {
  std::vector<bool> isDouble(points.size());
  QX_TRY(ForEachPair(TipsOf(points), distance, [&](int i, int j) {
    // A point already dropped drops no other: of three in a row, each within the distance of the
    // next only, the first drops the second and the third stays.
    if (!isDouble[i] && Distance(points[i].tip, points[j].tip) <= distance) isDouble[j] = true;
  }));
  std::erase_if(points, [&](const ValleyPoint &point) { return isDouble[&point - points.data()]; });
  return Status::Ok;
}

class Chains {
 public:
  Chains(std::span<const ValleyPoint> found, double gridStep) : points(found), step(gridStep), links(found.size()) {}

  Status LinkNeighbours() {
    std::vector<Link> offers;
    QX_TRY(ForEachPair(TipsOf(points), kNeighbourReach * step, [&](int i, int j) { OfferNeighbours(i, j, offers); }));
    TakeCheapest(offers);
    return Status::Ok;
  }

  Status LinkEnds() {
    std::vector<Outlook> ends;
    std::vector<Vec3> tips;
    for (const std::vector<Outlook> &chain : All()) {
      // A chain looks along itself, so its front is turned to look outwards. Both ends of one
      // chain are collected, and a link between them closes it.
      for (const Outlook &end : {chain.front().Turned(), chain.back()}) {
        if (LinkAhead(end)) continue;
        ends.push_back(end);
        tips.push_back(Seen(end).tip);
      }
    }
    std::vector<Link> offers;
    QX_TRY(ForEachPair(tips, kEndReach * step, [&](int i, int j) { OfferEnds(ends[i], ends[j], offers); }));
    TakeCheapest(offers);
    return Status::Ok;
  }

  std::vector<ValleyLine> Lines() const {
    std::vector<ValleyLine> lines;
    for (std::vector<Outlook> &chain : All()) {
      // ChainThrough stops at a filled slot only when it has come round to its start, so a link
      // ahead of the last point means a closed chain.
      if (LinkAhead(chain.back())) StartFarFromCorners(chain);
      ValleyLine &line = lines.emplace_back();
      for (const Outlook &outlook : chain) AppendUpToNext(outlook, line);
      if (LinkAhead(chain.back())) line.push_back(line.front());
    }
    return lines;
  }

 private:
  ValleyPoint Seen(Outlook outlook) const {
    return outlook.backward ? points[outlook.point].Reversed() : points[outlook.point];
  }
  const std::optional<Link> &LinkAhead(Outlook outlook) const { return links[outlook.point][outlook.backward]; }
  // The far end of a link looks back at this point, so it is turned to go on the same way. There
  // must be a link ahead.
  Outlook Next(Outlook outlook) const { return LinkAhead(outlook)->to.Turned(); }

  void OfferNeighbours(int i, int j, std::vector<Link> &offers) const {
    const Vec3 way = UnitOrZero(points[j].tip - points[i].tip);
    const Outlook from{i, Dot(points[i].Direction(), way) < 0}, onward{j, Dot(points[j].Direction(), way) < 0};
    const ValleyPoint a = Seen(from), b = Seen(onward);
    if (std::min(Dot(a.Direction(), way), Dot(b.Direction(), way)) < kAlikeCosine || !valley_AreAlike(a, b)) return;
    // Bends weigh heavily: with both points 30 degrees off the way, the sines add up to 1 and the
    // cost is five times the distance. A straight neighbour at 2 steps (2) beats such a one at
    // half a step (2.5).
    const double bend = Sine(a.Direction(), way) + Sine(b.Direction(), way);
    offers.push_back({from, onward.Turned(), Distance(a.tip, b.tip) * (1 + 4 * bend)});
  }

  // Offers to link two ends that point at each other or at a common corner. Level ends are cheaper, so that the line
  // round a floor closes before a rising one joins it.
  void OfferEnds(Outlook from, Outlook to, std::vector<Link> &offers) const {
    const ValleyPoint a = Seen(from), b = Seen(to);
    const Vec3 way = b.tip - a.tip, u = a.Direction(), v = b.Direction();
    if (Length(way) > kEndReach * step || a.onRims != b.onRims) return;
    const std::optional<Vec3> corner = CornerAhead(a.tip, u, b.tip, v);
    if (!corner && (Dot(u, way) <= 0 || Dot(v, way) >= 0)) return;
    // With a step of 1, two ends rising at 45 degrees add 3 * 1.41 = 4.24, more than a level link
    // costs at full reach (3).
    offers.push_back({from, to, Length(way) + kEndReach * step * (std::abs(u.z) + std::abs(v.z)), corner});
  }

  // Where two rays come nearest, if they all but meet there, and soon.
  std::optional<Vec3> CornerAhead(const Vec3 &a, const Vec3 &u, const Vec3 &b, const Vec3 &v) const {
    const Vec3 normal = Cross(u, v);
    // Rays less than about 3 degrees apart have no useful crossing, and the divisions below would
    // run towards zero by zero.
    if (Length(normal) < 0.05) return std::nullopt;
    // The directions are unit vectors, so s and t are distances along the rays. From (0, 0, 0)
    // along +x and from (2, 2, 0) along -y both are 2, and the corner is (2, 0, 0).
    const double s = Dot(Cross(b - a, v), normal) / Dot(normal, normal);
    const double t = Dot(Cross(b - a, u), normal) / Dot(normal, normal);
    if (std::min(s, t) < -step / 8 || std::max(s, t) > 2 * kEndReach * step) return std::nullopt;
    if (Distance(a + u * s, b + v * t) > step / 4) return std::nullopt;
    return Midpoint(a + u * s, b + v * t);
  }

  void TakeCheapest(std::vector<Link> &offers) {
    std::ranges::stable_sort(offers, {}, &Link::cost);
    for (const Link &link : offers) {
      if (LinkAhead(link.from) || LinkAhead(link.to)) continue;
      links[link.from.point][link.from.backward] = link;
      // Both slots must agree: ChainThrough walks back and then forward over the same links, and
      // comes to an end only because of that.
      links[link.to.point][link.to.backward] = Link{link.to, link.from, link.cost, link.corner};
    }
  }

  std::vector<Outlook> ChainThrough(int point) const {
    // Goes back to the chain's start, or round a loop until one more step would return to the
    // point, and then forward from there.
    Outlook start{point, true};
    while (LinkAhead(start) && Next(start).point != point) start = Next(start);
    std::vector<Outlook> chain{start.Turned()};
    while (LinkAhead(chain.back()) && Next(chain.back()).point != start.point) chain.push_back(Next(chain.back()));
    return chain;
  }

  // All chains but those that are too short.
  std::vector<std::vector<Outlook>> All() const {
    std::vector<std::vector<Outlook>> chains;
    std::vector<bool> taken(points.size());
    for (int i = 0; i < std::ssize(points); ++i) {
      if (taken[i]) continue;
      std::vector<Outlook> chain = ChainThrough(i);
      for (const Outlook &outlook : chain) taken[outlook.point] = true;
      if (chain.size() >= kFewestPoints) chains.push_back(std::move(chain));
    }
    return chains;
  }

  void StartFarFromCorners(std::vector<Outlook> &loop) const {
    std::size_t leg = 0, longest = 0, middle = 0;
    // Goes round twice, so that a leg running over the loop's old start is counted whole. With 8
    // points and corners after 1 and 4, the longest leg has the 4 links from 5 round to 1; it is
    // complete at i = 8, so the new start is 8 - 4 / 2 = 6.
    for (std::size_t i = 0; i < 2 * loop.size(); ++i) {
      leg = LinkAhead(loop[i % loop.size()])->corner ? 0 : leg + 1;
      if (leg > longest) middle = i - leg / 2;
      longest = std::max(longest, leg);
    }
    std::ranges::rotate(loop, loop.begin() + middle % loop.size());
  }

  void AppendUpToNext(Outlook outlook, ValleyLine &line) const {
    line.push_back(Seen(outlook));
    const std::optional<Link> &link = LinkAhead(outlook);
    if (!link || !link->corner) return;
    for (ValleyPoint leg : {Seen(outlook), Seen(Next(outlook))}) {
      leg.tip = *link->corner;
      line.push_back(leg);
    }
  }

  const std::span<const ValleyPoint> points;
  const double step;
  std::vector<std::array<std::optional<Link>, 2>> links;  // of each point, forward and backward
};

}  // namespace

bool valley_AreAlike(const ValleyPoint &a, const ValleyPoint &b) {
  return Dot(a.left, b.left) >= kAlikeCosine && Dot(a.right, b.right) >= kAlikeCosine;
}

Status valley_Chain(std::vector<ValleyPoint> points, double step, double tolerance, std::vector<ValleyLine> &lines) {
  // Must come before the chains are made, since they only view this vector and refer to its points
  // by index. With a step of 1 and a tolerance of 0.01 the limit is 0.02; a coarse tolerance can't
  // raise it above 0.125.
  QX_TRY(RemoveDoubles(std::min(2 * tolerance, step / 8), points));
  Chains chains(points, step);
  QX_TRY(chains.LinkNeighbours());
  QX_TRY(chains.LinkEnds());
  lines = chains.Lines();
  std::erase_if(lines, [&](const ValleyLine &line) { return valley_Length(line) <= kNeighbourReach * step; });
  return Status::Ok;
}
