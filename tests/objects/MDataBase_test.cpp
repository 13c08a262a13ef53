/*
 * Tests the object database together with its curves, surfaces, layers and the operations that
 * refer to curves. Tests put objects in through Add, edit them through the calls of the database,
 * and check the lists returned, the notices counted or the state read back. Random edits are
 * compared with two plain sets, and turned copies with their originals. Layers and objects are
 * also written to chunks and read again, at the end from damaged bytes. The construction grid is
 * tested by itself, without a database.
 */
#include "objects/MDataBase.h"

#include <gmock/gmock.h>

#include <set>

#include "cfiles/contact/projection/proj.h"
#include "cfiles/mesh/shapes.h"
#include "cfiles/trace/TraceMake.h"
#include "cfiles/trace/figures.h"
#include "cfiles/trace/near/TraceDistance.h"
#include "objects/ConstructionGrid.h"
#include "objects/ObjectChunks.h"
#include "objects/User.h"
#include "support/check.h"
#include "support/damage.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// The fixture is itself the MOperationLinks that the database is built with. So a test decides
// which operations exist, and sees in the two counters how often the database gave notice of
// changes.
class Objects : public testing::Test, public MOperationLinks {
 protected:
  // The pointer is borrowed from the database. It is still used after DeleteObjects, to restore
  // the object, but must not be used after RemoveObjects.
  MGraphic *Add(Owned<Trace> trace) { return &database.AddObject(database.CreateCurve(std::move(trace))); }
  MGraphic *Add(const Soup &soup) { return &database.AddObject(database.CreateSurface(MeshOf(soup))); }

  // The ring owns the operation, so a test can hold on to a reference to its regions.
  MopRecord &UseInOperation(const MopRegions &regions) {
    MopRecord &op = *ring_Append(operations, MakeOwned<MopRecord>())->data;
    mop_SetRegions(op, regions);
    return op;
  }

  std::vector<std::string> LayerNames() const {
    std::vector<std::string> names;
    for (const Owned<CLayer> &layer : layers.GetLayers()) names.push_back(layer->record->name);
    return names;
  }

  const OperationRing &GetOperations() const override { return operations; }
  void OnRegionsChanged() override { ++regionHints; }
  void OnSurfacesChanged() override { ++surfaceChanges; }

  User user;
  OperationRing operations;
  CLayerMan layers;
  // Declared after the layers it refers to, so it is built after them and destroyed before them.
  MDataBase database{layers, *this};
  int regionHints = 0, surfaceChanges = 0;
};

TEST_F(Objects, AreNamedByTheirShape) {
  // A line followed by an arc fits none of the special names, and so becomes a Curve.
  Owned<Trace> mixed = Polyline({{0, 0, 0}, {1, 0, 0}});
  trace_AppendArc(*mixed, {2, 1, 0}, {1, 2, 0});
  EXPECT_EQ(Add(Polyline({{0, 0, 0}, {1, 0, 0}}))->name, "Line0");
  EXPECT_EQ(Add(Rectangle({}, {1, 1, 0}))->name, "Polyline1");
  EXPECT_EQ(Add(trace_MakeArc3Points({}, {1, 1, 0}, {2, 0, 0}))->name, "Arc2");
  EXPECT_EQ(Add(Circle({}, 1))->name, "Circle3");
  EXPECT_EQ(Add(Polyline({{1, 2, 3}}))->name, "Point4");
  EXPECT_EQ(Add(std::move(mixed))->name, "Curve5");
  // Surfaces are numbered apart from curves, which share one count over their kinds from Line0 to
  // Curve5.
  EXPECT_EQ(Add(BoxSoup({{}, {1, 1, 1}}))->name, "Mesh0");
}

