/*
 * Reads a part, lets a chain of verbs work on it and writes the result. Verbs, readers and writers
 * are kept in tables that static objects fill, so a new one needs no change here. RunMesh owns the
 * MeshJob that is passed along: ReadInput fills it, verbs change or measure it, and Save writes it
 * once a word is no verb. The functions for reading a part and taking a tool serve other verbs of
 * lab as well.
 */
#include "lab/mesh.h"

#include <algorithm>
#include <cstdio>
#include <map>

#include "Interfaces/readers.h"
#include "cfiles/base/files/InputFile.h"
#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/text/MStr.h"
#include "cfiles/mesh/MOFF.h"
#include "cfiles/mesh/facts.h"
#include "cfiles/mesh/meshstl.h"
#include "cfiles/mesh/shapes.h"
#include "cfiles/toolpath/tools.h"
#include "lab/drawing.h"
#include "lab/shade.h"

namespace {

template <class Function>
struct Entry {
  std::string usage;
  Function function;
};

// One table for each type of function: verbs by name, readers and writers by extension.
template <class Function>
std::map<std::string, Entry<Function>> &Table() {
  // Built on first use, because static objects in several files fill the tables before main, in no
  // fixed order between files. The function type alone picks the table, so two kinds of entry with
  // the same signature would share one.
  static std::map<std::string, Entry<Function>> table;
  return table;
}

template <class Function>
std::string Choices() {
  std::string list;
  for (const auto &[key, entry] : Table<Function>()) list += (list.empty() ? "" : ", ") + entry.usage;
  return list;
}

// Goes through the entries instead of looking up a key, since bs_HasExtension decides what
// matches. Callers have to check for null, which means that no format fits.
template <class Function>
Function ForExtensionOf(const std::string &path) {
  for (const auto &[extension, entry] : Table<Function>()) {
    if (bs_HasExtension(path, extension)) return entry.function;
  }
  return nullptr;
}

const char *UnitOf(const MeshJob &job) {
  using enum GeomSource;
  // A CAD file that names no unit comes first, whatever the geometry says about being metric.
  if (job.cad && job.cad->units == CurveUnits::Unknown) return "none";
  const Geom &geom = *job.geom;
  // Geometry from these sources can't be assumed to be in inches when it isn't marked metric, so a
  // plain STL gives "none".
  const bool unknown = std::ranges::count(std::array{AsciiStl, BinaryStl, Raw, Vrml, Dxf}, geom.source) > 0;
  return geom.metric ? "mm" : unknown ? "none" : "inch";
}

void Info(LabArguments &, MeshJob &job) {
  const MeshFacts facts = FactsOf(*job.geom);
  // A CAD file may hold curves and no faces; its extent is then that of the curves.
  const bool onlyCurves = job.geom->meshes.empty() && job.cad && job.cad->curves;
  const auto [low, high] = onlyCurves ? job.cad->curves->box : job.geom->box;
  std::printf("triangles %d\nvertices %d\nedges %d\n", facts.triangles, facts.vertices, facts.edges);
  std::printf("boundary edges %d\n", facts.boundaryEdges);
  std::printf("box %.6f %.6f %.6f %.6f %.6f %.6f\n", low.x, low.y, low.z, high.x, high.y, high.z);
  std::printf("area %.6f\nvolume %.6f\nunit %s\n", facts.area, facts.volume, UnitOf(job));
  std::printf("triangles left out while reading %d\n", facts.leftOut);
  std::printf("edges with flipped neighbours %d\n", facts.flippedEdges);
  if (job.cad) {
    std::printf("faces %d\nfaces missing %d\n", job.cad->faces, job.cad->missingFaces);
    std::printf("curves %d\n", cvgeom_CountTraces(job.cad->curves.get()));
  }
  if (facts.cutShort) std::printf("file cut short perhaps\n");
  if (facts.transformIgnored) std::printf("transforms passed over\n");
}

void Offset(LabArguments &arguments, MeshJob &job) {
  const Owned<MillToolRecord> tool = lab_TakeMillTool(arguments, *job.geom);
  Soup moved;
  for (Owned<Mesh> &mesh : job.geom->meshes) {
    lab_Check(MOFF_OffsetMesh(bs_GetTolerance(Tolerance::General), *tool, *mesh, mesh->offsets), "offset");
    for (const TriangleOffset &record : mesh->offsets->triangles) {
      if (record.triangle->IsLive()) moved.push_back(MOFF_TriangleOffsetPoints(record).tips);
    }
  }
  // The old meshes may go only now, as the offset records point to their triangles. The box is
  // recomputed while the geometry is empty, so that the old extent doesn't linger, and then the
  // moved triangles come in as one mesh.
  ring_Clear(job.geom->meshes);
  geom_RecomputeBBox(*job.geom);
  geom_AddMesh(MeshOf(moved), *job.geom);
}

Status WriteStl(const std::string &path, const MeshJob &job) {
  if (job.ascii) return geom_WriteStlAscii(path, *job.geom);
  // Other programs take only the first body of a binary file.
  return geom_WriteStlBinary(path, geom_CountMeshes(*job.geom) == 1 ? *job.geom : *GeomOf(SoupOf(*job.geom)));
}

Status WritePng(const std::string &path, const MeshJob &job) { return ShadedPicture(*job.geom).Save(path); }

void Save(const std::string &path, LabArguments &arguments, const MeshJob &job) {
  const auto write = ForExtensionOf<MeshWriter::Write>(path);
  // The word was no verb either, or it wouldn't have come here, so the message lists both.
  if (!write) {
    lab_Fail("\"" + path + "\" is neither an output (" + Choices<MeshWriter::Write>() + ") nor a verb (" +
             Choices<MeshVerb::Run>() + ")");
  }
  // Checked before writing, so that a command with a word too many leaves no file.
  arguments.End();
  // One comparison catches both mistakes: curves bound for another format, and a part without
  // curves bound for *.mrg.
  if (job.curves.has_value() != bs_HasExtension(path, ".mrg")) {
    lab_Fail(job.curves ? "curves are written to *.mrg"
                        : "*.mrg is for the curves of the verbs flats, edges and curves");
  }
  if (!job.curves && job.geom->meshes.empty()) lab_Fail("the part holds no triangles");
  lab_Check(write(path, job), path);
}

void ReadInput(LabArguments &arguments, MeshJob &job) {
  const std::string path = arguments.Word("IN");
  // The option is asked for first so that it is taken out for a .dwg as well; the other way round
  // it would stay among the words.
  if (arguments.Option("--drawing") || bs_HasExtension(path, ".dwg")) {
    job.geom = lab_ReadDrawingMeshes(path, lab_TakeDrawingTolerance(arguments));
    return;
  }
  // Looks at the next word only, so --tolerance has to follow IN directly.
  const double tolerance = arguments.Take("--tolerance") ? arguments.PositiveNumber("T") : kDefaultCadTolerance;
  if (IsCadFile(path)) {
    lab_ReadCadPart(path, tolerance, job);
  } else if (IsSolidFile(path)) {
    std::string reason;
    const Status status = ReadSolidPart(path, tolerance, job.geom, reason);
    // The reason says more than the status, so it is reported first.
    if (!reason.empty()) lab_Fail(path + ": " + reason);
    lab_Check(status, path);
  } else if (bs_HasExtension(path, ".mrg")) {
    lab_ExtrudeRegions(path, tolerance, arguments, job);
  } else {
    job.geom = lab_ReadPart(path);
  }
}

void RunMesh(LabArguments &arguments) {
  const bool ascii = arguments.Option("--ascii");
  if (arguments.Left() == 0) {
    lab_Fail("IN (" + Choices<MeshReader::Read>() + ") is missing; the verbs are: " + Choices<MeshVerb::Run>());
  }
  MeshJob job{.ascii = ascii};
  ReadInput(arguments, job);
  // Each verb takes its own words, so the next one is again a verb or the output. In "offset
  // ball:10 info", offset takes ball:10, and info ends the run because nothing follows it. With
  // words after it, info is just one step in the chain.
  for (;;) {
    const std::string word = arguments.Word("OUT");
    const auto verb = Table<MeshVerb::Run>().find(word);
    if (verb == Table<MeshVerb::Run>().end()) return Save(word, arguments, job);
    verb->second.function(arguments, job);
    if ((word == "info" || word == "objects") && arguments.Left() == 0) return;
  }
}

const struct PartReaders {
  // The MeshReader objects made here are gone at once; what counts is that their constructors fill
  // the table.
  PartReaders() {
    for (const auto &[extension, read] : MeshFormats()) MeshReader{extension, read};
    // This way in serves callers of lab_ReadPart, which have no tolerance to give. ReadInput
    // handles drawings itself, with one from the arguments.
    MeshReader{".dwg", [](const std::string &path, Owned<Geom> &geom) {
                 geom = lab_ReadDrawingMeshes(path, kDefaultDrawingTolerance);
                 return Status::Ok;
               }};
  }
} kPartReaders;
const MeshVerb kInfo{"info", "", Info};
const MeshVerb kOffset{"offset", "TOOL", Offset};
const MeshWriter kStlWriter{".stl", WriteStl};
const MeshWriter kPngWriter{".png", WritePng};

const LabVerb kVerb{"mesh", "IN [--drawing] [--tolerance T] [VERB ...] OUT [--ascii]",
                    "converts, measures or draws a part; OUT is not needed after info or objects; IN.mrg is followed "
                    "by extrude BOTTOM TOP; lab mesh lists the verbs",
                    RunMesh};

}  // namespace

