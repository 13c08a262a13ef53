// The formats from which parts, stocks and curves come: one table, by extension, from which the filters of the file
// dialogs follow. A new reader is one row of it, in PartFormats.cpp.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "CmdTargets/part/UnitMode.h"
#include "cfiles/base/host/usermessage.h"
#include "cfiles/mesh/ImportRecords.h"
#include "cfiles/mesh/geom.h"
#include "cfiles/trace/trace.h"

// What a file is opened for. A stock takes only its surfaces, "Import Curves" only its curves.
enum class ImportUse { Part, Stock, Curves };

struct ImportRequest {
  std::string path;
  ImportUse use = ImportUse::Part;
  UnitMode units{};           // of the part, for a file that names none or is converted
  PerUnit<double> tolerance;  // of faceting and stroking
};

// What a reader hands over. It owns everything until the part takes it over.
struct ImportedPart {
  std::optional<UnitMode> units;  // none: the file does not say
  Owned<Geom> geom;               // null without surfaces
  TraceList curves;
  bool keepDirections = false;                          // of the curves: else they are by chance, as in a drawing
  ImportAttributes surfaceAttributes, curveAttributes;  // by position, where the file has some
  ImportedLayerTable layers;                            // without one, each level makes a layer
  int missingFaces = 0;                                 // that could not be rebuilt
  int holes = 0;                                        // of a part: triangles that a scan lacks, which is no failure
  bool lostPlaces = false;                              // a unit, a placement or a file that it names was not followed
  std::vector<UserText> notes;  // to be told once it is in the part: no warnings, at which a batch would stop
  std::string reason;           // of a failure, in the reader's words, to be shown under the message; UTF-8

  bool HasSurfaces() const { return geom && !geom->meshes.empty(); }
};

struct PartFormat {
  std::string_view filter;                   // as the dialog shows it
  std::vector<std::string_view> extensions;  // in lower case, with the dot
  std::vector<ImportUse> uses;
  // Null for the part file and the partner's job, which are more than geometry.
  Status (*read)(const ImportRequest &, ImportedPart &) = nullptr;
};

inline constexpr std::string_view kPartFileExtension = ".qxp", kPartnerJobExtension = ".prj";

// The formats for this use, in the order of the dialog.
std::vector<const PartFormat *> formats_For(ImportUse use);
// The format with the extension of this path, in capitals or not; null when there is none for this use.
const PartFormat *formats_Find(const std::string &path, ImportUse use);

// Whether such a file comes in the unit that is asked for, whatever its own is.
bool formats_IsConverted(const std::string &path);

// Reads a file. Reports a failure, and returns it: BadFileType for an unknown extension, NoValidData when the file has
// nothing for this use.
Status formats_Import(const ImportRequest &request, ImportedPart &imported);

// What is or may be missing or misplaced in it, for the user.
std::vector<UserText> formats_WarningsOf(const ImportedPart &imported);
void formats_Tell(const std::vector<UserText> &notes);
