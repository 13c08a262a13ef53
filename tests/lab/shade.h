// Pictures of meshes, without a window.
#pragma once

#include "cfiles/base/host/StockScene.h"
#include "cfiles/mesh/geom.h"
#include "lab/Image.h"

// From the iso view (+x, -y, +z), fitted into the picture. The backs of triangles are red, so that holes and flips
// show.
Image ShadedPicture(const Geom &geom);
// The same for a simulated stock, in its colours. Its backs are not drawn.
Image ShadedPicture(std::span<const StockFacet> facets);
