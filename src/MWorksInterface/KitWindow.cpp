/*
 * Keeps the windows that the kit may draw into and sets up what a drawing needs before it is run.
 * One window is selected at a time, and its size and view code live in a working copy that goes
 * back to the map when another is selected. Rendering goes by the view code: it attaches the
 * window driver where the code or the drawing state asks for it, then executes the code. A window
 * has to be registered before it can be selected.
 */
#include "MWorksInterface/KitWindow.h"

#include <map>

namespace {

struct WindowRecord {
  LiViewCode viewCode = LiViewCode::None;
  int width = 0, height = 0;
};

struct Windows {
  std::map<LiWindow, WindowRecord> records;
  LiWindow selected = nullptr;
  WindowRecord current;  // the selected window's record is written back when another is selected
  bool modelVisible = true;
};

// Never freed: a model that outlives the static objects still resets the view code.
Windows &TheWindows() {
  static Windows &windows = *new Windows;
  return windows;
}

bool IsAmong(LiViewCode code, std::int32_t first, std::int32_t last) {
  return first <= std::int32_t(code) && std::int32_t(code) <= last;
}
// For these codes the driver is attached whatever the drawing state is, and no selected window is
// asked for.
bool OnlyNeedsDriver(LiViewCode code) {
  return IsAmong(code, 0x56'0001, 0x56'0006) || IsAmong(code, 0x58'0006, 0x58'0006);
}
bool NeedsView(LiViewCode code) {
  return IsAmong(code, 0x58'0001, 0x58'0005) || code == LiViewCode::Voxel || IsAmong(code, 0x5C'0001, 0x5C'0002);
}

void TellSize() {
  LiControlSet(LiControl::DriverWidth, TheWindows().current.width);
  LiControlSet(LiControl::DriverHeight, TheWindows().current.height);
}

void AttachDriver() {
  LiControlSet(LiControl::DriverWindow, TheWindows().selected);
  LiDriverSelect(*LiDriverFind("lidrvwin"));
  TellSize();
}

bool PrepareView() {
  const LiValue value = LiControlGet(LiControl::DrawingState);
  // A setting that holds no int counts as 0, which is Driver. A number outside the enumeration
  // matches no case and ends in false.
  switch (KitDrawingState(std::holds_alternative<int>(value) ? std::get<int>(value) : 0)) {
    case KitDrawingState::Driver: AttachDriver(); [[fallthrough]];
    case KitDrawingState::Kit: return TheWindows().selected != nullptr;
    case KitDrawingState::Application: return true;
  }
  return false;
}

}  // namespace

// The size stays 0 by 0 until the window is selected and resized. Registering a window again
// resets its stored record.
void KitWindow_Register(LiWindow window) { TheWindows().records[window] = {TheWindows().current.viewCode}; }

LiResult KitWindow_Select(LiWindow window) {
  Windows &windows = TheWindows();
  if (!windows.records.contains(window)) return LiResult::Failed;
  // Writing back comes before loading, so selecting the window that is already selected loses
  // nothing.
  if (windows.selected) windows.records[windows.selected] = windows.current;
  windows.selected = window;
  windows.current = windows.records[window];
  return LiResult::Ok;
}

void KitWindow_Unregister(LiWindow window) {
  TheWindows().records.erase(window);
  // Without this the next KitWindow_Select would write the working copy back under the erased
  // window and so enter it again. The copy itself stays, and with it the view code for windows
  // registered later.
  if (TheWindows().selected == window) TheWindows().selected = nullptr;
}

void KitWindow_Resize(int width, int height) {
  TheWindows().current.width = width;
  TheWindows().current.height = height;
  // With lidrvnul active the size is only noted; AttachDriver tells it later.
  if (LiDriverActive().name != "lidrvnul") TellSize();
}

void KitWindow_SetViewCode(LiViewCode code) { TheWindows().current.viewCode = code; }

void KitWindow_SetModelVisible(bool visible) { TheWindows().modelVisible = visible; }

LiResult KitWindow_Render() {
  const LiViewCode code = TheWindows().current.viewCode;
  if (code == LiViewCode::None) return LiResult::Failed;
  if (OnlyNeedsDriver(code)) {
    AttachDriver();
  } else if (!NeedsView(code)) {
    return LiResult::UnknownView;
  } else if (!PrepareView()) {
    return LiResult::Failed;
  }
  // A hidden model still gives Ok, with the driver set up as usual; just the drawing is left out.
  if (TheWindows().modelVisible) LiExecute(code);
  return LiResult::Ok;
}
