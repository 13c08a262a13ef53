/*
 * Sends each remark to the innermost living RemarkCollector, which one pointer for the whole
 * process names, and turns collected remarks into text. Collectors form a chain through `outer`,
 * so they must end in the reverse order of their making, as local variables do.
 */
#include "cfiles/base/host/remarks.h"

#include <set>
#include <utility>

namespace {

RemarkCollector *innermost = nullptr;

// A Remark holds only a view of its English pattern, so those characters must outlive the
// collector; literals do.
void Take(Remark remark) {
  if (innermost) innermost->remarks.push_back(std::move(remark));
}

}  // namespace

void remarks_Add(const UserText &text) { Take({text}); }
void remarks_AddDoubt(const UserText &text) { Take({text, true}); }
void remarks_AddDoubt(const char *text, std::ptrdiff_t count) {
  if (count > 0) remarks_AddDoubt({0, text, {std::to_string(count)}});
}

RemarkCollector::RemarkCollector() : outer(std::exchange(innermost, this)) {}
RemarkCollector::~RemarkCollector() { innermost = outer; }

std::string remarks_Text(const std::vector<Remark> &remarks) {
  std::string lines;
  std::set<std::string> said;
  for (const Remark &remark : remarks) {
    // Compares finished texts: the same pattern with other arguments stays, while A, B, A gives
    // "A\nB".
    const auto [line, isNew] = said.insert(appsup_Text(remark.text));
    if (isNew) lines += (lines.empty() ? "" : "\n") + *line;
  }
  return lines;
}

void remarks_Show(const std::vector<Remark> &remarks) {
  // The lines go in as an argument, not as the pattern, so a '%' in them is not filled again.
  if (!remarks.empty()) appsup_ShowMessage({0, "%1", {remarks_Text(remarks)}}, MessageIcon::Information);
}
