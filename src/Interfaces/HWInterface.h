// What the readers of IGES and STEP share: the way from the translator kit's entities to faces, meshes and traces.
// Whatever takes long gives Aborted on cancel.
#pragma once

#include "cfiles/mesh/ImportRecords.h"
#include "cfiles/mesh/geom.h"
#include "cfiles/trace/cvgeom.h"
#include "kits/hwnlib/HwNlib.h"

enum class HWContent { Surfaces = 1, Curves = 2, All = 3 };  // points count as curves

// After reading, the records go with the faces and with the points and NURBS curves; once the result is converted, with
// the meshes and the traces.
struct HWImport {
  Owned<Geom> surfaces;  // either is null when the file has none, or none were asked for
  Owned<CurveSet> curves;
  ImportAttributes surfaceAttributes, curveAttributes;
  int missingFaces = 0;     // the tool would cut there: tell the user "%d faces missing"
  bool onlySolids = false;  // then the meshes close, or a face is missing or wrong
  bool lostPlaces = false;  // a unit, a placement or a file that it names was not followed
};

inline constexpr RgbColor kColorOfPlainEntity{192, 192, 192};

// From the kit, with a record for each.

// The points as traces, then the curves.
void HWInterface_ConvertCurves(std::vector<HwNlibPoint> points, std::vector<HwNlibCurve> curves, CurveSet &set,
                               ImportAttributes &attributes);
// A surface without loops gets that of its parameter rectangle.
Status HWInterface_ConvertTrimmedSurfaces(std::vector<HwNlibTrimmedSurface> surfaces, Geom &geom,
                                          ImportAttributes &attributes);

// Gives each trimmed face that the geometry itself owns clean, closed loops in its parameter plane, whatever gaps and
// crossings the file has and whether it gives them there or in space. A face may become several, and its record with
// it. One that fails goes, and counts in Geom::missingFaces; one without an area just goes.
Status HWInterface_RebuildTrimmedFaces(double tolerance, Geom &geom, ImportAttributes &attributes);
// For one of them; Degenerate when it has no area.
Status HWInterface_RebuildTrimmedFace(double tolerance, NurbsFace &face, NurbsFaces &rebuilt);
// Stretches the parameters of the surface and its trims until each runs from 0 to the length of the surface's longest
// line that way, so that lengths mean about the same in the parameter plane as in space. Degenerate without a length.
Status HWInterface_ScaleParameters(NurbsFace &face);

// To traces and meshes. What gets none loses its record.

Status HWInterface_FacetCurves(double tolerance, CurveSet &set, ImportAttributes &attributes);
Status HWInterface_FacetFaces(double tolerance, Geom &geom, ImportAttributes &attributes);
// Both, where there are any; then the count of missing faces is complete, and logged.
Status HWInterface_FacetAll(double tolerance, HWImport &import);

// The second half of reading a file: the kit's lengths times `scale` are millimetres or inches, as is the tolerance.
Status HWInterface_CreateObjects(HwNlibModel model, HWContent content, bool metric, double scale, double tolerance,
                                 HWImport &import);
