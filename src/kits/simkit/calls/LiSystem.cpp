/*
 * Keeps the one state of the process: settings, drivers, module count and event callback.
 * LiInitialise and LiEnd replace it as a whole, so anything set before them is lost. The rest of
 * the kit reads it through ControlOr, Threads, Journal and RaiseEvent.
 */
#include <map>
#include <thread>

#include "cfiles/base/text/text.h"
#include "kits/simkit/calls/LiRecords.h"

// LiFileOpen opens just one of the two, by its mode.
struct LiFile {
  ~LiFile() { (void)output.Commit(); }  // nothing depends on a journal

  InputFile input;
  OutputFile output;
};

namespace {

struct System {
  bool initialised = false;
  int modules = 0;
  std::map<LiControl, LiValue> controls;
  std::array<LiDriver, 2> drivers{{{"lidrvnul"}, {"lidrvwin"}}};
  std::ptrdiff_t activeDriver = 0;
  void (*eventCallback)(int, const LiEvent &) = nullptr;
};

System &TheSystem() {
  static System system;
  return system;
}

LiResult WhenInitialised() { return TheSystem().initialised ? LiResult::Ok : LiResult::Failed; }

}  // namespace

LiResult LiInitialise() {
  TheSystem() = {.initialised = true};
  return LiResult::Ok;
}

// Keeps the highest number, not a sum: 3 and then 2 leaves 3.
void LiModuleInstall(int module) { TheSystem().modules = std::max(TheSystem().modules, module); }

LiResult LiStart() { return WhenInitialised(); }

LiResult LiEnd() {
  // Must come before the state is cleared, since the journal's file and flag are settings
  // themselves.
  simkit::Journal(text_Format("end of a run with %d modules", TheSystem().modules));
  const LiResult result = WhenInitialised();
  TheSystem() = {};
  return result;
}

std::shared_ptr<LiFile> LiFileOpen(const std::string &path, LiFileMode mode) {
  auto file = std::make_shared<LiFile>();
  const Status status = mode == LiFileMode::Read ? file->input.Open(path) : file->output.Open(path);
  return status == Status::Ok ? file : nullptr;
}

void LiControlSet(LiControl control, LiValue value) { TheSystem().controls[control] = std::move(value); }

LiValue LiControlGet(LiControl control) {
  const auto found = TheSystem().controls.find(control);
  // An unset control gives the empty alternative, which makes ControlOr fall back.
  return found == TheSystem().controls.end() ? LiValue() : found->second;
}

LiDriver *LiDriverFind(std::string_view name) {
  const auto found = std::ranges::find(TheSystem().drivers, name, &LiDriver::name);
  return found == TheSystem().drivers.end() ? nullptr : &*found;
}

// The index comes from the address, so the driver must be one that LiDriverFind or LiDriverActive
// returned, not a copy.
void LiDriverSelect(LiDriver &driver) { TheSystem().activeDriver = &driver - TheSystem().drivers.data(); }

LiDriver &LiDriverActive() { return TheSystem().drivers[TheSystem().activeDriver]; }

void LiSetEventCallback(void (*callback)(int event, const LiEvent &record)) { TheSystem().eventCallback = callback; }

int simkit::Threads() {
  static const int cores = int(std::thread::hardware_concurrency());  // which takes long to find out
  // The core count may be 0 when unknown, and a setting may be 0 or less; both give one thread.
  return std::max(ControlOr(LiControl::Threads, cores), 1);
}

void simkit::Journal(std::string_view line) {
  const auto file = ControlOr<std::shared_ptr<LiFile>>(LiControl::JournalFile, nullptr);
  if (file && ControlOr(LiControl::JournalOn, false)) file->output.WriteLine(line);
}

void simkit::RaiseEvent(int event, const LiEvent &record) {
  if (TheSystem().eventCallback) TheSystem().eventCallback(event, record);
}
