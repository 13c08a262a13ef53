/*
 * Sorts the objects of a loaded model by kind: breps and meshes become a geometry of meshes,
 * points and curves a set of traces. Beside each of the two runs a list of attribute records
 * matched by position, so a shape and its record must be added or skipped together. The unit scale
 * is applied first, since everything after it compares lengths with the tolerance. The converters
 * move geometry out of the model as they go, which leaves it used up afterwards.
 */
#include "Interfaces/Rhino2Interface.h"

#include <map>

#include "cfiles/base/host/appsup.h"
#include "cfiles/base/host/progress.h"
#include "cfiles/mesh/MESHFaceSet.h"
#include "cfiles/trace/TraceMake.h"

namespace {

using enum CurveUnits;

constexpr std::size_t kLongestName = 253;
// Has no entry in kUnits: its scale comes from the model itself.
constexpr int kCustomUnit = 11;
constexpr RgbColor kNoColor{128, 128, 128};

// By the file's unit number: the family, and how many of its millimetres or inches make one unit.
// A length of 2 in unit 9 becomes 24 inches.
const std::map<int, Rhino2Units> kUnits{
    {1, {Millimetres, 1e-3}}, {2, {Millimetres, 1}},    {3, {Millimetres, 10}},    {4, {Millimetres, 1e3}},
    {5, {Millimetres, 1e6}},  {6, {Inches, 1e-6}},      {7, {Inches, 1e-3}},       {8, {Inches, 1}},
    {9, {Inches, 12}},        {10, {Inches, 63360}},    {12, {Millimetres, 1e-7}}, {13, {Millimetres, 1e-6}},
    {14, {Millimetres, 100}}, {15, {Millimetres, 1e4}}, {16, {Millimetres, 1e5}},  {19, {Inches, 36}}};

ON_Material Rhino2Interface_GetObjectMaterial(const ON_Model &model, const ON_3dmObjectAttributes &attributes) {
  const ON_Layer *layer = ON_EntryAt(model.layers, attributes.layer);
  // The object's own index counts only when its source says so; otherwise the layer decides, and
  // -1 stands for no layer.
  const int index = attributes.materialSource == ON_Source::Object ? attributes.material : layer ? layer->material : -1;
  const ON_Material *material = ON_EntryAt(model.materials, index);
  return material ? *material : ON_Material{};
}

RgbColor Rhino2Interface_GetObjectColor(const ON_Model &model, const ON_3dmObjectAttributes &attributes) {
  const ON_Layer *layer = ON_EntryAt(model.layers, attributes.layer);
  switch (attributes.colorSource) {
    case ON_Source::Layer: return layer ? layer->color : kNoColor;
    case ON_Source::Object: return attributes.color;
    case ON_Source::Material: return Rhino2Interface_GetObjectMaterial(model, attributes).diffuse;
    default: return kNoColor;
  }
}

RhinoObjectInfo RecordOf(const ON_Model &model, const ON_3dmObjectAttributes &attributes) {
  const bool byLayer = attributes.colorSource == ON_Source::Layer;
  // With a colour by layer the record keeps the object's own colour and leaves the layer's to the
  // flag. FaceOf is given the resolved colour instead.
  return {.color = byLayer ? attributes.color : Rhino2Interface_GetObjectColor(model, attributes),
          .level = attributes.layer,
          .name = attributes.name.substr(0, kLongestName),
          .colorByLayer = byLayer};
}

// Calls `take` with each object of one kind.
template <class Shape, class Take>
Status ForEach(ON_Model &model, Take &&take) {
  for (ON_Object &object : model.objects) {
    // Asked once before each object, of whatever kind, so a cancel takes effect between objects.
    // What `take` has already added stays.
    if (appsup_CheckAbort()) return Status::Aborted;
    if (auto *shape = std::get_if<Shape>(&object.geometry)) take(*shape, object.attributes);
  }
  return Status::Ok;
}

Owned<NurbsFace> FaceOf(ON_BrepFace source, RgbColor color) {
  Owned<NurbsFace> face = NlibInterface_CreateFace();
  // A face without loops covers its whole surface.
  face->untrimmed = source.loops.empty();
  face->surface.surface = std::move(source.surface);
  face->material.color = color;
  for (ON_Curve &loop : source.loops) {
    TrimLoop &trims = face->loops.emplace_back();
    for (NlibCurve &segment : loop.segments) trims.edges.push_back({{std::move(segment)}});
  }
  return face;
}

// Each face gets its own record: a brep of six sound faces adds six, all with the attributes of
// the brep.
Status Rhino2Interface_ConvertBreps(ON_Model &model, Geom &geom, ImportAttributes &records) {
  return ForEach<ON_Brep>(model, [&](ON_Brep &brep, const ON_3dmObjectAttributes &attributes) {
    for (ON_BrepFace &face : brep.faces) {
      if (E_surdef(face.surface) != Status::Ok) {  // it was placed beyond all numbers
        ++geom.missingFaces;
        continue;
      }
      geom_AddFace(FaceOf(std::move(face), Rhino2Interface_GetObjectColor(model, attributes)), geom);
      records.push_back(RecordOf(model, attributes));
    }
  });
}

// Null when no triangle has an area.
Owned<Mesh> Rhino2Interface_ConvertMesh(ON_Mesh source) {
  // One vertex that isn't finite drops the whole mesh, even if no face uses it.
  if (!std::ranges::all_of(source.vertices, IsFinite)) return nullptr;
  FaceSet faces(source.faces.size());
  // The merged number of each source vertex, or -1 until a face first needs it. Each vertex is
  // thus looked up once, and unused ones never reach the face set.
  std::vector<int> numbers(source.vertices.size(), -1);
  const auto add = [&](std::initializer_list<int> corners) {
    for (const int corner : corners) {
      if (numbers[corner] < 0) numbers[corner] = mesh_FindOrAddPoint(faces, source.vertices[corner]);
      array_Append(numbers[corner], faces.triples);
    }
  };
  for (const auto &[a, b, c, d] : source.faces) {
    const std::vector<Vec3> &at = source.vertices;
    // A triangle is stored as a quad that repeats its third corner.
    if (c == d) {
      add({a, b, c});
    } else if (Distance(at[b], at[d]) >= Distance(at[a], at[b])) {
      add({a, b, c, a, c, d});
    } else {
      add({b, c, d, b, d, a});
    }
  }
  // Frees the source before the mesh is built, so that both needn't fit in memory together.
  source = {};
  Owned<Mesh> mesh;
  return MESHFaceSet_CreateMesh("", std::move(faces), mesh) == Status::Ok ? std::move(mesh) : nullptr;
}

Status Rhino2Interface_ConvertSurfaces(double tolerance, ON_Model &model, Geom &geom, ImportAttributes &records) {
  QX_TRY(Rhino2Interface_ConvertBreps(model, geom, records));
  {
    // The records stand for faces alone here, so their number is the number of faces to rebuild.
    // Mesh objects must wait until the faces are facetted, or their records would mix with these.
    const Progress progress("Creating Objects", records.size());
    QX_TRY(HWInterface_RebuildTrimmedFaces(tolerance, geom, records));
  }
  QX_TRY(HWInterface_FacetFaces(tolerance, geom, records));
  return ForEach<ON_Mesh>(model, [&](ON_Mesh &source, const ON_3dmObjectAttributes &attributes) {
    Owned<Mesh> mesh = Rhino2Interface_ConvertMesh(std::move(source));
    if (!mesh) return;
    geom_AddMesh(std::move(mesh), geom);
    records.push_back(RecordOf(model, attributes));
  });
}

NurbsCurveRecord Rhino2Interface_ConvertPolyCurve(ON_Curve curve) {
  NurbsCurveRecord group;
  for (NlibCurve &segment : curve.segments) group.subCurves.push_back({std::move(segment)});
  // A lone segment is returned as itself, not as a group of one; three segments give a group of
  // three.
  return group.subCurves.size() == 1 ? std::move(group.subCurves.front()) : std::move(group);
}

Status Rhino2Interface_ConvertCurves(double tolerance, ON_Model &model, CurveSet &set, ImportAttributes &records) {
  // Points become traces of a single position at once, while curves wait in nurbsCurves to be
  // stroked at the end. Taking the points first puts their records in front.
  QX_TRY(ForEach<ON_Point>(model, [&](const ON_Point &point, const ON_3dmObjectAttributes &attributes) {
    if (!IsFinite(point.point)) return;
    cvgeom_AddTrace(trace_MakePolyline({{point.point}}), set);
    records.push_back(RecordOf(model, attributes));
  }));
  QX_TRY(ForEach<ON_Curve>(model, [&](ON_Curve &curve, const ON_3dmObjectAttributes &attributes) {
    // One bad segment drops the whole curve, and its record with it.
    if (!std::ranges::all_of(curve.segments, [](const NlibCurve &each) { return E_curdef(each) == Status::Ok; }))
      return;
    ring_Append(set.nurbsCurves, Rhino2Interface_ConvertPolyCurve(std::move(curve)));
    records.push_back(RecordOf(model, attributes));
  }));
  return HWInterface_FacetCurves(tolerance, set, records);
}

}  // namespace

