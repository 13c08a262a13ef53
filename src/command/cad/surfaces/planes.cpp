// Flat surfaces, and the box of surfaces around the part.
#include "cfiles/base/geometry/bs.h"
#include "cfiles/cad/CheckCoplanarity.h"
#include "cfiles/mesh/meshstock.h"
#include "cfiles/mesh/meshtransform.h"
#include "cfiles/nurbs/NlibFacet.h"
#include "cfiles/trace/TraceEdit.h"
#include "cfiles/trace/TraceStroke.h"
#include "cfiles/trace/regions/TraceRegions.h"
#include "cfiles/trace/regions/TraceTwins.h"
#include "command/base/steps/ObjectEdits.h"
#include "command/cad/BoundsDialogCmd.h"
#include "command/cad/DrawingCommand.h"
#include "command/cad/surfaces/SurfaceCommand.h"
#include "cppfiles/frame/handlers.h"
#include "objects/EngineContainers.h"

namespace {

class SurfaceRectPlaneCmd : public DrawingCommand {
  void Begin() override { SetSteps({PointStep(kFirstCorner), PointStep(kSecondCorner)}); }
  Status Build(Points p, TraceList &curves) const override { return AddRectangle(p[0], p[1], curves); }

  bool Execute() override {
    // Taken in plane coordinates, so a difference in height between the corners doesn't count
    // towards the size.
    const Vec3 size = InPlane(points[1]) - InPlane(points[0]);
    TraceList outline;
    // Corners on one line along either axis span no area and are refused: 4 by 0 gives 0. Build
    // runs only after that test and fills the outline that is read below.
    if (std::abs(size.x * size.y) < Square(kPointTolerance) || Build(points, outline) != Status::Ok) return false;
    // Room for four corners and the first one repeated; the outline may not have more points than
    // this, as the copying doesn't check.
    std::array<Vec3, 5> corners;
    std::ranges::transform(*outline.head->trace, corners.begin(), &TracePoint::position);
    newObjects.push_back(part.database.CreateSurface(mesh_CreateQuad(corners)));
    newObjects.back()->AddKindFlags(kKindPlane);
    return true;
  }
};

// The curves that lie in others are the holes.
class SurfacePlaneFromCurvesCmd : public SurfaceCommand {
  void Begin() override {
    SetSteps({CurvesStep({62386, "Pick planar curve(s) and hit right mouse button when done"})});
    TakeSelection(Selected::AllAtOnce);
  }

  // Some results other than Ok also count as success. They are turned into Ok here because Execute
  // takes nothing else and would throw the surface away.
  Status Build() override {
    const Status status = BuildFace();
    return Succeeded(status) ? Status::Ok : status;
  }

  // Works flat: the curves are brought into the local frame of their plane, made into regions and
  // nested there, and the finished mesh is moved back to the world. The same frame has to serve
  // both ways.
  Status BuildFace() {
    CoordFrame plane;
    QX_TRY(FindPlane(plane));
    TraceList regions;
    const LentCurves chosen(PickedObjects());
    // The steps below move and flatten the curves, so they work on a copy and leave the picked
    // ones as they are.
    TraceList flat = trace_CopyTraceList(chosen.GetTraces());
    trace_TransformTraceList(FrameMapping::ToLocal, plane, flat);
    // Curves from parallel planes still differ in height here. Setting them to 0 brings them all
    // into the plane of the first.
    trace_SetZTraceList(0, flat);
    const double tolerance = bs_GetTolerance(Tolerance::General);
    QX_TRY(trace_PrepareRegions({}, tolerance, flat, regions));
    trace_DropDoubles(DoubleHeights::Any, regions);
    // Arcs become chords within the tolerance before the nesting, so the tree and the face are
    // built from straight pieces.
    trace_StrokeArcsInList(tolerance, regions);
    NestTree tree;
    tracenest_MakeNodes(regions, tree);
    tracenest_BuildTree(tree);
    tracenest_SplitIntoRegions(tree);
    Owned<Mesh> mesh;
    QX_TRY(NlibInterface_CreatePlanarFace(kPointTolerance, tree, tracenest_GetNodeListBoundingBox(tree), mesh));
    mesh_TransformByFrame(FrameMapping::ToWorld, *mesh, plane);
    return AddMesh(std::move(mesh));
  }

  // Finds the plane of the first curve. The others may lie in parallel planes.
  Status FindPlane(CoordFrame &plane) const {
    std::vector<CurveSpan> spans;
    for (const Pick &each : picks) {
      spans.push_back(CheckCoplanarity_PlanarKind(*each.object->GetTrace()));
      // Gives each span the origin of the first, so that the distance between parallel planes
      // drops out of the comparison and only their directions have to agree.
      spans.back().origin = spans.front().origin;
    }
    QX_TRY(CheckCoplanarity_CommonPlane(spans, plane));
    // Builds the axes anew from the normal, turned to the side the construction plane faces, so
    // the direction in which a curve was drawn doesn't decide which way the surface looks.
    return bs_FrameFromNormal(Upwards(plane.axes.z), plane.axes);
  }
};

class SurfacePartingPlaneCmd : public BoundsDialogCmd {
  Status Build(const BoundingBox &rectangle) override {
    Owned<Geom> plane;
    QX_TRY(geom_CreatePartingPlane(rectangle, plane));
    newObjects = part.database.CreateSurfaces(std::move(plane->meshes));
    return Status::Ok;
  }
};

// Runs without steps of its own: it hands the finished surfaces to AddObjectsCmd. If the box can't
// be made, it returns and adds nothing.
void AddBoundingBox() {
  Owned<Geom> box;
  if (!Succeeded(geom_CreateBoxStock(Doc().GetGeometryBoundingBox(), {}, box))) return;
  Start<AddObjectsCmd>(Doc().database.CreateSurfaces(std::move(box->meshes)));
}

const Command kCommands[] = {
    Declare<SurfaceRectPlaneCmd>({.id = 33108, .name = "Rectangular Plane", .prompt = "Create Rectangular Plane"}),
    Declare<SurfacePlaneFromCurvesCmd>(
        {.id = 33109, .name = "Plane from Curves", .prompt = "Create Plane from Curves"}),
    Declare<SurfacePartingPlaneCmd>(
        NeedingPart({.id = 33242, .name = "Parting Plane", .prompt = "Create Parting Plane"})),
    Command({.id = 33243,
             .name = "Bounding Box",
             .prompt = "Create a box of surfaces around the part",
             .enabled = [] { return Doc().GetSurfaceCount() > 0; },
             .run = AddBoundingBox})};

}  // namespace
