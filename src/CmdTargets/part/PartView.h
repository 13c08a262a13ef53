// PartView: the base of whoever wants to hear the part's hints (hints.h), be it a window or a manager. It joins when it
// is made and leaves when it ends, also in the middle of a hint. Views are told in the order in which they joined.
#pragma once

#include <vector>

#include "CmdTargets/part/hints.h"

class PartView;

// The part's side.
class PartViews {
 public:
  PartViews() = default;
  ~PartViews();
  PartViews(const PartViews &) = delete;
  PartViews &operator=(const PartViews &) = delete;

  void Tell(const Update &update);

 private:
  friend class PartView;
  std::vector<PartView *> joined;  // null where one has left
};

class PartModel;

class PartView {
 public:
  explicit PartView(PartModel &part);
  virtual ~PartView();
  PartView(const PartView &) = delete;
  PartView &operator=(const PartView &) = delete;

  virtual void OnUpdate(const Update &update) = 0;

 private:
  friend class PartViews;
  PartViews *views;  // null once the part is gone
};
