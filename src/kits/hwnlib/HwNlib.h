// The translator kit: IGES and STEP files as NURBS curves and trimmed surfaces.
//
// OpenCASCADE does the reading, in the program hwtranslate: damaged files crash it or keep it busy for ever, and
// loading it would cost every program a tenth of a second. Its answer (wire.h) is checked like any other input.
//
// Every placed instance of a face comes once, in world coordinates, and those of solids face outwards. STEP lengths are
// millimetres, IGES lengths the file's own unit.
#pragma once

#include <optional>
#include <string>

#include "kits/nlib/nlib.h"

struct HwNlibColor {
  double red = 0, green = 0, blue = 0;  // percent
};

struct HwNlibEntity {
  std::optional<HwNlibColor> color;
  std::int32_t level = 0;
  std::string label;  // code page 1252
};

struct HwNlibPoint : HwNlibEntity {
  Vec3 position;
};

struct HwNlibCurve : HwNlibEntity {
  NlibCurve nurbs;
};

// In order. It has one of the two.
struct HwNlibTrimLoop {
  std::vector<NlibCurve> parameterCurves, modelCurves;
};

// Without loops it is the whole surface.
struct HwNlibTrimmedSurface : HwNlibEntity {
  NlibSurface nurbs;
  std::vector<HwNlibTrimLoop> loops;
};

struct HwNlibModel {
  std::vector<HwNlibPoint> points;
  std::vector<HwNlibCurve> curves;
  std::vector<HwNlibTrimmedSurface> trimmedSurfaces;
  int lostFaces = 0;        // at least so many of the file's are not here
  int lostPlaces = 0;       // units, placements and files it names that were not followed: what is here may be wrong
  bool onlySolids = false;  // STEP: all faces belong to solids, so they close if they are sound
};

class HwProgressTrackerInterface {
 public:
  virtual ~HwProgressTrackerInterface() = default;
  virtual void StartCountdown(int count) = 0;
  virtual void Tick() = 0;
};

// What the global section of an IGES file says; a field that is absent keeps its default.
struct HwIgesGlobalSection {
  std::string product, fileName, system, preprocessor;
  double modelScale = 1;
  std::int32_t unitFlag = 1;
  std::string date;
  double resolution = 0, largestCoordinate = 0;
  std::string author, organization;
  std::int32_t versionFlag = 3;
  std::string unitName;
};

inline constexpr Status kHwBadPath{1002};

// All give kHwBadPath for an empty path, CannotOpenFile, BadFileFormat for a file of another format, and LoadFailed for
// one that is empty or cut short. The readers also give LoadFailed when the program fails, Interrupted when it hangs,
// TranslationFailed when it is not there, and Aborted on cancel. The tracker may be null.

Status HwIgesReadGlobal(const std::string &path, HwIgesGlobalSection &section);
Status HwNlibIgesRead(const std::string &path, HwProgressTrackerInterface *tracker, HwNlibModel &model);
Status HwNlibStepRead(const std::string &path, HwProgressTrackerInterface *tracker, HwNlibModel &model);
