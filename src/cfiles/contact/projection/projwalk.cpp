/*
 * Walks a line from start to end, dropping the tool at regular steps and putting nearer positions
 * in between until the rules are content with each gap. A position reached too soon waits on a
 * stack with the nearer ones above it, so positions are handed on in order along the line. Sudden
 * changes of contact are first narrowed down by bisection and marked as a pair; other gaps are
 * judged by their middle and then searched for missed cuts. The free functions below the walk are
 * the tests that such rules are built from.
 */
#include "cfiles/contact/projection/projwalk.h"

#include "cfiles/base/host/appsup.h"
#include "cfiles/curves/cv.h"

namespace {

// Normals less than about 18 degrees apart count as alike.
constexpr double kAlikeCosine = 0.95;
constexpr double kLevelNormalZ = 0.999999;
constexpr double kLeastStepHeight = 0.001;
constexpr double kShortestHalfShare = 0.1;  // of the tolerance
constexpr double kContactStrayFactor = 2;
constexpr int kMaxHalvings = 30;
constexpr int kMostDrops = 10'000'000;  // no program could have as many positions
constexpr int kDropsPerPoll = 100;

struct Bracket {
  ToolPosition before, after;
};

// Drops the tool along a line, more densely where the rules ask for it, and hands the positions on. `last` is the
// position handed on last; those on the stack have been dropped and lie ahead, the nearest on top.
class Walk {
 public:
  Walk(const WalkRules &walkRules, Stack<ToolPosition> &stack, const PositionSink &sink)
      : rules(walkRules), ahead(stack), append(sink) {}

  Status Run(const Vec3 &start, const Vec3 &end) {
    // The step is at most half the line, so that even a short one gets a drop in its middle: 4
    // with a step of 3 is dropped at 0, 2 and 4.
    const double length = Distance(start, end), step = std::min(rules.step, length / 2);
    stack_Clear(ahead);
    ToolPosition next;
    QX_TRY(DropAt(start, next));
    QX_TRY(HandOn(next));
    if (length >= kPointTolerance) {
      if (length / step > kMostDrops) return Status::BadArgument;
      // A step that would land on the end is left out, since the end is walked to exactly: 9 with
      // a step of 3 gives 3 and 6 here.
      for (int i = 1; i * step < length - kPointTolerance; ++i) QX_TRY(WalkTo(Lerp(start, end, i * step / length)));
      return WalkTo(end);
    }
    QX_TRY(DropAt(end, next));
    return HandOn(next);
  }

 private:
  // Where coordinates are so large that rounding makes up changes, the walk would never end.
  Status DropAt(const Vec3 &query, ToolPosition &position) {
    if (++drops > kMostDrops) return Status::BadArgument;
    if (drops % kDropsPerPoll == 0 && appsup_CheckAbort()) return Status::Aborted;
    position = {.query = query};
    return rules.drop(position);
  }

  // `last` moves along with each position handed on, so the next gap is measured from there.
  Status HandOn(const ToolPosition &position) { return append(last = position); }

  Status WalkTo(const Vec3 &query) {
    ToolPosition next;
    QX_TRY(DropAt(query, next));
    // Each round hands a position on or puts nearer ones before it; when the stack is empty,
    // `last` is at `query`.
    do {
      QX_TRY(Approach(next));
    } while (stack_Pop(ahead, next));
    return Status::Ok;
  }

  // Hands `next` on, or puts it back behind something nearer.
  Status Approach(const ToolPosition &next) {
    // The two sides of a change that has been found are accepted as they are; otherwise the same
    // change would be bisected again.
    if (proj_IsKindPairClose(last, next, rules.tolerance)) return HandOn(next);
    if (last.valid || next.valid) {
      std::optional<Bracket> change;
      QX_TRY(proj_BisectContactChange({last, next}, change));
      if (change) return Postpone(next, *change);
      ToolPosition middle;
      QX_TRY(DropAt(Midpoint(last.query, next.query), middle));
      const Refinement verdict = rules.refinement(last, middle, next, rules.tolerance);
      if (verdict == Refinement::Refine) return Postpone(next, middle);
      if (verdict == Refinement::Retain) QX_TRY(HandOn(middle));
    }
    // After Retain `last` is the middle, so only the rest of the gap is searched. Two invalid ends
    // come straight here, as the tool may still touch something between them.
    const std::optional<ToolPosition> missed = rules.findMissed ? rules.findMissed(last, next) : std::nullopt;
    return missed ? Postpone(next, *missed) : HandOn(next);
  }

  Status Postpone(const ToolPosition &next, const ToolPosition &nearer) {
    stack_Push(ahead, next);
    stack_Push(ahead, nearer);
    return Status::Ok;
  }

  Status Postpone(const ToolPosition &next, const Bracket &change) {
    // If the bisection never moved the far side, it is `next` itself, which would otherwise come
    // twice.
    if (Distance(next.query, change.after.query) > kPointTolerance) stack_Push(ahead, next);
    return Postpone(change.after, change.before);
  }

