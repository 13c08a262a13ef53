// Whether a post's program moves the tool as its CL program does.
#pragma once

#include <gtest/gtest.h>

#include "ppg/NcMachine.h"
#include "ppg/ppg.h"

// A post, and the machine that reads its programs.
struct Machinery {
  explicit Machinery(Owned<PostDefinition> post, bool startsAtZero = false);

  Owned<PostDefinition> definition;
  MachineOptions machine;
  double digit, feedDigit;  // the last ones that are written
  Vec3 directions;          // of the axes, each 1 or -1
};

// Posts as a shop writes them for its own controls, in tests/ppg/posts: one counts in microns and milliseconds and
// takes no decimal point, one has a decimal comma and numbers its lines, one has an A axis with a rapid line of its
// own.
inline constexpr const char *kOwnPosts[] = {"microns", "comma", "a-axis"};

struct OwnPost : Machinery {
  explicit OwnPost(const std::string &name);
  ~OwnPost();
  void UseDecimalComma();
};

testing::AssertionResult CutsAsAsked(const Machinery &setup, const std::string &cl);

// For a table about X: turned back by its angle, the tool has to be where the CL program has it, and to point as it
// says. In inverse time it has to go over the part at the feed.
testing::AssertionResult TurnsAsAsked(const Machinery &setup, const std::string &cl, const Vec3 &centre);
