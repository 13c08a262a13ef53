// Where does a point run that keeps a given distance from a set of curves? The curves may be open or closed, nested,
// touching, crossing or lying on one another; all is seen from above.
//
//   const VorDiagram *diagram = nullptr;
//   QX_TRY(vor_GetDiagram(tolerance, distance, curves, {}, diagram));
//   VorLoops loops;
//   QX_TRY(vor_FindLoops(*diagram, distance, loops));
//   for (const VorLoop &loop : loops) vor_LoopToTraces(*diagram, loop, distance, VorSide::Both, z, list);
//
// In a Voronoi diagram the points at one distance form loops by construction, so nothing has to be cut away. The
// diagram is what takes the time: ask for all distances of one set of curves in a row. VorDiagram.h shows its parts.
#pragma once

#include <span>
#include <vector>

#include "cfiles/trace/trace.h"

struct VorDiagram;

// The diagram of two sets of curves. Arcs are taken as chords within an eighth of the tolerance; `reach` is the largest
// distance that will be asked for. The diagram belongs to the module, which gives it again for the same curves, and is
// good until the fourth call after this one. BadArgument unless the tolerance is above 0 and all is finite; Aborted.
Status vor_GetDiagram(double tolerance, double reach, std::span<const Trace *const> first,
                      std::span<const Trace *const> second, const VorDiagram *&diagram);
// A kept diagram stays good until it is let go.
void vor_KeepDiagram(const VorDiagram &diagram, bool keep);
// All but the kept ones.
void vor_FreeDiagrams();

// What the distance is kept from: a segment of the diagram, or one of its ends.
struct VorSite {
  enum class Part { Start, End, Whole };
  int segment = 0;
  Part part = Part::Whole;

  bool IsPoint() const { return part != Part::Whole; }
};

// A piece of a loop: a line beside a segment, or a clockwise arc about an end. It ends where the next piece starts.
struct VorPiece {
  VorSite site;
  Vec3 start;  // z is 0
};

// Closed. What is farther away than the distance lies on its left, the curves on its right.
struct VorLoop {
  double distance = 0;
  std::vector<VorPiece> pieces;
};
using VorLoops = std::vector<VorLoop>;

// Replaces the loops. BadArgument for a distance that is not above 0 or is out of the diagram's reach.
Status vor_FindLoops(const VorDiagram &diagram, double distance, VorLoops &loops);
inline void vor_FreeLoops(VorLoops &loops) { loops = {}; }

// Whether the closed curves of each set wind round a point.
struct VorPlace {
  bool inFirst = false, inSecond = false;
};
VorPlace vor_ClassifyPoint(const VorDiagram &diagram, const Vec3 &point);
// A loop crosses no curve, so all of it lies in one place.
inline VorPlace vor_ClassifyLoop(const VorDiagram &diagram, const VorLoop &loop) {
  return vor_ClassifyPoint(diagram, loop.pieces.front().start);
}

// The side of the curves, looking along them.
enum class VorSide { Right = -1, Both = 0, Left = 1 };

// Appends a loop as true lines and arcs at the height z: one arc for an arc, one arc or one point for a corner. For
// Left or Right, only the parts of the loop on that side of the curves are appended, without the caps round open ends.
// The distance may be that of the loop, or 0 for a loop that was found close to the curves.
//
// The points take the class of the curves beside them, so that an element is an open side exactly when both its ends
// have kPointClass2; all others are walls, with kPointClass1.
void vor_LoopToTraces(const VorDiagram &diagram, const VorLoop &loop, double distance, VorSide side, double z,
                      TraceList &list);

// The same for all loops of one whole circle, without a diagram: a circle, or nothing where there is no room inside.
// False for any other curve, and where the tolerance may decide.
bool vor_OffsetCircle(const Trace &circle, double distance, double tolerance, VorSide side, double z, TraceList &list);
