// What every computation may ask of the application: cancelling, the beep, the error report and the log.
// The process has one of each, and all runs on the user-interface thread.
#pragma once

#include <ctime>
#include <string>
#include <string_view>

#include "cfiles/base/status.h"

// Cancelling. A long computation holds an Abortable and polls between units of work:
//
//   const Abortable busy;
//   for (Level &level : levels) {
//     if (appsup_CheckAbort()) return Status::Aborted;
//
// Computations nest; only the outermost Begin and End set the busy flag and clear the request.
void appsup_BeginAbortable();
void appsup_EndAbortable();

struct [[nodiscard]] Abortable {
  Abortable() { appsup_BeginAbortable(); }
  ~Abortable() { appsup_EndAbortable(); }
  Abortable(const Abortable &) = delete;
  Abortable &operator=(const Abortable &) = delete;
};

// Whether the user asked to stop. While busy it lets the window breathe, at most every 20 ms: polling is cheap.
[[nodiscard]] bool appsup_CheckAbort();
// Lets the window breathe now, if a computation is running.
void appsup_PumpMessages();
void appsup_RequestAbort();
bool appsup_IsAbortRequested();
bool appsup_IsBusy();

inline constexpr int kFramesOwnBusyCursor = -1;
int appsup_GetBusyCursorId();

void appsup_Beep();

int appsup_ErrorMessageId(Status code);
// Logs the failure and shows its message; returns the code, for `return appsup_ReportError(status);`.
Status appsup_ReportError(Status code);

// The log. There is none until a path is set, and it never fails: a line that can't be written is dropped.
// Setting the path deletes the file there; an empty path ends the log.
void appsup_SetLogPath(const std::string &path);
void appsup_LogWrite(std::string_view text);
// In local time, as 12/19/2026-8:5:3.
std::string appsup_FormatTimeStamp(std::time_t when = std::time(nullptr));
