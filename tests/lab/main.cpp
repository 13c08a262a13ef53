/*
 * Hands the command line to one of the verbs, or lists them when there is none. Verbs enter a
 * shared map through the constructors of static LabVerb objects. Run looks the verb up, and the
 * verb then takes its words one by one from LabArguments. Failures travel as exceptions to main,
 * which prints them on stderr and returns 1.
 */
#include <cstdio>
#include <map>
#include <stdexcept>

#include "cfiles/base/geometry/bs.h"
#include "cfiles/base/host/remarks.h"
#include "cfiles/base/text/text.h"
#include "lab/lab.h"

namespace {

struct Verb {
  // Only the pointers are kept, so the texts must live as long as the program, as string literals
  // do.
  const char *arguments, *purpose;
  LabVerb::Run run;
};

std::map<std::string, Verb> &Verbs() {
  // Built on first use: LabVerb objects in other files register during static initialisation,
  // whose order between files isn't fixed.
  static std::map<std::string, Verb> verbs;
  return verbs;
}

void ListVerbs() {
  for (const auto &[name, verb] : Verbs())
    std::printf("lab %s %s\n    %s\n", name.c_str(), verb.arguments, verb.purpose);
}

// What the engine remarks is said also when the verb fails, as it may name the line at fault.
struct RemarkPrinter {
  RemarkCollector heard;
  // Being a destructor, this also runs when the verb throws, and so before main prints the
  // failure.
  ~RemarkPrinter() {
    if (!heard.remarks.empty()) std::fprintf(stderr, "%s\n", remarks_Text(heard.remarks).c_str());
  }
};

Status Run(LabArguments arguments) {
  const RemarkPrinter printer;
  const std::string name = arguments.Word("the verb");
  // Without this check the lookup below would add an empty entry and call a null function.
  if (!Verbs().contains(name)) lab_Fail("there is no verb \"" + name + "\"; lab alone lists them");
  bs_SetUnitTolerances(true);
  Verbs()[name].run(arguments);
  // Catches words that the verb has left, if it didn't look itself.
  arguments.End();
  // Output may still sit in the buffer. Flushing here turns a full disk, for example, into a
  // failure instead of a silent loss after main has returned.
  return std::fflush(stdout) == 0 && !std::ferror(stdout) ? Status::Ok : Status::WriteFailed;
}

}  // namespace

LabVerb::LabVerb(const char *name, const char *arguments, const char *purpose, Run run) {
  Verbs()[name] = {arguments, purpose, run};
}

void lab_Fail(const std::string &message) { throw std::runtime_error(message); }

void lab_Check(Status status, const std::string &subject) {
  if (status == Status::Ok) return;
  lab_Fail(subject + ": " + std::string(status_Message(status).text) + text_Format(" (%d)", static_cast<int>(status)));
}

std::string LabArguments::Word(const std::string &meaning) {
  if (words.empty()) lab_Fail(meaning + " is missing");
  std::string word = words.front();
  words.erase(words.begin());
  return word;
}

double LabArguments::Number(const std::string &meaning) {
  const std::string word = Word(meaning);
  const std::optional<double> number = text_ParseDouble(word);
  if (!number) lab_Fail(meaning + " must be a number, not \"" + word + "\"");
  return *number;
}

double LabArguments::PositiveNumber(const std::string &meaning) {
  const double number = Number(meaning);
  if (number <= 0) lab_Fail(meaning + " must be above 0");
  return number;
}

// Erases the option wherever it stands, so call it before taking words by position, or it may be
// taken for one of them.
bool LabArguments::Option(const std::string &name) { return std::erase(words, name) > 0; }

bool LabArguments::Take(const std::string &word) {
  const bool comesNext = !words.empty() && words.front() == word;
  if (comesNext) words.erase(words.begin());
  return comesNext;
}

void LabArguments::End() const {
  if (!words.empty()) lab_Fail("\"" + words.front() + "\" is one word too many");
}

int main(int argc, char **argv) try {
  if (argc < 2) {
    ListVerbs();
  } else {
    lab_Check(status_Guard([&] { return Run(LabArguments({argv + 1, argv + argc})); }), argv[1]);
  }
  return 0;
} catch (const LabVerdict &verdict) {
  // This handler has to stand before the one for std::exception, from which LabVerdict derives, or
  // it would never be reached.
  std::fprintf(stderr, "%s\n", verdict.what());
  return 1;
} catch (const std::exception &failure) {
  std::fprintf(stderr, "lab: %s\n", failure.what());
  return 1;
}
