// CToolMan: the part's tools from and to a tool library (ToolLibrary.h).
#pragma once

#include "CmdTargets/part/PartModel.h"

struct ToolLibraryCounts {
  int added = 0;
  int duplicates = 0;   // tools whose names the part has already
  int faultyLines = 0;  // that gave no tool
};

class CToolMan {
 public:
  explicit CToolMan(PartModel &model) : part(model) {}

  // Appends its tools, and makes it the settings' library for the part's unit, unless it has none. A remark names those
  // that the part keeps although the library has them otherwise; else it says nothing of itself: for start-up and the
  // batch.
  Status ReadToolLibrary(const std::string &path, ToolLibraryCounts &counts);

  // The settings' library for the part's unit, if there is one. That it can't be read only the log says.
  void ReadUsualTools();
  // Of a part that goes on with its tools: the same remark about that library.
  void CompareWithUsualTools();
  // The same library in place of the part's tools, none of which is in use. False, and they stay, where there are none
  // or it has none.
  bool ReplaceByUsualTools();

  // For the commands: both tell the user how it went.
  Status LoadToolLibrary(const std::string &path);
  Status SaveToolLibrary(const std::string &path) const;
  // Before the file dialog: says so when there are none.
  bool CheckHasTools() const;

 private:
  PartModel &part;
};

// "2 lines of the library gave no tool."
UserText toolman_FaultyLinesText(int count);
