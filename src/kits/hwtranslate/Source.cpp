#include "kits/hwtranslate/Source.h"

#include <IGESBasic_SingularSubfigure.hxx>
#include <IGESControl_Reader.hxx>
#include <IGESData_IGESEntity.hxx>
#include <IGESData_IGESModel.hxx>
#include <IGESData_LevelListEntity.hxx>
#include <IGESData_ToolLocation.hxx>
#include <IGESGraph_Color.hxx>
#include <IGESToBRep.hxx>
#include <Interface_CheckIterator.hxx>
#include <Interface_EntityIterator.hxx>
#include <Interface_Graph.hxx>
#include <STEPCAFControl_ExternFile.hxx>
#include <STEPCAFControl_Reader.hxx>
#include <StepBasic_MeasureWithUnit.hxx>
#include <StepBasic_Product.hxx>
#include <StepBasic_ProductDefinition.hxx>
#include <StepBasic_ProductDefinitionFormation.hxx>
#include <StepRepr_NextAssemblyUsageOccurrence.hxx>
#include <StepRepr_Representation.hxx>
#include <StepRepr_RepresentationContext.hxx>
#include <StepShape_ConnectedFaceSet.hxx>
#include <StepShape_FaceBasedSurfaceModel.hxx>
#include <StepShape_FaceSurface.hxx>
#include <StepShape_GeometricCurveSet.hxx>
#include <StepShape_ManifoldSolidBrep.hxx>
#include <StepShape_OpenShell.hxx>
#include <StepShape_ShellBasedSurfaceModel.hxx>
#include <StepVisual_LayeredItem.hxx>
#include <StepVisual_PresentationLayerAssignment.hxx>
#include <TColStd_HSequenceOfTransient.hxx>
#include <TCollection_HAsciiString.hxx>
#include <TDocStd_Document.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS_Iterator.hxx>
#include <TransferBRep.hxx>
#include <Transfer_TransientProcess.hxx>
#include <XCAFDoc_DocumentTool.hxx>
#include <XCAFDoc_ShapeTool.hxx>
#include <XCAFPrs.hxx>
#include <XCAFPrs_Style.hxx>
#include <XSControl_TransferReader.hxx>
#include <XSControl_WorkSession.hxx>
#include <algorithm>
#include <charconv>
#include <cmath>
#include <fstream>
#include <gp_GTrsf.hxx>
#include <map>
#include <set>
#include <stdexcept>

#include "kits/hwtranslate/Sides.h"

namespace {

using Entity = Handle(Standard_Transient);
using Color = std::array<double, 3>;

void Require(bool done) {
  if (!done) throw std::runtime_error("the file can't be read");
}

std::string TextOf(const Handle(TCollection_HAsciiString) & text) {
  if (text.IsNull()) return {};
  const std::string all = text->ToCString();
  const std::size_t first = all.find_first_not_of(' ');
  return first == all.npos ? "" : all.substr(first, all.find_last_not_of(' ') + 1 - first);
}

void Overlay(const Attributes &own, Attributes &inherited) {
  if (own.color) inherited.color = own.color;
  if (own.level != 0) inherited.level = own.level;
  if (!own.label.empty()) inherited.label = own.label;
}

// What a file says about the shapes that came of its entities.
class Catalogue {
 public:
  explicit Catalogue(const XSControl_Reader &reader) : transfer(reader.WS()->TransferReader()->TransientProcess()) {}

  TopoDS_Shape ShapeOf(const Entity &entity) const {
    return entity.IsNull() ? TopoDS_Shape() : TransferBRep::ShapeResult(transfer, entity);
  }

  // Notes the attributes for all instances of the entity's shape.
  void Note(const Entity &entity, const Attributes &attributes) {
    const TopoDS_Shape shape = ShapeOf(entity);
    if (!shape.IsNull()) Overlay(attributes, noted[shape.TShape().get()]);
  }

  void Collect(const TopoDS_Shape &shape, Attributes attributes, std::vector<Item> &items) const {
    if (shape.IsNull()) return;
    if (const auto own = noted.find(shape.TShape().get()); own != noted.end()) Overlay(own->second, attributes);
    const TopAbs_ShapeEnum type = shape.ShapeType();
    if (const XCAFPrs_Style *style = styles.Seek(shape)) TakeColor(*style, type, attributes);
    if (type == TopAbs_FACE || type == TopAbs_EDGE || type == TopAbs_VERTEX)
      return items.push_back({shape, attributes});
    for (TopoDS_Iterator part(shape); part.More(); part.Next()) Collect(part.Value(), attributes, items);
  }

