// The pictures of holes and threads that are milled.
#pragma once

#include "cfiles/machining/MopCodes.h"
#include "dialogs/pictures/Family.h"

struct ThreadOptions {
  ThreadType type;
  ThreadHand hand;
  bool climbs;
  friend bool operator==(const ThreadOptions &, const ThreadOptions &) = default;
};

struct ThreadLeadOptions {
  ThreadType type;
  bool linear, radial;
  friend bool operator==(const ThreadLeadOptions &, const ThreadLeadOptions &) = default;
};

extern const Singles kHelixPictures;
extern const Family<bool> kHolePocketPictures;  // climb
extern const Family<ThreadOptions> kThreadPictures;
extern const Family<ThreadLeadOptions> kThreadLeadPictures;
// Without leads the type doesn't count.
int ThreadLeadPicture(ThreadLeadOptions options);
