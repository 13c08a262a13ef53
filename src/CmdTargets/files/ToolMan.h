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

  // Appends the tools of a library to those of the part. If the library has any, it becomes the settings' library for
  // the part's unit. A remark names the tools that the part keeps although they are different in the library. Shows no
  // messages: start-up and the batch use this.
  Status ReadToolLibrary(const std::string &path, ToolLibraryCounts &counts);

  // Reads the settings' library for the part's unit, if there is one. If that fails, only the log says so.
  void ReadUsualTools();
  // Call this for a part that goes on with its tools. A remark names those that are different in the settings' library.
  void CompareWithUsualTools();
  // Replaces the part's tools, none of which may be in use, by those of the settings' library. Returns false, and
  // changes nothing, if the part has no tools or the library gives none.
  bool ReplaceByUsualTools();

  // For the commands: both tell the user how it went.
  Status LoadToolLibrary(const std::string &path);
  Status SaveToolLibrary(const std::string &path) const;
  // Call this before the file dialog for SaveToolLibrary: tells the user if there are no tools to save.
  bool CheckHasTools() const;

 private:
  PartModel &part;
};

// "Lines of the library without a valid tool: 2."
UserText toolman_FaultyLinesText(int count);
