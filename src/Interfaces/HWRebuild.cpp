/*
 * Rebuilds the trims of faces as closed loops in the parameter plane, where one face may become
 * several. HWInterface_RebuildTrimmedFace stretches the parameters to lengths, turns the trims
 * into traces, closes and simplifies them, drops those without area and builds faces from the
 * rest. The stretching must come first, since the later steps measure gaps and widths in the
 * parameter plane with a tolerance meant for space. HWInterface_RebuildTrimmedFaces does this for
 * a whole geometry and keeps the records in step with the faces.
 */
#include "Interfaces/HWInterface.h"
#include "cfiles/base/host/appsup.h"
#include "cfiles/base/host/progress.h"
#include "cfiles/nurbs/NlibFaces.h"
#include "cfiles/nurbs/NlibFacet.h"
#include "cfiles/nurbs/NlibProject.h"
#include "cfiles/nurbs/TrimCell.h"
#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceMeasure.h"
#include "cfiles/trace/TraceSimplify.h"
#include "cfiles/trace/TraceSplit.h"
#include "cfiles/trace/chains/TraceClosure.h"
#include "cfiles/trace/chains/TraceJoin.h"
#include "cfiles/trace/chains/TraceLoops.h"
#include "cfiles/trace/near/TraceCross.h"
#include "cfiles/trace/splines/NLIBStroke.h"
#include "kits/nlib/sampling.h"