  // Leaves `change` empty where the contact turns out to move smoothly, or the tool leaves the part.
  Status proj_BisectContactChange(Bracket bracket, std::optional<Bracket> &change) {
    auto &[before, after] = bracket;
    if (!before.valid || !after.valid || !rules.isChange(before, after)) return Status::Ok;
    for (int i = 0; i < kMaxHalvings; ++i) {
      ToolPosition middle;
      QX_TRY(DropAt(Midpoint(before.query, after.query), middle));
      if (!middle.valid) break;
      // Tested only after the middle proved valid, so a gap in the part is not taken for a change
      // of contact.
      if (Distance(before.query, after.query) < rules.tolerance) {
        before.contactClass = ContactClass::BeforeChange;
        after.contactClass = ContactClass::AfterChange;
        change = bracket;
        break;
      }
      if (!Narrow(middle, bracket)) break;
    }
    return Status::Ok;
  }

  bool Narrow(const ToolPosition &middle, Bracket &bracket) const {
    auto &[before, after] = bracket;
    const bool inFirstHalf = rules.isChange(before, middle), inSecondHalf = rules.isChange(middle, after);
    // No half shows the change when the normal merely turns: ends 30 degrees apart differ, but a
    // middle at 15 is alike to both.
    if (!inFirstHalf && !inSecondHalf) return false;
    // If both halves show a change, the middle replaces the end whose normal it resembles more,
    // which keeps the sharper change.
    const bool likeBefore = Dot(middle.normal, before.normal) >= Dot(middle.normal, after.normal);
    (inSecondHalf && (!inFirstHalf || likeBefore) ? before : after) = middle;
    return true;
  }

  const WalkRules &rules;
  Stack<ToolPosition> &ahead;
  const PositionSink &append;
  ToolPosition last;
  int drops = 0;
};

}  // namespace

Status proj_DropAlongLine(const Vec3 &start, const Vec3 &end, const WalkRules &rules, Stack<ToolPosition> &work,
                          const PositionSink &append) {
  // Written as a negation so that NaN is refused too.
  if (!(rules.tolerance > 0 && rules.step > 0) || !IsFinite(end - start)) return Status::BadArgument;
  return Walk(rules, work, append).Run(start, end);
}

// Settles the cases in which a position is invalid or the gap is too small to matter; an empty
// result leaves three valid positions to the caller's own test.
std::optional<Refinement> proj_RefinementByValidity(const ToolPosition &before, const ToolPosition &middle,
                                                    const ToolPosition &after, double tolerance) {
  const int validCount = before.valid + middle.valid + after.valid;
  const double first = Distance(before.query, middle.query), second = Distance(middle.query, after.query);
  if (validCount == 0 || std::min(first, second) < kShortestHalfShare * tolerance) return Refinement::Discard;
  if (validCount < 3) {
    // With a tolerance of 0.5, gaps above 0.25 are split. With 0.01 the limit is 0.0001, so
    // splitting goes on until the test above ends it at halves under 0.001.
    if (first + second > std::min(Square(tolerance), tolerance)) return Refinement::Refine;
    return middle.valid ? Refinement::Retain : Refinement::Discard;
  }
  if (Distance(before.tip, middle.tip) + Distance(middle.tip, after.tip) <= tolerance) return Refinement::Discard;
  return std::nullopt;
}

bool proj_ContactStrays(const ToolPosition &before, const ToolPosition &middle, const ToolPosition &after,
                        double tolerance) {
  const double stray = cv_ClosestPointOnSegment(middle.contact, after.contact, before.contact).distance;
  return stray > kContactStrayFactor * tolerance || std::abs(Dot(middle.normal, before.normal)) < kAlikeCosine ||
         std::abs(Dot(middle.normal, after.normal)) < kAlikeCosine;
}

Refinement proj_LineRefineTest(const ToolPosition &before, const ToolPosition &middle, const ToolPosition &after,
                               double tolerance) {
  if (const auto verdict = proj_RefinementByValidity(before, middle, after, tolerance)) return *verdict;
  // Assumes that the middle is halfway: between tips at 0 and 1, one at 0.52 is off by 0.02 and
  // refines at a tolerance of 0.01.
  const bool bends = std::abs(middle.tip.z - (before.tip.z + after.tip.z) / 2) > tolerance;
  return bends || proj_ContactStrays(before, middle, after, tolerance) ? Refinement::Refine : Refinement::Discard;
}

bool proj_IsConcaveChange(const ToolPosition &earlier, const ToolPosition &later) {
  if (Dot(earlier.normal, later.normal) > kAlikeCosine) return false;
  const Vec3 way = UnitOrZero(later.contact - earlier.contact, kZeroTolerance);
  // Over a ridge the first normal leans back and the second forward, as (-0.6, 0.8) and (0.6, 0.8)
  // do on a way along +X. The tool rolls over that; with the two swapped it is a valley, where the
  // contact jumps.
  const bool ridge = Dot(later.normal, way) >= kZeroTolerance && Dot(earlier.normal, way) <= -kZeroTolerance;
  return way != Vec3{} && !ridge;
}

bool proj_IsContactChange(const ToolPosition &earlier, const ToolPosition &later) {
  // Two level faces have the same normal, so a step between them shows only in the height of the
  // contact.
  const bool level = earlier.normal.z > kLevelNormalZ && later.normal.z > kLevelNormalZ;
  return level ? std::abs(later.contact.z - earlier.contact.z) > kLeastStepHeight
               : proj_IsConcaveChange(earlier, later);
}

bool proj_IsKindPairClose(const ToolPosition &a, const ToolPosition &b, double tolerance) {
  const bool pair = a.contactClass != b.contactClass && a.contactClass != ContactClass::Ordinary &&
                    b.contactClass != ContactClass::Ordinary;
  return pair && a.valid && b.valid && Distance(a.query, b.query) < tolerance;
}
