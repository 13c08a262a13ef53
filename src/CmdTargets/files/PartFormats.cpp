/*
 * Turns a file into an ImportedPart, choosing the reader by extension and use from one static
 * table. formats_Import passes the request to Read, which finds the row, checks that the file
 * exists and calls the row's reader. The readers fill in geometry, curves, layers and notes, and
 * leave a reason when they fail. Read then checks that the result has something for the use, and
 * Report shows a failure to the user. The caller's ImportedPart is replaced only after success, so
 * a failed import leaves it as it was. The unit stays empty when the file names none, and the
 * readers then fall back on the unit of the request.
 */
#include "CmdTargets/files/PartFormats.h"

#include <set>

#include "CmdTargets/part/report.h"
#include "Interfaces/ConverterInterface.h"
#include "Interfaces/DXFGeom.h"
#include "Interfaces/HWIGESInterface.h"
#include "Interfaces/HWSTEPInterface.h"
#include "Interfaces/KVBInterface.h"
#include "Interfaces/ParaInt.h"
#include "Interfaces/RAWInterface.h"
#include "Interfaces/Rhino2Interface.h"
#include "Interfaces/STLInterface.h"
#include "Interfaces/TECHNOInterface.h"
#include "Interfaces/VRMLInterface.h"
#include "Interfaces/drawing/DwgImporter.h"
#include "cfiles/base/files/diskname.h"
#include "cfiles/base/host/appsup.h"
#include "cfiles/base/text/MStr.h"
#include "cfiles/base/util.h"
#include "cfiles/mesh/meshholes.h"
#include "cfiles/trace/RegionFile.h"
#include "cfiles/trace/TraceMeasure.h"

