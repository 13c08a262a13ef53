// The user's choices that outlive a run. They are read when the document is made, and what has changed is written when
// it ends; in between everybody reads and changes the members, and nothing listens to them.
//
// A member is named after its key. Key, default and limits stand in the one table of Settings.cpp.
#pragma once

#include <functional>
#include <optional>
#include <string>

#include "CmdTargets/part/UnitMode.h"
#include "cfiles/base/color.h"
#include "cfiles/base/geometry/vec3.h"
#include "objects/SnapKinds.h"

enum class GradientBackground { Top, Bottom, Right, Left, Plain };
enum class WireframeMode { SharpEdges, AllEdges };
enum class DisplayMode { Flat = 32798, Smooth = 32799 };  // the ids of their commands
enum class ToolDisplayMode { Solid, Wire, Translucent, None };
enum class ProgrammedPoint { ToolTip, ToolCentre };
enum class SimulationModule { Voxel, Polygonal };

// The bits of snapModes and outputLinearizedArcs; SnapKinds.h has those of objectSnaps.
inline constexpr int kSnapToGrid = 1, kSnapOrtho = 2, kSnapToOrigins = 4;
inline constexpr int kKeepArcs = 1, kKeepHelices = 2, kKeepSpirals = 4;

// Each 0 to 1.
struct Lighting {
  double ambient = 0, diffuse = 0, specular = 0;
};

struct Settings {
  // With the defaults.
  Settings();

  UnitMode modelUnits{};      // of new parts; PartModel::GetUnitMode has that of the open one
  PerUnit<double> partTol;    // of faceting and of stroked arcs
  PerUnit<double> hookupTol;  // the largest gap that joins two curves
  double partSamplingFactor{};
  PerUnit<double> gridSpacing, gridExtentsX, gridExtentsY;
  PerUnit<int> stockTol;  // the accuracy of the simulated stock, 1 standard to 10 fine

  RgbColor stockColor, cutStockColor, toolColor, flutesColor, holderColor;
  RgbColor cutColor, plungeColor, approachColor, engageColor, retractColor, departColor, rapidColor, arcColor;
  RgbColor backgroundColor, gridColor, gridXColor, gridYColor, selectionColor, regionColor;
  RgbColor layerColor, csColor;                                      // of new layers and coordinate systems
  RgbColor psColorM2, psColorM1, psColorLMid, psColorL1, psColorL2;  // of the comparison, from most left to most gouged

  GradientBackground gradientBackground{};
  WireframeMode wireframeMode{};
  DisplayMode displayMode{};
  bool displayShadeWire{};  // edges over shading
  bool shadingMode{};       // off: wireframe
  bool dispCurveStart{}, dispCurveArrow{};
  bool doStockViewChange{};  // the Stock tab swaps what is shown
  bool hidePart{}, hideStock{}, hideToolpath{}, hideRegions{}, hideGrid{}, hideAxes{};
  int stockTransparency{};  // 0 invisible to 16 opaque
  Lighting lighting;
  bool useLightVector{};  // off: light from the top
  Vec3 lightingVector;
  ToolDisplayMode toolDisplayMode{};
  bool toolHolderDisplay{}, displayToolAtCursor{};

  bool rightMouseButtonRecall{}, dialogTransformCommands{}, modalCommands{};
  bool fitArcsToCurves{};
  int snapModes{}, objectSnaps{};
  ProgrammedPoint programmedPoint{};
  int outputLinearizedArcs{};
  SimulationModule simulationModule{};
  double simulationSpeed{};  // times simulationSpeedMax: the moves from one repaint to the next
  int simulationSpeedMax{};

  // The texts are UTF-8.
  PerUnit<std::string> toolLibrary;  // its numbers have no unit of their own; empty: none
  std::string postFolder;            // empty: the installation's
  std::string postProcessor;         // empty: none has been chosen yet (CPostMan::GetPost)
  std::string outputFolder, postOutputFile, postNameExtension;
  bool showPostDialog{}, postInteractively{};
  std::string postViewer;  // empty: none
};

// Where the settings are kept: the section "Settings" of the user's profile, in a program. What another window stores
// meanwhile is not read.
struct SettingsStore {
  using Text = const std::string &;
  std::function<std::optional<std::string>(Text key)> read = [](Text) { return std::nullopt; };
  std::function<void(Text key, Text value)> write = [](Text, Text) {};
};

// A value that is missing, can't be read or lies outside its limits leaves the default.
Settings settings_Read(const SettingsStore &store);
// Writes only what differs from the values that the store gives: all else may have been chosen in another window
// meanwhile.
void settings_Write(const Settings &settings, const SettingsStore &store);

enum class SettingKind { Unknown, Value, Path };
SettingKind settings_KindOf(std::string_view key);
// Changes one setting. False, and nothing changes, for an unknown key or a text that settings_Read would refuse.
[[nodiscard]] bool settings_Override(std::string_view key, std::string_view text, Settings &settings);
