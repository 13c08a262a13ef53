/*
 * Turns a pending CIRCLE, alone or with a HELIX or SPIRAL, into blocks. The setters note the
 * records in run.file.curve and fill the word slots; post_WriteCurve then chooses between one
 * whole block, arc pieces and short straight moves. The definition's CIRCLE_Plane is shared state:
 * post_SetCircle sets it, and the choice of lines, radius sign and code read it. Centre words need
 * the start point in run.to, so they are set before each new target. Tolerances are measured in
 * the last written digit, as an angle on the path.
 */
#include "ppg/engine/PostArc.h"

#include <cmath>

#include "ppg/MStr.h"
#include "ppg/engine/PostBlock.h"
#include "ppg/engine/PostMotion.h"

namespace {

using enum PostSlot;

constexpr double kQuarterTurn = kPi / 2, kHalfTurn = kPi;
constexpr double kSmallestLimit = 30 * kRadiansPerDegree, kLargestLimit = 330 * kRadiansPerDegree;
constexpr double kLargestByRadius = 170 * kRadiansPerDegree;
// Bounds the sweep as well: post_WriteCurve takes no path of 100,000 times 30 degrees or more,
// which is about 8,333 turns.
constexpr int kMostPieces = 100'000;

// In units of the last digit. Rounding moves each end of an arc by up to 0.71 of them, so a shorter arc could be read
// as a whole turn, and one that lacks less of a whole turn as nearly nothing.
constexpr double kShortestRest = 1.5, kShortestArc = 2;

// The sign of the sum stands for the sense, so (0, 0, -1) is clockwise; a sum of exactly zero
// counts as clockwise too.
bool IsClockwise(const PostClCircle &circle) { return !(circle.axis.x + circle.axis.y + circle.axis.z > 0); }
bool WritesRadius(const PostDefinition &d) {
  return d.CIRCLE_Format == kCenterAndRadius || d.CIRCLE_Format == kRadiusOnly;
}
bool IsPlainArc(const PostRun &run) { return !run.file.curve.helix && !run.file.curve.spiral; }

// Planes

// The axis of coordinates that stands on a plane.
int NormalAxis(PostPlane plane) { return 2 - static_cast<int>(plane); }

// Allows for small errors in the file: (0, 0.00001, 0.99999) still gives XY. An axis that leans
// further, or is zero, gives no plane.
std::optional<PostPlane> MainPlane(const Vec3 &axis) {
  constexpr double kLeastAlong = 1e-5, kMostAcross = 2e-5;
  for (const PostPlane plane : {PostPlane::YZ, PostPlane::ZX, PostPlane::XY}) {
    const auto part = [&](int next) { return std::abs(axis[(NormalAxis(plane) + next) % 3]); };
    if (part(0) > kLeastAlong && part(1) < kMostAcross && part(2) < kMostAcross) return plane;
  }
  return std::nullopt;
}

// Returns a reference to one of its arguments, so these must be members that outlive the call, not
// temporaries.
template <class T>
const T &OfPlane(const PostDefinition &definition, const T &xy, const T &zx, const T &yz) {
  return definition.CIRCLE_Plane == PostPlane::XY ? xy : definition.CIRCLE_Plane == PostPlane::ZX ? zx : yz;
}

const PostLines &ArcLines(const PostDefinition &d) {
  return OfPlane(d, d.CIRCLE_BlockXY, d.CIRCLE_BlockZX, d.CIRCLE_BlockYZ);
}
const PostLines &HelixLines(const PostDefinition &d) {
  return OfPlane(d, d.HELIXSPIRAL_BlockXYHelix, d.HELIXSPIRAL_BlockZXHelix, d.HELIXSPIRAL_BlockYZHelix);
}
const PostLines &SpiralLines(const PostDefinition &d) {
  return OfPlane(d, d.HELIXSPIRAL_BlockXYSpiral, d.HELIXSPIRAL_BlockZXSpiral, d.HELIXSPIRAL_BlockYZSpiral);
}

// Words

PostNumberFormat RadiusFormat(const PostDefinition &d) {
  return PpgTabUtil_PointedFormat(d, d.MOTION_NumOfDecimalPlaces);
}

// With modal words, a value equal to the last one leaves the slot unmarked. Otherwise the word is
// marked as changed even if its value is the same.
void SetArcWord(PostRun &run, PostSlot slot, double value, PostNumberFormat format) {
  if (run.definition.CIRCLE_Modal && !run.Differ(value, run.Real(slot))) return;
  run.SetNumber(slot, value, format);
  run.MarkChanged(slot);
}

// With the start at 10 and the centre at 25, the four styles give 25, 15, -15 and 15. Any other
// style gives no word.
std::optional<double> CentreWord(int style, double centre, double start) {
  switch (style) {
    case kCenterAbsolute: return centre;
    case kCenterMinusStart: return centre - start;
    case kStartMinusCenter: return start - centre;
    case kCenterUnsigned: return std::abs(start - centre);
    default: return std::nullopt;
  }
}

// Takes run.to as the start of the arc, so it must run before the arc's end becomes the target.
void SetCentre(PostRun &run, const Vec3 &centre) {
  for (int axis = 0; axis < 3; ++axis) {
    run.SetLength(ppg_AxisSlot(CenterX, axis), centre[axis]);
    if (const auto word = CentreWord(run.definition.CIRCLE_ArcCenterCoordinate, centre[axis], run.to.absolute[axis])) {
      SetArcWord(run, ppg_AxisSlot(NextI, axis), *word, PpgTabUtil_MotionFormat(run.definition));
    }
  }
}

// Helices and spirals get a radius even where the format has none for arcs, because their own
// slots are filled from it. Mirroring across the plane's normal reverses the sense, and with it
// the sign.
void SetRadius(PostRun &run, const PostClCircle &circle) {
  if (IsPlainArc(run) && !WritesRadius(run.definition)) return;
  const bool clockwise = IsClockwise(circle) != run.IsMirrored(NormalAxis(run.definition.CIRCLE_Plane));
  const double sign = run.definition.CIRCLE_SignedRadius && clockwise ? -1 : 1;
  const double radius = sign * run.Round(run.ScaledSize(circle.radius));
  SetArcWord(run, NextR, radius, RadiusFormat(run.definition));
  if (run.file.curve.helix) run.SetNumber(HelixRadius, radius, RadiusFormat(run.definition));
  if (run.file.curve.spiral) run.SetNumber(SpiralEndRadius, radius, RadiusFormat(run.definition));
}

// Keeps infinity and NaN, as from a division by a zero lead, out of the written words: 0 is
// written and an error counted.
void SetIfFinite(PostRun &run, PostSlot slot, double value) {
  if (!std::isfinite(value)) run.CountError();
  run.SetLength(slot, std::isfinite(value) ? value : 0);
}

double OutputAngle(const PostDefinition &d, double angle) {
  return postmath_RoundToDecimals(angle * d.GENERALMOTION_ScaleFactor, d.GENERALMOTION_NumOfDecimalPlaces);
}

// The path

Vec3 UnitAxis(const PostClCircle &circle) {
  // Snaps a nearly straight axis to exactly 1 or -1, so that the path lies flat in the plane whose
  // code is written. Other axes are only normalised.
  const std::optional<PostPlane> plane = MainPlane(circle.axis);
  if (!plane) return UnitOrZero(circle.axis);
  Vec3 axis;
  axis[NormalAxis(*plane)] = IsClockwise(circle) ? -1 : 1;
  return axis;
}

std::optional<WindingPath> PathOf(const PostRun &run) {
  const PostFileState::Curve &curve = run.file.curve;
  WindingPath path;
  const Vec3 axis = UnitAxis(*curve.circle);
  if (winding_Between(run.from.cl, run.to.cl, curve.circle->centre, axis, path) != Status::Ok) return {};
  // The turns come from the rise or change of radius up to the GOTO and from the lead; the
  // record's total is not used here.
  if (curve.helix)
    winding_AddTurns(path.rise, curve.helix->lead, path);
  else if (curve.spiral)
    winding_AddTurns(path.endRadius - path.startRadius, curve.spiral->lead, path);
  return path;
}

// One unit of the last digit, as a length of the CL program and as an angle on the path.
double DigitLength(const PostRun &run) {
  return postmath_LastDigit(run.definition.MOTION_NumOfDecimalPlaces) / run.ScaledSize(1);
}
double DigitAngle(const PostRun &run, const WindingPath &path) {
  // The smaller radius gives the larger angle, which is the cautious choice for a spiral. A digit
  // of 0.001 at radius 10 is 0.0001 radians; a radius of 0 gives infinity, which post_WriteCurve
  // sends to straight moves.
  return DigitLength(run) / std::min(path.startRadius, path.endRadius);
}

// Writing

void WriteCurveLines(PostRun &run, const PostLines &lines) {
  if (!ppg_HasText(lines)) run.CountError();
  post_WriteLines(run, lines, PostWriteMode::NumberedWhole);
  if (run.Text(post_CurveCode(run)).empty()) run.Forget(BefGcode);  // they name a code that nobody knows
}

void WriteStraight(PostRun &run) {
  run.SetMotion(Linear);
  if (run.from.absolute != run.to.absolute) post_WriteMotionBlock(run);
}

void WriteAsStraightMoves(PostRun &run, const WindingPath &path) {
  // The chords may stray from the curve by half a digit at the larger radius, and none spans more
  // than a quarter turn. A step of 0.02 over a quarter turn gives 78.54, so 79 moves.
  double step = kQuarterTurn;
  const double radius = std::max(path.startRadius, path.endRadius);
  if (bs_ArcAngleForSagitta(radius, DigitLength(run) / 2, step) == Status::Ok) step = std::min(step, kQuarterTurn);
  const double wanted = std::ceil(path.sweep / step);
  // The comparison comes before the cast, since a double too large for an int must not be
  // converted. A sweep of 0 still gives one move, to the end.
  const int count = wanted < kMostPieces ? std::max(1, static_cast<int>(wanted)) : kMostPieces;
  if (wanted > kMostPieces) run.CountWarning();
  post_RewindTarget(run);
  run.SetMotion(Linear);
  for (int i = 1; i <= count; ++i) {
    // The last point is the path's own end, so no rounding from the division reaches it.
    const Vec3 point = i == count ? path.end : path.PointAt(path.sweep * i / count);
    post_SetLinearTarget(run, point, run.options.zScale, PostAxes::Moving);
    WriteStraight(run);
  }
}

// Leaves out the coordinate along the normal, so a helix of one full turn meets its start although
// it has climbed.
bool EndsMeet(const PostRun &run) {
  Vec3 way = run.to.absolute - run.from.absolute;
  way[NormalAxis(run.definition.CIRCLE_Plane)] = 0;
  return way == Vec3{};
}

// A whole turn changes no word, so its block could come to nothing.
void InsistOnWordsOfPlane(PostRun &run) {
  for (int axis = 0; axis < 3; ++axis) {
    if (axis == NormalAxis(run.definition.CIRCLE_Plane)) continue;
    run.MarkChanged(ppg_AxisSlot(NextX, axis));
    run.MarkChanged(ppg_AxisSlot(NextI, axis));
  }
}

void WritePiece(PostRun &run, const WindingPath &path, double sweep) {
  const bool endsMeet = EndsMeet(run);
  // A short arc whose ends fall on the same coordinates would be read as a whole turn. As a
  // straight move it is at most a tiny step, or no block at all.
  if (sweep < kShortestArc * DigitAngle(run, path) || (endsMeet && sweep < kHalfTurn)) return WriteStraight(run);
  if (endsMeet) InsistOnWordsOfPlane(run);
  run.file.curve.helix ? post_WriteHelixBlock(run) : post_WriteArcBlock(run);
}

// Near half a turn a radius word says little about the centre, and the rounded ends may lie more than 2R apart.
bool IsTooLongForRadius(const PostRun &run, const WindingPath &path, double sweep) {
  // The chord is 2R sin(sweep / 2), so the left side is what it lacks of the diameter, in units of
  // R. With a digit angle of 0.01 this already applies from about 160 degrees, before the fixed
  // 170.
  const bool chordNearDiameter = 2 * (1 - std::sin(sweep / 2)) < 3 * DigitAngle(run, path);
  return WritesRadius(run.definition) && (sweep > kLargestByRadius || chordNearDiameter);
}

// The angle of the longest piece that the machine is certain to read rightly.
double LongestPiece(const PostRun &run, const WindingPath &path) {
  const double limit = std::max(run.definition.CIRCLE_LimitAngle * kRadiansPerDegree, kSmallestLimit);
  // A limit above 330 degrees counts as none, and one below 30 was raised to 30 above.
  const double step =
      run.definition.CIRCLE_LimitArcs && limit <= kLargestLimit ? std::min(limit, path.sweep) : path.sweep;
  // The whole sweep is tested too: 200 degrees with a limit of 120 gives quarter turns and a rest
  // of 20, not 120 and 80.
  if (IsTooLongForRadius(run, path, path.sweep) || IsTooLongForRadius(run, path, step))
    return std::min(step, kQuarterTurn);
  const bool nearlyCloses = step > kTwoPi - kShortestArc * DigitAngle(run, path);
  // A full circle whose ends meet stays in one piece. More than one turn, or a nearly full turn
  // whose ends differ, is cut into half turns, because a single block could be read as a different
  // number of turns.
  return nearlyCloses && (step > kTwoPi || !EndsMeet(run)) ? kHalfTurn : step;
}

// True for every spiral, so post_WriteCurve never cuts one into arcs. A helix without lines counts
// as well; its whole block then reports the error.
bool LinesCountTurns(const PostRun &run) {
  if (!run.file.curve.helix) return run.file.curve.spiral.has_value();
  constexpr std::string_view kWords[] = {"[HELIX_NUM_REV]", "[HELIX_LEAD]", "[HELIX_ANGLE]", "[HELIX_TOTAL_DEPTH]"};
  const PostLines &lines = HelixLines(run.definition);
  return !ppg_HasText(lines) || std::ranges::any_of(kWords, [&](auto word) { return ppg_Mentions(lines, word); });
}

// G1 is G01, too.
bool IsCodeOfLine(const PostRun &run, const std::string &code) {
  return code == run.Text(Linear) || (MStr_HasCode(code, 'G', 1, 1) && MStr_HasCode(run.Text(Linear), 'G', 1, 1));
}

// Whether the lines for this curve need a code that the definition doesn't have. Lines without [G_CODE] name a code of
// their own.
bool DefinitionLacksCode(const PostRun &run) {
  const PostDefinition &d = run.definition;
  const std::string &code = run.Text(post_CurveCode(run));
  // For a helix or spiral the line's own code is enough to reject it, whether or not its lines
  // mention [G_CODE].
  if (!IsPlainArc(run) && code == run.Text(Linear)) return true;
  const PostLines &lines = run.file.curve.helix ? HelixLines(d) : run.file.curve.spiral ? SpiralLines(d) : ArcLines(d);
  return (code.empty() || IsCodeOfLine(run, code)) && ppg_Mentions(lines, "[G_CODE]");
}

bool MachineLacksCurve(const PostRun &run) {
  const std::optional<PostPlane> plane = MainPlane(run.file.curve.circle->axis);
  // Scaling Z makes an ellipse of a circle in ZX or YZ, while one in XY keeps its shape.
  const bool stretched = plane != PostPlane::XY && run.options.zScale != 1;
  return !plane || stretched || DefinitionLacksCode(run);
}

// Whole turns end where they began, so a radius does not tell their centre.
bool HelixLacksCentre(const PostRun &run) {
  return run.file.curve.helix && run.definition.CIRCLE_Format == kRadiusOnly && EndsMeet(run) &&
         ppg_Mentions(HelixLines(run.definition), "[NEXT_R]");
}

void WriteWholeHelixOrSpiral(PostRun &run) {
  // The error is only counted; the block is written all the same.
  if (HelixLacksCentre(run)) run.CountError();
  if (run.from.absolute == run.to.absolute) InsistOnWordsOfPlane(run);
  run.file.curve.helix ? post_WriteHelixBlock(run) : post_WriteSpiralBlock(run);
}

}  // namespace