  Interface_CheckIterator TransferChecks() const { return transfer->CheckList(true); }

  XCAFPrs_IndexedDataMapOfShapeStyle styles;  // of placed shapes

 private:
  static void TakeColor(const XCAFPrs_Style &style, TopAbs_ShapeEnum type, Attributes &attributes) {
    const bool ofCurve =
        style.IsSetColorCurv() && (type > TopAbs_FACE || (type == TopAbs_COMPOUND && !style.IsSetColorSurf()));
    if (!ofCurve && !style.IsSetColorSurf()) return;
    Color color;
    (ofCurve ? style.GetColorCurv() : style.GetColorSurf()).Values(color[0], color[1], color[2], Quantity_TOC_sRGB);
    for (double &share : color) share *= 100;
    attributes.color = color;
  }

  Handle(Transfer_TransientProcess) transfer;
  std::map<const TopoDS_TShape *, Attributes> noted;
};

// `matters(number)` is asked with the number of each entity that failed.
template <class Matters>
int CountFailures(const Interface_CheckIterator &checks, Matters &&matters) {
  int count = 0;
  for (checks.Start(); checks.More(); checks.Next()) count += checks.Value()->HasFailed() && matters(checks.Number());
  return count;
}

int CountFailures(const Interface_CheckIterator &checks) {
  return CountFailures(checks, [](int) { return true; });
}

// How many faces of the model are missing among the items. Healing splits some faces, which would hide the loss of
// others if they were only counted.
template <class IsFace>
int CountFacesNotIn(const std::vector<Item> &items, const Interface_InterfaceModel &model, const Catalogue &catalogue,
                    IsFace &&isFace) {
  std::set<const TopoDS_TShape *> found;
  for (const Item &item : items) {
    if (item.shape.ShapeType() == TopAbs_FACE) found.insert(item.shape.TShape().get());
  }
  int faces = 0, withoutShape = 0;
  for (int i = 1; i <= model.NbEntities(); ++i) {
    if (!isFace(model.Value(i))) continue;
    ++faces;
    withoutShape += catalogue.ShapeOf(model.Value(i)).IsNull();
  }
  return std::max(withoutShape, faces - static_cast<int>(found.size()));
}

// STEP.

bool IsStepFace(const Entity &entity) { return entity->IsKind(STANDARD_TYPE(StepShape_FaceSurface)); }

std::string NameOf(const Entity &entity) {
  if (const auto item = Handle(StepRepr_RepresentationItem)::DownCast(entity)) {
    const std::string name = TextOf(item->Name());
    return name == "NONE" ? "" : name;
  }
  const auto part = Handle(StepBasic_ProductDefinition)::DownCast(entity);
  const bool named = part && part->Formation() && part->Formation()->OfProduct();
  return named ? TextOf(part->Formation()->OfProduct()->Name()) : "";
}

// Notes the level for all that is on the layer. The level is the number that names the layer, or else `level`, the
// layer's place among the layers.
void NoteLayer(const StepVisual_PresentationLayerAssignment &layer, int level, Catalogue &catalogue) {
  const std::string name = TextOf(layer.Name());
  std::from_chars(name.data(), name.data() + name.size(), level);
  if (layer.AssignedItems().IsNull()) return;
  for (int i = 1; i <= layer.NbAssignedItems(); ++i)
    catalogue.Note(layer.AssignedItemsValue(i).Value(), {.level = level});
}

void NoteStepAttributes(const Interface_InterfaceModel &model, Catalogue &catalogue) {
  for (int i = 1, layers = 0; i <= model.NbEntities(); ++i) {
    const Entity &entity = model.Value(i);
    if (const std::string name = NameOf(entity); !name.empty()) catalogue.Note(entity, {.label = name});
    if (const auto layer = Handle(StepVisual_PresentationLayerAssignment)::DownCast(entity)) {
      NoteLayer(*layer, ++layers, catalogue);
    }
  }
}

int CountFaces(const TopoDS_Shape &shape) {
  int count = 0;
  for (TopExp_Explorer face(shape, TopAbs_FACE); face.More(); face.Next()) ++count;
  return count;
}

// References to faces that are not in the file, and the faces of parts whose place in an assembly is not. OpenCASCADE
// lets such a reference point to nothing, or to some other face.
int CountDanglingFaces(const Interface_InterfaceModel &model, const Catalogue &catalogue, bool hasUnresolved) {
  std::set<const StepShape_Face *> seen;
  int count = 0;
  for (int i = 1; i <= model.NbEntities(); ++i) {
    if (const auto shell = Handle(StepShape_ConnectedFaceSet)::DownCast(model.Value(i)); shell && shell->CfsFaces()) {
      for (const Handle(StepShape_Face) & face : shell->CfsFaces()->Array1())
        count += face.IsNull() || (!seen.insert(face.get()).second && hasUnresolved);
    }
    const auto instance = Handle(StepRepr_NextAssemblyUsageOccurrence)::DownCast(model.Value(i));
    if (instance && catalogue.ShapeOf(instance).IsNull()) {
      count += CountFaces(catalogue.ShapeOf(instance->RelatedProductDefinition()));
    }
  }
  return count;
}

bool IsStepTopology(const Entity &entity) {
  return entity->IsKind(STANDARD_TYPE(StepShape_TopologicalRepresentationItem)) ||
         entity->IsKind(STANDARD_TYPE(StepShape_ManifoldSolidBrep));
}

bool IsStepPlace(const Entity &entity) {
  return entity->IsKind(STANDARD_TYPE(StepRepr_RepresentationContext)) ||  // names the units
         entity->IsKind(STANDARD_TYPE(StepBasic_MeasureWithUnit)) ||
         entity->IsKind(STANDARD_TYPE(StepRepr_NextAssemblyUsageOccurrence));
}

// Only of a kind that matters: the annotations of sound files fail the load check too.
int CountBrokenEntities(XSControl_WorkSession &session, bool (*matters)(const Entity &)) {
  return CountFailures(session.ModelCheckList(false),
                       [&](int number) { return number > 0 && matters(session.Model()->Value(number)); });
}

void CountStepLosses(const STEPCAFControl_Reader &reader, const Catalogue &catalogue, Source &source) {
  XSControl_WorkSession &session = *reader.Reader().WS();
  const Interface_InterfaceModel &model = *session.Model();
  const bool hasUnresolved = model.GlobalCheck(true)->HasFailed() || model.GlobalCheck(false)->HasFailed();
  source.lostFaces =
      std::max({CountFacesNotIn(source.items, model, catalogue, IsStepFace), CountFailures(catalogue.TransferChecks()),
                CountBrokenEntities(session, IsStepTopology), CountDanglingFaces(model, catalogue, hasUnresolved)});
  source.lostPlaces = CountBrokenEntities(session, IsStepPlace) + reader.ExternFiles().Size();
  if (source.lostFaces == 0) source.lostPlaces = std::max<int>(source.lostPlaces, hasUnresolved);
}

bool IsStepSurface(const Entity &entity) {
  return entity->IsKind(STANDARD_TYPE(StepShape_OpenShell)) ||
         entity->IsKind(STANDARD_TYPE(StepShape_ShellBasedSurfaceModel)) ||
         entity->IsKind(STANDARD_TYPE(StepShape_FaceBasedSurfaceModel)) ||
         (entity->IsKind(STANDARD_TYPE(StepShape_GeometricSet)) &&
          !entity->IsKind(STANDARD_TYPE(StepShape_GeometricCurveSet)));
}

// Goes by what the file says: where a solid isn't closed, OpenCASCADE makes a mere surface of it.
bool HoldsOnlySolids(const Interface_InterfaceModel &model) {
  for (int i = 1; i <= model.NbEntities(); ++i) {
    if (IsStepSurface(model.Value(i))) return false;
  }
  return true;
}

// IGES.

bool IsIgesFace(const Entity &entity) {
  constexpr int kBoundedSurface = 143, kTrimmedSurface = 144, kFace = 510;
  const int type = Handle(IGESData_IGESEntity)::DownCast(entity)->TypeNumber();
  return type == kBoundedSurface || type == kTrimmedSurface || type == kFace;
}

std::optional<Color> ColorOf(const IGESData_IGESEntity &entity) {
  static constexpr Color kNumbered[] = {{0, 0, 0},     {100, 0, 0},   {0, 100, 0},   {0, 0, 100},
                                        {100, 100, 0}, {100, 0, 100}, {0, 100, 100}, {100, 100, 100}};
  if (const auto defined = Handle(IGESGraph_Color)::DownCast(entity.Color())) {
    Color color;
    defined->RGBIntensity(color[0], color[1], color[2]);
    return color;
  }
  const int number = entity.RankColor();
  return number >= 1 && number <= std::ssize(kNumbered) ? std::optional(kNumbered[number - 1]) : std::nullopt;
}

int LevelOf(const IGESData_IGESEntity &entity) {
  const Handle(IGESData_LevelListEntity) list = entity.LevelList();
  if (list.IsNull()) return std::max(entity.Level(), 0);
  return list->NbLevelNumbers() > 0 ? list->LevelNumber(1) : 0;
}

// Without the subscript that OpenCASCADE would add to a label.
std::string LabelOf(const IGESData_IGESEntity &entity) {
  constexpr int kPropertyType = 406, kNameForm = 15;
  for (Interface_EntityIterator all = entity.Properties(); all.More(); all.Next()) {
    const auto property = Handle(IGESData_IGESEntity)::DownCast(all.Value());
    if (property && property->TypeNumber() == kPropertyType && property->FormNumber() == kNameForm) {
      return TextOf(entity.NameValue());
    }
  }
  return TextOf(entity.ShortLabel());
}

// Where a face and its surface have come to one shape, the face has the last word.
void NoteIgesAttributes(const IGESData_IGESModel &model, Catalogue &catalogue) {
  for (const bool subordinate : {true, false}) {
    for (int i = 1; i <= model.NbEntities(); ++i) {
      const Handle(IGESData_IGESEntity) entity = model.Entity(i);
      if ((entity->SubordinateStatus() != 0) != subordinate) continue;
      catalogue.Note(entity, {ColorOf(*entity), LevelOf(*entity), LabelOf(*entity)});
    }
  }
}

constexpr int kIgesGroup = 402;

// The parts of the file, and what they are made of. A group owns nothing: it only lists parts, often those of other
// groups again.
class IgesParts {
 public:
  explicit IgesParts(XSControl_WorkSession &session) : graph(session.Graph()) {
    std::set<const Standard_Transient *> owned;
    ForEach([&](const Entity &entity) {
      if (TypeOf(entity) == kIgesGroup) return;
      for (Interface_EntityIterator all = graph.Shareds(entity); all.More(); all.Next())
        owned.insert(all.Value().get());
    });
    ForEach([&](const Entity &entity) {
      if (TypeOf(entity) == kIgesGroup || owned.contains(entity.get()) || DependsPhysically(entity)) return;
      (Iges(entity)->BlankStatus() == 0 ? shown : blanked)->Append(entity);
    });
  }

