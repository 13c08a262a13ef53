// The progress bar in the status bar. There is one at a time; it only shows, and cancelling is appsup.h's.
//
//   const Progress progress("Faceting Faces", faceCount);
//   for (Face &face : faces) {
//     ...
//     ProgressBar_StepIt();
//
// A further phase on the same bar is ProgressBar_SetPhase. Without a bar the calls do nothing.
#pragma once

#include "cfiles/base/host/host.h"

inline void ProgressBar_Start() { host_Table().progress.start(); }
inline void ProgressBar_End() { host_Table().progress.end(); }
inline void ProgressBar_SetRange(int lower, int upper, int step = 1) {
  host_Table().progress.setRange(lower, upper, step);
}
// In English; the program translates it.
inline void ProgressBar_SetText(std::string_view text) { host_Table().progress.setText(text); }
inline void ProgressBar_SetPos(int position) { host_Table().progress.setPos(position); }
inline void ProgressBar_StepIt() { host_Table().progress.stepIt(); }

inline void ProgressBar_SetPhase(std::string_view text, int steps) {
  ProgressBar_SetRange(0, steps);
  ProgressBar_SetPos(0);
  ProgressBar_SetText(text);
}

struct [[nodiscard]] Progress {
  Progress(std::string_view text, int steps) {
    ProgressBar_Start();
    ProgressBar_SetPhase(text, steps);
  }
  ~Progress() { ProgressBar_End(); }
  Progress(const Progress &) = delete;
  Progress &operator=(const Progress &) = delete;
};