void post_SetHelix(PostRun &run, const PostClHelixSpiral &helix) {
  run.file.curve.helix = helix;
  run.SetLength(HelixLead, run.Round(run.ScaledSize(helix.lead)));
  run.SetLength(HelixTotalDepth, run.Round(run.ScaledSize(helix.total)));
  // A total of 10 with a lead of 4 gives 2.5 turns.
  SetIfFinite(run, HelixNumRev, helix.total / helix.lead);
}

void post_SetHelixAngle(PostRun &run, const PostClHelixSpiral &helix, double radius) {
  // A lead longer than the circumference has no arcsine; the NaN then becomes 0 and an error. A
  // radius of 0 gives 0 without one.
  const double angle = radius > 0 ? std::asin(helix.lead / (kTwoPi * radius)) : 0;
  SetIfFinite(run, HelixAngle, OutputAngle(run.definition, angle));
}

void post_SetSpiral(PostRun &run, const PostClHelixSpiral &spiral) {
  run.file.curve.spiral = spiral;
  run.SetLength(SpiralLead, run.Round(run.ScaledSize(spiral.lead)));
  run.SetLength(SpiralTotalLength, run.Round(run.ScaledSize(spiral.total)));
  SetIfFinite(run, SpiralNumRev, spiral.total / spiral.lead);
  SetIfFinite(run, SpiralAngle, OutputAngle(run.definition, run.Real(SpiralNumRev) * 360 / kPi));
}

