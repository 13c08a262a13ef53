// Curves and surfaces in the part file: a count, then for each its trace (TraceBinary.h) or mesh (mesharchive.h, V3)
// and
//
//   name (32 bytes), int32 layer index, int32 use-layer-colour, int32 stored attribute, red, green, blue, int32 id
#pragma once

#include "cfiles/base/files/InputFile.h"
#include "cfiles/base/files/OutputFile.h"
#include "objects/MGraphic.h"

// The list holds objects of that one kind. Longer names are cut to 31 characters.
Status objects_WriteSurfaces(OutputFile &file, const ObjectList &surfaces, const LayerList &layers);
Status objects_WriteCurves(OutputFile &file, const ObjectList &curves, const LayerList &layers);

// Loose objects on the given layers, of which there is at least one; an index beyond them means the first. A record
// without triangles or points gives a null entry, so that the others keep their places.
Status objects_ReadSurfaces(InputFile &file, const LayerList &layers, OwnedObjects &surfaces);
Status objects_ReadCurves(InputFile &file, const LayerList &layers, OwnedObjects &curves);