namespace {

// The readers.

// Checks what a reader of triangles has returned, and notes why it has failed, or how many holes the mesh of a part
// has. BadArgument from such a reader means a file without triangles, or one that claims more than it holds.
Status AfterTriangles(Status status, const ImportRequest &request, ImportedPart &imported) {
  // The limit is picked in the unit of the mesh: the file's own if it names one, else that of the
  // request.
  constexpr PerUnit<double> kNarrowestHole{0.04, 1};
  // This failure and an Ok without triangles both end as NoValidData, for which Report shows the
  // reason under its own message. Other statuses pass through unchanged.
  if (status == Status::BadArgument) {
    imported.reason = appsup_Text({0, "The file holds no triangles, or is cut short or damaged."});
  } else if (status == Status::Ok && !imported.HasSurfaces()) {
    imported.reason = appsup_Text({0, "The file holds no triangles."});
  } else {
    // The geometry can be dereferenced here, for an Ok without surfaces has gone into the branch
    // above. Holes are counted for a part only; for a stock the count stays 0.
    if (status == Status::Ok && request.use == ImportUse::Part) {
      imported.holes = geom_CountHoles(kNarrowestHole[imported.units.value_or(request.units)], *imported.geom);
    }
    return status;
  }
  return Status::NoValidData;
}

// The reader is a template argument, so each instance is a plain function with the signature that
// PartFormat::read needs and can stand in the table. It sets no unit, since these readers return
// none.
template <Status (*kReadFile)(const std::string &, Owned<Geom> &)>
Status ReadTriangles(const ImportRequest &request, ImportedPart &imported) {
  return AfterTriangles(kReadFile(request.path, imported.geom), request, imported);
}

// The unit is set before the triangles are checked, because AfterTriangles picks its limit for
// holes by it. One reader serves two rows of the table, so the path has to tell which of the two
// extensions it is.
Status ReadPartnerTriangles(const ImportRequest &request, ImportedPart &imported) {
  imported.units = UnitMode::Millimetre;
  const char *extension = bs_HasExtension(request.path, ".fx") ? "fx" : "ff";
  return AfterTriangles(KVBInterface_ReadFile(request.path, extension, imported.geom), request, imported);
}

// Keeps the readers from producing what the use would throw away: a stock needs no curves, and an
// import of curves no surfaces.
HWContent ContentFor(ImportUse use) {
  return use == ImportUse::Part ? HWContent::All : use == ImportUse::Stock ? HWContent::Surfaces : HWContent::Curves;
}

// Empties what was read into the result. ReadDrawing passes its DwgImporter here as well, whose
// scale and unit stay readable afterwards, as NoteUnit needs. Without curves the pointer is null
// and the list stays empty.
Status TakeOver(HWImport &read, ImportedPart &imported) {
  imported.geom = std::move(read.surfaces);
  if (read.curves) imported.curves = std::move(read.curves->traces);
  imported.surfaceAttributes = std::move(read.surfaceAttributes);
  imported.curveAttributes = std::move(read.curveAttributes);
  imported.missingFaces = read.missingFaces;
  imported.lostPlaces = read.lostPlaces;
  return Status::Ok;
}

// Notes why an IGES or STEP file can't be read, and returns the same status. These files are read by a separate
// program.
Status NoteWhy(Status status, ImportedPart &imported) {
  if (status == Status::TranslationFailed) {
    imported.reason = appsup_Text({0, "The program hwtranslate is missing."});
  } else if (status == Status::Interrupted) {
    imported.reason = appsup_Text({0, "Reading it took too long.  The file may be damaged."});
  } else if (status == Status::LoadFailed) {
    imported.reason = appsup_Text({0, "The file is cut short or damaged."});
  }
  return status;
}

// The tolerance for reading follows the unit of the request, because the file's unit is known only
// once the header has been read. The conversion afterwards takes the tolerance for the unit that
// was found.
Status ReadIges(const ImportRequest &request, ImportedPart &imported) {
  const bool metric = request.units == UnitMode::Millimetre;
  double tolerance = request.tolerance[request.units];
  IgesHeader header;
  HWImport read;
  const Status status =
      HWIGESInterface_ReadFile(request.path, ContentFor(request.use), metric, tolerance, header, read);
  // An empty file is no failure of the translator, so it becomes NoValidData without a reason.
  if (status != Status::Ok) return status == kIgesFileIsEmpty ? Status::NoValidData : NoteWhy(status, imported);
  const CurveUnits family = HWIGESInterface_UnitScale(header.unitFlag).family;
  // An unknown unit leaves this empty, and the part's unit is used in its place.
  if (family != CurveUnits::Unknown) imported.units = UnitModeOf(family == CurveUnits::Millimetres);
  QX_TRY(HWIGESInterface_ConvertResult(request.tolerance[imported.units.value_or(request.units)], read));
  return TakeOver(read, imported);
}

// The finished part is scaled, so that it is the same one in both units.
Status ReadStep(const ImportRequest &request, ImportedPart &imported) {
  // Everything is read and converted in millimetres and scaled at the end. The tolerance is
  // therefore in millimetres too, the smaller of the two. With 0.001 inch and 0.02 mm, a part in
  // inches compares 0.02 with 25.4 * 0.001 = 0.0254 and takes 0.02.
  const double unit = kMillimetresPer[request.units];
  const double tolerance = std::min(request.tolerance.millimetre, unit * request.tolerance[request.units]);
  HWImport read;
  QX_TRY(NoteWhy(HWSTEPInterface_ReadFile(request.path, ContentFor(request.use), tolerance, read), imported));
  QX_TRY(HWSTEPInterface_ConvertResult(tolerance, read));
  QX_TRY(TakeOver(read, imported));
  // From millimetres to the unit asked for: 50.8 mm become 50.8 / 25.4 = 2 inches. For a part in
  // millimetres the factor is 1.
  if (imported.geom) geom_Scale(*imported.geom, 1 / unit);
  if (unit != 1) trace_ScaleTraceList(imported.curves, 1 / unit);
  // The result is in this unit now, whatever the file says of its own. formats_IsConverted tells
  // callers so.
  imported.units = request.units;
  return Status::Ok;
}

Status Read3dm(const ImportRequest &request, ImportedPart &imported) {
  ON_Model model;
  const Status status = Rhino2Interface_ReadFile(request.path, model);
  // This status is exchanged for one that stands for this format alone, with advice that the user
  // can follow.
  if (status == Status::Unsupported) {
    imported.reason = appsup_Text({0, "Please save the file in a version from 2 to 8.  Other versions can't be read."});
    return Status::Unreadable3dm;
  }
  QX_TRY(status);
  if (const CurveUnits family = Rhino2Interface_UnitScale(model).family; family != CurveUnits::Unknown) {
    imported.units = family == CurveUnits::Millimetres ? UnitMode::Millimetre : UnitMode::Inch;
  }
  // The unit and the layers must be read before the model is moved into the conversion below.
  imported.layers = Rhino2Interface_Layers(model);
  const double tolerance = request.tolerance[imported.units.value_or(request.units)];
  HWImport read;
  QX_TRY(Rhino2Interface_Convert(std::move(model), ContentFor(request.use), tolerance, read));
  return TakeOver(read, imported);
}

// Adds the layers that objects name, but that are missing in the table of the file.
void CompleteLayers(const ImportAttributes &attributes, ImportedLayerTable &layers) {
  // A name counts as known as soon as it is inserted, so a layer that many objects name is added
  // once. ReadDrawing calls this for curves and then for surfaces; the second call already sees
  // the layers that the first one added.
  std::set<std::string> known;
  for (const ImportLayerRecord &layer : layers) known.insert(layer.name);
  for (const RhinoObjectInfo &info : attributes) {
    if (known.insert(info.layerName).second) layers.push_back({info.layerName, kColorOfPlainEntity});
  }
}

// Says nothing when the drawing names no unit. The scale decides between the two texts, so this
// must run after the scale is final. It relies on `metric` being set wherever the unit has a name.
void NoteUnit(const DwgImporter &drawing, ImportedPart &imported) {
  if (drawing.unit.name.empty()) return;
  imported.notes.push_back(
      {0,
       drawing.scale != 1
           ? "The drawing is in %1.  Its lengths were converted to %2."
           : "The drawing was read in %2.  It gives its unit as %1, but would then be more than 10 m long.",
       {std::string(drawing.unit.name), *drawing.metric ? "millimetres" : "inches"}});
}

// Shared by DWG and DXF. The caller owns the importer, because it still needs its scale and unit
// after the geometry has been taken over.
Status ReadDrawing(const ImportRequest &request, DwgImporter &drawing, ImportedPart &imported) {
  drawing.tolerance = {request.tolerance.inch, request.tolerance.millimetre};
  drawing.content = ContentFor(request.use);
  drawing.usuallyMetric = request.units == UnitMode::Millimetre;
  const Status status = drawing.ReadFile(request.path);
  // Copied before the status is tested, or the early return would lose the reason.
  imported.reason = appsup_Text({0, drawing.errorText});
  QX_TRY(status);
  if (drawing.metric) imported.units = UnitModeOf(*drawing.metric);
  imported.layers = std::move(drawing.layers);
  CompleteLayers(drawing.curveAttributes, imported.layers);
  CompleteLayers(drawing.surfaceAttributes, imported.layers);
  return TakeOver(drawing, imported);
}

Status ReadDwg(const ImportRequest &request, ImportedPart &imported) {
  DwgImporter drawing;
  QX_TRY(ReadDrawing(request, drawing, imported));
  NoteUnit(drawing, imported);
  return Status::Ok;
}

Status ReadDxf(const ImportRequest &request, ImportedPart &imported) {
  DwgImporter drawing;
  QX_TRY(ReadDrawing(request, drawing, imported));
  // The reader of meshes is more forgiving: it also takes faces that the model space doesn't show.
  if (request.use == ImportUse::Stock && !imported.HasSurfaces()) {
    // This replaces the empty geometry of the first reading, but keeps the unit and the layers
    // that came from it.
    QX_TRY(ReadTriangles<DXFGeom_ReadMeshFile>(request, imported));
    // Where the first reading drew nothing, its scale rests on no extent, so it is found anew from
    // the size of the mesh. Otherwise the scale already found holds for the mesh too, which comes
    // in the lengths of the file.
    if (!bbox_IsValid(drawing.drawn)) drawing.scale = drawing.ScaleOf(geom_GetBBox(*imported.geom));
    geom_Scale(*imported.geom, drawing.scale);
  }
  // Only now is the scale final, on which the wording of the note depends.
  NoteUnit(drawing, imported);
  return Status::Ok;
}

void NoteSheets(int leftOut, ImportedPart &imported) {
  if (leftOut == 0) return;
  imported.notes.push_back({0, "Surfaces that are not part of a solid were left out: %1", {std::to_string(leftOut)}});
}

// The tolerance for the facets of solids. A finer one would slow down everything that follows, and the kernel's facets
// lie well within this one.
constexpr double kFacetTolerances = 2;  // of the part's

// Turns the solids that the kernel has received into triangles in the part's unit, and removes them from the kernel.
Status FacetSolids(Status received, const std::string &name, const std::vector<KernelTag> &bodies,
                   const ImportRequest &request, ImportedPart &imported) {
  // A part with a tolerance of 0.01 gets facets within 0.02.
  const double tolerance = kFacetTolerances * request.tolerance[request.units];
  const bool metric = request.units == UnitMode::Millimetre;
  // Bodies are faceted only if they were received, but the kernel is emptied either way, so that
  // nothing stays behind for the next import. The result of the deletion is dropped, for it must
  // not replace the status of the reading.
  const Status status =
      received == Status::Ok ? ParaInt_FacetBodies(metric, name, tolerance, bodies, imported.geom) : received;
  static_cast<void>(ParaInt_DeleteParts());
  if (status == Status::KernelFailed) imported.reason = appsup_Text({0, ParaInt_Reason()});
  // The status stays Ok here. Read finds that the result has no surfaces and turns it into
  // NoValidData, and this text then goes to the user with it.
  if (status == Status::Ok && !imported.HasSurfaces()) imported.reason = appsup_Text({0, kPkReasonNoBody});
  return status;
}

// The name is the path without its extension: "parts/lid.x_t" gives "parts/lid". There is a dot to
// find, since the row was chosen by the extension. The bodies are filled while the arguments of
// FacetSolids are evaluated; it takes them by reference and so sees them filled.
Status ReadSolids(const ImportRequest &request, ImportedPart &imported) {
  const std::string name = request.path.substr(0, request.path.rfind('.'));
  std::vector<KernelTag> bodies;
  return FacetSolids(ParaInt_ReadPartFile(request.path, bodies), name, bodies, request, imported);
}

// Sheets are sorted out between reading and faceting, and only if the reading succeeded. After a
// failure the count is still 0, so no note is made, and FacetSolids passes the status on after
// emptying the kernel.
Status ReadSolidEdge(const ImportRequest &request, ImportedPart &imported) {
  std::vector<KernelTag> bodies;
  Status status = ParaInt_ReadSolidEdgeBodies(request.path, bodies);
  int sheets = 0;
  if (status == Status::Ok) status = ParaInt_LeaveOutSheets(bodies, sheets);
  NoteSheets(sheets, imported);
  return FacetSolids(status, request.path, bodies, request, imported);
}

// The converter is told the part's unit and delivers in it, so `units` stays empty. Geometry, note
// and reason are taken over before the status is returned, so that a failure keeps its
// explanation.
Status ReadConverted(const char *program, const ImportRequest &request, ImportedPart &imported) {
  const double tolerance = kFacetTolerances * request.tolerance[request.units];
  const bool metric = request.units == UnitMode::Millimetre;
  ConvertedPart converted;
  const Status status = ConverterInterface_ReadFile(program, request.path, metric, tolerance, converted);
  imported.geom = std::move(converted.geom);
  NoteSheets(converted.sheetsLeftOut, imported);
  imported.reason = appsup_Text({0, converted.reason});
  return status;
}

Status ReadSldprt(const ImportRequest &request, ImportedPart &imported) {
  return ReadConverted("swconv", request, imported);
}

Status ReadA3ds(const ImportRequest &request, ImportedPart &imported) {
  return ReadConverted("alibconv", request, imported);
}

Status ReadRegions(const ImportRequest &request, ImportedPart &imported) {
  int duplicates = 0;
  // A region file gives its curves a direction that counts, unlike a drawing.
  imported.keepDirections = true;
  return trace_ReadRegionFile(request.path, imported.curves, duplicates);
}

// The table.

using enum ImportUse;

// Built at the first call and never changed afterwards: formats_For and formats_Find hand out
// pointers to its rows, which stay valid until the program ends. The order of the rows is the
// order in the dialogs. A row without a reader can be found, but Read refuses it with BadFileType.
const std::vector<PartFormat> &Formats() {
  static const std::vector<PartFormat> kFormats = {
      {"Part Files (*.qxp)", {kPartFileExtension}, {Part}},
      {"Region Files (*.mrg)", {".mrg"}, {Curves}, ReadRegions},
      {"IGES Files (*.igs)", {".igs", ".iges", ".vda"}, {Part, Stock, Curves}, ReadIges},
      {"STEP Files (*.stp)", {".stp", ".step"}, {Part, Stock}, ReadStep},
      {"DXF Files (*.dxf)", {".dxf"}, {Part, Stock, Curves}, ReadDxf},
      {"DWG Files (*.dwg)", {".dwg"}, {Part, Stock, Curves}, ReadDwg},
      {"Rhino Files (*.3dm)", {".3dm"}, {Part, Stock, Curves}, Read3dm},
      {"Parasolid Files (*.x_t)", {".x_t", ".x_b"}, {Part, Stock}, ReadSolids},
      {"Solid Edge Files (*.par)", {".par"}, {Part, Stock}, ReadSolidEdge},
      {"SolidWorks Files (*.sldprt)", {".sldprt"}, {Part, Stock}, ReadSldprt},
      {"A3DS Files (*.a3mod)", {".a3mod"}, {Part, Stock}, ReadA3ds},
      {"STL Files (*.stl)", {".stl", ".sla"}, {Part, Stock}, ReadTriangles<STLInterface_Read>},
      {"VRML Files (*.wrl)", {".wrl"}, {Part, Stock}, ReadTriangles<VRMLInterface_ReadFile>},
      {"Raw Files (*.raw)", {".raw"}, {Part, Stock}, ReadTriangles<RAWInterface_ReadFile>},
      {"Scanner Files (*.dat)", {".dat"}, {Part, Stock}, ReadTriangles<TECHNOInterface_ReadFile>},
      {"FX Files (*.fx)", {".fx"}, {Part, Stock}, ReadPartnerTriangles},
      {"FF Files (*.ff)", {".ff"}, {Part, Stock}, ReadPartnerTriangles},
      {"Batch Jobs (*.prj)", {kPartnerJobExtension}, {Part}},
  };
  return kFormats;
}

Status Read(const ImportRequest &request, ImportedPart &imported) {
  const PartFormat *format = formats_Find(request.path, request.use);
  if (!format || !format->read) return Status::BadFileType;
  // Tested before any reader runs, so that a missing file is reported by its path and not as a
  // damaged one.
  if (!util_FileExists(request.path)) {
    imported.reason = request.path;
    return Status::CannotOpenFile;
  }
  // A copy, since the request is const and the caller's path must stay as it was given.
  ImportRequest onDisk = request;
  onDisk.path = diskname_Find(request.path);  // some are read by programs that know only that
  QX_TRY(format->read(onDisk, imported));
  // A reader may succeed and still bring nothing for this use. A stock needs surfaces, an import
  // of curves needs curves, and for a part either will do.
  const bool useful =
      (request.use != Curves && imported.HasSurfaces()) || (request.use != Stock && !imported.curves.empty());
  if (useful) return Status::Ok;
  // What went missing may explain why nothing is left, so the warnings join the reason, each on
  // its own line. If all of three faces failed, the user reads "3 faces missing".
  for (const UserText &warning : formats_WarningsOf(imported)) {
    if (!imported.reason.empty()) imported.reason += '\n';
    imported.reason += appsup_Text(warning);
  }
  return Status::NoValidData;
}

// NoValidData gets a message of its own here, with the reason on a second line if there is one.
// The other failures go to report_Error; a status that has no message of its own, which shows by
// its sharing the id of Ok, goes there as LoadFailed.
Status Report(Status status, const std::string &reason) {
  if (status != Status::NoValidData) {
    const bool hasMessage = appsup_ErrorMessageId(status) != appsup_ErrorMessageId(Status::Ok);
    return report_Error(hasMessage ? status : Status::LoadFailed, reason);
  }
  const std::string nothing = appsup_Text({62197, "Nothing to read or file reading error!"});
  appsup_ShowMessage({0, reason.empty() ? "%1" : "%1\n%2", {nothing, reason}}, MessageIcon::Error);
  return status;
}

// Whether the part is longer than a kilometre, as one flipped bit in a coordinate can make it.
bool IsAbsurdlyLong(const ImportedPart &imported) {
  constexpr double kMillimetresPerKilometre = 1e6;
  // Curves and surfaces are measured together. A part without any extent has no valid box and is
  // not long.
  BoundingBox box = trace_GetListBoundingBox(imported.curves);
  if (imported.HasSurfaces()) box = bbox_Union(box, geom_GetBBox(*imported.geom));
  if (!bbox_IsValid(box)) return false;
  const Vec3 size = bbox_Size(box);
  const double longest = std::max({size.x, size.y, size.z});
  // A part without a unit is measured as if in millimetres. In inches, 40,000 make 1,016,000 mm
  // and are too long, while 39,000 make 990,600 mm and are not.
  return longest * (imported.units == UnitMode::Inch ? kMillimetresPerInch : 1) > kMillimetresPerKilometre;
}

// The flag is a pointer to a member of Mesh, so one search serves each flag that a reader may set.
// Without geometry the answer is false.
bool AnyMesh(const ImportedPart &imported, bool Mesh::*flag) {
  return imported.geom && std::ranges::any_of(imported.geom->meshes, [&](auto &mesh) { return (*mesh).*flag; });
}

}  // namespace

