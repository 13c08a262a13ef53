/*
 * Turns a distance loop, which was found on chords, into lines and arcs on the true offsets of the
 * curves. Each piece is traced to the element or corner it keeps its distance from, and neighbours
 * with one source become a stretch. The stretches are joined in a ring, those that run backwards
 * are dropped, and the area is checked against that of the plain pieces. If the runs don't fit,
 * the result is empty and the caller takes one run per piece.
 */
#include "VRONI/VorRuns.h"

#include <algorithm>
#include <optional>

#include "cfiles/curves/cvX.h"

namespace {

constexpr double kSmoothTurn = 0.002;  // the sine of the largest kink that is no corner
constexpr double kLongestFold = 0.1;   // of an element, in either unit

double SignOf(VorSide side) { return static_cast<int>(side); }
VorSide SideOfSign(double value) { return value > 0 ? VorSide::Left : VorSide::Right; }

// From a to b about the origin, counter-clockwise: -pi..pi.
double AngleBetween(const Vec3 &a, const Vec3 &b) { return std::atan2(CrossXY(a, b), DotXY(a, b)); }

// The angle through which one piece runs, in the sense `turn` (1 or -1): up to half a turn, or a little below 0.
double PieceSweep(const Vec3 &centre, const Vec3 &from, const Vec3 &to, double turn) {
  const double sweep = turn * AngleBetween(from - centre, to - centre);
  // An arc may run past half a turn, where the angle wraps: 190 degrees clockwise arrive as -170
  // and become 190 again. Slightly negative values stay, since rounding can put the end before the
  // start.
  return sweep < -kPi / 2 ? sweep + kTwoPi : sweep;
}

// Where two elements of a trace meet; at an open end one of them is missing.
struct Corner {
  int in = -1, out = -1;
  friend bool operator==(const Corner &, const Corner &) = default;

  bool IsOpenEnd() const { return in < 0 || out < 0; }
};

// What a piece keeps its distance from: an element, or else a corner.
struct Source {
  int element = -1;
  Corner corner;
  VorSide side = VorSide::Both;
  friend bool operator==(const Source &, const Source &) = default;
};

class Sources {
 public:
  explicit Sources(const VorDiagram &of) : diagram(of), elements(of.elements) {}

  // The source of a piece; none for the trace of a kink between two lines.
  std::optional<Source> Of(const VorPiece &piece, const Vec3 &end) const {
    const VorSegment &segment = diagram.segments[piece.site.segment];
    const Vec3 from = diagram.Position(segment.start);
    if (!piece.site.IsPoint()) {
      return Source{segment.element, {}, SideOfSign(CrossXY(diagram.Position(segment.end) - from, piece.start - from))};
    }
    const Vec3 point = diagram.Position(diagram.PointOf(piece.site));
    int element = segment.element;
    if (const std::optional<Corner> corner = CornerAt(point, element)) {
      if (!IsSmooth(*corner)) return Source{-1, *corner, OuterSide(*corner)};
      // At a smooth joint the piece goes to the tighter arc. Between two lines there is none, so
      // Gather skips the piece and vor_PieceRuns reuses the source before it.
      element = TighterArc(*corner);
      if (elements[element].IsLine()) return std::nullopt;
    }
    // The piece runs clockwise, so outward is to the left of its chord. At half a turn the
    // midpoint falls on the point itself, and only the chord's normal still tells the side.
    const Vec3 outward = Midpoint(piece.start, end) - point + RightOf(piece.start - end);
    return Source{element, {}, SideOfSign(CrossXY(elements[element].TangentAt(point), outward))};
  }