void post_SetSpiralStartRadius(PostRun &run, const PostClHelixSpiral &spiral, double radius) {
  // One lead inside the given radius, but not below zero: radius 12 and lead 5 give 7, radius 3
  // gives 0.
  run.SetNumber(SpiralStartRadius, std::max(radius - spiral.lead, 0.0), RadiusFormat(run.definition));
}

void post_SetCircle(PostRun &run, const PostClCircle &circle) {
  PostDefinition &d = run.definition;
  run.file.curve.circle = circle;
  // Must come before the centre, radius and code, which depend on the plane. An axis in no main
  // plane gets YZ only to have some value; post_WriteCurve tests the axis again and writes
  // straight moves.
  d.CIRCLE_Plane = MainPlane(circle.axis).value_or(PostPlane::YZ);
  run.SetText(CirPlane, OfPlane(d, d.CIRCLE_XYPlaneCode, d.CIRCLE_ZXPlaneCode, d.CIRCLE_YZPlaneCode));
  SetCentre(run, post_MachinePoint(run, circle.centre, 1));
  SetRadius(run, circle);
  run.SetMotion(post_CurveCode(run));
}

PostSlot post_CurveCode(const PostRun &run) {
  // A post that mirrors may have the codes exchanged by hand; then they are right as they stand.
  const bool exchanges =
      run.IsMirrored(NormalAxis(run.definition.CIRCLE_Plane)) && MStr_HasCode(run.Text(CwArc), 'G', 2, 2);
  // On a mirrored plane with G2 as the clockwise code, a clockwise circle gives true != true and
  // so takes the counter-clockwise slot.
  const bool clockwise = IsClockwise(*run.file.curve.circle) != exchanges;
  if (run.file.curve.helix) return clockwise ? HelixCwArc : HelixCcwArc;
  if (run.file.curve.spiral) return clockwise ? SpiralCwArc : SpiralCcwArc;
  return clockwise ? CwArc : CcwArc;
}