TEST_F(Objects, KnowTheirCentreAndStroke) {
  const CoordFrame frame = Random().Frame(100);
  const auto square = Add(Moved(*Rectangle({-1, -1, 0}, {1, 1, 0}), frame))->AsCurve()->GetRadiusOrCentreDistance();
  ASSERT_TRUE(square);
  EXPECT_TRUE(IsNear(square->centre, frame.origin));
  // The corners lie at 1, 1 from the centre, thus at the square root of 2.
  EXPECT_NEAR(square->radius, std::sqrt(2), 1e-9);
  MCurve *circle = Add(Moved(*Circle({}, 7), frame))->AsCurve();
  EXPECT_NEAR(circle->GetRadiusOrCentreDistance()->radius, 7, 1e-9);
  const StrokedPiece points = circle->StrokePieces(0.01).at(0);
  for (std::size_t i = 1; i < points.size(); ++i) {
    // A chord is farthest from its arc at its middle, so this is where the tolerance of the stroke
    // has to hold.
    EXPECT_NEAR(Distance(Midpoint(points[i - 1], points[i]), frame.origin), 7, 0.01);
  }
  EXPECT_FALSE(Add(Polyline({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}}))->AsCurve()->GetRadiusOrCentreDistance());
  EXPECT_THAT(Add(BoxSoup({{}, {1, 1, 1}}))->StrokePieces(0.1), IsEmpty());
  EXPECT_EQ(Add(FanSoup(5, 1, 8))->StrokePieces(0.1).size(), 1);
}

TEST_F(Objects, SelectionKeepsItsOrderAndTellsTheDifference) {
  MGraphic *a = Add(Circle({}, 1)), *b = Add(Circle({}, 2)), *c = Add(Circle({}, 3));
  database.SelectCurves({b, c});
  // The second a must not count again. As b was selected before, it keeps its place, and the order
  // becomes b, a and not the one asked for.
  ChangeTriple change = database.SelectCurves({a, b, a});
  EXPECT_THAT(std::tie(change.removed, change.kept, change.added),
              testing::FieldsAre(ElementsAre(c), ElementsAre(b), ElementsAre(a)));
  EXPECT_THAT(database.GetCurves().GetSelected(), ElementsAre(b, a));
  // Takes b out and appends c behind a, although c is named first.
  change = database.ToggleCurves({c, b});
  EXPECT_THAT(std::tie(change.removed, change.kept, change.added),
              testing::FieldsAre(ElementsAre(b), ElementsAre(a), ElementsAre(c)));
  EXPECT_THAT(database.GetCurves().GetSelected(), ElementsAre(a, c));
}

// Against two plain sets.
TEST_F(Objects, RandomEditsKeepStatesCountsAndBox) {
  Random random;
  std::set<MGraphic *> visible, selected;
  // Also holds the deleted objects, which can still be restored; those removed for good leave it.
  ObjectList all;
  for (int step = 0; step < Trials(3000); ++step) {
    ObjectList some;
    // May pick an object more than once, so the calls below get lists with duplicates, while the
    // sets are updated from `once`.
    for (int i = random.Int(0, 4); i > 0 && !all.empty(); --i) some.push_back(all[random.Int(0, all.size() - 1)]);
    const std::set<MGraphic *> once(some.begin(), some.end());
    switch (random.Int(0, 5)) {
      case 0:
        all.push_back(random.Chance() ? Add(Circle(random.Point(50), 2)) : Add(ShardsSoup(random, 50, 1)));
        visible.insert(all.back());
        break;
      case 1:
        database.ToggleCurves(some);
        database.ToggleSurfaces(some);
        for (MGraphic *object : once) {
          // A deleted object ignores the toggle. For the others, erase returns 0 when the object
          // was not selected, and then it is inserted.
          if (visible.contains(object) && !selected.erase(object)) selected.insert(object);
        }
        break;
      case 2:
        database.DeleteObjects(some, Force::No);
        for (MGraphic *object : once) {
          visible.erase(object);
          selected.erase(object);
        }
        break;
      case 3:
        database.RestoreObjects(some);
        // The selection is left alone: deleting took the object out of it, and restoring does not
        // bring that back.
        visible.insert(once.begin(), once.end());
        break;
      // Changes neither set, so it is the check of the box that notices a wrong move.
      case 4: database.TransformObjects(kSelectedObjects, MoveBy{random.Point(20)}); break;
      default:
        if (!random.Chance(0.1)) break;
        database.RemoveObjects(kSelectedObjects, Force::Yes);
        // The loop walks the old selection while `selected` is already empty. The pointers must
        // leave `all` too, or a later step would pick a removed object.
        for (MGraphic *object : std::exchange(selected, {})) {
          visible.erase(object);
          std::erase(all, object);
        }
    }
    const ObjectList nowVisible = database.GetObjects(kAllObjects), nowSelected = database.GetObjects(kSelectedObjects);
    // Multisets ignore the order but still show an object that is listed twice.
    ASSERT_EQ(std::multiset(nowVisible.begin(), nowVisible.end()), std::multiset(visible.begin(), visible.end()));
    ASSERT_EQ(std::multiset(nowSelected.begin(), nowSelected.end()), std::multiset(selected.begin(), selected.end()));
    ASSERT_EQ(database.GetObjectCount(), visible.size());
    ASSERT_EQ(geom_CountMeshes(database.GetPartGeometry()), database.GetSurfaceCount());
    // Compared exactly with a box put together anew, so one that stayed too large after a delete
    // would show.
    ASSERT_EQ(database.GetBoundingBox(), bbox_Union(database.GetPartGeometry().box, LentCurves(nowVisible).Get().box));
  }
}