MeshVerb::MeshVerb(const char *name, const char *arguments, Run run) {
  // The usage reads "offset TOOL", or plain "info" where there are no arguments. A second entry of
  // the same name replaces the first.
  Table<Run>()[name] = {std::string(name) + (*arguments ? " " : "") + arguments, run};
}

MeshReader::MeshReader(const char *extension, Read read) {
  Table<Read>()[extension] = {std::string("*") + extension, read};
}

MeshWriter::MeshWriter(const char *extension, Write write) {
  Table<Write>()[extension] = {std::string("*") + extension, write};
}

Owned<Geom> lab_ReadPart(const std::string &path) {
  const auto read = ForExtensionOf<MeshReader::Read>(path);
  if (!read) lab_Fail("\"" + path + "\" is none of " + Choices<MeshReader::Read>());
  lab_Check(InputFile().Open(path), path);  // not every reader says so plainly
  Owned<Geom> geom;
  lab_Check(read(path, geom), path);
  if (!geom || !bbox_IsValid(geom->box)) lab_Fail(path + " holds no triangles");
  // Only a warning: the part is still returned and used.
  if (std::ranges::any_of(geom->meshes, &Mesh::transformIgnored)) {
    std::fprintf(stderr, "lab: %s has transforms that were passed over; its shapes may lie elsewhere\n", path.c_str());
  }
  return geom;
}

Owned<MillToolRecord> lab_TakeMillTool(LabArguments &arguments, const Geom &part) {
  constexpr double kShortestFlutes = 50;
  const std::string word = arguments.Word("TOOL");
  // A part 80 high gets flutes of 80, one 3 high gets 50.
  Owned<MillToolRecord> tool = ParseTool(word, std::max(bbox_Size(part.box).z, kShortestFlutes));
  if (!tool) lab_Fail("\"" + word + "\" is no tool such as flat:10, ball:10, bull:10:2, taper:6:10 or taper:6:10:1");
  return tool;
}