void post_SetArcSegment(PostRun &run, const Vec3 &end) {
  const int normal = NormalAxis(run.definition.CIRCLE_Plane);
  Vec3 centre = post_MachinePoint(run, run.file.curve.circle->centre, 1);
  // Lifts the centre to the level where this piece starts, so on a climbing helix the centre word
  // along the normal, if relative to the start, is 0.
  centre[normal] = run.to.absolute[normal];
  SetCentre(run, centre);
  SetRadius(run, *run.file.curve.circle);
  run.SetMotion(post_CurveCode(run));
  // Comes last, because the lines above still read the piece's start from run.to.
  post_SetLinearTarget(run, end, run.options.zScale, PostAxes::All);
}

void post_WriteSplitArc(PostRun &run, const WindingPath &path, double step) {
  // A cut that would leave less than 1.5 digits is dropped and its rest joins the last piece. So
  // 180 degrees in steps of 90 gives two pieces and no empty third. The step must be above 0, or
  // the loop would not end.
  const double lastCut = path.sweep - kShortestRest * DigitAngle(run, path);
  int cuts = 0;
  while (++cuts * step <= lastCut) {
    post_SetArcSegment(run, path.PointAt(cuts * step));
    WritePiece(run, path, step);
  }
  post_SetArcSegment(run, path.end);
  // The loop leaves `cuts` one above the number of pieces written: for 200 degrees in steps of 90
  // it is 3, and the rest is 200 - 2 * 90 = 20.
  WritePiece(run, path, path.sweep - (cuts - 1) * step);
}

