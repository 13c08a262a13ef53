// A user at a sheet, for tests and for sheetview. Steps are separated by semicolons:
//
//   tab TITLE          click ID          up ID, down ID (of a spin)
//   type ID TEXT       select ID INDEX (of a list or a slider)   press BUTTON or Escape
//
// All but `tab` arrive as mouse and key events. An id that a page and a page inside it both show means the inner one. A
// step that can't be done, as on a missing, hidden or disabled control, throws std::runtime_error.
#pragma once

#include <QDialog>
#include <functional>
#include <string>
#include <vector>

std::vector<std::string> SplitSteps(const std::string &steps);
void DoSteps(QWidget &window, const std::string &steps);

// The control with this id on the pages in view; null when there is none, or it is hidden.
QWidget *FindControl(QWidget &window, int id);
// What a field shows.
std::string TextOf(QWidget &window, int id);

// The modal dialog, or else a modeless one that is in view.
QDialog &FrontDialog();

// What RunModal gives for a sheet that is still open when the user is done; it is then cancelled.
inline constexpr int kStillOpen = -1;

// Calls `open`, which runs a window until it ends, and lets `user` work in it. What he throws comes out here.
int RunModal(const std::function<int()> &open, const std::function<void(QWidget &window)> &user);