  // The given entities and all that they consist of.
  std::set<const Standard_Transient *> AllOf(const TColStd_HSequenceOfTransient &parts) const {
    std::set<const Standard_Transient *> found;
    std::vector<Entity> open(parts.begin(), parts.end());
    while (!open.empty()) {
      const Entity entity = open.back();
      open.pop_back();
      if (!found.insert(entity.get()).second) continue;
      for (Interface_EntityIterator all = graph.Shareds(entity); all.More(); all.Next()) open.push_back(all.Value());
    }
    return found;
  }

  const Handle(TColStd_HSequenceOfTransient) shown = new TColStd_HSequenceOfTransient,
                                             blanked = new TColStd_HSequenceOfTransient;

 private:
  static Handle(IGESData_IGESEntity) Iges(const Entity &entity) {
    return Handle(IGESData_IGESEntity)::DownCast(entity);
  }
  static int TypeOf(const Entity &entity) { return Iges(entity)->TypeNumber(); }
  static bool DependsPhysically(const Entity &entity) { return Iges(entity)->SubordinateStatus() & 1; }

  template <class Visit>
  void ForEach(Visit &&visit) const {
    for (int i = 1; i <= graph.Model()->NbEntities(); ++i) visit(graph.Model()->Value(i));
  }

  const Interface_Graph &graph;
};

bool IsIdentity(const gp_GTrsf &place) {
  constexpr double kSame = 1e-9;
  for (int row = 1; row <= 3; ++row) {
    for (int column = 1; column <= 4; ++column) {
      if (std::abs(place.Value(row, column) - (row == column)) > kSame) return false;
    }
  }
  return true;
}

// OpenCASCADE drops an array, a scaled instance, and a matrix that is askew, without a failure.
bool LosesItsPlace(const Handle(IGESData_IGESEntity) & entity) {
  constexpr int kTrimmedSurface = 144, kRectangularArray = 412, kCircularArray = 414;
  constexpr double kSkew = 1e-4;
  if (entity->TypeNumber() == kRectangularArray || entity->TypeNumber() == kCircularArray) return true;
  const auto instance = Handle(IGESBasic_SingularSubfigure)::DownCast(entity);
  if (!entity->HasTransf()) return instance && instance->ScaleFactor() != 1;
  const int type = entity->TypeNumber();
  if (type == kIgesGroup) return !IsIdentity(entity->Location());
  const bool placed = instance || (IGESToBRep::IsTopoSurface(entity) && type != kTrimmedSurface);
  gp_Trsf rigid;
  return placed && !IGESData_ToolLocation::ConvertLocation(kSkew, entity->CompoundLocation(), rigid);
}

}  // namespace

