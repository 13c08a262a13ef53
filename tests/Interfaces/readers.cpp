/*
 * Picks a reader for a part file by its extension and brings the result into a CadPart or a Geom.
 * Two constant tables pair extensions with functions, one for CAD files and one for solids. The
 * public functions look a path up there, refuse it when no row fits, and otherwise call through
 * the row. MeshFormats joins both tables to the plain mesh readers by way of adapters with a fixed
 * tolerance, so a row added to either table shows up there too.
 */
#include "Interfaces/readers.h"

#include <cstdio>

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
#include "cfiles/base/text/MStr.h"
#include "cfiles/base/util.h"
#include "psbridge/psbridge.h"
#include "support/files.h"

namespace {

// The conversion works on what the read left in the same part, so it has to come second.
Status ReadStep(const std::string &path, double tolerance, CadPart &part) {
  QX_TRY(HWSTEPInterface_ReadFile(path, HWContent::All, tolerance, part));
  return HWSTEPInterface_ConvertResult(tolerance, part);
}

Status ReadIges(const std::string &path, double tolerance, CadPart &part) {
  IgesHeader header;
  const Status status = HWIGESInterface_ReadFile(path, HWContent::All, true, tolerance, header, part);
  // An empty file counts as a success. It returns before the unit is taken from the header and
  // before any conversion.
  if (status != Status::Ok) return status == kIgesFileIsEmpty ? Status::Ok : status;
  part.units = HWIGESInterface_UnitScale(header.unitFlag).family;
  return HWIGESInterface_ConvertResult(tolerance, part);
}

Status Read3dm(const std::string &path, double tolerance, CadPart &part) {
  ON_Model model;
  QX_TRY(Rhino2Interface_ReadFile(path, model));
  // Unit and layers are taken while the model is still whole, since the conversion below moves it
  // away.
  part.units = Rhino2Interface_UnitScale(model).family;
  part.layers = Rhino2Interface_Layers(model);
  // The conversion wants the tolerance in the model's own unit. For a part in inches 0.01 mm
  // becomes 0.01 / 25.4, about 0.00039; any other family gets the millimetre value as it is.
  const double inItsUnit = part.units == CurveUnits::Inches ? tolerance / kMillimetresPerInch : tolerance;
  return Rhino2Interface_Convert(std::move(model), HWContent::All, inItsUnit, part);
}

struct CadFormat {
  const char *extension;
  Status (*read)(const std::string &path, double tolerance, CadPart &part);
};

constexpr CadFormat kCadFormats[] = {
    {".stp", ReadStep}, {".step", ReadStep}, {".igs", ReadIges}, {".iges", ReadIges}, {".3dm", Read3dm}};

// Null means that no row fits. Otherwise the pointer leads into a constant table and stays good
// for the whole run.
const CadFormat *CadFormatOf(const std::string &path) {
  for (const CadFormat &format : kCadFormats) {
    if (bs_HasExtension(path, format.extension)) return &format;
  }
  return nullptr;
}

// Solids. The kernel runs in this process from the first one on.

Status StartKernel() {
  // Deleting no entities changes nothing, but its return code tells whether the kernel is up. That
  // makes this cheap to call before each read: the frustrum is set up on the first call, and later
  // ones return here.
  if (PK_ENTITY_delete(0, nullptr) != kPkNotStarted) return Status::Ok;
  const std::string schema = "P_SCHEMA=" + SourcePath("Schema");
  return PSIFInitFrustrum(schema.c_str(), "") == 0 ? Status::Ok : Status::KernelFailed;
}

// The receiving function is a template argument, so that each instance has the plain signature
// that the table below stores.
template <Status (*kReceive)(const std::string &path, std::vector<KernelTag> &bodies)>
Status ReadByKernel(const std::string &path, double tolerance, Owned<Geom> &geom, std::string &reason) {
  QX_TRY(StartKernel());
  std::vector<KernelTag> bodies;
  Status status = kReceive(path, bodies);
  if (status == Status::Ok) status = ParaInt_FacetBodies(true, path, tolerance, bodies, geom);
  // Bodies that gave no mesh are no success for the caller, so Ok turns into NoValidData here.
  if (status == Status::Ok && (!geom || geom->meshes.empty())) status = Status::NoValidData;
  // NoValidData has a fixed text, whichever step it came from; for other failures ParaInt is
  // asked. After a success the reason is left as it was.
  if (status != Status::Ok) reason = status == Status::NoValidData ? kPkReasonNoBody : ParaInt_Reason();
  return status;
}

template <const char *kProgram>
Status ReadConverted(const std::string &path, double tolerance, Owned<Geom> &geom, std::string &reason) {
  ConvertedPart converted;
  const Status status = ConverterInterface_ReadFile(kProgram, path, true, tolerance, converted);
  // Geometry and reason are handed over whatever the status is, so a caller must look at the
  // status first.
  geom = std::move(converted.geom);
  reason = converted.reason;
  return status;
}
// Named arrays, because a string literal cannot be a template argument.
constexpr char kSwconv[] = "swconv", kAlibconv[] = "alibconv";

struct SolidFormat {
  const char *extension;
  Status (*read)(const std::string &path, double tolerance, Owned<Geom> &geom, std::string &reason);
};

constexpr SolidFormat kSolidFormats[] = {{".x_t", ReadByKernel<ParaInt_ReadPartFile>},
                                         {".x_b", ReadByKernel<ParaInt_ReadPartFile>},
                                         {".par", ReadByKernel<ParaInt_ReadSolidEdgeBodies>},
                                         {".sldprt", ReadConverted<kSwconv>},
                                         {".a3mod", ReadConverted<kAlibconv>}};

const SolidFormat *SolidFormatOf(const std::string &path) {
  for (const SolidFormat &format : kSolidFormats) {
    if (bs_HasExtension(path, format.extension)) return &format;
  }
  return nullptr;
}

// Fits the signature of MeshFormat, which has no room for a reason, so the text is dropped and the
// status alone remains.
Status ReadSolidFaces(const std::string &path, Owned<Geom> &geom) {
  std::string reason;
  return ReadSolidPart(path, kDefaultCadTolerance, geom, reason);
}

Status ReadCadFaces(const std::string &path, Owned<Geom> &geom) {
  CadPart part;
  // Units, layers and counts go with the local part; the surfaces are all that is moved out.
  QX_TRY(ReadCadPart(path, kDefaultCadTolerance, part));
  geom = std::move(part.surfaces);
  return Status::Ok;
}

}  // namespace