namespace {

constexpr double kNegligibleShare = 0.01;  // of the tolerance, and of a loop's area
constexpr double kNoLength = 1e-9;

// Parameters.

double LongestLine(const NlibSurface &surface, int direction) {
  const NlibKnots &along = U_surknt(surface, direction), &across = U_surknt(surface, 1 - direction);
  const std::vector<double> steps = nlib_Samples(along, along.Low(), along.High());
  std::vector<double> lines;
  for (const double share : {0.0, 0.25, 0.5, 0.75, 1.0}) lines.push_back(std::lerp(across.Low(), across.High(), share));
  const bool inU = direction == kAlongU;
  const PointGrid grid = inU ? nlib_PointsAt(surface, steps, lines) : nlib_PointsAt(surface, lines, steps);
  const auto at = [&](int step, int line) { return inU ? grid.At(step, line) : grid.At(line, step); };
  double longest = 0;
  for (int line = 0; line < std::ssize(lines); ++line) {
    double length = 0;
    for (int step = 1; step < std::ssize(steps); ++step) length += Distance(at(step - 1, line), at(step, line));
    longest = std::max(longest, length);
  }
  return longest;
}

void MoveAndScale(const Vec3 &origin, const Vec3 &factors, NurbsCurveRecord &record) {
  // Points are stored multiplied by their weights, so the origin must be as well. A coordinate 5
  // of weight 2 is held as 10; an origin of 3 takes off 6 and leaves 4, which stands for 2.
  for (NlibPoint &point : record.curve.points) point.weighted -= origin * point.weight;
  N_cursca(record.curve, factors);
  // A stroke kept from before would still be in the old parameters.
  record.stroked.reset();
  for (NurbsCurveRecord &piece : record.subCurves) MoveAndScale(origin, factors, piece);
}

// Loops as traces.

double AreaOf(const Trace &loop) { return std::abs(trim_SignedArea(trim_PolygonOf(loop))); }

// Both ends of a small gap would make a spike or a curl, so one goes.
void AppendPiece(Owned<Trace> piece, double smallGap, Trace &loop) {
  if (!loop.empty() && DistanceXY(trace_LastPosition(loop), trace_FirstPosition(*piece)) <= smallGap) {
    ring_RemoveNode(piece->used.head, *piece);
  }
  ring_Concat(std::move(piece), loop);
}

Status StrokeLoop(double tolerance, const NlibSurface &surface, const TrimLoop &source, Trace &loop) {
  for (const TrimEdge &edge : source.edges) {
    if (appsup_CheckAbort()) return Status::Aborted;
    if (!edge.curve.curve.empty() && NLIBStroke_IsTooWide(N_curbox(edge.curve.curve))) return Status::NurbsFailed;
    Owned<Trace> piece = ring_Create<TracePoint>();
    QX_TRY(NlibInterface_StrokeTrimCurve(tolerance, surface, edge.curve, *piece));
    if (!piece->empty()) AppendPiece(std::move(piece), tolerance * kNegligibleShare, loop);
  }
  return Status::Ok;
}

Status ProjectLoop(double tolerance, const NlibSurface &surface, const TrimLoop &source, FaceFacets &facets,
                   TraceList &pieces) {
  // Built for the first loop that needs them and kept in the caller's variable for the face's
  // other loops.
  if (!facets.surface) QX_TRY(NlibInterface_BuildFaceFacets(tolerance, surface, facets));
  for (const TrimEdge &edge : source.edges) {
    if (edge.inParameterPlane) {
      // Edges go in as loose pieces, without a note of their loop. JoinPieces puts them together
      // by their ends alone.
      Trace &piece = *trace_AppendToList(ring_Create<TracePoint>(), pieces)->trace;
      QX_TRY(NlibInterface_StrokeTrimCurve(tolerance, surface, edge.curve, piece));
    } else {
      QX_TRY(NlibInterface_MapModelTrim(tolerance, facets, edge, pieces));
    }
  }
  return Status::Ok;
}

void DropEmpty(TraceList &list) {
  bslist_RemoveIf([](const TraceListNode &node) { return node.trace->empty(); }, list);
}

// The nearest ends first: the reach grows tenfold until all are joined or it spans the surface.
Status JoinPieces(double reach, double diagonal, TraceList pieces, TraceList &loops) {
  DropEmpty(pieces);
  // With a start of 0.0001 and a diagonal of 3 the reach runs through 0.0001, 0.001, 0.01, 0.1, 1
  // and 3. It must start above zero, or it would not grow.
  for (; !pieces.empty(); reach = std::min(10 * reach, diagonal)) {
    QX_TRY(trace_JoinTracesInList(reach, pieces));
    const auto isDone = [&](const TraceListNode &node) {
      return reach >= diagonal || trace_GetGap(*node.trace) <= reach;
    };
    // What is closed at this reach leaves the list before a wider one could join it to a
    // neighbour. At the diagonal everything leaves, open or not, which ends the loop.
    bslist_AppendList(bslist_RemoveIf(isDone, pieces), loops);
  }
  return Status::Ok;
}

// The face's trim loops as traces in its parameter plane. They may still be open.
Status HWInterface_TrimLoopsToTraces(double tolerance, const NurbsFace &face, TraceList &loops) {
  const NlibSurface &surface = face.surface.surface;
  FaceFacets facets;
  TraceList pieces;
  for (const TrimLoop &source : face.loops) {
    // A loop given wholly in the parameter plane keeps the order of its edges and stays one trace.
    // A single edge in space sends the whole loop to the common pool of pieces.
    if (std::ranges::all_of(source.edges, &TrimEdge::inParameterPlane)) {
      QX_TRY(StrokeLoop(tolerance, surface, source, *trace_AppendToList(ring_Create<TracePoint>(), loops)->trace));
    } else {
      QX_TRY(ProjectLoop(tolerance, surface, source, facets, pieces));
    }
  }
  DropEmpty(loops);
  return JoinPieces(tolerance * kNegligibleShare, NlibInterface_ParameterDiagonal(surface), std::move(pieces), loops);
}

// Cleaning.

// Whether the line between its neighbours passes the candidate closely enough on the surface.
bool HWInterface_ChordTest(const NlibSurface &surface, double allowed, const Vec3 &candidate, const Vec3 &previous,
                           const Vec3 &next) {
  // The nearest point is sought in the parameter plane, but the distance is taken between the two
  // places on the surface, so that a bend between them counts.
  const Vec3 foot = cv_ClosestPointOnSegment2D(candidate, previous, next).point;
  return Distance(nlib_PointAt(surface, candidate), nlib_PointAt(surface, foot)) <= allowed;
}

// A face may be narrower than any tolerance, so its loop keeps its area.
void CloseAndSimplify(double allowed, const NlibSurface &surface, Owned<Trace> &loop) {
  trace_SnapClose(allowed, *loop);
  trace_CloseXY(*loop);
  // The simplifying is done on a copy, which replaces the loop only if the area changes by no more
  // than a hundredth: for an area of 200 the copy must have 198 to 202.
  Owned<Trace> simpler = trace_Copy(*loop);
  const auto mayRemove = [&](const TracePoint &candidate, const TracePoint &previous, const TracePoint &next) {
    return HWInterface_ChordTest(surface, allowed, candidate.position, previous.position, next.position);
  };
  trace_Simplify(allowed, mayRemove, *simpler);
  const double area = AreaOf(*loop);
  if (std::abs(AreaOf(*simpler) - area) <= area * kNegligibleShare) loop = std::move(simpler);
}

bool HasArea(const Trace &loop) { return trim_Encloses(kZeroTolerance, trim_PolygonOf(loop)); }

bool CrossOrTouch(const TraceList &loops) {
  const auto crossesItself = [](const TraceListNode &node) { return trace_HasSelfIntersection(*node.trace); };
  if (std::any_of(loops.begin(), loops.end(), crossesItself)) return true;
  ElemArray<TraceIntersection> crossings;
  // The index serves crossings between loops, so a single loop needs none.
  if (bslist_Count(loops) > 1) CrossingIndex(loops).FindMutualIntersections(crossings);
  return !crossings.empty();
}

// Whether the loops have few enough points to cut them where they cross. Damage makes loops whose sides all cross each
// other.
bool AreFewPoints(const TraceList &loops) {
  // If all sides cross each other, 1000 of them already make nearly half a million crossings.
  constexpr int kMostPointsToResolve = 1000;
  int count = 0;
  for (const TraceListNode &node : loops) count += ring_Count(*node.trace);
  return count <= kMostPointsToResolve;
}

// Cut where they cross and joined anew, without the curls that are smaller than the tolerance.
Status ResolveCrossings(double tolerance, double parameterTolerance, const TraceList &loops, TraceList &resolved) {
  for (const TraceListNode &node : loops) {
    TraceList pieces = trace_SplitAtSelfIntersections(*node.trace);
    // The split gives nothing for a loop that does not cross itself. A copy then goes in, so that
    // the loop still takes part in the mutual cuts. The originals stay whole, as BuildFaces may
    // fall back on them.
    if (pieces.empty()) trace_AppendToList(trace_Copy(*node.trace), pieces);
    bslist_AppendList(std::move(pieces), resolved);
  }
  // All the cuts must be made before the joining, which can turn from one loop into another only
  // where pieces end.
  QX_TRY(trace_SplitListAtMutualCrossings(resolved));
  tracegraph_ResolveLoops(parameterTolerance, TurnRule::Leftmost, resolved);
  for (TraceListNode &node : resolved) trace_CloseXY(*node.trace);
  // A closed loop reaches at most half its length across, so one shorter than twice the tolerance
  // is smaller than the tolerance every way.
  const auto isCurl = [&](const TraceListNode &node) { return trace_GetLength(*node.trace) < 2 * tolerance; };
  bslist_RemoveIf(isCurl, resolved);
  return Status::Ok;
}

// Whether every loop is wider than the tolerance. Sides that are closer together cross once they are stroked, and what
// lies between them is no face of its own.
bool AreAllWide(double tolerance, const TraceList &loops) {
  const auto isWide = [&](const TraceListNode &node) {
    // For a long strip this compares its width with the tolerance. A strip of 100 by 0.5 has twice
    // its area at 100 and a length round it of 201: at a tolerance of 0.1 it passes with 100 over
    // 20.1, at 0.5 it fails against 100.5.
    return 2 * AreaOf(*node.trace) > tolerance * trace_GetLength(*node.trace);
  };
  return !loops.empty() && std::all_of(loops.begin(), loops.end(), isWide);
}

// Loops that keep apart become faces as they are. Those that cross are cut first, and the result
// is used if all of it is wide enough. Otherwise the uncut loops go into a single face together.
// With too many points nothing is cut, `resolved` stays empty, and AreAllWide turns that down as
// well.
Status BuildFaces(double tolerance, TraceList &loops, const NurbsFace &face, NurbsFaces &rebuilt) {
  const double parameterTolerance = NlibInterface_ParameterTolerance(face.surface.surface);
  if (!CrossOrTouch(loops)) return NlibInterface_BuildFacesFromLoops(parameterTolerance, loops, face, rebuilt);
  TraceList resolved;
  if (AreFewPoints(loops)) QX_TRY(ResolveCrossings(tolerance, parameterTolerance, loops, resolved));
  if (AreAllWide(tolerance, resolved)) {
    return NlibInterface_BuildFacesFromLoops(parameterTolerance, resolved, face, rebuilt);
  }
  std::vector<const Trace *> all = trace_TracesOf(loops);  // the faceting has a way with loops that cross
  // Puts the loop with the largest area in front. There is at least one loop, as the caller
  // returns Degenerate without any.
  std::swap(all.front(), *std::ranges::max_element(all, {}, [](const Trace *loop) { return AreaOf(*loop); }));
  return NlibInterface_BuildFace(all, face, rebuilt);
}

}  // namespace

