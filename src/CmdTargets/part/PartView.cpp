#include "CmdTargets/part/PartView.h"

#include <algorithm>

#include "CmdTargets/part/PartModel.h"

PartViews::~PartViews() {
  for (PartView *view : joined) {
    if (view) view->views = nullptr;
  }
}

// Goes by index, and no further than the views that were there at the start: a view may join or leave meanwhile.
void PartViews::Tell(const Update &update) {
  for (std::size_t i = 0, count = joined.size(); i < count; ++i) {
    if (joined[i]) joined[i]->OnUpdate(update);
  }
}

PartView::PartView(PartModel &part) : views(&part.views) { views->joined.push_back(this); }

PartView::~PartView() {
  if (views) std::ranges::replace(views->joined, this, nullptr);
}
