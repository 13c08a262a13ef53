/*
 * Expands the model space of a drawing into curves and meshes, each with a record of its name,
 * colour and layer. When the unit has a scale, Read first has everything measured in the drawing's
 * own numbers, lets ScaleOf settle the factor, and then builds the objects at that size with a
 * fresh scanner. A scan adds up what the nested blocks would come to before it walks them again to
 * convert their entities, and the overloads of Add store each object together with its record. An
 * OdError thrown on the way ends in the catch of Read, as a status and a text.
 */
#include "Interfaces/drawing/DwgImporter.h"

#include <algorithm>
#include <map>

#include "Interfaces/drawing/dumpers.h"
#include "cfiles/base/host/appsup.h"
#include "cfiles/base/host/progress.h"
#include "cfiles/base/util.h"
#include "cfiles/trace/TraceMeasure.h"
#include "kits/drawing/Placement.h"

namespace {

// Layer names are cut to the same length in the records of the objects and in the table of layers,
// so that they still match.
constexpr std::size_t kLongestName = 253, kDeepestNesting = 100;
constexpr double kLongestInMillimetres = 1e4;
// The texts of the errors spell out both limits, so they must change with these numbers.
constexpr std::int64_t kMostEntities = 10'000'000;
constexpr std::int64_t kMostPoints = 2 * kMostEntities;  // stroked curves have many

// The blocks that are being expanded, the outermost first.
class Nesting {
 public:
  explicit Nesting(const OdDbDatabase &database) : drawing(database) {}

  // Calls `expand` with the block, unless that is missing, holds itself or lies too deep.
  template <class Expand>
  void Enter(const OdDbBlockReference &reference, Expand &&expand) {
    // CheckExpansion and the conversion both enter here, so they leave out the same blocks. The
    // whole chain is searched: a block is passed over when it comes up again at any depth within
    // itself, but two references to it side by side both expand.
    if (reference.block < 0 || open.size() == kDeepestNesting || std::ranges::count(open, reference.block) > 0) return;
    open.push_back(reference.block);
    expand(drawing.blocks[reference.block]);
    open.pop_back();
  }

 private:
  const OdDbDatabase &drawing;
  std::vector<int> open;
};

// A count of zero or less means one copy. The count and the conversion must both use these two
// functions, or the limit would be tested against another number of copies than is made.
int ColumnsOf(const OdDbBlockReference &reference) { return std::max(reference.columns, 1); }
int RowsOf(const OdDbBlockReference &reference) { return std::max(reference.rows, 1); }

// The size of the shape, counted in entities of a few points.
template <class Shape>
double WeightOf(const Shape &shape) {
  // The members of the shape pick the line at compile time. A polyline of 20 vertices weighs 1 +
  // 20 / 8 = 3, in whole numbers; a text of size 10 weighs 1 + 4 * 10 = 41.
  if constexpr (requires { shape.vertices; }) return 1 + shape.vertices.size() / 8;
  if constexpr (requires { shape.fitPoints; }) return 1 + shape.controlPoints.size() + shape.fitPoints.size();
  if constexpr (requires { shape.majorAxis; }) return 16;
  if constexpr (requires { shape.text; }) return 1 + 4 * shape.text.size();
  return 1;
}

// Adds to `total` what the block would come to, and throws if the total is too much, before any of it is made.
void CheckExpansion(const OdDbBlockTableRecord &block, double copies, Nesting &nesting, double &total) {
  // Every copy costs one even if the block has no entities, so a huge array of an empty block
  // counts too. The numbers are doubles because the product of nested arrays could overflow an
  // integer.
  total += copies;
  for (const OdDbEntity &entity : block.entities) {
    total += copies * std::visit([](const auto &shape) { return WeightOf(shape); }, entity.shape);
    // Stops the walk as soon as the limit is passed, so blocks that multiply through nesting are
    // not followed to their end. For a block of 20 points in an array of 1000 by 1000, the total
    // passes 10 million at the ninth point.
    if (total > kMostEntities) break;
    const auto *reference = std::get_if<OdDbBlockReference>(&entity.shape);
    if (!reference) continue;
    nesting.Enter(*reference, [&](const OdDbBlockTableRecord &inner) {
      CheckExpansion(inner, copies * ColumnsOf(*reference) * RowsOf(*reference), nesting, total);
    });
  }
  if (total > kMostEntities)
    throw OdError("The drawing has more than 10 million entities, including those of its blocks.");
}

bool IsText(const OdDbEntity &entity) {
  return std::visit(
      [](const auto &shape) {
        return requires { shape.text; };
      },
      entity.shape);
}

class DwgScanner {
 public:
  // What was not asked for stays null, and the walk takes that as the sign to skip its converters.
  DwgScanner(const OdDbDatabase &database, HWContent content, bool metric) : drawing(database), nesting(database) {
    if (content != HWContent::Curves) made.surfaces = geom_Create(metric, GeomSource::Built);
    if (content != HWContent::Surfaces)
      made.curves = cvgeom_Create(metric ? CurveUnits::Millimetres : CurveUnits::Inches, CurveSource::Built);
  }

