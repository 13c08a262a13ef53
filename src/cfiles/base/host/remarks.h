// Remarks: what the user should know of a result that is good all the same. The engine says it where it finds it:
//
//   if (bare > 0) remarks_Add({0, "%1 contours have no room for a lead.", {std::to_string(bare)}});
//
// Whoever has started the work shows them: after Generate in a box, after Generate All once for all operations, in a
// batch on the error stream. With nobody there they are dropped.
//
// A doubt is a remark about values that the user may not have meant. Generate asks whether to change them, and all
// others go on.
#pragma once

#include <vector>

#include "cfiles/base/host/usermessage.h"

struct Remark {
  UserText text;
  bool isDoubt = false;
};

void remarks_Add(const UserText &text);
void remarks_AddDoubt(const UserText &text);
// The count is the text's %1; of none nothing is said.
void remarks_AddDoubt(const char *text, std::ptrdiff_t count);

// Takes all remarks that are made while it lives. They nest: the innermost takes them.
class [[nodiscard]] RemarkCollector {
 public:
  RemarkCollector();
  ~RemarkCollector();
  RemarkCollector(const RemarkCollector &) = delete;
  RemarkCollector &operator=(const RemarkCollector &) = delete;

  std::vector<Remark> remarks;

 private:
  RemarkCollector *const outer;
};

// Each on a line, in the user's language, and only once.
std::string remarks_Text(const std::vector<Remark> &remarks);
// In one box; none when there is nothing to say.
void remarks_Show(const std::vector<Remark> &remarks);