TEST_F(Objects, AProjectionLastsUntilTheSurfacesChange) {
  MGraphic *box = Add(BoxSoup({{}, {10, 10, 5}}));
  Owned<MillToolRecord> tool;
  ASSERT_OK(MTOOL_Create({.diameter = 6, .fluteLength = 20, .totalLength = 50}, tool));
  Owned<Projection> projection;
  // An id that stays the same tells that the projection was kept and not built again.
  const auto builtAt = [&] {
    EXPECT_OK(proj_CreateOrUpdate(ProjectionMode::Grid, {0.01, 0.01}, *tool, database.GetPartGeometry(), projection));
    return projection->id;
  };
  const ObjectId first = builtAt();
  // Neither a selection nor a new curve touches the surfaces, so the projection has to stay and
  // the count remains at 1, from adding the box.
  database.SelectSurfaces({box});
  Add(Circle({}, 1));
  EXPECT_EQ(builtAt(), first);
  EXPECT_EQ(surfaceChanges, 1);
  // Moving the box is the second change of the surfaces, and makes the projection out of date.
  database.TransformObjects(kAllObjects, MoveBy{{0, 0, 1}});
  EXPECT_GT(builtAt(), first);
  EXPECT_EQ(surfaceChanges, 2);
}

// 1 on the left of the curve, -1 on its right, for a tool that comes from this direction.
int SideOf(const Vec3 &tool, const Trace &curve, const Vec3 &from) {
  // Tool and curve are both taken into a frame with this direction as its normal, where left and
  // right are well defined.
  CoordFrame table;
  EXPECT_OK(bs_FrameFromNormal(from, table.axes));
  return trace_SideOfPoint(ToLocal(table, tool), *trace_CopyInFrame(table, curve));
}

// Round a bar, on one of its faces, or in a drawing that is turned over: its copy is cut from above, too.
TEST_F(Objects, TurnedCopiesAreCutOnTheSideOfTheirOriginal) {
  Random random;
  const Vec3 axes[] = {kAxisX, kAxisY, kAxisZ};
  for (int trial = 0; trial < Trials(2000); ++trial) {
    const Vec3 from = axes[random.Int(0, 2)] * (random.Chance() ? 1 : -1), axis = axes[random.Int(0, 2)];
    CoordFrame face{random.Point(9), {}};
    ASSERT_OK(bs_FrameFromNormal(from, face.axes));
    // Half a unit outside both shapes used below, as the circle has the radius 2 and the polyline
    // runs along y = 2.
    const Vec3 tool = ToWorld(face, {0, 2.5});
    const Owned<Trace> curve = random.Chance() ? Circle({}, 2) : Polyline({{-3, 2}, {3, 2}, {3, -2}, {-3, -2}});
    const ObjectList original{Add(Moved(*curve, face))};

    const int angle = 15 * random.Int(-24, 24);
    // Half of the centres lie at the height of the face, without which the case of a turned
    // drawing would hardly come up.
    const Vec3 centre{random.Real(-9, 9), random.Real(-9, 9), random.Chance() ? face.origin.z : random.Real(-9, 9)};
    const RotateAbout step{centre, axis, angle * kRadiansPerDegree};
    // Among the steps of 15 degrees from -360 to 360, this holds for 180 and -180 only, and then
    // for a curve that faces up or down and turns about a level axis.
    const bool turnsDrawing = angle % 360 != 0 && angle % 180 == 0 && from.z != 0 && axis.z == 0;
    for (int copy = 1; copy <= 12; ++copy) {
      // Copy number n is turned by n steps, and the expected tool place and direction have to turn
      // as far.
      const auto turned = [&](const Vec3 &v) { return bs_RotateVector(v, axis, copy * step.angle); };
      // With the centre at another height the copy is no turned drawing, but a part cut from its
      // turned direction.
      const bool isDrawing = turnsDrawing && centre.z == face.origin.z;
      const OwnedObjects copies = objects_CopyTransformed(original, step, copy);
      // The copy of a drawing is looked at from the original direction. For even copies this makes
      // no difference, since two half turns bring the direction back.
      EXPECT_EQ(SideOf(centre + turned(tool - centre), *copies.at(0)->GetTrace(), isDrawing ? from : turned(from)),
                SideOf(tool, *original[0]->GetTrace(), from))
          << "trial " << trial << ": " << copy << " times " << angle;
    }
  }
}