  Vec3 Position(const Corner &corner) const {
    return corner.in >= 0 ? elements[corner.in].end : elements[corner.out].start;
  }
  Vec3 LeftNormal(int element, const Corner &corner) const {
    return LeftOf(elements[element].TangentAt(Position(corner)));
  }
  bool IsSmooth(const Corner &corner) const {
    if (corner.IsOpenEnd()) return false;
    const Vec3 in = LeftNormal(corner.in, corner), out = LeftNormal(corner.out, corner);
    // The sine is also small where a trace turns right back, so the cosine must be above 0 too.
    return DotXY(in, out) > 0 && std::abs(CrossXY(in, out)) < kSmoothTurn;
  }
  bool IsOpenSide(const Source &source) const {
    // A missing element counts as open, so that only those present decide: a corner is open when
    // both its elements are.
    const auto isOpen = [&](int element) { return element < 0 || elements[element].openSide; };
    return isOpen(source.element) && isOpen(source.corner.in) && isOpen(source.corner.out);
  }

  bool IsBesideFold(const Source &source) const {
    return IsFold(source.element) || IsFold(source.corner.in) || IsFold(source.corner.out) || IsTip(source.corner);
  }

 private:
  // Where fillets overlap, a trace turns right back and soon again. In an outline the piece between may have any
  // length, if both its neighbours are longer.
  bool IsFold(int number) const {
    if (number < 0) return false;
    const VorElement &element = elements[number];
    const auto chord = [&](int other) { return DistanceXY(elements[other].start, elements[other].end); };
    // `closedTrace` must be tested first, because `chord` indexes the neighbours without a check
    // and an open trace lacks one at its ends.
    const bool isShort = chord(number) < kLongestFold ||
                         (element.closedTrace && chord(number) < std::min(chord(element.before), chord(element.after)));
    return isShort && TurnsBack({element.before, number}) && TurnsBack({number, element.after});
  }
  // Whether an outline turns right back at the corner. All round such a tip the loop stays on one side.
  bool IsTip(const Corner &corner) const {
    return !corner.IsOpenEnd() && elements[corner.in].closedTrace && TurnsBack(corner);
  }
  bool TurnsBack(const Corner &corner) const {
    constexpr double kBack = -0.99;  // a cosine
    return !corner.IsOpenEnd() && DotXY(LeftNormal(corner.in, corner), LeftNormal(corner.out, corner)) < kBack;
  }
  std::optional<Corner> CornerAt(const Vec3 &point, int number) const {
    const VorElement &element = elements[number];
    if (element.IsCircle() && element.after == number) return std::nullopt;
    if (DistanceXY(point, element.start) <= diagram.step) return Corner{element.before, number};
    if (DistanceXY(point, element.end) <= diagram.step) return Corner{number, element.after};
    return std::nullopt;
  }
  VorSide OuterSide(const Corner &corner) const {
    if (corner.IsOpenEnd()) return VorSide::Both;
    const Vec3 in = LeftNormal(corner.in, corner), out = LeftNormal(corner.out, corner);
    const double sine = CrossXY(in, out);
    // The loop rounds a corner on the outside of its turn. East and then north, the left normals
    // (0, 1) and (-1, 0) give a sine of 1, hence Right.
    if (DotXY(in, out) > 0 || std::abs(sine) > kSmoothTurn) return SideOfSign(-sine);
    // Right back, the tangents alone would only tell the rounding.
    return SideOfSign(-CrossXY(in, bs_RotateVector(out, kAxisZ, BendAtEnd(corner.in) + BendAtEnd(corner.out))));
  }
  // The angle between the tangent at an end of the element and a short chord.
  double BendAtEnd(int number) const {
    const VorElement &element = elements[number];
    if (element.IsLine()) return 0;
    // A chord of half angle b strays from its arc by radius * (1 - cos b), here an eighth of the
    // tolerance. Radius 1 and tolerance 0.08 give acos(0.99), about 0.14. The max holds tiny radii
    // to a quarter turn.
    const double bend = std::acos(std::max(0.0, 1 - diagram.tolerance / 8 / element.radius));
    return std::copysign(std::min(bend, std::abs(element.sweep) / 2), element.sweep);
  }
  int TighterArc(const Corner &corner) const {
    const VorElement &in = elements[corner.in], &out = elements[corner.out];
    return out.IsLine() || (!in.IsLine() && in.radius <= out.radius) ? corner.in : corner.out;
  }

