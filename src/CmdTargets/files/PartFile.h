// The part file (*.qxp), and the knowledge base (*.qkb), which is one with fewer chunks:
//
//   "Quarrix Part File" in 32 bytes, the version as a double, then chunks of {int32 tag, int32 length, body}
//
// Version 5 is written; all since 1 are read. A chunk that is damaged or missing costs only itself and is named in
// PartFileContents::lost; of the operations, which come last, those before the damage stay. FileMan.h puts what was
// read into the part.
#pragma once

#include <cstdint>

#include "CmdTargets/part/PartModel.h"

inline constexpr double version_GetCurrent() { return 5.0; }

// Chunks, as bits.
using PartChunks = std::uint32_t;
inline constexpr PartChunks kChunkUnits = 0x1, kChunkSurfaces = 0x2, kChunkStock = 0x4, kChunkTools = 0x8;
inline constexpr PartChunks kChunkCurves = 0x10, kChunkOperations = 0x20, kChunkMachine = 0x40;
inline constexpr PartChunks kWithToolpaths = 0x80;  // no chunk of its own: the operations carry them
inline constexpr PartChunks kChunkCamera = 0x100, kChunkLayers = 0x200, kChunkCsys = 0x400, kChunkPlane = 0x800;
inline constexpr PartChunks kChunkPreview = 0x2000, kChunkProgrammedPoint = 0x4000;
inline constexpr PartChunks kChunkStockMaterial = 0x8000, kChunkPrograms = 0x10000;
inline constexpr PartChunks kChunkConvertible = 0x20000;  // has no body: it is there, or not

inline constexpr PartChunks kWholePart = 0x3EFFF;
inline constexpr PartChunks kKnowledgeBase = kChunkUnits | kChunkTools | kChunkMachine | kChunkOperations;

// What a file holds; what was not read is empty. The objects lie on these layers, and the operations point to these
// tools and curves.
struct PartFileContents {
  double version = 0;
  std::optional<UnitMode> units;
  std::optional<UnitMode> convertible;  // as in PartSetup
  StoredCamera camera;
  std::optional<ConstructionGrid> grid;
  CsysList coordinateSystems;
  LayerList layers;
  bool hasOwnLayers = false;      // else `layers` is one stand-in
  OwnedObjects surfaces, curves;  // null where a record held nothing
  Owned<StockRecord> stock;
  ToolList tools;
  std::optional<MachineRecord> machine;
  std::optional<ProgrammedPoint> programmedPoint;  // for which the toolpaths were made; older files don't tell
  std::string stockMaterial;                       // as in PartSetup
  OperationRing operations;
  std::optional<PostedPrograms> posted;  // older files have only what their operations say
  PartChunks lost = 0;
  int missingOperations = 0;  // of those that the file says it has; 0 also where it doesn't say
};

// Writes these chunks of the part, and shows the progress bar. Camera and preview come from the views.
Status partfile_WritePart(OutputFile &file, PartChunks chunks, PartModel &part);

// Reads the chunks that are asked for. Ok also when some of them are lost; NotAPartFile or BadFileVersion when nothing
// can be read. A file of an old version that names no unit is taken to be in `usualUnits`. New objects never get an id
// that the file has.
Status partfile_ReadPart(InputFile &file, PartChunks chunks, UnitMode usualUnits, PartFileContents &contents);

// Names the lost chunks for the user: "curves, tools, operations (1 of 7)".
std::string partfile_NameLost(const PartFileContents &contents);