TEST_F(Objects, OperationsFollowTheirCurves) {
  MGraphic *used = Add(Circle({}, 1)), *other = Add(Circle({}, 2)), *successor = Add(Circle({}, 3));
  // Stays valid through the edits below, and shows what they do to the operation.
  const MopRegionList &regions = *UseInOperation({used->GetTrace()}).regions;
  EXPECT_EQ(ConfirmModifyList({other}), ModifyAnswer::NotUsed);
  // The curve in use is listed twice, yet the user gets a single message.
  EXPECT_EQ(ConfirmModifyList({used, other, used}), ModifyAnswer::Refused);
  EXPECT_EQ(user.messages.size(), 1);
  database.SelectCurves({used, other});
  // Without force, the curve that the operation uses is left out and the rest of the list still
  // goes through.
  EXPECT_THAT(database.CutToClipboard(Force::No), ElementsAre(other));
  EXPECT_EQ(database.PasteFromClipboard().size(), 1);
  EXPECT_THAT(database.DeleteObjects({used, other}, Force::No), ElementsAre(other));

  const ObjectId before = regions.id;
  database.TransformList({used}, ScaleBy{{2, 2, 2}});
  // A greater id marks the regions as changed, although they still name the same curve.
  EXPECT_GT(regions.id, before);
  // The lists pair up by place: other gives way to used, and used to successor. The operation held
  // used alone, so it ends with successor alone.
  EXPECT_TRUE(ReplaceCurvesInOperations({other, used}, {used, successor}));
  EXPECT_THAT(regions.traces, ElementsAre(successor->GetTrace()));
  database.RemoveObjects(kAllCurves, Force::Yes);
  EXPECT_THAT(regions.traces, IsEmpty());
  // One each for the scaling, the replacement and the forced removal; the refused edits give none.
  EXPECT_EQ(regionHints, 3);
}

TEST_F(Objects, LayersHaveUniqueNamesAndOutliveTheirObjects) {
  for (const char *name : {"Default", " default ", "Top", "Top", "Top"}) layers.AddLayer({.name = name});
  // This is Top(1). Its number is not given out again, so TOP, which counts as the same name in
  // other letters, becomes TOP(3) after Top(2).
  layers.RemoveLayerAt(4);
  layers.AddLayer({.name = "TOP", .current = true});
  EXPECT_THAT(LayerNames(), ElementsAre("Default", "Default(1)", "default(2)", "Top", "Top(2)", "TOP(3)"));
  const std::string longName(200, 'x');
  layers.AddLayer({.name = longName});
  // The name is cut to 125 characters to make room for the three of "(1)", 128 in all.
  EXPECT_EQ(layers.AddLayer({.name = longName}).record->name, longName.substr(0, 125) + "(1)");

  MGraphic *deleted = Add(Circle({}, 1));
  database.DeleteObjects({deleted}, Force::No);
  layers.MergeImportedLayers({{.name = "top", .visible = false}, {.name = "Holes"}});
  // The layer name is matched without regard to case, so the circle lands on the hidden layer
  // "top".
  MGraphic *imported = database.AddTraces(ListOf(Circle({}, 1)), {{.name = "Hole", .layerName = "TOP"}}).at(0);
  EXPECT_TRUE(imported->IsHidden());
  layers.PurgeEmptyLayers(database);
  EXPECT_THAT(LayerNames(), ElementsAre("Default", "top"));
  // A deleted object does not keep its layer from being purged. It moves to the first layer, so
  // that it still has one if it is restored.
  EXPECT_EQ(deleted->layer, layers.GetLayerAt(0));
}