  const VorDiagram &diagram;
  const std::vector<VorElement> &elements;
};

const Vec3 &EndOfPiece(const VorLoop &loop, std::size_t i) { return loop.pieces[(i + 1) % loop.pieces.size()].start; }

// Up to two points.
struct Meeting {
  int count = 0;
  Vec3 at[2];
};

// Lines count as endless and arcs as whole circles, so the caller must pick the crossing that
// belongs to the loop.
Meeting Meet(const VorRun &a, const VorRun &b) {
  if (a.radius < 0 || b.radius < 0) return {};
  if (a.IsLine() && b.IsLine()) {
    const double sine = CrossXY(a.direction, b.direction);
    if (sine == 0) return {};
    return {1, {a.centre + a.direction * (CrossXY(b.centre - a.centre, b.direction) / sine)}};
  }
  if (b.IsLine()) return Meet(b, a);
  if (!a.IsLine()) {
    const Crossings crossings = cvX_IntersectCircles(a.centre, a.radius, b.centre, b.radius);
    return {crossings.count, {crossings.at[0].point, crossings.at[1].point}};
  }
  const Vec3 foot = a.centre + a.direction * DotXY(b.centre - a.centre, a.direction);
  const double gap = DistanceXY(foot, b.centre);
  if (gap > b.radius + kTouchTolerance) return {};
  // With radius 5 and gap 3 the points lie 4 to each side of the foot. A line that just misses,
  // within kTouchTolerance, gets the foot twice.
  const Vec3 half = a.direction * std::sqrt(std::max(0.0, (b.radius - gap) * (b.radius + gap)));
  return {2, {foot - half, foot + half}};
}

double GapTo(const VorRun &run, const Vec3 &point) {
  const Vec3 arm = point - run.centre;
  return std::abs(run.IsLine() ? CrossXY(run.direction, arm) : LengthXY(arm) - run.radius);
}

struct Outline {
  double area = 0, length = 0;
};

Outline Measure(const std::vector<VorRun> &runs) {
  Outline outline;
  for (std::size_t i = 0; i < runs.size(); ++i) {
    const VorRun &run = runs[i];
    const Vec3 &end = runs[(i + 1) % runs.size()].start;
    outline.area += CrossXY(run.start - runs[0].start, end - runs[0].start) / 2;
    // Adds what lies between chord and arc, negative when clockwise; a line has radius 0 and adds
    // nothing. Two half circles of radius 1 have flat triangles and give pi / 2 each.
    outline.area += Square(run.radius) * (run.sweep - std::sin(run.sweep)) / 2;
    outline.length += run.IsLine() ? DistanceXY(run.start, end) : run.radius * std::abs(run.sweep);
  }
  return outline;
}

// Good for one call of Runs, since Gather appends to `stretches`. The diagram and the loop are
// held by reference and must outlive it.
class ExactLoop {
 public:
  ExactLoop(const VorDiagram &of, const VorLoop &found, double d)
      : diagram(of), loop(found), distance(d), sources(of) {}

  std::vector<VorRun> Runs() {
    Gather();
    if (stretches.size() == 1 && !stretches[0].run.IsLine()) return {WholeCircle(stretches[0])};
    if (stretches.size() < 2) return {};
    for (Stretch &stretch : stretches) Join(stretch);
    DropTurnedRound();
    std::vector<VorRun> runs;
    for (Stretch &stretch : stretches) {
      if (stretch.dropped) continue;
      // Doubt is judged only after the drops, because Join runs again behind a dropped stretch and
      // may then find a proper joint.
      if (stretch.doubtful || IsTurnedRound(stretch)) return {};
      runs.push_back(stretch.run);
      if (!stretch.run.IsLine()) runs.back().sweep = stretch.turn * SweepBetweenJoints(stretch);
    }
    return runs;
  }