  HWImport Scan(const DwgPlace &place) {
    double total = 0;
    CheckExpansion(drawing.modelSpace, 1, nesting, total);
    const Progress progress("Scanning File", total);
    // The model space has no reference that could own the mesh of its faces, so its first entity
    // does; front() needs the test.
    if (!drawing.modelSpace.entities.empty())
      ConvertBlock(drawing.modelSpace, drawing.modelSpace.entities.front(), place);
    // From here on null means that nothing was found, which Read relies on. The result is moved
    // out, so a scanner serves for one Scan.
    if (made.surfaceAttributes.empty()) made.surfaces.reset();
    if (made.curveAttributes.empty()) made.curves.reset();
    return std::move(made);
  }

  bool hasUnreadable = false;  // objects

 private:
  using Entity = const OdDbEntity &;
  using Place = const DwgPlace &;

  // The mesh of its faces has the colour and the layer of `owner`.
  void ConvertBlock(const OdDbBlockTableRecord &block, Entity owner, Place place) {
    // Tested here as well as in the loop, which an array of an empty block would never get into.
    if (appsup_CheckAbort()) throw OdError("", Status::Aborted);
    for (Entity entity : block.entities) {
      if (appsup_CheckAbort()) throw OdError("", Status::Aborted);
      ProgressBar_StepIt();
      ConvertEntity(entity, place);
    }
    // 3D faces have no converter in ConvertEntity; they are gathered here, once for each copy of
    // the block.
    if (made.surfaces) Add(DwgImport_BuildFaceMesh(block, place), "3DFaceMesh", owner);
  }

  void ConvertEntity(Entity entity, Place place) {
    hasUnreadable |= std::holds_alternative<std::monostate>(entity.shape);
    if (const auto *reference = std::get_if<OdDbBlockReference>(&entity.shape))
      BlockReferenceDumper(*reference, entity, place);
    if (made.curves) ConvertCurve(entity, place);
    if (!made.surfaces) return;
    Convert<OdDbPolyFaceMesh>(PolyFaceMeshDumper, "Mesh", entity, place);
    Convert<OdDbPolygonMesh>(PolygonMeshDumper, "PolyMesh", entity, place);
  }

  void ConvertCurve(Entity entity, Place place) {
    Convert<OdDbLine>(LineDumper, "Line", entity, place);
    Convert<OdDbPoint>(PointDumper, "Vertex", entity, place);
    Convert<OdDbCircle>(CircleDumper, "Circle", entity, place);
    Convert<OdDbArc>(ArcDumper, "Arc", entity, place);
    Convert<OdDbEllipse>(EllipseDumper, "Ellipse", entity, place);
    Convert<OdDbSpline>(SplineDumper, "Spline", entity, place);
    Convert<OdDbPolyline>(LwPolylineDumper, "LWPolyLine", entity, place);
    Convert<OdDb2dPolyline>(Polyline2dDumper, "2dPolyLine", entity, place);
    Convert<OdDb3dPolyline>(Polyline3dDumper, "3dPolyLine", entity, place);
    Convert<OdDbText>(TextDumper, "Text", entity, place);
    Convert<RText>(TextDumper, "Rtext", entity, place);
    Convert<OdDbMText>(MTextDumper, "MText", entity, place);
  }

  // A variant holds one shape, so of the calls in a row at most one runs its dumper. What the
  // dumper returns picks the overload of Add.
  template <class Shape, class Dumper>
  void Convert(Dumper dumper, std::string_view stem, Entity entity, Place place) {
    if (const Shape *shape = std::get_if<Shape>(&entity.shape)) Add(dumper(*shape, place), stem, entity);
  }

  void BlockReferenceDumper(const OdDbBlockReference &reference, Entity entity, Place place) {
    nesting.Enter(reference, [&](const OdDbBlockTableRecord &block) {
      for (int row = 0; row < RowsOf(reference); ++row) {
        for (int column = 0; column < ColumnsOf(reference); ++column) {
          DwgPlace inner = place;
          // The product applies the right side first: from the block into the one that holds it,
          // then on into the world. The copy of `place` hands down the tolerance and
          // `onlyMeasures`.
          inner.toWorld = place.toWorld * OdBlockTransform(reference, block.basePoint, column, row);
          ConvertBlock(block, entity, inner);
        }
      }
    });
  }

  // An object and its record come together, or neither does.
  void Add(Owned<Trace> trace, std::string_view stem, Entity entity) {
    if (!trace) return;
    // CheckExpansion can't foresee how many points stroking gives, so they are counted as they
    // come, over the whole scan.
    points += std::distance(trace->begin(), trace->end());
    if (points > kMostPoints)
      throw OdError("The drawing has more than 20 million points, including those of its blocks.");
    cvgeom_AddTrace(std::move(trace), *made.curves);
    made.curveAttributes.push_back(RecordOf(stem, entity));
  }

