// IGES files: faces, curves and points, with their colours, levels and names.
//
//   QX_TRY(HWIGESInterface_ReadFile(path, HWContent::All, documentIsMetric, tolerance, header, import));
//   QX_TRY(HWIGESInterface_ConvertResult(tolerance, import));
//
// Lengths come in the file's family of units: feet as inches, metres as millimetres.
#pragma once

#include "Interfaces/HWInterface.h"
#include "cfiles/base/util.h"

using IgesHeader = HwIgesGlobalSection;

inline constexpr Status kIgesFileIsEmpty{-46};

struct IgesUnit {
  LengthUnit unit = LengthUnit::None;
  double scale = 1;  // to millimetres or inches
  CurveUnits family = CurveUnits::Unknown;
};

// The unit for which IgesHeader::unitFlag stands. A unit that the file only names is not known, and its numbers stay as
// they are.
IgesUnit HWIGESInterface_UnitScale(int unitFlag);

// The tolerance comes in the document's unit and goes in that of the result. kIgesFileIsEmpty, or as the kit fails.
Status HWIGESInterface_ReadFile(const std::string &path, HWContent content, bool documentIsMetric, double &tolerance,
                                IgesHeader &header, HWImport &import);
// Strokes the curves and facets the faces. The tolerance is in the result's unit.
inline Status HWIGESInterface_ConvertResult(double tolerance, HWImport &import) {
  return HWInterface_FacetAll(tolerance, import);
}