TEST_F(Objects, ComeBackFromTheirChunks) {
  Add(BoxSoup({{}, {1, 2, 3}}));
  // Being current, this layer receives the curve added next, which has to come back with its
  // colour and its lock against picking.
  layers.AddLayer({.name = "Second", .current = true, .selectable = false, .color = {1, 2, 3}, .value = 7});
  MGraphic *curve = Add(Circle({1, 2, 3}, 4));
  curve->name = std::string(40, 'n');
  curve->SetId(77);
  // Must not be written: a single curve is expected below.
  database.DeleteObjects({Add(Circle({}, 1))}, Force::No);
  OutputFile file;
  // The layers go first, because the readers of surfaces and curves need the finished list of
  // layers.
  ASSERT_OK(layers.WriteChunk(file));
  ASSERT_OK(objects_WriteSurfaces(file, database.GetObjects(kAllSurfaces), layers.GetLayers()));
  ASSERT_OK(objects_WriteCurves(file, database.GetObjects(kAllCurves), layers.GetLayers()));

  LayerList readLayers;
  OwnedObjects surfaces, curves;
  const auto read = [&](InputFile &input) {
    QX_TRY(CLayerMan::ReadChunk(input, readLayers));
    // Damaged bytes can give a list without layers, and the objects below need one to belong to.
    if (readLayers.empty()) return Status::ReadFailed;
    QX_TRY(objects_ReadSurfaces(input, readLayers, surfaces));
    return objects_ReadCurves(input, readLayers, curves);
  };
  InputFile input(file.Bytes());
  ASSERT_OK(read(input));
  EXPECT_TRUE(input.AtEnd());
  EXPECT_EQ(surfaces.at(0)->GetBoundingBox(), (BoundingBox{{}, {1, 2, 3}}));
  ASSERT_EQ(curves.size(), 1);
  EXPECT_EQ(Positions(*curves[0]->GetTrace()), Positions(*curve->GetTrace()));
  // Of the 40 letters, 31 come back.
  EXPECT_EQ(curves[0]->name, std::string(31, 'n'));
  EXPECT_EQ(curves[0]->GetId(), 77);
  EXPECT_EQ(curves[0]->GetDisplayColor(), (RgbColor{1, 2, 3}));
  EXPECT_FALSE(curves[0]->IsPickable());
  // Comes last, as `read` fills the same lists that the checks above look at.
  ExpectSurvivesDamage(file.Bytes(), read);
}

TEST(ConstructionGrid, SnapsInItsOwnPlane) {
  const CoordFrame frame = Random().Frame(50);
  ConstructionGrid grid{.snap = true, .spacing = 2, .frame = frame};
  const Along slanted(ToWorld(frame.axes, {1, 0, 1}));
  for (const auto &[u, node] : {std::pair{3.01, 4.0}, {-3.01, -4}, {2.9, 2}, {-0.9, 0}}) {
    // The point lies 5 above the plane and slides along the slant 1, 0, 1, which takes 5 off its
    // first coordinate and leaves u. With the spacing 2, 3.01 then goes to 4, 2.9 to 2, and 6.2 to
    // 6.
    EXPECT_TRUE(IsNear(grid.Snap(ToWorld(frame, {u + 5, 6.2, 5}), slanted), ToWorld(frame, {node, 6, 0})));
  }
  // The slanted line through the point meets the plane at 3, 1. The larger part, along the first
  // axis, is kept and the other dropped.
  EXPECT_TRUE(IsNear(
      grid.ConstrainToAxes(ToWorld(frame, {0, 0, 5}), Along(frame.axes.z), Along(ToWorld(frame.axes, {-3, -1, 5}))),
      ToWorld(frame, {3, 0, 0})));
  grid.spacing = 0;
  // Spacing 0 turns off the rounding but not the way into the plane: 5.3 - 5 = 0.3.
  EXPECT_TRUE(IsNear(grid.Snap(ToWorld(frame, {5.3, 0, 5}), slanted), ToWorld(frame, {0.3, 0, 0})));
  grid.FitToBox({{}, {100, 60, 10}});
  // The middle of the box, 50, 30, 5, becomes the origin of the grid.
  EXPECT_FALSE(grid.DiffersFrom({.spacing = 4, .extentX = 72, .extentY = 52, .frame = {{50, 30, 5}}}));
}

}  // namespace