 private:
  // A run while its joints are being found.
  struct Stretch {
    Source source;
    VorRun run;
    double turn = 0;   // of an arc: 1 counter-clockwise, -1 clockwise
    Vec3 from, to;     // on the loop
    double sweep = 0;  // between these, in the sense of `turn`
    Stretch *before = nullptr, *after = nullptr;
    bool doubtful = false, dropped = false;
  };

  Stretch Begin(const Source &source, const Vec3 &from) const {
    Stretch stretch{source, {.side = source.side, .openSide = sources.IsOpenSide(source)}, -1, from};
    stretch.run.besideFold = sources.IsBesideFold(source);
    VorRun &run = stretch.run;
    if (source.element < 0) {
      run.centre = sources.Position(source.corner);
      run.radius = distance;
      return stretch;
    }
    const VorElement &element = diagram.elements[source.element];
    if (element.IsLine()) {
      // On the right side the loop runs against the element, which keeps the curve on the loop's
      // own right.
      run.direction = element.TangentAt(element.start) * SignOf(source.side);
      run.centre = element.start + LeftOf(run.direction) * distance;
      return stretch;
    }
    // Inside an arc the loop runs counter-clockwise, outside it clockwise. With radius 5 and
    // distance 2 the offsets have radius 3 and 7.
    if (element.sweep * SignOf(source.side) > 0) stretch.turn = 1;
    run.centre = element.centre;
    run.radius = element.radius - stretch.turn * distance;  // below 0 when only its chords have an offset
    return stretch;
  }

  void Gather() {
    for (std::size_t i = 0; i < loop.pieces.size(); ++i) {
      const VorPiece &piece = loop.pieces[i];
      const std::optional<Source> source = sources.Of(piece, EndOfPiece(loop, i));
      // A skipped kink leaves a gap between one stretch's `to` and the next one's `from`; Join
      // starts from its middle.
      if (!source) continue;
      if (stretches.empty() || stretches.back().source != source) stretches.push_back(Begin(*source, piece.start));
      Stretch &last = stretches.back();
      last.to = EndOfPiece(loop, i);
      // Summed piece by piece, since the angle between the far ends alone can't tell 300 degrees
      // from -60.
      if (!last.run.IsLine()) last.sweep += PieceSweep(last.run.centre, piece.start, last.to, last.turn);
    }
    if (stretches.size() > 1 && stretches.front().source == stretches.back().source) {
      stretches.front().from = stretches.back().from;
      stretches.front().sweep += stretches.back().sweep;
      stretches.pop_back();
    }
    // Linked last, as the vector must not change its size once there are pointers into it. For the
    // same reason dropped stretches are only marked.
    for (std::size_t i = 0; i < stretches.size(); ++i) Link(stretches[i], stretches[(i + 1) % stretches.size()]);
  }

  static void Link(Stretch &first, Stretch &second) {
    first.after = &second;
    second.before = &first;
  }

  VorRun WholeCircle(const Stretch &stretch) const {
    const auto &[element, corner, side] = stretch.source;
    if (element >= 0) return vor_CircleRun(diagram.elements[element], distance, side);
    VorRun run = stretch.run;
    run.start = run.centre + UnitOrZero(stretch.from - run.centre) * run.radius;
    run.sweep = stretch.turn * kTwoPi;
    return run;
  }

  // Where the arc about a corner meets the offset of one of its elements. That of an arc which starts and ends at the
  // corner, or close to it, may be met at its other end.
  std::optional<Vec3> JointAtCorner(const Source &corner, const Source &beside, bool cornerFirst) const {
    // On the left the loop follows the element forwards, on the right backwards. So a loop that
    // leaves a corner along the left side is at the element's start.
    const bool atStart = cornerFirst == (beside.side == VorSide::Left);
    if (corner.element >= 0 || beside.element < 0) return std::nullopt;
    if (beside.element != (atStart ? corner.corner.out : corner.corner.in)) return std::nullopt;
    const Vec3 normal = sources.LeftNormal(beside.element, corner.corner) * SignOf(beside.side);
    return sources.Position(corner.corner) + normal * distance;
  }