Status HWInterface_ScaleParameters(NurbsFace &face) {
  NlibSurface &surface = face.surface.surface;
  QX_TRY(E_surdef(surface));
  if (NLIBStroke_IsTooWide(N_surbox(surface))) return Status::NurbsFailed;
  const BoundingBox range = U_surpar(surface);
  const Vec3 lengths{LongestLine(surface, kAlongU), LongestLine(surface, kAlongV)};
  // This also guards the divisions below: a parameter range without extent has lines without
  // length.
  if (lengths.x < kNoLength || lengths.y < kNoLength) return Status::Degenerate;
  const Vec3 factors{lengths.x / bbox_Size(range).x, lengths.y / bbox_Size(range).y};
  // Knots from 2 to 4 on a surface 10 long get the factor 5, so 2, 3 and 4 become 0, 5 and 10.
  for (double &knot : surface.u.values) knot = (knot - range.min.x) * factors.x;
  for (double &knot : surface.v.values) knot = (knot - range.min.y) * factors.y;
  for (TrimLoop &loop : face.loops) {
    for (TrimEdge &edge : loop.edges) {
      // These trims must follow the knots to cut the surface at the same place. Those in space do
      // not depend on the parameters.
      if (edge.inParameterPlane) MoveAndScale(range.min, factors, edge.curve);
    }
  }
  return E_surdef(surface);
}

