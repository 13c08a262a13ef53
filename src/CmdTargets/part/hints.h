// Update hints: how whoever changes the part tells everyone who shows it. All of them stand here, one a line, with the
// type of their object.
//
//   part.UpdateAllViews(HintOperationChanged, &op);
//
//   void CMopsView::OnUpdate(const Update &update) {  // a PartView
//     if (update.sender == this) return;
//     switch (update.hint) {
//       case HintOperationChanged: return Refresh(update.Object(HintOperationChanged));
//       default: return;
//
// The part has done its own work before a view hears of it. An object lives until the call returns. Calls may nest.
#pragma once

#include <optional>
#include <stdexcept>
#include <string>
#include <variant>

#include "objects/MObjectList.h"

struct MopRecord;
struct MopRotateParams;

// The number of a hint.
enum class UpdateHint : int {};

enum class HintEffect { None, Modifies };
using NoObject = std::monostate;

template <class HintObject = NoObject>
struct Hint {
  using Object = HintObject;
  int number = 0;
  HintEffect effect = HintEffect::None;  // Modifies: the part has to be saved

  constexpr operator UpdateHint() const { return UpdateHint{number}; }
};

// One hint as it arrives.
struct Update {
  UpdateHint hint{};
  const void *sender = nullptr;  // the view that sent it, if one did and said so
  const void *object = nullptr;

  template <class T>
  const T &Object(const Hint<T> &expected) const {
    if (hint != expected) throw std::logic_error("the object of another hint");
    return *static_cast<const T *>(object);
  }
};

// The objects.

// The 3D view's camera as the part file holds it; empty for none.
struct StoredCamera {
  static constexpr int kBytes = 404;
  std::string bytes;
};

// What the 3D view adds to a part file.
struct ViewSnapshot {
  StoredCamera camera;
  std::string jpeg;
};

struct ToolMarkerPose {
  Vec3 position, axis;
};

struct GridSpacing {
  double spacing = 0;
  double extentX = 0, extentY = 0;  // to either side of the origin
};

struct GridElevation {
  enum class Source { Stock = 0, Part = 1, Value = 2 } source{};
  enum class Level { Top = 0, Middle = 1, Bottom = 2 } level{};
  double value = 0;
};

struct KeyRecord {
  enum Code : int { kEnter = 13, kShift = 16, kControl = 17, kEscape = 27, kDelete = 46 };
  int code = 0, repeatCount = 0, flags = 0;
};

enum class History { Keep, Clear };
enum class EditorUpdate { Load, Refresh };

inline constexpr HintEffect kModifies = HintEffect::Modifies;

// The part as a whole.
inline constexpr Hint<> HintRepaint{0};
inline constexpr Hint<StoredCamera> HintNewPart{6};  // or other units; without a camera the view is fitted
inline constexpr Hint<> HintKnowledgeBaseLoaded{9, kModifies};
inline constexpr Hint<> HintPlacementChanged{14};  // or what is displayed: fit the view
inline constexpr Hint<> HintMachineChanged{156, kModifies};
inline constexpr Hint<ViewSnapshot *> HintCaptureView{2006};  // the part is being saved
// The part is about to be replaced, merged into or freed: commands and picks end, sheets close, the stock mode is left.
inline constexpr Hint<History> HintPartClosing{4001};
inline constexpr Hint<> HintTitleChanged{4005};    // and the path
inline constexpr Hint<> HintProgramWritten{4006};  // `setup.lastProgram`

// Curves and surfaces.
inline constexpr Hint<> HintCurvesImported{27};
inline constexpr Hint<ObjectList> HintDrawObjects{28};
inline constexpr Hint<> HintSurfaceSelectionCleared{33};
inline constexpr Hint<> HintCurveSelectionCleared{34};
inline constexpr Hint<ChangeTriple> HintSurfaceSelection{2001};
inline constexpr Hint<ChangeTriple> HintCurveSelection{2002};
inline constexpr Hint<const ChangeTriple *> HintSurfacesChanged{2003, kModifies};  // null: any may have, or its name
inline constexpr Hint<const ChangeTriple *> HintCurvesChanged{2004, kModifies};

// Tools and operations.
inline constexpr Hint<MopRecord *> HintNewOperation{25, kModifies};  // sent by PartModel::AddOperation
inline constexpr Hint<> HintToolListChanged{26, kModifies};          // or the current tool
inline constexpr Hint<> HintToolsEdited{50, kModifies};
inline constexpr Hint<> HintClearanceChanged{54, kModifies};
inline constexpr Hint<> HintFeedsChanged{55, kModifies};
inline constexpr Hint<> HintOperationSelection{57};
inline constexpr Hint<MopRecord *> HintOperationChanged{58, kModifies};  // null: any
inline constexpr Hint<> HintRegionsChanged{59, kModifies};               // or the names of operations
inline constexpr Hint<> HintOperationsRemoved{60, kModifies};
inline constexpr Hint<> HintOperationMoved{61, kModifies};  // or pasted
inline constexpr Hint<const MopRotateParams *> HintPreviewRotation{157};
// The operation is about to leave the part: its sheets close, and whoever points to it lets go.
inline constexpr Hint<MopRecord *> HintOperationClosing{4002};

// Toolpaths and their editor.
inline constexpr Hint<std::optional<ToolMarkerPose>> HintToolMarker{10};  // none: off
inline constexpr Hint<> HintToolMarkerOff{11};
inline constexpr Hint<> HintErasePreview{12};  // marker and highlight
inline constexpr Hint<> HintToolpathEditBegins{13};
inline constexpr Hint<std::optional<int>> HintShowZLevel{19};  // none: all
inline constexpr Hint<> HintToolpathEdited{56, kModifies};
inline constexpr Hint<EditorUpdate> HintToolpathEditor{4003};

// Stock and simulation.
inline constexpr Hint<> HintStockVisibility{2};
inline constexpr Hint<> HintStockChanged{7, kModifies};  // made or deleted
inline constexpr Hint<Vec3> HintStockMoved{4008};        // by this, alone or with the part; also sent without a stock
inline constexpr Hint<> HintComparisonComputed{20};
inline constexpr Hint<> HintSimulationState{62};
inline constexpr Hint<> HintShowStock{4007};  // the browser opens its Stock tab, and so the stock mode
inline constexpr Hint<> HintStockRestored{3000};
inline constexpr Hint<int> HintSimulationRepaint{4004};  // now; with the number of the move

// Display and construction grid.
inline constexpr Hint<RgbColor> HintBackgroundColor{5};
inline constexpr Hint<> HintLighting{15};
inline constexpr Hint<> HintGridAccepted{150, kModifies};  // it becomes the saved grid and the settings
inline constexpr Hint<> HintGridCancelled{151};            // the saved grid comes back
inline constexpr Hint<GridSpacing> HintGridSpacing{152, kModifies};
inline constexpr Hint<> HintGridColors{153};
inline constexpr Hint<GridElevation> HintGridElevation{154, kModifies};
inline constexpr Hint<Vec3> HintGridCentre{155, kModifies};

// From the command line to the 3D view.
inline constexpr Hint<KeyRecord> HintKeyDown{1001};
inline constexpr Hint<KeyRecord> HintKeyUp{1002};
inline constexpr Hint<int> HintWheel{1003};