// Reads the file as a stream from nowhere, so that the other files which an assembly names are not found: each is lost.
Source ReadStep(const std::string &path) {
  STEPCAFControl_Reader reader;
  reader.SetNameMode(false);
  reader.SetLayerMode(false);
  reader.SetPropsMode(false);
  reader.SetGDTMode(false);
  reader.SetMatMode(false);
  reader.SetViewMode(false);
  std::ifstream file(path, std::ios::binary);
  Require(reader.ChangeReader().ReadStream("/dev/null/part", file) == IFSelect_RetDone);
  Handle(TDocStd_Document) document = new TDocStd_Document("XCAF");
  XCAFDoc_DocumentTool::Set(document->Main());
  reader.Transfer(document);

  XSControl_WorkSession &session = *reader.Reader().WS();
  Catalogue catalogue(reader.Reader());
  NoteStepAttributes(*session.Model(), catalogue);
  TDF_LabelSequence roots;
  XCAFDoc_DocumentTool::ShapeTool(document->Main())->GetFreeShapes(roots);
  Source source;
  for (const TDF_Label &root : roots) {
    XCAFPrs::CollectStyleSettings(root, TopLoc_Location(), catalogue.styles);
    catalogue.Collect(XCAFDoc_ShapeTool::GetShape(root), {}, source.items);
  }
  CountStepLosses(reader, catalogue, source);
  source.onlySolids = HoldsOnlySolids(*session.Model());
  return source;
}