Status HWInterface_RebuildTrimmedFace(double tolerance, NurbsFace &face, NurbsFaces &rebuilt) {
  TraceList loops;
  QX_TRY(HWInterface_ScaleParameters(face));
  QX_TRY(HWInterface_TrimLoopsToTraces(tolerance, face, loops));
  if (loops.empty()) return Status::AlgorithmFailed;
  for (TraceListNode &node : loops) {
    // Measured before the closing, which hides the gap. An open loop that encloses nothing once
    // closed is a failure and counts as a missing face, while one that was closed and has no area
    // is merely dropped below.
    const bool wasOpen = trace_GetGap(*node.trace) > tolerance;
    CloseAndSimplify(tolerance * kNegligibleShare, face.surface.surface, node.trace);
    if (wasOpen && !HasArea(*node.trace)) return Status::AlgorithmFailed;  // the rest of its sides are lost
  }
  bslist_RemoveIf([](const TraceListNode &node) { return !HasArea(*node.trace); }, loops);
  return loops.empty() ? Status::Degenerate : BuildFaces(tolerance, loops, face, rebuilt);
}

Status HWInterface_RebuildTrimmedFaces(double tolerance, Geom &geom, ImportAttributes &attributes) {
  // Records are matched to faces by position, so the counts must agree before anything is taken
  // out of the geometry.
  if (!geom.surfaces.empty() || std::ssize(attributes) != ring_Count(geom.faces)) return Status::BadArgument;
  NurbsFaces faces = std::exchange(geom.looseFaces, {});
  const ImportAttributes records = std::exchange(attributes, {});
  // The ring points to the faces that are about to be replaced; geom_AddFace fills it again.
  ring_Clear(geom.faces);
  auto record = records.begin();
  for (Owned<NurbsFace> &face : faces) {
    ProgressBar_StepIt();
    NurbsFaces rebuilt;
    Status status = Status::Ok;
    if (face->untrimmed) {
      ring_Append(rebuilt, std::move(face));
    } else {
      // The face leaves the list here and is freed at the end of this statement, so nothing after
      // it may use the face.
      status = HWInterface_RebuildTrimmedFace(tolerance, *std::exchange(face, nullptr), rebuilt);
    }
    // On cancel the geometry holds only the faces done so far, with their records.
    if (status == Status::Aborted || appsup_CheckAbort()) return Status::Aborted;
    if (status != Status::Ok && status != Status::Degenerate) ++geom.missingFaces;
    for (Owned<NurbsFace> &piece : rebuilt) {
      geom_AddFace(std::move(piece), geom);
      attributes.push_back(*record);
    }
    // Moves on for a face that failed or vanished too, or the next one would get the wrong record.
    ++record;
  }
  return Status::Ok;
}
