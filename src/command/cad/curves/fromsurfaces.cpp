// Curves from the triangles of surfaces: the outlines of level areas, and edges.
#include "cfiles/cad/CADOutline.h"
#include "cfiles/mesh/insideout.h"
#include "cfiles/mesh/meshcurves.h"
#include "cfiles/trace/TraceEdit.h"
#include "command/cad/DrawingCommand.h"
#include "cppfiles/frame/handlers.h"
#include "cppfiles/view/CLumView.h"

namespace {

class FromSurfacesCommand : public InteractiveCommand {
 protected:
  ObjectList surfaces;

  virtual TraceList Extract() const = 0;

  TraceList Fitted(TraceList curves) const {
    if (part.settings.fitArcsToCurves) {
      for (TraceListNode &curve : curves) CADOutline_Fit(part.GetPartTolerance(), curve.trace);
    }
    return curves;
  }

  bool Execute() override {
    const CWaitCursorGuard wait;
    newObjects = part.database.CreateCurves(Extract());
    return !newObjects.empty();
  }
};

// A level area faces straight up or down. Seen from outside the part, its outlines have the material on their left, so
// that a new profile keeps off it.
class FlatAreasCommand : public FromSurfacesCommand {
  TraceList Extract() const override {
    const MeshMark insideOut = geom_MarkInsideOut(part.database.GetPartGeometry());
    TraceList outlines;
    for (const MGraphic *surface : surfaces) {
      TraceList own;
      MarkedOutlines turned{insideOut, {}};
      mesh_ExtractFlatAreaBoundaries(nullptr, *surface->GetMesh(), own, &turned);
      bslist_AppendList(Fitted(std::move(own)), outlines);
      TraceList reversed = Fitted(std::move(turned.list));
      trace_ReverseTraceList(reversed);
      bslist_AppendList(std::move(reversed), outlines);
    }
    return outlines;
  }
};

class CR_AllFlatAreaRegionsCmd : public FlatAreasCommand {
  void Begin() override {
    surfaces = part.database.GetObjects(kAllSurfaces);
    Execute();
    Finish();
  }
};

// Takes the flat areas of the first selected surface, or of the nearest one under the click.
class CR_FlatAreaRegionCmd : public FlatAreasCommand {
  void Begin() override {
    SetSteps({{{62611, "Pick flat area"}, {62612, "Invalid flat area!"}, InputMode::Pick, false}});
    if (const ObjectList &selected = part.database.GetSurfaces().GetSelected(); !selected.empty()) Outline(selected);
  }
  void OnInput(CommandInput input) override {
    if (input != CommandInput::Click) return ShowStepError();
    Outline(PickByRay(CLumView::Get().GetCamera(), lastPixel, part.database.GetObjects(kAllSurfaces)));
  }
  void Outline(const ObjectList &candidates) {
    if (candidates.empty()) return ShowStepError();
    surfaces = {candidates.front()};
    Advance();
  }
};

// Takes all edges of the selected surfaces; of a surface with an open border only that border. Of a clicked surface it
// takes the edge that was hit, or all when none was.
class CR_ExtractEdgeCurvesCmd : public FromSurfacesCommand {
  void Begin() override {
    SetSteps({PickStep(PickMode::Single, kKindSurface, {62579, "Pick a surface to extract edges from"},
                       {62355, "Invalid edge"})});
    surfaces = part.database.GetSurfaces().GetSelected();
    if (!surfaces.empty()) Advance();
  }
  void OnInput(CommandInput input) override {
    surfaces = GetPickedObjects();
    FromSurfacesCommand::OnInput(input);
  }

  TraceList Extract() const override {
    TraceList edges;
    for (const MGraphic *surface : surfaces) {
      TraceList own;
      for (const EdgeCurves kind : {EdgeCurves::Boundary, EdgeCurves::Feature}) {
        if (own.empty()) mesh_ExtractEdgeCurves(kind, *surface->GetMesh(), own);
      }
      bslist_AppendList(std::move(own), edges);
    }
    return Fitted(GetPickedObjects().empty() ? std::move(edges) : HitOrAll(std::move(edges)));
  }

  TraceList HitOrAll(TraceList edges) const {
    for (TraceListNode &edge : edges) {
      if (!PickTrace(CLumView::Get().GetCamera(), lastPixel, *edge.trace)) continue;
      TraceList hit;
      trace_AppendToList(std::move(edge.trace), hit);
      return hit;
    }
    return edges;
  }
};

bool HasSurface() { return Doc().GetSurfaceCount() > 0; }

const Command kCommands[] = {
    DeclareShowing<CR_AllFlatAreaRegionsCmd>({.id = 33145,
                                              .name = "All Flat Area Regions",
                                              .prompt = "Create regions around all flat areas",
                                              .enabled = HasSurface}),
    DeclareShowing<CR_FlatAreaRegionCmd>({.id = 33144,
                                          .name = "Single Flat Area Region",
                                          .prompt = "Create regions around the flat areas of a surface",
                                          .enabled = [] { return Doc().GetSurfaceCount() > 1; }}),
    DeclareShowing<CR_ExtractEdgeCurvesCmd>({.id = 33104,
                                             .name = "Extract Edge Curves",
                                             .prompt = "Create curves from the edges of surfaces",
                                             .enabled = HasSurface})};

}  // namespace
