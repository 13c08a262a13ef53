// The tree of offset passes: building it, its order, and its pass lists. See tracepocket.h.
#include <algorithm>
#include <climits>
#include <ranges>
#include <unordered_map>

#include "cfiles/base/host/appsup.h"
#include "cfiles/passes/levels/tah.h"
#include "cfiles/passes/offsets/TraceStart.h"
#include "cfiles/passes/patterns/traceorder.h"
#include "cfiles/passes/patterns/tracepocket.h"
#include "cfiles/trace/TraceMeasure.h"

namespace {

// In step-overs: passes this far apart are neighbours, and those this far apart are still joined.
constexpr double kBeside = 1.05, kWithinReach = 1.5;

// Walking. A tree is as deep as the pocket has steps, so nothing here recurses.

// The root and all passes below it, each before its children.
std::vector<PassTreeNode *> Descend(PassTreeNode &root) {
  std::vector<PassTreeNode *> passes, waiting{&root};
  while (!waiting.empty()) {
    PassTreeNode *pass = passes.emplace_back(waiting.back());
    waiting.pop_back();
    for (PassTreeNode *child = bslist_GetLast(pass->children); child; child = bslist_Prev(child, pass->children)) {
      waiting.push_back(child);
    }
  }
  return passes;
}

using Parents = std::unordered_map<const PassTreeNode *, PassTreeNode *>;

// Null for a root.
Parents ParentsOf(PassTree &tree) {
  Parents parents;
  for (PassTreeNode *pass : tracepocket_PassesInOrder(tree)) {
    parents.try_emplace(pass, nullptr);
    for (PassTreeNode &child : pass->children) parents[&child] = pass;
  }
  return parents;
}

bool IsCutFromRoot(RootFirst rootFirst, const PassTreeNode &root, const PassTree &tree) {
  return rootFirst == RootFirst::All || (rootFirst == RootFirst::FirstTree && &root == tree.head);
}

// Building.

class NearestPass {
 public:
  explicit NearestPass(const std::vector<PassTreeNode *> &among) : passes(among) {
    for (const PassTreeNode *pass : passes) boxes.push_back(trace_GetTightBox(*pass->trace));
  }

  PassTreeNode &To(const Vec3 &point) const {
    if (passes.size() == 1) return *passes[0];
    std::vector<std::pair<double, int>> bounds;
    for (const BoundingBox &box : boxes) bounds.emplace_back(GapToBox(point, box), int(bounds.size()));
    std::ranges::make_heap(bounds, std::greater());
    std::pair<double, int> best{DBL_MAX, 0};
    for (; !bounds.empty() && bounds.front().first < best.first; bounds.pop_back()) {
      const int i = bounds.front().second;
      best = std::min(best, {trace_FindClosestElement(point, *passes[i]->trace).distance, i});
      std::ranges::pop_heap(bounds, std::greater());
    }
    return *passes[best.second];
  }

 private:
  static double GapToBox(const Vec3 &p, const BoundingBox &box) {
    return DistanceXY(p, {std::clamp(p.x, box.min.x, box.max.x), std::clamp(p.y, box.min.y, box.max.y), 0});
  }

