// Documents that a program beside ours turns into meshes: SLDPRT (swconv) and A3DS (alibconv).
//
//   swconv DOCUMENT UNITS TOLERANCE ARCHIVE     UNITS: 0 inches, 1 millimetres
//
// It writes the archive (GeomArchive.h), and prints how many sheets beside the solids it left out, if any; or it ends
// with 1 and says why in one line on its standard error stream.
#pragma once

#include "cfiles/mesh/geom.h"

struct ConvertedPart {
  Owned<Geom> geom;
  int sheetsLeftOut = 0;
  std::string reason;  // of a failure, in the program's words
};

// In the given unit, as is the tolerance. TranslationFailed, with the program's reason; Aborted on cancel.
Status ConverterInterface_ReadFile(const char *program, const std::string &path, bool metric, double tolerance,
                                   ConvertedPart &converted);
