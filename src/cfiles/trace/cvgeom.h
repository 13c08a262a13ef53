// CurveSet: the curves of one imported file, region or construction. It owns its traces, and the NURBS curves that an
// importer delivered before they are stroked. Its box follows every change; its id is renewed when traces that it
// already had are moved, and by mirroring, but not by adding.
#pragma once

#include <string>

#include "cfiles/trace/TraceTransform.h"
#include "cfiles/trace/splines/NlibInterface.h"

enum class CurveUnits : std::int32_t { Unknown = -1, Inches = 0, Millimetres = 1 };
enum class CurveSource : std::int32_t { Built = 0, Imported = 7 };

struct CurveSet;
void cvgeom_Free(CurveSet *&set);

struct CurveSet {
  static constexpr auto kFree = &cvgeom_Free;

  std::int32_t state = 0;  // this and the name are the owner's
  std::string name;
  CurveSource source = CurveSource::Built;
  CurveUnits units = CurveUnits::Unknown;
  TraceList traces;
  Ring<NurbsCurveRecord> nurbsCurves;
  BoundingBox box;  // of the traces
  ObjectId id = 0;
};

Owned<CurveSet> cvgeom_Create(CurveUnits units, CurveSource source);

// 0 for null.
inline int cvgeom_CountTraces(const CurveSet *set) { return set ? bslist_Count(set->traces) : 0; }
inline BoundingBox cvgeom_GetBox(const CurveSet &set) { return set.box; }
void cvgeom_UpdateBox(CurveSet &set);

// Filling. An empty list and a null trace change nothing.

// In place of those that it had.
void cvgeom_SetTraces(CurveSet &set, TraceList traces);
// In a node with an id of its own.
void cvgeom_AddTrace(Owned<Trace> trace, CurveSet &set);

// Adds a trace for each of its NURBS curves. The first that fails ends the run.
Status cvgeom_StrokeNurbsCurves(double tolerance, CurveSet &set);

// Joins traces whose ends meet into chains, as tracegraph_ResolveCrossings does.
void cvgeom_ResolveCrossings(CurveSet &set);

// Moving all traces, as TraceTransform.h does.

void cvgeom_Scale(CurveSet &set, double factor);
void cvgeom_TransformByFrame(FrameMapping direction, CurveSet &set, const CoordFrame &frame);
void cvgeom_Mirror(bool copy, CurveSet &set, MirrorPlane plane, const Vec3 &point);

// Moving the traces of a list, which may be the set's own. With a copy count of 0 they move themselves, if the set has
// any traces; else they stay, and copies moved once, twice, ... as far are added to the set. BadArgument for an empty
// list or a count below 0.

Status cvgeom_TranslateTraces(int copyCount, CurveSet &set, const Vec3 &vector, TraceList &list);
Status cvgeom_RotateTraces(int copyCount, CurveSet &set, const Vec3 &point, const Vec3 &axis, double angle,
                           TraceList &list);
// Nothing happens unless both the set and the list have traces.
void cvgeom_MirrorTraces(bool copy, CurveSet &set, MirrorPlane plane, const Vec3 &point, TraceList &list);