  const std::vector<PassTreeNode *> &passes;
  std::vector<BoundingBox> boxes;
};

// Order.

// Among siblings the one with the deepest level below it comes first: a pass round several walls hangs below only one
// of them, and must be cut before the others too.
void SortDeepestFirst(PassTree &tree, bool keepFirstRoot) {
  std::unordered_map<const PassTreeNode *, int> deepest;
  const auto sort = [&](PassTree &siblings) {
    std::vector<PassTreeNode *> sorted;
    for (PassTreeNode &pass : siblings) sorted.push_back(&pass);
    std::ranges::stable_sort(sorted, std::greater(), [&](const PassTreeNode *pass) { return deepest[pass]; });
    for (PassTreeNode *pass : sorted) bslist_Append(bslist_Remove(pass, siblings), siblings);
  };
  for (PassTreeNode &root : tree) {
    const std::vector<PassTreeNode *> passes = Descend(root);
    for (PassTreeNode *pass : passes | std::views::reverse) {
      sort(pass->children);
      deepest[pass] = pass->children.empty() ? pass->level : deepest[pass->children.head];
    }
  }
  if (keepFirstRoot) deepest[tree.head] = INT_MAX;
  sort(tree);
}

// The root and all passes below it, each after its children, which keep their order.
std::vector<PassTreeNode *> Ascend(PassTreeNode &root) {
  std::vector<PassTreeNode *> passes, waiting{&root};
  while (!waiting.empty()) {
    PassTreeNode *pass = passes.emplace_back(waiting.back());
    waiting.pop_back();
    for (PassTreeNode &child : pass->children) waiting.push_back(&child);
  }
  std::ranges::reverse(passes);
  return passes;
}

// Starts.

// Passes that are cut in one go, from the one farthest from the wall to the nearest.
using Chain = std::span<PassTreeNode *const>;

// How often the way from a point of the first pass, always to the nearest point of the next, is more than a step.
int CountGaps(Vec3 point, Chain chain, double stepover) {
  int gaps = 0;
  for (const PassTreeNode *pass : chain.subspan(1)) {
    const TraceFoot foot = trace_FindClosestElement(point, *pass->trace);
    gaps += foot.distance > kBeside * stepover;
    point = foot.point;
  }
  return gaps;
}

Vec3 BestStart(Chain chain, double stepover) {
  Vec3 best = trace_FirstPosition(*chain[0]->trace);
  int fewest = INT_MAX;
  for (const Vec3 &middle : trace_MiddlesOfLongestElements(*chain[0]->trace)) {
    const int gaps = CountGaps(middle, chain, stepover);
    if (gaps < fewest) best = middle;
    fewest = std::min(fewest, gaps);
    if (fewest == 0) break;
  }
  return best;
}

// Lays the starts of the passes beside each other. This goes towards the wall, whichever way the chain is cut: in this
// direction the next pass is always just a step away, in the other it need not be.
void AlignChain(Chain chain, double stepover) {
  Vec3 point = trace_IsClosedXY(*chain[0]->trace) ? BestStart(chain, stepover) : Vec3{};
  for (std::size_t i = 0; i < chain.size(); ++i) {
    if (i > 0 && trace_FindClosestElement(point, *chain[i]->trace).distance > kWithinReach * stepover) {
      point = BestStart(chain.subspan(i), stepover);
    }
    trace_StartNear(point, chain[i]->trace);
    point = trace_LastPosition(*chain[i]->trace);
  }
}

// `passes` has every pass right behind the child with which it is cut in one go.
void AlignChains(const std::vector<PassTreeNode *> &passes, double stepover) {
  for (auto first = passes.begin(); first != passes.end();) {
    const auto end = std::find_if(first + 1, passes.end(), [](PassTreeNode *pass) { return pass->children.empty(); });
    AlignChain({first, end}, stepover);
    first = end;
  }
}

// Pass lists.

Vec3 WayInFromAir(const Vec3 &start, const PassTreeNode *outer, const NestNode &region) {
  Vec3 point = outer ? trace_FindClosestElement(start, *outer->trace).point
                     : tracenest_FindClosestBoundaryPoint(start, region, region.children).point;
  point.z = start.z;
  return point;
}

}  // namespace

void tracepocket_AddLevel(int level, TraceList traces, std::vector<PassTreeNode *> &front, PassTree &tree) {
  const NearestPass nearest(front);
  std::vector<PassTreeNode *> added;
  for (TraceListNode &node : traces) {
    PassTree &siblings = front.empty() ? tree : nearest.To(trace_FirstPosition(*node.trace)).children;
    PassTreeNode *pass = added.emplace_back(bslist_Append(MakeOwned<PassTreeNode>(), siblings));
    pass->trace = std::move(node.trace);
    pass->level = level;
  }
  front = std::move(added);
}

