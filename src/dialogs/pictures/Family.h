// Family: the pictures that one function draws, and the options that each of their numbers stands for.
//
//   const Family<LinkMode> kTransferPictures{DrawTransfer, {{180, LinkMode::ClearancePlane}, {181, LinkMode::Skim}}};
//   Picture(1050, [this] { return kTransferPictures.NumberOf(transfer); })
#pragma once

#include <vector>

#include "classlib/controls/Picture.h"

class Sketch;

template <class Options>
struct Family {
  struct Member {
    int number;
    Options options;
  };

  void (*draw)(Sketch &, Options);
  std::vector<Member> members;

  // kNoPicture for options that have none.
  int NumberOf(const Options &options) const {
    for (const Member &member : members) {
      if (member.options == options) return member.number;
    }
    return kNoPicture;
  }
};

// A picture that depends on no option.
struct Single {
  int number;
  void (*draw)(Sketch &);
};
using Singles = std::vector<Single>;
