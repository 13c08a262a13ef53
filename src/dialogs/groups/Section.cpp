/*
 * Passes a section's enabling on to its form, where a condition set by OnlyWhile can overrule it.
 */
#include "dialogs/groups/Section.h"

void Section::Enable(Subject subject, bool enabled, Greying greying) const {
  // An empty std::function throws when called, so a section without a condition must be tested for
  // first.
  const bool used = enabled && (!inUse || inUse());
  if (greying == Greying::Field) form.Enable(subject, used);
  if (greying == Greying::FieldAndSpin) form.EnableWithSpin(subject, used);
}

void Section::Enable(std::initializer_list<Subject> subjects, bool enabled) const {
  for (const Subject &subject : subjects) Enable(subject, enabled);
}