Status Rhino2Interface_ReadFile(const std::string &path, ON_Model &model) {
  const Abortable busy;
  const Progress progress("Loading File", 100);
  InputFile file;
  QX_TRY(file.Open(path));
  return ON_ReadModel(file, model);
}

Rhino2Units Rhino2Interface_UnitScale(const ON_Model &model) {
  // With 0.3 metres to the unit the scale is 300. A custom unit without a positive length falls
  // through to the table, finds nothing and counts as no unit.
  if (model.unitSystem == kCustomUnit && model.metresPerUnit > 0) return {Millimetres, 1000 * model.metresPerUnit};
  const auto found = kUnits.find(model.unitSystem);
  return found == kUnits.end() ? Rhino2Units{} : found->second;
}

ImportedLayerTable Rhino2Interface_Layers(const ON_Model &model) {
  ImportedLayerTable table;
  for (const ON_Layer &layer : model.layers) {
    const RgbColor color = layer.color == RgbColor{0, 0, 0} ? kColorOfPlainEntity : layer.color;
    // The last value is the layer's own position. Hidden layers are kept too, as leaving one out
    // would shift the levels of the records.
    table.push_back({layer.name.substr(0, kLongestName), color, layer.visible, static_cast<int>(table.size())});
  }
  return table;
}