  std::optional<Vec3> SmoothJoint(const Source &a, const Source &b) const {
    if (a.element < 0 || b.element < 0 || a.side != b.side) return std::nullopt;
    const Corner corner = a.side == VorSide::Left ? Corner{a.element, b.element} : Corner{b.element, a.element};
    if (diagram.elements[corner.in].after != corner.out || !sources.IsSmooth(corner)) return std::nullopt;
    const Vec3 sum = sources.LeftNormal(corner.in, corner) + sources.LeftNormal(corner.out, corner);
    // The point at `distance` from both tangents lies along the sum of the normals. If these are
    // equal, the sum is twice the normal and its square 4, which leaves normal times distance.
    // Curves this close to tangent have no well-defined crossing.
    return sources.Position(corner) + sum * (2 * distance * SignOf(a.side) / DotXY(sum, sum));
  }

  std::optional<Vec3> FindJoint(const Stretch &a, const Stretch &b, const Vec3 &near) const {
    std::optional<Vec3> joint = JointAtCorner(a.source, b.source, true);
    if (!joint) joint = JointAtCorner(b.source, a.source, false);
    if (!joint) joint = SmoothJoint(a.source, b.source);
    // A joint far from the loop's own point belongs to some other place, so the crossing of the
    // two curves is tried instead.
    if (joint && DistanceXY(*joint, near) <= loop.distance / 5 + diagram.tolerance) return joint;
    const Meeting meeting = Meet(a.run, b.run);
    if (meeting.count == 0) return std::nullopt;
    const bool second = meeting.count == 2 && DistanceXY(meeting.at[1], near) < DistanceXY(meeting.at[0], near);
    const Vec3 crossing = InXY(meeting.at[second]);
    // A sixth of the tolerance is more than the eighth by which chords stray, so the two curves
    // being joined, at `distance` themselves, don't pass for a third.
    const double shift = DistanceXY(crossing, near), slack = diagram.tolerance / 6;
    if (shift > 30 * diagram.tolerance) return std::nullopt;
    // The tip of a thin wedge moves far with the chords, maybe up to a third curve.
    if (shift > slack && diagram.HasCurveWithin(distance - slack, crossing)) return std::nullopt;
    return crossing;
  }

  // Finds where the stretch starts. The loop's own point will do where it lies on both curves, but for the chords.
  void Join(Stretch &stretch) const {
    const Vec3 near = Midpoint(stretch.before->to, stretch.from);
    const std::optional<Vec3> joint = FindJoint(*stretch.before, stretch, near);
    stretch.run.start = joint.value_or(near);
    // A loop found at 0.01 but wanted at distance 0 is rightly 0.01 off the curves; the rest is
    // for the chords.
    const double allowed = std::abs(distance - loop.distance) + diagram.tolerance / 6;
    stretch.doubtful = !joint && std::max(GapTo(stretch.before->run, near), GapTo(stretch.run, near)) > allowed;
  }

  double SweepBetweenJoints(const Stretch &s) const {
    const Vec3 &centre = s.run.centre;
    const double lead = AngleBetween(s.run.start - centre, s.from - centre);
    // Corrects the measured sweep at both ends: 200 degrees, with joints 2 before `from` and 3
    // beyond `to`, make 205. The next stretch must have its joint by now, which is why Runs joins
    // all of them first.
    return s.sweep + s.turn * (lead + AngleBetween(s.to - centre, s.after->run.start - centre));
  }

  bool IsTurnedRound(const Stretch &s) const {
    if (s.run.IsLine()) return DotXY(s.after->run.start - s.run.start, s.run.direction) < -kTouchTolerance;
    return s.run.radius < 0 || SweepBetweenJoints(s) * s.run.radius < -kTouchTolerance;
  }

