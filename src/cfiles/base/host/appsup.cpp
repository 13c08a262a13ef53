#include "cfiles/base/host/appsup.h"

#include <sys/mman.h>

#include <chrono>
#include <cstdio>
#include <utility>

#include "cfiles/base/containers/pool.h"
#include "cfiles/base/host/host.h"
#include "cfiles/base/host/pumping.h"
#include "cfiles/base/text/text.h"

namespace {

using Clock = std::chrono::steady_clock;

std::chrono::milliseconds pumpInterval = kUsualPumpInterval;
int busyDepth = 0;
bool abortRequested = false;
Clock::time_point nextPump;
std::string logPath;

// Room in the address space that a computation can't take, since what draws the window crashes without memory, or waits
// for a thread that never starts. It costs no memory: nothing is ever stored there.
class DrawingRoom {
 public:
  // As much as there is: a picture may have kept some of it.
  void Hold() {
    Free();
    for (size = kMost; size >= kLeast; size /= 2) {
      place = mmap(nullptr, size, PROT_NONE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
      if (place != MAP_FAILED) return;
    }
  }
  void Free() {
    if (place != MAP_FAILED) munmap(std::exchange(place, MAP_FAILED), size);
  }

 private:
  static constexpr std::size_t kMost = 256 << 20, kLeast = 1 << 20;
  void *place = MAP_FAILED;
  std::size_t size = 0;
};
DrawingRoom drawingRoom;

}  // namespace

void appsup_BeginAbortable() {
  if (busyDepth++ > 0) return;
  abortRequested = false;
  nextPump = {};
  drawingRoom.Hold();
}

void appsup_EndAbortable() {
  if (busyDepth > 0) --busyDepth;
  if (busyDepth > 0) return;
  abortRequested = false;
  drawingRoom.Free();
  pools_GiveBack();
}

void appsup_PumpMessages() {
  if (!appsup_IsBusy()) return;
  drawingRoom.Free();
  host_Table().pumpMessages();
  drawingRoom.Hold();
  nextPump = Clock::now() + pumpInterval;  // from its end, so that a slow repaint leaves time for the work
}

void appsup_SetPumpInterval(std::chrono::milliseconds interval) { pumpInterval = interval; }

bool appsup_CheckAbort() {
  if (appsup_IsBusy() && Clock::now() >= nextPump) appsup_PumpMessages();
  return abortRequested;
}

void appsup_RequestAbort() { abortRequested = true; }
bool appsup_IsAbortRequested() { return abortRequested; }
bool appsup_IsBusy() { return busyDepth > 0; }
int appsup_GetBusyCursorId() { return kFramesOwnBusyCursor; }

// QRX_BEEP_TYPE chooses between two beeps that sound the same, so there is nothing to read.
void appsup_Beep() { host_Table().beep(); }

int appsup_ErrorMessageId(Status code) { return status_Message(code).id; }

Status appsup_ReportError(Status code) {
  const StatusMessage message = status_Message(code);
  appsup_LogWrite(text_Format("User Toolkit Error Message: %d", message.id));
  host_Table().showError(message.id, message.text);
  return code;
}

void appsup_SetLogPath(const std::string &path) {
  logPath = path;
  if (!path.empty()) std::remove(path.c_str());
}

// Opened for each line, so that the log is whole after a crash.
void appsup_LogWrite(std::string_view text) {
  if (logPath.empty()) return;
  const std::string line = appsup_FormatTimeStamp().append(": ").append(text).append(kLineEnd);
  if (std::FILE *log = std::fopen(logPath.c_str(), "a")) {
    std::fwrite(line.data(), 1, line.size(), log);
    std::fclose(log);
  }
}

std::string appsup_FormatTimeStamp(std::time_t when) {
  std::tm local{};
  localtime_r(&when, &local);
  return text_Format("%d/%d/%d-%d:%d:%d", local.tm_mon + 1, local.tm_mday, local.tm_year + 1900, local.tm_hour,
                     local.tm_min, local.tm_sec);
}
