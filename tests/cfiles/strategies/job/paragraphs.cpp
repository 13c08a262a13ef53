/*
 * Cuts a text file into jobs at its blank lines and writes out the variants that a job holds in
 * braces. The recursion settles one group at a time and appends finished texts to the caller's
 * list.
 */
#include "cfiles/strategies/job/paragraphs.h"

#include <algorithm>

#include "cfiles/base/text/MStr.h"
#include "ppg/posting.h"
#include "support/files.h"

namespace {

constexpr std::string_view kSeed = "{seed}";

std::string WithSeed(const std::string &seed, std::string text) {
  for (std::size_t at; (at = text.find(kSeed)) != std::string::npos;) text.replace(at, kSeed.size(), seed);
  return text;
}

}  // namespace

std::vector<std::string> JobParagraphs(const std::string &path) {
  std::vector<std::string> paragraphs;
  for (const std::string &paragraph : Split(ReadFile(path), "\n\n")) {
    // The word has to start a line below the first, or the paragraph is dropped.
    if (paragraph.find("\noperation ") != std::string::npos) paragraphs.emplace_back(MStr_Trimmed(paragraph));
  }
  return paragraphs;
}

std::string NameOfParagraph(const std::string &paragraph) {
  std::string name = paragraph.substr(0, paragraph.find('\n')).substr(0, 60);
  std::ranges::replace_if(
      name, [](unsigned char letter) { return !std::isalnum(letter); }, '_');
  return name;
}

void ExpandBraces(const std::string &text, Random *random, std::vector<std::string> &jobs) {
  // The seed goes first, or the search for a brace below would take `{seed}` for a group with the
  // single choice `seed`.
  if (random && text.find(kSeed) != std::string::npos) {
    return ExpandBraces(WithSeed(std::to_string(random->Int(1, 999999)), text), random, jobs);
  }
  const std::size_t open = text.find('{'), close = text.find('}');
  if (open == std::string::npos) return jobs.push_back(text);
  std::vector<std::string> choices = Split(text.substr(open + 1, close - open - 1), "|");
  if (random) choices = {choices[random->Int(0, static_cast<int>(choices.size()) - 1)]};
  // The first group varies slowest: `{a|b}{c|d}` gives ac, ad, bc, bd.
  for (const std::string &choice : choices) {
    ExpandBraces(text.substr(0, open) + choice + text.substr(close + 1), random, jobs);
  }
}
