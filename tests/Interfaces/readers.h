// Every reader of parts, under its extension.
#pragma once

#include <span>

#include "Interfaces/HWInterface.h"

struct MeshFormat {
  const char *extension;
  Status (*read)(const std::string &path, Owned<Geom> &geom);
};

// The CAD formats and the solids among them come at the default tolerance.
std::span<const MeshFormat> MeshFormats();

inline constexpr double kDefaultCadTolerance = 0.01;

// Faceted and stroked, with a record for each mesh and each trace.
struct CadPart : HWImport {
  CurveUnits units = CurveUnits::Millimetres;
  ImportedLayerTable layers;
  int faces = 0;  // with a mesh; the other meshes were meshes in the file
};

// Solids, by way of the modelling kernel, here or in a converter. In millimetres, as is the tolerance. A refusal has
// its reason.
bool IsSolidFile(const std::string &path);
Status ReadSolidPart(const std::string &path, double tolerance, Owned<Geom> &geom, std::string &reason);

bool IsCadFile(const std::string &path);
// The tolerance is in millimetres, whatever the part's unit. Missing faces are told on the standard error stream.
Status ReadCadPart(const std::string &path, double tolerance, CadPart &part);
