// Files and programs, for tests and benchmarks. What can't be done here throws, which fails the test.
#pragma once

#include <string>
#include <string_view>
#include <vector>

// A path in the test's own folder, which is removed after it.
std::string TempPath(std::string_view name);
// A path from the root of the source tree: SourcePath("examples/plate.cls").
std::string SourcePath(std::string_view relative);
// A program of this build's bin folder.
std::string ProgramPath(std::string_view name);

std::string ReadFile(const std::string &path);
// Writes a file into the test's folder and gives its path.
std::string WriteTempFile(std::string_view name, std::string_view bytes);

struct Outcome {
  int exitCode = 0;  // 128 + N after signal N
  std::string out, err;
  double cpuSeconds = 0;
};

// Runs a program, found through PATH unless given with a path, with more variables ("NAME=value"), and waits for it.
Outcome RunProgram(std::vector<std::string> command, const std::vector<std::string> &environment = {});

// While it lives, this process and those that it starts write and read numbers with a decimal comma.
class CommaLocale {
 public:
  CommaLocale();
  ~CommaLocale();
};