Status Rhino2Interface_Convert(ON_Model model, HWContent content, double tolerance, HWImport &import) {
  const Abortable busy;
  const auto [family, scale] = Rhino2Interface_UnitScale(model);
  for (ON_Object &object : model.objects)
    ON_Transform({kAxisX * scale, kAxisY * scale, kAxisZ * scale}, object.geometry);
  // Gathers the result apart, so that a failure or a cancel leaves the caller's `import`
  // untouched.
  HWImport made;
  if (content != HWContent::Curves) {
    made.surfaces = geom_Create(family == Millimetres, GeomSource::File3dm);
    // Must come before the conversion, which adds the faces it has to skip to this count.
    made.surfaces->missingFaces = model.lostFaces;
    QX_TRY(Rhino2Interface_ConvertSurfaces(tolerance, model, *made.surfaces, made.surfaceAttributes));
    // Copied out first, because the next line may discard the geometry that holds the count.
    made.missingFaces = made.surfaces->missingFaces;
    if (made.surfaces->meshes.empty()) made.surfaces.reset();
  }
  if (content != HWContent::Surfaces) {
    made.curves = cvgeom_Create(family, CurveSource::Imported);
    QX_TRY(Rhino2Interface_ConvertCurves(tolerance, model, *made.curves, made.curveAttributes));
    if (made.curves->traces.empty()) made.curves.reset();
  }
  import = std::move(made);
  return Status::Ok;
}
