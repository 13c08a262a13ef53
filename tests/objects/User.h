// The user, for code without windows: while one lives it notes every message and error, and answers the questions.
#pragma once

#include <deque>
#include <string>
#include <vector>

#include "cfiles/base/host/usermessage.h"

struct User {
  User();
  ~User();
  User(const User &) = delete;
  User &operator=(const User &) = delete;

  // The texts since the last time, each on a line.
  std::string TakeMessages();

  std::deque<Answer> answers;  // for the next questions; No when there is none left
  std::vector<std::string> messages;
};
