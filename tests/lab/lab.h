// lab, the developers' probe into the engine: a verb, input files, output files. It works in millimetres.
//
// A verb is a file of this folder with a function and one line that announces it:
//
//   const LabVerb kVerb{"units", "VALUE FROM TO", "converts a length", Units};
//
// What goes wrong is thrown by the routines below; lab prints it as one line and ends with exit code 1.
#pragma once

#include <stdexcept>
#include <string>
#include <vector>

#include "cfiles/base/status.h"

// The words after the verb, taken from the front. Each is asked for by what it means, for the message if it is missing.
class LabArguments {
 public:
  explicit LabArguments(std::vector<std::string> all) : words(std::move(all)) {}

  int Left() const { return static_cast<int>(words.size()); }
  std::string Word(const std::string &meaning);
  double Number(const std::string &meaning);
  double PositiveNumber(const std::string &meaning);
  // Takes an option such as "--ascii" wherever it stands.
  bool Option(const std::string &name);
  // Takes the word if it comes next.
  bool Take(const std::string &word);
  // Fails when words are left.
  void End() const;

 private:
  std::vector<std::string> words;
};

struct LabVerb {
  using Run = void (*)(LabArguments &arguments);
  LabVerb(const char *name, const char *arguments, const char *purpose, Run run);
};

// A failure that is printed as it stands, without lab's name.
struct LabVerdict : std::runtime_error {
  using std::runtime_error::runtime_error;
};

[[noreturn]] void lab_Fail(const std::string &message);
// Fails with "SUBJECT: the status's message (code)" unless the status is Ok.
void lab_Check(Status status, const std::string &subject);
