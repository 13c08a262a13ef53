// What the readers of programs tell the user of lines that are no part of the toolpath.
#pragma once

#include <string>
#include <string_view>
#include <vector>

// The line makes the whole program useless: a remark names it, and so does the log. `kind` is "G-code" or "CL".
void cls_TellRefusedLine(const char *kind, int number, std::string_view line);

// Lines at which the program waits for the operator. A toolpath has no place for them, and what he does there, such as
// turning a clamp, has to be put back in by hand.
class ClsProgramStops {
 public:
  void Note(int number, std::string_view line);
  void Tell() const;  // in one remark

 private:
  std::vector<std::string> lines;
};
