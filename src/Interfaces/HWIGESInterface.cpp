/*
 * Reads an IGES file through the translator kit and passes its entities on to become faces and
 * curves. The global section comes first, since its unit flag decides the scale, the family of
 * units and the tolerance for all that follows. The kit's countdown moves the status bar
 * meanwhile. The caller's tolerance, header and import change only once everything has worked.
 */
#include "Interfaces/HWIGESInterface.h"

#include "cfiles/base/host/appsup.h"
#include "cfiles/base/host/progress.h"

namespace {

class StatusBarProgressTracker : public HwProgressTrackerInterface {
 public:
  void StartCountdown(int count) override {
    ProgressBar_SetRange(0, count);
    ProgressBar_SetPos(0);
  }
  void Tick() override { ProgressBar_StepIt(); }
};

double HWInterface_FileUnitTolerance(double tolerance, bool documentIsMetric, LengthUnit fileUnit) {
  return util_ConvertLength(documentIsMetric ? LengthUnit::Millimetre : LengthUnit::Inch, tolerance, fileUnit);
}

}  // namespace

IgesUnit HWIGESInterface_UnitScale(int unitFlag) {
  using enum LengthUnit;
  using enum CurveUnits;
  switch (unitFlag) {
    case 1: return {Inch, 1, Inches};
    case 2: return {Millimetre, 1, Millimetres};
    case 4: return {Foot, 12, Inches};
    case 5: return {Mile, 63360, Inches};
    case 6: return {Metre, 1000, Millimetres};
    case 7: return {Kilometre, 1e6, Millimetres};
    case 8: return {Mil, 0.001, Inches};
    case 9: return {Micron, 0.001, Millimetres};
    case 10: return {Centimetre, 10, Millimetres};
    case 11: return {MicroInch, 1e-6, Inches};
    // A scale of 1 and the family Unknown, which HWIGESInterface_ReadFile passes on as not metric.
    default: return {};
  }
}

Status HWIGESInterface_ReadFile(const std::string &path, HWContent content, bool documentIsMetric, double &tolerance,
                                IgesHeader &header, HWImport &import) {
  const Abortable busy;
  const Progress progress("Reading File", 1);
  StatusBarProgressTracker tracker;
  IgesHeader section;
  HwNlibModel model;
  QX_TRY(HwIgesReadGlobal(path, section));
  QX_TRY(HwNlibIgesRead(path, &tracker, model));
  if (model.points.empty() && model.curves.empty() && model.trimmedSurfaces.empty()) return kIgesFileIsEmpty;

  const auto [unit, scale, family] = HWIGESInterface_UnitScale(section.unitFlag);
  // From the document's unit to the file's, then to the family's: 0.1 mm for a file in feet is
  // about 0.000328 feet, and times 12 about 0.0039 inches.
  const double converted = HWInterface_FileUnitTolerance(tolerance, documentIsMetric, unit) * scale;
  // The surfaces are counted here because the next call moves the model away.
  ProgressBar_SetPhase("Creating Objects", static_cast<int>(model.trimmedSurfaces.size()));
  QX_TRY(HWInterface_CreateObjects(std::move(model), content, family == CurveUnits::Millimetres, scale, converted,
                                   import));
  tolerance = converted;
  header = std::move(section);
  return Status::Ok;
}
