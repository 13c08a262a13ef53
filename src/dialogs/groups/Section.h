// Section: a group that several pages have. It is a member of the page, and brings its own members, their ties and what
// it enables; the page tells it its control ids and puts it into the description.
//
//   Tolerances tolerances{*this};
//   Dialog Describe() override { return {{{tolerances.Describe(1069), ...}}}; }
//
// They are in tolerances.h, steps.h, patterns.h, levels.h, depths.h, passes.h and leads.h.
#pragma once

#include "classlib/forms/Form.h"
#include "dialogs/BlockTies.h"

// What is grey while a value is not in use.
enum class Greying { Nothing, Field, FieldAndSpin };

class Section : public BlockTies {
 public:
  // `Owner` is a Form and a BlockTies.
  template <class Owner>
  explicit Section(Owner &owner) : form(owner) {
    owner.Include(*this);
    owner.AlsoUpdate([this] { UpdateControls(); });
  }

  // At other times none of its values is in use.
  void OnlyWhile(std::function<bool()> condition) { inUse = std::move(condition); }

 protected:
  ~Section() = default;

  virtual void UpdateControls() {}
  void Enable(Subject subject, bool enabled, Greying greying = Greying::Field) const;
  void Enable(std::initializer_list<Subject> subjects, bool enabled) const;

  Form &form;

 private:
  std::function<bool()> inUse;
};