  void Add(TraceList traces, std::string_view stem, Entity entity) {
    // Each outline is an object of its own: a first text with three outlines gives Text1, Text2
    // and Text3.
    for (TraceListNode &node : traces) Add(std::move(node.trace), stem, entity);
  }

  void Add(Owned<Mesh> mesh, std::string_view stem, Entity entity) {
    if (!mesh) return;
    geom_AddMesh(std::move(mesh), *made.surfaces);
    made.surfaceAttributes.push_back(RecordOf(stem, entity));
  }

  RhinoObjectInfo RecordOf(std::string_view stem, Entity entity) {
    std::string name(stem);
    // A new stem starts at 0 in the map, so the first name ends in 1. The keys are views and own
    // no characters, so a stem must outlive the scanner, as the literals passed here do.
    if (stem != "Vertex" && stem != "3DFaceMesh") name += std::to_string(++counters[stem]);
    return {.color = entity.color,
            .name = std::move(name),
            .layerName = entity.layer.substr(0, kLongestName),
            .colorByLayer = true,
            .isText = IsText(entity)};
  }

  const OdDbDatabase &drawing;
  Nesting nesting;
  HWImport made;
  std::int64_t points = 0;
  std::map<std::string_view, int> counters;
};

ImportedLayerTable LayersOf(const OdDbDatabase &drawing) {
  ImportedLayerTable layers;
  for (const auto &[name, color] : drawing.layers) {
    layers.push_back({name.substr(0, kLongestName), color == RgbColor{0, 0, 0} ? kColorOfPlainEntity : color});
  }
  return layers;
}

BoundingBox BoxOf(const HWImport &made) {
  BoundingBox box;
  if (made.curves) box = trace_GetListBoundingBox(made.curves->traces);
  return made.surfaces ? bbox_Union(box, geom_GetBBox(*made.surfaces)) : box;
}

}  // namespace

Status DwgImporter::ReadFile(const std::string &path) {
  InputFile file;
  if (file.Open(path) == Status::Ok) return Read(file);
  errorText = "The drawing cannot be opened.";
  return Status::CannotOpenFile;
}

double DwgImporter::ScaleOf(const BoundingBox &box) const {
  // For a metric drawing with a scale of 1000, a box 8 units long comes to 8000 mm and keeps the
  // scale; one of 12 units would be 12000 mm, so its numbers are taken as they are. Without a
  // valid box the size is 0 and the unit's scale stands.
  const Vec3 size = bbox_IsValid(box) ? bbox_Size(box) * unit.scale : Vec3{};
  const double longest = std::max({size.x, size.y, size.z});
  return longest * (metric.value_or(usuallyMetric) ? 1 : kMillimetresPerInch) <= kLongestInMillimetres ? unit.scale : 1;
}

Status DwgImporter::Read(InputFile &file) try {
  const Abortable busy;
  const OdDbDatabase drawing = OdDb_Read(file);
  const bool isMetric = drawing.metric.value_or(usuallyMetric);
  // The first scan works before scaling, so a scale below 1 loosens its tolerance: 0.001 at a
  // scale of 0.001 becomes 1. A scale above 1 leaves it alone.
  const double fine = isMetric ? tolerance.millimetre : tolerance.inch,
               coarse = fine / std::min(drawing.unit.scale, 1.0);
  metric = drawing.metric;
  unit = drawing.unit;
  if (unit.scale != 1) {
    // Measures all content, so that curves and surfaces read separately from one drawing get the
    // same scale.
    drawn = BoxOf(DwgScanner(drawing, HWContent::All, isMetric).Scan({.tolerance = coarse, .onlyMeasures = true}));
  }
  scale = ScaleOf(drawn);
  DwgScanner scanner(drawing, content, isMetric);
  HWImport made = scanner.Scan({{kAxisX * scale, kAxisY * scale, kAxisZ * scale}, fine});
  const bool isEmpty = !made.curves && !made.surfaces;
  // An empty result alone is no failure. This reason is given only when everything was asked for,
  // since otherwise the model space may hold objects of the other kind.
  if (isEmpty && scanner.hasUnreadable && content == HWContent::All) {
    throw OdError(
        "The model space has only objects that can't be read, such as solids or hatches.  Export solids as STEP.");
  }
  if (isEmpty && drawing.showsOnLayout && content != HWContent::Surfaces) {
    throw OdError("Everything in the drawing is on a layout, and only the model space can be read.");
  }
  // Assigned after the last check, so a failed read puts no partial objects here. The cast limits
  // the assignment to the results and leaves the settings as they are.
  static_cast<HWImport &>(*this) = std::move(made);
  layers = LayersOf(drawing);
  return Status::Ok;
} catch (const OdError &error) {
  errorText = error.what();
  return error.status;
}