Status tracepocket_AddLevels(double stepover, double reach, const std::function<Status(double, TraceList &)> &passesAt,
                             PassTree &tree) {
  if (reach / stepover > kMaxSteps) return Status::BadStepover;
  std::vector<PassTreeNode *> front = tracepocket_PassesInOrder(tree);
  for (int level = 1; level * stepover <= reach; ++level) {
    if (appsup_CheckAbort()) return Status::Aborted;
    TraceList traces;
    QX_TRY(passesAt(level * stepover, traces));
    if (traces.empty()) break;
    tracepocket_AddLevel(level, std::move(traces), front, tree);
  }
  return Status::Ok;
}

std::vector<PassTreeNode *> tracepocket_PassesInOrder(PassTree &tree) {
  std::vector<PassTreeNode *> passes;
  for (PassTreeNode &root : tree) std::ranges::copy(Descend(root), std::back_inserter(passes));
  std::ranges::stable_sort(passes, {}, &PassTreeNode::order);
  return passes;
}

void tracepocket_ShapePasses(const PatternValues &values, RootFirst rootFirst, PassTree &tree) {
  CornerRounding rounding =
      traceorder_RoundingOf(values.tolerance, {true, values.cornerRadius.value_or(0), values.smallestCornerRadius});
  rounding.reach = values.radius;
  rounding.stepover = values.stepover;
  for (PassTreeNode &root : tree) {
    for (PassTreeNode *pass : Descend(root)) {
      if (pass->level > 0) traceorder_RoundTrace(values.tolerance, rounding, *pass->trace);
      const bool materialOnLeft = pass->level > 0 && IsCutFromRoot(rootFirst, root, tree);
      const bool climbs = values.direction == CutDirection::Mixed ? pass->level % 2 == 0
                                                                  : values.direction != CutDirection::Conventional;
      if (materialOnLeft == climbs) ring_Reverse(*pass->trace);
    }
  }
}

void tracepocket_AlignPassStarts(RootFirst rootFirst, double stepover, PassTree &tree) {
  SortDeepestFirst(tree, rootFirst == RootFirst::FirstTree);
  int order = 0;
  for (PassTreeNode &root : tree) {
    const bool fromRoot = IsCutFromRoot(rootFirst, root, tree);
    std::vector<PassTreeNode *> passes = fromRoot ? Descend(root) : Ascend(root);
    for (PassTreeNode *pass : passes) pass->order = order++;
    if (fromRoot) std::ranges::reverse(passes);
    AlignChains(passes, stepover);
  }
}

List<TraceListHolder> tracepocket_LinkTree(double stepover, bool fromAir, const NestNode &region, PassTree &tree) {
  const RegionGuard guard(region);
  const Parents parents = ParentsOf(tree);
  const auto goesOn = [&](const PassTreeNode &last, const PassTreeNode &pass) {
    const Vec3 &from = trace_LastPosition(*last.trace), &to = trace_FirstPosition(*pass.trace);
    const bool follows = parents.at(&pass) == &last || parents.at(&last) == &pass;
    return follows && DistanceXY(from, to) <= kWithinReach * stepover && guard.HoldsLine(from, to);
  };
  List<TraceListHolder> lists;
  std::vector<std::pair<PassTreeNode *, TraceListNode *>> placed;
  for (PassTreeNode *pass : tracepocket_PassesInOrder(tree)) {
    const Vec3 &start = trace_FirstPosition(*pass->trace);
    if (!placed.empty() && goesOn(*placed.back().first, *pass)) {
      const Vec3 &end = trace_LastPosition(*placed.back().first->trace);
      bslist_Append(pattern_Connection(end, start), bslist_GetLast(lists)->traces);
    } else {
      pattern_OpenList(fromAir ? pattern_Connection(WayInFromAir(start, parents.at(pass), region), start) : nullptr,
                       lists);
    }
    placed.emplace_back(pass, bslist_Append(MakeOwned<TraceListNode>(), bslist_GetLast(lists)->traces));
  }
  for (const auto &[pass, node] : placed) {
    node->motionCode = pass->level == 0 ? kPassWall : kPassCut;
    node->trace = std::move(pass->trace);
  }
  return lists;
}