Source ReadIges(const std::string &path) {
  IGESControl_Reader reader;
  Require(reader.ReadFile(path.c_str()) == IFSelect_RetDone);
  if (reader.IGESModel()->NbEntities() == 0) return {};  // the calls below would fail
  const IgesParts parts(*reader.WS());
  const bool anyShown = !parts.shown->IsEmpty() && reader.TransferList(parts.shown) > 0;
  if (!anyShown && !parts.blanked->IsEmpty()) reader.TransferList(parts.blanked);
  Catalogue catalogue(reader);
  NoteIgesAttributes(*reader.IGESModel(), catalogue);
  Source source;
  catalogue.Collect(reader.OneShape(), {}, source.items);
  FaceOutwards(source.items);
  std::set<const Standard_Transient *> hidden;
  if (anyShown) hidden = parts.AllOf(*parts.blanked);
  for (const Standard_Transient *entity : parts.AllOf(*parts.shown)) hidden.erase(entity);
  source.scale = 1 / reader.IGESModel()->GlobalSection().UnitValue();
  source.lostFaces = std::max(
      CountFailures(reader.WS()->ModelCheckList(false)) + CountFailures(catalogue.TransferChecks()),
      CountFacesNotIn(source.items, *reader.IGESModel(), catalogue,
                      [&](const Entity &entity) { return IsIgesFace(entity) && !hidden.contains(entity.get()); }));
  for (int i = 1; i <= reader.IGESModel()->NbEntities(); ++i)
    source.lostPlaces += LosesItsPlace(reader.IGESModel()->Entity(i));
  return source;
}
