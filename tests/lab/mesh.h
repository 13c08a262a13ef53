// lab mesh IN VERB ... OUT: reads a part, lets one verb after the other work on it, and writes it. A verb or a format
// is a function and one line that announces it, in any file of this folder:
//
//   const MeshVerb kOffset{"offset", "TOOL", Offset};
//   const MeshReader kArchiveReader{".qxp", ReadArchive};  // the part formats come from Interfaces/readers.h
//   const MeshWriter kPngWriter{".png", WritePng};
#pragma once

#include <optional>

#include "Interfaces/readers.h"
#include "cfiles/toolpath/tools/MTOOL.h"
#include "lab/lab.h"

struct MeshJob {
  Owned<Geom> geom;
  bool ascii = false;               // --ascii was given
  std::optional<TraceList> curves;  // once a verb has looked for some; they are the result then
  std::optional<CadPart> cad;       // what a CAD file has besides its faces, which are in `geom`
};

struct MeshVerb {
  // Takes its own arguments, and leaves the words after them.
  using Run = void (*)(LabArguments &arguments, MeshJob &job);
  MeshVerb(const char *name, const char *arguments, Run run);
};

struct MeshReader {
  using Read = Status (*)(const std::string &path, Owned<Geom> &geom);
  MeshReader(const char *extension, Read read);
};

struct MeshWriter {
  using Write = Status (*)(const std::string &path, const MeshJob &job);
  MeshWriter(const char *extension, Write write);
};

// By the extension. Fails when the file can't be read or holds no triangle.
Owned<Geom> lab_ReadPart(const std::string &path);

// These fill the job's geometry: from a CAD file; from a region file and the words `extrude BOTTOM TOP`.
void lab_ReadCadPart(const std::string &path, double tolerance, MeshJob &job);
void lab_ExtrudeRegions(const std::string &path, double tolerance, LabArguments &arguments, MeshJob &job);

// The argument TOOL, such as bull:10:2, with flutes at least as long as the part is high.
Owned<MillToolRecord> lab_TakeMillTool(LabArguments &arguments, const Geom &part);
