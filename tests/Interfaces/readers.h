// Every reader of triangle files, under its extension.
#pragma once

#include <span>

#include "cfiles/mesh/geom.h"

struct PartFormat {
  const char *extension;
  Status (*read)(const std::string &path, Owned<Geom> &geom);
};

std::span<const PartFormat> PartFormats();