std::vector<const PartFormat *> formats_For(ImportUse use) {
  std::vector<const PartFormat *> formats;
  for (const PartFormat &format : Formats()) {
    if (std::ranges::count(format.uses, use) > 0) formats.push_back(&format);
  }
  return formats;
}

// An extension counts only among the formats for this use: "a.stp" is found for a part or a stock,
// but gives null for curves.
const PartFormat *formats_Find(const std::string &path, ImportUse use) {
  const auto fits = [&](std::string_view extension) { return bs_HasExtension(path, extension); };
  for (const PartFormat *format : formats_For(use)) {
    if (std::ranges::any_of(format->extensions, fits)) return format;
  }
  return nullptr;
}

// Told by the reader and not by the extension, so each extension in the row of ReadStep counts. An
// unknown extension gives false.
bool formats_IsConverted(const std::string &path) {
  const PartFormat *format = formats_Find(path, Part);
  return format && format->read == ReadStep;
}

Status formats_Import(const ImportRequest &request, ImportedPart &imported) {
  const CWaitCursorGuard wait;
  const Abortable busy;
  // Read into a local result, which outlives the guarded call, so that its reason can still be
  // reported after a failure.
  ImportedPart read;
  const Status status = status_Guard([&] { return Read(request, read); });
  if (status != Status::Ok) return Report(status, read.reason);
  imported = std::move(read);
  return Status::Ok;
}

// Works from the result alone, so that it serves both for a part that was read and, in Read, for
// one that turned out empty.
std::vector<UserText> formats_WarningsOf(const ImportedPart &imported) {
  std::vector<UserText> warnings;
  if (IsAbsurdlyLong(imported)) {
    warnings.push_back({0, "The part is longer than a kilometre; the file may be damaged."});
  }
  if (imported.missingFaces > 0) warnings.push_back({0, "%1 faces missing", {std::to_string(imported.missingFaces)}});
  if (imported.lostPlaces) {
    warnings.push_back({0,
                        "A unit, a placement or a file that this file names could not be read; parts of the model may "
                        "be missing, misplaced or of the wrong size."});
  }
  if (AnyMesh(imported, &Mesh::cutShort)) {
    warnings.push_back({63010, "The file is incomplete; parts of the model may be missing."});
  }
  if (AnyMesh(imported, &Mesh::transformIgnored)) {
    warnings.push_back({0, "Transforms in the file were ignored; parts of the model may be misplaced."});
  }
  return warnings;
}

void formats_Tell(const std::vector<UserText> &notes) {
  for (const UserText &note : notes) appsup_ShowMessage(note, MessageIcon::Information);
}