  void DropTurnedRound() {
    std::vector<Stretch *> suspects;
    for (Stretch &stretch : stretches) suspects.push_back(&stretch);
    // A drop moves a joint of both neighbours, so they become suspects again. The last two
    // stretches stay, and Runs tests them once more.
    for (std::size_t left = stretches.size(); left > 2 && !suspects.empty();) {
      Stretch &stretch = *suspects.back();
      suspects.pop_back();
      if (stretch.dropped || !IsTurnedRound(stretch)) continue;
      stretch.dropped = true;
      --left;
      Link(*stretch.before, *stretch.after);
      Join(*stretch.after);
      suspects.insert(suspects.end(), {stretch.before, stretch.after});
    }
  }

  const VorDiagram &diagram;
  const VorLoop &loop;
  double distance;
  Sources sources;
  std::vector<Stretch> stretches;
};

// The pieces of the loop as runs that have only their shapes.
std::vector<VorRun> PlainPieces(const VorDiagram &diagram, const VorLoop &loop) {
  std::vector<VorRun> runs(loop.pieces.size());
  for (std::size_t i = 0; i < runs.size(); ++i) {
    const VorPiece &piece = loop.pieces[i];
    runs[i].start = runs[i].centre = piece.start;
    runs[i].direction = UnitOrZero(EndOfPiece(loop, i) - piece.start);
    if (!piece.site.IsPoint()) continue;
    // Replaces the line set above; the empty direction is what makes the run an arc.
    runs[i] = {piece.start, diagram.Position(diagram.PointOf(piece.site)), {}, loop.distance};
    runs[i].sweep = -PieceSweep(runs[i].centre, piece.start, EndOfPiece(loop, i), -1);
  }
  return runs;
}

}  // namespace

std::vector<VorRun> vor_ExactRuns(const VorDiagram &diagram, const VorLoop &loop, double distance) {
  std::vector<VorRun> runs = ExactLoop(diagram, loop, distance).Runs();
  const Outline exact = Measure(runs), rough = Measure(PlainPieces(diagram, loop));
  const double width = std::abs(distance - loop.distance) + diagram.tolerance / 2;
  // Moving a loop by `width` changes its area by about a band of that width. With tolerance 0.01,
  // length 100 and equal distances the limit is 0.5001. A larger change means that the joints fit
  // but the whole does not.
  if (std::abs(exact.area - rough.area) > width * rough.length + Square(diagram.tolerance)) return {};
  return runs;
}

VorRun vor_CircleRun(const VorElement &circle, double distance, VorSide side) {
  const double turn = circle.sweep * SignOf(side) > 0 ? 1 : -1;
  // The radius is 0 or less where the distance leaves no room inside; vor_OffsetCircle checks this
  // before it writes a circle.
  VorRun run{.centre = circle.centre, .radius = circle.radius - turn * distance, .sweep = turn * kTwoPi};
  run.start = run.centre + UnitOrZero(circle.start - run.centre) * run.radius;
  run.side = side;
  run.openSide = circle.openSide;
  return run;
}

std::vector<VorRun> vor_PieceRuns(const VorDiagram &diagram, const VorLoop &loop) {
  const Sources sources(diagram);
  // These runs keep the loop's own distance, even where the caller wanted another.
  std::vector<VorRun> runs = PlainPieces(diagram, loop);
  Source source;
  // Twice round, so that the trace of a kink at the very start takes after the piece before it too.
  for (std::size_t n = 0; n < 2 * runs.size(); ++n) {
    const std::size_t i = n % runs.size();
    source = sources.Of(loop.pieces[i], EndOfPiece(loop, i)).value_or(source);
    runs[i].side = source.side;
    runs[i].openSide = sources.IsOpenSide(source);
    runs[i].besideFold = sources.IsBesideFold(source);
  }
  return runs;
}