void post_WriteCurve(PostRun &run) {
  const bool lacking = MachineLacksCurve(run);
  if (!lacking && LinesCountTurns(run)) return WriteWholeHelixOrSpiral(run);
  const std::optional<WindingPath> path = PathOf(run);
  // Written as a negation so that a NaN sweep fails as well. The tool still reaches the target, in
  // a straight line.
  if (!path || !(path->sweep < kMostPieces * kSmallestLimit)) {
    run.CountError();
    return WriteStraight(run);
  }
  // Arcs need a smaller radius above two digits, so more than 0.002 with three decimals and no
  // scaling.
  if (lacking || !(kShortestArc * DigitAngle(run, *path) < 1)) return WriteAsStraightMoves(run, *path);
  const double step = LongestPiece(run, *path);
  if (step >= path->sweep) return WritePiece(run, *path, path->sweep);
  // The target already stands at the curve's end, so it goes back to the start before the pieces
  // are set one by one.
  post_RewindTarget(run);
  post_WriteSplitArc(run, *path, step);
}

void post_WriteArcBlock(PostRun &run) { WriteCurveLines(run, ArcLines(run.definition)); }

void post_WriteHelixBlock(PostRun &run) { WriteCurveLines(run, HelixLines(run.definition)); }

void post_WriteSpiralBlock(PostRun &run) { WriteCurveLines(run, SpiralLines(run.definition)); }