bool IsSolidFile(const std::string &path) { return SolidFormatOf(path); }

Status ReadSolidPart(const std::string &path, double tolerance, Owned<Geom> &geom, std::string &reason) {
  // The first test also guards the next line, where the result of the lookup is used without a
  // check for null.
  if (!IsSolidFile(path) || !util_FileExists(path)) return Status::CannotOpenFile;
  return SolidFormatOf(path)->read(path, tolerance, geom, reason);
}

bool IsCadFile(const std::string &path) { return CadFormatOf(path); }

Status ReadCadPart(const std::string &path, double tolerance, CadPart &part) {
  if (!IsCadFile(path)) return Status::CannotOpenFile;
  QX_TRY(CadFormatOf(path)->read(path, tolerance, part));
  // Counts the faces whose GetMesh gives something. Without surfaces the count stays as the caller
  // passed it in.
  if (part.surfaces) part.faces = std::ranges::count_if(part.surfaces->faces, &NurbsFace::GetMesh);
  // Losses do not fail the read. The status stays Ok, and these messages are the sign that
  // something is absent.
  if (part.missingFaces > 0) std::fprintf(stderr, "%d faces missing\n", part.missingFaces);
  if (part.lostPlaces) std::fprintf(stderr, "a unit, a placement or a file that it names was not read\n");
  return Status::Ok;
}

std::span<const MeshFormat> MeshFormats() {
  // Built on the first call and kept until the program ends, so the returned span stays valid.
  static const std::vector<MeshFormat> kFormats = [] {
    // The two lambdas tell KVBInterface_ReadFile which of its kinds to read. They must capture
    // nothing, or they would not convert to the function pointer in MeshFormat.
    std::vector<MeshFormat> all{
        {".stl", STLInterface_Read},
        {".sla", STLInterface_Read},
        {".raw", RAWInterface_ReadFile},
        {".dat", TECHNOInterface_ReadFile},
        {".ff", [](const std::string &path, Owned<Geom> &geom) { return KVBInterface_ReadFile(path, "ff", geom); }},
        {".fx", [](const std::string &path, Owned<Geom> &geom) { return KVBInterface_ReadFile(path, "fx", geom); }},
        {".wrl", VRMLInterface_ReadFile},
        {".dxf", DXFGeom_ReadMeshFile},
    };
    for (const CadFormat &format : kCadFormats) all.push_back({format.extension, ReadCadFaces});
    for (const SolidFormat &format : kSolidFormats) all.push_back({format.extension, ReadSolidFaces});
    return all;
  }();
  return kFormats;
}
